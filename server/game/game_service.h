#pragma once
// All matches of the local server, as its other services and tests see them. One match stands in match.h.
//
//   server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{player.Id}}});    // robots fill the rest
//   server.Get<GameService>().OnPlayerResult.Add(this, &ProgressionService::Reward);  // in Started()
//
// A player has two links: the player link for the lobby, and a game link of its own for each match. The way into a
// match: LOBBY_GAME_START tells his client where the game server is and gives it a secret number (the cookie). The
// client makes the game link and shows that number by GAMA_CONNECT. Match::Connect then sends it the whole match. A
// player whose game link breaks comes back by the same number. After a new login GAME_RE_ENTER offers him his match,
// and PLAYER_RESUME_GAME takes the offer.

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

// Which match to make, and for whom.
struct MatchOrder {
  struct OrderedSeat {
    int32_t playerId = 0;  // A robot plays for a sample player, and for an id without a player.
    int32_t faction = -1;  // -1: the first side with a free seat
    int32_t teamId = 0;    // Friends who have come together share this number; 0 for none.
  };
  int32_t gameClassId = 0;  // the number in the name of its file in Config/Game
  std::vector<OrderedSeat> seats;
  GameListType listType = GameListType::Ranking;
  int32_t costId = 0;            // for a match against a boss: the item that is its ticket
  int32_t payerId = 0;           // the player who pays the ticket when play begins
  int32_t entryId = -1;          // the row of game_entry2.csv through which the players have come; -1: none
  bool fillWithRobots = true;    // false: a side only gets robots when all players would be on another one
  int32_t factionSizeLimit = 0;  // Robots fill each side up to this; 0: up to the last seat.
  // In a match between two guilds, the guild of each side. Robots show it as theirs, too.
  List<int32_t> guildIds = Empty;
  bool isHidden = false;         // Nobody can watch it.
  Ref<TeamData> userData;        // for the service that has ordered the match, when it hears of the result
  std::optional<uint32_t> seed;  // makes all chances of the match come again; for tests

  // Players among themselves. Such a match earns nothing, and no task, pass or leaderboard counts it.
  bool IsFriendly() const {
    return listType == GameListType::Private || listType == GameListType::Solo || listType == GameListType::Guild;
  }
};

// Whether players fight players. In the other games they stand together against monsters, and KillCount counts these.
bool HasRivals(const GameInfo& info);

struct MatchResult {
  // One player or robot.
  struct Line {
    Ref<GamePlayerInfo> player;  // the player's name, side and hero
    Ref<GamePlayerData> data;    // what he has done; see sim::Seat
    bool win = false;
    bool mvp = false;                // the best player of the match
    bool hasLeft = false;            // The player has left before the end.
    bool hasLink = false;            // a link to the match, over which his client follows it up to the result
    int32_t rank = 0;                // the rank of his side, from 1
    float longestIdleTime = 0;       // the longest that he did nothing, in seconds
    float totalTimeWithoutLink = 0;  // all seconds without a link
  };
  int32_t gameId = 0;
  MatchOrder order;
  Ptr<const GameInfo> info;
  int32_t winFaction = -1;      // -1: a draw, or the match still goes on for others
  bool isTicketUnpaid = false;  // see sim::Match
  Map<int32_t, int32_t> factionScores;
  int64_t startTime = 0;  // milliseconds of LocalServer::Now()
  int64_t endTime = 0;
  Text fingerprint;  // tells this match from all others, also after a restart
  std::vector<Line> lines;
  Text replayName;         // the file's name in LocalServer::Storage(); empty before the end
  int64_t replaySize = 0;  // bytes

  bool IsCounted() const;  // It earns something, and tasks and boards count it: neither training nor friendly.
};

// One real player's share of a result, before he is sent it.
struct PlayerResult {
  Player& player;
  const MatchResult& match;
  const MatchResult::Line& line;
  PlayerGameCompleteMsg& msg;  // A service that gives him something adds it to RewardList and KeyReason.
};

class GameService : public Service {
 public:
  using Match = sim::Match;
  GameService();
  ~GameService() override;

  // Makes a match, and tells the clients of the ordered players to come in. Refuses an unknown game, too many seats,
  // and a player who is in a match.
  Match& CreateMatch(const MatchOrder& order);
  Match* MatchOf(int32_t playerId) const;    // the match in which he still has a seat; null if there is none
  Match* WatchedBy(int32_t playerId) const;  // the match that he watches; null if there is none
  Match* Find(int32_t gameId) const;         // null when it has been deleted
  std::vector<Match*> Matches() const;
  int32_t ResumableClassId(int32_t playerId) const;  // the class id of the match into which he can go back; 0 for none
  void Leave(int32_t playerId);                      // The player leaves his match, or the one that he watches.
  // What his client asks for. It may have asked before it heard of a match that has just begun for him: he stays in
  // that one. StopPlaying leaves only a match of his own, and StopWatching only one that he watches.
  void StopPlaying(int32_t playerId);
  void StopWatching(int32_t playerId);
  void VoidTicket(int32_t playerId);  // Whoever has come in as this player can't come back by the same ticket.

  // Makes him a spectator. The caller sends him the record, which lets him in.
  Ref<LobbyStartGameMsg> Watch(int32_t playerId, int32_t gameId);

  // A player is sent two things at the end: his own result over the player link, and who has won over the game link.
  // They must come together, in either order: by the second alone his client shows the end without rewards, and then
  // forgets the match. So both wait for a player whose player link is broken.
  void SendPlayerResult(int32_t playerId, const Text& modeName, const Ref<PlayerGameCompleteMsg>& own);
  void SendMatchOutcome(Match& match, const sim::Seat& seat, const Ref<GameCompleteMsg>& outcome);

  Event<Match&> OnMatchCreated;               // Its players are on their way in.
  Event<Match&> OnMatchStarted;               // The count-down is over, and they play.
  Event<PlayerResult&> OnPlayerResult;        // One real player has finished. Services add his rewards here.
  Event<const MatchResult&> OnMatchFinished;  // It is over for all. This comes after the players' results.
  // He has left a match (no training) during play, and gets no result.
  Event<Player&, const GamePlayerInfo&> OnPlayerGaveUp;
  Event<int32_t> OnPlayerLeft;  // The player with this id is back in the lobby.
  // No client of the player with this id can show his result any more. The text is the key of the mode's name.
  Event<int32_t, const Text&, const PlayerGameCompleteMsg&> OnResultUnseen;

  // Matches follow LocalServer::Now() at 30 steps a second, so a test steps them with its clock.
  void Step() override;
  void PlayerReconnecting(Player& player) override;
  void PlayerConnected(Player& player, bool isReconnect) override;
  void LinkLost(const NetPeer& peer) override;

  void Connect(Call& call, const IntArrayRequest& req);
  void Resume(Player& player);

 private:
  // What lets a player into a match. He keeps it until he leaves.
  struct Ticket {
    int32_t gameId = 0;
    int32_t cookie = 0;  // a secret number
    // Until when a request to leave can only mean the match before, from which the server has taken the player to this
    // one. His client hasn't heard of this one yet.
    int64_t unknownUntil = 0;
    // The game link of a client that seems to have ended, see LetRobotsPlayForEndedClients. Null for all others.
    ServerFront::Link silentLink = nullptr;
  };
  // What a player has still to hear of the end.
  struct HeldResult {
    Text modeName;                   // of the match of `own`, as a text key
    Ref<PlayerGameCompleteMsg> own;  // null while it hasn't been made
    Ref<GameCompleteMsg> outcome;    // null while the match goes on, or once it is sent
    int64_t due = 0;                 // The outcome waits no longer than until this time.
    // When `own` was sent, by NetClock. It is kept until his client has been heard after that, as nobody notices at
    // once that a link has died.
    std::optional<double> sentAt;
  };
  void SendHeldResult(int32_t playerId, bool withOwn);
  void GiveUpHeldResult(int32_t playerId);
  void SendDueResults();
  void LetRobotsPlayForEndedClients();
  Ref<LobbyStartGameMsg> Admit(int32_t playerId, int32_t gameId);
  Match* MatchByTicket(int32_t playerId) const;  // null without a ticket

  std::vector<std::unique_ptr<Match>> myMatches;
  Map<int32_t, Ticket> myTickets = Empty;          // by player id
  Map<int32_t, HeldResult> myHeldResults = Empty;  // by player id

 public:
  struct Saved {
    int32_t LastGameId = 0;
    DESCRIBE(Saved, LastGameId)
  } saved;
};
