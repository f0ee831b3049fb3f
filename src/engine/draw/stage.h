#pragma once
// Draws what one camera sees: solid meshes first, then everything that lets light through from far
// to near, sprites, texts, particles and trails included.

#include <functional>
#include <span>

#include "engine/draw/camera_view.h"
#include "engine/draw/mesh.h"
#include "engine/draw/painter.h"

struct Lighting {
  Vector3 direction{-0.4f, -0.8f, 0.45f};  // the way it shines
  Color color{0.75f, 0.73f, 0.68f, 1};
  Color ambient{0.45f, 0.48f, 0.55f, 1};
  int shadowSize = 0;  // of the picture that shadows are taken from, in pixels; 0: none are cast
  float shadowStrength = 1;
};

class Stage {
 public:
  void Begin(const CameraView& camera, const Lighting& light = {});
  // A slot without a material isn't drawn. `own` are values of this object alone; they must last until End.
  void Draw(const Ref<Mesh>& mesh, const Matrix4& place, std::span<const Ref<Material>> materials,
            const ShaderValues* own = nullptr);
  // Sprites and the like: called once it is its turn, with the painter standing at `place`.
  void Paint(const Matrix4& place, std::function<void(Painter&)> paint, int order = 0);
  void End();

 private:
  struct Item {
    int order;
    float distance;
    Ref<Mesh> mesh;
    uint32_t slot;
    Ref<Material> material;
    const ShaderValues* own;
    std::function<void(Painter&)> paint;
    Matrix4 place;
  };
  void DrawMesh(const Item& item);
  void CastShadows();
  CameraView myCamera;
  Matrix4 myView, myAll;  // from the world to the camera, and to the picture
  Matrix4 myToShadow;     // from the world to the picture of the shadows
  Vector3 myEye;
  Lighting myLight;
  std::vector<Item> mySolid, myClear;
  Painter myPainter;
};
