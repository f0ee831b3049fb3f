#include "server/game/scenery.h"

#include "model/action_path.h"
#include "model/entity_limits.h"
#include "model/entity_weights.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "model/item_actions.h"
#include "model/object_actions.h"
#include "model/scene_entities.h"
#include "model/status_actions.h"
#include "model/weapon_actions.h"
#include "server/game/gear.h"

namespace sim {
namespace {

using Type = MyActionType;

template <class Entity, class Info>
class WeaponStand : public BodyOf<Entity, Info> {
 public:
  using BodyOf<Entity, Info>::BodyOf;

  void Step() override {
    auto& match = this->match;
    auto& next = this->self.RelativeSpawnTime;
    if (myWeapon && !myWeapon->Doing(Type::WeaponSpawn)) {
      myWeapon = nullptr;
      next = match.Now() + ToMilliseconds(this->info.Interval);
      match.template Announce<EntitySpawnPrepareMsg>(MsgType::GAME_ENTITY_SPAWN_PREPARE,
                                                     [&](auto& msg) { msg.SpawnEntityId = this->Id(); });
    }
    if (myWeapon || match.peace || match.Now() < next) return;
    myWeapon = &match.Spawn(Next(), this->Pos());
    myWeapon->StartAction(New<WeaponSpawnActionEntity>());
    Offered(*myWeapon);
    match.Announce(MsgType::GAME_ENTITY_SPAWN, this->Id());
  }

 protected:
  virtual int32_t Next() = 0;
  virtual void Offered(Body&) {}

 private:
  Body* myWeapon = nullptr;
};

class WeaponPad : public WeaponStand<WeaponSpawnEntity, WeaponSpawnInfo> {
 public:
  using WeaponStand::WeaponStand;
  int32_t Next() override {
    return info.SpawnInOrder ? info.WeaponIds[myOffers++ % info.WeaponIds.size()]
                             : match.RandomId(info.WeaponIds, info.Weights);
  }

 private:
  size_t myOffers = 0;
};

// Its weapons are one side's, until somebody of it has taken them up.
class Armoury : public WeaponStand<WeaponSpawnCatalogEntity, WeaponSpawnCatalogInfo> {
 public:
  Armoury(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : WeaponStand(match, classId, pos, rot) {
    [[maybe_unused]] static const bool loaded = [] {
      EntityWeightManager::Init();
      return true;
    }();
  }
  int32_t Next() override {
    return EntityWeightManager::Select(match.RandomId(info.Catalogs, info.Weights), info.WeightPostfix,
                                       EntityLimitManager::MaxLimitLevel);
  }
  void Offered(Body& weapon) override {
    if (info.Faction >= 0)
      weapon.StartAction<WeaponBelongFactionActionEntity>([&](auto& it) { it.BelongFaction = info.Faction; });
  }
};

// It does something, with each step, to those who stand in it.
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

// Bushes, roofs and smoke: each by an action that names it.
template <class Record>
Area::Effect Hides(int32_t Record::* id) {
  return [id, type = Record().ActionType](Area& area, Fighter& fighter) {
    if (fighter.Doing(type)) return;
    auto& hiding = fighter.StartAction<Record>([&](auto& it) {
      it.*id = area.Id();
      if constexpr (requires { it.UseGlobalEffect; }) it.UseGlobalEffect = true;  // smoke is seen by its effect
    });
    hiding.onStep = [&](float) { return area.gone || !area.Holds(fighter); };
  };
}

Area::Effect Transfers(const PortalInfo& portal) {
  return [&portal](Area&, Fighter& fighter) {
    constexpr float kDizzy = 0.2f;
    constexpr int32_t kArrives = 1237;
    fighter.Place(portal.TargetPos);
    fighter.StartAction<TransferActionEntity>([&](auto& it) { it.Pos = portal.TargetPos; }, 0);
    Vector3 ahead = Towards(portal.TargetPos, {});  // he comes out towards the middle of the map
    fighter.Face(Facing(ahead));
    fighter.AddStatus(Filled<DirectionStatusActionEntity>([&](auto& it) {
                        it.Pos = portal.TargetPos;
                        it.Dir = -ahead;
                        it.EffectID = kArrives;
                      }),
                      kDizzy);
  };
}

std::optional<Vector3> ExitFrom(const Area& area, Vector3 place) {
  auto* portal = dynamic_cast<const PortalInfo*>(area.entity->Info().get());
  bool inside = portal && Touches(*portal->PhyInfo, area.Pos(), area.Rot(), place);
  return inside ? std::optional(portal->TargetPos) : std::nullopt;
}

// It carries people over the ground, and whatever lies in it.
class Stream : public Area {
 public:
  Stream(Match& match, int32_t classId, Vector3 pos, Quaternion rot, const DriftingRegionInfo& info)
      : Area(match, classId, pos, rot, info.PhyList, CarriesPeople(info)), myInfo(info) {}

  void Step() override {
    Area::Step();
    for (auto* arm : match.All<WeaponBody>())
      if (arm->IsOnGround()) Carry(*arm);
    for (auto* thing : match.All<Pickup>())
      if (!thing->owner) Carry(*thing);
  }

 private:
  static Effect CarriesPeople(const DriftingRegionInfo& stream) {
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
      if (!Covers(thing.Pos())) thing.EndAction(drift->Cookie, false, thing.EndInfoHere());
      return false;
    };
  }
  const DriftingRegionInfo& myInfo;
};

// He climbs out where he fell in, the worse for it.
void Swallows(Area& pit, Fighter& fighter) {
  constexpr float kFallTime = 1, kOut = 1.2f;
  constexpr int32_t kDamage = 300, kEffect = 1008;
  if (fighter.Doing(Type::Fall)) return;
  Vector3 inwards = Towards(fighter.Pos(), pit.Pos());
  auto fall = Filled<FallActionEntity>([&](auto& it) {
    it.StartPos = fighter.Pos();
    it.StartRot = fighter.Rot();
    it.Speed = inwards * 2;
  });
  auto& falling = fighter.StartAction(fall, kFallTime);
  fighter.MoveAlongPath(falling, [fall](float seconds) { return PoseAt(*fall, seconds); });
  falling.onEnd = [&fighter, &pit, out = fighter.match.ground.Nearest(fighter.Pos() - inwards * kOut)](bool broken) {
    fighter.Place(out);
    fighter.AnnouncePose();
    if (!broken) fighter.Hurt(kDamage, {.body = &pit, .effectId = kEffect});
  };
}

Area::Effect SetsOff(const OperateSkillInfo& lever) {
  return [&lever, ready = 0](Area& area, Fighter& fighter) mutable {
    if (!fighter.seat || area.match.Now() < ready) return;
    ready = area.match.Now() + ToMilliseconds(SkillOf(lever.SkillId).Cd);
    fighter.SetOffSkill(lever.SkillId, area.Pos());
  };
}

void TakesWeapon(Area& bin, Fighter& fighter) {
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

// It takes blows, and is as good as new when it has had enough.
class Target : public BodyOf<ActionBattleEntity, ActionBattleInfo> {
 public:
  Target(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : BodyOf(match, classId, pos, rot) {
    self.Hp = Formula::GetProp(info.PropDict, PropType::MaxHp);
    match.targets.push_back(this);
  }
  float HitRadius() const override { return info.RtBodyPhyInfo.To<PhyCircleInfo>().Radius; }

  void TakeBlow(const Blow& blow) override {
    constexpr int32_t kRises = 1251;
    int32_t damage = std::min(blow.DamageOrCure(info.PropDict), self.Hp);
    AnnounceHit(blow, damage);
    if ((self.Hp -= damage) > 0) return;
    self.Hp = Formula::GetProp(info.PropDict, PropType::MaxHp);
    ShowAction(Filled<ReliveActionEntity>([](auto& it) {
      it.HpPercent = 1;
      it.EffectId = kRises;
    }));
  }
};

// A car that goes round and round. Who steps up to it goes along for a while.
class Carousel : public Fighter {
 public:
  Carousel(Match& match, int32_t classId, Vector3 pos, Quaternion rot)
      : Fighter(match, classId, Pose{pos, rot}, kMonsterFaction) {}

  void Step() override {
    constexpr float kReach = 1.3f, kRide = 5, kPause = 3;
    if (!Doing(Type::SkillMove)) {
      auto round = Filled<AnimationGlobalMoveActionEntity>([](auto& it) {
        it.AnimationTrackName = "carousel";
        it.Speed = 1;
        it.Loop = true;
      });
      StartAction(round).onStep = [this, round](float seconds) {
        auto pose = PoseAt(*round, seconds);
        Place(pose.pos);
        Face(pose.rot);
        return false;
      };
    }
    Fighter::Step();
    for (auto* fighter : std::vector(match.fighters)) {
      if (!fighter->seat || !fighter->Can(Type::Attach) || fighter->HitRadius() <= 0) continue;
      if (match.Now() < myGuests[fighter->Id()] || Distance(Pos(), fighter->Pos()) > kReach) continue;
      myGuests[fighter->Id()] = match.Now() + ToMilliseconds(kRide + kPause);
      fighter->Attach(*this, kRide);
    }
  }

 private:
  Map<int32_t, int32_t> myGuests;  // until when each must wait
};

// Some close a way while they stand, some burst.
class Crate : public BodyOf<FixtureEntity, FixtureInfo> {
 public:
  Crate(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : BodyOf(match, classId, pos, rot) {
    self.Hp = Formula::GetProp(info.BattlePropDict, PropType::MaxHp);
    match.targets.push_back(this);
    if (auto block = entity.As<FixtureBlockEntity>())
      match.ground.SetAreaClosed(block->NavMask = block->FixtureBlockInfo()->NavMask, true);
  }
  float HitRadius() const override { return gone ? 0 : info.PhyRtBodyInfo.To<PhyCircleInfo>().Radius; }
  float Appeal(const Fighter& robot) const override {
    return robot.weapon && match.info.DropInfo.EntityIdList.contains(ClassId()) ? 9 : 0;
  }

  void TakeBlow(const Blow& blow) override {
    if (gone || match.peace) return;
    int32_t damage = blow.DamageOrCure(info.BattlePropDict);
    AnnounceHit(blow, damage);
    if ((self.Hp -= damage) > 0) return;
    match.Remove(*this);
    if (auto block = entity.As<FixtureBlockEntity>()) match.ground.SetAreaClosed(block->NavMask, false);
    if (auto keg = entity.As<FixtureSkillEntity>()) blow.source.SetOffSkill(keg->FixtureSkillInfo()->SkillId, Pos());
    SpillContent(*this);
    if (entity->Info()->EntityType == EntityType::Fixture) SpillLeavings(match, Pos());
  }
};

// It goes round a track, and hurts and throws back whom it meets.
template <class Entity, class Info>
class Rover : public BodyOf<Entity, Info> {
 public:
  Rover(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : BodyOf<Entity, Info>(match, classId, pos, rot) {
    this->self.RelativeStartTime = match.Now();
    match.targets.push_back(this);
  }

 protected:
  void Roll(float trackTime, bool hurts, bool turnsBack = false) {
    Roll(this->info.AnimationTrackName, this->info.SkillId, trackTime, hurts, turnsBack);
  }
  void Roll(const Text& trackName, int32_t skillId, float trackTime, bool hurts, bool turnsBack) {
    constexpr float kPause = 1;
    auto& match = this->match;
    auto& track = *AnimationManager::GetAnimationData(trackName);
    float round = track.GetTotalTime();
    myTrackTime = std::fmod(trackTime, turnsBack ? 2 * round : round);
    this->Place(track.Sample(round - std::abs(round - myTrackTime)).pos);
    if (!hurts || match.peace) return;
    auto& skill = SkillOf(skillId);
    auto& step = skill.TriggerList[0].template To<HitInfoPhy>();
    for (auto* fighter : std::vector(match.fighters)) {
      if (fighter->HitRadius() <= 0 || fighter->Evades()) continue;
      if (match.Now() < mySpared[fighter->Id()] ||
          !Touches(*step.PhyInfo, this->Pos(), this->Rot(), fighter->Pos(), fighter->HitRadius()))
        continue;
      mySpared[fighter->Id()] = match.Now() + ToMilliseconds(kPause);
      for (int32_t status : step.StatusList) fighter->ApplyAction(status, *fighter, this->Pos());
      fighter->Hurt(skill.AttackValue, {.body = this, .skill = &skill});
    }
  }
  float myTrackTime = 0;

 private:
  Map<int32_t, int32_t> mySpared;  // until when, by fighter
};

// Beaten, it stands still for a while, and then rushes for as long.
class Patrol : public Rover<PatrolSkillEntity, PatrolSkillInfo> {
 public:
  Patrol(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : Rover(match, classId, pos, rot) {
    self.Hp = info.MaxHp;
    self.StartForward = true;
  }
  float HitRadius() const override { return self.Die ? 0 : info.RtBodyPhyInfo.To<PhyCircleInfo>().Radius; }

  void Step() override {
    float seconds = match.SecondsSince(self.Die ? self.RelativeDieTime : self.RelativeStartTime);
    float speed = self.Rush ? info.RushSpeed : info.Speed;
    if (!self.Die) Roll(self.StartTrackTime + seconds * speed, true, info.LoopType == PartolType::Pingpong);
    if ((self.Die || self.Rush) && seconds >= info.DieTime) Move(self.Die);
  }

  void TakeBlow(const Blow& blow) override {
    if (self.Die || match.peace) return;
    int32_t damage = blow.DamageOrCure({});
    AnnounceHit(blow, damage);
    if ((self.Hp -= damage) > 0) return;
    self.Die = self.Paused = true;
    self.RelativeDieTime = match.Now();
    self.Hp = info.MaxHp;
    match.Announce<PatrolSkillEntityStopMsg>(MsgType::GAME_PATROL_SKILL_ENTITY_STOP,
                                             [&](auto& msg) { msg.EntityId = Id(); });
    match.Announce<PatrolSkillEntityDieMsg>(MsgType::GAME_PATROL_SKILL_ENTITY_DIE,
                                            [&](auto& msg) { msg.EntityId = Id(); });
  }

 private:
  void Move(bool rush) {
    self.Die = self.Paused = false;
    self.Rush = rush;
    self.RelativeStartTime = match.Now();
    self.StartTrackTime = myTrackTime;
    match.Announce<PatrolSkillEntityMoveMsg>(MsgType::GAME_PATROL_SKILL_ENTITY_MOVE, [&](auto& msg) {
      msg.EntityId = Id();
      msg.RelativeStartTime = match.Now();
      msg.StartTrackTime = myTrackTime;
      msg.StartForward = true;
      msg.Rush = rush;
    });
  }
};

// Harmless until somebody strikes it: then it races for a while.
class Sweeper : public Rover<SweepRobotEntity, SweepRobotInfo> {
 public:
  Sweeper(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : Rover(match, classId, pos, rot) {
    self.Hp = Formula::GetProp(info.PropDict, PropType::MaxHp);
    self.Speed = info.Speed;
  }
  float HitRadius() const override { return gone ? 0 : info.RtBodyPhyInfo.To<PhyCircleInfo>().Radius; }

  void Step() override {
    constexpr float kRaceTime = 4;
    float seconds = match.SecondsSince(self.RelativeStartTime);
    bool races = self.Speed != info.Speed;
    Roll(self.StartAnimTime + seconds * self.Speed, races);
    if (races && seconds >= kRaceTime) Restart(info.Speed);
  }

  void TakeBlow(const Blow& blow) override {
    if (gone || match.peace) return;
    int32_t damage = blow.DamageOrCure(info.PropDict);
    AnnounceHit(blow, damage);
    (self.Hp -= damage) > 0 ? Restart(info.HitSpeed) : match.Remove(*this);
  }

 private:
  void Restart(float speed) {
    self.RelativeStartTime = match.Now();
    self.StartAnimTime = myTrackTime;
    self.Speed = speed;
    match.Announce<SweepRobotRestartMoveMsg>(MsgType::GAME_SWEEP_ROBOT_RESTART_MOVE, [&](auto& msg) {
      msg.Id = Id();
      msg.RelativeStartTime = match.Now();
      msg.StartAnimTime = myTrackTime;
      msg.Speed = speed;
    });
  }
};

// Struck, it runs through its track once.
class Boulder : public Rover<BallEntity, BallInfo> {
 public:
  using Rover::Rover;
  float HitRadius() const override { return self.Moving ? 0 : info.PhyRtBodyInfo->Radius; }

  void Step() override {
    float time = match.SecondsSince(self.RelativeStartTime) * info.AnimSpeed;
    self.Moving = self.Moving && time < AnimationManager::GetAnimationData(info.TrackName)->GetTotalTime();
    Roll(info.TrackName, info.SkillID, self.Moving ? time : 0, self.Moving, false);
  }

  void TakeBlow(const Blow& blow) override {
    AnnounceHit(blow, 0);
    self.Moving = true;
    self.RelativeStartTime = match.Now();
    match.Announce<BallRollMsg>(MsgType::GAME_BALL_ROLL, [&](auto& msg) {
      msg.Id = Id();
      msg.RelativeStartTime = match.Now();
    });
  }
};

// It hides until it has blown away.
class Smoke : public Area {
 public:
  Smoke(Match& match, int32_t classId, Vector3 pos, Quaternion rot, const SmokeRegionInfo& info)
      : Area(match, classId, pos, rot, {info.PhyInfo}, Hides(&HideSmokeActionEntity::SmokeId)) {
    auto& self = entity.To<SmokeRegionEntity>();
    self.Scale = 1;
    self.DestroyTime = info.DestroyTime;
    match.After(info.DestroyTime, [this] { this->match.Remove(*this); });
  }
};

// It shrinks, and who is left outside is hurt each second.
class Ring : public BodyOf<ReduceRegionEntity, ReduceRegionInfo> {
 public:
  Ring(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : BodyOf(match, classId, pos, rot) {
    self.Scale = 1;
    self.RelativeStartTime = match.Now();
  }
  void Step() override {
    self.Scale = std::clamp(1 - match.SecondsSince(self.RelativeStartTime) * info.ScaleReduceSpeed, info.MinScale, 1.f);
    if (match.Now() % 1000 >= ToMilliseconds(kStepTime)) return;
    auto& skill = SkillOf(info.OutSideSkill);
    for (auto* fighter : std::vector(match.fighters))
      if (fighter->seat && Distance(fighter->Pos(), Pos()) > Width())
        fighter->Hurt(skill.AttackValue, {.body = this, .effectId = Hazard::kGas});
  }
  float Width() const { return info.PhyInfo.To<PhyCircleInfo>().Radius * self.Scale; }
};

template <class Info>
const Info* KindOf(int32_t classId) {
  return dynamic_cast<const Info*>(&*GameEntityManager::GetEntityInfo(classId));
}

// Each place holds one thing at a time.
void Respawn(Match& match, const EntitySpawnInfo& spawn, std::vector<Body*> placed, int32_t amount) {
  auto isFree = [&](size_t at) {
    return !placed[at] || placed[at]->gone || Distance(placed[at]->Pos(), spawn.PosList[at]) > 2;
  };
  auto first = static_cast<size_t>(match.RandomBelow(spawn.PosList.Count()));
  match.AnnounceTogether([&] {
    for (size_t i = 0; i < placed.size() && amount > 0; ++i)
      if (size_t index = (first + i) % placed.size(); isFree(index)) {
        placed[index] =
            &match.Spawn(match.RandomId(spawn.IdList, spawn.WeightList), match.ground.Nearest(spawn.PosList[index]));
        --amount;
      }
  });
  if (spawn.UpdateAmount > 0)
    match.After(spawn.UpdateDelay, [&match, &spawn, placed] { Respawn(match, spawn, placed, spawn.UpdateAmount); });
}

}  // namespace

void Spill(Match& match, Vector3 from, const Map<int32_t, int32_t>& things, float lies) {
  constexpr float kHopTime = 0.35f;
  for (auto& [classId, count] : things)
    for (int32_t i = 0; i < count; ++i) {
      auto& thing = match.Spawn(classId, match.RandomPositionNear(from, 1.5f));
      if (thing.entity.As<WeaponEntity>())
        thing.StartAction<WeaponDropActionEntity>([&](auto& it) { it.SourcePos = from; }, kHopTime);
      else
        thing.ShowAction(Filled<ItemMoveActionEntity>([&](auto& it) {
          it.StartPos = from;
          it.StartRot = thing.Rot();
          it.StartScale = 1;
          it.TrackName = "item_arc";
          it.TargetPos = thing.Pos();
          it.Speed = Distance(from, thing.Pos()) / kHopTime;
        }));
      if (lies > 0) match.After(lies, [&match, &thing] { match.Remove(thing); });
    }
}

void SpillContent(const Body& broken) {
  auto& drops = broken.match.info.DropInfo;
  if (int at = drops.EntityIdList.IndexOf(broken.ClassId()); drops.DropInfoList.HasIndex(at))
    for (auto& drop : drops.DropInfoList[static_cast<size_t>(at)].EntityDropList)
      if (broken.match.Chance(drop.Percent)) Spill(broken.match, broken.Pos(), {{drop.EntityId, 1}});
}

void SpillLeavings(Match& match, Vector3 from) {
  constexpr float kLies = 20;
  Spill(match, from, Formula::CalcDrop({{DropType::Exp, 6}, {DropType::Hp, 120}}), kLies);
}

bool IsLeftOut(const Fighter& fighter) {
  constexpr float kMargin = 2;
  auto rings = fighter.match.All<Ring>();
  return !rings.empty() && Distance(fighter.Pos(), rings[0]->Pos()) > rings[0]->Width() - kMargin;
}

std::optional<Vector3> ExitAt(const Match& match, Vector3 place) {
  for (auto* area : match.All<Area>())
    if (auto exit = ExitFrom(*area, place)) return exit;
  return {};
}

Body& SpawnBody(Match& match, int32_t classId, Vector3 pos, Quaternion rot) {
  if (auto* character = KindOf<CharacterInfo>(classId)) {
    if (character->IsVehicle && !character->RideInfo.CanRide) return match.Add<Carousel>(classId, pos, rot);
    return match.Add<Fighter>(classId, Pose{pos, rot}, Fighter::kMonsterFaction);
  }
  if (KindOf<WeaponInfo>(classId)) return match.Add<WeaponBody>(classId, pos, rot);
  if (KindOf<ItemInfo>(classId) || KindOf<AccessoryInfo>(classId)) return match.Add<Pickup>(classId, pos, rot);
  if (KindOf<WeaponSpawnInfo>(classId)) return match.Add<WeaponPad>(classId, pos, rot);
  if (KindOf<WeaponSpawnCatalogInfo>(classId)) return match.Add<Armoury>(classId, pos, rot);
  if (KindOf<StoreInfo>(classId)) return match.Add<Shop>(classId, pos, rot);
  if (KindOf<FixtureInfo>(classId)) return match.Add<Crate>(classId, pos, rot);
  if (KindOf<PatrolSkillInfo>(classId)) return match.Add<Patrol>(classId, pos, rot);
  if (KindOf<SweepRobotInfo>(classId)) return match.Add<Sweeper>(classId, pos, rot);
  if (KindOf<ActionBattleInfo>(classId)) return match.Add<Target>(classId, pos, rot);
  if (KindOf<BallInfo>(classId)) return match.Add<Boulder>(classId, pos, rot);
  if (KindOf<ReduceRegionInfo>(classId)) return match.Add<Ring>(classId, pos, rot);
  if (auto* stream = KindOf<DriftingRegionInfo>(classId)) return match.Add<Stream>(classId, pos, rot, *stream);
  if (auto* smoke = KindOf<SmokeRegionInfo>(classId)) return match.Add<Smoke>(classId, pos, rot, *smoke);

  auto area = [&](const Area::Shapes& shapes, const Area::Effect& effect) -> Body& {
    return match.Add<Area>(classId, pos, rot, shapes, effect);
  };
  if (auto* bush = KindOf<GrassInfo>(classId)) return area(bush->PhyList, Hides(&GrassHideActionEntity::GrassId));
  if (auto* roof = KindOf<RoofRegionInfo>(classId)) return area({roof->PhyInfo}, Hides(&HideRoofActionEntity::RoofId));
  if (auto* portal = KindOf<PortalInfo>(classId)) return area({portal->PhyInfo}, Transfers(*portal));
  if (auto* pit = KindOf<FallRegionInfo>(classId)) return area(pit->PhyList, Swallows);
  if (auto* lever = KindOf<OperateSkillInfo>(classId)) return area({lever->PhyInfo}, SetsOff(*lever));
  if (auto* bin = KindOf<GarbageInfo>(classId)) return area({bin->PhyInfo}, TakesWeapon);
  return match.Add<Body>(classId, pos, rot);
}

void StartSpawning(Match& match) {
  for (auto& spawn : match.info.SpawnList)
    match.After(spawn.InitialDelay, [&match, &spawn] {
      Respawn(match, spawn, std::vector<Body*>(spawn.PosList.size()), spawn.InitialAmount);
    });
}

// ---- toys

Toy::Toy(Match& match, int32_t classId, Vector3 pos, const Fighter& owner) : BodyOf(match, classId, pos, owner.Rot()) {
  self.Hp = Formula::GetProp(info.BattlePropDict, PropType::MaxHp);
  self.RelativeCreateTime = match.Now();
  self.SourceInfo.Id = owner.Id();
}

void Toy::Step() {
  if (match.SecondsSince(self.RelativeCreateTime) >= info.LifeTime) match.Remove(*this);
}

// ---- stores

Shop::Shop(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : BodyOf(match, classId, pos, rot) {
  if (auto counter = entity.As<ManualStoreEntity>()) {
    counter->Enable = true;
    counter->ProductDict = counter->ManualStoreInfo()->ProductDict;
    for (int32_t goods : info.EntityIdList) counter->PriceDict[goods] = counter->StoreEntity::GetPrice(goods);
  } else {
    DrawGoods();
  }
}

void Shop::DrawGoods() {
  auto& self = entity.To<AutoStoreEntity>();
  int32_t goods = match.RandomId(info.EntityIdList, self.AutoStoreInfo()->EntityWeightList);
  self.GoodsIndex = info.EntityIdList.IndexOf(goods);
  if (auto pad = entity.As<AutoStoreInTypeEntity>()) pad->GoodsClassId = goods;
  myOfferTime = match.Now();
}

void Shop::ChangeGoods() {
  DrawGoods();
  if (auto pad = entity.As<AutoStoreInTypeEntity>())
    return match.Announce<StoreInTypeUpdateGoodsMsg>(MsgType::GAME_STORE_IN_TYPE_UPDATE_GOODS, [&](auto& msg) {
      msg.EntityId = Id();
      msg.GoodsId = pad->GoodsClassId;
    });
  match.Announce<StoreUpdateGoodsMsg>(MsgType::GAME_STORE_UPDATE_GOODS, [&](auto& msg) {
    msg.EntityId = Id();
    msg.GoodsIndex = entity.To<AutoStoreEntity>().GoodsIndex;
  });
}

void Shop::SetOpen(bool open) {
  auto& counter = entity.To<ManualStoreEntity>();
  counter.Enable = open;
  if (open) counter.RelativeLastOpenTime = match.Now();
  match.Announce(open ? MsgType::GAME_ENABLE_STORE : MsgType::GAME_DISABLE_STORE, Id());
}

int32_t Shop::Sell(Fighter& buyer, int32_t goodsId) {
  auto counter = entity.As<ManualStoreEntity>();
  if (!buyer.Alive() || !myVisitors.contains(&buyer)) return ErrCode::OUT_OF_RANGE;
  if (counter && !counter->Enable) return ErrCode::CAN_NOT_OPERATE;
  if (!info.EntityIdList.contains(goodsId)) return ErrCode::GOODS_NOT_FOUND;
  if (int32_t refusal = self.CanBuy(buyer.self, goodsId)) return refusal;
  int32_t price = self.GetPrice(goodsId);
  buyer.self.SetMoney(buyer.self.Money() - price);
  match.Announce<BuyMsg>(MsgType::GAME_BUY, [&](auto& msg) {
    msg.CharacterId = buyer.Id();
    msg.EntityId = Id();
    msg.GoodsId = goodsId;
    msg.Money = price;
  });
  buyer.ReceiveGear(goodsId);
  myVisitors[&buyer] = true;
  if (!counter) Clear();
  return 0;
}

// The next delivery fills it.
void Shop::Clear() {
  entity.To<AutoStoreEntity>().GoodsIndex = -1;
  if (auto pad = entity.As<AutoStoreInTypeEntity>()) pad->GoodsClassId = 0;
  myOfferTime = match.Now();
}

int32_t Shop::GoodsFor(const Fighter& buyer) const {
  if (!buyer.seat) return 0;
  if (auto counter = entity.As<ManualStoreEntity>()) return counter->Enable && buyer.robot ? NeedOf(buyer) : 0;
  int32_t index = entity.To<AutoStoreEntity>().GoodsIndex;
  int32_t goods = info.EntityIdList.HasIndex(index) ? info.EntityIdList[static_cast<size_t>(index)] : 0;
  // One to his hand, and one more to his back.
  if (buyer.weapon && (buyer.spareWeapon || !buyer.info.CanSpareWeapon || buyer.weapon->ClassId() == goods)) return 0;
  return info.EntityIdList.contains(goods) && self.CanBuy(buyer.self, goods) == 0 ? goods : 0;
}

// A weapon first, then what heals him, what he can wear, and what makes him angry; 0 if he has it all or too little
// money.
int32_t Shop::NeedOf(const Fighter& robot) const {
  auto need = [&](int32_t goods) {
    if (KindOf<WeaponInfo>(goods)) return robot.weapon ? 0 : 4;
    if (KindOf<AccessoryInfo>(goods)) return ReplacesWornAccessory(robot, goods) ? 0 : 2;
    auto* item = KindOf<ItemPassiveBuffInfo>(goods);
    if (item && item->Hp > 0) return robot.self.HpPercent() < 0.7f ? 3 : 0;
    return item && item->Anger > 0 && robot.self.Anger < robot.self.GetProp(PropType::MaxAnger) / 3 ? 1 : 0;
  };
  List<int32_t> wanted = Empty;
  for (int32_t goods : info.EntityIdList) {
    if (need(goods) == 0 || self.CanBuy(robot.self, goods) != 0) continue;
    if (!wanted.empty() && need(goods) > need(wanted[0])) wanted.clear();
    if (wanted.empty() || need(goods) == need(wanted[0])) wanted.push_back(goods);
  }
  return wanted.empty() ? 0 : wanted[static_cast<size_t>(robot.Id() + match.Now() / 10'000) % wanted.size()];
}

void Shop::Step() {
  auto* pad = dynamic_cast<const AutoStoreInfo*>(&info);
  if (pad) {
    bool empty = entity.To<AutoStoreEntity>().GoodsIndex < 0;
    float interval = empty ? pad->DeliveryInterval : pad->RefreshInterval;
    if ((empty || interval > 0) && match.SecondsSince(myOfferTime) >= interval) ChangeGoods();
  }
  for (auto* fighter : std::vector(match.fighters)) {
    bool served = fighter->seat && fighter->Alive() && (info.Faction < 0 || info.Faction == fighter->Faction());
    bool inside = served && Touches(*info.PhyInfo, Pos(), Rot(), fighter->Pos());
    if (inside != myVisitors.contains(fighter)) {
      inside ? void(myVisitors[fighter] = false) : void(myVisitors.erase(fighter));
      if (entity.As<ManualStoreEntity>())
        match.SendTo(fighter->seat, inside ? MsgType::GAME_ENTER_STORE : MsgType::GAME_LEAVE_STORE,
                     Filled<StoreMenuMsg>([&](auto& msg) {
                       msg.CharacterId = fighter->Id();
                       msg.StoreId = Id();
                     }));
    }
    if (int32_t goods = inside && (!pad || !myVisitors[fighter]) ? GoodsFor(*fighter) : 0) Sell(*fighter, goods);
  }
}

float Shop::Appeal(const Fighter& robot) const {
  return (!robot.weapon || robot.self.HpPercent() < 0.5f) && GoodsFor(robot) ? 10 : 0;
}

}  // namespace sim
