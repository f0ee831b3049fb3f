#include "server/game/scenery.h"

#include "model/action_path.h"
#include "model/entity_limits.h"
#include "model/entity_weights.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "model/object_actions.h"
#include "model/scene_entities.h"
#include "model/weapon_actions.h"
#include "protocol/msg_type.h"
#include "server/game/areas.h"
#include "server/game/content_ids.h"
#include "server/game/drops.h"
#include "server/game/match_shop.h"
#include "server/game/pickup.h"
#include "server/game/rovers.h"
#include "server/game/weapon_body.h"

namespace sim {
namespace {

using Type = MyActionType;

// Offers one weapon at a time. When somebody has taken it, the next one comes after a while.
template <class Entity, class Info>
class WeaponStand : public BodyOf<Entity, Info> {
 public:
  using BodyOf<Entity, Info>::BodyOf;

  void Step() override {
    auto& match = this->match;
    auto& nextTime = this->self.RelativeSpawnTime;
    bool isTaken = myWeapon && !myWeapon->Doing(Type::WeaponSpawn);  // That action ends when somebody takes it.
    if (isTaken) {
      myWeapon = nullptr;
      nextTime = match.Now() + ToMilliseconds(this->info.Interval);
      // Clients show on the stand how long it takes.
      match.template Announce<EntitySpawnPrepareMsg>(MsgType::GAME_ENTITY_SPAWN_PREPARE,
                                                     [&](auto& msg) { msg.SpawnEntityId = this->Id(); });
    }

    if (myWeapon || match.peace || match.Now() < nextTime) return;
    int32_t classId = NextClassId();
    if (classId <= 0) return;
    myWeapon = &match.Spawn(classId, this->Pos());
    myWeapon->StartAction(New<WeaponSpawnActionEntity>());
    Prepare(*myWeapon);
    match.Announce(MsgType::GAME_ENTITY_SPAWN, this->Id());
  }

 protected:
  virtual int32_t NextClassId() = 0;  // 0 when it has nothing to offer
  virtual void Prepare(Body&) {}      // Called for each new weapon.

 private:
  Body* myWeapon = nullptr;  // the weapon that it offers now; null when there is none
};

// Offers the weapons of its own list, or of a catalog.
class WeaponPad : public WeaponStand<WeaponSpawnEntity, WeaponSpawnInfo> {
 public:
  using WeaponStand::WeaponStand;

 private:
  int32_t NextClassId() override {
    auto* inType = dynamic_cast<const WeaponSpawnInTypeInfo*>(&info);
    if (inType && inType->Catalog > 0) return DrawFromCatalog(match, inType->Catalog, inType->WeightPostfix);
    if (!info.SpawnInOrder || info.WeaponIds.empty()) return match.RandomId(info.WeaponIds, info.Weights);
    int32_t classId = info.WeaponIds[myOffers % info.WeaponIds.size()];
    ++myOffers;
    return classId;
  }

  size_t myOffers = 0;
};

// Offers weapons of several catalogs. They are one side's, until somebody of it has taken them up.
class Armoury : public WeaponStand<WeaponSpawnCatalogEntity, WeaponSpawnCatalogInfo> {
 public:
  using WeaponStand::WeaponStand;

 private:
  int32_t NextClassId() override {
    return DrawFromCatalog(match, match.RandomId(info.Catalogs, info.Weights), info.WeightPostfix);
  }
  void Prepare(Body& weapon) override {
    if (info.Faction >= 0)
      weapon.StartAction<WeaponBelongFactionActionEntity>([&](auto& it) { it.BelongFaction = info.Faction; });
  }
};

// Takes blows, also in peace, and is as good as new when it has had enough.
class Target : public BodyOf<ActionBattleEntity, ActionBattleInfo> {
 public:
  Target(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : BodyOf(match, classId, pos, rot) {
    self.Hp = Formula::GetProp(info.PropDict, PropType::MaxHp);
    match.targets.push_back(this);
  }
  float HitRadius() const override { return info.RtBodyPhyInfo.To<PhyCircleInfo>().Radius; }

  void TakeBlow(const Blow& blow) override {
    // No cure comes here: cures are for friends, and a target has none.
    int32_t damage = std::min(blow.DamageOrCure(info.PropDict), self.Hp);
    AnnounceHit(blow, damage);
    self.Hp -= damage;
    if (self.Hp > 0) return;
    self.Hp = Formula::GetProp(info.PropDict, PropType::MaxHp);
    ShowAction(Filled<ReliveActionEntity>([](auto& it) {
      it.HpPercent = 1;  // In spite of its name it is a share: 1 is its full health.
      it.EffectId = Ids().TargetRises;
    }));
  }
};

// A car that goes round and round. Whoever steps up to it goes along for a while.
class Carousel : public Fighter {
 public:
  Carousel(Match& match, int32_t classId, Vector3 pos, Quaternion rot)
      : Fighter(match, classId, Pose{pos, rot}, kMonsterFaction) {}

  void Step() override {
    if (!Doing(Type::SkillMove)) StartDriving();  // as at first, or when something has ended the drive
    Fighter::Step();
    // A copy, so that a fighter could leave the match meanwhile.
    for (auto* fighter : std::vector(match.fighters)) TryTakeAlong(*fighter);
  }

 private:
  void StartDriving() {
    // An action of the type SkillMove.
    auto round = Filled<AnimationGlobalMoveActionEntity>([](auto& it) {
      it.AnimationTrackName = "carousel";
      it.Speed = 1;  // as fast as the track was made
      it.Loop = true;
    });
    StartAction(round).onStep = [this, round](float seconds) {
      // The track has positions of the map. So the place that the map names for the car counts only until this step.
      auto pose = PoseAt(*round, seconds);
      Place(pose.pos);
      Face(pose.rot);
      return kGoesOn;
    };
  }

  void TryTakeAlong(Fighter& fighter) {
    constexpr float kReach = 1.3f;   // metres
    constexpr float kRideTime = 5;   // seconds
    constexpr float kPauseTime = 3;  // seconds from the end of a ride until the car takes him again
    if (!fighter.seat) return;       // a monster, a mount or the car itself
    if (!fighter.Can(Type::Attach) || !fighter.CanBeHit()) return;
    int32_t& waitsUntil = myWaitsUntil[fighter.Id()];
    if (match.Now() < waitsUntil || Distance(Pos(), fighter.Pos()) > kReach) return;
    waitsUntil = match.Now() + ToMilliseconds(kRideTime + kPauseTime);
    fighter.Attach(*this, kRideTime);
  }

  Map<int32_t, int32_t> myWaitsUntil;  // by the fighter's id
};

// Anything that stands in the way and can be broken. Some close an area of the map while they stand, some burst.
class Crate : public BodyOf<FixtureEntity, FixtureInfo> {
 public:
  Crate(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : BodyOf(match, classId, pos, rot) {
    self.Hp = Formula::GetProp(info.BattlePropDict, PropType::MaxHp);
    match.targets.push_back(this);
    if (auto block = entity.As<FixtureBlockEntity>()) {
      block->NavMask = block->FixtureBlockInfo()->NavMask;  // the number of the area that it closes, not a mask
      match.ground.SetAreaClosed(block->NavMask, true);
    }
  }
  float HitRadius() const override { return gone ? 0 : info.PhyRtBodyInfo.To<PhyCircleInfo>().Radius; }
  float Appeal(const Fighter& robot) const override {  // in metres that the robot would walk to it
    bool holdsSomething = match.info.DropInfo.EntityIdList.contains(ClassId());
    return robot.weapon && holdsSomething ? 9 : 0;
  }

  void TakeBlow(const Blow& blow) override {
    if (gone || match.peace) return;
    int32_t damage = std::min(blow.DamageOrCure(info.BattlePropDict), self.Hp);
    AnnounceHit(blow, damage);
    self.Hp -= damage;
    if (self.Hp > 0) return;

    match.Remove(*this);  // The crate leaves the map. This object stays valid until the match ends.
    if (auto block = entity.As<FixtureBlockEntity>()) match.ground.SetAreaClosed(block->NavMask, false);
    if (auto keg = entity.As<FixtureSkillEntity>()) blow.source.SetOffSkill(keg->FixtureSkillInfo()->SkillId, Pos());
    SpillContent(*this);
    bool isPlainCrate = entity->Info()->EntityType == EntityType::Fixture;
    if (isPlainCrate) SpillLeavings(match, Pos());  // some experience and health
  }
};

}  // namespace

int32_t DrawFromCatalog(Match& match, int32_t catalog, const Text& weightPostfix) {
  // The first draw loads the table.
  [[maybe_unused]] static const bool loaded = [] {
    EntityWeightManager::Init();
    return true;
  }();
  // Some things are only for players from some level on. At the highest one all can come.
  auto ids = EntityWeightManager::GetIdByCatalog(catalog, weightPostfix, EntityLimitManager::MaxLimitLevel);
  // The match draws, so that the same seed brings the same things.
  return match.RandomId(ids, EntityWeightManager::GetWeights(catalog, weightPostfix, ids));
}

// ---- what appears by itself

// Fills up to `amount` of the free positions of a game's SpawnList. `placed` holds what has come to each position.
static void SpawnMore(Match& match, const EntitySpawnInfo& spawn, std::vector<Body*> placed, int32_t amount) {
  auto isFree = [&](size_t index) {
    constexpr float kCarriedAway = 2;  // metres
    auto* body = placed[index];
    return !body || body->gone || Distance(body->Pos(), spawn.PosList[index]) > kCarriedAway;
  };
  // If there are more free positions than `amount`, chance decides which of them are filled.
  auto first = static_cast<size_t>(match.RandomBelow(spawn.PosList.Count()));
  match.AnnounceTogether([&] {
    for (size_t i = 0; i < placed.size() && amount > 0; ++i) {
      size_t index = (first + i) % placed.size();
      if (!isFree(index)) continue;
      int32_t classId = spawn.Catalog > 0 ? DrawFromCatalog(match, spawn.Catalog, spawn.WeightPostfix)
                                          : match.RandomId(spawn.IdList, spawn.WeightList);
      auto rot = spawn.RotList.HasIndex(static_cast<int>(index)) ? spawn.RotList[index] : Quaternion::Identity();
      placed[index] = &match.Spawn(classId, match.ground.Nearest(spawn.PosList[index]), rot);
      --amount;
    }
  });
  if (spawn.UpdateAmount <= 0) return;
  match.After(spawn.UpdateDelay, [&match, &spawn, placed] { SpawnMore(match, spawn, placed, spawn.UpdateAmount); });
}

void StartSpawning(Match& match) {
  for (auto& spawn : match.info.SpawnList) {
    if (spawn.PosList.empty()) {
      LogUtils::Error("game {}: an entry of SpawnList has no PosList", match.info.ClassId);
      continue;
    }
    match.After(spawn.InitialDelay, [&match, &spawn] {
      std::vector<Body*> placed(spawn.PosList.size());  // nothing yet
      SpawnMore(match, spawn, placed, spawn.InitialAmount);
    });
  }
}

// ---- the body for each class

template <class Info>
static const Info* InfoAs(int32_t classId) {
  return GameEntityManager::GetInfo<Info>(classId).get();
}

Body& SpawnBody(Match& match, int32_t classId, Vector3 pos, Quaternion rot) {
  if (auto* character = InfoAs<CharacterInfo>(classId)) {
    bool drivesByItself = character->IsVehicle && !character->RideInfo.CanRide;
    if (drivesByItself) return match.Add<Carousel>(classId, pos, rot);
    return match.Add<Fighter>(classId, Pose{pos, rot}, Fighter::kMonsterFaction);
  }
  if (InfoAs<WeaponInfo>(classId)) return match.Add<WeaponBody>(classId, pos, rot);
  if (InfoAs<ItemInfo>(classId) || InfoAs<AccessoryInfo>(classId)) return match.Add<Pickup>(classId, pos, rot);
  if (InfoAs<WeaponSpawnInfo>(classId)) return match.Add<WeaponPad>(classId, pos, rot);
  if (InfoAs<WeaponSpawnCatalogInfo>(classId)) return match.Add<Armoury>(classId, pos, rot);
  if (InfoAs<StoreInfo>(classId)) return match.Add<Shop>(classId, pos, rot);
  if (InfoAs<FixtureInfo>(classId)) return match.Add<Crate>(classId, pos, rot);
  // Rovers come before targets, as some of them have the settings of a target, too.
  if (auto* rover = SpawnRover(match, classId, pos, rot)) return *rover;
  if (InfoAs<ActionBattleInfo>(classId)) return match.Add<Target>(classId, pos, rot);
  if (auto* area = SpawnArea(match, classId, pos, rot)) return *area;
  return match.Add<Body>(classId, pos, rot);  // Anything else only stands there.
}

// ---- toys

Toy::Toy(Match& match, int32_t classId, Vector3 pos, const Fighter& owner) : BodyOf(match, classId, pos, owner.Rot()) {
  self.Hp = Formula::GetProp(info.BattlePropDict, PropType::MaxHp);
  self.RelativeCreateTime = match.Now();
  self.SourceInfo.Id = owner.Id();
  match.targets.push_back(this);
}

float Toy::HitRadius() const { return gone ? 0 : info.PhyRtBodyInfo.To<PhyCircleInfo>().Radius; }

void Toy::TakeBlow(const Blow& blow) {
  if (gone || match.peace) return;
  int32_t damage = std::min(blow.DamageOrCure(info.BattlePropDict), self.Hp);
  AnnounceHit(blow, damage);
  self.Hp -= damage;
  if (self.Hp <= 0) match.Remove(*this);
}

void Toy::Step() {
  if (match.SecondsSince(self.RelativeCreateTime) >= info.LifeTime) match.Remove(*this);
}

}  // namespace sim
