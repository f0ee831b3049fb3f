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
  constexpr float kDepth = 10000;  // far enough for canvases that are turned out of the picture's plane
  Start(Matrix4::Orthographic(area, -kDepth, kDepth), target, {0, 0, size.x, size.y}, /*inWorld=*/false);
  mySheet.pixelsPerUnit = {size.x / area.width, size.y / area.height};
}

// Begins to paint on these pixels (`part`) of the target. With `inWorld` the bodies that were drawn there hide what
// lies behind them.
void Painter::Start(const Matrix4& projection, const Ref<Texture>& target, const Rect& part, bool inWorld) {
  Reset(/*to=*/{});  // no transform, and plain colours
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

// What is drawn may have a tint and a grey from the nodes above it, with which those of the material are combined.
// The rest comes from the material alone.
void Painter::Use(const Material& material) {
  if (material.HasProperty("_Color")) tint = tint * material.GetColor("_Color");
  if (material.HasProperty("_AddColor")) addedLight = material.GetColor("_AddColor");
  if (material.HasProperty("_Grey")) grey = std::max(grey, material.GetFloat("_Grey"));
  additive = material.shader && material.shader->blend == Blend::Additive;
}

void Painter::End() {
  Flush();
  // Painters are used again and again, and would keep both textures alive in between.
  myTexture = nullptr;
  mySheet.target = nullptr;
}

void Painter::Flush() {
  if (mySheet.indices.empty()) return;
  myDrawCalls += static_cast<int>(mySheet.batches.size());
  bool isInterface = !mySheet.inWorld && !mySheet.target;
  if (isInterface) return Gpu::QueueSheet(mySheet);    // takes all shapes off the sheet, to draw them in the end
  Gpu::SetTarget(mySheet.target.get(), mySheet.part);  // Others may have drawn elsewhere since Begin.
  mySheet.Draw();
  mySheet.Clear();
}

Rect Painter::OuterBox(const Rect& rect) const {
  Vector3 corner = transform.TransformPoint({rect.x, rect.y, 0}),
          across = transform.TransformDirection({rect.width, 0, 0}),
          up = transform.TransformDirection({0, rect.height, 0});
  return {corner.x + std::min(0.f, across.x) + std::min(0.f, up.x),
          corner.y + std::min(0.f, across.y) + std::min(0.f, up.y), std::abs(across.x) + std::abs(up.x),
          std::abs(across.y) + std::abs(up.y)};
}

void Painter::PushClip(const Rect& rect) {
  Rect box = OuterBox(rect);
  myClips.push_back(myClips.empty() ? box : box.Intersection(myClips.back()));
}
void Painter::PopClip() {
  if (!myClips.empty()) myClips.pop_back();
}

float Painter::PixelWidth() const { return 1 / std::max(mySheet.pixelsPerUnit.x, 0.01f); }

// What all corners of the next shape have in common.
Sheet::Vertex Painter::MakePen(const Ref<Texture>& texture, Color color) {
  Vertex pen{};
  pen.textured = bool(texture);
  // A plain shape needs no texture, and so it shares the batch of the one that was used last.
  if (texture) myTexture = texture;
  pen.color = color * tint;
  pen.effect = Color{addedLight.r, addedLight.g, addedLight.b, grey};  // The opacity says how grey it is.
  pen.additive = additive;
  return pen;
}

// Draws a rectangle. `pen` has what all its corners share, but for the colour of the lower two, which may differ.
void Painter::Quad(const Rect& rect, const Rect& uv, const Vertex& pen, Pixel bottomColor) {
  Vector3 corner = transform.TransformPoint({rect.x, rect.y, 0});
  Vector3 across = transform.TransformDirection({rect.width, 0, 0});
  Vector3 up = transform.TransformDirection({0, rect.height, 0});
  Vector2 half = rect.Size() * 0.5f;
  Vertex corners[4] = {pen, pen, pen, pen};
  auto set = [&](Vertex& vertex, Vector3 position, Vector2 texturePlace, Vector2 local) {
    vertex.position = position;
    vertex.uv = texturePlace;
    vertex.local = local;
  };
  set(corners[0], corner, {uv.x, uv.y}, {-half.x, -half.y});
  set(corners[1], corner + up, {uv.x, uv.Top()}, {-half.x, half.y});
  set(corners[2], corner + up + across, {uv.Right(), uv.Top()}, {half.x, half.y});
  set(corners[3], corner + across, {uv.Right(), uv.y}, {half.x, -half.y});
  corners[0].color = corners[3].color = bottomColor;
  Emit(corners, 4);
}

static bool IsInside(const Rect& clip, std::span<const Sheet::Vertex> corners) {
  bool isInside = true;  // One result for all of them is quicker than a jump for each.
  for (auto& corner : corners) {
    Vector3 place = corner.position;
    isInside &= (place.x >= clip.x) & (place.x <= clip.Right()) & (place.y >= clip.y) & (place.y <= clip.Top());
  }
  return isInside;
}

// Copies a shape without what lies beyond a line, and returns how many corners are left. `distanceInside` tells how far
// inside of the line a corner lies; below 0 it is outside.
template <class F>
static size_t CutOff(std::span<const Sheet::Vertex> corners, F distanceInside, Sheet::Vertex* kept) {
  size_t count = 0;
  for (size_t i = 0; i < corners.size(); ++i) {
    const Sheet::Vertex &from = corners[i], &to = corners[(i + 1) % corners.size()];
    float fromInside = distanceInside(from), toInside = distanceInside(to);
    if (fromInside >= 0) kept[count++] = from;
    bool crossesLine = (fromInside >= 0) != (toInside >= 0);
    if (!crossesLine) continue;
    float part = fromInside / (fromInside - toInside);  // of the way to the next corner
    Sheet::Vertex& cut = kept[count++];
    cut = from;
    cut.position += (to.position - from.position) * part;
    cut.uv += (to.uv - from.uv) * part;
    cut.local += (to.local - from.local) * part;
    cut.color = Color::Lerp(from.color, to.color, part);
  }
  return count;
}

void Painter::Emit(const Vertex* corners, size_t count) {
  if (!Screen::IsDrawing()) return;
  Vertex clipped[2][8];  // Each of the four cuts adds a corner at most. They go from one of these into the other.
  if (!myClips.empty() && !IsInside(myClips.back(), {corners, count})) {
    const Rect& clip = myClips.back();
    struct Side {
      float x, y, offset;  // x * position.x + y * position.y + offset is the distance inside
    };
    const Side sides[] = {{1, 0, -clip.x}, {-1, 0, clip.Right()}, {0, 1, -clip.y}, {0, -1, clip.Top()}};
    int next = 0;
    for (const Side& side : sides) {
      auto distanceInside = [&](const Vertex& corner) {
        return corner.position.x * side.x + corner.position.y * side.y + side.offset;
      };
      bool isAllInside =
          std::all_of(corners, corners + count, [&](auto& corner) { return distanceInside(corner) >= 0; });
      if (isAllInside) continue;
      count = CutOff({corners, count}, distanceInside, clipped[next]);
      corners = clipped[next];
      next = 1 - next;
    }
    if (count < 3) return;
  }
  if (!mySheet.HasRoomFor(count)) Flush();
  mySheet.Add({corners, count}, myTexture);
}

void Painter::Box(const Rect& rect, const BoxLook& look) {
  Vertex pen = MakePen(/*texture=*/{}, look.top);
  Pixel bottomColor = look.bottom * tint;
  bool isPlain = look.radius <= 0 && look.border <= 0 && look.blur <= 0;
  if (isPlain) return Quad(rect, /*uv=*/{}, pen, bottomColor);
  pen.shaped = true;
  pen.half = rect.Size() * 0.5f;
  pen.radius = std::min({look.radius, pen.half.x, pen.half.y});
  float beyond = PixelWidth();  // how far the smooth edge reaches out of the rectangle
  Rect hole = look.hidden;
  if (look.border > 0) {  // a frame, which is empty
    pen.edge = -look.border;
    hole = InsideOf(rect, pen.radius).Grown(-look.border);
  }
  if (look.blur > 0) {
    beyond = look.blur / 2;  // The other half of the soft edge lies inside.
    pen.edge = beyond;
  }
  Rect whole = rect.Grown(beyond);
  // Only what is seen is drawn: four sides around the hole. They have no gradient, so a box with one is drawn whole.
  bool isHollow = hole.width > 0 && hole.height > 0 && pen.color == bottomColor;
  if (isHollow) return BoxAround(hole.Intersection(whole), whole, pen);
  Quad(whole, /*uv=*/{}, pen, bottomColor);
}

// Draws the four sides of a box around a hole in it.
void Painter::BoxAround(const Rect& hole, const Rect& whole, const Vertex& pen) {
  auto cornersOf = [&](const Rect& rect) {
    std::array<Vertex, 4> corners;
    size_t count = 0;
    for (Vector2 place : {rect.Min(), {rect.x, rect.Top()}, {rect.Right(), rect.Top()}, {rect.Right(), rect.y}}) {
      Vertex& corner = corners[count++];
      corner = pen;
      corner.position = transform.TransformPoint({place.x, place.y, 0});
      corner.local = place - whole.Center();
    }
    return corners;
  };
  auto outer = cornersOf(whole), inner = cornersOf(hole);
  for (size_t i = 0; i < 4; ++i) {
    size_t next = (i + 1) % 4;
    Vertex side[] = {outer[i], outer[next], inner[next], inner[i]};
    Emit(side, 4);
  }
}

Rect Painter::InsideOf(const Rect& rect, float radius) const {
  constexpr float kCorner = 0.3f;  // of the radius: where the diagonal meets the arc, 1 - sqrt(0.5)
  return rect.Grown(-(kCorner * radius + 2 * PixelWidth()));
}

void Painter::Picture(const Rect& rect, const Ref<Texture>& texture, const Rect& uv, Color color, float radius) {
  Vertex pen = MakePen(texture, color);
  pen.shaped = radius > 0;  // Its corners are round.
  pen.half = rect.Size() * 0.5f;
  pen.radius = std::min({radius, pen.half.x, pen.half.y});
  Quad(rect, uv, pen, pen.color);
}
void Painter::Picture(const Rect& rect, const Ref<Sprite>& sprite, Color color, float radius) {
  if (sprite && sprite->texture)
    Picture(rect, sprite->texture, sprite->TextureRect(), color, radius);
  else
    Picture(rect, Ref<Texture>(), /*uv=*/{}, color, radius);
}

void Painter::FacingPicture(Vector3 middle, float size, const Ref<Texture>& texture, const Rect& uv, Color color) {
  Vector3 x = myRight * size, y = myUp * size;  // the directions of the camera, so that the picture faces it
  Matrix4 before = transform;
  // Four numbers for each column: where x, y and z of the picture point to, and where its middle is.
  transform = {{x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, 0, 0, 1, 0, middle.x, middle.y, middle.z, 1}};
  float radius = texture ? 0 : 0.5f;  // Without a texture it is a round dot.
  Picture({-0.5f, -0.5f, 1, 1}, texture, uv, color, radius);
  transform = before;
}

void Painter::SlicedPicture(const Rect& rect, const Ref<Sprite>& sprite, Color color, float scale, bool center) {
  // Without borders nothing keeps its size, and all of the sprite is stretched, whatever `center` says.
  if (!sprite || !sprite->texture || sprite->border == SpriteBorder()) return Picture(rect, sprite, color);
  const SpriteBorder& border = sprite->border;
  Vertex pen = MakePen(sprite->texture, color);
  // In too small a rectangle the borders shrink.
  float scaleX = std::min(scale, rect.width / std::max(border.left + border.right, 1e-3f));
  float scaleY = std::min(scale, rect.height / std::max(border.bottom + border.top, 1e-3f));

  // The lines between the nine pieces, in the picture and in the texture.
  const Rect &size = sprite->rect, uv = sprite->TextureRect();
  float xs[] = {rect.x, rect.x + border.left * scaleX, rect.Right() - border.right * scaleX, rect.Right()};
  float ys[] = {rect.y, rect.y + border.bottom * scaleY, rect.Top() - border.top * scaleY, rect.Top()};
  float us[] = {uv.x, uv.x + border.left / size.width * uv.width, uv.Right() - border.right / size.width * uv.width,
                uv.Right()};
  float vs[] = {uv.y, uv.y + border.bottom / size.height * uv.height, uv.Top() - border.top / size.height * uv.height,
                uv.Top()};
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      Rect piece = Rect::Between({xs[column], ys[row]}, {xs[column + 1], ys[row + 1]});
      bool isCenter = row == 1 && column == 1;
      if (piece.width <= 0 || piece.height <= 0 || (isCenter && !center)) continue;
      Quad(piece, Rect::Between({us[column], vs[row]}, {us[column + 1], vs[row + 1]}), pen, pen.color);
    }
  }
}

void Painter::TiledPicture(const Rect& rect, const Ref<Sprite>& sprite, Color color, float scale) {
  constexpr float kMostTiles = 20000;  // More would hold up the frame.
  if (!sprite || !sprite->texture) return Picture(rect, sprite, color);
  float width = sprite->rect.width * scale, height = sprite->rect.height * scale;
  bool canRepeat = width > 0 && height > 0 && rect.width / width * (rect.height / height) < kMostTiles;
  if (!canRepeat) return Picture(rect, sprite, color);  // It is stretched instead.
  Vertex pen = MakePen(sprite->texture, color);
  Rect uv = sprite->TextureRect();
  for (float y = rect.y; y < rect.Top(); y += height) {
    for (float x = rect.x; x < rect.Right(); x += width) {
      Vector2 part{std::min(1.f, (rect.Right() - x) / width), std::min(1.f, (rect.Top() - y) / height)};
      Quad({x, y, width * part.x, height * part.y}, {uv.x, uv.y, uv.width * part.x, uv.height * part.y}, pen,
           pen.color);
    }
  }
}

// The part of a rectangle that `share` says, where a whole rectangle goes from 0 to 1.
static Rect PartOf(const Rect& whole, const Rect& share) {
  return {whole.x + whole.width * share.x, whole.y + whole.height * share.y, whole.width * share.width,
          whole.height * share.height};
}

void Painter::FilledPicture(const Rect& rect, const Ref<Sprite>& sprite, const FillLook& fill, Color color) {
  float amount = std::clamp(fill.amount, 0.f, 1.f);
  if (amount == 0) return;
  Vertex pen = MakePen(sprite ? sprite->texture : Ref<Texture>(), color);
  Rect uv = sprite && sprite->texture ? sprite->TextureRect() : Rect();
  if (fill.kind == FillLook::Horizontal) {
    Rect shown{fill.origin == FillLook::Right ? 1 - amount : 0, 0, amount, 1};
    return Quad(PartOf(rect, shown), PartOf(uv, shown), pen, pen.color);
  }
  if (fill.kind == FillLook::Vertical) {
    Rect shown{0, fill.origin == FillLook::Top ? 1 - amount : 0, 1, amount};
    return Quad(PartOf(rect, shown), PartOf(uv, shown), pen, pen.color);
  }

  // Triangles around the middle. Angles are in eighths of a turn, clockwise from the top, so that each corner of the
  // rectangle is at a whole number.
  constexpr float kStarts[] = {4, 2, 0, 6};  // by Origin: bottom, right, top, left
  auto pointOnEdge = [&](float eighths) {
    float angle = eighths * std::numbers::pi_v<float> / 4, x = std::sin(angle), y = std::cos(angle);
    // Divided by this, the point lies on the edge of a square of size 1 around the middle.
    float reach = 2 * std::max(std::abs(x), std::abs(y));
    Vector2 share{0.5f + x / reach, 0.5f + y / reach};
    Vertex vertex = pen;
    vertex.uv = uv.Min() + uv.Size() * share;
    Vector2 place = rect.Min() + rect.Size() * share;
    vertex.position = transform.TransformPoint({place.x, place.y, 0});
    return vertex;
  };
  Vertex triangle[3] = {pen, pen, pen};
  triangle[0].uv = uv.Center();
  triangle[0].position = transform.TransformPoint({rect.Center().x, rect.Center().y, 0});
  float start = kStarts[fill.origin], end = start + 8 * amount;
  // Against the clock it is the mirror image, with the start in the middle.
  auto turned = [&](float eighths) { return fill.clockwise ? eighths : start - (eighths - start); };
  for (float from = start; from < end;) {
    float to = std::min(end, std::floor(from) + 1);
    triangle[1] = pointOnEdge(turned(from));
    triangle[2] = pointOnEdge(turned(to));
    Emit(triangle, 3);
    from = to;
  }
}

void Painter::Line(std::span<const Vector2> points, float width, Color color, bool closed) {
  if (points.size() < 2) return;
  // Each piece is a box without ends, so that its sides are smooth.
  Vertex pen = MakePen(/*texture=*/{}, color);
  pen.shaped = true;
  pen.half = {1e6f, width / 2};            // so long that its ends are never in sight
  float reach = width / 2 + PixelWidth();  // from the middle of the line to where its smooth edge ends
  size_t count = points.size(), pieces = closed ? count : count - 1;
  auto leftOf = [&](size_t piece) {  // the direction to the left of a piece, 1 long
    Vector2 along = points[(piece + 1) % count] - points[piece % count];
    float length = along.Length();
    return length > 0 ? Vector2{-along.y / length, along.x / length} : Vector2{0, 1};
  };
  // Sets the two corners with which a piece ends at a point of the line. `neighbour` is the piece that it meets there.
  auto setEnd = [&](size_t piece, size_t neighbour, size_t point, Vertex& left, Vertex& right) {
    // Both pieces end on the line that halves the angle between them, so far out that they keep their width. At a sharp
    // corner that would be far away, and so each piece ends straight there.
    Vector2 own = leftOf(piece), sum = own + leftOf(neighbour);
    float lengthSquared = sum.x * sum.x + sum.y * sum.y;
    bool isSharp = lengthSquared <= 0.5f;
    Vector2 side = isSharp ? own : sum * (2 / lengthSquared);
    Vector2 place = points[point % count];
    left = right = pen;
    left.local.y = reach;
    right.local.y = -reach;
    left.position = transform.TransformPoint({place.x + side.x * reach, place.y + side.y * reach, 0});
    right.position = transform.TransformPoint({place.x - side.x * reach, place.y - side.y * reach, 0});
  };
  Vertex corners[4];
  for (size_t i = 0; i < pieces; ++i) {
    // The first and the last piece of an open line meet no other, and end as if they went on straight.
    size_t before = closed || i > 0 ? (i + pieces - 1) % pieces : i;
    size_t after = closed || i + 1 < pieces ? (i + 1) % pieces : i;
    setEnd(i, before, /*point=*/i, corners[0], corners[1]);
    setEnd(i, after, /*point=*/i + 1, corners[3], corners[2]);
    Emit(corners, 4);
  }
}

void Painter::Triangles(std::span<const PaintPoint> points, std::span<const uint16_t> indices,
                        const Ref<Texture>& texture) {
  Vertex pen = MakePen(texture, /*color=*/{}), corners[3] = {pen, pen, pen};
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
  if (!Screen::IsDrawing()) return;  // Emit asks this, too, but Drawn() would make the glyphs for nothing.
  const TextLayout::Quads& drawn = text.Drawn();
  const Matrix4 before = transform;
  const Vector2 pixels = mySheet.pixelsPerUnit;
  // Glyphs are drawn for whole pixels. When they are shown in just that size, the text must begin on one.
  bool isUpright = before.At(1, 0) == 0 && before.At(0, 1) == 0;
  bool hasDrawnSize = std::abs(before.At(0, 0) * pixels.x / text.myStyle.scale - 1) < 0.01f;
  bool isOnPixels = !mySheet.inWorld && isUpright && hasDrawnSize;

  auto draw = [&](const std::vector<TextLayout::Quad>& quads, Vector2 offset, Color color, bool usesOwnColors) {
    Vector3 origin = before.TransformPoint({topLeft.x + offset.x, topLeft.y + offset.y, 0});
    if (isOnPixels) {
      origin.x = std::round(origin.x * pixels.x) / pixels.x;
      origin.y = std::round(origin.y * pixels.y) / pixels.y;
    }
    // where the transform puts the text
    transform.m[12] = origin.x;
    transform.m[13] = origin.y;
    transform.m[14] = origin.z;
    Vertex pen{};
    int page = -1;
    for (const TextLayout::Quad& quad : quads) {
      if (quad.page != page) {
        page = quad.page;
        pen = MakePen(drawn.pages[static_cast<size_t>(page)], color);
      }
      Pixel plainColor = pen.color;
      if (quad.ownColor && usesOwnColors) pen.color = Color(quad.color) * tint.WithAlpha(tint.a * color.a);
      Quad(quad.rect, quad.uv, pen, pen.color);
      pen.color = plainColor;
    }
  };
  auto& widest = drawn.outline.empty() ? drawn.text : drawn.outline;  // It casts the shadow.
  Color shadow = look.shadow.WithAlpha(look.shadow.a * look.color.a);
  Color outline = look.outline.WithAlpha(look.outline.a * look.color.a);
  if (look.shadow.a > 0) draw(widest, look.shadowOffset, shadow, /*usesOwnColors=*/false);
  if (!drawn.outline.empty()) draw(drawn.outline, {}, outline, /*usesOwnColors=*/false);
  draw(drawn.text, {}, look.color, /*usesOwnColors=*/true);
  transform = before;
}
