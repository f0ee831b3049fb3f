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

// Adds a ring, which has `count` corners on each side.
void ImageCircle::DrawCircle(PaintMesh& mesh, int count, float innerRadius, float outerRadius, Color c) const {
  size_t start = mesh.points.size(), length = static_cast<size_t>(count) * 2;
  for (int i = 0; i < count; ++i)
    for (float r : {outerRadius, innerRadius}) mesh.points.push_back({OnCircle(i, count, r), {}, c});
  for (size_t i = 0; i < length; i += 2) {
    size_t next = (i + 2) % length;
    AddTriangles(mesh, {start + i, start + i + 1, start + next, start + i + 1, start + next + 1, start + next});
  }
}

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
  if (myFillOut) DrawCircle(mesh, count, r, myOutSize, myOutColor);  // a very wide ring
  if (myFillIn) FillCircle(mesh, count, myDrawLine ? r - myLineWidth : r, myInColor);
  return mesh;
}

void ImageCircle::Paint(Painter& painter, const Rect& area) {
  auto mesh = Build(area);
  painter.Triangles(mesh.points, mesh.indices);
}

// ---- lines

// The line is a strip between pairs of points. It begins at the left at the height `y`, turns round in the middle on a
// curve of the size `bend`, goes straight on to the height -y, and from there, by a square corner, to the right.
PaintMesh ImagePolyLine::Build(const Rect& area) const {
  PaintMesh mesh;
  if (lineWidth <= 0) return mesh;
  float w = area.width / 2, h = area.height / 2, bend = std::min({CornerLength, w, h});
  float e = lineWidth / 2;  // from the middle of the line to its edge
  float side = flip ? -1 : 1, y = side * h, d = side * e, turn = y - side * bend;
  auto pair = [&](float x0, float y0, float x1, float y1) {
    mesh.points.push_back({{x0, y0, 0}, {}, color});
    mesh.points.push_back({{x1, y1, 0}, {}, color});
  };
  pair(-w, y + d, -w, y - d);
  for (float t = 0, step = CornerStep > 0 ? CornerStep : 1; t < 1; t += step) {
    // A curve from (-bend, top) by (x, top) down to (x, turn).
    auto at = [&](float x, float top) {
      float a = (1 - t) * (1 - t), b = 2 * t * (1 - t), c = t * t;
      return Vector2{a * -bend + (b + c) * x, (a + b) * top + c * turn};
    };
    Vector2 outer = at(e, y + d), inner = at(-e, y - d);
    pair(outer.x, outer.y, inner.x, inner.y);
  }
  pair(e, turn, -e, turn);
  pair(e, -y - e, -e, -y - e);
  pair(-e, e - y, -e, -y - e);
  pair(w, e - y, w, -y - e);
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
  Vector3 line = myEnd - myStart;  // The height of the rectangle lies along it.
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
