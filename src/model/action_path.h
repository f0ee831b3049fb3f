#pragma once
// Where moving actions have their objects, from nothing but the record and the seconds since its start.
// What an action leaves to its object, as a push leaves the rotation, has its default in the pose.
//
// An action that homes in on something turns its own copy of the record to it first:
//   record.Rot = RotationTo(record.StartPos, target);

#include "model/track.h"

struct AnimationGlobalMoveActionEntity;
struct AnimationMoveActionEntity;
struct AttractedActionEntity;
struct BubbleFlyActionEntity;
struct BubbleScaleActionEntity;
struct CharacterPartFlyActionEntity;
struct DriftingActionEntity;
struct FallActionEntity;
struct FireballChargeActionEntity;
struct ItemMoveActionEntity;
struct ItemTrackActionEntity;
struct KnockBackActionEntity;
struct LinearFlyActionEntity;
struct MoveToTargetActionEntity;
struct NavMoveActionEntity;
struct OwnerMoveByWeaponPartActionEntity;
struct SkillMoveActionEntity;
struct SkillTransferActionEntity;
struct TrackMoveActionEntity;
struct WeaponFlyActionEntity;
struct WeaponPartBackActionEntity;
struct WeaponPartFlyActionEntity;

struct PathPose : Pose {
  bool over = false;  // The end of the path is reached. One without length or speed is over at once.
};

Quaternion RotationTo(Vector3 from, Vector3 to);  // heights don't count

// ---- characters; `from` is where the object stood when the action started
PathPose PoseAt(const KnockBackActionEntity& record, float time);
PathPose PoseAt(const LinearFlyActionEntity& record, float time);
PathPose PoseAt(const SkillMoveActionEntity& record, float time, const Pose& from);
PathPose PoseAt(const TrackMoveActionEntity& record, float time);  // never over
PathPose PoseAt(const MoveToTargetActionEntity& record, float time, Vector3 target);
PathPose PoseAt(const OwnerMoveByWeaponPartActionEntity& record, float time);  // since the end of its delay
PathPose PoseAt(const AnimationMoveActionEntity& record, float time, const Pose& from);
PathPose PoseAt(const AnimationGlobalMoveActionEntity& record, float time);
PathPose PoseAt(const FallActionEntity& record, float time);
PathPose PoseAt(const DriftingActionEntity& record, float time);
PathPose PoseAt(const SkillTransferActionEntity& record, float time);
// Where a walk is on its path.
struct PathLeg {
  int32_t index;  // of the last point that it has reached
  Vector3 pos;
};
PathLeg LegAt(const NavMoveActionEntity& record, float time);
// How fast something is pulled towards the centre, in world units per second. The larger the centre, the farther it
// reaches.
float PullSpeed(const AttractedActionEntity& record, float distance, float centerScale);

// ---- weapons and what flies off them; `height` is that of the start above the ground
PathPose PoseAt(const WeaponFlyActionEntity& record, float time, float height);
PathPose PoseAt(const WeaponPartFlyActionEntity& record, float time);
PathPose PoseAt(const CharacterPartFlyActionEntity& record, float time);
PathPose PoseAt(const WeaponPartBackActionEntity& record, float time, Vector3 weapon);  // since the end of its delay

PathPose PartStayPose(Vector3 weapon, Vector3 character);  // of a part that floats over a character and cures him

// ---- items, bubbles and fireballs; `owner` is the character they stay with
PathPose PoseAt(const ItemMoveActionEntity& record, float time, Vector3 target);
PathPose PoseAt(const ItemTrackActionEntity& record, float time);
PathPose PoseAt(const BubbleFlyActionEntity& record, float time);
PathPose PoseAt(const BubbleScaleActionEntity& record, float time, const Pose& owner);
PathPose PoseAt(const FireballChargeActionEntity& record, float time, const Pose& owner);
