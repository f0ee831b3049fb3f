#pragma once
#include "engine/ui/graphic.h"

// A text that stays, without buttons, until the one who showed it closes it again.
class MessageBlock : public Component {
 public:
  static Ptr<MessageBlock> Popup(std::string_view msg);
  void SetMsg(std::string_view msg);
  void Close();
  COMPONENT(MessageBlock, Component, myText)

 private:
  Weak<Label> myText;
};
