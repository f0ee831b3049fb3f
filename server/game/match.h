#pragma once
// One match on the game server: who takes part, the clock, everything that stands on the map, and the messages that
// tell the clients about it.
//
// The server doesn't send everything. Clients work out anger, energy, cool-downs and properties themselves, from the
// actions and hits that they are sent. The server keeps the same records by the same rules, so that a player who
// connects late gets the state that the others have.
//
// ARCHITECTURE.md explains the words of a match, such as body, cast and blow.
//
// A test may step a match by itself, let a robot play a player's hero, and bring the end forward:
//
//   auto& match = *server.Get<GameService>().MatchOf(id);
//   match.SeatOf(id)->fighter->SetRobotControl(true);
//   match.EndIn(10);

#include <list>
#include <map>
#include <random>

#include "model/game.h"
#include "model/records.h"
#include "model/track.h"
#include "server/game/game_service.h"
#include "server/game/ground.h"

struct CollectionInfo;

namespace sim {

struct Attacker;
class Body;
class Fighter;
class Mode;
class Replay;
class Terrain;

constexpr int32_t kStepsASecond = 30;
constexpr float kStepTime = 1.f / kStepsASecond;  // seconds
constexpr int32_t ToMilliseconds(float seconds) { return static_cast<int32_t>(seconds * 1000); }

constexpr int32_t kDraw = -1;  // stands in place of the faction that has won

// Makes a record and lets `fill` set its members: Filled<PlayerListMsg>([&](auto& msg) { msg.PlayerList = players; }).
template <class T>
Ref<T> Filled(auto&& fill) {
  auto record = New<T>();
  fill(*record);
  return record;
}

// The place of a player, a robot or a spectator in a match. Times are in milliseconds of Match::Now(), durations in
// seconds.
struct Seat {
  Ref<GamePlayerInfo> player;  // the player's name, hero and more, as all clients know it
  // What he has done in this match, as all clients know it. KillCount and HelpCount count the foes that he has knocked
  // out or helped with, OnceKillCount those since he last fell; Score is what the mode gives points for, and GameScore
  // the mark from 0 to 120 that stands in the result.
  Ref<GamePlayerData> data;
  int32_t indexInFaction = 0;  // counts the seats of one faction
  bool isRealPlayer = false;   // false for robots and spectators
  bool isSpectator = false;
  bool hasLeft = false;      // The player has left the match for good.
  bool hasLostLink = false;  // The player was connected and isn't any more.
  bool hasFinished = false;  // The player has been sent the result.
  int32_t resultBatch = 0;   // Players who get their results together share this number; 0 before.
  // A robot that plays for this seat plays as well as a player of this rank. Below 1 it is worse than any player.
  int32_t robotRank = 0;
  ServerFront::Link link;

  List<int32_t> lineUp;        // ids of the chosen heroes or their skins, 0 for an empty slot; most modes have one slot
  int32_t choiceDeadline = 0;  // At this time the server chooses for a player who hasn't.
  Fighter* fighter = nullptr;
  int32_t experienceCardId = 0;     // the card that lends the player this hero, 0 for a hero of his own
  int32_t observedCharacterId = 0;  // the character that the camera follows, 0 for the player's own
  int32_t aimingCharacterId = 0;    // the character whose aim the others see, as marks on the ground; 0 for none
  List<MyActionType> typesInReply;  // Actions that the reply to the player's request brings. SendTo leaves them out.
  int32_t comboKills = 0;           // kills in quick succession
  int32_t lastKillTime = 0;
  int64_t damageDealt = 0;    // dealt to foes in the whole match
  int64_t damageToBoss = 0;   // the part of it that Mode::MainFoe has taken
  float longestIdleTime = 0;  // the longest time without an operation of the player
  float totalTimeWithoutLink = 0;

  int32_t Id() const { return player->PlayerId; }
  int32_t Faction() const { return player->Faction; }
  Ref<GSerializable> ObservedCharacterMsg() const;  // tells whoever watches the player to follow the same character
};

// A list, so that references to a seat stay valid when others are removed.
struct Seats : std::list<Seat> {
  Seat& operator[](size_t index) { return *std::next(begin(), static_cast<ptrdiff_t>(index)); }
};

class Match {
 public:
  enum class Phase { Choosing, CountDown, Playing, Over };

  Match(GameService& service, const MatchOrder& order, int32_t id);
  ~Match();

  GameService& service;
  const MatchOrder order;
  const int64_t createTime;  // by LocalServer::Now; play starts later, when all have chosen their heroes
  const Ref<Game> game;
  // The match keeps its own reference, since a client in the same process may load the tables anew.
  const Ref<const GameInfo> heldInfo;
  const GameInfo& info = *heldInfo;
  Ground ground;
  Seats seats;  // the seats of players and robots; spectators have their own list
  std::unique_ptr<Mode> mode;
  std::unique_ptr<Terrain> terrain;  // only in games with a grid
  Phase phase = Phase::Choosing;
  bool peace = true;  // Nobody can be hurt before the start, between rounds and after the end.
  // The player who was to pay the ticket to this boss has left before the start, or has no ticket any more. So there is
  // no prize.
  bool isTicketUnpaid = false;

  // ---- time, in milliseconds since the game's InitTime

  int32_t Now() const { return static_cast<int32_t>(mySteps * 1000 / kStepsASecond); }
  float SecondsSince(int32_t time) const { return static_cast<float>(Now() - time) / 1000; }
  void Step();
  void CatchUp(int64_t clock);                            // steps the match up to this time of LocalServer::Now()
  void After(float seconds, std::function<void()> step);  // Dropped if the match ends before. 0: soon, not at once.
  void EndIn(float seconds) { myEndTime = Now() + ToMilliseconds(seconds); }  // Whoever leads at that time wins.

  // ---- chance

  float Random(float from, float to);
  int32_t RandomBelow(int32_t count) { return static_cast<int32_t>(myChance() % static_cast<uint32_t>(count)); }
  bool Chance(float probability) { return Random(0, 1) < probability; }
  int32_t RandomId(const List<int32_t>& ids, const List<int32_t>& weights);  // A missing weight counts as 1.
  Vector3 RandomPositionNear(Vector3 center, float radius);                  // always on the ground

  // ---- who takes part

  Seat* SeatOf(int32_t playerId);  // a player's or a spectator's seat; null when he has left
  int32_t SpectatorCount() const;
  void AddSpectator(int32_t playerId);
  void Connect(Seat& seat, const ServerFront::Link& link);  // sends the player the whole state of the match
  void Disconnect(Seat& seat);                              // A robot plays on until the player is back.
  void Leave(Seat& seat);

  // ---- the choice of heroes. Functions that return an int32_t return an ErrCode, 0 for success.

  void StartChoiceTimer(Seat& seat);  // The player's client can show the choice now, and its time begins.
  // `id` is that of a hero, of a hero's skin or of a card that lends a hero. 0 empties the slot.
  int32_t ChooseHero(Seat& seat, int32_t id, int32_t slot);
  int32_t ConfirmChoice(Seat& seat);
  void CancelNewChoice(Seat& seat);  // The player keeps the hero that is in the match already.

  // ---- bodies: everything on the map. A removed body stays in memory until the match ends, so pointers stay valid.

  template <class T, class... A>
  T& Add(A&&... args) {
    return static_cast<T&>(AddBody(std::make_unique<T>(*this, std::forward<A>(args)...)));
  }
  Body& Spawn(int32_t classId, Vector3 pos, Quaternion rot = Quaternion::Identity());
  Fighter& SpawnHero(Seat& seat, int32_t classId, const Pose& start);  // replaces the seat's last hero
  Fighter& SpawnHero(Seat& seat);                                      // the first hero, where the mode starts it
  void ShowTitle(Seat& seat);                                          // over the player's hero, if he has one
  // Runs `act`, and tells the clients of all bodies and actions that it adds in one message each. None of those may end
  // before `act` does.
  void AnnounceTogether(const std::function<void()>& act);
  void AnnounceAction(int32_t entityId, const Ref<ActionEntity>& action);
  void Remove(Body& body, bool immediately = false);  // `immediately`: clients show no animation of it.
  void Remove(const std::vector<Body*>& bodies);
  Body* Find(int32_t entityId) const;
  template <class T>
  std::vector<T*> All() const {
    std::vector<T*> found;
    for (auto& body : myBodies) {
      auto* candidate = dynamic_cast<T*>(body.get());
      if (candidate && !candidate->gone) found.push_back(candidate);
    }
    return found;
  }
  std::vector<Fighter*> fighters;
  std::vector<Body*> targets;             // everything that can be hit, the fighters included
  int32_t NewId() { return ++myLastId; }  // an id for an entity, or the cookie of an action

  // ---- messages to the clients. Announce sends one to everybody in the match and adds it to the replay.

  void Announce(int32_t type, const Ref<GSerializable>& msg = New<GameMessageData>());
  void Announce(int32_t type, int32_t value) { Announce(type, WithValue<GameIntMsg>(value)); }
  void Announce(int32_t type, const List<int32_t>& values);
  template <class T>
  void Announce(int32_t type, auto&& fill) {
    Announce(type, Filled<T>(fill));
  }
  void SendTo(const Seat* seat, int32_t type, const Ref<GSerializable>& msg = New<GameMessageData>());
  void LookAtOwnHero(Seat& seat);  // Whoever watches the player sees his own hero again, and not a mate.
  void EndMarks(Seat& seat);       // The player doesn't aim any more, so nobody sees his marks on the ground.

  // ---- counts and the end

  int32_t Score(int32_t faction) const { return game->FactionScoreRecorder->GetFactionScore(faction); }
  void SetScore(int32_t faction, int32_t score);
  void AnnouncePlayerData(const Seat& seat);
  void CountKill(Fighter& dead, const std::vector<Attacker>& attackers);  // The last attacker is the killer.
  // Sends these players their results while the match goes on for the others. A player who gives up before his side is
  // beaten gets `rank`, the rank that his side can expect; 0 stands for its present one.
  void SendEarlyResults(const std::vector<Seat*>& group, int32_t rank = 0);
  void Finish(int32_t winFaction);  // -1 for a draw
  bool CanBeDeleted() const;        // The match is over, and everybody has left or has had time to see the result.

 private:
  void FillSeats();
  // `robotHero` is the hero or skin that a robot plays; 0 leaves the choice to it.
  void AddSeat(int32_t playerId, int32_t faction, int32_t teamId, bool isRealPlayer, int32_t robotHero = 0);
  int32_t FreeIndexIn(int32_t faction) const;
  void SendWholeMatch(Seat& seat);
  bool AddRobot(int32_t faction, int32_t teamId = 0);  // returns false when all sample players have a seat already
  void CompleteHeart(Seat& robot);
  void PutHeartsInOrder();
  std::optional<int32_t> WantedRobotRank(int32_t faction) const;  // absent while there are no real players
  void SetRobotRank(Seat& seat);
  int32_t ChooseRobotHero(const Seat& seat);
  void FreeSeat(Seat& seat);
  bool IsChallenge() const;  // two players or two guilds fight each other, and nobody may take their places
  bool IsDeserted() const;   // all players have left, and nobody watches what the robots go on with
  void EndIfDeserted();
  bool HasMembers(int32_t faction) const;   // anybody who still takes part
  bool NeedsRobots(int32_t faction) const;  // to fill the free seats of this side

  void StepBodies();
  void SetGameConn(Seat& seat, int32_t gameConn);
  void TryStartCountDown();
  void ClearLineUp();
  void Start();
  bool HasHeroChoice(const Seat& seat) const;
  bool CanPlay(const Seat& seat, const CollectionInfo& item) const;
  void SetHero(Seat& seat, int32_t slot, int32_t id, int32_t experienceCardId);
  int32_t UsualHeroOf(const Seat& seat) const;
  int32_t FirstHeroOf(const Seat& seat) const;
  void EndChoice(Seat& seat);
  void FillLineUp(Seat& seat);

  Body& AddBody(std::unique_ptr<Body> body);
  bool TakeOffMap(Body& body);  // returns false when the body was removed before
  void DropRemovedBodies();
  List<Ref<GamePlayerInfo>> PlayerRecords() const;
  List<Ref<GameEntity>> EntityRecords() const;

  void CreditAttacker(const Attacker& attacker, Fighter& dead, bool isKiller);
  void CountPlayerKill(Fighter& killer, const Fighter& dead);
  MatchResult MakeResult(int32_t winFaction);
  void SendResult(Seat& seat, const MatchResult& result);
  void AssignResultBatch(const std::vector<Seat*>& group);
  void StoreReplay(MatchResult& result);

  int64_t mySteps;  // since the game's InitTime
  int32_t myLastId = 0;
  int32_t myLastResultBatch = 0;
  int32_t myLastAttendedTime = 0;  // when a player or a watcher was last there, in ms of the match
  int32_t myEndTime = 0;           // when the match ends by time, and once it is over, when it ended
  std::mt19937 myChance;
  std::multimap<int32_t, std::function<void()>> myTimers;  // by the time at which they are due
  Seats mySpectators;
  std::vector<std::unique_ptr<Body>> myBodies;
  std::vector<std::unique_ptr<Body>> myRemovedBodies;
  // While AnnounceTogether runs, these collect what it will send.
  Ref<EntityListAppearMsg> myEntitiesToAnnounce;
  Ref<ActionListMsg> myActionsToAnnounce;
  std::unique_ptr<Replay> myReplay;  // from the start to the end of the match
};

}  // namespace sim
