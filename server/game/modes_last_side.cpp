// The modes in which the last side wins. In the free fight a ring closes after a while. In the battle royale (Chiji)
// all jump from a plane, and poison drives them together within a circle that shrinks in several steps. The header of
// their base class, mode.h, tells when each method is called.

#include "model/action_path.h"
#include "model/formula.h"
#include "model/game_modes.h"
#include "model/object_actions.h"
#include "model/scene_entities.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "server/game/areas.h"
#include "server/game/command.h"
#include "server/game/content_ids.h"
#include "server/game/drops.h"
#include "server/game/weapon_body.h"

namespace sim {
namespace {

using Type = MyActionType;

// Each side plays until all its fighters have fallen.
class LastOne : public Mode {
 public:
  using Mode::Mode;

  void MatchStarted() override {
    Set<int32_t> factions;
    for (auto& seat : match.seats) factions.Add(seat.Faction());
    mySides = factions.Count();
  }
  // Sides that are still in stand above all that are out, by their scores. Of the others, who was out later stands
  // higher.
  int32_t RankingScore(int32_t faction) const override {
    constexpr int32_t kStillIn = 1000;
    int index = myOut.IndexOf(faction);
    if (index >= 0) return index;
    // A side for which nobody has come stands below all others.
    bool takesPart = std::ranges::count(match.seats, faction, &Seat::Faction) > 0;
    return takesPart ? kStillIn + match.Score(faction) : -1;
  }
  void FighterDied(Fighter& dead, Fighter* killer) override {
    if (!dead.seat) return Mode::FighterDied(dead, killer);  // a monster; players don't come back
    if (killer && killer->seat && killer->IsFoeOf(dead)) {
      Award(*killer, 1);  // for his own score; AddScore is for that of his side
      AddScore(killer->Faction(), 1);
    }
  }

 protected:
  int32_t SidesLeft() const { return mySides - myOut.Count(); }

  // Finds the sides that have nobody left. They get their results at once, while the others play on.
  void CountOut() {
    List<int32_t> fallenSides;
    for (auto& seat : match.seats) {
      int32_t faction = seat.Faction();
      bool isKnown = myOut.contains(faction) || fallenSides.contains(faction);
      if (!isKnown && Survivors(faction) == 0) fallenSides.push_back(faction);
    }
    // Gas hurts all at once, so several sides can fall in the same step. The one with the lowest score is out first.
    std::ranges::stable_sort(fallenSides, {}, [&](int32_t faction) { return match.Score(faction); });

    for (int32_t faction : fallenSides) {
      if (SidesLeft() <= 1) break;  // The last side has won, even if it has fallen, too.
      myOut.push_back(faction);
      FactionEliminated(faction);
      std::vector<Seat*> group;
      for (auto& seat : match.seats)
        if (seat.Faction() == faction) group.push_back(&seat);
      if (SidesLeft() > 1) match.SendEarlyResults(group);  // Else the match ends below, with a result for all.
    }
    if (SidesLeft() <= 1) match.Finish(LeadingFaction());
  }
  int32_t mySides = 0;  // the sides that have begun

 private:
  virtual void FactionEliminated(int32_t) {}  // It has nobody left.
  List<int32_t> myOut = Empty;                // the sides without a fighter, the first to fall first
};

// Everybody for himself, with monsters in between.
class FreeFight : public ModeOf<GameFreeFight, GameInfoFreeFight, LastOne> {
 public:
  using ModeOf::ModeOf;

  int32_t KillMoney(const Fighter& dead) const override {
    return Formula::KILL_MONEY_FREEFIGHT(dead.self.Level, /*killer=*/true, /*hp=*/1);
  }
  void SpawnFighters() override {
    for (auto& placed : info.EntityList)
      if (!placed.Tag.empty()) SendMonster(placed);  // The match has placed all others itself.
  }
  void MatchStarted() override {
    constexpr float kTimeBeforeRing = 60;  // seconds
    LastOne::MatchStarted();
    // The ring closes around the middle of the map.
    match.After(kTimeBeforeRing, [this] { match.Spawn(Ids().ClosingRing, /*pos=*/{}); });
  }
  void Step() override { CountOut(); }
  // Whoever leaves falls at once: he fights alone, so no mate needs a robot in his place.
  void PlayerLeft(Seat& seat) override { seat.fighter->Hurt(/*damage=*/seat.fighter->self.Hp()); }

  // The money of a player lies where he fell. For a monster another one comes after a while.
  void FighterDied(Fighter& dead, Fighter* killer) override {
    constexpr int32_t kCoinsInPurse = 5;
    constexpr float kTimeToNextMonster = 20;  // seconds
    LastOne::FighterDied(dead, killer);
    if (auto* home = myHomes.Get(dead.Id()))
      return match.After(kTimeToNextMonster, [this, home] { SendMonster(*home); });
    if (!dead.seat) return;
    int32_t money = dead.self.Money();
    dead.SetMoney(0);
    Spill(match, dead.Pos(), {{Ids().Purse, money / kCoinsInPurse}, {Ids().Coin, money % kCoinsInPurse}});
  }

  // At first each robot looks around in its part of the garden, and minds only those who come near. Else all would be
  // over at once. An errand lets it move about up to `within` metres from the place, and mind foes up to `sight` metres
  // away. If it is urgent, the robot fights only those whom it meets on its way. Without one it does what it likes.
  std::optional<Errand> ErrandOf(Fighter& robot) override {
    constexpr float kCalmTime = 60;         // seconds
    constexpr float kFirstSight = 3;        // metres
    constexpr float kSightASecond = 0.12f;  // metres that are added each second
    if (!robot.seat) return {};
    // The ring closes, and it would be outside. So it goes to the middle of the map.
    Vector3 middle{};
    if (IsDeadly(robot.Pos())) return Errand{.to = match.ground.Nearest(middle), .urgent = true, .within = 4};
    float time = match.SecondsSince(game.RelativeStartTime);
    if (time > kCalmTime) return {};
    return Errand{.to = match.info.StartPosList[static_cast<size_t>(robot.Faction())].List[0],
                  .within = 6,
                  .sight = kFirstSight + kSightASecond * time};
  }
  bool IsDeadly(Vector3 place) const override { return IsLeftOut(match, place); }

 private:
  void SendMonster(const EntityAppearInfo& home) {
    myHomes[AddMonster(home.ClassId, home.Pos, /*extraLevels=*/1).Id()] = &home;
  }
  Map<int32_t, const EntityAppearInfo*> myHomes;  // the homes of the monsters, by their id
};
MODE(FreeFight)

// Flies over the island. Players jump when they like, or else at the end. A robot jumps with the player of its side, or
// at a random moment if there is none.
class Plane : public BodyOf<PlaneEntity, PlaneInfo> {
 public:
  // The plane flies in a random direction, and passes the middle of the island by `MaxOffset` metres at most.
  Plane(Match& match, int32_t classId) : BodyOf(match, classId, {}, Quaternion::Euler(0, match.Random(0, 360), 0)) {
    Vector3 middle = info.Center + Rot() * Vector3{match.Random(-info.MaxOffset, info.MaxOffset), 0, 0};
    self.StartPos = middle - Ahead(Rot()) * info.Radius;
    self.EndPos = middle + Ahead(Rot()) * info.Radius;
    self.RelativeStartTime = match.Now();
    Place(self.StartPos);
  }
  float FlownShare() const {  // the part of its way that it has flown; 1 at the end
    return match.SecondsSince(self.RelativeStartTime) * info.Speed / (2 * info.Radius);
  }

  void Board(Fighter& fighter) {
    fighter.EndAll();
    fighter.Place(Pos());
    self.CharacterList.push_back(fighter.Id());
    auto& ride = fighter.StartAction<RidePlaneActionEntity>([&](auto& it) {
      it.PlaneId = Id();
      it.EffectId = Ids().InPlane;
    });
    ride.onStep = [this, &fighter, robotsJump = match.Random(0.1f, 0.9f)](float) {
      fighter.Place(Pos());
      if (MustJump(fighter, robotsJump)) Jump(fighter);
      return kGoesOn;  // Jump ends it.
    };
  }

  void Jump(Fighter& fighter) {
    constexpr float kFallTime = 1.2f;  // seconds
    self.CharacterList.Remove(fighter.Id());
    auto fall = Filled<AnimationMoveActionEntity>([&](auto& it) {
      it.AnimationTrackName = "leap";
      it.NavMove = false;        // through the air
      it.Speed = 1 / kFallTime;  // The track takes one second.
      it.StartPos = fighter.Pos();
      it.Pos = match.RandomPositionNear(Pos() + Ahead(Rot()) * info.DropRadius, info.DropRadius);
    });
    fighter.Place(fall->Pos);        // For the server he has landed. Only the clients show the fall.
    constexpr float kMargin = 0.1f;  // Clients are a little behind, and are to show the whole fall.
    // This also ends the ride. If that ended by itself, clients would put him on the ground before he falls.
    auto& falling = fighter.StartAction(fall, kFallTime + kMargin);
    falling.onEnd = [&fighter](bool) { fighter.AnnouncePose(); };  // From now on all have him in the same place.
    fighter.AddStatus(Type::Invincible, kFallTime + 1);            // and a second to look around
  }

  void Step() override {
    Place(Vector3::Lerp(self.StartPos, self.EndPos, FlownShare()));
    // Here the plane stops at the end of its way, as Lerp never goes beyond it. The clients let it fly straight on
    // until it is removed, so that it stays until nobody sees it any more.
    constexpr float kOutOfSight = 1.2f;  // times its way
    if (FlownShare() > kOutOfSight) match.Remove(*this);
  }

 private:
  // `robotsJump` is the share of the way after which a robot jumps if it has no player on its side.
  bool MustJump(const Fighter& fighter, float robotsJump) const {
    if (!fighter.robot) return FlownShare() >= 1;
    for (auto& seat : match.seats) {
      bool isPlayer = !seat.fighter->robot;
      if (isPlayer && seat.Faction() == fighter.Faction()) return !seat.fighter->Doing(Type::RidePlane);
    }
    return FlownShare() >= robotsJump;
  }
};

// The battle royale.
class Chiji : public ModeOf<GameChiji, GameInfoChiji, LastOne> {
 public:
  using ModeOf::ModeOf;

  void LineUp() override {}  // The fighters are in the camp already.
  void SpawnFighters() override {
    // The middle of the circle before the present step and after it. StartStep goes on from here.
    game.PreCenter = info.PosionCenter;
    game.Center = info.PosionCenter;
  }
  void MatchStarted() override {
    LastOne::MatchStarted();
    game.FactionCount = mySides;
    // All weapons until now are toys that somebody has put up in the camp, where nobody gets any more.
    for (auto* arm : match.All<WeaponBody>()) match.Remove(*arm);
    // The mounts have a tag, so that the match hasn't placed them before: clients would have kept them in the camp.
    for (auto& placed : info.EntityList)
      if (!placed.Tag.empty()) match.Spawn(placed.ClassId, placed.Pos);
    myPlane = &match.Add<Plane>(info.PlaneClassId);
    for (auto& seat : match.seats) myPlane->Board(*seat.fighter);
    StartStep(/*step=*/0);
  }

  void Step() override {
    constexpr int32_t kPoison = 120;  // damage a second in the first step; in the second twice as much, and so on
    auto step = static_cast<size_t>(game.Step);
    if (step + 1 < info.PosionRadius.size()) {  // The last circle stays, and needs no times.
      float duration = info.PosionDelay[step] + info.PosionDuration[step];
      if (match.SecondsSince(game.RelativeStepStartTime) >= duration) StartStep(step + 1);
    }

    if (match.SecondsSince(myPoisonTime) >= 1) {
      myPoisonTime = match.Now();
      for (auto& seat : match.seats)
        if (IsOutside(seat.fighter->Pos(), /*margin=*/0) && seat.fighter->CanBeHit())
          seat.fighter->Hurt(kPoison * (game.Step + 1), {.effectId = Ids().GasHit});
    }
    AnnounceMarks();
    if (DeathIsFinal()) CountOut();
  }
  // The player may have missed marks that were announced before.
  void PlayerConnected(Seat& seat) override {
    match.SendTo(&seat, MsgType::GAME_MINIMAP_LIST_APPEAR, Filled<MiniMapListAppearMsg>([&](auto& msg) {
      for (auto& mark : myMarks) {
        msg.Id.push_back(mark.arm->Id());
        msg.ClassId.push_back(mark.arm->ClassId());
        msg.Pos.push_back(mark.shownPos);
      }
    }));
  }

  // Each side roams its part of the circle and grows bolder with time, or all would be over before the poison comes. A
  // robot keeps to the player of its side, or to the first robot of it. FreeFight::ErrandOf tells what an errand asks
  // for. One without a `sight` lets the robot mind all foes whom it usually would.
  std::optional<Errand> ErrandOf(Fighter& robot) override {
    constexpr float kCalmTime = 20;        // seconds
    constexpr float kLeastSight = 2;       // metres
    constexpr float kSightASecond = 0.1f;  // metres that are added each second
    constexpr float kNearMate = 4;         // metres
    if (!HasSafePlace()) return {};

    float radius = NextRadius();
    float angle = 360.f * static_cast<float>(robot.Faction()) / static_cast<float>(FactionCount());
    Vector3 place = match.ground.Nearest(game.Center + Ahead(Quaternion::Euler(0, angle, 0)) * (0.6f * radius));
    if (IsDeadly(robot.Pos())) return Errand{.to = place, .urgent = true, .within = 0.3f * radius};
    if (auto* leader = LeaderOf(robot)) return Errand{.to = leader->Pos(), .within = kNearMate};
    if (!DeathIsFinal()) return {};  // While the dead come back, nobody needs to be careful.
    float time = match.SecondsSince(game.RelativeStartTime);
    return Errand{
        .to = place, .within = 0.4f * radius, .sight = std::max(kLeastSight, kSightASecond * (time - kCalmTime))};
  }

  bool IsDeadly(Vector3 place) const override { return HasSafePlace() && IsOutside(place, /*margin=*/2); }

  // The player leaves the plane. Returns an error code, 0 when he has.
  int32_t JumpOut(OwnHero hero) {
    auto& fighter = hero.fighter;
    if (!fighter.Doing(Type::RidePlane)) return ErrCode::CHARACTER_NOT_IN_PLANE;
    myPlane->Jump(fighter);
    return 0;
  }
  // The dead may go while their side still fights. They are told the rank that it has if it falls next.
  int32_t GiveUp(Seat& seat) {
    if (seat.fighter->Alive()) return ErrCode::GAME_WRONG;
    match.SendEarlyResults({&seat}, SidesLeft());
    return 0;
  }

 protected:
  bool DeathIsFinal() const override { return true; }
  GameChiji::Circle Circle() const { return game.GetSafeCircle(match.SecondsSince(game.RelativeStepStartTime)); }

 private:
  float NextRadius() const { return info.PosionRadius[static_cast<size_t>(game.Step)]; }  // to which the circle shrinks
  bool HasSafePlace() const { return NextRadius() > 0; }
  bool IsOutside(Vector3 place, float margin) const {
    auto circle = Circle();
    // There is no poison until the first circle begins to close, from which moment on maps show it.
    return circle.shown && Distance(place, circle.center) + margin > circle.radius;
  }

  // The mini-map shows certain weapons while nobody has them, however far off they are. The game's settings name them.
  void AnnounceMarks() {
    constexpr float kWorthTelling = 2;  // metres that a weapon has moved
    auto isFree = [](const WeaponBody* arm) { return !arm->gone && !arm->owner; };
    // The mark of a weapon goes when somebody takes it.
    std::erase_if(myMarks, [&](auto& mark) {
      if (isFree(mark.arm)) return false;
      match.Announce(MsgType::GAME_MINIMAP_DISAPPEAR, mark.arm->Id());
      return true;
    });

    auto moved = New<MiniMapListMoveMsg>();
    for (auto* arm : match.All<WeaponBody>()) {
      if (!isFree(arm) || !info.MiniMapClassIds.contains(arm->ClassId())) continue;
      auto mark = std::ranges::find(myMarks, arm, &Mark::arm);
      if (mark == myMarks.end()) {
        myMarks.push_back({arm, arm->Pos()});
        match.Announce<MiniMapAppearMsg>(MsgType::GAME_MINIMAP_APPEAR, [&](auto& msg) {
          msg.Id = arm->Id();
          msg.ClassId = arm->ClassId();
          msg.Pos = arm->Pos();
        });
      } else if (Distance(mark->shownPos, arm->Pos()) > kWorthTelling) {
        mark->shownPos = arm->Pos();
        moved->Id.push_back(arm->Id());
        moved->Pos.push_back(arm->Pos());
      }
    }

    if (moved->Id.size() == 1) {
      match.Announce<MiniMapMoveMsg>(MsgType::GAME_MINIMAP_MOVE, [&](auto& msg) {
        msg.Id = moved->Id[0];
        msg.Pos = moved->Pos[0];
      });
    } else if (!moved->Id.empty()) {
      match.Announce(MsgType::GAME_MINIMAP_LIST_MOVE, moved);
    }
  }

  // Each circle lies within the one before. The poison waits for PosionDelay seconds, and then moves to the new circle
  // within PosionDuration seconds.
  void StartStep(size_t step) {
    float radiusBefore = step == 0 ? info.PosionInitialRaidus : info.PosionRadius[step - 1];
    game.Step = static_cast<int32_t>(step);
    game.RelativeStepStartTime = match.Now();
    game.PreCenter = game.Center;
    float room = radiusBefore - info.PosionRadius[step];  // how far the middle can move within the circle before
    // NextStartPercent is the share of that room which is used, from 0 to 1.
    game.Center = match.RandomPositionNear(game.PreCenter, room * info.NextStartPercent);
    match.Announce<ChijiStepMsg>(MsgType::GAME_CHIJI_STEP, [&](auto& msg) {
      msg.Step = game.Step;
      msg.RelativeStepTime = match.Now();
      msg.Center = game.Center;
      msg.PreCenter = game.PreCenter;
    });
  }

  void FactionEliminated(int32_t faction) override {
    game.NotifyFactionEnd(faction);
    match.Announce(MsgType::GAME_CHIJI_FACTION_END, faction);
  }

  // The first player of its side who lives, or else the first robot. Null if that is this one.
  Fighter* LeaderOf(const Fighter& robot) const {
    Fighter* leader = nullptr;
    for (auto& seat : match.seats) {
      if (seat.Faction() != robot.Faction() || !seat.fighter->Alive()) continue;
      bool isFirstPlayer = leader && leader->robot && !seat.fighter->robot;
      if (!leader || isFirstPlayer) leader = seat.fighter;
    }
    return leader == &robot ? nullptr : leader;
  }

  struct Mark {
    WeaponBody* arm;
    Vector3 shownPos;  // where the clients show it
  };
  std::vector<Mark> myMarks;
  Plane* myPlane = nullptr;
  int32_t myPoisonTime = 0;
};
MODE(Chiji)
// The requests of clients that these methods answer, see command.h.
COMMAND(GAME_PLANE_DROP, &Chiji::JumpOut)
COMMAND(GAME_CHIJI_END_ADVANCE, &Chiji::GiveUp)

// A battle royale in which the dead come back within the circle for a time. Each may then choose one of three weapons.
class ChijiRelive : public ModeOf<GameChijiRelive, GameInfoChijiRelive, Chiji> {
 public:
  using ModeOf::ModeOf;

  void MatchStarted() override {
    Chiji::MatchStarted();
    match.After(static_cast<float>(info.Time), [this] {  // From then on, death is final.
      for (auto& seat : match.seats) ComeBack(seat);     // The dead come back for the last time.
      game.Mode = ChijiReliveMode::Death;
      match.Announce(MsgType::GAME_CHIJI_RELIVE_KILL_MODE);
    });
  }

  void Step() override {
    Chiji::Step();
    for (auto& seat : match.seats) {
      auto* offer = myOffers.Find(seat.fighter->Id());
      bool isThere = seat.link && !seat.link->IsSilent();
      if (offer && isThere) offer->seenTime += kStepTime;
    }
  }

  void FighterDied(Fighter& dead, Fighter* killer) override {
    Chiji::FighterDied(dead, killer);
    if (!dead.seat) return;
    Offer(dead, /*weapons=*/Empty);  // If he hasn't chosen a weapon by now, he can't any more.
    match.After(info.ReliveDelay, [this, &dead] {
      if (!DeathIsFinal()) ComeBack(*dead.seat);
    });
  }

  void PlayerConnected(Seat& seat) override {
    Chiji::PlayerConnected(seat);
    if (!seat.fighter) return;
    // Clients show an offer for 10 seconds. Whoever has had it before him for so long isn't asked again.
    constexpr float kShownTime = 10;
    auto* offer = myOffers.Find(seat.fighter->Id());
    if (offer && !offer->weapons.empty() && offer->seenTime < kShownTime) SendOffer(*seat.fighter);
  }

  // The player picks one of the weapons from which he may choose when he is back. Returns an error code, 0 when he has.
  int32_t TakeOfferedWeapon(OwnHero hero, const IntRequest& req) {
    auto& fighter = hero.fighter;
    if (!myOffers.Get(fighter.Id()).weapons.contains(req.Val)) return ErrCode::ITEM_NOT_EXIST;
    myOffers.erase(fighter.Id());
    fighter.ReceiveGear(req.Val);
    return 0;
  }

 private:
  bool DeathIsFinal() const override { return game.Mode == ChijiReliveMode::Death; }

  void ComeBack(Seat& seat) {
    auto& fighter = *seat.fighter;
    if (fighter.Alive()) return;
    constexpr float kInside = 0.7f;  // a share of the circle's radius, so that he isn't in the poison at once
    auto circle = Circle();
    // The first circle may be larger than the map.
    fighter.Relive({match.RandomPositionNear(circle.center, std::min(circle.radius, info.SceneMax.x) * kInside)});
    constexpr int32_t kOfferedWeapons = 3;
    auto offer = info.DependWeaponList;
    while (offer.Count() > kOfferedWeapons) offer.RemoveAt(static_cast<size_t>(match.RandomBelow(offer.Count())));
    if (fighter.robot) return fighter.ReceiveGear(match.RandomId(offer, /*weights=*/{}));
    if (!fighter.weapon) Offer(fighter, offer);
  }

  void Offer(Fighter& fighter, const List<int32_t>& weapons) {
    myOffers[fighter.Id()] = {.weapons = weapons};
    SendOffer(fighter);
  }
  void SendOffer(const Fighter& fighter) {
    match.SendTo(fighter.seat, MsgType::GAME_CHIJI_RELIVE_SELECT_ITEM,
                 Filled<GameIntListMsg>([&](auto& msg) { msg.ValList = myOffers.at(fighter.Id()).weapons; }));
  }

  struct WeaponOffer {
    List<int32_t> weapons = Empty;  // class ids; none when there is nothing to choose from
    float seenTime = 0;             // seconds in which the player has had it before him
  };
  Map<int32_t, WeaponOffer> myOffers;  // by the fighter's id
};
MODE(ChijiRelive)
COMMAND(GAME_CHIJI_RELIVE_SELECT_ITEM, &ChijiRelive::TakeOfferedWeapon)

}  // namespace
}  // namespace sim
