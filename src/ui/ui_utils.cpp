#include "ui/ui_utils.h"

#include <cmath>

#include "engine/camera.h"
#include "engine/layers.h"
#include "engine/ui/clicks.h"
#include "protocol/enums.h"
#include "startup/art_cache.h"
#include "ui/effects/gray_ui.h"

// ---- nodes

namespace {

// Runs the routines of InstantiateAsync, as only components can have some.
class PrefabLoader : public MonoSingleton<PrefabLoader> {
 public:
  void Load(Text path, Weak<Node> parent, Callback<void(Node&)> callback) {
    Run(Copy(std::move(path), parent, std::move(callback)));
  }
  COMPONENT(PrefabLoader, Component)

 private:
  static Routine Copy(Text path, Weak<Node> parent, Callback<void(Node&)> callback) {
    Ref<Template> shape;
    co_await ResourceManager::LoadPrefabAsync(path, shape);
    if (!shape) co_return LogUtils::Error("there is no built-in template {}{}", ResourceManager::PREFAB_PATH, path);
    if (!parent) co_return;
    auto* copy = UIUtils::Instantiate(*shape->Root(), *parent);
    if (callback) callback(*copy);
  }
};
REGISTER_COMPONENT(PrefabLoader)

}  // namespace

void UIUtils::DestroyChildren(Node& node) { node.DestroyChildren(); }

Node* UIUtils::Instantiate(const Node& shape, Node& parent, bool resize) {
  auto* copy = shape.Copy(&parent);
  copy->SetLocalRotation(Quaternion::Identity());
  return Attach(*copy, parent, resize);
}

Node* UIUtils::Attach(Node& node, Node& parent, bool resize) {
  node.SetParent(&parent);
  node.SetLocalPosition({});
  node.SetLocalScale(1);
  // This makes them equally large if the anchors of both are single points. If the rectangles of both are as large as
  // what they lie in, the node fills its parent.
  if (resize) node.rect->SetSizeBeyondAnchors(parent.rect->SizeBeyondAnchors());
  return &node;
}

void UIUtils::InstantiateAsync(std::string_view path, Node& parent, Callback<void(Node&)> callback) {
  PrefabLoader::Instance()->Load(Text(path), &parent, std::move(callback));
}

void UIUtils::SetLayer(Node& node, std::string_view layer) { SetLayer(node, Layers::NumberOf(layer)); }
void UIUtils::SetLayer(Node& node, int32_t layer) {
  node.layer = layer;
  for (auto* child : node.Children()) SetLayer(*child, layer);
}

void UIUtils::EnableButton(Button& button, bool enable) {
  button.SetEnabled(enable);
  if (auto gray = button.node->Get<GrayUI>()) gray->SetGray(!enable);
}

// ---- lists

// A child on which a finger lies isn't used for another item. It is destroyed when the finger is lifted. KeepIfPressed
// tells whether a child is such a one, and sees to that.
UIUtils::Rows::Rows(Node& parent, Node& shape, bool empty) : myParent(parent), myShape(shape) {
  // KeepIfPressed puts such a child behind the others, so that Next uses all of those before it makes a new one. Next
  // and End ask again when they come to the pressed child, and leave it alone.
  for (auto* child : parent.Children())
    if (child != &shape && Clicks::KeepIfPressed(*child)) break;  // No other one is pressed.
  // A template that lies in the list becomes its first child, and the rows follow behind it. In an empty list End hides
  // all children, and so the template, too.
  if (empty || shape.Parent() != &parent) return;
  if (shape.SiblingIndex() != 0) shape.SetSiblingIndex(0);
  shape.SetActive(false);
  myNext = 1;
}

Node& UIUtils::Rows::Next() {
  auto& children = myParent.Children();
  auto* child = myNext < children.size() ? children[myNext] : nullptr;
  if (!child || Clicks::KeepIfPressed(*child)) {
    child = Instantiate(myShape, myParent);
    child->SetSiblingIndex(static_cast<int>(myNext));
  }
  ++myNext;
  child->SetActive(true);
  return *child;
}

void UIUtils::Rows::End(bool destroy) {
  auto children = myParent.Children();  // a copy, as KeepIfPressed changes their order
  for (size_t i = myNext; i < children.size(); ++i) {
    if (Clicks::KeepIfPressed(*children[i])) continue;
    if (destroy)
      children[i]->Destroy();
    else
      children[i]->SetActive(false);
  }
}

// ---- pictures

namespace {

struct ItemSprites {
  PlayerItemType type;
  std::string_view name;            // of the atlas "productIcon"; numbered when there are several
  std::vector<int32_t> thresholds;  // the least amount for each of them
};

// Kinds of money, each with the name of its pictures, and for each picture the least amount that it stands for.
const std::vector<ItemSprites>& AllItemSprites() {
  static const auto* all = new std::vector<ItemSprites>{
      {PlayerItemType::Money, "money", {0, 200, 1000}},
      {PlayerItemType::Diamond, "diamond", {0, 60, 100, 500, 1000, 5000}},
      {PlayerItemType::Essences, "essences", {0, 200, 1000}},
      {PlayerItemType::BattleExp, "battleexp", {0}},
      {PlayerItemType::Key, "key", {0}},
      {PlayerItemType::BlackCoin, "blackcoin", {0}},
      {PlayerItemType::CostumeVoucher, "costumevoucher", {0}},
  };
  return *all;
}

}  // namespace

Text UIUtils::GetPlayerItemSpriteName(PlayerItemType type, int32_t count) {
  for (auto& [itemType, name, thresholds] : AllItemSprites()) {
    // the number of the last picture whose least amount is reached; 0 for an amount below 0
    auto reached = std::upper_bound(thresholds.begin(), thresholds.end(), count) - thresholds.begin();
    if (itemType != type || reached == 0) continue;
    return "productIcon/" + std::string(name) + (thresholds.size() > 1 ? std::to_string(reached) : "");
  }
  return Empty;
}

Text UIUtils::GetPlayerItemSpriteName(PlayerItemType type) { return Format("PlayerItemType/{0}", type); }

Ref<Sprite> UIUtils::GetPlayerItemSprite(PlayerItemType type, int32_t count) {
  Text name = GetPlayerItemSpriteName(type, count);
  return name.empty() ? nullptr : ResourceManager::LoadSprite(name);
}

void UIUtils::SetSpriteAsync(Picture& image, std::string_view icon) {
  image.sprite = ResourceManager::LoadSprite(Text(icon));
}
void UIUtils::SetRawImageAsync(RawImage& image, std::string_view texture) {
  image.texture = ResourceManager::LoadTexture(Text(texture));
}

// ---- sizes and places

void UIUtils::SetSize(Node& node, Vector2 size, SizeAnchor align) {
  auto& rect = *node.rect;
  // Where the fixed point lies, from -1 (left or bottom) to 1, in the order of SizeAnchor. "Custom" has none, and
  // counts as the middle.
  constexpr Vector2 kFixed[] = {{0, 0}, {-1, 1}, {0, 1}, {1, 1}, {-1, 0}, {1, 0}, {-1, -1}, {0, -1}, {1, -1}};
  auto index = static_cast<size_t>(align);
  Vector2 fixed = index < std::size(kFixed) ? kFixed[index] : Vector2{};
  Vector2 halfGrowth = (size - rect.Size()) * 0.5f;
  Vector2 shift = -(fixed * halfGrowth);  // brings the fixed point back to where it was
  // The offsets are those of the lower left and of the upper right corner.
  rect.SetOffsets(rect.OffsetMin() - halfGrowth + shift, rect.OffsetMax() + halfGrowth + shift);
}

void UIUtils::UpdateGridSize(GridGroup& grid, SizeAnchor align, Vector2 minSize) {
  UpdateGridSize(grid, grid.node->Children().size(), align, minSize);
}
// Makes the grid as large as it must be for so many cells. It grows in the direction in which new lines are added.
void UIUtils::UpdateGridSize(GridGroup& grid, size_t cells, SizeAnchor align, Vector2 minSize) {
  auto& rect = *grid.node->rect;
  int line = grid.startAxis == GridAxis::Vertical ? 1 : 0;  // the axis along which the cells of a line stand
  int across = 1 - line;                                    // the axis on which one line follows the other
  auto padding = [&](int axis) { return static_cast<float>(grid.padding.Total(axis)); };
  Vector2 size = rect.Size(), step = grid.cellSize + grid.spacing;
  // Behind the last cell of a line there is no gap, so the room is reckoned with one more.
  float perLine = std::max(1.f, std::floor((size[line] - padding(line) + grid.spacing[line]) / step[line]));
  float lines = std::ceil(static_cast<float>(cells) / perLine);
  size[across] = padding(across) + std::max(0.f, lines * step[across] - grid.spacing[across]);
  size[across] = std::max(size[across], minSize[across]);
  SetSize(*grid.node, size, align);
}

// Makes `outer` as large as `inner` with the frame around it, on the axes that are asked for. A greatest size of 0 is
// no limit.
void UIUtils::Wrap(Node& outer, Node& inner, SizeAnchor align, const Margins& frame, bool width, bool height) {
  Vector2 size = outer.rect->Size(), content = inner.rect->Size();
  if (width) size.x = content.x + frame.left + frame.right;
  if (height) size.y = content.y + frame.top + frame.bottom;
  for (int axis : {0, 1}) {
    size[axis] = std::max(size[axis], frame.min[axis]);
    if (frame.max[axis] > 0) size[axis] = std::min(size[axis], frame.max[axis]);
  }
  SetSize(outer, size, align);
  content = inner.rect->Size();  // anew, as it may have changed with the frame's
  // The coordinates lead from the middle of the frame to that of the content. With equal margins they are 0.
  // On an axis that isn't fitted the content keeps its coordinate. For y that is the distance from its anchors, so
  // these must lie in the middle of the frame.
  float x = width ? (content.x - size.x) * 0.5f + frame.left : inner.LocalPosition().x;
  float y = height ? (content.y - size.y) * 0.5f + frame.bottom : inner.rect->Position().y;
  inner.SetLocalPosition({x, y, 0});
}

void UIUtils::SetOutterSizeByInner(Node& outer, Node& inner, SizeAnchor align, const Margins& frame) {
  Wrap(outer, inner, align, frame, /*width=*/true, /*height=*/true);
}
void UIUtils::SetOutterHeightByInner(Node& outer, Node& inner, SizeAnchor align, const Margins& frame) {
  Wrap(outer, inner, align, frame, /*width=*/false, /*height=*/true);
}
void UIUtils::SetOutterWidthByInner(Node& outer, Node& inner, SizeAnchor align, const Margins& frame) {
  Wrap(outer, inner, align, frame, /*width=*/true, /*height=*/false);
}

void UIUtils::Align(Node& source, const Node& target, PosType posType, float distance) {
  struct Side {
    int corners[2];  // the ends of that edge of the target
    Vector2 away;    // the direction from the target to the source
  };
  // In the order of PosType. The corners count clockwise from the lower left one.
  constexpr Side kSides[] = {{{0, 1}, {-1, 0}}, {{2, 3}, {1, 0}}, {{1, 2}, {0, 1}}, {{0, 3}, {0, -1}}};
  auto& [edge, away] = kSides[static_cast<size_t>(posType)];
  auto corners = target.rect->WorldCorners();
  Vector3 scale = source.Scale(), middle = (corners[edge[0]] + corners[edge[1]]) * 0.5f;
  // How far its middle lies from that edge. It is measured in the source's own units, which can be scaled.
  Vector2 gap = source.rect->Size() * 0.5f + Vector2{distance, distance};
  source.SetPosition(middle + Vector3{away.x * gap.x * scale.x, away.y * gap.y * scale.y, 0});
}

Vector3 UIUtils::WorldToUIPos(Vector3 wPos) {
  auto camera = Camera::Main();
  if (!camera) {
    LogUtils::Error("null main camera");
    return Vector3();
  }
  Vector3 pixel = camera->View().WorldToScreen(wPos);
  return Canvas::FromScreen({pixel.x, pixel.y});
}
