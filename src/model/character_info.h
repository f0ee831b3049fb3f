#pragma once
#include "model/entity_info.h"

ENUM(CharacterGenderType, Female, Male, Unknown)

// How the character can be ridden. The lists have an entry a seat.
struct RideInfo {
  bool CanRide = false, CanDrop = false;
  int32_t SeatCount = 1;
  float RideTime = 0;
  int32_t RiderStatusId = 0, BeenRideStatusId = 0;
  bool ScaleByRider = false;
  int32_t RiderEffectId = 0;
  Text myBeenRideAnimPostfix = "";
  int32_t myBeenRideWeaponIndex = 0;
  List<Text> RideAnimPostfix = Empty;
  List<int32_t> RideWeaponIndex = Empty;
  List<Text> RideBone;
  List<Vector3> RidePos, RideRot;
  DESCRIBE(RideInfo, CanRide, CanDrop, SeatCount, RideTime, RiderStatusId, BeenRideStatusId, ScaleByRider,
           RiderEffectId, myBeenRideAnimPostfix, myBeenRideWeaponIndex, RideAnimPostfix, RideWeaponIndex, RideBone,
           RidePos, RideRot)
};

// How it can be controlled by another.
struct ControlInfo {
  bool CanControl = false;
  float ControlTime = -1;
  int32_t ControllerStatusId = 0, BeenControlStatusId = 0, ControllerEffectId = 0;
  bool CanMultiJoystick = true;
  DESCRIBE(ControlInfo, CanControl, ControlTime, ControllerStatusId, BeenControlStatusId, ControllerEffectId,
           CanMultiJoystick)
};

struct CharacterInfo : EntityInfo {
  bool IsPlayer = false, IsNpc = false, IsVehicle = false;
  int32_t DefSkillId = 0, CatchCharacterActionId = 0, CatchedActionId = 0;
  float CatchWeaponTime = 1, ThrowCharacterLength = 4, ThrowCharacterSpeed = 6, ThrowCharacterRotSpeed = 6;
  int32_t ThrowCharacterSkillId = 0, ThrowCharacterHitIndex = 0, PopCharacterSkillId = 0;
  Ref<PhyRectInfo> ShieldRange;
  float CatchCharacterRange = 0.2f, PickRange = 0.6f, BodyRange = 0.25f;
  List<PropType> PropKeys;
  List<int32_t> PropValues;
  int32_t SkillValuation = 0, CoveredSpeed = -10000, WaitAppearAction = 0, AppearAction = 0, AngerSkillId = 0;
  int32_t NormalSkillId = 0;
  List<int32_t> ExtraSkillList;
  bool CanPickWeapon = true, CanPickCharacter = true, CanSpareWeapon = true, CanBePicked = true;
  bool CanAttackBtnTurn = true;
  int32_t RollPickSkill = 0;
  float MinRange = 0, MaxRange = 0.3f, PreAttackRange = 1.5f;
  bool RecordAnger = false;
  Ref<::PhyInfo> PhyInfo, PhyPickInfo, PhyWarningInfo;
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
