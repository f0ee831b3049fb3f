#include "engine/draw/painter.h"

#include <numbers>

#include "engine/draw/gpu.h"
#include "engine/draw/text_layout.h"

BoxLook BoxLook::Frame(Color color, float width, float radius) {
  BoxLook look(color, radius);
  look.border = width;
  return look;
}
BoxLook BoxLook::Shadow(Color color, float blur, float radius) {
  BoxLook look(color, radius);
  look.blur = blur;
  return look;
}

void Painter::Begin(const Rect& area, const Ref<Texture>& target) {
  Vector2 size = Gpu::SizeOf(target.get());
  Start(Matrix4::Orthographic(area, -10000, 10000), target, {0, 0, size.x, size.y}, false);
  mySheet.pixels = {size.x / area.width, size.y / area.height};
}

void Painter::Start(const Matrix4& projection, const Ref<Texture>& target, const Rect& part, bool inWorld) {
  Reset({});
  myClips.clear();
  mySheet.projection = projection;
  mySheet.target = target;
  mySheet.part = part;
  mySheet.inWorld = inWorld;
  myDrawCalls = 0;
}

void Painter::Reset(const Matrix4& to) {
  transform = to;
  tint = {};
  addedLight = {0, 0, 0, 0};
  grey = 0;
  additive = false;
}

void Painter::Use(const Material& material) {
  if (material.HasProperty("_Color")) tint = tint * material.GetColor("_Color");
  if (material.HasProperty("_AddColor")) addedLight = material.GetColor("_AddColor");
  if (material.HasProperty("_Grey")) grey = std::max(grey, material.GetFloat("_Grey"));
  additive = material.shader && material.shader->blend == Blend::Additive;
}

void Painter::End() {
  Flush();
  myTexture = nullptr;
  mySheet.target = nullptr;
}

void Painter::Flush() {
  if (mySheet.indices.empty()) return;
  myDrawCalls += int(mySheet.batches.size());
  if (!mySheet.inWorld && !mySheet.target) return Gpu::QueueSheet(mySheet);
  Gpu::SetTarget(mySheet.target.get(), mySheet.part);  // others may have drawn elsewhere since Begin
  mySheet.Draw();
  mySheet.Clear();
}

Rect Painter::Outer(const Rect& rect) const {
  Vector3 corner = transform.TransformPoint({rect.x, rect.y, 0}),
          across = transform.TransformDirection({rect.width, 0, 0}),
          up = transform.TransformDirection({0, rect.height, 0});
  return {corner.x + std::min(0.f, across.x) + std::min(0.f, up.x),
          corner.y + std::min(0.f, across.y) + std::min(0.f, up.y), std::abs(across.x) + std::abs(up.x),
          std::abs(across.y) + std::abs(up.y)};
}

void Painter::PushClip(const Rect& rect) {
  myClips.push_back(myClips.empty() ? Outer(rect) : Outer(rect).Intersection(myClips.back()));
}
void Painter::PopClip() {
  if (!myClips.empty()) myClips.pop_back();
}
bool Painter::IsClipped(const Rect& rect) const {
  if (myClips.empty()) return false;
  Rect seen = Outer(rect).Intersection(myClips.back());
  return seen.width <= 0 || seen.height <= 0;
}

// What all corners of the next shape share.
Sheet::Vertex Painter::Pen(const Ref<Texture>& texture, Color color) {
  Vertex pen{};
  pen.textured = bool(texture);
  if (texture) myTexture = texture;
  pen.color = color * tint;
  pen.effect = Color{addedLight.r, addedLight.g, addedLight.b, grey};
  pen.additive = additive;
  return pen;
}

void Painter::Quad(const Rect& rect, const Rect& uv, const Vertex& pen, Pixel bottom) {
  Vector3 corner = transform.TransformPoint({rect.x, rect.y, 0}),
          across = transform.TransformDirection({rect.width, 0, 0}),
          up = transform.TransformDirection({0, rect.height, 0});
  float x = rect.width / 2, y = rect.height / 2;
  Vertex corners[4] = {pen, pen, pen, pen};
  auto set = [&](Vertex& vertex, Vector3 position, Vector2 texture, Vector2 local) {
    vertex.position = position;
    vertex.uv = texture;
    vertex.local = local;
  };
  set(corners[0], corner, {uv.x, uv.y}, {-x, -y});
  set(corners[1], corner + up, {uv.x, uv.Top()}, {-x, y});
  set(corners[2], corner + up + across, {uv.Right(), uv.Top()}, {x, y});
  set(corners[3], corner + across, {uv.Right(), uv.y}, {x, -y});
  corners[0].color = corners[3].color = bottom;
  Emit(corners, 4);
}

void Painter::Emit(const Vertex* corners, size_t count) {
  if (!Screen::IsDrawing()) return;
  Vertex clipped[2][8];
  auto isInside = [&](const Rect& clip) {
    bool all = true;
    for (size_t i = 0; i < count; ++i) {
      Vector3 at = corners[i].position;
      all &= (at.x >= clip.x) & (at.x <= clip.Right()) & (at.y >= clip.y) & (at.y <= clip.Top());
    }
    return all;
  };
  if (!myClips.empty() && !isInside(myClips.back())) {
    const Rect& clip = myClips.back();
    // Cuts off what lies beyond each side in turn.
    const float sides[4][3] = {{1, 0, -clip.x}, {-1, 0, clip.Right()}, {0, 1, -clip.y}, {0, -1, clip.Top()}};
    for (int side = 0; side < 4; ++side) {
      auto inside = [&, s = sides[side]](const Vertex& v) { return v.position.x * s[0] + v.position.y * s[1] + s[2]; };
      bool all = true;
      for (size_t i = 0; i < count; ++i) all &= inside(corners[i]) >= 0;
      if (all) continue;
      Vertex* kept = clipped[corners == clipped[0]];
      size_t left = 0;
      for (size_t i = 0; i < count; ++i) {
        const Vertex &a = corners[i], &b = corners[(i + 1) % count];
        float from = inside(a), to = inside(b);
        if (from >= 0) kept[left++] = a;
        if ((from >= 0) == (to >= 0)) continue;
        float part = from / (from - to);
        Vertex& cut = kept[left++] = a;
        cut.position += (b.position - a.position) * part;
        cut.uv += (b.uv - a.uv) * part;
        cut.local += (b.local - a.local) * part;
        cut.color = Color::Lerp(a.color, b.color, part);
      }
      corners = kept;
      count = left;
    }
    if (count < 3) return;
  }
  if (!mySheet.HasRoomFor(count)) Flush();
  mySheet.Add({corners, count}, myTexture);
}

void Painter::Box(const Rect& rect, const BoxLook& look) {
  Vertex pen = Pen({}, look.top);
  Pixel bottom = look.bottom * tint;
  if (look.radius <= 0 && look.border <= 0 && look.blur <= 0) return Quad(rect, {}, pen, bottom);
  pen.shaped = true;
  pen.half = rect.Size() * 0.5f;
  pen.radius = std::min({look.radius, pen.half.x, pen.half.y});
  pen.edge = look.blur > 0 ? look.blur / 2 : -look.border;
  Quad(rect.Grown(look.blur > 0 ? look.blur / 2 : 1 / std::max(mySheet.pixels.x, 0.01f)), {}, pen, bottom);
}

void Painter::Picture(const Rect& rect, const Ref<Texture>& texture, const Rect& uv, Color color, float radius) {
  Vertex pen = Pen(texture, color);
  pen.shaped = radius > 0;
  pen.half = rect.Size() * 0.5f;
  pen.radius = std::min({radius, pen.half.x, pen.half.y});
  Quad(rect, uv, pen, pen.color);
}
void Painter::Picture(const Rect& rect, const Ref<Sprite>& sprite, Color color, float radius) {
  if (sprite && sprite->texture)
    Picture(rect, sprite->texture, sprite->TextureRect(), color, radius);
  else
    Picture(rect, Ref<Texture>(), {}, color, radius);
}

void Painter::FacingPicture(Vector3 at, float size, const Ref<Texture>& texture, const Rect& uv, Color color) {
  Vector3 x = myRight * size, y = myUp * size;
  Matrix4 before = std::exchange(transform, {{x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, 0, 0, 1, 0, at.x, at.y, at.z, 1}});
  Picture({-0.5f, -0.5f, 1, 1}, texture, uv, color, texture ? 0 : 0.5f);
  transform = before;
}

void Painter::SlicedPicture(const Rect& rect, const Ref<Sprite>& sprite, Color color, float scale, bool center) {
  if (!sprite || !sprite->texture || sprite->border == SpriteBorder()) return Picture(rect, sprite, color);
  const SpriteBorder& border = sprite->border;
  Vertex pen = Pen(sprite->texture, color);
  // Too small a rectangle shrinks the borders.
  float x = std::min(scale, rect.width / std::max(border.left + border.right, 1e-3f));
  float y = std::min(scale, rect.height / std::max(border.bottom + border.top, 1e-3f));
  const Rect &part = sprite->rect, uv = sprite->TextureRect();
  float columns[] = {rect.x, rect.x + border.left * x, rect.Right() - border.right * x, rect.Right()};
  float rows[] = {rect.y, rect.y + border.bottom * y, rect.Top() - border.top * y, rect.Top()};
  float us[] = {uv.x, uv.x + border.left / part.width * uv.width, uv.Right() - border.right / part.width * uv.width,
                uv.Right()};
  float vs[] = {uv.y, uv.y + border.bottom / part.height * uv.height, uv.Top() - border.top / part.height * uv.height,
                uv.Top()};
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column) {
      Rect piece = Rect::Between({columns[column], rows[row]}, {columns[column + 1], rows[row + 1]});
      if (piece.width <= 0 || piece.height <= 0 || (row == 1 && column == 1 && !center)) continue;
      Quad(piece, Rect::Between({us[column], vs[row]}, {us[column + 1], vs[row + 1]}), pen, pen.color);
    }
}

void Painter::TiledPicture(const Rect& rect, const Ref<Sprite>& sprite, Color color, float scale) {
  constexpr float kMostTiles = 20000;
  if (!sprite || !sprite->texture) return Picture(rect, sprite, color);
  float width = sprite->rect.width * scale, height = sprite->rect.height * scale;
  if (!(width > 0 && height > 0 && rect.width / width * (rect.height / height) < kMostTiles))
    return Picture(rect, sprite, color);
  Vertex pen = Pen(sprite->texture, color);
  Rect uv = sprite->TextureRect();
  for (float y = rect.y; y < rect.Top(); y += height)
    for (float x = rect.x; x < rect.Right(); x += width) {
      Vector2 part{std::min(1.f, (rect.Right() - x) / width), std::min(1.f, (rect.Top() - y) / height)};
      Quad({x, y, width * part.x, height * part.y}, {uv.x, uv.y, uv.width * part.x, uv.height * part.y}, pen,
           pen.color);
    }
}

void Painter::FilledPicture(const Rect& rect, const Ref<Sprite>& sprite, const FillLook& fill, Color color) {
  float amount = std::clamp(fill.amount, 0.f, 1.f);
  if (amount == 0) return;
  Vertex pen = Pen(sprite ? sprite->texture : Ref<Texture>(), color);
  Rect uv = sprite && sprite->texture ? sprite->TextureRect() : Rect();
  auto part = [](const Rect& whole, const Rect& of) {
    return Rect{whole.x + whole.width * of.x, whole.y + whole.height * of.y, whole.width * of.width,
                whole.height * of.height};
  };
  if (fill.kind != FillLook::Radial360) {
    Rect seen = fill.kind == FillLook::Horizontal ? Rect{fill.origin == FillLook::Right ? 1 - amount : 0, 0, amount, 1}
                                                  : Rect{0, fill.origin == FillLook::Top ? 1 - amount : 0, 1, amount};
    return Quad(part(rect, seen), part(uv, seen), pen, pen.color);
  }
  // A fan around the middle; angles are in eighths of a turn, clockwise from the top.
  constexpr float kBegins[] = {4, 2, 0, 6};
  auto corner = [&](float eighths) {
    float angle = eighths * std::numbers::pi_v<float> / 4, x = std::sin(angle), y = std::cos(angle);
    float reach = 2 * std::max(std::abs(x), std::abs(y));
    Vertex vertex = pen;
    vertex.uv = {uv.x + uv.width * (0.5f + x / reach), uv.y + uv.height * (0.5f + y / reach)};
    vertex.position = transform.TransformPoint(
        {rect.x + rect.width * (0.5f + x / reach), rect.y + rect.height * (0.5f + y / reach), 0});
    return vertex;
  };
  Vertex fan[3] = {pen, pen, pen};
  fan[0].uv = uv.Center();
  fan[0].position = transform.TransformPoint({rect.Center().x, rect.Center().y, 0});
  float begin = kBegins[fill.origin], end = begin + 8 * amount;
  for (float at = begin; at < end;) {
    float next = std::min(end, std::floor(at) + 1);
    fan[1] = corner(fill.clockwise ? at : 2 * begin - at);
    fan[2] = corner(fill.clockwise ? next : 2 * begin - next);
    Emit(fan, 3);
    at = next;
  }
}

void Painter::Line(std::span<const Vector2> points, float width, Color color, bool closed) {
  if (points.size() < 2) return;
  Vertex pen = Pen({}, color);
  pen.shaped = true;  // smooth along its sides
  pen.half = {1e6f, width / 2};
  float reach = width / 2 + 1 / std::max(mySheet.pixels.x, 0.01f);
  size_t count = points.size(), pieces = closed ? count : count - 1;
  auto across = [&](size_t piece) {  // to the left of a piece
    Vector2 along = points[(piece + 1) % count] - points[piece % count];
    float length = along.Length();
    return length > 0 ? Vector2{-along.y / length, along.x / length} : Vector2{0, 1};
  };
  auto set = [&](size_t point, Vertex& left, Vertex& right) {
    // Between two pieces the sides meet on the bisector; sharp corners are cut.
    Vector2 before = across(closed || point > 0 ? (point + count - 1) % count : 0);
    Vector2 after = across(closed || point + 1 < count ? point % count : count - 2), sum = before + after;
    float square = sum.x * sum.x + sum.y * sum.y;
    Vector2 side = square > 0.5f ? sum * (2 / square) : after;
    Vector2 at = points[point % count];
    left = right = pen;
    left.local.y = reach;
    right.local.y = -reach;
    left.position = transform.TransformPoint({at.x + side.x * reach, at.y + side.y * reach, 0});
    right.position = transform.TransformPoint({at.x - side.x * reach, at.y - side.y * reach, 0});
  };
  Vertex corners[4];
  for (size_t i = 0; i < pieces; ++i) {
    set(i, corners[0], corners[1]);
    set(closed ? (i + 1) % count : i + 1, corners[3], corners[2]);
    Emit(corners, 4);
  }
}

void Painter::Triangles(std::span<const PaintPoint> points, std::span<const uint16_t> indices,
                        const Ref<Texture>& texture) {
  Vertex pen = Pen(texture, {}), corners[3] = {pen, pen, pen};
  for (size_t i = 0; i + 2 < indices.size(); i += 3) {
    for (size_t corner = 0; corner < 3; ++corner) {
      if (indices[i + corner] >= points.size()) ThrowIndexError(indices[i + corner], points.size());
      const PaintPoint& point = points[indices[i + corner]];
      corners[corner].position = transform.TransformPoint(point.position);
      corners[corner].uv = point.uv;
      corners[corner].color = point.color * tint;
    }
    Emit(corners, 3);
  }
}

void Painter::Text(Vector2 topLeft, const TextLayout& text, const TextLook& look) {
  if (!Screen::IsDrawing()) return;
  const TextLayout::Quads& drawn = text.Drawn();
  Matrix4 before = transform;
  auto draw = [&](const std::vector<TextLayout::Quad>& quads, Vector2 moved, Color color, bool ownColors) {
    Vector3 origin = before.TransformPoint({topLeft.x + moved.x, topLeft.y + moved.y, 0});
    bool straight = before.At(1, 0) == 0 && before.At(0, 1) == 0;
    if (!mySheet.inWorld && straight && std::abs(before.At(0, 0) * mySheet.pixels.x / text.myStyle.scale - 1) < 0.01f) {
      origin.x =
          std::round(origin.x * mySheet.pixels.x) / mySheet.pixels.x;  // on whole pixels, as the glyphs were drawn
      origin.y = std::round(origin.y * mySheet.pixels.y) / mySheet.pixels.y;
    }
    transform.m[12] = origin.x;
    transform.m[13] = origin.y;
    transform.m[14] = origin.z;
    Vertex pen{};
    int page = -1;
    for (const TextLayout::Quad& quad : quads) {
      if (quad.page != page) pen = Pen(drawn.pages[size_t(page = quad.page)], color);
      Pixel plain = pen.color;
      if (quad.ownColor && ownColors) pen.color = Color(quad.color) * tint.WithAlpha(tint.a * color.a);
      Quad(quad.rect, quad.uv, pen, pen.color);
      pen.color = plain;
    }
  };
  const auto& widest = drawn.outline.empty() ? drawn.text : drawn.outline;
  if (look.shadow.a > 0) draw(widest, look.shadowOffset, look.shadow.WithAlpha(look.shadow.a * look.color.a), false);
  if (!drawn.outline.empty()) draw(drawn.outline, {}, look.outline.WithAlpha(look.outline.a * look.color.a), false);
  draw(drawn.text, {}, look.color, true);
  transform = before;
}
