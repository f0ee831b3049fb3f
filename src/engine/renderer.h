#pragma once
// Pictures and texts that stand in the world. Whoever draws what a camera sees calls DrawAll.

#include "core/containers.h"
#include "core/vector.h"
#include "engine/node.h"

class Painter;
class Stage;
struct Sprite;

class Renderer : public Component {
 public:
  Color color;
  Text sortingLayer;
  int32_t sortingOrder = 0;  // higher ones are drawn later, whatever their distance

  static void DrawAll(Stage& stage);
  virtual void Paint(Painter&) const {}  // around its node's place
  void Enabled() override;
  void Disabled() override;
  COMPONENT(Renderer, Component, color, sortingLayer, sortingOrder)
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
