#pragma once
// The game server, as the other services and tests see it.
//
//   server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{player.Id}}});    // robots fill the rest
//   server.Get<GameService>().OnPlayerResult.Add(this, &ProgressionService::Reward);  // in Started()
//
// It answers PLAYER_RESUME_GAME, PLAYER_EXIT_GAME and all requests of a match, and pushes LOBBY_GAME_START,
// GAME_RE_ENTER (to who comes back while he has a match) and PLAYER_GAME_COMPLETE.

#include <optional>

#include "model/game_player.h"
#include "server/service.h"

namespace sim {
class Match;
struct Seat;
}  // namespace sim
struct GameInfo;
struct GameCompleteMsg;
struct IntArrayRequest;
struct LobbyStartGameMsg;
struct PlayerGameCompleteMsg;
struct TeamData;

struct MatchOrder {
  struct OrderedSeat {
    int32_t playerId = 0;  // a sample player, or one without a record, is played by a robot
    int32_t faction = -1;  // -1: the first that has room
    int32_t teamId = 0;
  };
  int32_t gameClassId = 0;
  std::vector<OrderedSeat> seats;
  GameListType listType = GameListType::Ranking;
  int32_t costId = 0;   // the ticket of a boss
  int32_t payerId = 0;  // who pays it when the match really begins
  int32_t entryId = -1;
  bool fillWithRobots = true;    // if not, only a faction that would be empty gets them
  int32_t factionSizeLimit = 0;  // where they stop, if not where the game has no more room
  bool isHidden = false;         // from spectators
  Ref<TeamData> userData;        // for who hears of the result
  std::optional<uint32_t> seed;

  // Among themselves: it earns nothing, and no task, pass or board counts it.
  bool IsFriendly() const {
    return listType == GameListType::Private || listType == GameListType::Solo || listType == GameListType::Guild;
  }
};

struct MatchResult {
  struct Line {
    Ref<GamePlayerInfo> player;  // with his faction and hero; robots too
    Ref<GamePlayerData> data;
    bool win = false, mvp = false;
    bool hasLeft = false;  // before the end
    int32_t rank = 0;      // of his faction, from 1
    float longestIdleTime = 0,
          totalTimeWithoutLink = 0;  // the longest that he did nothing, and all that he had no link
  };
  int32_t gameId = 0;
  MatchOrder order;
  Ptr<const GameInfo> info;
  int32_t winFaction = -1;  // -1: a draw
  Map<int32_t, int32_t> factionScores;
  int64_t startTime = 0, endTime = 0;
  Text fingerprint;
  std::vector<Line> lines;
  Text replayName;  // of its file in the storage, once it is over
  int64_t replaySize = 0;

  bool IsCounted() const;  // neither training nor friendly
};

// One real player's share of a result, before it is pushed to him.
struct PlayerResult {
  Player& player;
  const MatchResult& match;
  const MatchResult::Line& line;
  PlayerGameCompleteMsg& msg;  // who gives him something adds it to RewardList and KeyReason
};

class GameService : public Service {
 public:
  using Match = sim::Match;
  GameService();
  ~GameService() override;

  // Sends the seated players on their way in. Refuses an unknown game, too many seats, and a player who is in a match.
  Match& CreateMatch(const MatchOrder& order);
  Match* MatchOf(int32_t playerId) const;  // in which he has a seat and hasn't left, or none
  Match* Find(int32_t gameId) const;
  std::vector<Match*> Matches() const;
  int32_t ResumableClassId(int32_t playerId) const;  // of his match while it runs, else 0
  void Leave(int32_t playerId);                      // his match, or the one he watches

  // What lets him in as a spectator; the caller hands it to him.
  Ref<LobbyStartGameMsg> Watch(int32_t playerId, int32_t gameId);

  // His own result, and that of the match for who plays or watches. Whose player link is broken gets both when he is
  // back, for without the first his client would show the second as it is, and then forget the match.
  void SendPlayerResult(int32_t playerId, const Ref<PlayerGameCompleteMsg>& own);
  void SendMatchOutcome(Match& match, const sim::Seat& seat, const Ref<GameCompleteMsg>& outcome);

  Event<Match&> OnMatchCreated;  // its players are on their way in
  Event<Match&> OnMatchStarted;  // they play
  Event<PlayerResult&> OnPlayerResult;
  Event<const MatchResult&> OnMatchFinished;  // after the players' results
  Event<int32_t> OnPlayerLeft;                // his id: he is back in the lobby

  // Matches follow LocalServer::Now() at 30 steps a second, so a test steps them with its clock; match.h has what
  // else it may do to one.
  void Step() override;
  void PlayerReconnecting(Player& player) override;
  void PlayerConnected(Player& player, bool isReconnect) override;
  void LinkLost(const NetPeer& peer) override;

  Match* WatchedBy(int32_t playerId) const;
  void Connect(Call& call, const IntArrayRequest& req);
  void Resume(Player& player);

 private:
  struct Ticket {
    int32_t gameId = 0, cookie = 0;
  };
  struct HeldResult {
    Ref<PlayerGameCompleteMsg> own;
    Ref<GameCompleteMsg> outcome;  // once the match is over; it then waits no longer than until this time
    int64_t due = 0;
  };
  void Deliver(int32_t playerId, bool own);
  Ref<LobbyStartGameMsg> Admit(int32_t playerId, int32_t gameId);
  Match* MatchByTicket(int32_t playerId) const;

  std::vector<std::unique_ptr<Match>> myMatches;
  Map<int32_t, Ticket> myTickets = Empty;  // by player
  Map<int32_t, HeldResult> myHeldResults = Empty;

 public:
  struct Saved {
    int32_t LastGameId = 0;
    DESCRIBE(Saved, LastGameId)
  } saved;
};
