#include "server/spectating.h"

#include "collection/collection_manager.h"
#include "guilds/records.h"
#include "model/game_info.h"
#include "progression/player_rank_manager.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "server/game/match.h"
#include "server/guilds.h"
#include "server/object_store.h"
#include "server/relations.h"
#include "server/teams.h"
#include "server/viewer_reactions.h"
#include "shop/chest_manager.h"
#include "spectating/observe_requests.h"
#include "startup/version_manager.h"

SERVICE(SpectatingService)

using sim::Filled;
using sim::Match;

// ---- the matches' place in the lists

// Whether the player lets others watch his matches. He can change that at any time, also while he plays.
static bool LetsOthersWatch(LocalServer& server, int32_t playerId) {
  auto player = server.FindPlayer(playerId);  // null for a sample player of an earlier version
  return !player || !player->RefuseObserve;
}

// Whether everybody may watch the match.
static bool IsOpen(LocalServer& server, const Match& match) {
  return !match.order.isHidden &&
         std::ranges::all_of(match.seats, [&](auto& seat) { return LetsOthersWatch(server, seat.Id()); });
}

static bool IsPublic(LiveType type) { return type != LiveType::None && type != LiveType::PrivateLive; }

// The player who stands for the match in the lists: the first one who is still there.
static const sim::Seat& MainSeatOf(const Match& match) {
  auto stillPlays = std::ranges::find(match.seats, false, &sim::Seat::hasLeft);
  return stillPlays == match.seats.end() ? match.seats.front() : *stillPlays;
}

// The reasons why one should watch the match, as a set of bits; there may be none.
static RecommendLiveTag TagsOf(const Match& match) {
  constexpr int32_t kStreak = 3;  // matches that the main player has won in a row
  using enum RecommendLiveTag;
  int32_t tags = 0;
  auto add = [&](RecommendLiveTag tag) { tags |= static_cast<int32_t>(tag); };

  int32_t newestSkin = 0;  // the highest id of a skin that is sold, as newer ones have higher ids
  for (auto& skin : CollectionManager::GetCollectionsByType(CollectionType::CharacterSkin))
    if (skin->CanBuy) newestSkin = std::max(newestSkin, skin->Id);
  int32_t rankSum = 0;
  for (auto& seat : match.seats) {
    rankSum += seat.player->Rank;
    // The class of a hero who wears a skin is that skin.
    if (newestSkin != 0 && seat.player->CharacterClassId == newestSkin) add(NewSkin);
  }
  // On average the players' ranks are in the upper half.
  if (rankSum > PlayerRankManager::MaxRank / 2 * std::ssize(match.seats)) add(Expert);
  if (MainSeatOf(match).player->GameConWinCount.Get(match.info.ClassId) >= kStreak) add(ManyWins);
  return static_cast<RecommendLiveTag>(tags);
}

static size_t CountGuilds(const Match& match) {
  Set<int32_t> guilds;
  for (auto& seat : match.seats)
    if (seat.player->GuildId > 0) guilds.Add(seat.player->GuildId);
  return guilds.size();
}

// In which list the match stands; None is in none.
static LiveType LiveTypeOf(const Match& match) {
  switch (match.order.listType) {
    case GameListType::Solo:
      return LiveType::Match;
    case GameListType::Guild:
      // Viewers want to see one guild against another.
      return CountGuilds(match) == 2 ? LiveType::Match : LiveType::None;
    case GameListType::Competition:
      return LiveType::Competition;
    case GameListType::Private:
      return LiveType::PrivateLive;
    default:
      // Viewers get neither training (no InGameRecord) nor modes that no list offers (no NormalGame).
      return match.info.NormalGame && match.info.InGameRecord ? LiveType::Recommend : LiveType::None;
  }
}

// ---- the service

GameService& SpectatingService::Games() const { return server->Get<GameService>(); }

void SpectatingService::Started() {
  // Earlier versions have saved the recorded matches in one list.
  for (auto& video : std::exchange(saved.Recorded, {})) saved.Recordings[video->RowId] = video;
  ForgetOldVideos();
  ForgetLostWishes();
  // A recording's record doesn't save its viewers' comments and likes itself.
  for (int64_t rowId : RecordingIds()) {
    auto& video = *saved.Recordings.at(rowId);
    video.BulletMsgs = saved.Echoes[video.GameId].Comments;
    video.Likes = saved.Echoes[video.GameId].Likes;
  }
  Games().OnMatchFinished.Add(this, &SpectatingService::Record);
  Games().OnPlayerLeft.Add(this, [this](int32_t playerId) { myViewers.erase(playerId); });
}

// Tells the viewers of each match when their number has changed.
void SpectatingService::Step() {
  for (auto& [gameId, toldCount] : myCounts) {
    auto* match = Games().Find(gameId);
    if (!match || toldCount == match->SpectatorCount()) continue;
    toldCount = match->SpectatorCount();
    AnnounceCounter(*match, kSpectators, toldCount);
  }
}

Ref<LVGameInfo> SpectatingService::LiveOf(const Match& match) {
  auto& live = myLives[match.game->Id];
  if (!live) live = New<LVGameInfo>();
  bool isRecorded = live->RowId != 0;
  if (isRecorded) return live;  // It stays as it was at the end of the match.
  List<Ref<GamePlayerInfo>> players;
  for (auto& seat : match.seats) players.push_back(seat.player);
  live->Describe(*match.game, players);
  // The hall counts a running match from its creation. From its start, the count would begin anew while players look at
  // it. A recording has the time of the start, as it doesn't show what came before.
  if (match.phase != Match::Phase::Over) live->GameStartTime = TimeManager::ToDateTime(match.createTime);
  live->LiveType = LiveTypeOf(match);
  live->MainPlayerId = MainSeatOf(match).Id();
  live->RecommendTag = TagsOf(match);
  return live;
}

// Those that aren't over. Also forgets what was noted of matches that the server has removed.
std::vector<Match*> SpectatingService::RunningMatches() {
  auto matches = Games().Matches();
  for (auto& [id, live] : Map(myLives)) {  // a copy, as entries are erased
    if (Games().Find(id)) continue;
    myLives.erase(id);
    myRecommended.erase(id);
    myCounts.erase(id);
  }
  std::erase_if(matches, [](auto* match) { return match->phase == Match::Phase::Over; });
  return matches;
}

void SpectatingService::StartShowMatch(const MatchOrder& order) {
  auto* last = Games().Find(myShows.Get(order.listType));
  if (!last || last->phase == Match::Phase::Over) myShows[order.listType] = Games().CreateMatch(order).game->Id;
}

Match& SpectatingService::RequireMatchWatchedBy(const Player& viewer) {
  auto* match = Games().WatchedBy(viewer.Id);
  Require(match, ErrCode::PLAYER_NOT_IN_GAME);
  return *match;
}

void SpectatingService::AddViewer(int32_t playerId, int32_t gameId) {
  myViewers[playerId] = gameId;
  myCounts[gameId] = 0;  // All viewers are now told the new number.
}

void SpectatingService::AnnounceToViewers(Match& match, int32_t msgType, const Ref<GSerializable>& msg,
                                          int32_t writerId) {
  auto& relations = server->Get<RelationService>();
  for (auto& [playerId, gameId] : myViewers) {
    if (gameId == match.game->Id && !relations.Blocks(playerId, writerId))
      match.SendTo(match.SeatOf(playerId), msgType, msg);
  }
}

void SpectatingService::AnnounceCounter(Match& match, Counter counter, int32_t value) {
  AnnounceToViewers(match, MsgType::LIVE_GAME_OBSERVE_COUNT,
                    Filled<GameIntListMsg>([&](auto& msg) { msg.ValList = {counter, value}; }));
}

void SpectatingService::Recommend(Match& match) {
  if (!match.game->Started || myRecommended.contains(match.game->Id)) return;
  myRecommended.Add(match.game->Id);
  for (auto& seat : match.seats) match.SendTo(&seat, MsgType::LIVE_GAME_BE_RECOMMENDED);
}

// ---- recording

List<int64_t> SpectatingService::RecordingIds() const {
  List<int64_t> rowIds = Empty;
  for (auto& entry : saved.Recordings) rowIds.push_back(entry.first);
  std::ranges::sort(rowIds, std::greater());  // the newest first
  return rowIds;
}

SpectatingService::Videos SpectatingService::FindVideos(const std::function<bool(const LVGameInfo&)>& fits) {
  Videos found = Empty;
  // `Get` marks a recording for the next save, so only those that fit are asked for by it.
  for (int64_t rowId : RecordingIds())
    if (fits(*saved.Recordings.Read(rowId))) found.push_back(saved.Recordings.Get(rowId));
  return found;
}

SpectatingService::Videos SpectatingService::FindListedVideos(const Player& viewer,
                                                              const std::function<bool(const LVGameInfo&)>& fits) {
  return FindVideos([&](const LVGameInfo& video) {
    bool isListed = myRecentRecordings.contains(video.GameId) || IsSavedByPlayers(video);
    return isListed && MaySee(viewer, video) && fits(video);
  });
}

LVGameInfo& SpectatingService::RequireVideo(int64_t rowId, const Player& viewer) {
  auto found = FindVideos([&](auto& video) { return video.RowId == rowId && MaySee(viewer, video); });
  Require(!found.empty(), ErrCode::VIDEO_GAME_NOT_FOUND_OR_UNLOADED);
  return *found[0];
}

bool SpectatingService::MaySee(const Player& viewer, const LVGameInfo& video) const {
  if (viewer.IsGM || video.IsPlayerInGame(viewer.Id) || video.LiveType == LiveType::Competition) return true;
  return IsPublic(video.LiveType) &&
         std::ranges::all_of(video.Players, [&](auto& entry) { return LetsOthersWatch(*server, entry.first); });
}

void SpectatingService::SaveReactions(const LVGameInfo& video) {
  saved.Echoes[video.GameId].Comments = video.BulletMsgs;
  saved.Echoes[video.GameId].Likes = video.Likes;
}

bool SpectatingService::IsSavedByPlayers(const LVGameInfo& video) const {
  return std::ranges::any_of(saved.SavedVideos, [&](auto& own) { return own.second.contains(video.Fingerprint); });
}

bool SpectatingService::IsEvidence(const LVGameInfo& video) const {
  constexpr int64_t kTimeToReview = 28 * int64_t{86'400'000};  // 28 days, in ms
  bool isFresh = LocalServer::Now() - video.GameEndTime.TotalMilliseconds() < kTimeToReview;
  return isFresh && saved.Reported.contains(video.GameId);
}

// The recording's file stands on the disk while a player has saved it, or while it is evidence for a report. Any other
// is only kept in memory, and is gone when the server ends.
void SpectatingService::UpdateFileOnDisk(const LVGameInfo& video) {
  if (IsSavedByPlayers(video) || IsEvidence(video))
    server->Storage().SaveToDisk(video.FileName);
  else
    server->Storage().RemoveFromDisk(video.FileName);
}

void SpectatingService::SetSaved(int32_t playerId, const Text& fingerprint, bool isSaved) {
  auto& own = saved.SavedVideos[playerId];
  if (isSaved)
    own.push_back(fingerprint);
  else
    own.Remove(fingerprint);
  for (auto& video : FindVideos([&](auto& it) { return it.Fingerprint == fingerprint; })) UpdateFileOnDisk(*video);
}

void SpectatingService::SaveAsEvidence(int32_t gameId) {
  saved.Reported.Add(gameId);
  for (auto& video : FindVideos([&](auto& it) { return it.GameId == gameId; })) UpdateFileOnDisk(*video);
}

// Keeps what players have saved, evidence, and the newest of the other recordings since the server was started.
void SpectatingService::ForgetOldVideos() {
  constexpr size_t kMostUnsaved = 30;
  size_t unsaved = 0;
  // RecordingIds begins with the newest.
  for (int64_t rowId : RecordingIds()) {
    auto& video = *saved.Recordings.Read(rowId);
    if (IsSavedByPlayers(video)) continue;

    // Of the others only the newest stay in the hall's lists. Evidence is kept without being listed.
    if (myRecentRecordings.contains(video.GameId)) {
      ++unsaved;
      if (unsaved > kMostUnsaved) myRecentRecordings.erase(video.GameId);
    }
    if (myRecentRecordings.contains(video.GameId) || IsEvidence(video)) continue;

    saved.Echoes.erase(video.GameId);
    server->Storage().Remove(video.FileName);
    saved.Recordings.erase(rowId);
  }
  // Reports about matches of which there is no recording, and none will come.
  for (int32_t gameId : Set<int32_t>(saved.Reported)) {  // a copy, as entries are erased
    bool isRecorded =
        std::ranges::any_of(saved.Recordings, [&](auto& entry) { return entry.second->GameId == gameId; });
    if (!isRecorded && !Games().Find(gameId)) saved.Reported.erase(gameId);
  }
}

// A player who is out early can save a match that still runs. If the server was ended before it, there is no recording,
// and none will come. The wish would then take one of the player's places for nothing.
void SpectatingService::ForgetLostWishes() {
  Set<Text> recorded;
  for (auto& entry : saved.Recordings) recorded.Add(entry.second->Fingerprint);
  List<std::pair<int32_t, Text>> lost;
  for (auto& [playerId, own] : saved.SavedVideos) {
    for (auto& fingerprint : own)
      if (!recorded.contains(fingerprint)) lost.emplace_back(playerId, fingerprint);
  }
  for (auto& [playerId, fingerprint] : lost) saved.SavedVideos.at(playerId).Remove(fingerprint);
}

// The recording keeps the comments and likes that the match got while it ran.
void SpectatingService::Record(const MatchResult& result) {
  auto& match = *Games().Find(result.gameId);
  constexpr int32_t kNoMoreComments = 0;
  AnnounceToViewers(match, MsgType::LIVE_OR_VIDEO_ENABLE_BULLET, WithValue<GameIntMsg>(kNoMoreComments));
  auto video = LiveOf(match);
  // A hidden match is in no list, so that only its players see it. A tournament's are always public.
  if (!IsOpen(*server, match) && video->LiveType != LiveType::Competition) video->LiveType = LiveType::None;
  video->RowId = ++saved.LastRowId;
  video->Version = VersionManager::GameRecordVersion;
  video->GameEndTime = DateTime::FromMilliseconds(result.endTime);
  video->FileName = result.replayName;
  video->FileSize = result.replaySize;
  saved.Recordings[video->RowId] = video;
  myRecentRecordings.Add(video->GameId);
  // While the match ran, somebody may have been reported, or a player who was out have saved it.
  if (IsEvidence(*video) || IsSavedByPlayers(*video)) UpdateFileOnDisk(*video);
  SaveReactions(*video);
  ForgetOldVideos();
}

void SetTournamentLevel(LocalServer& server, int32_t gameId, int32_t nodeLevel) {
  server.Get<SpectatingService>().saved.Echoes[gameId].NodeLevel = nodeLevel;
}

int64_t VideoRowIdOf(LocalServer& server, int32_t gameId) {
  auto found = server.Get<SpectatingService>().FindVideos([&](auto& video) { return video.GameId == gameId; });
  return found.empty() ? 0 : found[0]->RowId;
}

// ---- the lists of live matches

// `playerId` is the player for whose sake the match is listed; 0 for its first one.
static void Add(LVGameInfoListResponse& rep, SpectatingService& service, const Match& match, int32_t playerId = 0) {
  auto live = service.LiveOf(match);
  rep.GameList.push_back(live);
  rep.ObserveCountList.push_back(match.SpectatorCount());
  rep.FriendList.push_back(playerId ? playerId : live->MainPlayerId);
}

// The seats for a match between two guilds of sample players, with three of each.
static std::vector<MatchOrder::OrderedSeat> TwoGuilds(LocalServer& server) {
  constexpr int32_t kSides = 2;
  constexpr int32_t kPlayersOfSide = 3;
  List<int32_t> guilds;  // by side
  std::vector<MatchOrder::OrderedSeat> seats;
  for (auto& [id, player] : server.Players()) {
    auto guild = GuildOf(server, *player);
    if (!LocalServer::IsSamplePlayer(id) || !guild || !LocalServer::IsSamplePlayer(guild->CreatePlayerId)) continue;
    if (!guilds.contains(player->GuildId)) guilds.push_back(player->GuildId);
    auto side = static_cast<int32_t>(guilds.IndexOf(player->GuildId));
    bool hasRoom = std::ranges::count(seats, side, &MatchOrder::OrderedSeat::faction) < kPlayersOfSide;
    if (side < kSides && hasRoom) seats.push_back({id, side});
  }
  return seats;
}

// A player of the match whom the viewer follows; 0 when there is none. Real players go before sample players.
static int32_t FollowedPlayerIn(const Match& match, const RelationService& relations, const Player& viewer) {
  int32_t found = 0;
  for (auto& seat : match.seats) {
    bool isFollowed = !seat.hasLeft && relations.Follows(viewer.Id, seat.Id());
    if (isFollowed && (found == 0 || !LocalServer::IsSamplePlayer(seat.Id()))) found = seat.Id();
  }
  return found;
}

// While somebody looks at a list, robots play for it, so that there is something to watch. `wantsDuels`: it is the list
// of duels and of fights between guilds.
static void StartShowMatches(SpectatingService& service, bool wantsDuels) {
  // The class ids of what the robots play.
  constexpr int32_t kTeamFight = 1;
  constexpr int32_t kDuel = 13;
  constexpr int32_t kGuildFight = 14;
  if (wantsDuels) {
    service.StartShowMatch({.gameClassId = kDuel, .listType = GameListType::Solo});
    service.StartShowMatch({.gameClassId = kGuildFight,
                            .seats = TwoGuilds(*service.server),
                            .listType = GameListType::Guild,
                            .fillWithRobots = false});
  } else {
    // Whoever doesn't start as a newcomer follows this sample player, and so finds a match of a friend.
    constexpr int32_t kMostFollowed = LocalServer::kFirstSampleId;
    service.StartShowMatch({.gameClassId = kTeamFight, .seats = {{kMostFollowed}}});
  }
}

// The request names one of three lists of live matches: duels and guilds, those of followed players, or all others.
static auto GetLives(SpectatingService& service, RelationService& relations, Player& viewer, const IntRequest& req) {
  using Op = OperPlayerGetLiveGameList;
  StartShowMatches(service, /*wantsDuels=*/req.Val == Op::Match);

  auto rep = New<LVGameInfoListResponse>();
  for (auto* match : service.RunningMatches()) {
    auto type = service.LiveOf(*match)->LiveType;
    if (!IsOpen(*service.server, *match) || !IsPublic(type)) continue;
    if (req.Val == Op::Match) {
      if (type == LiveType::Match) Add(*rep, service, *match);
    } else if (req.Val == Op::Friend) {
      int32_t followed = FollowedPlayerIn(*match, relations, viewer);
      if (followed != 0) Add(*rep, service, *match, followed);
    } else if (type == LiveType::Recommend) {
      service.Recommend(*match);  // tells its players
      Add(*rep, service, *match);
    }
  }
  return rep;
}
ANSWER(PLAYER_GET_LIVE_GAME_LIST, GetLives)

// Finds matches by their id or by that of a player. A list by players has a match once for each of them.
static auto SearchLives(SpectatingService& service, Player& player, const IntArrayRequest& req) {
  using Op = OperPlayerSearchLive;
  constexpr int32_t kMatchesPerPage = 10;
  Require(req.ValArray.size() == 2);
  int32_t op = req.ValArray[0];
  int32_t value = req.ValArray[1];  // an id, or the number of a page when all are asked for
  // Players can only look for a match by its id, the staff for any.
  Require(value >= 0 && (player.IsGM || op == Op::ByGameId));
  bool isPaged = op == Op::AllByPlayerId || op == Op::AllByGameId;
  auto rep = New<LVGameInfoListResponse>();
  int32_t found = 0;
  auto add = [&](const Match& match, int32_t playerId) {
    if (!isPaged || found / kMatchesPerPage == value) Add(*rep, service, match, playerId);
    ++found;
  };
  for (auto* match : service.RunningMatches()) {
    bool byGame = op == Op::AllByGameId || (op == Op::ByGameId && match->game->Id == value);
    if (byGame) add(*match, /*playerId=*/0);
    for (auto& seat : match->seats) {
      bool byPlayer = op == Op::AllByPlayerId || (op == Op::ByPlayerId && seat.Id() == value);
      if (byPlayer) add(*match, seat.Id());
    }
  }
  int32_t pages = (found + kMatchesPerPage - 1) / kMatchesPerPage;
  if (isPaged) rep->ExtraDict = {{"PageIndex", std::to_string(value)}, {"TotalPage", std::to_string(pages)}};
  return rep;
}
ANSWER(LIVE_SEARCH, SearchLives)

// ---- watching one

// What is played in a private room is for those who are in it.
static bool MayWatch(const TeamService& teams, const Player& viewer, const Match& match) {
  if (viewer.IsGM || match.order.listType == GameListType::Competition) return true;
  if (match.order.listType != GameListType::Private) return IsOpen(*teams.server, match);
  auto room = teams.TeamOf(viewer.Id);
  return room && std::ranges::any_of(match.order.seats, [&](auto& seat) { return seat.teamId == room->Id; });
}

static auto EnterLive(SpectatingService& service, TeamService& teams, MailService& mails, Player& viewer,
                      const IntRequest& req) {
  auto* match = service.Games().Find(req.Val);
  Require(match && MayWatch(teams, viewer, *match), ErrCode::GAME_NOT_EXISTS);
  auto rep = WelcomeViewer<EnterLiveResponse>(*service.LiveOf(*match), viewer);
  rep->StartGameMsg = service.Games().Watch(viewer.Id, req.Val);
  rep->GameId = req.Val;
  rep->ObserveCount = match->SpectatorCount();
  service.AddViewer(viewer.Id, req.Val);
  // Who watches for the first time gets some vouchers, which he can give to the players.
  constexpr int32_t kFirstVouchers = 3;
  bool isFirstTime = service.saved.Welcomed.Add(viewer.Id);
  if (isFirstTime && !ChestManager::myVouchers.empty()) {
    mails.Send(viewer.Id, MailSender::System, "mail_watch", "mail_watch_text",
               {{ChestManager::myVouchers[0]->Id, kFirstVouchers}});
  }
  return rep;
}
ANSWER(PLAYER_ENTER_LIVE_GAME, EnterLive)

// The staff names a match by its id, or else by that of somebody who plays in it. It isn't added to the viewers, who
// are sent each other's comments and likes: its client shows these only to those who come from the hall.
static void ObserveAsStaff(LocalServer& server, SpectatingService& service, GameService& games, Player& staff,
                           const PlayerObserveGameRequest& req) {
  Require(staff.IsGM, ErrCode::GAME_OBSERVE_CHARACTER_NOT_GM);
  auto running = service.RunningMatches();
  auto hasId = [&](auto* match) { return match->game->Id == req.GameId; };
  auto hasPlayer = [&](auto* match) {
    return std::ranges::any_of(match->seats, [&](auto& seat) { return seat.Id() == req.PlayerId && !seat.hasLeft; });
  };
  auto found = std::ranges::find_if(running, hasId);
  if (found == running.end()) found = std::ranges::find_if(running, hasPlayer);
  Require(found != running.end(), ErrCode::GAME_NOT_EXISTS);
  server.PushTo(staff.Id, MsgType::LOBBY_GAME_START, games.Watch(staff.Id, (*found)->game->Id));
}
ANSWER(PLAYER_OBSERVE_GAME, ObserveAsStaff)

static void LeaveLive(GameService& games, Player& viewer) { games.StopWatching(viewer.Id); }
ANSWER(GAMA_PLAYER_EXIT, LeaveLive)

static auto LikeLive(SpectatingService& service, Player& viewer, const IntArrayRequest& req) {
  Require(req.ValArray.size() == 2);
  auto& match = service.RequireMatchWatchedBy(viewer);
  auto live = service.LiveOf(match);
  int32_t likedId = req.ValArray[0];
  bool isLike = req.ValArray[1];
  LikePlayer(*live, viewer, likedId, isLike);
  bool isRecorded = live->RowId != 0;  // The match is over, and the viewer still looks at its result.
  if (isRecorded) service.SaveReactions(*live);
  auto news = Filled<LiveGameLikeMsg>([&](auto& msg) {
    msg.FromPlayerId = viewer.Id;
    msg.FromPlayerName = viewer.Name;
    msg.ToPlayerId = likedId;
    msg.IsLike = isLike;
    msg.GameLikedCount = live->LikedCount;
    msg.PlayerLikedCount = LikeCounts(*live);
  });
  service.AnnounceToViewers(match, MsgType::LIVE_GAME_LIKE, news);
  // A like cheers the player up. The viewers' comments don't reach him, as they could tell where his rivals hide.
  bool isHeard = isLike && !service.server->Get<RelationService>().Blocks(likedId, viewer.Id);
  if (isHeard) match.SendTo(match.SeatOf(likedId), MsgType::LIVE_GAME_LIKE, news);
  service.AnnounceCounter(match, SpectatingService::kLikes, live->LikedCount);
  return New<GameResponseData>();
}
ANSWER(LIVE_GAME_LIKE, LikeLive)

static auto CommentLive(SpectatingService& service, Player& viewer, const StringRequest& req) {
  auto& match = service.RequireMatchWatchedBy(viewer);
  Require(match.phase != Match::Phase::Over, ErrCode::LIVE_OR_VIDEO_BULLET_DISABLE);
  int32_t timeInMatch = match.game->Started ? match.Now() - match.game->RelativeStartTime : 0;  // in ms
  Text text = AddComment(*service.LiveOf(match), viewer, req.Val, timeInMatch);
  service.AnnounceToViewers(match, MsgType::LIVE_GAME_BULLET_MSG, Filled<LiveGameBulletMsg>([&](auto& msg) {
                              msg.PlayerId = viewer.Id;
                              msg.Msg = text;
                            }),
                            /*writerId=*/viewer.Id);
  return New<GameResponseData>();
}
ANSWER(LIVE_GAME_BULLET_MSG, CommentLive)

// The viewer gives vouchers to a player of the match that he watches.
static auto AwardLive(SpectatingService& service, MailService& mails, Player& viewer, const LiveGameAwardRequest& req) {
  auto& match = service.RequireMatchWatchedBy(viewer);
  GiveVouchers(mails, *service.LiveOf(match), viewer, req.ToPlayerId, req.Dict);
  service.AnnounceToViewers(match, MsgType::LIVE_GAME_AWARD, Filled<LiveGameAwardMsg>([&](auto& msg) {
                              msg.FromPlayerId = viewer.Id;
                              msg.ToPlayerId = req.ToPlayerId;
                              msg.Dict = req.Dict;
                            }));
  return New<GameResponseData>();
}
ANSWER(LIVE_GAME_AWARD, AwardLive)

static void RefuseObserve(Player& player, const BoolRequest& req) { player.RefuseObserve = req.Val; }
ANSWER(PLAYER_REFUSE_OBSERVE, RefuseObserve)

static void AwardQuietly(Player& player, const BoolRequest& req) { player.ObserveAwardQuiet = req.Val; }
ANSWER(PLAYER_OBSERVE_AWARD_QUIET, AwardQuietly)
