#include "guides/guide_requests.h"

#include "model/game_modes.h"
#include "model/records.h"
#include "net/push.h"
#include "protocol/req_type.h"

void OperGuideAppearEnemy::DoOperation(Callback<void()> callback) {
  GameNetUtils::GameRPC(ReqType::GAME_GUIDE_ENEMY_APPEAR, New<GameRequestData>(), IgnoreError, callback);
}

void OperGuideEndGame::DoOperation(Callback<void()> callback, Callback<void()> failedCallback) {
  GameNetUtils::GameRPC(ReqType::GAME_GUIDE_END_GAME, New<GameRequestData>(), failedCallback, callback);
}

void OperGuideRecordProgress::DoOperation(GuideGameProgressType type, Callback<void()> callback) {
  GameNetUtils::GameRPC(ReqType::GAME_GUIDE_RECORD_PROGRESS, static_cast<int32_t>(type), IgnoreError, callback);
}

// Lets a weapon of this class appear at once at one of the match's places for weapons.
void OperForceSpawnWeapon::DoOperation(int32_t classID, int32_t posIndex, Answer successCallback,
                                       Answer failedCallback) {
  auto req = New<WeaponSpawnRequest>();
  req->ClassID = classID;
  req->PosIndex = posIndex;
  GameNetUtils::GameRPC(ReqType::GAME_FORCE_SPAWN_WEAPON, req, failedCallback, successCallback);
}

// Lets the server bring a thing into the training match. `drop`: it comes with a hop, as what somebody has dropped.
// `arm`: the character `sourceId` gets it into his hands.
void OperGuideSpawnEntity::DoOperation(int32_t sourceId, int32_t entityClassId, const Vector3& pos,
                                       const Quaternion& rot, bool drop, bool arm, Callback<void()> callback) {
  auto req = New<GuideSpawnEntityRequest>();
  req->SourceId = sourceId;
  req->EntityClassId = entityClassId;
  req->Pos = pos;
  req->Rot = rot;
  req->Drop = drop;
  req->Arm = arm;
  GameNetUtils::GameRPC(ReqType::GAME_GUIDE_SPAWN_ENTITY, req, IgnoreError, callback);
}

// Lets the server take a thing out of the training match. `immediate`: it doesn't vanish slowly.
void OperGuideDestroyEntity::DoOperation(int32_t entityId, bool immediate, Callback<void()> callback) {
  auto req = New<DestroyEntityRequest>();
  req->EntityId = entityId;
  req->Immediate = immediate;
  GameNetUtils::GameRPC(ReqType::GAME_GUIDE_DESTROY_ENTITY, req, IgnoreError, callback);
}

void OperGuideDriveAi::DoOperation(const Ref<DriveAiRequest>& order, Callback<void()> callback) {
  GameNetUtils::GameRPC(ReqType::GAME_GUIDE_DRIVE_AI, order, IgnoreError, callback);
}

static void MsgGameNoviceShowExitTip(Game& game, const GameNoviceShowExitTipMsg& msg) {
  dynamic_cast<GameTrainingNovice&>(game).ShowExitTip(msg.KillCount);
}
GAME_PUSH(GAME_NOVICE_SHOW_EXIT_TIP, MsgGameNoviceShowExitTip)
