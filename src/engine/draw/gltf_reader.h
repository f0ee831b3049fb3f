#pragma once
// Reads models from glTF files.

#include <functional>
#include <string_view>

#include "engine/draw/mesh.h"

// The nodes of a file with their meshes and materials, ready to become nodes of a scene.
struct Model : RefCounted {
  struct Node {
    std::string name;
    int parent = -1;  // its index, which is always lower; -1 for none
    Vector3 position;
    Quaternion rotation = Quaternion::Identity();
    Vector3 scale{1, 1, 1};
    Ref<Mesh> mesh;                        // may be empty
    std::vector<Ref<Material>> materials;  // one for each slot of the mesh
  };
  std::vector<Node> nodes;

  // `bytes` are those of a .gltf or .glb file; `read` gives the bytes of other files that it names. Throws when it
  // can't be read.
  static Model Load(std::string_view bytes, const std::function<std::string(std::string_view name)>& read = {});
};
