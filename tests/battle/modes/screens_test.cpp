// What a player does on the modes' own screens, and what they make of odd news.

#include "core/to_number.h"
#include "engine/audio.h"
#include "game_server/fixture.h"
#include "model/game_complete.h"
#include "model/game_modes.h"
#include "presentation/follow_camera.h"
#include "server/game/gear.h"

namespace {

struct ModeScreens : GameServerTest {
  bool Starts(int32_t gameClassId) { return EntersLobby() && Starts(OrderOf(gameClassId)); }
  bool Starts(MatchOrder order) {
    return EntersScene(std::move(order)) && Until([] { return TheGame().Started; }) && (Wait(0.3), true);
  }
  sim::Fighter& Foe() {
    return **std::ranges::find_if(Mine().fighters, [&](auto* it) { return it->IsFoeOf(MyFighter()); });
  }
  static void Puts(sim::Fighter& fighter, Vector3 at) {
    fighter.Place(at);
    fighter.TellPlace();
  }
  static CameraSetting Camera() { return FollowCameraController::Instance()->GetCurrentSetting(); }
  sim::Arm* Ball() {
    auto arms = Mine().All<sim::Arm>();
    return arms.empty() ? nullptr : arms[0];
  }
  void Kills(sim::Fighter& fighter) {
    ASSERT_TRUE(Until(
        [&] {
          fighter.Hurt(1'000'000);
          return !fighter.Alive();
        },
        10));
    Wait(0.2);
  }
};

TEST_F(ModeScreens, InARoyaleHeJumpsChoosesAWeaponAndLeavesEarly) {
  ASSERT_TRUE(Starts(15));
  EXPECT_EQ(TextOf("Aboard/Text"), LanguageManager::GetText("plane_character_count", 8));
  Click("Jump/Content");
  Wait(0.3);
  EXPECT_FALSE(MyFighter().Doing(MyActionType::RidePlane));
  EXPECT_FALSE(Seen("Jump/Content") || Seen("Aboard"));

  auto& mate = **std::ranges::find_if(Mine().fighters,
                                      [&](auto* it) { return it != &MyFighter() && !it->IsFoeOf(MyFighter()); });
  ASSERT_TRUE(Until([&] { return !mate.Doing(MyActionType::RidePlane); }, 20));
  mate.Receive(562);
  EXPECT_TRUE(Until([] { return Seen("Team/GainItemPrefab"); }, 1));
  Wait(0.3);
  Snap("royale_mate");

  Kills(MyFighter());
  EXPECT_TRUE(Seen("ObserveUI"));
  EXPECT_EQ(TextOf("WaitRescueTime"), "4") << "as long as he waits";
  ASSERT_TRUE(Sees("ChijiReliveSelectItemPanel"));
  EXPECT_FALSE(Seen("ObserveUI"));
  auto& royale = MeManager::MainGame().To<GameChijiRelive>();
  Wait(0.5);
  Snap("royale_choice");
  Click("ChijiReliveSelectItemPanel/Grid/Prefab");
  EXPECT_TRUE(Until([&] { return MyFighter().weapon; }, 1));

  royale.OnSelectItem({311, 312, 313, 314, 560});
  ASSERT_TRUE(Sees("ChijiReliveSelectItemPanel"));
  EXPECT_EQ(Seen("ChijiReliveSelectItemPanel/Grid")->Children().size(), 3u);
  for (int32_t step : {99, -5, 0}) {
    royale.Step = step;
    Step();
  }

  Mine().game.To<GameChijiRelive>().Mode = ChijiReliveMode::Death;
  Mine().Tell(MsgType::GAME_CHIJI_RELIVE_KILL_MODE);
  Kills(MyFighter());
  EXPECT_FALSE(Seen("ChijiReliveSelectItemPanel"));
  Mine().peace = true;
  Wait(28);
  EXPECT_FALSE(Seen("Royale/ExitBtn") || Seen("MeRelivePanel"));
  Wait(3);
  Snap("royale_dead");
  for (auto* button : {"Royale/ExitBtn", "ConfirmBtn"}) Click(button);
  EXPECT_TRUE(Enters("GameComplete"));
}

TEST_F(ModeScreens, TheRichestAreRankedAlsoWithAnAccessoryThatIsGone) {
  ASSERT_TRUE(Starts(2));
  StopRobots();
  Shown(MyFighter()).AccessoryList.push_back(99999);
  Foe().SetMoney(120);
  MyFighter().SetMoney(100);
  Wait(0.2);
  EXPECT_EQ(TextOf("Richest/Grid/MoneyRow/NameText"), Foe().self.Name);
  EXPECT_TRUE(Seen("RichestPoint"));
  Shown(MyFighter()).AccessoryList.clear();

  auto& rich = Foe();
  Kills(rich);
  EXPECT_EQ(TextOf("LeftPlayerText"), "5");
  std::map<int32_t, int64_t> coins;
  for (auto* thing : Mine().All<sim::Pickup>()) ++coins[thing->ClassId()];
  EXPECT_EQ(coins[507], 24) << "five each";
  rich.robot = nullptr;
  Puts(MyFighter(), rich.Pos());
  Wait(2);
  Snap("coins");
  EXPECT_GT(MyFighter().self.Money(), 100);
  Wait(5);
  EXPECT_EQ(TextOf("LeftPlayerText"), "5") << "who falls is out";
}

TEST_F(ModeScreens, TheLastOneWinsAndWhoFallsHasHisPlaceAtOnce) {
  ASSERT_TRUE(Starts(2));
  StopRobots();
  for (int fallen = 0; fallen < 2; ++fallen) {
    auto lives = [&](auto* it) { return it->seat && it->Alive() && it != &MyFighter(); };
    Kills(**std::ranges::find_if(Mine().fighters, lives));
  }
  Kills(MyFighter());
  ASSERT_TRUE(Until([] { return Seen("GameEndPanel"); }, 3));
  EXPECT_FALSE(result);
  EXPECT_EQ(GameCompleteManager::Rank, 3);  // from 0
  Click("GameEndPanel/Btn");
  ASSERT_TRUE(Sees("GameIndividualCompletePanel/Rank"));
  EXPECT_EQ(TextOf("GameIndividualCompletePanel/Rank"), LanguageManager::GetText("individual_rank", 4));
  Snap("free_fight_out");
}

TEST_F(ModeScreens, ADefendersCameraLooksTheOtherWay) {
  ASSERT_TRUE(EntersLobby());
  auto order = OrderOf(4);
  order.seats = {{Me().Id, 1}};
  ASSERT_TRUE(Starts(order));
  EXPECT_LT(Camera().offset.x, 0);
  Mine().Tell(MsgType::GAME_EXCHANGE_ROLE);
  EXPECT_TRUE(Until([] { return Camera().offset.x > 0; }, 1));
}

TEST_F(ModeScreens, TheBombIsCarriedPlantedAndCountedDown) {
  ASSERT_TRUE(Starts(4));
  StopRobots();
  EXPECT_TRUE(Until([] { return Seen("StoreMenu"); }, 2)) << "he stands in his store";
  ASSERT_TRUE(Until([] { return Seen("StartCountdown") && Seen("C4Icon"); }, 2));
  Snap("bomb_freeze");
  EXPECT_GT(Camera().offset.x, 0);
  ASSERT_TRUE(Plays());
  Puts(MyFighter(), {12, 0, 10});
  Wait(0.5);
  MeManager::Instance()->DoActionBtnDown();
  Wait(1.25);
  ASSERT_TRUE(Seen("OperateSlider"));
  EXPECT_NEAR(Seen("OperateSlider")->Get<Slider>()->Value(), 0.5, 0.1);
  Snap("bomb_planting");
  ASSERT_TRUE(Until([] { return Seen("PlaceText"); }, 2));
  Wait(0.2);
  EXPECT_FALSE(Seen("C4Icon") || Seen("OperateSlider"));
  EXPECT_EQ(TextOf("Clock/CountdownUI"), "0:19");
  Restart();
  Click("EnterBtn");
  ASSERT_TRUE(Sees("Clock/CountdownUI"));
  Wait(0.2);
  EXPECT_LT(TextOf("Clock/CountdownUI"), "0:19");
  ASSERT_TRUE(Until([] { return World::Find("Blast(Clone)") || World::Find("Blast"); }, 21));
  Wait(0.1);
  Snap("bomb_blast");
  ASSERT_TRUE(Until([] { return Seen("WinObj"); }, 1));
  Wait(2);
  EXPECT_EQ(TextOf("ScorePanel/SelfScore"), "1");
  Snap("bomb_won");
  EXPECT_TRUE(Until([] { return Seen("StartCountdown") && !Seen("WinObj") && !Seen("ScorePanel"); }, 4));
  EXPECT_TRUE(Until([] { return Seen("StoreMenu"); }, 2)) << "again";
  EXPECT_FALSE(Seen("NumberSlot/Number")) << "the new round heals nobody";
  Mine().Tell(MsgType::GAME_EXCHANGE_ROLE);
  EXPECT_TRUE(Until([] { return Camera().offset.x < 0; }, 1));
}

// A bomb's attacker, and who fights a boss.
struct LostWhileDead : ModeScreens, testing::WithParamInterface<std::pair<int32_t, std::string>> {};

TEST_P(LostWhileDead, SeesHowLongItIsUntilHeIsBack) {
  auto& [gameClassId, window] = GetParam();
  ASSERT_TRUE(Starts(gameClassId) && Plays());
  StopRobots();
  Kills(MyFighter());
  auto left = [&] { return ToNumber<int>(TextOf(window + "/TimeText")).value_or(0); };
  int before = left();
  EXPECT_GE(before, 7);
  Wait(2);
  Restart();
  Click("EnterBtn");
  ASSERT_TRUE(Sees(window));
  EXPECT_LE(left(), before - 2);
  Snap("dead_again_" + std::to_string(gameClassId));
  ASSERT_TRUE(Until([&] { return MyFighter().Alive(); }, 12));
  Wait(0.3);
  EXPECT_FALSE(Seen(window));
}
INSTANTIATE_TEST_SUITE_P(, LostWhileDead, testing::Values(std::pair(4, "DieCountdown"), std::pair(12, "MeRelivePanel")),
                         [](auto& info) { return info.param.second; });

TEST_F(ModeScreens, AHeldKickLobsTheBallAndAGoalIsCelebrated) {
  ASSERT_TRUE(EntersLobby() && EntersScene(OrderOf(11)));
  std::set<Text> heard;
  Latest listener;
  Audio::OnPlay.Add(listener.Next(), [&](const AudioClip& clip) { heard.insert(clip.name); });
  Click("ChangeCharacterPanel/Hero");
  Wait(0.3);
  Click("ConfirmBtn");
  Wait(2.2);
  EXPECT_LT(Camera().roll, 30);
  EXPECT_TRUE(heard.contains("kick_off"));
  Snap("ball_entrance");
  ASSERT_TRUE(Until([&] { return Ball(); }, 10));
  StopRobots();
  ASSERT_TRUE(Plays() && RunsTo({0, 0, 0}));
  ASSERT_EQ(MyFighter().weapon, Ball());
  EXPECT_FALSE(World::Find("Cup") && World::Find("Cup")->IsActive());
  Puts(MyFighter(), {9, 0, -6});
  Puts(Foe(), {9, 0, 1});
  Wait(0.6);
  float dist = Camera().dist;

  Input::Key(KeyCode::K, true);
  Steer({0, 0, 1});
  Wait(0.2);
  Steer({});
  Wait(1.1);
  EXPECT_FLOAT_EQ(Camera().dist, dist * 1.5f);
  Input::Key(KeyCode::K, false);
  Wait(0.7);
  Snap("ball_lob");
  ASSERT_TRUE(Until([&] { return Ball()->Lies(); }, 1));
  EXPECT_GT(Ball()->Pos().z, 8);
  Wait(0.5);
  EXPECT_EQ(Camera().dist, dist);

  Ball()->GiveTo(MyFighter(), false);
  Puts(MyFighter(), {2, 0, 15});
  Wait(0.3);
  Steer({0, 0, 1});
  Wait(0.2);
  Steer({});
  Tap(KeyCode::K);
  ASSERT_TRUE(Until([&] { return Mine().Score(0) == 1; }, 2));
  ASSERT_TRUE(Until([] { return Seen("Goal/Ribbon"); }, 1));
  Wait(0.4);
  Snap("ball_goal");
  EXPECT_TRUE(Seen("Confetti"));
  EXPECT_FALSE(heard.contains("groan"));
  EXPECT_LT(Camera().dist, dist);
  ASSERT_TRUE(Until([] { return Seen("Curtain"); }, 5));
  Wait(0.9);
  Snap("ball_curtain");
  ASSERT_TRUE(Until([] { return !Seen("Curtain"); }, 2));
  EXPECT_EQ(TextOf("Factions/SelfScore/Text"), "1");
  EXPECT_EQ(Camera().dist, dist);

  ASSERT_TRUE(Plays());
  Ball()->GiveTo(MyFighter(), false);
  Puts(MyFighter(), {0, 0, -17});
  Wait(0.3);
  Steer({0, 0, -1});
  ASSERT_TRUE(Until([] { return Seen("OwnGoal/Ribbon"); }, 2));
  Steer({});
  Wait(0.8);
  Snap("ball_own_goal");
  EXPECT_TRUE(heard.contains("groan"));
  EXPECT_EQ(TextOf("Factions/EnermyScore/Text"), "1");
  EXPECT_EQ(MyFighter().seat->data->OlongGoal, 1);
}

TEST_F(ModeScreens, WhoComesBackAfterAGoalFindsAClockThatStands) {
  ASSERT_TRUE(Starts(11));
  ASSERT_TRUE(Until([&] { return Ball(); }, 2));
  StopRobots();
  ASSERT_TRUE(Plays());
  Ball()->GiveTo(MyFighter(), false);
  Puts(MyFighter(), {0, 0, 17});
  Wait(0.2);
  Steer({0, 0, 1});
  ASSERT_TRUE(Until([&] { return Mine().Score(0) == 1; }, 2));
  Restart();
  Click("EnterBtn");
  ASSERT_TRUE(Sees("Clock/CountdownUI"));
  ASSERT_FALSE(MeManager::MainGame().To<GameTeamBall>().IsStarted);
  auto clock = TextOf("Clock/CountdownUI");
  Wait(1.1);
  EXPECT_EQ(TextOf("Clock/CountdownUI"), clock);
}

TEST_F(ModeScreens, TheBallsLastSecondsAreLargeAndADrawGoesOn) {
  ASSERT_TRUE(Starts(11));
  ASSERT_TRUE(Until([&] { return Ball(); }, 2));
  StopRobots();
  Mine().game.To<GameTeamBall>().TotalTime = 11;
  MeManager::MainGame().To<GameTeamBall>().OnStart(TimeManager::GetTime(), 11);
  Wait(0.5);
  EXPECT_FALSE(Seen("WarnCountdownUI"));
  ASSERT_TRUE(Until([] { return Seen("WarnCountdownUI"); }, 2));
  EXPECT_EQ(TextOf("WarnCountdownUI/Text"), "0:09");
  Wait(0.3);
  Snap("ball_warning");
  ASSERT_TRUE(Until([] { return TextOf("Clock/CountdownUI") == "0:43"; }, 12));
  EXPECT_FALSE(Seen("WarnCountdownUI"));
  Snap("ball_overtime");
}

TEST_F(ModeScreens, WhoHasAllStarsIsCountedDownUntilHeFalls) {
  ASSERT_TRUE(Starts(6));
  StopRobots();
  Wait(3);
  Mine().Tell<CharacterStarCompleteUpdateMsg>(MsgType::GAME_STAR_COMPLETE_UPDATE,
                                              [&](auto& msg) { msg.CharacterId = Foe().Id(); });
  Wait(1.5);
  Snap("star_hold");
  int delay = static_cast<int>(InfoOf<GameInfoTeamStar>(TheGame())->CheckCompleteDelay);
  EXPECT_EQ(TextOf("Timer/Obj/Text"), std::to_string(delay - 1));
  EXPECT_TRUE(Seen("SlotEnemy/CompleteObj") && Seen("EnemyStarPoint"));
  Mine().Tell<CharacterStarCompleteUpdateMsg>(MsgType::GAME_STAR_COMPLETE_UPDATE, [](auto&) {});
  Wait(0.2);
  EXPECT_FALSE(Seen("Timer/Obj") || Seen("CompleteObj") || Seen("EnemyStarPoint"));
}

TEST_F(ModeScreens, TheCarrierOfEnoughGemsIsPointedAtAndCountedDown) {
  ASSERT_TRUE(Starts(7));
  StopRobots();
  Wait(2);
  auto receives = [&](int32_t gems) {
    while (gems-- > 0) Foe().Receive(1020);
    Wait(1);
  };
  receives(3);
  EXPECT_FALSE(Seen("Carriers/Enemy/UI"));
  receives(InfoOf<GameInfoTeamMine>(TheGame())->CompleteMine - 3);
  Snap("mine_hold");
  EXPECT_TRUE(Seen("Carriers/Enemy/UI") && Seen("Hold") && Seen("EnermyScore/Glow"));
  Kills(Foe());
  EXPECT_FALSE(Seen("Carriers/Enemy/UI") || Seen("Hold") || Seen("EnermyScore/Glow"));
}

TEST_F(ModeScreens, WhoChoosesNoLineUpGetsAWholeOne) {
  ASSERT_TRUE(Starts(13));
  StopRobots();
  Input::Key(KeyCode::D, true);  // and keeps it down
  Set<int32_t> heroes;
  for (int turn = 0; turn < 2; ++turn) {
    heroes.Add(MyFighter().ClassId());
    Kills(MyFighter());
    EXPECT_EQ(TextOf("SoloRelivePanel/TimeText"), "3");
    Snap("duel_next");
    ASSERT_TRUE(Plays());
    EXPECT_FALSE(heroes.contains(Hero()->Info().ClassId) || Seen("SoloRelivePanel"));
    EXPECT_TRUE(Until([&] { return MyFighter().Doing(MyActionType::Move); }, 0.5));
  }
  Kills(MyFighter());  // the last one: nobody is announced
  EXPECT_TRUE(Until([] { return Seen("GameEndPanel") && !Seen("SoloRelivePanel"); }, 1));
}

TEST_F(ModeScreens, InARelayHeMovesUpTheQueueUntilHeEnters) {
  ASSERT_TRUE(EntersLobby());
  auto order = OrderOf(14);
  for (int32_t id : {101, 102, Me().Id}) order.seats.push_back({id, 0});
  ASSERT_TRUE(EntersScene(order));
  Mine().seats.reverse();  // as if others had taken the places of who has left
  ASSERT_TRUE(Until([] { return TheGame().Started; }));
  Wait(0.3);
  StopRobots();
  EXPECT_EQ(TextOf("WaitObj/NumText"), "2");
  Wait(3);
  Snap("relay_waiting");
  Kills(*Mine().SeatOf(101)->fighter);
  Wait(3.2);
  StopRobots();
  EXPECT_EQ(TextOf("WaitObj/NumText"), "1");
  Kills(*Mine().SeatOf(102)->fighter);
  EXPECT_TRUE(Seen("ComingObj") && Seen("CountDownObj"));
  ASSERT_TRUE(Plays());
  Step();
  EXPECT_FALSE(Seen("StatusObj") || Seen("CountDownObj") || Seen("ObserveUI"));
  ASSERT_TRUE(Until([] { return !Seen("Common/Background"); }, 10));
  Mine().Add<sim::Fighter>(903, Pose{}, 0);
  Wait(0.3);
  EXPECT_FALSE(Seen("Common/Background")) << "a scooter doesn't step in";
  Kills(MyFighter());
  EXPECT_TRUE(Seen("DieObj") && Seen("ObserveUI"));
  Mine().Finish(1);
  Wait(0.2);
  EXPECT_FALSE(Seen("ObserveUI"));
}

TEST_F(ModeScreens, AMonsterThatKnocksHimOutIsNamed) {
  ASSERT_TRUE(Starts(12));
  StopRobots();
  Foe().Automate(true);
  Puts(MyFighter(), Foe().Pos());
  MyFighter().self.SetHp(1);
  ASSERT_TRUE(Until([] { return Seen("MeRelivePanel"); }, 20));
  EXPECT_TRUE(TextOf("MeRelivePanel/Text").find(LanguageManager::GetText("boss_crab")) != std::string::npos);
}

TEST_F(ModeScreens, InTrainingHeTriesAWeaponAndWalksOutByTheGate) {
  ASSERT_TRUE(Starts(5) && Plays());
  for (auto* button : {"GameTrainingNoviceUI/WeaponBtn", "WeaponChangePanel/Content/Prefab"}) {
    Click(button);
    Wait(0.5);
  }
  ASSERT_TRUE(MyFighter().weapon);
  Wait(2);
  Snap("training_weapon");
  ASSERT_TRUE(RunsTo({7, 0, 1}));  // past the traps
  EXPECT_TRUE(Until(
      [&] {
        SteerTo({9, 0, 13});
        return result.has_value();
      },
      10));
  Steer({});
  EXPECT_TRUE(Enters("NewLobby"));
}

TEST_F(ModeScreens, TheCoachsTipCanBeClosedOnlyAfterAWhile) {
  ASSERT_TRUE(Starts(5));
  MeManager::MainGame().To<GameTrainingNovice>().ShowExitTip(3);
  Wait(1);
  Click("MonsterDialog/Content");
  Wait(3);
  EXPECT_TRUE(Seen("MonsterDialog/Text1") && !Seen("MonsterDialog/Text2"));
  Snap("training_tip");
  Click("MonsterDialog/Content");
  Wait(0.7);
  EXPECT_FALSE(Seen("MonsterDialog"));
}

}  // namespace
