// What the game server tells of the match's objects. The pushes that need none of them are in model/match_pushes.cpp.

#include "battle/actions/action_agent.h"
#include "battle/match/my_game.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/stores.h"
#include "battle/objects/weapon.h"
#include "model/formula.h"
#include "model/game_modes.h"
#include "net/local_event_manager.h"
#include "net/push.h"

// The next weapon has come to its stand, whose entity id the push names.
static void MsgEntitySpawn(Game&, const GameIntMsg& msg) {
  if (auto stand = GameObjectManager::Find<SpawnStand>(msg.Val)) stand->Spawn();
}
GAME_PUSH(GAME_ENTITY_SPAWN, MsgEntitySpawn)

// The stand is empty, and the time until its next weapon begins.
static void MsgEntitySpawnPrepare(Game&, const EntitySpawnPrepareMsg& msg) {
  if (auto stand = GameObjectManager::Find<SpawnStand>(msg.SpawnEntityId)) stand->StartWait();
}
GAME_PUSH(GAME_ENTITY_SPAWN_PREPARE, MsgEntitySpawnPrepare)

// Tells which character is the player's own.
static void MsgMeCharacterCreate(Game& game, const GameIntMsg& msg) {
  auto character = game.GetEntity(msg.Val).As<CharacterEntity>();
  if (!character) return LogUtils::Error("MsgMeCharacterCreate character not exist, id: {}", msg.Val);
  MeManager::Instance()->CharacterEntity = character;
  MeManager::Instance()->SetMyCharacter(character->ObjectAs<MyCharacter>().get());
}
GAME_PUSH(GAME_ME_CHARACTER_CREATE, MsgMeCharacterCreate)

// The server has seen that the player of this client did something, or that something keeps him from it. The client
// warns a player who could act and doesn't.
static void MsgGameBehaviourRecord(Game&, const BehaviourRecordMsg& msg) {
  if (auto match = MyGame::Instance()) match->PlayerBehaviourRecord(msg.PlayerId, msg.Behaviour);
}
GAME_PUSH(GAME_BEHAVIOUR_RECORD, MsgGameBehaviourRecord)

// For developers who look for faults: where the server has the characters.
static void MsgPosDict(Game&, const PosDictMsg& msg) {
  if (auto match = MyGame::Instance()) match->UpdateDebugCharacterPos(msg.PosDict, msg.RotDict);
}
GAME_PUSH(GAME_DEBUG_POS_DICT, MsgPosDict)

// The character says something, which a bubble above him shows.
static void MsgSpeek(Game&, const SpeekMsg& msg) {
  auto character = GameObjectManager::Find<MyCharacter>(msg.CharacterId);
  if (!character) return LogUtils::Error("character not exist while MsgSpeek, id: {}", msg.CharacterId);
  if (auto events = LocalEventManager::Instance()) events->OnSpeek(character->node, msg.Msg, /*seconds=*/2);
}
GAME_PUSH(GAME_SPEEK, MsgSpeek)

// For developers who look for faults: a text above the character.
static void MsgDebugTag(Game&, const DebugTagMsg& msg) {
  auto character = GameObjectManager::Find<MyCharacter>(msg.CharacterId);
  if (auto events = LocalEventManager::Instance(); events && character)
    events->OnDebugTag(character->node, msg.Tag, msg.Msg);
}
GAME_PUSH(GAME_DEBUG_TAG, MsgDebugTag)

// ---- coming back to life, and new rounds

static void PutAt(MyCharacter& character, const Vector3& pos, const Quaternion& rot) {
  if (!pos.IsFinite() || !rot.IsFinite()) return LogUtils::Error("no place for character {}", character.myEntity->Id);
  auto& agent = *character.myMoveAgent;
  agent.SetMoveEnable(false);
  agent.StopTurn();
  character.SetPosition(pos);
  character.SetRotation(rot);
  agent.SetMoveEnable(true);  // even if it was off before; also finds ground for a character who stands on none
}

// The character must be in the scene, so a missing one throws. His place and health come first, as the end of Die tells
// all listeners that he lives again.
static void MsgGameCharacterRelive(Game&, const CharacterReliveMsg& msg) {
  auto& character = *GameObjectManager::Find<MyCharacter>(msg.CharacterId);
  auto& entity = *character.myCharacterEntity();
  PutAt(character, msg.Pos, msg.Rot);
  entity.SetHp(entity.GetProp(PropType::MaxHp));
  character.myActionAgent->EndActionByType(MyActionType::Die, /*isBreak=*/true);
  character.myActionAgent->EndActionByType(MyActionType::Fall, /*isBreak=*/true);  // A fall may have killed him.
}
GAME_PUSH(GAME_CHARACTER_RELIVE, MsgGameCharacterRelive)

// For a new round the character is as at the first one, except that he keeps his weapons. If his player is offline, he
// still is, and an entrance that has begun goes on.
static void Reset(MyCharacter& character, const Vector3& pos, const Quaternion& rot) {
  using enum MyActionType;
  auto& entity = *character.myCharacterEntity();
  // CALC_PROP, and each status that ends below, may change MaxHp. They keep the share of the health, so it stays full.
  entity.SetHp(entity.GetProp(PropType::MaxHp));
  entity.SetEnegy(entity.GetProp(PropType::MaxEnegy));
  Formula::CALC_PROP(entity);
  character.myActionAgent->ClearBut({ArmWeapon, SpareWeapon, Offline, AppearAnimation});
  for (auto weapon : {character.myEquipAgent->myWeapon, character.myEquipAgent->mySpareWeapon}) {
    if (!weapon) continue;
    weapon->myActionAgent->ClearBut({WeaponArmed, WeaponSpared});
    weapon->Reset();
  }
  PutAt(character, pos, rot);
}

// A new round is about to begin. `CharacterList` holds entity ids.
static void MsgResetMatch(Game&, const ResetMatchMsg& msg) {
  for (size_t i = 0; i < msg.CharacterList.size(); ++i) {
    if (auto character = GameObjectManager::Find<MyCharacter>(msg.CharacterList[i]))
      Guard([&] { Reset(*character, msg.PosList[i], msg.RotList[i]); });
    else
      LogUtils::Error("MsgResetMatch character not exist, id: {}", msg.CharacterList[i]);
  }
}
GAME_PUSH(GAME_RESET_MATCH, MsgResetMatch)

// A round of the match begins, which the records call a match as well.
static void MsgGameStartMatch(Game& game, const GameIntMsg& msg) {
  int32_t relativeStartTime = msg.Val;  // ms since the match's initial time
  Ref(&game).To<GameTeamMatch>().StartMatch(relativeStartTime);
}
GAME_PUSH(GAME_START_MATCH, MsgGameStartMatch)

static void MsgEndMatch(Game& game, const GameMatchEndMsg& msg) { Ref(&game).To<GameTeamMatch>().EndMatch(msg.Winner); }
GAME_PUSH(GAME_END_MATCH, MsgEndMatch)
