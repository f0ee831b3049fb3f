#pragma once
// One match on the server: its seats, its clock, everything in it, and what its clients are told of that.
//
// Much is never sent: clients work out anger, energy, cool-downs and properties from the actions and hits that they
// are told. The server keeps the same records by the same rules, so who comes late gets the state that the others have.
//
// A test may step a match by itself, lend a player's hero to a robot, and bring the end forward:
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

namespace sim {

struct Attacker;
class Body;
class Fighter;
class Mode;
class Replay;
class Terrain;

constexpr int32_t kStepsASecond = 30;
constexpr float kStepTime = 1.f / kStepsASecond;
constexpr int32_t ToMilliseconds(float seconds) { return static_cast<int32_t>(seconds * 1000); }

template <class T>
Ref<T> Filled(auto&& fill) {
  auto record = New<T>();
  fill(*record);
  return record;
}

// Of a player, a robot or a spectator.
struct Seat {
  Ref<GamePlayerInfo> player;
  Ref<GamePlayerData> data;
  int32_t indexInFaction = 0;  // within his faction
  bool isRealPlayer = false, isSpectator = false;
  bool hasLeft = false, hasLostLink = false;  // for good; he has had a link, and has none now
  bool hasFinished = false;                   // he has his result
  int32_t resultBatch = 0;                    // with whom he got it
  int32_t robotRank = 0;                      // the rank as which a robot plays for him
  ServerFront::Link link;

  List<int32_t> lineUp;        // the heroes that he has chosen; most modes take one
  int32_t choiceDeadline = 0;  // then he gets his usual one
  Fighter* fighter = nullptr;
  int32_t experienceCardId = 0;     // that has lent him that hero
  int32_t observedCharacterId = 0;  // the character that he follows in place of his own
  int32_t comboKills = 0, lastKillTime = 0;
  int64_t damageDealt = 0;                              // that he has done to foes
  float longestIdleTime = 0, totalTimeWithoutLink = 0;  // the longest that he did nothing, and all that he had no link

  int32_t Id() const { return player->PlayerId; }
  int32_t Faction() const { return player->Faction; }
};

// Each stays where it is while others are given up.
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
  const Ref<Game> game;
  const Ref<const GameInfo> heldInfo;  // a client in the same process may load its tables anew
  const GameInfo& info = *heldInfo;
  Ground ground;
  Seats seats;
  std::unique_ptr<Mode> mode;
  std::unique_ptr<Terrain> terrain;  // if its game has a grid
  Phase phase = Phase::Choosing;
  bool peace = true;  // nobody is hurt: before the start, between rounds and after the end

  // ---- time, in milliseconds since the game's InitTime

  int32_t Now() const { return static_cast<int32_t>(mySteps * 1000 / kStepsASecond); }
  float SecondsSince(int32_t time) const { return static_cast<float>(Now() - time) / 1000; }
  void Step();
  void CatchUp(int64_t clock);
  void After(float seconds, std::function<void()> step);                      // unless the match is over by then
  void EndIn(float seconds) { myEndTime = Now() + ToMilliseconds(seconds); }  // who leads then wins

  // ---- chance

  float Random(float from, float to);
  int32_t RandomBelow(int32_t count) { return static_cast<int32_t>(myChance() % static_cast<uint32_t>(count)); }
  bool Chance(float part) { return Random(0, 1) < part; }
  int32_t RandomId(const List<int32_t>& ids, const List<int32_t>& weights);  // an id without a weight has 1
  Vector3 RandomPositionNear(Vector3 center, float radius);                  // on the ground

  // ---- who takes part

  Seat* SeatOf(int32_t playerId);  // also of a spectator; none once he has left
  int32_t SpectatorCount() const;
  void AddSpectator(int32_t playerId);
  void Connect(Seat& seat, const ServerFront::Link& link);  // tells him all there is
  void Disconnect(Seat& seat);
  void Leave(Seat& seat);
  void StartChoiceTimer(Seat& seat);  // his scene stands
  int32_t ChooseHero(Seat& seat, int32_t id, int32_t slot);
  int32_t ConfirmChoice(Seat& seat);
  void CancelNewChoice(Seat& seat);  // his new choice: he keeps the hero that he has entered with

  // ---- what is in it. Bodies that are gone stay readable until the match is, so pointers to them are safe

  template <class T, class... A>
  T& Add(A&&... args) {
    return static_cast<T&>(AddBody(std::make_unique<T>(*this, std::forward<A>(args)...)));
  }
  Body& Spawn(int32_t classId, Vector3 pos, Quaternion rot = Quaternion::Identity());  // of whatever kind
  Fighter& SpawnHero(Seat& seat, int32_t classId, const Pose& at);                     // in place of his last one
  Fighter& SpawnHero(Seat& seat);                                                      // his first hero at his start
  // All that comes and all actions that begin meanwhile are told in one push each. None of them may end before it.
  void AnnounceTogether(const std::function<void()>& act);
  void AnnounceAction(int32_t entityId, const Ref<ActionEntity>& action);
  void Remove(Body& body, bool immediately = false);  // without its way out
  void Remove(const std::vector<Body*>& bodies);
  Body* Find(int32_t entityId) const;
  template <class T>
  std::vector<T*> All() const {
    std::vector<T*> found;
    for (auto& body : myBodies)
      if (auto* one = dynamic_cast<T*>(body.get()); one && !one->gone) found.push_back(one);
    return found;
  }
  std::vector<Fighter*> fighters;
  std::vector<Body*> targets;             // they and all else that can be hit
  int32_t NewId() { return ++myLastId; }  // for entities and the cookies of actions

  // ---- what the clients are told

  void Announce(int32_t type, const Ref<GSerializable>& msg = New<GameMessageData>());
  void Announce(int32_t type, int32_t value) { Announce(type, WithValue<GameIntMsg>(value)); }
  void Announce(int32_t type, const List<int32_t>& values);
  template <class T>
  void Announce(int32_t type, auto&& fill) {
    Announce(type, Filled<T>(fill));
  }
  void SendTo(const Seat* seat, int32_t type, const Ref<GSerializable>& msg = New<GameMessageData>());

  // ---- counts and the end

  int32_t Score(int32_t faction) const { return game->FactionScoreRecorder->GetFactionScore(faction); }
  void SetScore(int32_t faction, int32_t score);
  void AnnouncePlayerData(const Seat& seat);
  void CountKill(Fighter& dead, const std::vector<Attacker>& attackers);  // the last of them is the killer
  // Their results, ahead of the others'. Who gives up while his side goes on is told the place to expect.
  void SendEarlyResults(const std::vector<Seat*>& group, int32_t rank = 0);
  void Finish(int32_t winFaction);
  bool CanBeDeleted() const;  // over, and left by all or long ago

 private:
  void FillSeats();
  void AddSeat(int32_t playerId, int32_t faction, int32_t teamId, bool real);
  bool AddRobot(int32_t faction, int32_t teamId = 0);  // false when there is no sample player left for it
  std::optional<int32_t> WantedRobotRank(
      int32_t faction) const;  // that its robots should have, if there are real players
  void SetRobotRank(Seat& robot);
  int32_t ChooseRobotHero(const Seat& seat);
  void FreeSeat(Seat& seat);
  bool IsChallenge() const;  // of two players or guilds, in which nobody else takes part
  bool HasMembers(int32_t faction) const;
  void TryStartCountDown();
  void Start();
  void SetHero(Seat& seat, int32_t id, int32_t card, int32_t slot);
  void EndChoice(Seat& seat);
  Body& AddBody(std::unique_ptr<Body> body);
  bool TakeOffMap(Body& body);  // false when it has gone before
  List<Ref<GamePlayerInfo>> PlayerRecords() const;
  List<Ref<GameEntity>> EntityRecords() const;
  MatchResult MakeResult(int32_t winFaction);
  void SendResult(Seat& seat, const MatchResult& result);
  void AssignResultBatch(const std::vector<Seat*>& group);

  int64_t mySteps;
  int32_t myLastId = 0, myEndTime = 0, myLastResultBatch = 0;
  std::mt19937 myChance;
  std::multimap<int32_t, std::function<void()>> myTimers;
  Seats mySpectators;
  std::vector<std::unique_ptr<Body>> myBodies, myRemovedBodies;
  Ref<EntityListAppearMsg> myNewEntities;
  Ref<ActionListMsg> myNewActions;
  std::unique_ptr<Replay> myReplay;
};

}  // namespace sim
