#include "server/game/scenery.h"

#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "model/scene_entities.h"
#include "model/weapon_actions.h"
#include "server/game/gear.h"

namespace sim {
namespace {

using Type = MyActionType;

class WeaponPad : public BodyOf<WeaponSpawnEntity, WeaponSpawnInfo> {
 public:
  using BodyOf::BodyOf;

  void Step() override {
    if (myWeapon && !myWeapon->Doing(Type::WeaponSpawn)) {
      myWeapon = nullptr;
      self.RelativeSpawnTime = match.Now() + Ms(info.Interval);
      match.Tell<EntitySpawnPrepareMsg>(MsgType::GAME_ENTITY_SPAWN_PREPARE,
                                        [&](auto& msg) { msg.SpawnEntityId = Id(); });
    }
    if (!myWeapon && !match.peace && match.Now() >= self.RelativeSpawnTime)
      Offer(match.Draw(info.WeaponIds, info.Weights));
  }

 private:
  void Offer(int32_t classId) {
    myWeapon = &match.Spawn(classId, Pos());
    myWeapon->Do(New<WeaponSpawnActionEntity>());
    match.Tell(MsgType::GAME_ENTITY_SPAWN, Id());
  }
  Body* myWeapon = nullptr;
};

class Bush : public BodyOf<GrassEntity, GrassInfo> {
 public:
  using BodyOf::BodyOf;

  void Step() override {
    for (auto* fighter : match.fighters) {
      if (!Holds(*fighter) || fighter->Doing(Type::GrassHide)) continue;
      auto& hiding = fighter->Do<GrassHideActionEntity>([&](auto& it) { it.GrassId = Id(); });
      hiding.step = [this, fighter](float) { return !Holds(*fighter); };
    }
  }

 private:
  bool Holds(const Fighter& fighter) const {
    return std::ranges::any_of(info.PhyList,
                               [&](auto& shape) { return Touches(*shape, Pos(), Rot(), fighter.Pos()); }) &&
           fighter.Radius() > 0 && fighter.CanBeMoved();
  }
};

class Crate : public BodyOf<FixtureEntity, FixtureInfo> {
 public:
  Crate(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : BodyOf(match, classId, pos, rot) {
    self.Hp = Formula::GetProp(info.BattlePropDict, PropType::MaxHp);
    match.targets.push_back(this);
  }
  float Radius() const override { return gone ? 0 : info.PhyRtBodyInfo.To<PhyCircleInfo>().Radius; }

  void Take(const Blow& blow) override {
    if (gone || match.peace) return;
    int32_t damage = blow.Value(info.BattlePropDict);
    TellHit(blow, damage);
    if ((self.Hp -= damage) > 0) return;
    match.Remove(*this);
    auto& drops = match.info.DropInfo;
    if (int at = drops.EntityIdList.IndexOf(ClassId()); drops.DropInfoList.Has(at))
      for (auto& drop : drops.DropInfoList[static_cast<size_t>(at)].EntityDropList)
        if (match.Chance(drop.Percent)) match.Spawn(drop.EntityId, match.Around(Pos(), 1.5f));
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
    constexpr float kPause = 1;
    auto& match = this->match;
    auto& track = *AnimationManager::GetAnimationData(this->info.AnimationTrackName);
    float round = track.GetTotalTime();
    myTrackTime = std::fmod(trackTime, turnsBack ? 2 * round : round);
    this->Place(track.Sample(round - std::abs(round - myTrackTime)).pos);
    if (!hurts || match.peace) return;
    auto& skill = SkillOf(this->info.SkillId);
    auto& step = skill.TriggerList[0].template To<HitInfoPhy>();
    for (auto* fighter : std::vector(match.fighters)) {
      if (fighter->Radius() <= 0 || fighter->Doing(Type::Invincible)) continue;
      if (match.Now() < mySpared[fighter->Id()] ||
          !Touches(*step.PhyInfo, this->Pos(), this->Rot(), fighter->Pos(), fighter->Radius()))
        continue;
      mySpared[fighter->Id()] = match.Now() + Ms(kPause);
      for (int32_t status : step.StatusList) fighter->Suffer(status, *fighter, this->Pos());
      fighter->Hurt(skill.AttackValue);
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
    self.Hp = info.MaxHp, self.StartForward = true;
  }
  float Radius() const override { return self.Die ? 0 : info.RtBodyPhyInfo.To<PhyCircleInfo>().Radius; }

  void Step() override {
    float seconds = match.Since(self.Die ? self.RelativeDieTime : self.RelativeStartTime);
    float speed = self.Rush ? info.RushSpeed : info.Speed;
    if (!self.Die) Roll(self.StartTrackTime + seconds * speed, true, info.LoopType == PartolType::Pingpong);
    if ((self.Die || self.Rush) && seconds >= info.DieTime) Move(self.Die);
  }

  void Take(const Blow& blow) override {
    if (self.Die || match.peace) return;
    int32_t damage = blow.Value({});
    TellHit(blow, damage);
    if ((self.Hp -= damage) > 0) return;
    self.Die = self.Paused = true, self.RelativeDieTime = match.Now(), self.Hp = info.MaxHp;
    match.Tell<PatrolSkillEntityStopMsg>(MsgType::GAME_PATROL_SKILL_ENTITY_STOP,
                                         [&](auto& msg) { msg.EntityId = Id(); });
    match.Tell<PatrolSkillEntityDieMsg>(MsgType::GAME_PATROL_SKILL_ENTITY_DIE, [&](auto& msg) { msg.EntityId = Id(); });
  }

 private:
  void Move(bool rush) {
    self.Die = self.Paused = false, self.Rush = rush;
    self.RelativeStartTime = match.Now(), self.StartTrackTime = myTrackTime;
    match.Tell<PatrolSkillEntityMoveMsg>(MsgType::GAME_PATROL_SKILL_ENTITY_MOVE, [&](auto& msg) {
      msg.EntityId = Id(), msg.RelativeStartTime = match.Now(), msg.StartTrackTime = myTrackTime;
      msg.StartForward = true, msg.Rush = rush;
    });
  }
};

// Harmless until somebody strikes it: then it races for a while.
class Sweeper : public Rover<SweepRobotEntity, SweepRobotInfo> {
 public:
  Sweeper(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : Rover(match, classId, pos, rot) {
    self.Hp = Formula::GetProp(info.PropDict, PropType::MaxHp), self.Speed = info.Speed;
  }
  float Radius() const override { return gone ? 0 : info.RtBodyPhyInfo.To<PhyCircleInfo>().Radius; }

  void Step() override {
    constexpr float kRaceTime = 4;
    float seconds = match.Since(self.RelativeStartTime);
    bool races = self.Speed != info.Speed;
    Roll(self.StartAnimTime + seconds * self.Speed, races);
    if (races && seconds >= kRaceTime) Restart(info.Speed);
  }

  void Take(const Blow& blow) override {
    if (gone || match.peace) return;
    int32_t damage = blow.Value(info.PropDict);
    TellHit(blow, damage);
    (self.Hp -= damage) > 0 ? Restart(info.HitSpeed) : match.Remove(*this);
  }

 private:
  void Restart(float speed) {
    self.RelativeStartTime = match.Now(), self.StartAnimTime = myTrackTime, self.Speed = speed;
    match.Tell<SweepRobotRestartMoveMsg>(MsgType::GAME_SWEEP_ROBOT_RESTART_MOVE, [&](auto& msg) {
      msg.Id = Id(), msg.RelativeStartTime = match.Now(), msg.StartAnimTime = myTrackTime, msg.Speed = speed;
    });
  }
};

// Each place holds one thing at a time.
void Respawn(Match& match, const EntitySpawnInfo& spawn, std::vector<Body*> placed, int32_t amount) {
  auto isFree = [&](size_t at) {
    return !placed[at] || placed[at]->gone || Distance(placed[at]->Pos(), spawn.PosList[at]) > 2;
  };
  auto first = static_cast<size_t>(match.Below(spawn.PosList.Count()));
  for (size_t i = 0; i < placed.size() && amount > 0; ++i)
    if (size_t at = (first + i) % placed.size(); isFree(at)) {
      placed[at] = &match.Spawn(match.Draw(spawn.IdList, spawn.WeightList), match.ground.Nearest(spawn.PosList[at]));
      --amount;
    }
  if (spawn.UpdateAmount > 0)
    match.After(spawn.UpdateDelay, [&match, &spawn, placed] { Respawn(match, spawn, placed, spawn.UpdateAmount); });
}

}  // namespace

Body& SpawnBody(Match& match, int32_t classId, Vector3 pos, Quaternion rot) {
  auto is = [kind = &*GameEntityManager::GetEntityInfo(classId)]<class Info>(std::type_identity<Info>) {
    return dynamic_cast<const Info*>(kind) != nullptr;
  };
  using std::type_identity;
  if (is(type_identity<CharacterInfo>())) return match.Add<Fighter>(classId, Pose{pos, rot}, Fighter::kMonsters);
  if (is(type_identity<WeaponInfo>())) return match.Add<Arm>(classId, pos, rot);
  if (is(type_identity<ItemInfo>()) || is(type_identity<AccessoryInfo>())) return match.Add<Pickup>(classId, pos, rot);
  if (is(type_identity<WeaponSpawnInfo>())) return match.Add<WeaponPad>(classId, pos, rot);
  if (is(type_identity<StoreInfo>())) return match.Add<Shop>(classId, pos, rot);
  if (is(type_identity<GrassInfo>())) return match.Add<Bush>(classId, pos, rot);
  if (is(type_identity<FixtureInfo>())) return match.Add<Crate>(classId, pos, rot);
  if (is(type_identity<PatrolSkillInfo>())) return match.Add<Patrol>(classId, pos, rot);
  if (is(type_identity<SweepRobotInfo>())) return match.Add<Sweeper>(classId, pos, rot);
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
  if (match.Since(self.RelativeCreateTime) >= info.LifeTime) match.Remove(*this);
}

// ---- stores

Shop::Shop(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : BodyOf(match, classId, pos, rot) {
  if (auto counter = entity.As<ManualStoreEntity>()) {
    counter->Enable = true;
    counter->ProductDict = counter->ManualStoreInfo()->ProductDict;
    for (int32_t goods : info.EntityIdList) counter->PriceDict[goods] = counter->StoreEntity::GetPrice(goods);
  } else {
    entity.To<AutoStoreEntity>().GoodsIndex = match.Below(info.EntityIdList.Count());
  }
}

void Shop::Open(bool open) {
  auto& counter = entity.To<ManualStoreEntity>();
  counter.Enable = open;
  if (open) counter.RelativeLastOpenTime = match.Now();
  match.Tell(open ? MsgType::GAME_ENABLE_STORE : MsgType::GAME_DISABLE_STORE, Id());
}

int32_t Shop::Sell(Fighter& buyer, int32_t goodsId) {
  auto counter = entity.As<ManualStoreEntity>();
  if (!buyer.Alive() || std::ranges::find(myVisitors, &buyer) == myVisitors.end()) return ErrCode::OUT_OF_RANGE;
  if (counter && !counter->Enable) return ErrCode::CAN_NOT_OPERATE;
  if (!info.EntityIdList.contains(goodsId)) return ErrCode::GOODS_NOT_FOUND;
  if (int32_t refusal = self.CanBuy(buyer.self, goodsId)) return refusal;
  int32_t price = self.GetPrice(goodsId);
  buyer.self.SetMoney(buyer.self.Money() - price);
  match.Tell<BuyMsg>(MsgType::GAME_BUY, [&](auto& msg) {
    msg.CharacterId = buyer.Id(), msg.EntityId = Id(), msg.GoodsId = goodsId, msg.Money = price;
  });
  buyer.Receive(goodsId);
  if (auto pad = entity.As<AutoStoreEntity>()) {
    mySaleTime = match.Now();
    pad->GoodsIndex = match.Below(info.EntityIdList.Count());
    match.Tell<StoreUpdateGoodsMsg>(MsgType::GAME_STORE_UPDATE_GOODS,
                                    [&](auto& msg) { msg.EntityId = Id(), msg.GoodsIndex = pad->GoodsIndex; });
  }
  return 0;
}

int32_t Shop::GoodsFor(const Fighter& buyer) const {
  if (buyer.weapon || !buyer.seat) return 0;
  auto counter = entity.As<ManualStoreEntity>();
  if (counter && (!counter->Enable || !buyer.robot)) return 0;
  if (!counter && match.Since(mySaleTime) < entity.To<AutoStoreEntity>().AutoStoreInfo()->DeliveryInterval) return 0;
  auto& weapons = GameEntityManager::WeaponIdList;
  int32_t goods = counter ? weapons[static_cast<size_t>(buyer.Id() + self.Id + match.Now() / 10'000) % weapons.size()]
                          : info.EntityIdList[static_cast<size_t>(entity.To<AutoStoreEntity>().GoodsIndex)];
  return info.EntityIdList.contains(goods) && self.CanBuy(buyer.self, goods) == 0 ? goods : 0;
}

void Shop::Step() {
  for (auto* fighter : std::vector(match.fighters)) {
    bool served = fighter->seat && fighter->Alive() && (info.Faction < 0 || info.Faction == fighter->Faction());
    bool inside = served && Touches(*info.PhyInfo, Pos(), Rot(), fighter->Pos());
    if (inside != (std::ranges::find(myVisitors, fighter) != myVisitors.end())) {
      inside ? myVisitors.push_back(fighter) : void(std::erase(myVisitors, fighter));
      if (entity.As<ManualStoreEntity>())
        match.TellOne(fighter->seat, inside ? MsgType::GAME_ENTER_STORE : MsgType::GAME_LEAVE_STORE,
                      Filled<StoreMenuMsg>([&](auto& msg) { msg.CharacterId = fighter->Id(), msg.StoreId = Id(); }));
    }
    if (int32_t goods = inside ? GoodsFor(*fighter) : 0) Sell(*fighter, goods);
  }
}

float Shop::Appeal(const Fighter& robot) const { return GoodsFor(robot) ? 10 : 0; }

}  // namespace sim
