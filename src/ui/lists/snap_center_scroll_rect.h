#pragma once
#include "core/callback.h"
#include "engine/ui/layout.h"
#include "engine/ui/pointer.h"

ENUM(MoveDir, Horizon, Vertical)

// A list along one axis that always comes to rest with one of its elements in the middle of the view.
// The content's parent has its origin there.
class SnapCenterScrollRect : public Component, public IDragHandler, public IClickHandler {
 public:
  Callback<void(Node&)> OnCenter;  // the element at which the list settled after a drag or a click

  // `force` puts it there at once. An index behind the last one leaves the goal as it is.
  void CenterOn(int index, bool force);
  void SetDirty() { isDirty = true; }  // elements were added, removed, shown or hidden
  const std::vector<Weak<Node>>& contentChildren();

  void OnBeginDrag(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnEndDrag(PointerEvent& event) override;
  void OnPointerClick(PointerEvent& event) override;
  void Created() override;
  void Started() override;
  void EachFrame() override;
  void Disabled() override;
  COMPONENT(SnapCenterScrollRect, Component, myMoveDir, myContent, myViewport, myElasticity, myDecelerationRate)

 private:
  float Position() const;  // of the content along the axis
  void SetPosition(float position);
  float CenterInContent() const;  // the middle of the view in the content's own space
  float CalculateOffset(float delta);
  int GetClosestIndex(float s);
  Node* GetClosestTransform(float s);  // none for an empty list
  bool IsDraggedBy(const PointerEvent& event) const;

  MoveDir myMoveDir = MoveDir::Horizon;
  Weak<Node> myContent, myViewport;
  float myElasticity = 0.1f;          // seconds of a glide
  float myDecelerationRate = 0.135f;  // share of the velocity left after a second
  float myVelocity = 0;               // units a second
  float myTargetPos = 0;              // where the content glides to
  float myPrevPos = 0;                // where it was in the last frame
  Vector2 myPointerStartLocalCursor, myContentStartPosition;
  int myPosId = 0;  // the axis along which it moves: 0 is x, 1 is y
  bool myDragging = false;
  int myFinger = 0;         // the one that drags it
  bool myListener = false;  // OnCenter is to be called once the list rests
  bool myClick = false;     // the list moves because an element was clicked
  bool isDirty = true;      // myContentChildren must be read anew
  std::vector<Weak<Node>> myContentChildren;
};

// Stands on an item of a vertical list: the further the item is from the middle of the list, the smaller it is shown.
class BiggestCenter : public Component {
 public:
  void Started() override;
  void EachFrame() override;
  COMPONENT(BiggestCenter, Component, myScaleObj, myScaleFactor, myOffsetFactor, myCenterObj)

 private:
  Weak<Node> myScaleObj;     // what is scaled and moved, on or below the item
  float myScaleFactor = 1;   // by which each unit of distance from the middle multiplies the scale
  float myOffsetFactor = 0;  // how far it moves towards the middle for each unit of that distance
  Weak<Node> myCenterObj;    // the list
  float myLastDelta = 0;
};
