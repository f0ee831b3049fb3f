#include "battle_ui/hud/relive_panels.h"

#include "battle/actions/action_agent.h"
#include "battle/match/follow_camera.h"
#include "battle/match/my_game.h"
#include "battle/modes/screens/mode_parts.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "battle_ui/hud_utils.h"
#include "engine/frame_time.h"
#include "engine/seconds_passed.h"
#include "engine/ui/graphic.h"
#include "model/character_actions.h"
#include "model/game_modes.h"
#include "spectating/observe_requests.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/dialogs/prompts.h"

REGISTER_COMPONENT(MeRelivePanel)
REGISTER_COMPONENT(ArenaObserveUI)

MyGameObject* GetKiller(const BaseAction& death) {
  return GameObjectManager::Find(death.myEntity.To<DieActionEntity>().SourceInfo.Id).get();
}

float GetSecondsUntilRelive(const CharacterEntity& dead, float reliveTime) {
  auto death = dead.ActionHandler->GetActionByType(MyActionType::Die);
  return death ? std::max(1.f, std::ceil(reliveTime - TimeManager::CalcTimeElapsed(death->StartTime()))) : reliveTime;
}

// Whether the player's character is in the poison of a battle royale. That is no object, so it can't be the killer.
static bool IsInPoison() {
  auto royale = MeManager::MainGame().As<GameChiji>();
  auto me = MeManager::MainCharacter();
  return royale && me && royale->GetSafeCircle().IsPoisonAt(me->node->Position());
}

Text TellKiller(const SceneObject* killer, const Text& byCharacter, const Text& byNobody) {
  auto entity = killer && killer != MeManager::MainCharacter().get() ? killer->myEntity : nullptr;
  if (auto character = entity.As<CharacterEntity>()) {
    bool named = character->IsPlayer || character->IsRobot;
    Text name = named ? character->Name : LanguageManager::TextOrItself(character->Name);
    return LanguageManager::GetText(byCharacter, FactionName(name, character->Faction));
  }
  if (entity && !entity->Info()->KillerText.empty()) return LanguageManager::GetText(entity->Info()->KillerText);
  return LanguageManager::GetText(!killer && IsInPoison() ? "killer_fog" : byNobody);
}

void MeRelivePanel::Init(SceneObject* killer, float reliveTime) {
  auto me = MeManager::MainCharacter();
  myText->text = TellKiller(killer, myInfo, killMyselfInfo);

  myReliveTime = reliveTime;
  Enabled();
  mySubscriptions.Clear();
  if (me) mySubscriptions.Add(me->OnRelive, this, [this] { Prompts::CloseWindowOf(*this); });
  // In some modes the player comes back as another character.
  mySubscriptions.Add(MeManager::Instance()->OnCharacterUpdated, this, [this](auto&, auto& now) {
    if (now) Prompts::CloseWindowOf(*this);
  });
}

// For a player who comes into the match, or back to it, while his character lies on the ground.
void MeRelivePanel::Resume() {
  auto me = MeManager::MainCharacter();
  auto death = me ? me->myActionAgent->GetActionByType(MyActionType::Die) : nullptr;
  if (death) WindowManager::Open<MeRelivePanel>()->Init(GetKiller(*death), MeManager::MainGame()->Info()->ReliveDelay);
}

// Called by Init, and when a fullscreen window that has covered this one is closed: the countdown doesn't run
// meanwhile.
void MeRelivePanel::Enabled() {
  if (!myReliveTime) return;  // Init sets it later, and calls this again.
  auto me = MeManager::MainCharacter();
  Run(myCountdown, CountDown(me ? GetSecondsUntilRelive(*me->myCharacterEntity(), *myReliveTime) : *myReliveTime));
}

void MeRelivePanel::OnClose() {
  mySubscriptions.Clear();
  myReliveTime.reset();
}

Routine MeRelivePanel::CountDown(float seconds) {
  for (SecondsPassed passed; seconds > passed; co_await passed.Next())
    ShowNumber(myTimeText, static_cast<int32_t>(seconds) - passed);
}

void ArenaObserveUI::Created() {
  UGUIEventListener::Get(*node).onClick.Add(this, [this](Node&) {
    // Whoever is knocked out may still be tapping "attack", above which the view has appeared. Such a tap would take
    // the player's eyes from his own fall.
    constexpr double kTimeToNotice = 0.7;  // seconds
    if (FrameTime::realNow - myAppearTime < kTimeToNotice) return;
    ObserveNext();
  });
  MeManager::MainGame()->OnGameComplete.Add(this, [this](int32_t) { node->SetActive(false); });
}

void ArenaObserveUI::Init(int32_t /*killer*/) {
  myWatched = nullptr;
  DelaySwitch();
}

void ArenaObserveUI::Enabled() { myAppearTime = FrameTime::realNow; }

void ArenaObserveUI::DelaySwitch() {
  StopRoutines();  // It may have been called a moment ago, too, and must switch only once.
  if (IsActive()) After(mySwitchCameraTime, [this] { ObserveNext(); });
}

void ArenaObserveUI::ObserveNext() {
  StopRoutines();  // Else the view might soon change once more by itself.
  OperObservePlayer::SwitchToNext({this, &ArenaObserveUI::OnSwitch});
}

void ArenaObserveUI::StopObserve(Callback<void()> callback) {
  StopRoutines();
  OnSwitch(/*characterId=*/-1);                       // nobody
  FollowCameraController::Instance()->StopObserve();  // at once, without waiting for the server
  OperObservePlayer::SwitchToSelf(std::move(callback));
}

// Whether a tap would show somebody else. `watched` is null until the view has gone to somebody. The server lets the
// player watch his own side while it lasts, and all others after that. The client can't tell whether it still lasts.
// But whoever watches a rival already may watch the others, too.
static bool IsAnotherToWatch(const MyCharacter* watched) {
  int32_t ownFaction = MeManager::Faction();
  bool watchesRival = watched && watched->GetFaction() != ownFaction;
  return std::ranges::any_of(MyGame::Instance()->myCharacters, [&](auto& character) {
    bool canBeWatched = !IsDead(*character) && (watchesRival || character->Faction == ownFaction);
    return canBeWatched && (!watched || character->Id != watched->myCharacterEntity()->Id);
  });
}

// The player watches this character now, or nobody if there is no such one. The camera was turned to him by a push of
// the server; here the view only gets ready to go on when he dies.
void ArenaObserveUI::OnSwitch(int32_t characterId) {
  myWatching.Clear();
  myWatched = GameObjectManager::Find<MyCharacter>(characterId);
  if (myWatched && mySwitchNextOnDie && IsActive())
    myWatching.Add(myWatched->OnDie, this, &ArenaObserveUI::DelaySwitch);
}

void ArenaObserveUI::ShowInvitation(bool isShown) {
  myInvites = isShown;
  EachFrame();
}

void ArenaObserveUI::EachFrame() {
  auto band = node->Child("Band");
  bool wasTapUseful = band->IsActiveSelf();
  bool isTapUseful = myInvites && IsAnotherToWatch(myWatched.get());
  band->SetActive(isTapUseful);
  // The whole side was down, so the view has stayed with a fallen one: the player's own hero, or a mate. Now somebody
  // is back.
  auto* shown = myWatched ? myWatched.get() : MeManager::MainCharacter().get();
  if (isTapUseful && !wasTapUseful && mySwitchNextOnDie && shown && shown->myActionAgent->IsCurrentDie()) DelaySwitch();
  // Between two rounds a thumb may come down on the stick below, and is to move the hero in the next round.
  node->Get<Graphic>()->touchable = isTapUseful;
}
