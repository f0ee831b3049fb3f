#include "engine/draw/kept_scene.h"

#include <algorithm>
#include <bit>

#include "engine/draw/gpu.h"
#include "engine/draw/quality.h"

constexpr int kStillFrames = 5;  // after which the camera is taken to stand still

// A digest is a number for many others, and another one when any of them has changed. These functions add to it.
static void Digest(uint64_t& digest, uint64_t number) { digest = (digest ^ number) * 0x100000001B3 + (digest >> 32); }

static void Digest(uint64_t& digest, const ShaderValues& values) {
  for (const ShaderValues::Value& value : values.All()) {
    const Color& color = value.vector;
    for (float part : {color.r, color.g, color.b, color.a}) Digest(digest, std::bit_cast<uint32_t>(part));
    Digest(digest, Gpu::LastChange(value.texture.get()));  // The same texture may have got other pixels.
  }
}

static void Digest(uint64_t& digest, const Sheet& sheet) {
  for (auto& batch : sheet.batches) Digest(digest, Gpu::LastChange(batch.texture.get()));
  using Words = std::array<uint32_t, sizeof(Sheet::Vertex) / sizeof(uint32_t)>;
  static_assert(sizeof(Words) == sizeof(Sheet::Vertex));
  for (auto& vertex : sheet.vertices)
    for (uint32_t word : std::bit_cast<Words>(vertex)) Digest(digest, word);
}

void KeptScene::Begin(const CameraView& camera, const Lighting& light) {
  myWorldToCamera = camera.ViewMatrix();
  myNear = camera.near;
  View view{.worldToPicture = camera.ProjectionMatrix() * myWorldToCamera,
            .light = light,
            .background = camera.background,
            .screenSize = {static_cast<float>(Screen::Width()), static_cast<float>(Screen::Height())},
            .shaderLod = DrawQuality::maximumShaderLod,
            .shadowDistance = DrawQuality::shadowDistance,
            .saturation = DrawQuality::saturation};
  Digest(view.globalValues, Shader::Globals());
  myStillFrames = view == myView ? myStillFrames + 1 : 0;
  myView = view;
  myBodies.clear();
}

Rect KeptScene::AreaOf(std::span<const Vector3> points) const {
  Vector2 lowerLeft = myView.screenSize, upperRight{0, 0};
  for (Vector3 point : points) {
    bool isBehindCamera = myWorldToCamera.TransformPoint(point).z < myNear;
    if (isBehindCamera) return Whole();  // Such a point has no place on the screen.
    Vector2 pixel = PixelOf(point);
    lowerLeft = {std::min(lowerLeft.x, pixel.x), std::min(lowerLeft.y, pixel.y)};
    upperRight = {std::max(upperRight.x, pixel.x), std::max(upperRight.y, pixel.y)};
  }
  float outline = 0.01f * myView.screenSize.y + 1;  // room for the line that may be drawn around the body
  return Rect::Between(lowerLeft, upperRight).Grown(outline).Intersection(Whole());
}

void KeptScene::SetAreas(Body& body, const Bounds& bounds, bool castsShadow) const {
  // The shadow is taken to end on the ground, or below the body by its height, whatever is further.
  const Vector3& sun = myView.light.direction;
  float fall = std::max(bounds.Max().y, 2 * bounds.extents.y) + 0.5f;
  Vector3 toShadow = sun * (castsShadow ? fall / std::max(-sun.y, 0.1f) : 0);
  size_t steps = castsShadow ? body.areas.size() : 1;  // A single rectangle around a slanting way would be too large.
  for (size_t step = 0; step < steps; ++step) {
    std::array<Vector3, 16> corners;  // of the body, once where its shadow is at this step, and once at the next
    for (size_t i = 0; i < 16; ++i) {
      Vector3 half = bounds.extents;
      if (i & 1) half.x = -half.x;
      if (i & 2) half.y = -half.y;
      if (i & 4) half.z = -half.z;
      size_t reached = i & 8 ? step + 1 : step;
      corners[i] = bounds.center + half + toShadow * (static_cast<float>(reached) / static_cast<float>(steps));
    }
    body.areas[step] = AreaOf(corners);
  }
}

// Notes a body for FindChanges. Returns the box around its areas: what it and its shadow may change on the screen.
Rect KeptScene::Add(Body body) {
  Vector2 lowerLeft = myView.screenSize, upperRight{0, 0};
  for (const Rect& area : body.areas) {
    if (area == Rect()) continue;  // not used: the body has no shadow
    lowerLeft = {std::min(lowerLeft.x, area.x), std::min(lowerLeft.y, area.y)};
    upperRight = {std::max(upperRight.x, area.Right()), std::max(upperRight.y, area.Top())};
  }
  myBodies.push_back(std::move(body));
  return Rect::Between(lowerLeft, upperRight);
}

Vector2 KeptScene::PixelOf(Vector3 point) const {
  Vector3 place = myView.worldToPicture.ProjectPoint(point);
  return {(place.x + 1) / 2 * myView.screenSize.x, (place.y + 1) / 2 * myView.screenSize.y};
}

Rect KeptScene::AddBody(const Mesh& mesh, bool isNew, const Matrix4& toWorld, const Ref<Material>& material,
                        const ShaderValues* own, Color color, bool castsShadow) {
  const Bounds& local = mesh.GetBounds();
  const Vector3 &middle = local.center, &half = local.extents;
  Body body{.mesh = &mesh, .material = material, .color = color, .isNew = isNew};
  Digest(body.values, *material);
  if (own) Digest(body.values, *own);
  // The middle and three sides tell how far it has moved, turned or grown.
  size_t count = 0;
  for (Vector3 side : {Vector3{}, Vector3{half.x, 0, 0}, Vector3{0, half.y, 0}, Vector3{0, 0, half.z}})
    body.places[count++] = PixelOf(toWorld.TransformPoint(middle + side));
  bool keepsShape = material->shader->shape.empty();  // Otherwise it may reach out of its bounds.
  if (keepsShape)
    SetAreas(body, local.Transformed(toWorld), castsShadow);
  else
    body.areas[0] = Whole();
  return Add(std::move(body));
}

Rect KeptScene::AddPainted(const Sheet& sheet) {
  std::vector<Vector3> corners;
  for (auto& vertex : sheet.vertices) corners.push_back(vertex.position);
  Body body;
  if (!corners.empty()) body.areas[0] = AreaOf(corners);
  // Two corners of its area tell how far it has moved.
  body.places = {body.areas[0].Min(), {body.areas[0].Right(), body.areas[0].Top()}};
  Digest(body.values, sheet);
  return Add(std::move(body));
}

// How a body has changed on the screen. What is slow may be drawn one frame later (Gpu::drawsSlow).
KeptScene::Change KeptScene::Compare(const Body& drawn, const Body& now) {
  if (now.isNew || !(drawn.material == now.material)) return Change::Fast;
  float farthest = 0;  // pixels on one axis
  for (size_t i = 0; i < now.places.size(); ++i) {
    Vector2 way = now.places[i] - drawn.places[i];
    farthest = std::max({farthest, std::abs(way.x), std::abs(way.y)});
  }
  constexpr float kUnseen = 0.3f;  // pixels by which something may move before it is drawn anew
  if (farthest > Gpu::kSlow) return Change::Fast;
  bool looksTheSame = drawn.values == now.values && drawn.color == now.color;
  return farthest <= kUnseen && looksTheSame ? Change::None : Change::Slow;
}

std::optional<ChangedParts> KeptScene::FindChanges(bool hasPicture) {
  std::vector<Body> drawn = std::exchange(myDrawn, {});
  if (myStillFrames < kStillFrames) return {};  // The camera moves, so that no picture is kept.
  ChangedParts changed(myView.screenSize);
  bool hasJustStopped = myStillFrames == kStillFrames;  // What picture there is shows an older view.
  if (!hasPicture || hasJustStopped) {
    changed.Add(Whole());
    myDrawn = std::move(myBodies);
    return changed;
  }

  // Bodies come and go in the midst of the list. Those before and behind them are the same as before.
  size_t shorter = std::min(drawn.size(), myBodies.size()), front = 0, back = 0;
  auto fromBack = [](std::vector<Body>& bodies, size_t index) -> Body& { return bodies[bodies.size() - 1 - index]; };
  while (front < shorter && drawn[front].mesh == myBodies[front].mesh) ++front;
  while (back < shorter - front && fromBack(drawn, back).mesh == fromBack(myBodies, back).mesh) ++back;
  auto add = [&](const Body& body) {
    for (const Rect& area : body.areas) changed.Add(area);
  };
  // Whether something can't wait for the next frame: first of all, what has come or gone.
  bool hasFast = front + back < std::max(drawn.size(), myBodies.size());
  auto compare = [&](const Body& before, Body& now) {
    Change change = Compare(before, now);
    if (change == Change::None) {
      now = before;  // The picture still shows that one. Else many tiny steps would never add up to a change.
      return;
    }
    if (change == Change::Fast) hasFast = true;
    add(before);
    add(now);
  };
  for (size_t i = 0; i < front; ++i) compare(drawn[i], myBodies[i]);
  for (size_t i = 0; i < back; ++i) compare(fromBack(drawn, i), fromBack(myBodies, i));
  for (size_t i = front; i < drawn.size() - back; ++i) add(drawn[i]);
  for (size_t i = front; i < myBodies.size() - back; ++i) add(myBodies[i]);
  if (!hasFast && !Gpu::drawsSlow) {  // All of it waits, and the picture stays as it is.
    myDrawn = std::move(drawn);
    return ChangedParts(myView.screenSize);
  }
  myDrawn = std::move(myBodies);
  return changed;
}
