#include "settings/setting_requests.h"

#include "account/me.h"
#include "analytics/records.h"
#include "protocol/req_type.h"

void OperSetAutoAim::DoOperation(bool value, Callback<void()> callback) {
  // During a match the game server must know it at once. The player server keeps it for later matches.
  bool isInMatch = GameNetUtils::GameRPC.handle() >= 0;
  if (isInMatch) GameNetUtils::GameRPC(ReqType::PLAYER_SET_AUTO_AIM, value);
  GameNetUtils::PlayerRPC(ReqType::PLAYER_SET_AUTO_AIM, value, ShowError, [=] {
    Me().AutoAim = value;
    callback();
  });
}

// `option` has a bit for each subject that the player has ticked.
void OperPlayerFeedback::DoOperation(int32_t option, const Text& feedback, Callback<void(int32_t)> callback) {
  auto req = New<DCFeedbackReq>();
  req->Option = option;
  req->Feedback = feedback;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_FEEDBACK, req, callback);
}
