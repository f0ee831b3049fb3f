#pragma once
// The windows that the settings lead to: the editor of the skill buttons, feedback, and gift codes.

#include "settings/setting_requests.h"
#include "ui/controls/single_request.h"
#include "ui/dialogs/confirm_panel.h"

class DragUI;
class InputField;
class Toggle;
class UGUITweenController;

// ---- the editor of the skill buttons' layout

// The group of buttons, with a handle that moves it and one that scales it.
class BattleCustomUI : public Component {
 public:
  Vector3 myPosition() const { return myCurPos; }
  void SetPosition(Vector3 position);
  float myScale() const { return myCurScale; }
  void SetScale(float scale);
  void DragMove(Vector3 finger, Vector3 delta);
  void DragScale(Vector3 finger, Vector3 delta);
  void Created() override;
  COMPONENT(BattleCustomUI, Component, myDragScale, myDragMove, myDragMoveMin, myDragMoveMax, myDragScaleRange,
            myAnchorPoint, myDragScalePoint)

 private:
  Weak<DragUI> myDragScale, myDragMove;
  Vector2 myDragMoveMin, myDragMoveMax, myDragScaleRange{1, 1};
  Weak<Node> myAnchorPoint, myDragScalePoint;  // The scale follows from the distance between these two.
  Vector3 myCurPos;
  float myCurScale = 1;
};

class BattleCustomPanel : public Component {
 public:
  void Enabled() override;
  COMPONENT(BattleCustomPanel, Component, myConfirmBtn, myBattleSkillUI)

 private:
  void Confirm();
  Weak<Button> myConfirmBtn;
  Weak<BattleCustomUI> myBattleSkillUI;
};

// ---- feedback and gift codes

class FeedbackPanel : public Component {
 public:
  void OptionChanged(int32_t option, bool on);
  void Created() override;
  COMPONENT(FeedbackPanel, Component, mySubmit, myInputText, myLimit, myOptionToggle)

 private:
  void ShowLength(const Text& text);
  void Submit();
  void Reset();
  Weak<Button> mySubmit;
  Weak<InputField> myInputText;
  Weak<Label> myLimit;
  List<Weak<Toggle>> myOptionToggle;
  uint32_t myOption = 0;  // a bit for each reason that is ticked
};

class FeedbackOptionToggle : public Component {
 public:
  void Created() override;
  COMPONENT(FeedbackOptionToggle, Component, myOption, myToggle, myFeedback)

 private:
  FeedbackOption myOption{};
  Weak<Toggle> myToggle;
  Weak<FeedbackPanel> myFeedback;
};

class EnterGiftCodePanel : public ConfirmPanel {
 public:
  static Text Refusal(int32_t errCode, int32_t giftId);
  void ConfirmBtnClickHandler() override;
  void Enabled() override;
  void OnClose() { myInputField->SetText(""); }  // The next code is typed anew.
  COMPONENT(EnterGiftCodePanel, ConfirmPanel, myInputField, myBlinkTween)
  MESSAGES(OnClose)

 private:
  Weak<InputField> myInputField;
  Weak<UGUITweenController> myBlinkTween;
  SingleRequest myRequest;
};
