#pragma once
// Everything that a pointer can do to one node, as events that any code may listen to:
//
//   UGUIEventListener::Get(*row).onClick.Add(this, &Panel::RowClickHandler);
//
// A click is a release over the node, at most myClickThreshold pixels away from the press: a drag that
// begins on a button doesn't press it. The node keeps its drags; DragElementUI hands them to a list.

#include "core/event.h"
#include "engine/node.h"
#include "engine/ui/pointer.h"

class UGUIEventListener : public Component,
                          public IPressHandler,
                          public IHoverHandler,
                          public IDragHandler,
                          public ISelectHandler {
 public:
  using VoidDelegate = MulAction<Node&>;
  using BoolDelegate = MulAction<Node&, bool, PointerEvent&>;
  using VectorDelegate = MulAction<Node&, PointerEvent&>;

  float myClickThreshold = 10;
  VoidDelegate onClick, onDown, onEnter, onExit, onUp, onSelect, onDeselect, onUpdateSelect;
  BoolDelegate onPress;  // true when it begins, false when it ends
  VectorDelegate onDrag, onBeginDrag, onClickExt, onEndDrag;

  static UGUIEventListener& Get(Node& go);

  void OnPointerEnter(PointerEvent& event) override;
  void OnPointerExit(PointerEvent& event) override;
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void OnBeginDrag(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnEndDrag(PointerEvent& event) override;
  void OnSelect() override;
  void OnDeselect() override;
  void OnUpdateSelected() override;
  COMPONENT(UGUIEventListener, Component, myClickThreshold)

 private:
  Vector2 myDragDelta;  // how far a drag has moved since the last press
  bool myIn = false;    // the pointer is over the node
};
