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

void OperForceSpawnWeapon::DoOperation(int32_t classID, int32_t posIndex, Answer successCallback,
                                       Answer failedCallback) {
  auto req = New<WeaponSpawnRequest>();
  req->ClassID = classID;
  req->PosIndex = posIndex;
  GameNetUtils::GameRPC(ReqType::GAME_FORCE_SPAWN_WEAPON, req, failedCallback, successCallback);
}

static void MsgGameNoviceShowExitTip(Game& game, const GameNoviceShowExitTipMsg& msg) {
  dynamic_cast<GameTrainingNovice&>(game).ShowExitTip(msg.KillCount);
}
GAME_PUSH(GAME_NOVICE_SHOW_EXIT_TIP, MsgGameNoviceShowExitTip)
