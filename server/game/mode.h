#pragma once
// The rules of one kind of match. A mode is a class named after its GameType, and one line:
//
//   class TeamNormal : public ModeOf<GameTeamNormal, GameInfoTeamNormal> { … };
//   MODE(TeamNormal)

#include "server/game/robot.h"

namespace sim {

class Mode {
 public:
  explicit Mode(Match& match) : match(match) {}
  virtual ~Mode() = default;
  Match& match;

  virtual int32_t HeroCount() const { return 1; }  // that each player chooses
  virtual Pose StartOf(const Seat& seat) { return StartAt(StartAreaOf(seat.Faction()), seat.indexInFaction); }
  virtual void SpawnFighters();   // brings on the fighters, just before the start
  virtual void MatchStarted() {}  // just after it
  virtual void Step() {}
  virtual void PlayerConnected(Seat&) {}  // tells him what no record holds

  virtual void PlayerLeft(Seat&) {}  // while others play on; a robot has taken over his hero

  virtual void FighterAttacked(Fighter&) {}                  // hurt or caught, and alive
  virtual void FighterDied(Fighter& dead, Fighter* killer);  // the dead come back if the game says so, monsters vanish
  virtual int32_t KillMoney(const Fighter& dead) const;
  virtual bool MayTake(const Fighter&, const Pickup&) const { return true; }
  virtual void PickupOwnerChanged(Fighter&, Pickup&) {}  // from now on, or no longer

  // ---- for robots

  virtual AIInfo SettingsOf(const Fighter&) const { return {}; }  // when one takes him over
  virtual std::optional<Errand> ErrandOf(Fighter&) { return {}; }
  virtual void VoiceMessageSent(Fighter&, VoiceMsgType) {}  // by a player of their side
  bool IsHomeOfFoes(int32_t faction, Vector3 place) const;  // where they come back, and should have room to breathe

  virtual int32_t RankingScore(int32_t faction) const { return match.Score(faction); }  // the higher, the better
  int32_t RankOf(int32_t faction) const;
  virtual int32_t LeadingFaction() const;  // who wins when the time is up; -1 for a draw
  virtual Ref<MySerializable> OtherData(const MatchResult&) const { return nullptr; }

  using Make = std::unique_ptr<Mode> (*)(Match&);
  static Map<GameType, Make>& All();

 protected:
  virtual int32_t StartAreaOf(int32_t faction) const { return faction; }  // of the map, where it starts
  virtual bool CanRelive() const { return match.info.ReliveWhileDie; }
  Pose StartAt(int32_t side, int32_t index);
  int32_t FactionCount() const { return match.info.FactionPlayerCount.Count(); }
  int32_t Survivors(int32_t faction) const;
  bool AddScore(int32_t faction, int32_t points);  // true when that wins the match
  void Award(Fighter& fighter, int32_t points);    // to his own score
  void ReliveIn(Fighter& dead, float seconds, const std::function<void()>& then = {});
  Fighter& AddMonster(int32_t classId, Vector3 pos, int32_t level = 0, const AIInfo& settings = {});
  static void Raise(Fighter& monster, int32_t level);
};

template <class Record, class Settings, class Base = Mode>
class ModeOf : public Base {
 public:
  using Base::Base;

 protected:
  Record& game = this->match.game.template To<Record>();
  const Settings& info = dynamic_cast<const Settings&>(this->match.info);
};

#define MODE(Class)                                                                                           \
  [[maybe_unused]] static const bool sMode##Class =                                                           \
      (Mode::All().Add(GameType::Class,                                                                       \
                       [](Match& match) -> std::unique_ptr<Mode> { return std::make_unique<Class>(match); }), \
       true);

}  // namespace sim
