// What the servers report of a match's course, its entities, players and counts.
//
// GAME_PUSH and PLAYER_PUSH let the function above them handle all messages of that type. Those that a function with a
// Game& handles wait until the match is applied to the scene. All others are handled at once.
// MatchScene holds the objects that show the entities; there is none while no scene of a match is loaded.

#include "model/character_entity.h"
#include "model/game.h"
#include "model/game_complete.h"
#include "model/game_entity.h"
#include "model/game_modes.h"
#include "model/game_player.h"
#include "model/match_hooks.h"
#include "model/records.h"
#include "model/scene.h"
#include "net/local_event_manager.h"
#include "net/push.h"
#include "protocol/player_text.h"
#include "protocol/records.h"

// ---- the way to its start

// The count-down to the start has begun, at a time that the message gives in ms since the match's InitTime.
static void MsgWaitCountDown(Game& game, const GameIntMsg& msg) {
  game.RelativeWaitCountTime = msg.Val;
  game.OnWaitCountdown();
}
GAME_PUSH(GAME_WAIT_COUNT_DOWN, MsgWaitCountDown)

// The count-down is broken off, as a player has lost his link. It begins anew later.
static void MsgWaitCountDownEnd(Game& game) {
  game.RelativeWaitCountTime = 0;
  game.OnWaitCountdownEnd();
}
GAME_PUSH(GAME_WAIT_COUNT_DOWN_END, MsgWaitCountDownEnd)

static void MsgGameWaitEnd(Game& game, const GameIntMsg& msg) {
  game.RelativeStartTime = msg.Val;  // The players need wait no longer: the match starts.
  game.GameStart();
}
GAME_PUSH(GAME_WAIT_END, MsgGameWaitEnd)

// ---- entities: all that come together are in the match, with their objects, before the first is applied

// Monsters are named by the key of a text, all others by players.
static void CleanNameOf(const Ref<GameEntity>& entity) {
  auto character = entity.As<CharacterEntity>();
  if (character && (character->IsPlayer || character->IsRobot))
    character->Name = PlayerText::CleanName(character->Name);
}

static void Enter(Game& game, const Ref<GameEntity>& entity) {
  CleanNameOf(entity);
  game.OnBeforeAddEntity(entity);
  game.AddEntity(entity);
  if (auto* scene = MatchScene::Current(); scene && entity->Info()) scene->InstantiateGameObject(*entity);
}

static void MsgGameEntityAppear(Game& game, const EntityAppearMsg& msg) {
  auto& entity = msg.Entity;
  if (game.HasEntity(entity->Id))
    return LogUtils::Error("MsgGameEntityAppear entity already exist, id: {}, class_id: {}", entity->Id,
                           entity->_ClassID);
  Enter(game, entity);
  entity->Apply();  // puts its state onto its object in the scene
  game.OnAddEntity(entity);
  if (entity->GameObject) entity->GameObject->PlayAppear();
}
GAME_PUSH(GAME_ENTITY_APPEAR, MsgGameEntityAppear)

static void MsgGameEntityListAppear(Game& game, const EntityListAppearMsg& msg) {
  List<Ref<GameEntity>> added;
  for (auto& entity : msg.EntityList) {
    if (!entity) continue;
    if (game.HasEntity(entity->Id)) {
      LogUtils::Error("MsgGameEntityListAppear entity already exist, id: {}, class_id: {}", entity->Id,
                      entity->_ClassID);
      continue;
    }
    Guard([&] {
      Enter(game, entity);
      added.push_back(entity);
      // Entities of a list show that they appear before they are applied; a single one does so afterwards.
      if (entity->GameObject) entity->GameObject->PlayAppear();
    });
  }
  for (auto& entity : added) {
    try {
      entity->Apply();
      game.OnAddEntity(entity);
    } catch (const std::exception& error) {
      LogUtils::Error("MsgGameEntityListAppear apply exception:{}", error.what());
    }
  }
}
GAME_PUSH(GAME_ENTITY_LIST_APPEAR, MsgGameEntityListAppear)

// Handled at once, even before the match is applied, as it fills the match.
static void MsgGameEntityAdd(const EntityListAppearMsg& msg) {
  auto& game = *MeSession::MainGame();
  for (auto& entity : msg.EntityList) {
    if (!entity) continue;
    if (game.HasEntity(entity->Id)) {
      LogUtils::Error("MsgGameEntityAdd entity already exist, id: {}", entity->Id);
      continue;
    }
    CleanNameOf(entity);
    game.AddEntity(entity);
  }
}
GAME_PUSH(GAME_ENTITY_ADD, MsgGameEntityAdd)

// Takes an entity out of the match. Its object goes with it if `immediate`, otherwise after a delay of its own.
static void Leave(Game& game, int32_t id, bool immediate) {
  game.OnRemoveEntity(id);
  if (auto* scene = MatchScene::Current()) scene->DestroyGameObject(id, immediate);
  game.RemoveEntity(id);
  game.OnAfterRemoveEntity(id);
}

static void MsgGameEntityDisappear(Game& game, const EntityDisappearMsg& msg) {
  if (game.HasEntity(msg.EntityId)) return Leave(game, msg.EntityId, msg.Immediate);
  LogUtils::Error("MsgGameEntityDisappear entity not exist, id: {}", msg.EntityId);
}
GAME_PUSH(GAME_ENTITY_DISAPPEAR, MsgGameEntityDisappear)

static void MsgEntityListDisappear(Game& game, const EntityListDisappearMsg& msg) {
  for (int32_t id : msg.IdList) {
    if (game.HasEntity(id))
      Guard([&] { Leave(game, id, msg.Immediate); });
    else
      LogUtils::Error("MsgEntityListDisappear entity not exist, id: {}", id);
  }
}
GAME_PUSH(GAME_ENTITY_LIST_DISAPPEAR, MsgEntityListDisappear)

// The server corrects the place of something that stands elsewhere there, such as a hero who has run ahead.
static void MsgFixPos(Game&, const FixPosMsg& msg) {
  if (!msg.Pos.IsFinite()) return LogUtils::Error("MsgFixPos pos is nan, id: {}", msg.EntityId);
  if (auto* object = MatchScene::Find(msg.EntityId)) object->SetPosition(msg.Pos);
}
GAME_PUSH(GAME_FIX_POS, MsgFixPos)

static void MsgFixPosRot(Game&, const FixPosRotMsg& msg) {
  if (!msg.Pos.IsFinite() || !msg.Rot.IsFinite())
    return LogUtils::Error("MsgFixPosRot pos or rot is nan, id: {}", msg.EntityId);
  auto* object = MatchScene::Find(msg.EntityId);
  if (!object) return;
  object->SetPosition(msg.Pos);
  object->SetRotation(msg.Rot);
}
GAME_PUSH(GAME_FIX_POS_ROT, MsgFixPosRot)

// ---- marks on the mini-map, in parallel lists

static void AddMark(Game& game, int32_t id, int32_t classId, const Vector3& pos) {
  if (game.GetMiniMapEnt(id))
    LogUtils::Error("a mini-map mark is there already, id: {}", id);
  else
    game.AddMiniMapEnt(id, classId, pos);
}

static void MsgMinimapAppear(Game& game, const MiniMapAppearMsg& msg) { AddMark(game, msg.Id, msg.ClassId, msg.Pos); }
GAME_PUSH(GAME_MINIMAP_APPEAR, MsgMinimapAppear)

// Entries at the same place in the three lists belong to one mark. If a list is too short, the rest is left out.
static void MsgMinimapListAppear(Game& game, const MiniMapListAppearMsg& msg) {
  for (size_t i = 0; i < std::min({msg.Id.size(), msg.ClassId.size(), msg.Pos.size()}); ++i)
    AddMark(game, msg.Id[i], msg.ClassId[i], msg.Pos[i]);
}
GAME_PUSH(GAME_MINIMAP_LIST_APPEAR, MsgMinimapListAppear)

static void MsgMinimapMove(Game& game, const MiniMapMoveMsg& msg) {
  if (auto mark = game.GetMiniMapEnt(msg.Id)) mark->Pos = msg.Pos;
}
GAME_PUSH(GAME_MINIMAP_MOVE, MsgMinimapMove)

// `Pos` has a place for each id. Marks that aren't on the map any more are passed over.
static void MsgMinimapListMove(Game& game, const MiniMapListMoveMsg& msg) {
  for (size_t i = 0; i < std::min(msg.Id.size(), msg.Pos.size()); ++i)
    if (auto mark = game.GetMiniMapEnt(msg.Id[i])) mark->Pos = msg.Pos[i];
}
GAME_PUSH(GAME_MINIMAP_LIST_MOVE, MsgMinimapListMove)

static void MsgMinimapDisappear(Game& game, const GameIntMsg& msg) { game.RemoveMiniMapEnt(msg.Val); }
GAME_PUSH(GAME_MINIMAP_DISAPPEAR, MsgMinimapDisappear)

// ---- players. Those that come and go before the match is applied count at once

static void MsgGamePlayerAdd(const PlayerListMsg& msg) {
  for (auto& player : msg.PlayerList) {
    if (!player) continue;
    player->Name = PlayerText::CleanName(player->Name);
    MeSession::Instance()->AddGamePlayer(player);
  }
}
GAME_PUSH(GAME_PLAYER_ADD, MsgGamePlayerAdd)

// Once the match has started, a player who leaves stays in the list, marked as gone: the results name him, too.
static void MsgGamePlayerRemove(const GameIntMsg& msg) {
  auto player = GamePlayerInfo::Find(msg.Val);
  if (!player) return LogUtils::Error("Game player not found, playerId: {}", msg.Val);
  if (!MeSession::MainGame()->Started) return MeSession::Instance()->RemoveGamePlayer(player);
  player->Leave = true;
  if (MeSession::MainGame()->End) {  // The result takes another link, and may have overtaken this.
    for (auto& character : GameCompleteManager::EndCharacterList)
      if (character->PlayerId == player->PlayerId) character->HasLeft = true;
  }
  MeSession::Instance()->FirePlayerLeave(player);
}
GAME_PUSH(GAME_PLAYER_REMOVE, MsgGamePlayerRemove)

// `who` begins the log line. These texts are fixed, so it isn't always the name of the handler.
static Ref<GamePlayerInfo> FindOrLog(int32_t playerId, std::string_view who) {
  auto player = GamePlayerInfo::Find(playerId);
  if (!player) LogUtils::Error("{} player not found, playerid: {}", who, playerId);
  return player;
}

// A player has lost his link to the match, or is back.
static void MsgGamePlayerGameConn(Game&, const GameIntListMsg& msg) {
  auto player = FindOrLog(msg.ValList[0], "MsgGameOnlineOffline");
  if (!player) return;
  int32_t connection = msg.ValList[1];  // -1: offline, 0: a robot, 1: online
  player->GameConn = connection;
  player->OnGameConnChanged(*player);
}
GAME_PUSH(GAME_PLAYER_GAMECONN, MsgGamePlayerGameConn)

// A player chooses a hero, before the match or during it: he begins to look (Start), tries one after another
// (MsgGameChangeCharacter), and has decided (End).
static void MsgGameChangeCharacterStart(Game&, const GameIntMsg& msg) {
  auto player = FindOrLog(msg.Val, "MsgGameChangeCharacterStart");
  if (player && !player->SelectingCharacter) {
    player->SelectingCharacter = true;
    MeSession::Instance()->OnSelectCharacterStart(player);
  }
}
GAME_PUSH(GAME_CHANGE_CHARACTER_START, MsgGameChangeCharacterStart)

static void MsgGameChangeCharacter(Game& game, const GameIntListMsg& msg) {
  auto player = FindOrLog(msg.ValList[0], "MsgGameChangeCharacter");
  if (!player) return;
  int32_t classId = msg.ValList[1];
  int32_t trialCardId = msg.ValList[2];  // of a card that lends the player a hero whom he doesn't have; 0: none
  int32_t lineUpSlot = msg.ValList[3];   // In some modes a player brings several heroes.
  player->CharacterClassId = classId;
  player->ExperienceCardId = trialCardId;
  if (auto* duel = dynamic_cast<GameSoloInTurn*>(&game)) {
    duel->AddLineUp(player->PlayerId);
    duel->SetLineUp(player->PlayerId, lineUpSlot, classId);
  }
  MeSession::Instance()->OnSelectCharacter(player, classId, trialCardId, lineUpSlot);
}
GAME_PUSH(GAME_CHANGE_CHARACTER, MsgGameChangeCharacter)

static void MsgGameChangeCharacterEnd(Game&, const GameIntMsg& msg) {
  auto player = FindOrLog(msg.Val, "MsgGameChangeCharacterEnd");
  if (!player) return;
  player->SelectingCharacter = false;
  player->SelectedCharacter = true;
  MeSession::Instance()->OnSelectCharacterEnd(player);
}
GAME_PUSH(GAME_CHANGE_CHARACTER_END, MsgGameChangeCharacterEnd)

// From this moment on, in the server's ms, the players may change their characters.
static void MsgGameChangeCharacterTime(Game& game, const GameLongMsg& msg) { game.ChangeCharacterTime = msg.Val; }
GAME_PUSH(GAME_CHANGE_CHARACTER_TIME, MsgGameChangeCharacterTime)

// ---- counts

static void UpdateGameData(Game& game, const List<Ref<GamePlayerData>>& list) {
  auto handler = game.GetPart<GamePlayerDataHandler>();
  if (!handler) return;
  for (auto& data : list)
    if (data) handler->UpdateGameData(data);
}

static void MsgGameDataAdd(Game& game, const GameDataAddMsg& msg) { UpdateGameData(game, {msg.CharacterGameData}); }
GAME_PUSH(GAME_DATA_ADD, MsgGameDataAdd)

static void MsgGameDataUpdate(Game& game, const GameDataUpdateMsg& msg) {
  UpdateGameData(game, msg.CharacterGameDataList);
}
GAME_PUSH(GAME_DATA_UPDATE, MsgGameDataUpdate)

static void MsgGameDataRemove(Game& game, const GameDataRemoveMsg& msg) {
  if (auto handler = game.GetPart<GamePlayerDataHandler>()) handler->RemoveGameData(msg.PlayerId);
}
GAME_PUSH(GAME_DATA_REMOVE, MsgGameDataRemove)

static void MsgFactionScoreUpdate(Game& game, const FactionScoreUpdateMsg& msg) {
  // The result takes another link, and may have overtaken the last point.
  if (game.End && game.IsMainGame()) GameCompleteManager::FactionScore[msg.Faction] = msg.Score;
  if (auto scores = game.GetPart<FactionScore>()) scores->UpdateFactionScore(msg.Faction, msg.Score);
}
GAME_PUSH(GAME_FACTION_SCORE_UPDATE, MsgFactionScoreUpdate)

static void MsgSetExp(Game& game, const SetExpMsg& msg) {
  auto character = game.GetEntity(msg.CharacterId).As<CharacterEntity>();
  // The text says "move", but this push only brings experience.
  if (!character) return LogUtils::Error("character not exist while move msg, id: {}", msg.CharacterId);
  character->SetExp(msg.Exp);
}
GAME_PUSH(GAME_SET_EXP, MsgSetExp)

// `To` throws if there is no such character, which is logged.
static void MsgSetMoney(Game& game, const SetMoneyMsg& msg) {
  game.GetEntity(msg.EntityId).To<CharacterEntity>().SetMoney(msg.Money);
}
GAME_PUSH(GAME_SET_MONEY, MsgSetMoney)

// A player has knocked out another one. All are told, with how many he has felled in one life and in quick succession.
static void MsgKillData(Game&, const KillDataMsg& msg) {
  if (auto events = LocalEventManager::Instance())
    events->OnKillData(msg.KillerId, msg.DeadId, msg.NoDieKillCount, msg.ComboKillCount);
}
GAME_PUSH(GAME_KILL_DATA, MsgKillData)

// The player himself had a part in knocking somebody out.
static void MsgKillContribute(Game&, const KillContributeMsg& msg) {
  if (auto events = LocalEventManager::Instance())
    events->OnKillContribute({msg.PlayerId, msg.IsKiller, msg.Hp, msg.Revenge, msg.KillBig, msg.KillCount});
}
GAME_PUSH(GAME_KILL_CONTRIBUTE, MsgKillContribute)

// ---- the end

static void MsgGameComplete(Game& game, const GameCompleteMsg& msg) { game.GameComplete(msg); }
GAME_PUSH(GAME_GAME_COMPLETE, MsgGameComplete)

// This comes from the player's own server as soon as it knows the result. The player may have left the match by then,
// or logged out.
static Ref<Game> GameOf(std::string_view handler) {
  if (!MeSession::MainPlayer()) {
    LogUtils::Error("{} while MainPlayer is null", handler);
    return nullptr;
  }
  if (!MeSession::MainGame()) LogUtils::Error("{} while MainGame is null", handler);
  return MeSession::MainGame();
}

static void MsgPlayerGameComplete(const PlayerGameCompleteMsg& msg) {
  auto match = GameOf("MsgPlayerGameComplete");
  if (!match) return;
  auto& game = *match;
  UpdateGameData(game, msg.CharacterGameDataList);  // first, as the result is made of these counts
  game.GameComplete(msg);
}
PLAYER_PUSH(PLAYER_GAME_COMPLETE, MsgPlayerGameComplete)

// The list holds the player's penalties for how he has played.
static void MsgPlayerGameEnd(const PlayerGameEndMsg& msg) {
  if (GameOf("MsgPlayerGameEnd") && !msg.PunishList.empty()) MatchHooks::Punish(msg.PunishList);
}
PLAYER_PUSH(PLAYER_GAME_END, MsgPlayerGameEnd)
