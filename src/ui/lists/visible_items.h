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

  Callback<Node*(int index)> OnGetItem;  // makes the item of an index; without it the list makes its items itself
  MulAction<int, Node&> OnCacheItem;     // An item has left the view. Who has made it takes it back.
  MulAction<> OnVisibleItemUpdate;       // Other items are in the view now.

  bool IsItemVisible(int itemIndex) const;
  Node* GetVisibleItem(int itemIndex) const;  // null for an index outside of the view
  const Map<int, Weak<Node>>& GetVisibleItems() const { return myVisibleItems; }  // by their index

 protected:
  // Gives items to these indices, and takes back those of all others. With `clear` all items are taken back first.
  void ShowItems(const std::vector<int>& indices, bool clear);
  void CacheAllItems();
  virtual Node* GetItem(int index);
  virtual void CacheItem(int index, Node& item);
  virtual void PlaceItems() {}  // Called when other items are in the view.

 private:
  Map<int, Weak<Node>> myVisibleItems;
};
