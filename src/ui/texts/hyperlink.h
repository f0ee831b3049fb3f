#pragma once
#include "core/containers.h"
#include "engine/component.h"

class Label;

// A text in the colour of links, underlined, which turns to another colour once it was clicked.
class Hyperlink : public Component {
 public:
  void Created() override;
  void EachFrame() override;
  COMPONENT(Hyperlink, Component, myLink, myUnderline, myNormalColor, myReadColor)

 private:
  void LinkClickHandler(Node& go);
  Weak<Label> myLink, myUnderline;
  Color myNormalColor, myReadColor;
  Text myUnderlinedText;  // what the underline was made for
};
