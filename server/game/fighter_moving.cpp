// The part of Fighter for how it gets from place to place: by itself, on a mount, or carried by others. What a client
// asks for returns an error code, 0 when it has been done. A cookie is the number of one running action, by which it is
// found and ended.

#include "model/action_path.h"
#include "model/character_actions.h"
#include "model/formula.h"
#include "model/object_actions.h"
#include "model/status_actions.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "server/game/content_ids.h"
#include "server/game/fighter.h"
#include "server/game/hero_growth.h"
#include "server/game/mode.h"

namespace sim {

using Type = MyActionType;

// ---- moving

float Fighter::Speed() const { return Formula::Int2Float(self.GetSpeed()); }

// Turns the fighter to where he walks. While he strikes, he keeps facing his aim.
void Fighter::Look(Vector3 dir) {
  if (Can(Type::Turn) && !Doing(Type::Turn) && !Doing(Type::MovableSkill) && dir != Vector3()) Face(Facing(dir));
}

// `claimed` is where the player's own client shows the fighter. Step lets myAllowedDistance grow with time.
bool Fighter::AcceptPosition(Vector3 claimed) {
  constexpr float kMostBesideGround = 0.5f;  // metres
  constexpr float kLeastToSearch = 1;        // metres; shorter ways are measured straight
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

// The player may let go of the stick before his client hears of this. It then still claims the old place, which must
// not take him back there: all others would see him where his own client doesn't.
void Fighter::AnnouncePose() {
  Body::AnnouncePose();
  myAllowedDistance = 0;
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
// the rest of it, which wears off. In the record Speed, Acc and Dec are in fixed point, and StartSpd and NSpd in metres
// a second.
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
  // Whoever stands slides nowhere. His slide only tells the other clients where he is.
  Vector3 velocity = walks ? Limited(stop.NVec, Speed()) : Vector3();
  EndAction(Type::Move, Filled<MoveActionEndInfo>([&](auto& end) {
              end.UserStop = true;  // The player's own client has stopped the fighter already.
              end.Pos = Pos();
              end.Rot = Rot();
            }));
  EndAction(Type::Slide);
  if (!canSlide) return 0;

  // A fighter who stands needs this, too: only by its StartPos do the other clients hear where he is now.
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
    return velocity.Length() < kStands ? kDone : kGoesOn;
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
  Face(myAim.rot);  // Only clients show how he turns bit by bit.
  return 0;
}

// The player lets go of what turned the fighter. A spin that belongs to a strike is a turn, too, but goes on.
void Fighter::StopTurn() {
  if (auto* turn = Doing(Type::Turn); turn && turn->record.As<TurnActionEntity>()) EndAction(turn->Cookie());
}

Vector3 Fighter::BesideCastle(Vector3 place) const {
  auto* castle = seat ? nullptr : match.mode->Castle();
  if (!castle) return place;
  float room = castle->info.BodyRange + info.BodyRange;
  float distance = Distance(place, castle->Pos());
  if (distance >= room) return place;
  bool isMiddle = distance < 0.1f;  // It is sent to the castle itself, and stops on its own side.
  Vector3 outwards = Towards(castle->Pos(), isMiddle ? Pos() : place);
  return match.ground.Nearest(castle->Pos() + outwards * room);
}

// The shortest way. Where a monster's way leads past the castle, it leaves room for the whole body.
List<Vector3> Fighter::PathTo(Vector3 place) const {
  auto path = match.ground.Path(Pos(), place);
  auto* castle = match.mode->Castle();
  if (seat || !castle || path.empty()) return path;

  List<Vector3> withRoom = {path[0]};
  for (size_t i = 1; i < path.size(); ++i) {
    Vector3 leg = Flat(path[i] - path[i - 1]);
    // The share of the leg after which it comes nearest to the castle.
    float share = Vector3::Dot(castle->Pos() - path[i - 1], leg) / leg.LengthSquared();
    if (share > 0 && share < 1) withRoom.push_back(BesideCastle(path[i - 1] + leg * share));
    withRoom.push_back(BesideCastle(path[i]));
  }
  return withRoom;
}

bool Fighter::GoTo(Vector3 place, float pace) {
  constexpr float kSamePlace = 0.5f;  // metres between two places for which the way isn't planned anew
  constexpr float kIsThere = 0.1f;    // metres
  if (mount) return Drives() && mount->GoTo(place, pace);
  if (!Can(Type::NavMove) || self.GetProp(PropType::Speed) <= 0) return false;

  // The fighter may be on its way there already.
  place = BesideCastle(place);
  auto speed = static_cast<int32_t>(static_cast<float>(self.GetSpeed()) * pace);
  if (auto* walking = Doing(Type::NavMove)) {
    auto& walk = walking->record.To<NavMoveActionEntity>();
    if (walk.Speed == speed && Distance(walk.Path.back(), place) < kSamePlace) return true;
  }

  auto path = PathTo(place);
  if (path.size() < 2 || Distance(path.back(), Pos()) < kIsThere) {
    StopAtOnce();
    return false;
  }
  WalkAlong(path, speed);
  return true;
}

Vector3 Fighter::Destination() const {
  auto* walking = Doing(Type::NavMove);
  return walking ? walking->record.To<NavMoveActionEntity>().Path.back() : Pos();
}

// `speed` is in fixed point, in metres a second.
void Fighter::WalkAlong(const List<Vector3>& path, int32_t speed) {
  auto walk = Filled<NavMoveActionEntity>([&](auto& it) {
    it.Path = path;
    it.Speed = speed;
  });
  StartAction(walk).onStep = [this, walk](float seconds) {
    auto leg = LegAt(*walk, seconds);
    Look(leg.pos - Pos());
    Place(leg.pos);
    bool isAtLastCorner = leg.index + 1 >= walk->Path.Count();
    return isAtLastCorner ? kDone : kGoesOn;
  };
}

void Fighter::Halt() {
  constexpr float kNotice = 0.15f;  // seconds until the clients know
  auto& mover = Mover();
  auto* walking = mover.Doing(Type::NavMove);
  if (!walking || !mover.Can(Type::NavMove)) return StopAtOnce();  // Whoever is falling takes no more steps.

  // The clients show the way as far as it leads by now. If it ended here, they would hear of that too late, and he
  // would be seen farther on until he walks again.
  auto& walk = walking->record.To<NavMoveActionEntity>();
  float seconds = match.SecondsSince(walk.RelativeStartTime);
  auto here = LegAt(walk, seconds);
  auto end = LegAt(walk, seconds + kNotice);
  bool isNearlyThere = Distance(end.pos, walk.Path.back()) < 0.01f;
  if (isNearlyThere) return;
  List<Vector3> path = {here.pos};
  for (int32_t corner = here.index + 1; corner <= end.index; ++corner)
    path.push_back(walk.Path[static_cast<size_t>(corner)]);
  path.push_back(end.pos);
  mover.WalkAlong(path, walk.Speed);
}

void Fighter::StopAtOnce() {
  auto& mover = Mover();           // the mount, if he steers one
  mover.EndAction(Type::NavMove);  // a walk by GoTo
  // A walk by the stick. `UserStop` stays false, so the player's own client also stops him, and turns him to `Rot`.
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

// Foes never share a mount.
bool Fighter::IsTakenByFoe(const Fighter& otherMount) const {
  return std::ranges::any_of(match.fighters, [&](auto* it) { return it->mount == &otherMount && it->IsFoeOf(*this); });
}

// The action of a mount that somebody rides. All its riders share it: it holds their ids by seat.
static Ref<BeenRideActionEntity> NewSeatsOf(const Fighter& mount) {
  auto& settings = mount.info.RideInfo;
  return Filled<BeenRideActionEntity>([&](auto& it) {
    it.RiderIds.resize(static_cast<size_t>(settings.SeatCount));
    it.RideActionCookies.resize(it.RiderIds.size());
    it.ScaleByRider = settings.ScaleByRider;
  });
}

// The mount gets its first rider. When its action ends, all riders get off.
static void StartBeingRidden(Fighter& mount, const Ref<BeenRideActionEntity>& seats, Fighter& rider) {
  seats->BeenRideStatusCookie = MarkPartner(mount, rider, mount.info.RideInfo.BeenRideStatusId);
  mount.StartAction(seats).onEnd = [&mount, seats](bool) {
    mount.EndAction(seats->BeenRideStatusCookie, /*broken=*/false);
    for (int32_t id : List(seats->RiderIds))  // A copy: whoever gets off is taken from the list.
      if (auto* rider = mount.match.Find(id)) rider->EndAction(Type::Ride, rider->EndInfoHere());
  };
}

int32_t Fighter::Ride(Fighter& other, int32_t seatIndex, float seconds) {
  auto& settings = other.info.RideInfo;
  if (!settings.CanRide) return ErrCode::CHARACTER_CANNOT_BEEN_RIDE;
  if (seatIndex < -1 || seatIndex >= settings.SeatCount) return ErrCode::SEAT_NOT_EXIST;
  if (mount || !Can(Type::Ride)) return ErrCode::ACTION_DISCARD;
  if (IsTakenByFoe(other)) return ErrCode::CHARACTER_CANNOT_BEEN_RIDE;

  auto* beingRidden = other.Doing(Type::BeenRide);  // null while nobody rides the mount
  auto seats = beingRidden ? beingRidden->record.As<BeenRideActionEntity>() : NewSeatsOf(other);
  if (seatIndex < 0) seatIndex = FreeSeatOf(*seats);
  if (seats->RiderIds[static_cast<size_t>(seatIndex)] > 0) return ErrCode::SEAT_BUSY;

  StopAtOnce();
  if (!beingRidden) StartBeingRidden(other, seats, *this);
  int32_t riderStatus = MarkPartner(*this, other, settings.RiderStatusId);
  auto& ride = StartAction<RideActionEntity>(
      [&](auto& it) {
        it.BeenRideCharacterId = other.Id();
        it.BeenRideActionCookie = seats->Cookie;
        it.RiderStatusCookie = riderStatus;
        it.Seat = seatIndex;
      },
      // Without a time from the caller (-1) the mount's own limit counts, if it has one.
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
    if (seatIndex == 0) {  // The driver gets off.
      mount->Halt();
      mount->StopTurn();
    }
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
  StopTurn();
  myHoldsAttackButton = false;  // The buttons steer the other one from now on, so this one won't hear of the release.
  match.AnnounceTogether([&] {
    auto& obeying = other.StartAction<BeenControlActionEntity>([&](auto& it) { it.ControllerId = Id(); });
    auto obeyingRecord = obeying.record.As<BeenControlActionEntity>();
    obeyingRecord->BeenControlStatusCookie = MarkPartner(other, *this, settings.BeenControlStatusId);
    int32_t steeringStatus = MarkPartner(*this, other, settings.ControllerStatusId);
    auto& steering = StartAction<ControlActionEntity>(
        [&](auto& it) {
          it.BeenControlCharacterId = other.Id();
          it.BeenControlActionCookie = obeyingRecord->Cookie;
          it.ControllerStatusCookie = steeringStatus;
        },
        // The other one may have a limit of his own, and the shorter time counts.
        settings.ControlTime > 0 ? std::min(seconds, settings.ControlTime) : seconds);
    obeyingRecord->ControlActionCookie = steering.Cookie();
    puppet = &other;

    // Whichever ends first ends the other.
    obeying.onEnd = [this, cookie = steering.Cookie()](bool) { EndAction(cookie); };
    steering.onEnd = [this, obeyingRecord, steeringStatus](bool) {
      auto& released = *puppet;
      EndAction(steeringStatus, /*broken=*/false);
      released.EndAction(obeyingRecord->BeenControlStatusCookie, /*broken=*/false);
      released.StopAtOnce();
      puppet = nullptr;
      released.EndAction(obeyingRecord->Cookie, /*broken=*/false);
    };
  });
}

// As with Control, an action runs on each of the two, and whichever ends first ends the other.
void Fighter::Attach(Fighter& carrier, float seconds) {
  constexpr float kStepsOutBeside = 1.8f;  // metres to the carrier's right, at the end
  StopAtOnce();
  match.AnnounceTogether([&] {
    auto carryingRecord = Filled<AttachedActionEntity>([&](auto& it) {
      it.SourceInfo.Id = Id();
      it.EffectID = Ids().Carrier;
    });
    auto& carrying = carrier.StartAction(carryingRecord);
    auto& inside = StartAction<AttachActionEntity>([&](auto& it) {
      it.TargetId = carrier.Id();
      it.AttachedActionCookie = carrying.Cookie();
      it.EffectID = Ids().InCarrier;
    });
    carryingRecord->AttachActionCookie = inside.Cookie();

    inside.onStep = [this, &carrier, seconds, cookie = inside.Cookie()](float time) {
      Place(carrier.Pos());
      Face(carrier.Rot());
      if (time < seconds) return kGoesOn;
      Place(match.ground.Nearest(Pos() + carrier.Rot() * Vector3{kStepsOutBeside, 0, 0}));
      EndAction(cookie, /*broken=*/false, EndInfoHere());
      return kDone;
    };
    inside.onEnd = [&carrier, cookie = carrying.Cookie()](bool) { carrier.EndAction(cookie, /*broken=*/false); };
    carrying.onEnd = [this, cookie = inside.Cookie()](bool broken) { EndAction(cookie, broken, EndInfoHere()); };
  });
}

}  // namespace sim
