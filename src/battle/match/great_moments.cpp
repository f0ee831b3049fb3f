// Turns the camera to what decides a match: both sides while the count-down runs, the bomb as it goes off, and the last
// knock-out of a round or match, which is seen in slow motion. A player who is out early sees the others fight on, and
// in the end the winner.

#include "battle/actions/action_agent.h"
#include "battle/match/follow_camera.h"
#include "battle/match/my_game.h"
#include "battle/objects/items.h"
#include "battle/objects/my_character.h"
#include "battle_ui/hud/game_ui.h"
#include "battle_ui/hud/game_ui_root.h"
#include "battle_ui/hud_utils.h"
#include "core/math_utils.h"
#include "model/game_modes.h"

class GreatMoments : public GameUIBase {
 public:
  void Init() override;
  void Destroyed() override { FrameTime::scale = 1; }  // The match may be left at any moment.
  COMPONENT(GreatMoments, GameUIBase, mySideView, myGoSign, myRoundSign)

 private:
  Routine ShowLineUps();
  Routine ShowExplosion(Vector3 site);
  Routine ShowLastKnockout(Weak<Node> fallen);
  void ShowIfJustFallen();  // shows the last knock-out if it has decided the round or match that ends now
  void ShowEndOfMatch();    // the same, once the news of the last knock-out must have come
  Routine LookOn();
  void ShowWinner(int32_t winFaction);
  void StopShowing();
  void TakeCamera();
  void TurnCameraTo(const Weak<Node>& node);
  void GiveCameraBack();
  void SayGo() { AddCopy(*myGoSign, *GameUIRoot::Instance()->node); }
  void NameRound();
  void LetRoundGo();

  CameraSetting mySideView;  // how a side is seen in the count-down; the yaw counts from where that side looks to
  bool myHasCamera = false;
  Weak<Node> myShown;    // what the camera shows meanwhile
  Weak<Node> myWatched;  // whom it showed before: who is dead may watch a mate

  Weak<Node> myGoSign, myRoundSign;
  int32_t myRound = 0;  // from 1
  RoutineSlot myShowing, myLookingOn;
  Weak<Node> myLastFallen;
  double myLastFallTime = 0;  // on the clock of real time
};
REGISTER_COMPONENT(GreatMoments)

void GreatMoments::Init() {
  auto& game = *MeManager::MainGame();
  auto arena = MeManager::MainGame().As<GameTeamArena>();
  if (arena) arena->StartMatchEvent.Add(this, [this](int32_t) { NameRound(); });
  if (MeManager::Instance()->IsObserve) return;  // Spectators choose for themselves what they look at.
  game.OnWaitCountdown.Add(this, [this] { Run(myShowing, ShowLineUps()); });
  game.OnWaitCountdownEnd.Add(this, &GreatMoments::StopShowing);
  game.OnGameStart.Add(this, &GreatMoments::StopShowing);
  // The count-down may have begun before this screen.
  bool isCountingDown = game.RelativeWaitCountTime > 0 && !game.Started;
  if (isCountingDown) Run(myShowing, ShowLineUps());

  // The modes of the bomb and the ball have rounds as well. But they tell the start of each in their own way, and no
  // knock-out decides one.
  bool hasRounds = bool(MeManager::MainGame().As<GameTeamMatch>());
  if (arena) {
    arena->MatchEndEvent.Add(this, [this](int32_t) { ShowIfJustFallen(); });
  } else if (!hasRounds) {
    // With HasWait the players run about before the start, too, so nobody waits for a "Go!".
    if (!game.Info()->HasWait) game.OnGameStart.Add(this, &GreatMoments::SayGo);
    game.OnGameComplete.Add(this, [this](int32_t) { ShowEndOfMatch(); });
  }
  if (game.Info()->CompleteType == GameCompleteType::Chiji) {  // The last side wins.
    game.OnGameComplete.Add(this, [this](int32_t winFaction) {
      if (winFaction < 0) Run(myLookingOn, LookOn());
    });
    game.OnWinnerKnown.Add(this, &GreatMoments::ShowWinner);
  }

  game.OnCharacterDie.Add(this, [this](MyCharacter* character, SceneObject*) {
    myLastFallen = character->node;
    myLastFallTime = FrameTime::realNow;
  });

  if (auto bombs = MeManager::MainGame().As<GameTeamC4>()) {
    // The event tells only the player, so the bomb has to be found.
    bombs->OnExplodeC4.Add(this, [this](int32_t /*playerId*/) {
      for (auto& [id, entity] : MeManager::MainGame()->EntityDict()) {
        auto bomb = entity->ObjectAs<AccessoryC4>();
        if (bomb && bomb->Entity()->State == C4State::Explode) Run(myShowing, ShowExplosion(bomb->node->Position()));
      }
    });
  }
}

// A round begins: a sign tells which one it is, and then another one says "Go!". The first round has been counted down
// to, so it has only the second sign. Both vanish by themselves.
void GreatMoments::NameRound() {
  constexpr float kTimeToGo = 1.1f;  // seconds in which nobody can move yet
  int32_t roundsWon = 0;
  for (auto& [faction, score] : MeManager::MainGame()->FactionScoreRecorder->FactionScoreDict) roundsWon += score;
  // `myRound` lacks the rounds before the player came, if he is late, and `roundsWon` those that were a draw.
  myRound = std::max(myRound, roundsWon) + 1;
  if (myRound == 1) return LetRoundGo();
  auto& sign = AddCopy(*myRoundSign, *GameUIRoot::Instance()->node);
  sign.GetBelow<Label>()->text = LanguageManager::GetText("hud_round", myRound);
  After(kTimeToGo, [this] { LetRoundGo(); });
}

void GreatMoments::LetRoundGo() {
  SayGo();
  MyGame::Instance()->DoOnWaitEnd();  // In modes without rounds the start of the match calls it.
}

void GreatMoments::StopShowing() {
  myShowing.Stop();
  FrameTime::scale = 1;
  GiveCameraBack();
}

// ---- the camera

// Notes whom the player watches, so that GiveCameraBack can turn to him again.
void GreatMoments::TakeCamera() {
  if (!myHasCamera) myWatched = FollowCameraController::Instance()->myObserve;
  myHasCamera = true;
}

void GreatMoments::TurnCameraTo(const Weak<Node>& node) {
  myShown = node;
  FollowCameraController::Instance()->Observe(node);
}

void GreatMoments::GiveCameraBack() {
  if (!myHasCamera) return;
  myHasCamera = false;
  auto& camera = *FollowCameraController::Instance();
  camera.myTempSetting.reset();
  camera.myAllowSmoothMove = true;
  if (camera.myObserve == myShown) camera.Observe(myWatched);  // Otherwise the player has turned it to somebody else.
  camera.OnSettingUpdate();                                    // The stick leads elsewhere if the camera has turned.
}

// ---- the count-down

struct LineUp {
  Weak<MyCharacter> first;
  Vector3 middle;
  float reach = 0;  // metres from the middle to who stands farthest from it
};

// Empty, without a `first`, if the side can't be shown.
static LineUp LineUpOf(const List<Ref<CharacterEntity>>& side) {
  if (side.empty()) return {};
  LineUp lineUp;
  auto share = 1 / static_cast<float>(side.size());
  for (auto& character : side) {
    auto object = character->ObjectAs<MyCharacter>();
    if (!object) return {};  // Not all of them are in the scene yet.
    if (!lineUp.first) lineUp.first = object.get();
    lineUp.middle += object->node->Position() * share;
  }
  for (auto& character : side)
    lineUp.reach =
        std::max(lineUp.reach, Vector3::Distance(character->ObjectAs<MyCharacter>()->node->Position(), lineUp.middle));
  return lineUp;
}

// The rivals are seen from the front, then the player's own side. At last the camera goes back from his hero to where
// the match is seen from.
Routine GreatMoments::ShowLineUps() {
  constexpr float kTimeForSide = 1.1f;       // seconds for which each side is shown
  constexpr float kTimeToGoBack = 1;         // seconds
  constexpr float kDistanceForReach = 2.2f;  // metres from the camera to the side, for each metre of LineUp::reach
  constexpr float kWidestReach = 10;         // metres. Who fights for himself has his rivals all over the map.
  constexpr float kApproach = 0.12f;         // The camera comes that part of its distance nearer to each side.
  if (MeManager::MainGame()->Info()->HasWait) co_return;  // Everybody still runs about in the camp.
  co_await Until([] { return bool(MeManager::MainCharacter()); });
  auto& camera = *FollowCameraController::Instance();
  auto& match = *MyGame::Instance();

  camera.StopObserve();  // The mode may still show how the teams enter.
  TakeCamera();
  camera.myAllowSmoothMove = false;
  for (auto* side : {&match.myEnemyCharacters, &match.myFriendCharacters}) {
    auto lineUp = LineUpOf(*side);
    if (!lineUp.first || lineUp.reach > kWidestReach) continue;
    CameraSetting view = mySideView;
    view.yaw += lineUp.first->node->Rotation().EulerAngles().y;
    view.offset += lineUp.middle - lineUp.first->node->Position();
    view.dist = std::max(view.dist, kDistanceForReach * lineUp.reach);
    TurnCameraTo(lineUp.first->node);
    for (double start = FrameTime::now; FrameTime::now - start < kTimeForSide; co_await NextFrame()) {
      // Where fighters step in one after another, the player has watched others until now. That ends only with the
      // server's answer, which turns the camera away.
      if (camera.myObserve != myShown) TurnCameraTo(lineUp.first->node);
      camera.myTempSetting = view;
      camera.myTempSetting->dist *= 1 - kApproach * static_cast<float>(FrameTime::now - start) / kTimeForSide;
    }
  }

  TurnCameraTo(nullptr);  // back to the player's hero
  CameraSetting usual = camera.SettingInPlay();
  CameraSetting near = usual;  // from which the camera goes back
  near.dist *= 0.65f;
  // This goes on until StopShowing ends the routine, at the latest when the match starts.
  for (double start = FrameTime::now;; co_await NextFrame()) {
    float share = static_cast<float>(FrameTime::now - start) / kTimeToGoBack;  // SmoothPercent takes more than 1 for 1.
    camera.myTempSetting = CameraSetting::Lerp(near, usual, MathUtils::SmoothPercent(share, /*smooth=*/1));
  }
}

// ---- the end

// The bomb is gone with the blast, so the camera looks at its place.
Routine GreatMoments::ShowExplosion(Vector3 site) {
  constexpr float kShown = 1.8f;   // seconds
  constexpr float kCloser = 0.8f;  // share of its usual distance at which the camera is
  Weak<Node> middle = new Node("BombSite");
  middle->SetPosition(site);
  middle->Destroy(kShown + 1);  // when the camera has surely left it

  TakeCamera();
  TurnCameraTo(middle);
  auto& camera = *FollowCameraController::Instance();
  camera.myAllowSmoothMove = false;  // The camera is there at once, or it would miss the blast.
  camera.myTempSetting = camera.CurrentSetting();
  camera.myTempSetting->dist *= kCloser;
  co_await Seconds(kShown);
  GiveCameraBack();
}

void GreatMoments::ShowIfJustFallen() {
  constexpr double kJustNow = 0.6;  // seconds
  if (!myLastFallen || FrameTime::realNow - myLastFallTime > kJustNow) return;
  Weak<Node> fallen = myLastFallen;
  myLastFallen = nullptr;
  Run(myShowing, ShowLastKnockout(fallen));
}

// The result comes over another link than the last knock-out, and may be a little faster.
void GreatMoments::ShowEndOfMatch() {
  constexpr float kTimeForKnockout = 0.1f;  // seconds
  After(kTimeForKnockout, [this] { ShowIfJustFallen(); });
}

Routine GreatMoments::ShowLastKnockout(Weak<Node> fallen) {
  constexpr float kSlowness = 0.3f;  // the game's speed meanwhile; 1 is the usual one
  constexpr float kShown = 1.1f;     // seconds of real time
  constexpr float kCloser = 0.7f;    // share of its usual distance at which the camera is
  co_await NextFrame();              // The screen of the mode has turned the camera to a winner by then.
  auto& camera = *FollowCameraController::Instance();
  auto settingOfMode = camera.myTempSetting;
  TakeCamera();
  TurnCameraTo(fallen);
  camera.myAllowSmoothMove = false;  // The camera is there at once, or it would miss the fall.
  camera.myTempSetting = camera.CurrentSetting();
  camera.myTempSetting->dist *= kCloser;
  FrameTime::scale = kSlowness;
  co_await RealSeconds(kShown);
  FrameTime::scale = 1;

  // The mode's setting comes back. But if the effect that had set it has ended meanwhile, it has reset ours in its
  // place, and its own is no longer wanted.
  bool isStillWanted = camera.myTempSetting.has_value();
  GiveCameraBack();
  if (isStillWanted) camera.myTempSetting = settingOfMode;
}

// ---- for a player who is out early

// The player sees the hero who stands nearest to his fall, mostly the one who has beaten him. When that hero falls as
// well, the player sees the next one. So in the end he sees the last fight.
Routine GreatMoments::LookOn() {
  constexpr float kTimeToSeeFall = 1.5f;  // seconds
  auto& camera = *FollowCameraController::Instance();
  auto needsAnother = [&] {  // Nobody is watched yet, or the watched hero has fallen or hides.
    auto hero = camera.myObserve ? camera.myObserve->Get<MyCharacter>() : nullptr;
    return !hero || !hero->Visible() || hero->myActionAgent->IsCurrentDie();
  };
  for (;;) {
    co_await Until(needsAnother);
    co_await Seconds(kTimeToSeeFall);
    LookAtNearest(camera.FollowObj(), /*faction=*/-1);
  }
}

void GreatMoments::ShowWinner(int32_t winFaction) {
  myLookingOn.Stop();
  StopShowing();
  auto& camera = *FollowCameraController::Instance();
  LookAtNearest(camera.FollowObj(), winFaction);
  ShowJoyAndGrief(winFaction);
  camera.myTempSetting.reset();  // The end of the match has moved the camera back. Now it comes nearer again.
  ShowEndOfMatch();
}
