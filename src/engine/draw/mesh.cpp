#include "engine/draw/mesh.h"

#include <cstddef>
#include <numbers>

#include "engine/draw/gpu.h"

Mesh::~Mesh() {
  if (!myArray) return;
  glDeleteVertexArrays(1, &myArray);
  glDeleteBuffers(2, myBuffers);
}

void Mesh::Changed() {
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

void Mesh::Bind() {
  if (!myArray) {
    glGenVertexArrays(1, &myArray);
    glGenBuffers(2, myBuffers);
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
}

namespace {
// Each body is made at its first use and kept.
Ref<Mesh> Finished(Ref<Mesh> mesh) { return mesh->Changed(), mesh; }

// A square of side 1 whose middle lies `distance` along its normal.
void AddFace(Mesh& mesh, Vector3 normal, Vector3 up, float distance) {
  Vector3 right = Vector3::Cross(normal, up), middle = normal * distance;
  uint32_t first = uint32_t(mesh.vertices.size());
  for (Vector2 uv : {Vector2{0, 0}, Vector2{0, 1}, Vector2{1, 1}, Vector2{1, 0}})
    mesh.vertices.push_back({middle + right * (uv.x - 0.5f) + up * (uv.y - 0.5f), normal, uv});
  for (uint32_t corner : {0u, 1u, 2u, 0u, 2u, 3u}) mesh.indices.push_back(first + corner);
}
Ref<Mesh> Faces(std::initializer_list<std::pair<Vector3, Vector3>> faces, float distance) {
  auto mesh = New<Mesh>();
  for (auto [normal, up] : faces) AddFace(*mesh, normal, up, distance);
  return Finished(mesh);
}

// A body turned around the y axis. The profile runs from the bottom to the top: x is the radius.
struct ProfilePoint {
  Vector2 at, normal;
};
Ref<Mesh> Turned(const std::vector<ProfilePoint>& profile) {
  constexpr uint32_t kSides = 32;
  auto mesh = New<Mesh>();
  uint32_t rings = uint32_t(profile.size());
  for (uint32_t side = 0; side <= kSides; ++side)
    for (uint32_t ring = 0; ring < rings; ++ring) {
      float angle = float(side) * 2 * std::numbers::pi_v<float> / kSides, x = std::cos(angle), z = std::sin(angle);
      auto [at, normal] = profile[ring];
      mesh->vertices.push_back({{at.x * x, at.y, at.x * z},
                                {normal.x * x, normal.y, normal.x * z},
                                {float(side) / kSides, float(ring) / float(rings - 1)}});
      if (side == kSides || ring + 1 == rings) continue;
      uint32_t here = side * rings + ring, next = here + rings;
      for (uint32_t corner : {here, here + 1, next + 1, here, next + 1, next}) mesh->indices.push_back(corner);
    }
  return Finished(mesh);
}
// Two half balls, `stretch` apart.
Ref<Mesh> Round(float stretch) {
  constexpr int kRings = 16;
  std::vector<ProfilePoint> profile;
  for (int i = 0; i <= kRings; ++i) {
    float angle = (float(i) / kRings - 0.5f) * std::numbers::pi_v<float>;
    Vector2 normal{std::cos(angle), std::sin(angle)};
    for (float side : {-1.f, 1.f})
      if (i * 2 == kRings || (i * 2 > kRings) == (side > 0))
        profile.push_back({{normal.x / 2, normal.y / 2 + side * stretch / 2}, normal});
  }
  return Turned(profile);
}
}  // namespace

Ref<Mesh> Mesh::Box() {
  static auto& mesh = *new Ref<Mesh>(Faces({{{1, 0, 0}, {0, 1, 0}},
                                            {{-1, 0, 0}, {0, 1, 0}},
                                            {{0, 0, 1}, {0, 1, 0}},
                                            {{0, 0, -1}, {0, 1, 0}},
                                            {{0, 1, 0}, {0, 0, 1}},
                                            {{0, -1, 0}, {0, 0, 1}}},
                                           0.5f));
  return mesh;
}
Ref<Mesh> Mesh::Sphere() {
  static auto& mesh = *new Ref<Mesh>(Round(0));
  return mesh;
}
Ref<Mesh> Mesh::Capsule() {
  static auto& mesh = *new Ref<Mesh>(Round(1));
  return mesh;
}
Ref<Mesh> Mesh::Cylinder() {
  static auto& mesh = *new Ref<Mesh>(Turned({{{0, -1}, {0, -1}},
                                             {{0.5f, -1}, {0, -1}},
                                             {{0.5f, -1}, {1, 0}},
                                             {{0.5f, 1}, {1, 0}},
                                             {{0.5f, 1}, {0, 1}},
                                             {{0, 1}, {0, 1}}}));
  return mesh;
}
Ref<Mesh> Mesh::Plane() {
  static auto& mesh = *new Ref<Mesh>(Faces({{{0, 1, 0}, {0, 0, 1}}}, 0));
  return mesh;
}
Ref<Mesh> Mesh::Quad() {
  static auto& mesh = *new Ref<Mesh>(Faces({{{0, 0, -1}, {0, 1, 0}}}, 0));
  return mesh;
}

Ref<Mesh> Mesh::Find(std::string_view name) {
  constexpr std::pair<std::string_view, Ref<Mesh> (*)()> kBodies[] = {
      {"Box", Box}, {"Sphere", Sphere}, {"Capsule", Capsule}, {"Cylinder", Cylinder}, {"Plane", Plane}, {"Quad", Quad}};
  for (auto& [known, make] : kBodies)
    if (known == name) return make();
  return {};
}
