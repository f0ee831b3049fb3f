#include "progression/screens/battle_pass_panel.h"

#include "account/me.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/item_views.h"
#include "collection/screens/reward_model.h"
#include "engine/ui/scroll_view.h"
#include "lobby/red_points.h"
#include "net/my_event_manager.h"
#include "progression/battle_pass.h"
#include "progression/season_manager.h"
#include "protocol/source_operate.h"
#include "ui/effects/attract_effect.h"
#include "ui/effects/tween_kinds.h"
#include "ui/lists/scroll_grid.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(BattleRewardItemUI)
REGISTER_COMPONENT(BattleRewardItem)
REGISTER_COMPONENT(BattleRewardPreview)
REGISTER_COMPONENT(BattlePassPanel)

static int32_t TrackLength() {
  return std::min(SeasonManager::GetPlayerSeason().MaxLevel, BattleRewardManager::GetMaxLevel(Me().Season));
}
// The track has two pages. This is the number of levels on the first one.
static int32_t FirstPageLength() { return std::min(SeasonManager::GetPlayerSeason().LevelSplit, TrackLength()); }

// ---- rewards

// `index` is the place of this reward among those of its level. Windows that show no levels give 0.
void BattleRewardItemUI::Init(int32_t collectionId, int32_t count, int32_t index) {
  constexpr int32_t kHeroCardBox = 12010;
  auto& info = ItemParts::InfoOf(collectionId);
  bool diamonds = collectionId == static_cast<int32_t>(PlayerItemType::Diamond);
  myItemUI->Init(info, count, /*showRedPoint=*/true);
  // What is precious has an effect behind it.
  Parts::Show(myNormalEffect, index == 0 && diamonds);  // The first reward of a level is for everybody.
  Parts::Show(myPurpleEffect,
              info.Quality == CollectionQuality::Purple || diamonds || info.CollectionType == CollectionType::GameToy);
  Parts::Show(myGoldEffect, info.Quality == CollectionQuality::Gold);
  Parts::Show(myHeroExperienceCardUI,
              info.CollectionType == CollectionType::HeroExperienceCard || collectionId == kHeroCardBox);
}

RewardEntries BattleRewardItem::EntriesOf(int32_t level) {
  RewardEntries entries;
  for (auto& slot : BattleRewardManager::GetRewardsByLevel(level, Me().Season)) {
    // Keeps the place of a reward that this level doesn't have.
    if (slot->Reward.empty()) entries.push_back({0, 0});
    for (auto& [id, count] : slot->Reward) entries.push_back({id, count});
  }
  return entries;
}

void BattleRewardItem::Created() {
  myGetBtn->OnClick.Add(
      this, [this] { myRequest.Run([&] { OperPlayerGetBattleReward::DoOperation(myBattleLevel, OnStateUpdate); }); });
  for (int i = 0; i < myRewardUnits.Count(); ++i) {
    // A tap on the reward that is chosen already switches its toggle off. The panel then switches it on again.
    myRewardUnits[i]->node->Get<Toggle>()->OnValueChanged.Add(this, [this, i](bool) {
      if (!myShowing) OnSelectReward(myBattleLevel, i);  // else the panel has set the toggle, not the player
    });
  }
}

void BattleRewardItem::Init(int32_t battleLevel, int32_t selectLevel, int32_t selectIndex) {
  myBattleLevel = std::min(battleLevel, TrackLength());
  myLevelText->text = LanguageManager::GetText("battle_pass_level", myBattleLevel);
  auto entries = EntriesOf(myBattleLevel);
  // A reward that this level doesn't have is an entry with the id 0.
  for (int i = 0; i < myRewardUnits.Count(); ++i) {
    auto [id, count] = ItemParts::ValueAt(entries, i);
    Parts::Show(myRewardUnits[i], id >= 1);
    if (id >= 1) myRewardUnits[i]->Init(id, count, i);
  }
  UpdateSelectReward(selectLevel, selectIndex);
  UpdateState();
}

bool BattleRewardItem::UpdateState() {
  bool reached = Me().BattleLevel() >= myBattleLevel;
  bool claimable = false;
  Parts::Show(myBaseLock, !reached);
  Parts::Show(myAdditionLock, !reached || !Me().HasBattlePass);
  for (auto& slot : BattleRewardManager::GetRewardsByLevel(myBattleLevel, Me().Season)) {
    // Additional rewards are for those who have bought the pass.
    Parts::Show(slot->IsAddition ? myAdditionGetFlag : myBaseGetFlag,
                !slot->Reward.empty() && Me().BattleRewardSet.contains(slot->Id));
    claimable |= slot->CanGet(Me());
  }
  Parts::Show(myGetBtn, claimable);
  return claimable;
}

void BattleRewardItem::UpdateSelectReward(int32_t level, int32_t index) {
  myShowing = true;  // so that the toggles' events don't count as the player's choice
  for (int i = 0; i < myRewardUnits.Count(); ++i)
    myRewardUnits[i]->node->Get<Toggle>()->SetOn(level == myBattleLevel && i == index);
  myShowing = false;
}

void BattleRewardItem::SelectReward() {
  for (int i = 0; i < myRewardUnits.Count(); ++i)
    if (myRewardUnits[i]->node->IsActiveSelf()) return OnSelectReward(myBattleLevel, i);
}

void BattleRewardPreview::Init(const CollectionInfo& info, int32_t count) {
  bool asModel = myModel->Init(info);  // An item without a model is shown by its icon.
  myItemSlot->SetActive(!asModel);
  if (asModel)
    myModel->Play();
  else
    CollectionItemManager::Instance()->ShowIn(*myItemSlot, info.Id, count);
  mySelectRewardName->text = ItemParts::Name(info.Id);
  mySelectRewardDesc->text = ItemParts::Description(info);
}

// The dot on a button that tells of rewards to be claimed.
class BattleRewardRedPoint : public RedPoint {
  // Called when the player's record has come, and for each new one. Add replaces the listeners of the last call.
  void HandlePlayerUpdate() override {
    Me().OnPlayerItemUpdate.Add(this, &BattleRewardRedPoint::OnItemUpdate);
    MyEventManager::OnBattleRewardRecived.Add(this, &BattleRewardRedPoint::Refresh);
    Refresh();
  }
  void OnItemUpdate(Player&, PlayerItemType type, DCSourceOperate, int32_t) {
    if (type == PlayerItemType::BattleExp) Refresh();
  }
  void Refresh() { Show(!BattleRewardManager::AllCanGetLevels(Me()).empty()); }
  int32_t WaitingCount() override { return BattleRewardManager::AllCanGetLevels(Me()).Count(); }

 public:
  COMPONENT(BattleRewardRedPoint, RedPoint)
};
REGISTER_COMPONENT(BattleRewardRedPoint)

// ---- the panel

void BattlePassPanel::Created() {
  myScrollGrid->OnFillItem.Add(this, [this](int index, Node& item) {
    auto& row = *item.Get<BattleRewardItem>();
    Connect(row);
    row.Init(LevelAt(index), mySelectLevel, mySelectIndex);
  });
  myScrollGrid->OnVisibleItemUpdate.Add(this, &BattlePassPanel::OnVisibleItemUpdate);
  Connect(*myNextRewardItem);
  myCrossNextBtn->OnClick.Add(this, [this] { ShowPage(/*second=*/true, /*position=*/0); });
  myCrossPreviouBtn->OnClick.Add(this, [this] { ShowPage(/*second=*/false, /*position=*/1); });
  myGetAllBtn->OnClick.Add(
      this, [this] { myRequest.Run([&] { OperPlayerGetBattleReward::DoOperation(/*battleLevel=*/0); }); });
  MyEventManager::OnBattleRewardRecived.Add(this, &BattlePassPanel::UpdateState);
  myBattleToggle->OnValueChanged.Add(this, [this](bool on) {
    if (on) Enabled();
  });
  myEffect->OnArrived.Add(this, &BattlePassPanel::OnArrived);
}

// Experience flies from a claimed task to the level's number. One piece of it has arrived there.
void BattlePassPanel::OnArrived() {
  Parts::Replay(myArrivedEffect);
  myScale->ResetToBeginning();
  myScale->PlayForward();
}

void BattlePassPanel::Connect(BattleRewardItem& row) {
  row.OnSelectReward = {this, &BattlePassPanel::OnSelectReward};
  row.OnStateUpdate = {this, &BattlePassPanel::UpdateState};
}

void BattlePassPanel::Enabled() {
  // Once the next season has begun, the player can still claim what the last one has brought him, but buys nothing more
  // for it.
  if (auto next = SeasonManager::SeasonAfterPlayers())
    mySeasonEnd.Set(*this, next->StartTime, [this] { UpdateState(); });
  if (myReady) {  // The player's record has arrived.
    RefreshScrollGrid();
    UpdateState();
  }
}

// The player's record has come, or a new one, as after a lost link.
void BattlePassPanel::HandlePlayerUpdate() {
  myReady = true;
  myBattleLevel = Me().BattleLevel();
  ShowExp(Me().BattleExp());
  Me().OnPlayerItemUpdate.Add(this, &BattlePassPanel::OnPlayerItemUpdate);
  if (IsActive()) Enabled();  // If it ran before the record came, it has shown nothing yet.
}

void BattlePassPanel::OnPlayerItemUpdate(Player& player, PlayerItemType type, DCSourceOperate, int32_t) {
  if (type != PlayerItemType::BattleExp) return;
  bool levelUp = player.BattleLevel() > myBattleLevel;
  myBattleLevel = player.BattleLevel();
  if (levelUp && IsActive()) WindowManager::Instance()->Popup(WindowName::BATTLE_LEVEL_UP_PANEL);
  UpdateState();  // This also starts the animation of the experience.
}

void BattlePassPanel::UpdateState() {
  if (!IsActive()) return;
  bool hasPass = Me().HasBattlePass;
  bool isOver = SeasonManager::IsPlayerSeasonOver();
  if (myBattleExp != Me().BattleExp()) Run(myAnimation, AddBattleExp());
  Parts::Show(myBuyLevelBtn, hasPass && !isOver && Me().BattleLevel() < SeasonManager::GetPlayerSeason().MaxLevel);
  constexpr size_t kFewLevels = 2;  // so few are claimed one by one
  Parts::Show(myGetAllBtn, hasPass && BattleRewardManager::AllCanGetLevels(Me()).size() > kFewLevels);
  Parts::Show(myAdditionRewardLock, !hasPass);
  Parts::Show(myBuyPassBtn, !hasPass && !isOver);
  for (auto& [index, item] : myScrollGrid->GetVisibleItems()) item->Get<BattleRewardItem>()->UpdateState();
  myNextRewardItem->UpdateState();
}

void BattlePassPanel::ShowExp(int32_t exp) {
  int32_t season = Me().Season;
  myBattleExp = exp;
  myBattleLevelText->text = ToText(SeasonManager::GetBattleLevel(exp, season));
  myBattleExpText->text = Format("{0}/{1}", SeasonManager::GetCurrentBattleLevelExp(exp, season),
                                 SeasonManager::GetBattleExpPerLvel(exp, season));
  myBattleExpSlider->SetValue(SeasonManager::GetCurrentBattleLevelExpPercent(exp, season));
}

// Lets the bar run from the experience that it shows to what the player has now.
Routine BattlePassPanel::AddBattleExp() {
  int32_t from = myBattleExp, to = Me().BattleExp();
  for (float passed = 0; passed < AnimationDuration; passed += FrameTime::delta) {
    ShowExp(from + ClampTo<int32_t>(static_cast<float>(to - from) * passed / AnimationDuration));
    co_await NextFrame();
  }
  ShowExp(to);
}

void BattlePassPanel::OnGetBattleTaskExp(int32_t exp, Vector3 pos) {
  if (exp > 0) myEffect->Play(exp, pos, *myBattleLevelText->node);
}

// ---- its track

int32_t BattlePassPanel::LevelAt(int index) const { return index + 1 + (myCrossSplitLevel ? FirstPageLength() : 0); }

// Makes the levels so wide that the view ends with a whole one.
void BattlePassPanel::FitLevelsIntoView() {
  float width = myScrollGrid->MyScrollRect()->Viewport()->rect->Width();
  float space = myScrollGrid->spacing.x;
  if (myLeastLevelWidth <= 0) myLeastLevelWidth = myScrollGrid->cellSize.x;
  float count = std::floor((width + space) / (myLeastLevelWidth + space));
  if (count >= 1) myScrollGrid->cellSize.x = (width + space) / count - space;
}

// The track has two pages of levels. `position` tells where on the page the view begins: from 0 for its start to 1 for
// its end.
void BattlePassPanel::ShowPage(bool second, float position) {
  myCrossSplitLevel = second;
  FitLevelsIntoView();
  myScrollGrid->Init(*myItemPrefab, second ? TrackLength() - FirstPageLength() : FirstPageLength());
  Layout::RebuildNow(myScrollGrid->node);  // `position` refers to the new width.
  myScrollGrid->MyScrollRect()->SetNormalizedPosition(/*axis=*/0, position);
  myScrollGrid->RefreshGrid();
  OnVisibleItemUpdate();
}

// Scrolls the track to the first level with a reward that can be claimed, and selects its first reward. If there is
// none, that is the first level of the page on which the player's own level lies.
void BattlePassPanel::RefreshScrollGrid() {
  if (!myScrollGrid->IsActive()) {
    // A hidden grid can't be scrolled. It may be shown by the next frame.
    return After(0, [this] {
      if (myScrollGrid->IsActive()) Enabled();
    });
  }
  auto open = BattleRewardManager::AllCanGetLevels(Me());
  int32_t level = std::min(open.empty() ? Me().BattleLevel() : *open.begin(), TrackLength());
  mySelectLevel = mySelectIndex = 0;  // so that SelectReward below fills the preview, even if nothing has changed
  ShowPage(level > FirstPageLength(), /*position=*/0);
  if (open.empty()) level = LevelAt(0);
  // The page now has its width, from which follows how far it must be scrolled: `beyond` is what the view can't hold of
  // it, and `before` what lies before the level.
  float beyond = myScrollGrid->node->rect->Width() - myScrollGrid->MyScrollRect()->Viewport()->rect->Width();
  float before = static_cast<float>(level - LevelAt(0)) * (myScrollGrid->cellSize.x + myScrollGrid->spacing.x);
  if (beyond > 0) ShowPage(myCrossSplitLevel, std::clamp(before / beyond, 0.f, 1.f));
  if (auto* row = myScrollGrid->GetVisibleItem(level - LevelAt(0))) row->Get<BattleRewardItem>()->SelectReward();
}

// Beside the track stands the next milestone behind the levels in view.
void BattlePassPanel::OnVisibleItemUpdate() {
  constexpr int32_t kMilestone = 10;  // Each tenth level is one.
  int last = 0;
  for (auto& [index, item] : myScrollGrid->GetVisibleItems()) last = std::max(last, index);
  int32_t milestone = std::min((LevelAt(last) / kMilestone + 1) * kMilestone, TrackLength());
  myNextRewardItem->Init(milestone, mySelectLevel, mySelectIndex);
  Parts::Show(myLevelsBetween, milestone > LevelAt(last) + 1);
  Parts::Show(myCrossPreviouBtn, myCrossSplitLevel && myScrollGrid->IsItemVisible(0));
  Parts::Show(myCrossNextBtn, !myCrossSplitLevel && last + 1 == FirstPageLength() && TrackLength() > FirstPageLength());
}

void BattlePassPanel::OnSelectReward(int32_t level, int32_t index) {
  auto [id, count] = ItemParts::ValueAt(BattleRewardItem::EntriesOf(level), index);
  if (id < 1 || count < 1) return;
  bool changed = level != mySelectLevel || index != mySelectIndex;
  mySelectLevel = level;
  mySelectIndex = index;
  for (auto& [row, item] : myScrollGrid->GetVisibleItems())
    item->Get<BattleRewardItem>()->UpdateSelectReward(level, index);
  myNextRewardItem->UpdateSelectReward(level, index);
  if (changed) myRewardPreview->Init(ItemParts::InfoOf(id), count);
}
