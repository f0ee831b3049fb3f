#pragma once
// Matches to be watched, live and recorded. spectating.cpp answers what is asked about live ones, recordings.cpp about
// recorded ones, and viewer_reactions.h has what viewers may do to either.

#include "server/service.h"
#include "spectating/records.h"

struct MatchOrder;
struct MatchResult;
class GameService;
namespace sim {
class Match;
}

class SpectatingService : public Service {
 public:
  using Match = sim::Match;
  using Videos = List<Ref<LVGameInfo>>;
  enum Counter { kSpectators, kLikes };     // the counters that viewers of a live match see
  static constexpr size_t kMostSaved = 10;  // recorded matches that a player can save

  GameService& Games() const;

  // ---- live

  // What the lists show of the match. As soon as it is recorded, that stays as it is.
  Ref<LVGameInfo> LiveOf(const Match& match);
  std::vector<Match*> RunningMatches();
  // Lets robots play a match for who looks at the list, unless the last one of its list still runs.
  void StartShowMatch(const MatchOrder& order);
  Match& RequireMatchWatchedBy(const Player& viewer);
  void AddViewer(int32_t playerId, int32_t gameId);
  // Viewers who have blocked `writerId` don't get the message; 0 is nobody.
  void AnnounceToViewers(Match& match, int32_t msgType, const Ref<GSerializable>& msg, int32_t writerId = 0);
  void AnnounceCounter(Match& match, Counter counter, int32_t value);
  // Tells the players of a match, once, that it is recommended to others.
  void Recommend(Match& match);

  // ---- recorded

  Videos FindVideos(const std::function<bool(const LVGameInfo&)>& fits);  // the newest first
  // The same among those that the hall lists for the viewer: the latest, and those that somebody has saved.
  Videos FindListedVideos(const Player& viewer, const std::function<bool(const LVGameInfo&)>& fits);
  // Refuses the request unless there is such a recording and the viewer may see it.
  LVGameInfo& RequireVideo(int64_t rowId, const Player& viewer);
  // What was hidden or played in a private room is for those who played in it. So is a match of somebody who lets
  // nobody watch him now, unless it was a tournament's.
  bool MaySee(const Player& viewer, const LVGameInfo& video) const;
  // Saves the comments and likes of a recorded match. Needed after each change of them.
  void SaveReactions(const LVGameInfo& video);
  // A player saves a recorded match, or gives it up. Its file then outlasts the server as long as somebody wants it.
  void SetSaved(int32_t playerId, const Text& fingerprint, bool isSaved);
  // Keeps the recording of a match as evidence for some weeks, also when it still runs.
  void SaveAsEvidence(int32_t gameId);

  void Started() override;
  void Step() override;

  struct Reactions {  // what a match's record doesn't carry itself
    List<Ref<BulletMsgInfo>> Comments;
    Map<int32_t, List<int32_t>> Likes;  // by player of the match: the viewers who like him
    int32_t NodeLevel = -1;             // its game's level in a tournament, 0 for the final; -1 outside of one
    DESCRIBE(Reactions, Comments, Likes, NodeLevel)
  };
  struct Saved {
    int64_t LastRowId = 0;
    Videos Recorded;  // Earlier versions have saved the recorded matches here.
    // By player: the fingerprints of the matches that he has saved, the oldest first.
    SavedMap<int32_t, List<Text>> SavedVideos;
    SavedMap<int32_t, Reactions> Echoes;                    // by game
    SavedSet<int32_t> Welcomed;                             // players who have had their first vouchers
    Set<int32_t> Reported;                                  // games whose recordings are kept as evidence
    SavedMap<int64_t, Ref<LVGameInfo>> Recordings = Empty;  // by RowId; a later match has a higher one
    DESCRIBE(Saved, LastRowId, Recorded, SavedVideos, Echoes, Welcomed, Reported, Recordings)
  } saved;

 private:
  List<int64_t> RecordingIds() const;  // the newest first
  bool IsSavedByPlayers(const LVGameInfo& video) const;
  bool IsEvidence(const LVGameInfo& video) const;
  void UpdateFileOnDisk(const LVGameInfo& video);
  void ForgetOldVideos();
  void ForgetLostWishes();
  void Record(const MatchResult& result);

  Map<int32_t, Ref<LVGameInfo>> myLives;  // by game
  Map<int32_t, int32_t> myViewers;        // by viewer: the game that he watches
  Map<int32_t, int32_t> myCounts;         // by game: the number of spectators that its viewers have been told
  Map<GameListType, int32_t> myShows;     // by list: the last match that robots have played for viewers
  Set<int32_t> myRecommended;             // games whose players know that they are recommended
  // Games whose recordings the hall lists as they are among the newest, even if nobody has saved them.
  Set<int32_t> myRecentRecordings;
};

// What tournaments note of their games before these end; 0 is the final.
void SetTournamentLevel(LocalServer& server, int32_t gameId, int32_t nodeLevel);
// By which a recorded match is asked for; 0 while there is no recording.
int64_t VideoRowIdOf(LocalServer& server, int32_t gameId);
