#include "engine/draw/mesh.h"

#include <cstddef>
#include <map>

#include "engine/draw/gpu.h"

Mesh::~Mesh() {
  if (!myArray) return;  // It was never drawn.
  glDeleteVertexArrays(1, &myArray);
  glDeleteBuffers(3, myBuffers);
}

void Mesh::ApplyChanges() {
  myChanged = true;  // Bind hands the data to the graphics processor because of that.
  Vector3 min, max;
  if (!vertices.empty()) min = max = vertices[0].position;
  for (const MeshVertex& v : vertices) {
    min = {std::min(min.x, v.position.x), std::min(min.y, v.position.y), std::min(min.z, v.position.z)};
    max = {std::max(max.x, v.position.x), std::max(max.y, v.position.y), std::max(max.z, v.position.z)};
  }
  myBounds = Bounds::Between(min, max);
}

// An outline is the body blown up: each vertex moves along its normal. Where faces meet at an edge, there are several
// vertices at one place, which would move apart. This gives for each vertex what it must move by besides, so that they
// end at one place again.
static std::vector<Vector3> OutlineCorners(const std::vector<MeshVertex>& vertices) {
  auto placeOf = [](const MeshVertex& v) {  // in 10,000ths of a unit, as equal places may differ by rounding
    return std::array{std::lround(v.position.x * 1e4f), std::lround(v.position.y * 1e4f),
                      std::lround(v.position.z * 1e4f)};
  };
  std::map<std::array<long, 3>, std::vector<Vector3>> normals;  // of all vertices at a place, each direction once
  for (auto& vertex : vertices) {
    auto& known = normals[placeOf(vertex)];
    auto isSame = [&](Vector3 normal) { return Vector3::Dot(normal, vertex.normal) > 0.9999f; };
    if (std::ranges::none_of(known, isSame)) known.push_back(vertex.normal);
  }
  std::vector<Vector3> corners;
  for (auto& vertex : vertices) {
    Vector3 out;  // the direction in which the edge or corner points
    for (Vector3 normal : normals[placeOf(vertex)]) out += normal;
    out = out.Normalized();
    // The vertex moves so far along `out` that its face moves out by 1, the width of the outline, or less at a sharp
    // corner, which would reach too far. Where several faces meet at uneven angles, their vertices still end a little
    // apart.
    constexpr float kLeastCosine = 0.55f;
    float cosine = std::max(Vector3::Dot(out, vertex.normal), kLeastCosine);
    corners.push_back(out * (1 / cosine) - vertex.normal);
  }
  return corners;
}

// The next draw call draws this mesh. Its data go to the graphics processor only when they have changed.
void Mesh::Bind() {
  if (!myArray) {
    glGenVertexArrays(1, &myArray);
    glGenBuffers(3, myBuffers);
  }
  glBindVertexArray(myArray);
  if (!myChanged) return;
  myChanged = false;  // comes first, so that a wrong index is an error once and not in each frame
  for (uint32_t index : indices)
    if (index >= vertices.size()) ThrowIndexError(index, vertices.size());
  auto [vertexBuffer, indexBuffer, outlineBuffer] = myBuffers;
  glBindBuffer(GL_ARRAY_BUFFER, vertexBuffer);
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(vertices.size() * sizeof(MeshVertex)), vertices.data(), GL_DYNAMIC_DRAW);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indexBuffer);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(indices.size() * 4), indices.data(), GL_DYNAMIC_DRAW);
  auto attribute = [](uint32_t place, int count, GLenum type, size_t offset) {
    glVertexAttribPointer(place, count, type, /*normalized=*/true, sizeof(MeshVertex), reinterpret_cast<void*>(offset));
    glEnableVertexAttribArray(place);
  };
  // The numbers are the places of the attributes in the list of ShaderProgram.
  attribute(0, 3, GL_FLOAT, offsetof(MeshVertex, position));
  attribute(1, 3, GL_FLOAT, offsetof(MeshVertex, normal));
  attribute(2, 2, GL_FLOAT, offsetof(MeshVertex, uv));
  attribute(3, 4, GL_UNSIGNED_BYTE, offsetof(MeshVertex, color));
  // The attribute 4: how each vertex moves when the body is blown up for its outline.
  glBindBuffer(GL_ARRAY_BUFFER, outlineBuffer);
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(vertices.size() * sizeof(Vector3)), OutlineCorners(vertices).data(),
               GL_DYNAMIC_DRAW);
  glVertexAttribPointer(4, 3, GL_FLOAT, false, 0, nullptr);
  glEnableVertexAttribArray(4);
}
