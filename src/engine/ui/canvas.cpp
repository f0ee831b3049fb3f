#include "engine/ui/canvas.h"

#include <algorithm>

#include "engine/draw/painter.h"
#include "engine/draw/screen.h"
#include "engine/register_component.h"
#include "engine/ui/graphic.h"
#include "engine/ui/node_rect.h"
#include "engine/ui/pointer.h"

REGISTER_COMPONENT(Canvas)
REGISTER_COMPONENT(CanvasGroup)
REGISTER_COMPONENT(Mask)

namespace {

struct Item {  // a graphic that is to be drawn
  Graphic* graphic;
  PaintState state;
};

std::vector<Canvas*> sCanvases;  // the active ones, in the order in which they appeared

// Adds the graphics of a node and of all below it. `state` is what the nodes above make of them.
void Collect(Node& node, PaintState state, std::vector<Item>& items) {
  bool hasGraphic = false;
  EachElement(node, [&](UIElement& element) {
    element.ChangePaintState(state);
    if (element.AsGraphic()) hasGraphic = true;
  });
  // Only now have all elements of the node changed the state.
  if (hasGraphic) {
    EachElement(node, [&](UIElement& element) {
      if (auto* graphic = element.AsGraphic()) items.push_back({graphic, state});
    });
  }
  for (auto* child : node.Children())
    if (child->IsActiveSelf() && child->rect) Collect(*child, state, items);
}

// The upright box around a rectangle, which may be turned, in the world of canvases.
Rect OuterBox(const NodeRect& rect) {
  auto corners = rect.WorldCorners();
  Vector2 min{corners[0].x, corners[0].y}, max = min;
  for (auto& corner : corners) {
    min = {std::min(min.x, corner.x), std::min(min.y, corner.y)};
    max = {std::max(max.x, corner.x), std::max(max.y, corner.y)};
  }
  return Rect::Between(min, max);
}

// The graphics of all canvases for which `isReady` is true, from the lowest to the topmost. The list is good until the
// next call.
std::vector<Item>& CollectAll(bool (*isReady)(const Canvas&)) {
  static std::vector<Item> items;
  items.clear();
  for (auto* canvas : sCanvases) {
    auto* parent = canvas->node->Parent();
    bool isWithinOther = parent && parent->GetAbove<Canvas>();  // That one collects its graphics, too.
    if (isReady(*canvas) && !isWithinOther) Collect(*canvas->node, /*state=*/{}, items);
  }
  auto byOrder = [](auto& a, auto& b) { return a.state.order < b.state.order; };
  // Mostly they are in order already, and a look at that is cheaper than to sort them.
  if (!std::is_sorted(items.begin(), items.end(), byOrder)) std::stable_sort(items.begin(), items.end(), byOrder);
  return items;
}

// The topmost item that hides everything below it. The end of the list when there is none.
auto FindCover(std::vector<Item>& items) {
  // The upper right corner of the screen, whose middle is 0. It lies a little inwards because of rounding.
  Vector2 corner = Canvas::Size() * 0.5f - Vector2{0.01f, 0.01f};
  auto covers = [&](const Item& item) {
    auto& node = *item.graphic->node;
    if (item.state.tint.a < 1 || item.state.clipped || !item.graphic->IsOpaque()) return false;
    bool isTurned = !(node.Rotation() == Quaternion::Identity());
    if (isTurned) return false;  // It doesn't fill its box.
    Rect area = OuterBox(*node.rect);
    return area.Contains(corner) && area.Contains(-corner);
  };
  auto found = std::find_if(items.rbegin(), items.rend(), covers);
  return found == items.rend() ? items.end() : std::prev(found.base());  // the found one itself, as a forward iterator
}

// Takes back what the graphic before has set, and sets what this one's material asks for.
void SetLook(Painter& painter, const Graphic& graphic, const PaintState& state) {
  painter.tint = state.tint;
  painter.grey = state.grey;
  painter.addedLight = {0, 0, 0, 0};
  painter.additive = false;
  if (graphic.material) painter.Use(*graphic.material);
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

void Canvas::FitToScreen() {
  bool isWithinOther = node->Parent() && node->Parent()->rect;
  if (!isWithinOther) NodeRect::Of(*node).Set({.position = {}, .size = Size()});
}

void Canvas::Created() { FitToScreen(); }
void Canvas::Enabled() { sCanvases.push_back(this); }
void Canvas::Disabled() { std::erase(sCanvases, this); }

void Canvas::ChangePaintState(PaintState& state) const {
  if (state.order == order) return;  // It is drawn together with the canvas around it, whose masks hide it, too.
  state.order = order;
  state.clipped = false;  // Masks further up hide nothing of a canvas that is drawn apart from them.
}

void Canvas::LateFrame() {
  FitToScreen();  // The window may have another size.
  bool isFirst = sCanvases.front() == this;
  if (isFirst) Pointers::EachFrame();  // once for all canvases
  Layout::RebuildPending();            // also for all: the next canvas finds only what was marked since
  myReady = true;                      // It is laid out by now, so it can be drawn.
}

bool Canvas::CoversScreen() {
  auto& items = CollectAll([](const Canvas& canvas) { return canvas.myReady; });
  return FindCover(items) != items.end();
}

void Canvas::Draw(int32_t firstOrder, int32_t lastOrder) {
  if (!Screen::IsDrawing()) return;
  static Painter painter;
  Vector2 size = Size();
  auto& items = CollectAll([](const Canvas& canvas) { return canvas.myReady; });
  auto cover = FindCover(items);
  if (cover != items.end()) items.erase(items.begin(), cover);  // Nobody would see what lies below it.
  const Rect screen{-size.x / 2, -size.y / 2, size.x, size.y};  // The middle of the screen is 0.
  painter.Begin(screen);

  const Rect* clip = nullptr;  // what the painter clips by now; null for nothing
  auto setClip = [&](const Rect* wanted) {
    bool isSame = wanted == clip || (wanted && clip && *wanted == *clip);
    if (isSame) return;
    painter.transform = {};  // Clips aren't in the space of a node.
    if (clip) painter.PopClip();
    if (wanted) painter.PushClip(*wanted);
    clip = wanted;
  };

  constexpr float kOverhang = 60;  // units by which texts and shadows may reach beyond their rectangle
  for (auto& [graphic, state] : items) {
    auto& node = *graphic->node;
    if (state.tint.a <= 0 || state.order < firstOrder || state.order > lastOrder) continue;
    Rect shown = OuterBox(*node.rect).Grown(kOverhang).Intersection(state.clipped ? state.clip : screen);
    if (shown.width <= 0 || shown.height <= 0) continue;

    setClip(state.clipped ? &state.clip : nullptr);
    painter.transform = Matrix4::Transform(node.Position(), node.Rotation(), node.Scale());
    SetLook(painter, *graphic, state);
    Guard([&, graphic = graphic] { graphic->Paint(painter, node.rect->Area()); });
  }
  setClip(nullptr);
  painter.End();
}

Node* Canvas::NodeUnder(Vector2 pixel) {
  Vector3 worldPoint = FromScreen(pixel);
  // A canvas can be touched before it is drawn for the first time.
  auto& items = CollectAll([](const Canvas&) { return true; });
  // What is drawn last lies on top, and is asked first.
  for (auto item = items.rbegin(); item != items.rend(); ++item) {
    auto& [graphic, state] = *item;
    if (!graphic->touchable || !state.touchable) continue;
    if (state.clipped && !state.clip.Contains({worldPoint.x, worldPoint.y})) continue;
    Vector3 scale = graphic->node->Scale();
    if (scale.x == 0 || scale.y == 0) continue;  // It is shrunk to a line or a point.
    Vector3 local = graphic->node->ToLocal(worldPoint);
    if (graphic->node->rect->Area().Contains({local.x, local.y}) && graphic->IsHit({local.x, local.y}))
      return graphic->node;
  }
  return nullptr;
}

PaintState Canvas::PaintStateOf(const Node& node) {
  std::vector<const Node*> nodes;  // from the node up to the root
  for (auto* above = &node; above; above = above->Parent()) nodes.push_back(above);
  PaintState state;
  for (auto above = nodes.rbegin(); above != nodes.rend(); ++above)
    EachElement(**above, [&](UIElement& element) { element.ChangePaintState(state); });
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
  Rect area = OuterBox(*node->rect);
  area = {area.x + static_cast<float>(margin.left), area.y + static_cast<float>(margin.bottom),
          area.width - static_cast<float>(margin.Total(/*axis=*/0)),
          area.height - static_cast<float>(margin.Total(/*axis=*/1))};
  state.clip = state.clipped ? state.clip.Intersection(area) : area;
  state.clipped = true;
}
