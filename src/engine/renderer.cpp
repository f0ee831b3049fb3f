#include "engine/renderer.h"

#include "engine/draw/scene_drawer.h"
#include "engine/draw/text_layout.h"
#include "engine/layers.h"
#include "engine/register.h"

REGISTER_COMPONENT(Renderer)
REGISTER_COMPONENT(MeshRenderer)
REGISTER_COMPONENT(ModelRenderer)
REGISTER_COMPONENT(ModelPart)
REGISTER_COMPONENT(SpriteRenderer)
REGISTER_COMPONENT(TextMesh)

static std::vector<Renderer*> sShown;

void Renderer::Enabled() { sShown.push_back(this); }
void Renderer::Disabled() {
  std::erase(sShown, this);
  myFound = false;
  SetSeen(false);
}

Matrix4 Renderer::LocalToWorld() const { return Matrix4::Transform(node->Position(), node->Rotation(), node->Scale()); }

std::vector<Renderer*> Renderer::CollectForCamera(const Matrix4& toPicture, uint32_t layers, bool all) {
  std::vector<Renderer*> found;
  for (auto* one : sShown) {
    if (!(layers & Layers::Bit(one->node->layer))) continue;
    bool seen = CameraView::IsInPicture(toPicture, one->WorldBounds());
    one->myFound |= seen;
    if (seen || all) found.push_back(one);
  }
  return found;
}

void Renderer::RaiseSeenEvents() {
  std::vector<Weak<Renderer>> changed;  // listeners may show and hide others
  for (auto* one : sShown)
    if (bool found = std::exchange(one->myFound, false); found != one->mySeen) changed.emplace_back(one);
  for (auto& one : changed)
    if (one && one->IsActive()) one->SetSeen(!one->mySeen);
}

void Renderer::SetSeen(bool seen) {
  if (std::exchange(mySeen, seen) != seen) OnSeen(seen);
}

void Renderer::Draw(SceneDrawer& stage) {
  auto paint = [this](Painter& painter) {
    if (!materials.empty() && materials[0]) painter.Use(*materials[0]);
    Paint(painter);
  };
  stage.Paint(LocalToWorld(), paint, sortingOrder);
}

const List<Ref<Material>>& Renderer::OwnMaterials() {
  for (auto& material : materials)
    if (material && std::ranges::find(myOwn, material) == myOwn.end()) material = material->Copy();
  myOwn.assign(materials.begin(), materials.end());
  return materials;
}

Ref<Material> Renderer::OwnMaterial() {
  if (materials.empty()) materials.push_back(Material::Plain("Lit"));
  return OwnMaterials()[0];
}

// ---- meshes

void MeshRenderer::Created() {
  if (materials.empty()) materials.push_back(Material::Plain("Lit"));
}

void MeshRenderer::Draw(SceneDrawer& stage) {
  stage.Draw(mesh, LocalToWorld(), materials, &shaderValues, {color, castShadows});
}

// With each its place in the world.
template <class F>
static void EachPart(const Node& node, bool hiddenOnes, const F& visit) {
  for (auto& component : node.Components()) {
    if (&component->GetClass() != &ClassOf<ModelPart>()) continue;
    auto& part = static_cast<const ModelPart&>(*component);
    if (!part.mesh || !(hiddenOnes || part.IsEnabled())) continue;
    Quaternion turn = part.turn == Vector3() ? Quaternion::Identity() : Quaternion::Euler(part.turn);
    visit(part, Matrix4::Transform(node.Position(), node.Rotation(), node.Scale()) *
                    Matrix4::Transform(part.offset, turn, part.size));
  }
  for (auto* child : node.Children())
    if ((hiddenOnes || child->IsActiveSelf()) && !child->Get<ModelRenderer>()) EachPart(*child, hiddenOnes, visit);
}

void ModelRenderer::Created() {
  if (materials.empty()) materials.push_back(Material::Plain("Toon"));
}

void ModelRenderer::Refresh() { myExtent.reset(); }

Bounds ModelRenderer::LocalBounds() const {
  constexpr float kEverywhere = 10000, kRoomToMove = 0.4f;
  if (updateWhenOffscreen) return {{}, {kEverywhere, kEverywhere, kEverywhere}};
  if (myExtent) return *myExtent;
  Vector3 scale = node->Scale(), min, max;
  if (scale.x * scale.y * scale.z == 0) return {};  // it can be measured once it has grown
  Matrix4 toOwn = LocalToWorld().Inverse();
  EachPart(*node, true, [&](const ModelPart& part, const Matrix4& place) {
    Bounds bounds = part.mesh->GetBounds().Transformed(toOwn * place);
    Vector3 low = bounds.Min(), high = bounds.Max();
    min = {std::min(min.x, low.x), std::min(min.y, low.y), std::min(min.z, low.z)};
    max = {std::max(max.x, high.x), std::max(max.y, high.y), std::max(max.z, high.z)};
  });
  Vector3 room{kRoomToMove, kRoomToMove, kRoomToMove};
  return *(myExtent = Bounds::Between(min - room, max + room));
}

void ModelRenderer::Draw(SceneDrawer& stage) {
  MeshRenderer::Draw(stage);
  if (materials.empty()) return;
  EachPart(*node, false, [&](const ModelPart& part, const Matrix4& place) {
    Color tint = color * part.color;
    if (auto tone = static_cast<size_t>(part.tone); tone < palette.size()) tint = tint * palette[tone];
    auto& material = materials[std::min(static_cast<size_t>(part.slot), materials.size() - 1)];
    stage.Draw(part.mesh, place, {&material, 1}, &shaderValues, {tint, castShadows && part.outline, part.outline});
  });
}

// ---- pictures and texts

Vector2 SpriteRenderer::Size() const { return size != Vector2() || !sprite ? size : sprite->WorldRect().Size(); }

static Rect AreaOf(const SpriteRenderer& renderer) {
  if (!renderer.sprite) return {};
  Vector2 size = renderer.Size(), corner = -renderer.sprite->pivot * size;
  return {corner.x, corner.y, size.x, size.y};
}

void SpriteRenderer::Paint(Painter& painter) const {
  if (!sprite) return;
  if (tiled)
    painter.TiledPicture(AreaOf(*this), sprite, color, 1 / sprite->pixelsPerUnit);
  else
    painter.SlicedPicture(AreaOf(*this), sprite, color, 1 / sprite->pixelsPerUnit);
}
Bounds SpriteRenderer::LocalBounds() const {
  Rect area = AreaOf(*this);
  return {{area.Center().x, area.Center().y, 0}, {area.width / 2, area.height / 2, 0}};
}

static auto LayoutOf(const TextMesh& mesh) {
  return TextLayout::Of(mesh.text, {.size = mesh.size,
                                    .scale = 64 / mesh.size,
                                    .outline = mesh.outlineWidth * mesh.size,
                                    .anchor = TextAnchor::UpperCenter});
}
Bounds TextMesh::LocalBounds() const {
  auto layout = LayoutOf(*this);
  return {{}, {layout->PreferredWidth() / 2, layout->PreferredHeight() / 2, 0}};
}
void TextMesh::Paint(Painter& painter) const {
  auto layout = LayoutOf(*this);
  TextLook look(color);
  look.outline = outline;
  painter.Text({-layout->PreferredWidth() / 2, layout->PreferredHeight() / 2}, *layout, look);
}
