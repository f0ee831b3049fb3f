// What falls out of broken things and appears on the map, as the settings of a game say.

#include "game_server/fixture.h"
#include "game_server/ids.h"
#include "server/game/drops.h"
#include "server/game/scenery.h"
#include "server/game/weapon_body.h"

namespace {

// Rewrites the settings of a running match and checks what the map makes of them. SetUp enters a
// duel and keeps a writable pointer to that match's own settings, so a test fills in its lists
// first and then triggers the drop or the spawning.
struct Spawning : GameServerTest {
  GameInfo* settings = nullptr;

  void SetUp() override {
    ASSERT_TRUE(EnterLobby());
    ASSERT_TRUE(EnterMatch(DuelIn(1)));
    settings = const_cast<GameInfo*>(&Mine().info);
  }
  std::vector<sim::WeaponBody*> Weapons(int32_t classId) {
    auto all = Mine().All<sim::WeaponBody>();
    std::erase_if(all, [&](auto* arm) { return arm->ClassId() != classId; });
    return all;
  }
};

TEST_F(Spawning, AsManyThingsFallOutAsTheGameSays) {
  settings->DropInfo.EntityIdList = {kBarrel};
  settings->DropInfo.DropInfoList = {{.EntityDropList = {{.EntityId = kPotLid, .MinCount = 2, .MaxCount = 4}}}};
  auto& barrel = Mine().Spawn(kBarrel, {-10, 0, 3});
  std::set<size_t> counts;
  for (int i = 0; i < 40; ++i) {
    // Lids from earlier rounds stay on the map, so only the difference counts.
    size_t before = Weapons(kPotLid).size();
    sim::SpillContent(barrel);
    counts.insert(Weapons(kPotLid).size() - before);
  }
  // Both ends of the range must turn up and nothing outside it. With equal chances, 40 rounds miss
  // a given count about once in eleven million runs.
  EXPECT_EQ(counts, (std::set<size_t>{2, 3, 4}));
}

TEST_F(Spawning, ThingsOfACatalogAppearAndFaceWhereTheGameSays) {
  constexpr Vector3 kPlace{-17, 0, 7};
  settings->SpawnList = {EntitySpawnInfo()};
  auto& spawn = settings->SpawnList[0];
  spawn.Catalog = 1;
  spawn.PosList = {kPlace};
  spawn.RotList = {Quaternion::Euler(0, 90, 0)};
  spawn.InitialAmount = 1;
  sim::StartSpawning(Mine());
  Wait(0.2);
  sim::Body* thing = nullptr;
  for (auto* body : Mine().All<sim::Body>())
    if (sim::Distance(body->Pos(), kPlace) < 0.1f) thing = body;
  ASSERT_TRUE(thing);
  // A quarter turn about y points ahead along x; 0.9 allows some 25 degrees of error.
  EXPECT_GT(Vector3::Dot(sim::Ahead(thing->Rot()), {1, 0, 0}), 0.9f);
}

}  // namespace
