// The modes that two sides play in rounds, each of which scores a point.

#include <fmt/format.h>

#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "model/game_modes.h"
#include "model/item_entities.h"
#include "model/scenery_info.h"
#include "server/game/command.h"
#include "server/game/gear.h"
#include "server/game/scenery.h"

namespace sim {
namespace {

using Type = MyActionType;

class Rounds : public ModeOf<GameTeamMatch, GameInfoTeamMatch> {
 public:
  using ModeOf::ModeOf;

  void Begin() override {
    for (auto& seat : match.seats) seat.fighter->SetMoney(info.StartMoney);
    // The clients' screens come with the start, and must stand to hear of the first round.
    constexpr float kLead = 1;
    match.peace = true;
    Freeze(kLead + kStep);
    match.After(kLead, [this] { StartRound(); });
  }
  void Step() override {
    if (game.IsStarted) Play(match.Since(game.RelativeMatchStartTime));
  }

 protected:
  virtual void Play(float seconds) = 0;
  virtual void BeforeBreak() {}  // between two rounds
  virtual void Between() {}      // when it is over

  virtual void StartRound() {
    ++myRound;
    match.peace = false;
    game.StartMatch(match.Now());
    match.Tell(MsgType::GAME_START_MATCH, match.Now());
  }

  void EndRound(int32_t winner, bool last = false) {
    match.peace = true;
    if (winner >= 0) last |= AddScore(winner, 1);
    game.EndMatch(winner);
    match.Tell<GameMatchEndMsg>(MsgType::GAME_END_MATCH, [&](auto& msg) { msg.Winner = winner; });
    if (!last) BeforeBreak();
    match.After(static_cast<float>(info.MatchInterval), [this, last] {
      if (last) return match.Finish(Leader());
      Between();
      Reset();
      StartRound();
    });
  }

  void Freeze(float seconds) {
    match.AtOnce([&] {
      for (auto& seat : match.seats) seat.fighter->Status(Type::Halt, seconds);
    });
  }
  // Whether a second has gone by since the last time.
  bool Tick() { return match.Since(myTickTime) >= 1 && (myTickTime = match.Now()); }

  int32_t myRound = 0;

 private:
  void Reset() {
    auto reset = New<ResetMatchMsg>();
    for (auto& seat : match.seats) {
      auto& fighter = *seat.fighter;
      fighter.Reset(StartOf(seat));
      reset->CharacterList.push_back(fighter.Id());
      reset->PosList.push_back(fighter.Pos());
      reset->RotList.push_back(fighter.Rot());
    }
    std::vector<Body*> used;
    for (auto* arm : match.All<Arm>())
      if (!arm->owner ? arm->lastOwner != nullptr : info.DestroyWeaponHasOwner) used.push_back(arm);
    match.Remove(used);
    match.Tell(MsgType::GAME_RESET_MATCH, reset);
    for (auto* arm : match.All<Arm>()) arm->Refill();
    for (auto& seat : match.seats) seat.fighter->SetMoney(seat.fighter->self.Money() + info.MoneyEachMatch);
  }

  int32_t myTickTime = 0;
};

// The last side standing takes the round, while poison closes in from both ends.
class TeamArena : public ModeOf<GameTeamArena, GameInfoTeamArena, Rounds> {
 public:
  using ModeOf::ModeOf;

  int32_t KillMoney(const Fighter& dead) const override { return Formula::KILL_MONEY_ARENA(dead.self.Level, true, 1); }
  std::optional<Errand> ErrandOf(Fighter& robot) override {
    if (!game.IsStarted || !IsPoisoned(robot, 1.5f)) return {};
    return Errand{{robot.Pos().x, 0, info.SafeCenter.y}, true};
  }

 private:
  bool IsPoisoned(const Fighter& fighter, float margin) const {
    auto safe = info.SafeAreaAt(match.Since(game.RelativeMatchStartTime), game.GameListType);
    return safe.started && std::abs(fighter.Pos().z - info.SafeCenter.y) + margin >= safe.size.y / 2;
  }

  void Play(float) override {
    constexpr int32_t kPoison = 250;
    if (Tick())
      for (auto& seat : match.seats)
        if (IsPoisoned(*seat.fighter, 0)) seat.fighter->Hurt(kPoison, {.effectId = Hazard::kGas});
    bool first = Survivors(0) > 0, second = Survivors(1) > 0;
    if (!first || !second) EndRound(first ? 0 : second ? 1 : -1);
  }
};
MODE(TeamArena)

// One side must plant a bomb at a site and guard it until it goes off; after some rounds they change places.
class TeamC4 : public ModeOf<GameTeamC4, GameInfoTeamC4, Rounds> {
 public:
  explicit TeamC4(Match& match) : ModeOf(match) {
    game.SetRoleFaction(RoleType::T, info.DefaultTFaction);
    game.SetRoleFaction(RoleType::CT, info.DefaultCTFaction);
  }

  Pose StartOf(const Seat& seat) override {
    return StartAt(Attacks(seat.Faction()) ? info.DefaultTFaction : info.DefaultCTFaction, seat.index);
  }
  int32_t KillMoney(const Fighter& dead) const override { return Formula::KILL_MONEY_C4(dead.self.Level, true, 1); }
  void Died(Fighter& dead, Fighter*) override {
    if (!info.CanRelive) return;
    ReliveIn(dead, game.GetReliveTime(dead.self), [this, &dead] { game.AddReliveTime(dead.self); });
  }
  void Struck(Fighter& fighter) override { Release(fighter); }
  void Rejoined(Seat& seat) override { myOffered.erase(seat.Id()); }

  bool MayTake(const Fighter& fighter, const Pickup& thing) const override {
    return game.MayTake(fighter.Faction(), thing.ClassId());
  }
  void Carries(Fighter& fighter, Pickup& thing) override {
    if (&thing != myBomb || myBomb->fixed || myBomb->gone) return;
    thing.owner ? Tell(MsgType::GAME_PICKUP_C4, C4State::Pickup, &fighter)
                : Tell(MsgType::GAME_DROP_C4, C4State::Drop, &fighter);
  }

  // The action button plants or defuses while it is held.
  int32_t Press(Fighter& fighter) {
    if (!CanWork(fighter) || !fighter.Can(Type::Skill)) return ErrCode::C4_NO_HIT;
    if (fighter.Doing(Type::PlaceC4) || fighter.Doing(Type::DisposeC4)) return 0;
    fighter.Halt();
    bool plants = !myBomb->fixed;
    float time = plants ? info.PlaceTime : game.GetTool(fighter.self) ? info.QuickDisposeTime : info.DisposeTime;
    auto& work = plants ? fighter.Do(New<PlaceC4ActionEntity>(), time) : fighter.Do(New<DisposeC4ActionEntity>(), time);
    work.step = [this, &fighter, place = fighter.Pos()](float) {
      if (!CanWork(fighter) || !fighter.Can(Type::Skill) || Distance(place, fighter.Pos()) > 0.5f) Release(fighter);
      return false;
    };
    work.ended = [this, &fighter, plants](bool broken) {
      if (!broken) plants ? Plant(fighter) : Defuse(fighter);
    };
    return 0;
  }
  void Release(Fighter& fighter) { fighter.End(Type::PlaceC4), fighter.End(Type::DisposeC4); }

  std::optional<Errand> ErrandOf(Fighter& robot) override {
    if (!game.IsStarted) return {};
    if (CanWork(robot) && !robot.NearestFoe(4)) Press(robot);
    bool attacks = Attacks(robot.Faction());
    constexpr float kRunTime = 3;
    if (myBomb->fixed && match.Since(Bomb().RelativePlaceTime) > info.ExplodeTime - kRunTime)
      return Errand{myBomb->Pos() + Towards(myBomb->Pos(), {}) * (2 * kBlast), true};
    if (myBomb->fixed) return Errand{myBomb->Pos(), !attacks && !robot.NearestFoe(6), attacks ? 3.f : 1.f};
    if (attacks && !myBomb->owner) return Errand{myBomb->Pos(), !robot.NearestFoe(4), 0};
    auto sites = Sites();
    auto* site = sites[static_cast<size_t>(attacks ? myRound : robot.seat->index) % sites.size()];
    return Errand{site->Pos(), myBomb->owner == &robot && !robot.NearestFoe(3), 2};
  }

 private:
  static constexpr float kBlast = 7;

  bool Attacks(int32_t faction) const { return game.GetRoleType(faction) == RoleType::T; }
  AccessoryC4Entity& Bomb() const { return myBomb->entity.To<AccessoryC4Entity>(); }

  std::vector<Body*> Sites() const {
    auto sites = match.All<Body>();
    std::erase_if(sites, [](Body* body) { return body->entity->Info()->EntityType != EntityType::C4Region; });
    return sites;
  }

  bool CanWork(const Fighter& fighter) const {
    if (!game.IsStarted || !fighter.Alive()) return false;
    if (myBomb->fixed)
      return !Attacks(fighter.Faction()) &&
             Touches(*Bomb().AccessoryC4Info()->DisposePhyInfo, myBomb->Pos(), myBomb->Rot(), fighter.Pos());
    return myBomb->owner == &fighter && std::ranges::any_of(Sites(), [&](Body* site) {
             auto& shape = *dynamic_cast<const C4RegionInfo&>(*site->entity->Info()).PhyList[0];
             return Touches(shape, site->Pos(), site->Rot(), fighter.Pos());
           });
  }

  void Tell(int32_t type, C4State state, const Fighter* by) {
    Bomb().State = state;
    match.Tell<C4Msg>(type, [&](auto& msg) {
      msg.EntityId = myBomb->Id(), msg.State = state, msg.PlayerId = by->PlayerId(), msg.RelativeTime = match.Now();
    });
  }

  void Plant(Fighter& fighter) {
    myBomb->fixed = true;
    myBomb->Drop(fighter.Pos());
    myPlanter = &fighter;
    Bomb().RelativePlaceTime = match.Now();
    ++game.PlaceC4CountDict[fighter.PlayerId()];
    Award(fighter, info.PlaceC4Score);
    Tell(MsgType::GAME_PLACE_C4, C4State::Start, &fighter);
  }

  void Defuse(Fighter& fighter) {
    game.FireDisposeC4(fighter.PlayerId());
    Award(fighter, info.DisposeC4Score);
    Tell(MsgType::GAME_DISPOSE_C4, C4State::Dispose, &fighter);
    EndRound(fighter.Faction());
  }

  void Explode() {
    constexpr int32_t kDamage = 10'000, kEffect = 1002;
    Tell(MsgType::GAME_EXPLODE_C4, C4State::Explode, myPlanter);
    myPlanter->SetOff(Bomb().AccessoryC4Info()->ExplosionSkillID, myBomb->Pos());
    for (auto& seat : match.seats)
      if (Distance(seat.fighter->Pos(), myBomb->Pos()) < kBlast)
        seat.fighter->Hurt(kDamage, {.body = myBomb, .effectId = kEffect});
    EndRound(myPlanter->Faction());
  }

  void StartRound() override {
    Rounds::StartRound();
    auto freeze = static_cast<float>(info.FreezonTime);
    match.Tell(MsgType::GAME_BEFORE_C4_START);
    Freeze(freeze);
    for (auto* shop : match.All<Shop>()) shop->Step(), shop->Open(true);  // who stands in it is told so first
    std::vector<Fighter*> attackers;
    for (auto& seat : match.seats)
      if (Attacks(seat.Faction())) attackers.push_back(seat.fighter);
    auto& carrier = *attackers[static_cast<size_t>(myRound - 1) % attackers.size()];
    myBomb = &match.Add<Pickup>(info.C4ClassID, carrier.Pos(), carrier.Rot());
    myBomb->GiveTo(carrier);
    match.After(freeze, [this] {
      game.RelativeMatchStartTime = match.Now();
      match.Tell(MsgType::GAME_C4_START);
    });
  }

  void Play(float seconds) override {
    for (auto* shop : match.All<Shop>())
      if (auto& counter = shop->entity.To<ManualStoreEntity>(); counter.Enable)
        if (match.Since(counter.RelativeLastOpenTime) > static_cast<float>(counter.ManualStoreInfo()->OpenTime))
          shop->Open(false);
    int32_t attackers = game.GetRoleFaction(RoleType::T), defenders = game.GetRoleFaction(RoleType::CT);
    auto wiped = [&](int32_t faction) { return !info.CanRelive && Survivors(faction) == 0; };
    if (myBomb->fixed && match.Since(Bomb().RelativePlaceTime) >= info.ExplodeTime)
      Explode();
    else if (wiped(defenders))
      EndRound(attackers);
    else if (!myBomb->fixed && (wiped(attackers) || seconds >= static_cast<float>(info.MatchTime)))
      EndRound(defenders);
  }

  void Step() override {
    Rounds::Step();
    for (auto& seat : match.seats) {
      if (!seat.link) continue;
      if (!CanWork(*seat.fighter)) {
        if (myOffered.erase(seat.Id())) match.TellOne(&seat, MsgType::GAME_HIDE_ACTION_BTN);
      } else if (myOffered.Add(seat.Id())) {
        match.TellOne(&seat, MsgType::GAME_SHOW_ACTION_BTN, Filled<ActionBtnMsg>([&](auto& msg) {
          msg.BtnText = myBomb->fixed ? "bomb_defuse" : "bomb_plant";
        }));
      }
    }
  }

  void Between() override { match.Remove(*myBomb); }

  // Told in time for the next round.
  void BeforeBreak() override {
    if (myRound != info.ChangeRoleScore) return;
    game.ExchangeRole();
    match.Tell(MsgType::GAME_EXCHANGE_ROLE);
  }

  Pickup* myBomb = nullptr;  // fixed once it is planted
  Fighter* myPlanter = nullptr;
  Set<int32_t> myOffered;  // the players who see the action button
};
MODE(TeamC4)
COMMAND(GAME_BTN_ACTION_DOWN, &TeamC4::Press)
COMMAND(GAME_BTN_ACTION_UP, &TeamC4::Release)

// Who touches the ball has it until he kicks it or is hit. Each goal ends a round; the clock stands still meanwhile.
class TeamBall : public ModeOf<GameTeamBall, GameInfoTeamBall, Rounds> {
 public:
  using ModeOf::ModeOf;

  void Struck(Fighter& fighter) override {
    if (myBall->owner != &fighter) return;
    myBall->Drop(match.Around(fighter.Pos(), 2.5f));
    myLoseTime = match.Now();
  }

  std::optional<Errand> ErrandOf(Fighter& robot) override {
    if (!game.IsStarted) return {};
    Vector3 goal = GateOf(1 - robot.Faction());
    auto* carrier = myBall->owner;
    if (carrier == &robot) {
      float way = Distance(robot.Pos(), goal);
      if (way < myBall->info.ThrowInfo.Dist || (robot.NearestFoe(2) && match.Chance(0.3f)))
        robot.Throw({Facing(goal + Vector3{match.Random(-3.5f, 3.5f), 0, 0} - robot.Pos()), true});
      return Errand{goal, true, 0};
    }
    if (carrier && !carrier->IsFoeOf(robot))  // it runs ahead on a wing
      return Errand{Vector3::Lerp(carrier->Pos(), goal, 0.4f) + Vector3{robot.seat->index % 2 ? 4.f : -4.f, 0, 0}};
    bool keeps = robot.seat->index == 2 && Distance(myBall->Pos(), GateOf(robot.Faction())) > 10;
    if (keeps) return Errand{Vector3::Lerp(GateOf(robot.Faction()), myBall->Pos(), 0.2f), true};
    return Errand{myBall->Pos(), true, carrier ? 0.8f : 0};
  }

 private:
  static constexpr float kKickOffTime = 2, kLoseTime = 0.8f, kBarHeight = 1.8f;

  Vector3 GateOf(int32_t faction) const { return info.GatePos[static_cast<size_t>(faction)]; }  // that it defends

  void TellClock(int32_t type, float seconds) {
    game.RelativeMatchStartTime = match.Now(), game.TotalTime = seconds;
    match.Tell<GameStringArrayMsg>(
        type, [&](auto& msg) { msg.List = {std::to_string(match.Now()), fmt::format("{}", seconds)}; });
  }

  void StartRound() override {
    Rounds::StartRound();
    Freeze(kKickOffTime);
    myBall = &match.Add<Arm>(info.BallClassID, info.BallPos, Quaternion::Identity());
    myCarrier = myPasser = nullptr;
    TellClock(MsgType::GAME_BALL_START, myRound == 1 ? info.TotalTime : myTimeLeft);
  }

  void Play(float seconds) override {
    myTimeLeft = game.TotalTime - seconds;
    bool high = myBall->Pos().y > kBarHeight;
    if (!myBall->owner && !high) Offer();
    if (auto* carrier = myBall->owner; carrier && carrier != myCarrier) Changed(*carrier);
    for (int32_t side : {0, 1})
      if (myCarrier && !high &&
          Touches(*info.Gate[static_cast<size_t>(side)], GateOf(side), Quaternion::Identity(), myBall->Pos()))
        return Goal(1 - side);
    if (info.TotalTime <= 0 || myTimeLeft > 0) return;
    if (Leader() >= 0 || std::exchange(myOvertime, true)) return match.Finish(Leader());
    TellClock(MsgType::GAME_BALL_OVERTIME, info.AddTime);
  }

  // To the nearest who touches it; who has just kicked or lost it must wait.
  void Offer() {
    auto& reach = *myBall->entity.To<WeaponBallEntity>().BallInfo()->AutoPickPhyInfo;
    bool fresh = myBall->Doing(Type::WeaponFly) || match.Since(myLoseTime) < kLoseTime;
    Fighter* taker = nullptr;
    for (auto& seat : match.seats) {
      auto* one = seat.fighter;
      if (!one->Alive() || !one->Can(Type::CatchWeapon) || (fresh && one == myCarrier)) continue;
      if (!Touches(reach, myBall->Pos(), Quaternion::Identity(), one->Pos(), one->Radius())) continue;
      if (!taker || Distance(one->Pos(), myBall->Pos()) < Distance(taker->Pos(), myBall->Pos())) taker = one;
    }
    if (taker) myBall->GiveTo(*taker, false);
  }

  void Changed(Fighter& carrier) {
    auto* last = std::exchange(myCarrier, &carrier);
    myPasser = last && !last->IsFoeOf(carrier) ? last : nullptr;
    if (!last || myPasser) return;
    ++carrier.seat->data->Steal;
    match.TellData(*carrier.seat);
    auto side = static_cast<size_t>(carrier.Faction());
    if (Touches(*info.DefenceArea[side], info.DefenceAreaPos[side], Quaternion::Identity(), carrier.Pos()))
      match.Tell(MsgType::GAME_BALL_DEFENCE_SUCCESS, carrier.Id());
  }

  void Goal(int32_t faction) {
    bool own = myCarrier->Faction() != faction;
    ++(own ? myCarrier->seat->data->OlongGoal : myCarrier->seat->data->Goal);
    Award(*myCarrier, own ? 0 : 1);
    if (myPasser && !own) ++myPasser->seat->data->Assistant, match.TellData(*myPasser->seat);
    myBall->Drop(myBall->Pos());
    myBall->End(Type::WeaponFly, myBall->Here());
    match.Tell(MsgType::GAME_BALL_GOAL, List{myCarrier->Id(), myCarrier->self.WinActionId, faction});
    EndRound(faction, myOvertime);
    // Out of all reach until the next round takes it away: its removal would end the clients' view of the scorer.
    myBall->Place(info.SceneMax * 2);
  }

  Arm* myBall = nullptr;
  Fighter *myCarrier = nullptr, *myPasser = nullptr;  // who had it last, and the friend from whom
  int32_t myLoseTime = 0;
  float myTimeLeft = 0;
  bool myOvertime = false;
};
MODE(TeamBall)

}  // namespace
}  // namespace sim
