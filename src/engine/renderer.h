#pragma once
// Meshes, pictures and texts that stand in the world, for cameras to draw (engine/camera.h).

#include "core/containers.h"
#include "core/event.h"
#include "core/vector.h"
#include "engine/draw/mesh.h"
#include "engine/node.h"

class Painter;
class Stage;

class Renderer : public Component {
 public:
  Color color;
  List<Ref<Material>> materials;  // one a slot of the mesh; pictures and texts take the colours of the first
  Text sortingLayer;
  int32_t sortingOrder = 0;  // higher ones are drawn later, whatever their distance

  bool IsSeen() const { return mySeen; }  // by any camera, as of the last frame
  MulAction<bool> OnSeen;                 // at each change of it

  virtual void Draw(Stage& stage);
  virtual void Paint(Painter&) const {}         // around its place
  virtual Bounds Extent() const { return {}; }  // what it fills there
  virtual Matrix4 Place() const;                // that of its node
  void Enabled() override;
  void Disabled() override;

  // For cameras: the active ones on these layers, one bit each, that fall into a picture; with `all` also the others,
  // for they may cast shadows into it. Once all cameras have looked, TellSeen raises what has changed.
  static std::vector<Renderer*> Look(const Matrix4& toPicture, uint32_t layers, bool all);
  static void TellSeen();
  COMPONENT(Renderer, Component, color, materials, sortingLayer, sortingOrder)

 private:
  void SetSeen(bool seen);
  bool mySeen = false, myFound = false;  // found by a camera of this frame
};

class MeshRenderer : public Renderer {
 public:
  Ref<Mesh> mesh;       // without materials it shows its colour alone
  ShaderValues values;  // of this one in place of the materials' own
  void Draw(Stage& stage) override;
  Bounds Extent() const override { return mesh ? mesh->GetBounds() : Bounds(); }
  COMPONENT(MeshRenderer, Renderer, mesh)
};

class SpriteRenderer : public Renderer {
 public:
  Ref<Sprite> sprite;
  Vector2 Size() const;
  void Paint(Painter& painter) const override;
  Bounds Extent() const override;
  COMPONENT(SpriteRenderer, Renderer, sprite)
};

class TextMesh : public Renderer {
 public:
  Text text;
  float size = 1;  // of its letters, in units
  void Paint(Painter& painter) const override;
  Bounds Extent() const override;
  COMPONENT(TextMesh, Renderer, text, size)
};
