#include "engine/ui/graphic.h"

#include <cmath>

#include "engine/draw/screen.h"
#include "engine/register_component.h"
#include "engine/ui/canvas.h"
#include "engine/ui/node_rect.h"

REGISTER_COMPONENT(Graphic)
REGISTER_COMPONENT(Label)
REGISTER_COMPONENT(Picture)
REGISTER_COMPONENT(RawImage)

// ---- texts

TextStyle Label::Style(Vector2 box) const {
  auto& theme = Theme::Of(role);
  TextStyle style;
  style.font = font;
  style.size = size > 0 ? size : theme.size;
  style.scale = Canvas::PixelsPerUnit();
  style.outline = outlineWidth >= 0 ? outlineWidth : theme.outline;
  style.lineSpacing = lineSpacing;
  style.box = box;
  if (fitMin > 0) {
    style.fitMin = fitMin;
    style.fitMax = style.size;
  }
  style.anchor = alignment;
  style.excess = excess;
  style.bold = bold || theme.bold;
  style.italic = italic;
  style.wrap = wrap;
  style.growing = growing;
  style.tags = markup;
  return style;
}

// For texts that may shrink to fit their rectangle: they ask for the room that they need without that.
static TextStyle WithoutShrinking(TextStyle style) {
  style.fitMin = style.fitMax = 0;
  return style;
}

float Label::PreferredWidth() const {
  constexpr Vector2 kNoLimit{0, 0};
  return std::ceil(TextLayout::Of(text, WithoutShrinking(Style(kNoLimit)))->PreferredWidth());
}

float Label::PreferredHeight(float width) const {
  constexpr float kNoLimit = 0;
  return std::ceil(TextLayout::Of(text, WithoutShrinking(Style({width, kNoLimit})))->PreferredHeight());
}

LayoutRoom Label::RequestedRoom(int axis) {
  // The first graphic of the node is its picture, and this text the caption. The picture stays as large as it is.
  bool isCaption = node->Get<Graphic>() != this;
  if (isCaption) return {};
  auto around = static_cast<float>(padding.Total(axis));
  float text = axis == 0 ? PreferredWidth() : PreferredHeight(TextArea().width);
  return {.min = 0, .preferred = around + text};
}

Rect Label::TextArea() const {
  Rect area = node->rect->Area();
  return {area.x + static_cast<float>(padding.left), area.y + static_cast<float>(padding.bottom),
          area.width - static_cast<float>(padding.Total(/*axis=*/0)),
          area.height - static_cast<float>(padding.Total(/*axis=*/1))};
}

Ref<const TextLayout> Label::GetLayout() const { return myLayout = TextLayout::Of(text, Style(TextArea().Size())); }

void Label::Paint(Painter& painter, const Rect&) {
  if (text.empty()) return;
  auto& theme = Theme::Of(role);
  TextLook look(theme.color * color);
  look.outline = outline.a > 0 ? outline : theme.outlineColor;
  look.outline.a *= color.a;  // It fades together with the text.
  Rect area = TextArea();
  painter.Text({area.x, area.Top()}, *GetLayout(), look);
}

void Label::LateFrame() {
  // When a member changes that decides how much room the text needs, the groups around it are laid out anew.
  // Font, padding and italic aren't among them, as they are set before the first frame and stay.
  size_t hash = std::hash<std::string_view>()(text);
  for (float number : {size, outlineWidth, lineSpacing, fitMin, static_cast<float>(role), static_cast<float>(wrap),
                       static_cast<float>(bold), static_cast<float>(markup)})
    hash = hash * 31 + std::hash<float>()(number);
  if (hash == myLaidOutFor) return;
  myLaidOutFor = hash;
  Layout::RebuildLater(node);
}

// ---- pictures

namespace {

// The largest rectangle in the middle of `area` that has the proportions of `size`.
Rect WithAspect(Rect area, Vector2 size) {
  if (size.x <= 0 || size.y <= 0) return area;
  float scale = std::min(area.width / size.x, area.height / size.y);
  Vector2 fitted = size * scale, center = area.Center();
  return {center.x - fitted.x / 2, center.y - fitted.y / 2, fitted.x, fitted.y};
}

}  // namespace

void Picture::SetNativeSize() {
  if (sprite) node->rect->SetSize(sprite->rect.Size());
}

void Picture::Paint(Painter& painter, const Rect& area) {
  if (!sprite) return Theme::Draw(painter, box, area, color, fillAmount);  // a shape of the theme
  Rect shown = keepAspect ? WithAspect(area, sprite->rect.Size()) : area;
  switch (mode) {
    case PictureMode::Simple:
      return painter.Picture(shown, sprite, color);
    case PictureMode::Sliced:
      return painter.SlicedPicture(shown, sprite, color);
    case PictureMode::Tiled:
      return painter.TiledPicture(shown, sprite, color);
    case PictureMode::Filled: {  // The painter's enumerations have the same values as ours.
      FillLook fill{.kind = static_cast<FillLook::Kind>(fillMethod),
                    .amount = fillAmount,
                    .origin = static_cast<FillLook::Origin>(fillOrigin),
                    .clockwise = clockwise};
      return painter.FilledPicture(shown, sprite, fill, color);
    }
  }
}

bool Picture::IsHit(Vector2 local) const {
  // All of it catches touches, unless hitAlpha asks for an opaque pixel and there is one to be looked at.
  if (hitAlpha <= 0 || !sprite || !sprite->texture || !Screen::HasGraphics()) return true;
  Rect area = node->rect->Area();
  // The pixel of the texture that was touched. Pictures with a hitAlpha fill their whole rectangle.
  int x = static_cast<int>(sprite->rect.x + (local.x - area.x) / area.width * sprite->rect.width);
  int y = static_cast<int>(sprite->rect.y + (local.y - area.y) / area.height * sprite->rect.height);
  // The graphics processor has the texture, and takes long to give it back. So the last one asked for is kept.
  static Ref<Texture> sTexture;
  static Bitmap sImage;
  if (!(sTexture == sprite->texture)) {
    sTexture = sprite->texture;
    sImage = sTexture->Read();
  }
  if (x < 0 || y < 0 || x >= sImage.Width() || y >= sImage.Height()) return true;
  return static_cast<float>(sImage.At(x, y).a) / 255 >= hitAlpha;
}

void RawImage::SetNativeSize() {
  if (texture) node->rect->SetSize({static_cast<float>(texture->Width()), static_cast<float>(texture->Height())});
}

// A texture that comes later, as from the network, isn't replaced by a white box meanwhile.
void RawImage::Paint(Painter& painter, const Rect& area) {
  if (texture || material) painter.Picture(area, texture, uv, color);
}

bool Picture::IsOpaque() const {
  if (color.a < 1 || material || mode == PictureMode::Filled || fillAmount < 1 || keepAspect) return false;
  return sprite ? sprite->texture && sprite->texture->IsOpaque() : box == BoxStyle::Plain;
}

bool RawImage::IsOpaque() const { return color.a >= 1 && !material && texture && texture->IsOpaque(); }
