#include "spectating/observe_requests.h"

#include "account/me.h"
#include "battle/match/lobby_manager.h"
#include "core/date_time.h"
#include "core/illegal_words.h"
#include "core/to_number.h"
#include "model/game.h"
#include "model/records.h"
#include "net/connect_manager.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "spectating/records.h"
#include "spectating/screens/observe_items.h"
#include "ui/err_utils.h"
#include "ui/ui_hooks.h"

[[maybe_unused]] static const bool sHooks = [] {
  UiHooks::SetObserveAwardQuiet = [] { OperPlayerObserveAwardQuiet::DoOperation(/*value=*/true); };
  return true;
}();

// ---- what the session keeps of the watched match, live or recorded

// These flags mean nothing in the lobby. MsgLobbyStartGame clears them for a match in which the player fights himself.
static MeManager& BeginWatching(const Ref<LVGameInfo>& match, bool live) {
  auto& me = *MeManager::Instance();
  me.IsObserve = true;
  me.IsWatchingLive = live;
  me.IsWatchingVideo = !live;
  me.lvGameInfo = match;
  return me;
}

// Lets the camera follow that player. The viewer is shown his side as the own one.
static void WatchPlayer(int32_t playerId) {
  auto& me = *MeManager::Instance();
  me.ObservePlayerId = playerId;
  me.MeFaction = me.lvGameInfo->GetPlayerFaction(playerId);
}

static void TakeLikeCounts(const Map<int32_t, int32_t>& counts) {
  for (auto& [playerId, count] : counts) MeManager::Instance()->PlayerLikedCount[playerId] = count;
}

// `rep` is the reply to entering the match: an EnterLiveResponse or an EnterVideoResponse.
static void ApplyWatchState(MeManager& me, const auto& rep) {
  me.ObserveBulletEnabled = rep.BulletEnabled;
  me.ObserveLikes = rep.Likes;
  me.lvGameInfo->LikedCount = rep.GameLikedCount;
  TakeLikeCounts(rep.PlayerLikedCount);
}

static void NoteLike(int32_t playerId, bool isLike) {
  auto& likes = MeManager::Instance()->ObserveLikes;
  if (isLike)
    likes.push_back(playerId);
  else
    likes.Remove(playerId);
}

// Gives what handles an error. The server refuses a second like, and also the taking back of a like that isn't there.
// In both cases the viewer has what he wants already, so the screen shows that instead of an error. He can't always
// know it before: the first reply may be lost, or the match is a recording of his own, for which no server tells his
// likes.
static Callback<void(int32_t)> AcceptLikeAsItIs(int32_t toPlayerId, bool isLike, const Callback<void()>& callback) {
  return [=](int32_t errCode) {
    if (errCode != (isLike ? ErrCode::LIVE_OR_VIDEO_ALREADY_LIKE : ErrCode::LIVE_OR_VIDEO_NO_LIKE))
      return ShowError(errCode);
    NoteLike(toPlayerId, isLike);
    auto& count = MeManager::Instance()->PlayerLikedCount[toPlayerId];
    if (isLike) count = std::max(count, 1);  // at least the viewer's own; the reply doesn't tell the number
    callback();
  };
}

static void RemoveGivenVouchers(const Vouchers& dict) {
  for (auto& [id, count] : dict) Me().RemoveCollection(id, count, DCSourceOperate::LiveOrVideoAward);
}

// ---- live matches

void OperPlayerGetLiveGameList::DoOperation(int32_t op, OnGameList callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_LIVE_GAME_LIST, op, ErrUtils::ShowErrorUnlessOffline, callback);
}

void OperPlayerSearchLive::DoOperation(const List<int32_t>& req, OnGameList callback) {
  GameNetUtils::PlayerRPC(ReqType::LIVE_SEARCH, req, ShowError, callback);
}

void OperPlayerEnterLiveGame::DoOperation(const Ref<LVGameInfo>& lvGameInfo, int32_t liveObservePlayerId,
                                          Callback<void()> callback) {
  auto entered = [=, cookieBefore = MeManager::Instance()->GameCookie](const EnterLiveResponse& rep) {
    if (MeManager::Instance()->GameCookie != cookieBefore) return;      // The viewer now has a match of his own.
    if (!rep.StartGameMsg) return ShowError(ErrCode::GAME_NOT_EXISTS);  // The match has ended meanwhile.
    auto& me = BeginWatching(lvGameInfo, /*live=*/true);
    ApplyWatchState(me, rep);
    me.ObserveCount = rep.ObserveCount;
    LobbyManager::MsgStartGame(*rep.StartGameMsg);  // begins the link to the match's server
    WatchPlayer(liveObservePlayerId);
    callback();
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_ENTER_LIVE_GAME, lvGameInfo->GameId, ShowError, entered);
}

void OperPlayerEnterLiveGame::DoOperation(int32_t gameId, Callback<void()> callback) {
  OperPlayerSearchLive::SearchByGameId(gameId, [=](const LVGameInfoListResponse& rep) { EnterFirst(rep, callback); });
}

void OperPlayerEnterLiveGame::EnterFirst(const LVGameInfoListResponse& found, Callback<void()> callback) {
  if (found.GameList.empty()) return;
  // FriendList can name for each match the player whom the camera is to follow.
  auto& match = found.GameList[0];
  DoOperation(match, found.FriendList.empty() ? match->GetDefaultObservePlayerId() : found.FriendList[0], callback);
}

void OperLiveGameExitObserve::DoOperation(Callback<void()> callback) {
  auto answered = [=, cookieOfLeftMatch = MeManager::Instance()->GameCookie](int32_t errCode) {
    if (MeManager::Instance()->GameCookie != cookieOfLeftMatch) return;  // The viewer is on his way into a new match.
    // Without a link the match has ended, so there is nothing to leave.
    if (errCode != 0 && errCode != NetCore::ErrCode::ERR_UNCONNECTED) ShowError(errCode);
    ConnectManager::Instance()->EndGame();
    callback();
  };
  GameNetUtils::GameManagerRpc(ReqType::GAMA_PLAYER_EXIT, Me().Id, answered);
}

// `isLike` is false when the viewer takes his like back. The new counts come to all viewers by a push.
void OperLiveGameLike::DoOperation(int32_t toPlayerId, bool isLike, Callback<void()> callback) {
  GameNetUtils::GameRPC(ReqType::LIVE_GAME_LIKE, List<int32_t>{toPlayerId, isLike},
                        AcceptLikeAsItIs(toPlayerId, isLike, callback), [=] {
                          NoteLike(toPlayerId, isLike);
                          callback();
                        });
}

void OperLiveGameAward::DoOperation(int32_t toPlayerId, const Vouchers& dict, Callback<void()> callback) {
  auto req = New<LiveGameAwardRequest>();
  req->ToPlayerId = toPlayerId;
  req->Dict = dict;
  req->FromPlayerId = Me().Id;
  GameNetUtils::GameRPC(ReqType::LIVE_GAME_AWARD, req, ShowError, [=] {
    RemoveGivenVouchers(dict);
    callback();
  });
}

void OperLiveGameBullectMsg::DoOperation(const Text& msg, Callback<void()> callback) {
  GameNetUtils::GameRPC(ReqType::LIVE_GAME_BULLET_MSG, msg, [=](int32_t errCode, const Ref<ResponseData>& rep) {
    if (errCode != 0) ErrUtils::ShowBanWindow(errCode, rep);
    callback();
  });
}

// The match itself comes by a push of the server. OnMatchReady goes on once it is there.
void OperPlayerObserveGame::DoOperation(int32_t gameId, int32_t playerId, Callback<void()> failedCallback) {
  auto req = New<PlayerObserveGameRequest>();
  req->GameId = gameId;
  req->PlayerId = playerId;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_OBSERVE_GAME, req, failedCallback,
                          [=] { MeManager::Instance()->ObservePlayerId = playerId; });
}

// Other viewers come from an entry of the hall, which describes the match. A member of the staff has none, so it is
// made from the match itself.
void OperPlayerObserveGame::OnMatchReady() {
  auto& me = *MeManager::Instance();
  me.lvGameInfo = New<LVGameInfo>();
  me.lvGameInfo->Describe(*me.Game(), me.GamePlayerList);
  me.ObserveBulletEnabled = false;  // The server sends comments only to viewers who come from the hall.
  WatchPlayer(me.lvGameInfo->IsPlayerInGame(me.ObservePlayerId) ? me.ObservePlayerId
                                                                : me.lvGameInfo->GetDefaultObservePlayerId());
}

// The first value of GAME_OBSERVE_PLAYER.
enum ObserveTarget : int32_t { kSelf, kNextHero, kHeroOfPlayer };

void OperObservePlayer::SwitchToSelf(Callback<void()> callback) {
  GameNetUtils::GameRPC(ReqType::GAME_OBSERVE_PLAYER, List<int32_t>{kSelf}, IgnoreError, callback);
}

void OperObservePlayer::SwitchToNext(Callback<void(int32_t)> callback) {
  GameNetUtils::GameRPC(ReqType::GAME_OBSERVE_PLAYER, List<int32_t>{kNextHero}, IgnoreError,
                        [=](const IntGameResponse& rep) { callback(rep.Val); });
}

void OperObservePlayer::SwitchToId(int32_t playerId, Callback<void()> callback) {
  GameNetUtils::GameRPC(ReqType::GAME_OBSERVE_PLAYER, List<int32_t>{kHeroOfPlayer, playerId}, IgnoreError, callback);
}

// ---- settings

void OperPlayerRefuseObserve::DoOperation(bool value, Callback<void()> callback,
                                          Callback<void(int32_t)> errorCallback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_REFUSE_OBSERVE, value, errorCallback, [=] {
    Me().RefuseObserve = value;
    callback();
  });
}

void OperPlayerObserveAwardQuiet::DoOperation(bool value, Callback<void()> callback,
                                              Callback<void(int32_t)> errorCallback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_OBSERVE_AWARD_QUIET, value, errorCallback, [=] {
    Me().ObserveAwardQuiet = value;
    callback();
  });
}

// ---- recorded matches

void OperPlayerVideoGetList::DoOperation(int32_t op, OnGameList callback) {
  GameNetUtils::PlayerRPC(ReqType::VIDEO_GET_LIST, op, ErrUtils::ShowErrorUnlessOffline, callback);
}

void OperPlayerVideoGetSelf::DoOperation(OnGameList callback) {
  GameNetUtils::PlayerRPC(ReqType::VIDEO_GET_SELF, {}, ShowError, callback);
}

void OperPlayerVideoGetCompetitionVideoByRowId::DoOperation(int64_t rowId, OnGameList callback) {
  GameNetUtils::PlayerRPC(ReqType::VIDEO_GET_COMPETITION_VIDEO_BY_ROWID, rowId, ShowError, callback);
}

void OperPlayerGetGameRecordFile::SearchByGameId(int32_t gameId, OnFound callback) {
  GameNetUtils::PlayerRPC(ReqType::VIDEO_SEARCH, gameId, ShowError, callback);
}

// Asks by the same code as SearchByGameId. The server tells the two apart by their records.
void OperPlayerGetGameRecordFile::SearchByTime(int64_t time1, int64_t time2, int32_t page, OnFound callback) {
  auto req = New<LongArrayRequest>();
  req->ValArray = {std::min(time1, time2), std::max(time1, time2), page};
  GameNetUtils::PlayerRPC(ReqType::VIDEO_SEARCH, req, ShowError, callback);
}

std::optional<int64_t> OperPlayerGetGameRecordFile::ReadHour(std::string_view text) {
  if (text.size() != 10 || text.find_first_not_of("0123456789") != text.npos) return {};
  auto number = [&](size_t begin, size_t length) { return *ToNumber<int>(text.substr(begin, length)); };
  try {
    int year = number(0, 4), month = number(4, 2), day = number(6, 2), hour = number(8, 2);
    DateTime time = DateTime::Of(year, month, day, hour);
    return time.TotalMilliseconds() - time.LocalOffset();
  } catch (const std::exception&) {
    return {};  // There is no such day or hour.
  }
}

void OperPlayerEnterVideo::DoOperation(const Ref<LVGameInfo>& lvGameInfo, Callback<void()> callback) {
  auto entered = [=, cookieBefore = MeManager::Instance()->GameCookie](const EnterVideoResponse& rep) {
    if (MeManager::Instance()->GameCookie != cookieBefore) return;  // The viewer now has a match of his own.
    ApplyWatchState(BeginWatching(lvGameInfo, /*live=*/false), rep);
    WatchPlayer(lvGameInfo->GetDefaultObservePlayerId());
    callback();
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_ENTER_VIDEO, lvGameInfo->RowId, ShowError, entered);
}

// Begins to watch one of the player's own matches. The reply to entering a match would tell the viewer's likes, and
// whether comments are allowed. As the server isn't asked here, neither is shown.
void OperPlayerEnterVideo::EnterLocal(const Ref<LVGameInfo>& lvGameInfo) {
  auto& me = BeginWatching(lvGameInfo, /*live=*/false);
  me.ObserveBulletEnabled = false;
  me.ObserveLikes.clear();
  me.PlayerLikedCount.clear();
  lvGameInfo->IsLocal = true;
  WatchPlayer(lvGameInfo->GetDefaultObservePlayerId());
}

void OperPlayerEnterVideo::EnterCompetitionVideo(int64_t rowId) {
  OperPlayerVideoGetCompetitionVideoByRowId::DoOperation(rowId, [](const LVGameInfoListResponse& rep) {
    if (rep.GameList.empty()) return;  // There is no such recording any more.
    DoOperation(rep.GameList[0], [video = rep.GameList[0]] { ObserveListPanelItem::DownloadAndPlay(video); });
  });
}

void OperPlayerVideoLike::DoOperation(int64_t rowId, int32_t toPlayerId, bool isLike, Callback<void()> callback) {
  auto req = New<VideoLikeRequest>();
  req->RowId = rowId;
  req->ToPlayerId = toPlayerId;
  req->IsLike = isLike;
  GameNetUtils::PlayerRPC(ReqType::VIDEO_LIKE, req, AcceptLikeAsItIs(toPlayerId, isLike, callback),
                          [=](const IntDictResponseData& rep) {
                            NoteLike(toPlayerId, isLike);
                            TakeLikeCounts(rep.Dict);
                            callback();
                          });
}

void OperPlayerVideoAward::DoOperation(int64_t rowId, int32_t toPlayerId, const Vouchers& dict,
                                       Callback<void()> callback) {
  auto req = New<VideoAwardRequest>();
  req->RowId = rowId;
  req->ToPlayerId = toPlayerId;
  req->Dict = dict;
  GameNetUtils::PlayerRPC(ReqType::VIDEO_AWARD, req, ShowError, [=] {
    RemoveGivenVouchers(dict);
    callback();
  });
}

// A bullet message is a viewer's comment on a recorded match. His own is shown from here: only for live matches does
// the server send it to all viewers.
void OperPlayerVideoBulletMsg::DoOperation(int64_t rowId, const Text& message, int32_t time,
                                           Callback<void()> callback) {
  if (time < 0) return LogUtils::Error("OperPlayerVideoBulletMsg time < 0: {}", time);
  auto req = New<VideoBulletMsgRequest>();
  req->RowId = rowId;
  req->Msg = message;
  req->Time = time;
  GameNetUtils::PlayerRPC(ReqType::VIDEO_BULLET_MSG, req, ErrUtils::ShowBanWindow, [=] {
    if (auto game = MeManager::MainGame())
      game->OnBulletMsg(Me().Id, IllegalWordManager::FiltrateSensitiveWord(message));
    callback();
  });
}

void OperPlayerVideoGetBullets::DoOperation(int64_t rowId, int32_t start, int32_t end,
                                            Callback<void(int64_t, const List<Ref<BulletMsgInfo>>&)> callback) {
  auto req = New<VideoGetBulletsRequest>();
  req->RowId = rowId;
  req->start = start;
  req->end = end;
  GameNetUtils::PlayerRPC(ReqType::VIDEO_GET_BULLETS, req, ShowError,
                          [=](const VideoGetBulletsResponse& rep) { callback(rep.RowId, rep.List); });
}

void OperPlayerVideoDeleteSelf::DoOperation(const Text& fingerprint, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::VIDEO_DELETE_SELF, fingerprint, ShowError, callback);
}

// The servers find a match by its id and by the node and service that run it. Empty when the session doesn't know these
// any more.
static List<int32_t> GameAddress(int32_t gameId) {
  auto me = MeManager::Instance();
  if (!me || me->GameNodeId < 0 || me->GameManagerHandle < 0) return {};
  return {gameId, me->GameNodeId, me->GameManagerHandle};
}

void OperGaMaSaveGameRecord::DoOperation(int32_t gameId, Callback<void()> callback) {
  auto address = GameAddress(gameId);
  if (!address.empty()) GameNetUtils::PlayerRPC(ReqType::GAME_RECORD_SAVE, address, ShowError, callback);
}

void OperGaMaSaveGameRecordSelf::DoOperation(int32_t gameId, const Text& gameFingerprint, bool needConfirm,
                                             Callback<void()> callback) {
  auto request = New<PlayerSaveRecordRequest>();
  request->Param = GameAddress(gameId);
  if (request->Param.empty()) return;
  request->NeedConfirm = needConfirm;
  request->GameFingerprint = gameFingerprint;
  auto refused = [=](int32_t errCode) {
    // A player can keep only so many matches. He decides whether the oldest one goes.
    if (errCode != ErrCode::PLAYER_RECORD_MAX) return ShowError(errCode);
    auto replaceOldest = [=] { DoOperation(gameId, gameFingerprint, /*needConfirm=*/false, callback); };
    ConfirmDialog::Popup(LanguageManager::GetErrText(errCode), replaceOldest);
  };
  GameNetUtils::PlayerRPC(ReqType::GAME_RECORD_SAVE_SELF, request, refused, callback);
}
