#pragma once
// Meshes, pictures and texts that stand in the world, for cameras to draw (engine/camera.h).

#include <optional>

#include "core/containers.h"
#include "core/event.h"
#include "core/vector.h"
#include "engine/draw/mesh.h"
#include "engine/node.h"

class Camera;
class Painter;
class SceneDrawer;

class Renderer : public Component {
 public:
  Color color;                    // multiplies that of its materials
  List<Ref<Material>> materials;  // one a slot of the mesh; pictures and texts take the colours of the first
  ShaderValues shaderValues;      // of this one in place of its meshes' materials' own
  bool castShadows = true;        // only solid meshes do
  int32_t lightmapIndex = -1;     // of baked light, which is kept but not drawn
  Color lightmapScaleOffset{1, 1, 0, 0};
  Text sortingLayer;
  int32_t sortingOrder = 0;  // higher ones are drawn later, whatever their distance

  bool IsSeen() const { return mySeen; }  // by any camera, as of the last frame
  MulAction<bool> OnSeen;                 // at each change of it
  MulAction<Camera&> OnWillDraw;          // by a camera that sees it

  // Materials are shared with all copies of a template. These two first put copies in their place, once, so that
  // writing into them changes this renderer alone.
  const List<Ref<Material>>& OwnMaterials();
  Ref<Material> OwnMaterial();  // the first; a plain one when it has none
  Bounds WorldBounds() const { return LocalBounds().Transformed(LocalToWorld()); }

  virtual void Draw(SceneDrawer& stage);
  virtual void Paint(Painter&) const {}              // around its place
  virtual Bounds LocalBounds() const { return {}; }  // what it fills there
  virtual Matrix4 LocalToWorld() const;              // that of its node
  void Enabled() override;
  void Disabled() override;

  // For cameras: the active ones on these layers, one bit each, that fall into a picture; with `all` also the others,
  // for they may cast shadows into it. Once all cameras have looked, RaiseSeenEvents raises what has changed.
  static std::vector<Renderer*> CollectForCamera(const Matrix4& toPicture, uint32_t layers, bool all);
  static void RaiseSeenEvents();
  COMPONENT(Renderer, Component, color, materials, castShadows, sortingLayer, sortingOrder)

 private:
  void SetSeen(bool seen);
  std::vector<Ref<Material>> myOwn;
  bool mySeen = false, myFound = false;  // found by a camera of this frame
};

class MeshRenderer : public Renderer {
 public:
  Ref<Mesh> mesh;
  void Created() override;  // without materials it takes "Lit"
  void Draw(SceneDrawer& stage) override;
  Bounds LocalBounds() const override { return mesh ? mesh->GetBounds() : Bounds(); }
  COMPONENT(MeshRenderer, Renderer, mesh)
};

// Draws all ModelParts on and below its node as one thing, down to the next ModelRenderer. The nodes are its bones:
//
//   {"name": "Pea", "ModelRenderer": {"palette": ["#7ED957"]}, "children": [
//     {"name": "Body", "position": [0, 0.5, 0], "ModelPart": {"mesh": "Sphere", "tone": 0}}]}
//
// All parts of the scene that have the same mesh and material cost one draw call together.
class ModelRenderer : public MeshRenderer {
 public:
  List<Color> palette;
  bool updateWhenOffscreen = false;  // counts as seen wherever it is
  void Refresh();                    // measures it anew, after parts have come that reach far beyond the others
  void Created() override;           // without materials it takes "Toon"
  void Draw(SceneDrawer& stage) override;
  Bounds LocalBounds() const override;
  COMPONENT(ModelRenderer, MeshRenderer, palette, updateWhenOffscreen)

 private:
  mutable std::optional<Bounds> myExtent;
};

class ModelPart : public Component {
 public:
  Ref<Mesh> mesh;
  Color color;
  int32_t tone = -1;                    // its colour is multiplied by that one of the model's palette
  int32_t slot = 0;                     // which of the model's materials it takes
  bool outline = true;                  // off for eyes and other small things, which then cast no shadow
  Vector3 offset, turn, size{1, 1, 1};  // from its node, without moving the nodes below
  COMPONENT(ModelPart, Component, mesh, color, tone, slot, outline, offset, turn, size)
};

class SpriteRenderer : public Renderer {
 public:
  Ref<Sprite> sprite;
  Vector2 size;        // in units; zero is the sprite's own
  bool tiled = false;  // repeated over that size, not stretched
  Vector2 Size() const;
  void Paint(Painter& painter) const override;
  Bounds LocalBounds() const override;
  COMPONENT(SpriteRenderer, Renderer, sprite, size, tiled)
};

class TextMesh : public Renderer {
 public:
  Text text;
  float size = 1;          // of its letters, in units
  float outlineWidth = 0;  // as a share of their size
  Color outline{0, 0, 0, 1};
  void Paint(Painter& painter) const override;
  Bounds LocalBounds() const override;
  COMPONENT(TextMesh, Renderer, text, size, outlineWidth, outline)
};
