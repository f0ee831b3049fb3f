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

void Renderer::Enabled() { sShown.push_back(this); }
void Renderer::Disabled() {
  std::erase(sShown, this);
  myFound = false;
  SetSeen(false);
}

Matrix4 Renderer::Place() const { return Matrix4::Place(node->Position(), node->Rotation(), node->Scale()); }

std::vector<Renderer*> Renderer::Look(const Matrix4& toPicture, uint32_t layers, bool all) {
  std::vector<Renderer*> found;
  for (auto* one : sShown) {
    if (!(layers & Layers::Bit(one->node->layer))) continue;
    bool seen = CameraView::IsInPicture(toPicture, one->Extent().Transformed(one->Place()));
    one->myFound |= seen;
    if (seen || all) found.push_back(one);
  }
  return found;
}

void Renderer::TellSeen() {
  std::vector<Weak<Renderer>> changed;  // listeners may show and hide others
  for (auto* one : sShown)
    if (bool found = std::exchange(one->myFound, false); found != one->mySeen) changed.emplace_back(one);
  for (auto& one : changed)
    if (one && one->IsActive()) one->SetSeen(!one->mySeen);
}

void Renderer::SetSeen(bool seen) {
  if (std::exchange(mySeen, seen) != seen) OnSeen(seen);
}

void Renderer::Draw(Stage& stage) {
  auto paint = [this](Painter& painter) {
    if (!materials.empty()) painter.Use(*materials[0]);
    Paint(painter);
  };
  stage.Paint(Place(), paint, sortingOrder);
}

void MeshRenderer::Draw(Stage& stage) {
  if (!materials.empty()) return stage.Draw(mesh, Place(), materials, &values);
  stage.Draw(mesh, Place(), List<Ref<Material>>{New<Material>("Lit", color)}, &values);
}

Vector2 SpriteRenderer::Size() const { return sprite ? sprite->WorldRect().Size() : Vector2(); }

void SpriteRenderer::Paint(Painter& painter) const {
  if (sprite) painter.Picture(sprite->WorldRect(), sprite, color);
}
Bounds SpriteRenderer::Extent() const {
  Rect area = sprite ? sprite->WorldRect() : Rect();
  return {{area.Center().x, area.Center().y, 0}, {area.width / 2, area.height / 2, 0}};
}

static auto LayoutOf(const TextMesh& mesh) {
  return TextLayout::Of(mesh.text, {.size = mesh.size, .scale = 64 / mesh.size, .anchor = TextAnchor::UpperCenter});
}
Bounds TextMesh::Extent() const {
  auto layout = LayoutOf(*this);
  return {{}, {layout->PreferredWidth() / 2, layout->PreferredHeight() / 2, 0}};
}
void TextMesh::Paint(Painter& painter) const {
  auto layout = LayoutOf(*this);
  painter.Text({-layout->PreferredWidth() / 2, layout->PreferredHeight() / 2}, *layout, color);
}
