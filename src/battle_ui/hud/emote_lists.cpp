#include "battle_ui/hud/emote_lists.h"

#include "account/me.h"
#include "battle/actions/action_requests.h"
#include "battle_ui/hud_utils.h"
#include "collection/collection_manager.h"
#include "collection/new_marks.h"
#include "collection/screens/item_parts.h"
#include "lobby/extra_animation_manager.h"
#include "net/my_event_manager.h"

REGISTER_COMPONENT(EmojiListBase)
REGISTER_COMPONENT(CollectionItemCommonEmotion)
REGISTER_COMPONENT(SelectCommonEmotionPanel)
REGISTER_COMPONENT(CommonEmojiHandler)
REGISTER_COMPONENT(EmotionHandler)
REGISTER_COMPONENT(GameToyHandler)
REGISTER_COMPONENT(ExtraAnimationItem)
REGISTER_COMPONENT(ExtraAnimationHandler)

bool IsEmoteUsable(int32_t collectionId) {
  if (!CollectionManager::GetCollectionInfo(collectionId)) return false;
  // There is one entry at most: who gets an emote or toy again can use it longer.
  auto& me = Me();
  auto& entries = me.FindCollectionsById(collectionId);
  auto data = entries.empty() ? nullptr : me.GetCollectionData(entries.front());
  return data && !data->IsExpired();
}

// The ids of all that the player owns of these types.
static List<int32_t> Owned(std::initializer_list<CollectionType> types) {
  List<int32_t> ids;
  for (auto type : types)
    for (auto& [id, entries] : Me().FindCollectionsByType(type))
      if (IsEmoteUsable(id)) ids.push_back(id);
  return ids;
}

static Ref<Sprite> IconOf(int32_t id) {
  return ResourceManager::LoadSprite(CollectionManager::GetCollectionInfo(id)->Icon);
}

// ---- filling the slots

void CollectionItemCommonEmotion::Init(const CollectionInfo& info, Callback<void(CollectionItem&)> onClick) {
  CollectionItem::Init(info, std::move(onClick));
  Parts::Show(mySelectObj, Me().CommonEmotions.contains(info.Id));
}

void SelectCommonEmotionPanel::Created() {
  myEmotionTypeBtn->Init(CollectionType::Emotion, {this, &SelectCommonEmotionPanel::Select});
  myToyTypeBtn->Init(CollectionType::GameToy, {this, &SelectCommonEmotionPanel::Select});
  myPrePageBtn->OnClick.Add(this, [this] { TurnPage(-1); });
  myNextPageBtn->OnClick.Add(this, [this] { TurnPage(1); });
  myEmotionPanel->OnSlotDrag.Add(this, &SelectCommonEmotionPanel::OnIconDrag);
  MyEventManager::OnCommonEmotionUpdate.Add(this, [this] {
    if (IsActive()) Refresh();
  });
}

void SelectCommonEmotionPanel::Enabled() {
  Init(CollectionType::Emotion);
  Parts::Show(myDragImage, false);  // The window may have been closed in the midst of a drag.
}
void SelectCommonEmotionPanel::Init(CollectionType collectionType) { Select(collectionType); }

void SelectCommonEmotionPanel::Select(CollectionType collectionType) {
  myEmotionTypeBtn->DoSelect(collectionType == CollectionType::Emotion);
  myToyTypeBtn->DoSelect(collectionType == CollectionType::GameToy);
  myIds = Owned({collectionType});
  // New ones stand first.
  std::ranges::sort(myIds, {}, [](int32_t id) {
    int32_t entry = Me().FindCollectionsById(id).front();
    return std::pair(!CollectionNewMarkManager::Instance()->IsNewCollection(entry), id);
  });
  myTotalPage = std::max(1, (myIds.Count() + myCountPerPage - 1) / myCountPerPage);
  myCurrentPage = 1;
  Refresh();
}

void SelectCommonEmotionPanel::TurnPage(int32_t by) {
  int32_t page = std::clamp(myCurrentPage + by, 1, myTotalPage);
  if (myCurrentPage == page) return;
  myCurrentPage = page;
  Refresh();
}

void SelectCommonEmotionPanel::Refresh() {
  myItemPool.CacheAllGetItems();  // hides the cells of the page before, for this one to use
  myPageText->text = Format("{0}/{1}", myCurrentPage, myTotalPage);
  for (int32_t i = (myCurrentPage - 1) * myCountPerPage; i < myCurrentPage * myCountPerPage && myIds.HasIndex(i); ++i) {
    auto& cell = *myItemPool.GetItem();
    cell.Init(*CollectionManager::GetCollectionInfo(myIds[i]), /*onClick=*/{});  // It is dragged, not tapped.
    cell.OnItemDrag.Add(this, &SelectCommonEmotionPanel::OnIconDrag);  // replaces the listener of a cell used before
    cell.node->SetAsLastSibling();  // Cells that are used again may lie in another order.
  }
}

void SelectCommonEmotionPanel::OnIconDrag(int32_t id, DragPhase phase, PointerEvent& event) {
  if (phase == DragPhase::Begin) myDragImage->sprite = IconOf(id);
  Vector2 finger = myDragParent->rect->ScreenToLocal(event.position);
  myDragImage->node->SetLocalPosition({finger.x, finger.y, 0});
  Parts::Show(myDragImage, phase != DragPhase::End);
}

// ---- lists

CommonEmojiItem* EmojiListBase::AddItem(int32_t id) { return MakeItem(id, *mySlot, *myPanel); }

// The first items lie on an inner ring, the next ones on a part of an outer one. Angles are in degrees.
void CommonEmojiHandler::Init() {
  auto ids = Owned({CollectionType::Emotion, CollectionType::GameToy});
  for (int32_t i = 0; i < myInnerCount + myOuterCount && ids.HasIndex(i); ++i) {
    bool inner = i < myInnerCount;
    float angle = inner ? static_cast<float>(360 * i / myInnerCount)
                        : static_cast<float>(i - myInnerCount) * myOuterDegree + myOuterStartDegree;
    Vector3 reach{static_cast<float>(inner ? myInnerRange : myOuterRange), 0, 0};
    AddItem(ids[i])->node->SetLocalPosition(Quaternion::Euler(0, 0, angle) * reach);
  }
}

void CommonEmojiHandler::Refresh() {
  // Items that are there already are used again.
  auto before = std::exchange(myEmojiDict, {});
  // Those that the player has used last stand first, then all others that he owns.
  for (auto& ids : {Me().CommonEmojiIds, Owned({CollectionType::GameToy, CollectionType::Emotion})}) {
    for (int32_t id : ids) {
      if (myEmojiDict.contains(id)) continue;
      auto* item = before.Get(id) ? before.at(id).get() : AddItem(id);
      if (!item) {
        LogUtils::Error("CommonEmojiHandler ---------------- error emoji id: {}", id);
        continue;
      }
      myEmojiDict[id] = item;
      item->node->SetAsLastSibling();
    }
  }

  for (auto& [id, item] : before)
    if (item && !myEmojiDict.contains(id)) item->node->Destroy();
}

void EmotionHandler::Init() {
  for (int32_t id : Owned({CollectionType::Emotion})) AddItem(id);
}

void GameToyHandler::Init() {
  for (int32_t id : Owned({CollectionType::GameToy})) AddItem(id);
}

void ExtraAnimationHandler::Started() { Init(); }

void ExtraAnimationHandler::Init() {
  mySlot->DestroyChildren();
  for (int32_t id : Owned({CollectionType::ExtraAnimation}))
    AddCopy(*myAnimationItemPrefab, *mySlot).Get<ExtraAnimationItem>()->Init(id, *myPanel);
}

void ExtraAnimationItem::Init(int32_t id, EmotionPanel& panel) {
  myId = id;
  myPanel = &panel;
  myAnimationName->text = ItemParts::Name(id);
  if (auto button = node->Get<Button>()) button->OnClick.Add(this, &ExtraAnimationItem::HandleOnClick);
}

// The hero acts out this pose for all to see. ActionId is the same for all poses.
void ExtraAnimationItem::HandleOnClick() {
  if (MeManager::MainCharacter()) OperExtraAnimation::DoOperation(ExtraAnimationManager::Instance()->ActionId, myId);
  myPanel->Close();
}
