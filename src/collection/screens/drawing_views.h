#pragma once
// How the institute shows drawings, the plans by which the player makes things: each has a cell in the list, and the
// chosen one a card beside it.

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

// Shows a time in its largest unit, such as "3 h".
class TimeSpanUI : public Component {
 public:
  void Init(float seconds);
  COMPONENT(TimeSpanUI, Component, myTimeText, myStr, myDayStr, myHourStr, myMinuteStr, mySecondStr)

 private:
  Weak<Label> myTimeText;
  Text myStr = "TimeSpanUI.str", myDayStr = "TimeSpanUI.day", myHourStr = "TimeSpanUI.hour",
       myMinuteStr = "TimeSpanUI.minute", mySecondStr = "TimeSpanUI.second";
};

// What the cell and the card have in common.
class DrawingBaseUI : public Component {
 public:
  enum class DrawingUIStatus {
    Complete,  // It could be made only once, and has been.
    Ready,     // The time is over, and the player can take the product.
    Making,
    ConditionNotFit,  // The player's level is too low, or another drawing must be complete before.
    CostNotFit,       // He can't pay for it.
    Normal            // He can begin to make it.
  };
  // Others only read these two.
  Ptr<const DrawingInfo> myInfo;
  DrawingUIStatus myStatus{};

  virtual void Init(const DrawingInfo& info);
  void UpdateStatus();
  void Created() override;
  COMPONENT(DrawingBaseUI, Component, myImage, myNameText, myCompleteBtn, Optional, myMakeBtn, myMakeGray,
            myFastCompleteObj, myCompleteObj, myCompleteCostText, myCostEnableObj, myCostDisableObj)

 protected:
  virtual void OnUpdateStatus();  // draws what myStatus has become
  bool AsksForCost() const { return myStatus == DrawingUIStatus::CostNotFit || myStatus == DrawingUIStatus::Normal; }
  bool LacksLevel() const;
  bool LacksPreDrawing() const;

 private:
  DrawingUIStatus CalcStatus() const;
  int32_t CompleteCost() const;  // diamonds for the time that is still left; 0 once it is ready
  void FollowPlayer();
  void HandleCompleteClick();

  Weak<Picture> myImage;
  Weak<Label> myNameText;
  Weak<Button> myMakeBtn;  // begins to make it
  Weak<GrayUI> myMakeGray;
  Weak<Button> myCompleteBtn;  // takes the product, on the card also before it is ready
  // Only the card has the following, which tell on that button that it is ready, or how many diamonds the player pays
  // to have it now.
  Weak<Node> myCompleteObj, myFastCompleteObj;
  Weak<Node> myCostEnableObj, myCostDisableObj;  // the price for a player who has so many diamonds, or too few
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
