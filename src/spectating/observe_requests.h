#pragma once
// Watching matches, and keeping them to be watched. The callbacks come on success only.

#include "core/callback.h"
#include "core/containers.h"

struct BulletMsgInfo;
struct LVGameInfo;
struct LVGameInfoListResponse;
struct VideoSearchResponse;

using OnGameList = Callback<void(const LVGameInfoListResponse&)>;
using Vouchers = Map<int32_t, int32_t>;  // counts by the items' ids

// ---- live matches

struct OperPlayerGetLiveGameList {
  enum Op : int32_t { Recommend, Friend, Match };
  static void DoOperation(int32_t op, OnGameList callback);
  static void GetRecommendLiveList(OnGameList callback) { DoOperation(Recommend, callback); }
  static void GetFriendLiveList(OnGameList callback) { DoOperation(Friend, callback); }
  static void GetMatchLiveList(OnGameList callback) { DoOperation(Match, callback); }
};

struct OperPlayerSearchLive {
  enum Op : int32_t { ByPlayerId, ByGameId, AllByPlayerId, AllByGameId };
  static void DoOperation(const List<int32_t>& req, OnGameList callback);
  static void SearchByPlayerId(int32_t playerId, OnGameList callback) { DoOperation({ByPlayerId, playerId}, callback); }
  static void SearchByGameId(int32_t gameId, OnGameList callback) { DoOperation({ByGameId, gameId}, callback); }
  static void ListAllByPlayerId(int32_t page, OnGameList callback) { DoOperation({AllByPlayerId, page}, callback); }
  static void ListAllByGameId(int32_t page, OnGameList callback) { DoOperation({AllByGameId, page}, callback); }
};

struct OperPlayerEnterLiveGame {
  static void DoOperation(const Ref<LVGameInfo>& lvGameInfo, int32_t liveObservePlayerId,
                          Callback<void()> callback = {});
  static void DoOperation(int32_t gameId, Callback<void()> callback = {});
  static void EnterFirst(const LVGameInfoListResponse& found, Callback<void()> callback = {});
};

struct OperLiveGameExitObserve {  // he leaves whatever the reply says
  static void DoOperation(Callback<void()> callback = {});
};
struct OperLiveGameLike {
  static void DoOperation(int32_t toPlayerId, bool isLike, Callback<void()> callback = {});
};
struct OperLiveGameAward {
  static void DoOperation(int32_t toPlayerId, const Vouchers& dict, Callback<void()> callback = {});
};
struct OperLiveGameBullectMsg {  // calls back after a refusal, too
  static void DoOperation(const Text& msg, Callback<void()> callback = {});
};

struct OperPlayerObserveGame {  // for staff; the match then comes as any other does
  static void DoOperation(int32_t gameId, int32_t playerId, Callback<void()> failedCallback = {});
  static void OnMatchReady();  // all its players are known
};

// Through whose eyes the player sees the match.
struct OperObservePlayer {
  static void SwitchToSelf(Callback<void()> callback = {});
  static void SwitchToNext(Callback<void(int32_t characterId)> callback = {});
  static void SwitchToId(int32_t id, Callback<void()> callback = {});
};

// ---- settings

struct OperPlayerRefuseObserve {
  static void DoOperation(bool value, Callback<void()> callback = {}, Callback<void(int32_t)> errorCallback = {});
};
struct OperPlayerObserveAwardQuiet {
  static void DoOperation(bool value, Callback<void()> callback = {}, Callback<void(int32_t)> errorCallback = {});
};

// ---- recorded matches

struct OperPlayerVideoGetList {
  enum Op : int32_t { Recommend, Match, Best, Competition };
  static void DoOperation(int32_t op, OnGameList callback);
  static void GetRecommendVideoList(OnGameList callback) { DoOperation(Recommend, callback); }
  static void GetMatchVideoList(OnGameList callback) { DoOperation(Match, callback); }
  static void GetBestVideoList(OnGameList callback) { DoOperation(Best, callback); }
  static void GetCompetitionVideoList(OnGameList callback) { DoOperation(Competition, callback); }
};
struct OperPlayerVideoGetSelf {
  static void DoOperation(OnGameList callback);
};
struct OperPlayerVideoGetCompetitionVideoByRowId {
  static void DoOperation(int64_t rowId, OnGameList callback);
};
struct OperPlayerGetGameRecordFile {
  using OnFound = Callback<void(const VideoSearchResponse&)>;
  static void SearchByGameId(int32_t gameId, OnFound callback);
  static void SearchByTime(int64_t time1, int64_t time2, int32_t page, OnFound callback);
};

struct OperPlayerEnterVideo {
  static void DoOperation(const Ref<LVGameInfo>& lvGameInfo, Callback<void()> callback = {});
  static void EnterLocal(const Ref<LVGameInfo>& lvGameInfo);  // one of his own, without a word to the servers
  static void EnterCompetitionVideo(int64_t rowId);           // and plays it
};
struct OperPlayerVideoLike {
  static void DoOperation(int64_t rowId, int32_t toPlayerId, bool isLike, Callback<void()> callback = {});
};
struct OperPlayerVideoAward {
  static void DoOperation(int64_t rowId, int32_t toPlayerId, const Vouchers& dict, Callback<void()> callback = {});
};
struct OperPlayerVideoBulletMsg {  // times are milliseconds into the match
  static void DoOperation(int64_t rowId, const Text& message, int32_t time, Callback<void()> callback = {});
};
struct OperPlayerVideoGetBullets {
  static void DoOperation(int64_t rowId, int32_t start, int32_t end,
                          Callback<void(int64_t rowId, const List<Ref<BulletMsgInfo>>&)> callback);
};
struct OperPlayerVideoDeleteSelf {
  static void DoOperation(const Text& fingerprint, Callback<void()> callback = {});
};

struct OperGaMaSaveGameRecord {  // as evidence for a report
  static void DoOperation(int32_t gameId, Callback<void()> callback = {});
};
// Only until its result screen is left. With `needConfirm` the player is asked before an older record has to go.
struct OperGaMaSaveGameRecordSelf {
  static void DoOperation(int32_t gameId, const Text& gameFingerprint, bool needConfirm,
                          Callback<void()> callback = {});
};
