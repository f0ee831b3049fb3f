#pragma once
// All input of a match comes through here: sticks, buttons and keys raise its events, and its own listeners give the
// session's commands. Whoever else wants to know of the player's input listens here, too.
//
// Keys: WASD or the arrows move; K attacks (B), J throws (A), I switches weapons (C); H, U and O are the skills.

#include "engine/input.h"
#include "engine/world.h"

class Weapon;
struct SkillInfo;

enum class ControlAimBtn { None, BtnB, BtnSkill, BtnToy };

class MyControlManager : public SceneInstance<MyControlManager> {
 public:
  using Pointer = const PointerEvent*;  // For a key it is null, or a press at (0, 0) that hasn't been dragged.

  // Directions on the ground, as seen by the camera. A zero vector means that the player has let go.
  Event<const Vector3&> OnMove, OnTurn, OnSecondaryMove;
  Event<> OnSecondaryMoveEnd;
  Event<Pointer> OnBtnADown, OnBtnBDown, OnBtnBDrag, OnBtnCDown, OnBtnCUp, OnBtnActionDown, OnBtnActionUp;
  Event<Pointer, bool> OnBtnAUp, OnBtnBUp;        // true: the press was cancelled
  Event<Pointer, int32_t> OnSkillDown;            // index of the skill's slot
  Event<const Vector3&, int32_t> OnSkillDrag;     // drag in pixels as (x, 0, y), index of the slot
  Event<Pointer, int32_t, bool, bool> OnSkillUp;  // index of the slot, whether it was dragged, whether it was cancelled
  Event<Pointer> OnBtnAimAttackDown, OnBtnAimAttackUp, OnBtnAimExit;
  Event<> OnAimPosUpdate;

  // Whether A, B and C give their commands; a guide takes them over for a while.
  void AddBtnEvent();
  void RemoveBtnEvent();

  Vector3 AdjustDirByCamera(const Vector3& dir) const;
  // The facing that goes with a press: a character that turns at once faces the drag or the stick.
  Quaternion GetCurRotation() const;
  Quaternion GetCurRotation(Pointer e, bool isDrag) const;
  Quaternion GetCurRotationIgnoreTurnSpeed(Pointer e, bool isDrag) const;

  // ---- the key of a hidden button is interrupted: if it was held it is released, and then it is deaf
  void AddInterrputKey(KeyCode key);
  void RemoveInterruptKey(KeyCode key);
  void ClearInterruptKey();
  bool IsKeyDown(KeyCode key) const;
  bool IsKeyUp(KeyCode key);
  bool IsKeyHeld(KeyCode key) const;
  bool IsAnyKeyHeld(const List<KeyCode>& keys) const;

  // ---- aiming
  Vector3 GetAimPos() const;  // position of the character while nothing is aimed
  void OnBtnGameToyDown(Pointer e, int32_t skillId);
  void OnBtnGameToyDrag(Pointer e, int32_t skillId);
  void OnBtnGameToyUp(Pointer e, int32_t skillId);

  // Direction of the stick or the keys; zero at rest.
  const Vector3& MoveDir() const { return myMoveDir; }

  static constexpr LateStep kLateStep = LateStep::Aim;
  void Created() override;
  void Started() override;
  void EachFrame() override;
  void LateFrame() override;
  COMPONENT(MyControlManager, Component, myAimScale)

 private:
  void BindSkillPanel();
  void HoldDirection(const Vector3& screenDir);
  void TurnWithCamera();
  void ReadMoveKeys();
  void ReadButtonKeys();
  void ControlManager_OnMove(const Vector3& dir);
  void ControlManager_OnBtnADown(Pointer e);
  void ControlManager_OnBtnAUp(Pointer e, bool canceled);
  void ControlManager_OnBtnBDown(Pointer e);
  void ControlManager_OnBtnBDrag(Pointer e);
  void ControlManager_OnBtnBUp(Pointer e, bool canceled);
  void ControlManager_OnBtnCDown(Pointer e);
  void MyControlManager_OnSkillDown(Pointer e, int32_t skillIndex);
  void MyControlManager_OnSkillDrag(const Vector3& offset, int32_t skillIndex);
  void MyControlManager_OnSkillUp(Pointer e, int32_t skillIndex, bool isDrag, bool canceled);

  void StartAim(ControlAimBtn btn, Ptr<const SkillInfo> skill, float rangeScale, float maxRangeScale);
  void EndAim();
  void CheckAim(int32_t skillId, const Weak<Weapon>& weapon);
  bool IsAiming(ControlAimBtn btn, int32_t skillId) const;
  void DragAim(const Vector3& offset);
  void SetAimPos(const Vector3& pos);
  Routine DelaySkillUp(float time, int32_t index);

  Vector3 myMoveDir;
  Vector3 myPreKeyDir;  // direction of the keys on the screen, as they were last told
  Vector3 myHeldDir;    // direction in which keys or stick are held on the screen, whatever the camera's yaw
  // Keys that do nothing while something interrupts them; a release is owed for the second set.
  Set<KeyCode> myInterruptKeySet, myInterruptKeyDownSet;

  float myAimScale = 0.05f;  // world units for each pixel of a drag
  ControlAimBtn myAimBtn = ControlAimBtn::None;
  int32_t myCurrentBtnBSkillId = 0;
  Ptr<const SkillInfo> myAimSkill;
  Vector3 myAimDir, myAimPos;
  float myAimRangeScale = 1, myAimMaxRangeScale = 1;
  RoutineSlot mySkillUpCoro;
};
