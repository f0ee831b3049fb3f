#pragma once
// The buttons at the right thumb. The panel shows those that the character has whom the player steers at the moment,
// and raises an event for each gesture. MyControlManager listens to these and makes commands of them.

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
struct SkillControlCustom;

class SkillPanel : public SceneInstance<SkillPanel, GameUIBase> {
 public:
  // Button A picks a weapon up and throws it, B attacks, and C switches to the spare weapon. All other buttons stand
  // for skills; the int32_t in their events is the index of the skill within those of the character.
  MulAction<PointerEvent&> OnBtnADown, OnBtnBDown, OnBtnBDrag, OnBtnCDown, OnBtnCUp, OnBtnActionDown, OnBtnActionUp;
  MulAction<Node*, PointerEvent&> OnBtnAMove;
  MulAction<PointerEvent&, bool> OnBtnAUp, OnBtnBUp;  // the bool: the press was cancelled
  MulAction<PointerEvent&, int32_t> OnSkillBtnDown;
  MulAction<PointerEvent&, int32_t, bool, bool> OnSkillBtnUp;  // the bools: it was dragged, it was cancelled
  MulAction<int32_t, const Vector3&> OnSkillBtnDrag;           // how far from the press, in pixels, as (x, 0, y)
  MulAction<int32_t> OnSkillBtnDragEnd;

  // For the buttons of skills and of the game server, which report to this panel.
  void FireSkillBtnDown(PointerEvent& e, int32_t index);
  void FireSkillBtnUp(PointerEvent& e, int32_t index, bool isDrag);
  void FireSkillDrag(int32_t skillIndex, PointerEvent& e);
  void FireSkillDragEnd(int32_t skillIndex);
  void FireBtnActionDown(PointerEvent& e);
  void FireBtnActionUp(PointerEvent& e);

  // Whether the buttons A, B and C raise their events. At first they do.
  void AddBtnEvent();
  void RemoveBtnEvent();
  // Whether the button of the skill that anger pays for may be shown.
  bool SkillEnable() const { return mySkillEnable; }
  void SetSkillEnable(bool enable);
  // Shows the buttons that the character has; null hides them all.
  void UpdateSkillBtns(MyCharacter* character);

  // Several effects may hide the same control: it is shown again when its count is back at 0.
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
  bool myIsPressedToShoot = false;  // Button B was last pressed for a skill that goes on while it is held.
  bool mySkillCanceled = false;     // a finger is where letting go cancels its press
  bool IsCanceled(const PointerEvent& released) const;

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
  void RevealUnlockedBtns();
  void InstanceSkillBtn(MyCharacter& character, int32_t index, Node& slot);
  void UpdateActive(Control control);     // shows or hides it
  bool IsOffered(Control control) const;  // the character has it, and the player has unlocked it
  void OnActionStart(BaseAction& action);
  void ShowAimButtons(bool aiming);
  void MyBtnA_OnDown(PointerEvent& e);
  void MyBtnA_OnDrag(PointerEvent& e);
  void MyBtnA_OnUp(PointerEvent& e);
  void MyBtnB_OnDown(PointerEvent& e);
  void MyBtnB_OnDrag(PointerEvent& e);
  void MyBtnB_OnUp(PointerEvent& e);
  void Instance_OnSettingChanged(std::string_view key);
  void PlaceCancelRegion(const SkillControlCustom& layout);
  void DelayPlayAppearAnim(Node& go, const Text& anim);
  void PlayAppearAnim();

  List<Weak<Node>> myRootTransforms;  // what moves and grows as the player's settings say
  Weak<Node> myNormalBtnParent, myAimBtnParent, myBtnCSlot, myExtraSkillBtnPrefab, myExtraSkillSlot, myNormalSkillSlot;
  Weak<ActionBtnSlot> myActionBtnSlot;
  Weak<Animator> myAppearEffectAnimator;
  Text myCharacterSkillAppearAnim, myBtnCAppearAnim, myNormalSkillAppearAnim;
  Vector2 myCancelRegionPosition;  // where the template has the region
  int32_t myHideCounts[ControlCount] = {};
  std::vector<std::pair<Weak<Node>, Text>> myControlsToReveal;  // newly unlocked controls that wait to be shown
  bool mySkillEnable = true;
  bool myThrowsCaught = false;  // Button A is pressed to throw somebody whom the hero holds, or has held meanwhile.
  Subscriptions mySubscriptions, myBtnEvents;
};
