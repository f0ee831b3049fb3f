// The windows of the bosses in the lobby: the list of all, one boss, and the dice that are rolled for the prize after a
// win.

#include "battle/modes/screens/boss_panels.h"

#include "account/me.h"
#include "account/records.h"
#include "account/screens/player_icon.h"
#include "battle/modes/roll_rewards.h"
#include "battle/modes/screens/mode_parts.h"
#include "battle_ui/hud_utils.h"
#include "collection/collection_manager.h"
#include "lobby/lobby_ui_root.h"
#include "lobby/screens/after_match_window.h"
#include "protocol/player_text.h"
#include "protocol/source_operate.h"
#include "teams/game_lists.h"
#include "teams/team.h"
#include "teams/team_requests.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/dialogs/prompts.h"
#include "ui/err_utils.h"
#include "ui/lists/child_list_ui.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(BossPanel)

static Ref<Sprite> PortraitOf(const BossInfo& boss) {
  auto character = GameEntityManager::GetEntityInfo(boss.CharacterId);
  return character ? ResourceManager::LoadSprite(character->Icon) : nullptr;
}

// ---- the dice for the prize

// Whether the player may roll now: he hasn't yet, or has to again after a tie.
static bool IsToRoll(const RollRewardResult& result) { return result.Roll < 1 || result.ShouldReroll; }

// Lets the bar run out with the time to roll. After that the server rolls for the player.
static Routine StartCountDown(Weak<Slider> bar, Ref<RollRewardResult> result) {
  auto wholeTime = static_cast<double>(result->RollEndTime - result->RollStartTime);
  while (true) {
    int64_t timeLeft = result->RollEndTime - TimeManager::GetTime();
    if (timeLeft <= 0) break;
    bar->SetValue(Fraction(static_cast<double>(timeLeft), wholeTime));
    co_await NextFrame();
  }
}

// The row of one player who rolls.
class BossRollPlayerItem : public Component {
 public:
  // `player` is null until the server has told about him. `curMaxRoll`: nobody has rolled more so far.
  void Init(const Ref<PlayerBriefInfo>& player, const Ref<RollRewardResult>& result, bool curMaxRoll);
  void UpdateRoll(const Ref<RollRewardResult>& result, bool curMaxRoll);
  COMPONENT(BossRollPlayerItem, Component, myIcon, myNameTexts, myRollText, myCountDownSlider, myMeObj, myOtherObj,
            myCurMaxRollObj)

 private:
  Weak<PlayerIcon> myIcon;
  List<Weak<Label>> myNameTexts;
  Weak<Label> myRollText;
  Weak<Slider> myCountDownSlider;
  Weak<Node> myMeObj, myOtherObj, myCurMaxRollObj;
};
REGISTER_COMPONENT(BossRollPlayerItem)

void BossRollPlayerItem::Init(const Ref<PlayerBriefInfo>& player, const Ref<RollRewardResult>& result,
                              bool curMaxRoll) {
  Parts::Show(myMeObj, IsMe(result->PlayerId));
  Parts::Show(myOtherObj, !IsMe(result->PlayerId));
  Parts::Show(myIcon, bool(player));
  if (player) myIcon->Fill(player->Id, player->Icon);
  for (auto& label : myNameTexts) label->text = player ? player->Name : "";
  UpdateRoll(result, curMaxRoll);
}

void BossRollPlayerItem::UpdateRoll(const Ref<RollRewardResult>& result, bool curMaxRoll) {
  ShowNumber(myRollText, result->Roll);
  Parts::Show(myCurMaxRollObj, curMaxRoll);
  myCountDownSlider->SetValue(0);
  StopRoutines();  // the count-down of an earlier result
  if (IsToRoll(*result)) Run(StartCountDown(myCountDownSlider, result));
}

// The result of a fight against a boss. After a win all players of the team roll dice, and the highest takes the prize.
class BossChallengeCompletePanel : public PlayerUIBase {
 public:
  void Init(const GameBossChallengeCompleteData& data);
  void UpdateUI();
  void Created() override;
  void Enabled() override;
  void Disabled() override;
  void OnClose();
  MESSAGES(OnClose)
  COMPONENT(BossChallengeCompletePanel, PlayerUIBase, myWinObjs, myLoseObjs, myTimeTexts, myPrize, myNoPrize,
            myRewardIcon, myRewardCount, myRule, myPlayerListUI, myRollBtn, myCloseBtn, myGetBtn, myCountDownSlider)

 private:
  void Init() override;
  void HandlePlayerUpdate() override;
  void FollowRoll();
  void HandleOnRollUpdated();
  void HandleOnRollClick();
  void HandleOnGetClick();
  void HandleReply(int32_t errCode);
  List<Weak<Node>> myWinObjs, myLoseObjs;
  List<Weak<Label>> myTimeTexts;
  Weak<Node> myPrize, myNoPrize;
  Weak<Picture> myRewardIcon;
  Weak<Label> myRewardCount;
  Weak<Label> myRule;  // who gets the prize
  Weak<ChildListUI> myPlayerListUI;
  Weak<Button> myRollBtn, myCloseBtn, myGetBtn;
  Weak<Slider> myCountDownSlider;
  Map<int32_t, Weak<BossRollPlayerItem>> myPlayerItemDict;
  Ref<RollRewardData> myRollData;
  bool myRolling = false;    // the player's request to roll is under way
  bool myCollected = false;  // the player has taken the prize
  // The player's record when the roll was last known to be open. A newer one holds the prize already, if he has won it.
  Ref<Player> myRecordBefore;
};
REGISTER_COMPONENT(BossChallengeCompletePanel)

void BossChallengeCompletePanel::Created() {
  myRollBtn->OnClick.Add(this, &BossChallengeCompletePanel::HandleOnRollClick);
  myGetBtn->OnClick.Add(this, &BossChallengeCompletePanel::HandleOnGetClick);
  // While the dice roll, neither the button nor the Escape key closes the window.
  node->Get<PopupWindow>()->OnEscapeClickEvent.Add(this, [this](PopupWindow&) {
    if (myCloseBtn->IsActive()) Prompts::CloseWindowOf(*this);
  });
}

void BossChallengeCompletePanel::Init(const GameBossChallengeCompleteData& data) {
  myRollData = data.RollData;
  myCollected = false;
  myRecordBefore = MeManager::MainPlayer();
  if (auto roll = RollRewardManager::Instance()) roll->IsPrizeBooked = false;  // may be left from the last fight
  Parts::Show(myWinObjs, data.Win);
  Parts::Show(myLoseObjs, !data.Win);

  constexpr float kLongestFight = 1e6f;  // seconds; keeps a broken time from overflowing
  auto seconds = static_cast<int32_t>(std::clamp(data.Time, 0.f, kLongestFight));
  for (auto& label : myTimeTexts)
    label->text = LanguageManager::GetText("BossChallengeCompletePanel.time", seconds / 60, seconds % 60);

  Parts::Show(myCloseBtn, true);  // until a roll begins
  myPlayerListUI->Clear();
  myPlayerItemDict.clear();
  // There is none if nobody has paid a ticket, as the leader had left before the match began.
  bool hasPrize = data.Win && myRollData && !myRollData->RewardDict.empty();
  Parts::Show(myPrize, hasPrize);
  Parts::Show(myNoPrize, !hasPrize);
  if (!hasPrize) return;

  auto& [id, amount] = *myRollData->RewardDict.begin();  // There is a single prize.
  if (auto prize = CollectionManager::GetCollectionInfo(id))
    myRewardIcon->sprite = ResourceManager::LoadSprite(prize->Icon);
  ShowNumber(myRewardCount, amount);
}

// Called once the window has started, so after Init(data). There is a roll only for a fight that was won.
void BossChallengeCompletePanel::Init() {
  if (myRollData) FollowRoll();
}

// Shows the roll now and whenever it changes. As this is called more than once, an earlier listener goes first.
void BossChallengeCompletePanel::FollowRoll() {
  UpdateUI();
  RollRewardManager::Instance()->OnRollUpdated.RemoveAll(this);
  RollRewardManager::Instance()->OnRollUpdated.Add(this, &BossChallengeCompletePanel::HandleOnRollUpdated);
}

// Another window has covered this one, and the roll has gone on meanwhile.
void BossChallengeCompletePanel::Enabled() {
  if (!myRollData) return;
  myRolling = false;
  FollowRoll();
  HandlePlayerUpdate();
}

void BossChallengeCompletePanel::HandleOnRollUpdated() {
  if (RollRewardManager::Instance()->WinPlayer < 1) myRecordBefore = MeManager::MainPlayer();
  UpdateUI();
}

// Joins those who roll. It does so again after a broken link, which may have lost the request or the answer.
void BossChallengeCompletePanel::HandlePlayerUpdate() {
  if (myRollData && RollRewardManager::Instance()->WinPlayer < 1)
    OperPlayerJoinRollReward::DoOperation(myRollData->Type, myRollData->Id,
                                          {this, &BossChallengeCompletePanel::HandleReply});
}

// The window closes, or another one covers it. Enabled then asks for the state of the roll anew.
void BossChallengeCompletePanel::Disabled() {
  auto manager = RollRewardManager::Instance();
  if (!manager) return;
  manager->OnRollUpdated.RemoveAll(this);
  manager->Clear();
}

// Below lies the window of the boss, which would begin the next fight with a new team. A player who still has a team
// goes back to its room instead, and doesn't leave his friends by a tap on "Start".
void BossChallengeCompletePanel::OnClose() {
  if (MeManager::MainTeam()) WindowManager::Instance()->Close(WindowName::BOSS_PANEL);
}

void BossChallengeCompletePanel::UpdateUI() {
  auto& roll = *RollRewardManager::Instance();
  bool decided = roll.WinPlayer > 0;
  // The prize of a winner who was away has come by mail. Then there is nothing to collect here.
  bool isPrizeHere = !roll.IsPrizeBooked && !roll.RewardList.empty();
  bool collects = IsMe(roll.WinPlayer) && !myCollected && isPrizeHere;
  Parts::Show(myRollBtn, !decided);
  Parts::Show(myGetBtn, collects);
  Parts::Show(myCloseBtn, decided && !collects);
  auto winner = roll.GetPlayerInfo(roll.WinPlayer);
  myRule->text = winner ? LanguageManager::GetText("boss_roll_won", PlayerText::CleanName(winner->Name))
                        : LanguageManager::GetText("boss_roll_rule");

  int32_t highest = 1;  // Who hasn't rolled has 0, and must not be marked.
  for (auto& [id, result] : roll.RollDict) highest = std::max(highest, result->Roll);
  for (auto& [id, result] : roll.RollDict) {
    auto& item = myPlayerItemDict[id];
    if (!item) item = myPlayerListUI->Instantiate()->Get<BossRollPlayerItem>();
    item->Init(roll.GetPlayerInfo(id), result, result->Roll == highest);
    if (!IsMe(id)) continue;
    StopRoutines();  // the count-down of an earlier result
    Parts::Show(myCountDownSlider, IsToRoll(*result));
    UIUtils::EnableButton(*myRollBtn, IsToRoll(*result) && !myRolling);
    if (IsToRoll(*result)) Run(StartCountDown(myCountDownSlider, result));
  }
}

// The number that the player rolls comes as a push. The reply only tells whether he may roll.
void BossChallengeCompletePanel::HandleOnRollClick() {
  myRolling = true;
  UIUtils::EnableButton(*myRollBtn, /*enable=*/false);
  OperPlayerRollReward::DoOperation(myRollData->Type, myRollData->Id, {this, &BossChallengeCompletePanel::HandleReply});
}

// After a failure the player may try again, or go.
void BossChallengeCompletePanel::HandleReply(int32_t errCode) {
  myRolling = false;
  UpdateUI();
  if (errCode == 0) return;
  MessageDialog::Popup(ErrUtils::GetErrorText(errCode, "ROLL_REWARD_"));
  Parts::Show(myCloseBtn, !myGetBtn->node->IsActiveSelf());  // A winner first takes his prize.
}

void BossChallengeCompletePanel::HandleOnGetClick() {
  auto rewards = RollRewardManager::Instance()->RewardList;
  myCollected = true;
  UpdateUI();
  // The server has given the prize already. A newer record holds it, and the old one gets it here.
  if (myRecordBefore == MeManager::MainPlayer()) myRecordBefore->Award(rewards, DCSourceOperate::BossRoll);
  LobbyUIRoot::PopupRewardInQueue(rewards);
}

// ---- one boss

// The choice of a boss's level.
class BossLevelSelector : public Component {
 public:
  Event<BossLevel> OnBossLevelSelected;
  void Started() override;
  void Select(BossLevel level);
  void Select(const Text& option);
  COMPONENT(BossLevelSelector, Component, myDropdownUI)

 private:
  Weak<DropDown> myDropdownUI;
  Map<Text, BossLevel> myBossLevelDict;  // empty until it has started
  BossLevel myCurrentLevel = BossLevel::Normal;
};
REGISTER_COMPONENT(BossLevelSelector)

// Offers the three levels under their names in the player's language.
void BossLevelSelector::Started() {
  List<Text> options;
  for (auto level : {BossLevel::Normal, BossLevel::Nightmare, BossLevel::Hell}) {
    options.push_back(LanguageManager::GetEnumName(level));
    myBossLevelDict.Add(options.back(), level);
  }
  myDropdownUI->SetOptions(options);
  myDropdownUI->OnValueChanged.Add(
      this, [this](int index) { OnBossLevelSelected(myBossLevelDict.at(myDropdownUI->Options()[index])); });
  Select(myCurrentLevel);
}

// Chooses a level, also before there are options: Started then shows it.
void BossLevelSelector::Select(BossLevel level) {
  myCurrentLevel = level;
  for (auto& [option, levelOfOption] : myBossLevelDict)
    if (levelOfOption == level) Select(option);
}

// If another option was chosen before, this raises OnBossLevelSelected, as a tap does.
void BossLevelSelector::Select(const Text& option) {
  if (int index = myDropdownUI->Options().IndexOf(option); index >= 0) myDropdownUI->SetValue(index);
}

void BossPanel::Created() {
  myStartBtn->OnClick.Add(this, &BossPanel::StartTeam);
  myLevelSelector->OnBossLevelSelected.Add(
      this, [this](BossLevel level) { SwitchBoss(BossManager::GetInfoByBaseBossLevel(myBaseId, level)); });
}

void BossPanel::Enabled() { UpdateUI(); }

// Without an Init before this, the window is opened by the lobby after a fight.
void BossPanel::Started() {
  PlayerUIBase::Started();
  if (myInfoInited) return;
  auto& popup = *node->Get<LobbyGameCompletePopupWindow>();
  if (popup.GameCompleteData) return Init(popup.GameCompleteData);
  popup.OnDataInited.Add(this, [this](const Ref<GameCompleteData>& data) { Init(data); });
}

// The client has a new record of the player, as after the login. What is listened to on the old one ends with that.
void BossPanel::HandlePlayerUpdate() {
  auto& player = Me();
  player.OnCollectionActive.Add(this, [this](auto&&...) { UpdateUI(); });
  player.OnCollectionRemove.Add(this, [this](auto&&...) { UpdateUI(); });
  UpdateUI();
}

// After a fight the lobby opens this window, which opens the one with the result above itself.
void BossPanel::Init(const Ref<GameCompleteData>& data) {
  auto challenge = data.As<GameBossChallengeCompleteData>();
  if (!challenge) return;
  if (auto boss = BossManager::GetInfo(challenge->BossId)) Init(*boss);
  WindowManager::Open<BossChallengeCompletePanel>()->Init(*challenge);
}

void BossPanel::Init(const BossInfo& info) {
  myInfoInited = true;  // Started needn't wait for the lobby to name a boss.
  myBaseId = info.BaseId;
  myLevelSelector->Select(info.Level);
  SwitchBoss(&info);  // The choice tells only of another level, and the boss before may have had the same one.
}

void BossPanel::SwitchBoss(Ptr<const BossInfo> info) {
  myInfo = info;
  UpdateUI();
}

// `myInfo` is null before there is a boss to show, and if that boss lacks the chosen level: the level shown before
// stays then, with a grey button. The button works without a ticket, as the server's answer tells the player what he
// lacks.
void BossPanel::UpdateUI() {
  auto& player = MeManager::MainPlayer();
  UIUtils::EnableButton(*myStartBtn, player && myInfo);
  if (!player || !myInfo) return;
  myNameText->text = myInfo->Title();
  myIcon->sprite = PortraitOf(*myInfo);
  myStartText->text = LanguageManager::GetText(myStartTextKey, player->GetCollectionAmount(myInfo->TicketId));
}

// Opens a team for this boss. The fight costs a ticket.
void BossPanel::StartTeam() {
  auto games = GameListManager::GetGameListConfig(GameListType::Boss);
  constexpr int32_t kNoEntry = -1;  // The team isn't made by a card in the window of modes.
  if (myInfo && games && !games->GameList.empty()) {
    OperPlayerTeamCreate::DoOperation(games->GameList[0], GameListType::Boss, kNoEntry, kAnyFaction, myInfo->TicketId);
  }
}

// In the room of a team that is about to fight a boss: which one, and at which level.
class TeamBossUI : public Component {
 public:
  void Enabled() override;
  COMPONENT(TeamBossUI, Component, myContent, myName, myIcon)

 private:
  Weak<Node> myContent;
  Weak<Label> myName;
  Weak<Picture> myIcon;
};
REGISTER_COMPONENT(TeamBossUI)

void TeamBossUI::Enabled() {
  auto team = MeManager::MainTeam();
  // Each boss has a ticket of its own, so what the fight costs tells which boss it is.
  auto boss = team ? BossManager::GetTicketInfo(team->CostId) : nullptr;
  Parts::Show(myContent, bool(boss));
  if (!boss) return;
  myName->text = boss->Title();
  myIcon->sprite = PortraitOf(*boss);
}

// ---- the list of all bosses

class BossListItem : public Component {
 public:
  void Created() override;
  void Init(const BossInfo& info, bool enable);
  COMPONENT(BossListItem, Component, myNameText, myIcon, myBtn)

 private:
  Weak<Label> myNameText;
  Weak<Picture> myIcon;
  Weak<Button> myBtn;
  Ptr<const BossInfo> myInfo;
};
REGISTER_COMPONENT(BossListItem)

void BossListItem::Created() {
  myBtn->OnClick.Add(this, [this] { WindowManager::Open<BossPanel>()->Init(*myInfo); });
  // A grey button takes no clicks, but the player learns what he lacks.
  UGUIEventListener::Get(*myBtn->node).onClick.Add(this, [this](Node&) {
    auto ticket = CollectionManager::GetCollectionInfo(myInfo->TicketId);
    if (!myBtn->IsEnabled() && ticket) Prompts::Toast("boss_locked", LanguageManager::GetText(ticket->Name));
  });
}

// `enable`: the player has met this boss or has a ticket for him.
void BossListItem::Init(const BossInfo& info, bool enable) {
  myInfo = &info;
  myNameText->text = LanguageManager::GetText(info.Name);
  myIcon->sprite = PortraitOf(info);
  UIUtils::EnableButton(*myBtn, enable);
}

// The list of all bosses. Those that the player has met, or has a ticket for, come first; the others are grey.
class BossListPanel : public Component {
 public:
  void Enabled() override;
  virtual void UpdateUI();
  COMPONENT(BossListPanel, Component, myListUI)

 private:
  Weak<ChildListUI> myListUI;
};
REGISTER_COMPONENT(BossListPanel)

void BossListPanel::Enabled() { UpdateUI(); }

void BossListPanel::UpdateUI() {
  auto& player = MeManager::MainPlayer();
  if (!player) return;
  Set<int32_t> open;
  std::vector<const BossInfo*> bosses;
  for (auto& [id, boss] : BossManager::All()) {
    if (player->ActiveBossSet.contains(id) || player->GetCollectionAmount(boss.TicketId) > 0) open.Add(boss.BaseId);
    // A boss has a row for each of his levels. The first one stands for him in the list.
    if (id == boss.BaseId) bosses.push_back(&boss);
  }
  std::ranges::sort(bosses, {}, [&](auto* boss) { return std::pair(!open.contains(boss->Id), boss->Id); });
  UIUtils::FillList(*myListUI, bosses,
                    [&](Node& row, auto* boss) { row.Get<BossListItem>()->Init(*boss, open.contains(boss->Id)); });
}
