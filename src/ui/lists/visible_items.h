#pragma once
// The items on the screen of a list that makes no others. A list says which of its indices are to be
// seen; those that left give their items back before the new ones ask for theirs.

#include "core/callback.h"
#include "core/containers.h"
#include "core/event.h"
#include "engine/node.h"

class VisibleItems {
 public:
  virtual ~VisibleItems() = default;

  Callback<Node*(int index)> OnGetItem;  // when set: gives the items, in place of the list's own way
  MulAction<int, Node&> OnCacheItem;     // when heard: takes them back
  MulAction<> OnVisibleItemUpdate;       // others are to be seen

  bool IsItemVisible(int itemIndex) const;
  Node* GetVisibleItem(int itemIndex) const;                                      // or none
  const Map<int, Weak<Node>>& GetVisibleItems() const { return myVisibleItems; }  // by their index

 protected:
  // With `clear` all items are given back and asked for anew.
  void ShowItems(const std::vector<int>& indices, bool clear);
  void CacheAllItems();
  virtual Node* GetItem(int index);
  virtual void CacheItem(int index, Node& item);
  virtual void PlaceItems() {}  // others are to be seen

 private:
  Map<int, Weak<Node>> myVisibleItems;
};
