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
#include "server/game/content_ids.h"
#include "server/game/hero_growth.h"
#include "server/game/mode.h"
#include "server/game/pickup.h"
#include "server/game/robot.h"
#include "server/game/weapon_body.h"

namespace sim {

using Type = MyActionType;

Fighter::Fighter(Match& match, int32_t classId, const Pose& start, int32_t faction, Seat* seat)
    : BodyOf(match, classId, start.pos, start.rot), seat(seat) {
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
    self.SetGameProp(ToPropDict(match.info.PropKeys, match.info.PropValues));  // the same for all in this game

    // A robot's hero has grown with the robot's rank in this match, not with the sample player's own experience.
    if (auto record = match.service.server->FindPlayer(player.PlayerId)) {
      auto& heroExp = seat->isRealPlayer ? record->HeroExpDict : player.HeroExpDict;
      AddGrowth(self, *record, heroExp, /*onTrial=*/player.ExperienceCardId > 0);
    }
  }
  Formula::CALC_PROP(self);
  self.SetHp(self.GetProp(PropType::MaxHp));
  myEnergy = static_cast<float>(self.GetProp(PropType::MaxEnegy));
  match.fighters.push_back(this);
  match.targets.push_back(this);
}

Fighter::~Fighter() = default;

// ---- whom it sees

// 0 while nothing can hit it.
float Fighter::HitRadius() const {
  if (!Alive() || info.IsVehicle || Doing(Type::RidePlane)) return 0;
  return info.BodyRange * self.GetFloatProp(PropType::Scale);
}

bool Fighter::Hidden() const {
  return std::ranges::any_of(std::array{Type::Hide, Type::GrassHide, Type::SmokeHide, Type::Covered},
                             [&](Type type) { return Doing(type); });
}

bool Fighter::Evades() const { return Doing(Type::Invincible) || Doing(Type::Roll); }

// How far it is to the other's body.
static float Gap(const Fighter& fighter, const Fighter& other) {
  return Distance(fighter.Pos(), other.Pos()) - other.info.BodyRange;
}

bool Fighter::Sees(const Fighter& other, float within) const {
  constexpr float kSeesHiddenWithin = 2;  // metres
  float gap = Gap(*this, other);
  return gap < within && other.CanBeHit() && (gap <= kSeesHiddenWithin || !other.Hidden());
}

// The nearest one whom the fighter sees. Null when there is none.
Fighter* Fighter::Nearest(float within, AutoAimType whom) const {
  Fighter* nearest = nullptr;
  for (auto* other : match.fighters) {
    if (other == this) continue;
    bool wantsFoe = whom == AutoAimType::Enemy;
    if (whom != AutoAimType::Any && IsFoeOf(*other) != wantsFoe) continue;
    if (!Sees(*other, within)) continue;
    nearest = other;
    within = Gap(*this, *other);  // From now on only somebody nearer counts.
  }
  return nearest;
}

Fighter* Fighter::LastAttacker(float seconds) const {
  if (myAttackers.empty() || match.SecondsSince(myAttackers.back().time) > seconds) return nullptr;
  auto* last = myAttackers.back().fighter;
  return last->Alive() && last->IsFoeOf(*this) ? last : nullptr;
}

// ---- who steers it

void Fighter::SetRobotControl(bool on) {
  if (on == bool(robot)) return;
  robot = on ? std::make_unique<Robot>(*this) : nullptr;
  myHoldsAttackButton = false;
  StopAtOnce();
  if (!seat || !seat->isRealPlayer) return;

  // Clients show that a robot plays for a player who is away.
  self.IsAI = on;
  match.Announce<CharacterAIStateUpdateMsg>(MsgType::GAME_CHARACTER_AI_STATE_UPDATE, [&](auto& msg) {
    msg.CharacterId = Id();
    msg.IsAI = on;
  });
}

// Tells the player's own client when his hero is free to act, and when he does something.
void Fighter::TellClient(RecordPlayerBehaviour behaviour) {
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
  if (!myIsFree) return;  // The player can't do anything now, so his idle time isn't counted.
  if (match.SecondsSince(myOperateTime) < 1) return;  // Once a second is enough.
  myOperateTime = match.Now();
  TellClient(RecordPlayerBehaviour::Operate);
}

// The player's client counts how long he does nothing, from when his hero is free to act until it isn't any more.
void Fighter::NoteFreedom() {
  bool isFree = Alive() && !robot && !match.peace;
  if (isFree == myIsFree) return;
  myIsFree = isFree;
  myOperateTime = match.Now();
  // These names tell of what keeps the player from acting: it ends when he is free.
  TellClient(isFree ? RecordPlayerBehaviour::ActionEnd : RecordPlayerBehaviour::ActionStart);
}

// ---- each step

void Fighter::Step() {
  // By how many metres the player's client may correct its position at once, see AcceptPosition.
  constexpr float kMostAllowedDistance = 3;
  constexpr float kAllowedDistanceASecond = 6;
  myAllowedDistance = std::min(kMostAllowedDistance, myAllowedDistance + kAllowedDistanceASecond * kStepTime);
  myEnergy = std::min(static_cast<float>(self.GetProp(PropType::MaxEnegy)),
                      myEnergy + static_cast<float>(self.GetProp(PropType::EnegyRecoverSpd)) * kStepTime);
  Body::Step();
  NoteFreedom();

  // Shown until Match::Connect ends it.
  bool isAway = seat && seat->isRealPlayer && !seat->link;
  if (Alive() && isAway && !Doing(Type::Offline)) AddStatus(Type::Offline, /*seconds=*/-1);

  // Clients count the anger themselves, but show the button of the great skill only when they are told.
  bool isAngry = self.Anger >= self.GetProp(PropType::MaxAnger);
  bool becomesAngry = isAngry && !myIsAngry;
  myIsAngry = isAngry;
  if (becomesAngry && seat) FillAnger();

  if (!Alive()) return;
  if (robot) robot->Step();
  if (seat && seat->link) SendNearMounts();
  bool wantsToAttack = myHoldsAttackButton || match.Now() < myRetryAttackUntil;
  bool hasAttacked = wantsToAttack && Attack(myAim) == 0;
  if (hasAttacked) myRetryAttackUntil = 0;
}

// Tells the player's client which mounts he can get on, when one comes within reach or is no longer.
void Fighter::SendNearMounts() {
  constexpr float kReach = 2.5f;
  for (auto* other : match.fighters) {
    // A mount has the monsters' faction while nobody rides it.
    if (!other->info.RideInfo.CanRide || other->Faction() != kMonsterFaction) continue;
    bool isNear = Can(Type::Ride) && Distance(other->Pos(), Pos()) < kReach;
    if (isNear == nearMounts.contains(other->Id())) continue;
    if (isNear)
      nearMounts.push_back(other->Id());
    else
      nearMounts.Remove(other->Id());
    match.SendTo(seat, isNear ? MsgType::GAME_ADD_RIDE : MsgType::GAME_REMOVE_RIDE, WithValue<GameIntMsg>(other->Id()));
  }
}

// Clients reckon by themselves how the energy grows from here on.
void Fighter::Refresh() {
  self.PreEnegy = static_cast<int32_t>(myEnergy);
  self.RelativePreEnergyTime = match.Now();
}

// Called just before the fighter leaves the match.
void Fighter::Removing() {
  DropAll();
  EndAll();
  std::erase(match.fighters, this);
}

// ---- moving

float Fighter::Speed() const { return Formula::Int2Float(self.GetSpeed()); }

// Turns the fighter to where he walks. While he strikes, he keeps facing his aim.
void Fighter::Look(Vector3 dir) {
  if (Can(Type::Turn) && !Doing(Type::Turn) && !Doing(Type::MovableSkill) && dir != Vector3()) Face(Facing(dir));
}

bool Fighter::AcceptPosition(Vector3 claimed) {
  constexpr float kMostBesideGround = 0.5f;
  constexpr float kLeastToSearch = 1;  // Shorter ways are measured straight.
  if (mount || !Can(Type::Move) || !claimed.IsFinite()) return false;
  Vector3 onGround = match.ground.Nearest(claimed);
  float distance = Distance(Pos(), onGround);

  // Server and client may have gone round an obstacle on different sides. Then the way around it counts.
  if (distance > kLeastToSearch && distance <= myAllowedDistance && !match.ground.IsClear(Pos(), onGround))
    distance = match.ground.PathLength(Pos(), onGround);
  if (distance > myAllowedDistance || Distance(onGround, claimed) > kMostBesideGround) return false;
  myAllowedDistance -= distance;
  Place(onGround);
  return true;
}

void Fighter::AcceptOrCorrectPosition(Vector3 claimed) {
  if (AcceptPosition(claimed)) return;
  match.Announce<FixPosMsg>(MsgType::GAME_FIX_POS, [&](auto& msg) {
    msg.EntityId = Id();
    msg.Pos = Pos();
  });
}

// A vector that a client has sent, on the ground and no longer than this.
static Vector3 Limited(Vector3 vector, float mostLength) {
  vector = vector.IsFinite() ? Flat(vector) : Vector3();
  return vector.Length() > mostLength ? vector.Normalized() * mostLength : vector;
}

// The velocity after one more step, when it nears `wanted` by this rate (in fixed point, metres a second squared).
static Vector3 Approach(Vector3 velocity, Vector3 wanted, int32_t rate) {
  if (rate <= 0) return wanted;
  return velocity + Limited(wanted - velocity, Formula::Int2Float(rate) * kStepTime);
}

// NDir and NSpd of a request are the part of the velocity that doesn't go where the stick points.
int32_t Fighter::Walk(const MoveRequest& move) {
  if (mount) return Drives() ? mount->Walk(move) : ErrCode::ACTION_DISCARD;
  if (!Can(Type::Move)) return ErrCode::ACTION_DISCARD;
  Vector3 dir = Limited(move.Dir, 1).Normalized();
  if (dir == Vector3()) {  // The player has let go, and slides to a stop.
    return Stop(*Filled<StopRequest>([&](auto& stop) {
      stop.Pos = move.StartPos;
      stop.NVec = move.NDir * move.NSpd;
    }));
  }

  AcceptOrCorrectPosition(move.StartPos);
  if (self.GetProp(PropType::Acceleration) <= 0)
    WalkAtOnce(dir);
  else
    WalkFaster(dir, Limited(dir * move.StartSpd, Speed()), Limited(move.NDir * move.NSpd, Speed()));
  return 0;
}

// The fighter has his whole speed from the first step on.
void Fighter::WalkAtOnce(Vector3 dir) {
  auto& walk = StartAction<MoveActionEntity>([&](auto& it) {
    it.UserMove = true;  // The player's own client has begun it already.
    it.StartPos = Pos();
    it.Dir = dir;
    it.Speed = self.GetSpeed();
  });
  walk.onStep = [this, dir](float) {
    MoveBy(dir * (Speed() * kStepTime));
    Look(dir);
    return kGoesOn;
  };
}

// The fighter speeds up bit by bit. `along` is the velocity that he has in the direction of the stick already, `aside`
// the rest of it, which wears off.
void Fighter::WalkFaster(Vector3 dir, Vector3 along, Vector3 aside) {
  auto& walk = StartAction<AccMoveActionEntity>([&](auto& it) {
    it.UserMove = true;  // The player's own client has begun it already.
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
    aside = Approach(aside, /*wanted=*/{}, self.GetProp(PropType::Deceleration));
    MoveBy((along + aside) * kStepTime);
    Look(dir);
    return kGoesOn;
  };
}

// The player lets go of the stick. The fighter slides on with what is left of his speed, the request's NVec.
int32_t Fighter::Stop(const StopRequest& stop) {
  if (mount) return Drives() ? mount->Stop(stop) : ErrCode::CHARACTER_NOT_MOVING;
  bool walks = Doing(Type::Move);
  bool canSlide = Can(Type::Move);
  if (!walks && !canSlide) return ErrCode::CHARACTER_NOT_MOVING;

  AcceptOrCorrectPosition(stop.Pos);
  Vector3 velocity = walks ? Limited(stop.NVec, Speed()) : Vector3();
  EndAction(Type::Move, Filled<MoveActionEndInfo>([&](auto& end) {
              end.UserStop = true;  // The player's own client has stopped the fighter already.
              end.Pos = Pos();
              end.Rot = Rot();
            }));
  EndAction(Type::Slide);
  if (!canSlide) return 0;

  auto& slide = StartAction<SlideActionEntity>([&](auto& it) {
    it.UserMove = true;  // The player's own client has begun it already.
    it.StartPos = Pos();
    it.Dec = self.GetProp(PropType::Deceleration);
    it.NSpd = velocity.Length();
    it.NDir = velocity.Normalized();
  });
  slide.onStep = [this, velocity](float) mutable {
    constexpr float kStands = 0.001f;  // metres a second
    Vector3 before = velocity;
    velocity = Approach(velocity, /*wanted=*/{}, self.GetProp(PropType::Deceleration));
    MoveBy((before + velocity) * (kStepTime / 2));  // at the average of both speeds
    return velocity.Length() < kStands;
  };
  return 0;
}

// Turns the fighter. His next attack goes there even if he can't turn now, for which the error code tells why.
int32_t Fighter::Turn(Vector3 dir) {
  dir = Limited(dir, /*mostLength=*/1).Normalized();
  if (dir == Vector3()) return ErrCode::REQUEST_ERROR;
  // An attack goes just there: an aim that isn't exact may be turned to a foe within reach.
  myAim = {Facing(dir), /*exact=*/true};
  // A strike goes on in its direction, unless the player holds its button and so can turn it.
  bool strikes = Doing(Type::MovableSkill) && !myHoldsAttackButton;
  if (mount || !Can(Type::Turn) || strikes) return ErrCode::ACTION_DISCARD;
  StartAction<TurnActionEntity>([&](auto& it) {
    it.Dir = dir;
    it.SourceRot = Rot();
    it.TurnSpeed = self.GetProp(PropType::TurnSpeed);
  });
  Face(myAim.rot);
  return 0;
}

bool Fighter::GoTo(Vector3 place, float pace) {
  constexpr float kSamePlace = 0.5f;
  constexpr float kIsThere = 0.1f;
  if (mount) return Drives() && mount->GoTo(place, pace);
  if (!Can(Type::NavMove) || self.GetProp(PropType::Speed) <= 0) return false;

  // It may be on its way there already.
  auto speed = static_cast<int32_t>(static_cast<float>(self.GetSpeed()) * pace);
  if (auto* walking = Doing(Type::NavMove)) {
    auto& walk = walking->record.To<NavMoveActionEntity>();
    if (walk.Speed == speed && Distance(walk.Path.back(), place) < kSamePlace) return true;
  }

  auto path = match.ground.Path(Pos(), place);
  if (path.size() < 2 || Distance(path.back(), Pos()) < kIsThere) {
    StopAtOnce();
    return false;
  }
  auto walk = Filled<NavMoveActionEntity>([&](auto& it) {
    it.Path = std::move(path);
    it.Speed = speed;
  });
  StartAction(walk).onStep = [this, walk](float seconds) {
    auto leg = LegAt(*walk, seconds);
    Look(leg.pos - Pos());
    Place(leg.pos);
    bool isAtLastCorner = leg.index + 1 >= walk->Path.Count();
    return isAtLastCorner ? kDone : kGoesOn;
  };
  return true;
}

void Fighter::StopAtOnce() {
  auto& mover = Mover();  // the mount, if he steers one
  mover.EndAction(Type::NavMove);
  mover.EndAction(Type::Move, Filled<MoveActionEndInfo>([&](auto& end) {
                    end.Pos = mover.Pos();
                    end.Rot = mover.Rot();
                  }));
}

// ---- riding, steering another, and being carried

bool Fighter::Drives() const { return mount && Doing(Type::Ride)->record.To<RideActionEntity>().Seat == 0; }

// The seat for a rider who takes any: a free one behind the driver, or else the driver's, which is 0 and may be taken.
static int32_t FreeSeatOf(const BeenRideActionEntity& seats) {
  int32_t seat = seats.RiderIds.Count() - 1;
  while (seat > 0 && seats.RiderIds[static_cast<size_t>(seat)] > 0) --seat;
  return seat;
}

// Two fighters who ride or steer each other may each have a status meanwhile. Returns its cookie; 0 for none.
static int32_t MarkPartner(Fighter& fighter, Fighter& partner, int32_t statusId) {
  auto* status = statusId > 0 ? fighter.ApplyAction(statusId, partner, partner.Pos()) : nullptr;
  return status ? status->Cookie() : 0;
}

int32_t Fighter::Ride(Fighter& other, int32_t seatIndex, float seconds) {
  auto& settings = other.info.RideInfo;
  if (!settings.CanRide) return ErrCode::CHARACTER_CANNOT_BEEN_RIDE;
  if (seatIndex < -1 || seatIndex >= settings.SeatCount) return ErrCode::SEAT_NOT_EXIST;
  if (mount || !Can(Type::Ride)) return ErrCode::ACTION_DISCARD;

  // All riders of a mount share its one action, which holds their ids by seat.
  auto* ridden = other.Doing(Type::BeenRide);
  auto seats = ridden ? ridden->record.As<BeenRideActionEntity>() : Filled<BeenRideActionEntity>([&](auto& it) {
    it.RiderIds.resize(static_cast<size_t>(settings.SeatCount));
    it.RideActionCookies.resize(it.RiderIds.size());
    it.ScaleByRider = settings.ScaleByRider;
  });
  if (seatIndex < 0) seatIndex = FreeSeatOf(*seats);
  if (seats->RiderIds[static_cast<size_t>(seatIndex)] > 0) return ErrCode::SEAT_BUSY;

  StopAtOnce();
  if (!ridden) {
    seats->BeenRideStatusCookie = MarkPartner(other, *this, settings.BeenRideStatusId);
    other.StartAction(seats).onEnd = [&other, seats](bool) {
      other.EndAction(seats->BeenRideStatusCookie, /*broken=*/false);
      for (int32_t id : List(seats->RiderIds))  // A copy: whoever gets off is taken from the list.
        if (auto* rider = other.match.Find(id)) rider->EndAction(Type::Ride, rider->EndInfoHere());
    };
  }

  int32_t riderStatus = MarkPartner(*this, other, settings.RiderStatusId);
  auto& ride = StartAction<RideActionEntity>(
      [&](auto& it) {
        it.BeenRideCharacterId = other.Id();
        it.BeenRideActionCookie = seats->Cookie;
        it.RiderStatusCookie = riderStatus;
        it.Seat = seatIndex;
      },
      seconds < 0 && settings.RideTime > 0 ? settings.RideTime : seconds);
  seats->AddRider(seatIndex, Id(), ride.Cookie());
  mount = &other;
  ride.onStep = [this](float) {
    Place(mount->Pos());
    Face(mount->Rot());
    return kGoesOn;
  };
  ride.onEnd = [this, seats, seatIndex, riderStatus](bool) {
    EndAction(riderStatus, /*broken=*/false);
    if (seatIndex == 0) mount->StopAtOnce();
    auto& leftMount = *mount;
    mount = nullptr;
    seats->RemoveRider(seatIndex, Id());
    bool isEmpty = std::ranges::none_of(seats->RiderIds, [](int32_t id) { return id > 0; });
    if (isEmpty) leftMount.EndAction(seats->Cookie, /*broken=*/false);
  };
  return 0;
}

// An action runs on each of the two. Their records name each other, so clients are sent both together.
void Fighter::Control(Fighter& other, float seconds) {
  auto& settings = other.info.ControlInfo;
  if (!settings.CanControl) {
    LogUtils::Error("a skill lets somebody steer {}, whose ControlInfo forbids it", other.ClassId());
    return;
  }
  StopAtOnce();
  match.AnnounceTogether([&] {
    auto& obeying = other.StartAction<BeenControlActionEntity>([&](auto& it) { it.ControllerId = Id(); });
    auto obeys = obeying.record.As<BeenControlActionEntity>();
    obeys->BeenControlStatusCookie = MarkPartner(other, *this, settings.BeenControlStatusId);
    int32_t steeringStatus = MarkPartner(*this, other, settings.ControllerStatusId);
    auto& control = StartAction<ControlActionEntity>(
        [&](auto& it) {
          it.BeenControlCharacterId = other.Id();
          it.BeenControlActionCookie = obeys->Cookie;
          it.ControllerStatusCookie = steeringStatus;
        },
        settings.ControlTime > 0 ? std::min(seconds, settings.ControlTime) : seconds);
    obeys->ControlActionCookie = control.Cookie();
    puppet = &other;

    // Whichever ends first ends the other.
    obeying.onEnd = [this, cookie = control.Cookie()](bool) { EndAction(cookie); };
    control.onEnd = [this, obeys, steeringStatus](bool) {
      auto& released = *puppet;
      EndAction(steeringStatus, /*broken=*/false);
      released.EndAction(obeys->BeenControlStatusCookie, /*broken=*/false);
      released.StopAtOnce();
      puppet = nullptr;
      released.EndAction(obeys->Cookie, /*broken=*/false);
    };
  });
}

// As with Control, an action runs on each of the two.
void Fighter::Attach(Fighter& carrier, float seconds) {
  constexpr float kStepsOutBeside = 1.8f;
  StopAtOnce();
  match.AnnounceTogether([&] {
    auto carries = Filled<AttachedActionEntity>([&](auto& it) {
      it.SourceInfo.Id = Id();
      it.EffectID = Ids().Carrier;
    });
    carrier.StartAction(carries);
    auto& inside = StartAction<AttachActionEntity>([&](auto& it) {
      it.TargetId = carrier.Id();
      it.AttachedActionCookie = carries->Cookie;
      it.EffectID = Ids().InCarrier;
    });
    carries->AttachActionCookie = inside.Cookie();

    inside.onStep = [this, &carrier, seconds, cookie = inside.Cookie()](float time) {
      Place(carrier.Pos());
      if (time < seconds) return kGoesOn;
      Place(match.ground.Nearest(Pos() + carrier.Rot() * Vector3{kStepsOutBeside, 0, 0}));
      EndAction(cookie, /*broken=*/false, EndInfoHere());
      return kDone;
    };
    inside.onEnd = [&carrier, carries](bool) { carrier.EndAction(carries->Cookie, /*broken=*/false); };
  });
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

  // The cool-down begins when the last use ends. A skill that still runs can't be used, either.
  auto* lastUse = self.LastSkillTimeDict.Find(skill.ClassId);
  if (lastUse && match.SecondsSince(*lastUse) < Formula::CD(self.PropDict, skill.Cd)) return ErrCode::SKILL_CD;
  for (auto& action : self.ActionHandler->Actions) {
    auto cast = action.As<SkillActionEntity>();
    if (cast && cast->SkillClassId == skill.ClassId) return ErrCode::SKILL_CD;
  }
  return 0;
}

// Turns an inexact aim to somebody within reach, if the player wants that help and the weapon gives it.
Aim Fighter::Assist(Aim aim, float reach, const WeaponBody* with) const {
  bool isWanted = !seat || !seat->isRealPlayer || seat->player->AutoAim;  // Robots and monsters always want it.
  if (with) isWanted = with->info.AutoAim && (isWanted || with->info.IgnoreAutoAimSetting);
  if (aim.exact || !isWanted) return aim;

  constexpr float kBeyondReach = 1;  // metres
  auto* other = Nearest(reach + kBeyondReach, with ? with->info.AutoAimType : AutoAimType::Enemy);
  bool standsInIt = other && Distance(Pos(), other->Pos()) <= 0.01f;  // There is no direction to him.
  if (!other || standsInIt) return aim;
  return {RotationTo(Pos(), other->Pos()), /*exact=*/true, other->Pos()};
}

Cast& Fighter::StartCast(const SkillInfo& skill, const Aim& wanted, WeaponBody* with) {
  EndAction(Type::Hide);  // Whoever strikes is seen again.
  Aim aim = skill.AutoAim ? Assist(wanted, skill.MaxRange, with) : wanted;
  Face(aim.rot);

  // The target lies as near and as far as the marks on the ground let the player aim.
  float size = with ? with->Scale() : self.GetFloatProp(PropType::Scale) * self.GetFloatProp(PropType::AimDistScale);
  float nearest = skill.MinAimDist * size;
  float farthest = skill.MaxAimDist * size;
  if (with) farthest *= Formula::GetControlDistScale(skill.ClassId, with->Props()).max;
  float distance = aim.target ? Distance(Pos(), *aim.target) : farthest;
  distance = std::clamp(distance, nearest, std::max(nearest, farthest));

  auto& cast = match.Add<Cast>(*this, skill, match.ground.Nearest(Pos() + Ahead(aim.rot) * distance), with);
  cast.Begin();
  self.DecreaseAnger(skill.CostAnger);
  myEnergy -= static_cast<float>(skill.CostEnegy);
  return cast;
}

void Fighter::SetOffSkill(int32_t skillId, Vector3 target, WeaponBody* with) {
  match.Add<Cast>(*this, SkillOf(skillId), target, with);
}

// Does what the attack button stands for now.
int32_t Fighter::Attack(const Aim& aim) {
  if (myCaught || (weapon && weapon->IsSpent())) {  // It throws the foe or the useless weapon that it holds.
    myHoldsAttackButton = false;
    return ThrowOrPickUp(aim);
  }
  if (weapon && weapon->Doing(Type::WeaponCover)) {  // It comes out of the weapon in which it hides.
    weapon->EndAction(Type::WeaponCover);
    return 0;
  }
  auto& skill = AttackSkill();
  if (int32_t error = CastError(skill)) return error;
  if (weapon && !weapon->IsReady()) return ErrCode::WEAPON_CANT_SKILL;
  if (weapon) weapon->AdvanceCombo();
  StartCast(skill, aim, weapon);
  return 0;
}

bool Fighter::HoldsAimedWeapon() const { return weapon && weapon->entity.As<WeaponAimEntity>() && !weapon->IsSpent(); }

// Some skills begin when the button is pressed, and go on while it is held. The others begin when it is let go.
int32_t Fighter::PressAttack(const Aim& aim) {
  if (HoldsAimedWeapon()) return 0;
  myHoldsAttackButton = AttackSkill().IsSkillDown;
  if (myHoldsAttackButton) Turn(Ahead(aim.rot));  // From now on a drag of the button turns it, and its feet don't.
  myAim = aim;
  return myHoldsAttackButton ? Attack(aim) : 0;  // If it can't yet, Step tries again.
}

// The player lets go of the attack button. `canceled`: he has dragged his finger away, so that nothing happens.
int32_t Fighter::ReleaseAttack(const Aim& aim, bool canceled) {
  if (HoldsAimedWeapon()) {  // The button only begins to aim. AimedShot fires.
    if (canceled) return ErrCode::SKILL_CANCELED;
    if (!Can(Type::Aim)) return ErrCode::ACTION_DISCARD;
    weapon->StartAiming();
    return 0;
  }
  myAim = aim;
  EndAction(Type::Turn);  // A drag of the button has turned him.

  if (myHoldsAttackButton) {
    myHoldsAttackButton = false;
    if (weapon && weapon->onAttackRelease) {
      auto release = std::exchange(weapon->onAttackRelease, nullptr);
      release(canceled ? nullptr : &aim);
    }
    return 0;
  }
  if (canceled) return ErrCode::SKILL_CANCELED;
  // Such a skill begins when the button is pressed, not now. But a spent weapon can still be thrown.
  if (AttackSkill().IsSkillDown && !(weapon && weapon->IsSpent())) return 0;
  constexpr float kRetryTime = 0.3f;  // seconds in which Step tries an attack again that came too early
  if (Attack(aim) != 0) myRetryAttackUntil = match.Now() + ToMilliseconds(kRetryTime);
  return 0;
}

int32_t Fighter::AimedShot(const Aim& aim) {
  if (!Doing(Type::Aim)) return ErrCode::NOT_IN_AIM_ACTION;
  auto& shot = SkillOf(weapon->entity.To<WeaponAimEntity>().AimInfo()->AimSkillId);
  if (!weapon->IsReady()) return ErrCode::SKILL_CD;
  if (int32_t error = CastError(shot)) return error;
  StartCast(shot, aim, weapon);
  return 0;
}

int32_t Fighter::UseSkill(int32_t slot, const Aim& aim) {
  int32_t id = SkillIn(slot);
  if (id <= 0) return ErrCode::CHARACTER_SKILL_NOT_EXISTS;
  if (int32_t error = CastError(SkillOf(id))) return error;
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

  if (!weapon->caught.empty()) {  // A net throws what is in it first.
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

// Takes up the nearest weapon on the ground, or else a foe.
int32_t Fighter::PickUp() {
  constexpr float kArmLength = 0.6f;
  WeaponBody* nearest = nullptr;
  float within = info.PickRange * Formula::PICK_RANGE_SCALE(self.PropDict) + kArmLength;
  for (auto* arm : match.All<WeaponBody>()) {
    float gap = Distance(Pos(), arm->Pos());
    if (!arm->CanBeTakenBy(*this) || gap >= within) continue;
    nearest = arm;
    within = gap;
  }
  if (!nearest || !info.CanPickWeapon) return PickUpFoe();
  ShowAction(New<PickActionEntity>());
  nearest->GiveTo(*this, /*picked=*/true);
  return 0;
}

// Catches the nearest foe. The error code speaks of weapons, as the player's button is for both.
int32_t Fighter::PickUpFoe() {
  auto* other = info.CanPickCharacter && !match.peace
                    ? NearestFoe(info.CatchCharacterRange * Formula::CATCH_RANGE_SCALE(self.PropDict))
                    : nullptr;
  return other ? CatchByHand(*other) : ErrCode::NO_PICKABLE_WEAPON;
}

int32_t Fighter::CatchByHand(Fighter& other) {
  constexpr int32_t kCatchEnergy = 3000;
  if (myEnergy < kCatchEnergy) return ErrCode::ENEGY_NOT_ENOUGH;
  bool hasCaughtBefore = myCatchTime > 0;
  if (hasCaughtBefore && match.SecondsSince(myCatchTime) < Formula::CATCH_CD(self.PropDict)) return ErrCode::SKILL_CD;
  if (int32_t error = Catch(other)) return error;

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
  auto* fromHand = weapon;
  auto* fromBack = spareWeapon;
  if (fromBack) fromBack->LeaveOwner();
  if (fromHand) fromHand->Stow(*this);
  if (fromBack) fromBack->GiveTo(*this, /*picked=*/false);
  return 0;
}

int32_t Fighter::PickSpare(WeaponBody& arm) {
  if (!arm.CanBeTakenBy(*this) || arm.IsBall()) return ErrCode::WEAPON_CANT_PICK;
  if (!info.CanSpareWeapon) return ErrCode::CHARACTER_CANNOT_SPARE_WEAPON;
  if (!Can(Type::Pick)) return ErrCode::ACTION_DISCARD;
  arm.Stow(*this);
  return 0;
}

// ---- catching a foe and throwing him

int32_t Fighter::Catch(Fighter& other, WeaponBody* net) {
  if (!other.Alive() || !other.info.CanBePicked || !other.CanBeMoved() || other.Evades() || myCaught)
    return ErrCode::CHARACTER_CANNOT_BE_PICKED;
  constexpr float kHoldTime = 1.6f;
  float holdTime = Formula::GetTime(PropsOf(*this, net), net ? Type::WeaponCatchCharacter : Type::CatchCharacter,
                                    kHoldTime, /*stunWeakFactor=*/1);
  float actionTime = holdTime + 1;  // It is never reached: the foe is thrown before.

  // One action runs on the holder, which is the net or this fighter, and one on whom it holds. Each ends the other.
  Body& holder = net ? static_cast<Body&>(*net) : *this;
  auto& hold =
      net ? net->StartAction<WeaponCatchActionEntity>([&](auto& it) { it.CatchedEntityId = other.Id(); }, actionTime)
          : StartAction<CatchCharacterActionEntity>([&](auto& it) { it.CatchedCharacterId = other.Id(); }, actionTime);
  int32_t holding = hold.Cookie();
  hold.onStep = [this, holdTime](float seconds) {
    if (seconds < holdTime) return kGoesOn;
    ThrowCaught(Rot());
    return kDone;
  };
  hold.onEnd = [this, &other](bool) {
    myCaught = nullptr;
    myCatchTime = match.Now();  // From now on the next catch has to cool down.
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
    return kGoesOn;
  };
  held.onEnd = [&holder, holding](bool) { holder.EndAction(holding); };
  match.mode->FighterAttacked(other);  // A grip counts as an attack, too.
  return 0;
}

// Whoever is thrown is hurt where he lands, and so are his own friends there.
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
    it.Length = Distance(Pos(), match.ground.Reach(Pos(), Pos() + Ahead(rot) * length));  // up to a wall
  });
  other.Place(Pos());
  auto& fly = other.StartAction(flight);
  other.MoveAlongPath(fly, [flight](float seconds) { return PoseAt(*flight, seconds); });
  fly.onEnd = [this, &other, from = Pos()](bool broken) {
    if (broken) return;
    Blow landing{*this, SkillOf(info.ThrowCharacterSkillId), info.ThrowCharacterHitIndex, from};
    Strike(landing, other.Pos(), other.Rot());
  };
}

// ---- what happens to it

bool Fighter::CanBeMoved() const {
  for (auto type : {Type::SuperArmor, Type::Catched, Type::CoveredByBubble, Type::KnockFly, Type::Ride})
    if (Doing(type)) return false;
  return true;
}

// Adds to what this attacker has done, and puts him last in the list, where the latest one stands.
void Fighter::NoteAttacker(Fighter& source, int32_t damage) {
  auto known = std::ranges::find(myAttackers, &source, &Attacker::fighter);
  Attacker attacker = known == myAttackers.end() ? Attacker{.fighter = &source, .time = 0, .damage = 0} : *known;
  if (known != myAttackers.end()) myAttackers.erase(known);
  attacker.time = match.Now();
  attacker.damage += damage;
  myAttackers.push_back(attacker);
}

void Fighter::TakeBlow(const Blow& blow) {
  if (!Alive()) return;
  auto& hit = blow.Hit();
  auto& source = blow.source;
  int32_t value = blow.DamageOrCure(self.PropDict);

  if (hit.HitType == HitType::Damage) {
    if (match.peace || Evades()) return;
    if (Doing(Type::Covered)) return weapon->TakeBlow(blow);  // The weapon in which it hides is hit in its place.
    // The shield in his hand comes first, and then that of a status.
    int32_t shieldDamage = Formula::SHIELD_DAMAGE(value, blow.Props(), hit.DamageType);
    if (hit.CanBlockByShield && weapon && weapon->TryBlock(blow.from, shieldDamage)) return;
    value = std::min(ReduceByShield(value, hit.DamageType, blow.Props()), self.Hp());
    AnnounceHit(blow, value);
    self.SetHp(self.Hp() - value, hit.ChangeHpType, /*toExp=*/false);

    if (value > 0 && blow.skill.AddDamageAnger)
      self.AddAnger(Formula::GetDamageAnger(value, self.PropDict), /*fireAddAnger=*/true);
    if (IsFoeOf(source)) {
      if (source.seat) source.seat->damageDealt += value;
      if (blow.skill.AddAttackAnger)
        source.self.AddAnger(Formula::GetAttackAnger(value, self.PropDict, source.self.PropDict),
                             /*fireAddAnger=*/true);
    }
    NoteAttacker(source, value);
    if (!Alive()) return Die(&blow);
    match.mode->FighterAttacked(*this);
  } else {
    AnnounceHit(blow, value);
    self.SetHp(self.Hp() + value, hit.ChangeHpType, /*toExp=*/false);
  }

  // Each status comes with its chance, in fixed point; without one it always comes.
  for (size_t i = 0; i < hit.StatusList.size(); ++i) {
    bool comes = i >= hit.StatusRateList.size() || match.Chance(Formula::Int2Float(hit.StatusRateList[i]));
    if (comes) ApplyAction(hit.StatusList[i], source, blow.from, blow.weapon);
  }
}

void Fighter::Hurt(int32_t damage, const Hazard& by) {
  if (!Alive() || match.peace) return;
  if (by.skill) {  // a blow, as from a car. Nothing helps against gas or fire.
    if (Doing(Type::Covered)) return weapon->Hurt(damage, by);  // The weapon in which it hides is hit in its place.
    damage = by.DamageTo(self.PropDict, damage);
    damage = ReduceByShield(damage, by.skill->TriggerList[0].To<HitInfo>().DamageType, /*source=*/Empty);
  }
  damage = std::min(damage, self.Hp());
  AnnounceHit(by, damage);
  self.SetHp(self.Hp() - damage, ChangeHpType::None, /*toExp=*/false);
  self.AddAnger(Formula::GetDamageAnger(damage, self.PropDict), /*fireAddAnger=*/true);
  if (!Alive()) Die(/*blow=*/nullptr, by.body);
}

// Those who have a share in the fighter's fall, the killer last. It forgets them.
std::vector<Attacker> Fighter::TakeAttackers() {
  auto attackers = std::exchange(myAttackers, {});
  // It may have been healed. Then the blows have taken more than its health.
  int32_t allDamage = 0;
  for (auto& attacker : attackers) allDamage += attacker.damage;
  auto fatalDamage = static_cast<float>(std::max({1, allDamage, self.GetProp(PropType::MaxHp)}));
  for (auto& attacker : attackers) attacker.share = static_cast<float>(attacker.damage) / fatalDamage;

  constexpr float kSecondsToCount = 8;  // Blows of longer ago have no share.
  std::erase_if(attackers,
                [&](auto& it) { return match.SecondsSince(it.time) >= kSecondsToCount || it.fighter->gone; });
  return attackers;
}

// `blow` is null when something of the map has killed the fighter. `by` is that thing, if it has a body.
void Fighter::Die(const Blow* blow, const Body* by) {
  if (StartReborn(blow)) return;  // The fighter only seems to die.
  auto attackers = TakeAttackers();
  auto* killer = attackers.empty() ? nullptr : attackers.back().fighter;

  myHoldsAttackButton = false;
  myRetryAttackUntil = 0;
  const PropMap before = self.PropDict;  // The end of its statuses changes them.
  StartAction<DieActionEntity>([&](auto& it) {
    if (killer)
      it.SourceInfo.Id = killer->Id();
    else if (by)
      it.SourceInfo.Id = by->Id();
    it.UseDefTrigger = !blow || blow->Hit().UseGlobalDieEffect;
    it.UseDefAnimation = !blow || blow->Hit().UseGlobalDieAnimation;
    it.TriggerID = blow ? blow->Hit().DieEffectID : 0;
    it.IsExplosiveDie = blow && blow->Hit().ExplosiveDiePercent > 0 && match.Chance(blow->Hit().ExplosiveDiePercent);
    it.HitDir = blow ? Towards(blow->from, Pos()) : -Ahead(Rot());  // Without a blow he falls backwards.
    it.SkillClassId = blow ? blow->skill.ClassId : 0;
    it.PropDictBeforeDie = before;
  });
  if (killer && IsFoeOf(*killer))
    killer->self.AddAnger(Formula::GetKillAnger(killer->self.PropDict, before), /*fireAddAnger=*/true);
  if (!blow || blow->skill.AddDieAnger) self.AddAnger(Formula::GetDieAnger(self.PropDict), /*fireAddAnger=*/true);
  DropAll();
  EndAll(/*but=*/{Type::Die});

  if (blow && blow->weapon && blow->source.seat && seat)
    blow->source.seat->data->RecordWeaponKill(blow->weapon->ClassId());
  match.CountKill(*this, attackers);
  match.mode->FighterDied(*this, killer);
}

void Fighter::Gain(const std::function<void(PassiveBuffMsg&)>& fill) {
  auto gain = Filled<PassiveBuffMsg>(fill);
  gain->CharacterId = Id();
  match.Announce(MsgType::GAME_PASSIVE_BUFF, gain);
  self.AddPassivePropDict(gain->Props);
  self.AddHp(gain->Hp, gain->ChangeHpType, gain->HpToExp);
  self.AddAnger(gain->Anger, /*fireAddAnger=*/true);
  self.SetMoney(self.Money() + gain->Money);
  if (gain->Exp != 0) self.SetExp(self.Exp + gain->Exp);
  self.AddLevel(gain->Level);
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
    arm->GiveTo(*this, /*picked=*/false);
  else
    dynamic_cast<Pickup&>(thing).GiveTo(*this);
}

void Fighter::DropAll() {
  for (auto* arm : {weapon, spareWeapon})
    if (arm) arm->Drop(match.RandomPositionNear(Pos(), /*radius=*/1));
  for (auto* thing : std::vector(carried)) thing->Drop(match.RandomPositionNear(Pos(), /*radius=*/2));
}

void Fighter::Relive(const Pose& pose) {
  if (gone || Alive()) return;
  EndSilently(Type::Die);  // Clients end it themselves when they hear that he is back.
  Place(pose.pos);
  Face(pose.rot);
  self.SetHp(self.GetProp(PropType::MaxHp));
  match.Announce<CharacterReliveMsg>(MsgType::GAME_CHARACTER_RELIVE, [&](auto& msg) {
    msg.CharacterId = Id();
    msg.Pos = Pos();
    msg.Rot = Rot();
  });

  // What the game gives to those who come back: some seconds in which they can't be hurt, money, and a weapon.
  if (match.info.ReliveInvisible > 0) AddStatus(Type::Invincible, match.info.ReliveInvisible);
  if (match.info.ReliveMoney > 0) SetMoney(self.Money() + match.info.ReliveMoney);
  if (match.info.ReliveWeapon > 0) ReceiveGear(match.info.ReliveWeapon);
}

void Fighter::Reset(const Pose& pose) {
  for (auto* thing : std::vector(carried)) match.Remove(*thing);
  EndSilently(Type::Die);  // Clients end it themselves when they hear that he is back.
  EndAll(/*but=*/{Type::ArmWeapon, Type::SpareWeapon, Type::Offline});  // He keeps his weapons.
  Place(pose.pos);
  Face(pose.rot);
  self.SetHp(self.GetProp(PropType::MaxHp));
  myEnergy = static_cast<float>(self.GetProp(PropType::MaxEnegy));
  myHoldsAttackButton = false;
  myRetryAttackUntil = 0;
  myAttackers.clear();
}

}  // namespace sim
