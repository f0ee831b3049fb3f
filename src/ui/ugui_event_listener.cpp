/*
 * Hands pointer events on to callbacks and decides at release whether the press was a click, from
 * the state that the earlier events left in myIn and myDragDelta.
 */
#include "ui/ugui_event_listener.h"

REGISTER_COMPONENT(UGUIEventListener)

void UGUIEventListener::OnPointerEnter(PointerEvent&) {
  myIn = true;
  onEnter(*node);
}

void UGUIEventListener::OnPointerExit(PointerEvent&) {
  myIn = false;
  onExit(*node);
}

void UGUIEventListener::OnPointerDown(PointerEvent& event) {
  myDragDelta = {};
  // The last release cleared this, perhaps without the pointer leaving since.
  myIn = true;
  onDown(*node);
  onPress(*node, true, event);
}

void UGUIEventListener::OnDrag(PointerEvent& event) {
  onDrag(*node, event);
  // Summed as vectors, so moving away and back cancels out.
  myDragDelta += event.delta;
}

void UGUIEventListener::OnPointerUp(PointerEvent& event) {
  onUp(*node);
  onPress(*node, false, event);
  bool other = event.dragging && !(event.dragged == node);  // the press has become the drag of another node
  if (!std::exchange(myIn, false) || other || myDragDelta.Length() > myClickThreshold) return;
  onClick(*node);
  onClickExt(*node, event);
}
