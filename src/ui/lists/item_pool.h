#pragma once
// Items of lists that are used again instead of being destroyed; the one that came back first goes out
// first. Their components may hear of it by OnItemCreate, OnItemReuse and OnItemCache, named in MESSAGES.
//
//   class PopMenu : public Component {
//     ItemPool<PopMenuItem> myItems;  // in the template {"myItems": {"myParent": "List", "myItemPrefab": "List/Item"}}
//     ...
//     myItems.CacheAllGetItems();
//     for (auto& entry : entries) myItems.GetItem()->Show(entry);

#include <deque>

#include "core/containers.h"
#include "engine/node.h"

// What all pools keep.
class IdleItems {
 public:
  // Gives an active item: the one that has waited longest, or else a new copy of `shape` below `parent`. With `tell`,
  // its components hear of it by the messages above.
  Node& TakeOrCreate(const Node& shape, Node& parent, bool tell);
  // Hides an item until it is used again. Nothing happens to one that is idle already, nor to one that a finger holds.
  void GiveBack(Node& item, bool tell);
  void Clear(bool destroy);

 private:
  std::deque<Weak<Node>> myItems;
};

template <class T>
class ItemPool {
 public:
  ItemPool() = default;
  ItemPool(const ItemPool& other) { *this = other; }
  ItemPool& operator=(const ItemPool& other) {  // the copy of its owner gets items of its own
    myParent = other.myParent;
    myItemPrefab = other.myItemPrefab;
    mySendMessage = other.mySendMessage;
    return *this;
  }
  T* GetItem() {
    T* item = &*myCacheItems.TakeOrCreate(*myItemPrefab->node, *myParent, mySendMessage).template Get<T>();
    myGetItems.push_back(item);
    return item;
  }
  void CacheItem(T& item) {
    myGetItems.Remove(&item);
    myCacheItems.GiveBack(*item.node, mySendMessage);
  }
  template <class Items>
  void CacheItems(Items items) {  // a copy, as they may be those in use
    for (auto& item : items)
      if (item) CacheItem(*item);
  }
  void CacheAllGetItems() {
    CacheItems(myGetItems);
    myGetItems.clear();
  }
  const List<Weak<T>>& AllGetItems() const { return myGetItems; }  // in use, in the order they were asked for

  DESCRIBE(ItemPool, myParent, myItemPrefab, mySendMessage)

 private:
  Weak<Node> myParent;
  Weak<T> myItemPrefab;
  bool mySendMessage = false;  // items are told when they are made, used again and put back
  IdleItems myCacheItems;
  List<Weak<T>> myGetItems;
};

// The same for items that are only known as nodes; they are always told.
class ScrollItemPool {
 public:
  ScrollItemPool(Node& itemPrefab, Node& parent) : myParent(&parent), myItemPrefab(&itemPrefab) {}
  Node* MyItemPrefab() const { return myItemPrefab.get(); }
  void SetMyItemPrefab(Node& itemPrefab);  // another one destroys the idle copies of the old one
  Node& GetItem() { return myCacheItems.TakeOrCreate(*myItemPrefab, *myParent, true); }
  void CacheItem(Node& item);
  void Clear(bool destroyCacheItems);

 private:
  Weak<Node> myParent, myItemPrefab;
  IdleItems myCacheItems;
};
