#pragma once
// Text: lines broken to a box, measured and ready to be drawn. Every line is 1.2 times as high as its
// text, whichever fonts its characters come from.
// Positions count from the box's top left corner, y up, so that what lies inside has a y below 0.
// Character indices count UTF-16 units of the whole text, tags included.

#include <string>
#include <string_view>
#include <vector>

#include "core/describe.h"
#include "engine/draw/texture.h"

struct FontFace;

ENUM(TextAnchor, UpperLeft, UpperCenter, UpperRight, MiddleLeft, MiddleCenter, MiddleRight, LowerLeft, LowerCenter,
     LowerRight)
ENUM(TextExcess, Show, Cut, Ellipsis)  // of lines that don't fit the box

struct TextStyle {
  std::string font;  // a family; empty is the standard one
  float size = 24;
  float scale = 1;    // pixels a unit, for sharp glyphs on scaled canvases
  float outline = 0;  // width
  float lineSpacing = 1;
  Vector2 box;                   // 0 is unlimited
  float fitMin = 0, fitMax = 0;  // best fit: the largest whole size between them that fits the box
  TextAnchor anchor = TextAnchor::UpperLeft;
  TextExcess excess = TextExcess::Show;
  bool bold = false, italic = false;
  bool wrap = true;
  bool tags = false;  // <b> <i> <color=> <size=> <quad>; off, the text stands as it is
  bool operator==(const TextStyle&) const = default;
};

class TextLayout : public RefCounted {
 public:
  struct Line {
    int start, end;  // characters, the line feed excluded
    float top, height;
    float left, width;  // without blanks at the end
  };
  struct Character {
    float x = 0, width = 0;  // 0 wide: tags, line feeds, second halves of a pair, marks
    int line = 0;
  };
  struct Image {  // from <quad size= x= y= width= height= />
    int start, end;
    Rect rect, uv;
  };

  // The same text in the same style gives the same layout while it is in use, so ask each frame.
  static Ref<const TextLayout> Of(std::string_view text, const TextStyle& style);
  // How far one character moves on, and how wide its drawn shape is; 0 when no font has it.
  static float Advance(char32_t character, const TextStyle& style);
  static float GlyphWidth(char32_t character, const TextStyle& style);

  const std::vector<Line>& Lines() const { return myLines; }
  const std::vector<Character>& Characters() const { return myCharacters; }  // a UTF-16 unit each, one more at the end
  const std::vector<Image>& Images() const { return myImages; }
  int VisibleCharacters() const { return myLines.back().end; }  // less than all when lines were cut
  float FontSize() const { return mySize; }                     // after best fit
  // What the text needs: its widest line, and its height. Blanks at line ends don't count.
  float PreferredWidth() const { return myWidth; }
  float PreferredHeight() const { return myHeight; }
  int CharacterAt(Vector2 position) const;  // the one before which a caret set there stands

 private:
  friend class Painter;
  friend class TextBuilder;
  struct Placed {  // a glyph on its base line
    const FontFace* face;
    uint32_t glyph;
    float x, y, size;
    bool italic, ownColor;
    Pixel color;
  };
  struct Quad {
    Rect rect, uv;
    int page;
    bool ownColor;
    Pixel color;
  };
  struct Quads {
    std::vector<Quad> outline, text;
    std::vector<Ref<Texture>> pages;
    int version = -1;
  };
  const Quads& Drawn() const;

  std::string myText;
  TextStyle myStyle;
  std::vector<Line> myLines;  // at least one
  std::vector<Character> myCharacters;
  std::vector<Image> myImages;
  std::vector<Placed> myGlyphs;
  float mySize = 0, myWidth = 0, myHeight = 0;
  mutable Quads myDrawn;
};
