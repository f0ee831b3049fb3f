#pragma once
// The rules of one kind of match. A mode is a class named after its GameType, and one line:
//
//   class TeamNormal : public ModeOf<GameTeamNormal, GameInfoTeamNormal> { … };
//   MODE(TeamNormal)
//
// `game` is then the match's record, which all clients have, and `info` the settings of Config/Game.

#include "server/game/robot.h"

namespace sim {

class Mode {
 public:
  explicit Mode(Match& match) : match(match) {}
  virtual ~Mode() = default;
  Match& match;

  // ---- the course of the match

  virtual int32_t HeroCount() const { return 1; }  // how many heroes each player chooses
  virtual Pose StartOf(const Seat& seat) { return StartAt(StartAreaOf(seat.Faction()), seat.indexInFaction); }
  virtual void LineUp();                  // Brings on the heroes, who stand still while the count-down runs.
  virtual void SpawnFighters() {}         // Brings on everybody else, just before the start.
  virtual void MatchStarted() {}          // just after it
  virtual void Step() {}                  // thirty times a second, from then on to the end
  virtual void PlayerConnected(Seat&) {}  // He comes into a running match. Sends him what no record holds.
  virtual void PlayerLeft(Seat&) {}       // Others play on, and a robot has taken over his hero.

  // ---- what happens in it

  virtual void FighterAttacked(Fighter&) {}  // It has been hurt or caught, and lives.
  // `killer` is null when nobody has hurt it lately. By default the dead come back if the game says so, and monsters
  // vanish.
  virtual void FighterDied(Fighter& dead, Fighter* killer);
  // Whether players who have fallen stay out. Otherwise they come back while the others fight on.
  virtual bool DeathIsFinal() const { return !match.info.ReliveWhileDie; }
  virtual int32_t KillMoney(const Fighter& dead) const;  // what its killer earns
  virtual bool MayTake(const Fighter&, const Pickup&) const { return true; }
  virtual void PickupOwnerChanged(Fighter&, Pickup&) {}  // The fighter has it from now on, or no longer.

  // ---- for robots

  virtual AIInfo SettingsOf(const Fighter&) const { return {}; }       // Called when a robot takes it over.
  virtual std::optional<Errand> ErrandOf(Fighter&) { return {}; }      // none: the robot does what it likes
  virtual void VoiceMessageSent(Fighter& /*sender*/, VoiceMsgType) {}  // A player has called his side.
  // Whether the mode calls robots back from there, as from poison. They then fetch nothing from such a place.
  virtual bool IsDeadly(Vector3 /*place*/) const { return false; }
  // What the players defend, and nobody can walk through. Null in other modes.
  virtual const Fighter* Castle() const { return nullptr; }
  bool IsHomeOfFoes(int32_t faction, Vector3 place) const;  // Foes come back to life there, and are left alone.

  // ---- who wins

  virtual int32_t RankingScore(int32_t faction) const { return match.Score(faction); }  // the higher, the better
  int32_t RankOf(int32_t faction) const;                                                // from 1
  virtual int32_t LeadingFaction() const;                                               // may be kDraw
  // Whether all players see a count-down that began before this time, and at whose end one side wins. If it runs when
  // the match's own time is over, the match goes on until it ends or is broken off, so that nobody is promised seconds
  // that don't come. A count-down that begins later doesn't prolong the match any further.
  virtual bool IsBeingDecidedSince(int32_t /*time*/) const { return false; }
  // What a player has done for his side that counts like a knock-out in his mark, such as planting a bomb.
  virtual int32_t Deeds(const Seat&) const { return 0; }
  // What counts like a knock-out, a help and a fall at once. An average player has as many of each, so an average share
  // gives an average mark.
  virtual int32_t BalancedDeeds(const Seat&) const { return 0; }
  // The one monster whom the players have come to beat. Seat::damageToBoss counts the damage to it. Null in other
  // modes.
  virtual const Fighter* MainFoe() const { return nullptr; }
  // What the result holds for this mode alone; null for none.
  virtual Ref<MySerializable> OtherData(const MatchResult&) const { return nullptr; }

  using Make = std::unique_ptr<Mode> (*)(Match&);
  static Map<GameType, Make>& All();

 protected:
  // Maps list their start positions by area. This is the area of a faction.
  virtual int32_t StartAreaOf(int32_t faction) const { return faction; }
  // Whether robots keep away from where foes come back to life. By default they do wherever the dead come back.
  virtual bool SparesHomes() const { return match.info.ReliveWhileDie; }
  Pose StartAt(int32_t area, int32_t index);
  int32_t FactionCount() const { return match.info.FactionPlayerCount.Count(); }
  int32_t Survivors(int32_t faction) const;
  bool AddScore(int32_t faction, int32_t points);  // true when that wins the match
  void Award(Fighter& fighter, int32_t points);    // The points go to the own score of the fighter's player.
  void ReliveIn(Fighter& dead, float seconds, const std::function<void()>& then = {});
  Fighter& AddMonster(int32_t classId, Vector3 pos, int32_t extraLevels = 0, const AIInfo& settings = {});
  static void Raise(Fighter& monster, int32_t levels);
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
