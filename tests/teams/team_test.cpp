// The rules of seating, and when the lobby offers which game.

#include "teams/team.h"

#include "core/resouce_utils.h"
#include "core/time_manager.h"
#include "protocol/mp_serializer.h"
#include "support/client.h"
#include "teams/game_lists.h"

namespace {

// Works on a Team directly: two rows, for factions 0 and 1, with two seats each, and player 1
// named as leader before he has a seat.
struct TeamRules : ClientTest {
  Team team;
  void SetUp() override {
    ASSERT_TRUE(EnterLobby());
    team.GameType = GameListType::Private;
    team.GameClassId = 1;
    team.TeamLeaderId = 1;
    for (int32_t faction : {0, 1}) {
      auto& row = *team.RowList.emplace_back(New<TeamRow>());
      row.Faction = faction;
      row.PlayerCount = 2;
    }
  }
  // With faction -1 the team itself picks the row.
  Team::Seat Add(int32_t id, int32_t faction = -1, bool robot = false) {
    auto member = New<TeamPlayerInfo>();
    member->PlayerId = id;
    member->IsRobot = robot;
    return team.AddMember(member, faction);
  }
};

// Player 1 and robot 2 fill row 0, so player 3 gets seat 0 of row 1 and robot 4 the last seat.
// When 1 leaves, the lead skips robot 2 and goes to 3; after him just robots are left, and the
// leader's id becomes 0.
TEST_F(TeamRules, SeatsFillRowByRowAndAHumanFollowsTheLeader) {
  Add(1);
  Add(2, /*faction=*/-1, /*robot=*/true);
  auto third = Add(3);
  EXPECT_EQ(std::pair(third.row->Faction, third.index), std::pair(1, 0));
  Add(4, /*faction=*/-1, /*robot=*/true);
  EXPECT_TRUE(team.IsFull());
  EXPECT_FALSE(Add(5).row);
  team.SetAudience(true);
  EXPECT_FALSE(team.IsFull());
  team.RemoveMember(1);
  EXPECT_EQ(team.TeamLeaderId, 3);
  team.RemoveMember(3);
  EXPECT_EQ(team.TeamLeaderId, 0) << "robots don't lead";
}

TEST_F(TeamRules, ASeatThatNamesNobodyIsFree) {
  auto faulty = New<TeamRow>();
  faulty->PlayerCount = 2;
  // Seat 0 holds no record at all and seat 1 one whose player has no id. After the trip through
  // the serializer neither may count as taken.
  faulty->PlayerDict = {{0, nullptr}, {1, New<TeamPlayerInfo>()}};
  auto row = MPSerializer::Deserialize(MPSerializer::SerializeUnsafe(faulty.get())).As<TeamRow>();
  EXPECT_FALSE(row->IsFull());
  EXPECT_EQ(row->FindFreeIndex(), 0);
}

TEST_F(TeamRules, OnlySomeListsLetPlayersChangeSides) {
  Add(1, 0);
  Add(2, 1);
  team.GetRow(0)->RowComplete = true;
  EXPECT_FALSE(team.Sit(2, 0, 1));
  EXPECT_FALSE(team.Switch(1, 2));
  EXPECT_TRUE(team.Switch(2, 1));
  team.GetRow(0)->RowComplete = false;
  // The switch has put player 2 into row 0. In a Joy list seat 1 of row 1 is therefore on the
  // other side and refused, while seat 1 of his own row is allowed.
  team.GameType = GameListType::Joy;
  EXPECT_FALSE(team.Sit(2, 1, 1));
  EXPECT_TRUE(team.Sit(2, 0, 1));
}

TEST_F(TeamRules, CasualEntriesHaveTheirDaysAndEveryListHasItsRow) {
  auto& weekend = *GameEntryManager2::GetGameEntfyInfo(102);
  // 10 March 2024 is a Sunday, 13 March a Wednesday.
  EXPECT_TRUE(GameEntryManager2::IsOpen(weekend, DateTime::Of(2024, 3, 10)));
  EXPECT_FALSE(GameEntryManager2::IsOpen(weekend, DateTime::Of(2024, 3, 13)));
  float left = 0;
  EXPECT_EQ(GameEntryManager2::GetCurrentGameListType(102, left), GameListType::Joy);
  EXPECT_EQ(left, -1);
  for (int type = 0; type <= static_cast<int>(GameListType::Competition); ++type)
    EXPECT_TRUE(GameListManager::GetGameListConfig(static_cast<GameListType>(type))) << type;
}

// With turns of 1200 s, entry 0 began 1500 s ago and is 300 s into its second turn, so 900 s are
// left. Entry 1 began 900 s ago and has 300 s left. Entry 2 begins in 3000 s; counted backwards,
// its current turn ends 2400 s before the start, in 600 s.
TEST_F(TeamRules, EntriesTakeTurnsAlsoBeforeTheirStart) {
  auto since = [](int seconds) {
    return TimeManager::GetDateTime().AddMilliseconds(-1000 * seconds).ToString("yyyy-MM-dd HH:mm:ss");
  };
  Map<Text, Text> tables = {
      {"game_entry.csv", Format("int,int,string,float,string,int\nid,group_id,start_time,interval,list_type,level\n"
                                "0,1,{0},1200,Joy,1\n1,1,{1},1200,Joy,1\n2,2,{2},1200,Joy,1\n3,2,{0},0,Joy,1\n",
                                since(1500), since(900), since(-3000))},
      {"game_group.csv", "int,string\nid,games\n1,\"[10,11,12]\"\n2,\"[10,11,12]\"\n"}};
  // The loader finds a table by the file name at the end of the path. It refers to the local
  // `tables`, so the old loader must be back before the test ends.
  auto load = std::exchange(ResouceUtils::AssetLoader,
                            [&](std::string_view path) { return tables.at(Text(path.substr(path.rfind('/') + 1))); });
  // Entry 3 has an interval of 0, which is reported as an error, and the entry is left out.
  ExpectError("must be above 0");
  GameEntryManager::Init();
  GameGroupManager::Init();
  ResouceUtils::AssetLoader = load;
  EXPECT_FALSE(GameEntryManager::GetGameEntfyInfo(3));
  for (auto [entry, game, seconds] : {std::tuple(0, 10, 900), {1, 12, 300}, {2, 11, 600}}) {
    float left = 0;
    EXPECT_EQ(GameEntryManager::GetCurrentGameId(entry, left), game) << entry;
    EXPECT_NEAR(left, seconds, 1) << entry;
  }
}

}  // namespace
