#include "ui/controls/drag_panels.h"

#include "engine/frame_time.h"
#include "engine/ui/node_rect.h"

REGISTER_COMPONENT(DragPanelUI)
REGISTER_COMPONENT(DragUI)
REGISTER_COMPONENT(DragElementUI)
REGISTER_COMPONENT(DragSnapCenterElementUI)

// ---- panels

void DragPanelUI::OnBeginDrag(PointerEvent& event) {
  ScrollView::OnBeginDrag(event);
  myStartDragPos = event.position;
}

// After all but a very short drag the panel glides on in the direction of the finger.
void DragPanelUI::OnEndDrag(PointerEvent& event) {
  ScrollView::OnEndDrag(event);
  if ((event.position - myStartDragPos).Length() > myDragThreshold) MovePanel(Velocity());
  DragEvent(Velocity());
}

void DragPanelUI::MovePanel(Vector2 velocity) {
  StopRoutines();
  Run(Move(velocity));
}

Routine DragPanelUI::Move(Vector2 velocity) {
  Vector2 direction = velocity;  // `velocity` changes on the way.
  Vector2 place;                 // of the content's middle; stays 0 on an axis without a velocity
  while (true) {
    // A finger has grabbed the panel. If it lets go without having moved far, the panel glides on from there.
    while (IsDragging()) co_await NextFrame();

    Vector3 present = Content()->LocalPosition();
    for (int axis : {0, 1}) {
      if (direction[axis] == 0) continue;
      // When the middle is so far from 0, one edge of the content lies on that of the view.
      float end = (Content()->rect->Size()[axis] - Viewport()->rect->Size()[axis]) / 2;
      place[axis] = ScrollPhysics::SmoothDamp(axis == 0 ? present.x : present.y, direction[axis] > 0 ? end : -end,
                                              velocity[axis], elasticity, FrameTime::delta);
    }
    if (velocity.Length() <= 1) break;  // SmoothDamp has slowed it down to nearly nothing.
    Content()->rect->SetPosition(place);
    co_await NextFrame();
  }
  MoveEndEvent();
}

// ---- reports

void DragUI::OnPointerDown(PointerEvent& event) { myLastPos = FingerPlace(event); }

Vector3 DragUI::FingerPlace(const PointerEvent& event) const {
  Vector2 place = myDragTransfrom ? myDragTransfrom->rect->ScreenToLocal(event.position) : event.position;
  return {place.x, place.y, 0};
}

void DragUI::OnDrag(PointerEvent& event) {
  if (!myIsDrag && (event.position - event.pressPosition).Length() < myDragThreshold) return;
  myIsDrag = true;
  Vector3 place = FingerPlace(event);
  Vector3 moved = place - myLastPos;
  myLastPos = place;
  OnDragEvent(place, moved);
}

// ---- items of lists

void DragSnapCenterElementUI::OnPointerClick(PointerEvent& event) {
  Forward(&SnapCenterScrollRect::OnPointerClick, event);
}

// An item that comes or goes moves the others, so the list must find their places anew.
void DragSnapCenterElementUI::Enabled() {
  if (auto* view = myScrollView()) view->SetDirty();
}

void DragSnapCenterElementUI::Disabled() { Enabled(); }
