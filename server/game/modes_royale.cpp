// Battle royale: all jump from a plane, and the poison drives them together.

#include "model/action_path.h"
#include "model/game_modes.h"
#include "model/object_actions.h"
#include "model/scene_entities.h"
#include "server/game/command.h"
#include "server/game/gear.h"

namespace sim {
namespace {

using Type = MyActionType;

// Carries its riders by means of their own ride actions: Board hangs a step function on the
// fighter, which moves him along with the plane until Jump ends that action. The function holds
// pointers to plane and fighter, so both must outlast the ride.
class Plane : public BodyOf<PlaneEntity, PlaneInfo> {
 public:
  Plane(Match& match, int32_t classId) : BodyOf(match, classId, {}, Quaternion::Euler(0, match.Random(0, 360), 0)) {
    Vector3 middle = info.Center + Rot() * Vector3{match.Random(-info.MaxOffset, info.MaxOffset), 0, 0};
    self.StartPos = middle - Ahead(Rot()) * info.Radius, self.EndPos = middle + Ahead(Rot()) * info.Radius;
    self.RelativeStartTime = match.Now();
    Place(self.StartPos);
  }
  // The way is two radii long: with Radius 50 and Speed 10, 5 seconds give 5 * 10 / 100 = 0.5.
  // Past the end it goes on above 1, which Step uses to remove the plane.
  float Flown() const { return match.Since(self.RelativeStartTime) * info.Speed / (2 * info.Radius); }  // of its way

  void Board(Fighter& fighter) {
    constexpr int32_t kAboard = 1212;
    fighter.EndAll();
    fighter.Place(Pos());
    self.CharacterList.push_back(fighter.Id());
    auto& ride = fighter.Do<RidePlaneActionEntity>([&](auto& it) { it.PlaneId = Id(), it.EffectId = kAboard; });
    // A player who does not ask to drop is put out at the end of the way; a robot leaves at a
    // random point between a tenth and nine tenths of it.
    ride.step = [this, &fighter, own = match.Random(0.1f, 0.9f)](float) {
      fighter.Place(Pos());
      if (Flown() >= (fighter.robot ? own : 1)) Jump(fighter);
      return false;
    };
  }

  void Jump(Fighter& fighter) {
    constexpr float kFallTime = 1.2f;
    self.CharacterList.Remove(fighter.Id());
    // The ride must end before the fighter is placed below, or its step would pull him back to the
    // plane.
    fighter.End(Type::RidePlane);
    auto fall = Filled<AnimationMoveActionEntity>([&](auto& it) {
      it.AnimationTrackName = "leap", it.NavMove = false, it.Speed = 1 / kFallTime;
      // StartPos is read before he is moved. On the server he is at the landing place at once, and
      // the action only plays the fall of 1.2 seconds.
      it.StartPos = fighter.Pos(), it.Pos = match.Around(Pos() + Ahead(Rot()) * info.DropRadius, info.DropRadius);
    });
    fighter.Place(fall->Pos);
    fighter.Do(fall, kFallTime + 0.1f).ended = [&fighter](bool) { fighter.TellPlace(); };
    fighter.Status(Type::Invincible, kFallTime + 1);
  }

  void Step() override {
    Place(Vector3::Lerp(self.StartPos, self.EndPos, Flown()));
    // The slack after 1 leaves time for the last riders to be put out before the plane goes.
    if (Flown() > 1.2f) match.Remove(*this);
  }
};

class Chiji : public ModeOf<GameChiji, GameInfoChiji> {
 public:
  using ModeOf::ModeOf;

  // StartStep draws the first circle's centre from game.Center, so this has to be set before
  // Begin.
  void Enter() override { game.PreCenter = game.Center = info.PosionCenter; }  // they are in the camp already
  void Begin() override {
    Set<int32_t> factions;
    myPlane = &match.Add<Plane>(info.PlaneClassId);
    for (auto& seat : match.seats) factions.Add(seat.Faction()), myPlane->Board(*seat.fighter);
    // The set counts a side once, however many seats it has. CountOut measures the sides that are
    // out against this number.
    game.FactionCount = static_cast<int32_t>(factions.size());
    StartStep(0);
  }

  void Step() override {
    constexpr int32_t kPoison = 120;  // a second, and that much more with each step
    auto step = static_cast<size_t>(game.Step);
    // A step lasts for its delay and its duration: with 30 and 20 the next one starts after 50
    // seconds. The last step has no successor and stays until the match ends.
    if (step + 1 < info.PosionRadius.size() &&
        match.Since(game.RelativeStepStartTime) >= info.PosionDelay[step] + info.PosionDuration[step])
      StartStep(step + 1);
    // Fighters outside lose 120 a second in step 0 and 360 in step 2. A late call hurts once and
    // does not make up for seconds missed.
    if (match.Since(myPoisonTime) >= 1) {
      myPoisonTime = match.Now();
      for (auto& seat : match.seats)
        if (IsOutside(*seat.fighter, 0) && seat.fighter->Radius() > 0)
          seat.fighter->Hurt(kPoison * (game.Step + 1), {.effectId = Hazard::kGas});
    }
    TellMarks();
    if (IsFinal()) CountOut();
  }
  void Rejoined(Seat& seat) override {
    // One message brings the returning player all present marks; the same index in the three lists
    // means the same weapon. He gets the positions last told to the others, not the current ones.
    match.TellOne(&seat, MsgType::GAME_MINIMAP_LIST_APPEAR, Filled<MiniMapListAppearMsg>([&](auto& msg) {
      for (auto& [arm, pos] : myMarks)
        msg.Id.push_back(arm->Id()), msg.ClassId.push_back(arm->ClassId()), msg.Pos.push_back(pos);
    }));
  }

  // Who is out later stands higher; among the rest, who has the better score.
  int32_t Standing(int32_t faction) const override {
    // The first side out stands at 0, the next at 1. One still in with a score of 5 stands at
    // 1005, above all that are out as long as these are fewer than 1000. A side without seats gets
    // -1.
    constexpr int32_t kStillIn = 1000;
    if (int at = game.EndFactions.IndexOf(faction); at >= 0) return at;
    return std::ranges::count(match.seats, faction, &Seat::Faction) ? kStillIn + match.Score(faction) : -1;
  }
  void Died(Fighter& dead, Fighter* killer) override {
    if (killer && killer->seat && killer->IsFoeOf(dead)) Award(*killer, 1), AddScore(killer->Faction(), 1);
  }

  void Struck(Fighter& fighter) override { myHurtTimes[fighter.Id()] = match.Now(); }

  // Each side keeps to a place of its own and grows bolder with time. Else all is over before the poison comes.
  std::optional<Errand> ErrandOf(Fighter& robot) override {
    constexpr float kSightASecond = 0.08f, kGrudgeTime = 3;
    float radius = info.PosionRadius[static_cast<size_t>(game.Step)];
    // Of four sides, side 1 gets 90 degrees, and its place lies at 0.8 of the radius that this
    // step shrinks to.
    float angle = 360.f * static_cast<float>(robot.Faction()) / static_cast<float>(FactionCount());
    Vector3 place = match.ground.Nearest(game.Center + Ahead(Quaternion::Euler(0, angle, 0)) * (0.8f * radius));
    // Fleeing the poison comes before all else, and starts 2 within the edge. Later, a robot hurt
    // in the last 3 seconds gets no errand, nor does one whose circle shrinks to nothing, where
    // all places would be the same.
    if (IsOutside(robot, 2)) return Errand{place, true};
    if (radius == 0 || !IsFinal() || match.Since(myHurtTimes.Get(robot.Id())) < kGrudgeTime) return {};
    // Sight grows with the age of the match: 8 after 100 seconds.
    return Errand{.to = place, .sight = kSightASecond * match.Since(game.RelativeStartTime)};
  }

  int32_t Drop(Fighter& fighter) {
    // This check also keeps myPlane from being used before there is a ride or after the plane has
    // been removed.
    if (!fighter.Doing(Type::RidePlane)) return ErrCode::CHARACTER_NOT_IN_PLANE;
    return myPlane->Jump(fighter), 0;
  }
  void GiveUp(Seat& seat) { match.Settle(seat); }

 protected:
  // While this is false, no side is counted out, and robots get no errand except to flee the
  // poison.
  virtual bool IsFinal() const { return true; }  // whether death is
  GameChiji::Circle Circle() const { return game.GetCircle(match.Since(game.RelativeStepStartTime)); }

 private:
  bool IsOutside(const Fighter& fighter, float margin) const {
    auto circle = Circle();
    // A margin above 0 counts those close to the edge as outside: at 19 from the centre of a
    // circle of 20, a margin of 2 gives 21.
    return circle.shown && Distance(fighter.Pos(), circle.center) + margin > circle.radius;
  }

  // The mini-map shows the weapons that the game names while nobody has them, however far off they are.
  void TellMarks() {
    constexpr float kFar = 2;
    auto isFree = [](const Arm* arm) { return !arm->gone && !arm->owner; };
    // Marks of weapons taken or gone are told and dropped first, so the loop below deals with free
    // ones only.
    std::erase_if(myMarks, [&](auto& mark) {
      return !isFree(mark.first) && (match.Tell(MsgType::GAME_MINIMAP_DISAPPEAR, mark.first->Id()), true);
    });
    for (auto* arm : match.All<Arm>()) {
      if (!isFree(arm) || !info.MiniMapClassIds.contains(arm->ClassId())) continue;
      auto mark = std::ranges::find(myMarks, arm, &Mark::first);
      if (mark == myMarks.end()) {
        myMarks.emplace_back(arm, arm->Pos());
        match.Tell<MiniMapAppearMsg>(MsgType::GAME_MINIMAP_APPEAR, [&](auto& msg) {
          msg.Id = arm->Id(), msg.ClassId = arm->ClassId(), msg.Pos = arm->Pos();
        });
      } else if (Distance(mark->second, arm->Pos()) > kFar) {
        // The distance is taken from the place last told, so small moves add up: 1.5 and then 1
        // the same way make 2.5, and are told.
        mark->second = arm->Pos();
        match.Tell<MiniMapMoveMsg>(MsgType::GAME_MINIMAP_MOVE,
                                   [&](auto& msg) { msg.Id = arm->Id(), msg.Pos = arm->Pos(); });
      }
    }
  }

  // Each circle lies within the one before.
  void StartStep(size_t step) {
    float before = step == 0 ? info.PosionInitialRaidus : info.PosionRadius[step - 1];
    game.Step = static_cast<int32_t>(step), game.RelativeStepStartTime = match.Now();
    game.PreCenter = game.Center;
    // With radii of 100 and then 60 and a percentage of 0.5, the centre moves by 20 at most, and
    // 20 + 60 stays within 100. This holds while NextStartPercent is not above 1.
    game.Center = match.Around(game.PreCenter, (before - info.PosionRadius[step]) * info.NextStartPercent);
    match.Tell<ChijiStepMsg>(MsgType::GAME_CHIJI_STEP, [&](auto& msg) {
      msg.Step = game.Step, msg.RelativeStepTime = match.Now(), msg.Center = game.Center,
      msg.PreCenter = game.PreCenter;
    });
  }

  // A side that is out gets its result at once.
  void CountOut() {
    for (auto& seat : match.seats) {
      int32_t faction = seat.Faction();
      // The last side is not counted out: if the last two fall together, the one whose seat comes
      // first is out and the other remains.
      if (game.FactionCount - game.EndFactions.Count() <= 1) break;
      if (game.EndFactions.contains(faction) || Survivors(faction) > 0) continue;
      game.NotifyFactionEnd(faction);
      match.Tell(MsgType::GAME_CHIJI_FACTION_END, faction);
      // When only one side is left, the fallen are not settled here, as the match finishes below.
      if (game.FactionCount - game.EndFactions.Count() > 1)
        for (auto& fallen : match.seats)
          if (fallen.Faction() == faction) match.Settle(fallen);
    }
    if (game.FactionCount - game.EndFactions.Count() <= 1) match.Finish(Leader());
  }

  using Mark = std::pair<Arm*, Vector3>;  // where the clients show it
  // The pointers are read again to see whether an arm is gone, so it must stay readable until
  // TellMarks has dropped its mark.
  std::vector<Mark> myMarks;
  Plane* myPlane = nullptr;
  int32_t myPoisonTime = 0;
  Map<int32_t, int32_t> myHurtTimes;  // by character
};
MODE(Chiji)
COMMAND(GAME_PLANE_DROP, &Chiji::Drop)
COMMAND(GAME_CHIJI_END_ADVANCE, &Chiji::GiveUp)

// For a time the dead come back within the circle, and may choose a weapon to go on with.
class ChijiRelive : public ModeOf<GameChijiRelive, GameInfoChijiRelive, Chiji> {
 public:
  using ModeOf::ModeOf;

  void Begin() override {
    Chiji::Begin();
    match.After(static_cast<float>(info.Time), [this] {
      // All the fallen return before death becomes final, so that no side is counted out for an
      // earlier death.
      for (auto& seat : match.seats) ComeBack(seat);
      game.Mode = ChijiReliveMode::Death;
      match.Tell(MsgType::GAME_CHIJI_RELIVE_KILL_MODE);
    });
  }

  void Died(Fighter& dead, Fighter* killer) override {
    Chiji::Died(dead, killer);
    // The empty list withdraws a choice still open from his last return.
    Offer(dead, Empty);
    match.After(info.ReliveDelay, [this, &dead] {
      // If the time ran out during the delay, the timer in Begin has brought him back already.
      if (!IsFinal()) ComeBack(*dead.seat);
    });
  }

  int32_t Select(Fighter& fighter, const IntRequest& req) {
    if (!myOffers.Get(fighter.Id()).contains(req.Val)) return ErrCode::ITEM_NOT_EXIST;
    // The offer is gone before the weapon is given, so one offer yields one weapon.
    myOffers.erase(fighter.Id());
    return fighter.Receive(req.Val), 0;
  }

 private:
  bool IsFinal() const override { return game.Mode == ChijiReliveMode::Death; }

  void ComeBack(Seat& seat) {
    auto& fighter = *seat.fighter;
    if (fighter.Alive()) return;
    // The circle can be wider than the scene: with a radius of 100 and SceneMax.x of 60, he
    // returns around the centre with 60 * 0.7 = 42.
    fighter.Relive({match.Around(game.Center, std::min(Circle().radius, info.SceneMax.x) * 0.7f)});
    auto offer = info.DependWeaponList;
    while (offer.size() > 3) offer.RemoveAt(static_cast<size_t>(match.Below(offer.Count())));
    // A robot gets one of the up to three weapons at once. A player is asked, and only if he has
    // none.
    if (fighter.robot) return fighter.Receive(match.Draw(offer, {}));
    if (!fighter.weapon) Offer(fighter, offer);
  }

  void Offer(Fighter& fighter, const List<int32_t>& weapons) {
    myOffers[fighter.Id()] = weapons;
    match.TellOne(fighter.seat, MsgType::GAME_CHIJI_RELIVE_SELECT_ITEM,
                  Filled<GameIntListMsg>([&](auto& msg) { msg.ValList = weapons; }));
  }

  Map<int32_t, List<int32_t>> myOffers;  // by character
};
MODE(ChijiRelive)
COMMAND(GAME_CHIJI_RELIVE_SELECT_ITEM, &ChijiRelive::Select)

}  // namespace
}  // namespace sim
