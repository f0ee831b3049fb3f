#include "server/game/areas.h"

#include <set>

#include "model/action_path.h"
#include "model/game_entity_manager.h"
#include "model/item_entities.h"
#include "model/moving_entities.h"
#include "model/object_actions.h"
#include "model/scene_entities.h"
#include "model/status_actions.h"
#include "model/weapon_actions.h"
#include "server/game/content_ids.h"
#include "server/game/pickup.h"
#include "server/game/weapon_body.h"

namespace sim {
namespace {

using Type = MyActionType;

// Does something to every fighter who stands in it, with each step.
class Area : public Body {
 public:
  using Shapes = List<Ref<PhyInfo>>;
  using Effect = std::function<void(Area&, Fighter&)>;
  Area(Match& match, int32_t classId, Vector3 pos, Quaternion rot, Shapes shapes, Effect effect)
      : Body(match, classId, pos, rot), myShapes(std::move(shapes)), myEffect(std::move(effect)) {}

  void Step() override {
    // A copy, since an effect can remove a fighter from the match.
    for (auto* fighter : std::vector(match.fighters))
      if (Holds(*fighter)) myEffect(*this, *fighter);
  }
  bool Covers(Vector3 place) const {
    return std::ranges::any_of(myShapes, [&](auto& shape) { return Touches(*shape, Pos(), Rot(), place); });
  }
  // Most areas do nothing to whoever rides, is held or flies through the air, nor to what can't be moved, like a boss.
  virtual bool Holds(const Fighter& fighter) const {
    return Covers(fighter.Pos()) && fighter.CanBeHit() && fighter.CanBeMoved();
  }

 private:
  const Shapes myShapes;
  const Effect myEffect;
};

// For grass, roofs and smoke. Each has an action of its own, which lasts until the fighter leaves the area. The
// action's member `id` names the area.
template <class Record>
void HideFighter(Area& area, Fighter& fighter, const Ref<Record>& record, int32_t Record::* id) {
  // One roof or one cloud of smoke hides him at a time. But each bush does so by itself: whoever stands in two would
  // otherwise be seen for a moment when the first one withers. Where the ground itself is of grass, no bush hides him:
  // clients would show him in the bush as soon as he leaves that grass.
  auto isInTheWay = [&](auto& running) {
    auto inPatch = running.template As<GrassHideActionEntity>();
    return running->ActionType == record->ActionType && (!inPatch || inPatch->GrassId == area.Id());
  };
  if (std::ranges::any_of(fighter.self.ActionHandler->Actions, isInTheWay)) return;
  (*record).*id = area.Id();
  fighter.StartAction(record).onStep = [&](float) { return area.gone || !area.Holds(fighter) ? kDone : kGoesOn; };
}

// Grass and smoke. They don't hide who holds a foe: otherwise the foe would be seen in the air, held by nobody.
class HidingPlace : public Area {
 public:
  using Area::Area;
  bool Holds(const Fighter& fighter) const override { return Area::Holds(fighter) && !fighter.HoldsFoe(); }
};

class Roof : public Area {
 public:
  Roof(Match& match, int32_t classId, Vector3 pos, Quaternion rot, const RoofRegionInfo& info)
      : Area(match, classId, pos, rot, {info.PhyInfo}, Hide) {}
  // A roof also opens over somebody who rides or is held.
  bool Holds(const Fighter& fighter) const override { return Covers(fighter.Pos()) && fighter.CanBeHit(); }

 private:
  static void Hide(Area& roof, Fighter& fighter) {
    HideFighter(roof, fighter, New<HideRoofActionEntity>(), &HideRoofActionEntity::RoofId);
  }
};

// ---- grass

// Some grass is planted by a fighter. It may stand for a while only, and hide nobody but his own side.
class Grass : public HidingPlace {
 public:
  Grass(Match& match, int32_t classId, Vector3 pos, Quaternion rot, const GrassInfo& info)
      : HidingPlace(match, classId, pos, rot, info.PhyList, HideInGrass(info)) {
    if (info.DestroyTime <= 0) return;  // This grass stands for ever.

    constexpr float kFadeTime = 0.5f;  // Clients still show it for this time.
    entity.To<GrassEntity>().DestroyTime = info.DestroyTime;
    // If the grass has been removed before, Remove does nothing.
    match.After(info.DestroyTime + kFadeTime, [this] { this->match.Remove(*this); });
  }

 private:
  static Effect HideInGrass(const GrassInfo& info) {
    return [&info](Area& area, Fighter& fighter) {
      auto* planter = dynamic_cast<Fighter*>(area.match.Find(area.entity.To<GrassEntity>().SourceInfo.Id));
      // Once the planter has left the map, the grass hides everybody.
      if (info.FactionLimit && planter && fighter.IsFoeOf(*planter)) return;
      HideFighter(area, fighter, New<GrassHideActionEntity>(), &GrassHideActionEntity::GrassId);
    };
  }
};

// ---- portals

Area::Effect EnterPortal(const PortalInfo& portal) {
  return [&portal](Area&, Fighter& fighter) {
    constexpr float kDizzyTime = 0.2f;  // seconds
    fighter.Place(portal.TargetPos);
    // By this action clients put him there, too.
    fighter.StartAction<TransferActionEntity>([&](auto& it) { it.Pos = portal.TargetPos; }, /*seconds=*/0);

    // He comes out with his face to the middle of the map.
    Vector3 ahead = Towards(portal.TargetPos, {});
    fighter.Face(Facing(ahead));
    fighter.AddStatus(Filled<DirectionStatusActionEntity>([&](auto& it) {
                        it.Pos = portal.TargetPos;
                        it.Dir = -ahead;  // Clients turn him to the opposite of `Dir`.
                        it.EffectID = Ids().LeavePortal;
                      }),
                      kDizzyTime);
  };
}

// ---- streams

// Carries fighters over the ground, and whatever lies in it.
class Stream : public Area {
 public:
  Stream(Match& match, int32_t classId, Vector3 pos, Quaternion rot, const DriftingRegionInfo& info)
      : Area(match, classId, pos, rot, info.PhyList, CarryFighter(info)), myInfo(info) {}

  void Step() override {
    Area::Step();
    for (auto* arm : match.All<WeaponBody>())
      if (arm->IsOnGround()) Carry(*arm);
    for (auto* thing : match.All<Pickup>())
      if (!thing->owner) Carry(*thing);
  }

 private:
  static Effect CarryFighter(const DriftingRegionInfo& stream) {
    return [&stream](Area& area, Fighter& fighter) {
      if (!fighter.Can(Type::Move)) return;  // Who drifts already can't, either.
      auto& drifting = fighter.StartAction<NavDriftingActionEntity>([&](auto& it) {
        it.StartPos = fighter.Pos();
        it.StartRot = fighter.Rot();
        it.Dir = stream.Dir;
        it.Speed = stream.CharacterSpeed;
        it.NavMask = ~0u;  // over all areas of the map
      });
      drifting.onStep = [&](float) {
        fighter.MoveBy(stream.Dir * (stream.CharacterSpeed * kStepTime));
        // True ends the drift. Streams stay until the match ends, so `gone` isn't asked.
        return !area.Holds(fighter);
      };
      drifting.onEnd = [&fighter](bool) { fighter.AnnouncePose(); };  // Clients have moved him by themselves.
    };
  }

  void Carry(Body& thing) {
    if (thing.Doing(Type::Drifting) || !Covers(thing.Pos())) return;
    auto drift = Filled<DriftingActionEntity>([&](auto& it) {
      it.StartPos = thing.Pos();
      it.StartRot = thing.Rot();
      it.Dir = myInfo.Dir;
      it.Speed = myInfo.Speed;
    });
    thing.StartAction(drift).onStep = [this, &thing, drift](float seconds) {
      thing.Place(PoseAt(*drift, seconds).pos);
      if (Covers(thing.Pos())) return kGoesOn;
      // kDone alone would end it, too, but not tell the clients where the thing lies now.
      thing.EndAction(drift->Cookie, /*broken=*/false, thing.EndInfoHere());
      return kDone;
    };
  }

  const DriftingRegionInfo& myInfo;
};

// ---- pits, levers and bins

constexpr float kFallTime = 1;  // seconds that it takes to fall into a pit

// A fighter falls in, climbs out where he came from, and is hurt.
void SwallowFighter(Area& pit, Fighter& fighter) {
  constexpr float kClimbsOutBeside = 1.2f;  // metres from where he fell in
  constexpr int32_t kDamage = 300;
  constexpr float kDriftSpeed = 2;  // metres a second, towards the middle of the pit
  if (fighter.Doing(Type::Fall)) return;
  Vector3 inwards = Towards(fighter.Pos(), pit.Pos());
  auto fall = Filled<FallActionEntity>([&](auto& it) {
    it.StartPos = fighter.Pos();
    it.StartRot = fighter.Rot();
    it.Speed = inwards * kDriftSpeed;
  });
  auto& falling = fighter.StartAction(fall, kFallTime);
  fighter.MoveAlongPath(falling, [fall](float seconds) { return PoseAt(*fall, seconds); });

  // Whoever has landed deep inside has to go farther, or he would fall in again at once.
  Vector3 outwards = inwards == Vector3() ? Ahead(fighter.Rot()) : -inwards;
  Vector3 rim = fighter.Pos() + outwards * kClimbsOutBeside;
  while (pit.Covers(rim)) rim = rim + outwards * kClimbsOutBeside;
  rim = fighter.match.ground.Nearest(rim);
  falling.onEnd = [&fighter, &pit, rim](bool broken) {
    fighter.Place(rim);
    fighter.AnnouncePose();
    // A fall is cut short when the fighter dies or a new round begins.
    if (!broken) fighter.Hurt(kDamage, {.body = &pit, .effectId = Ids().PitHit});
  };
}

// What lies in a pit falls, too, and is gone. Each pit says what it takes.
class Pit : public Area {
 public:
  Pit(Match& match, int32_t classId, Vector3 pos, Quaternion rot, const FallRegionInfo& info)
      : Area(match, classId, pos, rot, info.PhyList,
             info.AffectCharacter ? Effect(SwallowFighter) : Effect(LeaveAlone)),
        myInfo(info) {}

  void Step() override {
    Area::Step();
    for (auto* body : match.All<Body>())
      if (Takes(*body) && Covers(body->Pos()) && !body->Doing(Type::Fall)) Swallow(*body);
  }

 private:
  static void LeaveAlone(Area&, Fighter&) {}

  bool Takes(const Body& body) const {
    if (auto* weapon = dynamic_cast<const WeaponBody*>(&body)) return myInfo.AffectWeapon && weapon->IsOnGround();
    if (auto* thing = dynamic_cast<const Pickup*>(&body)) {
      bool isItem = bool(body.entity.As<ItemEntity>());
      bool isFixed = thing->owner || thing->isPlanted;  // carried, or a bomb that nobody can take
      return !isFixed && (isItem ? myInfo.AffectItem : myInfo.AffectAccessory);
    }
    return myInfo.AffectOther && body.entity.As<GameToyEntity>();
  }

  void Swallow(Body& thing) {
    auto fall = Filled<FallActionEntity>([&](auto& it) {
      it.StartPos = thing.Pos();
      it.StartRot = thing.Rot();
    });
    thing.StartAction(fall);
    match.After(kFallTime, [this, &thing, fall] {
      if (thing.gone || !thing.FindAction(fall->Cookie)) return;
      // Clients must take it for still falling when it is removed: only then they show no puff. But Remove would tell
      // them that the fall has ended. So it is ended silently before.
      thing.EndSilently(Type::Fall);
      match.Remove(thing);
    });
  }

  const FallRegionInfo& myInfo;
};

// Whoever steps on a lever sets off its skill once, until he comes again. The skill then has to cool down. Some levers
// are for one side.
class Lever : public Area {
 public:
  Lever(Match& match, int32_t classId, Vector3 pos, Quaternion rot, const OperateSkillInfo& info)
      : Area(match, classId, pos, rot, {info.PhyInfo},
             [this](Area&, Fighter& fighter) {
               if (!myPullers.contains(fighter.Id())) Pull(fighter);
             }),
        myInfo(info) {
    // Clients show the ring of a lever to this side only. The ring of one for all sides is shown to all.
    if (info.Faction >= 0) entity.To<OperateEntity>().Faction = info.Faction;
  }

  void Step() override {
    // Whoever has left the lever can set it off anew.
    std::erase_if(myPullers, [this](int32_t id) {
      auto* fighter = match.Find(id);
      return !fighter || !Covers(fighter->Pos());
    });
    Area::Step();
  }

 private:
  void Pull(Fighter& fighter) {
    bool isHis = myInfo.Faction < 0 || myInfo.Faction == fighter.Faction();
    if (!fighter.seat || !isHis || match.Now() < myReadyTime) return;  // Monsters have no seat, and pull no lever.
    myPullers.insert(fighter.Id());
    myReadyTime = match.Now() + ToMilliseconds(SkillOf(myInfo.SkillId).Cd);
    fighter.SetOffSkill(myInfo.SkillId, Pos());
  }

  const OperateSkillInfo& myInfo;
  std::set<int32_t> myPullers;  // the ids of those who have set it off and still stand there
  int32_t myReadyTime = 0;
};

// Whoever steps into a bin loses the weapon in his hands.
void TakeWeapon(Area& bin, Fighter& fighter) {
  constexpr float kPutTime = 0.3f;  // seconds in which clients show how he puts it in
  if (!fighter.weapon) return;
  bin.match.Remove(*fighter.weapon);
  fighter.StartAction<PutdownWeaponActionEntity>(
      [&](auto& it) {
        it.Pos = bin.Pos();
        it.Rot = fighter.Rot();
      },
      kPutTime);
}

// ---- smoke and rings

// Hides the fighters within until it has blown away.
class Smoke : public HidingPlace {
 public:
  Smoke(Match& match, int32_t classId, Vector3 pos, Quaternion rot, const SmokeRegionInfo& info)
      : HidingPlace(match, classId, pos, rot, {info.PhyInfo}, HideInSmoke(info.ActionId)) {
    auto& self = entity.To<SmokeRegionEntity>();
    self.Scale = 1;  // as large as authored
    self.DestroyTime = info.DestroyTime;
    match.After(info.DestroyTime, [this] { this->match.Remove(*this); });
  }

 private:
  // Clients hide a rival while he has this action. `actionId` names one with an effect of its own, or is 0.
  static Effect HideInSmoke(int32_t actionId) {
    return [actionId](Area& area, Fighter& fighter) {
      auto record = actionId > 0 ? NewAction(actionId).As<HideSmokeActionEntity>() : New<HideSmokeActionEntity>();
      HideFighter(area, fighter, record, &HideSmokeActionEntity::SmokeId);
    };
  }
};

// Shrinks, and hurts those who are left outside, once a second.
class Ring : public BodyOf<ReduceRegionEntity, ReduceRegionInfo> {
 public:
  Ring(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : BodyOf(match, classId, pos, rot) {
    self.Scale = 1;
    self.RelativeStartTime = match.Now();
  }

  void Step() override {
    self.Scale = std::clamp(1 - match.SecondsSince(self.RelativeStartTime) * info.ScaleReduceSpeed, info.MinScale, 1.f);
    bool isNewSecond = match.Now() % 1000 == 0;  // Every thirtieth step falls on a full second.
    if (!isNewSecond) return;
    auto& skill = SkillOf(info.OutSideSkill);
    // A copy, so that a fighter could leave the match when he is hurt.
    for (auto* fighter : std::vector(match.fighters)) {
      bool isMonster = !fighter->seat;  // A mount has no seat either.
      if (!isMonster && Distance(fighter->Pos(), Pos()) > Radius())
        fighter->Hurt(skill.AttackValue, {.body = this, .effectId = Ids().GasHit});
    }
  }

  float Radius() const { return info.PhyInfo.To<PhyCircleInfo>().Radius * self.Scale; }
};

}  // namespace

std::optional<Vector3> ExitAt(const Match& match, Vector3 place) {
  for (auto* area : match.All<Area>()) {
    auto* portal = dynamic_cast<const PortalInfo*>(area->entity->Info().get());
    if (portal && Touches(*portal->PhyInfo, area->Pos(), area->Rot(), place)) return portal->TargetPos;
  }
  return {};
}

bool IsLeftOut(const Match& match, Vector3 place) {
  constexpr float kMargin = 2;  // metres
  auto rings = match.All<Ring>();
  return !rings.empty() && Distance(place, rings[0]->Pos()) > rings[0]->Radius() - kMargin;
}

// The settings of this class; null if they are of another kind. An area can keep the pointer, as its Body holds the
// settings even when the tables are loaded anew.
template <class Info>
static const Info* InfoAs(int32_t classId) {
  return GameEntityManager::GetInfo<Info>(classId).get();
}

Body* SpawnArea(Match& match, int32_t classId, Vector3 pos, Quaternion rot) {
  // Areas that have a class of their own.
  if (InfoAs<ReduceRegionInfo>(classId)) return &match.Add<Ring>(classId, pos, rot);
  if (auto* stream = InfoAs<DriftingRegionInfo>(classId)) return &match.Add<Stream>(classId, pos, rot, *stream);
  if (auto* smoke = InfoAs<SmokeRegionInfo>(classId)) return &match.Add<Smoke>(classId, pos, rot, *smoke);
  if (auto* grass = InfoAs<GrassInfo>(classId)) return &match.Add<Grass>(classId, pos, rot, *grass);
  if (auto* pit = InfoAs<FallRegionInfo>(classId)) return &match.Add<Pit>(classId, pos, rot, *pit);
  if (auto* lever = InfoAs<OperateSkillInfo>(classId)) return &match.Add<Lever>(classId, pos, rot, *lever);
  if (auto* roof = InfoAs<RoofRegionInfo>(classId)) return &match.Add<Roof>(classId, pos, rot, *roof);

  // Plain ones, which differ in their effect only.
  auto add = [&](const Area::Shapes& shapes, const Area::Effect& effect) -> Area* {
    return &match.Add<Area>(classId, pos, rot, shapes, effect);
  };
  if (auto* portal = InfoAs<PortalInfo>(classId)) return add({portal->PhyInfo}, EnterPortal(*portal));
  if (auto* bin = InfoAs<GarbageInfo>(classId)) return add({bin->PhyInfo}, TakeWeapon);
  return nullptr;
}

}  // namespace sim
