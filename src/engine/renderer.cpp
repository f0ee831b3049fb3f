#include "engine/renderer.h"

#include "engine/draw/scene_drawer.h"
#include "engine/draw/text_layout.h"
#include "engine/layers.h"
#include "engine/register_component.h"

REGISTER_COMPONENT(Renderer)
REGISTER_COMPONENT(MeshRenderer)
REGISTER_COMPONENT(ModelRenderer)
REGISTER_COMPONENT(ModelPart)
REGISTER_COMPONENT(SpriteRenderer)
REGISTER_COMPONENT(TextMesh)

static std::vector<Renderer*> sActive;

void Renderer::Enabled() { sActive.push_back(this); }
void Renderer::Disabled() {
  std::erase(sActive, this);
  mySeenNow = false;
  SetSeen(false);  // raises OnSeen when a camera saw it before
}

Matrix4 Renderer::LocalToWorld() const { return Matrix4::Transform(node->Position(), node->Rotation(), node->Scale()); }

std::vector<Renderer*> Renderer::CollectForCamera(const Matrix4& worldToPicture, uint32_t layers, bool includeUnseen) {
  std::vector<Renderer*> found;
  for (auto* renderer : sActive) {
    if (!(layers & Layers::Bit(renderer->node->layer))) continue;
    bool isSeen = CameraView::IsInPicture(worldToPicture, renderer->WorldBounds());
    if (isSeen) renderer->mySeenNow = true;
    if (isSeen || includeUnseen) found.push_back(renderer);
  }
  return found;
}

// Called when all cameras have drawn. Those that saw a renderer have set its mySeenNow.
void Renderer::RaiseSeenEvents() {
  struct Change {
    Weak<Renderer> renderer;
    bool isSeen;
  };
  // All changes are noted before the first listener hears of one, as listeners may switch renderers off and on.
  std::vector<Change> changes;
  for (auto* renderer : sActive) {
    if (renderer->mySeenNow != renderer->mySeen) changes.push_back({renderer, renderer->mySeenNow});
    renderer->mySeenNow = false;
  }
  for (auto& [renderer, isSeen] : changes)
    if (renderer && renderer->IsActive()) renderer->SetSeen(isSeen);
}

void Renderer::SetSeen(bool seen) {
  if (seen == mySeen) return;
  mySeen = seen;
  OnSeen(seen);
}

void Renderer::Draw(SceneDrawer& drawer) {
  auto paint = [this](Painter& painter) {
    if (!materials.empty() && materials[0]) painter.Use(*materials[0]);
    Paint(painter);
  };
  drawer.Paint(LocalToWorld(), paint, sortingOrder);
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

void MeshRenderer::Draw(SceneDrawer& drawer) {
  drawer.Draw(mesh, LocalToWorld(), materials, &shaderValues, {color, castShadows});
}

// Calls visit(part, toWorld) for each part of the model to which `node` belongs, on the node and below it.
template <class F>
static void EachPart(const Node& node, bool includeHidden, const F& visit) {
  for (auto& component : node.Components()) {
    if (&component->GetClass() != &ClassOf<ModelPart>()) continue;
    auto& part = static_cast<const ModelPart&>(*component);
    if (!part.mesh || !(includeHidden || part.IsEnabled())) continue;
    Quaternion turn = part.turn == Vector3() ? Quaternion::Identity() : Quaternion::Euler(part.turn);
    Matrix4 nodeToWorld = Matrix4::Transform(node.Position(), node.Rotation(), node.Scale());
    visit(part, nodeToWorld * Matrix4::Transform(part.offset, turn, part.size));
  }
  for (auto* child : node.Children()) {
    if (!includeHidden && !child->IsActiveSelf()) continue;
    bool isOtherModel = bool(child->Get<ModelRenderer>());
    if (!isOtherModel) EachPart(*child, includeHidden, visit);
  }
}

void ModelRenderer::Created() {
  if (materials.empty()) materials.push_back(Material::Plain("Toon"));
}

void ModelRenderer::Refresh() { myBounds.reset(); }

Bounds ModelRenderer::LocalBounds() const {
  constexpr float kEverywhere = 10000;  // units
  constexpr float kRoomToMove = 0.4f;   // units around the pose in which it is measured
  if (updateWhenOffscreen) return {{}, {kEverywhere, kEverywhere, kEverywhere}};
  if (myBounds) return *myBounds;
  Vector3 min, max;  // The box always holds the node's own place, which is 0.
  Vector3 scale = node->Scale();
  if (scale.x * scale.y * scale.z == 0) return {};  // It can be measured once it has grown.
  Matrix4 worldToOwn = LocalToWorld().Inverse();
  EachPart(*node, /*includeHidden=*/true, [&](const ModelPart& part, const Matrix4& toWorld) {
    Bounds bounds = part.mesh->GetBounds().Transformed(worldToOwn * toWorld);
    Vector3 low = bounds.Min(), high = bounds.Max();
    min = {std::min(min.x, low.x), std::min(min.y, low.y), std::min(min.z, low.z)};
    max = {std::max(max.x, high.x), std::max(max.y, high.y), std::max(max.z, high.z)};
  });
  Vector3 room{kRoomToMove, kRoomToMove, kRoomToMove};
  myBounds = Bounds::Between(min - room, max + room);
  return *myBounds;
}

void ModelRenderer::Draw(SceneDrawer& drawer) {
  MeshRenderer::Draw(drawer);  // its own mesh, if it has one
  if (materials.empty()) return;
  EachPart(*node, /*includeHidden=*/false, [&](const ModelPart& part, const Matrix4& toWorld) {
    Color tint = color * part.color;
    bool hasTone = part.tone >= 0 && part.tone < palette.Count();
    if (hasTone) tint = tint * palette[static_cast<size_t>(part.tone)];
    // A slot beyond the materials stands for the last one.
    auto& material = materials[std::min(static_cast<size_t>(part.slot), materials.size() - 1)];
    MeshLook look{.color = tint,
                  .castsShadow = castShadows && part.outline,  // Eyes and other small parts have neither of them.
                  .outline = part.outline};
    drawer.Draw(part.mesh, toWorld, {&material, 1}, &shaderValues, look);
  });
}

// ---- pictures and texts

Vector2 SpriteRenderer::Size() const { return size != Vector2() || !sprite ? size : sprite->WorldRect().Size(); }

static Rect AreaOf(const SpriteRenderer& renderer) {  // in the renderer's own space
  if (!renderer.sprite) return {};
  Vector2 size = renderer.Size(), corner = -renderer.sprite->pivot * size;
  return {corner.x, corner.y, size.x, size.y};
}

void SpriteRenderer::Paint(Painter& painter) const {
  if (!sprite) return;
  float unitsPerPixel = 1 / sprite->pixelsPerUnit;
  if (tiled)
    painter.TiledPicture(AreaOf(*this), sprite, color, unitsPerPixel);
  else
    painter.SlicedPicture(AreaOf(*this), sprite, color, unitsPerPixel);
}
Bounds SpriteRenderer::LocalBounds() const {
  Rect area = AreaOf(*this);
  return {{area.Center().x, area.Center().y, 0}, {area.width / 2, area.height / 2, 0}};
}

static auto LayoutOf(const TextMesh& mesh) {
  constexpr float kPixelsPerLetter = 64;  // the height in which letters are drawn, to be scaled to their size in units
  return TextLayout::Of(mesh.text, {.size = mesh.size,
                                    .scale = kPixelsPerLetter / mesh.size,
                                    .outline = mesh.outlineWidth * mesh.size,
                                    .anchor = TextAnchor::UpperCenter,
                                    .bold = true});
}
Bounds TextMesh::LocalBounds() const {
  auto layout = LayoutOf(*this);
  return {{}, {layout->PreferredWidth() / 2, layout->PreferredHeight() / 2, 0}};
}
void TextMesh::Paint(Painter& painter) const {
  auto layout = LayoutOf(*this);
  TextLook look(color);
  look.outline = outline;
  Vector2 upperLeft{-layout->PreferredWidth() / 2, layout->PreferredHeight() / 2};  // so that the node is its middle
  painter.Text(upperLeft, *layout, look);
}
