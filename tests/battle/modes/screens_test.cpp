// What a player does on the modes' own screens, and what they make of odd news.

#include "game_server/fixture.h"
#include "model/game_modes.h"

namespace {

struct ModeScreens : GameServerTest {
  bool Starts(int32_t gameClassId) { return EntersLobby() && Starts(OrderOf(gameClassId)); }
  bool Starts(MatchOrder order) {
    return EntersScene(std::move(order)) && Until([] { return TheGame().Started; }) && (Wait(0.3), true);
  }
  sim::Fighter& Foe() {
    return **std::ranges::find_if(Mine().fighters, [&](auto* it) { return it->IsFoeOf(MyFighter()); });
  }
  void Kills(sim::Fighter& fighter) {
    ASSERT_TRUE(Until([&] { return fighter.Hurt(1'000'000), !fighter.Alive(); }, 10));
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

  Kills(MyFighter());
  EXPECT_TRUE(Seen("ObserveUI"));
  EXPECT_EQ(TextOf("WaitRescueTime"), "30");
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
  royale.OnSelectItem({});
  for (int32_t step : {99, -5, 0}) royale.Step = step, Step();

  Mine().game.To<GameChijiRelive>().Mode = ChijiReliveMode::Death;
  Mine().Tell(MsgType::GAME_CHIJI_RELIVE_KILL_MODE);
  Kills(MyFighter());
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
  Foe().SetMoney(120), MyFighter().SetMoney(100);
  Wait(0.2);
  EXPECT_EQ(TextOf("Richest/Grid/MoneyRow/NameText"), Foe().self.Name);
  EXPECT_TRUE(Seen("RichestPoint"));
  Shown(MyFighter()).AccessoryList.clear();

  Kills(Foe());
  EXPECT_EQ(TextOf("LeftPlayerText"), "5");
  EXPECT_TRUE(Until([] { return TextOf("LeftPlayerText") == "6"; }, 6));
}

TEST_F(ModeScreens, TheBombIsCarriedPlantedAndCountedDown) {
  ASSERT_TRUE(Starts(4));
  StopRobots();
  EXPECT_TRUE(Seen("C4Icon"));
  ASSERT_TRUE(Plays());
  MyFighter().Place({12, 0, 10}), MyFighter().TellPlace();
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
  ASSERT_TRUE(Until([] { return Seen("WinObj"); }, 21));
  Wait(2);
  EXPECT_EQ(TextOf("ScorePanel/SelfScore"), "1");
  Snap("bomb_won");
  EXPECT_TRUE(Until([] { return Seen("StartCountdown") && !Seen("WinObj") && !Seen("ScorePanel"); }, 4));
}

TEST_F(ModeScreens, InARelayHeMovesUpTheQueueUntilHeEnters) {
  ASSERT_TRUE(EntersLobby());
  auto order = OrderOf(14);
  for (int32_t id : {101, 102, 103, 104, Me().Id}) order.seats.push_back({id, 0});
  ASSERT_TRUE(Starts(order));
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
  EXPECT_FALSE(Seen("StatusObj") || Seen("CountDownObj") || Seen("ObserveUI") || Seen("SelfWaitObj"));
  Kills(MyFighter());
  EXPECT_TRUE(Seen("DieObj") && Seen("ObserveUI"));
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
