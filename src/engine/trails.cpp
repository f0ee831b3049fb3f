#include "engine/trails.h"

#include "engine/draw/painter.h"
#include "engine/frame_time.h"
#include "engine/register_component.h"

REGISTER_COMPONENT(LineRenderer)
REGISTER_COMPONENT(TrailRenderer)
REGISTER_COMPONENT(WeaponTrail)

namespace {

constexpr size_t kMostPoints = 1000;  // of one ribbon, whose corners are counted in 16 bits

// Paints a ribbon. The points of its two sides come in turn.
void PaintRibbon(Painter& painter, const Renderer& renderer, const std::vector<PaintPoint>& edges) {
  std::vector<uint16_t> indices;
  for (int i = 0; i + 3 < static_cast<int>(edges.size()); i += 2)
    for (int corner : {0, 1, 3, 0, 3, 2}) indices.push_back(static_cast<uint16_t>(i + corner));  // two triangles
  bool hasMaterial = !renderer.materials.empty() && renderer.materials[0];
  painter.Triangles(edges, indices, hasMaterial ? renderer.materials[0]->GetTexture("_MainTex") : nullptr);
}

// Nothing flies or is swung that fast. The node has been put elsewhere, as by a portal, and no trail leads there.
bool HasJumped(Vector3 from, Vector3 to) {
  constexpr float kFastest = 100;  // metres a second
  return Vector3::Distance(from, to) > kFastest * FrameTime::delta;
}

// The upright box around some points and all that lies up to `margin` beside them.
Bounds Around(const auto& points, float margin) {
  if (points.empty()) return {};
  Vector3 min = points[0], max = min, room{margin, margin, margin};
  for (Vector3 point : points) {
    for (auto axis : {&Vector3::x, &Vector3::y, &Vector3::z}) {
      min.*axis = std::min(min.*axis, point.*axis);
      max.*axis = std::max(max.*axis, point.*axis);
    }
  }
  return Bounds::Between(min - room, max + room);
}

// A point on a smooth curve through all points. 2.5 is half way between points[2] and points[3].
Vector3 PointOnCurve(const std::vector<Vector3>& points, float position) {
  auto neighbour = [&](int step) {  // 0 is the last point before the position, 1 the next one
    return points[static_cast<size_t>(
        std::clamp(static_cast<int>(position) + step, 0, static_cast<int>(points.size()) - 1))];
  };
  // A cubic curve from neighbour(0), where t is 0, to neighbour(1), where t is 1. At each point it runs parallel to the
  // line between the point's neighbours.
  float t = position - std::floor(position), u = 1 - t;
  return neighbour(0) * (u * u * (1 + 2 * t)) + neighbour(1) * (t * t * (1 + 2 * u)) +
         ((neighbour(1) - neighbour(-1)) * u - (neighbour(2) - neighbour(0)) * t) * (t * u / 2);
}

}  // namespace

Matrix4 LineRenderer::LocalToWorld() const {
  // Points of the world need no transform. The node's place then only tells when it is drawn.
  return worldSpace ? Matrix4::Transform(node->Position()) : Renderer::LocalToWorld();
}

Bounds LineRenderer::LocalBounds() const {
  Bounds bounds = Around(points, std::max(startWidth, endWidth) / 2);
  // Bounds count from LocalToWorld, which lies at the node.
  if (worldSpace && !points.empty()) bounds.center -= node->Position();
  return bounds;
}

void LineRenderer::Paint(Painter& painter) const {
  size_t count = std::min(points.size(), kMostPoints);
  if (count < 2) return;
  size_t last = loop ? count : count - 1;  // A loop ends at its first point, which is counted again.
  // The edges are given in the world. Each renderer gets a new transform, so this one needn't be restored.
  Matrix4 ownToWorld = std::exchange(painter.transform, {});
  auto pointAt = [&](size_t i) {
    Vector3 point = points[i % count];
    return worldSpace ? point : ownToWorld.TransformPoint(point);
  };
  auto directionAt = [&](size_t i) {  // from the previous point to the next one
    if (loop) return pointAt(i + 1) - pointAt(i + count - 1);
    return pointAt(std::min(i + 1, last)) - pointAt(i > 0 ? i - 1 : 0);
  };
  std::vector<PaintPoint> edges;
  for (size_t i = 0; i <= last; ++i) {
    float part = static_cast<float>(i) / static_cast<float>(last);
    float width = std::lerp(startWidth, endWidth, part);
    Vector3 side = Vector3::Cross(directionAt(i), painter.CameraForward()).Normalized() * (width / 2);
    Color pointColor = color * Color::Lerp(startColor, endColor, part);
    edges.push_back({pointAt(i) - side, {part, 0}, pointColor});
    edges.push_back({pointAt(i) + side, {part, 1}, pointColor});
  }
  PaintRibbon(painter, *this, edges);
}

void TrailRenderer::Clear() {
  points.clear();
  myBirths.clear();
}

void TrailRenderer::Disabled() {
  LineRenderer::Disabled();
  Clear();
}

// The first point moves with the node. When it is far enough from the second one, it stays there and a new one is
// added.
void TrailRenderer::LateFrame() {
  if (points.size() != myBirths.size()) Clear();  // Somebody else has set them.
  if (!points.empty() && HasJumped(points[0], node->Position())) Clear();
  while (!points.empty() && FrameTime::now - myBirths.back() > time) {
    points.pop_back();
    myBirths.pop_back();
  }
  if (!emitting) return;
  if (points.size() < 2 || Vector3::Distance(points[0], points[1]) >= minVertexDistance) {
    points.insert(points.begin(), node->Position());
    myBirths.insert(myBirths.begin(), FrameTime::now);
  }
  points[0] = node->Position();
  myBirths[0] = FrameTime::now;
}

// ---- blades

void WeaponTrail::Start() {
  Stop();
  myRunning = true;
  myOpacity = 1;
  myFadeTime = 0;  // It fades only once StopSmoothly is called.
}

void WeaponTrail::Stop() {
  myRunning = false;
  myBases.clear();
  myTips.clear();
}

void WeaponTrail::StopSmoothly(float seconds) {
  if (seconds <= 0) return Stop();
  myFadeTime = seconds;
}

void WeaponTrail::Disabled() {
  Renderer::Disabled();
  Stop();
}

void WeaponTrail::LateFrame() {
  if (!myRunning) return;
  if (myFadeTime > 0) {
    myOpacity -= FrameTime::delta / myFadeTime;
    if (myOpacity <= 0) return Stop();
  }
  if (!myBases.empty() && HasJumped(myBases[0], node->ToWorld(base))) {
    myBases.clear();
    myTips.clear();
  }
  int32_t mostKept = std::max(maxFrame, 2);  // With only one place of the blade there is no surface to draw.
  size_t kept = std::min(myTips.size() + 1, static_cast<size_t>(mostKept));
  myBases.insert(myBases.begin(), node->ToWorld(base));
  myBases.resize(kept);
  myTips.insert(myTips.begin(), node->ToWorld(tip));
  myTips.resize(kept);
}

Bounds WeaponTrail::LocalBounds() const {
  // No other end of the blade is farther from its tip than the blade is long.
  float bladeLength = myTips.empty() ? 0 : Vector3::Distance(myTips[0], myBases[0]);
  return Around(myTips, bladeLength);
}

void WeaponTrail::Paint(Painter& painter) const {
  if (myTips.size() < 2) return;
  int pieces = std::clamp(granularity, 1, static_cast<int>(kMostPoints));
  std::vector<PaintPoint> edges;
  for (int i = 0; i <= pieces; ++i) {
    float part = static_cast<float>(i) / static_cast<float>(pieces);  // 0 at the blade, 1 where the trail ends
    float position = part * static_cast<float>(myTips.size() - 1);
    // From the tip it grows fainter towards the handle, and towards the trail's end.
    edges.push_back({PointOnCurve(myBases, position), {part, 0}, color.WithAlpha(0)});
    edges.push_back({PointOnCurve(myTips, position), {part, 1}, color.WithAlpha(color.a * myOpacity * (1 - part))});
  }
  PaintRibbon(painter, *this, edges);
}
