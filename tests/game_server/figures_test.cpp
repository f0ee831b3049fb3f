// What a player does with his keys in a match, and what it brings him home, in numbers.

#include "battle/match/lobby_manager.h"
#include "collection/collection_requests.h"
#include "game_server/duel.h"

namespace {

constexpr int32_t kHealth = 504;  // an item that heals

struct Figures : Duel {
  void SetUp() override { ASSERT_TRUE(EnterLobby()); }
};

// The first match ends just below level 13, which begins at 2040. The second one, with the kit, leads to it.
TEST_F(Figures, OfAWonMatchWithAKitAndWithout) {
  auto order = DuelIn(1);
  order.listType = GameListType::Ranking;
  for (bool wearsKit : {false, true}) {
    if (wearsKit) OperPlayerWearWeaponKit::DoOperation(0, kHammer, Me().FindCollectionsById(kSteelHead)[0]);
    for (auto* player : {&Me(), &MeOnServer()}) {
      player->ItemDict[PlayerItemType::Medal] = 0;
      player->ItemDict[PlayerItemType::Exp] = wearsKit ? 2000 : 1960;
    }
    Wait(0.2);
    ASSERT_TRUE(EnterMatch(order));
    LineUp(kMika, 1.5f, kHammer);
    PressKey(KeyCode::K);
    Wait(0.5);
    EXPECT_EQ(Lost(*foe), wearsKit ? 660 : 600);
    LineUp(kMika, 1.5f, kHammer);
    foe->Hurt(foe->self.Hp() - 1);
    PressKey(KeyCode::K);
    ASSERT_TRUE(WaitUntil([&] { return !foe->Alive(); }, 3));

    auto before = Me().ItemDict;
    Mine().EndIn(0.1f);
    Wait(1);
    auto gained = [&](PlayerItemType item) { return Me().ItemDict.Get(item) - before.Get(item); };
    EXPECT_EQ(gained(PlayerItemType::Score), 1);
    EXPECT_EQ(gained(PlayerItemType::Exp), 40);
    // 120 points earn 18, the win 2 and good credit 2, and the pool adds three times that.
    EXPECT_EQ(gained(PlayerItemType::Key), 88);
    EXPECT_EQ(gained(PlayerItemType::Medal), 4);
    EXPECT_EQ(gained(PlayerItemType::Money), wearsKit ? 650 : 0);  // the award of the new level
    LobbyManager::ExitToLobby();
    ASSERT_TRUE(WaitForScene("NewLobby"));
    if (wearsKit) EXPECT_TRUE(WaitFor("LevelUpPanel"));
  }
}

TEST_F(Figures, OfAThrowACureAndARoll) {
  ASSERT_TRUE(EnterMatch(DuelIn(1)));
  auto here = [] { return Hero()->node->Position(); };
  LineUp(kMika, 20, kHammer);
  auto& hammer = *me->weapon;
  PressKey(KeyCode::J);
  Wait(2);
  EXPECT_NEAR(sim::Distance(GameObjectManager::Find(hammer.Id())->node->Position(), here()), 8.5f, 0.05f);

  me->Hurt(500);
  Wait(0.1);
  Mine().Spawn(kHealth, me->Pos() + Vector3{0, 0, 1});
  ASSERT_TRUE(RunTo(me->Pos() + Vector3{0, 0, 1}));
  Wait(1);
  EXPECT_EQ(Lost(*me), 400);

  LineUp(kBran, 20);
  auto rolls = [&] {
    Vector3 from = here();
    PressKey(KeyCode::U);
    Wait(0.6);
    return sim::Distance(here(), from);
  };
  EXPECT_NEAR(rolls(), 3.5f, 0.05f);
  Wait(1.6);  // He can't roll again within 2.5 s after a roll.
  EXPECT_NEAR(rolls(), 0, 0.01f);
  EXPECT_NEAR(rolls(), 3.5f, 0.05f);
}

}  // namespace
