#pragma once
#include "core/event.h"
#include "engine/ui/scroll_view.h"
#include "ui/lists/snap_center_scroll_rect.h"

// A panel that is pulled open or shut: a drag that is long enough sends it on to the end of its travel.
class DragPanelUI : public ScrollView {
 public:
  MulAction<Vector2> DragEvent;      // a drag has ended, at that velocity
  MulAction<> MoveEndEvent;          // the panel has arrived
  void MovePanel(Vector2 velocity);  // towards the ends that its signs name; an axis of 0 stays at 0

  void OnBeginDrag(PointerEvent& event) override;
  void OnEndDrag(PointerEvent& event) override;
  COMPONENT(DragPanelUI, ScrollView, myDragThreshold)

 private:
  Routine Move(Vector2 velocity);
  float myDragThreshold = 0;  // pixels between both ends of the drag
  Vector2 myStartDragPos;
};

// Reports how a finger drags its node, once it has left its place by more than a trembling.
class DragUI : public Component, public IPressHandler, public IDragHandler {
 public:
  MulAction<Vector3, Vector3> OnDragEvent;  // the place, and the way since the last report
  bool IsDrag() const { return myIsDrag; }

  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent&) override { myIsDrag = false; }
  void OnDrag(PointerEvent& event) override;
  COMPONENT(DragUI, Component, myDragThreshold, myDragTransfrom)

 private:
  Vector3 At(const PointerEvent& event) const;
  float myDragThreshold = 10;  // pixels of the screen
  Weak<Node> myDragTransfrom;  // its own space is reported in place of pixels
  Vector3 myLastPos;
  bool myIsDrag = false;
};

// On items of a list that want touches for themselves: their drags still move the list.
template <class View>
class DragForwarder : public Component, public IDragHandler {
 public:
  View* myScrollView() {  // the nearest one above, itself included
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
  COMPONENT(DragSnapCenterElementUI, Component, _myScrollView)
};
