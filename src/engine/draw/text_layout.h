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
  Vector2 box;  // its size; 0 for no limit
  float fitMin = 0,
        fitMax = 0;  // With fitMax above 0, the text has the largest whole size between them that fits the box.
  TextAnchor anchor = TextAnchor::UpperLeft;
  TextExcess excess = TextExcess::Show;
  bool bold = false, italic = false;
  bool wrap = true;
  bool growing = false;  // The player is typing it, so that no character may change its line when others follow.
  bool tags = false;     // <b> <i> <color=> <size=> <quad>; off, the text stands as it is
  bool operator==(const TextStyle&) const = default;
};

class TextLayout : public RefCounted {
 public:
  struct Line {
    int start, end;     // its characters, without the line feed
    float top, height;  // `top` is 0 or less
    float left, width;  // Blanks at its end don't count.
  };
  struct Character {
    float x = 0;
    float width = 0;  // 0 for tags, line feeds, marks above letters, and the second of two units
    int line = 0;
  };
  struct Image {  // from <quad size= x= y= width= height= />
    int start, end;
    Rect rect, uv;
  };

  // Layouts that were asked for lately are kept, so that callers may ask in each frame.
  static Ref<const TextLayout> Of(std::string_view text, const TextStyle& style);
  // How far one character moves on, and how wide its drawn shape is; 0 when no font has it.
  static float Advance(char32_t character, const TextStyle& style);
  static float GlyphWidth(char32_t character, const TextStyle& style);

  const std::vector<Line>& Lines() const { return myLines; }
  const std::vector<Character>& Characters() const {
    return myCharacters;
  }  // one for each unit, and one behind the last
  const std::vector<Image>& Images() const { return myImages; }
  int VisibleCharacters() const { return myLines.back().end; }  // fewer than all when lines were cut
  // What the text needs: its widest line, and its height. Blanks at line ends don't count.
  float PreferredWidth() const { return myWidth; }
  float PreferredHeight() const { return myHeight; }
  int CharacterAt(Vector2 position) const;  // A caret that is set there stands before this character.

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
  struct Quad {  // a glyph as a part of a texture
    Rect rect, uv;
    int page;       // index in Quads::pages
    bool ownColor;  // It has the colour of a tag.
    Pixel color;
  };
  struct Quads {
    std::vector<Quad> outline, text;
    std::vector<Ref<Texture>> pages;
    int version = -1;  // see Glyphs::Version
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
