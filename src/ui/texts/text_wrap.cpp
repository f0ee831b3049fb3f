#include "ui/texts/text_wrap.h"

#include "core/string_util.h"
#include "engine/ui/graphic.h"
#include "engine/ui/node_rect.h"
#include "ui/texts/ugui_text.h"

std::string_view UGUITextWrapWithWhitespace::FindTag(std::string_view str, size_t startIndex) {
  str.remove_prefix(startIndex);
  // Without a ">" it is no tag: `npos + 1` is 0, and the result is empty.
  if (str.starts_with("<color")) return str.substr(0, str.find('>') + 1);
  for (std::string_view tag : {"<b>", "<i>", "</b>", "</i>", "</color>"})
    if (str.starts_with(tag)) return tag;
  return {};
}

Text UGUITextWrapWithWhitespace::WrapLine(std::string_view line, const Label& text, float spaceWidth) {
  return WrapLine(line, text, static_cast<int>(text.node->rect->Width()), spaceWidth);
}

// Breaks the line before each letter that would stand further right than `splitLineWidth`. Tags take no room.
Text UGUITextWrapWithWhitespace::WrapLine(std::string_view line, const Label& text, int splitLineWidth,
                                          float spaceWidth) {
  if (static_cast<float>(splitLineWidth) > UGUIText::GetSize(text, line, spaceWidth).x) return Text(line);
  TextStyle style = text.Style(/*box=*/{});
  Text wrapped = Empty;
  int width = 0;
  while (!line.empty()) {
    if (auto tag = FindTag(line, 0); !tag.empty()) {
      wrapped += tag;
      line.remove_prefix(tag.size());
      continue;
    }
    auto rest = line;
    char32_t letter = TakeCharacter(rest);
    int advance = static_cast<int>(letter == ' ' ? spaceWidth : TextLayout::Advance(letter, style));
    if (width + advance > splitLineWidth) {
      if (width > 0) wrapped += '\n';
      width = 0;
    }
    wrapped += line.substr(0, line.size() - rest.size());
    width += advance;
    line = rest;
  }
  return wrapped;
}

static List<Text> Lines(std::string_view text) { return StringUtil::ExplodeString(text, "\n"); }

Text UGUITextWrapWithWhitespace::GetWrapText(std::string_view context, const Label& text) {
  std::string plain(context);
  for (size_t end = plain.find("\r\n"); end != plain.npos; end = plain.find("\r\n", end)) plain.erase(end, 1);
  auto lines = Lines(plain);
  constexpr int kSpaceWidth = 10;  // in units of the canvas, whatever the font size
  for (auto& line : lines) line = WrapLine(line, text, kSpaceWidth);
  Text joined = StringUtil::ImplodeString(lines, "\n");  // absent if there are no lines
  return joined.IsAbsent() ? Text(Empty) : joined;
}

List<Text> UGUITextWrapWithWhitespace::GetWrapPages(std::string_view context, const Label& text) {
  int lineHeight = std::max(1, static_cast<int>(TextLayout::Of("", text.Style(/*box=*/{}))->PreferredHeight()));
  size_t perPage = static_cast<size_t>(std::max(1, static_cast<int>(text.node->rect->Height()) / lineHeight));
  auto lines = Lines(GetWrapText(context, text));
  List<Text> pages = Empty;
  for (size_t i = 0; i < lines.size(); ++i) {
    if (i % perPage == 0) pages.push_back(Empty);
    pages.back() += lines[i] + "\n";
  }
  ProcessPageTag(pages);  // A tag like <b> can begin on one page and end on the next.
  return pages;
}

// Closes the tags that are open at the end of a page, and opens them again on the next one.
void UGUITextWrapWithWhitespace::ProcessPageTag(List<Text>& pages) {
  std::vector<std::string> open;  // as they were written
  auto closing = [](const std::string& tag) { return "</" + tag.substr(1, tag.find_first_of("=>") - 1) + ">"; };
  for (auto& page : pages) {
    std::string whole;
    for (auto& tag : open) whole += tag;
    whole += page;
    open.clear();
    for (size_t byte = 0; byte < whole.size();) {
      std::string tag(FindTag(whole, byte));
      byte += std::max<size_t>(1, tag.size());
      if (tag.starts_with("</")) {
        // The tags cross. This page and all after it stay as they are.
        if (open.empty() || closing(open.back()) != tag) return;
        open.pop_back();
      } else if (!tag.empty()) {
        open.push_back(tag);
      }
    }
    for (auto tag = open.rbegin(); tag != open.rend(); ++tag) whole += closing(*tag);
    page = whole;
  }
}
