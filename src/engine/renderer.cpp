#include "engine/renderer.h"

#include "engine/draw/stage.h"
#include "engine/draw/text_layout.h"
#include "engine/layers.h"
#include "engine/register.h"

REGISTER_COMPONENT(Renderer)
REGISTER_COMPONENT(MeshRenderer)
REGISTER_COMPONENT(SpriteRenderer)
REGISTER_COMPONENT(TextMesh)

static std::vector<Renderer*> sShown;

static Matrix4 PlaceOf(const Node& node) { return Matrix4::Place(node.Position(), node.Rotation(), node.Scale()); }

void Renderer::Enabled() { sShown.push_back(this); }
void Renderer::Disabled() { std::erase(sShown, this); }

std::vector<Renderer*> Renderer::AllOn(uint32_t layers) {
  std::vector<Renderer*> all;
  for (auto* one : sShown)
    if (layers & Layers::Bit(one->node->layer)) all.push_back(one);
  return all;
}

void Renderer::Draw(Stage& stage) {
  stage.Paint(
      PlaceOf(*node), [this](Painter& painter) { Paint(painter); }, sortingOrder);
}

void MeshRenderer::Draw(Stage& stage) {
  static const List<Ref<Material>> kPlain{New<Material>()};
  if (materials.empty()) values.SetColor("_Color", color);
  stage.Draw(mesh, PlaceOf(*node), materials.empty() ? kPlain : materials, &values);
}

Vector2 SpriteRenderer::Size() const { return sprite ? sprite->WorldRect().Size() : Vector2(); }

void SpriteRenderer::Paint(Painter& painter) const {
  if (sprite) painter.Picture(sprite->WorldRect(), sprite, color);
}

void TextMesh::Paint(Painter& painter) const {
  TextStyle style{.size = size, .scale = 64 / size, .anchor = TextAnchor::UpperCenter};
  auto layout = TextLayout::Of(text, style);
  painter.Text({-layout->PreferredWidth() / 2, layout->PreferredHeight() / 2}, *layout, color);
}
