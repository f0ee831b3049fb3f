#include "ui/texts/link_image_text.h"

#include "engine/ui/node_rect.h"
#include "protocol/text_utils.h"
#include "startup/art_cache.h"

REGISTER_COMPONENT(LinkImageText)

namespace {

// The value of an attribute of a tag, up to the next blank.
std::string_view Attribute(std::string_view tag, std::string_view name) {
  auto beginning = fmt::format(" {}=", name);
  size_t found = tag.find(beginning);
  if (found == tag.npos) return {};
  tag.remove_prefix(found + beginning.size());
  return tag.substr(0, tag.find_first_of(" \n>"));
}

}  // namespace

Rect LinkImageText::PictureArea(const Rect& place) const { return {place.x, place.y, place.height, place.height}; }

// Takes the tags of pictures and links out of the text, and notes where the links stand.
void LinkImageText::BuildOutput(std::string_view rest) {
  m_HrefInfos.clear();
  for (bool isLink = false; !rest.empty();) {
    // The first tag that is complete begins with the last "<" before its ">".
    size_t close = rest.find('>', rest.find('<')), open = rest.rfind('<', close);
    if (close == rest.npos) return Append(rest);
    Append(rest.substr(0, open));
    std::string_view tag = rest.substr(open, close + 1 - open);
    rest.remove_prefix(close + 1);
    // The tags that stay in the output count with all their letters, as they do in the layout's Characters().
    int textLength = TextUtils::Length(m_OutputText);
    if (tag.starts_with("<quad ")) {
      AddNamed(tag);
    } else if (!isLink && tag.starts_with("<a ") && rest.find("</a>") != rest.npos) {
      m_HrefInfos.push_back({Text(Attribute(tag, "href")), textLength, textLength});
      isLink = true;
    } else if (isLink && tag == "</a>") {
      m_HrefInfos.back().endIndex = textLength;
      isLink = false;
    } else {
      m_OutputText += tag;
    }
  }
}

// Lines may break between Chinese letters and at line feeds, but never at blanks. So these become blanks at which no
// line breaks, and a tab becomes four.
void LinkImageText::Append(std::string_view shown) {
  for (char letter : shown) {
    if (letter == ' ')
      m_OutputText += "\u00A0";
    else if (letter == '\t')
      m_OutputText += "\u00A0\u00A0\u00A0\u00A0";
    else
      m_OutputText += letter;
  }
}

// Adds the picture that a <quad> tag names. A size with "%" is a part of the letters' size.
void LinkImageText::AddNamed(std::string_view tag) {
  std::string size(Attribute(tag, "size")), width(Attribute(tag, "width"));
  float height = std::strtof(size.c_str(), nullptr);
  if (size.ends_with('%')) height *= Style(/*box=*/{}).size / 100;
  if (height <= 0) return;
  AddPicture(ResourceManager::LoadSprite(Text(Attribute(tag, "name"))), height, std::strtof(width.c_str(), nullptr));
}

void LinkImageText::OnPointerClick(PointerEvent& event) {
  auto layout = OutputLayout();
  Vector2 touched = node->rect->ScreenToLocal(event.position) - Vector2{TextArea().x, TextArea().Top()};
  auto isOn = [&](const HrefInfo& link) {
    for (int i = link.startIndex; i < link.endIndex && i < layout->VisibleCharacters(); ++i) {
      auto& character = layout->Characters()[static_cast<size_t>(i)];
      auto& line = layout->Lines()[static_cast<size_t>(character.line)];
      if (Rect{character.x, line.top - line.height, character.width, line.height}.Contains(touched)) return true;
    }
    return false;
  };
  for (auto& link : List(m_HrefInfos))  // a copy, as a listener may change the text
    if (isOn(link)) return onHrefClick(link.name);
}
