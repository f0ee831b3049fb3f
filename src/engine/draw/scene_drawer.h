#pragma once
// Draws what one camera sees: solid meshes first, then everything that lets light through from far
// to near, sprites, texts, particles and trails included. Solid ones with the same mesh and material are drawn at once.

#include <functional>
#include <span>

#include "engine/draw/camera_view.h"
#include "engine/draw/mesh.h"
#include "engine/draw/painter.h"

struct Lighting {
  Vector3 direction{-0.4f, -0.8f, 0.45f};  // the way it shines
  Color color{0.75f, 0.73f, 0.68f, 1};
  Color ambient{0.47f, 0.46f, 0.55f, 1};
  int shadowSize = 0;  // of the picture that shadows are taken from, in pixels; 0: none are cast
  float shadowStrength = 1, haze = 0;
};

// What may differ among those that are drawn at once.
struct MeshLook {
  Color color;
  bool castsShadow = true, outline = true;
};

class SceneDrawer {
 public:
  void Begin(const CameraView& camera, const Lighting& light = {});
  bool CanAffectPicture(const Bounds& bounds) const;  // what is there may be seen, or its shadow
  // A slot without a material isn't drawn. `own` are values of this object alone; they must last until End.
  void Draw(const Ref<Mesh>& mesh, const Matrix4& place, std::span<const Ref<Material>> materials,
            const ShaderValues* own = nullptr, const MeshLook& look = {});
  // Sprites and the like: called once it is its turn, with the painter standing at `place`.
  void Paint(const Matrix4& place, std::function<void(Painter&)> paint, int order = 0);
  void End();

 private:
  struct Item {
    int order = 0;
    float distance = 0;
    Ref<Mesh> mesh;  // none: it is painted
    uint32_t slot = 0;
    Ref<Material> material;
    const ShaderValues* own = nullptr;
    bool mirrored = false, outline = false;
    Color color;
    Matrix4 place;
    size_t paint = 0;
  };
  void AimSun();
  void CastShadows();
  void DrawAll(std::span<const Item> items, uint32_t pass, const Matrix4& camera);
  void DrawAlike(std::span<const Item> items, uint32_t pass, const Matrix4& camera);
  void SetValues(const Item& item, uint32_t pass, const Matrix4& camera);

  CameraView myCamera;
  Matrix4 myView, myWorldToPicture;  // from the world to the camera, and to the picture
  Matrix4 mySun;                     // from the world to what the sun sees
  Vector3 myEye;
  float myScreenHeight = 1;  // in units, at a distance of 1
  Lighting myLight;
  std::vector<Item> mySolid, myFronts, myTransparent, myCasters;
  std::vector<std::function<void(Painter&)>> myPaints;
  Painter myPainter;
};
