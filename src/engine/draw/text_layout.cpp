#include "engine/draw/text_layout.h"

#include <hb.h>

#include <bit>
#include <charconv>
#include <optional>
#include <unordered_map>

#include "core/to_number.h"
#include "engine/draw/font.h"

namespace {
// Parts of the text size: the same for all fonts, chosen so that capitals and Chinese characters
// stand in the middle of a line.
constexpr float kLineHeight = 1.2f, kAscent = 0.98f;
constexpr char32_t kImage = 0xFFFC;

bool IsBlank(char32_t c) { return c == ' ' || c == '\t' || c == 0x3000; }
// Scripts that may be broken between any two characters.
bool IsIdeograph(char32_t c) {
  return (c >= 0x2E80 && c <= 0xD7FF && !(c >= 0xA000 && c < 0xAC00)) || (c >= 0xF900 && c <= 0xFAFF) ||
         (c >= 0xFE30 && c <= 0xFE4F) || (c >= 0xFF00 && c <= 0xFFEF) || c == kImage || (c >= 0x1F000 && c <= 0x3FFFF);
}
bool IsOneOf(char32_t c, std::u32string_view set) { return set.find(c) != set.npos; }
bool MayBreak(char32_t before, char32_t after) {
  if (IsBlank(after) || IsOneOf(after, U"，。、；：？！…—～·）》」』】〕〉”’％,.;:?!)]}%ー")) return false;
  if (IsBlank(before)) return true;
  if (IsOneOf(before, U"（《「『【〔〈“‘([{￥$")) return false;
  return IsIdeograph(before) || IsIdeograph(after) || before == '-' || before == 0x2014;
}

char32_t Decode(std::string_view text, size_t& at) {  // a broken byte stands for itself
  auto byte = [&](size_t i) { return i < text.size() ? uint8_t(text[i]) : 0u; };
  uint32_t first = byte(at++);
  int more = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : first >= 0xC0 ? 1 : 0;
  char32_t code = more ? first & (0x3Fu >> more) : first;
  for (int i = 0; i < more; ++i) {
    if ((byte(at + size_t(i)) & 0xC0) != 0x80) return first;
    code = code << 6 | (byte(at + size_t(i)) & 0x3F);
  }
  at += size_t(more);
  return code;
}

std::optional<Pixel> ParseColor(std::string_view text) {
  static constexpr std::pair<std::string_view, uint32_t> kNames[] = {
      {"aqua", 0x00ffff},      {"black", 0x000000},   {"blue", 0x0000ff},    {"brown", 0xa52a2a},  {"cyan", 0x00ffff},
      {"darkblue", 0x0000a0},  {"fuchsia", 0xff00ff}, {"gray", 0x808080},    {"green", 0x008000},  {"grey", 0x808080},
      {"lightblue", 0xadd8e6}, {"lime", 0x00ff00},    {"magenta", 0xff00ff}, {"maroon", 0x800000}, {"navy", 0x000080},
      {"olive", 0x808000},     {"orange", 0xffa500},  {"purple", 0x800080},  {"red", 0xff0000},    {"silver", 0xc0c0c0},
      {"teal", 0x008080},      {"white", 0xffffff},   {"yellow", 0xffff00}};
  for (auto& [name, rgb] : kNames)
    if (name == text) return Pixel(uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb));
  uint32_t value = 0;
  if (!text.starts_with('#') || (text.size() != 7 && text.size() != 9)) return {};
  if (std::from_chars(text.data() + 1, text.data() + text.size(), value, 16).ptr != text.data() + text.size())
    return {};
  if (text.size() == 7) value = value << 8 | 0xff;
  return Pixel(uint8_t(value >> 24), uint8_t(value >> 16), uint8_t(value >> 8), uint8_t(value));
}

std::string_view Unquoted(std::string_view value) {
  bool quoted = value.size() >= 2 && (value.front() == '"' || value.front() == '\'') && value.back() == value.front();
  return quoted ? value.substr(1, value.size() - 2) : value;
}
}  // namespace

// Makes a layout: reads the characters with their tags, shapes them once without a size, and breaks
// the lines for as many sizes as best fit wants to try.
class TextBuilder {
 public:
  explicit TextBuilder(TextLayout& layout) : myLayout(layout), myStyle(layout.myStyle), myBox(myStyle.box) {
    Parse();
    Shape();
    int low = int(std::max(1.f, myStyle.fitMin)), high = int(myStyle.fitMax);
    while (low < high) {
      int middle = (low + high + 1) / 2;
      if (Break(float(middle)) && (myBox.y <= 0 || Height() <= myBox.y))
        low = middle;
      else
        high = middle - 1;
    }
    Break(myStyle.fitMax > 0 ? float(low) : myStyle.size);
    Place();
  }

 private:
  struct Look {
    bool bold, italic;
    float size = 0;  // 0 is that of the whole text
    std::optional<Pixel> color;
  };
  struct Character {
    char32_t code;
    int index, look;
    bool hidden;
    int image = -1;
    float advance = 0;  // in parts of its size
  };
  struct Shaped {
    const FontFace* face;
    uint32_t glyph;
    size_t character;
    float x, y;  // from the character's place
  };
  struct Line {
    size_t start, end;
    float top = 0, size = 0, width = 0, fullWidth = 0;  // size: of its largest text
  };

  void Parse();
  bool ParseTag(std::string_view tag);
  bool ParseImage(std::string_view tag);
  void Shape();
  void ShapeRun(const FontFace& face, size_t start, size_t end);
  bool Break(float size);  // false when the lines are wider than the box or cut through words
  void AddLine(size_t start, size_t end);
  void Place();
  float Shorten(Line& line, const FontFace& face);
  float SizeOf(const Character& c) const {
    float own = myLooks[size_t(c.look)].size;
    return own > 0 ? own : myLayout.mySize;
  }
  float WidthOf(const Character& c) const { return c.hidden ? 0 : c.advance * SizeOf(c); }
  float Bottom(const Line& line) const { return line.top + line.size * kLineHeight; }
  float Height() const { return Bottom(myLines.back()); }
  bool IsTooWide(float width) const { return myBox.x > 0 && width > myBox.x + 0.01f; }
  int IndexOf(size_t character) const {
    return character < myCharacters.size() ? myCharacters[character].index : myLength;
  }

  TextLayout& myLayout;
  const TextStyle& myStyle;
  const Vector2 myBox;
  std::vector<Character> myCharacters;
  int myLength = 0;  // UTF-16 units
  std::vector<Look> myLooks;
  int myLook = 0;
  std::vector<std::pair<std::string_view, int>> myOpenTags;  // with the look around each
  std::vector<Shaped> myGlyphs;
  std::vector<Line> myLines;
};

void TextBuilder::Parse() {
  std::string_view text = myLayout.myText;
  myCharacters.reserve(text.size());
  myLooks.push_back({myStyle.bold, myStyle.italic, 0, {}});
  for (size_t at = 0; at < text.size();) {
    size_t close = myStyle.tags && text[at] == '<' ? text.find('>', at) : text.npos;
    size_t first = myCharacters.size(), images = myLayout.myImages.size();
    bool tag = close != text.npos && ParseTag(text.substr(at + 1, close - at - 1));
    for (size_t end = tag ? close + 1 : at + 1; at < end;) {
      char32_t code = Decode(text, at);
      myCharacters.push_back({code, myLength, myLook, tag || (code < 32 && code != '\t')});
      myLength += code > 0xFFFF ? 2 : 1;
    }
    if (myLayout.myImages.size() == images) continue;
    TextLayout::Image& image = myLayout.myImages.back();
    myLooks.push_back({false, false, image.rect.height, {}});
    myCharacters[first] = {kImage,      image.start = myCharacters[first].index, int(myLooks.size()) - 1, false,
                           int(images), image.rect.width / image.rect.height};
    image.end = myLength;
  }
}

bool TextBuilder::ParseTag(std::string_view tag) {
  if (tag.starts_with("quad ")) return ParseImage(tag);
  if (tag.starts_with('/')) {
    if (myOpenTags.empty() || myOpenTags.back().first != tag.substr(1)) return false;
    myLook = myOpenTags.back().second;
    myOpenTags.pop_back();
    return true;
  }
  std::string_view name = tag.substr(0, tag.find('=')),
                   value = Unquoted(tag.substr(std::min(tag.size(), name.size() + 1)));
  Look look = myLooks[size_t(myLook)];
  if (tag == "b")
    look.bold = true;
  else if (tag == "i")
    look.italic = true;
  else if (name == "color" && ParseColor(value))
    look.color = ParseColor(value);
  else if (name == "size" && ToNumber<float>(value).value_or(0) > 0)
    look.size = *ToNumber<float>(value);
  else
    return false;
  myOpenTags.emplace_back(name, myLook);
  myLook = int(myLooks.size());
  myLooks.push_back(look);
  return true;
}

bool TextBuilder::ParseImage(std::string_view tag) {
  float size = myStyle.size;
  Rect uv{0, 0, 1, 1};
  std::pair<std::string_view, float*> fields[] = {
      {" size=", &size}, {" x=", &uv.x}, {" y=", &uv.y}, {" width=", &uv.width}, {" height=", &uv.height}};
  for (auto [name, field] : fields) {
    size_t at = tag.find(name);
    if (at == tag.npos) continue;
    std::string_view value = tag.substr(at + name.size());
    auto number = ToNumber<float>(Unquoted(value.substr(0, value.find_first_of(" /"))));
    if (!number) return false;
    *field = *number;
  }
  if (!(size > 0 && uv.width > 0 && uv.height > 0)) return false;
  myLayout.myImages.push_back({0, 0, {0, 0, size * uv.width / uv.height, size}, uv});
  return true;
}

void TextBuilder::Shape() {
  const FontFace* face = nullptr;
  size_t start = 0;
  for (size_t i = 0; i <= myCharacters.size(); ++i) {
    const FontFace* next = nullptr;
    if (i < myCharacters.size() && !myCharacters[i].hidden && myCharacters[i].image < 0) {
      const Character& c = myCharacters[i];
      bool follows = i > start && c.look == myCharacters[start].look;
      bool joins = (c.code >= 0x200B && c.code <= 0x200F) || (c.code >= 0xFE00 && c.code <= 0xFE0F);
      next = joins && follows ? face : FontFamily::Get(myStyle.font, myLooks[size_t(c.look)].bold).For(c.code);
      if (next == face && follows) continue;
    }
    if (face) ShapeRun(*face, start, i);
    face = next;
    start = i;
  }
}

void TextBuilder::ShapeRun(const FontFace& face, size_t start, size_t end) {
  static hb_buffer_t* buffer = hb_buffer_create();
  auto feature = [](const char(&tag)[5], unsigned value, size_t from, size_t to) {
    return hb_feature_t{HB_TAG(tag[0], tag[1], tag[2], tag[3]), value, unsigned(from), unsigned(to)};
  };
  // Carets stand between characters, so each keeps a shape of its own.
  std::vector<hb_feature_t> features{feature("liga", 0, start, end), feature("clig", 0, start, end)};
  auto isLatin = [&](size_t i) { return i < end && myCharacters[i].code > ' ' && myCharacters[i].code < 0x250; };
  for (size_t i = start; i < end; ++i)  // Chinese fonts have wide quotation marks, which tear other words apart
    if (myCharacters[i].code >= 0x2018 && myCharacters[i].code <= 0x201F &&
        (isLatin(i + 1) || (i > start && isLatin(i - 1))))
      features.push_back(feature("pwid", 1, i, i + 1));
  hb_buffer_clear_contents(buffer);
  hb_buffer_set_content_type(buffer, HB_BUFFER_CONTENT_TYPE_UNICODE);
  for (size_t i = start; i < end; ++i)
    hb_buffer_add(buffer, myCharacters[i].code == '\t' ? ' ' : myCharacters[i].code, unsigned(i));
  hb_buffer_guess_segment_properties(buffer);
  hb_buffer_set_direction(buffer, HB_DIRECTION_LTR);
  hb_shape(face.shapes, buffer, features.data(), unsigned(features.size()));
  unsigned count = 0;
  const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer, &count);
  const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer, &count);
  for (unsigned i = 0; i < count; ++i) {
    Character& c = myCharacters[glyphs[i].cluster];
    myGlyphs.push_back({&face, glyphs[i].codepoint, glyphs[i].cluster,
                        c.advance + float(places[i].x_offset) * face.unit, float(places[i].y_offset) * face.unit});
    c.advance += float(places[i].x_advance) * face.unit * (c.code == '\t' ? 4 : 1);
  }
}

bool TextBuilder::Break(float size) {
  myLayout.mySize = size;
  myLines.clear();
  bool fits = true;
  for (size_t start = 0, end = 0;; start = end) {
    constexpr size_t kNone = size_t(-1);
    size_t cut = kNone, poorCut = kNone, previous = kNone;  // poor: at a no-break space, rather than within a word
    float width = 0;
    bool wrapped = false;
    for (end = start; end < myCharacters.size() && myCharacters[end].code != '\n'; ++end) {
      const Character& c = myCharacters[end];
      if (c.hidden) continue;
      if (previous != kNone && MayBreak(myCharacters[previous].code, c.code)) cut = end;
      if (previous != kNone && myCharacters[previous].code == 0xA0) poorCut = end;
      width += WidthOf(c);
      if (myStyle.wrap && previous != kNone && !IsBlank(c.code) && IsTooWide(width)) {
        fits &= cut != kNone;
        end = cut != kNone ? cut : poorCut != kNone ? poorCut : end;
        wrapped = true;
        break;
      }
      previous = end;
    }
    AddLine(start, end);
    fits &= !IsTooWide(myLines.back().width);
    if (end == myCharacters.size()) return fits;
    if (!wrapped) ++end;  // the line feed
  }
}

void TextBuilder::AddLine(size_t start, size_t end) {
  Line line{start, end};
  for (size_t i = start; i < end; ++i) {
    const Character& c = myCharacters[i];
    if (c.hidden) continue;
    line.size = std::max(line.size, SizeOf(c));
    line.fullWidth += WidthOf(c);
    if (!IsBlank(c.code)) line.width = line.fullWidth;
  }
  if (line.size == 0) line.size = myLayout.mySize;
  if (!myLines.empty()) line.top = myLines.back().top + myLines.back().size * kLineHeight * myStyle.lineSpacing;
  myLines.push_back(line);
}

// Takes off a line's end what three dots need, and gives their width.
float TextBuilder::Shorten(Line& line, const FontFace& face) {
  float dots = face.Advance(face.Glyph('.')) * myLayout.mySize * 3;
  while (line.end > line.start && (IsTooWide(line.width + dots) || IsBlank(myCharacters[line.end - 1].code)))
    line.width -= WidthOf(myCharacters[--line.end]);
  return dots;
}

void TextBuilder::Place() {
  TextLayout& out = myLayout;
  for (const Line& line : myLines) {
    out.myWidth = std::max(out.myWidth, line.width);
  }
  out.myHeight = Height();
  size_t all = myLines.size();
  while (myStyle.excess != TextExcess::Show && myBox.y > 0 && myLines.size() > 1 && Height() > myBox.y + 0.5f)
    myLines.pop_back();
  const FontFace* face =
      myStyle.excess == TextExcess::Ellipsis ? FontFamily::Get(myStyle.font, myStyle.bold).For('.') : nullptr;

  float across = float(int(myStyle.anchor) % 3) / 2, down = float(int(myStyle.anchor) / 3) / 2;
  float shift = ((myBox.y > 0 ? myBox.y : out.myHeight) - Height()) * down;
  out.myCharacters.resize(size_t(myLength) + 1);
  size_t glyph = 0;
  for (size_t i = 0; i < myLines.size(); ++i) {
    Line& line = myLines[i];
    bool isLast = i + 1 == myLines.size();
    size_t next = isLast ? myCharacters.size() : myLines[i + 1].start;
    bool shorten = face && (IsTooWide(line.width) || (isLast && myLines.size() < all));
    float width = shorten ? Shorten(line, *face) + line.width : line.width;
    float left = ((myBox.x > 0 ? myBox.x : out.myWidth) - width) * across, x = left;
    float top = -line.top - shift, base = top - line.size * kAscent;
    for (size_t at = line.start; at < next; ++at) {
      const Character& c = myCharacters[at];
      float wide = at < line.end ? WidthOf(c) : 0;
      out.myCharacters[size_t(c.index)] = {x, wide, int(i)};
      x += wide;
      if (c.code > 0xFFFF) out.myCharacters[size_t(c.index) + 1] = {x, 0, int(i)};
      if (c.image >= 0) out.myImages[size_t(c.image)].rect = {x - wide, base, at < line.end ? wide : 0, SizeOf(c)};
    }
    out.myCharacters.back() = {x, 0, int(i)};
    for (; glyph < myGlyphs.size() && myGlyphs[glyph].character < next; ++glyph) {
      const Shaped& shaped = myGlyphs[glyph];
      if (shaped.character >= line.end) continue;
      const Character& c = myCharacters[shaped.character];
      const Look& look = myLooks[size_t(c.look)];
      float size = SizeOf(c);
      out.myGlyphs.push_back({shaped.face, shaped.glyph, out.myCharacters[size_t(c.index)].x + shaped.x * size,
                              base + shaped.y * size, size, look.italic, look.color.has_value(),
                              look.color.value_or(Pixel())});
    }
    for (int dot = 0; shorten && dot < 3; ++dot) {
      uint32_t point = face->Glyph('.');
      out.myGlyphs.push_back({face, point, x, base, out.mySize, myStyle.italic, false, {}});
      x += face->Advance(point) * out.mySize;
    }
    out.myLines.push_back(
        {IndexOf(line.start), IndexOf(line.end), top, line.size * kLineHeight * myStyle.lineSpacing, left, width});
  }
}

Ref<const TextLayout> TextLayout::Of(std::string_view text, const TextStyle& style) {
  // Two generations: what was asked for lately moves to the young one, the rest goes with the old one.
  static auto& young = *new std::unordered_map<uint64_t, Ref<TextLayout>>;
  static auto& old = *new std::unordered_map<uint64_t, Ref<TextLayout>>;
  constexpr size_t kGeneration = 2000;
  uint64_t key = std::hash<std::string_view>()(text) ^ std::hash<std::string>()(style.font) * 31;
  int flags = int(style.anchor) << 8 | int(style.excess) << 4 | int(style.bold) << 3 | int(style.italic) << 2 |
              int(style.wrap) << 1 | int(style.tags);
  for (float value : {style.size, style.scale, style.outline, style.box.x, style.box.y, style.lineSpacing, style.fitMin,
                      style.fitMax, float(flags)})
    key = (key ^ std::bit_cast<uint32_t>(value)) * 0x9E3779B97F4A7C15ull;
  auto at = young.find(key);
  if (at != young.end() && at->second->myText == text && at->second->myStyle == style) return at->second;
  Ref<TextLayout> layout;
  if (auto aged = old.find(key); aged != old.end() && aged->second->myText == text && aged->second->myStyle == style) {
    layout = aged->second;
  } else {
    layout = New<TextLayout>();
    layout->myText = text;
    layout->myStyle = style;
    TextBuilder build(*layout);
  }
  if (young.size() >= kGeneration) {
    old = std::move(young);
    young.clear();
  }
  return young[key] = layout;
}

float TextLayout::Advance(char32_t character, const TextStyle& style) {
  const FontFace* face = FontFamily::Get(style.font, style.bold).For(character);
  uint32_t glyph = face ? face->Glyph(character) : 0;
  return glyph ? face->Advance(glyph) * style.size : 0;
}
float TextLayout::GlyphWidth(char32_t character, const TextStyle& style) {
  const FontFace* face = FontFamily::Get(style.font, style.bold).For(character);
  uint32_t glyph = face ? face->Glyph(character) : 0;
  return glyph ? face->Width(glyph) * style.size : 0;
}

int TextLayout::CharacterAt(Vector2 position) const {
  size_t at = 0;
  while (at + 1 < myLines.size() && position.y < myLines[at + 1].top) ++at;
  for (int i = myLines[at].start; i < myLines[at].end; ++i) {
    const Character& c = myCharacters[size_t(i)];
    if (c.width > 0 && position.x < c.x + c.width / 2) return i;
  }
  return myLines[at].end;
}

const TextLayout::Quads& TextLayout::Drawn() const {
  if (myDrawn.version == Glyphs::Version()) return myDrawn;
  myDrawn = {};
  myDrawn.version = Glyphs::Version();
  float scale = myStyle.scale;
  auto add = [&](const Placed& placed, float outline, std::vector<Quad>& quads) {
    // Glyphs stand on whole pixels upwards and on quarters of one sideways.
    float x = std::floor(placed.x * scale * 4 + 0.5f) / 4, left = std::floor(x), base = std::round(placed.y * scale);
    Glyph glyph =
        Glyphs::Get({placed.face, placed.glyph, placed.size * scale, outline, int((x - left) * 4), placed.italic});
    if (!glyph.page) return;
    auto page = std::find(myDrawn.pages.begin(), myDrawn.pages.end(), glyph.page);
    int number = int(page - myDrawn.pages.begin());
    if (page == myDrawn.pages.end()) myDrawn.pages.push_back(glyph.page);
    const Rect& r = glyph.rect;
    quads.push_back({{(left + r.x) / scale, (base + r.y) / scale, r.width / scale, r.height / scale},
                     glyph.uv,
                     number,
                     placed.ownColor,
                     placed.color});
  };
  for (const Placed& placed : myGlyphs) {
    if (myStyle.outline > 0) add(placed, myStyle.outline * scale, myDrawn.outline);
    add(placed, 0, myDrawn.text);
  }
  return myDrawn;
}
