// What a player does on the modes' own screens, and what they make of odd news.

#include "battle/control/joystick.h"
#include "battle/match/follow_camera.h"
#include "battle/match/lobby_manager.h"
#include "battle/objects/animation_controller.h"
#include "battle_ui/hud/attach_labels.h"
#include "battle_ui/hud/attach_ui.h"
#include "battle_ui/hud/battle_msg.h"
#include "battle_ui/hud/game_ui_root.h"
#include "battle_ui/hud_utils.h"
#include "battle_ui/mini_map/mini_map.h"
#include "core/to_number.h"
#include "device/setting_manager.h"
#include "engine/animator.h"
#include "engine/audio.h"
#include "engine/draw/material.h"
#include "engine/renderer.h"
#include "engine/ui/canvas.h"
#include "game_server/fixture.h"
#include "game_server/ids.h"
#include "game_server/modes.h"
#include "model/game_complete.h"
#include "model/game_modes.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "server/game/mode.h"
#include "server/game/pickup.h"
#include "server/game/weapon_body.h"
#include "ui/dialogs/prompts.h"
#include "ui/ui_utils.h"

namespace {

// These ids are matched against ClassId() on the server's things and _ClassID on the client's
// entities, or handed to ReceiveGear and Add. kCrabTicket is of another kind: it goes into the
// costId of a match order.
constexpr int32_t kCoin = 507;
constexpr int32_t kPowerBun = 560;
constexpr int32_t kMintDrop = 562;
constexpr int32_t kScooter = 903;
constexpr int32_t kCastle = 904;
constexpr int32_t kGem = 1020;
constexpr int32_t kCrabTicket = 6300;

// Two worlds are handled side by side here. Mine() and its fighters belong to the server's match,
// while MainGame(), Hero(), FindVisible and the camera belong to the client. A test mostly changes
// the first, waits, and reads the second, so a wait between the two is needed for the news to
// arrive.
struct ModeScreens : GameServerTest {
  // Enters the lobby as well, so it suits the first match of a test. Whoever is in the lobby
  // already, or comes back to it for a second match, uses the overload that takes an order.
  bool Starts(int32_t gameClassId) { return EnterLobby() && Starts(OrderOf(gameClassId)); }
  // Expects the player to be in the lobby. It returns when the client knows that the match has
  // started, plus 0.3 seconds for the screen to settle. Started doesn't yet mean that he can move:
  // tests that need this call WaitUntilPlaying afterwards.
  bool Starts(MatchOrder order) {
    if (!EnterMatchScene(std::move(order)) || !WaitUntil([] { return MainGame().Started; })) return false;
    Wait(0.3);
    return true;
  }
  // The first fighter in the server's list who is against the player. The result of the search is
  // used unchecked, so the match must have a foe in it. The search runs anew at each call; keep a
  // reference if the same one is meant after the list may have changed.
  sim::Fighter& Foe() {
    return **std::ranges::find_if(Mine().fighters, [&](auto* fighter) { return fighter->IsFoeOf(MyFighter()); });
  }
  // Moves a fighter on the server and then announces where he stands. The picture follows only
  // when the client has run on, which is why most callers wait before they look at it.
  static void Puts(sim::Fighter& fighter, Vector3 at) {
    fighter.Place(at);
    fighter.AnnouncePose();
  }
  // Returned by value, so a distance read from it and kept stays as it was while the camera moves
  // on. Several tests compare such a kept value with a later one.
  static CameraSetting Camera() { return FollowCameraController::Instance()->GetCurrentSetting(); }
  // The first weapon body in the match, or null while there is none. In a ball match the ball
  // comes some time after the start, so tests wait until this is no longer null before they use
  // it.
  sim::WeaponBody* Ball() {
    auto arms = Mine().All<sim::WeaponBody>();
    return arms.empty() ? nullptr : arms[0];
  }
  // Strikes again at each poll, since a fighter can't be hurt for a while after the start and a
  // single blow might be lost. The assertion ends only this helper, as always in GoogleTest: the
  // calling test goes on even if the fighter is still alive after 10 seconds. The last wait lets
  // the client hear of the fall.
  void Kills(sim::Fighter& fighter) {
    ASSERT_TRUE(WaitUntil(
        [&] {
          fighter.Hurt(1'000'000);
          return !fighter.Alive();
        },
        10));
    Wait(0.2);
  }
};

// One side plays up the screen, the other one down, where the picture shows less ground.
TEST_F(ModeScreens, BothSidesOfTheYardSeeWhoeverCanShootAtThem) {
  constexpr float kReachOfBubbleGun = 9;
  ASSERT_TRUE(EnterLobby());
  // Each pair is a side and the direction along z in which that side looks. The lobby is entered
  // once before the loop; each pass then leaves its match and waits for the lobby, as the next
  // order can only be given there.
  for (auto [side, ahead] : {std::pair(0, 1.f), std::pair(1, -1.f)}) {
    SCOPED_TRACE(side);
    ASSERT_TRUE(Starts({.gameClassId = kArena, .seats = {{Me().Id, side}}, .seed = 7}));
    StopRobots();
    ASSERT_TRUE(WaitUntilPlaying());
    Wait(1);
    SavePicture(fmt::format("yard_start_{}", side));
    Puts(MyFighter(), {2, 0, 0});
    Wait(2);
    SavePicture(fmt::format("yard_middle_{}", side));
    auto view = FollowCameraController::Instance()->Camera()->View();
    // Heights in the viewport run from 0 to 1 across the picture, so the two bounds together say
    // that the point is on screen. For side 1 the hero stands at z = 0 and the point is at z = -9,
    // where a gunman could just reach him.
    float height = view.WorldToViewport(Hero()->node->Position() + Vector3{0, 0, ahead * kReachOfBubbleGun}).y;
    EXPECT_GT(height, 0);
    EXPECT_LT(height, 1);
    LobbyManager::ExitToLobby();
    ASSERT_TRUE(WaitForScene("NewLobby"));
  }
}

TEST_F(ModeScreens, TheMountsOfARoyaleComeWithItsStart) {
  // Reads the places from the client's entities, not from the server's match, because what counts
  // is what the player can see.
  auto shown = [] {
    List<Vector3> places;
    for (auto& [id, entity] : MainGame().EntityDict())
      if (entity->_ClassID == kScooter) places.push_back(GameObjectManager::Find(id)->node->Position());
    return places;
  };
  // Starts() would return only after the start, too late to see the camp, so the scene is entered
  // without it and the start is awaited below.
  ASSERT_TRUE(EnterLobby() && EnterMatchScene(OrderOf(kRoyale)));
  EXPECT_TRUE(shown().empty()) << "only the camp is open";
  SavePicture("camp");
  ASSERT_TRUE(WaitUntil([] { return MainGame().Started; }));
  Wait(0.5);
  // The lists are compared in order, so the mount at -3 must also come before the one at 3 in the
  // client's dictionary.
  EXPECT_EQ(shown(), (List<Vector3>{{-3, 0, 0}, {3, 0, 0}}));
}

TEST_F(ModeScreens, InARoyaleHeJumpsChoosesAWeaponAndLeavesEarly) {
  ASSERT_TRUE(Starts(kTeamRoyale));
  EXPECT_EQ(TextOf("Aboard/Text"), LanguageManager::GetText("plane_character_count", 8));
  Click("Jump/Content");
  Wait(0.3);
  EXPECT_GT(Hero()->node->Position().y, 5) << "He falls from the airship's height.";
  EXPECT_FALSE(MyFighter().Doing(MyActionType::RidePlane));
  EXPECT_FALSE(FindVisible("Jump/Content") || FindVisible("Aboard"));

  // A mate is whoever is neither the player himself nor a foe of his. The search result is used
  // unchecked, so this needs a mode with teams.
  auto& mate = **std::ranges::find_if(
      Mine().fighters, [&](auto* fighter) { return fighter != &MyFighter() && !fighter->IsFoeOf(MyFighter()); });
  ASSERT_TRUE(WaitUntil([&] { return !mate.Doing(MyActionType::RidePlane); }, 20));
  // The gear is given only after the mate has left the airship, and directly on the server, so the
  // test doesn't depend on what a robot happens to find.
  mate.ReceiveGear(kMintDrop);
  EXPECT_TRUE(WaitUntil([] { return FindVisible("Team/GainItemPrefab"); }, 1));
  Wait(0.3);
  SavePicture("royale_mate");

  Kills(MyFighter());
  EXPECT_TRUE(FindVisible("ObserveUI"));
  EXPECT_EQ(TextOf("WaitRescueTime"), "4") << "as long as he waits";
  ASSERT_TRUE(WaitFor("ChijiReliveSelectItemPanel"));
  EXPECT_FALSE(FindVisible("ObserveUI"));
  // This is the client's game. Offers and steps are fed straight into it below, without the
  // server, whereas the server's own game is reached through Mine().game further down.
  auto& royale = MeManager::MainGame().To<GameChijiRelive>();
  Wait(0.5);
  SavePicture("royale_choice");
  Click("ChijiReliveSelectItemPanel/Grid/Prefab");
  EXPECT_TRUE(WaitUntil([&] { return MyFighter().weapon; }, 1));

  // While another window is open an offer waits, until a newer one takes its place.
  Prompts::Tell("exit_confirm");
  royale.OnSelectItem({kHammer});
  royale.OnSelectItem({kBubbleGun, kPotLid});
  CloseWindow();
  ASSERT_TRUE(WaitFor("ChijiReliveSelectItemPanel"));
  CloseWindow();
  // Two offers were made while the prompt was open, and one panel has been closed. Had both been
  // queued, the older offer would open now; no window left means that the newer one has replaced
  // it.
  EXPECT_FALSE(WindowManager::Instance()->HasWindowPopup());

  // Five items are offered, but the grid may hold three choices at most.
  royale.OnSelectItem({kHammer, kBubbleGun, kPotLid, kRocketGlove, kPowerBun});
  ASSERT_TRUE(WaitFor("ChijiReliveSelectItemPanel"));
  EXPECT_EQ(FindVisible("ChijiReliveSelectItemPanel/Grid")->Children().size(), 3u);
  // Sets steps far out of the ordinary and runs one frame with each. Nothing is expected
  // afterwards except that the screen survives them. The last value, 0, leaves the game with a
  // plain step for the rest of the test.
  for (int32_t step : {99, -5, 0}) {
    royale.Step = step;
    Step();
  }

  EXPECT_TRUE(FindVisible("LeftTime")) << "for so long the dead come back";
  // The server's game is switched first and the news sent after it, so that both sides agree that
  // a fall is now final before the player is knocked out.
  Mine().game.To<GameChijiRelive>().Mode = ChijiReliveMode::Death;
  Mine().Announce(MsgType::GAME_CHIJI_RELIVE_KILL_MODE);
  Kills(MyFighter());
  EXPECT_FALSE(FindVisible("LeftTime"));
  EXPECT_FALSE(FindVisible("ChijiReliveSelectItemPanel"));
  Mine().peace = true;
  // This wait and the next one enclose the moment at which the way out is offered: after 28
  // seconds there is no button yet, after 31 it must be there to be clicked.
  Wait(28);
  EXPECT_FALSE(FindVisible("Royale/ExitBtn") || FindVisible("MeRelivePanel"));
  Wait(3);
  SavePicture("royale_dead");
  Click("Royale/ExitBtn");
  ASSERT_TRUE(WaitFor("ConfirmBtn"));
  // The link is cut while the question is already open, so the request to leave that follows the
  // click can't get through. Cut earlier or later, the test would show something else.
  server.DropPlayerConnections();
  Click("ConfirmBtn");
  Wait(1);
  ASSERT_TRUE(MeManager::MainGame()) << "he couldn't leave, and sees the match on";
  EXPECT_TRUE(FindVisible("Royale"));
  Wait(10);  // The link comes back by itself, and with it his result.
  SavePicture("royale_left_late");
  Click("GameEndPanel/Btn");
  EXPECT_TRUE(WaitForScene("GameComplete"));
}

TEST_F(ModeScreens, TheRichestAreRankedAlsoWithAnAccessoryThatIsGone) {
  ASSERT_TRUE(Starts(kFreeFight));
  StopRobots();
  // Shown() gives the client's entity of a fighter. The odd accessory is put there before the
  // money changes, so the ranking has to be drawn with it. It is taken away again before the rest
  // of the test.
  Shown(MyFighter()).AccessoryList.push_back(99999);
  // With 120 against 100 the foe must take the first row, whose name is read below.
  Foe().SetMoney(120);
  MyFighter().SetMoney(100);
  Wait(0.2);
  EXPECT_EQ(TextOf("Richest/Grid/MoneyRow/NameText"), Foe().self.Name);
  EXPECT_TRUE(FindVisible("RichestPoint"));
  Shown(MyFighter()).AccessoryList.clear();

  // Kept for the whole test, because his place is needed after his fall.
  auto& rich = Foe();
  Kills(rich);
  EXPECT_EQ(TextOf("LeftPlayerText"), "5");
  std::map<int32_t, int64_t> coins;
  for (auto* thing : Mine().All<sim::Pickup>()) ++coins[thing->ClassId()];
  // The 120 he owned lie about as 120 / 5 = 24 coins. They are counted before the player is put
  // among them, as he picks them up.
  EXPECT_EQ(coins[kCoin], 24) << "five each";
  rich.robot = nullptr;
  Puts(MyFighter(), rich.Pos());
  Wait(2);
  SavePicture("coins");
  EXPECT_GT(MyFighter().self.Money(), 100);
  // Long enough for a return, if there were one. The number left must stay at five.
  Wait(5);
  EXPECT_EQ(TextOf("LeftPlayerText"), "5") << "who falls is out";
}

TEST_F(ModeScreens, TheMapShowsTheBoss) {
  ASSERT_TRUE(Starts(kBossMatch) && WaitUntilPlaying());
  EXPECT_TRUE(WaitFor("BossPoint"));
}

TEST_F(ModeScreens, TheSignForABossOutOfSightShowsHim) {
  constexpr int32_t kFrostTicket = 35000;
  ASSERT_TRUE(EnterLobby());
  auto order = OrderOf(kBossMatch);
  // Only the ticket differs from the usual order for this mode, and the sign's picture below must
  // match the boss that comes with it.
  order.costId = kFrostTicket;
  ASSERT_TRUE(Starts(order) && WaitUntilPlaying());
  StopRobots();
  Puts(MyFighter(), {0, 0, -12});
  ASSERT_TRUE(WaitFor("Marker/UI/Icon"));
  Wait(4);
  SavePicture("boss_out_of_sight");
  EXPECT_EQ(FindVisible("Marker/UI/Icon")->Get<Picture>()->sprite, ResourceManager::LoadSprite("character/905"));

  // Now he is just below the screen, where the player's own health is shown.
  auto& boss = *Mine().fighters.back();  // The players come before him.
  // The boss was ahead of him before. Now the player stands 14 further up along z, so the boss is
  // behind him and his sign moves to the lower edge.
  Puts(MyFighter(), boss.Pos() + Vector3{0, 0, 14});
  Wait(2);
  SavePicture("boss_below");
  // Corner 0 of a rectangle is at its bottom and corner 1 at its top. The sign's lower edge must
  // therefore not go below the upper edge of the health bar.
  float bottomOfSign = FindVisible("Marker/UI")->rect->WorldCorners()[0].y;
  EXPECT_GE(bottomOfSign, FindVisible("OwnHealth")->rect->WorldCorners()[1].y);
}

TEST_F(ModeScreens, WhoLosesToABossByTheClockReadsIt) {
  ASSERT_TRUE(Starts(kBossMatch) && WaitUntilPlaying());
  // The start is moved back before the end is called, so the match has its full length: 240,000
  // milliseconds are 4 times 60 seconds.
  Mine().game->RelativeStartTime -= 240'000;  // It has lasted for all of its four minutes.
  Mine().EndIn(0);
  ASSERT_TRUE(WaitFor("GameEndPanel/Score"));
  Wait(1);
  SavePicture("boss_time_up");
  EXPECT_EQ(TextOf("GameEndPanel/Score"), LanguageManager::GetText("boss_time_up"));
}

TEST_F(ModeScreens, TheCastleThatMustBeDefendedIsOnTheMapAndSeenAtTheEnd) {
  ASSERT_TRUE(Starts(kCastleMatch) && WaitUntilPlaying());
  EXPECT_TRUE(WaitFor("CastlePoint"));
  Kills(MyFighter());  // The last knock-out is shown first.
  constexpr int32_t kWaves = 5;
  // The score counts the waves beaten here. It is set before the match is finished because the end
  // panel tells it, as five of five.
  Mine().SetScore(MyFighter().Faction(), kWaves);
  Mine().Finish(MyFighter().Faction());
  Wait(2.5);
  SavePicture("castle_stands");
  EXPECT_EQ(TextOf("GameEndPanel/Score"), LanguageManager::GetText("end_waves_beaten", kWaves, kWaves));
  // A reference to the camera's own field, so it shows whom the camera observes at the moment it
  // is read.
  auto& shown = FollowCameraController::Instance()->myObserve;
  ASSERT_TRUE(shown);
  EXPECT_EQ(shown->Get<MyCharacter>()->myEntity->_ClassID, kCastle);
  EXPECT_FALSE(FindVisible("Castle/Hp"));
}

TEST_F(ModeScreens, EachWaveOfTheSiegeIsAnnounced) {
  ASSERT_TRUE(Starts(kCastleMatch));
  auto& game = Mine().game.To<GameMonsterDefence>();
  // The first pass clears the wave that is there and expects the news of wave 1 of 5. The second
  // sets the counter forward, so that the next one is the last, without fighting through those
  // between.
  for (bool isLast : {false, true}) {
    if (isLast) game.BatchIndex = 3;  // The last of the five is next, once the present monsters are gone.
    // Goes through a copy of the list. Kills lets the match run on, and fighters may come and go
    // in the real list meanwhile.
    for (auto* fighter : std::vector(Mine().fighters))
      if (fighter->Faction() == sim::Fighter::kMonsterFaction) Kills(*fighter);
    ASSERT_TRUE(WaitFor("Common/Background/Text"));
    Wait(0.5);
    SavePicture(fmt::format("siege_{}", isLast));
    auto news = isLast ? LanguageManager::GetText("castle_last_wave") : LanguageManager::GetText("castle_wave", 1, 5);
    EXPECT_EQ(TextOf("Common/Background/Text"), news);
    // The old banner must be gone before the next pass, or WaitFor would find it at once and the
    // text would be that of the wave before.
    ASSERT_TRUE(WaitUntil([] { return !FindVisible("Common/Background"); }, 5));
  }
}

TEST_F(ModeScreens, TheEnlargedMapHidesTheStandingsThatItWouldCutThrough) {
  ASSERT_TRUE(Starts(kTeamMatch) && WaitUntilPlaying());
  // Looked up while the standings are still to be seen. Afterwards only their alpha is read
  // through this reference, 0 behind the large map and 1 again with the small one.
  auto& standings = *FindVisible("Board")->Get<CanvasGroup>();
  Click("BigMapBtn");
  Wait(0.3);
  SavePicture("big_map");
  EXPECT_EQ(standings.alpha, 0);
  Click("SmallMapBtn");
  Wait(0.3);
  EXPECT_EQ(standings.alpha, 1);
}

// With the id of a mode and the sound by which its rounds let the players go.
struct RoundStart : ModeScreens, testing::WithParamInterface<std::pair<int32_t, std::string>> {};

TEST_P(RoundStart, IsHeardWhenHeCanMove) {
  auto& [mode, signal] = GetParam();
  // The scene is entered without waiting for the start, as the listener below has to be in place
  // before the signal sounds.
  ASSERT_TRUE(EnterLobby() && EnterMatchScene(OrderOf(mode)));
  List<double> heard;
  // Declared after the list that its callback fills, so it is destroyed first and the callback
  // never outlives the list. Other tests with a listener keep the same order.
  CallbackOwner listener;
  Audio::OnPlay.Add(listener.NewOwner(), [&](const AudioClip& clip) {
    if (clip.name == signal) heard.push_back(FrameTime::now);
  });
  ASSERT_TRUE(WaitUntilPlaying());
  double free = FrameTime::now;
  // Leaves time for a signal that comes a little late, and for a second one that shouldn't come.
  // The list must then hold exactly one time, within 0.3 seconds of the moment when he could move.
  Wait(0.5);
  ASSERT_EQ(heard.size(), 1);
  EXPECT_NEAR(heard[0], free, 0.3);
}

INSTANTIATE_TEST_SUITE_P(Modes, RoundStart,
                         testing::Values(std::pair(kArena, "go"), std::pair(kBombMatch, "go"),
                                         std::pair(kLawnBall, "whistle")));

TEST_F(ModeScreens, BetweenTwoRoundsNobodyIsInvitedToWatch) {
  ASSERT_TRUE(Starts(kArena) && WaitUntilPlaying());
  StopRobots();
  Kills(MyFighter());
  EXPECT_TRUE(FindVisible("ObserveUI/Band"));
  // The living mates are gathered once, after the player's own fall. Three fight on each side, so
  // two are left: with both there is somebody else to switch to, with one there isn't.
  std::vector<sim::Fighter*> mates;
  for (auto* fighter : Mine().fighters)
    if (!fighter->IsFoeOf(MyFighter()) && fighter->Alive()) mates.push_back(fighter);
  ASSERT_EQ(mates.size(), 2u);
  Wait(2.5);  // The view goes to one of them.
  EXPECT_TRUE(FindVisible("ObserveUI/Band"));
  Kills(*mates[0]);
  Wait(2.5);
  EXPECT_FALSE(FindVisible("ObserveUI/Band")) << "There is no next one.";
  Kills(*mates[1]);
  ASSERT_TRUE(WaitFor("LoseObj"));
  Wait(0.5);
  SavePicture("round_lost");
  EXPECT_FALSE(FindVisible("ObserveUI/Band"));
  auto stick = CenterOf(*JoyStickMoveMsg::Instance()->node->Find("DefaultPos"));
  // The stick is pressed while the round is lost and not let go until the next one runs. He must
  // set off then without a new touch, which the distance from his starting place shows.
  Input::Press(stick);
  Input::Move(stick + Vector2(0, 40));
  ASSERT_TRUE(WaitUntil([&] { return MyFighter().Alive() && !FindVisible("LoseObj"); }, 20));
  Vector3 start = MyFighter().Pos();
  EXPECT_TRUE(WaitUntil([&] { return Vector3::Distance(MyFighter().Pos(), start) > 1; }, 10)) << "He sets off.";
  Input::Release();
  StopRobots();
  Wait(0.5);
  // The new round has living mates again, so the invitation that was withdrawn in the last one
  // must come back.
  Kills(MyFighter());
  EXPECT_TRUE(FindVisible("ObserveUI/Band"));
}

TEST_F(ModeScreens, WhoStillTapsAttackWhenHeFallsSeesHisFall) {
  ASSERT_TRUE(Starts(kArena) && WaitUntilPlaying());
  StopRobots();
  // Counts the requests that have reached the server since it began, not since the last call. Both
  // numbers expected below are therefore totals.
  auto switches = [&] { return std::ranges::count(server.receivedRequests, int32_t{ReqType::GAME_OBSERVE_PLAYER}); };
  Kills(MyFighter());
  // These taps come within about half a second of his fall, when the finger may still be busy with
  // the attack button. They must send nothing; the one after a further half second must.
  for (int tap = 0; tap < 2; ++tap) {
    Click("ObserveUI");
    Wait(0.15);
  }
  EXPECT_EQ(switches(), 0);
  Wait(0.5);
  Click("ObserveUI");
  Wait(0.1);
  EXPECT_EQ(switches(), 1) << "a tap on purpose";
}

TEST_F(ModeScreens, TheMapOfARoyaleMarksAllWhoLeadAndStillFight) {
  ASSERT_TRUE(Starts(kRoyale) && WaitUntilPlaying());
  StopRobots();
  auto& game = *MyGame::Instance();
  auto [first, second, third] = std::tuple(game.myCharacters[1], game.myCharacters[2], game.myCharacters[3]);
  // The level is the same for all three, so experience decides between them: two share the lead
  // with 2000, and 1900 isn't enough. A tie makes both of them leaders.
  for (auto& character : {first, second, third}) character->Level = 5;
  first->Exp = second->Exp = 2000;
  third->Exp = 1900;
  auto leads = [&] { return std::tuple(game.IsBoss(first), game.IsBoss(second), game.IsBoss(third)); };
  EXPECT_EQ(leads(), std::tuple(true, true, false));
  // The characters above are the client's. Each is looked up by its id on the server and knocked
  // out there, so the client learns of it in the usual way, and the lead passes to the third.
  for (auto& leader : {first, second}) Kills(*dynamic_cast<sim::Fighter*>(Mine().Find(leader->Id)));
  Wait(0.5);
  EXPECT_EQ(leads(), std::tuple(false, false, true));
}

TEST_F(ModeScreens, WhoHasLeftARoyaleIsNotReportedInTheNextMatch) {
  ASSERT_TRUE(Starts(kRoyale));
  // The list is static and so outlives the match that filled it. The second match, of another
  // mode, must begin with it empty, though the first was left before its end.
  EXPECT_FALSE(GameCompleteManager::StartGameCharacterList.empty());
  LobbyManager::ExitToLobby();
  ASSERT_TRUE(WaitForScene("NewLobby"));
  ASSERT_TRUE(Starts(OrderOf(kFreeFight)));
  EXPECT_TRUE(GameCompleteManager::StartGameCharacterList.empty());
}

TEST_F(ModeScreens, TheLineAroundABodyOutlastsAStatusThatWasThereBefore) {
  ASSERT_TRUE(Starts(kTeamMatch) && WaitUntilPlaying());
  StopRobots();
  Wait(3);
  // Only the id is kept. The restart replaces the client's objects, and the lambda below looks the
  // character up afresh each time.
  int32_t foe = Foe().Id();
  auto line = [&] {
    return GameObjectManager::Find<MyCharacter>(foe)->myRenderers.front()->materials.front()->GetColor("_OutLineColor");
  };
  Color ofEnemies = line();
  // The poison is given just before the restart, so the returning client meets a foe who already
  // has the status and must still learn the plain colour of his outline.
  Foe().ApplyAction(kPoison, MyFighter(), MyFighter().Pos());
  Restart();
  Click("EnterBtn");
  ASSERT_TRUE(WaitUntil([&] { return Hero() && GameObjectManager::Find<MyCharacter>(foe); }));
  // The comparison makes sense only when the server says that nothing colours him any more,
  // neither the poison nor a shot of his own.
  ASSERT_TRUE(WaitUntil([&] { return !Foe().Doing(MyActionType::Fire) && !Foe().Doing(MyActionType::Poison); }, 10));
  Wait(0.5);
  EXPECT_EQ(line(), ofEnemies);
}

// His own result, which tells it, comes over a link that may be dead.
TEST_F(ModeScreens, WhoLosesAFreeFightReadsNoPlaceThatIsNotKnown) {
  ASSERT_TRUE(Starts(kFreeFight));
  // The outcome is handed directly to the client's game and names just the side that won. No
  // result of his own has come, so the end panel and the page after it must both speak of defeat
  // instead of a rank.
  GameCompleteMsg outcome;
  outcome.WinFaction = Foe().Faction();
  MainGame().GameComplete(outcome);
  ASSERT_TRUE(WaitUntil([] { return FindVisible("GameEndPanel"); }, 3));
  Wait(1);
  EXPECT_EQ(TextOf("GameEndPanel/Text"), LanguageManager::GetText("hud_defeat"));
  Click("GameEndPanel/Btn");
  ASSERT_TRUE(WaitFor("GameIndividualCompletePanel/Rank"));
  Wait(1);
  SavePicture("place_unknown");
  EXPECT_EQ(TextOf("GameIndividualCompletePanel/Rank"), LanguageManager::GetText("hud_defeat"));
}

TEST_F(ModeScreens, TheLastOneWinsAndWhoFallsHasHisPlaceAtOnce) {
  ASSERT_TRUE(Starts(kFreeFight));
  StopRobots();
  for (int fallen = 0; fallen < 2; ++fallen) {
    // Searched anew in each pass, so the second one finds the next robot who still stands.
    // Fighters without a seat don't count as players.
    auto lives = [&](auto* fighter) { return fighter->seat && fighter->Alive() && fighter != &MyFighter(); };
    Kills(**std::ranges::find_if(Mine().fighters, lives));
  }
  Kills(MyFighter());
  ASSERT_TRUE(WaitUntil([] { return FindVisible("GameEndPanel"); }, 3));
  // The match still goes on for the others, so no result has come from the server. His place must
  // be known without it.
  EXPECT_FALSE(result);
  // Six take part and two fell before him, which makes him the fourth. That is 3 when counted from
  // 0, and the page below shows 4.
  EXPECT_EQ(GameCompleteManager::Rank, 3);  // from 0
  Click("GameEndPanel/Btn");
  ASSERT_TRUE(WaitFor("GameIndividualCompletePanel/Rank"));
  EXPECT_EQ(TextOf("GameIndividualCompletePanel/Rank"), LanguageManager::GetText("individual_rank", 4));
  SavePicture("free_fight_out");
  Click("Record/Btn");  // while the others play on
  ASSERT_TRUE(WaitFor("MessageDialogEx"));
  EXPECT_EQ(TextOf("Line/Content"), LanguageManager::GetText("save_record_success"));
}

TEST_F(ModeScreens, WhoIsOutReadsWhoHasKnockedHimOutAndThenWhoHasWon) {
  ASSERT_TRUE(Starts(kFreeFight));
  StopRobots();
  auto line = [](std::string_view key, const sim::Fighter& who) {
    return LanguageManager::GetText(key, FactionName(who.self.Name, who.Faction()));
  };
  auto& killer = Foe();
  Wait(2.5);  // Nobody can be hurt at first.
  // Takes exactly the health he has and names the foe as the source. Kills() names nobody, so it
  // couldn't be used to see who did it.
  MyFighter().Hurt(MyFighter().self.Hp(), {.body = &killer});
  ASSERT_TRUE(WaitFor("GameEndPanel/Score"));
  Wait(0.2);
  EXPECT_EQ(TextOf("GameEndPanel/Score"), line("hud_killed_by", killer));
  Wait(0.8);
  SavePicture("free_fight_knocked_out_first");
  Wait(1.7);
  SavePicture("free_fight_knocked_out");

  // Everybody who still stands now. The last of them is set aside as the winner, and the others
  // are knocked out one after another below.
  std::vector<sim::Fighter*> others;
  for (auto& seat : Mine().seats)
    if (seat.fighter->Alive()) others.push_back(seat.fighter);
  auto& winner = *others.back();
  others.pop_back();
  auto watched = [] { return FollowCameraController::Instance()->FollowObj(); };
  auto figureOf = [](const sim::Fighter& who) { return GameObjectManager::Find<MyCharacter>(who.Id())->node; };
  // The camera must be with one of those who are about to fall. Only then does its later move to
  // the winner show that it goes there by itself.
  EXPECT_TRUE(std::ranges::any_of(others, [&](auto* other) { return watched() == figureOf(*other); }));
  for (auto* other : others) Kills(*other);
  EXPECT_TRUE(WaitUntil([&] { return watched() == figureOf(winner); }, 3));
  EXPECT_EQ(TextOf("GameEndPanel/Score"), line("end_won_by", winner));
  // He was the first of six to fall, so his place is the sixth, and it stays on the panel under
  // the winner's name.
  EXPECT_EQ(TextOf("GameEndPanel/Text"), LanguageManager::GetText("end_out", 6));
  Wait(2);
  SavePicture("free_fight_decided");
  EXPECT_GT(FindVisible("GameEndPanel/Band")->LocalScale().x, 0.7f) << "The winner is named in large letters.";
}

TEST_F(ModeScreens, WhoIsOutOfARoyaleFollowsTheFightOfTheOthers) {
  ASSERT_TRUE(Starts(kRoyale) && WaitUntilPlaying());
  StopRobots();
  Kills(MyFighter());
  auto& watched = FollowCameraController::Instance()->myObserve;  // at first his own fall
  ASSERT_TRUE(WaitUntil([&] { return watched && watched != Hero()->node; }, 4));
  // In spite of its name this is the id of the fighter whom the camera watches, not of the
  // player's own hero.
  int32_t hero = watched->Get<MyCharacter>()->myEntity->Id;
  auto& map = *MiniMapUI::Instance()->myMiniMap;
  // How far the watched fighter is from the origin of the map's mask, in the mask's own units. It
  // must fall below 1, as the map is centred on him and no longer on the player.
  auto distanceToMiddle = [&] {
    return map.myMiniMapMask->ToLocal(map.TransformWorldPosToMiniMapWorldPos(watched->Position())).Length();
  };
  EXPECT_TRUE(WaitUntil([&] { return distanceToMiddle() < 1; }, 1));
  EXPECT_FALSE(GameUIRoot::Instance()->FindTopUI(hero)->node->GetBelow<AttachNameUI>()->IsShown())
      << "Nobody learns his rivals' names above them.";

  // Somebody who is neither fallen nor watched, to see that the player also reads of fights away
  // from the camera.
  auto other = std::ranges::find_if(Mine().seats,
                                    [&](auto& seat) { return seat.fighter->Alive() && seat.fighter->Id() != hero; });
  Kills(*other->fighter);
  Wait(1);
  SavePicture("royale_out");
  EXPECT_EQ(TextOf("Feed/Text1"), other->fighter->self.Name);
}

// The result comes over a link of its own, and may be faster than the news of the fall.
TEST_F(ModeScreens, TheFallThatDecidesAMatchIsSeenInSlowMotion) {
  ASSERT_TRUE(EnterLobby());
  ASSERT_TRUE(Starts(
      {.gameClassId = kBossMatch, .listType = GameListType::Boss, .costId = kCrabTicket, .fillWithRobots = false}));
  // No robots fill the seats, so he is alone against the boss and his fall ends the match at once.
  Kills(MyFighter());
  EXPECT_TRUE(WaitUntil([] { return FrameTime::scale < 1; }, 1));
}

TEST_F(ModeScreens, ADefendersCameraLooksTheOtherWay) {
  ASSERT_TRUE(EnterLobby());
  auto order = OrderOf(kBombMatch);
  // Puts him on side 1, which defends first. The sideways offset of the camera is negative for
  // that role and positive for the other, so its sign tells which way he looks before and after
  // the exchange.
  order.seats = {{Me().Id, 1}};
  ASSERT_TRUE(Starts(order));
  EXPECT_LT(Camera().offset.x, 0);
  Mine().Announce(MsgType::GAME_EXCHANGE_ROLE);
  EXPECT_TRUE(WaitUntil([] { return Camera().offset.x > 0; }, 1));
}

TEST_F(ModeScreens, AHeroWhoComesLaterHasTheSignOfHisSideBesideHisName) {
  ASSERT_TRUE(Starts(kBombMatch));
  // A hero is spawned when the match is already running, and thus after the labels of the first
  // ones were made. The sign is searched among inactive parts too, since it has to exist but
  // needn't be shown at this moment.
  auto& hero = Mine().SpawnHero(*Mine().SeatOf(Me().Id));
  ASSERT_TRUE(WaitUntil([&] { return GameUIRoot::Instance()->FindTopUI(hero.Id()); }, 1));
  EXPECT_TRUE(GameUIRoot::Instance()->FindTopUI(hero.Id())->node->GetBelow<AttachNameUIC4>(/*includeInactive=*/true));
}

TEST_F(ModeScreens, TheBombIsCarriedPlantedAndCountedDown) {
  ASSERT_TRUE(Starts(kBombMatch));
  StopRobots();
  EXPECT_TRUE(WaitUntil([] { return FindVisible("StoreMenu"); }, 2)) << "he stands in his store";
  ASSERT_TRUE(WaitUntil([] { return FindVisible("StartCountdown") && FindVisible("C4Icon"); }, 2));
  SavePicture("bomb_freeze");
  EXPECT_GT(Camera().offset.x, 0);

  ASSERT_TRUE(WaitUntilPlaying());
  EXPECT_TRUE(
      WaitUntil([] { return !FindVisible("StoreMenu") && FindVisible("ShopBtn") && FindVisible("SkillPanel"); }, 1))
      << "he can fight at once, and shop on if he likes";
  // One of the two places where the bomb can be planted. The other, used further down, lies at z =
  // -10.
  Puts(MyFighter(), {12, 0, 10});
  Wait(0.5);
  Input::SetKeyHeld(KeyCode::L, true);
  // Planting takes about 2.5 seconds, so the slider stands near one half after 1.25. The key must
  // stay down until the bomb lies, which the next wait allows for.
  Wait(1.25);
  ASSERT_TRUE(FindVisible("OperateSlider"));
  EXPECT_NEAR(FindVisible("OperateSlider")->Get<Slider>()->Value(), 0.5, 0.1);
  SavePicture("bomb_planting");
  ASSERT_TRUE(WaitUntil([] { return FindVisible("PlaceText"); }, 2));
  Input::SetKeyHeld(KeyCode::L, false);
  Wait(0.2);
  EXPECT_FALSE(FindVisible("C4Icon") || FindVisible("OperateSlider"));
  EXPECT_EQ(TextOf("Clock/CountdownUI"), "0:19") << "20 seconds, of which a moment has passed";
  EXPECT_EQ(TextOf("PlaceText/Text"), "19");
  EXPECT_EQ(World::Find("TriggerManager")->GetBelow<TextMesh>()->text, "19") << "over the bomb";
  EXPECT_FALSE(FindVisible("BombSide/Marker/UI")) << "he stands at it";
  // At 20 units from the bomb it is out of his view, and the sign at the edge of the screen has to
  // show where it is.
  Puts(MyFighter(), {12, 0, -10});
  EXPECT_TRUE(WaitUntil([] { return FindVisible("BombSide/Marker/UI"); }, 2));
  Wait(1);
  SavePicture("bomb_ticks_at_the_other_site");

  Restart();
  Click("EnterBtn");
  ASSERT_TRUE(WaitFor("Clock/CountdownUI"));
  Wait(0.2);
  // Compared as text, which works because the seconds always have two digits: "0:09" and "0:17"
  // both come before "0:19". The restarted client must go on with the time that is left.
  EXPECT_LT(TextOf("Clock/CountdownUI"), "0:19");
  EXPECT_TRUE(FindVisible("BombSide/Marker/UI")) << "also for who comes back";

  auto& camera = *FollowCameraController::Instance();
  // A mate is watched by hand before the blast, so there is a known target to which the camera has
  // to return. It is held weakly, so the test doesn't keep the node alive.
  Weak<Node> mate = MyGame::Instance()->myFriendCharacters[1]->ObjectAs<MyCharacter>()->node;
  camera.Observe(mate);
  // The name is tried with and without the suffix that a cloned object gets. The wait is a little
  // longer than the 20 seconds of the bomb.
  ASSERT_TRUE(WaitUntil([] { return World::Find("Blast(Clone)") || World::Find("Blast"); }, 21));
  Wait(0.1);
  EXPECT_NE(camera.myObserve, mate) << "all look at the blast";
  SavePicture("bomb_blast");
  ASSERT_TRUE(WaitUntil([] { return FindVisible("WinObj"); }, 1));
  Wait(2);
  EXPECT_EQ(camera.myObserve, mate) << "and then at whom they watched before";
  EXPECT_EQ(TextOf("ScorePanel/SelfScore"), "1");
  SavePicture("bomb_won");

  // The class of the bomb is taken from the mode's own data, and no entity of that class may be
  // left when the round is over.
  int32_t bomb = InfoOf<GameInfoTeamC4>(MainGame())->C4ClassID;
  EXPECT_TRUE(std::ranges::none_of(MainGame().EntityDict(), [&](auto& entry) {
    return entry.second->_ClassID == bomb;
  })) << "nothing is left of it";
  EXPECT_TRUE(WaitUntil(
      [] { return FindVisible("StartCountdown") && !FindVisible("WinObj") && !FindVisible("ScorePanel"); }, 4));
  EXPECT_FALSE(FindVisible("FuseBack")) << "the ground of the red clock";
  EXPECT_TRUE(WaitUntil([] { return FindVisible("StoreMenu"); }, 2)) << "again";
  EXPECT_FALSE(FindVisible("NumberSlot/Number")) << "the new round heals nobody";

  Mine().Announce(MsgType::GAME_EXCHANGE_ROLE);
  EXPECT_TRUE(WaitUntil([] { return Camera().offset.x < 0; }, 1));
}

TEST_F(ModeScreens, WhileHisWholeSideIsDownHeIsTakenToNoRival) {
  ASSERT_TRUE(Starts(kBombMatch) && WaitUntilPlaying());
  StopRobots();
  // The player comes first and his mates after him. The last one in the list is also the last to
  // fall, and the one who is brought back below.
  std::vector<sim::Fighter*> ownSide = {&MyFighter()};
  for (auto* fighter : Mine().fighters)
    if (fighter != &MyFighter() && !fighter->IsFoeOf(MyFighter())) ownSide.push_back(fighter);
  for (auto* fighter : ownSide) Kills(*fighter);
  Wait(2.5);  // The view would go to somebody by now.
  auto& camera = *FollowCameraController::Instance();
  // With nobody of his own side standing, the camera must stay on his own figure and not show him
  // what a rival sees.
  EXPECT_EQ(camera.FollowObj(), Hero()->node);
  EXPECT_FALSE(FindVisible("ObserveUI/Band")) << "There is nobody to watch.";

  ownSide.back()->Relive({});
  ASSERT_TRUE(WaitFor("ObserveUI/Band"));
  BattleMsgManager::Instance()->ShowMeMsg("You helped to knock out somebody");
  Wait(0.5);
  SavePicture("bomb_while_down");
  // Corner 1 is the top of the count-down and corner 0 of the message its bottom, so the message
  // has to begin where the count-down ends or higher.
  float countdownTop = FindVisible("DieCountdown")->rect->WorldCorners()[1].y;
  EXPECT_GE(FindVisible("Mine/Slot/TextPrefab")->rect->WorldCorners()[0].y, countdownTop) << "He can read both.";
  // The view goes to him by itself.
  EXPECT_TRUE(WaitUntil([&] { return camera.FollowObj() == GameObjectManager::Find(ownSide.back()->Id())->node; }, 3));
}

TEST_F(ModeScreens, ARoundWithoutABombTellsThatTheTimeIsUp) {
  ASSERT_TRUE(Starts(4) && WaitUntilPlaying());
  StopRobots();
  ASSERT_TRUE(WaitUntil([] { return FindVisible("LoseObj"); }, 51));
  EXPECT_TRUE(WaitUntil(
      [] { return FindVisible("Common/Text") && TextOf("Common/Text") == LanguageManager::GetText("bomb_time_up"); },
      2));
  SavePicture("bomb_time_up");
}

TEST_F(ModeScreens, AMatchThatEndsWhileHeIsOutCountsNoLonger) {
  ASSERT_TRUE(Starts(kBombMatch) && WaitUntilPlaying());
  StopRobots();
  Kills(MyFighter());
  ASSERT_TRUE(FindVisible("DieCountdown"));
  // He is still waiting for his return when the match ends, so the count-down has nothing left to
  // count to and must go.
  Mine().Finish(0);
  EXPECT_TRUE(WaitUntil([] { return !FindVisible("DieCountdown"); }, 1));
}

TEST_F(ModeScreens, WhoHasFallenSeesTheNearestWinnerWhoIsNotHidden) {
  ASSERT_TRUE(Starts(kTeamMatch) && WaitUntilPlaying());
  StopRobots();
  std::vector<sim::Fighter*> foes;
  for (auto* fighter : Mine().fighters)
    if (fighter->IsFoeOf(MyFighter())) foes.push_back(fighter);
  ASSERT_EQ(foes.size(), 3);
  // From the player at (-9, -10) this place is 4 units away, foe 2 about 5.1 and foe 1 18. The
  // nearest is hidden here, so the camera must choose foe 2.
  constexpr Vector3 kHighGrass{-13, 0, -10};
  Puts(MyFighter(), {-9, 0, -10});
  Puts(*foes[0], kHighGrass);
  Puts(*foes[1], {9, 0, -10});
  Puts(*foes[2], {-4, 0, -11});
  Wait(1);
  Kills(MyFighter());
  Mine().Finish(foes[0]->Faction());
  Wait(2.5);
  SavePicture("lost_while_dead");
  auto winner = Shown(*foes[2]).ObjectAs<MyCharacter>();
  EXPECT_EQ(FollowCameraController::Instance()->myObserve, winner->node);
  // The chosen winner must also be celebrating, not just standing in the picture.
  EXPECT_TRUE(winner->myAnimationController->myAnimator->CurrentState(0).Is("win"));
}

// A bomb's attacker, and who fights a boss.
struct LostWhileDead : ModeScreens, testing::WithParamInterface<std::pair<int32_t, std::string>> {};

TEST_P(LostWhileDead, SeesHowLongItIsUntilHeIsBack) {
  auto& [gameClassId, window] = GetParam();
  ASSERT_TRUE(Starts(gameClassId) && WaitUntilPlaying());
  StopRobots();
  Kills(MyFighter());
  // The seconds shown in the window, or 0 if there is no number in its text.
  auto left = [&] { return ToNumber<int>(TextOf(window + "/TimeText")).value_or(0); };
  int before = left();
  EXPECT_GE(before, 7);
  // Two seconds pass before the restart, so the returning client must show at least two less:
  // after a 7 it may show 5 at most. A count that began again from the full time would fail here.
  Wait(2);
  Restart();
  Click("EnterBtn");
  ASSERT_TRUE(WaitFor(window));
  EXPECT_LE(left(), before - 2);
  SavePicture("dead_again_" + std::to_string(gameClassId));
  ASSERT_TRUE(WaitUntil([&] { return MyFighter().Alive(); }, 12));
  Wait(0.3);
  EXPECT_FALSE(FindVisible(window));
}
// The window's name also serves as the name of each case, so it has to be unique and made of
// letters only.
INSTANTIATE_TEST_SUITE_P(, LostWhileDead,
                         testing::Values(std::pair(kBombMatch, "DieCountdown"), std::pair(kBossMatch, "MeRelivePanel")),
                         [](auto& info) { return info.param.second; });

// The heart appears for the win moves 6002 and 6003, in this order. A robot mate joins in, whichever the player has.
struct Heart : ModeScreens, testing::WithParamInterface<int32_t> {};

TEST_P(Heart, IsMadeOfTwoWinMoves) {
  ASSERT_TRUE(EnterLobby());
  // Chosen on the server before the match is entered. Then the player's side is made to win,
  // because the heart belongs to the winners' scene.
  MeOnServer().WinActionId = GetParam();
  ASSERT_TRUE(EnterMatch(OrderOf(kTeamRoyale)));
  Mine().Finish(MyFighter().Faction());
  Click("GameEndPanel/Btn");
  ASSERT_TRUE(WaitForScene("GameComplete"));
  ASSERT_TRUE(WaitUntil([] { return FindVisible("FitObj"); }, 4));
  Wait(0.7);
  SavePicture("heart");
}
INSTANTIATE_TEST_SUITE_P(, Heart, testing::Values(6002, 6003), testing::PrintToStringParamName());

TEST_F(ModeScreens, TheLawnHasAHammerNowAndThenAndTheMapShowsIt) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(kLawnBall)));
  StopRobots();
  // The ball is a weapon body as well, so a map that marked every weapon would show the sign
  // already now. It may appear only with the hammer, for which the long wait is meant.
  Wait(1);
  EXPECT_FALSE(FindVisible("WeaponPoint")) << "the ball has no such mark";
  ASSERT_TRUE(WaitUntil([] { return FindVisible("WeaponPoint"); }, 21));
  SavePicture("lawn_hammer");
}

TEST_F(ModeScreens, AHeldKickLobsTheBallAndAGoalIsCelebrated) {
  ASSERT_TRUE(EnterLobby() && EnterMatchScene(OrderOf(kLawnBall)));
  std::set<Text> heard;
  CallbackOwner listener;
  Audio::OnPlay.Add(listener.NewOwner(), [&](const AudioClip& clip) { heard.insert(clip.name); });
  Click("ChangeCharacterPanel/Hero");
  Wait(0.3);
  Click("ConfirmBtn");
  Wait(2.2);
  EXPECT_LT(Camera().roll, 40) << "both sides line up";
  EXPECT_TRUE(heard.contains("kick_off"));
  SavePicture("ball_entrance");

  ASSERT_TRUE(WaitUntil([&] { return Ball(); }, 10));
  StopRobots();
  ASSERT_TRUE(WaitUntilPlaying());
  SavePicture("ball_kick_off");
  // He reaches the ball by running, and holding it as his weapon proves that he picked it up on
  // the way.
  ASSERT_TRUE(RunTo({0, 0, 0}));
  ASSERT_EQ(MyFighter().weapon, Ball());
  EXPECT_FALSE(World::Find("Cup") && World::Find("Cup")->IsActive());
  // The foe stands 7 units ahead in the line of the kick, so the ball has to go over him.
  Puts(MyFighter(), {9, 0, -6});
  Puts(Foe(), {9, 0, 1});
  Wait(0.6);
  // The ordinary distance of the camera. It is the measure for the rest of the test: 1.5 times as
  // far while the kick is held, nearer in the celebration, and exactly this again afterwards.
  float dist = Camera().dist;

  // The key is held for 1.3 seconds in all, and the direction is given only at the beginning. The
  // ball flies when the key is let go, not when it is pressed.
  Input::SetKeyHeld(KeyCode::K, true);
  Steer({0, 0, 1});
  Wait(0.2);
  Steer({});
  Wait(1.1);
  EXPECT_FLOAT_EQ(Camera().dist, dist * 1.5f);
  Input::SetKeyHeld(KeyCode::K, false);
  Wait(0.7);
  SavePicture("ball_lob");
  ASSERT_TRUE(WaitUntil([&] { return Ball()->IsOnGround(); }, 1));
  // Kicked from z = -6, it lands more than 14 units away and well behind the foe at z = 1.
  EXPECT_GT(Ball()->Pos().z, 8);
  Wait(0.5);
  EXPECT_EQ(Camera().dist, dist);

  // Sends the player's call for the ball through the server. It is used twice: before the goal it
  // is written in the message place, during the goal that place belongs to the score and only his
  // speech bubble shows it.
  auto calls = [&] {
    Mine().Announce<GameVoiceMsg>(MsgType::GAME_VOICE_MSG, [&](auto& call) {
      call.CharacterId = MyFighter().Id();
      call.MsgType = VoiceMsgType::Football_GiveMeball;
    });
  };
  calls();
  ASSERT_TRUE(WaitFor("Call/Msg"));
  Ball()->GiveTo(MyFighter(), false);
  Puts(MyFighter(), {2, 0, 15});
  Wait(0.3);
  Steer({0, 0, 1});
  Wait(0.2);
  Steer({});
  PressKey(KeyCode::K);
  // The server's score is awaited first and the ribbon second, so a failure tells whether the goal
  // or its picture is lacking.
  ASSERT_TRUE(WaitUntil([&] { return Mine().Score(0) == 1; }, 2));
  ASSERT_TRUE(WaitUntil([] { return FindVisible("Goal/Ribbon"); }, 1));
  Wait(0.4);
  SavePicture("ball_goal");
  EXPECT_FALSE(FindVisible("Call/Msg")) << "the score comes there";
  calls();
  Wait(0.2);
  EXPECT_TRUE(FindVisible("BubbleSlot/Speech"));
  EXPECT_FALSE(FindVisible("Call/Msg"));
  constexpr int kBlows = 4;
  EXPECT_EQ(Hero()->node->GetBelow<Animator>()->CurrentState(kBlows).name, "cheer");
  EXPECT_TRUE(FindVisible("Confetti"));
  EXPECT_FALSE(heard.contains("groan"));
  EXPECT_LT(Camera().dist, dist);
  constexpr Vector3 kAboveHead{0, 2.2f, 0};  // The camera shows him from the side now.
  EXPECT_LT(GameUIRoot::Instance()->FindTopUI(MyFighter().Id())->node->Position().y,
            UIUtils::WorldToUIPos(Hero()->node->Position() + kAboveHead).y);
  // Begins a ride with the foe, which would otherwise take the camera along. It is ended again
  // right after the check, so the later views aren't affected by it.
  auto ride = MeManager::Instance()->FollowEntity(Me().Id, Foe().Id());
  EXPECT_EQ(FollowCameraController::Instance()->FollowObj(), Hero()->node) << "a ride doesn't end the celebration";
  MeManager::Instance()->UnfollowEntity(ride);
  ASSERT_TRUE(WaitUntil([] { return FindVisible("Curtain"); }, 5));
  Wait(0.9);
  SavePicture("ball_curtain");
  ASSERT_TRUE(WaitUntil([] { return !FindVisible("Curtain"); }, 2));
  EXPECT_EQ(TextOf("Factions/SelfScore/Text"), "1");
  EXPECT_EQ(Camera().dist, dist);

  ASSERT_TRUE(WaitUntilPlaying());
  Ball()->GiveTo(MyFighter(), false);
  // One unit before the line at his own end. He carries the ball over it, the point goes to the
  // rivals, and the own goal is noted on his seat.
  Puts(MyFighter(), {0, 0, -17});
  Wait(0.3);
  Steer({0, 0, -1});
  ASSERT_TRUE(WaitUntil([] { return FindVisible("OwnGoal/Ribbon"); }, 2));
  Steer({});
  Wait(0.8);
  SavePicture("ball_own_goal");
  EXPECT_TRUE(heard.contains("groan"));
  EXPECT_EQ(TextOf("Factions/EnermyScore/Text"), "1");
  EXPECT_EQ(MyFighter().seat->data->OlongGoal, 1);

  ASSERT_TRUE(WaitUntilPlaying());
  // The rivals' goal is only announced, not played. Three values go with it: the scorer, his cheer
  // and his side, which differs from the player's.
  Mine().Announce(MsgType::GAME_BALL_GOAL, List{Foe().Id(), /*cheerActionId=*/0, Foe().Faction()});
  ASSERT_TRUE(WaitUntil([] { return FindVisible("RivalsGoal/Ribbon"); }, 1)) << "not the golden one of an own point";
  Wait(0.8);
  SavePicture("ball_rivals_goal");
}

TEST_F(ModeScreens, AfterTheWinningGoalNothingCoversTheWinners) {
  ASSERT_TRUE(Starts(kLawnBall));
  ASSERT_TRUE(WaitUntil([&] { return Ball(); }, 2));
  StopRobots();
  ASSERT_TRUE(WaitUntilPlaying());
  // One point short of what wins the match, so the next goal ends it whatever the number is set
  // to.
  Mine().SetScore(0, InfoOf<GameInfoTeamBall>(MainGame())->FactionScoreInfo.CompleteScore - 1);
  Ball()->GiveTo(MyFighter(), false);
  Puts(MyFighter(), {0, 0, 17});
  Wait(0.2);
  Steer({0, 0, 1});
  ASSERT_TRUE(WaitUntil([] { return FindVisible("Scorer/Name"); }, 2));
  Steer({});
  EXPECT_NE(TextOf("Scorer/Name").find(Me().Name), std::string::npos);
  Wait(1.5);
  SavePicture("ball_winning_goal");
  ASSERT_TRUE(WaitUntil([] { return FindVisible("GameEndPanel"); }, 2.5));
  Wait(1.8);
  SavePicture("ball_victory");
  EXPECT_FALSE(FindVisible("Curtain"));
}

TEST_F(ModeScreens, TheCameraStaysBackAtTheEndThoughSomebodyHasJustKicked) {
  ASSERT_TRUE(Starts(kLawnBall) && WaitUntilPlaying());
  StopRobots();
  Ball()->GiveTo(MyFighter(), false);
  Wait(0.3);
  float dist = Camera().dist;
  PressKey(KeyCode::K);
  Wait(0.2);
  // Finished only 0.2 seconds after the kick, when the camera may still be on its way back from
  // it. Two seconds later the wide view of the end must stand, not the ordinary one.
  Mine().Finish(0);
  Wait(2);
  EXPECT_FLOAT_EQ(Camera().dist, dist * 1.5f);
}

TEST_F(ModeScreens, AnArrowPointsToABallThatIsOutOfView) {
  ASSERT_TRUE(Starts(kLawnBall) && WaitUntilPlaying());
  StopRobots();
  auto& carrier = Foe();
  // Put where the ball lies, the foe takes it up himself. Only then are both moved, to opposite
  // corners 30 units apart along z, and at last the player to within 2 units of him on each axis.
  Puts(carrier, Ball()->Pos());
  ASSERT_TRUE(WaitUntil([&] { return Ball()->owner == &carrier; }, 3));
  Puts(carrier, {-9, 0, 15});
  Puts(MyFighter(), {9, 0, -15});
  EXPECT_TRUE(WaitUntil([] { return FindVisible("BallSide/UI"); }, 3));
  SavePicture("ball_arrow");
  Puts(MyFighter(), {-7, 0, 13});
  EXPECT_TRUE(WaitUntil([] { return !FindVisible("BallSide/UI"); }, 3));
}

TEST_F(ModeScreens, TheBallsMapTurnsWithTheCamera) {
  // The map's turn has to equal the camera's yaw less 180 degrees. The remainder brings the
  // difference into the range from -180 to 180, so 359.95 counts as -0.05 and passes.
  auto isTurned = [] {
    float turn = FindVisible("MiniMapImage")->LocalRotation().EulerAngles().z - (Camera().yaw - 180);
    return std::abs(std::remainder(turn, 360.f)) < 0.1f;
  };
  ASSERT_TRUE(Starts(kLawnBall));
  EXPECT_TRUE(isTurned());
  Restart();
  Click("EnterBtn");
  ASSERT_TRUE(WaitFor("MiniMapImage"));
  Wait(0.5);
  // The two modes are tried after the restart, so the map must follow a change of the setting and
  // not just its first value.
  for (int32_t mode : {CameraMode::OBLIQUE, CameraMode::HORIZON}) {
    SettingManager::SetCameraMode(mode);
    Wait(0.3);
    EXPECT_TRUE(isTurned()) << mode;
  }
}

TEST_F(ModeScreens, ABlowKnocksNoBallIntoTheGoal) {
  ASSERT_TRUE(Starts(kLawnBall) && WaitUntilPlaying());
  StopRobots();
  constexpr float kGoalLine = 18;
  constexpr float kPost = 3.2f;
  // Two places lie half a unit before a goal line, between the posts. The other two lie beyond the
  // line but beside the goal, as 4 is more than 3.2. From none of them may a blow send the ball
  // inside.
  for (Vector3 place : {Vector3{0, 0, 17.5f}, {4, 0, 19}, {0, 0, -17.5f}, {-4, 0, -19}}) {
    // Repeated, as a single blow would prove little if the ball doesn't fall the same way each
    // time. He gets the ball back before each one.
    for (int blow = 0; blow < 20; ++blow) {
      Puts(MyFighter(), place);
      Ball()->GiveTo(MyFighter(), /*picked=*/false);
      Mine().mode->FighterAttacked(MyFighter());
      Vector3 ball = Ball()->Pos();
      EXPECT_FALSE(std::abs(ball.z) > kGoalLine && std::abs(ball.x) < kPost) << ball.x << " " << ball.z;
    }
  }
}

TEST_F(ModeScreens, WhoComesBackAfterAGoalFindsAClockThatStands) {
  ASSERT_TRUE(Starts(kLawnBall));
  ASSERT_TRUE(WaitUntil([&] { return Ball(); }, 2));
  StopRobots();
  ASSERT_TRUE(WaitUntilPlaying());
  Ball()->GiveTo(MyFighter(), false);
  Puts(MyFighter(), {0, 0, 17});
  Wait(0.2);
  Steer({0, 0, 1});
  ASSERT_TRUE(WaitUntil([&] { return Mine().Score(0) == 1; }, 2));
  Restart();
  Click("EnterBtn");
  ASSERT_TRUE(WaitFor("Clock/CountdownUI"));
  // The check is worth something only while the game stands between two rounds, so this has to be
  // true first.
  ASSERT_FALSE(MeManager::MainGame().To<GameTeamBall>().IsStarted);
  auto clock = TextOf("Clock/CountdownUI");
  // Longer than a whole second, so a clock that runs would have changed its text by then.
  Wait(1.1);
  EXPECT_EQ(TextOf("Clock/CountdownUI"), clock);
}

TEST_F(ModeScreens, TheBallsLastSecondsAreLargeAndADrawGoesOn) {
  ASSERT_TRUE(Starts(kLawnBall));
  EXPECT_EQ(TextOf("Clock/CountdownUI"), "2:30") << "it stands until the first round begins a moment later";
  ASSERT_TRUE(WaitUntil([&] { return Ball(); }, 2));
  StopRobots();
  // The server's game and the client's get the same short time, one after the other, so that the
  // clock on the screen and the real end agree.
  Mine().game.To<GameTeamBall>().TotalTime = 11;
  MeManager::MainGame().To<GameTeamBall>().OnStart(TimeManager::GetTime(), 11);
  // About 10.5 seconds are left now, which is too early for the warning. It is read as 0:09 when
  // it comes.
  Wait(0.5);
  EXPECT_FALSE(FindVisible("WarnCountdownUI"));
  ASSERT_TRUE(WaitUntil([] { return FindVisible("WarnCountdownUI"); }, 2));
  EXPECT_EQ(TextOf("WarnCountdownUI/Text"), "0:09");
  Wait(0.3);
  SavePicture("ball_warning");
  // The eleven seconds are over with no goal. A clock that shows more than was left tells that the
  // match goes on.
  ASSERT_TRUE(WaitUntil([] { return TextOf("Clock/CountdownUI") == "0:43"; }, 12));
  EXPECT_FALSE(FindVisible("WarnCountdownUI"));
  SavePicture("ball_overtime");
}

TEST_F(ModeScreens, WhoHasAllStarsIsCountedDownUntilHeFalls) {
  ASSERT_TRUE(Starts(kStarMatch));
  StopRobots();
  Wait(3);
  Mine().Announce<CharacterStarCompleteUpdateMsg>(MsgType::GAME_STAR_COMPLETE_UPDATE,
                                                  [&](auto& msg) { msg.CharacterId = Foe().Id(); });
  Wait(1.5);
  SavePicture("star_hold");
  int delay = static_cast<int>(InfoOf<GameInfoTeamStar>(MainGame())->CheckCompleteDelay);
  // After 1.5 seconds the text is one less than the full delay, as a begun second still counts: of
  // 10 seconds 8.5 would be left, and 9 be shown.
  EXPECT_EQ(TextOf("Timer/Obj/Text"), std::to_string(delay - 1));
  EXPECT_TRUE(FindVisible("SlotEnemy/CompleteObj") && FindVisible("EnemyStarPoint"));
  // The same news without a character: nobody has all stars any more, and all signs of the
  // count-down must go.
  Mine().Announce<CharacterStarCompleteUpdateMsg>(MsgType::GAME_STAR_COMPLETE_UPDATE, [](auto&) {});
  Wait(0.2);
  EXPECT_FALSE(FindVisible("Timer/Obj") || FindVisible("CompleteObj") || FindVisible("EnemyStarPoint"));

  // The match ends during another count-down, which is heard no more.
  Mine().Announce<CharacterStarCompleteUpdateMsg>(MsgType::GAME_STAR_COMPLETE_UPDATE,
                                                  [&](auto& msg) { msg.CharacterId = Foe().Id(); });
  // Leaves about four seconds of the count-down, in which the ticking is heard.
  Wait(delay - 4);
  int ticks = 0;
  CallbackOwner listener;
  Audio::OnPlay.Add(listener.NewOwner(), [&](const AudioClip& clip) { ticks += clip.name == "tick"; });
  Wait(1);
  EXPECT_GT(ticks, 0);
  Mine().Finish(0);
  // Set back after the end was called, so only what sounds from then on is counted.
  ticks = 0;
  Wait(2.5);
  EXPECT_EQ(ticks, 0);
}

TEST_F(ModeScreens, TheCarrierOfEnoughGemsIsPointedAtAndCountedDown) {
  ASSERT_TRUE(Starts(kGemMatch));
  StopRobots();
  Wait(2);
  // Gives the gems to the foe one by one and then waits, so the screen has heard of all of them.
  auto receives = [&](int32_t gems) {
    for (int32_t i = 0; i < gems; ++i) Foe().ReceiveGear(kGem);
    Wait(1);
  };
  receives(3);
  EXPECT_FALSE(FindVisible("Carriers/Enemy/UI"));
  // Tops the three up to exactly the number that starts the count-down, read from the mode's own
  // data.
  receives(InfoOf<GameInfoTeamMine>(MainGame())->CompleteMine - 3);
  SavePicture("mine_hold");
  EXPECT_TRUE(FindVisible("Carriers/Enemy/UI") && FindVisible("Hold") && FindVisible("EnermyScore/Glow"));
  Kills(Foe());
  EXPECT_FALSE(FindVisible("Carriers/Enemy/UI") || FindVisible("Hold") || FindVisible("EnermyScore/Glow"));
  SavePicture("mine_lost");
  EXPECT_EQ(TextOf("GameMsgPanel/MsgText"), LanguageManager::GetText("mine_countdown_over"));

  // A count-down that breaks off in its last seconds is told in large letters.
  EXPECT_FALSE(FindVisible("BrokenCountdown/Saved"));
  auto& game = MeManager::MainGame().To<GameTeamMine>();
  // From here the client's game is told directly who holds enough, without the server. A side's
  // number starts the count-down and -1 breaks it off, here with two seconds to go.
  game.UpdateMineComplete(Foe().Faction());
  Wait(InfoOf<GameInfoTeamMine>(game)->CheckCompleteDelay - 2);
  game.UpdateMineComplete(-1);
  Wait(0.5);
  SavePicture("mine_saved");
  EXPECT_TRUE(FindVisible("BrokenCountdown/Saved"));
}

TEST_F(ModeScreens, WhoChoosesNoLineUpGetsAWholeOne) {
  ASSERT_TRUE(Starts(kTagDuel));
  StopRobots();
  // Held through all changes of hero: each new one must begin to move without another press.
  Input::SetKeyHeld(KeyCode::D, true);  // The player never lets go of the key.
  Set<int32_t> heroes;
  // Three heroes make up the line-up. The first two fall here, and each successor must be of a
  // class not seen before; the third is then announced as the last.
  for (int turn = 0; turn < 2; ++turn) {
    EXPECT_FALSE(FindVisible("LastFighter/Content"));
    heroes.Add(MyFighter().ClassId());
    Kills(MyFighter());
    EXPECT_EQ(TextOf("SoloRelivePanel/TimeText"), "3");
    SavePicture("duel_next");
    ASSERT_TRUE(WaitUntilPlaying());
    EXPECT_FALSE(heroes.contains(Hero()->Info().ClassId) || FindVisible("SoloRelivePanel"));
    EXPECT_TRUE(WaitUntil([&] { return MyFighter().Doing(MyActionType::Move); }, 0.5));
  }
  EXPECT_EQ(TextOf("LastFighter/Content/Title"), LanguageManager::GetText("turn_last_own"));
  SavePicture("duel_last");
  Kills(MyFighter());  // the last one: nobody is announced
  EXPECT_TRUE(WaitUntil([] { return FindVisible("GameEndPanel") && !FindVisible("SoloRelivePanel"); }, 1));
}

TEST_F(ModeScreens, InARelayHeMovesUpTheQueueUntilHeEnters) {
  ASSERT_TRUE(EnterLobby());
  auto order = OrderOf(kRelay);
  for (int32_t id : {101, 102, 103, 104, Me().Id}) order.seats.push_back({id, 0});
  ASSERT_TRUE(EnterMatchScene(order));
  Mine().seats.reverse();  // as if others had taken the places of who has left
  ASSERT_TRUE(WaitFor("WaitUI/CountdownObj"));
  Wait(0.5);
  SavePicture("relay_before_start");
  ASSERT_TRUE(WaitUntil([] { return MainGame().Started; }));
  Wait(0.3);
  StopRobots();
  // Three of a side fight at once, so seat 104 and he are waiting. The first fall brings 104 in
  // and makes him next; the second brings him in himself. That this also holds with the seats
  // reversed shows that the queue isn't read from their order.
  EXPECT_EQ(TextOf("WaitObj/NumText"), "2");
  Wait(3);
  SavePicture("relay_waiting");

  Kills(*Mine().SeatOf(101)->fighter);
  Wait(3.2);
  // Called again for the one who has just come in.
  StopRobots();
  EXPECT_EQ(TextOf("WaitObj/NumText"), "1");

  Kills(*Mine().SeatOf(102)->fighter);
  EXPECT_TRUE(FindVisible("ComingObj") && FindVisible("CountDownObj"));
  ASSERT_TRUE(WaitUntilPlaying());
  Step();
  EXPECT_FALSE(FindVisible("StatusObj") || FindVisible("CountDownObj") || FindVisible("ObserveUI"));
  // The banner of his own entrance has to be gone first, or the check after the scooter would see
  // it.
  ASSERT_TRUE(WaitUntil([] { return !FindVisible("Common/Background"); }, 10));

  Mine().Add<sim::Fighter>(kScooter, Pose{}, 0);
  Wait(0.3);
  EXPECT_FALSE(FindVisible("Common/Background")) << "a scooter doesn't step in";

  Kills(MyFighter());
  EXPECT_TRUE(FindVisible("DieObj") && FindVisible("ObserveUI"));
  Mine().Finish(1);
  EXPECT_TRUE(WaitUntil([] { return !FindVisible("ObserveUI"); }, 2)) << "after the last knock-out was seen";
}

TEST_F(ModeScreens, ARelayIsCountedDownBeforeTheRivalsFace) {
  ASSERT_TRUE(EnterLobby() && EnterMatchScene(OrderOf(kRelay)));
  // The scene is entered without Starts(), since the line-up is shown before the start and would
  // be missed.
  ASSERT_TRUE(WaitUntil([&] { return Mine().phase == sim::Match::Phase::CountDown; }, 60));
  Wait(0.8);
  SavePicture("relay_line_up");
  auto& rivals = MyGame::Instance()->myEnemyCharacters;
  ASSERT_FALSE(rivals.empty());
  EXPECT_EQ(FollowCameraController::Instance()->myObserve, rivals[0]->ObjectAs<MyCharacter>()->node);
  // The stick is hidden by its alpha during the line-up, when it would be of no use, and must come
  // back soon after the start.
  auto& stick = *GameUIRoot::Instance()->myStickHolder;
  EXPECT_EQ(stick.alpha, 0);
  ASSERT_TRUE(WaitUntil([] { return MainGame().Started; }, 5));
  EXPECT_TRUE(WaitUntil([&] { return stick.alpha == 1; }, 1));
}

TEST_F(ModeScreens, TheLastRivalOfARelayIsAnnounced) {
  ASSERT_TRUE(EnterLobby());
  auto order = OrderOf(kRelay);
  // He is alone against four, without robots to help. Three of them stand at the start and one
  // waits, which is the number shown.
  order.seats = {{Me().Id, 0}, {101, 1}, {102, 1}, {103, 1}, {104, 1}};
  order.fillWithRobots = false;
  ASSERT_TRUE(Starts(order) && WaitUntilPlaying());
  StopRobots();
  EXPECT_EQ(TextOf("EnermyWaitObj/Text"), "1");
  EXPECT_FALSE(FindVisible("LastFighter/Content")) << "the player has been alone from the start";
  Kills(*Mine().SeatOf(101)->fighter);
  // The fourth must have entered before the next falls. Then the counts are clear: 103 and 104 are
  // left after the second fall, and 104 alone after the third.
  ASSERT_TRUE(WaitUntil([&] { return Mine().SeatOf(104)->fighter; }, 5));
  Kills(*Mine().SeatOf(102)->fighter);
  EXPECT_FALSE(FindVisible("LastFighter/Content")) << "two are left";
  Kills(*Mine().SeatOf(103)->fighter);
  ASSERT_TRUE(WaitUntil([] { return FindVisible("LastFighter/Content"); }, 1));
  EXPECT_EQ(TextOf("LastFighter/Content/Title"), LanguageManager::GetText("turn_last_rival"));
  // The banner of a double knock-out often comes at the same moment. The picture shows both.
  BattleMsgManager::Instance()->ShowBattleMsg("battle_msg_kill_2", Me().Id, 103, BattleMsgManager::ComboKillPriority);
  Wait(0.5);
  SavePicture("relay_last");
  Wait(4);
  EXPECT_FALSE(FindVisible("LastFighter/Content"));
  Kills(MyFighter());
  SavePicture("relay_lost");
  EXPECT_FALSE(FindVisible("ObserveUI/Band")) << "nobody is left to watch";
}

TEST_F(ModeScreens, AMonsterThatKnocksHimOutIsNamed) {
  ASSERT_TRUE(Starts(kBossMatch));
  StopRobots();
  // All robots were stopped, and just the foe is set going again. With a single point of health
  // the player falls to his first hit, so it must be the monster that is named.
  Foe().SetRobotControl(true);
  Puts(MyFighter(), Foe().Pos());
  MyFighter().self.SetHp(1);
  ASSERT_TRUE(WaitUntil([] { return FindVisible("MeRelivePanel"); }, 20));
  EXPECT_TRUE(TextOf("MeRelivePanel/Text").find(LanguageManager::GetText("boss_crab")) != std::string::npos);
}

TEST_F(ModeScreens, InTrainingHeTriesAWeaponAndWalksOutByTheGate) {
  ASSERT_TRUE(Starts(kTraining) && WaitUntilPlaying());
  Click("GameTrainingNoviceUI/HeroBtn");
  ASSERT_TRUE(WaitFor("ChangeCharacterPanel/CloseBtn"));
  PressBack();
  // The first click opens the choice of weapons and the second takes the first one in it.
  for (auto* button : {"GameTrainingNoviceUI/WeaponBtn", "WeaponChangePanel/Content/Prefab"}) {
    Click(button);
    Wait(0.5);
  }
  ASSERT_TRUE(MyFighter().weapon);
  Wait(2);
  SavePicture("training_weapon");
  ASSERT_TRUE(RunTo({7, 0, 1}));  // past the traps
  EXPECT_TRUE(WaitUntil(
      [&] {
        // Steers anew at each poll, since the direction to the gate changes as he walks. It ends
        // when the result has come, not at a certain place.
        SteerTo({9, 0, 13});
        return result.has_value();
      },
      10));
  Steer({});
  EXPECT_TRUE(WaitForScene("NewLobby"));
}

TEST_F(ModeScreens, TheCoachsTipCanBeClosedOnlyAfterAWhile) {
  ASSERT_TRUE(Starts(kTraining));
  MeManager::MainGame().To<GameTrainingNovice>().ShowExitTip(3);
  Wait(1);
  // This click comes after one second, too early to count. The tip must still be there three
  // seconds later, and the same click must then close it.
  Click("MonsterDialog/Content");
  Wait(3);
  EXPECT_TRUE(FindVisible("MonsterDialog/Text1") && !FindVisible("MonsterDialog/Text2"));
  SavePicture("training_tip");
  Click("MonsterDialog/Content");
  Wait(0.7);
  EXPECT_FALSE(FindVisible("MonsterDialog"));
}

}  // namespace
