// What of the collection shows in the world of a match.

#include "battle/match/lobby_manager.h"
#include "battle/objects/game_object_manager.h"
#include "collection/collection_requests.h"
#include "collection/screens/character_detail.h"
#include "collection/screens/character_selector.h"
#include "engine/camera.h"
#include "engine/input.h"
#include "model/formula.h"
#include "model/weapon_entities.h"
#include "server/game/fighter.h"
#include "server/game/gear.h"
#include "server/rewards.h"
#include "support/client_match.h"

namespace {

struct CollectionInMatch : ClientMatchTest {};

TEST_F(CollectionInMatch, ATrialCardIsUsedUpButForTheCarnivals) {
  ASSERT_TRUE(EntersLobby());
  for (auto [card, hero, left] : {std::tuple(6000, 101, 0), {6500, 102, 1}}) {
    GiveQuietly(server, MeOnServer(), {{card, 1}}, DCSourceOperate::Debug);
    ASSERT_TRUE(EntersScene({.gameClassId = 8, .listType = GameListType::Joy}));
    auto& seat = *OnServer().SeatOf(Me().Id);
    EXPECT_EQ(OnServer().Choose(seat, card, 0), 0);
    OnServer().Confirm(seat);
    ASSERT_TRUE(Plays());
    EXPECT_EQ(HeroOnServer().ClassId(), hero);
    OnServer().Finish(0);
    Wait(0.5);
    for (auto* player : {&Me(), &MeOnServer()}) EXPECT_EQ(player->GetCollectionAmount(card), left) << card;
    LobbyManager::ExitToLobby();
    ASSERT_TRUE(Enters("NewLobby"));
  }
}

TEST_F(CollectionInMatch, AHeroIsTriedOutWithTheKitsThatThePlayerWears) {
  ASSERT_TRUE(EntersLobby());
  OperPlayerWearWeaponKit::DoOperation(0, 311, Me().FindCollectionsById(4001)[0]);
  CharacterDetailPanel::Open(103);
  Click("TryBtn");
  ASSERT_TRUE(Until([] { return bool(Hero()); }, 30));
  EXPECT_EQ(Hero()->myCharacterEntity()->CharacterInfo()->ClassId, 103);
  HeroOnServer().Receive(311);
  Wait(0.5);
  auto shown = TheGame().GetEntity(HeroOnServer().weapon->Id()).As<WeaponEntity>();
  EXPECT_EQ(Formula::GetWeaponKitProp(&HeroOnServer().weapon->self, PropType::AttackScale), 1000);
  EXPECT_EQ(Formula::GetWeaponKitProp(shown.get(), PropType::AttackScale), 1000);
}

TEST_F(CollectionInMatch, HeroesChangePlacesOnTheirRingAndStayOutOfTheMatch) {
  ASSERT_TRUE(EntersLobby());
  Wait(1);
  Vector3 pixel = Camera::Main()->View().WorldToScreen(World::Find("HeroBtn")->Position());
  Input::Press({pixel.x, pixel.y});
  Step();
  Input::Release();
  Wait(0.3);
  ASSERT_TRUE(Seen("ToRobotBtn"));
  auto& ring = *World::FindComponent<CharacterSelector>();
  auto tap = [&](int32_t id) {
    pixel = Camera::Main()->View().WorldToScreen(GameObjectManager::Find(id)->node->Position() + Vector3{0, 1, 0});
    Input::Press({pixel.x, pixel.y});
    Input::Release();
    Wait(2);
  };
  Vector3 front = GameObjectManager::Find(2)->node->Position();
  tap(2);
  Snap("ring");
  EXPECT_EQ(ring.GetCurrentCharacterId(), 100);
  tap(3);
  Snap("ring_turned");
  EXPECT_EQ(ring.GetCurrentCharacterId(), 101);
  EXPECT_LT(Vector3::Distance(GameObjectManager::Find(1)->node->Position(), front), 0.5f);
  Click("ToRobotBtn");
  EXPECT_EQ(Camera::Main()->node->name, "Eye");

  Click("PlayBtn");
  Click("Slot/Game1");
  Click("StartBtn");
  ASSERT_TRUE(Enters("Garden") && Plays());
}

}  // namespace
