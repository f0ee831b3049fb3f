#include "engine/ui/layout.h"

#include <algorithm>
#include <climits>

#include "engine/register.h"
#include "engine/ui/node_rect.h"

REGISTER_COMPONENT(UIElement)

namespace {

std::vector<Weak<Node>> sMarked;
Node* sRoot = nullptr;  // of what is laid out now
uint32_t sRound = 0;

bool Has(const Node& node, bool groupsOnly) {
  bool found = false;
  EachElement(node, [&](UIElement& element) {
    auto arranges = element.GetArrangeTarget();
    found |=
        arranges == UIElement::ArrangeTarget::Children || (!groupsOnly && arranges == UIElement::ArrangeTarget::Itself);
  });
  return found;
}

void MeasureTree(Node& node, int axis) {
  for (auto* child : node.Children())
    if (child->IsActiveSelf() && child->rect) MeasureTree(*child, axis);
  EachElement(node, [&](UIElement& element) { element.Measure(axis); });
}

}  // namespace

void Layout::RebuildLater(Node* node) {
  if (!node || !node->IsActive() || !node->rect || (sRoot && node->IsBelow(*sRoot))) return;
  Node* root = Has(*node, false) ? node : nullptr;
  for (auto* above = node->Parent(); above && above->rect && Has(*above, true); above = above->Parent()) root = above;
  if (!root || std::exchange(root->rect->myMarked, true)) return;
  sMarked.emplace_back(root);
}

void Layout::ArrangeTree(Node& node, int axis) {
  node.rect->myRound = sRound;
  for (auto turn : {UIElement::ArrangeTarget::Itself, UIElement::ArrangeTarget::Children})
    EachElement(node, [&](UIElement& element) {
      if (element.GetArrangeTarget() == turn) element.Arrange(axis);
    });
  for (auto* child : node.Children())
    if (child->IsActiveSelf() && child->rect) ArrangeTree(*child, axis);
}

void Layout::RebuildNow(Node* node) {
  if (!node->IsActive() || !node->rect) return;
  struct Turn {  // also when something throws
    Node* outer;
    explicit Turn(Node* root) : outer(std::exchange(sRoot, root)) {}
    ~Turn() { sRoot = outer; }
  } turn(node);
  for (int axis : {0, 1}) {
    MeasureTree(*node, axis);
    ArrangeTree(*node, axis);
  }
}

void Layout::RebuildPending() {
  for (int tries = 0; !sMarked.empty() && tries < 8; ++tries) {  // a layout may mark others
    auto marked = std::exchange(sMarked, {});
    std::erase_if(marked, [](auto& node) { return !node; });
    auto depth = [](const Node* node) {
      int depth = 0;
      while ((node = node->Parent())) ++depth;
      return depth;
    };
    std::vector<std::pair<int, Node*>> roots;
    for (auto& node : marked) {
      node->rect->myMarked = false;
      roots.emplace_back(depth(node.get()), node.get());
    }
    std::stable_sort(roots.begin(), roots.end(), [](auto& a, auto& b) { return a.first < b.first; });
    ++sRound;
    for (auto& [level, node] : roots)
      if (node->rect->myRound != sRound) Guard([&, node = node] { RebuildNow(node); });
  }
}

LayoutRoom Layout::RequestedRoom(const Node& node, int axis) {
  LayoutRoom room;
  int priorities[3] = {INT_MIN, INT_MIN, INT_MIN};
  EachElement(node, [&](UIElement& element) {
    int priority = element.LayoutPriority();
    LayoutRoom asked = element.RequestedRoom(axis);
    float* best[3] = {&room.min, &room.preferred, &room.flexible};
    const float values[3] = {asked.min, asked.preferred, asked.flexible};
    for (int i = 0; i < 3; ++i) {
      if (values[i] < 0 || priority < priorities[i]) continue;
      *best[i] = priority > priorities[i] ? values[i] : std::max(*best[i], values[i]);
      priorities[i] = priority;
    }
  });
  if (room.min > room.preferred) room.preferred = room.min;
  return room;
}

float Layout::MinSize(const Node& node, int axis) { return std::max(0.f, RequestedRoom(node, axis).min); }
float Layout::PreferredSize(const Node& node, int axis) { return std::max(0.f, RequestedRoom(node, axis).preferred); }
