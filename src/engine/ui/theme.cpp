#include "engine/ui/theme.h"

#include <array>

#include "engine/draw/painter.h"

namespace {

constexpr Color kBlue = Color::Hex(0x2F63CE);
constexpr Color kSky = Color::Hex(0x63A8FF);
constexpr Color kIce = Color::Hex(0xBFDcFF);
constexpr Color kGold = Color::Hex(0xFFD66B);
constexpr Color kOrange = Color::Hex(0xF58A1F);
constexpr Color kRed = Color::Hex(0xE2453D);
constexpr Color kWhite = Color::Hex(0xFFFFFF);
constexpr Color kClear = Color::Hex(0x000000, 0);

// In the order of TextRole: size, colour, width and colour of the outline, and whether the letters are bold.
constexpr Theme::RoleLook kTexts[] = {
    {26, Color::Hex(0xE9F1FF), 0, kClear, false},                         // Body
    {40, Color::Hex(0xFFFFFF), 3, Color::Hex(0x16306B), true},            // Title
    {30, Color::Hex(0xFFE08A), 2, Color::Hex(0x10234D), true},            // Heading
    {28, Color::Hex(0xFFFFFF), 2.5f, Color::Hex(0x00102E, 0.55f), true},  // Button
    {21, Color::Hex(0xBDD0F2), 0, kClear, false},                         // Small
    {30, Color::Hex(0xFFFFFF), 2, Color::Hex(0x0B1630), true},            // Number
    {24, Color::Hex(0x9DB3DE), 0, kClear, false},                         // Faint
};

// How a box is drawn. Lengths are in units of the canvas.
struct Shape {
  Color top, bottom;    // between which the colour changes
  float radius = 12;    // of the corners; 999 makes the ends round
  Color edge = kClear;  // of a line around it
  float edgeWidth = 2;
  float gloss = 0;      // 0..1: how much lighter the upper half is
  Color foot = kClear;  // a stripe below, which makes a button look thick
  float footHeight = 0;
  float shadow = 0;  // 0..1: how dark the shadow is
  float shadowSize = 0;
};

constexpr Shape ThickButton(Color top, Color bottom, Color foot) {
  return {top, bottom, 16, Color::Hex(0xFFFFFF, 0.35f), 2, 0.16f, foot, 6, 0.35f, 12};
}

// The numbers of a Shape are: upper and lower colour, radius of the corners (999: round ends), colour and width of the
// edge, gloss, colour and height of the foot, strength and size of the shadow.
const Shape& ShapeOf(BoxStyle style) {
  static const auto shapes = [] {
    std::array<Shape, static_cast<size_t>(BoxStyle::Cross) + 1> all{};
    auto set = [&](BoxStyle style, Shape shape) { all[static_cast<size_t>(style)] = shape; };
    set(BoxStyle::Dim, {Color::Hex(0x050B1A, 0.72f), Color::Hex(0x050B1A, 0.72f), 0});
    set(BoxStyle::Panel,
        {Color::Hex(0x2B4E94), Color::Hex(0x16294F), 24, Color::Hex(0x7FB2FF, 0.55f), 2.5f, 0, kClear, 0, 0.5f, 36});
    set(BoxStyle::Header, {Color::Hex(0x4C8DF2), Color::Hex(0x2A5CC0), 20, Color::Hex(0xBFDCFF, 0.5f), 2, 0.12f});
    set(BoxStyle::Group,
        {Color::Hex(0x0B1630, 0.42f), Color::Hex(0x0B1630, 0.3f), 16, Color::Hex(0x7FB2FF, 0.16f), 1.5f});
    set(BoxStyle::Row, {Color::Hex(0x35599F), Color::Hex(0x294780), 12, Color::Hex(0x9CC3FF, 0.22f), 1.5f});
    set(BoxStyle::RowChosen, {Color::Hex(0x4E86E6), Color::Hex(0x3261BA), 12, kGold, 2.5f});
    set(BoxStyle::Slot, {Color::Hex(0x14264D), Color::Hex(0x213C74), 14, Color::Hex(0x7FB2FF, 0.5f), 2});
    set(BoxStyle::Field, {Color::Hex(0x0A1530), Color::Hex(0x101F44), 12, Color::Hex(0x6C9BEA, 0.6f), 2});
    set(BoxStyle::Button, ThickButton(Color::Hex(0xFFC24A), kOrange, Color::Hex(0xA9500D)));
    set(BoxStyle::ButtonBlue, ThickButton(kSky, kBlue, Color::Hex(0x173F90)));
    set(BoxStyle::ButtonRed, ThickButton(Color::Hex(0xFF8072), kRed, Color::Hex(0x8A1F1F)));
    set(BoxStyle::ButtonQuiet, ThickButton(Color::Hex(0x5C7DB8), Color::Hex(0x3D5A92), Color::Hex(0x1E3157)));
    set(BoxStyle::Tab, {Color::Hex(0x223E77), Color::Hex(0x1A3060), 14, Color::Hex(0x7FB2FF, 0.25f), 2});
    set(BoxStyle::TabOn, {Color::Hex(0xFFC24A), kOrange, 14, Color::Hex(0xFFFFFF, 0.4f), 2, 0.16f});
    set(BoxStyle::Track, {Color::Hex(0x0A1530), Color::Hex(0x14264D), 999, Color::Hex(0x7FB2FF, 0.35f), 1.5f});
    set(BoxStyle::Bar, {kWhite, Color::Hex(0xC9C9D2), 999});
    set(BoxStyle::Knob, {kWhite, Color::Hex(0xC6D6F2), 999, Color::Hex(0x2A5CC0), 3, 0, kClear, 0, 0.4f, 10});
    set(BoxStyle::Badge, {Color::Hex(0xFF6A5C), Color::Hex(0xD92F2A), 999, kWhite, 2});
    set(BoxStyle::Bubble, {Color::Hex(0xF4F8FF), Color::Hex(0xD7E4FA), 16, kClear, 0, 0, kClear, 0, 0.35f, 16});
    set(BoxStyle::Plain, {kWhite, kWhite, 0});
    set(BoxStyle::Circle, {kWhite, kWhite, 999});
    return all;
  }();
  return shapes[static_cast<size_t>(style)];
}

void DrawBackdrop(Painter& painter, const Rect& area, Color color) {
  painter.Box(area, {Color::Hex(0x2A63B8) * color, Color::Hex(0x0B1733) * color, 0});
  // Five rays of light fall in from above. They grow wider and fade on the way down, and lean away from the middle.
  float width = area.width, top = area.Top(), bottom = area.y;
  for (int i = 0; i < 5; ++i) {
    float left = area.x + width * (0.05f + 0.2f * static_cast<float>(i));
    float rayWidth = width * 0.07f;
    float lean = (static_cast<float>(i) - 2) * width * 0.12f;
    Color light = Color::Hex(0x9CC8FF, i % 2 ? 0.10f : 0.06f) * color, faded = Color::Hex(0x9CC8FF, 0) * color;
    PaintPoint points[] = {{{left, top, 0}, {}, light},
                           {{left + rayWidth, top, 0}, {}, light},
                           {{left + rayWidth * 2 + lean, bottom, 0}, {}, faded},
                           {{left - rayWidth + lean, bottom, 0}, {}, faded}};
    constexpr uint16_t corners[] = {0, 1, 2, 0, 2, 3};
    painter.Triangles(points, corners);
  }
}

// Draws a Check, Arrow or Cross.
void DrawSign(Painter& painter, BoxStyle style, const Rect& area, Color color) {
  float size = std::min(area.width, area.height);
  auto at = [&](float x, float y) { return area.Center() + Vector2{x, y} * size; };  // counted from the middle
  auto line = [&](std::initializer_list<Vector2> points, Color ink) {
    painter.Line({points.begin(), points.size()}, size * 0.17f, ink * color);
  };
  if (style == BoxStyle::Check) return line({at(-0.3f, 0.02f), at(-0.08f, -0.22f), at(0.34f, 0.28f)}, kGold);
  if (style == BoxStyle::Arrow) return line({at(-0.5f, 0.25f), at(0, -0.25f), at(0.5f, 0.25f)}, kIce);
  line({at(-0.42f, -0.42f), at(0.42f, 0.42f)}, kWhite);
  line({at(-0.42f, 0.42f), at(0.42f, -0.42f)}, kWhite);
}

void DrawShadow(Painter& painter, const Shape& shape, const Rect& area, float radius, float alpha) {
  // The light comes from above, so the shadow lies a little lower than the box.
  Rect below{area.x, area.y - shape.shadowSize * 0.35f, area.width, area.height};
  auto shadow = BoxLook::Shadow(Color{0, 0, 0.05f, shape.shadow * alpha}, shape.shadowSize, radius);
  bool isOpaque = std::min(shape.top.a, shape.bottom.a) * alpha * painter.tint.a >= 1;
  if (isOpaque) shadow.hidden = painter.InsideOf(area, radius);  // The box covers that part, which needn't be drawn.
  painter.Box(below, shadow);
}

// Makes the upper half of a box lighter, most of all at its upper edge.
void DrawGloss(Painter& painter, const Shape& shape, const Rect& area, float radius, float alpha) {
  constexpr float kRim = 3;  // units around the gloss that stay as they are
  Rect upper = Rect{area.x + kRim, area.Center().y, area.width - 2 * kRim, area.height / 2 - kRim};
  // On average it is as strong as `gloss` says.
  Color atTop{1, 1, 1, shape.gloss * 1.6f * alpha}, atMiddle{1, 1, 1, shape.gloss * 0.4f * alpha};
  painter.Box(upper, {atTop, atMiddle, std::max(0.f, radius - kRim)});
}

}  // namespace

const Theme::RoleLook& Theme::Of(TextRole role) { return kTexts[static_cast<size_t>(role)]; }

void Theme::Draw(Painter& painter, BoxStyle style, const Rect& whole, Color color, float fill) {
  if (style == BoxStyle::None || fill <= 0) return;
  if (style == BoxStyle::Backdrop) return DrawBackdrop(painter, whole, color);
  Rect area = whole;
  auto& shape = ShapeOf(style);
  float radius = std::min({shape.radius, area.width / 2, area.height / 2});
  float shortest = std::min(area.width, 2 * radius);  // so that both ends stay round
  if (fill < 1) area.width = std::max(area.width * fill, shortest);
  bool isSign = style >= BoxStyle::Check;  // The last ones are Check, Arrow and Cross.
  if (isSign) return DrawSign(painter, style, area, color);

  // From the lowest layer to the topmost.
  if (shape.shadow > 0) DrawShadow(painter, shape, area, radius, color.a);
  if (shape.footHeight > 0) {  // a stripe below, which makes a button look thick
    painter.Box(area, {shape.foot * color, radius});
    area = {area.x, area.y + shape.footHeight, area.width, area.height - shape.footHeight};
  }
  painter.Box(area, {shape.top * color, shape.bottom * color, radius});
  if (shape.gloss > 0) DrawGloss(painter, shape, area, radius, color.a);
  if (shape.edge.a > 0) painter.Box(area, BoxLook::Frame(shape.edge * color, shape.edgeWidth, radius));
}
