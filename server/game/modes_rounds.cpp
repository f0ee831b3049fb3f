// The modes that two sides play in rounds: the arena, the bomb and the ball. Whoever wins a round gets a point. The
// header of their base class, mode.h, tells when each method is called.

#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "model/game_modes.h"
#include "model/item_entities.h"
#include "model/scenery_info.h"
#include "model/store_info.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "server/game/command.h"
#include "server/game/content_ids.h"
#include "server/game/match_shop.h"
#include "server/game/pickup.h"
#include "server/game/weapon_body.h"

namespace sim {
namespace {

using Type = MyActionType;

class Rounds : public ModeOf<GameTeamMatch, GameInfoTeamMatch> {
 public:
  using ModeOf::ModeOf;

  void MatchStarted() override {
    for (auto& seat : match.seats) seat.fighter->SetMoney(info.StartMoney);
    // Clients open the screens of the match now. These must be there to hear of the first round, so it waits for them.
    // Until then nobody can be hurt (`peace`) or move.
    constexpr float kTimeToOpenScreens = 1;  // seconds
    match.peace = true;
    Freeze(kTimeToOpenScreens + kStepTime);  // up to the first step of the round
    match.After(kTimeToOpenScreens, [this] { StartRound(); });
  }
  void Step() override {
    // `IsStarted`: a round runs. `Started` would be true in the breaks, too.
    if (game.IsStarted) Play(match.SecondsSince(game.RelativeMatchStartTime));
  }

 protected:
  virtual void Play(float seconds) = 0;  // Called with each step of a round, by the seconds since it began.
  virtual void BreakStarted() {}         // A round is over, and another one follows.

  virtual void StartRound() {
    ++myRound;
    match.peace = false;
    game.StartMatch(match.Now());  // The records and messages call a round a match.
    match.Announce(MsgType::GAME_START_MATCH, match.Now());
  }

  // `winner` may be kDraw. With `endsMatch`, the match ends whatever the score is.
  void EndRound(int32_t winner, bool endsMatch = false) {
    match.peace = true;
    bool winsMatch = false;
    if (winner != kDraw) winsMatch = AddScore(winner, 1);
    bool last = endsMatch || winsMatch;
    game.EndMatch(winner);  // This ends only the round.
    match.Announce<GameMatchEndMsg>(MsgType::GAME_END_MATCH, [&](auto& msg) { msg.Winner = winner; });
    if (!last) BreakStarted();

    // Clients cover the field for the next round some seconds after a goal. After the last round they must not get
    // there.
    constexpr float kLastRoundShown = 3;  // seconds
    auto interval = static_cast<float>(info.MatchInterval);
    match.After(last ? std::min(interval, kLastRoundShown) : interval, [this, last] {
      if (last) return match.Finish(LeadingFaction());
      Reset();
      StartRound();
    });
  }

  // Nobody can move or strike for so many seconds.
  void Freeze(float seconds) {
    match.AnnounceTogether([&] {
      for (auto& seat : match.seats) seat.fighter->AddStatus(Type::Halt, seconds);
    });
  }
  int32_t myRound = 0;  // from 1

 private:
  // Everybody is back at his start. Weapons that have been used are gone, and so are all items and accessories.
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
    for (auto* arm : match.All<WeaponBody>()) {
      bool wasDropped = !arm->owner && arm->lastOwner;
      if (wasDropped || (arm->owner && info.DestroyWeaponHasOwner)) used.push_back(arm);
    }
    for (auto* thing : match.All<Pickup>()) used.push_back(thing);
    match.Remove(used);

    match.Announce(MsgType::GAME_RESET_MATCH, reset);
    for (auto* arm : match.All<WeaponBody>()) arm->Refill();  // Guns get new bullets.
    Shop::RestockPads(match);
    for (auto& seat : match.seats) seat.fighter->SetMoney(seat.fighter->self.Money() + info.MoneyEachMatch);
  }
};

// The last side standing takes the round, while poison closes in from both ends.
class TeamArena : public ModeOf<GameTeamArena, GameInfoTeamArena, Rounds> {
 public:
  using ModeOf::ModeOf;

  int32_t KillMoney(const Fighter& dead) const override {
    return Formula::KILL_MONEY_ARENA(dead.self.Level, /*killer=*/true, /*hp=*/1);
  }
  // Robots do what they like, but leave the poison in time for the strip in the middle.
  std::optional<Errand> ErrandOf(Fighter& robot) override {
    if (!game.IsStarted || !IsDeadly(robot.Pos())) return {};
    return Errand{.to = {robot.Pos().x, 0, info.SafeCenter.y}, .urgent = true, .within = Room()};
  }
  bool IsDeadly(Vector3 place) const override { return Room() > 0 && IsPoisoned(place, kMargin); }

 private:
  // The strip in the middle that is free of poison. Its settings are flat: their y is the map's z.
  GameInfoTeamArena::SafeArea Safe() const {
    return info.SafeAreaAt(match.SecondsSince(game.RelativeMatchStartTime), game.GameListType);
  }
  // Robots keep so many metres away from the poison. Room is how far from the middle of the strip they then can go; at
  // the end there is none left.
  static constexpr float kMargin = 1.5f;
  float Room() const { return Safe().size.y / 2 - kMargin; }
  bool IsPoisoned(Vector3 place, float margin) const {
    auto safe = Safe();
    return safe.started && std::abs(place.z - info.SafeCenter.y) + margin >= safe.size.y / 2;
  }

  // Nobody moves while the clients name the round, until they say "Go!". Before the first round they have counted down
  // instead.
  void StartRound() override {
    constexpr float kTimeToGo = 1.2f;  // seconds
    Rounds::StartRound();
    if (myRound > 1) Freeze(kTimeToGo);
  }

  void Play(float) override {
    constexpr int32_t kPoison = 250;  // damage a second
    if (match.SecondsSince(myPoisonTime) >= 1) {
      myPoisonTime = match.Now();
      for (auto& seat : match.seats)
        if (IsPoisoned(seat.fighter->Pos(), /*margin=*/0)) seat.fighter->Hurt(kPoison, {.effectId = Ids().GasHit});
    }

    bool firstLives = Survivors(0) > 0;
    bool secondLives = Survivors(1) > 0;
    if (firstLives && secondLives) return;
    if (!firstLives && !secondLives) return EndRound(kDraw);
    EndRound(firstLives ? 0 : 1);
  }

  int32_t myPoisonTime = 0;
};
MODE(TeamArena)

// One side must plant a bomb at a site and guard it until it goes off. After some rounds they change places. The
// records call the attackers T and the defenders CT.
class TeamC4 : public ModeOf<GameTeamC4, GameInfoTeamC4, Rounds> {
 public:
  explicit TeamC4(Match& match) : ModeOf(match) {
    game.SetRoleFaction(RoleType::T, info.DefaultTFaction);
    game.SetRoleFaction(RoleType::CT, info.DefaultCTFaction);
  }

  int32_t KillMoney(const Fighter& dead) const override {
    return Formula::KILL_MONEY_C4(dead.self.Level, /*killer=*/true, /*hp=*/1);
  }
  void FighterDied(Fighter& dead, Fighter* killer) override {
    if (!dead.seat) return Mode::FighterDied(dead, killer);  // a helper that a skill has brought; it doesn't come back
    if (!info.CanRelive) return;
    // With each time in a round he has to wait longer.
    ReliveIn(dead, game.GetReliveTime(dead.self), [this, &dead] { game.AddReliveTime(dead.self); });
  }
  bool DeathIsFinal() const override { return !info.CanRelive; }
  int32_t Deeds(const Seat& seat) const override {
    return game.PlaceC4CountDict.Get(seat.Id()) + game.DisposeC4CountDict.Get(seat.Id());
  }
  // A blow breaks off planting and defusing. Whoever still holds his button then begins anew, see Step.
  void FighterAttacked(Fighter& fighter) override { StopWork(fighter); }
  // Step shows him the button again, which he has yet to press.
  void PlayerConnected(Seat& seat) override {
    mySeeButton.erase(seat.Id());
    myHoldButton.erase(seat.Id());
  }

  // Between two rounds the bomb, like all things, lies where it is. Only attackers can take it, and only defenders the
  // pliers by which it is defused sooner.
  bool MayTake(const Fighter& fighter, const Pickup& thing) const override {
    return game.IsStarted && game.CanFactionTake(fighter.Faction(), thing.ClassId());
  }
  void PickupOwnerChanged(Fighter& fighter, Pickup& thing) override {
    if (&thing != myBomb || myBomb->isPlanted || myBomb->gone) return;
    if (thing.owner)
      AnnounceBomb(MsgType::GAME_PICKUP_C4, C4State::Pickup, fighter);
    else
      AnnounceBomb(MsgType::GAME_DROP_C4, C4State::Drop, fighter);
  }

  // The counters stay closed until the first round begins. Nobody could take what he buys before.
  void LineUp() override {
    CloseShops();
    Rounds::LineUp();
  }

  // ---- the action button: plants or defuses while it is held

  // Returns an error code, 0 when the button does something here.
  int32_t PressActionButton(Fighter& fighter) {
    if (!CanPlantOrDefuse(fighter)) return ErrCode::C4_NO_HIT;
    myHoldButton.Add(fighter.PlayerId());
    TryWork(fighter);
    return 0;
  }
  void ReleaseActionButton(Fighter& fighter) {
    myHoldButton.erase(fighter.PlayerId());
    StopWork(fighter);
  }

  // Begins to plant or defuse, if the fighter can do that now and isn't at it already. What forbids him to use a skill
  // forbids this as well.
  void TryWork(Fighter& fighter) {
    if (!CanPlantOrDefuse(fighter) || !fighter.Can(Type::Skill)) return;
    if (fighter.Doing(Type::PlaceC4) || fighter.Doing(Type::DisposeC4)) return;

    fighter.StopAtOnce();
    fighter.EndAction(Type::Covered);  // In his barrel nobody would see him, and no blow would stop him.
    bool plants = !myBomb->isPlanted;
    // GetTool finds the pliers that he carries; null without any.
    float timeToDefuse = game.GetTool(fighter.self) ? info.QuickDisposeTime : info.DisposeTime;
    auto& work = plants ? fighter.StartAction(New<PlaceC4ActionEntity>(), info.PlaceTime)
                        : fighter.StartAction(New<DisposeC4ActionEntity>(), timeToDefuse);

    // Whoever moves away or can't go on must begin anew.
    work.onStep = [this, &fighter, start = fighter.Pos()](float) {
      constexpr float kMostMove = 0.5f;  // metres
      bool hasMoved = Distance(start, fighter.Pos()) > kMostMove;
      if (!CanPlantOrDefuse(fighter) || !fighter.Can(Type::Skill) || hasMoved) StopWork(fighter);
      return kGoesOn;  // The work is only done when its time is over.
    };
    work.onEnd = [this, &fighter, plants](bool broken) {
      if (broken) return;
      if (plants)
        Plant(fighter);
      else
        Defuse(fighter);
    };
  }
  void StopWork(Fighter& fighter) {
    fighter.EndAction(Type::PlaceC4);
    fighter.EndAction(Type::DisposeC4);
  }

  // ---- for robots

  void VoiceMessageSent(Fighter& caller, VoiceMsgType message) override {
    if (message == VoiceMsgType::AssembleA) myCalledSites[caller.Faction()] = 0;
    if (message == VoiceMsgType::AssembleB) myCalledSites[caller.Faction()] = 1;
  }

  // Where a robot is to be, and up to how many metres from there it moves about (`within`). On an urgent errand it
  // fights only those whom it meets on its way. It attacks its `prey` rather than others.
  std::optional<Errand> ErrandOf(Fighter& robot) override {
    if (!game.IsStarted) return {};  // between two rounds
    return myBomb->isPlanted ? ErrandAtBomb(robot) : ErrandBeforeBomb(robot);
  }

 private:
  static constexpr float kBlastRadius = 7;  // metres
  static constexpr float kNear = 3;         // metres

  // The bomb ticks. Attackers guard it, defenders defuse it, and all run in its last seconds. For an attacker TryWork
  // does nothing here.
  Errand ErrandAtBomb(Fighter& robot) {
    constexpr float kTimeToRun = 3;  // seconds
    float timeLeft = SecondsToBlast();
    // With foes around it fights first, unless it would then be too late to defuse.
    bool isLastChance = timeLeft < info.DisposeTime + kTimeToRun;
    if (isLastChance || !robot.NearestFoe(kNear)) TryWork(robot);
    if (timeLeft < kTimeToRun)  // away from the bomb, towards the middle of the map
      return {.to = myBomb->Pos() + Towards(myBomb->Pos(), /*to=*/{}) * (2 * kBlastRadius), .urgent = true};
    if (Attacks(robot.Faction())) return {.to = myBomb->Pos(), .within = kNear};
    return {.to = myBomb->Pos(), .urgent = true, .within = 0.8f};
  }

  // Attackers bring the bomb to a site, defenders wait there.
  Errand ErrandBeforeBomb(Fighter& robot) {
    if (!robot.NearestFoe(kNear)) TryWork(robot);
    // A map may have only one site, which then stands for both.
    auto placeOf = [&](size_t site) { return Sites()[site % Sites().size()]->Pos(); };
    auto* calledSite = myCalledSites.Find(robot.Faction());
    auto* carrier = myBomb->owner;
    if (Attacks(robot.Faction())) {
      if (!carrier) return {.to = myBomb->Pos(), .urgent = true, .within = 0};
      if (carrier == &robot) {
        size_t site = calledSite ? *calledSite : myTargetSite;
        return {.to = placeOf(site), .urgent = !robot.NearestFoe(kNear), .within = 1};
      }
      if (calledSite) return {.to = placeOf(*calledSite), .within = kNear};
      return {.to = carrier->Pos(), .urgent = !robot.NearestFoe(2 * kNear), .within = kNear};
    }
    if (calledSite) return {.to = placeOf(*calledSite), .within = kNear};

    // One guards each site, and the others stand between.
    auto guard = static_cast<size_t>(robot.seat->indexInFaction);
    Vector3 post = guard < Sites().size() ? placeOf(guard) : Vector3::Lerp(placeOf(0), placeOf(1), 0.5f);
    return {.to = post, .within = kNear, .prey = carrier};
  }

  // ---- who can do what, and where

  // Each role has its own area of the map: that of the side which has this role in the first round.
  int32_t StartAreaOf(int32_t faction) const override {
    return Attacks(faction) ? info.DefaultTFaction : info.DefaultCTFaction;
  }
  bool SparesHomes() const override { return info.CanRelive; }

  bool Attacks(int32_t faction) const { return game.GetRoleType(faction) == RoleType::T; }
  AccessoryC4Entity& Bomb() const { return myBomb->entity.To<AccessoryC4Entity>(); }

  float SecondsToBlast() const {  // how long until a planted bomb goes off
    return static_cast<float>(Bomb().AccessoryC4Info()->ExplosionTime) - match.SecondsSince(Bomb().RelativePlaceTime);
  }

  std::vector<Body*> Sites() const {
    auto sites = match.All<Body>();
    std::erase_if(sites, [](Body* body) { return body->entity->Info()->EntityType != EntityType::C4Region; });
    return sites;
  }

  // Defenders defuse the bomb where it lies. Before that, whoever carries it can plant it at a site.
  bool CanPlantOrDefuse(const Fighter& fighter) const {
    if (!game.IsStarted || !fighter.Alive()) return false;
    if (myBomb->isPlanted)
      return !Attacks(fighter.Faction()) &&
             Touches(*Bomb().AccessoryC4Info()->DisposePhyInfo, myBomb->Pos(), myBomb->Rot(), fighter.Pos());
    return myBomb->owner == &fighter && std::ranges::any_of(Sites(), [&](Body* site) {
             auto& shape = *dynamic_cast<const C4RegionInfo&>(*site->entity->Info()).PhyList[0];
             return Touches(shape, site->Pos(), site->Rot(), fighter.Pos());
           });
  }

  // ---- the bomb

  void AnnounceBomb(int32_t type, C4State state, const Fighter& by) {
    Bomb().State = state;
    match.Announce<C4Msg>(type, [&](auto& msg) {
      msg.EntityId = myBomb->Id();
      msg.State = state;
      msg.PlayerId = by.PlayerId();
      msg.RelativeTime = match.Now();
    });
  }

  void Plant(Fighter& fighter) {
    myBomb->isPlanted = true;  // first, so that PickupOwnerChanged doesn't tell of a lost bomb
    myBomb->Drop(fighter.Pos());
    myPlanter = &fighter;
    Bomb().RelativePlaceTime = match.Now();
    ++game.PlaceC4CountDict[fighter.PlayerId()];
    Award(fighter, info.PlaceC4Score);  // for the player's own score; only a won round counts for his side
    AnnounceBomb(MsgType::GAME_PLACE_C4, C4State::Start, fighter);
  }

  void Defuse(Fighter& fighter) {
    game.FireDisposeC4(fighter.PlayerId());  // counts it for him
    Award(fighter, info.DisposeC4Score);
    AnnounceBomb(MsgType::GAME_DISPOSE_C4, C4State::Dispose, fighter);
    EndRound(fighter.Faction());
  }

  void Explode() {
    constexpr int32_t kDamage = 10'000;  // more than anybody has left
    AnnounceBomb(MsgType::GAME_EXPLODE_C4, C4State::Explode, *myPlanter);
    // The skill only makes clients show the explosion. Its damage is dealt here.
    myPlanter->SetOffSkill(Bomb().AccessoryC4Info()->ExplosionSkillID, myBomb->Pos());
    for (auto& seat : match.seats) {
      if (Distance(seat.fighter->Pos(), myBomb->Pos()) >= kBlastRadius) continue;
      // Whoever is caught by the bomb of his own side hasn't been knocked out by the rival who struck him before.
      if (Attacks(seat.Faction())) seat.fighter->ForgetAttackers();
      seat.fighter->Hurt(kDamage, {.body = myBomb, .effectId = Ids().BombHit});
    }
    match.Remove(*myBomb);
    myBomb = nullptr;
    EndRound(myPlanter->Faction());
  }

  // ---- the round

  // A round begins with some seconds in which the players can only buy.
  void StartRound() override {
    Rounds::StartRound();
    auto timeToBuy = static_cast<float>(info.FreezonTime);
    match.Announce(MsgType::GAME_BEFORE_C4_START);
    myTargetSite = static_cast<size_t>(match.RandomBelow(static_cast<int32_t>(Sites().size())));
    myCalledSites.clear();
    Freeze(timeToBuy);
    for (auto* shop : match.All<Shop>()) {
      shop->Step();  // Clients must know who stands in it before they hear that it is open.
      shop->SetOpen(true);
    }

    // The attackers carry the bomb in turn. Each round has a new one, as Reset removes the last one.
    std::vector<Fighter*> attackers;
    for (auto& seat : match.seats)
      if (Attacks(seat.Faction())) attackers.push_back(seat.fighter);
    auto& carrier = *attackers[static_cast<size_t>(myRound - 1) % attackers.size()];
    myBomb = &match.Add<Pickup>(info.C4ClassID, carrier.Pos(), carrier.Rot());
    myBomb->GiveTo(carrier);
    match.After(timeToBuy, [this] {
      game.RelativeMatchStartTime = match.Now();  // The time to buy doesn't count as time of the round.
      match.Announce(MsgType::GAME_C4_START);
    });
  }

  void Play(float seconds) override {
    for (auto* shop : match.All<Shop>()) {
      auto& counter = shop->entity.To<ManualStoreEntity>();
      auto openTime = static_cast<float>(counter.ManualStoreInfo()->OpenTime);
      if (counter.Enable && match.SecondsSince(counter.RelativeLastOpenTime) > openTime) shop->SetOpen(false);
    }

    int32_t attackers = game.GetRoleFaction(RoleType::T);
    int32_t defenders = game.GetRoleFaction(RoleType::CT);
    auto isOut = [&](int32_t faction) { return !info.CanRelive && Survivors(faction) == 0; };
    bool isLate = seconds >= static_cast<float>(info.MatchTime);
    // Once the bomb is planted, neither the clock nor the fall of all attackers ends the round.
    if (myBomb->isPlanted && SecondsToBlast() <= 0)
      Explode();
    else if (isOut(defenders))
      EndRound(attackers);
    else if (!myBomb->isPlanted && (isOut(attackers) || isLate))
      EndRound(defenders);
  }

  void Step() override {
    Rounds::Step();
    for (auto& seat : match.seats) {
      if (!seat.link) {  // He holds no button, and sees none. See PlayerConnected for when he is back.
        myHoldButton.erase(seat.Id());
        continue;
      }
      bool canAct = CanPlantOrDefuse(*seat.fighter);
      if (!canAct) myHoldButton.erase(seat.Id());  // The button vanishes under his finger.
      // To begin, the fighter would have to stop. So while the player still walks, his work waits.
      bool walks = seat.fighter->Doing(Type::Move);
      if (!walks && myHoldButton.contains(seat.Id())) TryWork(*seat.fighter);
      if (canAct != mySeeButton.contains(seat.Id())) ShowActionButton(seat, canAct);
    }
  }

  // The action button shows on the clients of those who can plant or defuse where they stand.
  void ShowActionButton(const Seat& seat, bool show) {
    if (!show) {
      mySeeButton.erase(seat.Id());
      return match.SendTo(&seat, MsgType::GAME_HIDE_ACTION_BTN);
    }
    mySeeButton.Add(seat.Id());
    match.SendTo(&seat, MsgType::GAME_SHOW_ACTION_BTN, Filled<ActionBtnMsg>([&](auto& msg) {
      msg.BtnText = myBomb->isPlanted ? "bomb_defuse" : "bomb_plant";
    }));
  }

  void CloseShops() {
    for (auto* shop : match.All<Shop>()) shop->SetOpen(false);
  }

  // The signs of the roles stand beside the scores. If they changed at once, the other side would seem to have won.
  void BreakStarted() override {
    CloseShops();
    match.After(static_cast<float>(info.MatchInterval) / 2, [this] { ChangeSides(); });
  }

  // The sides change roles after a certain round, whose number is ChangeRoleScore. Who attacks in the round that
  // decides the match is drawn.
  void ChangeSides() {
    bool nextDecides = match.Score(0) == match.Score(1) && match.Score(0) + 1 == info.FactionScoreInfo.CompleteScore;
    if (myRound != info.ChangeRoleScore && !(nextDecides && match.Chance(0.5f))) return;
    game.ExchangeRole();
    match.Announce(MsgType::GAME_EXCHANGE_ROLE);
  }

  Pickup* myBomb = nullptr;  // Once it is planted, nobody can take it. Null from the explosion to the next round.
  Fighter* myPlanter = nullptr;
  size_t myTargetSite = 0;             // the index of the site to which robots bring it in this round
  Map<int32_t, size_t> myCalledSites;  // where a player has called his side to, by faction
  Set<int32_t> mySeeButton;            // the players who see the action button
  Set<int32_t> myHoldButton;           // the players who hold it
};
MODE(TeamC4)
// The requests of clients that these methods answer, see command.h.
COMMAND(GAME_BTN_ACTION_DOWN, &TeamC4::PressActionButton)
COMMAND(GAME_BTN_ACTION_UP, &TeamC4::ReleaseActionButton)

// Whoever touches the ball has it until he kicks it or is hit. Each goal ends a round, and the clock stands still until
// the next one.
class TeamBall : public ModeOf<GameTeamBall, GameInfoTeamBall, Rounds> {
 public:
  using ModeOf::ModeOf;

  void FighterAttacked(Fighter& fighter) override {
    if (myBall->owner != &fighter) return;
    // The ball falls towards the middle of the field. Else a blow near a goal would often score.
    Vector3 from = fighter.Pos();
    Vector3 place = match.RandomPositionNear(from, /*radius=*/2.5f);
    bool isNearerToGoal = (place.z - from.z) * from.z > 0;
    if (isNearerToGoal) place.z = 2 * from.z - place.z;
    myBall->Drop(match.ground.Reach(from, place));
    myLoseTime = match.Now();
  }

  // Goals decide the match, so that whoever scores them is its best player.
  int32_t Deeds(const Seat& seat) const override {
    constexpr int32_t kKnockoutsForGoal = 4;  // As many knock-outs are worth as much as a goal.
    return kKnockoutsForGoal * seat.data->Goal;
  }

  // ---- for robots

  void VoiceMessageSent(Fighter& caller, VoiceMsgType message) override {
    if (message != VoiceMsgType::Football_GiveMeball) return;
    myCaller = &caller;
    myCallTime = match.Now();
  }

  // All errands are urgent here: on its way a robot fights only those whom it meets. At the place it moves about up to
  // `within` metres away.
  std::optional<Errand> ErrandOf(Fighter& robot) override {
    if (!game.IsStarted) return {};                          // between two rounds
    Vector3 goal = GateOf(/*faction=*/1 - robot.Faction());  // the foes'
    Vector3 ball = myBall->Pos();
    auto* carrier = myBall->owner;
    if (carrier == &robot) {
      PlayOn(robot, goal);
      return Errand{.to = goal, .urgent = true, .within = 0};  // 0 metres: to the very spot
    }

    // When a mate has the ball, the others run ahead of him, each on a wing of his own.
    if (carrier && !carrier->IsFoeOf(robot)) {
      auto bySeat = [](auto& mate) { return mate.seat->indexInFaction; };
      float wing = CountMatesBefore(robot, bySeat) == 0 ? -6.f : 6.f;  // metres beside the middle of the field
      // nearly half of the way that the carrier still has to the goal
      Vector3 ahead{wing, 0, std::lerp(carrier->Pos().z, goal.z, 0.45f)};
      return Errand{.to = ahead, .urgent = true, .within = 1.5f};
    }

    // Else the nearest one goes for the ball. The others stay between it and their own goal.
    auto byDistance = [&](auto& mate) { return Distance(mate.Pos(), ball); };
    auto nearerMates = CountMatesBefore(robot, byDistance);
    if (nearerMates == 0) return Errand{.to = ball, .urgent = true, .within = carrier ? 0.8f : 0, .prey = carrier};
    float share = nearerMates == 1 ? 0.6f : 0.2f;  // a share of the way from the goal to the ball
    return Errand{
        .to = Vector3::Lerp(GateOf(robot.Faction()), ball, share), .urgent = true, .within = 1.5f, .prey = carrier};
  }

 private:
  static constexpr float kKickOffTime = 2;   // seconds
  static constexpr float kBarHeight = 1.8f;  // A ball above that is out of reach, and flies over the goal.

  // The places where foes come back lie on the way to the goals.
  bool SparesHomes() const override { return false; }

  // How many other robots of its side come before it, by a number that `order` gives for each.
  int64_t CountMatesBefore(const Fighter& robot, auto order) const {
    return std::ranges::count_if(match.seats, [&](auto& seat) {
      auto* mate = seat.fighter;
      if (mate == &robot || mate == myBall->owner || !mate->robot || !mate->Alive() || mate->IsFoeOf(robot))
        return false;
      return order(*mate) < order(robot);
    });
  }

  // Whether no foe can reach a ball that is kicked there.
  bool IsOpen(const Fighter& from, Vector3 to) const {
    constexpr float kReach = 1.3f;  // metres
    Vector3 dir = Towards(from.Pos(), to);
    return match.ground.IsClear(from.Pos(), to) && std::ranges::none_of(match.fighters, [&](auto* foe) {
             float along = Vector3::Dot(Flat(foe->Pos() - from.Pos()), dir);
             // where the ball comes nearest to this foe
             Vector3 nearest = from.Pos() + dir * std::clamp(along, 0.f, Distance(from.Pos(), to));
             return foe->Alive() && foe->IsFoeOf(from) && Distance(foe->Pos(), nearest) < kReach;
           });
  }

  // A robot has the ball. It shoots from near, or passes: when a foe presses it, when a mate stands freer and nearer to
  // the goal, and to a player who has called for the ball.
  void PlayOn(Fighter& robot, Vector3 goal) {
    constexpr float kPost = 2.2f;      // metres between the middle of the goal and a post
    constexpr float kSlidesOn = 2;     // metres that a kicked ball goes on while it slows down
    constexpr float kPressedFrom = 2;  // metres to the nearest foe
    constexpr float kMuchNearer = 4;   // metres by which a mate must be nearer to the goal to get the ball
    float goalDistance = Distance(robot.Pos(), goal);
    float reach = myBall->info.ThrowInfo.Dist;
    bool isPressed = robot.NearestFoe(kPressedFrom);
    Vector3 corner = goal + Vector3{match.Random(-kPost, kPost), 0, 0};
    if (goalDistance < reach + kSlidesOn && (isPressed || goalDistance < reach / 2 || IsOpen(robot, corner)))
      return robot.robot->Kick(corner, /*high=*/false);

    auto* mate = BestMate(robot, goal);
    if (!mate) return;
    // Robots think several times a second, so such a mate soon gets the ball, but not always at once.
    bool standsBetter = Distance(mate->Pos(), goal) < goalDistance - kMuchNearer && match.Chance(0.3f);
    if ((isPressed && match.Chance(0.5f)) || standsBetter || HasCalled(*mate))
      robot.robot->Kick(mate->Pos(), /*high=*/!IsOpen(robot, mate->Pos()));
  }

  bool HasCalled(const Fighter& fighter) const {
    constexpr float kCallTime = 5;  // seconds
    return &fighter == myCaller && match.SecondsSince(myCallTime) < kCallTime;
  }

  // To whom a robot would pass: whoever has called, or else the free mate who is nearest to the goal. Null for nobody.
  Fighter* BestMate(const Fighter& robot, Vector3 goal) const {
    constexpr float kShortestPass = 3;  // metres
    constexpr float kLongestPass = 15;  // metres
    constexpr float kFree = 2;          // metres without a foe
    auto worth = [&](auto& mate) { return (HasCalled(mate) ? 100 : 0) - Distance(mate.Pos(), goal); };
    Fighter* best = nullptr;
    for (auto& seat : match.seats) {
      auto& mate = *seat.fighter;
      if (&mate == &robot || mate.IsFoeOf(robot) || !mate.Alive()) continue;
      float pass = Distance(mate.Pos(), robot.Pos());
      if (pass < kShortestPass || pass > kLongestPass) continue;
      if (!HasCalled(mate) && mate.NearestFoe(kFree)) continue;
      if (!best || worth(mate) > worth(*best)) best = &mate;
    }
    return best;
  }

  // ---- the round

  Vector3 GateOf(int32_t faction) const { return info.GatePos[static_cast<size_t>(faction)]; }  // the goal it defends

  // The clock runs anew, for so many seconds. The message tells when it began and how long it runs.
  void AnnounceClock(int32_t type, float seconds) {
    game.RelativeMatchStartTime = match.Now();
    game.TotalTime = seconds;
    match.Announce<GameStringArrayMsg>(
        type, [&](auto& msg) { msg.List = {std::to_string(match.Now()), fmt::format("{}", seconds)}; });
  }

  void StartRound() override {
    Rounds::StartRound();
    Freeze(kKickOffTime);
    // That of the last round is gone: Reset removes it like all weapons that somebody has used.
    myBall = &match.Add<WeaponBody>(info.BallClassID, info.BallPos, Quaternion::Identity());
    myCarrier = nullptr;
    myPasser = nullptr;
    // All rounds share the time of the match. It stands still between them.
    AnnounceClock(MsgType::GAME_BALL_START, myRound == 1 ? info.TotalTime : myTimeLeft);
  }

  void Play(float seconds) override {
    myTimeLeft = game.TotalTime - seconds;
    // A rider has no hand free. Whoever gets on a mount with the ball loses it as by a blow.
    if (myBall->owner && myBall->owner->mount) FighterAttacked(*myBall->owner);
    bool isHigh = myBall->Pos().y > kBarHeight;
    if (!myBall->owner && !isHigh) TryGiveBall();
    if (myBall->owner && myBall->owner != myCarrier) NoteCarrier(*myBall->owner);
    for (int32_t side : {0, 1}) {
      auto& gate = *info.Gate[static_cast<size_t>(side)];
      bool isIn = myCarrier && !isHigh && Touches(gate, GateOf(side), Quaternion::Identity(), myBall->Pos());
      if (isIn) return Goal(/*faction=*/1 - side);  // `side` defends this gate, so the other one gets the point.
    }

    bool hasTimeLeft = info.TotalTime <= 0 || myTimeLeft > 0;  // Without a TotalTime the score alone ends the match.
    if (hasTimeLeft) return;
    if (LeadingFaction() != kDraw || myIsOvertime) return match.Finish(LeadingFaction());
    myIsOvertime = true;
    AnnounceClock(MsgType::GAME_BALL_OVERTIME, info.AddTime);
  }

  // The nearest one who touches the ball gets it. Whoever has just kicked or lost it must wait for a moment.
  void TryGiveBall() {
    constexpr float kTimeToWait = 0.8f;  // seconds
    auto& reach = *myBall->entity.To<WeaponBallEntity>().BallInfo()->AutoPickPhyInfo;
    bool lastMustWait = myBall->Doing(Type::WeaponFly) || match.SecondsSince(myLoseTime) < kTimeToWait;
    Fighter* taker = nullptr;
    for (auto& seat : match.seats) {
      auto* fighter = seat.fighter;
      if (!fighter->Alive() || !fighter->Can(Type::CatchWeapon) || (lastMustWait && fighter == myCarrier)) continue;
      if (!Touches(reach, myBall->Pos(), Quaternion::Identity(), fighter->Pos(), fighter->HitRadius())) continue;
      bool isNearer = !taker || Distance(fighter->Pos(), myBall->Pos()) < Distance(taker->Pos(), myBall->Pos());
      if (isNearer) taker = fighter;
    }
    if (taker) myBall->GiveTo(*taker, /*picked=*/false);
  }

  // Somebody else has the ball now. He has got it from a mate, or has taken it from a foe.
  void NoteCarrier(Fighter& carrier) {
    auto* last = myCarrier;
    myCarrier = &carrier;
    myPasser = last && !last->IsFoeOf(carrier) ? last : nullptr;
    bool hasStolenIt = last && !myPasser;
    if (!hasStolenIt) return;

    ++carrier.seat->data->Steal;
    match.AnnouncePlayerData(*carrier.seat);
    auto side = static_cast<size_t>(carrier.Faction());
    if (Touches(*info.DefenceArea[side], info.DefenceAreaPos[side], Quaternion::Identity(), carrier.Pos()))
      match.Announce(MsgType::GAME_BALL_DEFENCE_SUCCESS, carrier.Id());
  }

  // `faction` gets the point. It may be an own goal (OlongGoal) of the other side.
  void Goal(int32_t faction) {
    auto& data = *myCarrier->seat->data;
    bool isOwnGoal = myCarrier->Faction() != faction;
    ++(isOwnGoal ? data.OlongGoal : data.Goal);
    Award(*myCarrier, isOwnGoal ? 0 : 1);  // This also announces the count above.
    if (myPasser && !isOwnGoal) {
      ++myPasser->seat->data->Assistant;
      match.AnnouncePlayerData(*myPasser->seat);
    }

    // The ball may have been carried into the goal, or kicked.
    myBall->Drop(myBall->Pos());
    myBall->EndAction(Type::WeaponFly, myBall->EndInfoHere());
    match.Announce(MsgType::GAME_BALL_GOAL, List{myCarrier->Id(), myCarrier->self.WinActionId, faction});
    if (!isOwnGoal) LetCheer(faction);
    EndRound(faction, /*endsMatch=*/myIsOvertime);
    // The next round removes the ball. Until then it lies out of all reach: if it were removed now, clients would no
    // longer look at the scorer.
    myBall->Place(info.SceneMax * 2);
  }

  void LetCheer(int32_t faction) {
    for (auto& seat : match.seats) {
      if (seat.Faction() != faction || !seat.fighter->Alive()) continue;
      match.Announce<PassiveBuffMsg>(MsgType::GAME_PASSIVE_BUFF, [&](auto& msg) {
        msg.CharacterId = seat.fighter->Id();
        msg.UseGlobalEffect = false;
        msg.EffectTrigger = Ids().GoalJoy;  // Nothing else comes with it.
      });
    }
  }

  WeaponBody* myBall = nullptr;
  Fighter* myCarrier = nullptr;  // the fighter who had the ball last
  Fighter* myPasser = nullptr;   // the mate who had it before him; null if it wasn't a mate
  Fighter* myCaller = nullptr;   // the last player who has called for it
  int32_t myCallTime = 0;
  int32_t myLoseTime = 0;  // when somebody last lost the ball without a kick
  float myTimeLeft = 0;    // seconds of play
  bool myIsOvertime = false;
};
MODE(TeamBall)

}  // namespace
}  // namespace sim
