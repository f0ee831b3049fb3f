#pragma once
// A blueprint as the institute shows it: a cell of the list, and the card of the chosen one.

#include "collection/drawing_manager.h"
#include "core/event.h"
#include "engine/node.h"
#include "ui/controls/single_request.h"

class Button;
class GrayUI;
class Label;
class Picture;
class Slider;
struct Player;

// A time in its largest unit.
class TimeSpanUI : public Component {
 public:
  void Init(float seconds);
  COMPONENT(TimeSpanUI, Component, myTimeText, myStr, myDayStr, myHourStr, myMinuteStr, mySecondStr)

 private:
  Weak<Label> myTimeText;
  Text myStr = "TimeSpanUI.str", myDayStr = "TimeSpanUI.day", myHourStr = "TimeSpanUI.hour",
       myMinuteStr = "TimeSpanUI.minute", mySecondStr = "TimeSpanUI.second";
};

class DrawingBaseUI : public Component {
 public:
  enum class DrawingUIStatus { Complete, Ready, Making, ConditionNotFit, CostNotFit, Normal };
  Ptr<const DrawingInfo> myInfo;  // both for reading
  DrawingUIStatus myStatus{};

  virtual void Init(const DrawingInfo& info);
  void UpdateStatus();
  void Created() override;
  COMPONENT(DrawingBaseUI, Component, myImage, myNameText, myCompleteBtn, Optional, myMakeBtn, myMakeGray,
            myFastCompleteObj, myCompleteObj, myCompleteCostText, myCostEnableObj, myCostDisableObj)

 protected:
  virtual void OnUpdateStatus();
  bool AsksForCost() const { return myStatus == DrawingUIStatus::CostNotFit || myStatus == DrawingUIStatus::Normal; }
  bool LacksLevel() const;
  bool LacksPreDrawing() const;

 private:
  DrawingUIStatus CalcStatus() const;
  int32_t CompleteCost() const;
  void FollowPlayer();
  void HandleCompleteClick();

  Weak<Picture> myImage;
  Weak<Label> myNameText;
  Weak<Button> myMakeBtn, myCompleteBtn;
  Weak<GrayUI> myMakeGray;
  Weak<Node> myFastCompleteObj, myCompleteObj, myCostEnableObj, myCostDisableObj;
  List<Weak<Label>> myCompleteCostText;
  SingleRequest myRequest;
};

class DrawingItem : public DrawingBaseUI {
 public:
  Event<const DrawingInfo&> OnClick;
  void Select(bool selected);
  void Created() override;
  void Enabled() override;
  COMPONENT(DrawingItem, DrawingBaseUI, myCostParent, myCostSuccessPrefab, myCostFailedPrefab, myCostSlot, myLockObj,
            myProgressObj, myProgressSlider, myLeftTime, myBtn, mySelectedObjs, myCompleteObjs, Optional, myNormalObjs)

 private:
  void OnUpdateStatus() override;
  Routine ShowProgress();

  Weak<Node> myCostParent, myCostSuccessPrefab, myCostFailedPrefab, myCostSlot, myLockObj, myProgressObj;
  Weak<Slider> myProgressSlider;
  Weak<TimeSpanUI> myLeftTime;
  Weak<Button> myBtn;
  List<Weak<Node>> myNormalObjs, mySelectedObjs, myCompleteObjs;
  bool mySelected = false;
  RoutineSlot myProgress;
};

class DrawingDetailPanel : public DrawingBaseUI {
 public:
  void Init(const DrawingInfo& info) override;
  COMPONENT(DrawingDetailPanel, DrawingBaseUI, myDescText, myConditionObj, myLevelText, myPreDrawingText, myTimeText,
            myLevelStr, myPreDrawingStr)

 private:
  void OnUpdateStatus() override;
  Weak<Label> myDescText, myLevelText, myPreDrawingText;
  Weak<Node> myConditionObj;
  Weak<TimeSpanUI> myTimeText;
  Text myLevelStr = "DrawingDetailPanel.level", myPreDrawingStr = "DrawingDetailPanel.pre_drawing";
};
