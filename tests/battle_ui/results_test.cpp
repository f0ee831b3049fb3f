// Results that no server should send: none may keep the player from the lobby.

#include "battle_ui/results/match_data.h"
#include "battle_ui/results/team_panels.h"
#include "engine/template.h"
#include "model/character_info.h"
#include "model/game_complete.h"
#include "model/game_entity_manager.h"
#include "model/game_manager.h"
#include "model/records.h"
#include "progression/award_manager.h"
#include "startup/my_scene_manager.h"
#include "support/client.h"
#include "ui/windows/window_manager.h"

namespace {

using Result = GameCompleteManager;

struct OddResult : ClientTest, testing::WithParamInterface<GameCompleteType> {
  // Without a best player, and with more heroes than any screen has places for.
  void Gets(int32_t perSide, const List<int32_t>& rewardIds) {
    Result::Clear();
    Result::CompleteType = GetParam();
    Result::CompleteGameInfo = GameManager::GetGameInfo(1);
    Result::WinFaction = rewardIds.empty();
    Result::Win = !rewardIds.empty();
    Result::Rank = Result::Win ? 0 : 3;
    Result::EndCharacterList = Empty;
    for (int32_t i = 0; i < 2 * perSide; ++i) {
      auto& one = *Result::EndCharacterList.emplace_back(New<CharacterCompleteInfo>());
      one.PlayerId = i == 0 ? Me().Id : LocalServer::kFirstSampleId + i;
      one.Name = Format("Player {0}", i);
      one.Faction = i % 2;
      one.WinActionId = 1400;
      one.LoseActionId = 1410;
      one.CharacterInfo = GameEntityManager::GetInfo<CharacterInfo>(100 + i % 4);
      Result::PlayerCharacterIdsDict[one.PlayerId] = {100, 101, 102, 103, 100};
    }
    Result::MeCharacter = Result::EndCharacterList.front();
    for (int32_t id : rewardIds) {
      auto& reward = *Result::RewardList.emplace_back(New<ChestRewardData>());
      reward.Id = id;
      reward.Amount = 7;
    }
    MySceneManager::Instance()->EnterGameCompleteScene();
    ASSERT_TRUE(WaitForScene("GameComplete"));
    Wait(1.2);
    SavePicture(fmt::format("result_{}_{}", NameOf(GetParam()), perSide));
  }
  bool ClicksOnToTheLobby() {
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
  Gets(7, {kMoney, kMoney});
  EXPECT_TRUE(ClicksOnToTheLobby());
}

struct ResultWindows : ClientTest {};

TEST_F(ResultWindows, ThoseThatOthersOpenCanBeLeft) {
  ASSERT_TRUE(EnterLobby());
  auto leaves = [&](std::string window, std::string_view button) {
    Wait(2);
    SavePicture(window);
    Click(Format("{0}/{1}", window, button));
    EXPECT_TRUE(WaitUntil([&] { return !FindVisible(window); }, 2));
  };
  AwardManager::Instance()->PreRank = Me().Rank + 1;
  WindowManager::Open<PunishPanel>()->Init();
  leaves("PunishPanel", "ConfirmBtn");
  WindowManager::Open<GameGuideCompletePanel>()->Init({}, {{KeyReason::Win, 5}, {KeyReason::Pool, 5}});
  leaves("GameGuideCompletePanel", "CloseBtn");
}

struct TeamResult : OddResult {};

TEST_P(TeamResult, TellsOfMedalsAndCanShowHisRowAlone) {
  ASSERT_TRUE(EnterLobby());
  Gets(3, {static_cast<int32_t>(PlayerItemType::Money), static_cast<int32_t>(PlayerItemType::Medal)});
  auto wrap =
      R"({"use": "Bundles/Prefabs/NewUI/GameCompleteDataPanel", "GameCompleteDataPanelWrap": {"myPanel": "."}})";
  auto& table = *ReadTemplate(Json::Parse(wrap), "test")->Copy(FindVisible("GameTeamCompletePanel"));
  Wait(0.3);
  ASSERT_EQ(FindVisible("WinList")->GetAll<CompleteDataItem>().size(), 1u);
  EXPECT_EQ(TextOf("WinList/Name"), "Player 0");
  table.Destroy();

  Click("CloseBtn");
  Wait(2);
  SavePicture("medals");
  for (auto* medal : {"Medals/Medal1", "Medals/Medal2", "Medals/Medal3"}) EXPECT_TRUE(FindVisible(medal)) << medal;
}

INSTANTIATE_TEST_SUITE_P(, TeamResult, testing::Values(GameCompleteType{}));

using enum GameCompleteType;
INSTANTIATE_TEST_SUITE_P(, OddResult, testing::Values(GameCompleteType{}, Boss, Chiji, Solo, SoloInTurn, GuildInTurn),
                         [](auto& info) { return std::string(NameOf(info.param)); });

}  // namespace
