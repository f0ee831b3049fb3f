#pragma once
// A number that is shown by the children of a node, such as hearts or the pages of a list.

#include "engine/node.h"

// Shows a number by that many children of a node.
class GridSlider : public Component {
 public:
  int MaxValue() const { return static_cast<int>(mySlot->Children().size()); }
  int Value() const { return myValue; }
  void SetValue(int value);
  void Created() override;
  COMPONENT(GridSlider, Component, mySlot)

 private:
  Weak<Node> mySlot;
  int32_t myValue = 0;
};

// Shows one of the children of a node; -1 is none.
class GridSelector : public Component {
 public:
  int Value() const { return myValue; }
  void SetValue(int value);
  void Created() override;
  COMPONENT(GridSelector, Component, Optional, mySlot)

 private:
  Weak<Node> mySlot;  // without it the node of this component
  int32_t myValue = -1;
};
