#include "ui/widgets/vector_graphics.h"

#include <numbers>

#include "engine/ui/node_rect.h"

REGISTER_COMPONENT(ImageCircle)
REGISTER_COMPONENT(ImagePolyLine)
REGISTER_COMPONENT(ImageLine)
REGISTER_COMPONENT(UIVertexImage)

static void AddTriangles(PaintMesh& mesh, std::initializer_list<size_t> indices) {
  for (size_t index : indices) mesh.indices.push_back(static_cast<uint16_t>(index));
}

// ---- circles

static Vector3 OnCircle(int i, int count, float r) {
  float angle = static_cast<float>(i) * 2 * std::numbers::pi_v<float> / static_cast<float>(count);
  return {std::cos(angle) * r, std::sin(angle) * r, 0};
}

// Adds a ring, which has `count` corners on each side. Its points are an outer and an inner one in turn, and each pair
// makes two triangles with the next pair.
void ImageCircle::DrawCircle(PaintMesh& mesh, int count, float innerRadius, float outerRadius, Color c) const {
  size_t start = mesh.points.size(), length = static_cast<size_t>(count) * 2;
  for (int i = 0; i < count; ++i)
    for (float r : {outerRadius, innerRadius}) mesh.points.push_back({OnCircle(i, count, r), {}, c});
  for (size_t i = 0; i < length; i += 2) {
    size_t next = (i + 2) % length;
    AddTriangles(mesh, {start + i, start + i + 1, start + next, start + i + 1, start + next + 1, start + next});
  }
}

// Adds a disc: all triangles have the first point as a corner, like the blades of a fan.
void ImageCircle::FillCircle(PaintMesh& mesh, int count, float r, Color c) const {
  size_t start = mesh.points.size();
  for (int i = 0; i < count; ++i) mesh.points.push_back({OnCircle(i, count, r), {}, c});
  for (size_t i = 2; i < static_cast<size_t>(count); ++i) AddTriangles(mesh, {start, start + i - 1, start + i});
}

PaintMesh ImageCircle::Build(const Rect& area) const {
  PaintMesh mesh;
  if (mySegCount < 3) return mesh;
  int count = std::min(mySegCount, 256);
  float r = std::min(area.width, area.height) / 2;
  if (myDrawLine) DrawCircle(mesh, count, r - myLineWidth, r, color);
  if (myFillOut) DrawCircle(mesh, count, r, myOutSize, myOutColor);  // what lies around the circle, as a wide ring
  if (myFillIn) FillCircle(mesh, count, myDrawLine ? r - myLineWidth : r, myInColor);
  return mesh;
}

void ImageCircle::Paint(Painter& painter, const Rect& area) {
  auto mesh = Build(area);
  painter.Triangles(mesh.points, mesh.indices);
}

// ---- lines

// The line is a strip between pairs of points. It begins at the left at the height `startY`, turns in the middle on a
// curve of the size `bend`, goes straight on to the height -startY, and from there, by a square corner, to the right.
PaintMesh ImagePolyLine::Build(const Rect& area) const {
  PaintMesh mesh;
  if (lineWidth <= 0) return mesh;
  float right = area.width / 2;
  float top = area.height / 2;
  float bend = std::min({CornerLength, right, top});
  float edge = lineWidth / 2;  // from the middle of the line
  float up = flip ? -1 : 1;    // towards the line's beginning
  float startY = up * top;
  float bendEndY = startY - up * bend;
  auto addPair = [&](Vector2 first, Vector2 second) {
    mesh.points.push_back({{first.x, first.y, 0}, {}, color});
    mesh.points.push_back({{second.x, second.y, 0}, {}, color});
  };

  float outerY = startY + up * edge;
  float innerY = startY - up * edge;
  addPair({-right, outerY}, {-right, innerY});
  float step = CornerStep > 0 ? CornerStep : 1;
  for (float t = 0; t < 1; t += step) {
    // A curve that begins at (-bend, y), bends at the corner (x, y) and ends at (x, bendEndY).
    auto onCurve = [&](float x, float y) {
      float start = (1 - t) * (1 - t);
      float corner = 2 * t * (1 - t);
      float end = t * t;
      return Vector2{start * -bend + (corner + end) * x, (start + corner) * y + end * bendEndY};
    };
    addPair(onCurve(edge, outerY), onCurve(-edge, innerY));
  }
  addPair({edge, bendEndY}, {-edge, bendEndY});

  // The square corner, and the last stretch to the right.
  addPair({edge, -startY - edge}, {-edge, -startY - edge});
  addPair({-edge, edge - startY}, {-edge, -startY - edge});
  addPair({right, edge - startY}, {right, -startY - edge});
  for (size_t i = 0; i + 2 < mesh.points.size(); i += 2) AddTriangles(mesh, {i, i + 1, i + 2, i + 1, i + 3, i + 2});
  return mesh;
}

void ImagePolyLine::Paint(Painter& painter, const Rect& area) {
  auto mesh = Build(area);
  painter.Triangles(mesh.points, mesh.indices);
}

void ImageLine::Enabled() { UpdateLine(); }

void ImageLine::SetLine(Vector3 start, Vector3 end) {
  myStart = start;
  myEnd = end;
  UpdateLine();
}

void ImageLine::UpdateLine() {
  // The height of the rectangle lies along the line. So it is turned by the angle between that and straight up.
  Vector3 line = myEnd - myStart;
  node->rect->SetSizeBeyondAnchors({myWidth, line.Length()});
  node->SetLocalPosition((myStart + myEnd) * 0.5f);
  node->SetLocalRotation(Quaternion::Euler(0, 0, std::atan2(-line.x, line.y) * 180 / std::numbers::pi_v<float>));
}

// ---- quads

void UIVertexImage::Paint(Painter& painter, const Rect&) {
  PaintMesh mesh;
  mesh.points.assign(MyVertices.rbegin(), MyVertices.rend());  // The first quad is drawn last, and so lies on top.
  for (auto& point : mesh.points) point.color = color;
  for (size_t i = 0; i + 3 < mesh.points.size(); i += 4) AddTriangles(mesh, {i, i + 1, i + 2, i + 2, i + 3, i});
  painter.Triangles(mesh.points, mesh.indices, MyTexture);
}
