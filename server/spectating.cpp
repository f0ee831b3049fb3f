// Matches to be watched, live and recorded, with their spectators' comments, likes and gifts. While somebody looks at
// the hall, robots play for him. Of the recorded matches only those that a player has saved, or that somebody has
// reported, outlast the server.

#include "server/spectating.h"

#include "collection/collection_manager.h"
#include "guilds/records.h"
#include "model/game_info.h"
#include "progression/player_rank_manager.h"
#include "server/game/match.h"
#include "server/object_store.h"
#include "server/rewards.h"
#include "server/social.h"
#include "server/teams.h"
#include "shop/chest_manager.h"
#include "spectating/observe_requests.h"
#include "spectating/records.h"
#include "startup/version_manager.h"

using sim::Filled;
using sim::Match;

static bool IsOpen(const Match& match) {
  return !match.order.isHidden &&
         std::ranges::none_of(match.seats, [](auto& seat) { return seat.player->RefuseObserve; });
}

static bool IsPublic(LiveType type) { return type != LiveType::None && type != LiveType::PrivateLive; }

// Why one should see it, if there is a reason.
static RecommendLiveTag TagOf(const Match& match) {
  constexpr int32_t kStreak = 3;
  using enum RecommendLiveTag;
  int32_t ranks = 0, newest = 0, tags = 0;
  auto add = [&](RecommendLiveTag tag) { tags |= static_cast<int32_t>(tag); };
  for (auto& look : CollectionManager::GetCollectionsByType(CollectionType::CharacterSkin))
    if (look->CanBuy) newest = std::max(newest, look->Id);
  for (auto& seat : match.seats) {
    ranks += seat.player->Rank;
    if (newest != 0 && seat.player->CharacterClassId == newest) add(NewSkin);
  }
  if (ranks > PlayerRankManager::MaxRank / 2 * std::ssize(match.seats)) add(Expert);
  if (match.seats.front().player->GameConWinCount.Get(match.info.ClassId) >= kStreak) add(ManyWins);
  return static_cast<RecommendLiveTag>(tags);
}

class SpectatingService : public Service {
 public:
  static constexpr size_t kMostVideos = 30, kMostSaved = 10, kPage = 10;
  enum Counter { kSpectators, kLikes };
  using Videos = List<Ref<LVGameInfo>>;

  struct Reactions {  // what a match's record doesn't carry itself
    List<Ref<BulletMsgInfo>> Comments;
    Map<int32_t, List<int32_t>> Likes;
    int32_t NodeLevel = -1;  // in its tournament
    DESCRIBE(Reactions, Comments, Likes, NodeLevel)
  };
  struct Saved {
    int64_t LastRowId = 0;
    Videos Recorded;                            // the newest first
    SavedMap<int32_t, List<Text>> SavedVideos;  // fingerprints by player, the oldest first
    SavedMap<int32_t, Reactions> Echoes;        // by game
    SavedSet<int32_t> Welcomed;                 // who have had their first vouchers
    Set<int32_t> Reported;                      // games whose records the staff may want to see
    DESCRIBE(Saved, LastRowId, Recorded, SavedVideos, Echoes, Welcomed, Reported)
  } saved;

  void Started() override {
    KeepOnly(0);
    for (auto& video : saved.Recorded) {
      video->BulletMsgs = saved.Echoes[video->GameId].Comments;
      video->Likes = saved.Echoes[video->GameId].Likes;
    }
    Games().OnMatchFinished.Add(this, &SpectatingService::Record);
    Games().OnPlayerLeft.Add(this, [this](int32_t playerId) { myViewers.erase(playerId); });
  }
  void Step() override {
    for (auto& [gameId, told] : myCounts)
      if (auto* match = Games().Find(gameId); match && told != match->SpectatorCount())
        TellCounter(*match, kSpectators, told = match->SpectatorCount());
  }
  GameService& Games() const { return server->Get<GameService>(); }

  // ---- live

  Ref<LVGameInfo> LiveOf(const Match& match) {
    auto& live = myLives[match.game->Id];
    if (!live) live = New<LVGameInfo>();
    if (live->RowId != 0) return live;  // it is over, and stays as it was recorded
    List<Ref<GamePlayerInfo>> players;
    for (auto& seat : match.seats) players.push_back(seat.player);
    live->Describe(*match.game, players);
    live->LiveType = TypeOf(match);
    live->MainPlayerId = players[0]->PlayerId;
    live->RecommendTag = TagOf(match);
    return live;
  }

  std::vector<Match*> Running() {
    auto matches = Games().Matches();
    for (auto& [id, live] : Map(myLives)) {
      if (!Games().Find(id)) {
        myLives.erase(id);
        myRecommended.erase(id);
        myCounts.erase(id);
      }
    }
    std::erase_if(matches, [](auto* match) { return match->phase == Match::Phase::Over; });
    return matches;
  }

  void StartShowMatch(const MatchOrder& order) {  // unless the last one of its list still runs
    auto* last = Games().Find(myShows.Get(order.listType));
    if (!last || last->phase == Match::Phase::Over) myShows[order.listType] = Games().CreateMatch(order).game->Id;
  }

  Match& WatchedBy(const Player& viewer) {
    auto* match = Games().WatchedBy(viewer.Id);
    Require(match, ErrCode::PLAYER_NOT_IN_GAME);
    return *match;
  }

  void Admit(int32_t playerId, int32_t gameId) {
    myViewers[playerId] = gameId;
    myCounts[gameId] = 0;
  }

  void AnnounceToViewers(Match& match, int32_t type, const Ref<GSerializable>& msg) {
    for (auto& [playerId, gameId] : myViewers)
      if (gameId == match.game->Id) match.SendTo(match.SeatOf(playerId), type, msg);
  }

  void TellCounter(Match& match, int32_t counter, int32_t value) {
    AnnounceToViewers(match, MsgType::LIVE_GAME_OBSERVE_COUNT,
                      Filled<GameIntListMsg>([&](auto& msg) { msg.ValList = {counter, value}; }));
  }

  void Recommend(Match& match) {  // its players hear of it once
    if (!match.game->Started || myRecommended.contains(match.game->Id)) return;
    myRecommended.Add(match.game->Id);
    for (auto& seat : match.seats) match.SendTo(&seat, MsgType::LIVE_GAME_BE_RECOMMENDED);
  }

  // ---- recorded

  Videos FindVideos(auto fits) const {
    Videos found = Empty;
    for (auto& video : saved.Recorded)
      if (fits(*video)) found.push_back(video);
    return found;
  }

  LVGameInfo& Video(int64_t rowId, const Player& viewer) const {
    auto found = FindVideos([&](auto& video) { return video.RowId == rowId && MaySee(viewer, video); });
    Require(!found.empty(), ErrCode::VIDEO_GAME_NOT_FOUND_OR_UNLOADED);
    return *found[0];
  }

  // What was hidden or played in a private room is for those who played in it.
  static bool MaySee(const Player& viewer, const LVGameInfo& video) {
    return viewer.IsGM || IsPublic(video.LiveType) || video.IsPlayerInGame(viewer.Id);
  }

  void KeepEcho(const LVGameInfo& video) {
    saved.Echoes[video.GameId].Comments = video.BulletMsgs;
    saved.Echoes[video.GameId].Likes = video.Likes;
  }

  // Whether its file outlasts the server follows from who wants it.
  void UpdateSavedFile(const LVGameInfo& video) {
    IsSaved(video) ? server->Storage().SaveToDisk(video.FileName) : server->Storage().RemoveFromDisk(video.FileName);
  }
  void SetSaved(int32_t playerId, const Text& fingerprint, bool isSaved) {
    auto& own = saved.SavedVideos[playerId];
    isSaved ? own.push_back(fingerprint) : void(own.Remove(fingerprint));
    for (auto& video : FindVideos([&](auto& it) { return it.Fingerprint == fingerprint; })) UpdateSavedFile(*video);
  }

 private:
  static LiveType TypeOf(const Match& match) {
    Set<int32_t> guilds;
    for (auto& seat : match.seats)
      if (seat.player->GuildId > 0) guilds.Add(seat.player->GuildId);
    switch (match.order.listType) {
      case GameListType::Solo:
        return LiveType::Match;
      case GameListType::Guild:
        return guilds.size() == 2 ? LiveType::Match : LiveType::None;
      case GameListType::Competition:
        return LiveType::Competition;
      case GameListType::Private:
        return LiveType::PrivateLive;
      default:
        return match.info.NormalGame && match.info.InGameRecord ? LiveType::Recommend : LiveType::None;
    }
  }

  bool IsSaved(const LVGameInfo& video) const {
    return saved.Reported.contains(video.GameId) ||
           std::ranges::any_of(saved.SavedVideos, [&](auto& own) { return own.second.contains(video.Fingerprint); });
  }

  void KeepOnly(size_t unsaved) {
    size_t count = 0;
    saved.Recorded = FindVideos([&](auto& video) {
      bool stays = IsSaved(video) || ++count <= unsaved;
      if (!stays) {
        saved.Echoes.erase(video.GameId);
        server->Storage().Remove(video.FileName);
      }
      return stays;
    });
  }

  // It keeps the comments and likes that it got while it ran.
  void Record(const MatchResult& result) {
    auto& match = *Games().Find(result.gameId);
    AnnounceToViewers(match, MsgType::LIVE_OR_VIDEO_ENABLE_BULLET, WithValue<GameIntMsg>(0));
    auto video = LiveOf(match);
    if (!IsOpen(match) && video->LiveType != LiveType::Competition) video->LiveType = LiveType::None;  // in no list
    video->RowId = ++saved.LastRowId;
    video->Version = VersionManager::GameRecordVersion;
    video->GameEndTime = DateTime::FromMilliseconds(result.endTime);
    video->FileName = result.replayName;
    video->FileSize = result.replaySize;
    saved.Recorded.insert(saved.Recorded.begin(), video);
    if (IsSaved(*video)) UpdateSavedFile(*video);
    KeepEcho(*video);
    KeepOnly(kMostVideos);
  }

  Map<int32_t, Ref<LVGameInfo>> myLives;  // by game
  Map<int32_t, int32_t> myViewers;        // the game of each
  Map<int32_t, int32_t> myCounts;         // that the viewers of each game have heard of
  Map<GameListType, int32_t> myShows;
  Set<int32_t> myRecommended;
};
SERVICE(SpectatingService)

void SetTournamentLevel(LocalServer& server, int32_t gameId, int32_t nodeLevel) {
  server.Get<SpectatingService>().saved.Echoes[gameId].NodeLevel = nodeLevel;
}

int64_t VideoRowIdOf(LocalServer& server, int32_t gameId) {
  auto found = server.Get<SpectatingService>().FindVideos([&](auto& video) { return video.GameId == gameId; });
  return found.empty() ? 0 : found[0]->RowId;
}

// ---- what a spectator may do to either kind

static Map<int32_t, int32_t> LikeCounts(const LVGameInfo& match) {
  Map<int32_t, int32_t> counts = Empty;
  for (auto& [id, player] : match.Players) counts[id] = match.Likes.Get(id).Count();
  return counts;
}

template <class Reply>
static Ref<Reply> Welcome(const LVGameInfo& match, const Player& viewer) {
  return Filled<Reply>([&](auto& rep) {
    rep.BulletEnabled = true;
    rep.GameLikedCount = match.LikedCount;
    rep.PlayerLikedCount = LikeCounts(match);
    for (auto& [id, fans] : match.Likes)
      if (fans.contains(viewer.Id)) rep.Likes.push_back(id);
  });
}

static void Like(LVGameInfo& match, const Player& viewer, int32_t toPlayerId, bool isLike) {
  Require(match.IsPlayerInGame(toPlayerId), ErrCode::LIVE_OR_VIDEO_TOPLAYER_NOT_IN_GAME);
  RequireNoError(isLike ? match.OnLike(viewer.Id, toPlayerId) : match.OnUnlike(viewer.Id, toPlayerId));
}

static Text Comment(LVGameInfo& match, const Player& viewer, const Text& text, int32_t time) {
  auto bullet = Filled<BulletMsgInfo>([&](auto& it) {
    it.PlayerId = viewer.Id;
    it.PlayerName = viewer.Name;
    it.Message = text;
    it.Time = time;
  });
  RequireNoError(match.OnBulletMsg(bullet));
  return bullet->Message;
}

// It comes to its receiver by mail.
static void Award(MailService& mails, const LVGameInfo& match, Player& viewer, int32_t toPlayerId,
                  const Vouchers& dict) {
  Require(match.IsPlayerInGame(toPlayerId), ErrCode::LIVE_OR_VIDEO_TOPLAYER_NOT_IN_GAME);
  Require(!dict.empty());
  for (auto& [id, count] : dict) {
    Require(count > 0 && ChestManager::myVouchers.contains(ChestManager::GetChestInfo(id)));
    Require(viewer.GetCollectionAmount(id) >= count, ErrCode::PLAYER_COLLECTION_NOT_ENOUGH);
  }
  for (auto& [id, count] : dict) TakeItems(viewer, id, count, DCSourceOperate::LiveOrVideoAward);
  mails.Send(toPlayerId, MailSender::Gift, "mail_spectator", Format("mail_spectator_text\n— {0}", viewer.Name), dict);
}

// ---- live

static void Add(LVGameInfoListResponse& rep, SpectatingService& service, const Match& match, int32_t playerId = 0) {
  auto live = service.LiveOf(match);
  rep.GameList.push_back(live);
  rep.ObserveCountList.push_back(match.SpectatorCount());
  rep.FriendList.push_back(playerId ? playerId : live->MainPlayerId);
}

// Three sample players of each of two sample guilds.
static std::vector<MatchOrder::OrderedSeat> TwoGuilds(LocalServer& server) {
  List<int32_t> guilds;
  std::vector<MatchOrder::OrderedSeat> seats;
  for (auto& [id, player] : server.Players()) {
    auto guild = GuildOf(server, *player);
    if (!LocalServer::IsSamplePlayer(id) || !guild || !LocalServer::IsSamplePlayer(guild->CreatePlayerId)) continue;
    if (!guilds.contains(player->GuildId)) guilds.push_back(player->GuildId);
    auto side = static_cast<int32_t>(guilds.IndexOf(player->GuildId));
    if (side < 2 && std::ranges::count(seats, side, &MatchOrder::OrderedSeat::faction) < 3) seats.push_back({id, side});
  }
  return seats;
}

static auto GetLives(SpectatingService& service, RelationService& relations, Player& viewer, const IntRequest& req) {
  using Op = OperPlayerGetLiveGameList;
  constexpr int32_t kTeamFight = 1, kDuel = 13, kGuildFight = 14;
  bool duels = req.Val == Op::Match;
  if (duels) {
    service.StartShowMatch({.gameClassId = kDuel, .listType = GameListType::Solo});
    service.StartShowMatch({.gameClassId = kGuildFight,
                            .seats = TwoGuilds(*service.server),
                            .listType = GameListType::Guild,
                            .fillWithRobots = false});
  } else {
    service.StartShowMatch(
        {.gameClassId = kTeamFight, .seats = {{LocalServer::kFirstSampleId}}});  // whom most players follow
  }
  auto rep = New<LVGameInfoListResponse>();
  for (auto* match : service.Running()) {
    auto type = service.LiveOf(*match)->LiveType;
    if (!IsOpen(*match) || !IsPublic(type)) continue;
    if (req.Val == Op::Recommend && type == LiveType::Recommend) service.Recommend(*match);
    if (req.Val != Op::Friend && type == (duels ? LiveType::Match : LiveType::Recommend)) Add(*rep, service, *match);
    int32_t followed = 0;  // one of them stands for the match, and people go before sample players
    for (auto& seat : match->seats)
      if (relations.Follows(viewer.Id, seat.Id()) && (!followed || !LocalServer::IsSamplePlayer(seat.Id())))
        followed = seat.Id();
    if (req.Val == Op::Friend && followed) Add(*rep, service, *match, followed);
  }
  return rep;
}
ANSWER(PLAYER_GET_LIVE_GAME_LIST, GetLives)

static auto SearchLives(SpectatingService& service, Player& player, const IntArrayRequest& req) {
  using Op = OperPlayerSearchLive;
  Require(req.ValArray.size() == 2 && req.ValArray[1] >= 0 && (player.IsGM || req.ValArray[0] == Op::ByGameId));
  int32_t op = req.ValArray[0], value = req.ValArray[1];
  bool paged = op == Op::AllByPlayerId || op == Op::AllByGameId;
  auto rep = New<LVGameInfoListResponse>();
  size_t found = 0;
  auto add = [&](const Match& match, int32_t playerId) {
    if (!paged || found++ / service.kPage == static_cast<size_t>(value)) Add(*rep, service, match, playerId);
  };
  for (auto* match : service.Running()) {
    if (op == Op::AllByGameId || (op == Op::ByGameId && match->game->Id == value)) add(*match, 0);
    for (auto& seat : match->seats)
      if (op == Op::AllByPlayerId || (op == Op::ByPlayerId && seat.Id() == value)) add(*match, seat.Id());
  }
  if (paged)
    rep->ExtraDict = {{"PageIndex", std::to_string(value)},
                      {"TotalPage", std::to_string((found + service.kPage - 1) / service.kPage)}};
  return rep;
}
ANSWER(LIVE_SEARCH, SearchLives)

// What is played in a private room is for those who are in it.
static bool MayWatch(const TeamService& teams, const Player& viewer, const Match& match) {
  if (viewer.IsGM || match.order.listType == GameListType::Competition) return true;
  if (match.order.listType != GameListType::Private) return IsOpen(match);
  auto room = teams.TeamOf(viewer.Id);
  return room && std::ranges::any_of(match.order.seats, [&](auto& seat) { return seat.teamId == room->Id; });
}

static auto EnterLive(SpectatingService& service, TeamService& teams, MailService& mails, Player& viewer,
                      const IntRequest& req) {
  auto* match = service.Games().Find(req.Val);
  Require(match && MayWatch(teams, viewer, *match), ErrCode::GAME_NOT_EXISTS);
  auto rep = Welcome<EnterLiveResponse>(*service.LiveOf(*match), viewer);
  rep->StartGameMsg = service.Games().Watch(viewer.Id, req.Val);
  rep->GameId = req.Val;
  rep->ObserveCount = match->SpectatorCount();
  service.Admit(viewer.Id, req.Val);
  if (!service.saved.Welcomed.contains(viewer.Id) && !ChestManager::myVouchers.empty())
    mails.Send(viewer.Id, MailSender::System, "mail_watch", "mail_watch_text", {{ChestManager::myVouchers[0]->Id, 3}});
  service.saved.Welcomed.Add(viewer.Id);
  return rep;
}
ANSWER(PLAYER_ENTER_LIVE_GAME, EnterLive)

// By its id, or else by that of somebody who plays in it.
static void ObserveAsStaff(LocalServer& server, SpectatingService& service, GameService& games, Player& staff,
                           const PlayerObserveGameRequest& req) {
  Require(staff.IsGM, ErrCode::GAME_OBSERVE_CHARACTER_NOT_GM);
  auto running = service.Running();
  auto isIn = [&](auto& seat) { return seat.Id() == req.PlayerId && !seat.hasLeft; };
  auto found = std::ranges::find_if(running, [&](auto* match) { return match->game->Id == req.GameId; });
  if (found == running.end())
    found = std::ranges::find_if(running, [&](auto* match) { return std::ranges::any_of(match->seats, isIn); });
  Require(found != running.end(), ErrCode::GAME_NOT_EXISTS);
  server.PushTo(staff.Id, MsgType::LOBBY_GAME_START, games.Watch(staff.Id, (*found)->game->Id));
}
ANSWER(PLAYER_OBSERVE_GAME, ObserveAsStaff)

static void LeaveLive(GameService& games, Player& viewer) { games.Leave(viewer.Id); }
ANSWER(GAMA_PLAYER_EXIT, LeaveLive)

static auto LikeLive(SpectatingService& service, Player& viewer, const IntArrayRequest& req) {
  Require(req.ValArray.size() == 2);
  auto& match = service.WatchedBy(viewer);
  auto live = service.LiveOf(match);
  Like(*live, viewer, req.ValArray[0], req.ValArray[1]);
  if (live->RowId != 0) service.KeepEcho(*live);  // he still stays after its end
  service.AnnounceToViewers(match, MsgType::LIVE_GAME_LIKE, Filled<LiveGameLikeMsg>([&](auto& msg) {
                              msg.FromPlayerId = viewer.Id;
                              msg.FromPlayerName = viewer.Name;
                              msg.ToPlayerId = req.ValArray[0];
                              msg.IsLike = req.ValArray[1];
                              msg.GameLikedCount = live->LikedCount;
                              msg.PlayerLikedCount = LikeCounts(*live);
                            }));
  service.TellCounter(match, service.kLikes, live->LikedCount);
  return New<GameResponseData>();
}
ANSWER(LIVE_GAME_LIKE, LikeLive)

static auto CommentLive(SpectatingService& service, Player& viewer, const StringRequest& req) {
  auto& match = service.WatchedBy(viewer);
  Require(match.phase != Match::Phase::Over, ErrCode::LIVE_OR_VIDEO_BULLET_DISABLE);
  Text text = Comment(*service.LiveOf(match), viewer, req.Val,
                      match.game->Started ? match.Now() - match.game->RelativeStartTime : 0);
  service.AnnounceToViewers(match, MsgType::LIVE_GAME_BULLET_MSG, Filled<LiveGameBulletMsg>([&](auto& msg) {
                              msg.PlayerId = viewer.Id;
                              msg.Msg = text;
                            }));
  return New<GameResponseData>();
}
ANSWER(LIVE_GAME_BULLET_MSG, CommentLive)

static auto AwardLive(SpectatingService& service, MailService& mails, Player& viewer, const LiveGameAwardRequest& req) {
  auto& match = service.WatchedBy(viewer);
  Award(mails, *service.LiveOf(match), viewer, req.ToPlayerId, req.Dict);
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

// ---- recorded

static auto Listing(const SpectatingService::Videos& videos) {
  return Filled<LVGameInfoListResponse>([&](auto& rep) { rep.GameList = videos; });
}

static Ref<LVGameInfoListResponse> GetVideos(SpectatingService& service, const IntRequest& req) {
  using Op = OperPlayerVideoGetList;
  auto ofType = [&](LiveType type) { return service.FindVideos([&](auto& video) { return video.LiveType == type; }); };
  if (req.Val == Op::Competition)
    return Filled<Competition_LVGameInfoListResponse>([&](auto& rep) {
      for (auto& video : rep.GameList = ofType(LiveType::Competition))
        if (int32_t level = service.saved.Echoes[video->GameId].NodeLevel; level >= 0)
          rep.CompInfos[video->RowId] = Filled<CompVideoInfo>([&](auto& it) {
            it.NodeLevel = level;
            it.GameId = video->GameId;
            it.RowId = video->RowId;
          });
    });
  if (req.Val != Op::Best) return Listing(ofType(req.Val == Op::Match ? LiveType::Match : LiveType::Recommend));
  auto best = service.FindVideos([](auto& video) { return video.LikedCount > 0 && IsPublic(video.LiveType); });
  std::ranges::stable_sort(best, std::greater(), [](auto& video) { return video->Score; });
  return Listing(best);
}
ANSWER(VIDEO_GET_LIST, GetVideos)

static auto GetOwnVideos(SpectatingService& service, Player& player) {
  return Listing(service.FindVideos(
      [&](auto& video) { return service.saved.SavedVideos[player.Id].contains(video.Fingerprint); }));
}
ANSWER(VIDEO_GET_SELF, GetOwnVideos)

static auto GetVideo(SpectatingService& service, const Player& viewer, const LongRequest& req) {
  return Listing(
      service.FindVideos([&](auto& video) { return video.RowId == req.Val && service.MaySee(viewer, video); }));
}
ANSWER(VIDEO_GET_COMPETITION_VIDEO_BY_ROWID, GetVideo)

// By a match's id, or by two times and a page.
static auto SearchVideos(SpectatingService& service, Player& staff, Call& call) {
  constexpr int32_t kPage = 100;  // as the staff's window counts them
  Require(staff.IsGM);
  auto rep = New<VideoSearchResponse>();
  rep->List = service.FindVideos([&](auto& video) {
    if (auto id = call.msg.data.As<IntRequest>()) return video.GameId == id->Val && ++rep->Count;
    auto& asked = call.msg.data.To<LongArrayRequest>().ValArray;
    int64_t time = video.GameStartTime.TotalMilliseconds();
    return asked[0] <= time && time <= asked[1] && rep->Count++ / kPage == asked[2];
  });
  return rep;
}
ANSWER(VIDEO_SEARCH, SearchVideos)

static auto EnterVideo(SpectatingService& service, Player& viewer, const LongRequest& req) {
  auto rep = Welcome<EnterVideoResponse>(service.Video(req.Val, viewer), viewer);
  rep->RowId = req.Val;
  return rep;
}
ANSWER(PLAYER_ENTER_VIDEO, EnterVideo)

static auto LikeVideo(SpectatingService& service, Player& viewer, const VideoLikeRequest& req) {
  auto& video = service.Video(req.RowId, viewer);
  Like(video, viewer, req.ToPlayerId, req.IsLike);
  service.KeepEcho(video);
  return Filled<IntDictResponseData>([&](auto& rep) { rep.Dict = LikeCounts(video); });
}
ANSWER(VIDEO_LIKE, LikeVideo)

static void AwardVideo(SpectatingService& service, MailService& mails, Player& viewer, const VideoAwardRequest& req) {
  Award(mails, service.Video(req.RowId, viewer), viewer, req.ToPlayerId, req.Dict);
}
ANSWER(VIDEO_AWARD, AwardVideo)

static void CommentVideo(SpectatingService& service, Player& viewer, const VideoBulletMsgRequest& req) {
  Comment(service.Video(req.RowId, viewer), viewer, req.Msg, req.Time);
  service.KeepEcho(service.Video(req.RowId, viewer));
}
ANSWER(VIDEO_BULLET_MSG, CommentVideo)

static auto GetComments(SpectatingService& service, const Player& viewer, const VideoGetBulletsRequest& req) {
  return Filled<VideoGetBulletsResponse>([&](auto& rep) {
    rep.RowId = req.RowId;
    for (auto& bullet : service.Video(req.RowId, viewer).BulletMsgs)
      if (req.start <= bullet->Time && bullet->Time <= req.end) rep.List.push_back(bullet);
  });
}
ANSWER(VIDEO_GET_BULLETS, GetComments)

// Whether the player is, or was, in a match of that fingerprint that the others still play.
static bool HasPlayedInRunningMatch(SpectatingService& service, int32_t playerId, const Text& fingerprint) {
  return std::ranges::any_of(service.Games().Matches(), [&](auto& match) {
    return match->game->Fingerprint == fingerprint &&
           std::ranges::count(match->seats, playerId, [](auto& seat) { return seat.Id(); }) > 0;
  });
}

// A player who is out early saves the match before it has ended. His wish then keeps the recording once that is there.
static void SaveVideo(SpectatingService& service, Player& player, const PlayerSaveRecordRequest& req) {
  auto found = service.FindVideos(
      [&](auto& video) { return video.Fingerprint == req.GameFingerprint && video.IsPlayerInGame(player.Id); });
  Require(!found.empty() || HasPlayedInRunningMatch(service, player.Id, req.GameFingerprint),
          ErrCode::VIDEO_GAME_NOT_FOUND_OR_UNLOADED);
  auto& own = service.saved.SavedVideos[player.Id];
  if (own.contains(req.GameFingerprint)) return;
  Require(own.size() < service.kMostSaved || !req.NeedConfirm, ErrCode::PLAYER_RECORD_MAX);
  if (own.size() >= service.kMostSaved) service.SetSaved(player.Id, Text(own[0]), false);
  service.SetSaved(player.Id, req.GameFingerprint, true);
}
ANSWER(GAME_RECORD_SAVE_SELF, SaveVideo)

// As evidence for a report. The others may still be playing.
static void SaveEvidence(SpectatingService& service, Player&, const IntArrayRequest& req) {
  Require(!req.ValArray.empty());
  auto found = service.FindVideos([&](auto& video) { return video.GameId == req.ValArray[0]; });
  if (found.empty() && !service.Games().Find(req.ValArray[0])) return;
  service.saved.Reported.Add(req.ValArray[0]);
  for (auto& video : found) service.UpdateSavedFile(*video);
}
ANSWER(GAME_RECORD_SAVE, SaveEvidence)

static void DeleteVideo(SpectatingService& service, Player& player, const StringRequest& req) {
  Require(service.saved.SavedVideos[player.Id].contains(req.Val), ErrCode::VIDEO_GAME_NOT_FOUND_OR_UNLOADED);
  service.SetSaved(player.Id, req.Val, false);
}
ANSWER(VIDEO_DELETE_SELF, DeleteVideo)
