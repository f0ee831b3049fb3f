#include "ui/controls/ugui_event_listener.h"

#include "engine/ui/clicks.h"

REGISTER_COMPONENT(UGUIEventListener)

UGUIEventListener& UGUIEventListener::Get(Node& go) { return *go.GetOrAdd<UGUIEventListener>(); }
void UGUIEventListener::OnBeginDrag(PointerEvent& event) { onBeginDrag(*node, event); }
void UGUIEventListener::OnEndDrag(PointerEvent& event) { onEndDrag(*node, event); }
void UGUIEventListener::OnSelect() { onSelect(*node); }
void UGUIEventListener::OnDeselect() { onDeselect(*node); }
void UGUIEventListener::OnUpdateSelected() { onUpdateSelect(*node); }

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
  myIn = true;
  onDown(*node);
  onPress(*node, /*pressed=*/true, event);
}

void UGUIEventListener::OnDrag(PointerEvent& event) {
  onDrag(*node, event);
  myDragDelta += event.delta;
}

void UGUIEventListener::OnPointerUp(PointerEvent& event) {
  onUp(*node);
  onPress(*node, /*pressed=*/false, event);
  bool wasOverNode = myIn;
  myIn = false;  // A finger that is lifted is over nothing.
  bool dragsOtherNode = event.dragging && event.dragged != node;
  if (!wasOverNode || dragsOtherNode || myDragDelta.Length() > myClickThreshold) return;
  Clicks::SetLast(*node, event.position);  // before the listeners, as a window that they open asks for the last click
  onClick(*node);
  onClickExt(*node, event);
}
