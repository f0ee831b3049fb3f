#include "engine/draw/mesh.h"

#include <cstddef>
#include <map>

#include "engine/draw/gpu.h"

Mesh::~Mesh() {
  if (!myArray) return;
  glDeleteVertexArrays(1, &myArray);
  glDeleteBuffers(3, myBuffers);
}

void Mesh::ApplyChanges() {
  myChanged = true;
  Vector3 min, max;
  if (!vertices.empty()) min = max = vertices[0].position;
  for (const MeshVertex& v : vertices) {
    min = {std::min(min.x, v.position.x), std::min(min.y, v.position.y), std::min(min.z, v.position.z)};
    max = {std::max(max.x, v.position.x), std::max(max.y, v.position.y), std::max(max.z, v.position.z)};
  }
  myBounds = Bounds::Between(min, max);
}

void Mesh::RecalculateNormals() {
  for (MeshVertex& v : vertices) v.normal = {};
  for (size_t i = 0; i + 2 < indices.size(); i += 3) {
    MeshVertex *a = &vertices[indices[i]], *b = &vertices[indices[i + 1]], *c = &vertices[indices[i + 2]];
    Vector3 normal = Vector3::Cross(b->position - a->position, c->position - a->position);
    for (MeshVertex* v : {a, b, c}) v->normal += normal;
  }
  for (MeshVertex& v : vertices) v.normal = v.normal.Normalized();
}

// Where faces meet at an edge, what each vertex must move by besides its normal so that an outline stays closed.
static std::vector<Vector3> Corners(const std::vector<MeshVertex>& vertices) {
  auto placeOf = [](const MeshVertex& v) {
    return std::array{std::lround(v.position.x * 1e4f), std::lround(v.position.y * 1e4f),
                      std::lround(v.position.z * 1e4f)};
  };
  std::map<std::array<long, 3>, std::vector<Vector3>> normals;
  for (auto& vertex : vertices)
    if (auto& there = normals[placeOf(vertex)];
        std::ranges::none_of(there, [&](Vector3 one) { return Vector3::Dot(one, vertex.normal) > 0.9999f; }))
      there.push_back(vertex.normal);
  std::vector<Vector3> corners;
  for (auto& vertex : vertices) {
    Vector3 out;
    for (Vector3 normal : normals[placeOf(vertex)]) out += normal;
    out = out.Normalized();
    corners.push_back(out * (1 / std::max(Vector3::Dot(out, vertex.normal), 0.55f)) - vertex.normal);
  }
  return corners;
}

void Mesh::Bind() {
  if (!myArray) {
    glGenVertexArrays(1, &myArray);
    glGenBuffers(3, myBuffers);
  }
  glBindVertexArray(myArray);
  if (!myChanged) return;
  myChanged = false;
  for (uint32_t index : indices)
    if (index >= vertices.size()) ThrowIndexError(index, vertices.size());
  glBindBuffer(GL_ARRAY_BUFFER, myBuffers[0]);
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(vertices.size() * sizeof(MeshVertex)), vertices.data(), GL_DYNAMIC_DRAW);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, myBuffers[1]);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(indices.size() * 4), indices.data(), GL_DYNAMIC_DRAW);
  auto attribute = [](uint32_t place, int count, GLenum type, size_t offset) {
    glVertexAttribPointer(place, count, type, true, sizeof(MeshVertex), reinterpret_cast<void*>(offset));
    glEnableVertexAttribArray(place);
  };
  attribute(0, 3, GL_FLOAT, offsetof(MeshVertex, position));
  attribute(1, 3, GL_FLOAT, offsetof(MeshVertex, normal));
  attribute(2, 2, GL_FLOAT, offsetof(MeshVertex, uv));
  attribute(3, 4, GL_UNSIGNED_BYTE, offsetof(MeshVertex, color));
  glBindBuffer(GL_ARRAY_BUFFER, myBuffers[2]);
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(vertices.size() * sizeof(Vector3)), Corners(vertices).data(),
               GL_DYNAMIC_DRAW);
  glVertexAttribPointer(4, 3, GL_FLOAT, false, 0, nullptr);
  glEnableVertexAttribArray(4);
}
