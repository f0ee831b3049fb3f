#pragma once
// The settings of heroes, monsters and vehicles, as their files in Config/Entity give them.

#include "model/entity_info.h"

ENUM(CharacterGenderType, Female, Male, Unknown)

// How others ride on a character. Lists have an entry a seat, and seat 0 steers.
struct RideInfo {
  bool CanRide = false;  // others can get on
  bool CanDrop = false;  // riders can get off by themselves
  int32_t SeatCount = 1;
  float RideTime = 0;         // seconds that a ride lasts; 0: no limit
  int32_t RiderStatusId = 0;  // status of each rider, and BeenRideStatusId of the mount
  int32_t BeenRideStatusId = 0;
  bool ScaleByRider = false;  // the mount takes the size of who steers it
  int32_t RiderEffectId = 0;  // effect on each rider
  Text myBeenRideAnimPostfix = "";
  int32_t myBeenRideWeaponIndex = 0;      // pose of the mount: the "weapon" of its animator
  List<Text> RideAnimPostfix = Empty;     // pose of each rider: what is added to the names of his animations
  List<int32_t> RideWeaponIndex = Empty;  // with it goes this "weapon" of his animator
  List<Text> RideBone;                    // of the mount, on which the rider sits at RidePos and RideRot
  List<Vector3> RidePos, RideRot;
  DESCRIBE(RideInfo, CanRide, CanDrop, SeatCount, RideTime, RiderStatusId, BeenRideStatusId, ScaleByRider,
           RiderEffectId, myBeenRideAnimPostfix, myBeenRideWeaponIndex, RideAnimPostfix, RideWeaponIndex, RideBone,
           RidePos, RideRot)
};

// How others steer a character while they stand still.
struct ControlInfo {
  bool CanControl = false;         // whether anybody can
  float ControlTime = -1;          // seconds at most; 0 or less: no limit
  int32_t ControllerStatusId = 0;  // status of who steers, and BeenControlStatusId of who is steered
  int32_t BeenControlStatusId = 0;
  int32_t ControllerEffectId = 0;  // effect on who steers, with the steered one as its target
  bool CanMultiJoystick = true;
  DESCRIBE(ControlInfo, CanControl, ControlTime, ControllerStatusId, BeenControlStatusId, ControllerEffectId,
           CanMultiJoystick)
};

// A hero, monster or vehicle. Distances are in world units, and hold for a character of size 1.
struct CharacterInfo : EntityInfo {
  bool IsPlayer = false;  // players can choose it
  bool IsNpc = false;
  bool IsVehicle = false;  // it waits for a rider
  int32_t DefSkillId = 0;  // skill of the attack button without a weapon
  int32_t CatchCharacterActionId = 0, CatchedActionId = 0;
  float CatchWeaponTime = 1, ThrowCharacterLength = 4;
  float ThrowCharacterSpeed = 6;
  float ThrowCharacterRotSpeed = 6;
  int32_t ThrowCharacterSkillId = 0, ThrowCharacterHitIndex = 0;
  int32_t PopCharacterSkillId = 0;  // skill of the attack button while the character carries another character
  Ref<PhyRectInfo> ShieldRange;
  float CatchCharacterRange = 0.2f;  // reach for catching a character
  float PickRange = 0.6f;            // reach for picking things up
  float BodyRange = 0.25f;           // body radius
  List<PropType> PropKeys;           // its properties, with their values at the same index in PropValues
  List<int32_t> PropValues;
  int32_t SkillValuation = 0;
  int32_t CoveredSpeed = -10000;  // added to Speed while he is under a cover, with what the cover's kits change in it
  int32_t WaitAppearAction = 0, AppearAction = 0;
  int32_t AngerSkillId = 0;      // skill for which he saves up anger
  int32_t NormalSkillId = 0;     // the one with a button of its own
  List<int32_t> ExtraSkillList;  // further skills
  bool CanPickWeapon = true;     // and the same for carrying characters and a second weapon
  bool CanPickCharacter = true, CanSpareWeapon = true;
  bool CanBePicked = true;  // others can catch and carry it
  bool CanAttackBtnTurn = true;
  int32_t RollPickSkill = 0;  // whose marks show when the pick button is dragged
  float MinRange = 0;
  float MaxRange = 0.3f;
  float PreAttackRange = 1.5f;
  bool RecordAnger = false;
  Ref<::PhyInfo> PhyInfo;  // shape that is struck
  Ref<::PhyInfo> PhyPickInfo, PhyWarningInfo;
  ::RideInfo RideInfo;
  ::ControlInfo ControlInfo;
  CharacterGenderType Gender{};
  int32_t InDeepWaterActionId = 0;
  RECORD(CharacterInfo, EntityInfo, IsPlayer, IsNpc, IsVehicle, DefSkillId, CatchCharacterActionId, CatchedActionId,
         CatchWeaponTime, ThrowCharacterLength, ThrowCharacterSpeed, ThrowCharacterRotSpeed, ThrowCharacterSkillId,
         ThrowCharacterHitIndex, PopCharacterSkillId, ShieldRange, CatchCharacterRange, PickRange, BodyRange, PropKeys,
         PropValues, SkillValuation, CoveredSpeed, WaitAppearAction, AppearAction, AngerSkillId, NormalSkillId,
         ExtraSkillList, CanPickWeapon, CanPickCharacter, CanSpareWeapon, CanBePicked, CanAttackBtnTurn, RollPickSkill,
         MinRange, MaxRange, PreAttackRange, RecordAnger, PhyInfo, PhyPickInfo, PhyWarningInfo, RideInfo, ControlInfo,
         Gender, InDeepWaterActionId)

  static constexpr int32_t VisualRange = 2;
  PropMap PropDict;
  List<int32_t> AllSkillList = Empty;  // the anger skill, the normal one and the others; buttons go by their place
  void Init() override;
  int32_t GetSkill(int32_t index) const;  // -1 where there is none
};
