/*
 * Sends the player's requests to the player server, each with its content built here and handed to
 * PlayerRPC. A change to the own profile reaches the local record only in the reply's callback, so
 * a refused request leaves the record as it was, and the caller's callback runs last, when the new
 * value is already in place. The queries about other players change nothing here; they only pass
 * on what the server answers.
 */
#include "account/player_requests.h"

#include "account/me.h"
#include "account/player.h"
#include "core/language_manager.h"
#include "net/game_net_utils.h"
#include "net/my_event_manager.h"
#include "protocol/const.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "protocol/text_utils.h"
#include "ui/dialogs/message_dialog.h"

bool OperPlayerChangeName::CheckLength(const Text& name) {
  int errCode = TextUtils::CheckLength(name);
  if (errCode != 0) MessageDialog::Popup(LanguageManager::GetErrTextParam(errCode, {ToText(Const::NAME_MAX_LENGTH)}));
  return errCode == 0;
}

void OperPlayerChangeName::DoOperation(const Text& name, Callback<void()> callback,
                                       Callback<void(int32_t errCode)> onError) {
  auto request = New<PlayerChangeNameRequest>();
  request->Name = name;
  // Read before sending, since the reply fills in Name and an empty name is what marks the free
  // first one.
  bool isFirst = Me().Name.empty();
  GameNetUtils::PlayerRPC(ReqType::PLAYER_CHANGE_NAME, request, onError, [=] {
    auto& player = Me();
    // A player who has waited long for the reply may have asked again. The server takes a card only once for a name.
    bool isPaid = !isFirst && name != player.Name;
    // Must come after isPaid has been worked out. Set earlier, the name would equal itself and no
    // card would ever be taken.
    player.Name = name;
    // With "A" as the name and two requests for "B", the first reply takes one card; the second
    // finds "B" already there and takes none.
    if (isPaid) player.RemoveCollection(Const::PLAYER_CHANGE_NAME_CARD_ID, 1, DCSourceOperate::ChangePlayerNameCost);
    callback();
  });
}

void OperPlayerChangeIcon::DoOperation(const Text& icon, Callback<void()> callback) {
  auto request = New<PlayerChangeIconRequest>();
  request->IconName = icon;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_CHANGE_ICON, request, IgnoreError, [=] {
    Me().SetIcon(icon);
    callback();
  });
}

void OperPlayerChangeGender::DoOperation(GenderType gender, Callback<void()> callback,
                                         Callback<void(int32_t errCode)> onError) {
  auto request = New<PlayerChangeGenderRequest>();
  request->Gender = gender;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_CHANGE_GENDER, request, onError, [=] {
    Me().Gender = gender;
    callback();
  });
}

void OperPlayerChangeTitle::DoOperation(int32_t title, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_CHANGE_TITLE, title, ShowError, [=] {
    Me().Title = title;
    // Listeners hear of it once Title is set, but before the caller's own callback.
    MyEventManager::OnTitleChanged();
    callback();
  });
}

void OperPlayerGetInfo::DoOperation(const List<int32_t>& queryPlayerList, Callback<void(const Infos&)> callback) {
  auto request = New<PlayerInfoGetRequest>();
  request->IdList = queryPlayerList;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_INFO_GET, request, IgnoreError, [=](const PlayerInfoGetResponse& rep) {
    Infos infos = Empty;
    // Asked for 7, 3 and 9 when the server knows only 9 and 7, this gives 7 and 9, so positions
    // need not match those in the query.
    for (int32_t id : queryPlayerList)
      if (auto info = rep.InfoList.Get(id)) infos.push_back(info);
    callback(infos);
  });
}
void OperPlayerGetInfo::DoOperation(int32_t playerId, Callback<void(const Ref<PlayerBriefInfo>&)> callback) {
  DoOperation(List<int32_t>{playerId},
              [callback](const Infos& infos) { callback(infos.empty() ? nullptr : infos[0]); });
}

void OperPlayerGetStatus::DoOperation(const List<int32_t>& queryPlayerList,
                                      Callback<void(const PlayerInfoGetStatusResponse&)> callback) {
  auto request = New<PlayerInfoGetStatusRequest>();
  request->IdList = queryPlayerList;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_INFO_GET_STATUS, request, IgnoreError, callback);
}

void OperPlayerUpdateStatus::DoOperation(PlayerStatus status, int32_t gameClassId) {
  // The two numbers go without names, so their order counts: the status first, then the mode.
  GameNetUtils::PlayerRPC(ReqType::PLAYER_UPDATE_STATUS, List<int32_t>{static_cast<int32_t>(status), gameClassId});
}
