// What the tables of the matches say fits together, so that the next entry that doesn't is found here.

#include "engine/template.h"
#include "model/game_entity_manager.h"
#include "model/game_info.h"
#include "model/game_manager.h"
#include "model/robot_info.h"
#include "model/skill_info.h"
#include "model/weapon_info.h"
#include "server/game/content_checks.h"
#include "support/client.h"
#include "teams/game_lists.h"

namespace {

struct MatchTables : ClientTest {};

TEST_F(MatchTables, EveryNameLeadsSomewhereAndStrikesWindUpUntilTheyHit) {
  ASSERT_TRUE(EnterLobby());
  auto effectExists = [](int32_t id) { return bool(Template::Find(fmt::format("Bundles/Prefabs/Trigger/{}", id))); };
  EXPECT_EQ(sim::FindVainNames(effectExists), List<Text>(Empty));

  for (int32_t id : GameEntityManager::WeaponIdList) {
    auto weapon = GameEntityManager::GetInfo<WeaponInfo>(id);
    auto strike = weapon ? GameEntityManager::GetInfo<SkillInfo>(weapon->SkillId) : nullptr;
    if (!strike) continue;
    float firstHit = 1000;
    for (auto& step : strike->TriggerList)
      if (!dynamic_cast<const StInfoCostBullet*>(step.get())) firstHit = std::min(firstHit, step->StartTime);
    constexpr float kAtOnce = 0.06f;
    EXPECT_FLOAT_EQ(strike->IntonateLength, firstHit < kAtOnce ? 0 : firstHit) << "of the weapon " << id;
  }
}

TEST_F(MatchTables, WhatEasesAModeEasesItsRankedMatchesToo) {
  ASSERT_TRUE(EnterLobby());
  for (int32_t game : GameListManager::GetGameListConfig(GameListType::Ranking)->GameList) {
    for (auto style : {GameStyle::First, GameStyle::Second, GameStyle::Third, GameStyle::Compensate}) {
      // Without a row of its own, a style would ease the game for nobody.
      for (auto list : {GameListType::Ranking, GameListType::Joy})
        ASSERT_TRUE(GameRobotManager::HasStyle(game, list, style)) << game;
      auto mates = [&](GameListType list) {
        return GameRobotManager::GetInfo(game, list, style, 10, 0)->FactionRobotInfos[0].RankAdd;
      };
      EXPECT_GT(mates(GameListType::Ranking), 0) << game;
      EXPECT_EQ(mates(GameListType::Ranking), mates(GameListType::Joy)) << game;
    }
  }
}

// The server reads only the first row for a player's rank. Another one below it would change nothing.
TEST_F(MatchTables, TheStrengthOfRobotsStandsInOneRow) {
  ASSERT_TRUE(EnterLobby());
  using enum GameStyle;
  for (auto& game : GameManager::GameInfoList()) {
    for (auto list : {GameListType::Ranking, GameListType::Joy}) {
      for (auto style : {Normal, First, Second, Third, Compensate}) {
        int32_t rows = GameRobotManager::GetRobotInfoCount(game->ClassId, list, style, /*rank=*/0);
        EXPECT_LE(rows, 1) << game->ClassId << " " << NameOf(style);
      }
    }
  }
}

// The server counts down the one, clients draw the bar by the other.
TEST_F(MatchTables, AWeaponThatBreaksHasHealthForItsQuality) {
  ASSERT_TRUE(EnterLobby());
  int32_t count = 0;
  for (int32_t id : GameEntityManager::WeaponIdList) {
    auto weapon = GameEntityManager::GetInfo<WeaponBreakableInfo>(id);
    if (!weapon) continue;
    ++count;
    EXPECT_EQ(weapon->BattlePropDict.Get(PropType::MaxHp), weapon->Quality) << id;
  }
  EXPECT_GT(count, 0);
}

}  // namespace
