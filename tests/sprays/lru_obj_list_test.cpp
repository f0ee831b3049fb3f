#include "sprays/lru_obj_list.h"

#include <gtest/gtest.h>

namespace {

struct Watcher : Object {
  std::string heard;
  void OnDelete(const LRUObjList<Text>::Node& node) { heard += '-' + node.key + '=' + node.data; }
  void OnRecycle() { heard += '.'; }
  void OnClear(const std::list<LRUObjList<Text>::Node>& nodes) { heard += " cleared " + std::to_string(nodes.size()); }
};

TEST(LRUObjList, DrivesOutWhatWasUsedLongestAgo) {
  Watcher watcher;
  LRUObjList<Text> list("images", 3, 2);
  list.OnDelete.Add(&watcher, &Watcher::OnDelete);
  list.OnRecycle.Add(&watcher, &Watcher::OnRecycle);
  list.OnClear.Add(&watcher, &Watcher::OnClear);
  for (auto key : {"a", "b", "c"}) EXPECT_TRUE(list.Set(key, key));
  EXPECT_EQ(list.Get("a"), "a");
  EXPECT_FALSE(list.Set("b", "B"));
  EXPECT_TRUE(list.Set("d", "d"));
  EXPECT_EQ(watcher.heard, "-c=c-a=a.");
  EXPECT_TRUE(list.Get("a").IsAbsent());
  list.Clear();
  EXPECT_EQ(watcher.heard, "-c=c-a=a. cleared 2");
}

}  // namespace
