// The modes that two sides play in rounds, each of which scores a point.

#include <fmt/format.h>

#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "model/game_modes.h"
#include "model/item_entities.h"
#include "model/scenery_info.h"
#include "model/store_info.h"
#include "server/game/command.h"
#include "server/game/gear.h"
#include "server/game/scenery.h"

namespace sim {
namespace {

using Type = MyActionType;

class Rounds : public ModeOf<GameTeamMatch, GameInfoTeamMatch> {
 public:
  using ModeOf::ModeOf;

  void MatchStarted() override {
    for (auto& seat : match.seats) seat.fighter->SetMoney(info.StartMoney);
    // The clients' screens come with the start, and must stand to hear of the first round.
    constexpr float kLead = 1;
    match.peace = true;
    Freeze(kLead + kStepTime);
    match.After(kLead, [this] { StartRound(); });
  }
  void Step() override {
    if (game.IsStarted) Play(match.SecondsSince(game.RelativeMatchStartTime));
  }

 protected:
  virtual void Play(float seconds) = 0;
  virtual void BreakStarted() {}  // between two rounds
  virtual void BreakEnded() {}    // when it is over

  virtual void StartRound() {
    ++myRound;
    match.peace = false;
    game.StartMatch(match.Now());
    match.Announce(MsgType::GAME_START_MATCH, match.Now());
  }

  void EndRound(int32_t winner, bool last = false) {
    match.peace = true;
    if (winner >= 0) last |= AddScore(winner, 1);
    game.EndMatch(winner);
    match.Announce<GameMatchEndMsg>(MsgType::GAME_END_MATCH, [&](auto& msg) { msg.Winner = winner; });
    if (!last) BreakStarted();
    match.After(static_cast<float>(info.MatchInterval), [this, last] {
      if (last) return match.Finish(LeadingFaction());
      BreakEnded();
      Reset();
      StartRound();
    });
  }

  void Freeze(float seconds) {
    match.AnnounceTogether([&] {
      for (auto& seat : match.seats) seat.fighter->AddStatus(Type::Halt, seconds);
    });
  }
  // Whether a second has gone by since the last time.
  bool Tick() { return match.SecondsSince(myTickTime) >= 1 && (myTickTime = match.Now()); }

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
    for (auto* arm : match.All<WeaponBody>())
      if (!arm->owner ? arm->lastOwner != nullptr : info.DestroyWeaponHasOwner) used.push_back(arm);
    match.Remove(used);
    match.Announce(MsgType::GAME_RESET_MATCH, reset);
    for (auto* arm : match.All<WeaponBody>()) arm->Refill();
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
    constexpr float kMargin = 1.5f;
    float room = Safe().size.y / 2 - kMargin;
    if (!game.IsStarted || room <= 0 || !IsPoisoned(robot, kMargin)) return {};
    return Errand{{robot.Pos().x, 0, info.SafeCenter.y}, true, room};
  }

 private:
  GameInfoTeamArena::SafeArea Safe() const {
    return info.SafeAreaAt(match.SecondsSince(game.RelativeMatchStartTime), game.GameListType);
  }
  bool IsPoisoned(const Fighter& fighter, float margin) const {
    auto safe = Safe();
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

  int32_t KillMoney(const Fighter& dead) const override { return Formula::KILL_MONEY_C4(dead.self.Level, true, 1); }
  void FighterDied(Fighter& dead, Fighter*) override {
    if (!info.CanRelive) return;
    ReliveIn(dead, game.GetReliveTime(dead.self), [this, &dead] { game.AddReliveTime(dead.self); });
  }
  void FighterAttacked(Fighter& fighter) override { Release(fighter); }
  void PlayerConnected(Seat& seat) override { myOffered.erase(seat.Id()); }

  bool MayTake(const Fighter& fighter, const Pickup& thing) const override {
    return game.CanFactionTake(fighter.Faction(), thing.ClassId());
  }
  void PickupOwnerChanged(Fighter& fighter, Pickup& thing) override {
    if (&thing != myBomb || myBomb->isPlanted || myBomb->gone) return;
    thing.owner ? AnnounceBomb(MsgType::GAME_PICKUP_C4, C4State::Pickup, &fighter)
                : AnnounceBomb(MsgType::GAME_DROP_C4, C4State::Drop, &fighter);
  }

  // The action button plants or defuses while it is held.
  int32_t Press(Fighter& fighter) {
    if (!CanWork(fighter) || !fighter.Can(Type::Skill)) return ErrCode::C4_NO_HIT;
    if (fighter.Doing(Type::PlaceC4) || fighter.Doing(Type::DisposeC4)) return 0;
    fighter.StopAtOnce();
    bool plants = !myBomb->isPlanted;
    float time = plants ? info.PlaceTime : game.GetTool(fighter.self) ? info.QuickDisposeTime : info.DisposeTime;
    auto& work = plants ? fighter.StartAction(New<PlaceC4ActionEntity>(), time)
                        : fighter.StartAction(New<DisposeC4ActionEntity>(), time);
    work.onStep = [this, &fighter, place = fighter.Pos()](float) {
      if (!CanWork(fighter) || !fighter.Can(Type::Skill) || Distance(place, fighter.Pos()) > 0.5f) Release(fighter);
      return false;
    };
    work.onEnd = [this, &fighter, plants](bool broken) {
      if (!broken) plants ? Plant(fighter) : Defuse(fighter);
    };
    return 0;
  }
  void Release(Fighter& fighter) {
    fighter.EndAction(Type::PlaceC4);
    fighter.EndAction(Type::DisposeC4);
  }

  void VoiceMessageSent(Fighter& caller, VoiceMsgType what) override {
    if (what == VoiceMsgType::AssembleA) myMeetings[caller.Faction()] = 0;
    if (what == VoiceMsgType::AssembleB) myMeetings[caller.Faction()] = 1;
  }

  std::optional<Errand> ErrandOf(Fighter& robot) override {
    constexpr float kRunTime = 3, kNear = 3;
    if (!game.IsStarted) return {};
    bool attacks = Attacks(robot.Faction());
    float left = myBomb->isPlanted ? info.ExplodeTime - match.SecondsSince(Bomb().RelativePlaceTime) : 0;
    bool hurries = myBomb->isPlanted && left < info.DisposeTime + kRunTime;
    if (CanWork(robot) && (hurries || !robot.NearestFoe(kNear))) Press(robot);
    if (myBomb->isPlanted && left < kRunTime)
      return Errand{myBomb->Pos() + Towards(myBomb->Pos(), {}) * (2 * kBlast), true};
    if (myBomb->isPlanted) return Errand{myBomb->Pos(), !attacks, attacks ? kNear : 0.8f};

    auto place = [&](size_t site) { return Sites()[site % Sites().size()]->Pos(); };
    auto* meeting = myMeetings.Find(robot.Faction());
    auto* carrier = myBomb->owner;
    if (attacks && !carrier) return Errand{myBomb->Pos(), true, 0};
    if (attacks && carrier == &robot) return Errand{place(meeting ? *meeting : mySite), !robot.NearestFoe(kNear), 1};
    if (meeting) return Errand{.to = place(*meeting), .within = kNear};
    if (attacks) return Errand{.to = carrier->Pos(), .urgent = !robot.NearestFoe(2 * kNear), .within = kNear};
    // One guards each site, and the others stand between.
    auto guard = static_cast<size_t>(robot.seat->indexInFaction);
    Vector3 post = guard < Sites().size() ? place(guard) : Vector3::Lerp(place(0), place(1), 0.5f);
    return Errand{.to = post, .within = kNear, .prey = carrier};
  }

 private:
  static constexpr float kBlast = 7;

  int32_t StartAreaOf(int32_t faction) const override {
    return Attacks(faction) ? info.DefaultTFaction : info.DefaultCTFaction;
  }
  bool CanRelive() const override { return info.CanRelive; }

  bool Attacks(int32_t faction) const { return game.GetRoleType(faction) == RoleType::T; }
  AccessoryC4Entity& Bomb() const { return myBomb->entity.To<AccessoryC4Entity>(); }

  std::vector<Body*> Sites() const {
    auto sites = match.All<Body>();
    std::erase_if(sites, [](Body* body) { return body->entity->Info()->EntityType != EntityType::C4Region; });
    return sites;
  }

  bool CanWork(const Fighter& fighter) const {
    if (!game.IsStarted || !fighter.Alive()) return false;
    if (myBomb->isPlanted)
      return !Attacks(fighter.Faction()) &&
             Touches(*Bomb().AccessoryC4Info()->DisposePhyInfo, myBomb->Pos(), myBomb->Rot(), fighter.Pos());
    return myBomb->owner == &fighter && std::ranges::any_of(Sites(), [&](Body* site) {
             auto& shape = *dynamic_cast<const C4RegionInfo&>(*site->entity->Info()).PhyList[0];
             return Touches(shape, site->Pos(), site->Rot(), fighter.Pos());
           });
  }

  void AnnounceBomb(int32_t type, C4State state, const Fighter* by) {
    Bomb().State = state;
    match.Announce<C4Msg>(type, [&](auto& msg) {
      msg.EntityId = myBomb->Id();
      msg.State = state;
      msg.PlayerId = by->PlayerId();
      msg.RelativeTime = match.Now();
    });
  }

  void Plant(Fighter& fighter) {
    myBomb->isPlanted = true;
    myBomb->Drop(fighter.Pos());
    myPlanter = &fighter;
    Bomb().RelativePlaceTime = match.Now();
    ++game.PlaceC4CountDict[fighter.PlayerId()];
    Award(fighter, info.PlaceC4Score);
    AnnounceBomb(MsgType::GAME_PLACE_C4, C4State::Start, &fighter);
  }

  void Defuse(Fighter& fighter) {
    game.FireDisposeC4(fighter.PlayerId());
    Award(fighter, info.DisposeC4Score);
    AnnounceBomb(MsgType::GAME_DISPOSE_C4, C4State::Dispose, &fighter);
    EndRound(fighter.Faction());
  }

  void Explode() {
    constexpr int32_t kDamage = 10'000, kEffect = 1002;
    AnnounceBomb(MsgType::GAME_EXPLODE_C4, C4State::Explode, myPlanter);
    myPlanter->SetOffSkill(Bomb().AccessoryC4Info()->ExplosionSkillID, myBomb->Pos());
    for (auto& seat : match.seats)
      if (Distance(seat.fighter->Pos(), myBomb->Pos()) < kBlast)
        seat.fighter->Hurt(kDamage, {.body = myBomb, .effectId = kEffect});
    EndRound(myPlanter->Faction());
  }

  void StartRound() override {
    Rounds::StartRound();
    auto freeze = static_cast<float>(info.FreezonTime);
    match.Announce(MsgType::GAME_BEFORE_C4_START);
    mySite = static_cast<size_t>(match.RandomBelow(static_cast<int32_t>(Sites().size())));
    myMeetings.clear();
    Freeze(freeze);
    for (auto* shop : match.All<Shop>()) {  // who stands in it is told so first
      shop->Step();
      shop->SetOpen(true);
    }
    std::vector<Fighter*> attackers;
    for (auto& seat : match.seats)
      if (Attacks(seat.Faction())) attackers.push_back(seat.fighter);
    auto& carrier = *attackers[static_cast<size_t>(myRound - 1) % attackers.size()];
    myBomb = &match.Add<Pickup>(info.C4ClassID, carrier.Pos(), carrier.Rot());
    myBomb->GiveTo(carrier);
    match.After(freeze, [this] {
      game.RelativeMatchStartTime = match.Now();
      match.Announce(MsgType::GAME_C4_START);
    });
  }

  void Play(float seconds) override {
    for (auto* shop : match.All<Shop>())
      if (auto& counter = shop->entity.To<ManualStoreEntity>(); counter.Enable)
        if (match.SecondsSince(counter.RelativeLastOpenTime) > static_cast<float>(counter.ManualStoreInfo()->OpenTime))
          shop->SetOpen(false);
    int32_t attackers = game.GetRoleFaction(RoleType::T), defenders = game.GetRoleFaction(RoleType::CT);
    auto wiped = [&](int32_t faction) { return !info.CanRelive && Survivors(faction) == 0; };
    if (myBomb->isPlanted && match.SecondsSince(Bomb().RelativePlaceTime) >= info.ExplodeTime)
      Explode();
    else if (wiped(defenders))
      EndRound(attackers);
    else if (!myBomb->isPlanted && (wiped(attackers) || seconds >= static_cast<float>(info.MatchTime)))
      EndRound(defenders);
  }

  void Step() override {
    Rounds::Step();
    for (auto& seat : match.seats) {
      if (!seat.link) continue;
      if (!CanWork(*seat.fighter)) {
        if (myOffered.erase(seat.Id())) match.SendTo(&seat, MsgType::GAME_HIDE_ACTION_BTN);
      } else if (myOffered.Add(seat.Id())) {
        match.SendTo(&seat, MsgType::GAME_SHOW_ACTION_BTN, Filled<ActionBtnMsg>([&](auto& msg) {
          msg.BtnText = myBomb->isPlanted ? "bomb_defuse" : "bomb_plant";
        }));
      }
    }
  }

  void BreakEnded() override { match.Remove(*myBomb); }

  // Told in time for the next round. Who attacks in the one that decides is drawn.
  void BreakStarted() override {
    bool decides = match.Score(0) == match.Score(1) && match.Score(0) + 1 == info.FactionScoreInfo.CompleteScore;
    if (myRound != info.ChangeRoleScore && !(decides && match.Chance(0.5f))) return;
    game.ExchangeRole();
    match.Announce(MsgType::GAME_EXCHANGE_ROLE);
  }

  Pickup* myBomb = nullptr;  // fixed once it is planted
  Fighter* myPlanter = nullptr;
  size_t mySite = 0;                // to which robots bring it in this round
  Map<int32_t, size_t> myMeetings;  // where a player wants his side, by faction
  Set<int32_t> myOffered;           // the players who see the action button
};
MODE(TeamC4)
COMMAND(GAME_BTN_ACTION_DOWN, &TeamC4::Press)
COMMAND(GAME_BTN_ACTION_UP, &TeamC4::Release)

// Who touches the ball has it until he kicks it or is hit. Each goal ends a round; the clock stands still meanwhile.
class TeamBall : public ModeOf<GameTeamBall, GameInfoTeamBall, Rounds> {
 public:
  using ModeOf::ModeOf;

  void FighterAttacked(Fighter& fighter) override {
    if (myBall->owner != &fighter) return;
    myBall->Drop(match.RandomPositionNear(fighter.Pos(), 2.5f));
    myLoseTime = match.Now();
  }

  void VoiceMessageSent(Fighter& caller, VoiceMsgType what) override {
    if (what == VoiceMsgType::Football_GiveMeball) {
      myCaller = &caller;
      myCallTime = match.Now();
    }
  }

  std::optional<Errand> ErrandOf(Fighter& robot) override {
    if (!game.IsStarted) return {};
    Vector3 goal = GateOf(1 - robot.Faction()), own = GateOf(robot.Faction()), ball = myBall->Pos();
    auto* carrier = myBall->owner;
    if (carrier == &robot) {
      PlayOn(robot, goal);
      return Errand{goal, true, 0};
    }
    // How many robots of its side come before it: by their seats, or by how near they are.
    auto turn = [&](auto&& order) {
      return std::ranges::count_if(match.seats, [&](auto& seat) {
        auto* mate = seat.fighter;
        return mate != &robot && mate != carrier && mate->robot && mate->Alive() && !mate->IsFoeOf(robot) &&
               order(*mate) < order(robot);
      });
    };
    if (carrier && !carrier->IsFoeOf(robot)) {  // each runs ahead on a wing of his own
      float wing = turn([](auto& it) { return it.seat->indexInFaction; }) == 0 ? -6.f : 6.f;
      return Errand{{wing, 0, std::lerp(carrier->Pos().z, goal.z, 0.45f)}, true, 1.5f};
    }
    auto nearerMates = turn([&](auto& it) { return Distance(it.Pos(), ball); });
    if (nearerMates == 0) return Errand{.to = ball, .urgent = true, .within = carrier ? 0.8f : 0, .prey = carrier};
    return Errand{.to = Vector3::Lerp(own, ball, nearerMates == 1 ? 0.6f : 0.2f),
                  .urgent = true,
                  .within = 1.5f,
                  .prey = carrier};
  }

 private:
  bool CanRelive() const override { return false; }  // the whole lawn is to be played on

  bool IsOpen(const Fighter& from, Vector3 to) const {
    constexpr float kReach = 1.3f;
    return match.ground.IsClear(from.Pos(), to) && std::ranges::none_of(match.fighters, [&](auto* foe) {
             float along = Vector3::Dot(Flat(foe->Pos() - from.Pos()), Towards(from.Pos(), to));
             Vector3 nearest = from.Pos() + Towards(from.Pos(), to) * std::clamp(along, 0.f, Distance(from.Pos(), to));
             return foe->Alive() && foe->IsFoeOf(from) && Distance(foe->Pos(), nearest) < kReach;
           });
  }

  // Shoots from near. Passes when it is pressed, when a mate stands freer and nearer to the goal, and to who has
  // called.
  void PlayOn(Fighter& robot, Vector3 goal) {
    constexpr float kCallTime = 5, kPost = 2.2f, kFree = 2, kShort = 3, kLong = 15;
    float goalDistance = Distance(robot.Pos(), goal), reach = myBall->info.ThrowInfo.Dist;
    bool pressed = robot.NearestFoe(2);
    Vector3 shot = goal + Vector3{match.Random(-kPost, kPost), 0, 0};
    if (goalDistance < reach + 2 && (pressed || goalDistance < reach / 2 || IsOpen(robot, shot)))
      return robot.robot->Kick(shot, false);
    Fighter* mate = nullptr;
    auto called = [&](auto* it) { return it == myCaller && match.SecondsSince(myCallTime) < kCallTime; };
    auto worth = [&](auto* it) { return (called(it) ? 100 : 0) - Distance(it->Pos(), goal); };
    for (auto& seat : match.seats) {
      auto* other = seat.fighter;
      float gap = Distance(other->Pos(), robot.Pos());
      if (other == &robot || other->IsFoeOf(robot) || !other->Alive() || gap < kShort || gap > kLong) continue;
      if (!called(other) && other->NearestFoe(kFree)) continue;
      if (!mate || worth(other) > worth(mate)) mate = other;
    }
    if (!mate) return;
    bool better = Distance(mate->Pos(), goal) < goalDistance - 4 && match.Chance(0.3f);
    if ((pressed && match.Chance(0.5f)) || better || called(mate))
      robot.robot->Kick(mate->Pos(), !IsOpen(robot, mate->Pos()));
  }

  static constexpr float kKickOffTime = 2, kLoseTime = 0.8f, kBarHeight = 1.8f;

  Vector3 GateOf(int32_t faction) const { return info.GatePos[static_cast<size_t>(faction)]; }  // that it defends

  void AnnounceClock(int32_t type, float seconds) {
    game.RelativeMatchStartTime = match.Now();
    game.TotalTime = seconds;
    match.Announce<GameStringArrayMsg>(
        type, [&](auto& msg) { msg.List = {std::to_string(match.Now()), fmt::format("{}", seconds)}; });
  }

  void StartRound() override {
    Rounds::StartRound();
    Freeze(kKickOffTime);
    myBall = &match.Add<WeaponBody>(info.BallClassID, info.BallPos, Quaternion::Identity());
    myCarrier = myPasser = nullptr;
    AnnounceClock(MsgType::GAME_BALL_START, myRound == 1 ? info.TotalTime : myTimeLeft);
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
    if (LeadingFaction() >= 0 || std::exchange(myOvertime, true)) return match.Finish(LeadingFaction());
    AnnounceClock(MsgType::GAME_BALL_OVERTIME, info.AddTime);
  }

  // To the nearest who touches it; who has just kicked or lost it must wait.
  void Offer() {
    auto& reach = *myBall->entity.To<WeaponBallEntity>().BallInfo()->AutoPickPhyInfo;
    bool fresh = myBall->Doing(Type::WeaponFly) || match.SecondsSince(myLoseTime) < kLoseTime;
    Fighter* taker = nullptr;
    for (auto& seat : match.seats) {
      auto* one = seat.fighter;
      if (!one->Alive() || !one->Can(Type::CatchWeapon) || (fresh && one == myCarrier)) continue;
      if (!Touches(reach, myBall->Pos(), Quaternion::Identity(), one->Pos(), one->HitRadius())) continue;
      if (!taker || Distance(one->Pos(), myBall->Pos()) < Distance(taker->Pos(), myBall->Pos())) taker = one;
    }
    if (taker) myBall->GiveTo(*taker, false);
  }

  void Changed(Fighter& carrier) {
    auto* last = std::exchange(myCarrier, &carrier);
    myPasser = last && !last->IsFoeOf(carrier) ? last : nullptr;
    if (!last || myPasser) return;
    ++carrier.seat->data->Steal;
    match.AnnouncePlayerData(*carrier.seat);
    auto side = static_cast<size_t>(carrier.Faction());
    if (Touches(*info.DefenceArea[side], info.DefenceAreaPos[side], Quaternion::Identity(), carrier.Pos()))
      match.Announce(MsgType::GAME_BALL_DEFENCE_SUCCESS, carrier.Id());
  }

  void Goal(int32_t faction) {
    bool own = myCarrier->Faction() != faction;
    ++(own ? myCarrier->seat->data->OlongGoal : myCarrier->seat->data->Goal);
    Award(*myCarrier, own ? 0 : 1);
    if (myPasser && !own) {
      ++myPasser->seat->data->Assistant;
      match.AnnouncePlayerData(*myPasser->seat);
    }
    myBall->Drop(myBall->Pos());
    myBall->EndAction(Type::WeaponFly, myBall->EndInfoHere());
    match.Announce(MsgType::GAME_BALL_GOAL, List{myCarrier->Id(), myCarrier->self.WinActionId, faction});
    EndRound(faction, myOvertime);
    // Out of all reach until the next round takes it away: its removal would end the clients' view of the scorer.
    myBall->Place(info.SceneMax * 2);
  }

  WeaponBody* myBall = nullptr;
  Fighter *myCarrier = nullptr, *myPasser = nullptr;  // who had it last, and the friend from whom
  Fighter* myCaller = nullptr;                        // the last who wanted it
  int32_t myCallTime = 0;
  int32_t myLoseTime = 0;
  float myTimeLeft = 0;
  bool myOvertime = false;
};
MODE(TeamBall)

}  // namespace
}  // namespace sim
