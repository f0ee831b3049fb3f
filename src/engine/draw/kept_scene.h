#pragma once
// Finds out what has changed in a scene since it was drawn last. Without a graphics card, and while the camera stands
// still, only those parts of the picture are drawn anew. For SceneDrawer alone.

#include <array>
#include <optional>

#include "engine/draw/camera_view.h"
#include "engine/draw/changed_parts.h"
#include "engine/draw/lighting.h"
#include "engine/draw/mesh.h"
#include "engine/draw/sheet.h"

class KeptScene {
 public:
  // `shadowBlur` is how far the edge of a shadow may lie beside its right place, in units of the world.
  void Begin(const CameraView& camera, const Lighting& light, float shadowBlur);
  struct Shadows {
    bool casts = false, takes = false;
    bool operator==(const Shadows&) const = default;
  };
  // Takes something that the camera sees, or of which it sees the shadow, and returns its number for AreaOf and
  // ShadowOf. `isNew` says that the mesh itself has changed. `own` are the values of this object alone; null for none.
  size_t AddBody(const Mesh& mesh, bool isNew, const Matrix4& toWorld, const Ref<Material>& material,
                 const ShaderValues* own, Color color, Shadows shadows);
  // The same for what has been painted on a sheet.
  size_t AddPainted(const Sheet& sheet);
  // Gives the parts that have to be drawn anew; all of the picture when there is none. What moves slowly may wait for
  // the next frame (Gpu::drawsSlow). Nothing while the camera moves, as then it isn't worth while to keep a picture.
  std::optional<ChangedParts> FindChanges(bool hasPicture);
  bool IsCameraMoving() const { return myStillFrames == 0; }
  // The parts of the screen that a body and its shadow may change. To be asked for when FindChanges has found some.
  const Rect& AreaOf(size_t body) const { return myDrawn[body].area; }
  const Rect& ShadowOf(size_t body) const { return myDrawn[body].shadow; }

 private:
  struct View {  // what all bodies depend on
    Matrix4 worldToPicture;
    Lighting light;
    Color background;
    Vector2 screenSize;
    int shaderLod = 0;
    float shadowDistance = 0, saturation = 0;
    uint64_t globalValues = 0;  // a number for all of them together
    bool operator==(const View&) const = default;
  };
  struct Body {
    const Mesh* mesh = nullptr;  // null for what is painted
    Ref<Material> material;
    Color color;
    bool isNew = false;
    uint64_t values = 0;  // a number for those of its material and its own together, or for what is painted
    std::array<Vector2, 4> places = {};  // the middle and three sides of the mesh on the screen
    Matrix4 toWorld;
    Shadows shadows;
    Rect area, shadow;  // of the screen, see AreaOf. For a mesh they are set when it has changed.
  };
  enum class Change { None, Slow, Fast };
  static Change Compare(const Body& drawn, const Body& now);
  Rect Whole() const { return {0, 0, myView.screenSize.x, myView.screenSize.y}; }
  Vector2 PixelOf(Vector3 point) const;  // of the world
  Rect AreaOf(std::span<const Vector3> points, float unitsAround = 0) const;
  void SetAreas(Body& body) const;
  bool NoteShadedHeights();
  struct Pair {  // a body as the picture shows it, and as it is now
    const Body* drawn;
    Body* now;
  };
  void CompareBodies(ChangedParts& changed);
  void AddWhatIsCut(std::vector<Pair>& waiting, ChangedParts& changed) const;

  View myView;
  Matrix4 myWorldToCamera;
  float myNear = 0;
  float myShadowBlur = 0;
  // Between these heights lies all that takes shadows: in most scenes only the ground.
  float myLowestShaded = 0, myHighestShaded = 0;
  int myStillFrames = 0;                // since the view has changed
  std::vector<Body> myBodies, myDrawn;  // of this frame, and as they are on the picture
};
