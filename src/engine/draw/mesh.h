#pragma once
// Meshes: own vertices, or one of the simple bodies. Triangles show the side on which their corners
// run clockwise.

#include <string_view>
#include <vector>

#include "engine/draw/geometry.h"
#include "engine/draw/material.h"

struct MeshVertex {
  Vector3 position, normal{0, 1, 0};
  Vector2 uv;
  Pixel color{255, 255, 255, 255};
};

class Mesh : public RefCounted {
 public:
  std::vector<MeshVertex> vertices;
  std::vector<uint32_t> indices;
  std::vector<uint32_t> slotStarts{0};  // A slot is the part that one material covers: here its first index.
  Ref<Mesh> coarser;                    // the same body with fewer corners, for when it is small on the screen
  float coarserBelow = 0;               // the width in pixels below which that one is drawn

  Mesh() = default;
  ~Mesh() override;
  Mesh(const Mesh&) = delete;
  Mesh& operator=(const Mesh&) = delete;
  void ApplyChanges();                                  // to be called after changes of the members above
  const Bounds& GetBounds() const { return myBounds; }  // as of the last ApplyChanges

  // Around the origin; each is made once.
  static Ref<Mesh> Box();       // 1 on each side
  static Ref<Mesh> Sphere();    // 1 across
  static Ref<Mesh> Capsule();   // 1 across, 2 high
  static Ref<Mesh> Cylinder();  // 1 across, 2 high
  static Ref<Mesh> Plane();     // 1 x 1, lying, seen from above
  static Ref<Mesh> Quad();      // 1 x 1, upright, seen by who looks along +z

  // One of them by its name, empty for an unknown one. There are also these, each 1 wide:
  //   "Cone"        1 high, its tip at the top          "RoundedBox"  1 on each side
  //   "Hemisphere"  the upper half of the sphere        "Torus"       lying, 0.2 thick
  //   "Disc"        lying, seen from above              "Ring"        the same with a hole 0.8 across
  static Ref<Mesh> Find(std::string_view name);
  // {"turn": [[0, 0], [0.5, 0], [0.2, 1], [0, 1]]}: radii and heights from the bottom up, turned around y; "sides"
  //   fixes how many it has. It is smooth but for sharp bends.
  // {"extrude": [[-1, 0], [0, 1], [1, 0]]}: an outline in x and y, made 1 deep.
  static Ref<Mesh> Read(const Json& json);

 private:
  friend class SceneDrawer;
  void Bind();
  Bounds myBounds;
  uint32_t myBuffers[3] = {}, myArray = 0;  // names for OpenGL
  bool myChanged = false;                   // The graphics processor doesn't have it yet.
};
