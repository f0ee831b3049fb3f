#pragma once
// Records by their ids, each of which counts as fresh for Lifetime milliseconds.

#include "core/containers.h"
#include "core/ref.h"
#include "core/time_manager.h"

template <class T, int64_t Lifetime>
class ExpiringCache {
 public:
  void Put(int32_t id, const Ref<T>& value) { myEntries[id] = {value, TimeManager::GetTime() + Lifetime}; }
  Ref<T> Get(int32_t id) const { return myEntries.Get(id).first; }  // however old
  void Clear() { myEntries.clear(); }
  void MarkStale(int32_t id) {  // The entry counts as old from now on.
    if (auto* entry = myEntries.Find(id)) entry->second = 0;
  }
  bool IsFresh(int32_t id) const { return TimeManager::GetTime() < myEntries.Get(id).second; }

  List<Ref<T>> Get(const List<int32_t>& ids) const {  // those that there are, in this order
    List<Ref<T>> found = Empty;
    for (int32_t id : ids)
      if (auto value = Get(id)) found.push_back(value);
    return found;
  }
  List<int32_t> StaleAmong(const List<int32_t>& ids) const {
    List<int32_t> stale = Empty;
    for (int32_t id : ids)
      if (!IsFresh(id)) stale.push_back(id);
    return stale;
  }

 private:
  Map<int32_t, std::pair<Ref<T>, int64_t>> myEntries;
};
