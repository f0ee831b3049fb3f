#pragma once
// Panels and things that follow the finger.

#include "core/event.h"
#include "engine/ui/scroll_view.h"
#include "ui/lists/snap_center_scroll_rect.h"

// A panel that is pulled open or shut: a drag that is long enough sends it on to the end of its travel.
class DragPanelUI : public ScrollView {
 public:
  MulAction<Vector2> DragEvent;  // A drag has ended, with this velocity.
  MulAction<> MoveEndEvent;      // The panel has come to rest at an end, or a velocity of 0 has left it in its place.
  // Moves the panel to one of its ends. On each axis the sign of `velocity` tells to which, and 0 leaves it at 0.
  void MovePanel(Vector2 velocity);

  void OnBeginDrag(PointerEvent& event) override;
  void OnEndDrag(PointerEvent& event) override;
  COMPONENT(DragPanelUI, ScrollView, myDragThreshold)

 private:
  Routine Move(Vector2 velocity);
  float myDragThreshold = 0;  // pixels that a finger must move so that the panel goes on by itself
  Vector2 myStartDragPos;
};

// Reports how a finger drags its node. A finger that only trembles doesn't count.
class DragUI : public Component, public IPressHandler, public IDragHandler {
 public:
  MulAction<Vector3, Vector3> OnDragEvent;  // the finger's place, and how far it has moved since the last report
  bool IsDrag() const { return myIsDrag; }

  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent&) override { myIsDrag = false; }
  void OnDrag(PointerEvent& event) override;
  void Disabled() override { myIsDrag = false; }
  COMPONENT(DragUI, Component, myDragThreshold, myDragTransfrom)

 private:
  Vector3 FingerPlace(const PointerEvent& event) const;
  float myDragThreshold = 10;  // pixels that the finger may move before it drags
  Weak<Node> myDragTransfrom;  // places are reported in the space of this node; without it in pixels
  Vector3 myLastPos;
  bool myIsDrag = false;  // The finger has moved further than the threshold.
};

// An item of a list that handles touches keeps them from the list. This component hands the drags on, so that the list
// still moves.
template <class View>
class DragForwarder : public Component, public IDragHandler {
 public:
  View* myScrollView() {  // the nearest one at or above the node; none outside of a list
    if (!_myScrollView) _myScrollView = node->GetAbove<View>();
    return _myScrollView.get();
  }
  void OnPotentialDrag(PointerEvent& event) override { Forward(&View::OnPotentialDrag, event); }
  void OnBeginDrag(PointerEvent& event) override { Forward(&View::OnBeginDrag, event); }
  void OnDrag(PointerEvent& event) override { Forward(&View::OnDrag, event); }
  void OnEndDrag(PointerEvent& event) override { Forward(&View::OnEndDrag, event); }

 protected:
  void Forward(void (View::*handler)(PointerEvent&), PointerEvent& event) {
    if (auto* view = myScrollView()) (view->*handler)(event);
  }
  Weak<View> _myScrollView;
};
class DragElementUI : public DragForwarder<ScrollView> {
 public:
  COMPONENT(DragElementUI, Component, Optional, _myScrollView)
};
class DragSnapCenterElementUI : public DragForwarder<SnapCenterScrollRect>, public IClickHandler {
 public:
  void OnPointerClick(PointerEvent& event) override;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(DragSnapCenterElementUI, Component, Optional, _myScrollView)
};
