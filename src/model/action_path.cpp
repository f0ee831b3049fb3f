#include "model/action_path.h"

#include <cmath>

#include "core/math_utils.h"
#include "model/character_actions.h"
#include "model/formula.h"
#include "model/item_actions.h"
#include "model/object_actions.h"
#include "model/status_actions.h"
#include "model/weapon_actions.h"
#include "protocol/const.h"

namespace {

constexpr float kNoLength = 0.00001f;  // lengths up to this count as 0
constexpr Vector3 kForward = {0, 0, 1};

PathPose MakePose(Vector3 pos, Quaternion rot = Quaternion::Identity(), bool over = false) {
  return {{pos, rot, {1, 1, 1}}, over};
}

struct StraightPath {
  Vector3 dir = kForward;
  float length = 0;
  StraightPath(Vector3 from, Vector3 to) : length((to - from).Length()) {
    if (length >= kNoLength) dir = (to - from) * (1 / length);
  }
  Vector3 OffsetAfter(float distance) const { return dir * MathUtils::Clamp(0.f, length, distance); }
};
Vector3 WithoutHeight(Vector3 v) { return {v.x, 0, v.z}; }

// The pose on a recorded track that is turned and scaled into the scene.
PathPose PoseOnTrack(const AnimationData& track, float time, Vector3 start, Quaternion rot, float scale,
                     bool scaleHeight = true) {
  Pose pose = track.Sample(time);
  Vector3 pos = pose.pos * scale;
  if (!scaleHeight) pos.y = pose.pos.y;
  return MakePose(start + rot * pos, rot * pose.rot, time >= track.GetTotalTime());
}
Ptr<const AnimationData> FindTrack(const Text& name) {
  return name.empty() ? nullptr : AnimationManager::GetAnimationData(name);
}

// Recorded flights are made for a distance of so many world units.
constexpr float kTrackLength = Const::STANDARD_TRACK_LENGTH;

// The pose of something that flies straight ahead, or on a track that is stretched to the length of its flight.
template <class Record>
PathPose FlightPose(const Record& record, float speed, float time) {
  if (record.MaxLength < kNoLength) return MakePose(record.StartPos, record.Rot, /*over=*/true);
  float distance = speed * time;
  float scale = record.MaxLength / kTrackLength;
  if (auto track = FindTrack(record.TrackName))
    // These tracks are recorded at a speed of one world unit a second.
    return PoseOnTrack(*track, distance / scale, record.StartPos, record.Rot, scale);
  return MakePose(record.StartPos + record.Rot * kForward * std::min(distance, record.MaxLength), record.Rot,
                  distance >= record.MaxLength);
}

// Something held at `offset` from its owner. `size` scales the thing with its offset, `factor` only the thing.
PathPose PoseOnOwner(const Pose& owner, Vector3 offset, float size, float factor, bool over) {
  float scale = size * factor;
  return {{owner.pos + owner.rot * offset * size, owner.rot, {scale, scale, scale}}, over};
}

}  // namespace

Quaternion RotationTo(Vector3 from, Vector3 to) { return Quaternion::LookRotation(WithoutHeight(to - from)); }

// ---- characters

// The object goes at an even speed first. A record with an AccelerateLength then lets it brake, so that it rests at the
// end. That value only says that it brakes: it does so over all of the way that is left.
PathPose PoseAt(const KnockBackActionEntity& record, float time) {
  float speed = record.Speed;
  float evenLength = 0;  // of the part at an even speed
  if (record.Length > kNoLength) {
    // Servers send a Dir of length 1. With any other, its length counts twice: it changes length and speed here, and it
    // stretches the whole way below. Clients have always moved the object like that.
    evenLength = (record.Dir * record.Length).Length();
    speed = evenLength / record.Length * record.Speed;
  }
  if (record.MaxLength < kNoLength || speed <= 0) return MakePose(record.Pos, Quaternion::Identity(), /*over=*/true);

  float distance = speed * time;
  float brakingLength = record.MaxLength - evenLength;
  bool brakes = record.AccelerateLength > kNoLength && brakingLength > kNoLength;
  bool rests = false;
  if (brakes && distance >= evenLength) {
    float acceleration = -speed * speed / (2 * brakingLength);
    float t = time - evenLength / speed;  // seconds since it began to brake
    rests = speed + acceleration * t <= 0;
    distance = rests ? record.MaxLength : evenLength + speed * t + 0.5f * acceleration * t * t;
  }
  return MakePose(record.Pos + record.Dir * std::min(distance, record.MaxLength), Quaternion::Identity(),
                  /*over=*/rests || distance >= record.MaxLength);
}

PathPose PoseAt(const LinearFlyActionEntity& record, float time) {
  if (record.Length < kNoLength || record.Speed <= 0) return MakePose(record.Pos, record.Rot, /*over=*/true);
  float distance = record.Speed * time;
  if (auto track = FindTrack(record.TrackAnim)) {
    // These tracks last one second, which is stretched to the time of the flight. Only their places count: the
    // character looks ahead all the time.
    PathPose pose = PoseOnTrack(*track, distance / record.Length, record.Pos, record.Rot, record.Length / kTrackLength);
    return MakePose(pose.pos, record.Rot, pose.over);
  }
  return MakePose(record.Pos + record.Rot * kForward * std::min(distance, record.Length),
                  record.Rot * Quaternion::Euler(0, record.RotSpeed * time, 0), distance >= record.Length);
}

// How many seconds a move over that length takes. One that would turn back before its end is over where it stands
// still.
static float MoveDuration(float length, float speed, float acceleration) {
  if (std::abs(acceleration) < kNoLength) return speed > 0 ? length / speed : 0;
  float speedAtEndSquared = speed * speed + 2 * acceleration * length;
  return ((speedAtEndSquared > 0 ? std::sqrt(speedAtEndSquared) : 0) - speed) / acceleration;
}

// A skill moves its character to a place, or by an offset from where he began (`Local`). With `NavMove` he stays on the
// ground and begins at the server's StartPos, otherwise at `from`, where he stood on this device. With `LocalDir` the
// direction is meant as seen by the character.
PathPose PoseAt(const SkillMoveActionEntity& record, float time, const Pose& from) {
  Vector3 start = record.NavMove ? record.StartPos : from.pos;
  Vector3 target = record.Local ? record.StartPos + record.Pos : record.Pos;
  // Only an offset on the ground may lead up or down.
  if (!record.NavMove || !record.Local) target.y = start.y;
  StraightPath path(start, target);
  if (record.LocalDir) path.dir = from.rot * path.dir;
  Quaternion look = Quaternion::LookRotation(path.dir);

  // The record gives either the time of the move or its speed.
  bool timed = record.Time > 0;
  float speed = timed ? path.length / record.Time : record.Speed;
  float acceleration = timed ? 0 : record.Acceleration;
  float duration = timed ? record.Time : MoveDuration(path.length, speed, acceleration);
  // Who is there already stays for the time that the record gives.
  if (path.length < kNoLength || duration <= 0) return MakePose(start, look, time >= record.Time);

  auto track = FindTrack(record.TrackName);
  if (track && record.TrackLength > kNoLength) {
    // These tracks last one second, which is stretched to the time of the move. They always begin at the server's
    // StartPos. `start` only counts for their length and direction.
    PathPose pose = PoseOnTrack(*track, time / duration, record.StartPos, look, path.length / record.TrackLength,
                                !record.DontScaleTrackY);
    if (timed) pose.over = time >= record.Time;  // even if the track lasts longer, or not as long
    return pose;
  }
  float t = std::min(time, duration);
  return MakePose(start + path.OffsetAfter(speed * t + 0.5f * acceleration * t * t), look, time >= duration);
}

PathPose PoseAt(const TrackMoveActionEntity& record, float time) {
  // While the object follows its track, the whole track glides over the ground to the target.
  StraightPath path(WithoutHeight(record.StartPos), WithoutHeight(record.TargetPos));
  Vector3 glide;
  if (record.MoveToTargetTime > 0) glide = path.OffsetAfter(path.length / record.MoveToTargetTime * time);
  Vector3 pos = AnimationManager::GetAnimationData(record.TrackName)->Sample(time).pos;
  return MakePose(record.StartPos + glide + record.Rot * pos + record.Offset, record.Rot);
}

PathLeg LegAt(const NavMoveActionEntity& record, float time) {
  float left = Formula::Int2Float(record.Speed) * time;  // world units still to go
  if (left <= 0) return {0, record.Path[0]};
  for (size_t i = 0; i + 1 < record.Path.size(); ++i) {
    StraightPath leg(record.Path[i], record.Path[i + 1]);
    if (left < leg.length) return {static_cast<int32_t>(i), record.Path[i] + leg.OffsetAfter(left)};
    left -= leg.length;
  }
  return {record.Path.Count() - 1, record.Path.back()};
}

PathPose PoseAt(const MoveToTargetActionEntity& record, float time, Vector3 target) {
  StraightPath path(record.StartPos, target);
  return MakePose(record.StartPos + path.OffsetAfter(record.MoveSpeed * time), Quaternion::LookRotation(path.dir));
}

PathPose PoseAt(const OwnerMoveByWeaponPartActionEntity& record, float time) {
  PathPose pose = FlightPose(record, record.MoveSpeed, time);
  // The owner arrives after the way's length, even if his track lasts longer.
  pose.over = record.MoveSpeed <= 0 || record.MoveSpeed * time >= record.MaxLength;
  return pose;
}

// The track's own way, from its start to its end, is turned and stretched to lead to the target.
PathPose PoseAt(const AnimationMoveActionEntity& record, float time, const Pose& from) {
  auto track = AnimationManager::GetAnimationData(record.AnimationTrackName);
  Vector3 start = record.NavMove ? record.StartPos : from.pos;
  Vector3 first = record.UseStandardStartPos ? Vector3() : track->Sample(0).pos;
  Vector3 last = record.UseStandardEndPos ? Const::STANDARD_TRACK_END_POS : track->Sample(track->GetTotalTime()).pos;
  float length = (last - first).Length();
  float trackTime = time * record.Speed;
  Pose pose = track->Sample(trackTime);
  if (length < kNoLength || record.Speed <= 0) return MakePose(record.Pos, pose.rot, /*over=*/true);
  Quaternion turn = Quaternion::FromToRotation(last - first, record.Pos - start);
  float scale = (record.Pos - start).Length() / length;
  return MakePose(start + turn * ((pose.pos - first) * scale), turn * pose.rot, trackTime >= track->GetTotalTime());
}

// This track was recorded in the scene itself, so its places are used as they are.
PathPose PoseAt(const AnimationGlobalMoveActionEntity& record, float time) {
  auto track = AnimationManager::GetAnimationData(record.AnimationTrackName);
  float trackTime = time * record.Speed;
  if (record.Loop)  // `totalTime` only counts for tracks that are stretched.
    return {track->Sample(trackTime, TrackSampleType::Loop, /*totalTime=*/0), /*over=*/false};
  return {track->Sample(trackTime), trackTime >= track->GetTotalTime()};
}

// `Speed` is the drift to the side, `StartSpd` the speed downwards.
PathPose PoseAt(const FallActionEntity& record, float time) {
  constexpr float kDriftTime = 2;  // seconds in which the drift slows down to rest
  float t = std::min(time, kDriftTime);
  Vector3 pos = record.StartPos + record.Speed * (t * (kDriftTime - 0.5f * t) / kDriftTime);
  pos.y -= record.StartSpd * time + 0.5f * record.Grivaty * time * time;
  return MakePose(pos, record.StartRot * Quaternion::Euler(record.RotSpeed * time));
}

// The object drifts on at an even speed until the server ends it.
PathPose PoseAt(const DriftingActionEntity& record, float time) {
  if (record.Speed <= 0) return MakePose(record.StartPos, record.StartRot);
  return MakePose(record.StartPos + record.PosOffset + record.Dir * (record.Speed * time), record.StartRot);
}

// The object starts at rest and gets faster and faster.
PathPose PoseAt(const SkillTransferActionEntity& record, float time) {
  Vector3 start = record.BeginPos + record.StartOffset;
  if (record.MoveTime <= 0) return MakePose(start, record.Rot, /*over=*/true);
  StraightPath path(start, record.Pos + record.TargetOffset);
  float part = std::max(0.f, time - record.MoveDelay) / record.MoveTime;
  return MakePose(start + path.OffsetAfter(path.length * part * part), record.Rot, part >= 1);
}

// The pull is strongest in the centre, and falls off exponentially with the distance from it.
float PullSpeed(const AttractedActionEntity& record, float distance, float centerScale) {
  // Centres above the normal size reach farther by the square of their size.
  float reach = centerScale * record.MaxLength * std::max(1.f, centerScale);
  return reach < kNoLength ? 0 : std::max(0.f, record.MaxSpeed * std::exp(-record.ExpRatio * distance / reach));
}

// ---- weapons and what flies off them

// The pose of a weapon that flies straight ahead. Behind its distance (`Dist`) it may fly on for a `BrakingDist`, in
// which it slows down to a share of its speed (`BrakingSpeedRate`) and sinks to the ground.
static PathPose StraightWeaponPose(const WeaponFlyActionEntity& record, float time, float height) {
  float distance = record.Speed * time;
  float length = record.Dist;
  float sunk = 0;  // the share of its height that it has lost by now
  bool over = distance >= length;
  if (over && record.BrakingDist > kNoLength) {
    length += record.BrakingDist;
    float t = time - record.Dist / record.Speed;  // seconds since it began to brake
    float rate = record.BrakingSpeedRate;
    float acceleration = record.Speed * record.Speed * (rate * rate - 1) / (2 * record.BrakingDist);
    distance = record.Dist + record.Speed * t + 0.5f * acceleration * t * t;

    // It sinks as it loses speed, or with the distance if it keeps its speed.
    float speedToLose = record.Speed - rate * record.Speed;
    float lostSpeed = -t * acceleration;
    sunk = speedToLose < kNoLength ? (distance - record.Dist) / record.BrakingDist : lostSpeed / speedToLose;
    over = distance >= length || (speedToLose > 0 && lostSpeed >= speedToLose);
  }
  Vector3 pos = record.StartPos + record.Rot * kForward * (over ? length : distance);
  pos.y -= height * std::min(sunk, 1.f);
  return MakePose(pos, record.Rot, over);
}

PathPose PoseAt(const WeaponFlyActionEntity& record, float time, float height) {
  PathPose pose;
  auto track = FindTrack(record.TrackName);
  if (record.Speed <= 0 || (track && (record.Dist < kNoLength || record.TrackLength < kNoLength))) {
    pose = MakePose(record.StartPos, record.Rot, /*over=*/true);
  } else if (track) {
    // A track that doesn't run in its own time lasts one second, which is stretched to the time of the flight.
    float trackTime = record.UseTrackTime ? time : time * record.Speed / record.Dist;
    pose = PoseOnTrack(*track, trackTime, record.StartPos, record.Rot, record.Dist / record.TrackLength,
                       record.TrackScaleAxisY);
  } else {
    pose = StraightWeaponPose(record, time, height);
  }
  pose.rot = pose.rot * Quaternion::Euler(record.RotSpeed * time) * record.StartRot;
  return pose;
}

PathPose PoseAt(const WeaponPartFlyActionEntity& record, float time) { return FlightPose(record, record.Speed, time); }
PathPose PoseAt(const CharacterPartFlyActionEntity& record, float time) {
  return FlightPose(record, record.Speed, time);
}

PathPose PoseAt(const WeaponPartBackActionEntity& record, float time, Vector3 weapon) {
  StraightPath path(record.StartPos, weapon);
  // The part flies backwards: its front points away from the weapon.
  PathPose pose =
      MakePose(record.StartPos + path.OffsetAfter(record.Speed * time), Quaternion::LookRotation(-path.dir));
  if (auto track = FindTrack(record.TrackName)) {
    float scale = path.length < kNoLength ? 1 : path.length / kTrackLength;
    // The track ends at its own origin, which is laid on the weapon.
    pose.pos = PoseOnTrack(*track, record.Speed * time / scale, weapon, pose.rot, scale).pos;
  }
  pose.over = (pose.pos - weapon).LengthSquared() < kNoLength;
  return pose;
}

PathPose PartStayPose(Vector3 weapon, Vector3 character) {
  return MakePose({character.x, weapon.y, character.z}, RotationTo(weapon, character));
}

// ---- items, bubbles and fireballs

// The direction in which something moves on its track. Behind the track's end it is that of the last step.
static Vector3 DirectionOnTrack(const AnimationData& track, float trackTime) {
  constexpr float kStep = 0.01f;  // seconds
  Vector3 pos = track.Sample(trackTime).pos;
  Vector3 ahead = track.Sample(trackTime + kStep).pos - pos;
  return ahead == Vector3() ? pos - track.Sample(track.GetTotalTime() - kStep).pos : ahead;
}

PathPose PoseAt(const ItemMoveActionEntity& record, float time, Vector3 target) {
  StraightPath path(record.StartPos, target);
  auto track = FindTrack(record.TrackName);
  PathPose pose = MakePose(record.StartPos + path.OffsetAfter(record.Speed * time), record.StartRot);
  if (path.length < kNoLength) {
    pose.pos = target;
  } else if (track) {
    Quaternion look = Quaternion::LookRotation(path.dir);
    float scale = path.length / kTrackLength;
    float trackTime = record.Speed * time / path.length;  // These tracks last one second.
    pose = PoseOnTrack(*track, trackTime, record.StartPos, look, scale);
    pose.scale = track->Sample(trackTime).scale;  // PoseOnTrack leaves it out.
    if (record.UseFlyDir) pose.rot = Quaternion::LookRotation(look * DirectionOnTrack(*track, trackTime));
  }
  pose.scale = pose.scale * record.StartScale;
  pose.over = (pose.pos - target).LengthSquared() < 0.001f;
  return pose;
}

// The item plays its track where it stands, for TrackTime seconds. SampleType tells whether the track is repeated for
// so long, or stretched to that time.
PathPose PoseAt(const ItemTrackActionEntity& record, float time) {
  PathPose pose = MakePose(record.StartPos, record.StartRot);
  if (auto track = FindTrack(record.TrackName)) {
    Pose sample = track->Sample(time, record.SampleType, record.TrackTime);
    pose.pos += record.StartRot * sample.pos;
    pose.rot = record.StartRot * sample.rot;
    pose.scale = sample.scale;
  }
  pose.scale = pose.scale * record.StartScale;
  pose.over = time >= record.TrackTime;
  return pose;
}

// The bubble changes its speed for AccelerateTime, and then keeps it.
PathPose PoseAt(const BubbleFlyActionEntity& record, float time) {
  float t = std::min(time, record.AccelerateTime);
  float distance =
      record.Speed * t + 0.5f * record.Acceleration * t * t + (time - t) * (record.Speed + record.Acceleration * t);
  return MakePose(record.StartPos + record.Rot * kForward * std::min(distance, record.Dist), record.Rot,
                  distance >= record.Dist);
}
// The bubble stays on its owner, and grows or shrinks. FromScale and ToScale are factors on its usual size, StartScale.
PathPose PoseAt(const BubbleScaleActionEntity& record, float time, const Pose& owner) {
  float part = record.Time > 0 ? std::min(time / record.Time, 1.f) : 1;
  return PoseOnOwner(owner, record.Offset, record.StartScale,
                     record.FromScale + (record.ToScale - record.FromScale) * part, part >= 1);
}
PathPose PoseAt(const FireballChargeActionEntity& record, float time, const Pose& owner) {
  return PoseOnOwner(owner, record.Offset, record.StartScale,
                     std::min(record.MaxScale, 1 + time * record.ScalePerSecond), /*over=*/false);
}
