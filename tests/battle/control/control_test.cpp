/*
 * Drives the client's battle controls with simulated keys, fingers and stick pushes, and checks
 * what the hero, his marks and the server make of them. The tests look at both sides of one match:
 * Hero() and Here() give the client's view, while HeroOnServer() and MatchOnServer() reach
 * straight into the server, so an order can be given or a state changed there without the client's
 * doing. Input takes effect as frames pass in Step and Wait, which is why a press, a move and a
 * release have one of these between them. Steering prepares a quiet match, and Aiming builds on it
 * with a hero whose great skill is ready.
 */
#include "battle/actions/action_agent.h"
#include "battle/actions/skill_actions.h"
#include "battle/control/drag_skill_button.h"
#include "battle/control/joystick.h"
#include "battle/control/my_control_manager.h"
#include "battle/match/follow_camera.h"
#include "battle/match/lobby_manager.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/weapon.h"
#include "battle/skills/indicate_info.h"
#include "battle/skills/indicate_manager.h"
#include "battle/skills/skill_indicate.h"
#include "battle_ui/hud/battle_msg.h"
#include "battle_ui/hud/cancel_skill_region.h"
#include "battle_ui/hud/skill_panel.h"
#include "engine/audio.h"
#include "engine/draw/screen.h"
#include "game_server/ids.h"
#include "game_server/modes.h"
#include "model/moving_entities.h"
#include "model/skill_info.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "server/game/cast.h"
#include "server/game/fighter.h"
#include "server/game/game_service.h"
#include "server/game/match.h"
#include "support/client_match.h"

namespace {

// A speed of 50000 stands for 5 metres a second, and this factor turns it into the metres covered
// in one frame.
constexpr float kPerFrame = ClientTest::kFrameMs / 1000.f / 10000;  // metres a frame for a speed in fixed point

// Alone with robots that stand still.
struct Steering : ClientMatchTest {
  void SetUp() override {
    ASSERT_TRUE(EnterLobby());
    ASSERT_TRUE(EnterMatch({.gameClassId = kTeamMatch, .seed = 1}));
    StopRobots();
    Wait(0.5);
    // Sent counts what is in this list, so requests from entering the match must not stay in it.
    server.receivedRequests.clear();
  }
  static Vector3 Here() { return Hero()->node->Position(); }
  int Sent(int32_t code) { return static_cast<int>(std::ranges::count(server.receivedRequests, code)); }
  // Where the hero goes on the ground when the stick is pushed to (x, y).
  static Vector3 GroundDirection(float x, float y) {
    // The result depends on how the camera stands at the moment of the call, so a direction worked
    // out before the camera turns no longer fits afterwards.
    return MyControlManager::Instance()->AdjustDirByCamera({x, 0, y}).Normalized();
  }
};

// The client must move the hero at once instead of waiting for the server, and the server's later
// word must not shift him visibly. Both are checked frame by frame, with and without delay and
// with some packets lost.
TEST_F(Steering, TheHeroMovesInTheFrameOfTheKeyAndIsNotPulledBack) {
  for (int32_t delay : {0, 150}) {
    SCOPED_TRACE(delay);
    server.gameDelayMs = delay;
    server.gameLossPercent = 5;
    // A tenth more than one frame's way leaves room for small corrections, but a jump to the
    // server's position would exceed it.
    float longestStep = Hero()->myCharacterEntity()->GetSpeed() * kPerFrame * 1.1f;
    ASSERT_TRUE(RunTo({-8, 0, -1}));
    Wait(1);
    // The four directions form a square, so the hero ends each round about where he began it and
    // keeps clear of obstacles.
    for (int round = 0; round < 4; ++round) {
      for (auto [key, direction] : {std::pair{KeyCode::D, GroundDirection(1, 0)},
                                    {KeyCode::W, GroundDirection(0, 1)},
                                    {KeyCode::A, GroundDirection(-1, 0)},
                                    {KeyCode::S, GroundDirection(0, -1)}}) {
        Input::SetKeyHeld(key, true);
        for (int frame = 0; frame < 18; ++frame) {
          auto before = Here();
          Step();
          // This holds from the first frame after the key goes down, so a late start fails here
          // just as a step backwards does.
          ASSERT_GT(Vector3::Dot(Here() - before, direction), 0) << round << " " << frame;
          ASSERT_LE(Vector3::Distance(Here(), before), longestStep);
        }
        Input::SetKeyHeld(key, false);
        // In rounds 1 and 3 he comes to rest between keys; in rounds 0 and 2 one direction follows
        // the other without a pause.
        if (round % 2) Wait(0.4);
      }
    }

    auto rest = Here();
    // Late answers from the server have time to arrive here; none of them may still move a hero
    // who stands.
    Wait(2);
    EXPECT_LT(Vector3::Distance(Here(), rest), 0.01f);
    EXPECT_LT(Vector3::Distance(HeroOnServer().Pos(), rest), 0.05f);
  }
}

// The client has already started the hero on its own when the server hands the stick to the
// helper. The hero must drop that move and end up where the server has him, although the server
// never let him walk.
TEST_F(Steering, AHeroWhoHasJustSetOffStandsStillAsSoonAsTheStickMovesAHelper) {
  constexpr int32_t kHelper = 901;
  server.gameDelayMs = 60;
  auto& hero = HeroOnServer();
  // The cast to a reference throws if the spawned object is no Fighter, so the test can't go on
  // with a wrong one.
  auto& helper = dynamic_cast<sim::Fighter&>(hero.match.Spawn(kHelper, hero.Pos() + Vector3{1, 0, 0}));
  Steer({1, 0, 0});
  Step();
  hero.Control(helper, 5);  // The server hears of the stick only after this.
  Wait(1);
  EXPECT_TRUE(helper.Doing(MyActionType::Move));
  EXPECT_FALSE(Hero()->myActionAgent->IsCurrentMove());
  EXPECT_LT(Vector3::Distance(Here(), hero.Pos()), 0.5f);
}

// The push goes partly into the hedge, towards negative z, and partly along it. The first part
// must be lost and the second kept, so z stays the same while x grows.
TEST_F(Steering, HeSlidesAlongAHedge) {
  ASSERT_TRUE(RunTo({-11, 0, -4}));
  Steer({1, 0, -2});
  // He needs this time to reach the hedge; z is compared only from then on.
  Wait(1);
  auto touching = Here();
  Wait(0.5);
  EXPECT_NEAR(Here().z, touching.z, 0.02f);
  EXPECT_GT(Here().x, touching.x + 0.5f);
  Steer({});
  Wait(1);
  EXPECT_LT(Vector3::Distance(HeroOnServer().Pos(), Here()), 0.05f);
}

// The direction changes by 6 degrees a frame, one full turn in 60 frames. Telling each change
// would take about 60 requests, but the limit on the rate leaves 14 to 21.
TEST_F(Steering, AStickThatTurnsInEachFrameIsToldTenTimesASecond) {
  for (int frame = 0; frame < 60; ++frame) {
    Steer(Quaternion::Euler(0, static_cast<float>(frame) * 6, 0) * Vector3(0, 0, 1));
    Step();
  }
  Steer({});
  Wait(0.5);
  EXPECT_GE(Sent(ReqType::GAME_MOVE), 14);
  EXPECT_LE(Sent(ReqType::GAME_MOVE), 21);
  EXPECT_EQ(Sent(ReqType::GAME_STOP), 1);
  auto last = std::ranges::find(server.receivedRequests, int32_t{ReqType::GAME_STOP});
  // A move sent after the stop would set the hero going again on the server, so the stop has to be
  // the last word.
  EXPECT_EQ(std::count(last, server.receivedRequests.end(), int32_t{ReqType::GAME_MOVE}), 0);
}

// The enemy is moved by the server alone, so his steps on the client are made from messages that
// arrive less often than frames are drawn. Each step must stay between half and one and a half
// times his pace, without halts or leaps.
TEST_F(Steering, OthersMoveSmoothly) {
  auto other = NearestEnemy();
  auto& runner = *static_cast<sim::Fighter*>(MatchOnServer().Find(other->myEntity->Id));
  ASSERT_TRUE(runner.GoTo({-10, 0, 3}));
  // The client has to hear of the run first, or the first frames would show him standing.
  Wait(0.5);
  float pace = other->myCharacterEntity()->GetSpeed() * kPerFrame;
  for (int frame = 0; frame < 90; ++frame) {
    auto before = other->node->Position();
    Step();
    ASSERT_NEAR(Vector3::Distance(other->node->Position(), before), pace, pace / 2) << frame;
  }
}

// The idle time starts anew with an action and stands still while he is dead. The 8 seconds before
// the key are dropped: with them, 8 + 17 = 25 would already be past the limit of 20.
TEST_F(Steering, WhoDoesNothingForTwentySecondsOfHisLifeIsWarned) {
  int warnings = 0;
  BattleMsgManager::Instance()->OnShowMeMsg.Add(
      this, [&](const Text& text) { warnings += text == LanguageManager::GetText("msg_warn_no_operate"); });
  Wait(8);
  PressKey(KeyCode::K);
  Wait(17);
  // He dies after 17 idle seconds. The 6 that follow would make 23 if death counted, yet no
  // warning may have come by then.
  HeroOnServer().Hurt(1'000'000);
  Wait(6);
  EXPECT_EQ(warnings, 0);
  // Once he lives again, about 3 more seconds complete the 20.
  EXPECT_TRUE(WaitUntil([&] { return warnings == 1; }, 4));
  EXPECT_NEAR(HeroOnServer().IdleTime(), 21, 0.5f) << "by which he is fined in the end";
  // Looks for the text on the panel itself, since the event above tells that a message was raised
  // but not how long it can be read. Exactly one label may carry it.
  auto isRead = [] {
    auto* panel = BattleMeMsgPanel::Instance().get();
    auto isWarning = [](auto* label) { return label->text == LanguageManager::GetText("msg_warn_no_operate"); };
    return std::ranges::count_if(panel->node->GetAll<Label>(), isWarning) == 1;
  };
  Wait(5);
  SavePicture("idle_warning");
  EXPECT_TRUE(isRead()) << "he may look up only now";
  HeroOnServer().Hurt(1'000'000);
  EXPECT_TRUE(WaitUntil([&] { return !isRead(); }, 1)) << "now he can't move";
  // The warning returns with his next life because the idle time was kept through death; an action
  // is what takes it away.
  EXPECT_TRUE(WaitUntil(isRead, 10));
  PressKey(KeyCode::K);
  EXPECT_TRUE(WaitUntil([&] { return !isRead(); }, 1));
}

// The 15 and 10 seconds add up to 25, so the warning would fall due while the dialog is open.
TEST_F(Steering, WhoHasLoggedInElsewhereIsNotWarned) {
  Wait(15);
  server.PushTo(Me().Id, MsgType::PLAYER_LOGIN_REPLACE);
  ASSERT_TRUE(WaitFor("MessageDialog"));
  Wait(10);  // An error in the log fails the test.
  EXPECT_TRUE(IsOpen("MessageDialog"));
}

TEST_F(Steering, AKeySwitchesHisWeapons) {
  HeroOnServer().ReceiveGear(kHammer);
  HeroOnServer().ReceiveGear(kBubbleGun);
  Wait(1);
  // The gear received last is the one in hand, so the switch has to bring the hammer back and put
  // the gun aside.
  PressKey(KeyCode::I);
  Wait(0.5);
  EXPECT_EQ(Hero()->myEquipAgent->myWeapon->myClassId(), kHammer);
  EXPECT_EQ(Hero()->myEquipAgent->mySpareWeapon->myClassId(), kBubbleGun);
}

// Three presses send three requests of their own, and one shared series of repeats follows. In a
// second that series adds 4 to 10, for a total of 7 to 13. Were each press to repeat by itself at
// that pace, there would be at least 3 + 12 = 15.
TEST_F(Steering, ARefusedPressIsTriedAgainOnceAtATimeUntilTheButtonIsLetGo) {
  HeroOnServer().ReceiveGear(kBubbleGun);
  Wait(1);
  HeroOnServer().self.SetHp(0);  // only the server knows, and refuses
  auto& me = *MeManager::Instance();
  for (int presses = 0; presses < 3; ++presses) me.DoAttackBtnDown(Quaternion::Identity(), {});
  Wait(1);
  EXPECT_GT(Sent(ReqType::GAME_BTN_ATTACK_DOWN), 3 + 3);
  EXPECT_LE(Sent(ReqType::GAME_BTN_ATTACK_DOWN), 3 + 10);
  me.DoAttackBtnAimUp({}, false, false, false);
  // A request that was under way at the release may still arrive, so the list is emptied a little
  // later.
  Wait(0.1);
  server.receivedRequests.clear();
  Wait(0.5);
  EXPECT_EQ(Sent(ReqType::GAME_BTN_ATTACK_DOWN), 0);
}

// An empty gun must not bother the server with presses, but the held button has to be remembered
// and take effect without a second press.
TEST_F(Steering, WhoHoldsTheButtonWhileHisGunReloadsShootsOnceItIsLoaded) {
  HeroOnServer().ReceiveGear(kBubbleGun);
  Wait(1);
  auto loaded = [] { return Hero()->myEquipAgent->myWeapon->CanDoSkill(); };
  Input::SetKeyHeld(KeyCode::K, true);
  ASSERT_TRUE(WaitUntil([&] { return !loaded(); }, 20)) << "he has fired all";
  Input::SetKeyHeld(KeyCode::K, false);
  Wait(0.2);

  server.receivedRequests.clear();
  Input::SetKeyHeld(KeyCode::K, true);
  Wait(0.5);
  // The gun is still reloading here, so the client itself holds the press back.
  EXPECT_EQ(Sent(ReqType::GAME_BTN_ATTACK_DOWN), 0);
  ASSERT_TRUE(WaitUntil(loaded, 3));
  EXPECT_TRUE(WaitUntil([] { return Hero()->myEquipAgent->myWeapon->IsInSkill(); }, 0.5));
  Input::SetKeyHeld(KeyCode::K, false);
}

// The key stays down throughout, so no new input tells the hero to turn. His direction has to be
// worked out anew from the camera as it swings by 90 degrees and back.
TEST_F(Steering, AHeldDirectionIsThatOfTheScreenAgainWhenTheCameraTurnsBack) {
  auto& camera = *FollowCameraController::Instance();
  camera.myTempSetting = camera.CurrentSetting();
  camera.myTempSetting->yaw += 90;
  Input::SetKeyHeld(KeyCode::W, true);
  Wait(0.3);
  camera.myTempSetting.reset();
  // Puts the camera back in place now, so that GroundDirection below already uses the restored
  // view.
  camera.UpdateFollow();
  Wait(0.3);
  auto before = Here();
  Step();
  // A dot product of 0.99 between unit vectors allows about 8 degrees of error.
  EXPECT_GT(Vector3::Dot((Here() - before).Normalized(), GroundDirection(0, 1)), 0.99f);
  Input::SetKeyHeld(KeyCode::W, false);
}

// The direction is held before the match begins and is not pressed again, so the start itself must
// pick it up, from a key as well as from a finger. It builds on ClientMatchTest because Steering
// would have entered a running match already.
TEST_F(ClientMatchTest, WhoHoldsADirectionInTheCountDownSetsOffThatWay) {
  ASSERT_TRUE(EnterLobby());
  for (bool byFinger : {false, true}) {
    ASSERT_TRUE(EnterMatchScene({.gameClassId = kTeamMatch, .seed = 1}));
    ASSERT_TRUE(WaitUntil([] { return Hero() && MainGame().RelativeWaitCountTime > 0; }));
    Wait(0.5);  // Both sides are shown, each from its front.
    auto& match = *server.Get<GameService>().MatchOf(Me().Id);
    match.SeatOf(Me().Id)->player->Title = 16031;  // It is shown at the start, and hides the stick for a moment.
    if (byFinger) {
      auto middle = CenterOf(*JoyStickMoveMsg::Instance()->node->Find("DefaultPos"));
      Input::Press(middle);
      Input::Move(middle + Vector2(0, 40));
    } else {
      Input::SetKeyHeld(KeyCode::W, true);
    }
    ASSERT_TRUE(WaitUntilPlaying());
    Wait(0.2);
    auto before = Hero()->node->Position();
    Step();
    auto upwards = MyControlManager::Instance()->AdjustDirByCamera({0, 0, 1});
    EXPECT_GT(Vector3::Dot((Hero()->node->Position() - before).Normalized(), upwards), 0.99f) << byFinger;
    if (byFinger)
      Input::Release();
    else
      Input::SetKeyHeld(KeyCode::W, false);
    // The second pass enters a match of its own, which it can do only from the lobby.
    LobbyManager::ExitToLobby();
    ASSERT_TRUE(WaitForScene("NewLobby"));
  }
}

TEST_F(ClientMatchTest, StepsSoundLikeTheGroundOfTheirMap) {
  ASSERT_TRUE(EnterMatch(kArena));
  std::set<std::string> heard;
  // Cuts the variant off a clip's name: the search from index 5 skips the underscore of "step_",
  // so "step_stone_2" becomes "step_stone". A name without a further underscore is kept whole.
  Audio::OnPlay.Add(this, [&](const AudioClip& clip) { heard.insert(clip.name.substr(0, clip.name.find('_', 5))); });
  ASSERT_TRUE(WaitUntil([] { return Hero()->myActionAgent->CanDoAction(MyActionType::Move); }));
  Steer({0, 0, 1});
  Wait(1.5);
  Steer({});
  // The listener writes to a local set, so it is taken off before that set is gone.
  Audio::OnPlay.RemoveAll(this);
  EXPECT_TRUE(heard.contains("step_stone"));
}

// The battle buttons must be silent. The click of the settings button afterwards shows that the
// listener would have caught theirs.
TEST_F(Steering, WhoFightsHearsHisBlowsAndNoButtons) {
  std::set<Text> heard;
  Audio::OnPlay.Add(this, [&](const AudioClip& clip) { heard.insert(clip.name); });
  for (auto* button : {"BtnB", "BtnA", "NormalSkillBtn"}) {
    Click(button);
    Wait(0.6);
  }
  EXPECT_FALSE(heard.contains("click"));
  Click("SettingBtn");
  Wait(0.2);
  EXPECT_TRUE(heard.contains("click")) << "as all others do";
  Audio::OnPlay.RemoveAll(this);
}

TEST_F(Steering, KeysStrikeAndRoll) {
  auto enemy = NearestEnemy();
  // Stops 1.2 metres beside the enemy, near enough for a blow.
  ASSERT_TRUE(RunTo(enemy->node->Position() - Vector3(1.2f, 0, 0)));
  Wait(3);  // The enemy is protected at first.
  int32_t before = enemy->myCharacterEntity()->Hp();
  PressKey(KeyCode::K);
  EXPECT_TRUE(WaitUntil([&] { return enemy->myCharacterEntity()->Hp() < before; }, 1));
  Wait(1);

  auto from = Here();
  PressKey(KeyCode::U);
  Wait(1);
  EXPECT_GT(Vector3::Distance(Here(), from), 1.5f);
  EXPECT_LT(Vector3::Distance(HeroOnServer().Pos(), Here()), 0.3f);
}

// The squared length of the move is compared with the threshold. With 10, (3, 0) gives 9 and is a
// tap, while (2, 3) gives 13 and is a drag. The button's own threshold lies between 128, from (8,
// 8), and 288, from (12, 12). On the large screen the same two limits are met by moves twice as
// long.
TEST_F(Steering, AThumbMaySlipBeforeItsPressIsADrag) {
  constexpr float kDefault = 10;  // pixels, squared, as all thresholds here
  auto button = SkillPanel::Instance()->myBtnB->node->Get<DragSkillButton>();
  float own = button->myDragThreshold;
  const Vector2 small{1280, 720}, large{2560, 1440};  // A large screen has twice as many pixels in the same width.
  for (auto [screen, threshold, move, drags] : {std::tuple{small, own, Vector2{8, 8}, false},
                                                {small, own, {12, 12}, true},
                                                {small, kDefault, {3, 0}, false},
                                                {small, kDefault, {2, 3}, true},
                                                {small, kDefault, {4, 0}, true},
                                                {large, own, {16, 16}, false},
                                                {large, own, {24, 24}, true}}) {
    Screen::Resize(static_cast<int>(screen.x), static_cast<int>(screen.y));
    // The buttons need a frame to settle into the new screen size before the finger can be placed
    // on one.
    Step();
    button->myDragThreshold = threshold;
    auto finger = CenterOf(*button->node);
    Input::Press(finger);
    Step();
    Input::Move(finger + move);
    Step();
    EXPECT_EQ(button->IsDrag, drags) << move.x << " " << move.y;
    Input::Release();
    // Lets the attack set off by this press end before the next row begins.
    Wait(1);
  }
}

// Moves are measured from where the finger went down. At first 8 pixels are too few; after 40 have
// started the stick, a position just 8 pixels from the start is told as well.
TEST_F(Steering, TheStickHearsSmallMovesOnceItHasBegun) {
  auto finger = CenterOf(*FindVisible("Pad"));
  std::vector<Vector3> told;
  JoyStickMoveMsg::Instance()->OnMove.Add(this, [&](Vector3 dir) { told.push_back(dir); });
  Input::Press(finger);
  Step();
  for (auto move : {Vector2{8, 0}, {40, 0}, {0, 8}}) {
    told.clear();
    Input::Move(finger + move);
    Step();
    EXPECT_EQ(!told.empty(), move != Vector2(8, 0)) << move.x << " " << move.y;
  }
  Input::Release();
}

// While the skill runs, the stick shifts its target on the client, and the server is told at
// intervals. Whatever was added since the last report must still reach the server when the stick
// is let go.
TEST_F(Steering, TheServerHearsWhereTheStickHasLeftTheAimOfARunningSkill) {
  HeroOnServer().ReceiveGear(kStarWand);
  Wait(1);
  PressKey(KeyCode::K);
  ASSERT_TRUE(WaitUntil([&] { return !MatchOnServer().All<sim::Cast>().empty(); }, 1));
  auto& cast = *MatchOnServer().All<sim::Cast>()[0];
  Step();  // The client hears of it.
  auto& skill = MainGame().GetEntity(cast.Id()).To<SkillEntity>();
  // Three lengths in a row let the release fall at different points between two reports.
  for (int frames : {7, 8, 9}) {
    auto before = skill.TargetPos;
    Steer({1, 0, 0});
    for (int frame = 0; frame < frames; ++frame) Step();
    Steer({});
    Wait(0.25);
    EXPECT_GT(Vector3::Distance(skill.TargetPos, before), 0.5f);
    EXPECT_LT(Vector3::Distance(cast.self.TargetPos, skill.TargetPos), 0.05f) << frames;
  }
}

// With the hero whose great skill is aimed at a place.
struct Aiming : Steering {
  Vector2 button;
  void SetUp() override {
    Steering::SetUp();
    // Spawning on his own seat replaces the player's hero, and full anger makes the great skill
    // ready to use.
    MatchOnServer()
        .SpawnHero(*MatchOnServer().SeatOf(Me().Id), kMika, {{-9, 0, 0}, Quaternion::Identity()})
        .FillAnger();
    Wait(3);
    ASSERT_EQ(Hero()->ClassId(), kMika);
    // Looked up after the change of hero, so that it fits the panel as it now stands.
    button = CenterOf(*SkillPanel::Instance()->node->Find("CharacterSkillBtn"));
  }
  void DragTo(Vector2 to) {
    Input::Move(to);
    Wait(0.3);
  }
  // Gives an empty reference while no mark is shown, which the tests use to see that an aim has
  // ended.
  static Ref<IndicateUnit> Marks() { return IndicateManager::Instance()->ShownIndicate(); }
};

TEST_F(Aiming, TheSkillGoesToTheMark) {
  Input::Press(button);
  Step();
  // 400 pixels ask for more than the skill's range, so the mark is held at 8 metres.
  DragTo(button + Vector2(-400, 0));
  ASSERT_TRUE(Marks());
  EXPECT_NEAR(Vector3::Distance(Marks()->myMain->node->Position(), Here()), 8, 0.01f) << "no further than it reaches";
  DragTo(button + Vector2(-90, -40));
  auto mark = Marks()->myMain->node->Position();
  EXPECT_LT(Vector3::Distance(mark, Here()), 7);
  EXPECT_FALSE(Marks()->IsRefused());
  SavePicture("aim");
  Vector3 target;
  // Records the target the server gave the skill, to be compared with the mark as it stood just
  // before the release.
  MainGame().OnAddEntity.Add(this, [&](const Ref<GameEntity>& entity) {
    if (auto skill = entity.As<SkillEntity>()) target = skill->TargetPos;
  });
  Input::Release();
  Wait(1.5);
  EXPECT_FALSE(Marks());
  EXPECT_LT(Vector3::Distance(target, mark), 0.01f);
}

// The finger stays down, so when the hero moves, the skill has been cast because its aiming time
// ran out. The mark outlasts the cast by the set delay but must be gone in the end.
TEST_F(Aiming, AnAimThatLastsTooLongIsCastAndItsMarkMayStay) {
  // These edits change the very tables the running game reads, so they must be made before the
  // press.
  const_cast<SkillInfo&>(sim::SkillOf(kDelivery)).MaxAimTime = 1;
  const_cast<SkillIndicateInfo&>(*IndicateInfoManager::GetIndicateInfo(kDelivery)).DelayHide = 0.3f;
  auto from = Here();
  Input::Press(button);
  Step();
  DragTo(button + Vector2(-90, 0));
  EXPECT_TRUE(WaitUntil([&] { return Here() != from; }, 1.5));
  Input::Release();
  Wait(1);
  EXPECT_FALSE(Marks());
}

TEST_F(Aiming, AMarkThatWaitsForTheNextPressOfItsSkillIsNeverRefused) {
  auto& skill = const_cast<SkillInfo&>(sim::SkillOf(kDelivery));
  skill.MaxAimTime = 1;
  skill.HasNextOperate = true;
  const_cast<SkillIndicateInfo&>(*IndicateInfoManager::GetIndicateInfo(kDelivery)).ShowOnSkillStart = true;
  int starts = 0;
  // The mark is checked inside the event, because the moment the skill starts is when it could
  // wrongly turn to refused.
  Hero()->myActionAgent->OnActionStart.Add(this, [&](Node*, BaseAction& action) {
    if (!action.As<SkillAction>()) return;
    ++starts;
    EXPECT_TRUE(Marks() && !Marks()->IsRefused());
  });
  Input::Press(button);
  Step();
  DragTo(button + Vector2(-90, 0));
  EXPECT_TRUE(WaitUntil([&] { return starts > 0; }, 1.5));
  Input::Release();
}

TEST_F(Aiming, WhatIsLetGoInTheCancelRegionIsNotCast) {
  auto from = Here();
  Input::Press(button);
  Step();
  // The aim must begin first: dragging off the button brings up the mark that the cancel region
  // then refuses.
  DragTo(button + Vector2(-90, 0));
  DragTo(CenterOf(*SkillPanel::Instance()->myCancelRegion->node));
  EXPECT_TRUE(Marks()->IsRefused());
  SavePicture("aim_canceled");
  Input::Release();
  Wait(1.5);
  EXPECT_FALSE(Marks());
  // The skill would carry him away, so an unchanged position shows that it was not cast.
  EXPECT_EQ(Here(), from);
}

// The first finger holds the attack while the second taps the roll. For the gun the tap must not
// bring up the cancel region, and for the hammer it must not take it away.
TEST_F(Aiming, ATapOfAnotherFingerNeitherOffersNorTakesThePlaceToCancelAPress) {
  // He rolls. Mika's ride would hide the attack button.
  MatchOnServer().SpawnHero(*MatchOnServer().SeatOf(Me().Id), kBran, {{-9, 0, 0}, Quaternion::Identity()});
  Wait(1);
  auto attack = CenterOf(*SkillPanel::Instance()->myBtnB->node);
  auto roll = CenterOf(*SkillPanel::Instance()->node->Find("NormalSkillBtn"));
  for (auto [weapon, canBeCanceled] : {std::pair{kBubbleGun, false}, {kHammer, true}}) {
    HeroOnServer().ReceiveGear(weapon);
    Wait(1);
    Input::Press(attack, /*finger=*/1);
    Step();
    if (!canBeCanceled) Input::Move(attack + Vector2(0, 80), /*finger=*/1);
    Wait(0.3);
    Input::Press(roll, /*finger=*/2);
    Step();
    Input::Release(/*finger=*/2);
    Wait(0.5);
    EXPECT_EQ(FindVisible("CancelRegion/Content") != nullptr, canBeCanceled) << weapon;
    Input::Release(/*finger=*/1);
    Wait(1);
    EXPECT_FALSE(FindVisible("CancelRegion/Content"));
  }
}

TEST_F(Aiming, TheAttackShowsItsArrowWhileItIsDragged) {
  auto attack = CenterOf(*SkillPanel::Instance()->myBtnB->node);
  Input::Press(attack);
  Step();
  DragTo(attack + Vector2(-80, 0));
  ASSERT_TRUE(Marks());
  // The arrow follows the push as seen on the screen: a drag to the left points to the left of the
  // camera's view.
  EXPECT_GT(Vector3::Dot(Marks()->myMain->node->Forward(), GroundDirection(-1, 0)), 0.99f);
  SavePicture("aim_attack");
  Input::Release();
  Wait(1);
  EXPECT_FALSE(Marks());
}

// The press began with the wand, but by the release the hero holds a gun that is firing on the
// server. Letting go must still end the fire.
TEST_F(Aiming, AGunThatComesIntoTheHandWhileTheWandIsAimedStopsWithTheButton) {
  HeroOnServer().ReceiveGear(kStarWand);
  Wait(1);
  auto attack = CenterOf(*SkillPanel::Instance()->myBtnB->node);
  Input::Press(attack);
  Step();
  DragTo(attack + Vector2(0, 80));
  SavePicture("aim_wand");
  HeroOnServer().ReceiveGear(kBubbleGun);
  Wait(0.5);
  DragTo(attack + Vector2(0, 90));
  // Makes sure the gun's button is down on the server before the client lets go.
  HeroOnServer().PressAttack({});
  Input::Release();
  Wait(1);
  int casts = 0;
  // Counting begins a second after the release, so shots fired before it don't matter.
  MainGame().OnAddEntity.Add(this, [&](const Ref<GameEntity>& entity) { casts += bool(entity.As<SkillEntity>()); });
  Wait(1);
  EXPECT_EQ(casts, 0);
}

// Growing from 1 to 201 metres in 50 seconds is 4 metres a second. The time scale stretches the
// duration, so a scale of 2 halves that: after half a second the length is 1 + 200 * 0.5 / 100 =
// 2.
TEST_F(Steering, ALineGrowsAsFarAsTheGroundReaches) {
  auto shape = ReadTemplate(
      Json::Parse(R"({"RaycastIndicate": {"myMinLength": 1, "myMaxLength": 201, "myDuration": 50}})"), "test");
  auto line = shape->Copy()->Get<RaycastIndicate>();
  line->node->SetPosition(Here());
  // Points from the hero to the middle of the map, so there is ground ahead of the line.
  line->node->SetRotation(Quaternion::LookRotation(-Here()));
  line->SetTimeScale(2);
  Wait(0.5);
  EXPECT_NEAR(line->Length(), 2, 0.1f);
  // A scale of 0 leaves no duration, so the line has its full length at once. It then ends where
  // the ground does, well short of 201.
  line->SetTimeScale(0);
  Step();
  EXPECT_GT(line->Length(), 2.5f);
  EXPECT_LT(line->Length(), 60);
}

TEST_F(Aiming, TheRayGrowsAndTheRingClosesWhileAWeaponCharges) {
  HeroOnServer().ReceiveGear(kRocketGlove);
  Wait(1);
  auto attack = CenterOf(*SkillPanel::Instance()->myBtnB->node);
  Input::Press(attack);
  Step();
  DragTo(attack + Vector2(0, 80));
  ASSERT_TRUE(Marks());

  // The lengths are read from the scales of the mark's parts, looked up at each call because the
  // mark changes as the weapon charges.
  auto beam = [] { return Marks()->myMain->node->Find("Beam")->Scale().z; };
  auto ring = [] { return Marks()->myTrack->node->Find("Ring")->Scale().x; };
  EXPECT_GT(ring(), 2.5f);
  Wait(0.7);
  EXPECT_NEAR(beam(), 4.9f, 0.2f) << "up to the hedge";
  EXPECT_NEAR(ring(), 1.6f * 1.4f, 0.01f) << "the charged weapon is larger";
  EXPECT_FALSE(Marks()->IsRefused());
  SavePicture("aim_charged");

  // Picks the side of the screen that leads towards positive x, where the fountain stands,
  // whichever way the camera looks.
  DragTo(attack + Vector2(GroundDirection(1, 0).x > 0 ? 80 : -80, 0));
  EXPECT_NEAR(beam(), 6.7f, 0.5f) << "up to the fountain";
  Input::Release();
  Wait(0.5);
  EXPECT_FALSE(Marks());
}

// Repeated calls for the same fighter must move the mark he already has. A mark that began again
// at his feet would be farther from the aim after a frame, not nearer.
TEST_F(Aiming, AnothersMarkGlidesFromPushToPush) {
  auto other = NearestEnemy();
  int32_t id = other->myEntity->Id;
  auto& marks = *BroadcastIndicateManager::Instance();
  auto missing = [&] { return Vector3::Distance(marks.ShownIndicate(id)->myMain->node->Position(), {14, 0, 1}); };
  marks.ShowIndicate(*other, kDelivery, kDelivery, {14, 0, 1}, Quaternion::Identity());
  float first = missing();
  Step();
  EXPECT_LT(missing(), first) << "it doesn't jump back to him";
  for (Vector3 aim : {Vector3(14, 0, 1), Vector3(12, 0, -3)}) {
    marks.ShowIndicate(*other, kDelivery, kDelivery, aim, Quaternion::Identity());
    Wait(0.5);
    EXPECT_LT(Vector3::Distance(marks.ShownIndicate(id)->myMain->node->Position(), aim), 0.01f);
  }
  EXPECT_EQ(marks.ShownIndicate(id)->myMain->State(), SkillIndicateState::Enemy);
  // Kept from before the hiding, to see that the mark itself is destroyed: the reference turns
  // empty once its object is gone.
  auto mark = marks.ShownIndicate(id)->myMain;
  marks.HideIndicate(id);
  Step();
  EXPECT_FALSE(mark);
}

}  // namespace
