#pragma once
// Fonts and drawn glyphs, for TextLayout alone.

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/draw/texture.h"

struct FT_FaceRec_;
struct hb_font_t;

// One file of a font. Measures are in parts of the text size.
struct FontFace {
  int id;  // counted from 0
  FT_FaceRec_* outlines;
  hb_font_t* shapes;
  float unit;                                // in which the file measures
  bool thin;                                 // Its letters must be made bold, as the file has none that are.
  uint32_t Glyph(char32_t character) const;  // 0 when it has none
  float Advance(uint32_t glyph) const;
  float Width(uint32_t glyph) const;
};

// A family in one weight, and the fonts that stand in for the characters that it lacks.
class FontFamily {
 public:
  static FontFamily& Get(const std::string& family, bool bold);
  FontFace* For(char32_t character);  // null only when there are no fonts at all

 private:
  struct Source {
    std::string file;
    int index;
    bool thin;
    std::unique_ptr<FontFace> face;
  };
  FontFamily(const std::string& family, bool bold);
  FontFace* Open(Source& source);  // null when it can't be read
  std::vector<Source> mySources;
  std::unordered_map<char32_t, FontFace*> myFaces;
};

// A glyph as it was drawn in one size. `rect` is in pixels, counted from its place on the base line.
struct Glyph {
  Ref<Texture> page;  // empty for blanks
  Rect rect, uv;
};
struct GlyphKey {
  const FontFace* face;
  uint32_t glyph;
  float size, outline;
  int quarter;  // how many quarters of a pixel it is moved to the right
  bool italic;
};
struct Glyphs {
  static Glyph Get(const GlyphKey& key);
  static int Version();  // When it changes, all glyphs must be asked for again.
};
