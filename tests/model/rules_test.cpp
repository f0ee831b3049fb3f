// How actions meet, what levels hold back, and recorded motions.
#include <gtest/gtest.h>

#include "model/action_mutex.h"
#include "model/entity_limits.h"
#include "model/entity_weights.h"
#include "model/game_entity_manager.h"
#include "model/game_mode_info.h"
#include "model/records.h"
#include "model/track.h"
#include "protocol/records.h"
#include "support/content.h"
#include "support/core.h"

namespace {

using enum ActionBehaviour;

TEST(Mutex, LaterTablesReplaceSingleCells) {
  // Builds a table as the loader expects it: a line of column types, a line of names, then the
  // rows. The type line is fixed at four columns, so each caller names exactly three actions.
  auto table = [](std::string_view columns, std::string rows) {
    return fmt::format("string,string,string,string\nfrom,{}\n{}\n", columns, rows);
  };
  std::string_view none = "Move,Skill,Die";
  // An empty cell leaves the earlier rule alone: the weapon table turns Move against Skill from
  // Discard into Immediate, while Move against Move keeps its rule. The accessory table adds other
  // columns. Tables without rows are accepted.
  TextFiles files{
      {"AssetBundles/Config/state_mutex.csv",
       table(none, "Move,Immediate,Discard,Discard\r\nSkill,,,\nStun,Pause,4,2\nNothing,Pause,,\nFall,Later,Merge,")},
      {"AssetBundles/Config/state_mutex_weapon.csv", table(none, "Move,,Immediate,")},
      {"AssetBundles/Config/state_mutex_accessory.csv", table("WeaponFly,Aim,Turn", "Move,Merge,,")},
      {"AssetBundles/Config/state_mutex_bubble.csv", table(none, "")},
      {"AssetBundles/Config/state_mutex_fireball.csv", table(none, "")},
      {"AssetBundles/Config/sub_state_mutex.csv", table("NinebotSpeed,DurianFire,None", "DurianFire,,Discard,")}};
  StateMutexManager::Init();
  using enum MyActionType;
  // Cells may hold a name or a number: 4 reads as Pause and 2 as Discard. An empty cell, the
  // unknown word "Later" and a pair without a row all come out as Paral.
  struct {
    MyActionType running, incoming;
    ActionBehaviour rule;
  } cases[] = {{Move, Move, Immediate}, {Move, Skill, Immediate}, {Move, Die, Discard}, {Move, WeaponFly, Merge},
               {Skill, Move, Paral},    {Stun, Skill, Pause},     {Stun, Die, Discard}, {Fall, Skill, Merge},
               {Fall, Move, Paral},     {Die, Move, Paral}};
  for (auto& [running, incoming, rule] : cases)
    EXPECT_EQ(StateMutexManager::GetBehaviour(running, incoming), rule) << int(running) << " " << int(incoming);
  EXPECT_EQ(StateMutexManager::GetBehaviour(MySubActionType::DurianFire, MySubActionType::DurianFire), Discard);
  EXPECT_EQ(StateMutexManager::GetBehaviour(MySubActionType::None, MySubActionType::None), Paral);
  // A table without rows is fine, but a missing file is an error.
  files.erase("AssetBundles/Config/sub_state_mutex.csv");
  EXPECT_THROW(StateMutexManager::Init(), AccessError);
}

TEST(Limits, LastUntilTheFirstLevelThatAllows) {
  {
    // The braces end the life of content before the invented tables below are put in place.
    RegisterProtocolRecords();
    RegisterModelRecords();
    ProjectContent content;
    GameEntityManager::Init();
  }
  TextFiles files{
      {"AssetBundles/Config/entity_limit.csv", "int,int,int\nlevel,a,b\n1,314,560\n2,314,0\n3,,314\n4,,\n"},
      {"AssetBundles/Config/entity_weight.csv",
       "int,int,int,int\ncatalog,class_id,weight,weight_late\n2,560,5,0\n1,314,10,1\n1,311,0,1\n2,314,1,1\n"}};
  EntityLimitManager::Init();
  // 311 is in no row, so level 1 already allows it. 560 is held back at level 1 alone. 314 moves
  // to the other column at level 3 and is first absent at level 4, so the column plays no part.
  for (auto [id, level] : {std::pair{311, 1}, {560, 2}, {314, 4}})
    EXPECT_EQ(EntityLimitManager::GetUnLimitLevel(id), level);
  // A level beyond the last row holds nothing back.
  EXPECT_FALSE(EntityLimitManager::IsLimit(9, 314));
  files["AssetBundles/Config/entity_limit.csv"] = "int,int\nlevel,a\n1,314\n2,314\n";
  // This value is static and outlasts a load, so it is set back before the shorter table is read.
  // 314 is then barred on both levels, no level frees it, and the answer is -1.
  EntityLimitManager::MaxLimitLevel = 1;
  EntityLimitManager::Init();
  EXPECT_EQ(EntityLimitManager::GetUnLimitLevel(314), -1);

  // The weights are read while the second limit table is in force, which bars 314 on levels 1 and
  // 2. The expectations below rest on that.
  EntityWeightManager::Init();
  EXPECT_EQ(EntityWeightManager::GetIdByCatalog(1, "_late", 9), (List<int32_t>{311}));  // as at level 2
  // This list ignores limits and weights and keeps the order of the rows.
  EXPECT_EQ(EntityWeightManager::GetCatalogIds(1), (List<int32_t>{314, 311}));
  // Chance plays no part here: 314 also has a weight in catalog 2 but is barred at level 1, which
  // leaves 560.
  EXPECT_EQ(EntityWeightManager::Select(2, "", 1), 560);
  // 314 stands in catalogs 1 and 2, and the later row counts.
  EXPECT_EQ(EntityWeightManager::GetCatalog(314), 2);
  EXPECT_EQ(EntityWeightManager::GetCatalog(9), -1);
  List<int32_t> allowed = {314};
  // Catalog -1 takes in every catalog, so 314 appears once for each of its two rows. Being named
  // in the list of allowed ids, it comes through although its level bars it.
  EXPECT_EQ(EntityWeightManager::GenerateSelector(-1, "_late", 9, &allowed).GetAvailableIdList(),
            (List<int32_t>{314, 314}));
}

// The list has a blank line and mixed line ends, which must not matter. Three of its entries can't
// be used: a frame with eight numbers instead of nine, a rate of 0 and a file that does not exist.
// The log is a member so that it already listens when the constructor loads the tracks.
struct Tracks : testing::Test {
  TextFiles files{
      {"AssetBundles/Config/Animation/animation_list.txt", "arc.txt\r\n\nbad.txt\nstill.txt\ngone.txt\nslow.txt\n"},
      {"AssetBundles/Config/Animation/arc.txt", "4\n0,0,0,0,0,0,1,1,1\n4,2,0,0,90,0,3,1,1\r\n8,0,0,0,0,0,1,1,1\n\n\n"},
      {"AssetBundles/Config/Animation/bad.txt", "4\n0,0,0,0,0,0,1,1,1\n4,2,0,0,90,0,3,1\n"},
      {"AssetBundles/Config/Animation/still.txt", "4\n5,0,0,0,0,0,1,1,1"},
      {"AssetBundles/Config/Animation/slow.txt", "0\n5,0,0,0,0,0,1,1,1"}};
  LogLines log;
  Tracks() { AnimationManager::Init(); }
};

TEST_F(Tracks, LieBetweenTheirFrames) {
  auto arc = AnimationManager::GetAnimationData("arc");
  // Three frames at 4 a second make two steps of 0.25 s.
  EXPECT_EQ(arc->GetTotalTime(), 0.5f);
  struct {
    float time;
    Vector3 pos;
  } cases[] = {{-1, {0, 0, 0}}, {0.125f, {2, 1, 0}}, {0.25f, {4, 2, 0}}, {0.5f, {8, 0, 0}}, {9, {8, 0, 0}}};
  // Times outside the track are held at its first or last frame; 0.125 s lies midway between the
  // first two.
  for (auto& [time, pos] : cases) EXPECT_EQ(arc->Sample(time).pos, pos) << time;
  EXPECT_EQ(arc->Sample(0.125f).scale, Vector3({2, 1, 1}));
  EXPECT_NEAR(arc->Sample(0.125f).rot.EulerAngles().y, 45, 0.01);
  // Looping takes off the full 0.5 s and leaves 0.125 s. Stretched to 1 s, the track is at its
  // middle after 0.5 s; stretched to 0 s, it gives its start without dividing by zero.
  EXPECT_EQ(arc->Sample(0.625f, TrackSampleType::Loop, 0).pos, Vector3({2, 1, 0}));
  EXPECT_EQ(arc->Sample(0.5f, TrackSampleType::Stretch, 1).pos, Vector3({4, 2, 0}));
  EXPECT_EQ(arc->Sample(0.5f, TrackSampleType::Stretch, 0).pos, Vector3());
}

TEST_F(Tracks, WhatCantBeReadIsLeftOut) {
  EXPECT_EQ(AnimationManager::GetAnimationData("still")->Sample(3).pos.x, 5);
  for (auto name : {"bad", "slow", "gone"}) EXPECT_FALSE(AnimationManager::GetAnimationData(name)) << name;
  EXPECT_EQ(log.Errors().size(), 3u);
}

TEST(ArenaBand, WaitsAndNarrowsPhaseByPhase) {
  // The first phase waits until 10 s and narrows until 14 s, the second waits until 19 s and
  // narrows until 29 s. At 12 s the depth is half-way from 30 to 10, at 24 s half-way from 10 to
  // 0. During the second wait the band stays at 10 and still counts as started.
  GameInfoTeamArena info;
  info.DefSafeSize = {20, 30};
  EXPECT_FALSE(info.SafeAreaAt(99, GameListType::Ranking).started) << "without a timetable";
  info.DelayList = {10, 5};
  info.DurationList = {4, 10};
  info.SafeSizeList = {{20, 10}, {0, 0}};
  struct {
    float time, depth;
    bool started;
  } rows[] = {{0, 30, false}, {9.9f, 30, false}, {12, 20, true}, {16, 10, true}, {24, 5, true}, {99, 0, true}};
  for (auto& row : rows) {
    auto area = info.SafeAreaAt(row.time, GameListType::Ranking);
    EXPECT_FLOAT_EQ(area.size.y, row.depth);
    EXPECT_EQ(area.started, row.started) << row.time;
  }
}

}  // namespace
