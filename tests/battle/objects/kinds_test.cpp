/*
 * Checks the client's battle objects in an arena without a server, kind by kind. Most tests add an
 * entity, let the arena build its object, then call the object or change the entity and look at
 * nodes, renderers and events. Time moves only through Step and Wait, so effects, delayed
 * destruction and movement need one of them before they can be checked. Remove works by entity id,
 * and lastId names the object added last, so a test that uses it must not add another in between.
 */
#include "arena.h"
#include "battle/objects/fixtures.h"
#include "battle/objects/items.h"
#include "battle/objects/moving_objects.h"
#include "battle/objects/record_holders.h"
#include "battle/objects/regions.h"
#include "battle/objects/stores.h"
#include "battle/triggers/base_trigger.h"
#include "core/resouce_utils.h"
#include "engine/renderer.h"
#include "presentation/uv_animation.h"

namespace {

struct ObjectKinds : ArenaTest {
  // An entry is read from behind its first underscore: one shaped like Name_1912 gives 1912, and
  // whatever follows the digits is ignored by stoi. A line without a number there would make stoi
  // throw. Skills and weapon skins are left out, being no objects of their own.
  static std::vector<int32_t> AllClasses() {
    std::vector<int32_t> ids;
    for (auto& file : ResouceUtils::LoadLines("AssetBundles/Config/Entity/entity_list.txt"))
      if (!file.starts_with("Skill_") && !file.starts_with("WeaponSkin_"))
        ids.push_back(std::stoi(file.substr(file.find('_') + 1)));
    constexpr int32_t kServersOwn[] = {1401, 1402};  // places of monsters that no client is told of
    std::erase_if(ids, [&](int32_t id) { return std::ranges::count(kServersOwn, id) > 0; });
    return ids;
  }
  // A multiset, so that a second node of the same name that stays behind is noticed too. Below an
  // inactive node nothing is visited, even if a child is itself switched on.
  static std::multiset<std::string> ActiveNodes() {  // effects that have ended lie switched off in their pool
    std::multiset<std::string> names;
    auto walk = [&](auto& self, Node& node) -> void {
      if (!node.IsActive()) return;
      names.insert(node.name);
      for (auto* child : node.Children()) self(self, *child);
    };
    for (auto* root : World::Roots()) walk(walk, *root);
    return names;
  }
};

TEST_F(ObjectKinds, EachComesAndGoesWithoutATrace) {
  auto me = MeManager::Instance();
  // The state of the world before the first object; nodes, listeners and navigation mask must all
  // return to it at the end.
  auto nodes = ActiveNodes();
  auto listeners = [&] { return game->OnNavMaskUpdated.Count() + me->OnCharacterUpdated.Count(); };
  size_t listening = listeners();
  uint32_t navMask = game->NavMask();

  std::vector<Ref<GameEntity>> entities;
  std::set<const ClassInfo*> kinds;
  for (int32_t classId : AllClasses()) {
    SCOPED_TRACE(classId);
    // Objects stand in rows of twelve so that the picture shows them apart: number 0 is at x
    // -18.7, z 13, and number 13 is the second of the next row, at x -15.3, z 9.4.
    auto place = static_cast<float>(entities.size());
    auto object =
        Add<MyGameObject>(classId, {std::fmod(place, 12.f) * 3.4f - 18.7f, 0, 13 - std::floor(place / 12) * 3.6f});
    ASSERT_TRUE(object);
    EXPECT_EQ(object->myClassId(), classId);
    EXPECT_TRUE(object->HasStart());
    EXPECT_EQ(object->myEntity->ObjectAs<MyGameObject>().get(), object.get());
    object->PlayAppear();
    // The entity outlives its object here, which lets the end of the test ask whether it still
    // points to one.
    entities.push_back(object->myEntity);
    // The base classes are noted as well, so a class that only serves as a base counts as covered
    // by its descendants.
    for (auto* kind = &object->GetClass(); kind; kind = kind->base) kinds.insert(kind);
  }
  // A new kind of object without an entry in the entity list fails here, which keeps the sample
  // complete.
  for (auto* kind : ClassInfo::All())
    if (kind->IsKindOf(ClassOf<MyGameObject>()) && kind->name != "SkillScenario")
      EXPECT_TRUE(kinds.contains(kind)) << "no sample of " << kind->name;
  Wait(1.5);
  SavePicture("objects");

  for (auto& entity : entities) Remove(entity->Id);
  EXPECT_TRUE(GameObjectManager::Instance()->IDList().empty());
  // Long enough for delayed destruction and for closing effects to end; before that their nodes
  // would still be counted.
  Wait(5);
  EXPECT_EQ(ActiveNodes(), nodes);
  EXPECT_EQ(listeners(), listening);
  EXPECT_EQ(game->NavMask(), navMask);
  // Taken by reference, since a copy would be a second holder and make IsShared true. Nobody but
  // the list above may still hold the entity.
  for (auto& entity : entities) {
    EXPECT_FALSE(entity->GameObject) << entity->_ClassID;
    EXPECT_FALSE(entity->IsShared()) << entity->_ClassID;
  }
}

TEST_F(ObjectKinds, RemovalIsToldAtOnceAndSeenLater) {
  auto hero = AddHero();
  std::string order;
  // The address of order serves only as the key under which each listener is registered. Each
  // listener appends its word, so the string shows both the sequence and that nothing fires twice.
  GameObjectManager::Instance()->OnObjectRemoved.Add(&order, [&](MyGameObject*) { order += "unlisted "; });
  hero->OnBeforeRemove.Add(&order, [&](MyGameObject*) { order += "before "; });
  hero->OnRemove.Add(&order, [&](MyGameObject*) { order += "removed "; });
  hero->OnDestroyEvent.Add(&order, [&](MyGameObject*) { order += "destroyed"; });
  Remove(lastId);
  EXPECT_FALSE(GameObjectManager::Find(lastId));
  // Destruction has to fall between 1.8 and 2.1 seconds after the removal: the first check finds
  // it still to come, the second finds it done.
  Wait(1.8);
  EXPECT_EQ(order, "unlisted before removed ");
  Wait(0.3);
  EXPECT_EQ(order, "unlisted before removed destroyed");
}

TEST_F(ObjectKinds, TheRegistryRefusesWhatItCannotServe) {
  auto registry = GameObjectManager::Instance();
  auto crate = Add<FixtureObject>(1912);
  // Taken after the crate was added, so the later comparison shows that neither refused object
  // left a node behind.
  auto nodes = ActiveNodes();
  // An expected error is announced before the call that logs it.
  ExpectError("an object is there already");
  EXPECT_FALSE(registry->InstantiateGameObject(*crate->myEntity));

  GameEntity skin;  // whose template is a bare model
  skin._ClassID = 6700;
  ExpectError("is no object");
  EXPECT_FALSE(registry->InstantiateGameObject(skin));
  EXPECT_EQ(ActiveNodes(), nodes);

  ExpectError("移除gameobject失败: 99");
  registry->DestroyGameObject(99, true);
  EntityInfo abstract;
  abstract.EntityType = EntityType::Operate;
  ExpectError("Un supported entityType: Operate");
  EXPECT_EQ(GameObjectManager::GetObjectPath(abstract), "");
}

TEST_F(ObjectKinds, PlacedOnesServeTheirEntitiesOrGo) {
  // The two lists belong together by position: id 5 goes with A, id 7 with B. Only entity 5 is
  // ever added, so A is taken into service as its object, while B finds no entity and is removed.
  auto* scene = Make(R"({"GameObjectManager": {"myIdList": [5, 7], "myObjectList": ["A", "B"]}, "children": [
    {"use": "Bundles/Prefabs/Fixture/1912", "name": "A", "MyFixtureInfo": {"myClassId": 1912}},
    {"use": "Bundles/Prefabs/Fixture/1910", "name": "B", "MyFixtureBlockInfo": {"myClassId": 1910}}]})");
  auto entity = GameEntityManager::CreateGameEntity(1912);
  entity->Id = 5;
  game->AddEntity(entity);
  game->Apply();
  Step();
  ASSERT_EQ(scene->Children().size(), 1u);
  EXPECT_EQ(entity->ObjectAs<FixtureObject>()->node, scene->Child("A"));
  EXPECT_TRUE(entity->ObjectAs<FixtureObject>()->HasStart());
}

TEST_F(ObjectKinds, ItemsShowToWhomTheyAreMeant) {
  auto own = AddOwnHero();
  auto enemy = AddHero({}, 1);
  // Makes an item of amount 2 that comes from the given source. The player sees it if the source
  // is his own hero or an id that belongs to nobody, here 99, but not if it is an enemy.
  auto mineOf = [&](int32_t source) {
    return Add<Item, ItemEntity>(571, {}, [&](auto& mine) {
      mine.SourceInfo.Id = source;
      mine.Amount = 2;
    });
  };
  EXPECT_TRUE(mineOf(own->myEntity->Id)->Visible());
  EXPECT_TRUE(mineOf(99)->Visible());
  auto hidden = mineOf(enemy->myEntity->Id);
  EXPECT_FALSE(hidden->myRenderers[0]->IsEnabled());

  int told = 0;
  hidden->OnAmountUpdated.Add(&told, [&](IBagAmountObject*) { ++told; });
  // Three touches on an amount of 2 must leave 0, not a negative number, and tell the listeners
  // once. The touch also reveals the item to the player.
  for (int touch = 0; touch < 3; ++touch) hidden->Touch(*own);
  EXPECT_TRUE(hidden->myRenderers[0]->IsEnabled());
  EXPECT_EQ(hidden->GetAmount(), 0);
  EXPECT_EQ(told, 1);
}

TEST_F(ObjectKinds, FixturesCloseTheirAreaAndShineAgain) {
  Add<FixtureObject, FixtureBlockEntity>(1910, {}, [](auto& wall) { wall.NavMask = 37; });
  // The shift binds tighter than the &, so this tests bit 5 alone. It is set while the wall stands
  // and must be cleared with it.
  EXPECT_TRUE(game->NavMask() & 1 << 5);
  Remove(lastId);
  EXPECT_FALSE(game->NavMask() & 1 << 5);

  auto lamp = Add<FixtureFactionObject>(1912);
  // More health than the fixture can have is cut to its maximum of 600.
  lamp->SetHp(5000, {});
  EXPECT_EQ(lamp->GetHp(), 600);
  auto effects = [] { return World::FindComponents<TriggerInfo>().size(); };
  // Effects are counted over the whole world, so any that came with the lamp must have ended
  // first.
  Wait(3);
  // Playing twice must not stack a second effect. The second round shows that stopping leaves the
  // lamp able to shine again.
  for (int round = 0; round < 2; ++round) {
    lamp->PlayFactionEffect();
    size_t shining = effects();
    lamp->PlayFactionEffect();
    EXPECT_TRUE(shining > 0 && effects() == shining);
    lamp->StopFactionEffect();
    Wait(2);
    EXPECT_EQ(effects(), 0u);
  }
}

TEST_F(ObjectKinds, AToyDropsOnlyFromSomebody) {
  auto hero = AddHero({3, 0, 0});
  auto toy = Add<GameToy, GameToyEntity>(1700, {}, [&](auto& e) { e.RelativeCreateTime = game->GetRelativeTime(); });
  // The toy borrows its appear trigger as a drop trigger, so that without a source only the
  // absence of somebody to drop from can hold the drop back.
  toy->myDropTriggerPrefab = toy->myAppearTriggerPrefab;
  toy->DoAppear();
  EXPECT_FALSE(World::Find("tmpDropTarget"));
  toy->SetSource(hero.get());
  toy->DoAppear();
  // The target marks the origin, where the toy was placed, while the toy itself now starts from
  // the hero at x 3.
  EXPECT_EQ(World::Find("tmpDropTarget")->Position(), Vector3());
  EXPECT_EQ(toy->node->Position(), hero->node->Position());
}

TEST_F(ObjectKinds, TracksAreFollowedByTheServersTime) {
  // The track goes once round a circle of radius 4 in 8 seconds, clockwise from the north.
  auto at = [](const auto& object, Vector3 place) { return Vector3::Distance(object->node->Position(), place) < 0.2f; };
  auto ago = [&](int32_t ms) { return game->GetRelativeTime() - ms; };
  auto robot = Add<SweepRobotObject>(743);
  // Four seconds at speed 1.5 from track time 4 make 4 + 4 * 1.5 = 10, which is one lap of 8 and 2
  // seconds more: a quarter of the circle, due east.
  robot->RestartMove(ago(4000), 4, 1.5f);
  Step();
  EXPECT_TRUE(at(robot, {4, 0, 0}));

  auto patrol = Add<PatrolSkillObject>(740);
  struct {
    float trackTime;
    bool forward;
    float x;
  } const laps[] = {{2, true, 4}, {10, true, -4}, {2, false, -4}, {10, false, 4}};
  for (auto& lap : laps) {
    patrol->Move(ago(0), lap.trackTime, lap.forward, false);
    Step();
    EXPECT_TRUE(at(patrol, {lap.x, 0, 0})) << lap.trackTime << " " << lap.forward;
  }
  patrol->Stop();
  Wait(1);
  EXPECT_TRUE(at(patrol, {4, 0, 0}));

  auto ball = Add<BallObject>(741);
  ball->StartRoll({}, {}, ago(0), 0);
  ball->StartRoll({}, {}, ago(4100), 0);  // the first one must not take over again
  Wait(2);
  EXPECT_TRUE(Vector3::Distance(ball->node->Position(), {-14, 0, -3}) < 0.3f);

  auto zone =
      Add<ReduceRegionObject, ReduceRegionEntity>(1041, {}, [&](auto& e) { e.RelativeStartTime = ago(10'000); });
  EXPECT_NEAR(zone->node->LocalScale().x, 0.94f, 0.001f);
}

TEST_F(ObjectKinds, WhatLacksItsTrackStaysWhereItIs) {
  // The info is changed before the objects are added, so they meet the unknown track name from the
  // start. Their place, about 2.2 from the origin, is not on the circle of radius 4, so any
  // movement along it would show.
  const_cast<PatrolSkillInfo&>(*GameEntityManager::GetInfo<PatrolSkillInfo>(740)).AnimationTrackName = "none";
  const_cast<SweepRobotInfo&>(*GameEntityManager::GetInfo<SweepRobotInfo>(743)).AnimationTrackName = "none";
  for (int32_t classId : {740, 743}) {
    auto object = Add<MyGameObject>(classId, {1, 0, 2});
    Wait(0.2);
    EXPECT_EQ(object->node->Position(), (Vector3{1, 0, 2}));
  }
}

TEST_F(ObjectKinds, StandsShowGoodsAndProgress) {
  auto own = AddOwnHero();
  auto store = Add<AutoStore>(1610);
  Step();
  auto price = store->node->GetBelow<TextMesh>();
  int32_t cost = store->myStoreEntity()->GetPrice();
  EXPECT_EQ(price->text, std::to_string(cost));
  // Exactly the price is enough; one coin less must change the colour.
  own->myCharacterEntity()->SetMoney(cost);
  Color enough = price->color;
  EXPECT_TRUE(store->CanBuy());
  own->myCharacterEntity()->SetMoney(cost - 1);
  EXPECT_NE(price->color, enough);
  auto nextHero = AddOwnHero();
  nextHero->myCharacterEntity()->SetMoney(cost);
  EXPECT_EQ(price->color, enough) << "the money of the player's new hero counts";

  size_t withGoods = World::FindComponents<MyGameObject>().size();
  // No goods have this index, so ShowGoods takes the old ones away and puts nothing in their
  // place: one object fewer in the world.
  store->myStoreEntity()->GoodsIndex = 99;
  store->ShowGoods();
  Step();
  EXPECT_EQ(World::FindComponents<MyGameObject>().size(), withGoods - 1);
  EXPECT_FALSE(store->CanBuy());

  auto pad = Add<SpawnStand, WeaponSpawnCatalogEntity>(
      1511, {}, [&](auto& e) { e.RelativeSpawnTime = game->GetRelativeTime() + 2900; });
  auto progress = pad->node->GetBelow<UVAnimation>();
  EXPECT_FLOAT_EQ(progress->myOffset.x, 0.8f);
  size_t parts = pad->node->Children().size();
  pad->Spawn();
  // The second call must not put another object on the stand; one child more is expected, not two.
  pad->Spawn();
  EXPECT_EQ(pad->node->Children().size(), parts + 1);
  pad->StartWait();
  Wait(5);
  EXPECT_EQ(pad->node->Children().size(), parts);
  EXPECT_NEAR(progress->myOffset.x, 0.5f, 0.01f);
}

TEST_F(ObjectKinds, HoldersHandOutRecordsAndShapes) {
  struct {
    const char *holder, *keys;
  } const cases[] = {{R"("MyCharacterInfo": {"myPhyInfo": ".", "myWarningInfo": "."})", "phy warning_phy "},
                     {R"("MyFixtureBlockInfo": {"myPhyInfo": "."})", "rtbody_phy "},
                     {R"("MyGameToyInfo": {"myPhyInfo": "."})", "phy rtbody_phy "},
                     {R"("MyPatrolSkillInfo": {})", "rush rt_body "},
                     {R"("MyWeaponBallInfo": {"myPickPhyInfo": "."})", ""},
                     {R"("MyPlaneInfo": {"myPhyInfo": "."})", ""}};
  for (auto& [holder, keys] : cases) {
    std::string found;
    // The shape sits on the same node as the holder, which is what the path "." refers to. Doubled
    // braces are literal ones for fmt; only the last pair takes the holder.
    auto* node = Make(fmt::format(R"({{"MyPhyCircleInfo": {{}}, {}}})", holder));
    // Each key is followed by a space, so the expected strings end in one, and they also fix the
    // order in which the keys come.
    for (auto& [key, shape] : node->Get<MyEntityInfo>()->GetPhyInfoDict()) found += key + " ";
    EXPECT_EQ(found, keys) << holder;
  }

  auto* node = Make(R"({"MyStInfoDash": {"myInfo": {"StartTime": 2}}, "MyGameInfoBall": {"myHelpObjList": ["Help"]},
                        "children": [{"name": "Help"}]})");
  // The info is found through the base type MyHitInfoPhy, and the helper node named in the list
  // must be gone from the running scene.
  EXPECT_EQ(node->Get<MyHitInfoPhy>()->GetInfo()->StartTime, 2);
  EXPECT_TRUE(node->Children().empty());
}

}  // namespace
