#include "engine/renderer.h"

#include "engine/draw/stage.h"
#include "engine/draw/text_layout.h"
#include "engine/register.h"

REGISTER_COMPONENT(Renderer)
REGISTER_COMPONENT(SpriteRenderer)
REGISTER_COMPONENT(TextMesh)

static std::vector<Renderer*> sShown;

void Renderer::Enabled() { sShown.push_back(this); }
void Renderer::Disabled() { std::erase(sShown, this); }

void Renderer::DrawAll(Stage& stage) {
  for (auto* one : sShown)
    stage.Paint(
        Matrix4::Place(one->node->Position(), one->node->Rotation(), one->node->Scale()),
        [one](Painter& painter) { one->Paint(painter); }, one->sortingOrder);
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
