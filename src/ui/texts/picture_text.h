#pragma once
#include "core/containers.h"
#include "engine/ui/graphic.h"

// The base of texts with pictures between their letters. Each kind has its own way to write where a picture stands:
// BuildOutput turns what is written into what is laid out, and calls AddPicture for each picture.
class PictureText : public Label {
 public:
  PictureText() { markup = true; }
  float PrintedWidth();  // the width of the longest line when none is wrapped
  LayoutRoom RequestedRoom(int axis) override;
  void LateFrame() override;
  void Paint(Painter& painter, const Rect& area) override;
  COMPONENT(PictureText, Label)

 protected:
  virtual void BuildOutput(std::string_view written);
  void AddPicture(Ref<Sprite> sprite, float size, float width);  // `size` high, and `width` times as wide
  virtual Rect PictureArea(const Rect& place) const;
  Ref<const TextLayout> OutputLayout();
  Text m_OutputText;

 private:
  template <class F>
  auto WithOutput(F&& step);
  Text mySource;                // the written text from which m_OutputText and mySprites were made
  List<Ref<Sprite>> mySprites;  // in the order of the text
};

// Names sprites in brackets: "You win 20 [icon/gold]!". They are as high as a letter.
class RichTextGenerator : public PictureText {
 public:
  int32_t myMaxLineWidth = INT32_MAX;  // however wide its rectangle is
  COMPONENT(RichTextGenerator, PictureText, myMaxLineWidth)

 private:
  void BuildOutput(std::string_view written) override;
};

// The same with the pictures of one atlas, also in another size: [gold] or ["name":"gold","size":40]. A size
// of -1 is the picture's own. Brackets that name none stay as they are written.
class MixedText : public PictureText {
 public:
  Text myAtlasData;  // the atlas
  COMPONENT(MixedText, PictureText, myAtlasData)

 private:
  void BuildOutput(std::string_view written) override;
  bool AddNamed(std::string_view content);
};

// Texts that a screen fills with the same words.
class TextList : public Component {
 public:
  List<Weak<Label>> myTexts;
  COMPONENT(TextList, Component, myTexts)
};
