// The pages that reward top-ups, and those that sell.

#include "collection/item_state.h"
#include "collection/item_tables.h"
#include "collection/screens/character_detail.h"
#include "collection/screens/item_parts.h"
#include "events/screens/event_page.h"
#include "events/screens/lucky_draw.h"
#include "lobby/lobby_ui_root.h"
#include "net/my_event_manager.h"
#include "protocol/err_code.h"
#include "shop/screens/buy_confirm.h"
#include "shop/screens/gacha.h"
#include "shop/screens/shop_panel.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/ugui_tweener.h"
#include "ui/lists/child_list_ui.h"
#include "ui/widgets/item_widgets.h"

using namespace event_page;

static void OpenTopUp() { OpenShop("Diamond"); }

// ---- topping up

// What the two pages below have in common: a bar that fills as the player pays, and a reward at each of its steps.
class CelebrationChargeLadder : public CelebrationDrawPanel {
 public:
  void Created() override;
  COMPONENT(CelebrationChargeLadder, CelebrationDrawPanel, mySlider, myChargeAmountParent, myChargeButton,
            ChargeAmountText, myRewards)

 protected:
  using Rules = Celebration_ChargeReward;
  const ChargeRewardConfig& Ladder() const;
  int32_t ShowTotal(const Rules::State& info);  // returns what the player has paid during the event
  void BindClaim(Node& button, int32_t index);
  Weak<Node> myChargeAmountParent, myRewards;
  bool inited = false;  // The steps have been built.

 private:
  Weak<Slider> mySlider;
  Weak<Button> myChargeButton;
  Weak<Label> ChargeAmountText;
};
REGISTER_COMPONENT(CelebrationChargeLadder)

void CelebrationChargeLadder::Created() { myChargeButton->OnClick.Add(this, OpenTopUp); }
const ChargeRewardConfig& CelebrationChargeLadder::Ladder() const { return Config<ChargeRewardConfig>(); }

int32_t CelebrationChargeLadder::ShowTotal(const Rules::State& info) {
  List<int32_t> thresholds;
  for (auto& step : Ladder().Rewards) thresholds.push_back(step.ChargeAmount);
  int32_t total = info ? info->ChargeAmount : 0;
  ChargeAmountText->text = ToText(total);
  mySlider->SetValue(BarValue(total, thresholds));
  return total;
}

// The button claims the usual reward of this step. When the reply comes, the player sees what he has got, and the page
// is drawn anew. Some steps also have a turn of the wheel, which is claimed elsewhere.
void CelebrationChargeLadder::BindClaim(Node& button, int32_t index) {
  button.Get<Button>()->OnClick.Add(this, [this, index] {
    myRequest.Run([&] {
      OperPlayerChargeReward::GetReward(myCelebrationId, index, OperPlayerChargeReward::Normal,
                                        [done = ClaimCallback()](auto& rep) { done(rep.CollectionList); });
    });
  });
}

class CelebrationChargeRewardPanel : public CelebrationChargeLadder {
  void RefreshImpl() override;
  void BuildStep(int32_t index, const ChargeRewardItem& step);
  Weak<Node> myParent1, myParent2, myParent3;  // Each has a child for every step: its button, its lock, and its tick.
 public:
  COMPONENT(CelebrationChargeRewardPanel, CelebrationChargeLadder, myParent1, myParent2, myParent3)
};
REGISTER_COMPONENT(CelebrationChargeRewardPanel)

void CelebrationChargeRewardPanel::RefreshImpl() {
  auto& steps = Ladder().Rewards;
  for (auto& marks : {myParent1, myParent2, myParent3}) {
    if (marks->Children().size() != steps.size()) {
      return LogUtils::Error(
          "CelebrationChargeRewardPanel: L != this.Parent1.childCount || L != this.Parent2.childCount || "
          "L != this.Parent3.childCount");
    }
  }
  if (!inited) {
    inited = true;
    for (int32_t i = 0; i < steps.Count(); ++i) BuildStep(i, steps[i]);
  }
  auto info = State<PlayerChargeRewardInfo>();
  ShowTotal(info);
  auto statuses = Rules::CalcProgresses(info, Ladder()).statuses;
  // Of each step one part is shown: its lock, its button or its tick.
  for (int32_t i = 0; i < steps.Count(); ++i)
    ShowStatus(statuses[i], Weak(&ChildAt(myParent2, i)), Weak(&ChildAt(myParent1, i)), Weak(&ChildAt(myParent3, i)));
}

void CelebrationChargeRewardPanel::BuildStep(int32_t index, const ChargeRewardItem& step) {
  LabelOf(&ChildAt(myChargeAmountParent, index)).text =
      LanguageManager::GetText("ChargePanel.chargeAmount", step.ChargeAmount);
  BindClaim(ChildAt(myParent1, index), index);

  // The template has three slots ("0" to "2"), and a background for each number of items ("bg_1" to "bg_3").
  auto& box = ChildAt(myRewards, index);
  auto& reward = RewardOf(step.RewardId);
  auto item = reward.begin();
  for (int32_t slotIndex = 0; slotIndex < 3; ++slotIndex) {
    Ptr slot = box.Child(ToText(slotIndex));
    slot->SetActive(item != reward.end());
    if (item != reward.end()) {
      ShowItem(*slot, item->first, item->second);
      ++item;
    }
    box.Child(Format("bg_{0}", slotIndex + 1))->SetActive(slotIndex + 1 == reward.Count());
  }
}

// The same with a wheel, which is that of the first step whose wheel hasn't been spun in this round.
class CelebrationChargeRewardPanel2 : public CelebrationChargeLadder {
 public:
  void Created() override;
  COMPONENT(CelebrationChargeRewardPanel2, CelebrationChargeLadder, myGou2, myLuckyDrawItems, myLuckyDrawMasks,
            myLuckyDrawBtn, myLuckyDrawPointer, myLuckyDrawLeftCount, myLuckyDrawParam, myAddRoundBtn)

 private:
  void RefreshImpl() override;
  void BuildStep(int32_t index, const ChargeRewardItem& step);
  void ShowWheel(const Rules::State& info);
  void Spin();

  Weak<Node> myGou2, myLuckyDrawItems, myLuckyDrawMasks, myLuckyDrawPointer;
  Weak<Button> myLuckyDrawBtn, myAddRoundBtn;
  Weak<Label> myLuckyDrawLeftCount;
  LuckyDrawUtil::Param myLuckyDrawParam;
  int32_t myLuckyIndex = 0;  // the step whose wheel is shown
};
REGISTER_COMPONENT(CelebrationChargeRewardPanel2)

void CelebrationChargeRewardPanel2::Created() {
  CelebrationChargeLadder::Created();
  myLuckyDrawBtn->OnClick.Add(this, &CelebrationChargeRewardPanel2::Spin);
  auto addRound = [this] {
    OperPlayerChargeReward::AddRound(myCelebrationId, {this, &CelebrationChargeRewardPanel2::Refresh});
  };
  myAddRoundBtn->OnClick.Add(this, [=, this] { myRequest.Run(addRound); });
}

void CelebrationChargeRewardPanel2::RefreshImpl() {
  auto& steps = Ladder().Rewards;
  if (!inited) {
    inited = true;
    for (int32_t i = 0; i < steps.Count(); ++i) BuildStep(i, steps[i]);
  }
  auto info = State<PlayerChargeRewardInfo>();
  int32_t total = ShowTotal(info);
  auto statuses = Rules::CalcProgresses(info, Ladder()).statuses;
  for (int32_t i = 0; i < steps.Count(); ++i) {
    // "gou" is a tick: here for a step that the player has reached, below for a reward that he has claimed.
    ChildAt(myGou2, i).SetActive(total >= steps[i].ChargeAmount);
    auto& cell = ChildAt(myRewards, i);
    SetGray(cell, statuses[i] == RewardStatus::Locked);
    ShowStatus(statuses[i], /*locked=*/Weak<Node>(), List<Weak<Node>>{cell.Child("btn"), cell.Child("effect")},
               Weak(cell.Child("gou")));
  }
  bool isTurning = !waitCollectionList.empty();  // The wheel is drawn anew when it has shown what the player wins.
  if (!steps.empty() && !isTurning) ShowWheel(info);
}

void CelebrationChargeRewardPanel2::BuildStep(int32_t index, const ChargeRewardItem& step) {
  LabelOf(&ChildAt(myChargeAmountParent, index)).text = ToText(step.ChargeAmount);
  auto& cell = ChildAt(myRewards, index);
  cell.SetActive(step.RewardId > 0);  // Some steps have only a wheel.
  ShowItems(*cell.Child("col"), RewardOf(step.RewardId), ShowBareItem);
  BindClaim(*cell.Child("btn"), index);
}

void CelebrationChargeRewardPanel2::ShowWheel(const Rules::State& info) {
  bool areAllSpun = false;  // each wheel in this round
  myLuckyIndex = Rules::NextReward2Index(info, Ladder(), areAllSpun);
  auto& prizes = Ladder().Rewards[myLuckyIndex].RewardIds;
  auto show = [](Node& slot, int32_t id, int32_t count) -> CollectionItemUI& {
    auto& view = ShowItem(slot, id, count);
    view.HideBg();
    return view;
  };
  for (int32_t cell = 0; cell < prizes.Count(); ++cell) {
    ShowItems(ChildAt(myLuckyDrawItems, cell), RewardOf(prizes[cell]), show);
    ChildAt(myLuckyDrawMasks, cell).SetActive(info && info->RewardsGot2.Get(myLuckyIndex).contains(cell));
  }
  SetUsable(*myLuckyDrawBtn, !areAllSpun && Rules::CanGetReward2(info, Ladder(), myLuckyIndex));
  // On a wheel that is still to be spun the pointer stands at the first cell, else at the prize.
  int32_t pointerCell = areAllSpun ? info->LastDrawIndex(myLuckyIndex) : 0;
  LuckyDrawUtil::SetPointerPos(*myLuckyDrawPointer, static_cast<float>(pointerCell), prizes.Count());
  myLuckyDrawLeftCount->text = ToText(Rules::Reward2LeftCount(info, Ladder()));
  Parts::Show(myAddRoundBtn, Rules::CanAddRound(info, Ladder()));
}

void CelebrationChargeRewardPanel2::Spin() {
  SetUsable(*myLuckyDrawBtn, false);  // until Refresh, which runs after the animation, or at once after an error
  int32_t cells = Ladder().Rewards[myLuckyIndex].RewardIds.Count();
  auto drawn = [this, cells](const ChargeRewardResponse& rep) {
    int32_t cell = CelebrationUtils::CheckIndex(rep.DrawIndex, cells, "a wheel's cell") ? rep.DrawIndex : 0;
    ShowRewardsAfter(rep.CollectionList,
                     LuckyDrawUtil::RotatePointer(myLuckyDrawPointer, cell, cells, myLuckyDrawParam));
  };
  OperPlayerChargeReward::GetReward(myCelebrationId, myLuckyIndex, OperPlayerChargeReward::Wheel, {this, drawn},
                                    {this, &CelebrationChargeRewardPanel2::Refresh});
}

class CelebrationFirstChargePanel : public CelebrationPanelBase {
 public:
  void Created() override;
  COMPONENT(CelebrationFirstChargePanel, CelebrationPanelBase, myBtn, myPayAmount)

 private:
  void RefreshImpl() override;
  Weak<Button> myBtn;
  Weak<Label> myPayAmount;
};
REGISTER_COMPONENT(CelebrationFirstChargePanel)

void CelebrationFirstChargePanel::Created() { myBtn->OnClick.Add(this, OpenTopUp); }

void CelebrationFirstChargePanel::RefreshImpl() {
  Me().OnPayAmountUpdate.Add(this, &CelebrationFirstChargePanel::Refresh);  // Me() may be a new record.
  myPayAmount->text = ToText(static_cast<int64_t>(Me().PayAmount.ToDouble()));
}

// ---- the growth fund

class GrowthFundRewardItem : public RewardItem {
 public:
  void Init(const Ref<CelebrationInfo>& cel, int32_t index);
  void SetStatus(int32_t status);
  void OnButtonClick() override;
  COMPONENT(GrowthFundRewardItem, RewardItem, myCanRewardObjs, myRewardedObjs, myOriginColor, myRewardedColor,
            myRewardedTweener)

 private:
  List<Weak<Node>> myCanRewardObjs, myRewardedObjs;
  Color myOriginColor, myRewardedColor;
  Weak<UGUITweener> myRewardedTweener;
  Ref<CelebrationInfo> myCel;
  int32_t myIndex = 0;
  bool myCanReward = false;
  SingleRequest myRequest;
};
REGISTER_COMPONENT(GrowthFundRewardItem)

// Only notes what a press claims. SetReward and SetStatus make the item look right.
void GrowthFundRewardItem::Init(const Ref<CelebrationInfo>& cel, int32_t index) {
  myCel = cel;
  myIndex = index;
}

void GrowthFundRewardItem::SetStatus(int32_t status) {
  myCanReward = status == RewardStatus::Claimable;
  ShowStatus(status, /*locked=*/Weak<Node>(), myCanRewardObjs, myRewardedObjs);
  myIcon->color = status == RewardStatus::Claimed ? myRewardedColor : myOriginColor;
  myRewardedTweener->SetEnabled(myCanReward);  // It moves the item for as long as the player can claim it.
  if (!myCanReward) return myRewardedTweener->node->SetLocalRotation(Quaternion::Identity());
  myRewardedTweener->ResetToStart();
  myRewardedTweener->PlayForward();
}

void GrowthFundRewardItem::OnButtonClick() {
  if (myCanReward) return myRequest.Run([this] { OperPlayerGetGrowthFundReward::DoOperation(myCel, myIndex); });
  RewardItem::OnButtonClick();  // explains the reward
}

class CelebrationGrowthFundPanel : public CelebrationPanelBase {
 public:
  void Created() override;
  COMPONENT(CelebrationGrowthFundPanel, CelebrationPanelBase, mySlider, myProgressTagParent, myLevelObj, myLevelText,
            myRewardLevelsUI, myRewardsUI, myBuyBtn, myUseRealProgress, myCurrencyIcon, myCurrencyText)

 private:
  const GrowthFundConfig& Fund() const;
  void Build();
  void RefreshImpl() override;
  void ShowLevel(int32_t level, const List<int32_t>& levels);
  void AskToBuy();
  static void Refused(int32_t errCode, PlayerItemType currency);

  Weak<Slider> mySlider;
  Weak<Node> myProgressTagParent, myLevelObj;
  Weak<Label> myLevelText, myCurrencyText;
  Weak<ChildListUI> myRewardLevelsUI, myRewardsUI;
  Weak<Button> myBuyBtn;
  bool myUseRealProgress = true;  // The mark of the player's level can stand between two steps, not only on one.
  Weak<Picture> myCurrencyIcon;
  List<Weak<GrowthFundRewardItem>> myRewardItems;
};
REGISTER_COMPONENT(CelebrationGrowthFundPanel)

void CelebrationGrowthFundPanel::Created() {
  myBuyBtn->OnClick.Add(this, &CelebrationGrowthFundPanel::AskToBuy);
  MyEventManager::OnPlayerGrowthFundUpdate.Add(this, &CelebrationGrowthFundPanel::Refresh);
}

const GrowthFundConfig& CelebrationGrowthFundPanel::Fund() const { return Config<GrowthFundConfig>(); }

void CelebrationGrowthFundPanel::Build() {
  auto currency = CollectionManager::GetCollectionInfo(static_cast<int32_t>(Fund().Currency));
  myCurrencyIcon->sprite = ResourceManager::LoadSprite(currency->GetIcon());
  myCurrencyText->text = ToText(Fund().Amount);  // the price of the fund
  mySlider->SetRange(0, static_cast<float>(Fund().RewardIds.Count() - 1));
  myRewardLevelsUI->Clear();
  myRewardsUI->Clear();
  for (int32_t i = 0; i < Fund().RewardIds.Count(); ++i) {
    LabelOf(myRewardLevelsUI->Instantiate()).text = ToText(Fund().Levels[i]);
    auto& item = *myRewardItems.emplace_back(myRewardsUI->Instantiate()->Get<GrowthFundRewardItem>());
    item.Init(myInfo, i);
    if (auto& reward = RewardOf(Fund().RewardIds[i]); !reward.empty())
      item.SetReward(reward.begin()->first, reward.begin()->second);
  }
}

void CelebrationGrowthFundPanel::RefreshImpl() {
  Me().OnLevelUpdate.Add(this, [this](Player&) { Refresh(); });  // Me() may be a new record.
  if (myRewardItems.empty()) Build();
  myLevelText->text = LanguageManager::GetText("growth_fund_level", Me().Level);
  Parts::Show(myBuyBtn, !Celebration_GrowthFund::IsBought(*myInfo, Me()));
  auto steps = Celebration_GrowthFund::CalcProgresses(*myInfo, Me());
  for (int32_t i = 0; i < myRewardItems.Count(); ++i) myRewardItems[i]->SetStatus(steps.statuses[i]);
  ShowLevel(Me().Level, Fund().Levels);
}

// Moves the mark of the player's level along those of the steps, which it shares the parent with. All of them stand at
// a share of its width, and so keep their places when the page becomes wider.
void CelebrationGrowthFundPanel::ShowLevel(int32_t level, const List<int32_t>& levels) {
  auto placeOf = [this](int32_t index) { return ChildAt(myProgressTagParent, index).rect->Get().anchorMin.x; };
  int32_t step = 0;  // the last one that the player has reached
  while (levels.HasIndex(step + 1) && levels[step + 1] <= level) ++step;
  float place = placeOf(step);
  float beyond = 0;  // how far he has come from there to the next one, 0 to 1
  if (myUseRealProgress && levels.HasIndex(step + 1) && level > levels[step]) {
    beyond = static_cast<float>(level - levels[step]) / static_cast<float>(levels[step + 1] - levels[step]);
    place = std::lerp(place, placeOf(step + 1), beyond);
  }
  mySlider->SetValue(static_cast<float>(step) + beyond);
  myLevelObj->rect->SetAnchors({place, 0.5f}, {place, 0.5f});
}

void CelebrationGrowthFundPanel::AskToBuy() {
  Text question = LanguageManager::GetText("buy_growth_fund_confirm_text", Fund().Amount,
                                           ItemParts::NameInSentence(Fund().Currency), TextOrItself(myInfo->Name));
  auto buy = [cel = myInfo] {
    OperPlayerBuyGrowthFund::DoOperation(
        cel, [] { Prompts::Tell("buy_growth_fund_success"); },
        [cel](int32_t errCode) { Refused(errCode, cel->Config<GrowthFundConfig>().Currency); });
  };
  ConfirmDialog::Popup(question, {this, [=, this] { myRequest.Run(buy); }});
}

void CelebrationGrowthFundPanel::Refused(int32_t errCode, PlayerItemType currency) {
  if (errCode != ErrCode::MONEY_NOT_ENOUPH) return MessageDialog::Popup(errCode);
  Text text = LanguageManager::GetText(Format("{0}_not_enough", currency));
  if (currency != PlayerItemType::Diamond && currency != PlayerItemType::Money) return MessageDialog::Popup(text);
  ConfirmDialog::Popup(text, [currency] { OpenShop(Text(NameOf(currency))); });
}

// ---- packages and discounts

class CelebrationBuyPackagePanel : public CelebrationPanelBase {
 public:
  void Created() override;
  COMPONENT(CelebrationBuyPackagePanel, CelebrationPanelBase, myBuyBtns, myPriceTexts, myContents)

 private:
  void RefreshImpl() override;
  List<Weak<Button>> myBuyBtns;
  List<Weak<Label>> myPriceTexts;
  List<Weak<Node>> myContents;
};
REGISTER_COMPONENT(CelebrationBuyPackagePanel)

void CelebrationBuyPackagePanel::Created() {
  for (int32_t i = 0; i < myBuyBtns.Count(); ++i)
    myBuyBtns[i]->OnClick.Add(this,
                              [this, i] { BuyPackageConfirmPanel::Popup(Config<BuyPackageConfig>().PackageIds[i]); });
}

void CelebrationBuyPackagePanel::RefreshImpl() {
  auto& ids = Config<BuyPackageConfig>().PackageIds;
  for (int32_t i = 0; i < ids.Count(); ++i) {
    auto& package = *CollectionPackageManager::GetInfo(ids[i]);
    int64_t price = 0;
    for (auto& [item, itemPrice] : package.Price) price += itemPrice;
    myPriceTexts[i]->text = ToText(price);
    if (myContents.HasIndex(i)) ShowItems(*myContents[i], package.Collections);
  }
}

class CelebrationAllDiscountPanel : public CelebrationPanelBase {
 public:
  void Created() override;
  COMPONENT(CelebrationAllDiscountPanel, CelebrationPanelBase, myButton)

 private:
  Weak<Button> myButton;
};
REGISTER_COMPONENT(CelebrationAllDiscountPanel)

void CelebrationAllDiscountPanel::Created() {
  myButton->OnClick.Add(this, [] { OpenShop("DailyRecommendation"); });
}

class CelebrationCollectionDiscountPanelItem : public Component {
 public:
  void Created() override;
  void Init(CelebrationPanelBase& panel, int32_t colId);
  COMPONENT(CelebrationCollectionDiscountPanelItem, Component, myBtn, myPrice1, myPrice2, discountGos, mySlot, myName,
            Optional, myGotoBtn, myMoneyPrice1, myMoneyPrice2, noDiscountGos)

 private:
  using Labels = List<Weak<Label>>;
  // Writes the ordinary price and the present one. Returns whether they differ.
  bool ShowPrices(PlayerItemType currency, const Labels& before, const Labels& after);
  bool IsHeroOrCostume() const;
  void Buy();
  void GoTo();

  Weak<Button> myBtn, myGotoBtn;
  Labels myPrice1, myPrice2, myMoneyPrice1, myMoneyPrice2;  // before and after the discount
  List<Weak<Node>> discountGos, noDiscountGos;
  Weak<Node> mySlot;
  Weak<Label> myName;
  Weak<CelebrationPanelBase> myPanel;
  Ptr<const CollectionInfo> myInfo;
};
REGISTER_COMPONENT(CelebrationCollectionDiscountPanelItem)

void CelebrationCollectionDiscountPanelItem::Created() {
  myBtn->OnClick.Add(this, &CelebrationCollectionDiscountPanelItem::Buy);
  if (myGotoBtn) myGotoBtn->OnClick.Add(this, &CelebrationCollectionDiscountPanelItem::GoTo);
}

void CelebrationCollectionDiscountPanelItem::Init(CelebrationPanelBase& panel, int32_t colId) {
  myPanel = &panel;
  myInfo = CollectionManager::GetCollectionInfo(colId);
  auto currency = myInfo->HasPrice(PlayerItemType::Diamond) ? PlayerItemType::Diamond : myInfo->PreferBuyItemType();
  bool reduced = ShowPrices(currency, myPrice1, myPrice2);  // 1 and 2: without and with the discount
  // Only a template for items that are also sold for gold has these labels.
  ShowPrices(PlayerItemType::Money, myMoneyPrice1, myMoneyPrice2);
  bool isOwned = Me().ExistCollection(colId);
  Parts::Show(discountGos, reduced && !isOwned);  // What can't be bought any more has no sale's tag.
  Parts::Show(noDiscountGos, !reduced);
  SetUsable(*myBtn, !isOwned);
  ShowItem(*mySlot, colId, /*count=*/1);
  Parts::SetText(myName, LanguageManager::GetText(myInfo->Name));
}

bool CelebrationCollectionDiscountPanelItem::ShowPrices(PlayerItemType currency, const Labels& before,
                                                        const Labels& after) {
  int32_t usual = myInfo->GetPrice(currency);
  int32_t now = ItemState::Price(myInfo->Id, currency);
  for (auto& label : before) label->text = ToText(usual);
  for (auto& label : after) label->text = ToText(now);
  return now != usual;
}

bool CelebrationCollectionDiscountPanelItem::IsHeroOrCostume() const {
  return myInfo->CollectionType == CollectionType::Character || myInfo->CollectionType == CollectionType::CharacterSkin;
}

void CelebrationCollectionDiscountPanelItem::Buy() {
  // A costume is only of use with its hero. If the player hasn't got him, he is asked whether he wants to see him
  // first.
  int32_t hero = myInfo->CharacterId;
  bool isCostume = IsHeroOrCostume() && myInfo->Id != hero;
  if (!isCostume || Me().ExistCollection(hero))  // Buy asks for his consent to the price.
    return UnlockRewardBtn::Buy(myInfo->Id, {myPanel.get(), &CelebrationPanelBase::Refresh});
  Prompts::Ask([hero] { CharacterDetailPanel::Open(hero); }, "CharacterDetailPanel.needCharacter");
}

void CelebrationCollectionDiscountPanelItem::GoTo() {
  if (IsHeroOrCostume())
    CharacterDetailPanel::Open(myInfo->Id);
  else if (myInfo->CollectionType == CollectionType::GameToy || myInfo->CollectionType == CollectionType::WeaponSkin)
    ShopPanel::SwitchToDailyRecommendation("Toy");
  else
    LogUtils::Error("the item {} has no screen to go to", myInfo->Id);
}

class CelebrationCollectionDiscountPanel : public CelebrationPanelBase {
  void RefreshImpl() override;
  List<Weak<CelebrationCollectionDiscountPanelItem>> myItems;

 public:
  COMPONENT(CelebrationCollectionDiscountPanel, CelebrationPanelBase, myItems)
};
REGISTER_COMPONENT(CelebrationCollectionDiscountPanel)

void CelebrationCollectionDiscountPanel::RefreshImpl() {
  for (int32_t i = 0; i < myItems.Count(); ++i)
    myItems[i]->Init(*this, Config<CollectionDiscountConfig>().CollectionIds[i]);
}

class CelebrationNiuDanPanel : public CelebrationPanelBase {
 public:
  void Created() override;
  COMPONENT(CelebrationNiuDanPanel, CelebrationPanelBase, myOpenBtn, myWKDisplay)

 private:
  void RefreshImpl() override;
  Weak<Button> myOpenBtn;
  Weak<NiuDanWKDisplay> myWKDisplay;
};
REGISTER_COMPONENT(CelebrationNiuDanPanel)

void CelebrationNiuDanPanel::Created() {
  myOpenBtn->OnClick.Add(this, [this] {
    BuyNiuDanPanel::sTargetCelId = myCelebrationId;
    OpenShop("NiuDan");
  });
}

void CelebrationNiuDanPanel::RefreshImpl() { myWKDisplay->Init(myCelebrationId); }

// ---- a sale outside of the events' window: any template can have one

class CelebrationProductUnit : public Component {
 public:
  void Init(int32_t celId, const SellProductInfo& product);
  void RefreshAmount();
  void Created() override;
  void Enabled() override;
  COMPONENT(CelebrationProductUnit, Component, mySubjectText, myDiamondText, myIcon, myBuyBtn, myOwnGo, myOwnText)

 private:
  int32_t Price() const;
  void Buy();
  Weak<Label> mySubjectText, myDiamondText, myOwnText;
  Weak<Picture> myIcon;
  Weak<Button> myBuyBtn;
  Weak<Node> myOwnGo;
  int32_t celebrationId = 0;
  Ptr<const CollectionInfo> collectionInfo;
  SingleRequest myRequest;
};
REGISTER_COMPONENT(CelebrationProductUnit)

void CelebrationProductUnit::Init(int32_t celId, const SellProductInfo& product) {
  celebrationId = celId;
  collectionInfo = CollectionManager::GetCollectionInfo(product.CollectionId);
  mySubjectText->text = LanguageManager::GetText(collectionInfo->Name);
  myDiamondText->text = ToText(Price());
  myIcon->sprite = ResourceManager::LoadSprite(collectionInfo->GetIcon());
  RefreshAmount();
}

void CelebrationProductUnit::RefreshAmount() {
  if (!collectionInfo) return;  // Enabled comes before Init.
  int32_t owned = Me().GetCollectionAmount(collectionInfo->Id);
  myOwnGo->SetActive(owned > 0);
  myOwnText->text = ToText(owned);
  Parts::Show(myBuyBtn, ItemState::CanReceive(Me(), *collectionInfo));
}

void CelebrationProductUnit::Created() { myBuyBtn->OnClick.Add(this, &CelebrationProductUnit::Buy); }
void CelebrationProductUnit::Enabled() { RefreshAmount(); }
int32_t CelebrationProductUnit::Price() const { return collectionInfo->GetPrice(collectionInfo->PreferBuyItemType()); }

void CelebrationProductUnit::Buy() {
  if (Me().GetPlayerItem(collectionInfo->PreferBuyItemType()) < Price())
    return Prompts::Ask(OpenTopUp, "Diamond_not_enough");  // Events sell for diamonds.
  OnRewards bought{this, [this](const EventRewards& items) {
                     LobbyUIRoot::PopupRewardInQueue(items);
                     RefreshAmount();
                   }};
  auto buy = [=, this] { OperPlayerBuyCelebration::DoOperation(celebrationId, collectionInfo->Id, bought); };
  Prompts::Ask({this, [=, this] { myRequest.Run(buy, myBuyBtn); }}, "buy_celebration_confim", Price(),
               mySubjectText->text);
}

class CelebrationShop : public Component {
 public:
  void Started() override;
  COMPONENT(CelebrationShop, Component, myGrid, myPrefab, myCelebrationId)

 private:
  Weak<Node> myGrid, myPrefab;
  int32_t myCelebrationId = 0;
};
REGISTER_COMPONENT(CelebrationShop)

void CelebrationShop::Started() {
  auto& sale = CelebrationManager::GetInfo(myCelebrationId)->Config<SellConfig>();
  UIUtils::InitListItems(
      sale.SellProductList, *myGrid, *myPrefab, /*deleteRedundantChildren=*/true,
      [&](Node& unit, int, auto& product) { unit.Get<CelebrationProductUnit>()->Init(myCelebrationId, product); });
}
