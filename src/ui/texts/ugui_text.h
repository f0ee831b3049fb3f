#pragma once
#include "core/containers.h"
#include "core/vector.h"

class Label;
struct TextStyle;

// The measures of UIUtils by the drawn shapes of the characters, and one by the layout itself.
struct UGUIText {
  static Vector2 CalculatePrintedSize(const Label& text);
  static Vector2 CalculatePrintedSize(std::string_view text, float finalLineHeight, float finalSpacingX,
                                      const TextStyle& style);
  static float GetGlyphWidth(char32_t ch, const TextStyle& style);
  static Text StripSymbols(std::string_view text);
  // What `content` takes in the place and the style of `text`. Blanks at its end count as `spaceWidth` each.
  static Vector2 GetSize(const Label& text, std::string_view content, float spaceWidth);
};
