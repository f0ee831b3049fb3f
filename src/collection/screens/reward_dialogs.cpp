#include "collection/screens/reward_dialogs.h"

#include "account/me.h"
#include "collection/collection_requests.h"
#include "collection/item_state.h"
#include "collection/item_tables.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/item_views.h"
#include "collection/screens/weapon_detail.h"
#include "lobby/lobby_ui_root.h"
#include "model/records.h"
#include "progression/records.h"
#include "ui/controls/toggles.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/ugui_tweener.h"
#include "ui/lists/scroll_grid.h"
#include "ui/parts.h"
#include "ui/widgets/quality_color.h"

REGISTER_COMPONENT(CollectionRewardItemUI)
REGISTER_COMPONENT(CollectionRewardDialog)
REGISTER_COMPONENT(MuchCollectionRewardDialog)
REGISTER_COMPONENT(CollectionPackageItem)
REGISTER_COMPONENT(AffectPropItemRewardPanel)
REGISTER_COMPONENT(SelectableItemPanel)

List<Ref<ChestRewardData>> KnownRewards(const List<Ref<ChestRewardData>>& rewards) {
  List<Ref<ChestRewardData>> known;
  for (auto& reward : rewards) {
    if (reward && CollectionManager::GetCollectionInfo(reward->Id))
      known.push_back(reward);
    else
      LogUtils::Error("info == null, id: {}", reward ? reward->Id : 0);
  }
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
  auto& info = ItemParts::InfoOf(data.Id);
  if (myCollectionUI)
    myCollectionUI->Init(info, data.Amount, true);
  else
    myCollectionUI = CollectionItemManager::Instance()->Instantiate(info, *mySlot, data.Amount, true).get();
  SetClickShowDesc();
  bool stands = myModel && myModel->Init(info);
  mySlot->SetActive(!stands);
  if (stands) myModel->Play();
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

void CollectionRewardItemUI::LetClicksThrough() { myCollectionUI->GetOrAddBtn().Destroy(); }

void CollectionRewardDialog::Init(const List<Ref<ChestRewardData>>& rewardList) {
  auto rewards = KnownRewards(rewardList);
  LayOut(rewards.Count());
  UIUtils::DestroyChildren(*mySlot);
  for (auto& reward : rewards) {
    auto& cell = TypedTemplates::Choose(ItemParts::InfoOf(reward->Id).CollectionType, myTypeList, myItemPrefabs,
                                        *myDefItemPrefab);
    UIUtils::Instantiate(cell, *mySlot)->Get<CollectionRewardItemUI>()->Init(*reward);
  }
  Parts::Show(myCannotOpenObj, true);
  Parts::Show(myOpenBtn, false);
  if (rewards.size() == 1 && myOpenBtn && LobbyUIRoot::Instance()) OfferToOpen(*rewards[0]);
}

void CollectionRewardDialog::OfferToOpen(const ChestRewardData& reward) {
  auto type = ItemParts::InfoOf(reward.Id).CollectionType;
  bool choice = type == CollectionType::SelectableItem;
  Parts::Show(myCannotOpenObj, !choice);
  Parts::Show(myOpenBtn, choice || (type == CollectionType::WeaponKit && reward.Agiotage == 0));
  myOpenBtn->OnClick.Add(this, [this, choice, index = reward.Index, id = reward.Id] {
    Prompts::CloseWindowOf(*this);
    choice ? WindowManager::Open<SelectableItemPanel>()->Init(index) : WeaponDetailPanel::OpenAtKit(id);
  });
}

void CollectionRewardDialog::LayOut(int32_t count) {
  int layout = myRewardCount.Count() - 1;
  while (layout >= 0 && myRewardCount[layout] > count) --layout;
  if (layout < 0) return;
  mySlot->SetLocalScale(mySlotScale[layout]);
  if (myGridColCount.HasIndex(layout)) myGrid->constraintCount = myGridColCount[layout];
}

void MuchCollectionRewardDialog::Created() {
  myScrollGrid->OnGetItem = {this, &MuchCollectionRewardDialog::MyScrollGrid_OnGetItem};
  myScrollGrid->OnCacheItem.Add(this, &MuchCollectionRewardDialog::MyScrollGrid_OnCacheItem);
}

void MuchCollectionRewardDialog::Init(const List<Ref<ChestRewardData>>& rewardList) {
  myScrollGrid->Clear();
  myRewardList = KnownRewards(rewardList);
  myScrollGrid->SetMyCount(myRewardList.Count());
}

ScrollItemPool& MuchCollectionRewardDialog::PoolOf(int index) {
  auto& pool = myItemPoolDict[ItemParts::InfoOf(myRewardList[index]->Id).CollectionType];
  if (!pool) pool = std::make_shared<ScrollItemPool>(*myItemPrefab, *myScrollGrid->node);
  return *pool;
}

Node* MuchCollectionRewardDialog::MyScrollGrid_OnGetItem(int index) {
  auto& item = PoolOf(index).GetItem();
  item.Get<CollectionRewardItemUI>()->Init(*myRewardList[index]);
  return &item;
}

void MuchCollectionRewardDialog::MyScrollGrid_OnCacheItem(int index, Node& item) { PoolOf(index).CacheItem(item); }

void CollectionPackageItem::Init(const CollectionInfo& info, bool have) {
  Parts::SetText(myNameText, LanguageManager::GetText(info.Name));
  Parts::SetSprite(myIcon, info.GetIcon());
  if (myProductQuality) myProductQuality->Init(static_cast<int32_t>(info.Quality));
  Parts::Show(myHaveObj, have);
}

// ---- a used item

void AffectPropItemRewardPanel::Created() { myTween->SetOnFinished(this, &AffectPropItemRewardPanel::OnFinish); }

void AffectPropItemRewardPanel::Init(const AffectPropItemInfo& info) {
  myMemoText->text = LanguageManager::GetText(info.ResponseMsg);
  myValueText->text = ToText(info.AffectValue);
  Parts::SetSprite(myIconImagee, info.TypeIcon);
}

void AffectPropItemRewardPanel::OnOpen() {
  myTween->ResetToStart();
  myTween->PlayForward();
}

void AffectPropItemRewardPanel::OnFinish() { Prompts::CloseWindowOf(*this); }

// ---- a choice

void SelectableItemPanel::Created() {
  myConfirmBtn->OnClick.Add(this, &SelectableItemPanel::HandleOnConfirmClick);
  MeManager::Instance()->OnPlayerUpdate.Add(this, [this] {  // the reply that he has chosen may have been lost
    if (IsActive() && !Me().GetCollectionData(myIndex)) Prompts::CloseWindowOf(*this);
  });
}

void SelectableItemPanel::Init(int32_t index, Callback<void()> callback) {
  myIndex = index;
  myCallback = std::move(callback);
  myCanSelect = false;
  myToggleGroup->SetCurrentSelect(nullptr);
  myToggleGroup->node->DestroyChildren();
  myIdList.clear();
  myToggleList.clear();
  auto entry = Me().GetCollectionData(index);
  auto item = entry ? SelectableItemManager::GetInfo(entry->Id) : nullptr;
  if (!item) {
    LogUtils::Error("selectable item not exist:{}", index);
    return Prompts::CloseWindowOf(*this);
  }
  Set<CollectionType> types;
  for (auto& [id, count] : item->OptionsOf(*entry)) {
    if (auto info = CollectionManager::GetCollectionInfo(id)) {
      AddOption(*info, count);
      types.Add(info->CollectionType);
    } else {
      LogUtils::Error("info == null, id: {}", id);
    }
  }
  myCannotSelectObj->SetActive(!myCanSelect);
  if (myCanSelect) return;
  Text kind = types.size() == 1 ? LanguageManager::GetEnumName(*types.begin()) : LanguageManager::GetText("道具");
  myPlayerItemText->text = LanguageManager::GetText(myStr, kind, item->AgiotageAmount, item->AgiotageType);
}

void SelectableItemPanel::AddOption(const CollectionInfo& info, int32_t count) {
  bool open = ItemState::CanReceive(Me(), info);
  myCanSelect |= open;
  auto& option = *UIUtils::Instantiate(open ? *myTogglePrefab : *myExistPrefab, *myToggleGroup->node);
  myIdList.push_back(info.Id);
  myToggleList.push_back(&option);
  auto& shape = TypedTemplates::Choose(info.CollectionType, myTypeList, myPrefabList, *myDefPrefab);
  auto& cell = *UIUtils::Instantiate(shape, option)->Get<CollectionRewardItemUI>();
  auto reward = New<ChestRewardData>();
  reward->Id = info.Id;
  reward->Amount = count;
  cell.Init(*reward);
  if (info.CollectionType == CollectionType::Character)
    cell.LetClicksThrough();
  else if (auto toggle = option.Get<Toggle>())  // a click on the picture explains it, and chooses it, too
    cell.node->GetBelow<Button>()->OnClick.Add(toggle.get(), [toggle] { toggle->SetOn(true); });
}

void SelectableItemPanel::HandleOnConfirmClick() {
  if (int at = myToggleList.IndexOf(myToggleGroup->CurrentSelect()); at >= 0) return DoSelect(myIdList[at]);
  myCanSelect ? Prompts::Tell("SelectableItemPanel.select") : DoSelect(-1);
}

void SelectableItemPanel::DoSelect(int32_t id) {
  auto chosen = [window = Weak<Node>(node), done = myCallback](const PlayerRewardResponse& rep) {
    if (window) WindowManager::Instance()->Close(*window);
    LobbyUIRoot::PopupRewardInQueue(rep.CollectionList);
    done();
  };
  myRequest.Run([&] { OperPlayerUseSelectableItem::DoOperation(myIndex, id, chosen); }, myConfirmBtn);
}
