/*
 * Keeps a map from index to item in step with what is in view. ShowItems sorts the indices into
 * kept and entering, hands leaving items to CacheItem, then fills the map through GetItem. If
 * nothing changed, no callback runs.
 */
#include "ui/lists/visible_items.h"

bool VisibleItems::IsItemVisible(int itemIndex) const { return myVisibleItems.contains(itemIndex); }
Node* VisibleItems::GetVisibleItem(int itemIndex) const { return myVisibleItems.Get(itemIndex).get(); }
Node* VisibleItems::GetItem(int index) { return OnGetItem(index); }
void VisibleItems::CacheItem(int index, Node& item) { OnCacheItem(index, item); }

void VisibleItems::CacheAllItems() {
  auto items = std::exchange(myVisibleItems, {});
  for (auto& [index, item] : items)
    if (item) Guard([&, index = index, &item = item] { CacheItem(index, *item); });
}

void VisibleItems::ShowItems(const std::vector<int>& indices, bool clear) {
  Map<int, Weak<Node>> kept;
  std::vector<int> entering;
  for (int index : indices) {
    auto* item = clear ? nullptr : myVisibleItems.Find(index);
    if (item && *item)
      kept.Add(index, *item);
    else
      entering.push_back(index);
  }
  bool hasLeaving = kept.size() < myVisibleItems.size();
  if (!hasLeaving && entering.empty()) return;

  for (auto& [index, item] : kept) myVisibleItems.erase(index);
  // The map is empty while CacheItem runs, so a listener finds not even the kept items in it.
  CacheAllItems();  // only those that leave
  myVisibleItems = std::move(kept);

  for (int index : entering) {
    Guard([&] {
      // An index that gets null stays out of the map, so the next request for it asks again.
      if (auto* item = GetItem(index)) myVisibleItems[index] = item;
    });
  }
  if (!entering.empty()) PlaceItems();  // Those that were there before are in their places.
  OnVisibleItemUpdate();
}
