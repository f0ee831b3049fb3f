// The windows around the battle pass: buying it and its levels, what the player misses without it, and a new level.

#include "account/me.h"
#include "progression/battle_pass.h"
#include "progression/screens/battle_pass_panel.h"
#include "progression/season_manager.h"
#include "ui/dialogs/prompts.h"
#include "ui/lists/scroll_grid.h"
#include "ui/refresh_time.h"
#include "ui/windows/window_name.h"

// The items of all rewards of this season's pass for which `fits` is true.
static RewardEntries EntriesWhere(auto fits) {
  RewardEntries entries;
  for (auto& slot : BattleRewardManager::GetRewards(Me().Season)) {
    if (!fits(*slot)) continue;
    for (auto& [id, count] : slot->Reward) entries.push_back({id, count});
  }
  return entries;
}

// Nothing is sold for the pass of a season that is over. The window of an offer then tells that and closes. Returns
// whether it is too late already; otherwise `end` waits for the moment. That wait ends when a page covers the window,
// so it begins anew in Enabled.
static bool ClosesAtSeasonEnd(Component& offer, RefreshTime& end) {
  auto close = [&offer] {
    WindowManager::Instance()->Close(WindowName::CONFIRM_DIALOG);  // the offer's question whether to buy, if it is open
    Prompts::CloseWindowOf(offer);
    Prompts::Tell("battle_pass_season_over");
  };
  if (SeasonManager::IsPlayerSeasonOver()) {
    close();
    return true;
  }
  if (auto next = SeasonManager::SeasonAfterPlayers()) end.Set(offer, next->StartTime, close);
  return false;
}

class BattleLevelUpPanel : public Component {
 public:
  void OnOpen();
  MESSAGES(OnOpen)
  void Created() override;
  void Disabled() override;
  COMPONENT(BattleLevelUpPanel, Component, myLevelText, myUpLevelText, myCloseBtn, myShowCloseTime)

 private:
  Weak<Label> myLevelText, myUpLevelText;
  Weak<Node> myCloseBtn;
  float myShowCloseTime = 0;
};
REGISTER_COMPONENT(BattleLevelUpPanel)

void BattleLevelUpPanel::Created() {
  // The Escape key closes the window only once its button has appeared.
  node->Get<PopupWindow>()->OnEscapeClickEvent.Add(this, [this](PopupWindow& window) {
    if (window.myEscapeClose && myCloseBtn->IsActive()) Prompts::CloseWindowOf(*this);
  });
}

void BattleLevelUpPanel::OnOpen() {
  myLevelText->text = ToText(Me().BattleLevel());
  myUpLevelText->text = LanguageManager::GetText("battle_level_up", Me().BattleLevel());
  // The button comes a moment later, so that no hasty tap closes the window unseen.
  myCloseBtn->SetActive(false);
  After(myShowCloseTime, [this] { myCloseBtn->SetActive(true); });
}

// A page may cover the window before the button has appeared. The player needs it when the page is gone.
void BattleLevelUpPanel::Disabled() { myCloseBtn->SetActive(true); }

class BuyBattlePassPanel : public Component {
 public:
  void OnOpen();
  MESSAGES(OnOpen)
  void Created() override;
  void Enabled() override;
  COMPONENT(BuyBattlePassPanel, Component, myBuyPassBtn, myBuyPassLevelBtn, myPassPriceText, myPassLevelPriceText,
            myPassLevelText, myBattlePassImages, myPlus)

 private:
  void Offer(bool buyLevel);
  void Close();
  void OnPassUnLockClose(PopupWindow& window);
  Weak<Button> myBuyPassBtn, myBuyPassLevelBtn;
  Weak<Label> myPassPriceText, myPassLevelPriceText, myPassLevelText;
  List<Weak<RawImage>> myBattlePassImages;
  Weak<Node> myPlus;  // the dearer offer
  SingleRequest myRequest;
  RefreshTime mySeasonEnd;
};
REGISTER_COMPONENT(BuyBattlePassPanel)

void BuyBattlePassPanel::Created() {
  myBuyPassBtn->OnClick.Add(this, [this] { Offer(/*buyLevel=*/false); });
  myBuyPassLevelBtn->OnClick.Add(this, [this] { Offer(/*buyLevel=*/true); });
  // The player may have bought the pass although the reply was lost. His record then tells it after the next login.
  MeManager::Instance()->OnPlayerUpdate.Add(this, [this] {
    if (IsActive() && Me().HasBattlePass) Prompts::CloseWindowOf(*this);
  });
}

void BuyBattlePassPanel::Enabled() {
  // A window that is just opening must run OnOpen before it can be closed.
  After(0, [this] { ClosesAtSeasonEnd(*this, mySeasonEnd); });
}

void BuyBattlePassPanel::OnOpen() {
  if (ClosesAtSeasonEnd(*this, mySeasonEnd)) return;
  myPlus->SetActive(SeasonManager::HasRoomForPassLevels(Me()));
  myPassPriceText->text = Format("x{0}", SeasonManager::GetPlayerSeason().PassPrice);
  myPassLevelPriceText->text = Format("x{0}", SeasonManager::GetPlayerSeason().PassLevelPrice);
  myPassLevelText->text = ToText(SeasonManager::GetPlayerSeason().PassLevel);
  auto artwork = ResourceManager::LoadTexture(Format("BattlePass/{0}", Me().Season));
  for (auto& image : myBattlePassImages) image->texture = artwork;
}

// With `buyLevel` it is the dearer pass, which comes with its first levels.
void BuyBattlePassPanel::Offer(bool buyLevel) {
  auto question =
      buyLevel
          ? LanguageManager::GetText("battle_pass_level_buy_confirm", SeasonManager::GetPlayerSeason().PassLevelPrice)
          : LanguageManager::GetText("battle_pass_buy_confirm", SeasonManager::GetPlayerSeason().PassPrice);
  auto buy = [=, this] { OperPlayerBuyBattlePass::DoOperation(buyLevel, {this, &BuyBattlePassPanel::Close}); };
  ConfirmDialog::Popup(question, {this, [=, this] { myRequest.Run(buy); }});
}

// The player has bought the pass. If levels came with it, their window has opened already: it closes, and comes again
// after the window that tells of the pass.
void BuyBattlePassPanel::Close() {
  auto& windows = *WindowManager::Instance();
  bool levelled = windows.IsWindowPopup(WindowName::BATTLE_LEVEL_UP_PANEL);
  if (levelled) windows.Close(WindowName::BATTLE_LEVEL_UP_PANEL);
  auto unlock = WindowManager::Open<PopupWindow>(WindowName::BATTLE_PASS_UNLOCK_PANEL);
  // This window is closed below, but not destroyed, so it hears when the other one closes.
  if (levelled) unlock->OnCloseEvent.Add(this, &BuyBattlePassPanel::OnPassUnLockClose);
  windows.Close(*node);
}

void BuyBattlePassPanel::OnPassUnLockClose(PopupWindow& window) {
  window.OnCloseEvent.Remove(this, &BuyBattlePassPanel::OnPassUnLockClose);
  WindowManager::Instance()->Popup(WindowName::BATTLE_LEVEL_UP_PANEL);
}

class BuyBattleLevelPanel : public Component {
 public:
  void OnOpen();
  MESSAGES(OnOpen)
  void Created() override;
  void Enabled() override;
  COMPONENT(BuyBattleLevelPanel, Component, myBattleLevelText, myBuyLevelText, myPriceText, myBuyLevelSlider,
            myBuyLevelLeftBtn, myBuyLeveRightBtn, myBuyLeveBtn, myItemPrefab)

 private:
  int32_t Levels() const { return ClampTo<int32_t>(std::round(myBuyLevelSlider->Value())); }
  void OnSlider(float) { UpdateContent(); }
  void UpdateContent();
  void OnBuyBtnClick();
  Weak<Label> myBattleLevelText, myBuyLevelText, myPriceText;
  Weak<Slider> myBuyLevelSlider;
  Weak<Button> myBuyLevelLeftBtn, myBuyLeveRightBtn, myBuyLeveBtn;
  Weak<BattleRewardItemUI> myItemPrefab;
  SingleRequest myRequest;
  RefreshTime mySeasonEnd;
};
REGISTER_COMPONENT(BuyBattleLevelPanel)

void BuyBattleLevelPanel::Created() {
  myBuyLevelSlider->OnValueChanged.Add(this, &BuyBattleLevelPanel::OnSlider);
  myBuyLevelLeftBtn->OnClick.Add(this, [this] { myBuyLevelSlider->SetValue(static_cast<float>(Levels() - 1)); });
  myBuyLeveRightBtn->OnClick.Add(this, [this] { myBuyLevelSlider->SetValue(static_cast<float>(Levels() + 1)); });
  myBuyLeveBtn->OnClick.Add(this, &BuyBattleLevelPanel::OnBuyBtnClick);
  MeManager::Instance()->OnPlayerUpdate.Add(this, [this] {
    if (IsActive()) OnOpen();
  });
}

void BuyBattleLevelPanel::Enabled() {
  // A window that is just opening must run OnOpen before it can be closed.
  After(0, [this] { ClosesAtSeasonEnd(*this, mySeasonEnd); });
}

void BuyBattleLevelPanel::OnOpen() {
  if (ClosesAtSeasonEnd(*this, mySeasonEnd)) return;
  int32_t remaining = SeasonManager::GetPlayerSeason().MaxLevel - Me().BattleLevel();
  if (remaining < 1) return Prompts::CloseWindowOf(*this);
  myBattleLevelText->text = LanguageManager::GetText("battle_pass_current_level", Me().BattleLevel());
  // One can buy no more levels at once than the first page of the track has.
  myBuyLevelSlider->SetRange(1, static_cast<float>(std::min(remaining, SeasonManager::GetPlayerSeason().LevelSplit)));
  myBuyLevelSlider->SetValue(1);
  UpdateContent();
}

void BuyBattleLevelPanel::UpdateContent() {
  int32_t level = Me().BattleLevel();
  myBuyLevelText->text = LanguageManager::GetText("battle_pass_buy_level", Levels());
  myPriceText->text = ToText(Levels() * SeasonManager::GetPlayerSeason().LevelPrice);
  auto rewards = EntriesWhere([&](auto& slot) {
    return slot.Level > level && slot.Level <= level + Levels() && (!slot.IsAddition || Me().HasBattlePass);
  });
  UIUtils::FillList(*myItemPrefab, rewards, [](BattleRewardItemUI& unit, auto& entry) {
    auto& [id, count] = entry;
    unit.Init(id, count, /*index=*/0);  // Here all of them look like the first reward of a level.
  });
}

void BuyBattleLevelPanel::OnBuyBtnClick() {
  int32_t levels = Levels();
  auto buy = [=, this] { OperPlayerBuyBattleLevel::DoOperation(levels, {this, &BuyBattleLevelPanel::OnOpen}); };
  // Run keeps the button switched off until the reply comes.
  Prompts::Ask({this, [=, this] { myRequest.Run(buy, myBuyLeveBtn); }}, "battle_pass_buy_level_confirm",
               levels * SeasonManager::GetPlayerSeason().LevelPrice, levels, Me().BattleLevel() + levels);
}

// Shows a player without the pass what it would have given him by now. The CollectionRewardDialog on the same node
// shows what he has just claimed.
class BattleRewardDialog : public Component {
 public:
  void OnOpen() {
    rewards = EntriesWhere([](auto& slot) { return slot.IsAddition && slot.Level <= Me().BattleLevel(); });
    myScrollGrid->Init(*myItemPrefab, rewards.Count());
  }
  MESSAGES(OnOpen)
  void Created() override;
  COMPONENT(BattleRewardDialog, Component, myBuyBattlePassBtn, myItemPrefab, myScrollGrid)

 private:
  Weak<Button> myBuyBattlePassBtn;
  Weak<Node> myItemPrefab;
  Weak<ScrollGrid> myScrollGrid;
  RewardEntries rewards;
};
REGISTER_COMPONENT(BattleRewardDialog)

void BattleRewardDialog::Created() {
  myScrollGrid->OnFillItem.Add(this, [this](int index, Node& unit) {
    auto& [id, count] = rewards[index];
    unit.Get<BattleRewardItemUI>()->Init(id, count, /*index=*/0);
  });
  myBuyBattlePassBtn->OnClick.Add(this, [this] {
    Prompts::CloseWindowOf(*this);
    WindowManager::Instance()->Popup(WindowName::BUY_BATTLE_PASS_PANEL);
  });
}
