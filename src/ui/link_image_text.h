#pragma once
#include "core/event.h"
#include "engine/ui/graphic.h"
#include "engine/ui/pointer.h"

// A text with pictures and links in it:
//
//   <quad name=icon/gold size=24 width=1 />    a sprite, `size` high and that many times as wide
//   <a href=https://…>what is shown</a>
class LinkImageText : public Label, public IClickHandler {
 public:
  LinkImageText() { markup = true; }
  MulAction<const Text&> onHrefClick;  // with the target of the link

  LayoutRoom Ask(int axis) override;
  void Paint(Painter& painter, const Rect& area) override;
  void LateFrame() override;
  void OnPointerClick(PointerEvent& event) override;
  COMPONENT(LinkImageText, Label)

 private:
  struct HrefInfo {
    Text name;
    int startIndex, endIndex;  // characters of the output text
  };
  template <class F>
  auto WithOutput(F&& step);
  void Read();
  void AddPicture(std::string_view tag);
  void Append(std::string_view shown);

  Text mySource;      // what the rest was made from
  Text m_OutputText;  // as it is laid out: without the links' tags
  List<HrefInfo> m_HrefInfos;
  List<Ref<Sprite>> mySprites;  // of its pictures, in their order
};
