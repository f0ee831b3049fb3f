#pragma once
#include "core/event.h"
#include "engine/ui/pointer.h"
#include "ui/texts/picture_text.h"

// A text with pictures and links in it:
//
//   <quad name=icon/gold size=24 width=1 />    a sprite, `size` high, and room that many times as wide
//   <a href=https://…>what is shown</a>
class LinkImageText : public PictureText, public IClickHandler {
 public:
  MulAction<const Text&> onHrefClick;  // with the target of the link

  void OnPointerClick(PointerEvent& event) override;
  COMPONENT(LinkImageText, PictureText)

 private:
  struct HrefInfo {
    Text name;
    int startIndex, endIndex;  // characters of the output text
  };
  void BuildOutput(std::string_view written) override;
  void AddNamed(std::string_view tag);
  Rect PictureArea(const Rect& place) const override;
  void Append(std::string_view shown);

  List<HrefInfo> m_HrefInfos;
};
