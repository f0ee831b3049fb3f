#include "engine/ui/pointer.h"

#include <algorithm>
#include <map>

#include "engine/node.h"
#include "engine/ui/canvas.h"
#include "engine/ui/clicks.h"
#include "engine/ui/layout_groups.h"
#include "engine/ui/selectable.h"

namespace {

std::map<int, PointerEvent> sPointers;  // the pressed ones, by finger and button
std::vector<Weak<Node>> sKeptRows;
Weak<Node> sSelected;

int KeyOf(int finger, PointerEvent::Button button) { return finger * 3 + button; }

// The nearest node with an active component that hears of it.
template <class Handler>
Node* HandlerOf(Node* node) {
  for (; node; node = node->Parent())
    for (auto& component : node->Components())
      if (component->IsActive() && dynamic_cast<Handler*>(component.get())) return node;
  return nullptr;
}

// Tells all components of that node, as they are now; what one of them throws is logged.
template <class Handler, class... A, class... B>
void CallHandlers(const Weak<Node>& target, void (Handler::*operation)(A...), B&&... arguments) {
  if (!target) return;
  std::vector<Weak<Component>> receivers;
  for (auto& component : target->Components())
    if (dynamic_cast<Handler*>(component.get())) receivers.emplace_back(component.get());
  for (auto& receiver : receivers)
    if (receiver && receiver->IsActive())
      Guard([&] { (dynamic_cast<Handler*>(receiver.get())->*operation)(arguments...); });
}

// Leaves the nodes that are no longer under the pointer and enters those that now are, with all above them.
void Hover(PointerEvent& event, Node* now) {
  Weak<Node> before = event.over, over = now;
  event.over = over;
  if (before == over) return;
  for (Weak<Node> node = before; node; node = node->Parent())
    if (!over || !over->IsBelow(*node)) CallHandlers(node, &IHoverHandler::OnPointerExit, event);
  std::vector<Weak<Node>> entered;
  for (auto* node = over.get(); node && !(before && before->IsBelow(*node)); node = node->Parent())
    entered.emplace_back(node);
  for (auto& node : entered) CallHandlers(node, &IHoverHandler::OnPointerEnter, event);
}

void DropKeptRows() {
  std::erase_if(sKeptRows, [](auto& row) {
    if (row && Clicks::IsPressed(*row)) return false;
    if (row) row->Destroy();
    return true;
  });
}

}  // namespace

bool Clicks::IsPressed(const Node& row) {
  return std::ranges::any_of(sPointers, [&](auto& pointer) {
    const PointerEvent& event = pointer.second;
    // A toggle must outlive the tap, as it shows what was chosen.
    return !event.dragging && event.pressed && event.pressed->IsBelow(row) && !event.pressed->Get<Toggle>();
  });
}

bool Clicks::KeepIfPressed(Node& row) {
  if (std::ranges::any_of(sKeptRows, [&](auto& kept) { return kept == &row; })) return true;
  if (sPointers.empty() || !row.IsActive() || !IsPressed(row)) return false;
  sKeptRows.emplace_back(&row);
  row.GetOrAdd<LayoutElement>()->ignore = true;
  row.SetAsLastSibling();
  return true;
}

Node* Pointers::NodeUnder(Vector2 pixel) { return Canvas::NodeUnder(pixel); }
Node* Pointers::Selected() { return sSelected.get(); }

void Pointers::Select(Node* node) {
  if (sSelected == node) return;
  Weak<Node> before = std::exchange(sSelected, Weak<Node>(node));
  CallHandlers(before, &ISelectHandler::OnDeselect);
  CallHandlers(Weak<Node>(node), &ISelectHandler::OnSelect);
}

void Pointers::EachFrame() { CallHandlers(sSelected, &ISelectHandler::OnUpdateSelected); }

void Pointers::Press(int finger, PointerEvent::Button button, Vector2 at) {
  Layout::RebuildPending();
  PointerEvent event;
  event.finger = finger;
  event.button = button;
  event.position = event.pressPosition = at;
  Node* under = NodeUnder(at);
  Hover(event, under);
  Select(HandlerOf<ISelectHandler>(under));
  event.pressed = HandlerOf<IPressHandler>(under);
  if (!event.pressed) event.pressed = HandlerOf<IClickHandler>(under);
  event.dragged = HandlerOf<IDragHandler>(under);
  sPointers[KeyOf(finger, button)] = event;
  CallHandlers(event.pressed, &IPressHandler::OnPointerDown, event);
  CallHandlers(event.dragged, &IDragHandler::OnPotentialDrag, event);
  // A handler that wants to hear of every move, however short, has begun the drag itself.
  auto pressed = sPointers.find(KeyOf(finger, button));
  if (event.dragging && pressed != sPointers.end()) pressed->second.dragging = true;
}

void Pointers::Move(int finger, Vector2 to) {
  for (int button = PointerEvent::Left; button <= PointerEvent::Middle; ++button) {
    auto found = sPointers.find(KeyOf(finger, static_cast<PointerEvent::Button>(button)));
    if (found == sPointers.end() || found->second.position == to) continue;
    PointerEvent event = found->second;
    event.delta = to - event.position;
    event.position = to;
    bool begins = !event.dragging && event.dragged && (to - event.pressPosition).Length() >= dragThreshold;
    event.dragging |= begins;
    bool leaves = begins && !(event.pressed == event.dragged);  // the press is over: this is a drag of another one
    Weak<Node> pressed = event.pressed;
    if (leaves) event.pressed = nullptr;
    Node* under = NodeUnder(to);
    found->second = event;
    found->second.over = under;
    Hover(event, under);
    if (begins) CallHandlers(event.dragged, &IDragHandler::OnBeginDrag, event);
    if (leaves) CallHandlers(pressed, &IPressHandler::OnPointerUp, event);
    if (event.dragging) CallHandlers(event.dragged, &IDragHandler::OnDrag, event);
    if (leaves) DropKeptRows();
  }
}

void Pointers::Release(int finger, PointerEvent::Button button, bool cancelled) {
  auto found = sPointers.find(KeyOf(finger, button));
  if (found == sPointers.end()) return;
  PointerEvent event = found->second;
  sPointers.erase(found);
  event.delta = {};
  Hover(event, cancelled ? nullptr : NodeUnder(event.position));
  Node* under = event.over.get();
  CallHandlers(event.pressed, &IPressHandler::OnPointerUp, event);
  if (!cancelled) {
    if (event.pressed && event.pressed == HandlerOf<IClickHandler>(under)) {
      Clicks::OnAnyClick(*event.pressed);
      CallHandlers(event.pressed, &IClickHandler::OnPointerClick, event);
    } else if (event.dragging) {
      CallHandlers(Weak<Node>(HandlerOf<IDropHandler>(under)), &IDropHandler::OnDrop, event);
    }
  }
  if (event.dragging) CallHandlers(event.dragged, &IDragHandler::OnEndDrag, event);
  Hover(event, nullptr);
  DropKeptRows();
}

void Pointers::Scroll(Vector2 at, Vector2 by) {
  PointerEvent event;
  event.position = event.pressPosition = at;
  event.scroll = by;
  event.over = NodeUnder(at);
  CallHandlers(Weak<Node>(HandlerOf<IScrollHandler>(event.over.get())), &IScrollHandler::OnScroll, event);
}
