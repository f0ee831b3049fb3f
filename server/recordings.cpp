// What is asked about recorded matches.

#include "guilds/records.h"
#include "protocol/err_code.h"
#include "server/game/match.h"
#include "server/relations.h"
#include "server/spectating.h"
#include "server/viewer_reactions.h"
#include "spectating/observe_requests.h"

using sim::Filled;

static auto Listing(const SpectatingService::Videos& videos) {
  return Filled<LVGameInfoListResponse>([&](auto& rep) { rep.GameList = videos; });
}

static auto ListTournamentVideos(SpectatingService& service, const SpectatingService::Videos& videos) {
  return Filled<Competition_LVGameInfoListResponse>([&](auto& rep) {
    rep.GameList = videos;
    for (auto& video : rep.GameList) {
      // How many rounds the game was before the final, or -1 outside of a tournament. SetTournamentLevel has noted it
      // beside the spectators' reactions.
      int32_t level = service.saved.Echoes.Get(video->GameId).NodeLevel;
      if (level < 0) continue;
      rep.CompInfos[video->RowId] = Filled<CompVideoInfo>([&](auto& it) {
        it.NodeLevel = level;
        it.GameId = video->GameId;
        it.RowId = video->RowId;
      });
    }
  });
}

// The recorded matches that viewers like, with the best score first.
static auto FindBestVideos(SpectatingService& service, const Player& viewer) {
  auto best = service.FindListedVideos(viewer, [](auto& video) {
    bool isPublic = video.LiveType != LiveType::None && video.LiveType != LiveType::PrivateLive;
    return isPublic && video.LikedCount > 0;
  });
  std::ranges::stable_sort(best, std::greater(), [](auto& video) { return video->Score; });
  return best;
}

// The request's number names one of the lists of recorded matches.
static Ref<LVGameInfoListResponse> GetVideos(SpectatingService& service, const Player& viewer, const IntRequest& req) {
  using Op = OperPlayerVideoGetList;
  auto ofType = [&](LiveType type) {
    return service.FindListedVideos(viewer, [&](auto& video) { return video.LiveType == type; });
  };
  switch (req.Val) {
    case Op::Competition:
      return ListTournamentVideos(service, ofType(LiveType::Competition));
    case Op::Best:
      return Listing(FindBestVideos(service, viewer));
    case Op::Match:
      return Listing(ofType(LiveType::Match));
    default:
      return Listing(ofType(LiveType::Recommend));
  }
}
ANSWER(VIDEO_GET_LIST, GetVideos)

// The matches that the player has saved. They show him, and begin with him.
static auto GetOwnVideos(SpectatingService& service, Player& player) {
  auto own = service.saved.SavedVideos.Get(player.Id);
  auto videos = service.FindVideos([&](auto& video) { return own.contains(video.Fingerprint); });
  for (auto& video : videos) {
    if (!video->Players.contains(player.Id)) continue;  // He has only watched it.
    video = New<LVGameInfo>(*video);                    // a copy, as the others have theirs
    video->MainPlayerId = player.Id;
  }
  return Listing(videos);
}
ANSWER(VIDEO_GET_SELF, GetOwnVideos)

static auto GetVideo(SpectatingService& service, const Player& viewer, const LongRequest& req) {
  return Listing(
      service.FindVideos([&](auto& video) { return video.RowId == req.Val && service.MaySee(viewer, video); }));
}
ANSWER(VIDEO_GET_COMPETITION_VIDEO_BY_ROWID, GetVideo)

// The staff asks by a match's id, or by a span of time and the number of a page.
static auto SearchVideos(SpectatingService& service, Player& staff, Call& call) {
  constexpr int32_t kVideosPerPage = 100;  // as the staff's window counts them
  Require(staff.IsGM);
  auto rep = New<VideoSearchResponse>();
  if (auto byId = call.msg.data.As<IntRequest>()) {
    rep->List = service.FindVideos([&](auto& video) { return video.GameId == byId->Val; });
    rep->Count = rep->List.Count();
    return rep;
  }
  auto& values = call.msg.data.To<LongArrayRequest>().ValArray;
  int64_t from = values[0];
  int64_t until = values[1];
  int64_t page = values[2];  // from 0 on
  auto found = service.FindVideos([&](auto& video) {
    int64_t time = video.GameStartTime.TotalMilliseconds();
    return from <= time && time <= until;
  });
  rep->Count = found.Count();
  rep->List = Empty;
  for (int32_t i = 0; i < found.Count(); ++i)
    if (i / kVideosPerPage == page) rep->List.push_back(found[i]);
  return rep;
}
ANSWER(VIDEO_SEARCH, SearchVideos)

static auto EnterVideo(SpectatingService& service, Player& viewer, const LongRequest& req) {
  auto rep = WelcomeViewer<EnterVideoResponse>(service.RequireVideo(req.Val, viewer), viewer);
  rep->RowId = req.Val;
  return rep;
}
ANSWER(PLAYER_ENTER_VIDEO, EnterVideo)

static auto LikeVideo(SpectatingService& service, Player& viewer, const VideoLikeRequest& req) {
  auto& video = service.RequireVideo(req.RowId, viewer);
  LikePlayer(video, viewer, req.ToPlayerId, req.IsLike);
  service.SaveReactions(video);
  return Filled<IntDictResponseData>([&](auto& rep) { rep.Dict = LikeCounts(video); });
}
ANSWER(VIDEO_LIKE, LikeVideo)

static void AwardVideo(SpectatingService& service, MailService& mails, Player& viewer, const VideoAwardRequest& req) {
  GiveVouchers(mails, service.RequireVideo(req.RowId, viewer), viewer, req.ToPlayerId, req.Dict);
}
ANSWER(VIDEO_AWARD, AwardVideo)

static void CommentVideo(SpectatingService& service, Player& viewer, const VideoBulletMsgRequest& req) {
  auto& video = service.RequireVideo(req.RowId, viewer);
  AddComment(video, viewer, req.Msg, req.Time);
  service.SaveReactions(video);
}
ANSWER(VIDEO_BULLET_MSG, CommentVideo)

// The comments of a part of the match, from and until so many milliseconds after its start.
static auto GetComments(SpectatingService& service, RelationService& relations, const Player& viewer,
                        const VideoGetBulletsRequest& req) {
  return Filled<VideoGetBulletsResponse>([&](auto& rep) {
    rep.RowId = req.RowId;
    for (auto& bullet : service.RequireVideo(req.RowId, viewer).BulletMsgs) {
      bool isInPart = req.start <= bullet->Time && bullet->Time <= req.end;
      if (isInPart && !relations.Blocks(viewer.Id, bullet->PlayerId)) rep.List.push_back(bullet);
    }
  });
}
ANSWER(VIDEO_GET_BULLETS, GetComments)

// Whether the player plays in the match, or has left it.
static bool TookPart(const sim::Match& match, int32_t playerId) {
  return std::ranges::count(match.seats, playerId, [](auto& seat) { return seat.Id(); }) > 0;
}

// Whether the player is, or was, in a match of that fingerprint that the others still play.
static bool HasPlayedInRunningMatch(SpectatingService& service, int32_t playerId, const Text& fingerprint) {
  return std::ranges::any_of(service.Games().Matches(), [&](auto& match) {
    return match->game->Fingerprint == fingerprint && TookPart(*match, playerId);
  });
}

// Saves a match that the player has played in. Beyond the limit it takes the place of the oldest one, if he agrees. Who
// is out early saves the match before it has ended: his wish then keeps the recording once that is there.
static void SaveVideo(SpectatingService& service, Player& player, const PlayerSaveRecordRequest& req) {
  auto found = service.FindVideos(
      [&](auto& video) { return video.Fingerprint == req.GameFingerprint && video.IsPlayerInGame(player.Id); });
  Require(!found.empty() || HasPlayedInRunningMatch(service, player.Id, req.GameFingerprint),
          ErrCode::VIDEO_GAME_NOT_FOUND_OR_UNLOADED);
  auto own = service.saved.SavedVideos.Get(player.Id);
  if (own.contains(req.GameFingerprint)) return;
  // By this refusal the client asks the player, and then sends the request again without NeedConfirm.
  Require(own.size() < service.kMostSaved || !req.NeedConfirm, ErrCode::PLAYER_RECORD_MAX);
  if (own.size() >= service.kMostSaved) service.SetSaved(player.Id, own[0], /*isSaved=*/false);
  service.SetSaved(player.Id, req.GameFingerprint, /*isSaved=*/true);
}
ANSWER(GAME_RECORD_SAVE_SELF, SaveVideo)

// The client asks for this after a report. Only who took part in the match may have it kept; it may still run.
static void SaveEvidence(SpectatingService& service, const Player& player, const IntArrayRequest& req) {
  Require(!req.ValArray.empty());
  int32_t gameId = req.ValArray[0];
  auto* running = service.Games().Find(gameId);
  auto isOwn = [&](auto& video) { return video.GameId == gameId && video.IsPlayerInGame(player.Id); };
  bool tookPart = (running && TookPart(*running, player.Id)) || !service.FindVideos(isOwn).empty();
  if (tookPart) service.SaveAsEvidence(gameId);
}
ANSWER(GAME_RECORD_SAVE, SaveEvidence)

static void DeleteVideo(SpectatingService& service, Player& player, const StringRequest& req) {
  Require(service.saved.SavedVideos.Get(player.Id).contains(req.Val), ErrCode::VIDEO_GAME_NOT_FOUND_OR_UNLOADED);
  service.SetSaved(player.Id, req.Val, /*isSaved=*/false);
}
ANSWER(VIDEO_DELETE_SELF, DeleteVideo)
