#include "core/containers.h"
#include "engine/component.h"
#include "engine/ui/graphic.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/texts/ugui_text.h"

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

REGISTER_COMPONENT(Hyperlink)

void Hyperlink::Created() {
  myLink->color = myNormalColor;
  UGUIEventListener::Get(*node).onClick.Add(this, &Hyperlink::LinkClickHandler);
  EachFrame();  // draws the line below the text
}

// The line below the text is a second label, which has as many "_" as the text is wide.
void Hyperlink::EachFrame() {
  myUnderline->color = myLink->color;
  if (myUnderlinedText == myLink->text) return;
  myUnderlinedText = myLink->text;
  constexpr float kBlankAtEnd = 10;  // units for each blank at the end of the text, as the layout leaves those out
  float underscoreWidth = TextLayout::Advance('_', myUnderline->Style(/*box=*/{}));
  float width = UGUIText::GetSize(*myLink, myUnderlinedText, kBlankAtEnd).x;
  float count = underscoreWidth > 0 ? width / underscoreWidth : 0;
  myUnderline->text = Text(std::string(static_cast<size_t>(count), '_'));
}

void Hyperlink::LinkClickHandler(Node&) { myLink->color = myUnderline->color = myReadColor; }
