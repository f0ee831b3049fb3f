#include "engine/ui/layout.h"

#include <algorithm>
#include <climits>

#include "engine/register_component.h"
#include "engine/ui/node_rect.h"

REGISTER_COMPONENT(UIElement)

namespace {

std::vector<Weak<Node>> sMarked;  // the outermost nodes of the layouts that must be rebuilt
Node* sRebuilding = nullptr;      // the node from which down all is being rebuilt
uint32_t sRound = 0;              // number of the last walk over the marked nodes

bool ArrangesChildren(const Node& node) {
  bool found = false;
  EachElement(node, [&](UIElement& element) {
    if (element.GetArrangeTarget() == UIElement::ArrangeTarget::Children) found = true;
  });
  return found;
}

bool ArrangesAnything(const Node& node) {
  bool found = false;
  EachElement(node, [&](UIElement& element) {
    if (element.GetArrangeTarget() != UIElement::ArrangeTarget::Nothing) found = true;
  });
  return found;
}

// Children come first, as a group asks for the room that they need.
void MeasureTree(Node& node, int axis) {
  for (auto* child : node.Children())
    if (child->IsActiveSelf() && child->rect) MeasureTree(*child, axis);
  EachElement(node, [&](UIElement& element) { element.Measure(axis); });
}

}  // namespace

void Layout::RebuildLater(Node* node) {
  if (!node || !node->IsActive() || !node->rect) return;
  bool isBeingRebuilt = sRebuilding && node->IsBelow(*sRebuilding);
  if (isBeingRebuilt) return;  // The rebuilding itself has changed the node.
  // When a node changes its size, the group above it changes, too, and so on. So the outermost of these groups is
  // marked. There is nothing to do for a node that neither arranges anything nor lies in a group.
  Node* outermost = ArrangesAnything(*node) ? node : nullptr;
  for (auto* above = node->Parent(); above && above->rect && ArrangesChildren(*above); above = above->Parent())
    outermost = above;
  if (!outermost || outermost->rect->myMarked) return;
  outermost->rect->myMarked = true;
  sMarked.emplace_back(outermost);
}

void Layout::ArrangeTree(Node& node, int axis) {
  node.rect->myRound = sRound;  // RebuildPending needn't rebuild it again in this round.
  // A node has its own size before its children are placed within it.
  for (auto target : {UIElement::ArrangeTarget::Itself, UIElement::ArrangeTarget::Children}) {
    EachElement(node, [&](UIElement& element) {
      if (element.GetArrangeTarget() == target) element.Arrange(axis);
    });
  }
  for (auto* child : node.Children())
    if (child->IsActiveSelf() && child->rect) ArrangeTree(*child, axis);
}

void Layout::RebuildNow(Node* node) {
  if (!node->IsActive() || !node->rect) return;
  // While this lives, RebuildLater leaves these nodes alone. It ends also when something throws.
  struct Rebuilding {
    Node* outer;
    explicit Rebuilding(Node* node) : outer(std::exchange(sRebuilding, node)) {}
    ~Rebuilding() { sRebuilding = outer; }
  } rebuilding(node);
  for (int axis : {0, 1}) {
    MeasureTree(*node, axis);
    ArrangeTree(*node, axis);
  }
}

static int DepthOf(const Node& node) {
  int depth = 0;
  for (auto* above = node.Parent(); above; above = above->Parent()) ++depth;
  return depth;
}

void Layout::RebuildPending() {
  constexpr int kMostRounds = 8;  // A layout may mark others, which could go on without end.
  for (int round = 0; !sMarked.empty() && round < kMostRounds; ++round) {
    // Outer nodes come first, as they rebuild all below them. Of these, `myRound` tells that they are done.
    std::vector<std::pair<int, Node*>> nodesByDepth;
    for (auto& node : std::exchange(sMarked, {})) {
      if (!node) continue;
      node->rect->myMarked = false;
      nodesByDepth.emplace_back(DepthOf(*node), node.get());
    }
    std::stable_sort(nodesByDepth.begin(), nodesByDepth.end(), [](auto& a, auto& b) { return a.first < b.first; });
    ++sRound;
    for (auto& [depth, node] : nodesByDepth)
      if (node->rect->myRound != sRound) Guard([node = node] { RebuildNow(node); });
  }
}

LayoutRoom Layout::RequestedRoom(const Node& node, int axis) {
  LayoutRoom room;
  constexpr float LayoutRoom::* kValues[] = {&LayoutRoom::min, &LayoutRoom::preferred, &LayoutRoom::flexible};
  int priorities[] = {INT_MIN, INT_MIN, INT_MIN};  // of the component that each value comes from
  EachElement(node, [&](UIElement& element) {
    int priority = element.LayoutPriority();
    LayoutRoom requested = element.RequestedRoom(axis);
    for (int i = 0; i < 3; ++i) {
      auto value = kValues[i];
      bool asksForNothing = requested.*value < 0;
      if (asksForNothing || priority < priorities[i]) continue;
      bool isHigher = priority > priorities[i];  // Of equal ones the largest value counts.
      room.*value = isHigher ? requested.*value : std::max(room.*value, requested.*value);
      priorities[i] = priority;
    }
  });
  room.preferred = std::max(room.preferred, room.min);
  return room;
}

float Layout::MinSize(const Node& node, int axis) { return std::max(0.f, RequestedRoom(node, axis).min); }
float Layout::PreferredSize(const Node& node, int axis) { return std::max(0.f, RequestedRoom(node, axis).preferred); }
