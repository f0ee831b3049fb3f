#include "engine/draw/text_layout.h"

#include <hb.h>

#include <algorithm>
#include <bit>
#include <charconv>
#include <numeric>
#include <optional>
#include <unordered_map>

#include "core/to_number.h"
#include "engine/draw/font.h"

namespace {
// Parts of the text size: the same for all fonts, chosen so that capitals and Chinese characters
// stand in the middle of a line.
constexpr float kLineHeight = 1.2f;
constexpr float kAscent = 0.98f;     // from the top of a line to its base line
constexpr char32_t kImage = 0xFFFC;  // stands for an image among the characters

bool IsBlank(char32_t c) { return c == ' ' || c == '\t' || c == 0x3000; }
// Chinese, Japanese and Korean characters, full-width signs, images and emoji: a line may end between any two of them.
bool IsIdeograph(char32_t c) {
  return (c >= 0x2E80 && c <= 0xD7FF && !(c >= 0xA000 && c < 0xAC00)) || (c >= 0xF900 && c <= 0xFAFF) ||
         (c >= 0xFE30 && c <= 0xFE4F) || (c >= 0xFF00 && c <= 0xFFEF) || c == kImage || (c >= 0x1F000 && c <= 0x3FFFF);
}
bool IsOneOf(char32_t c, std::u32string_view set) { return set.find(c) != set.npos; }
// Signs that stand close behind a character, so that no line begins with one.
bool IsClosingSign(char32_t c) { return IsOneOf(c, U"，。、；：？！…—～·）》」』】〕〉”’％,.;:?!)]}%ー"); }
// Whether a line may end between two characters.
bool MayBreak(char32_t before, char32_t after) {
  if (IsBlank(after) || after == 0xA0 || IsClosingSign(after)) return false;
  if (IsBlank(before)) return true;
  if (IsOneOf(before, U"（《「『【〔〈“‘([{￥$")) return false;
  return IsIdeograph(before) || IsIdeograph(after) || before == '-' || before == U'—';
}

// Reads the UTF-8 character at `place`, which moves behind it. A byte that belongs to no character is given as it is.
char32_t Decode(std::string_view text, size_t& place) {
  auto byte = [&](size_t i) { return i < text.size() ? static_cast<uint8_t>(text[i]) : 0u; };
  uint32_t first = byte(place);
  ++place;
  size_t more = 0;  // bytes that follow
  if (first >= 0xF0)
    more = 3;
  else if (first >= 0xE0)
    more = 2;
  else if (first >= 0xC0)
    more = 1;
  char32_t code = more > 0 ? first & (0x3Fu >> more) : first;
  for (size_t i = 0; i < more; ++i) {
    bool belongsToIt = (byte(place + i) & 0xC0) == 0x80;
    if (!belongsToIt) return first;
    code = code << 6 | (byte(place + i) & 0x3F);
  }
  place += more;
  return code;
}

// "red", "#FF0000" or "#FF0000FF". Nothing for other texts.
std::optional<Pixel> ParseColor(std::string_view text) {
  static constexpr std::pair<std::string_view, uint32_t> kNames[] = {
      {"aqua", 0x00ffff},      {"black", 0x000000},   {"blue", 0x0000ff},    {"brown", 0xa52a2a},  {"cyan", 0x00ffff},
      {"darkblue", 0x0000a0},  {"fuchsia", 0xff00ff}, {"gray", 0x808080},    {"green", 0x008000},  {"grey", 0x808080},
      {"lightblue", 0xadd8e6}, {"lime", 0x00ff00},    {"magenta", 0xff00ff}, {"maroon", 0x800000}, {"navy", 0x000080},
      {"olive", 0x808000},     {"orange", 0xffa500},  {"purple", 0x800080},  {"red", 0xff0000},    {"silver", 0xc0c0c0},
      {"teal", 0x008080},      {"white", 0xffffff},   {"yellow", 0xffff00}};
  for (auto& [name, rgb] : kNames)
    if (name == text)
      return Pixel(static_cast<uint8_t>(rgb >> 16), static_cast<uint8_t>(rgb >> 8), static_cast<uint8_t>(rgb));
  uint32_t value = 0;
  if (!text.starts_with('#') || (text.size() != 7 && text.size() != 9)) return {};
  if (std::from_chars(text.data() + 1, text.data() + text.size(), value, 16).ptr != text.data() + text.size())
    return {};
  if (text.size() == 7) value = value << 8 | 0xff;
  return Pixel(static_cast<uint8_t>(value >> 24), static_cast<uint8_t>(value >> 16), static_cast<uint8_t>(value >> 8),
               static_cast<uint8_t>(value));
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
    // The largest size that fits lies between these two. Each try halves their distance.
    int smallest = static_cast<int>(std::max(1.f, myStyle.fitMin)), largest = static_cast<int>(myStyle.fitMax);
    while (smallest < largest) {
      int middle = (smallest + largest + 1) / 2;
      bool fits = Break(static_cast<float>(middle)) && (myBox.y <= 0 || Height() <= myBox.y);
      if (fits)
        smallest = middle;
      else
        largest = middle - 1;
    }
    // Without a largest size the text isn't fitted into its box, and has the size that its style says.
    Break(myStyle.fitMax > 0 ? static_cast<float>(smallest) : myStyle.size);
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
    int index;          // of its first UTF-16 unit
    int look;           // index in myLooks
    bool hidden;        // It is a part of a tag, or a control character.
    int image = -1;     // index of the image that it stands for
    float advance = 0;  // how far it moves the next one on, in parts of its size
    bool isRightToLeft = false;
  };
  struct Shaped {  // a glyph of the font
    const FontFace* face;
    uint32_t glyph;
    size_t character;
    float x, y;  // from the character's place
  };
  struct Line {
    size_t start, end;    // its characters
    float top = 0;        // from the first line, downwards
    float size = 0;       // of its largest text
    float width = 0;      // without blanks at its end
    float fullWidth = 0;  // with them
  };

  void Parse();
  bool ParseTag(std::string_view tag);
  bool ParseImage(std::string_view tag);
  void Shape();
  void ShapeRun(const FontFace& face, size_t start, size_t end);
  bool Break(float size);
  bool IsOneLeft(size_t start) const;
  float WidthOfRest(size_t start) const;
  void AddLine(size_t start, size_t end);
  std::vector<size_t> OrderOnScreen(size_t start, size_t end) const;
  void Place();
  float Shorten(Line& line, const FontFace& face);
  float SizeOf(const Character& c) const {
    float own = myLooks[static_cast<size_t>(c.look)].size;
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
  int myLength = 0;  // in UTF-16 units
  std::vector<Look> myLooks;
  int myLook = 0;                                            // index of the present one
  std::vector<std::pair<std::string_view, int>> myOpenTags;  // their names, with the look before each
  std::vector<Shaped> myGlyphs;
  std::vector<Line> myLines;
};

void TextBuilder::Parse() {
  std::string_view text = myLayout.myText;
  myCharacters.reserve(text.size());
  myLooks.push_back({.bold = myStyle.bold, .italic = myStyle.italic});
  for (size_t place = 0; place < text.size();) {
    bool mayBeTag = myStyle.tags && text[place] == '<';
    size_t close = mayBeTag ? text.find('>', place) : text.npos;
    size_t firstCharacter = myCharacters.size(), imagesBefore = myLayout.myImages.size();
    bool isTag = close != text.npos && ParseTag(text.substr(place + 1, close - place - 1));
    size_t end = isTag ? close + 1 : place + 1;
    while (place < end) {
      char32_t code = Decode(text, place);
      bool isControl = code < 32 && code != '\t';
      myCharacters.push_back({code, myLength, myLook, /*hidden=*/isTag || isControl});
      myLength += code > 0xFFFF ? 2 : 1;  // in UTF-16 units
    }

    // The tag of an image is hidden but for its first character, which becomes as large as the image.
    bool isImage = myLayout.myImages.size() > imagesBefore;
    if (!isImage) continue;
    TextLayout::Image& image = myLayout.myImages.back();
    image.start = myCharacters[firstCharacter].index;
    image.end = myLength;
    myLooks.push_back({.bold = false, .italic = false, .size = image.rect.height});
    myCharacters[firstCharacter] = {.code = kImage,
                                    .index = image.start,
                                    .look = static_cast<int>(myLooks.size()) - 1,
                                    .hidden = false,
                                    .image = static_cast<int>(imagesBefore),
                                    .advance = image.rect.width / image.rect.height};
  }
}

// `tag` is what stands between < and >. False when the text has no such tag, so that it is shown as it is.
bool TextBuilder::ParseTag(std::string_view tag) {
  if (tag.starts_with("quad ")) return ParseImage(tag);
  if (tag.starts_with('/')) {
    if (myOpenTags.empty() || myOpenTags.back().first != tag.substr(1)) return false;
    myLook = myOpenTags.back().second;  // that of the text before the tag was opened
    myOpenTags.pop_back();
    return true;
  }
  std::string_view name = tag.substr(0, tag.find('=')),
                   value = Unquoted(tag.substr(std::min(tag.size(), name.size() + 1)));
  Look look = myLooks[static_cast<size_t>(myLook)];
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
  myLook = static_cast<int>(myLooks.size());
  myLooks.push_back(look);
  return true;
}

// Reads <quad size= x= y= width= height= />, a part of a picture within the text. False when a number is wrong.
bool TextBuilder::ParseImage(std::string_view tag) {
  float size = myStyle.size;
  Rect uv{0, 0, 1, 1};
  std::pair<std::string_view, float*> fields[] = {
      {" size=", &size}, {" x=", &uv.x}, {" y=", &uv.y}, {" width=", &uv.width}, {" height=", &uv.height}};
  for (auto [name, field] : fields) {
    size_t start = tag.find(name);
    if (start == tag.npos) continue;
    std::string_view value = tag.substr(start + name.size());
    auto number = ToNumber<float>(Unquoted(value.substr(0, value.find_first_of(" /"))));
    if (!number) return false;
    *field = *number;
  }
  if (!(size > 0 && uv.width > 0 && uv.height > 0)) return false;
  // Parse sets where it stands in the text, and Place where on the screen.
  myLayout.myImages.push_back({.start = 0, .end = 0, .rect = {0, 0, size * uv.width / uv.height, size}, .uv = uv});
  return true;
}

// Finds the glyphs of all characters. Those that follow each other in the same font and look are shaped together, as
// they may influence each other.
void TextBuilder::Shape() {
  const FontFace* face = nullptr;  // of the characters from `start` on; null for hidden ones and images
  size_t start = 0;
  for (size_t i = 0; i <= myCharacters.size(); ++i) {
    const FontFace* next = nullptr;
    bool isShown = i < myCharacters.size() && !myCharacters[i].hidden && myCharacters[i].image < 0;
    if (isShown) {
      const Character& c = myCharacters[i];
      bool hasSameLook = i > start && c.look == myCharacters[start].look;
      // Signs without a width, which belong to the one before them.
      bool belongsToLast = (c.code >= 0x200B && c.code <= 0x200F) || (c.code >= 0xFE00 && c.code <= 0xFE0F);
      if (belongsToLast && hasSameLook)
        next = face;
      else
        next = FontFamily::Get(myStyle.font, myLooks[static_cast<size_t>(c.look)].bold).For(c.code);
      if (next == face && hasSameLook) continue;
    }
    if (face) ShapeRun(*face, start, i);
    face = next;
    start = i;
  }
}

// Finds the glyphs of some characters that all have this font and one look, and how far each moves the next one on.
void TextBuilder::ShapeRun(const FontFace& face, size_t start, size_t end) {
  static hb_buffer_t* buffer = hb_buffer_create();
  auto feature = [](const char(&tag)[5], unsigned value, size_t from, size_t to) {
    return hb_feature_t{HB_TAG(tag[0], tag[1], tag[2], tag[3]), value, static_cast<unsigned>(from),
                        static_cast<unsigned>(to)};
  };
  // Carets stand between characters, so that no two may become one sign.
  std::vector<hb_feature_t> features{feature("liga", 0, start, end), feature("clig", 0, start, end)};
  auto isLatin = [&](size_t i) { return i < end && myCharacters[i].code > ' ' && myCharacters[i].code < 0x250; };
  // Chinese fonts have wide quotation marks. Beside Latin letters the narrow ones are taken.
  for (size_t i = start; i < end; ++i) {
    if (myCharacters[i].code >= 0x2018 && myCharacters[i].code <= 0x201F &&
        (isLatin(i + 1) || (i > start && isLatin(i - 1))))
      features.push_back(feature("pwid", 1, i, i + 1));
  }
  hb_buffer_clear_contents(buffer);
  hb_buffer_set_content_type(buffer, HB_BUFFER_CONTENT_TYPE_UNICODE);
  for (size_t i = start; i < end; ++i)
    hb_buffer_add(buffer, myCharacters[i].code == '\t' ? ' ' : myCharacters[i].code, unsigned(i));
  hb_buffer_guess_segment_properties(buffer);
  bool isRightToLeft = hb_buffer_get_direction(buffer) == HB_DIRECTION_RTL;
  for (size_t i = start; i < end; ++i) myCharacters[i].isRightToLeft = isRightToLeft;
  hb_shape(face.shapes, buffer, features.data(), unsigned(features.size()));
  unsigned count = 0;
  const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer, &count);
  const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer, &count);
  for (unsigned i = 0; i < count; ++i) {
    // Lines run from left to right. Within a run of Hebrew or Arabic the last letter has the first place.
    size_t place = isRightToLeft ? start + end - 1 - glyphs[i].cluster : glyphs[i].cluster;
    Character& c = myCharacters[place];
    myGlyphs.push_back({&face, glyphs[i].codepoint, place,
                        c.advance + static_cast<float>(places[i].x_offset) * face.unit,
                        static_cast<float>(places[i].y_offset) * face.unit});
    int blanks = c.code == '\t' ? 4 : 1;  // A tab is as wide as four.
    c.advance += static_cast<float>(places[i].x_advance) * face.unit * static_cast<float>(blanks);
  }
}

// Whether the paragraph has only one Chinese character from here on, with its signs.
bool TextBuilder::IsOneLeft(size_t start) const {
  int count = 0;
  for (size_t i = start; i < myCharacters.size() && myCharacters[i].code != '\n' && count < 2; ++i) {
    const Character& c = myCharacters[i];
    if (c.hidden || IsBlank(c.code) || IsClosingSign(c.code)) continue;
    if (!IsIdeograph(c.code)) return false;
    ++count;
  }
  return count == 1;
}

// How wide the paragraph is from here on.
float TextBuilder::WidthOfRest(size_t start) const {
  float width = 0;
  for (size_t i = start; i < myCharacters.size() && myCharacters[i].code != '\n'; ++i)
    width += WidthOf(myCharacters[i]);
  return width;
}

// Makes the lines for a size of the text. False when one is wider than the box, or ends within a word.
bool TextBuilder::Break(float size) {
  constexpr size_t kNone = static_cast<size_t>(-1);
  myLayout.mySize = size;
  myLines.clear();
  bool fits = true;
  for (size_t start = 0, end = 0;; start = end) {  // line by line
    size_t breakPlace = kNone;                     // the last place where the line may end
    size_t earlierBreakPlace = kNone;              // the one before it
    size_t poorBreakPlace = kNone;  // the last one at a no-break space, which is still better than within a word
    size_t previous = kNone;        // the last character that isn't hidden
    float width = 0;
    bool isWrapped = false;
    for (end = start; end < myCharacters.size() && myCharacters[end].code != '\n'; ++end) {
      const Character& c = myCharacters[end];
      if (c.hidden) continue;
      if (previous != kNone && MayBreak(myCharacters[previous].code, c.code)) {
        earlierBreakPlace = breakPlace;
        breakPlace = end;
      }
      if (previous != kNone && myCharacters[previous].code == 0xA0) poorBreakPlace = end;
      width += WidthOf(c);
      isWrapped = myStyle.wrap && previous != kNone && !IsBlank(c.code) && IsTooWide(width);
      if (isWrapped) break;
      previous = end;
    }

    // The character at `end` finds no room. The line ends there only if there is no better place before it.
    if (isWrapped) {
      if (breakPlace != kNone)
        end = breakPlace;
      else if (poorBreakPlace != kNone)
        end = poorBreakPlace;
      fits &= breakPlace != kNone;
      // A single character in the last line looks forgotten. It gets the one before it for company, or a short word.
      if (!myStyle.growing && earlierBreakPlace != kNone && IsOneLeft(end)) {
        constexpr float kShort = 8;  // times the size of the text
        float lastLine = WidthOfRest(earlierBreakPlace);
        if (lastLine <= kShort * size && !IsTooWide(lastLine)) end = earlierBreakPlace;
      }
    }

    AddLine(start, end);
    fits &= !IsTooWide(myLines.back().width);
    if (end == myCharacters.size()) return fits;
    if (!isWrapped) ++end;  // behind the line feed
  }
}

void TextBuilder::AddLine(size_t start, size_t end) {
  Line line{start, end};
  for (size_t i = start; i < end; ++i) {
    const Character& c = myCharacters[i];
    if (c.hidden) continue;
    line.size = std::max(line.size, SizeOf(c));
    line.fullWidth += WidthOf(c);
    if (!IsBlank(c.code)) line.width = line.fullWidth;  // Blanks at the end of the line don't count.
  }
  if (line.size == 0) line.size = myLayout.mySize;  // The line is empty.
  if (!myLines.empty()) line.top = myLines.back().top + myLines.back().size * kLineHeight * myStyle.lineSpacing;
  myLines.push_back(line);
}

// Takes as many characters off the end of a line as three dots need room, and then the blanks before these. Returns the
// width of the dots.
float TextBuilder::Shorten(Line& line, const FontFace& face) {
  float dots = face.Advance(face.Glyph('.')) * myLayout.mySize * 3;
  while (line.end > line.start && (IsTooWide(line.width + dots) || IsBlank(myCharacters[line.end - 1].code))) {
    --line.end;
    line.width -= WidthOf(myCharacters[line.end]);
  }
  return dots;
}

// The characters from left to right. Hebrew or Arabic words that follow each other begin with the last one.
std::vector<size_t> TextBuilder::OrderOnScreen(size_t start, size_t end) const {
  std::vector<size_t> order(end - start);
  std::iota(order.begin(), order.end(), start);
  auto isWord = [this](size_t i) { return myCharacters[i].isRightToLeft; };
  auto isOther = [this](size_t i) {
    const Character& c = myCharacters[i];
    return !c.isRightToLeft && !c.hidden && !IsBlank(c.code);
  };
  for (auto from = order.begin(); (from = std::find_if(from, order.end(), isWord)) != order.end();) {
    auto to = std::find_if(from, order.end(), isOther);
    while (!isWord(to[-1])) --to;  // Blanks at the end stay there.
    // All is turned round, and then each word back again, as its letters stand rightly already.
    std::reverse(from, to);
    for (auto word = from; (word = std::find_if(word, to, isWord)) != to;) {
      auto wordEnd = std::find_if_not(word, to, isWord);
      std::reverse(word, wordEnd);
      word = wordEnd;
    }
    from = to;
  }
  return order;
}

// Puts everything to its place: the characters, the glyphs and the images.
void TextBuilder::Place() {
  TextLayout& out = myLayout;
  for (const Line& line : myLines) out.myWidth = std::max(out.myWidth, line.width);
  out.myHeight = Height();

  // Lines that don't fit the box are cut off, and the last one that stays may end in three dots.
  size_t lineCount = myLines.size();
  bool cutsLines = myStyle.excess != TextExcess::Show && myBox.y > 0;
  while (cutsLines && myLines.size() > 1 && Height() > myBox.y + 0.5f) myLines.pop_back();
  const FontFace* dotFace = nullptr;
  if (myStyle.excess == TextExcess::Ellipsis) dotFace = FontFamily::Get(myStyle.font, myStyle.bold).For('.');

  float alignX = static_cast<float>(static_cast<int>(myStyle.anchor) % 3) / 2,
        alignY = static_cast<float>(static_cast<int>(myStyle.anchor) / 3) / 2;  // 0, 0.5 or 1
  float boxWidth = myBox.x > 0 ? myBox.x : out.myWidth, boxHeight = myBox.y > 0 ? myBox.y : out.myHeight;
  float down = (boxHeight - Height()) * alignY;
  out.myCharacters.resize(static_cast<size_t>(myLength) + 1);
  size_t glyph = 0;  // the next one of myGlyphs
  for (size_t i = 0; i < myLines.size(); ++i) {
    Line& line = myLines[i];
    bool isLast = i + 1 == myLines.size();
    size_t next = isLast ? myCharacters.size() : myLines[i + 1].start;
    bool hasDots = dotFace && (IsTooWide(line.width) || (isLast && myLines.size() < lineCount));
    float width = hasDots ? Shorten(line, *dotFace) + line.width : line.width;
    float left = (boxWidth - width) * alignX, x = left;
    // In the layout y points up and is 0 at the upper edge of the box.
    float top = -line.top - down, base = top - line.size * kAscent;

    // Characters that were taken off for the dots, and a line feed, are 0 wide and stand at the end.
    for (size_t place : OrderOnScreen(line.start, next)) {
      const Character& c = myCharacters[place];
      float characterWidth = place < line.end ? WidthOf(c) : 0;
      out.myCharacters[static_cast<size_t>(c.index)] = {x, characterWidth, static_cast<int>(i)};
      if (c.image >= 0) out.myImages[static_cast<size_t>(c.image)].rect = {x, base, characterWidth, SizeOf(c)};
      x += characterWidth;
      bool hasTwoUnits = c.code > 0xFFFF;
      if (hasTwoUnits) out.myCharacters[static_cast<size_t>(c.index) + 1] = {x, 0, static_cast<int>(i)};
    }
    out.myCharacters.back() = {x, 0, static_cast<int>(i)};

    for (; glyph < myGlyphs.size() && myGlyphs[glyph].character < next; ++glyph) {
      const Shaped& shaped = myGlyphs[glyph];
      if (shaped.character >= line.end) continue;
      const Character& c = myCharacters[shaped.character];
      const Look& look = myLooks[static_cast<size_t>(c.look)];
      float size = SizeOf(c);
      out.myGlyphs.push_back({.face = shaped.face,
                              .glyph = shaped.glyph,
                              .x = out.myCharacters[static_cast<size_t>(c.index)].x + shaped.x * size,
                              .y = base + shaped.y * size,
                              .size = size,
                              .italic = look.italic,
                              .ownColor = look.color.has_value(),
                              .color = look.color.value_or(Pixel())});
    }
    for (int dot = 0; hasDots && dot < 3; ++dot) {
      uint32_t point = dotFace->Glyph('.');
      out.myGlyphs.push_back({dotFace, point, x, base, out.mySize, myStyle.italic, /*ownColor=*/false, {}});
      x += dotFace->Advance(point) * out.mySize;
    }
    out.myLines.push_back({.start = IndexOf(line.start),
                           .end = IndexOf(line.end),
                           .top = top,
                           .height = line.size * kLineHeight * myStyle.lineSpacing,
                           .left = left,
                           .width = width});
  }
}

// By this number TextLayout::Of finds a layout again.
static uint64_t HashOf(std::string_view text, const TextStyle& style) {
  uint64_t hash = std::hash<std::string_view>()(text) ^ std::hash<std::string>()(style.font) * 31;
  int flags = static_cast<int>(style.anchor) << 8 | static_cast<int>(style.growing) << 6 |
              static_cast<int>(style.excess) << 4 | static_cast<int>(style.bold) << 3 |
              static_cast<int>(style.italic) << 2 | static_cast<int>(style.wrap) << 1 | static_cast<int>(style.tags);
  for (float value : {style.size, style.scale, style.outline, style.box.x, style.box.y, style.lineSpacing, style.fitMin,
                      style.fitMax, static_cast<float>(flags)})
    hash = (hash ^ std::bit_cast<uint32_t>(value)) * 0x9E3779B97F4A7C15ull;
  return hash;
}

Ref<const TextLayout> TextLayout::Of(std::string_view text, const TextStyle& style) {
  // What is asked for gets into the recent layouts. When these are many they become the old ones, and what nobody has
  // asked for since the last time is forgotten.
  constexpr size_t kMostRecent = 2000;
  using Layouts = std::unordered_map<uint64_t, Ref<TextLayout>>;
  static auto &recent = *new Layouts, &old = *new Layouts;
  uint64_t hash = HashOf(text, style);
  auto findIn = [&](const Layouts& layouts) -> Ref<TextLayout> {
    auto found = layouts.find(hash);
    if (found == layouts.end()) return nullptr;
    bool isSame = found->second->myText == text && found->second->myStyle == style;
    return isSame ? found->second : nullptr;
  };
  if (auto layout = findIn(recent)) return layout;
  auto layout = findIn(old);
  if (!layout) {
    layout = New<TextLayout>();
    layout->myText = text;
    layout->myStyle = style;
    TextBuilder build(*layout);  // fills it
  }
  if (recent.size() >= kMostRecent) {
    old = std::move(recent);
    recent.clear();
  }
  recent[hash] = layout;
  return layout;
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
  size_t line = 0;  // Lines further down have a lower y.
  while (line + 1 < myLines.size() && position.y < myLines[line + 1].top) ++line;
  for (int i = myLines[line].start; i < myLines[line].end; ++i) {
    const Character& c = myCharacters[static_cast<size_t>(i)];
    bool isLeftOfMiddle = position.x < c.x + c.width / 2;
    if (c.width > 0 && isLeftOfMiddle) return i;
  }
  return myLines[line].end;
}

// The glyphs as parts of textures. They are drawn when somebody first asks for them.
const TextLayout::Quads& TextLayout::Drawn() const {
  // The version changes when the textures with the glyphs are made anew.
  if (myDrawn.version == Glyphs::Version()) return myDrawn;
  myDrawn = {};
  myDrawn.version = Glyphs::Version();
  float scale = myStyle.scale;
  auto add = [&](const Placed& placed, float outline, std::vector<Quad>& quads) {
    // Glyphs stand on whole pixels upwards, and on quarters of one sideways, for which each is drawn on its own.
    float x = std::floor(placed.x * scale * 4 + 0.5f) / 4;
    float wholeX = std::floor(x), base = std::round(placed.y * scale);
    Glyph glyph = Glyphs::Get({.face = placed.face,
                               .glyph = placed.glyph,
                               .size = placed.size * scale,
                               .outline = outline,
                               .quarter = static_cast<int>((x - wholeX) * 4),
                               .italic = placed.italic});
    if (!glyph.page) return;  // There is nothing to draw: it is a blank, or the font can't draw it.
    auto page = std::find(myDrawn.pages.begin(), myDrawn.pages.end(), glyph.page);
    int pageNumber = static_cast<int>(page - myDrawn.pages.begin());
    if (page == myDrawn.pages.end()) myDrawn.pages.push_back(glyph.page);
    const Rect& pixels = glyph.rect;
    Rect rect{(wholeX + pixels.x) / scale, (base + pixels.y) / scale, pixels.width / scale, pixels.height / scale};
    quads.push_back({rect, glyph.uv, pageNumber, placed.ownColor, placed.color});
  };
  for (const Placed& placed : myGlyphs) {
    if (myStyle.outline > 0) add(placed, myStyle.outline * scale, myDrawn.outline);
    add(placed, /*outline=*/0, myDrawn.text);
  }
  return myDrawn;
}
