/*
 * Builds a match inside the client and feeds it by calling the client's own message listeners
 * directly. Begin makes a game and hands it to MeManager; the entity and action helpers then wrap
 * their records in messages and pass them through Receive, the same door a push would take. The
 * struct holds no state: everything lies in the client's singletons, so what one call leaves there
 * the next one finds. Begin has to come before MakeAction, which reads the main game's time.
 */
#pragma once
// A match on open ground, with real objects and effects but neither HUD nor server: its user sends the pushes.

#include "battle/actions/action_kit.h"
#include "battle/objects/game_object_manager.h"
#include "battle/pch.h"
#include "battle/terrain/nav_object_manager.h"
#include "engine/template.h"
#include "model/game_entity_manager.h"
#include "model/game_manager.h"
#include "net/my_tav_network.h"
#include "protocol/msg_type.h"

struct BareMatch {
  // The configuration must be loaded; the scene stands after the next frame.
  static void LoadScene() {
    World::LoadScene("Bare", [] {
      ReadTemplate(
          Json::Parse(R"({"GameObjectManager": {}, "NavObjectManager": {"NavObjPrefab": "Walker"}, "children": [
        {"name": "Walker", "active": false, "NavObject": {}},
        {"use": "Bundles/Prefabs/Battle/Stage"}, {"use": "Bundles/Prefabs/TriggerManager"}]})"),
          "Bare")
          ->Copy();
    });
  }
  // One that began 100 s ago, with these in it.
  static void Begin(const List<Ref<GameEntity>>& entities = {}, int64_t initTime = TimeManager::GetTime() - 100'000) {
    // A default start is worked out anew at each call: with the time at 500,000 ms the game began
    // at 400,000.
    auto game = GameManager::CreateGame(1);
    game->InitTime = initTime;
    game->Started = true;
    for (auto& entity : entities) game->AddEntity(entity);
    MeManager::Instance()->SetGame(game);
    game->Apply();
  }
  static Game& MainGame() { return *MeManager::MainGame(); }

  // Calls the listener registered for this code at once, without a queue. The code must have a
  // listener by then, as the result of the lookup is used unchecked.
  template <class T>
  static void Receive(int32_t code, const Ref<T>& record) {
    (*MyTavNetwork::Instance()->GameNetwork->GetMsgListener(code))({.msgTagType = code, .data = record});
  }
  template <class T, class F>
  static Ref<T> MakeRecord(F fill) {
    auto record = New<T>();
    fill(*record);
    return record;
  }

  // ---- entities

  template <class T = GameEntity>
  static Ref<T> MakeEntity(int32_t id, int32_t classId, Vector3 pos = {}) {
    // The class id decides what is created and T only how it is seen, so the two must fit, as 100
    // and CharacterEntity do in MakeHero.
    auto entity = GameEntityManager::CreateGameEntity(classId).As<T>();
    entity->Id = id;
    entity->_Pos = pos;
    entity->_Rot = Quaternion::Identity();
    return entity;
  }
  static Ref<CharacterEntity> MakeHero(int32_t id, int32_t faction, Vector3 pos = {}) {
    auto hero = MakeEntity<CharacterEntity>(id, 100, pos);
    hero->Faction = faction;
    hero->PlayerID = id;
    hero->_Hp = 1000;
    return hero;
  }
  template <class T = MyGameObject>
  static T& AddEntity(const Ref<GameEntity>& entity) {
    Receive(MsgType::GAME_ENTITY_APPEAR, MakeRecord<EntityAppearMsg>([&](auto& msg) { msg.Entity = entity; }));
    // Relies on the listener having made the object before Receive returned.
    return *GameObjectManager::Find<T>(entity->Id);
  }
  static void RemoveEntity(int32_t id) {
    Receive(MsgType::GAME_ENTITY_DISAPPEAR, MakeRecord<EntityDisappearMsg>([=](auto& msg) {
              msg.EntityId = id;
              msg.Immediate = true;
            }));
  }
  static void PlayAs(MyCharacter* character) {
    // Null unsets both the entity and the character, so that the two stay in step.
    MeManager::Instance()->CharacterEntity = character ? character->myCharacterEntity() : nullptr;
    MeManager::Instance()->SetMyCharacter(character);
  }

  // ---- actions

  template <class T, class F>
  static Ref<T> MakeAction(int32_t cookie, F fill) {  // that starts now
    auto record = New<T>();
    record->Cookie = cookie;
    // Set before `fill` runs, so that a test can still give another start.
    record->RelativeStartTime = MainGame().GetRelativeTime();
    fill(*record);
    return record;
  }
  static void StartAction(int32_t id, const Ref<ActionEntity>& record) {
    Receive(MsgType::GAME_ACTION, MakeRecord<ActionMsg>([&](auto& msg) {
              msg.EntityId = id;
              msg.Action = record;
            }));
  }
  template <class T, class F>
  static Ref<T> StartAction(int32_t id, int32_t cookie, F fill) {
    auto record = MakeAction<T>(cookie, fill);
    StartAction(id, record);
    return record;
  }
  // With a position the action ends there.
  static void EndAction(int32_t id, int32_t cookie, bool isBreak = false, std::optional<Vector3> pos = {}) {
    Ref<ActionEndInfo> endInfo = New<ActionEndInfo>();
    if (pos) {
      endInfo = MakeRecord<PosActionEndInfo>([&](auto& info) {
        info.Pos = *pos;
        info.Rot = Quaternion::Identity();
      });
    }
    // Set only now, as a position has replaced the first record by another.
    endInfo->Cookie = cookie;
    Receive(MsgType::GAME_ACTION_END, MakeRecord<ActionEndMsg>([&](auto& msg) {
              msg.EntityId = id;
              msg.EndInfo = endInfo;
              msg.Isbreak = isBreak;
            }));
  }
};
