#pragma once
// Meshes, pictures and texts that stand in the world, for cameras to draw (engine/camera.h).

#include "core/containers.h"
#include "core/vector.h"
#include "engine/draw/mesh.h"
#include "engine/node.h"

class Painter;
class Stage;

class Renderer : public Component {
 public:
  Color color;
  Text sortingLayer;
  int32_t sortingOrder = 0;  // higher ones are drawn later, whatever their distance

  static std::vector<Renderer*> AllOn(uint32_t layers);  // the active ones; one bit a layer
  virtual void Draw(Stage& stage);
  virtual void Paint(Painter&) const {}  // around its node's place
  void Enabled() override;
  void Disabled() override;
  COMPONENT(Renderer, Component, color, sortingLayer, sortingOrder)
};

class MeshRenderer : public Renderer {
 public:
  Ref<Mesh> mesh;
  List<Ref<Material>> materials;  // one a slot of the mesh; without any it shows its colour alone
  ShaderValues values;            // of this one in place of the materials' own
  void Draw(Stage& stage) override;
  COMPONENT(MeshRenderer, Renderer, mesh, materials)
};

class SpriteRenderer : public Renderer {
 public:
  Ref<Sprite> sprite;
  Vector2 Size() const;
  void Paint(Painter& painter) const override;
  COMPONENT(SpriteRenderer, Renderer, sprite)
};

class TextMesh : public Renderer {
 public:
  Text text;
  float size = 1;  // of its letters, in units
  void Paint(Painter& painter) const override;
  COMPONENT(TextMesh, Renderer, text, size)
};
