#pragma once
// The requests for watching matches, live ("live game") and recorded ("video"), and for saving recordings. On an error
// a dialog tells why, and the callback isn't called, unless something else is said here. The two lists that the hall
// asks for again and again say nothing of a lost link.

#include "core/callback.h"
#include "core/containers.h"

struct BulletMsgInfo;
struct LVGameInfo;
struct LVGameInfoListResponse;
struct VideoSearchResponse;

using OnGameList = Callback<void(const LVGameInfoListResponse&)>;
using Vouchers = Map<int32_t, int32_t>;  // what a viewer gives a player: counts by item id

// ---- live matches

struct OperPlayerGetLiveGameList {
  enum Op : int32_t { Recommend, Friend, Match };
  static void DoOperation(int32_t op, OnGameList callback);
  static void GetRecommendLiveList(OnGameList callback) { DoOperation(Recommend, callback); }
  static void GetFriendLiveList(OnGameList callback) { DoOperation(Friend, callback); }
  static void GetMatchLiveList(OnGameList callback) { DoOperation(Match, callback); }
};

// Finds live matches. The two lists of all matches are for the staff, and come in pages, from 0. The one by players has
// a match once for each of them.
struct OperPlayerSearchLive {
  enum Op : int32_t { ByPlayerId, ByGameId, AllByPlayerId, AllByGameId };
  static void DoOperation(const List<int32_t>& req, OnGameList callback);
  static void SearchByPlayerId(int32_t playerId, OnGameList callback) { DoOperation({ByPlayerId, playerId}, callback); }
  static void SearchByGameId(int32_t gameId, OnGameList callback) { DoOperation({ByGameId, gameId}, callback); }
  static void ListAllByPlayerId(int32_t page, OnGameList callback) { DoOperation({AllByPlayerId, page}, callback); }
  static void ListAllByGameId(int32_t page, OnGameList callback) { DoOperation({AllByGameId, page}, callback); }
};

// Enters a match as a spectator.
struct OperPlayerEnterLiveGame {
  // `liveObservePlayerId` is the player whom the camera follows.
  static void DoOperation(const Ref<LVGameInfo>& lvGameInfo, int32_t liveObservePlayerId,
                          Callback<void()> callback = {});
  static void DoOperation(int32_t gameId, Callback<void()> callback = {});
  // Enters the first match of a list. Does nothing for an empty one.
  static void EnterFirst(const LVGameInfoListResponse& found, Callback<void()> callback = {});
};

struct OperLiveGameExitObserve {
  // Also leaves the match, and calls back, after an error. Does neither if a new match of the player's own has begun
  // meanwhile.
  static void DoOperation(Callback<void()> callback = {});
};
struct OperLiveGameLike {
  static void DoOperation(int32_t toPlayerId, bool isLike, Callback<void()> callback = {});
};
struct OperLiveGameAward {
  static void DoOperation(int32_t toPlayerId, const Vouchers& dict, Callback<void()> callback = {});
};
struct OperLiveGameBullectMsg {
  static void DoOperation(const Text& msg, Callback<void()> callback = {});  // Also calls back after an error.
};

// Lets a member of the staff watch any match. On success the server sends him into it as if he played there. Errors
// aren't shown.
struct OperPlayerObserveGame {
  static void DoOperation(int32_t gameId, int32_t playerId, Callback<void()> failedCallback = {});
  static void OnMatchReady();  // The staff member is in the match, and all its players are known.
};

// Whom the camera follows after the player's own hero has fallen: nobody else, the next hero, or that player's.
struct OperObservePlayer {
  static void SwitchToSelf(Callback<void()> callback = {});
  static void SwitchToNext(Callback<void(int32_t characterId)> callback = {});
  static void SwitchToId(int32_t playerId, Callback<void()> callback = {});
};

// ---- settings. An error isn't shown, but handed to `errorCallback`.

struct OperPlayerRefuseObserve {  // Others can't watch the player's matches.
  static void DoOperation(bool value, Callback<void()> callback = {}, Callback<void(int32_t)> errorCallback = {});
};
struct OperPlayerObserveAwardQuiet {  // The player gives vouchers without being asked whether he is sure.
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
  // Matches between two times in UTC, in any order.
  static void SearchByTime(int64_t time1, int64_t time2, int32_t page, OnFound callback);
  // Reads an hour like "2031020304" in the device's time zone. Returns its time in UTC, or nothing if there is no such
  // hour.
  static std::optional<int64_t> ReadHour(std::string_view text);
};

// Makes the session one that watches a recorded match. Its file is then to be played: see
// ObserveListPanelItem::DownloadAndPlay.
struct OperPlayerEnterVideo {
  static void DoOperation(const Ref<LVGameInfo>& lvGameInfo, Callback<void()> callback = {});
  static void EnterLocal(const Ref<LVGameInfo>& lvGameInfo);  // For the player's own matches. Asks no server.
  static void EnterCompetitionVideo(int64_t rowId);           // Also plays the file.
};
struct OperPlayerVideoLike {
  static void DoOperation(int64_t rowId, int32_t toPlayerId, bool isLike, Callback<void()> callback = {});
};
struct OperPlayerVideoAward {
  static void DoOperation(int64_t rowId, int32_t toPlayerId, const Vouchers& dict, Callback<void()> callback = {});
};
// The viewers' comments on a recorded match. Times are milliseconds since the match's start.
struct OperPlayerVideoBulletMsg {
  static void DoOperation(int64_t rowId, const Text& message, int32_t time, Callback<void()> callback = {});
};
struct OperPlayerVideoGetBullets {
  static void DoOperation(int64_t rowId, int32_t start, int32_t end,
                          Callback<void(int64_t rowId, const List<Ref<BulletMsgInfo>>&)> callback);
};
struct OperPlayerVideoDeleteSelf {
  static void DoOperation(const Text& fingerprint, Callback<void()> callback = {});
};

// Both save the player's last match, and do nothing once he has left its result screen. The first one keeps it for the
// staff, as evidence for a report.
struct OperGaMaSaveGameRecord {
  static void DoOperation(int32_t gameId, Callback<void()> callback = {});
};
// The player can save only a few matches. If he has that many, the oldest one goes; with `needConfirm` he is asked
// before.
struct OperGaMaSaveGameRecordSelf {
  static void DoOperation(int32_t gameId, const Text& gameFingerprint, bool needConfirm,
                          Callback<void()> callback = {});
};
