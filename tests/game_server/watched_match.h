#pragma once
// Plays a match by its steps alone and counts what its heroes do, as somebody who looks on would.
//
//   WatchedMatch watched(games.CreateMatch(order));
//   watched.Play();
//   EXPECT_GT(watched.sums["kicks to a mate"], 10);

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
  // What all heroes together have done, by its name. What goes on for a while is counted in seconds.
  std::map<std::string, double> sums;
  double longestStand = 0;    // seconds in one and the same spot
  double longestInAMate = 0;  // seconds so near to a mate that the two can't be told apart

  void Play() {
    for (; match.phase != sim::Match::Phase::Over; Look()) match.Step();
    sums["time"] = match.SecondsSince(match.game->RelativeStartTime);
    for (auto* crate : myCrates) sums["crates"] += crate->gone;
  }

 private:
  // A hero in one step of the match.
  struct Seen {
    Vector3 pos;
    int32_t hp = 0;
    int32_t money = 0;
    sim::WeaponBody* weapon = nullptr;
    sim::WeaponBody* spare = nullptr;
    sim::Fighter* mount = nullptr;
    std::vector<sim::Pickup*> carried;
    bool alive = false;
    double timeStanding = 0;
    double timeInAMate = 0;
  };

  void Look() {
    if (match.phase != sim::Match::Phase::Playing) return;
    for (auto* body : match.All<sim::Body>()) {
      auto& drops = match.info.DropInfo.EntityIdList;
      if (drops.contains(body->ClassId())) myCrates.insert(body);
      if (auto* cast = dynamic_cast<sim::Cast*>(body)) LookAtCast(*cast);
      if (auto* arm = dynamic_cast<sim::WeaponBody*>(body); arm && arm->IsBall()) LookAtBall(*arm);
    }
    for (auto& seat : match.seats)
      if (seat.fighter) LookAtHero(*seat.fighter);
    if (auto bomb = match.game.As<GameTeamC4>()) LookAtRounds(*bomb);
  }

  void LookAtCast(const sim::Cast& cast) {
    bool isNew = myCasts.insert(cast.Id()).second;
    if (!isNew) return;
    ++sums["skill " + std::to_string(cast.ClassId())];
    auto* caster = dynamic_cast<sim::Fighter*>(match.Find(cast.self.SourceInfo.Id));
    bool canAim = caster && caster->weapon && caster->weapon->entity.As<WeaponAimEntity>();
    if (canAim && cast.self.WeaponId == caster->weapon->Id())
      ++sums[caster->Doing(MyActionType::Aim) ? "aimed shots" : "shots without aim"];
  }

  void LookAtHero(sim::Fighter& hero) {
    auto& last = mySeen[hero.Id()];
    Seen now{.pos = hero.Pos(),
             .hp = hero.self.Hp(),
             .money = hero.self.Money(),
             .weapon = hero.weapon,
             .spare = hero.spareWeapon,
             .mount = hero.mount,
             .carried = hero.carried,
             .alive = hero.Alive()};
    if (now.alive && last.alive && IsFree(hero)) {
      CountStanding(hero, last, now);
      CountGear(hero, last);
      CountFlight(hero, last, now);
    }

    bool armsHimself = now.weapon != last.weapon || now.spare != last.spare;
    if (now.alive && now.money < last.money) ++sums[armsHimself ? "weapons bought" : "other goods"];
    sums["blows"] += now.hp < last.hp;
    sums["falls"] += last.alive && !now.alive;
    last = now;
  }

  // Whether the hero can do what he likes.
  bool IsFree(const sim::Fighter& hero) const {
    using enum MyActionType;
    if (match.peace) return false;
    for (auto type : {Halt, Stun, Catched, Freeze, RidePlane, PlaceC4, DisposeC4, CoveredByBubble, Aim})
      if (hero.Doing(type)) return false;
    return true;
  }

  void CountStanding(const sim::Fighter& hero, const Seen& last, Seen& now) {
    bool stands = sim::Distance(now.pos, last.pos) < 0.002f;
    now.timeStanding = stands ? last.timeStanding + sim::kStepTime : 0;
    longestStand = std::max(longestStand, now.timeStanding);
    sums["life"] += sim::kStepTime;
    sums["standing"] += stands ? sim::kStepTime : 0;

    auto* mate = hero.Nearest(0, AutoAimType::Friend);
    bool isInMate = mate && sim::Distance(mate->Pos(), now.pos) < 0.3f;
    now.timeInAMate = isInMate ? last.timeInAMate + sim::kStepTime : 0;
    longestInAMate = std::max(longestInAMate, now.timeInAMate);

    constexpr float kBodyWidth = 1;  // metres, with hat and fists
    bool isCovered = std::ranges::any_of(match.fighters, [&](auto* other) {
      return other != &hero && other->seat && other->Alive() && sim::Distance(other->Pos(), now.pos) < kBodyWidth;
    });
    sums["in another's place"] += isCovered ? sim::kStepTime : 0;
  }

  void CountGear(const sim::Fighter& hero, const Seen& last) {
    sums["armed"] += hero.weapon ? sim::kStepTime : 0;
    sums["with a second weapon"] += hero.spareWeapon ? sim::kStepTime : 0;
    sums["switches"] += hero.weapon && hero.weapon == last.spare;
    sums["rides"] += hero.mount && !last.mount && hero.mount->Faction() == sim::Fighter::kMonsterFaction;
    for (auto* thing : last.carried) sums["used from the bag"] += thing->gone && thing->entity.As<ItemEntity>();
  }

  void CountFlight(const sim::Fighter& hero, const Seen& last, const Seen& now) {
    auto* foe = hero.NearestFoe(8);
    if (!foe || hero.self.HpPercent() >= 0.4f) return;
    bool flees = sim::Distance(now.pos, foe->Pos()) > sim::Distance(last.pos, foe->Pos()) + 0.06f;
    sums["weak"] += sim::kStepTime;
    sums["weak and running"] += flees ? sim::kStepTime : 0;
  }

  void LookAtBall(const sim::WeaponBody& ball) {
    bool flies = ball.Doing(MyActionType::WeaponFly);
    if (flies && !myBallFlies) {
      ++sums["kicks"];
      myKicker = ball.lastOwner;
    }
    myBallFlies = flies;
    if (!ball.owner || !myKicker) return;
    if (ball.owner != myKicker) ++sums[ball.owner->IsFoeOf(*myKicker) ? "kicks to a foe" : "kicks to a mate"];
    myKicker = nullptr;
  }

  void LookAtRounds(const GameTeamC4& bomb) {
    for (int32_t side : {0, 1}) {
      int32_t score = match.Score(side);
      if (score != myScores[side]) ++sums[myAttackers == side ? "rounds of attackers" : "rounds of defenders"];
      myScores[side] = score;
    }
    myAttackers = bomb.GetRoleFaction(RoleType::T);
  }

  std::map<int32_t, Seen> mySeen;  // by entity id: each hero in the last step
  std::set<int32_t> myCasts;       // the ids of those that were counted
  std::set<const sim::Body*> myCrates;
  sim::Fighter* myKicker = nullptr;  // the fighter who has kicked the ball; null once somebody has it
  bool myBallFlies = false;
  int32_t myScores[2]{};
  int32_t myAttackers = -1;  // the side that attacks in this round
};
