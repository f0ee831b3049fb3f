// Makes the meshes that need no file: the simple bodies, and what Mesh::Read takes.

#include <numbers>
#include <numeric>

#include "core/codec.h"
#include "engine/draw/mesh.h"

namespace {

constexpr float kPi = std::numbers::pi_v<float>;

Ref<Mesh> Finished(Ref<Mesh> mesh) {  // to be called once its vertices are set
  mesh->ApplyChanges();
  return mesh;
}
Vector2 Unit(Vector2 v) { return v.Length() > 0 ? v * (1 / v.Length()) : v; }
Vector2 OnCircle(float angle) { return {std::cos(angle), std::sin(angle)}; }  // in radians, from x towards y
float Cross(Vector2 a, Vector2 b) { return a.x * b.y - a.y * b.x; }           // above 0 when b points to the left of a

// Leaves out a triangle of which two corners are at one place.
void AddTriangle(Mesh& mesh, uint32_t a, uint32_t b, uint32_t c) {
  auto apart = [&](uint32_t i, uint32_t j) {
    return Vector3::Distance(mesh.vertices[i].position, mesh.vertices[j].position) > 1e-5f;
  };
  if (apart(a, b) && apart(b, c) && apart(c, a)) mesh.indices.insert(mesh.indices.end(), {a, b, c});
}

// The vertices added last are a grid: column after column, with so many rows each. Adds the triangles between them.
void AddGrid(Mesh& mesh, uint32_t columns, uint32_t rows) {
  auto first = static_cast<uint32_t>(mesh.vertices.size()) - columns * rows;
  for (uint32_t column = 0; column + 1 < columns; ++column) {
    for (uint32_t row = 0; row + 1 < rows; ++row) {
      uint32_t here = first + column * rows + row, next = here + rows;
      AddTriangle(mesh, here, here + 1, next + 1);
      AddTriangle(mesh, here, next + 1, next);
    }
  }
}

// Makes a round body in five levels, of which each has the next coarser one. `make` gets how many corners a circle has.
Ref<Mesh> MakeLevels(const std::function<Ref<Mesh>(uint32_t sides)>& make) {
  Ref<Mesh> mesh;
  struct Level {
    uint32_t sides;
    float pixels;  // the width on the screen from which on it is used
  };
  for (auto [sides, pixels] : {Level{6, 0}, {10, 14}, {16, 45}, {24, 130}, {40, 260}}) {
    auto finer = make(sides);
    finer->coarser = mesh;
    finer->coarserBelow = pixels;
    mesh = finer;
  }
  return mesh;
}

// ---- with flat sides

struct Face {
  Vector3 normal, up;
};
constexpr Face kFaces[] = {{{0, 1, 0}, {0, 0, 1}},  {{0, 0, -1}, {0, 1, 0}}, {{1, 0, 0}, {0, 1, 0}},
                           {{-1, 0, 0}, {0, 1, 0}}, {{0, 0, 1}, {0, 1, 0}},  {{0, -1, 0}, {0, 0, 1}}};

// A square of size 1 for each face, at this distance from the origin. `steps` says where its vertices lie on both axes,
// from 0 at one edge to 1 at the other.
Ref<Mesh> Faces(std::span<const Face> faces, float distance, const std::vector<float>& steps = {0, 1}) {
  auto mesh = New<Mesh>();
  for (auto [normal, up] : faces) {
    Vector3 right = Vector3::Cross(normal, up);
    for (float u : steps)
      for (float v : steps)
        mesh->vertices.push_back({normal * distance + right * (u - 0.5f) + up * (v - 0.5f), normal, {u, v}});
    AddGrid(*mesh, static_cast<uint32_t>(steps.size()), static_cast<uint32_t>(steps.size()));
  }
  return Finished(mesh);
}

constexpr float kBoxRadius = 0.15f;  // of the edges of a rounded box

// A rounded box that is small on the screen: between its six faces lie a strip for each edge and a triangle for each
// corner.
Ref<Mesh> CutBox() {
  auto mesh = Faces(kFaces, 0.5f, {kBoxRadius, 1 - kBoxRadius});
  // The vertex of a face that is nearest to a corner of the box. Faces puts them in this order.
  auto vertexOf = [](uint32_t face, Vector3 corner) {
    auto [normal, up] = kFaces[face];
    bool isRight = Vector3::Dot(Vector3::Cross(normal, up), corner) > 0;
    bool isUp = Vector3::Dot(up, corner) > 0;
    return face * 4 + isRight * 2 + isUp;
  };
  // Adds a triangle in that order of its corners in which it is seen from outside.
  auto addOutside = [&](uint32_t a, uint32_t b, uint32_t c) {
    auto& vertices = mesh->vertices;
    Vector3 normal =
        Vector3::Cross(vertices[b].position - vertices[a].position, vertices[c].position - vertices[a].position);
    bool showsOutside = Vector3::Dot(normal, vertices[a].position) > 0;
    AddTriangle(*mesh, a, showsOutside ? b : c, showsOutside ? c : b);
  };
  auto count = static_cast<uint32_t>(std::size(kFaces));
  for (uint32_t a = 0; a < count; ++a) {
    for (uint32_t b = a + 1; b < count; ++b) {
      Vector3 along = Vector3::Cross(kFaces[a].normal, kFaces[b].normal);
      if (along == Vector3()) continue;  // They lie opposite each other.
      Vector3 middle = kFaces[a].normal + kFaces[b].normal, start = middle - along, end = middle + along;
      addOutside(vertexOf(a, start), vertexOf(b, start), vertexOf(b, end));
      addOutside(vertexOf(a, start), vertexOf(b, end), vertexOf(a, end));
      // Each corner has three faces. It is filled from the first two of them, where the third one comes later.
      for (uint32_t c = b + 1; c < count; ++c) {
        if (Vector3::Dot(kFaces[c].normal, along) == 0) continue;
        Vector3 corner = middle + kFaces[c].normal;
        addOutside(vertexOf(a, corner), vertexOf(b, corner), vertexOf(c, corner));
      }
    }
  }
  return Finished(mesh);
}

// `sides` is how many corners a circle of that size has, see MakeLevels.
Ref<Mesh> RoundedBox(uint32_t sides) {
  if (sides < 16) return CutBox();  // It is small on the screen.
  constexpr float kRadius = kBoxRadius, kCore = 0.5f - kRadius;
  std::vector<float> steps;                   // where lines run across each face: only in its edges, which become round
  uint32_t count = std::max(1u, sides / 12);  // strips into which a face divides its half of a round edge
  for (uint32_t i = 0; i <= count; ++i) steps.push_back(kRadius * static_cast<float>(i) / static_cast<float>(count));
  for (uint32_t i = 0; i <= count; ++i) steps.push_back(1 - steps[count - i]);
  auto mesh = Faces(kFaces, 0.5f, steps);
  for (auto& [position, normal, uv, color] : mesh->vertices) {
    auto held = [&](float value) { return std::clamp(value, -kCore, kCore); };  // to the box without its round edges
    Vector3 core{held(position.x), held(position.y), held(position.z)};
    normal = (position - core).Normalized();
    position = core + normal * kRadius;
  }
  return Finished(mesh);
}

// ---- turned around the y axis

struct ProfilePoint {     // of an outline that is turned around the y axis
  Vector2 place, normal;  // x is the distance from the axis
};
using Profile = std::vector<ProfilePoint>;  // from the bottom to the top

// A circle of vertices around the y axis. The last vertex lies on the first one, as a texture begins at one and ends at
// the other.
struct Ring {
  uint32_t first, sides;
};

// Adds the triangles between two rings, which may have different numbers of sides.
void AddBelt(Mesh& mesh, Ring lower, Ring upper) {
  uint32_t low = 0, high = 0;  // the sides of each ring that are done
  while (low < lower.sides || high < upper.sides) {
    uint32_t lowCorner = lower.first + low, highCorner = upper.first + high;
    bool isUpperNext = (high + 1) * lower.sides <= (low + 1) * upper.sides;  // Its next side ends first.
    AddTriangle(mesh, lowCorner, highCorner, isUpperNext ? highCorner + 1 : lowCorner + 1);
    ++(isUpperNext ? high : low);
  }
}

// The body that an outline makes when it is turned around the y axis, with so many sides. Narrow rings, as those near
// the ends of a sphere, have fewer of them, so that all triangles are of about one size. Only the edge of an opening
// has them all: it is seen as a circle, however wide the body around it is.
Ref<Mesh> Turned(const Profile& profile, uint32_t sides) {
  float widest = 0;
  for (const ProfilePoint& point : profile) widest = std::max(widest, point.place.x);

  auto mesh = New<Mesh>();
  std::vector<Ring> rings;
  for (size_t i = 0; i < profile.size(); ++i) {
    auto [place, normal] = profile[i];
    // The tip of a cone has no width, but a normal for each side.
    float share = std::max(place.x / widest, std::abs(normal.x));
    bool isOnAxis = place.x < 0.001f * widest;
    bool isOpening = !isOnAxis && (i == 0 || i + 1 == profile.size());
    if (isOpening) share = 1;
    // 0.01 less, so that a rounding error adds no side.
    Ring ring{
        .first = static_cast<uint32_t>(mesh->vertices.size()),
        .sides = std::clamp(static_cast<uint32_t>(std::ceil(share * static_cast<float>(sides) - 0.01f)), 1u, sides)};
    for (uint32_t side = 0; side <= ring.sides; ++side) {
      auto [x, z] = OnCircle(static_cast<float>(side % ring.sides) * 2 * kPi / static_cast<float>(ring.sides));
      mesh->vertices.push_back({{place.x * x, place.y, place.x * z},
                                {normal.x * x, normal.y, normal.x * z},
                                {static_cast<float>(side) / static_cast<float>(ring.sides),
                                 static_cast<float>(i) / static_cast<float>(profile.size() - 1)}});
    }
    if (i > 0) AddBelt(*mesh, rings.back(), ring);
    rings.push_back(ring);
  }
  return Finished(mesh);
}

// An outline with normals. It is smooth, but for bends of more than 50 degrees, which have a point for each side. The
// outside is to the right of somebody who walks along it.
Profile Smoothed(const std::vector<Vector2>& points, bool closed = false) {
  Profile profile;
  size_t count = points.size();
  auto normalOf = [&](size_t piece) {
    Vector2 along = points[(piece + 1) % count] - points[piece % count];
    return Unit({along.y, -along.x});
  };
  size_t end = closed ? count + 1 : count;  // A closed one ends at its first point again.
  for (size_t i = 0; i < end; ++i) {
    Vector2 before = normalOf(closed ? i + count - 1 : std::max<size_t>(i, 1) - 1);
    Vector2 after = normalOf(closed ? i : std::min(i, count - 2)), point = points[i % count];
    bool isSmooth = before.x * after.x + before.y * after.y > 0.64f;  // the cosine of 50 degrees
    if (isSmooth)
      profile.push_back({point, Unit(before + after)});
    else
      profile.insert(profile.end(), {{point, before}, {point, after}});
  }
  return profile;
}

Ref<Mesh> Turned(const std::vector<Vector2>& points) {
  return MakeLevels([profile = Smoothed(points)](uint32_t sides) { return Turned(profile, sides); });
}

// Adds a part of a circle. Angles are in half turns, from x towards y.
Profile& AddArc(Profile& profile, Vector2 middle, float radius, float from, float to, uint32_t pieces) {
  for (uint32_t i = 0; i <= pieces; ++i) {
    Vector2 normal = OnCircle((from + (to - from) * static_cast<float>(i) / static_cast<float>(pieces)) * kPi);
    profile.push_back({middle + normal * radius, normal});
  }
  return profile;
}

// Turns an outline around the y axis. `outline` makes it, as fine as it suits a body with so many sides.
Ref<Mesh> Rounded(void (*outline)(Profile&, uint32_t sides)) {
  return MakeLevels([&](uint32_t sides) {
    Profile profile;
    outline(profile, sides);
    return Turned(profile, sides);
  });
}

// A disc with a hole of that radius. A texture lies flat on it.
Ref<Mesh> Disc(float hole) {
  auto finest = Turned({{0.5f, 0}, {hole, 0}});
  for (auto mesh = finest; mesh; mesh = mesh->coarser)
    for (auto& vertex : mesh->vertices) vertex.uv = {vertex.position.x + 0.5f, vertex.position.z + 0.5f};
  return finest;
}

// ---- from an outline

// The triangles that fill an outline, which runs against the clock. Corner after corner is cut off, as long as no other
// point lies within it.
std::vector<uint32_t> Triangles(const std::vector<Vector2>& points) {
  std::vector<uint32_t> rest(points.size()), triangles;  // the corners that aren't cut off yet, and the result
  std::iota(rest.begin(), rest.end(), 0u);
  size_t tries = 0;  // since the last corner was cut off. If none can be, the outline crosses itself.
  for (size_t i = 0; rest.size() > 2 && tries < rest.size(); ++i) {
    uint32_t a = rest[i % rest.size()], b = rest[(i + 1) % rest.size()], c = rest[(i + 2) % rest.size()];
    auto leftOf = [&](uint32_t from, uint32_t to, uint32_t one) {
      return Cross(points[to] - points[from], points[one] - points[from]) >= 0;
    };
    auto inside = [&](uint32_t one) {
      return one != a && one != b && one != c && leftOf(a, b, one) && leftOf(b, c, one) && leftOf(c, a, one);
    };
    ++tries;
    if (!leftOf(a, b, c) || std::ranges::any_of(rest, inside)) continue;
    triangles.insert(triangles.end(), {a, b, c});
    std::erase(rest, b);
    tries = 0;
  }
  return triangles;
}

// Files may have outlines that run either way.
void TurnAgainstClock(std::vector<Vector2>& points) {
  float area = 0;  // below 0 when the outline runs with the clock
  for (size_t i = 0; i < points.size(); ++i) area += Cross(points[i], points[(i + 1) % points.size()]);
  if (area < 0) std::ranges::reverse(points);
}

Ref<Mesh> Extruded(std::vector<Vector2> points) {
  TurnAgainstClock(points);  // so that its normals point outwards
  auto mesh = New<Mesh>();

  // What runs around it, from the near end to the far one.
  auto rim = Smoothed(points, /*closed=*/true);
  for (float z : {-0.5f, 0.5f})
    for (auto [place, normal] : rim) mesh->vertices.push_back({{place.x, place.y, z}, {normal.x, normal.y, 0}, place});
  AddGrid(*mesh, /*columns=*/2, static_cast<uint32_t>(rim.size()));

  // The two ends.
  auto triangles = Triangles(points);
  for (float z : {0.5f, -0.5f}) {
    auto first = static_cast<uint32_t>(mesh->vertices.size());
    for (auto point : points)
      mesh->vertices.push_back({{point.x, point.y, z}, {0, 0, 2 * z}, point + Vector2{0.5f, 0.5f}});
    for (uint32_t corner : triangles) mesh->indices.push_back(first + corner);
    std::ranges::reverse(triangles);  // The other end is seen from the other side.
  }
  return Finished(mesh);
}

// Fills several outlines that lie on the ground.
Ref<Mesh> Flat(const Json& outlines) {
  auto mesh = New<Mesh>();
  for (auto& outline : outlines.AsArray()) {
    std::vector<Vector2> points;
    for (auto& point : outline.AsArray()) Codec<Vector2>::FromJson(point, points.emplace_back());
    TurnAgainstClock(points);
    auto first = static_cast<uint32_t>(mesh->vertices.size());
    for (auto point : points) mesh->vertices.push_back({{point.x, 0, point.y}, {0, 1, 0}, point});
    auto triangles = Triangles(points);
    // backwards, so that they are seen from above
    for (size_t i = triangles.size(); i-- > 0;) mesh->indices.push_back(first + triangles[i]);
  }
  return Finished(mesh);
}

// Empty for an unknown name. AddArc takes angles in half turns: -0.5 is the lower end of a body and 0.5 the upper one.
Ref<Mesh> MakeByName(std::string_view name) {
  if (name == "Box") return Faces(kFaces, 0.5f);
  if (name == "Plane") return Faces({kFaces, 1}, 0);     // only the face that looks up
  if (name == "Quad") return Faces({kFaces + 1, 1}, 0);  // the one that looks to the viewer
  if (name == "RoundedBox") return MakeLevels(RoundedBox);
  if (name == "Cylinder") return Turned({{0, -1}, {0.5f, -1}, {0.5f, 1}, {0, 1}});
  if (name == "Cone") return Turned({{0, -0.5f}, {0.5f, -0.5f}, {0, 0.5f}});
  if (name == "Disc") return Disc(0);
  if (name == "Ring") return Disc(0.4f);
  if (name == "Sphere")
    return Rounded([](Profile& profile, uint32_t sides) { AddArc(profile, {}, 0.5f, -0.5f, 0.5f, sides / 2); });
  if (name == "Torus")
    return Rounded([](Profile& profile, uint32_t sides) { AddArc(profile, {0.4f, 0}, 0.1f, -1, 1, sides / 4 + 3); });
  if (name == "Capsule") {
    return Rounded([](Profile& profile, uint32_t sides) {
      AddArc(profile, {0, -0.5f}, 0.5f, -0.5f, 0, (sides + 2) / 4);
      AddArc(profile, {0, 0.5f}, 0.5f, 0, 0.5f, (sides + 2) / 4);
    });
  }
  if (name == "Hemisphere") {
    return Rounded([](Profile& profile, uint32_t sides) {
      profile = Smoothed({{0, 0}, {0.5f, 0}});
      AddArc(profile, {}, 0.5f, 0, 0.5f, (sides + 2) / 4);
    });
  }
  return {};
}

}  // namespace

Ref<Mesh> Mesh::Find(std::string_view name) {
  static auto& made = *new Map<std::string, Ref<Mesh>>;
  auto mesh = made.Get(name);
  if (mesh) return mesh;
  mesh = MakeByName(name);
  if (mesh) made[std::string(name)] = mesh;
  return mesh;
}

Ref<Mesh> Mesh::Box() { return Find("Box"); }
Ref<Mesh> Mesh::Sphere() { return Find("Sphere"); }
Ref<Mesh> Mesh::Capsule() { return Find("Capsule"); }
Ref<Mesh> Mesh::Cylinder() { return Find("Cylinder"); }
Ref<Mesh> Mesh::Plane() { return Find("Plane"); }
Ref<Mesh> Mesh::Quad() { return Find("Quad"); }

// "flat": outlines on the ground. "turn": an outline turned around the y axis. "extrude": an outline made 1 deep.
Ref<Mesh> Mesh::Read(const Json& json) {
  if (auto* flat = json.Find("flat")) return Flat(*flat);
  auto* turn = json.Find("turn");
  auto& outline = turn ? *turn : json.at("extrude");
  std::vector<Vector2> points;
  for (auto& point : outline.AsArray()) Codec<Vector2>::FromJson(point, points.emplace_back());
  if (points.size() < (turn ? 2 : 3)) outline.ThrowExpected("more points");
  if (!turn) return Extruded(points);
  auto* sides = json.Find("sides");
  if (sides && (sides->AsInteger() < 3 || sides->AsInteger() > 256)) sides->ThrowExpected("3 to 256 sides");
  // Without "sides" it has the fewer of them, the smaller it is on the screen.
  return sides ? Turned(Smoothed(points), static_cast<uint32_t>(sides->AsInteger())) : Turned(points);
}
