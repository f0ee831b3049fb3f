// The texts and their measures of UIUtils, and the measures of UGUIText.

#include <cmath>

#include "core/language_manager.h"
#include "core/string_util.h"
#include "engine/ui/graphic.h"
#include "engine/ui/node_rect.h"
#include "ui/texts/ugui_text.h"
#include "ui/ui_utils.h"

// ---- measures

namespace {

// The width of a character: TextLayout::Advance counts the space behind its shape, TextLayout::GlyphWidth doesn't.
using GlyphMeasure = float (*)(char32_t, const TextStyle&);

// The room that a text takes without its tags. `spacing` lies between the letters of a line.
Vector2 Measure(std::string_view text, float lineHeight, float spacing, const TextStyle& style, GlyphMeasure glyph) {
  if (text.empty()) return {};
  Text stripped = UIUtils::StripSymbols(text);
  float x = 0, widest = 0, lines = 1;
  for (std::string_view rest = stripped; !rest.empty();) {
    char32_t ch = TakeCharacter(rest);
    if (ch == '\n') {
      widest = std::max(widest, x);
      x = 0;
      ++lines;
    } else if (float width = ch < ' ' ? 0 : glyph(ch, style); width != 0) {
      x += width + spacing;
    }
  }
  // The last line loses the gap behind its last letter. The others keep theirs, a pixel or so that nobody sees.
  return {x > widest ? x - spacing : widest, lines * lineHeight};
}

Vector2 Measure(const Label& text, GlyphMeasure glyph) {
  TextStyle style = text.Style(/*box=*/{});
  return Measure(text.text, style.size + style.lineSpacing, /*spacing=*/1, style, glyph);
}

}  // namespace

Text UIUtils::BorderText(std::string_view text) { return Format("<b>{0}</b>", text); }
Text UIUtils::EncodeColor(Color c) { return DecimalToHex(ColorToInt(c) >> 8); }  // without alpha
Text UIUtils::ColorPre(std::string_view color) { return Format("<color=#{0}>", color); }
Text UIUtils::ColorPre(Color c) { return ColorPre(EncodeColor(c)); }
Text UIUtils::ColorText(std::string_view color, std::string_view text) {
  return Format("<color=#{0}>{1}</color>", color, text);
}
Text UIUtils::ColorText(Color c, std::string_view text) { return ColorText(EncodeColor(c), text); }
Text UIUtils::DecimalToHex(uint32_t num) { return Format("{0:X6}", num & 0xFFFFFF); }
TimeSpan UIUtils::SecondToSpan(double sec) { return {static_cast<int64_t>(sec * DateTime::kTicksPerSecond)}; }
Text UIUtils::DayListToString(const List<int32_t>& list, std::string_view link) {
  return Join(list, link, DayToString);
}
Vector2 UIUtils::CalculatePrintedSize(const Label& text) { return Measure(text, TextLayout::Advance); }
Vector2 UIUtils::CalculatePrintedSize(std::string_view text, float finalLineHeight, float finalSpacingX,
                                      const TextStyle& style) {
  return Measure(text, finalLineHeight, finalSpacingX, style, TextLayout::Advance);
}
float UIUtils::GetGlyphWidth(char32_t ch, const TextStyle& style) { return TextLayout::Advance(ch, style); }

Text UGUIText::StripSymbols(std::string_view text) { return UIUtils::StripSymbols(text); }
Vector2 UGUIText::CalculatePrintedSize(const Label& text) { return Measure(text, TextLayout::GlyphWidth); }
Vector2 UGUIText::CalculatePrintedSize(std::string_view text, float finalLineHeight, float finalSpacingX,
                                       const TextStyle& style) {
  return Measure(text, finalLineHeight, finalSpacingX, style, TextLayout::GlyphWidth);
}
float UGUIText::GetGlyphWidth(char32_t ch, const TextStyle& style) { return TextLayout::GlyphWidth(ch, style); }

Vector2 UGUIText::GetSize(const Label& text, std::string_view content, float spaceWidth) {
  Text stripped = text.markup ? StripSymbols(content) : Text(content);  // else the tags are shown, and take room
  TextStyle style = text.Style({text.node->rect->Width(), 0});
  auto blanks = stripped.size() - (stripped.find_last_not_of(' ') + 1);  // at the end, where the layout leaves them out
  float height = TextLayout::Of(stripped, style)->PreferredHeight();
  style.wrap = false;
  return {TextLayout::Of(stripped, style)->PreferredWidth() + static_cast<float>(blanks) * spaceWidth, height};
}

Text UIUtils::StripSymbols(std::string_view text) {
  Text stripped(text);
  size_t start = Text::npos;
  for (size_t i = 0; i < stripped.size(); ++i) {
    if (stripped[i] == '<') start = i;
    if (stripped[i] != '>' || start == Text::npos) continue;
    stripped.erase(start, i + 1 - start);
    i = start - 1;  // The loop goes on with what followed the tag.
    start = Text::npos;
  }
  return stripped;
}

uint32_t UIUtils::ColorToInt(Color c) {
  uint32_t packed = 0;
  for (float channel : {c.r, c.g, c.b, c.a})
    packed = packed << 8 | static_cast<uint32_t>(std::nearbyint(std::clamp(channel, 0.f, 1.f) * 255));
  return packed;
}

// ---- times

// For times below one day.
Text UIUtils::SpanToString(TimeSpan span, std::string_view hour, std::string_view minute) {
  Text shown = Empty;
  if (span.Hours() > 0) shown += Format("{0}{1}", span.Hours(), hour);
  if (span.Minutes() > 0) shown += Format("{0}{1}", span.Minutes(), minute);
  return shown.empty() ? LanguageManager::GetText("不足1分钟") : shown;  // "less than a minute"
}

Text UIUtils::DayToString(int32_t day) {
  constexpr const char* kDays[] = {"日", "一", "二", "三", "四", "五", "六"};  // Sunday to Saturday
  return day >= 0 && day < 7 ? LanguageManager::GetText(kDays[day]) : ToText(day);
}
