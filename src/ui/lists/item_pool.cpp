#include "ui/lists/item_pool.h"

#include <algorithm>

#include "engine/ui/clicks.h"

Node& IdleItems::TakeOrCreate(const Node& shape, Node& parent, bool tell) {
  Node* item = nullptr;
  for (; !item && !myItems.empty(); myItems.pop_front()) item = myItems.front().get();  // some may be gone
  bool reused = item != nullptr;
  if (!reused) {
    item = shape.Copy(&parent);
    item->SetLocalPosition({});
    item->SetLocalRotation(Quaternion::Identity());
    item->SetLocalScale(1);
  }
  item->SetActive(true);
  if (tell) item->Send(reused ? "OnItemReuse" : "OnItemCreate");
  return *item;
}

// A row isn't taken back while a finger lies on it or on a button in it, as the tap could then reach another item. It
// is destroyed once the finger is lifted (engine/ui/clicks.h).
void IdleItems::GiveBack(Node& item, bool tell) {
  bool isIdle = std::any_of(myItems.begin(), myItems.end(), [&](auto& idle) { return idle == &item; });
  if (isIdle || Clicks::KeepIfPressed(item)) return;
  if (tell) item.Send("OnItemCache");
  item.SetActive(false);
  myItems.emplace_back(&item);
}

void IdleItems::Clear(bool destroy) {
  for (auto& item : myItems)
    if (destroy && item) item->Destroy();
  myItems.clear();
}

void ScrollItemPool::CacheItem(Node& item) { myCacheItems.GiveBack(item, /*tell=*/true); }
void ScrollItemPool::Clear(bool destroyCacheItems) { myCacheItems.Clear(destroyCacheItems); }

void ScrollItemPool::SetMyItemPrefab(Node& itemPrefab) {
  if (myItemPrefab != &itemPrefab) Clear(/*destroyCacheItems=*/true);
  myItemPrefab = &itemPrefab;
}
