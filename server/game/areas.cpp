#include "server/game/areas.h"

#include "model/action_path.h"
#include "model/game_entity_manager.h"
#include "model/item_actions.h"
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
    for (auto* fighter : std::vector(match.fighters))
      if (Holds(*fighter)) myEffect(*this, *fighter);
  }
  bool Covers(Vector3 place) const {
    return std::ranges::any_of(myShapes, [&](auto& shape) { return Touches(*shape, Pos(), Rot(), place); });
  }
  bool Holds(const Fighter& fighter) const {
    return Covers(fighter.Pos()) && fighter.HitRadius() > 0 && fighter.CanBeMoved();
  }

 private:
  const Shapes myShapes;
  const Effect myEffect;
};

// For grass, roofs and smoke. Each has an action of its own, whose member `id` names the area.
template <class Record>
Area::Effect Hide(int32_t Record::* id) {
  return [id, type = Record().ActionType](Area& area, Fighter& fighter) {
    if (fighter.Doing(type)) return;
    auto& hiding = fighter.StartAction<Record>([&](auto& it) {
      it.*id = area.Id();
      if constexpr (requires { it.UseGlobalEffect; }) it.UseGlobalEffect = true;  // smoke is seen by its effect
    });
    hiding.onStep = [&](float) { return area.gone || !area.Holds(fighter); };
  };
}

// ---- portals

Area::Effect EnterPortal(const PortalInfo& portal) {
  return [&portal](Area&, Fighter& fighter) {
    constexpr float kDizzyTime = 0.2f;
    fighter.Place(portal.TargetPos);
    fighter.StartAction<TransferActionEntity>([&](auto& it) { it.Pos = portal.TargetPos; }, 0);

    // He comes out with his face to the middle of the map.
    Vector3 ahead = Towards(portal.TargetPos, {});
    fighter.Face(Facing(ahead));
    fighter.AddStatus(Filled<DirectionStatusActionEntity>([&](auto& it) {
                        it.Pos = portal.TargetPos;
                        it.Dir = -ahead;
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
      if (!fighter.Can(Type::Move)) return;
      auto& drifting = fighter.StartAction<NavDriftingActionEntity>([&](auto& it) {
        it.StartPos = fighter.Pos();
        it.StartRot = fighter.Rot();
        it.Dir = stream.Dir;
        it.Speed = stream.CharacterSpeed;
        it.NavMask = ~0u;
      });
      drifting.onStep = [&](float) {
        fighter.MoveBy(stream.Dir * (stream.CharacterSpeed * kStepTime));
        return !area.Holds(fighter);
      };
      drifting.onEnd = [&fighter](bool) { fighter.AnnouncePose(); };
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
      if (!Covers(thing.Pos())) thing.EndAction(drift->Cookie, /*broken=*/false, thing.EndInfoHere());
      return false;
    };
  }

  const DriftingRegionInfo& myInfo;
};

// ---- pits, levers and bins

// A fighter falls in, climbs out where he came from, and is hurt.
void Swallow(Area& pit, Fighter& fighter) {
  constexpr float kFallTime = 1;
  constexpr float kClimbsOutBeside = 1.2f;  // metres from where he fell in
  constexpr int32_t kDamage = 300;
  if (fighter.Doing(Type::Fall)) return;
  Vector3 inwards = Towards(fighter.Pos(), pit.Pos());
  auto fall = Filled<FallActionEntity>([&](auto& it) {
    it.StartPos = fighter.Pos();
    it.StartRot = fighter.Rot();
    it.Speed = inwards * 2;
  });
  auto& falling = fighter.StartAction(fall, kFallTime);
  fighter.MoveAlongPath(falling, [fall](float seconds) { return PoseAt(*fall, seconds); });
  Vector3 rim = fighter.match.ground.Nearest(fighter.Pos() - inwards * kClimbsOutBeside);
  falling.onEnd = [&fighter, &pit, rim](bool broken) {
    fighter.Place(rim);
    fighter.AnnouncePose();
    if (!broken) fighter.Hurt(kDamage, {.body = &pit, .effectId = Ids().PitHit});
  };
}

// Whoever steps on a lever sets off its skill, which then has to cool down.
Area::Effect PullLever(const OperateSkillInfo& lever) {
  return [&lever, readyTime = 0](Area& area, Fighter& fighter) mutable {
    if (!fighter.seat || area.match.Now() < readyTime) return;
    readyTime = area.match.Now() + ToMilliseconds(SkillOf(lever.SkillId).Cd);
    fighter.SetOffSkill(lever.SkillId, area.Pos());
  };
}

void TakeWeapon(Area& bin, Fighter& fighter) {
  constexpr float kPutTime = 0.3f;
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

// Hides until it has blown away.
class Smoke : public Area {
 public:
  Smoke(Match& match, int32_t classId, Vector3 pos, Quaternion rot, const SmokeRegionInfo& info)
      : Area(match, classId, pos, rot, {info.PhyInfo}, Hide(&HideSmokeActionEntity::SmokeId)) {
    auto& self = entity.To<SmokeRegionEntity>();
    self.Scale = 1;
    self.DestroyTime = info.DestroyTime;
    match.After(info.DestroyTime, [this] { this->match.Remove(*this); });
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
    bool isNewSecond = match.Now() % 1000 < ToMilliseconds(kStepTime);
    if (!isNewSecond) return;
    auto& skill = SkillOf(info.OutSideSkill);
    for (auto* fighter : std::vector(match.fighters))
      if (fighter->seat && Distance(fighter->Pos(), Pos()) > Radius())
        fighter->Hurt(skill.AttackValue, {.body = this, .effectId = Ids().GasHit});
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

bool IsLeftOut(const Fighter& fighter) {
  constexpr float kMargin = 2;
  auto rings = fighter.match.All<Ring>();
  return !rings.empty() && Distance(fighter.Pos(), rings[0]->Pos()) > rings[0]->Radius() - kMargin;
}

template <class Info>
static const Info* InfoAs(int32_t classId) {
  return GameEntityManager::GetInfo<Info>(classId).get();
}

Body* SpawnArea(Match& match, int32_t classId, Vector3 pos, Quaternion rot) {
  if (InfoAs<ReduceRegionInfo>(classId)) return &match.Add<Ring>(classId, pos, rot);
  if (auto* stream = InfoAs<DriftingRegionInfo>(classId)) return &match.Add<Stream>(classId, pos, rot, *stream);
  if (auto* smoke = InfoAs<SmokeRegionInfo>(classId)) return &match.Add<Smoke>(classId, pos, rot, *smoke);

  auto add = [&](const Area::Shapes& shapes, const Area::Effect& effect) {
    return &match.Add<Area>(classId, pos, rot, shapes, effect);
  };
  if (auto* grass = InfoAs<GrassInfo>(classId)) return add(grass->PhyList, Hide(&GrassHideActionEntity::GrassId));
  if (auto* roof = InfoAs<RoofRegionInfo>(classId)) return add({roof->PhyInfo}, Hide(&HideRoofActionEntity::RoofId));
  if (auto* portal = InfoAs<PortalInfo>(classId)) return add({portal->PhyInfo}, EnterPortal(*portal));
  if (auto* pit = InfoAs<FallRegionInfo>(classId)) return add(pit->PhyList, Swallow);
  if (auto* lever = InfoAs<OperateSkillInfo>(classId)) return add({lever->PhyInfo}, PullLever(*lever));
  if (auto* bin = InfoAs<GarbageInfo>(classId)) return add({bin->PhyInfo}, TakeWeapon);
  return nullptr;
}

}  // namespace sim
