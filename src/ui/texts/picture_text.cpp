#include "ui/texts/picture_text.h"

#include "core/format.h"
#include "core/json.h"
#include "protocol/text_utils.h"
#include "startup/ab_util.h"
#include "startup/art_cache.h"

REGISTER_COMPONENT(PictureText)
REGISTER_COMPONENT(RichTextGenerator)
REGISTER_COMPONENT(MixedText)
REGISTER_COMPONENT(TextList)

// By itself this class knows no pictures, and shows the text as it is written.
void PictureText::BuildOutput(std::string_view written) { m_OutputText += written; }

// Runs a step of the base with what is laid out in place of what is written.
template <class F>
auto PictureText::WithOutput(F&& step) {
  if (mySource != text) {
    mySource = text;
    m_OutputText = Empty;
    mySprites.clear();
    BuildOutput(mySource);
  }
  // The base lays out and paints `text`, so what is shown takes its place during this step.
  std::swap(text, m_OutputText);
  struct Restore {
    PictureText& self;
    ~Restore() { std::swap(self.text, self.m_OutputText); }
  } restore{*this};
  return step();
}

LayoutRoom PictureText::RequestedRoom(int axis) {
  return WithOutput([&] { return Label::RequestedRoom(axis); });
}

void PictureText::LateFrame() {
  WithOutput([&] { Label::LateFrame(); });
}

float PictureText::PrintedWidth() {
  return WithOutput([&] { return PreferredWidth(); });
}

Ref<const TextLayout> PictureText::OutputLayout() {
  return WithOutput([&] { return GetLayout(); });
}

// The layout leaves room for each <quad> tag, and Paint draws the picture there.
void PictureText::AddPicture(Ref<Sprite> sprite, float size, float width) {
  m_OutputText += Format("<quad size={0} width={1} />", size, std::max(0.01f, width));
  mySprites.push_back(std::move(sprite));
}

// Letters reach below their line, and pictures with them.
Rect PictureText::PictureArea(const Rect& place) const {
  constexpr float kBelowLine = 0.15f;  // of the picture's height
  return {place.x, place.y - kBelowLine * place.height, place.width, place.height};
}

void PictureText::Paint(Painter& painter, const Rect& area) {
  WithOutput([&] {
    Label::Paint(painter, area);
    if (mySprites.empty()) return;
    auto layout = GetLayout();
    Rect box = TextArea();
    for (size_t i = 0; i < std::min(layout->Images().size(), mySprites.size()); ++i) {
      const Rect& room = layout->Images()[i].rect;
      if (!mySprites[i] || room.width <= 0) continue;  // A picture without room was cut off with the text.
      Rect picture = PictureArea(room);
      picture.x += box.x;
      picture.y += box.Top();
      painter.Picture(picture, mySprites[i], Color().WithAlpha(color.a));  // in its own colours
    }
  });
}

// ---- brackets

// Hands `picture` what stands in each pair of brackets. If that is no picture, it returns false, and they stay in the
// text. With `innermost` the last of several opening brackets counts, otherwise the first.
template <class F>
static void ReadBrackets(std::string_view written, Text& output, bool innermost, F picture) {
  for (;;) {
    size_t open = written.find('['), close = written.find(']', open);
    if (open == written.npos || close == written.npos) break;
    if (innermost) open = written.rfind('[', close);
    output += written.substr(0, open);
    if (!picture(written.substr(open + 1, close - open - 1))) output += written.substr(open, close + 1 - open);
    written.remove_prefix(close + 1);
  }
  output += written;
}

static float Proportion(const Ref<Sprite>& sprite) {
  return sprite && sprite->rect.height > 0 ? sprite->rect.width / sprite->rect.height : 1;
}

void RichTextGenerator::BuildOutput(std::string_view written) {
  ReadBrackets(written, m_OutputText, /*innermost=*/false, [&](std::string_view name) {
    auto sprite = ResourceManager::LoadSprite(Text(name));
    AddPicture(sprite, Style(/*box=*/{}).size, Proportion(sprite));
    return true;
  });
  if (myMaxLineWidth == INT32_MAX) return;  // no limit
  auto layout = TextLayout::Of(m_OutputText, Style({static_cast<float>(myMaxLineWidth), 0}));
  auto& lines = layout->Lines();
  // Each line that is too long gets line feeds. The last one comes first, so that the places before it stay right. The
  // layout counts characters, while `insert` counts bytes: the size of the text up to that character.
  for (size_t i = lines.size() - 1; i > 0; --i)
    if (lines[i].start == lines[i - 1].end)  // no line feed is there yet
      m_OutputText.insert(TextUtils::Shorten(m_OutputText, lines[i].start).size(), 1, '\n');
}

void MixedText::BuildOutput(std::string_view written) {
  ReadBrackets(written, m_OutputText, /*innermost=*/true, [&](std::string_view content) { return AddNamed(content); });
}

// Adds the picture that a pair of brackets names: as coin, or as "name":"coin","size":30. False when there is none.
bool MixedText::AddNamed(std::string_view content) {
  if (myAtlasData.empty() || content.empty()) return false;
  std::string name(content);
  float size = 0;  // 0: as high as the letters; below 0: the picture's own height
  if (content.find(':') != content.npos) {
    try {
      Json json = Json::Parse("{" + name + "}");
      auto* givenName = json.Find("name");
      if (!givenName) return false;
      name = givenName->AsString();
      if (auto* givenSize = json.Find("size")) size = static_cast<float>(givenSize->AsNumber());
    } catch (const std::exception&) {
      return false;
    }
  }
  Text path = myAtlasData + "/" + name;
  if (!ResourceManager::GetSpriteNamesFromAtlas(myAtlasData).contains(ABUtil::LowerPath(path))) return false;
  auto sprite = ResourceManager::LoadSprite(path);
  float height = Style(/*box=*/{}).size;
  if (size < 0)
    height = sprite->rect.height;
  else if (size > 0)
    height = size;
  AddPicture(sprite, height, Proportion(sprite));
  return true;
}
