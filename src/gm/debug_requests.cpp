#include "gm/debug_requests.h"

#include "account/me.h"
#include "battle_ui/hud/game_ui_root.h"
#include "gm/records.h"
#include "lobby/lobby_ui_root.h"
#include "model/character_entity.h"
#include "model/formula.h"
#include "model/game.h"
#include "model/records.h"
#include "net/push.h"
#include "progression/records.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"

void OperAddSpeed::DoOperation(int32_t speed) {
  auto req = New<DebugSpeedRequest>();
  req->Speed = speed;
  GameNetUtils::GameRPC(ReqType::GAME_DEBUG_ADD_SPEED, req);
}

void OperAddSpeed::Apply(CharacterEntity& hero, int32_t speed) {
  constexpr int64_t kMaxSpeed = 1'000'000'000;
  auto& base = hero.InfoPropDict;
  if (base.empty()) base = hero.CharacterInfo()->PropDict;  // As yet he has those of his table's row.
  // `speed` includes what statuses and weapons add, so the base only changes by what is missing.
  auto wanted = int64_t{Formula::GetProp(base, PropType::Speed)} + speed - hero.GetProp(PropType::Speed);
  base[PropType::Speed] = static_cast<int32_t>(std::clamp(wanted, -kMaxSpeed, kMaxSpeed));
  Formula::CALC_PROP(hero);
}

void OperDebugGameScore::DoOperation(int32_t meScore, int32_t ourScore, int32_t enemyScore, int32_t rank) {
  auto req = New<DebugGameScoreRequest>();
  req->MeScore = meScore;
  req->OurScore = ourScore;
  req->EnemyScore = enemyScore;
  req->Rank = rank;
  GameNetUtils::GameRPC(ReqType::GAME_DEBUG_CHANGE_SCORE, req);
}

void OperDebugAddRobot::DoOperation() { GameNetUtils::GameRPC(ReqType::GAME_DEBUG_ADD_ROBOT, {}); }

static void Destroy(int32_t kind) { GameNetUtils::GameRPC(ReqType::GAME_DEBUG_RANDOM_DESTROY, List<int32_t>{kind}); }
void OperDebugRandomDestroy::DestroyWeapon() { Destroy(AnyWeapon); }
void OperDebugRandomDestroy::DestroyCharacter() { Destroy(AnyCharacter); }
void OperDebugRandomDestroy::DestroyMyWeapon() { Destroy(OwnWeapon); }
void OperDebugRandomDestroy::DestroyMyCharacter() { Destroy(OwnCharacter); }

void OperDebugBattleTask::DoOperation(const List<int32_t>& ps) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_DEBUG_BATTLE_TASK, ps, ShowError, [] {});
}

// Gives the player items: `dict` has their number by their id.
void OperDebugActiveCollection::DoOperation(const Map<int32_t, int32_t>& dict) {
  auto req = New<IntDictRequest>();
  req->Dict = dict;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_DEBUG_ACTIVE_COLLECTION, req, ShowError, [](const PlayerRewardResponse& rep) {
    Me().Award(rep.CollectionList, DCSourceOperate::Debug);
    LobbyUIRoot::PopupRewardInQueue(rep.CollectionList);
  });
}

// Gives the player money and the like. The staff's own tools send the same request, so it also names a giver and a
// version.
void OperDebugAward::DoOperation(const Map<PlayerItemType, int32_t>& award) {
  auto req = New<GMAddPropRequest>();
  req->GmName = "Editor";
  req->Version = "1.0.0";
  req->AwardDict = award;
  req->NotifyClient = true;
  req->SourceOperate = DCSourceOperate::Debug;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_ADD_PROP_DEBUG, req);
}

// The server shares its colliders for debugging. The client doesn't draw them, and only says so on the screen.
static void MsgColldierInfo(Game&) {
  auto screen = GameUIRoot::Instance();
  if (!screen || !screen->myNoticeDebugText || screen->myNoticeDebugText->node->IsActiveSelf()) return;
  screen->myNoticeDebugText->text = "DEBUG SERVER PHYSICS";
  screen->myNoticeDebugText->node->SetActive(true);
}
GAME_PUSH(GAME_DEBUG_COLLIDER_INFO, MsgColldierInfo)
