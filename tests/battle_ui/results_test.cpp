// Results that no server should send: none may keep the player from the lobby.

#include "battle_ui/results/duel_panels.h"
#include "battle_ui/results/match_table.h"
#include "battle_ui/results/team_panels.h"
#include "engine/template.h"
#include "game_server/ids.h"
#include "model/character_info.h"
#include "model/game_complete.h"
#include "model/game_entity_manager.h"
#include "model/game_manager.h"
#include "model/records.h"
#include "presentation/bgm.h"
#include "startup/my_scene_manager.h"
#include "support/client.h"
#include "ui/windows/window_manager.h"

namespace {

using Result = GameCompleteManager;

// Fixture that fills the static fields of the result manager by hand, enters the result scene and
// lets a test click its way out. The parameter is the kind of game that ended. The fixtures
// derived from it reuse both helpers and differ only in the parameters they are given.
struct OddResult : ClientTest, testing::WithParamInterface<GameCompleteType> {
  // Without a best player, and with more heroes than any screen has places for.
  void Gets(int32_t perSide, const List<int32_t>& rewardIds, GameListType list = {}) {
    // These fields are static and a test may call Gets twice, so the last result is cleared first.
    Result::Clear();
    Result::GameListType = list;
    Result::CompleteType = GetParam();
    Result::CompleteGameInfo = GameManager::GetGameInfo(1);
    // The reward list also decides the outcome. With rewards this is 0, the player's own faction,
    // and he wins at rank 0; without any it is 1, and he loses at rank 3.
    Result::WinFaction = rewardIds.empty();
    Result::Win = !rewardIds.empty();
    Result::Rank = Result::Win ? 0 : 3;
    Result::EndCharacterList = Empty;
    for (int32_t i = 0; i < 2 * perSide; ++i) {
      auto& player = *Result::EndCharacterList.emplace_back(New<CharacterCompleteInfo>());
      // Player 0 is the logged-in one, the rest are sample players. Even numbers get faction 0 and
      // odd ones faction 1, so with perSide 2 the player and number 2 face numbers 1 and 3.
      player.PlayerId = i == 0 ? Me().Id : LocalServer::kFirstSampleId + i;
      player.Name = Format("Player {0}", i);
      player.Faction = i % 2;
      player.WinActionId = 1400;
      player.LoseActionId = 1410;
      player.CharacterInfo = GameEntityManager::GetInfo<CharacterInfo>(kBran + i % 4);
      player.GuildId = server.GetPlayer(player.PlayerId).GuildId;
      Result::PlayerCharacterIdsDict[player.PlayerId] = {kBran, kMika, kOtto, kSuri, kBran};
    }
    // Needs a filled list, so perSide must be at least 1.
    Result::MeCharacter = Result::EndCharacterList.front();
    for (int32_t id : rewardIds) {
      auto& reward = *Result::RewardList.emplace_back(New<ChestRewardData>());
      reward.Id = id;
      reward.Amount = 7;
    }
    MySceneManager::Instance()->EnterGameCompleteScene();
    // A failed ASSERT returns from Gets only; the calling test still runs on.
    ASSERT_TRUE(WaitForScene("GameComplete"));
    Wait(1.2);
    SavePicture(fmt::format("result_{}_{}", NameOf(GetParam()), perSide));
  }
  bool ClicksOnToTheLobby() {
    // Closes at most two pages, and stops sooner when no close button is left. Whether that was
    // enough is told by the scene reached.
    for (int step = 0; step < 2 && FindVisible("CloseBtn"); ++step) {
      Click("CloseBtn");
      Wait(2);
    }
    return WaitForScene("NewLobby");
  }
};

TEST_P(OddResult, LeadsToTheLobby) {
  constexpr auto kMoney = static_cast<int32_t>(PlayerItemType::Money);
  ASSERT_TRUE(EnterLobby());
  Gets(2, {});
  ASSERT_TRUE(ClicksOnToTheLobby());
  // A win with seven on each side and the same reward listed twice. It starts from the lobby,
  // hence the ASSERT on the way out of the first result.
  Gets(7, {kMoney, kMoney});
  EXPECT_TRUE(ClicksOnToTheLobby());
}

struct ResultWindows : ClientTest {};

TEST_F(ResultWindows, ThoseThatOthersOpenCanBeLeft) {
  ASSERT_TRUE(EnterLobby());
  // Takes a picture of the open window, clicks the given button within it and gives the window two
  // seconds to vanish.
  auto leaves = [&](std::string window, std::string_view button) {
    Wait(2);
    SavePicture(window);
    Click(Format("{0}/{1}", window, button));
    EXPECT_TRUE(WaitUntil([&] { return !FindVisible(window); }, 2));
  };
  // The first pair lies one rank and one point above the player's present values, which form the
  // second pair.
  WindowManager::Open<PunishPanel>()->Init(Me().Rank + 1, Me().Score() + 1, Me().Rank, Me().Score());
  leaves("PunishPanel", "ConfirmBtn");
  WindowManager::Open<GameGuideCompletePanel>()->Init({}, {{KeyReason::Win, 5}, {KeyReason::Pool, 5}});
  leaves("GameGuideCompletePanel", "CloseBtn");
}

TEST_F(ResultWindows, TheBestPlayerIsPraisedForWhatCountedInTheMode) {
  ASSERT_TRUE(EnterLobby());
  struct Case {
    GameType mode;
    // Pointer to the member that counts in this mode, so one loop body can set a different field
    // for each case.
    int32_t CharacterCompleteInfo::* count;
    std::string_view key;
  };
  using Info = CharacterCompleteInfo;
  for (auto& [mode, count, key] : {Case{GameType::TeamMine, &Info::TotalCoinCount, "feat_gems"},
                                   {GameType::TeamStar, &Info::CoinCount, "feat_stars"},
                                   {GameType::TeamBall, &Info::BallPointCount, "feat_goals"},
                                   {GameType::TeamC4, &Info::DisposeC4Count, "feat_defused"},
                                   {GameType::TeamNormal, &Info::KillCount, "feat_knockouts"}}) {
    auto mvp = New<CharacterCompleteInfo>();
    mvp->GameType = mode;
    // A decoy: in the other modes a panel that praised knockouts would say 3 and not 13. For
    // TeamNormal the next line overwrites it with 13.
    mvp->KillCount = 3;
    (*mvp).*count = 13;
    auto panel = WindowManager::Open<GameCompleteMvpPanel>();
    panel->Init(*mvp, {});
    EXPECT_EQ(TextOf("GameCompleteMvpPanel/Feat"), LanguageManager::GetText(key, 13));
    // Each case opens the same window by name, so the old one goes before the next is made.
    WindowManager::Instance()->DestroyWindow("GameCompleteMvpPanel");
    Wait(0.1);
  }
}

// As high as its rows, unless there are too many for the screen.
TEST_F(ResultWindows, TheTableLeavesNoHoleBelowItsRows) {
  constexpr float kMargin = 52;  // units between the last row and the panel's edge
  ASSERT_TRUE(EnterLobby());
  // Own players against rivals. Three of the pairs add up to ten rows and are checked for height
  // only; the others are also checked for the gap below the last row.
  for (auto [own, rivals] : {std::pair(1, 0), {4, 0}, {10, 0}, {1, 1}, {5, 5}, {1, 9}}) {
    SCOPED_TRACE(Format("{0} against {1}", own, rivals));
    Result::Clear();
    Result::CompleteGameInfo = GameManager::GetGameInfo(1);
    Result::EndCharacterList = Empty;
    for (int32_t i = 0; i < own + rivals; ++i) {
      auto& player = *Result::EndCharacterList.emplace_back(New<CharacterCompleteInfo>());
      player.PlayerId = i == 0 ? Me().Id : LocalServer::kFirstSampleId + i;
      player.Name = Format("Player {0}", i);
      player.Faction = i < own ? 0 : 1;
    }
    Result::MeCharacter = Result::EndCharacterList.front();
    auto& panel = *WindowManager::Open<GameCompleteDataPanel>()->node->Find("Panel");
    Wait(0.5);
    SavePicture(fmt::format("table_{}_{}", own, rivals));
    EXPECT_LE(panel.rect->Height(), 660) << "it must fit on the screen";
    if (own + rivals <= 8) {  // else they scroll
      // The same corner of the last row and of the panel is compared, so the difference is the
      // space between their lower edges, which may be 51 to 53.
      float lastRow = panel.GetAll<CompleteDataItem>().back()->node->rect->WorldCorners()[0].y;
      EXPECT_NEAR(lastRow - panel.rect->WorldCorners()[0].y, kMargin, 1);
    }
    CloseWindow();
  }
}

// Tests written for OddResult are not run again for this type: googletest ties them to the
// fixture's name, so each derived fixture needs its own instantiation.
struct TeamResult : OddResult {};

TEST_P(TeamResult, TellsOfMedalsAndCanShowHisRowAlone) {
  ASSERT_TRUE(EnterLobby());
  Gets(3, {static_cast<int32_t>(PlayerItemType::Money), static_cast<int32_t>(PlayerItemType::Medal)});
  // A template made on the spot: the table's prefab with a wrap whose myPanel is the root itself.
  // Copied under the open result panel, it should list one row, the player's own.
  auto wrap =
      R"({"use": "Bundles/Prefabs/NewUI/GameCompleteDataPanel", "GameCompleteDataPanelWrap": {"myPanel": "."}})";
  auto& table = *ReadTemplate(Json::Parse(wrap), "test")->Copy(FindVisible("GameTeamCompletePanel"));
  Wait(0.3);
  ASSERT_EQ(FindVisible("WinList")->GetAll<CompleteDataItem>().size(), 1u);
  EXPECT_EQ(TextOf("WinList/Name"), "Player 0");
  // The copy hangs under the result panel, so it is removed before the test clicks on.
  table.Destroy();

  Click("CloseBtn");
  Wait(2);
  SavePicture("medals");
  // The best player of the winners gets four.
  for (auto* medal : {"Medals/Medal1", "Medals/Medal2", "Medals/Medal3", "Medals/Medal4"})
    EXPECT_TRUE(FindVisible(medal)) << medal;
}

TEST_P(TeamResult, ARivalsCardShowsHisStarsAndNotHisPoints) {
  ASSERT_TRUE(EnterLobby());
  Gets(3, {});
  // Index 1 is odd and thus of faction 1, a rival of the player.
  auto& rival = *Result::EndCharacterList[1];
  rival.Rank = server.GetPlayer(rival.PlayerId).Rank;
  rival.Score = 120;
  Click("EnemyCard");
  ASSERT_TRUE(WaitFor("PlayerInfoPanel/RankStar"));
  EXPECT_FALSE(FindVisible("PlayerInfoPanel/HugeStar")) << "with " << TextOf("PlayerInfoPanel/StarCountText");
}

TEST_P(TeamResult, ItsTuneGoesOnBehindAPlayersPage) {
  ASSERT_TRUE(EnterLobby());
  Gets(3, {});
  auto& music = *BgmManager::Instance()->node->Get<AudioSource>();
  // No rewards were given, so the player has lost and this tune is already playing before the
  // listener is added.
  EXPECT_TRUE(music.IsPlaying() && music.clip->name == "lose");
  // Must outlive the callback, which holds it by reference; being declared before the listener, it
  // is destroyed after it.
  std::set<Text> heard;
  CallbackOwner listener;
  Audio::OnPlay.Add(listener.NewOwner(), [&](const AudioClip& clip) { heard.insert(clip.name); });
  Click("EnemyCard");
  ASSERT_TRUE(WaitFor("PlayerInfoPanel/RankStar"));
  Click("PlayerInfoPanel/DetailBtn");
  ASSERT_TRUE(WaitUntil([] { return !FindVisible("GameTeamCompletePanel"); }, 3)) << "the page covers it";
  WindowManager::Instance()->Close("StrangerDetailPanel");
  ASSERT_TRUE(WaitFor("GameTeamCompletePanel"));
  Wait(1);
  // The listener came after the tune began, so its name in the set would mean that it was started
  // anew when the panel came back.
  EXPECT_FALSE(heard.contains("lose"));
}

INSTANTIATE_TEST_SUITE_P(, TeamResult, testing::Values(GameCompleteType{}));

using enum GameCompleteType;

struct BossResult : OddResult {};

TEST_P(BossResult, ListsThePrizeAlsoAfterTheDaysLastKeys) {
  ASSERT_TRUE(EnterLobby());
  // Set before Gets, so that the result screen opens with this count in place.
  Me().DailyDataEndCount = 51;
  Gets(3, {static_cast<int32_t>(PlayerItemType::Money)});
  Click("CloseBtn");
  Wait(2);
  SavePicture("boss_prize");
  // The 7 is the amount that Gets gives to each reward.
  EXPECT_EQ(TextOf("MoneySlot/MoneyText"), "+ 7");
  EXPECT_FALSE(FindVisible("NoRewardObj"));
}

INSTANTIATE_TEST_SUITE_P(, BossResult, testing::Values(Boss));

struct RelayResult : OddResult {};

TEST_P(RelayResult, ShowsThePlayersUnlessGuildsHavePlayed) {
  ASSERT_TRUE(EnterLobby());
  Gets(5, {}, GameListType::Joy);
  // Ten players, of whom 1, 3, 5, 7 and 9 are rivals.
  EXPECT_EQ(FindVisible("EnemySlot")->GetAll<CompleteEnemyItem>().size(), 5u);
  ASSERT_TRUE(ClicksOnToTheLobby());
  Gets(5, {}, GameListType::Guild);
  // In a guild game the other side must go by something else than the general words for it.
  EXPECT_NE(TextOf("EnermyGuildName"), LanguageManager::GetText("hud_other_side"));
  EXPECT_TRUE(ClicksOnToTheLobby());
}

INSTANTIATE_TEST_SUITE_P(, RelayResult, testing::Values(GuildInTurn));
// The last argument names each test after its game type instead of its index; googletest needs
// these names to be unique.
INSTANTIATE_TEST_SUITE_P(, OddResult, testing::Values(GameCompleteType{}, Boss, Chiji, Solo, SoloInTurn, GuildInTurn),
                         [](auto& info) { return std::string(NameOf(info.param)); });

}  // namespace
