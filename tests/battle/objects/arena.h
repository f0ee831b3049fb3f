/*
 * Brings up a client with a small scene and a running match, so that a test can add entities by
 * hand and watch the objects made from them. SetUp runs before each test and has to get through
 * both scene loads before it makes the game. Add then takes an entity through the same stages each
 * time, and the helpers below build on it. Ids come from lastId, which starts anew with each test.
 */
#pragma once
// A match without a server: a test puts entities into it and sees what their objects do.

#include "battle/actions/action_agent.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "engine/navigation.h"
#include "engine/template.h"
#include "game_server/modes.h"
#include "model/action_entity.h"
#include "model/game.h"
#include "model/game_entity_manager.h"
#include "model/game_manager.h"
#include "support/client.h"

struct ArenaTest : ClientTest {
  Ref<Game> game;
  int32_t lastId = 0;

  void SetUp() override {
    Start();
    ASSERT_TRUE(WaitForScene("Login"));
    World::LoadScene("Arena", [] {
      Make(R"({"GameObjectManager": {}, "GameObjectShaodwManager": {}, "children": [
        {"use": "Bundles/Prefabs/TriggerManager"},
        {"tag": "MainCamera", "position": [0, 24, -26], "rotation": [45, 0, 0],
         "Camera": {"fieldOfView": 40, "background": "#8DB65B"}},
        {"rotation": [50, 35, 0], "Light": {}}]})");
    });
    ASSERT_TRUE(WaitForScene("Arena"));
    // Time has to be set before the game is made, since InitTime is reckoned back from it: the
    // match looks ten seconds old.
    TimeManager::HandleServerTime(DateTime::Now().TotalMilliseconds(), true);
    game = GameManager::CreateGame(kTeamMatch);
    game->InitTime = TimeManager::GetTime() - 10'000;
    game->Started = true;
    MeManager::Instance()->SetGame(game);
    game->Apply();
  }

  static Node* Make(std::string_view json) { return ReadTemplate(Json::Parse(json), "test")->Copy(); }

  // As the server brings it in; `fill` takes the entity as its own kind.
  template <class T, class Kind = GameEntity>
  Weak<T> Add(int32_t classId, Vector3 pos = {}, std::function<void(Kind&)> fill = {}) {
    // The first entity gets id 1, the next 2, and tests may rely on that. The defaults come before
    // fill, so fill can overrule them, even the 100 hit points. The entity joins the game before
    // its object is made, and Apply comes last, when there is an object to show its state.
    auto entity = GameEntityManager::CreateGameEntity(classId);
    entity->Id = ++lastId;
    entity->_Pos = pos;
    entity->_Rot = Quaternion::Identity();
    if (auto character = entity.As<CharacterEntity>()) character->_Hp = 100;
    if (fill) fill(entity.To<Kind>());
    game->AddEntity(entity);
    GameObjectManager::Instance()->InstantiateGameObject(*entity);
    entity->Apply();
    return GameObjectManager::Find<T>(entity->Id);
  }
  Weak<MyCharacter> AddHero(Vector3 pos = {}, int32_t faction = 0) {
    return Add<MyCharacter, CharacterEntity>(100, pos, [&](auto& hero) { hero.Faction = faction; });
  }
  Weak<MyCharacter> AddOwnHero(Vector3 pos = {}) {
    auto hero = AddHero(pos);
    MeManager::Instance()->CharacterEntity = hero->myCharacterEntity();
    MeManager::Instance()->SetMyCharacter(hero);
    return hero;
  }
  void Remove(int32_t id, bool immediate = false) {
    GameObjectManager::Instance()->DestroyGameObject(id, immediate);
    game->RemoveEntity(id);
  }
};
