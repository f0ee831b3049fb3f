// What of the collection shows in the world of a match.

#include "battle/objects/arena.h"
#include "collection/collection_requests.h"
#include "collection/screens/character_detail.h"
#include "collection/screens/character_selector.h"
#include "model/formula.h"
#include "model/weapon_entities.h"
#include "server/game/fighter.h"
#include "server/game/gear.h"
#include "support/client_match.h"

namespace {

struct CollectionInMatch : ClientMatchTest {};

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

struct CharacterRing : ArenaTest {};

TEST_F(CharacterRing, ATapMakesAllWalkASlotFurther) {
  ExpectError("MessageDialog"), ExpectError("OperPlayerChatPrivateQueryError");  // this player has no link
  MeManager::Instance()->SetGame(nullptr);
  auto player = New<Player>();
  player->CharacterClassId = 102;
  MeManager::Instance()->SetPlayer(player);
  auto& ring = *Assets::Template("Bundles/Prefabs/Stage/CharacterRing")->Copy()->Get<CharacterSelector>();
  NavMesh::SetCurrent(NavMesh::Read(NavMesh::Bake(*ring.node)));
  Wait(0.2);
  EXPECT_EQ(ring.GetCurrentCharacterId(), 102);
  auto first = GameObjectManager::Find<MyCharacter>(1), main = GameObjectManager::Find<MyCharacter>(2);
  Vector3 front = main->node->Position();
  MyEventManager::OnClickCharacter(main.get());
  EXPECT_EQ(ring.GetCurrentCharacterId(), 102);
  MyEventManager::OnClickCharacter(GameObjectManager::Find<MyCharacter>(3).get());
  Wait(3);
  EXPECT_EQ(ring.GetCurrentCharacterId(), 100);
  EXPECT_LT(Vector3::Distance(first->node->Position(), front), 0.5f);
}

}  // namespace
