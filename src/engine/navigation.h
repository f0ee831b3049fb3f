#pragma once
// Where one can walk. A scene says so by shapes, in its own file or in the templates that it uses:
//
//   {"name": "Lawn", "NavGround": {"size": [48, 0, 28]}}
//   {"name": "Tree", "position": [4, 0, 2], "NavObstacle": {"size": [1, 2, 1], "round": true}}
//   {"name": "Camp", "position": [-20, 0, 0], "NavArea": {"size": [6, 2, 8], "area": 4}}
//
// The packer bakes them into the scene's mesh, which client and local server both walk on. Each place of it lies in
// one of 32 areas, 0 unless a shape says otherwise; a mask has a bit for each area that may be walked.

#include <memory>
#include <optional>

#include "core/containers.h"
#include "engine/node.h"

// Needs no scene. One thread at a time may ask it.
class NavMesh : public RefCounted {
 public:
  static constexpr uint32_t kAllAreas = ~0u;
  static constexpr float kAnyDistance = 100000;

  static Ref<NavMesh> Load(std::string_view scene);  // a new one each time; empty for a scene without ground
  static Ref<NavMesh> Current();                     // the mesh of the present scene; empty when it has none
  static void SetCurrent(Ref<NavMesh> mesh);         // stays until another scene is loaded

  static std::string Bake(const Node& root);         // makes a mesh from the shapes below a node; empty without ground
  static Ref<NavMesh> Read(std::string_view baked);  // throws when it is broken
  ~NavMesh() override;

  // The nearest point of the mesh. Nothing when it is further away than that.
  std::optional<Vector3> Nearest(Vector3 to, uint32_t mask = kAllAreas, float maxDistance = kAnyDistance) const;
  bool Contains(Vector3 point, uint32_t mask = kAllAreas) const;  // seen from above

  // These three begin at the place of the mesh that is nearest to `from`.
  struct Hit {
    bool blocked = false;  // An edge or a closed area has ended the ray.
    Vector3 position;      // where the ray ends
    Vector3 normal;        // of that edge
    float distance = 0;    // from its start
  };
  Hit Raycast(Vector3 from, Vector3 to, uint32_t mask = kAllAreas) const;
  // Where somebody ends who walks by `step` and slides along the edges on the way.
  Vector3 Move(Vector3 from, Vector3 step, uint32_t mask = kAllAreas) const;
  // The corners of the shortest path, its two ends included. It ends as near to `to` as one can get. Empty when nothing
  // may be walked.
  std::vector<Vector3> Path(Vector3 from, Vector3 to, uint32_t mask = kAllAreas) const;

 private:
  NavMesh();
  struct Data;
  std::unique_ptr<Data> myData;
};

// Keeps its node on the present scene's mesh: when it is enabled, and when it moves. Without a mesh it walks freely.
class NavAgent : public Component {
 public:
  float radius = 0.3f, height = 1;  // the room that it takes; the mesh keeps NavSettings::agentRadius from all edges
  uint32_t areaMask = NavMesh::kAllAreas;

  void Move(Vector3 step);  // slides along edges; only while it is active
  bool IsOnNavMesh() const;
  void Enabled() override;
  COMPONENT(NavAgent, Component, radius, height, areaMask)
};

// ---- what a mesh is baked from; shapes below a node that is switched off don't count

// A box in its node's space, or the upright cylinder within it.
class NavShape : public Component {
 public:
  Vector3 center, size{1, 1, 1};
  bool round = false;
  int32_t area = 0;
  COMPONENT(NavShape, Component, center, size, round, area)
};
class NavGround : public NavShape {  // its top can be walked
 public:
  COMPONENT(NavGround, NavShape)
};
class NavObstacle : public NavShape {  // takes away the ground that it touches
 public:
  COMPONENT(NavObstacle, NavShape)
};
class NavArea : public NavShape {  // gives its area to the ground that it touches; of several the last counts
 public:
  COMPONENT(NavArea, NavShape)
};

// At most one a scene.
class NavSettings : public Component {
 public:
  float agentRadius = 0.3f, agentHeight = 1, stepHeight = 0.3f, cellSize = 0.1f;
  COMPONENT(NavSettings, Component, agentRadius, agentHeight, stepHeight, cellSize)
};
