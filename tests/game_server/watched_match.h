#pragma once
// Plays a match by its steps alone and counts what its heroes do, as somebody who looks on would.

#include <map>
#include <set>

#include "model/game_modes.h"
#include "model/item_entities.h"
#include "server/game/cast.h"
#include "server/game/mode.h"
#include "server/game/pickup.h"
#include "server/game/weapon_body.h"

class WatchedMatch {
 public:
  explicit WatchedMatch(sim::Match& match) : match(match) {}

  sim::Match& match;
  std::map<std::string, double> sums;           // of all heroes; times in seconds
  double longestStand = 0, longestInAMate = 0;  // in one and the same spot

  void Play() {
    for (; match.phase != sim::Match::Phase::Over; Look()) match.Step();
    sums["time"] = match.SecondsSince(match.game->RelativeStartTime);
    for (auto* crate : myCrates) sums["crates"] += crate->gone;
  }

 private:
  struct Seen {
    Vector3 pos;
    int32_t hp = 0, money = 0;
    sim::WeaponBody *weapon = nullptr, *spare = nullptr;
    sim::Fighter* mount = nullptr;
    std::vector<sim::Pickup*> carried;
    bool alive = false;
    double stands = 0, stuck = 0;
  };

  void Look() {
    if (match.phase != sim::Match::Phase::Playing) return;
    for (auto* body : match.All<sim::Body>()) {
      auto drops = match.info.DropInfo.EntityIdList;
      if (drops.contains(body->ClassId())) myCrates.insert(body);
      if (auto* cast = dynamic_cast<sim::Cast*>(body); cast && myCasts.insert(cast->Id()).second) Look(*cast);
      if (auto* arm = dynamic_cast<sim::WeaponBody*>(body); arm && arm->IsBall()) LookAtTheBall(*arm);
    }
    for (auto& seat : match.seats)
      if (seat.fighter) Look(*seat.fighter);
    if (auto bomb = match.game.As<GameTeamC4>()) LookAtTheRounds(*bomb);
  }

  void Look(const sim::Cast& cast) {
    ++sums["skill " + std::to_string(cast.ClassId())];
    auto* caster = dynamic_cast<sim::Fighter*>(match.Find(cast.self.SourceInfo.Id));
    bool aims = caster && caster->weapon && caster->weapon->entity.As<WeaponAimEntity>();
    if (aims && cast.self.WeaponId == caster->weapon->Id())
      ++sums[caster->Doing(MyActionType::Aim) ? "aimed shots" : "shots without aim"];
  }

  void Look(sim::Fighter& hero) {
    using enum MyActionType;
    auto& last = mySeen[hero.Id()];
    Seen now{hero.Pos(),       hero.self.Hp(), hero.self.Money(), hero.weapon,
             hero.spareWeapon, hero.mount,     hero.carried,      hero.Alive()};
    bool free = now.alive && last.alive && !match.peace;
    for (auto type : {Halt, Stun, Catched, Freeze, RidePlane, PlaceC4, DisposeC4, CoveredByBubble, Aim})
      free = free && !hero.Doing(type);
    if (free) {
      bool stands = sim::Distance(now.pos, last.pos) < 0.002f;
      now.stands = stands ? last.stands + sim::kStepTime : 0;
      longestStand = std::max(longestStand, now.stands);
      sums["life"] += sim::kStepTime;
      sums["standing"] += stands ? sim::kStepTime : 0;
      auto* mate = hero.Nearest(0, AutoAimType::Friend);
      now.stuck = mate && sim::Distance(mate->Pos(), now.pos) < 0.3f ? last.stuck + sim::kStepTime : 0;
      longestInAMate = std::max(longestInAMate, now.stuck);
      sums["armed"] += hero.weapon ? sim::kStepTime : 0;
      sums["with a second weapon"] += hero.spareWeapon ? sim::kStepTime : 0;
      sums["switches"] += hero.weapon && hero.weapon == last.spare;
      sums["rides"] += hero.mount && !last.mount && hero.mount->Faction() == sim::Fighter::kMonsterFaction;
      for (auto* thing : last.carried) sums["used from the bag"] += thing->gone && thing->entity.As<ItemEntity>();
      if (auto* foe = hero.NearestFoe(8); foe && hero.self.HpPercent() < 0.4f) {
        bool flees = sim::Distance(now.pos, foe->Pos()) > sim::Distance(last.pos, foe->Pos()) + 0.06f;
        sums["weak"] += sim::kStepTime;
        sums["weak and running"] += flees ? sim::kStepTime : 0;
      }
    }
    bool armsHimself = now.weapon != last.weapon || now.spare != last.spare;
    if (now.alive && now.money < last.money) ++sums[armsHimself ? "weapons bought" : "other goods"];
    sums["blows"] += now.hp < last.hp;
    sums["falls"] += last.alive && !now.alive;
    last = now;
  }

  void LookAtTheBall(const sim::WeaponBody& ball) {
    bool flies = ball.Doing(MyActionType::WeaponFly);
    if (flies && !std::exchange(myFlies, flies)) {
      ++sums["kicks"];
      myKicker = ball.lastOwner;
    }
    myFlies = flies;
    if (!ball.owner || !myKicker) return;
    auto* kicker = std::exchange(myKicker, nullptr);
    if (ball.owner != kicker) ++sums[ball.owner->IsFoeOf(*kicker) ? "kicks to a foe" : "kicks to a mate"];
  }

  void LookAtTheRounds(const GameTeamC4& bomb) {
    for (int32_t side : {0, 1})
      if (int32_t score = match.Score(side); score != std::exchange(myScores[side], score))
        ++sums[myAttackers == side ? "rounds of attackers" : "rounds of defenders"];
    myAttackers = bomb.GetRoleFaction(RoleType::T);
  }

  std::map<int32_t, Seen> mySeen;  // by character
  std::set<int32_t> myCasts;
  std::set<const sim::Body*> myCrates;
  sim::Fighter* myKicker = nullptr;
  bool myFlies = false;
  int32_t myScores[2]{}, myAttackers = -1;
};
