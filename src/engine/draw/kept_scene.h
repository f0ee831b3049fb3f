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
  void Begin(const CameraView& camera, const Lighting& light);
  // Takes something that the camera sees, or of which it sees the shadow. Gives the part of the screen that it may
  // change. `isNew` says that the mesh itself has changed.
  Rect AddBody(const Mesh& mesh, bool isNew, const Matrix4& toWorld, const Ref<Material>& material,
               const ShaderValues* own, Color color, bool castsShadow);
  // The same for what has been painted on a sheet.
  Rect AddPainted(const Sheet& sheet);
  // Gives the parts that differ from the last picture; all of it when there is none. They are empty when all that moves
  // is slow and can wait for the next frame (Gpu::drawsSlow). Nothing while the camera moves, as
  // then it isn't worth while to keep a picture.
  std::optional<ChangedParts> FindChanges(bool hasPicture);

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
    // Of the screen, that it may change: that of the body itself, and those of its shadow on the way to the ground.
    std::array<Rect, 4> areas = {};
  };
  enum class Change { None, Slow, Fast };
  static Change Compare(const Body& drawn, const Body& now);
  Rect Whole() const { return {0, 0, myView.screenSize.x, myView.screenSize.y}; }
  Vector2 PixelOf(Vector3 point) const;  // of the world
  Rect AreaOf(std::span<const Vector3> points) const;
  void SetAreas(Body& body, const Bounds& bounds, bool castsShadow) const;
  Rect Add(Body body);

  View myView;
  Matrix4 myWorldToCamera;
  float myNear = 0;
  int myStillFrames = 0;                // since the view has changed
  std::vector<Body> myBodies, myDrawn;  // of this frame, and as they are on the picture
};
