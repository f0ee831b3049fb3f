#pragma once
// Objects by key, of which only those used last are kept.

#include <list>
#include <string_view>
#include <vector>

#include "core/containers.h"
#include "core/event.h"

template <class T>
class LRUObjList {
 public:
  struct Node {
    Text key;
    T data;
  };
  Event<const Node&> OnDelete;
  Event<> OnRecycle;                      // after the last OnDelete
  Event<const std::list<Node>&> OnClear;  // with all nodes; without OnDelete

  // Once `max` objects are held, a new one first drives out the `recycle` oldest.
  LRUObjList(Text name, int max, int recycle) : myName(std::move(name)), myMax(max), myRecycle(recycle) {}

  T Get(std::string_view key) {  // T() when there is none
    auto* node = myIndex.Find(key);
    if (!node) return T();
    myNodes.splice(myNodes.begin(), myNodes, *node);
    return (*node)->data;
  }
  bool Set(std::string_view key, T object) {  // whether the key is new
    if (auto* node = myIndex.Find(key)) {
      myNodes.splice(myNodes.begin(), myNodes, *node);
      (*node)->data = std::move(object);
      return false;
    }
    if (Count() >= myMax) Recycle();
    myNodes.push_front({Text(key), std::move(object)});
    myIndex[Text(key)] = myNodes.begin();
    return true;
  }
  void Clear() {
    std::list<Node> removed;
    removed.swap(myNodes);
    myIndex.clear();
    OnClear(removed);
  }
  int Count() const { return myIndex.Count(); }
  const Text& Name() const { return myName; }

 private:
  // Drives out the `myRecycle` objects that were used longest ago: several at once, so that it is seldom needed.
  void Recycle() {
    std::list<Node> removed;
    for (int i = 0; i < myRecycle && !myNodes.empty(); ++i) {
      myIndex.erase(myNodes.back().key);
      removed.splice(removed.end(), myNodes, std::prev(myNodes.end()));
    }
    for (auto& node : removed) OnDelete(node);
    OnRecycle();
  }

  Text myName;
  int myMax, myRecycle;
  std::list<Node> myNodes;  // the last used first
  Map<Text, typename std::list<Node>::iterator> myIndex;
};
