#include "engine/ui/node_rect.h"

#include "core/codec.h"
#include "engine/node.h"
#include "engine/ui/canvas.h"

namespace {

struct AnchorData {
  Vector2 min, max, pivot;  // as in NodeRect::Data
};
// In the order of Anchor.
constexpr AnchorData kAnchors[] = {
    {{0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, 0.5f}},  // Center
    {{0, 0.5f}, {0, 0.5f}, {0, 0.5f}},           // Left
    {{1, 0.5f}, {1, 0.5f}, {1, 0.5f}},           // Right
    {{0.5f, 1}, {0.5f, 1}, {0.5f, 1}},           // Top
    {{0.5f, 0}, {0.5f, 0}, {0.5f, 0}},           // Bottom
    {{0, 1}, {0, 1}, {0, 1}},                    // TopLeft
    {{1, 1}, {1, 1}, {1, 1}},                    // TopRight
    {{0, 0}, {0, 0}, {0, 0}},                    // BottomLeft
    {{1, 0}, {1, 0}, {1, 0}},                    // BottomRight
    {{0, 0}, {1, 1}, {0.5f, 0.5f}},              // Fill
    {{0, 1}, {1, 1}, {0.5f, 1}},                 // FillTop
    {{0, 0}, {1, 0}, {0.5f, 0}},                 // FillBottom
    {{0, 0}, {0, 1}, {0, 0.5f}},                 // FillLeft
    {{1, 0}, {1, 1}, {1, 0.5f}},                 // FillRight
    {{0, 0.5f}, {1, 0.5f}, {0.5f, 0.5f}},        // FillWidth
    {{0.5f, 0}, {0.5f, 1}, {0.5f, 0.5f}},        // FillHeight
};

}  // namespace

NodeRect& NodeRect::Of(Node& node) {
  if (!node.rect) {
    node.rect = Ref<NodeRect>(new NodeRect(node));
    node.rect->TakeNodePosition();  // so that the node stays where it is
    node.rect->UpdateFromParent();
  }
  return *node.rect;
}

Ref<NodeRect> NodeRect::CopyFor(Node& node) const {
  Ref<NodeRect> copy(new NodeRect(node));
  copy->myData = myData;
  copy->mySize = mySize;
  return copy;
}

void NodeRect::Set(const Data& data) {
  if (data == myData) return;
  bool movesPivot = !(data.pivot == myData.pivot);
  myData = data;
  UpdateFromParent();
  if (!movesPivot) return;
  for (auto* child : myNode->Children())  // Their places count from the pivot.
    if (child->rect) child->rect->UpdateFromParent();
}

// Reads the members of Data. "fill" (margins) and "anchor" (a name) are short for several of them, and come first.
void NodeRect::Read(const Json& json) {
  Data data = myData;
  if (auto* pivot = json.Find("pivot")) Codec<Vector2>::FromJson(*pivot, data.pivot);  // "fill" reckons with it.
  if (auto* fill = json.Find("fill")) {
    std::array<float, 4> margins{};
    if (fill->IsNumber()) {
      margins.fill(static_cast<float>(fill->AsNumber()));
    } else {
      for (size_t i = 0; i < margins.size() && i < fill->AsArray().size(); ++i)
        margins[i] = static_cast<float>(fill->AsArray()[i].AsNumber());
    }
    auto [left, bottom, right, top] = margins;
    data.anchorMin = {0, 0};
    data.anchorMax = {1, 1};
    data.size = {-left - right, -bottom - top};  // so much less than the parent's
    data.position = Vector2{left, bottom} + data.pivot * data.size;
  }
  if (auto* name = json.Find("anchor")) {
    Anchor anchor{};
    Codec<Anchor>::FromJson(*name, anchor);
    auto& wanted = kAnchors[static_cast<size_t>(anchor)];
    data.anchorMin = wanted.min;
    data.anchorMax = wanted.max;
    data.pivot = wanted.pivot;
    data.position = {};
    if (wanted.min.x != wanted.max.x) data.size.x = 0;
    if (wanted.min.y != wanted.max.y) data.size.y = 0;
  }
  Codec<Data>::FromJson(json, data);
  Set(data);
}

void NodeRect::SetSize(int axis, float size) {
  Data data = myData;
  data.size[axis] += size - mySize[axis];  // The part that the anchors give stays as it is.
  Set(data);
}

void NodeRect::SetPosition(Vector2 position) {
  if (position == myData.position) return;
  myData.position = position;
  UpdateFromParent();
}

void NodeRect::SetSizeBeyondAnchors(Vector2 size) {
  Data data = myData;
  data.size = size;
  Set(data);
}

void NodeRect::SetPivot(Vector2 pivot) {
  Data data = myData;
  data.pivot = pivot;
  Set(data);
}

void NodeRect::SetAnchors(Vector2 min, Vector2 max) {
  Data data = myData;
  data.anchorMin = min;
  data.anchorMax = max;
  Set(data);
}

// Sets what OffsetMin and OffsetMax give.
void NodeRect::SetOffsets(Vector2 min, Vector2 max) {
  Data data = myData;
  data.size = max - min;
  data.position = min + data.pivot * data.size;
  Set(data);
}

// `thickness` is the size on each axis on which the rectangle doesn't fill the parent. 0 keeps the present one.
void NodeRect::Attach(Anchor anchor, float thickness, float margin) {
  auto& wanted = kAnchors[static_cast<size_t>(anchor)];
  Data data{.anchorMin = wanted.min, .anchorMax = wanted.max, .pivot = wanted.pivot, .size = myData.size};
  for (int axis : {0, 1}) {
    bool fillsParent = data.anchorMin[axis] != data.anchorMax[axis];
    if (fillsParent)
      data.size[axis] = -2 * margin;
    else if (thickness > 0)
      data.size[axis] = thickness;
    if (data.pivot[axis] == 0) data.position[axis] = margin;
    if (data.pivot[axis] == 1) data.position[axis] = -margin;
  }
  Set(data);
}

void NodeRect::Inset(int axis, float edge, float inset, float size) {
  Data data = myData;
  data.anchorMin[axis] = data.anchorMax[axis] = edge;
  data.size[axis] = size;
  float pivot = data.pivot[axis];
  data.position[axis] = edge == 0 ? inset + size * pivot : -inset - size * (1 - pivot);
  Set(data);
}

std::array<Vector3, 4> NodeRect::WorldCorners() const {
  Rect area = Area();
  return {myNode->ToWorld({area.x, area.y, 0}), myNode->ToWorld({area.x, area.Top(), 0}),
          myNode->ToWorld({area.Right(), area.Top(), 0}), myNode->ToWorld({area.Right(), area.y, 0})};
}

Vector2 NodeRect::ScreenToLocal(Vector2 pixel) const {
  Vector3 local = myNode->ToLocal(Canvas::FromScreen(pixel));
  return {local.x, local.y};
}

bool NodeRect::ContainsPixel(Vector2 pixel) const { return Area().Contains(ScreenToLocal(pixel)); }

Vector2 NodeRect::AnchorPoint() const {
  auto* parent = myNode->Parent();
  if (!parent || !parent->rect) return {};
  auto& above = *parent->rect;
  // Between the anchors it lies where the pivot lies in the rectangle. The parent's space begins at the parent's pivot.
  return (myData.anchorMin + (myData.anchorMax - myData.anchorMin) * myData.pivot - above.myData.pivot) * above.mySize;
}

void NodeRect::UpdateFromParent() {
  auto* parent = myNode->Parent();
  Vector2 parentSize = parent && parent->rect ? parent->rect->mySize : Vector2{};
  Vector2 size = (myData.anchorMax - myData.anchorMin) * parentSize + myData.size;
  Vector2 position = AnchorPoint() + myData.position;
  if (position.x != myNode->myPosition.x || position.y != myNode->myPosition.y) {
    myNode->myPosition = {position.x, position.y, myNode->myPosition.z};
    myNode->ForgetWorldTransform();
  }
  if (size == mySize) return;
  mySize = size;
  for (auto* child : myNode->myChildren)
    if (child->rect) child->rect->UpdateFromParent();
  if (myNode->myActive) myNode->Notify(&ComponentTraits::resized, &Component::Resized);
}

void NodeRect::TakeNodePosition() {
  Vector2 anchor = AnchorPoint();
  myData.position = {myNode->myPosition.x - anchor.x, myNode->myPosition.y - anchor.y};
}
