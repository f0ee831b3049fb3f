#pragma once
// Draws what one camera sees: solid meshes first, and then everything that lets light through from far to near,
// sprites, texts, particles and trails included. Solid bodies of the same mesh and material are drawn at once.
//
//   drawer.Begin(camera->View(), light);
//   drawer.Draw(mesh, toWorld, materials);
//   drawer.End();  // only now it is drawn

#include <functional>
#include <span>

#include "engine/draw/camera_view.h"
#include "engine/draw/kept_scene.h"
#include "engine/draw/mesh.h"
#include "engine/draw/painter.h"

// What may differ among bodies that are drawn at once.
struct MeshLook {
  Color color;
  bool castsShadow = true, outline = true;
};

class SceneDrawer {
 public:
  void Begin(const CameraView& camera, const Lighting& light = {});
  Vector3 Eye() const { return myEye; }  // where the camera of the last Begin stands
  // Whether something in these bounds is seen, or could cast a shadow on what is seen.
  bool CanAffectPicture(const Bounds& bounds) const;
  // There is one material for each slot of the mesh; a slot without one isn't drawn. `own` are values of this object
  // alone. They must live until End.
  void Draw(const Ref<Mesh>& mesh, const Matrix4& toWorld, std::span<const Ref<Material>> materials,
            const ShaderValues* own = nullptr, const MeshLook& look = {});
  // For sprites and the like: `paint` is called when it is their turn, with the painter set to the space of `toWorld`.
  void Paint(const Matrix4& toWorld, std::function<void(Painter&)> paint, int order = 0);
  void End();

 private:
  // Something that is to be drawn: a slot of a mesh, or one of myPaints.
  struct Item {
    int order = 0;
    float distance = 0;  // from the camera, along its view
    Ref<Mesh> mesh;      // empty when it is painted
    uint32_t slot = 0;
    Ref<Material> material;
    const ShaderValues* own = nullptr;
    bool mirrored = false;  // Its matrix swaps left and right, so that its triangles turn the other way.
    bool outline = false;
    Color color;
    Matrix4 toWorld;
    size_t paint = 0;  // index in myPaints
    size_t body = 0;   // its number in myKeptScene; only for scenes that may be kept
  };
  void StartPainter();
  void DrawPicture();
  void DrawKept(const ChangedParts& changed);
  void AimSun();
  bool TakeLastShadows();
  void CastShadows(bool isWhole);
  // `pass` is ShaderProgram::kOutline, kDepth, or 0 for the usual colours. `camera` leads from the world to the
  // picture.
  void DrawAll(std::span<const Item> items, uint32_t pass, const Matrix4& camera);
  void DrawAlike(std::span<const Item> items, uint32_t pass, const Matrix4& camera);
  bool IsInPart(const Item& item) const;
  void SetValues(const Item& item, uint32_t pass, const Matrix4& camera);

  CameraView myCamera;
  Matrix4 myView, myWorldToPicture;  // from the world to the camera, and to the picture
  Matrix4 mySun;                     // from the world to the shadow map
  Vector3 myEye;                     // where the camera is
  float myShadowPixel = 0;           // units of the world that a pixel of the shadow map covers
  float myScreenHeight = 1;          // units that fill the picture from bottom to top at a distance of 1
  Lighting myLight;
  std::vector<Item> mySolid;        // lets no light through
  std::vector<Item> myFronts;       // lets light through, but only the nearest surface is seen (Shader::frontOnly)
  std::vector<Item> myTransparent;  // and all that is painted
  std::vector<Item> myCasters;      // cast shadows
  std::vector<std::function<void(Painter&)>> myPaints;
  Painter myPainter;

  bool myMayBeKept = false;  // whether the picture may stay for the next frames, so that only parts are drawn anew
  KeptScene myKeptScene;
  const Rect* myPart = nullptr;  // that is being drawn anew; null for the whole picture
};
