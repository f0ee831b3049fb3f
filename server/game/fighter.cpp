#include "server/game/fighter.h"

#include "model/action_mutex.h"
#include "model/action_path.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "model/level_tables.h"
#include "model/object_actions.h"
#include "model/status_actions.h"
#include "model/weapon_actions.h"
#include "server/game/cast.h"
#include "server/game/gear.h"
#include "server/game/hero_growth.h"
#include "server/game/mode.h"
#include "server/game/robot.h"

namespace sim {

using Type = MyActionType;

Fighter::Fighter(Match& match, int32_t classId, const Pose& at, int32_t faction, Seat* seat)
    : BodyOf(match, classId, at.pos, at.rot), seat(seat) {
  self.Faction = faction;
  self._Money = match.info.InitialMoney;
  self.Name = info.Name;  // the key of a text
  if (seat) {
    auto& player = *seat->player;
    self.Name = player.Name;
    self.Icon = player.Icon;
    self.Gender = player.Gender;
    self.PlayerID = player.PlayerId;
    self.IsPlayer = true;
    self.IsRobot = player.IsRobot;
    self.IsGM = player.IsGM;
    self.WinActionId = player.WinActionId;
    self.LoseActionId = player.LoseActionId;
    self.MVPActionId = player.MVPActionId;
    self.Anger = match.info.AppearAnger;
    self.SetGameProp(ToPropDict(match.info.PropKeys, match.info.PropValues));
    if (auto record = match.service.server->FindPlayer(player.PlayerId))
      AddGrowth(self, *record, seat->isRealPlayer ? record->HeroExpDict : player.HeroExpDict,
                player.ExperienceCardId > 0);
  }
  Formula::CALC_PROP(self);
  self.SetHp(self.GetProp(PropType::MaxHp));
  myEnergy = static_cast<float>(self.GetProp(PropType::MaxEnegy));
  match.fighters.push_back(this);
  match.targets.push_back(this);
}

Fighter::~Fighter() = default;

float Fighter::HitRadius() const {
  if (!Alive() || info.IsVehicle || Doing(Type::RidePlane)) return 0;
  return info.BodyRange * self.GetFloatProp(PropType::Scale);
}

bool Fighter::Hidden() const {
  return std::ranges::any_of(std::array{Type::Hide, Type::GrassHide, Type::SmokeHide, Type::Covered},
                             [&](Type type) { return Doing(type); });
}

bool Fighter::Evades() const { return Doing(Type::Invincible) || Doing(Type::Roll); }

static float Gap(const Fighter& one, const Fighter& other) {
  return Distance(one.Pos(), other.Pos()) - other.info.BodyRange;
}

bool Fighter::Sees(const Fighter& other, float within) const {
  constexpr float kSeesHidden = 2;
  float gap = Gap(*this, other);
  return gap < within && other.HitRadius() > 0 && (gap <= kSeesHidden || !other.Hidden());
}

Fighter* Fighter::Nearest(float within, AutoAimType whom) const {
  Fighter* nearest = nullptr;
  for (auto* other : match.fighters) {
    if (other == this || (whom != AutoAimType::Any && IsFoeOf(*other) != (whom == AutoAimType::Enemy))) continue;
    if (Sees(*other, within)) {
      nearest = other;
      within = Gap(*this, *other);
    }
  }
  return nearest;
}

Fighter* Fighter::LastAttacker(float seconds) const {
  if (myAttackers.empty() || match.SecondsSince(myAttackers.back().time) > seconds) return nullptr;
  auto* last = myAttackers.back().fighter;
  return last->Alive() && last->IsFoeOf(*this) ? last : nullptr;
}

void Fighter::SetRobotControl(bool on) {
  if (on == bool(robot)) return;
  robot = on ? std::make_unique<Robot>(*this) : nullptr;
  myHoldsAttackButton = false;
  StopAtOnce();
  if (!seat || !seat->isRealPlayer) return;
  self.IsAI = on;
  match.Announce<CharacterAIStateUpdateMsg>(MsgType::GAME_CHARACTER_AI_STATE_UPDATE, [&](auto& msg) {
    msg.CharacterId = Id();
    msg.IsAI = on;
  });
}

void Fighter::Record(RecordPlayerBehaviour behaviour) {
  match.SendTo(seat, MsgType::GAME_BEHAVIOUR_RECORD, Filled<BehaviourRecordMsg>([&](auto& msg) {
                 msg.PlayerId = PlayerId();
                 msg.Behaviour = behaviour;
               }));
}

void Fighter::Say(const Text& signs) {
  match.Announce<SpeekMsg>(MsgType::GAME_SPEEK, [&](auto& msg) {
    msg.CharacterId = Id();
    msg.Msg = signs;
  });
}

void Fighter::NoteOperation() {
  if (!myIsFree || match.SecondsSince(myOperateTime) < 1) return;
  myOperateTime = match.Now();
  Record(RecordPlayerBehaviour::Operate);
}

void Fighter::Step() {
  constexpr float kMostSlack = 3, kSlackASecond = 6;
  myAllowedDistance = std::min(kMostSlack, myAllowedDistance + kSlackASecond * kStepTime);
  myEnergy = std::min(static_cast<float>(self.GetProp(PropType::MaxEnegy)),
                      myEnergy + static_cast<float>(self.GetProp(PropType::EnegyRecoverSpd)) * kStepTime);
  Body::Step();
  if (bool free = Alive() && !robot && !match.peace; std::exchange(myIsFree, free) != free) {
    Record(free ? RecordPlayerBehaviour::ActionEnd : RecordPlayerBehaviour::ActionStart);
    myOperateTime = match.Now();
  }
  if (Alive() && seat && seat->isRealPlayer && !seat->link && !Doing(Type::Offline)) AddStatus(Type::Offline, -1);
  // Clients count the anger along, but show the great skill's button only when they are told.
  if (bool full = self.Anger >= self.GetProp(PropType::MaxAnger);
      std::exchange(myIsAngry, full) != full && full && seat)
    FillAnger();
  if (!Alive()) return;
  if (robot) robot->Step();
  if (seat && seat->link) SendNearMounts();
  if ((myHoldsAttackButton || match.Now() < myRetryAttackUntil) && Attack(myAim) == 0) myRetryAttackUntil = 0;
}

void Fighter::SendNearMounts() {
  constexpr float kReach = 2.5f;
  for (auto* other : match.fighters) {
    if (!other->info.RideInfo.CanRide || other->Faction() != kMonsterFaction) continue;
    bool near = Can(Type::Ride) && Distance(other->Pos(), Pos()) < kReach;
    if (near == nearMounts.contains(other->Id())) continue;
    if (!nearMounts.Remove(other->Id())) nearMounts.push_back(other->Id());
    match.SendTo(seat, near ? MsgType::GAME_ADD_RIDE : MsgType::GAME_REMOVE_RIDE, WithValue<GameIntMsg>(other->Id()));
  }
}

void Fighter::Refresh() {
  self.PreEnegy = static_cast<int32_t>(myEnergy);
  self.RelativePreEnergyTime = match.Now();
}

void Fighter::Removing() {
  DropAll();
  EndAll();
  std::erase(match.fighters, this);
}

// ---- moving

float Fighter::Speed() const { return Formula::Int2Float(self.GetSpeed()); }

// While it strikes, it keeps facing its aim.
void Fighter::Look(Vector3 dir) {
  if (Can(Type::Turn) && !Doing(Type::Turn) && !Doing(Type::MovableSkill) && dir != Vector3()) Face(Facing(dir));
}

bool Fighter::AcceptPosition(Vector3 claimed) {
  if (mount || !Can(Type::Move) || !claimed.IsFinite()) return false;
  Vector3 place = match.ground.Nearest(claimed);
  float way = Distance(Pos(), place);
  // They may have gone round an obstacle on different sides.
  if (way > 1 && way <= myAllowedDistance && !match.ground.IsClear(Pos(), place))
    way = match.ground.PathLength(Pos(), place);
  if (way > myAllowedDistance || Distance(place, claimed) > 0.5f) return false;
  myAllowedDistance -= way;
  Place(place);
  return true;
}

void Fighter::AcceptOrCorrectPosition(Vector3 claimed) {
  if (AcceptPosition(claimed)) return;
  match.Announce<FixPosMsg>(MsgType::GAME_FIX_POS, [&](auto& msg) {
    msg.EntityId = Id();
    msg.Pos = Pos();
  });
}

static Vector3 Limited(Vector3 v, float most) {
  v = v.IsFinite() ? Flat(v) : Vector3();
  return v.Length() > most ? v.Normalized() * most : v;
}

// Towards a velocity, by at most so much.
static Vector3 Approach(Vector3 velocity, Vector3 wanted, int32_t rate) {
  return rate <= 0 ? wanted : velocity + Limited(wanted - velocity, Formula::Int2Float(rate) * kStepTime);
}

int32_t Fighter::Walk(const MoveRequest& move) {
  if (mount) return Drives() ? mount->Walk(move) : ErrCode::ACTION_DISCARD;
  Vector3 dir = Limited(move.Dir, 1).Normalized();
  if (!Can(Type::Move)) return ErrCode::ACTION_DISCARD;
  if (dir == Vector3())  // he lets himself slide
    return Stop(*Filled<StopRequest>([&](auto& stop) {
      stop.Pos = move.StartPos;
      stop.NVec = move.NDir * move.NSpd;
    }));
  AcceptOrCorrectPosition(move.StartPos);
  Vector3 along = Limited(dir * move.StartSpd, Speed()), aside = Limited(move.NDir * move.NSpd, Speed());
  if (self.GetProp(PropType::Acceleration) <= 0) {  // it has its whole speed at once
    StartAction<MoveActionEntity>([&](auto& it) {
      it.UserMove = true;
      it.StartPos = Pos();
      it.Dir = dir;
      it.Speed = self.GetSpeed();
    }).onStep = [this, dir](float) {
      MoveBy(dir * (Speed() * kStepTime));
      Look(dir);
      return false;
    };
    return 0;
  }
  auto& walk = StartAction<AccMoveActionEntity>([&](auto& it) {
    it.UserMove = true;
    it.StartPos = Pos();
    it.Dir = dir;
    it.Speed = self.GetSpeed();
    it.Acc = self.GetProp(PropType::Acceleration);
    it.StartSpd = Vector3::Dot(along, dir);
    it.Dec = self.GetProp(PropType::Deceleration);
    it.NSpd = aside.Length();
    it.NDir = aside.Normalized();
  });
  walk.onStep = [this, dir, along, aside](float) mutable {
    along = Approach(along, dir * Speed(), self.GetProp(PropType::Acceleration));
    aside = Approach(aside, {}, self.GetProp(PropType::Deceleration));
    MoveBy((along + aside) * kStepTime);
    Look(dir);
    return false;
  };
  return 0;
}

int32_t Fighter::Stop(const StopRequest& stop) {
  if (mount) return Drives() ? mount->Stop(stop) : ErrCode::CHARACTER_NOT_MOVING;
  bool walks = Doing(Type::Move), free = Can(Type::Move);
  if (!walks && !free) return ErrCode::CHARACTER_NOT_MOVING;
  AcceptOrCorrectPosition(stop.Pos);
  Vector3 velocity = walks ? Limited(stop.NVec, Speed()) : Vector3();
  EndAction(Type::Move, Filled<MoveActionEndInfo>([&](auto& end) {
              end.UserStop = true;
              end.Pos = Pos();
              end.Rot = Rot();
            }));
  EndAction(Type::Slide);
  if (!free) return 0;
  auto& slide = StartAction<SlideActionEntity>([&](auto& it) {
    it.UserMove = true;
    it.StartPos = Pos();
    it.Dec = self.GetProp(PropType::Deceleration);
    it.NSpd = velocity.Length();
    it.NDir = velocity.Normalized();
  });
  slide.onStep = [this, velocity](float) mutable {
    Vector3 before = std::exchange(velocity, Approach(velocity, {}, self.GetProp(PropType::Deceleration)));
    MoveBy((before + velocity) * (kStepTime / 2));
    return velocity.Length() < 0.001f;
  };
  return 0;
}

int32_t Fighter::Turn(Vector3 dir) {
  dir = Limited(dir, 1).Normalized();
  if (dir == Vector3()) return ErrCode::REQUEST_ERROR;
  myAim = {Facing(dir), true};
  if (mount || !Can(Type::Turn) || (Doing(Type::MovableSkill) && !myHoldsAttackButton)) return ErrCode::ACTION_DISCARD;
  StartAction<TurnActionEntity>([&](auto& it) {
    it.Dir = dir;
    it.SourceRot = Rot();
    it.TurnSpeed = self.GetProp(PropType::TurnSpeed);
  });
  Face(myAim.rot);
  return 0;
}

bool Fighter::GoTo(Vector3 place, float pace) {
  if (mount) return Drives() && mount->GoTo(place, pace);
  if (!Can(Type::NavMove) || self.GetProp(PropType::Speed) <= 0) return false;
  auto speed = static_cast<int32_t>(static_cast<float>(self.GetSpeed()) * pace);
  if (auto* walking = Doing(Type::NavMove)) {
    auto& way = walking->record.To<NavMoveActionEntity>();
    if (way.Speed == speed && Distance(way.Path.back(), place) < 0.5f) return true;
  }
  auto path = match.ground.Path(Pos(), place);
  if (path.size() < 2 || Distance(path.back(), Pos()) < 0.1f) {
    StopAtOnce();
    return false;
  }
  auto way = Filled<NavMoveActionEntity>([&](auto& it) {
    it.Path = std::move(path);
    it.Speed = speed;
  });
  StartAction(way).onStep = [this, way](float seconds) {
    auto leg = LegAt(*way, seconds);
    Look(leg.pos - Pos());
    Place(leg.pos);
    return leg.index + 1 >= way->Path.Count();
  };
  return true;
}

void Fighter::StopAtOnce() {
  auto& mover = Mover();
  mover.EndAction(Type::NavMove);
  mover.EndAction(Type::Move, Filled<MoveActionEndInfo>([&](auto& end) {
                    end.Pos = mover.Pos();
                    end.Rot = mover.Rot();
                  }));
}

bool Fighter::Drives() const { return mount && Doing(Type::Ride)->record.To<RideActionEntity>().Seat == 0; }

// The driver sits on the first seat. Who asks for any gets one behind him as long as there is one.
int32_t Fighter::Ride(Fighter& other, int32_t seatIndex, float seconds) {
  auto& kind = other.info.RideInfo;
  if (!kind.CanRide) return ErrCode::CHARACTER_CANNOT_BEEN_RIDE;
  if (seatIndex < -1 || seatIndex >= kind.SeatCount) return ErrCode::SEAT_NOT_EXIST;
  if (mount || !Can(Type::Ride)) return ErrCode::ACTION_DISCARD;
  auto* ridden = other.Doing(Type::BeenRide);
  auto seats = ridden ? ridden->record.As<BeenRideActionEntity>() : Filled<BeenRideActionEntity>([&](auto& it) {
    it.RiderIds.resize(static_cast<size_t>(kind.SeatCount));
    it.RideActionCookies.resize(it.RiderIds.size());
    it.ScaleByRider = kind.ScaleByRider;
  });
  auto isTaken = [&](int32_t seat) { return seats->RiderIds[static_cast<size_t>(seat)] > 0; };
  if (seatIndex < 0)
    for (seatIndex = kind.SeatCount - 1; seatIndex > 0 && isTaken(seatIndex);) --seatIndex;
  if (isTaken(seatIndex)) return ErrCode::SEAT_BUSY;

  StopAtOnce();
  if (!ridden)
    other.StartAction(seats).onEnd = [&other, seats](bool) {
      for (int32_t id : List(seats->RiderIds))
        if (auto* rider = other.match.Find(id)) rider->EndAction(Type::Ride, rider->EndInfoHere());
    };
  auto& ride = StartAction<RideActionEntity>(
      [&](auto& it) {
        it.BeenRideCharacterId = other.Id();
        it.BeenRideActionCookie = seats->Cookie;
        it.Seat = seatIndex;
      },
      seconds);
  seats->AddRider(seatIndex, Id(), ride.Cookie());
  mount = &other;
  ride.onStep = [this](float) {
    Place(mount->Pos());
    Face(mount->Rot());
    return false;
  };
  ride.onEnd = [this, seats, seatIndex](bool) {
    if (seatIndex == 0) mount->StopAtOnce();
    auto& left = *std::exchange(mount, nullptr);
    seats->RemoveRider(seatIndex, Id());
    if (std::ranges::none_of(seats->RiderIds, [](int32_t id) { return id > 0; })) left.EndAction(seats->Cookie, false);
  };
  return 0;
}

void Fighter::Control(Fighter& other, float seconds) {
  StopAtOnce();
  auto obeys = Filled<BeenControlActionEntity>([&](auto& it) { it.ControllerId = Id(); });
  int32_t obeying = other.StartAction(obeys).Cookie();
  auto& how = other.info.ControlInfo;
  auto shows = [this](Fighter& who, int32_t status) {
    auto* action = status > 0 ? who.ApplyAction(status, *this, Pos()) : nullptr;
    return action ? action->Cookie() : 0;
  };
  obeys->BeenControlStatusCookie = shows(other, how.BeenControlStatusId);
  int32_t steering = shows(*this, how.ControllerStatusId);
  auto& control = StartAction<ControlActionEntity>(
      [&](auto& it) {
        it.BeenControlCharacterId = other.Id();
        it.BeenControlActionCookie = obeying;
        it.ControllerStatusCookie = steering;
      },
      seconds);
  obeys->ControlActionCookie = control.Cookie();
  puppet = &other;
  control.onEnd = [this, obeying, steering, status = obeys->BeenControlStatusCookie](bool) {
    EndAction(steering, false);
    puppet->EndAction(status, false);
    puppet->StopAtOnce();
    std::exchange(puppet, nullptr)->EndAction(obeying, false);
  };
}

void Fighter::Attach(Fighter& carrier, float seconds) {
  constexpr float kAside = 1.8f;
  constexpr int32_t kInside = 1226, kTaken = 1228;
  StopAtOnce();
  auto carries = Filled<AttachedActionEntity>([&](auto& it) {
    it.SourceInfo.Id = Id();
    it.EffectID = kTaken;
  });
  int32_t carrying = carrier.StartAction(carries, -1).Cookie();
  auto& inside = StartAction<AttachActionEntity>(
      [&](auto& it) {
        it.TargetId = carrier.Id();
        it.AttachedActionCookie = carrying;
        it.EffectID = kInside;
      },
      -1);
  carries->AttachActionCookie = inside.Cookie();
  inside.onStep = [this, &carrier, seconds, cookie = inside.Cookie()](float time) {
    Place(carrier.Pos());
    if (time < seconds) return false;
    Place(match.ground.Nearest(Pos() + carrier.Rot() * Vector3{kAside, 0, 0}));
    EndAction(cookie, false, EndInfoHere());
    return false;
  };
  inside.onEnd = [&carrier, carrying](bool) { carrier.EndAction(carrying, false); };
}

// ---- its buttons

const SkillInfo& Fighter::AttackSkill() const {
  int32_t id = weapon ? weapon->NextSkill() : 0;
  return SkillOf(id > 0 ? id : info.DefSkillId);
}

int32_t Fighter::CastError(const SkillInfo& skill) const {
  if (!Can(skill.ActionType)) return ErrCode::ACTION_DISCARD;
  if (self.Anger < skill.NeedAnger) return ErrCode::ANGER_NOT_ENOUGH;
  if (myEnergy < static_cast<float>(skill.CostEnegy)) return ErrCode::ENEGY_NOT_ENOUGH;
  auto* last = self.LastSkillTimeDict.Find(skill.ClassId);
  if (last && match.SecondsSince(*last) < Formula::CD(self.PropDict, skill.Cd)) return ErrCode::SKILL_CD;
  for (auto& action : self.ActionHandler->Actions)  // the cool-down begins only when it has ended
    if (auto cast = action.As<SkillActionEntity>(); cast && cast->SkillClassId == skill.ClassId)
      return ErrCode::SKILL_CD;
  return 0;
}

Aim Fighter::Assist(Aim aim, float reach, const WeaponBody* with) const {
  bool wanted = !seat || !seat->isRealPlayer || seat->player->AutoAim;
  if (with) wanted = with->info.AutoAim && (wanted || with->info.IgnoreAutoAimSetting);
  if (aim.exact || !wanted) return aim;
  auto* other = Nearest(reach + 1, with ? with->info.AutoAimType : AutoAimType::Enemy);
  if (other && Distance(Pos(), other->Pos()) > 0.01f) aim = {RotationTo(Pos(), other->Pos()), true, other->Pos()};
  return aim;
}

Cast& Fighter::StartCast(const SkillInfo& skill, const Aim& wanted, WeaponBody* with) {
  EndAction(Type::Hide);
  Aim aim = skill.AutoAim ? Assist(wanted, skill.MaxRange, with) : wanted;
  Face(aim.rot);
  // As far as the marks on the ground reach.
  float size = with ? with->Scale() : self.GetFloatProp(PropType::Scale) * self.GetFloatProp(PropType::AimDistScale);
  float least = skill.MinAimDist * size, most = skill.MaxAimDist * size;
  if (with) most *= Formula::GetControlDistScale(skill.ClassId, with->Props()).max;
  float distance = std::clamp(aim.target ? Distance(Pos(), *aim.target) : most, least, std::max(least, most));
  auto& cast = match.Add<Cast>(*this, skill, match.ground.Nearest(Pos() + Ahead(aim.rot) * distance), with);
  cast.Begin();
  self.DecreaseAnger(skill.CostAnger);
  myEnergy -= static_cast<float>(skill.CostEnegy);
  return cast;
}

void Fighter::SetOffSkill(int32_t skillId, Vector3 at) { match.Add<Cast>(*this, SkillOf(skillId), at, nullptr); }

int32_t Fighter::Attack(const Aim& aim) {
  if (myCaught || (weapon && weapon->IsSpent())) {
    myHoldsAttackButton = false;
    return ThrowOrPickUp(aim);
  }
  if (weapon && weapon->Doing(Type::WeaponCover)) {  // he comes out
    weapon->EndAction(Type::WeaponCover);
    return 0;
  }
  auto& skill = AttackSkill();
  if (int32_t refusal = CastError(skill)) return refusal;
  if (weapon && !weapon->IsReady()) return ErrCode::WEAPON_CANT_SKILL;
  if (weapon) weapon->AdvanceCombo();
  StartCast(skill, aim, weapon);
  return 0;
}

bool Fighter::HoldsAimedWeapon() const { return weapon && weapon->entity.As<WeaponAimEntity>() && !weapon->IsSpent(); }

int32_t Fighter::PressAttack(const Aim& aim) {
  if (HoldsAimedWeapon()) return 0;
  myHoldsAttackButton = AttackSkill().IsSkillDown;
  if (myHoldsAttackButton) Turn(Ahead(aim.rot));  // his feet no longer turn him, but a drag of the button does
  myAim = aim;
  if (myHoldsAttackButton) Attack(aim);  // or as soon as it can
  return 0;
}

int32_t Fighter::ReleaseAttack(const Aim& aim, bool canceled) {
  constexpr float kPatience = 0.3f;
  if (HoldsAimedWeapon()) {
    if (canceled) return ErrCode::SKILL_CANCELED;
    if (!Can(Type::Aim)) return ErrCode::ACTION_DISCARD;
    weapon->StartAiming();
    return 0;
  }
  myAim = aim;
  EndAction(Type::Turn);
  if (std::exchange(myHoldsAttackButton, false)) {
    if (weapon && weapon->onAttackRelease) std::exchange(weapon->onAttackRelease, nullptr)(canceled ? nullptr : &aim);
    return 0;
  }
  if (canceled) return ErrCode::SKILL_CANCELED;
  if (AttackSkill().IsSkillDown && !(weapon && weapon->IsSpent())) return 0;
  if (Attack(aim) != 0) myRetryAttackUntil = match.Now() + ToMilliseconds(kPatience);
  return 0;
}

int32_t Fighter::AimedShot(const Aim& aim) {
  if (!Doing(Type::Aim)) return ErrCode::NOT_IN_AIM_ACTION;
  auto& shot = SkillOf(weapon->entity.To<WeaponAimEntity>().AimInfo()->AimSkillId);
  if (!weapon->IsReady()) return ErrCode::SKILL_CD;
  if (int32_t refusal = CastError(shot)) return refusal;
  StartCast(shot, aim, weapon);
  return 0;
}

int32_t Fighter::UseSkill(int32_t slot, const Aim& aim) {
  int32_t id = SkillIn(slot);
  if (id <= 0) return ErrCode::CHARACTER_SKILL_NOT_EXISTS;
  if (int32_t refusal = CastError(SkillOf(id))) return refusal;
  StartCast(SkillOf(id), aim);
  return 0;
}

int32_t Fighter::ThrowOrPickUp(const Aim& aim) {
  if (!Can(Type::Throw)) return ErrCode::ACTION_DISCARD;
  if (myCaught) {
    ThrowCaught(aim.rot);
    return 0;
  }
  if (!weapon) return PickUp();
  if (!weapon->caught.empty()) {
    auto& other = *weapon->caught.back();
    other.lastOwner = this;
    other.EndAction(Type::Catched, other.EndInfoHere());
    other.Throw(aim);
    return 0;
  }
  if (!weapon->IsWhole()) return ErrCode::WEAPON_ACTION_DISCARD;
  EndAction(Type::Hide);
  weapon->Throw(weapon->info.ThrowInfo.AutoAim ? Assist(aim, weapon->ThrowDist(), weapon) : aim);
  return 0;
}

int32_t Fighter::PickUp() {
  constexpr float kArm = 0.6f;
  constexpr int32_t kCatchEnergy = 3000;
  WeaponBody* nearest = nullptr;
  float within = info.PickRange * Formula::PICK_RANGE_SCALE(self.PropDict) + kArm;
  for (auto* arm : match.All<WeaponBody>()) {
    if (float gap = Distance(Pos(), arm->Pos()); arm->CanBeTakenBy(*this) && gap < within) {
      nearest = arm;
      within = gap;
    }
  }
  if (nearest && info.CanPickWeapon) {
    ShowAction(New<PickActionEntity>());
    nearest->GiveTo(*this, true);
    return 0;
  }

  auto* other = info.CanPickCharacter && !match.peace
                    ? NearestFoe(info.CatchCharacterRange * Formula::CATCH_RANGE_SCALE(self.PropDict))
                    : nullptr;
  if (!other) return ErrCode::NO_PICKABLE_WEAPON;
  if (myEnergy < kCatchEnergy) return ErrCode::ENEGY_NOT_ENOUGH;
  if (myCatchTime > 0 && match.SecondsSince(myCatchTime) < Formula::CATCH_CD(self.PropDict)) return ErrCode::SKILL_CD;
  if (int32_t refusal = Catch(*other)) return refusal;
  myEnergy -= kCatchEnergy;
  match.Announce<CostEnergyMsg>(MsgType::GAME_COST_ENERGY, [&](auto& msg) {
    msg.CharacterId = Id();
    msg.CostEnergy = kCatchEnergy;
  });
  return 0;
}

int32_t Fighter::SwitchWeapons() {
  if (!weapon && !spareWeapon) return ErrCode::CHARACTER_NOT_HAS_WEAPON;
  if (!Can(Type::Pick) || (weapon && !weapon->IsWhole())) return ErrCode::ACTION_DISCARD;
  if (!info.CanSpareWeapon || (weapon && weapon->IsBall())) return ErrCode::CHARACTER_CANNOT_SPARE_WEAPON;
  myHoldsAttackButton = false;
  ShowAction(New<SwitchActionEntity>());
  WeaponBody *held = weapon, *other = spareWeapon;
  if (other) other->LeaveOwner();
  if (held) held->Stow(*this);
  if (other) other->GiveTo(*this, false);
  return 0;
}

int32_t Fighter::PickSpare(WeaponBody& arm) {
  if (!arm.CanBeTakenBy(*this) || arm.IsBall()) return ErrCode::WEAPON_CANT_PICK;
  if (!info.CanSpareWeapon) return ErrCode::CHARACTER_CANNOT_SPARE_WEAPON;
  if (!Can(Type::Pick)) return ErrCode::ACTION_DISCARD;
  arm.Stow(*this);
  return 0;
}

int32_t Fighter::Catch(Fighter& other, WeaponBody* net) {
  if (!other.Alive() || !other.info.CanBePicked || !other.CanBeMoved() || other.Evades() || myCaught)
    return ErrCode::CHARACTER_CANNOT_BE_PICKED;
  float holdTime =
      Formula::GetTime(PropsOf(*this, net), net ? Type::WeaponCatchCharacter : Type::CatchCharacter, 1.6f, 1);
  Body& holder = net ? static_cast<Body&>(*net) : *this;
  auto& hold =
      net ? net->StartAction<WeaponCatchActionEntity>([&](auto& it) { it.CatchedEntityId = other.Id(); }, holdTime + 1)
          : StartAction<CatchCharacterActionEntity>([&](auto& it) { it.CatchedCharacterId = other.Id(); },
                                                    holdTime + 1);
  int32_t holding = hold.Cookie();
  hold.onStep = [this, holdTime](float seconds) {
    if (seconds >= holdTime) ThrowCaught(Rot());
    return false;
  };
  hold.onEnd = [this, &other](bool) {
    myCaught = nullptr;
    myCatchTime = match.Now();
    other.EndAction(Type::Catched, other.EndInfoHere());
  };
  myCaught = &other;
  auto& held = net ? other.StartAction<CatchedByWeaponActionEntity>([&](auto& it) {
    it.CatchWeaponId = net->Id();
    it.CatchCookie = holding;
  })
                   : other.StartAction<CatchedActionEntity>([&](auto& it) {
                       it.CatchCharacterId = Id();
                       it.CatchCookie = holding;
                     });
  held.onStep = [this, &other](float) {
    other.Place(Pos());
    return false;
  };
  held.onEnd = [&holder, holding](bool) { holder.EndAction(holding); };
  match.mode->FighterAttacked(other);
  return 0;
}

// Who is thrown is hurt where he lands, and so are the foes that he lands on.
void Fighter::ThrowCaught(Quaternion rot) {
  constexpr float kThrowTime = 0.3f;
  auto& other = *myCaught;
  Face(rot);
  StartAction<ThrowCharacterActionEntity>([&](auto& it) { it.Rot = rot; }, kThrowTime);
  other.EndAction(Type::Catched, other.EndInfoHere());
  float length = Formula::THROW_DIST(self.PropDict, info.ThrowCharacterLength);
  auto flight = Filled<LinearFlyActionEntity>([&](auto& it) {
    it.Pos = Pos();
    it.Rot = rot;
    it.Speed = info.ThrowCharacterSpeed;
    it.TrackAnim = "leap";
    it.Length = Distance(Pos(), match.ground.Reach(Pos(), Pos() + Ahead(rot) * length));
  });
  other.Place(Pos());
  auto& fly = other.StartAction(flight);
  other.MoveAlongPath(fly, [flight](float seconds) { return PoseAt(*flight, seconds); });
  fly.onEnd = [this, &other, from = Pos()](bool broken) {
    if (broken) return;
    Blow blow{*this, SkillOf(info.ThrowCharacterSkillId), info.ThrowCharacterHitIndex, from};
    Strike(blow, other.Pos(), other.Rot());
  };
}

// ---- what happens to it

bool Fighter::CanBeMoved() const {
  for (auto type : {Type::SuperArmor, Type::Catched, Type::CoveredByBubble, Type::KnockFly, Type::Ride})
    if (Doing(type)) return false;
  return true;
}

void Fighter::TakeBlow(const Blow& blow) {
  auto& hit = blow.Hit();
  auto& source = blow.source;
  if (!Alive()) return;
  int32_t value = blow.DamageOrCure(self.PropDict);
  if (hit.HitType == HitType::Damage) {
    if (match.peace || Evades()) return;
    if (Doing(Type::Covered)) return weapon->TakeBlow(blow);
    if (hit.CanBlockByShield && weapon &&
        weapon->TryBlock(blow.from, Formula::SHIELD_DAMAGE(value, blow.Props(), hit.DamageType)))
      return;
    value = std::min(ReduceByShield(value, blow), self.Hp());
    AnnounceHit(blow, value);
    self.SetHp(self.Hp() - value, hit.ChangeHpType, false);
    if (value > 0 && blow.skill.AddDamageAnger) self.AddAnger(Formula::GetDamageAnger(value, self.PropDict), true);
    if (IsFoeOf(source) && source.seat) source.seat->damageDealt += value;
    if (IsFoeOf(source) && blow.skill.AddAttackAnger)
      source.self.AddAnger(Formula::GetAttackAnger(value, self.PropDict, source.self.PropDict), true);
    auto known = std::ranges::find(myAttackers, &source, &Attacker::fighter);
    if (known == myAttackers.end()) known = myAttackers.insert(known, {&source, 0, 0});
    known->time = match.Now();
    known->damage += value;
    std::rotate(known, known + 1, myAttackers.end());
    if (!Alive()) return Die(&blow);
    match.mode->FighterAttacked(*this);
  } else {
    AnnounceHit(blow, value);
    self.SetHp(self.Hp() + value, hit.ChangeHpType, false);
  }
  for (size_t i = 0; i < hit.StatusList.size(); ++i)  // each with its chance, in fixed point
    if (i >= hit.StatusRateList.size() || match.Chance(Formula::Int2Float(hit.StatusRateList[i])))
      ApplyAction(hit.StatusList[i], source, blow.from, blow.weapon);
}

void Fighter::Hurt(int32_t damage, const Hazard& by) {
  if (!Alive() || match.peace) return;
  damage = std::min(damage, self.Hp());
  if (by.skill)
    match.Announce<HitMsg>(MsgType::GAME_HIT, [&](auto& msg) {
      msg.SkillClassId = by.skill->ClassId;
      msg.SourceId = by.body->Id();
      msg.TargetId = Id();
      msg.Pos = Pos() + Vector3{0, 0.9f, 0};
      msg.Dir = Towards(by.body->Pos(), Pos());
      msg.DamageValue = damage;
    });
  else
    match.Announce<SimpleHitMsg>(MsgType::GAME_SIMPLE_HIT, [&](auto& msg) {
      msg.TargetId = msg.SourceId = Id();
      msg.DamageValue = damage;
      msg.EffectId = by.effectId;
    });
  self.SetHp(self.Hp() - damage, ChangeHpType::None, false);
  self.AddAnger(Formula::GetDamageAnger(damage, self.PropDict), true);
  if (!Alive()) Die(nullptr, by.body);
}

void Fighter::Die(const Blow* blow, const Body* by) {
  constexpr float kRemembered = 8;
  if (StartReborn(blow)) return;
  auto attackers = std::exchange(myAttackers, {});
  std::erase_if(attackers, [&](auto& it) { return match.SecondsSince(it.time) >= kRemembered || it.fighter->gone; });
  auto* killer = attackers.empty() ? nullptr : attackers.back().fighter;

  myHoldsAttackButton = false;
  myRetryAttackUntil = 0;
  const PropMap before = self.PropDict;
  StartAction<DieActionEntity>([&](auto& it) {
    it.SourceInfo.Id = killer ? killer->Id() : by ? by->Id() : 0;
    it.UseDefTrigger = !blow || blow->Hit().UseGlobalDieEffect;
    it.UseDefAnimation = !blow || blow->Hit().UseGlobalDieAnimation;
    it.TriggerID = blow ? blow->Hit().DieEffectID : 0;
    it.IsExplosiveDie = blow && blow->Hit().ExplosiveDiePercent > 0 && match.Chance(blow->Hit().ExplosiveDiePercent);
    it.HitDir = blow ? Towards(blow->from, Pos()) : -Ahead(Rot());
    it.SkillClassId = blow ? blow->skill.ClassId : 0;
    it.PropDictBeforeDie = before;
  });
  if (killer && IsFoeOf(*killer)) killer->self.AddAnger(Formula::GetKillAnger(killer->self.PropDict, before), true);
  if (!blow || blow->skill.AddDieAnger) self.AddAnger(Formula::GetDieAnger(self.PropDict), true);
  DropAll();
  EndAll({Type::Die});
  if (blow && blow->weapon && blow->source.seat && seat)
    blow->source.seat->data->RecordWeaponKill(blow->weapon->ClassId());
  match.CountKill(*this, attackers);
  match.mode->FighterDied(*this, killer);
}

void Fighter::Gain(const std::function<void(PassiveBuffMsg&)>& fill) {
  auto buff = Filled<PassiveBuffMsg>(fill);
  buff->CharacterId = Id();
  match.Announce(MsgType::GAME_PASSIVE_BUFF, buff);
  self.AddPassivePropDict(buff->Props);
  self.AddHp(buff->Hp, buff->ChangeHpType, buff->HpToExp);
  self.AddAnger(buff->Anger, true);
  self.SetMoney(self.Money() + buff->Money);
  if (buff->Exp != 0) self.SetExp(self.Exp + buff->Exp);
  self.AddLevel(buff->Level);
}

void Fighter::SetMoney(int32_t money) {
  self.SetMoney(money);
  match.Announce<SetMoneyMsg>(MsgType::GAME_SET_MONEY, [&](auto& msg) {
    msg.EntityId = Id();
    msg.Money = money;
  });
}

void Fighter::FillAnger() {
  self.SetAnger(self.GetProp(PropType::MaxAnger));
  match.Announce<SkillReadyMsg>(MsgType::GAME_SKILL_READY, [&](auto& msg) { msg.EntityId = Id(); });
}

void Fighter::ReceiveGear(int32_t classId) {
  auto& thing = match.Spawn(classId, Pos());
  if (auto* arm = dynamic_cast<WeaponBody*>(&thing))
    arm->GiveTo(*this, false);
  else
    dynamic_cast<Pickup&>(thing).GiveTo(*this);
}

void Fighter::DropAll() {
  for (auto* arm : {weapon, spareWeapon})
    if (arm) arm->Drop(match.RandomPositionNear(Pos(), 1));
  for (auto* thing : std::vector(carried)) thing->Drop(match.RandomPositionNear(Pos(), 2));
}

void Fighter::Relive(const Pose& at) {
  if (gone || Alive()) return;
  EndSilently(Type::Die);
  Place(at.pos);
  Face(at.rot);
  self.SetHp(self.GetProp(PropType::MaxHp));
  match.Announce<CharacterReliveMsg>(MsgType::GAME_CHARACTER_RELIVE, [&](auto& msg) {
    msg.CharacterId = Id();
    msg.Pos = Pos();
    msg.Rot = Rot();
  });
  if (match.info.ReliveInvisible > 0) AddStatus(Type::Invincible, match.info.ReliveInvisible);
  if (match.info.ReliveMoney > 0) SetMoney(self.Money() + match.info.ReliveMoney);
  if (match.info.ReliveWeapon > 0) ReceiveGear(match.info.ReliveWeapon);
}

void Fighter::Reset(const Pose& at) {
  for (auto* thing : std::vector(carried)) match.Remove(*thing);
  EndSilently(Type::Die);
  EndAll({Type::ArmWeapon, Type::SpareWeapon, Type::Offline});
  Place(at.pos);
  Face(at.rot);
  self.SetHp(self.GetProp(PropType::MaxHp));
  myEnergy = static_cast<float>(self.GetProp(PropType::MaxEnegy));
  myHoldsAttackButton = false;
  myRetryAttackUntil = 0;
  myAttackers.clear();
}

}  // namespace sim
