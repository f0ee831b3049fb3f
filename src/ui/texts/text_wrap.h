#pragma once
// Line breaks at any letter, for texts whose language has no blanks between its words.

#include "core/containers.h"
#include "core/vector.h"

class Label;

// Breaks texts into lines and pages for a label that doesn't wrap by itself: at any letter, with the tags
// <b>, <i> and <color=…> kept whole. Blanks are `spaceWidth` wide.
struct UGUITextWrapWithWhitespace {
  static Text GetWrapText(std::string_view context, const Label& text);
  // Tags that are open at the end of a page are closed there and opened again on the next one.
  static List<Text> GetWrapPages(std::string_view context, const Label& text);
  static Text WrapLine(std::string_view line, const Label& text, float spaceWidth);
  static Text WrapLine(std::string_view line, const Label& text, int splitLineWidth, float spaceWidth);
  static std::string_view FindTag(std::string_view str, size_t startIndex);  // the one that begins there, or none
  static void ProcessPageTag(List<Text>& pages);  // ends at a tag that closes another than the last one
};
