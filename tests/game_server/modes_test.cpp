// Every mode from its start to its end: by robots alone, and with the whole client in it.

#include <fmt/format.h>

#include "battle_ui/hud/game_ui.h"
#include "battle_ui/results/match_table.h"
#include "core/random_utils.h"
#include "game_server/fixture.h"
#include "model/game_modes.h"
#include "server/game/mode.h"
#include "teams/game_lists.h"

namespace {

// Plays the modes with ids 1 to 16 to their end, in two suites. The first steps a bare match on
// the server twice with the same seed and compares the outcomes. The second starts from the lobby,
// hands the player's fighter to a robot and, once the client's game has ended, compares the
// client's objects and the screen with the server's match before it closes the windows of the
// result. The comparison of objects also calls Finish on the match, so it comes before that of the
// screen. Both suites rely on the result that the fixture keeps when a match finishes.
struct EveryMode : GameServerTest, testing::WithParamInterface<int32_t> {};

TEST_P(EveryMode, RobotsDecideItTheSameWayEachTime) {
  ASSERT_TRUE(EnterLobby());
  auto play = [&] {
    auto order = OrderOf(GetParam());
    order.seed = 1;  // With a few others a mode comes to its end by time.
    auto& match = games.CreateMatch(order);
    // The reset has to come before the steps: with the first run's result still there, the second
    // would take no step and compare the first with itself.
    for (result.reset(); !result;) match.Step();
    List<int32_t> kills;
    for (auto& line : result->lines) kills.push_back(line.data->KillCount);
    // Two lines mean one against one, where nobody has a mate to help.
    if (result->lines.size() == 2) EXPECT_EQ(result->lines[0].data->HelpCount + result->lines[1].data->HelpCount, 0);
    return std::tuple(kills, result->winFaction, result->endTime - result->startTime);
  };
  auto [kills, winner, time] = play();
  EXPECT_GT(std::ranges::max(kills), 0);
  // Strictly less: the mode must be decided by its own rules, not by its clock.
  EXPECT_LT(time, sim::ToMilliseconds(result->info->GameOvertime));
  EXPECT_EQ(play(), std::tuple(kills, winner, time));
}

// ---- with the whole client

std::string Number(int64_t number) { return std::to_string(number); }

int64_t CountRows(std::string_view list) {
  return std::ranges::count_if(ClientTest::FindVisible(list)->Children(), &Node::IsActive);
}

// How many rows of a list are grey.
int64_t CountGrey(std::string_view list) {
  // A picture counts as grey as soon as it has a material, whichever that is, and one such picture
  // is enough to make its row grey.
  return std::ranges::count_if(ClientTest::FindVisible(list)->Children(), [](auto& row) {
    return std::ranges::any_of(row->template GetAll<Picture>(), [](auto* part) { return bool(part->material); });
  });
}

struct WholeWay : EveryMode {
  // By its card. The guide has none, and that of a mode which has its days may be shut.
  void StartFromTheLobby() {
    // The entries of the lobby are numbered from 100, so mode 3 has entry 103. Apart from the
    // boss's, a mode without an entry, or with opening days, goes straight to the match scene and
    // skips the team and its start button.
    auto entry = GameEntryManager2::GetGameEntfyInfo(100 + GetParam());
    if (GameManager::GetGameInfo(GetParam())->GameType == GameType::Boss) {
      for (auto* button : {"BossBtn", "ListUI/Boss", "BossPanel/StartBtn"}) Click(button);
    } else if (entry && entry->OpenDay.empty()) {
      auto card = fmt::format("GameEntryPanel2/Game{}", GetParam());
      Click("PlayBtn");
      ASSERT_TRUE(WaitFor(card));
      EXPECT_FALSE(LanguageManager::GetText(fmt::format("game_rule_{}", GetParam())).empty());
      FindVisible(card)->GetBelow<Button>()->Click();  // The card may lie beyond the edge.
    } else {
      return void(EnterMatchScene(OrderOf(GetParam())));
    }
    ASSERT_TRUE(WaitUntil([] { return bool(MeManager::MainTeam()); }, 2));
    Wait(0.5);
    // Seeded after the waits and just before the start, so that random draws made in the lobby
    // don't shift those of the match.
    RandomUtils::Seed(7);
    Click("StartBtn");
  }

  // As a slow device would, with five frames.
  void HurriesThroughASecond() {
    for (int frame = 0; frame < 5 && !MainGame().End; ++frame) {
      // The frame that Step takes is part of the 200 ms, so five of them make 5 * 200 = 1000 ms.
      clock.Advance(200 - kFrameMs);
      Step();
    }
  }

  void ExpectTheScreenToShow(sim::Match& match) {
    ASSERT_TRUE(FindVisible(match.info.UI));
    auto& places = match.info.FactionPlayerCount;
    int32_t own = MeManager::Faction();
    auto count = [&](bool alive) {
      return std::ranges::count_if(match.fighters,
                                   [&](auto* it) { return it->Faction() == own && it->Alive() == alive; });
    };
    if (FindVisible("Factions")) EXPECT_EQ(TextOf("Factions/SelfScore/Text"), Number(match.Score(own)));
    if (FindVisible("SelfGrid")) {
      EXPECT_EQ(CountRows("SelfGrid"), places[own]);
      EXPECT_EQ(CountGrey("SelfGrid"), count(false));
    }

    if (auto royale = match.game.As<GameChiji>()) {
      // A side that is out stays in the count of places, so it is taken off: of 5 sides with 2
      // out, 3 are left.
      EXPECT_EQ(TextOf("LeftPlayerText"), Number(places.Count() - royale->EndFactions.Count()));
      EXPECT_EQ(FindVisible("Royale/Team") ? CountRows("Royale/Team") : 1, places[own]);
    } else if (auto stars = match.game.As<GameTeamStar>()) {
      for (auto [rows, faction] : {std::pair("SlotMe", own), {"SlotEnemy", 1 - own}}) {
        float mostStars = 0;
        for (auto* bar : FindVisible(rows)->GetAll<Slider>()) mostStars = std::max(mostStars, bar->Value());
        // A side's score is the most that one of its members holds, not their sum: with bars at 3,
        // 5 and 1 it is 5.
        EXPECT_EQ(mostStars, match.Score(faction));
      }
      EXPECT_EQ(bool(FindVisible("CompleteObj")), stars->CompleteCharacterId > 0);
    } else if (match.game.As<GameTeamMine>()) {
      size_t shown = 0;
      for (auto* counter : FindVisible("AttachSlot")->Children())
        if (counter->name == "Gems") shown += counter->Find("Slot")->Children().size();
      EXPECT_EQ(shown, size_t(match.Score(0) + match.Score(1)));
    } else if (match.game.As<GameFreeFight>()) {
      EXPECT_EQ(TextOf("TotalPlayerText"), Number(places.Count()));
      // This row is hidden while the player is among the three richest.
      auto& ownRow = *Ptr(GameUI::Instance()->node->Find("SelfRankItem"));
      EXPECT_EQ(ownRow.Find("MoneyText")->Get<Label>()->text, Number(MyFighter().self.Money()));
    } else if (match.game.As<GameBoss>()) {
      auto* boss = *std::ranges::find(match.fighters, 900, &sim::Fighter::ClassId);
      auto& health = *Ptr(GameUI::Instance()->node->Find("BossHp"));  // It is hidden by now.
      EXPECT_FLOAT_EQ(health.Get<Slider>()->Value(), boss->self.HpPercent());
    } else if (match.game.As<GameMonsterDefence>()) {
      EXPECT_GT(match.Score(0), 0);
      auto& waves = *Ptr(GameUI::Instance()->node->Find("Waves"));  // They are hidden by now.
      // A fifth of the grid for each point: with a width of 500 and a score of 3 the fill is 300
      // wide.
      EXPECT_EQ(waves.Find("Fill")->rect->Width(), waves.Find("Grid")->rect->Width() / 5 * float(match.Score(0)));
    } else if (match.game.As<GameSoloInTurn>()) {
      EXPECT_EQ(CountGrey("SelfSlot"), count(false));
      // One's own score counts the foes who have fallen, so it equals the grey ones among them.
      EXPECT_EQ(CountGrey("OtherSlot"), match.Score(own));
    } else if (match.game.As<GameGuildInTurn>()) {
      EXPECT_EQ(CountRows("SelfPlayerItems"), count(true));
    }
  }

  // Gives how many of its windows he has closed.
  int LeaveTheResult(int32_t rank) {
    Wait(1);
    SavePicture(fmt::format("end_{}", GetParam()));
    if (GameUI::Instance()->IsGameEndPanelActiveManual()) Click("GameEndPanel/Btn");
    EXPECT_TRUE(WaitUntil([] { return World::SceneName() == "GameComplete" || World::SceneName() == "NewLobby"; }, 20));
    int closed = 0;
    Wait(3.5);
    // At most five windows, so that one which doesn't close can't hold the test for good. A mode
    // without a result is in the lobby by now and gives 0.
    while (closed < 5 && World::SceneName() == "GameComplete") {
      SavePicture(fmt::format("result_{}_{}", GetParam(), closed));
      if (FindVisible("GameIndividualCompletePanel/Rank"))
        EXPECT_EQ(TextOf("GameIndividualCompletePanel/Rank"), LanguageManager::GetText("individual_rank", rank));
      if (GetParam() == 2 && closed == 0) {
        Click("AccusationBtn");
        EXPECT_TRUE(WaitFor("AccusationPlayerListPanel"));
        Wait(0.5);
        SavePicture("accusation");
        EXPECT_EQ(CountRows("AccusationPlayerListPanel/ScrollGrid"), 5) << "the others";
        CloseWindow();
      }
      if (FindVisible("GameIndividualCompletePanel/DataBtn")) {
        Click("GameIndividualCompletePanel/DataBtn");
        EXPECT_TRUE(WaitFor("GameOwnDataPanel/KillCount"));
        Wait(0.5);
        SavePicture("own_data");
        EXPECT_EQ(FindVisible("GameOwnDataPanel")->GetAll<CompleteDataItem>().size(), 1u);
        CloseWindow();
      }
      auto* button = FindVisible("AwardPanel/CloseBtn") ? "AwardPanel/CloseBtn" : "CloseBtn";
      Click(FindVisible("CloseMvpBtn") ? "CloseMvpBtn" : button);
      ++closed;
      Wait(3.5);
    }
    return closed;
  }
};

TEST_P(WholeWay, FromTheLobbyToTheLobby) {
  ASSERT_TRUE(EnterLobby());
  ASSERT_NO_FATAL_FAILURE(StartFromTheLobby());
  ASSERT_TRUE(WaitUntil([] { return MyGame::Instance() && MyGame::Instance()->myInited && MainGame().Started; }));
  auto& match = Mine();
  ASSERT_EQ(match.info.ClassId, GetParam());
  bool hasResult = match.info.CompleteType != GameCompleteType::Guide;
  if (!hasResult) match.EndIn(20);  // a lesson waits for its pupil
  // A count-down that has begun in time is still played to its end.
  constexpr int kLongestCountDown = 15;  // seconds
  for (int second = 0; !MainGame().End; ++second) {
    ASSERT_LE(second, match.info.GameOvertime + kLongestCountDown);
    // Given anew each second, because the player may have no fighter yet, or a new one after a
    // fall.
    if (auto* fighter = match.SeatOf(Me().Id)->fighter) fighter->SetRobotControl(true);
    second < 20 ? Wait(1) : HurriesThroughASecond();
    if (second % 16 == 3) SavePicture(fmt::format("mode_{}_{}", GetParam(), second));
  }
  ExpectTheClientToHaveIt(match);
  ExpectTheScreenToShow(match);
  EXPECT_EQ(LeaveTheResult(match.mode->RankOf(MeManager::Faction())) > 0, hasResult);
  EXPECT_TRUE(WaitForScene("NewLobby"));
}

INSTANTIATE_TEST_SUITE_P(, EveryMode, testing::Range(1, 17), testing::PrintToStringParamName());
INSTANTIATE_TEST_SUITE_P(, WholeWay, testing::Range(1, 17), testing::PrintToStringParamName());

}  // namespace
