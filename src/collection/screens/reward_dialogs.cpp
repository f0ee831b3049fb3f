/*
 * Turns lists of rewards into windows and cells. Both dialogs first drop rewards whose item has no
 * table entry, because the code after that takes the entry for granted. One dialog then builds a
 * cell for each reward at once, while the scrolling one hands out cells from pools when its grid
 * asks for them. In both, the cell fills itself from the reward through
 * CollectionRewardItemUI::Init. The package item and the panel for a used item stand apart from
 * this and only fill in what they are given.
 */
#include "collection/screens/reward_dialogs.h"

#include "collection/item_tables.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/item_views.h"
#include "collection/screens/reward_model.h"
#include "collection/screens/selectable_item_panel.h"
#include "collection/screens/weapon_detail.h"
#include "lobby/lobby_ui_root.h"
#include "model/records.h"
#include "progression/records.h"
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

List<Ref<ChestRewardData>> WithoutUnknownItems(const List<Ref<ChestRewardData>>& rewards) {
  // The order is kept, and so are repeated rewards. A null entry is left out as well and is logged
  // with id 0.
  List<Ref<ChestRewardData>> known;
  for (auto& reward : rewards) {
    if (reward && CollectionManager::GetCollectionInfo(reward->Id))
      known.push_back(reward);
    else
      LogUtils::Error("info == null, id: {}", reward ? reward->Id : 0);
  }
  return known;
}

// For a new item: how long the player has it. For one that he had already: how much longer he has it now. Absent when
// there is no limit to tell of.
static Text UsagePeriod(const ChestRewardData& data) {
  // With 30 days, a new item gives the plain period and one that he had gives an increase by 30.
  // With -1, a new item gives no text, and one that he had is told to be without limit from now
  // on.
  constexpr int32_t kNowForGood = -1;
  int32_t days = data.ExprieDayDelta;
  if (days == 0) return {};
  bool hadItBefore = data.OnlyParamChange;
  // This case must come before the next one, which would else speak of an increase by -1 days.
  if (hadItBefore && days == kNowForGood) return LanguageManager::GetText("使用期限：变更为无限时间");
  if (hadItBefore) return LanguageManager::GetText("使用期限：增加{0}天", days);
  if (days < 0) return {};
  return LanguageManager::GetText("使用期限：{0}天", days);
}

void CollectionRewardItemUI::Init(const ChestRewardData& data) {
  // For a kit this shows an arrow in place of the point: whether the kit is better or worse than the one that its
  // weapon wears.
  constexpr bool kShowRedPoint = true;
  auto& info = ItemParts::InfoOf(data.Id);
  // The first call makes the item's view in the slot. Later calls, such as those for a cell from a
  // pool, refill that same view.
  if (myCollectionUI)
    myCollectionUI->Init(info, data.Amount, kShowRedPoint);
  else
    myCollectionUI = CollectionItemManager::Instance()->Instantiate(info, *mySlot, data.Amount, kShowRedPoint).get();
  SetClickShowDesc();
  // Either the model or the slot is visible, not both. It is the slot when the template has no
  // model or the model can't show this item. Play comes after Init, since Init clears the last
  // model and ends its pose.
  bool isShownAsModel = myModel && myModel->Init(info);
  mySlot->SetActive(!isShownAsModel);
  if (isShownAsModel) myModel->Play();
  if (myNameText) myNameText->text = LanguageManager::GetText(info.Name);
  auto quality = info.GetCountQuality(data.Amount);
  Parts::Show(myPurpleLight, quality == CollectionQuality::Purple);
  Parts::Show(myGoldLight, quality == CollectionQuality::Gold);

  // The player had the item already and got money in its place.
  if (myAgiotageObj) myAgiotageObj->SetActive(data.Agiotage > 0);
  if (myAgiotageObj && data.Agiotage > 0) {
    myPlayerItemImage->sprite = ResourceManager::LoadSprite(UIUtils::GetPlayerItemSpriteName(data.ItemType));
    myMoneyText->text = ToText(data.Agiotage);
  }

  if (myExpireObj) {
    myExpireText->text = UsagePeriod(data);
    // Without a text the whole object goes, so that no empty frame or old period stays.
    myExpireObj->SetActive(!myExpireText->text.empty());
  }
}

void CollectionRewardItemUI::SetClickShowDesc() {
  if (myCollectionUI) myCollectionUI->SetClickShowDesc();
}

// Call this after Init, which makes the view whose button is taken away here.
void CollectionRewardItemUI::LetClicksThrough() { myCollectionUI->GetOrAddBtn().Destroy(); }

void CollectionRewardDialog::Init(const List<Ref<ChestRewardData>>& rewardList) {
  auto rewards = WithoutUnknownItems(rewardList);
  // The layout goes by the rewards that are left, so that unknown ones don't count for the size of
  // the cells.
  LayOut(rewards.Count());
  UIUtils::DestroyChildren(*mySlot);
  for (auto& reward : rewards) {
    auto& cell = TypedTemplates::Choose(ItemParts::InfoOf(reward->Id).CollectionType, myTypeList, myItemPrefabs,
                                        *myDefItemPrefab);
    UIUtils::Instantiate(cell, *mySlot)->Get<CollectionRewardItemUI>()->Init(*reward);
  }
  bool fillsScreen = !myUsualStage.empty() && rewards.size() == 1 &&
                     myTypeList.contains(ItemParts::InfoOf(rewards[0]->Id).CollectionType);
  Parts::Show(myUsualStage, !fillsScreen);
  Parts::Show(myLargeStage, fillsScreen);
  // These are the states for a reward that leads nowhere. They are set on each call, since
  // OfferToOpen runs for a single reward only and a window that is filled again would else keep
  // its old button.
  Parts::Show(myCannotOpenObj, true);
  Parts::Show(myOpenBtn, false);
  if (rewards.size() == 1 && myOpenBtn && LobbyUIRoot::Instance()) OfferToOpen(*rewards[0]);
}

void CollectionRewardDialog::OfferToOpen(const ChestRewardData& reward) {
  auto type = ItemParts::InfoOf(reward.Id).CollectionType;
  bool isChoice = type == CollectionType::SelectableItem;
  // Money in its place means that he had the kit already, so there is nothing new to look at. A
  // choice shows only the button, a new kit shows the button and myCannotOpenObj, and all else
  // shows only the latter.
  bool isNewKit = type == CollectionType::WeaponKit && reward.Agiotage == 0;
  Parts::Show(myCannotOpenObj, !isChoice);  // A kit can't be opened. For it, the button leads to its weapon.
  Parts::Show(myOpenBtn, isChoice || isNewKit);
  // The values are copied, since the reward may be gone by the time of the click. A choice is
  // found by its entry's index, a kit by its id.
  myOpenBtn->OnClick.Add(this, [this, isChoice, index = reward.Index, id = reward.Id] {
    Prompts::CloseWindowOf(*this);
    if (isChoice)
      WindowManager::Open<SelectableItemPanel>()->Init(index);
    else
      WeaponDetailPanel::OpenAtKit(id);
  });
}

// With myRewardCount {1, 4, 9} and 6 rewards, the search starts at 9, steps back to 4 and stops
// there, at layout 1. This needs the counts in ascending order.
void CollectionRewardDialog::LayOut(int32_t count) {
  // The last layout that begins with no more rewards than there are.
  int layout = myRewardCount.Count() - 1;
  while (layout >= 0 && myRewardCount[layout] > count) --layout;
  // With fewer rewards than the first layout asks for, such as none, scale and columns stay as
  // they are.
  if (layout < 0) return;
  mySlot->SetLocalScale(mySlotScale[layout]);
  if (myGridColCount.HasIndex(layout)) myGrid->constraintCount = myGridColCount[layout];
}

void MuchCollectionRewardDialog::Created() {
  myScrollGrid->OnGetItem = {this, &MuchCollectionRewardDialog::MyScrollGrid_OnGetItem};
  myScrollGrid->OnCacheItem.Add(this, &MuchCollectionRewardDialog::MyScrollGrid_OnCacheItem);
}

void MuchCollectionRewardDialog::Init(const List<Ref<ChestRewardData>>& rewardList) {
  // This must come before the list is replaced. A cell that is given back finds its pool by
  // myRewardList[index], so that has to be the list from which it was filled.
  myScrollGrid->Clear();
  myRewardList = WithoutUnknownItems(rewardList);
  myScrollGrid->SetMyCount(myRewardList.Count());
  myScrollGrid->MyScrollRect()->SetNormalizedPosition({0, 1});  // to the top
}

ScrollItemPool& MuchCollectionRewardDialog::PoolOf(int index) {
  // The first use of a type adds an empty entry to the map, and the next line then makes its pool.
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

void CollectionPackageItem::Init(const CollectionInfo& info, int32_t count, bool have) {
  Parts::SetText(myNameText, LanguageManager::GetText(info.Name));
  // A single piece shows no number, three show "x3".
  Parts::Show(myCountText, count > 1);
  Parts::SetText(myCountText, Format("x{0}", count));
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
  // Init only fills in the texts. The fade starts here, from its beginning also when the panel is
  // opened again, and its end closes the window through OnFinish.
  myTween->ResetToStart();
  myTween->PlayForward();
}

void AffectPropItemRewardPanel::OnFinish() { Prompts::CloseWindowOf(*this); }
