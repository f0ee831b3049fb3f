#include "engine/draw/kept_scene.h"

#include <algorithm>
#include <bit>

#include "engine/draw/gpu.h"
#include "engine/draw/quality.h"

constexpr int kStillFrames = 5;  // after which the camera is taken to stand still

// A digest is a number for many others, and another one when any of them has changed. These functions add to it. They
// multiply by a prime that is usual for such numbers (FNV).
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

void KeptScene::Begin(const CameraView& camera, const Lighting& light, float shadowBlur) {
  myWorldToCamera = camera.ViewMatrix();
  myNear = camera.near;
  myShadowBlur = shadowBlur;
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

// The upright box around some points of the world, and around what lies so many units beside them.
Rect KeptScene::AreaOf(std::span<const Vector3> points, float unitsAround) const {
  if (points.empty()) return {};
  Vector2 lowerLeft{INFINITY, INFINITY}, upperRight{-INFINITY, -INFINITY};
  float nearest = INFINITY;
  Vector3 nearestPoint;
  for (Vector3 point : points) {
    float distance = myWorldToCamera.TransformPoint(point).z;
    if (distance < myNear) return Whole();  // A point behind the camera has no place on the screen.
    if (distance < nearest) {
      nearest = distance;
      nearestPoint = point;
    }
    Vector2 pixel = PixelOf(point);
    lowerLeft = {std::min(lowerLeft.x, pixel.x), std::min(lowerLeft.y, pixel.y)};
    upperRight = {std::max(upperRight.x, pixel.x), std::max(upperRight.y, pixel.y)};
  }
  // The surroundings look largest at the nearest point. The first row of the matrix is the camera's way to the right.
  Vector3 cameraRight{myWorldToCamera.At(0, 0), myWorldToCamera.At(0, 1), myWorldToCamera.At(0, 2)};
  float pixelsAround = (PixelOf(nearestPoint + cameraRight * unitsAround) - PixelOf(nearestPoint)).Length();
  constexpr float kSmoothEdge = 1;  // pixels
  return Rect::Between(lowerLeft, upperRight).Grown(pixelsAround + kSmoothEdge).Intersection(Whole());
}

// Sets what a body and its shadow may change on the screen.
void KeptScene::SetAreas(Body& body) const {
  if (!body.mesh) return;  // It is painted, and AddPainted has set its area.
  body.area = Whole();
  body.shadow = body.shadows.casts ? Whole() : Rect();
  bool keepsShape = body.material->shader->shape.empty();  // Otherwise it may reach out of its mesh.
  if (!keepsShape) return;

  std::vector<Vector3> corners;
  for (const MeshVertex& vertex : body.mesh->vertices) corners.push_back(body.toWorld.TransformPoint(vertex.position));
  // Room for the line that may be drawn around the body. The shader makes it no wider than 0.008 of the height.
  float outline = 0.01f * myView.screenSize.y;
  body.area = AreaOf(corners).Grown(outline).Intersection(Whole());
  body.shadow = {};
  bool hasShadow = body.shadows.casts && myLowestShaded <= myHighestShaded;  // Otherwise nothing takes shadows.
  if (!hasShadow) return;

  // Where the sun's rays through the corners reach what takes shadows. A very low sun counts as a little higher, as the
  // rays would otherwise have no end.
  const Vector3& rays = myView.light.direction;
  std::vector<Vector3> shaded;
  for (Vector3 corner : corners) {
    for (float height : {myLowestShaded, myHighestShaded}) {
      float rayLength = std::max(corner.y - height, 0.f) / std::max(-rays.y, 0.1f);
      shaded.push_back(corner + rays * rayLength);
    }
  }
  body.shadow = AreaOf(shaded, myShadowBlur);
}

Vector2 KeptScene::PixelOf(Vector3 point) const {
  Vector3 projected = myView.worldToPicture.ProjectPoint(point);  // -1 to 1 from one edge of the picture to the other
  return {(projected.x + 1) / 2 * myView.screenSize.x, (projected.y + 1) / 2 * myView.screenSize.y};
}

size_t KeptScene::AddBody(const Mesh& mesh, bool isNew, const Matrix4& toWorld, const Ref<Material>& material,
                          const ShaderValues* own, Color color, Shadows shadows) {
  const Bounds& local = mesh.GetBounds();
  const Vector3 &middle = local.center, &half = local.extents;
  Body body{
      .mesh = &mesh, .material = material, .color = color, .isNew = isNew, .toWorld = toWorld, .shadows = shadows};
  Digest(body.values, *material);
  if (own) Digest(body.values, *own);
  // The middle and three sides tell how far it has moved, turned or grown.
  size_t count = 0;
  for (Vector3 side : {Vector3{}, Vector3{half.x, 0, 0}, Vector3{0, half.y, 0}, Vector3{0, 0, half.z}})
    body.places[count++] = PixelOf(toWorld.TransformPoint(middle + side));
  myBodies.push_back(std::move(body));
  return myBodies.size() - 1;
}

size_t KeptScene::AddPainted(const Sheet& sheet) {
  std::vector<Vector3> corners;
  for (auto& vertex : sheet.vertices) corners.push_back(vertex.position);
  Body body;
  body.area = AreaOf(corners);
  // Two corners of its area tell how far it has moved.
  body.places = {body.area.Min(), {body.area.Right(), body.area.Top()}};
  Digest(body.values, sheet);
  myBodies.push_back(std::move(body));
  return myBodies.size() - 1;
}

// How a body has changed on the screen. `places` are some of its points there, in pixels. If none of them has moved by
// more than Gpu::kSlow pixels, the body may be drawn one frame later (Gpu::drawsSlow).
KeptScene::Change KeptScene::Compare(const Body& drawn, const Body& now) {
  if (now.isNew || !(drawn.material == now.material)) return Change::Fast;
  float farthest = 0;  // pixels on one axis
  for (size_t i = 0; i < now.places.size(); ++i) {
    Vector2 moved = now.places[i] - drawn.places[i];
    farthest = std::max({farthest, std::abs(moved.x), std::abs(moved.y)});
  }
  constexpr float kUnseen = 0.3f;  // pixels by which something may move before it is drawn anew
  if (farthest > Gpu::kSlow) return Change::Fast;
  bool looksTheSame = drawn.values == now.values && drawn.color == now.color && drawn.shadows == now.shadows;
  return farthest <= kUnseen && looksTheSame ? Change::None : Change::Slow;
}

// Whether something takes shadows above or below all that did so far. Then the shadows reach other parts of the screen
// than SetAreas has reckoned with.
bool KeptScene::NoteShadedHeights() {
  float lowest = myLowestShaded, highest = myHighestShaded;
  for (const Body& body : myBodies) {
    if (!body.shadows.takes) continue;
    Bounds bounds = body.mesh->GetBounds().Transformed(body.toWorld);
    lowest = std::min(lowest, bounds.Min().y);
    highest = std::max(highest, bounds.Max().y);
  }
  bool isNew = lowest < myLowestShaded || highest > myHighestShaded;
  myLowestShaded = lowest;
  myHighestShaded = highest;
  return isNew;
}

std::optional<ChangedParts> KeptScene::FindChanges(bool hasPicture) {
  if (myStillFrames < kStillFrames) {  // The camera moves, so that no picture is kept.
    myDrawn.clear();
    return {};
  }
  ChangedParts changed(myView.screenSize);
  bool hasJustStopped = myStillFrames == kStillFrames;  // What picture there is shows an older view.
  if (hasJustStopped) {
    myLowestShaded = INFINITY;
    myHighestShaded = -INFINITY;
  }
  bool hasOtherShadows = NoteShadedHeights();
  if (!hasPicture || hasJustStopped || hasOtherShadows) {
    changed.Add(Whole());
    for (Body& body : myBodies) SetAreas(body);
    myDrawn = std::move(myBodies);
    return changed;
  }

  CompareBodies(changed);
  myDrawn = std::move(myBodies);
  return changed;
}

// Adds the parts of the screen on which the bodies look different from the picture. A body that goes on looking as it
// was drawn is set back to that, so that the next frame is compared with what the picture shows.
void KeptScene::CompareBodies(ChangedParts& changed) {
  // Bodies come and go in the midst of the list. Those before and behind them are known by their meshes, and compared
  // one by one. `front` and `back` count them.
  size_t shorter = std::min(myDrawn.size(), myBodies.size()), front = 0, back = 0;
  auto fromBack = [](std::vector<Body>& bodies, size_t index) -> Body& { return bodies[bodies.size() - 1 - index]; };
  while (front < shorter && myDrawn[front].mesh == myBodies[front].mesh) ++front;
  while (back < shorter - front && fromBack(myDrawn, back).mesh == fromBack(myBodies, back).mesh) ++back;
  auto addAreas = [&](const Body& body) {
    changed.Add(body.area);
    changed.Add(body.shadow);
  };
  std::vector<Pair> waiting;
  auto compare = [&](const Body& drawn, Body& now) {
    Change change = Compare(drawn, now);
    if (change == Change::None) {
      now = drawn;  // Many tiny steps would otherwise never add up to a change.
    } else if (change == Change::Slow && !Gpu::drawsSlow) {
      waiting.push_back({&drawn, &now});
    } else {
      SetAreas(now);
      addAreas(drawn);
      addAreas(now);
    }
  };
  for (size_t i = 0; i < front; ++i) compare(myDrawn[i], myBodies[i]);
  for (size_t i = 0; i < back; ++i) compare(fromBack(myDrawn, i), fromBack(myBodies, i));
  for (size_t i = front; i < myDrawn.size() - back; ++i) addAreas(myDrawn[i]);
  for (size_t i = front; i < myBodies.size() - back; ++i) {
    SetAreas(myBodies[i]);
    addAreas(myBodies[i]);
  }

  AddWhatIsCut(waiting, changed);
  for (auto& [drawn, now] : waiting) *now = *drawn;
}

// The parts that are drawn anew may cut a body that could wait. The picture would show one half of it as it was, and
// the other as it is now. Such a body is therefore drawn anew as well. Its own parts may cut others in their turn.
void KeptScene::AddWhatIsCut(std::vector<Pair>& waiting, ChangedParts& changed) const {
  if (changed.IsEmpty()) return;
  for (auto& [drawn, now] : waiting) SetAreas(*now);
  bool hasGrown = true;
  while (hasGrown) {
    std::vector<Rect> parts = changed.Rects();
    std::vector<Pair> whole;
    for (auto& pair : waiting) {
      const Rect areas[] = {pair.drawn->area, pair.drawn->shadow, pair.now->area, pair.now->shadow};
      bool isCut = std::ranges::any_of(areas, [&](const Rect& area) { return ChangedParts::Touch(parts, area); });
      if (!isCut) {
        whole.push_back(pair);
        continue;
      }
      for (const Rect& area : areas) changed.Add(area);
    }
    hasGrown = whole.size() < waiting.size();
    waiting = std::move(whole);
  }
}
