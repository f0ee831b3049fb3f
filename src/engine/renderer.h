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
  Color color;                    // multiplied with the colours of its materials
  List<Ref<Material>> materials;  // one for each slot of the mesh; pictures and texts take the colours of the first
  ShaderValues shaderValues;      // used for this renderer in place of its materials' own values
  bool castShadows = true;        // counts for solid meshes only
  int32_t lightmapIndex = -1;     // of baked light, which is kept but not drawn
  Color lightmapScaleOffset{1, 1, 0, 0};
  Text sortingLayer;
  int32_t sortingOrder = 0;  // higher ones are drawn later, whatever their distance

  bool IsSeen() const { return mySeen; }  // whether any camera saw it in the last frame
  MulAction<bool> OnSeen;                 // raised when that changes

  // Materials are shared with all copies of a template. These two first put copies in their place, once, so that
  // writing into them changes this renderer alone.
  const List<Ref<Material>>& OwnMaterials();
  Ref<Material> OwnMaterial();  // the first; a plain one when it has none
  Bounds WorldBounds() const { return LocalBounds().Transformed(LocalToWorld()); }

  // Called by each camera that sees it. Meshes override Draw. All others override Paint, which Draw calls when it is
  // their turn among the things that let light through.
  virtual void Draw(SceneDrawer& drawer);
  virtual void Paint(Painter&) const {}              // in its own space, see LocalToWorld
  virtual Bounds LocalBounds() const { return {}; }  // a box in its own space that holds all of it
  virtual Matrix4 LocalToWorld() const;              // by default that of its node
  void Enabled() override;
  void Disabled() override;

  // For cameras. Gives the active renderers on these layers (one bit each) that fall into the picture, and with
  // `includeUnseen` also the others, which may cast shadows into it. Once all cameras have drawn, RaiseSeenEvents tells
  // the renderers whether they were seen.
  static std::vector<Renderer*> CollectForCamera(const Matrix4& worldToPicture, uint32_t layers, bool includeUnseen);
  static void RaiseSeenEvents();
  COMPONENT(Renderer, Component, color, materials, castShadows, sortingLayer, sortingOrder)

 private:
  void SetSeen(bool seen);
  std::vector<Ref<Material>> myOwn;
  bool mySeen = false;
  bool mySeenNow = false;  // by a camera of this frame
};

class MeshRenderer : public Renderer {
 public:
  Ref<Mesh> mesh;
  void Created() override;  // without materials it takes "Lit"
  void Draw(SceneDrawer& drawer) override;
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
  void Refresh();                    // to be called when parts have come that reach far beyond the others
  void Created() override;           // without materials it takes "Toon"
  void Draw(SceneDrawer& drawer) override;
  Bounds LocalBounds() const override;
  COMPONENT(ModelRenderer, MeshRenderer, palette, updateWhenOffscreen)

 private:
  mutable std::optional<Bounds> myBounds;  // empty until it is measured
};

class ModelPart : public Component {
 public:
  Ref<Mesh> mesh;
  Color color;
  int32_t tone = -1;                    // index of a colour in the model's palette, which tints it; -1 for none
  int32_t slot = 0;                     // which of the model's materials it takes
  bool outline = true;                  // off for eyes and other small things, which then cast no shadow
  Vector3 offset, turn, size{1, 1, 1};  // of the mesh alone; nodes below don't follow it. The turn is in degrees.
  COMPONENT(ModelPart, Component, mesh, color, tone, slot, outline, offset, turn, size)
};

class SpriteRenderer : public Renderer {
 public:
  Ref<Sprite> sprite;
  Vector2 size;        // in units; zero stands for the size of the sprite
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
