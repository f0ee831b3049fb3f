#include "engine/ui/canvas.h"

#include <algorithm>

#include "engine/draw/painter.h"
#include "engine/draw/screen.h"
#include "engine/register.h"
#include "engine/ui/graphic.h"
#include "engine/ui/node_rect.h"
#include "engine/ui/pointer.h"
#include "engine/world.h"

REGISTER_COMPONENT(Canvas)
REGISTER_COMPONENT(CanvasGroup)
REGISTER_COMPONENT(Mask)

namespace {

struct Item {
  Graphic* graphic;
  PaintState state;
};

std::vector<Canvas*> sCanvases;  // the active ones, in the order in which they appeared

void Collect(Node& node, PaintState state, std::vector<Item>& items) {
  bool graphic = false;
  EachElement(node, [&](UIElement& element) {
    element.ChangePaintState(state);
    graphic |= element.AsGraphic() != nullptr;
  });
  if (graphic)
    EachElement(node, [&](UIElement& element) {
      if (auto* one = element.AsGraphic()) items.push_back({one, state});
    });
  for (auto* child : node.Children())
    if (child->IsActiveSelf() && child->rect) Collect(*child, state, items);
}

Rect Outer(const NodeRect& rect) {  // in the world of canvases
  auto corners = rect.WorldCorners();
  Vector2 min{corners[0].x, corners[0].y}, max = min;
  for (auto& corner : corners) {
    min = {std::min(min.x, corner.x), std::min(min.y, corner.y)};
    max = {std::max(max.x, corner.x), std::max(max.y, corner.y)};
  }
  return Rect::Between(min, max);
}

// Everything that is seen, the lowest first.
std::vector<Item>& CollectAll(bool (*isReady)(const Canvas&)) {
  static std::vector<Item> items;
  items.clear();
  for (auto* canvas : sCanvases)
    if (isReady(*canvas) && (!canvas->node->Parent() || !canvas->node->Parent()->GetAbove<Canvas>()))
      Collect(*canvas->node, {}, items);
  auto byOrder = [](auto& a, auto& b) { return a.state.order < b.state.order; };
  if (!std::is_sorted(items.begin(), items.end(), byOrder)) std::stable_sort(items.begin(), items.end(), byOrder);
  return items;
}

// The topmost that hides all before it; the end when none does.
auto Cover(std::vector<Item>& items) {
  Vector2 corner = Canvas::Size() * 0.5f - Vector2{0.01f, 0.01f};
  auto covers = [&](const Item& item) {
    auto& node = *item.graphic->node;
    if (item.state.tint.a < 1 || item.state.clipped || !item.graphic->IsOpaque()) return false;
    Rect area = Outer(*node.rect);
    return area.Contains(corner) && area.Contains(-corner) && node.Rotation() == Quaternion::Identity();
  };
  auto found = std::find_if(items.rbegin(), items.rend(), covers);
  return found == items.rend() ? items.end() : std::prev(found.base());
}

void SetLook(Painter& painter, const Item& item) {
  painter.tint = item.state.tint;
  painter.grey = item.state.grey;
  painter.addedLight = {0, 0, 0, 0};
  painter.additive = false;
  if (item.graphic->material) painter.Use(*item.graphic->material);
}

}  // namespace

// ---- the screen

Vector2 Canvas::Size() {
  return Vector2{static_cast<float>(Screen::Width()), static_cast<float>(Screen::Height())} * (1 / PixelsPerUnit());
}
float Canvas::PixelsPerUnit() {
  return std::min(static_cast<float>(Screen::Width()) / kReference.x,
                  static_cast<float>(Screen::Height()) / kReference.y);
}
Vector3 Canvas::FromScreen(Vector2 pixel) {
  Vector2 units = pixel * (1 / PixelsPerUnit()) - Size() * 0.5f;
  return {units.x, units.y, 0};
}
Vector2 Canvas::ToScreen(Vector3 world) { return (Vector2{world.x, world.y} + Size() * 0.5f) * PixelsPerUnit(); }

void Canvas::Fit() {
  if (node->Parent() && node->Parent()->rect) return;  // one within another has a place like any node
  NodeRect::Of(*node).Set({.position = {}, .size = Size()});
}

void Canvas::Created() { Fit(); }
void Canvas::Enabled() { sCanvases.push_back(this); }
void Canvas::Disabled() { std::erase(sCanvases, this); }

void Canvas::ChangePaintState(PaintState& state) const {
  if (std::exchange(state.order, order) != order) state.clipped = false;  // masks further up hide nothing of it
}

void Canvas::LateFrame() {
  Fit();
  if (sCanvases.front() == this) Pointers::EachFrame();
  Layout::RebuildPending();
  myReady = true;
}

bool Canvas::CoversScreen() {
  auto& items = CollectAll([](const Canvas& canvas) { return canvas.myReady; });
  return Cover(items) != items.end();
}

void Canvas::Draw(int32_t from, int32_t to) {
  if (!Screen::IsDrawing()) return;
  static Painter painter;
  Vector2 size = Size();
  auto& items = CollectAll([](const Canvas& canvas) { return canvas.myReady; });
  if (auto cover = Cover(items); cover != items.end()) items.erase(items.begin(), cover);
  const Rect screen{-size.x / 2, -size.y / 2, size.x, size.y};
  painter.Begin(screen);
  const Matrix4 whole;
  const Rect* clip = nullptr;
  auto setClip = [&](const Rect* wanted) {
    if (wanted == clip || (wanted && clip && *wanted == *clip)) return;
    painter.transform = whole;
    if (clip) painter.PopClip();
    if (wanted) painter.PushClip(*wanted);
    clip = wanted;
  };
  for (auto& item : items) {
    auto& node = *item.graphic->node;
    if (item.state.tint.a <= 0 || item.state.order < from || item.state.order > to) continue;
    constexpr float kOverhang = 60;  // of texts and shadows
    Rect seen = Outer(*node.rect).Grown(kOverhang).Intersection(item.state.clipped ? item.state.clip : screen);
    if (seen.width <= 0 || seen.height <= 0) continue;
    setClip(item.state.clipped ? &item.state.clip : nullptr);
    painter.transform = Matrix4::Transform(node.Position(), node.Rotation(), node.Scale());
    SetLook(painter, item);
    Guard([&] { item.graphic->Paint(painter, node.rect->Area()); });
  }
  setClip(nullptr);
  painter.End();
}

Node* Canvas::NodeUnder(Vector2 pixel) {
  Vector3 worldPoint = FromScreen(pixel);
  auto& items = CollectAll([](const Canvas&) { return true; });
  for (auto item = items.rbegin(); item != items.rend(); ++item) {
    auto& [graphic, state] = *item;
    if (!graphic->touchable || !state.touchable) continue;
    if (state.clipped && !state.clip.Contains({worldPoint.x, worldPoint.y})) continue;
    if (Vector3 scale = graphic->node->Scale(); scale.x == 0 || scale.y == 0) continue;  // all would be its pivot
    Vector3 local = graphic->node->ToLocal(worldPoint);
    if (graphic->node->rect->Area().Contains({local.x, local.y}) && graphic->IsHit({local.x, local.y}))
      return graphic->node;
  }
  return nullptr;
}

PaintState Canvas::PaintStateOf(const Node& node) {
  std::vector<const Node*> above;
  for (auto* one = &node; one; one = one->Parent()) above.push_back(one);
  PaintState state;
  for (auto one = above.rbegin(); one != above.rend(); ++one)
    EachElement(**one, [&](UIElement& element) { element.ChangePaintState(state); });
  return state;
}

// ---- groups and masks

void CanvasGroup::ChangePaintState(PaintState& state) const {
  if (ignoreParents) {
    state.tint.a = 1;
    state.interactable = state.touchable = true;
  }
  state.tint.a *= alpha;
  state.interactable &= interactable;
  state.touchable &= touchable;
}

void Mask::ChangePaintState(PaintState& state) const {
  Rect area = Outer(*node->rect);
  area = {area.x + static_cast<float>(margin.left), area.y + static_cast<float>(margin.bottom),
          area.width - static_cast<float>(margin.Total(0)), area.height - static_cast<float>(margin.Total(1))};
  state.clip = state.clipped ? state.clip.Intersection(area) : area;
  state.clipped = true;
}
