#include "spectating/observe_requests.h"

#include "model/records.h"
#include "spectating/records.h"

void OperObservePlayer::SwitchToSelf(Callback<void()> callback) {
  GameNetUtils::GameRPC(ReqType::GAME_OBSERVE_PLAYER, List<int32_t>{0}, Silent, [=] { callback(); });
}

void OperObservePlayer::SwitchToNext(Callback<void(int32_t)> callback) {
  GameNetUtils::GameRPC(ReqType::GAME_OBSERVE_PLAYER, List<int32_t>{1}, Silent,
                        [=](const IntGameResponse& rep) { callback(rep.Val); });
}

void OperObservePlayer::SwitchToId(int32_t id, Callback<void()> callback) {
  GameNetUtils::GameRPC(ReqType::GAME_OBSERVE_PLAYER, List<int32_t>{2, id}, Silent, [=] { callback(); });
}

void OperGaMaSaveGameRecordSelf::DoOperation(int32_t gameId, const Text& gameFingerprint, bool needConfirm,
                                             Callback<void()> callback) {
  constexpr int32_t kAskFirst = 2135;
  auto me = MeManager::Instance();
  if (!me || me->GameNodeId < 0 || me->GameManagerHandle < 0) return;
  auto request = New<PlayerSaveRecordRequest>();
  request->Param = {gameId, me->GameNodeId, me->GameManagerHandle};
  request->NeedConfirm = needConfirm, request->GameFingerprint = gameFingerprint;
  auto refused = [=](int32_t errCode) {
    if (errCode != kAskFirst) return ShowError(errCode);
    ConfirmDialog::Popup(LanguageManager::GetErrText(errCode),
                         [=] { DoOperation(gameId, gameFingerprint, false, callback); });
  };
  GameNetUtils::PlayerRPC(ReqType::GAME_RECORD_SAVE_SELF, request, refused, [=] { callback(); });
}

void OperGaMaSaveGameRecord::DoOperation(int32_t gameId, Callback<void()> callback) {
  auto me = MeManager::Instance();
  if (!me || me->GameNodeId < 0 || me->GameManagerHandle < 0) return;
  GameNetUtils::PlayerRPC(ReqType::GAME_RECORD_SAVE, List<int32_t>{gameId, me->GameNodeId, me->GameManagerHandle},
                          ShowError, callback);
}
