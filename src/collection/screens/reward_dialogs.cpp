#include "collection/screens/reward_dialogs.h"

#include "collection/screens/item_views.h"
#include "model/records.h"
#include "ui/lists/scroll_grid.h"

REGISTER_COMPONENT(CollectionRewardItemUI)
REGISTER_COMPONENT(CollectionRewardDialog)
REGISTER_COMPONENT(MuchCollectionRewardDialog)

static const CollectionInfo& RowOf(const ChestRewardData& reward) {
  return *CollectionManager::GetCollectionInfo(reward.Id);
}

static List<Ref<ChestRewardData>> Known(const List<Ref<ChestRewardData>>& rewards) {
  List<Ref<ChestRewardData>> known;
  for (auto& reward : rewards)
    if (reward && CollectionManager::GetCollectionInfo(reward->Id))
      known.push_back(reward);
    else
      LogUtils::Error("info == null, id: {}", reward ? reward->Id : 0);
  return known;
}

static Text UsagePeriod(const ChestRewardData& data) {
  int32_t days = data.ExprieDayDelta;
  if (days == 0) return {};
  if (!data.OnlyParamChange) return days > 0 ? LanguageManager::GetText("使用期限：{0}天", days) : Text();
  if (days == -1) return LanguageManager::GetText("使用期限：变更为无限时间");
  return LanguageManager::GetText("使用期限：增加{0}天", days);
}

void CollectionRewardItemUI::Init(const ChestRewardData& data) {
  auto& info = RowOf(data);
  if (myCollectionUI)
    myCollectionUI->Init(info, data.Amount, true);
  else
    myCollectionUI = CollectionItemManager::Instance()->Instantiate(info, *mySlot, data.Amount, true).get();
  SetClickShowDesc();
  if (myNameText) myNameText->text = LanguageManager::GetText(info.Name);
  if (myAgiotageObj) myAgiotageObj->SetActive(data.Agiotage > 0);
  if (myAgiotageObj && data.Agiotage > 0) {
    myPlayerItemImage->sprite = ResourceManager::LoadSprite(UIUtils::GetPlayerItemSpriteName(data.ItemType));
    myMoneyText->text = std::to_string(data.Agiotage);
  }
  if (myExpireObj) {
    myExpireText->text = UsagePeriod(data);
    myExpireObj->SetActive(!myExpireText->text.empty());
  }
}

void CollectionRewardItemUI::SetClickShowDesc() {
  if (myCollectionUI) myCollectionUI->SetClickShowDesc();
}

void CollectionRewardDialog::Init(const List<Ref<ChestRewardData>>& rewardList) {
  auto rewards = Known(rewardList);
  LayOut(rewards.Count());
  UIUtils::DestroyChildren(*mySlot);
  for (auto& reward : rewards) {
    auto& cell = TypedTemplates::Choose(RowOf(*reward).CollectionType, myTypeList, myItemPrefabs, *myDefItemPrefab);
    UIUtils::Instantiate(cell, *mySlot)->Get<CollectionRewardItemUI>()->Init(*reward);
  }
  if (myCannotOpenObj) myCannotOpenObj->SetActive(true);
  if (myOpenBtn) myOpenBtn->node->SetActive(false);
}

void CollectionRewardDialog::LayOut(int32_t count) {
  int at = myRewardCount.Count() - 1;
  while (at >= 0 && myRewardCount[at] > count) --at;
  if (at < 0) return;
  mySlot->SetLocalScale(mySlotScale[at]);
  if (myGridColCount.Has(at)) myGrid->constraintCount = myGridColCount[at];
}

void MuchCollectionRewardDialog::Created() {
  myScrollGrid->OnGetItem = {this, &MuchCollectionRewardDialog::MyScrollGrid_OnGetItem};
  myScrollGrid->OnCacheItem.Add(this, &MuchCollectionRewardDialog::MyScrollGrid_OnCacheItem);
}

void MuchCollectionRewardDialog::Init(const List<Ref<ChestRewardData>>& rewardList) {
  myScrollGrid->Clear();
  myRewardList = Known(rewardList);
  myScrollGrid->SetMyCount(myRewardList.Count());
}

ScrollItemPool& MuchCollectionRewardDialog::PoolOf(int index) {
  auto& pool = myItemPoolDict[RowOf(*myRewardList[index]).CollectionType];
  if (!pool) pool = std::make_shared<ScrollItemPool>(*myItemPrefab, *myScrollGrid->node);
  return *pool;
}

Node* MuchCollectionRewardDialog::MyScrollGrid_OnGetItem(int index) {
  auto& item = PoolOf(index).GetItem();
  item.Get<CollectionRewardItemUI>()->Init(*myRewardList[index]);
  return &item;
}

void MuchCollectionRewardDialog::MyScrollGrid_OnCacheItem(int index, Node& item) { PoolOf(index).CacheItem(item); }
