// The screens of the modes that are played in rounds: arena, duel, bomb and ball. The code calls a round a match within
// the game. The players and clocks at the top of these screens stand in round_panels.cpp. Templates know the names with
// "Enermy" (enemy) and "Posion" (poison).

#include "account/me.h"
#include "battle/actions/action_agent.h"
#include "battle/actions/item_actions.h"
#include "battle/modes/screens/mode_parts.h"
#include "battle/objects/items.h"
#include "battle/objects/my_character.h"
#include "battle_ui/hud/battle_msg.h"
#include "battle_ui/hud/game_ui_root.h"
#include "battle_ui/hud/relive_panels.h"
#include "battle_ui/hud/score_panels.h"
#include "battle_ui/hud_utils.h"
#include "battle_ui/mini_map/mini_map.h"
#include "engine/audio.h"
#include "engine/seconds_passed.h"
#include "ui/effects/ugui_tweener.h"
#include "ui/widgets/countdown_ui.h"
#include "ui/windows/window_name.h"

// The score between two rounds.
class ArenaScorePanel : public Component {
 public:
  void InitScore();
  void UpdateText();  // a number that has changed leaps to the new one
  COMPONENT(ArenaScorePanel, Component, mySelfScore, myEnermyScore, mySelfAnim, myEnermyAnim)

 private:
  static int32_t OwnScore();
  Routine StartAnim(Weak<Label> textScore, Weak<Label> textAnim, int32_t score);
  Weak<Label> mySelfScore, myEnermyScore, mySelfAnim, myEnermyAnim;
};
REGISTER_COMPONENT(ArenaScorePanel)

int32_t ArenaScorePanel::OwnScore() {
  return MeManager::MainGame()->FactionScoreRecorder->GetFactionScore(MeManager::Faction());
}

void ArenaScorePanel::InitScore() {
  ShowNumber(mySelfScore, OwnScore());
  ShowNumber(myEnermyScore, ScoreEffectUI::GetOtherScore(MeManager::Faction()));
}

void ArenaScorePanel::UpdateText() {
  Run(StartAnim(mySelfScore, mySelfAnim, OwnScore()));
  Run(StartAnim(myEnermyScore, myEnermyAnim, ScoreEffectUI::GetOtherScore(MeManager::Faction())));
}

// A new score leaps into sight, and then takes the place of the old one.
Routine ArenaScorePanel::StartAnim(Weak<Label> textScore, Weak<Label> textAnim, int32_t score) {
  Parts::Show(textScore, true);
  Parts::Show(textAnim, false);  // The last leap was cut short if the panel was hidden meanwhile.
  if (textScore->text == std::to_string(score)) co_return;

  constexpr double kDelay = 0.5;
  constexpr double kLeapTime = 1;
  co_await Seconds(kDelay);

  ShowNumber(textAnim, score);
  Parts::Show(textScore, false);
  Parts::Show(textAnim, true);
  auto& leap = *textAnim->node->Get<UGUITweener>();
  leap.ResetToBeginning();
  leap.PlayForward();
  co_await Seconds(kLeapTime);

  ShowNumber(textScore, score);
  Parts::Show(textScore, true);
  Parts::Show(textAnim, false);
}

// A row of marks, one for each round that a side must win. The children of a mark are what fills it.
class ArenaScoreSetter : public ScoreSetter {
 public:
  void Init(int32_t maxScore) override;
  void SetScore(int32_t score) override;
  static void ActiveChildren(Node& parent, bool value);
  COMPONENT(ArenaScoreSetter, ScoreSetter, myScoreObjList)

 private:
  List<Weak<Node>> myScoreObjList;
};
REGISTER_COMPONENT(ArenaScoreSetter)

// Shows as many marks as there are rounds to win.
void ArenaScoreSetter::Init(int32_t maxScore) {
  for (int32_t i = 0; i < myScoreObjList.Count(); ++i) myScoreObjList[i]->SetActive(i < maxScore);
}

void ArenaScoreSetter::SetScore(int32_t score) {
  for (int32_t i = 0; i < myScoreObjList.Count(); ++i) ActiveChildren(*myScoreObjList[i], i < score);
}

void ArenaScoreSetter::ActiveChildren(Node& parent, bool value) {
  for (auto* child : parent.Children()) child->SetActive(value);
}

// ---- the duel; the other screens derive from it

class GameSoloUI : public GameUI {
 public:
  void Init() override;
  virtual void StartMatchEventHandler(int32_t relativeStartTime);  // a round begins; in the match's own time
  virtual void MatchEndHandler(int32_t winner);                    // a round is over; below 0: nobody has won it
  COMPONENT(GameSoloUI, GameUI, myScorePanel)

 private:
  Weak<ArenaScorePanel> myScorePanel;
};
REGISTER_COMPONENT(GameSoloUI)

// The score shows between two rounds. In these events a round is called a match; the game is complete after the last.
void GameSoloUI::Init() {
  GameUI::Init();
  auto& game = MatchOf<GameTeamMatch>();
  game.StartMatchEvent.Add(this, &GameSoloUI::StartMatchEventHandler);
  game.MatchEndEvent.Add(this, &GameSoloUI::MatchEndHandler);
  game.OnGameComplete.Add(this, [this](int32_t) { Parts::Show(myScorePanel, false); });
  myScorePanel->InitScore();
}

void GameSoloUI::StartMatchEventHandler(int32_t) { Parts::Show(myScorePanel, false); }

void GameSoloUI::MatchEndHandler(int32_t winner) {
  // Older messages make way for the verdict. In the bomb mode they stay, as the last one tells how the round was won.
  bool isBombMode = bool(MeManager::MainGame().As<GameTeamC4>());
  if (!isBombMode) BattleMsgManager::Instance()->ClearLines();
  WindowManager::Instance()->Close(WindowName::ME_RELIVE_PANEL);  // The next round puts everybody back anyway.
  if (winner < 0) return ShowBattleMessage("msg_draw");
  Parts::Show(myScorePanel, true);  // first, as no score can leap on a hidden panel
  myScorePanel->UpdateText();
}

// ---- the arena

// Late in a round poison closes in. This counts the last seconds until it comes.
class GameTeamArenaPosionUI : public Component {
 public:
  void Init();
  COMPONENT(GameTeamArenaPosionUI, Component, myContent, myCountText, myCount)

 private:
  void Game_StartMatchEvent(int32_t relativeStartTime);
  Routine CountDown(float fTime);
  Weak<Node> myContent;
  Weak<Label> myCountText;
  int32_t myCount = 30;  // the seconds that it counts
  RoutineSlot myCounting;
};
REGISTER_COMPONENT(GameTeamArenaPosionUI)

// Counts down to the poison in each round, also in one that has begun before the player came.
void GameTeamArenaPosionUI::Init() {
  auto& game = MatchOf<GameTeamArena>();
  game.StartMatchEvent.Add(this, &GameTeamArenaPosionUI::Game_StartMatchEvent);
  // The match can also end in the middle of a round, as when the rivals give up.
  auto stop = [this](int32_t) {
    myCounting.Stop();
    myContent->SetActive(false);
  };
  game.MatchEndEvent.Add(this, stop);
  game.OnGameComplete.Add(this, stop);
  if (game.IsStarted) Game_StartMatchEvent(game.RelativeMatchStartTime);
}

void GameTeamArenaPosionUI::Game_StartMatchEvent(int32_t relativeStartTime) {
  auto& game = MatchOf<GameTeamArena>();
  // The poison closes in several times, after one delay each. The player sees a count-down only to the first time.
  auto& delays = game.ArenaInfo()->DelayList;  // seconds
  float left = delays.empty() ? 0 : delays[0] - TimeManager::CalcTimeElapsed(game.ToAbsoluteTime(relativeStartTime));
  if (left > 0) Run(myCounting, CountDown(left));
}

// The poison comes in `fTime` seconds. Waits until it is near, and then shows the last `myCount` seconds.
Routine GameTeamArenaPosionUI::CountDown(float fTime) {
  myContent->SetActive(false);
  int32_t count = std::min(static_cast<int32_t>(fTime), myCount);
  co_await Seconds(fTime - static_cast<float>(count));
  myContent->SetActive(true);
  for (SecondsPassed passed; passed <= count; co_await passed.Next()) {
    ShowNumber(myCountText, count - passed);
    myContent->Get<SideBand>()->Tick(count - passed);  // plays a sound in the last seconds
  }
  myContent->SetActive(false);
}

// The dead watch their side until the next round.
class GameTeamArenaUI : public GameSoloUI {
 public:
  void Init() override;
  void StartMatchEventHandler(int32_t relativeStartTime) override;
  void MatchEndHandler(int32_t winner) override;
  void HandleOnGameComplete(int32_t winFaction) override;
  COMPONENT(GameTeamArenaUI, GameSoloUI, myObserveUI, myWinObj, myLoseObj, Optional, myPosionUI)

 protected:
  Weak<ArenaObserveUI> myObserveUI;

 private:
  void CharacterDieHandler(MyCharacter* character, MyGameObject* killer);
  void CharacterReliveHandler(MyCharacter* character);
  void HideVerdict();
  Weak<Node> myWinObj, myLoseObj;          // tell whether the player's side has won the round
  Weak<GameTeamArenaPosionUI> myPosionUI;  // null in modes without poison
};
REGISTER_COMPONENT(GameTeamArenaUI)

void GameTeamArenaUI::Init() {
  GameSoloUI::Init();
  // While the player is dead, a band invites him to watch others. Between two rounds there is nobody to watch.
  auto& game = MatchOf<GameTeamMatch>();
  myObserveUI->ShowInvitation(game.IsStarted);
  game.MatchEndEvent.Add(this, [this](int32_t) { myObserveUI->ShowInvitation(false); });

  // The player may have come back into the match while he is dead.
  if (auto me = MeManager::MainCharacter()) {
    me->OnDie.Add(this, &GameTeamArenaUI::CharacterDieHandler);
    me->OnRelive.Add(this, &GameTeamArenaUI::CharacterReliveHandler);
    if (auto death = me->myActionAgent->GetActionByType(MyActionType::Die))
      CharacterDieHandler(me.get(), GetKiller(*death));
  }
  if (myPosionUI) myPosionUI->Init();
}

// A new round begins, in which all are alive again: the player needn't watch others, and the map marks nobody as dead.
void GameTeamArenaUI::StartMatchEventHandler(int32_t relativeStartTime) {
  GameSoloUI::StartMatchEventHandler(relativeStartTime);
  HideVerdict();
  MiniMapUI::Instance()->RefreshState();  // Each battle screen has one, though it may show no map.
  StopWatching(*myObserveUI);
  myObserveUI->ShowInvitation(true);
}

void GameTeamArenaUI::MatchEndHandler(int32_t winner) {
  GameSoloUI::MatchEndHandler(winner);
  auto me = MeManager::MainCharacter();
  if (winner >= 0 && me) Parts::Show(me->GetFaction() == winner ? myWinObj : myLoseObj, true);
}

void GameTeamArenaUI::HandleOnGameComplete(int32_t winFaction) {
  GameSoloUI::HandleOnGameComplete(winFaction);
  HideVerdict();
}

void GameTeamArenaUI::HideVerdict() {
  Parts::Show(myWinObj, false);
  Parts::Show(myLoseObj, false);
}

// In a duel there is nobody to watch.
void GameTeamArenaUI::CharacterDieHandler(MyCharacter*, MyGameObject* killer) {
  if (HasTeamMates()) StartWatching(*myObserveUI, killer);
}

void GameTeamArenaUI::CharacterReliveHandler(MyCharacter*) { StopWatching(*myObserveUI); }

// ---- the bomb

class GameTeamC4UI : public GameTeamArenaUI {
 public:
  void Init() override;
  void StartMatchEventHandler(int32_t relativeStartTime) override;
  void MatchEndHandler(int32_t winner) override;
  void HandleOnGameComplete(int32_t winFaction) override;
  static GameTeamC4& GameC4() { return MatchOf<GameTeamC4>(); }
  COMPONENT(GameTeamC4UI, GameTeamArenaUI, myC4Icon, myToolIcon, myOperateSlider, myPlaceText, myDieCountdown,
            myAudioSource, myAttachNameObj, myDrawObj, myTarget)

 private:
  void PickupC4Handler(int32_t playerId);
  void DropC4Handler(int32_t entityId);
  void PlaceC4Handler(AccessoryC4* c4, int32_t relativeTime, int32_t playerId);
  void DisposeC4Handler(int32_t playerId);
  void ExplodeC4Handler(int32_t playerId);
  void ExchangeRoleHandler();
  void DieHandler(MyCharacter* character, MyGameObject* killer);
  Routine MakeReady(float secondsUntilRelive);
  void ReliveHandler(MyCharacter* character);
  void ActionStartHandler(Node*, BaseAction& action);
  void ActionEndHandler(Node*, BaseAction& action, bool isBreak);
  void ShowWorn(BaseAction& action, bool worn);
  void PlaySound(std::string_view soundName);
  bool HasWonByTime(int32_t winner) const;
  Text OwnGoal() const;  // the text key of what the player's side has to do in this round
  void ShowOwnGoal();
  void ShowPlanted();
  Routine StartOperate(int64_t startTime, float maxTime);

  Weak<Node> myC4Icon, myToolIcon, myPlaceText, myAttachNameObj;
  Weak<Node> myDrawObj;  // tells that nobody has won the round
  Weak<Label> myTarget;  // the line below the score, which at first names what both sides have to do
  Weak<Slider> myOperateSlider;
  Weak<CountdownUI> myDieCountdown;
  Weak<AudioSource> myAudioSource;
  RoutineSlot myOperating;
  RoutineSlot myReturning;
  bool myHasNewTask = false;  // the sides have changed their roles, which will be told when the next round begins
};
REGISTER_COMPONENT(GameTeamC4UI)

// Planting and defusing take a while, which a bar shows.
static bool IsPlantingOrDefusing(const BaseAction& action) {
  return action.myType() == MyActionType::PlaceC4 || action.myType() == MyActionType::DisposeC4;
}

void GameTeamC4UI::Init() {
  GameTeamArenaUI::Init();
  auto& game = GameC4();
  // Here the names above the characters show their role, too.
  GameUIRoot::Instance()->ReplaceAttachName(*myAttachNameObj);

  if (auto me = MeManager::MainCharacter()) {
    Parts::Show(myC4Icon, bool(game.GetBomb(*me->myCharacterEntity())));
    Parts::Show(myToolIcon, bool(game.GetTool(*me->myCharacterEntity())));
    me->myActionAgent->OnActionStart.Add(this, &GameTeamC4UI::ActionStartHandler);
    me->myActionAgent->OnActionEnd.Add(this, &GameTeamC4UI::ActionEndHandler);
    if (IsDead(*me->myCharacterEntity())) DieHandler(me.get(), nullptr);
    me->OnDie.Add(this, &GameTeamC4UI::DieHandler);
    me->OnRelive.Add(this, &GameTeamC4UI::ReliveHandler);
  }

  game.OnPickupC4.Add(this, &GameTeamC4UI::PickupC4Handler);
  game.OnDropC4.Add(this, &GameTeamC4UI::DropC4Handler);
  game.OnPlaceC4.Add(this, &GameTeamC4UI::PlaceC4Handler);
  game.OnDisposeC4.Add(this, &GameTeamC4UI::DisposeC4Handler);
  game.OnExplodeC4.Add(this, &GameTeamC4UI::ExplodeC4Handler);
  game.OnExchangeRole.Add(this, &GameTeamC4UI::ExchangeRoleHandler);
  if (game.IsStarted) ShowOwnGoal();
  if (game.IsStarted && FindPlantedBomb()) ShowPlanted();  // The player may come back while the bomb ticks.
}

Text GameTeamC4UI::OwnGoal() const {
  auto& rules = *GameC4().InfoTeamC4();
  return GameC4().GetRoleType(MeManager::Faction()) == RoleType::T ? rules.TGoal : rules.CTGoal;
}

// The line goes again after some seconds.
void GameTeamC4UI::ShowOwnGoal() {
  myTarget->text = LanguageManager::GetText(OwnGoal());
  Parts::Replay(myTarget);
}

void GameTeamC4UI::StartMatchEventHandler(int32_t relativeStartTime) {
  GameTeamArenaUI::StartMatchEventHandler(relativeStartTime);
  Parts::Show(myDrawObj, false);
  Parts::Show(myPlaceText, false);
  Parts::Show(myDieCountdown, false);
  ShowOwnGoal();
  if (!myHasNewTask) return;  // The sides have the same roles as before.
  myHasNewTask = false;
  // What still waits to be told is over, above all that the sides are about to switch.
  BattleMsgManager::Instance()->Clear();
  ShowBattleMessage(OwnGoal());
}

void GameTeamC4UI::MatchEndHandler(int32_t winner) {
  Parts::Show(myDieCountdown, false);
  // A draw has a sign of its own, which takes the place of the base's message.
  if (winner < 0) return Parts::Show(myDrawObj, true);
  GameTeamArenaUI::MatchEndHandler(winner);
  if (HasWonByTime(winner)) ShowBattleMessage("bomb_time_up");
}

// Whether this side has won the round as defenders because no bomb was planted in time, and not by defusing one. The
// server tells only who has won.
bool GameTeamC4UI::HasWonByTime(int32_t winner) const {
  constexpr float kLag = 0.5f;  // seconds by which the round may look shorter here than it was on the server
  auto& game = GameC4();
  if (game.GetRoleType(winner) != RoleType::CT || FindPlantedBomb()) return false;
  return TimeManager::CalcTimeElapsed(game.MatchStartTime()) > static_cast<float>(game.InfoTeamC4()->MatchTime) - kLag;
}

void GameTeamC4UI::HandleOnGameComplete(int32_t winFaction) {
  GameTeamArenaUI::HandleOnGameComplete(winFaction);
  for (auto& sign : {myDrawObj, myC4Icon, myToolIcon}) Parts::Show(sign, false);
  // A match may end in the middle of a round, as when all rivals have left.
  myOperating.Stop();
  Parts::Show(myOperateSlider, false);
  Parts::Show(myDieCountdown, false);
}

void GameTeamC4UI::PickupC4Handler(int32_t playerId) {
  // In a replay the player meets himself, but carries nothing.
  if (IsMe(playerId) && !MeManager::Instance()->IsObserve) ShowBattleMessage("msg_pick_c4");
}

void GameTeamC4UI::DropC4Handler(int32_t) {
  auto me = MeManager::MainCharacter();
  bool attacks = me && GameC4().GetRoleType(me->GetFaction()) == RoleType::T;
  if (!attacks) return;  // The defenders aren't told that the bomb lies about.
  ShowBattleMessage("msg_drop_c4");
  PlaySound("voice_bomb_drop");
}

// The bomb has been planted. Attackers and defenders hear different words.
void GameTeamC4UI::PlaceC4Handler(AccessoryC4*, int32_t, int32_t) {
  bool defends = GameC4().GetRoleType(MeManager::Faction()) == RoleType::CT;
  PlaySound(defends ? "voice_bomb_place_ct" : "voice_bomb_place_t");
  ShowBattleMessage("msg_place_c4");
  ShowPlanted();
}

// The task is another one from then on, which stands beside the clock.
void GameTeamC4UI::ShowPlanted() {
  Parts::Show(myPlaceText, true);
  Parts::Show(myTarget, false);
}

// The bomb has been defused.
void GameTeamC4UI::DisposeC4Handler(int32_t) {
  PlaySound("voice_bomb_dispose");
  ShowBattleMessage("msg_dispose_c4");
  Parts::Show(myPlaceText, false);
}

void GameTeamC4UI::ExplodeC4Handler(int32_t) {
  ShowBattleMessage("msg_explode_c4");
  Parts::Show(myPlaceText, false);
}

void GameTeamC4UI::ExchangeRoleHandler() {
  // Before the news of the round that still wait, as the next one is about to begin.
  BattleMsgManager::Instance()->ShowMsg(LanguageManager::GetText("msg_will_exchange_role"), /*priority=*/1);
  myHasNewTask = true;
}

// Where the dead come back within the round, the player sees how long that takes.
void GameTeamC4UI::DieHandler(MyCharacter* character, MyGameObject*) {
  auto& game = GameC4();
  auto& entity = *character->myCharacterEntity();
  if (!game.InfoTeamC4()->CanRelive || !game.IsStarted) return;
  float seconds = GetSecondsUntilRelive(entity, game.GetReliveTime(entity));
  ShowCountdown(*myDieCountdown, seconds);
  Run(myReturning, MakeReady(seconds));
}

// A thumb that comes down in the last moments is meant for the stick, and no longer for the view of the others.
Routine GameTeamC4UI::MakeReady(float secondsUntilRelive) {
  constexpr float kLastMoments = 2;  // seconds
  co_await Seconds(std::max(0.f, secondsUntilRelive - kLastMoments));
  myObserveUI->ShowInvitation(false);
}

void GameTeamC4UI::ReliveHandler(MyCharacter*) {
  Parts::Show(myDieCountdown, false);
  myReturning.Stop();
  myObserveUI->ShowInvitation(true);
}

void GameTeamC4UI::ActionStartHandler(Node*, BaseAction& action) {
  ShowWorn(action, /*worn=*/true);
  if (IsPlantingOrDefusing(action))
    Run(myOperating, StartOperate(action.myEntity->StartTime(), action.myEntity.To<TimedActionEntity>().Time));
}

void GameTeamC4UI::ActionEndHandler(Node*, BaseAction& action, bool) {
  // All actions end with the match, too. HandleOnGameComplete hides the icons and the bar then.
  if (!MeManager::MainGame() || MeManager::MainGame()->End) return;
  ShowWorn(action, /*worn=*/false);
  if (IsPlantingOrDefusing(action)) {
    myOperating.Stop();
    Parts::Show(myOperateSlider, false);
  }
}

// If the player takes up or loses the bomb, or the tool that defuses it, its icon shows that.
void GameTeamC4UI::ShowWorn(BaseAction& action, bool worn) {
  auto* wearing = action.As<WearAccessoryAction>();
  if (!wearing || !wearing->myAccessory || !wearing->myAccessory->myEntity) return;
  auto& info = *GameC4().InfoTeamC4();
  int32_t classId = wearing->myAccessory->myEntity->_ClassID;
  if (classId == info.C4ClassID) return Parts::Show(myC4Icon, worn);
  if (classId != info.ToolClassID) return;
  Parts::Show(myToolIcon, worn);
  if (worn) ShowBattleMessage("msg_pick_tool");
}

// Fills the bar while the player plants or defuses the bomb, which takes `maxTime` seconds.
Routine GameTeamC4UI::StartOperate(int64_t startTime, float maxTime) {
  Parts::Show(myOperateSlider, true);
  while (true) {
    float elapsed = TimeManager::CalcTimeElapsed(startTime);
    if (elapsed > maxTime) break;
    myOperateSlider->SetValue(Fraction(elapsed, maxTime));
    co_await NextFrame();
  }
  Parts::Show(myOperateSlider, false);
}

// The voice is that of the player's hero, or without one that of the player: male or female.
void GameTeamC4UI::PlaySound(std::string_view soundName) {
  auto hero = MeManager::MainCharacterEntity();
  Text path = Format("GameVoice/{0}/{1}", NameOf(hero ? hero->Gender : Me().Gender), soundName);
  auto clip = ResourceManager::LoadAudio(path);
  if (!clip) return LogUtils::Error("Load audio failed: {}", path);
  myAudioSource->clip = clip;
  myAudioSource->Play();
}
