#pragma once
// The buttons at the right thumb. It shows those that the controlled character has and tells of each gesture;
// the control manager makes commands of them.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"
#include "core/vector.h"

class ActionBtnSlot;
class AimHandler;
class AngerSliderControl;
class Animator;
class BaseAction;
class CancelSkillRegion;
class CharacterSkillBtn;
class DownUpButton;
class DragSkillButton;
struct PointerEvent;

class SkillPanel : public SceneInstance<SkillPanel, GameUIBase> {
 public:
  // A throws, B attacks, C switches the weapon. The ints are indices into the character's skills.
  MulAction<PointerEvent&> OnBtnADown, OnBtnBDown, OnBtnBDrag, OnBtnCDown, OnBtnCUp, OnBtnActionDown, OnBtnActionUp;
  MulAction<Node*, PointerEvent&> OnBtnAMove;
  MulAction<PointerEvent&, bool> OnBtnAUp, OnBtnBUp;  // canceled
  MulAction<PointerEvent&, int32_t> OnSkillBtnDown;
  MulAction<PointerEvent&, int32_t, bool, bool> OnSkillBtnUp;  // drag, cancel
  MulAction<int32_t, const Vector3&> OnSkillBtnDrag;           // pixels from the press, as (x, 0, y)
  MulAction<int32_t> OnSkillBtnDragEnd;

  void FireSkillBtnDown(PointerEvent& e, int32_t index);
  void FireSkillBtnUp(PointerEvent& e, int32_t index, bool isDrag);
  void FireSkillDrag(int32_t skillIndex, PointerEvent& e);
  void FireSkillDragEnd(int32_t skillIndex);
  void FireBtnActionDown(PointerEvent& e);
  void FireBtnActionUp(PointerEvent& e);

  void AddBtnEvent();  // without it A, B and C raise nothing
  void RemoveBtnEvent();
  bool SkillEnable() const { return mySkillEnable; }  // of the anger skill
  void SetSkillEnable(bool enable);
  void UpdateSkillBtns(MyCharacter* character);

  // A control is hidden while its count is above 0.
  enum Control { BtnA, BtnB, BtnC, CharacterSkill, NormalSkill, ExtraSkill, ControlCount };
  void ChangeHideCount(Control control, int32_t by);
  void IncreaseHideACount() { ChangeHideCount(BtnA, 1); }
  void DecreaseHideACount() { ChangeHideCount(BtnA, -1); }
  void IncreaseHideBCount() { ChangeHideCount(BtnB, 1); }
  void DecreaseHideBCount() { ChangeHideCount(BtnB, -1); }
  void IncreaseHideCCount() { ChangeHideCount(BtnC, 1); }
  void DecreaseHideCCount() { ChangeHideCount(BtnC, -1); }
  void IncreaseHideCharacterSkillButton() { ChangeHideCount(CharacterSkill, 1); }
  void DecreaseHideCharacterSkillButton() { ChangeHideCount(CharacterSkill, -1); }
  void IncreaseHideNormalSkillButton() { ChangeHideCount(NormalSkill, 1); }
  void DecreaseHideNormalSkillButton() { ChangeHideCount(NormalSkill, -1); }
  void IncreaseHideExtraSkillButton() { ChangeHideCount(ExtraSkill, 1); }
  void DecreaseHideExtraSkillButton() { ChangeHideCount(ExtraSkill, -1); }

  Weak<DragSkillButton> myBtnA, myBtnB;
  Weak<DownUpButton> myBtnC;
  Weak<AngerSliderControl> myCharacterSkillBtn;
  Weak<CharacterSkillBtn> myNormalSkillBtn;
  List<Weak<CharacterSkillBtn>> myExtraSkillBtns;
  Weak<CancelSkillRegion> myCancelRegion;
  Weak<AimHandler> myAimHandler;
  bool mySkillCanceled = false;  // the present press

  void Created() override;
  void Enabled() override;
  void Init() override;
  void MeUpdate(MyCharacter* preChar, MyCharacter* postChar) override;
  COMPONENT(SkillPanel, GameUIBase, myRootTransforms, myNormalBtnParent, myAimBtnParent, myBtnA, myBtnB, myBtnC,
            myCharacterSkillBtn, myCancelRegion, myBtnCSlot, myActionBtnSlot, myAimHandler, myAppearEffectAnimator,
            myCharacterSkillAppearAnim, myBtnCAppearAnim, myNormalSkillAppearAnim, myExtraSkillBtnPrefab,
            myExtraSkillSlot, myNormalSkillSlot, myNormalSkillBtn)

 private:
  void UpdateControlCharacter(MyCharacter* character);
  void InstanceSkillBtn(MyCharacter& character, int32_t index, Node& slot);
  void UpdateActive(Control control);
  bool IsOffered(Control control) const;
  void OnActionStart(BaseAction& action);
  void ShowAimButtons(bool aiming);
  void MyBtnA_OnDown(PointerEvent& e);
  void MyBtnA_OnDrag(PointerEvent& e);
  void MyBtnA_OnUp(PointerEvent& e);
  void MyBtnB_OnDown(PointerEvent& e);
  void MyBtnB_OnDrag(PointerEvent& e);
  void MyBtnB_OnUp(PointerEvent& e);
  void Instance_OnSettingChanged(std::string_view key);
  void DelayPlayAppearAnim(Node& go, const Text& anim);
  void PlayAppearAnim();

  List<Weak<Node>> myRootTransforms;
  Weak<Node> myNormalBtnParent, myAimBtnParent, myBtnCSlot, myExtraSkillBtnPrefab, myExtraSkillSlot, myNormalSkillSlot;
  Weak<ActionBtnSlot> myActionBtnSlot;
  Weak<Animator> myAppearEffectAnimator;
  Text myCharacterSkillAppearAnim, myBtnCAppearAnim, myNormalSkillAppearAnim;
  int32_t myHideCounts[ControlCount] = {};
  std::vector<std::pair<Weak<Node>, Text>> myControlsToReveal;  // newly unlocked controls that wait to be shown
  bool mySkillEnable = true;
  Subscriptions mySubscriptions, myBtnEvents;
};
