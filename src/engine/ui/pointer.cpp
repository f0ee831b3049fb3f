#include "engine/ui/pointer.h"

#include <algorithm>
#include <map>

#include "engine/frame_time.h"
#include "engine/node.h"
#include "engine/ui/buttons.h"
#include "engine/ui/canvas.h"
#include "engine/ui/clicks.h"
#include "engine/ui/layout_groups.h"

namespace {

struct HeldPointer : PointerEvent {
  std::vector<Weak<Node>> entered;  // `over` and all nodes above it, which hear when the pointer leaves them
};
using PointerKey = std::pair<int, PointerEvent::Button>;  // finger and button
std::map<PointerKey, HeldPointer> sPressed;               // as of their last event
std::vector<Weak<Node>> sKeptRows;                        // see Clicks::KeepIfPressed
Weak<Node> sSelected;

// The node itself, or the nearest one above it, that has an active component with this interface. Null when there is
// none.
template <class Handler>
Node* FindHandler(Node* node) {
  for (; node; node = node->Parent())
    for (auto& component : node->Components())
      if (component->IsActive() && dynamic_cast<Handler*>(component.get())) return node;
  return nullptr;
}

// Calls an operation on all components of the node that have the interface. What one of them throws is logged.
template <class Handler, class... A, class... B>
void CallHandlers(const Weak<Node>& target, void (Handler::*operation)(A...), B&&... arguments) {
  if (!target) return;
  std::vector<Weak<Component>> receivers;  // Those that are called may remove others.
  for (auto& component : target->Components())
    if (dynamic_cast<Handler*>(component.get())) receivers.emplace_back(component.get());
  for (auto& receiver : receivers)
    if (receiver && receiver->IsActive())
      Guard([&] { (dynamic_cast<Handler*>(receiver.get())->*operation)(arguments...); });
}

bool IsHeld(const Weak<Node>& node) {
  return node && std::ranges::any_of(sPressed, [&](auto& pointer) { return pointer.second.pressed == node; });
}
bool IsDragged(const Weak<Node>& node) {
  return std::ranges::any_of(sPressed,
                             [&](auto& pointer) { return pointer.second.dragging && pointer.second.dragged == node; });
}

void SetOver(HeldPointer& pointer, Node* node) {
  pointer.over = node;
  pointer.entered.clear();
  for (; node; node = node->Parent()) pointer.entered.emplace_back(node);
}

// The pointer is now over this node, or over none. Nodes that it has left hear of it, and those that it has entered,
// each with all nodes above them. These also hear of it when the node that the pointer was over has been destroyed.
void MoveOver(HeldPointer& event, Node* node) {
  auto before = event.entered;
  SetOver(event, node);
  auto now = event.entered;
  auto isAmong = [](const std::vector<Weak<Node>>& nodes, const Weak<Node>& wanted) {
    return std::ranges::any_of(nodes, [&](auto& one) { return one == wanted; });
  };
  for (auto& left : before)
    if (left && !isAmong(now, left)) CallHandlers(left, &IHoverHandler::OnPointerExit, event);
  for (auto& entered : now)
    if (!isAmong(before, entered)) CallHandlers(entered, &IHoverHandler::OnPointerEnter, event);
}

// Destroys the kept rows on which no finger is any more.
void DestroyKeptRows() {
  std::erase_if(sKeptRows, [](auto& row) {
    if (row && Clicks::MustStay(*row)) return false;
    if (row) row->Destroy();
    return true;
  });
}

}  // namespace

void Clicks::SetLast(Node& node, Vector2 place) {
  lastPlace = place;
  lastTime = FrameTime::realNow;
  lastNode = &node;
}

// ---- rows of lists

// Whether a finger is about to click something in this row of a list, so that the row must stay until the tap has
// ended.
bool Clicks::MustStay(const Node& row) {
  return std::ranges::any_of(sPressed, [&](auto& pointer) {
    const PointerEvent& event = pointer.second;
    bool isWithin = !event.dragging && event.pressed && event.pressed->IsBelow(row);
    // A row that is kept for the tap is lost to its list and destroyed afterwards. One with a toggle shows what was
    // chosen, so the list must go on with it. The tap then chooses what the row shows when the finger is lifted.
    return isWithin && !event.pressed->Get<Toggle>();
  });
}

// A list no longer needs this row. True when it must leave the row alone all the same, as a finger is about to click
// it: DestroyKeptRows removes it after that.
bool Clicks::KeepIfPressed(Node& row) {
  if (std::ranges::any_of(sKeptRows, [&](auto& kept) { return kept == &row; })) return true;
  if (sPressed.empty() || !row.IsActive() || !MustStay(row)) return false;
  sKeptRows.emplace_back(&row);
  row.GetOrAdd<LayoutElement>()->ignore = true;  // It stays where it is, in front of the new rows.
  row.SetAsLastSibling();
  return true;
}

// ---- the selected node

Node* Pointers::Selected() { return sSelected.get(); }

void Pointers::Select(Node* node) {
  if (sSelected == node) return;
  Weak<Node> before = sSelected;
  sSelected = node;
  CallHandlers(before, &ISelectHandler::OnDeselect);
  CallHandlers(Weak<Node>(node), &ISelectHandler::OnSelect);
}

void Pointers::EachFrame() { CallHandlers(sSelected, &ISelectHandler::OnUpdateSelected); }

// ---- what Input hands on

Node* Pointers::NodeUnder(Vector2 pixel) { return Canvas::NodeUnder(pixel); }

// Phones have more pixels than a small screen, but they lie closer together. There a thumb slips over many of them
// during a mere tap.
float Pointers::DragThreshold() {
  constexpr float kOnSmallScreen = 10;  // pixels, up to 1280 x 720
  return kOnSmallScreen * std::max(1.f, Canvas::PixelsPerUnit());
}

void Pointers::Press(int finger, PointerEvent::Button button, Vector2 place) {
  Layout::RebuildPending();  // so that all nodes are where they will be seen
  HeldPointer event;
  event.finger = finger;
  event.button = button;
  event.position = event.pressPosition = place;
  Node* under = NodeUnder(place);
  MoveOver(event, under);
  Select(FindHandler<ISelectHandler>(under));  // A press beside all that can be selected ends the selection.
  event.pressed = FindHandler<IPressHandler>(under);
  if (!event.pressed) event.pressed = FindHandler<IClickHandler>(under);
  event.dragged = FindHandler<IDragHandler>(under);
  sPressed.erase({finger, button});  // The end of its last press may not have been reported.
  // What a finger holds hears of no other one, or it would jump between the two.
  if (IsHeld(event.pressed)) {
    if (event.dragged == event.pressed) event.dragged = nullptr;
    event.pressed = nullptr;
  }
  sPressed[{finger, button}] = event;
  CallHandlers(event.pressed, &IPressHandler::OnPointerDown, event);
  CallHandlers(event.dragged, &IDragHandler::OnPotentialDrag, event);
  // A handler that wants to hear of every move, however short, has begun the drag itself. Another one may have released
  // the finger already.
  auto pressed = sPressed.find({finger, button});
  if (event.dragging && pressed != sPressed.end()) pressed->second.dragging = true;
}

void Pointers::Move(int finger, Vector2 place) {
  for (auto button : {PointerEvent::Left, PointerEvent::Right, PointerEvent::Middle}) {
    auto found = sPressed.find({finger, button});
    if (found == sPressed.end() || found->second.position == place) continue;
    HeldPointer event = found->second;
    event.delta = place - event.position;
    event.position = place;
    // A finger that has moved far enough wants to drag what it pressed. While another finger drags that, it has to
    // wait.
    bool isFar = (place - event.pressPosition).Length() >= DragThreshold();
    bool wantsDrag = !event.dragging && event.dragged && isFar;
    bool beginsDrag = wantsDrag && !IsDragged(event.dragged);
    event.dragging |= beginsDrag;
    // When one node was pressed and another one is dragged, as a list below its button, the press ends without a click.
    bool endsPress = wantsDrag && !(event.pressed == event.dragged);
    Weak<Node> pressed = event.pressed;
    if (endsPress) event.pressed = nullptr;
    Node* under = NodeUnder(place);
    // All is noted before anybody is called, who may press or release this finger. `event` itself still names the nodes
    // that the finger was over, as MoveOver needs them.
    found->second = event;
    SetOver(found->second, under);
    MoveOver(event, under);
    if (beginsDrag) CallHandlers(event.dragged, &IDragHandler::OnBeginDrag, event);
    if (endsPress) CallHandlers(pressed, &IPressHandler::OnPointerUp, event);
    if (event.dragging) CallHandlers(event.dragged, &IDragHandler::OnDrag, event);
    if (endsPress) DestroyKeptRows();  // A list may have kept a row for this press alone (Clicks::KeepIfPressed).
  }
}

void Pointers::Release(int finger, PointerEvent::Button button, bool isCancelled) {
  auto found = sPressed.find({finger, button});
  if (found == sPressed.end()) return;
  HeldPointer event = found->second;
  sPressed.erase(found);
  event.delta = {};
  MoveOver(event, isCancelled ? nullptr : NodeUnder(event.position));
  Node* under = event.over.get();
  CallHandlers(event.pressed, &IPressHandler::OnPointerUp, event);
  if (!isCancelled) {
    // A tap reaches what it pressed even when something has come over that meanwhile, as while the game waits for an
    // answer. A finger that has moved must still be over what it pressed: whoever moves away wants no click.
    bool isTap = (event.position - event.pressPosition).Length() < DragThreshold();
    Node* target = isTap && event.pressed ? event.pressed.get() : under;
    Node* clicked = FindHandler<IClickHandler>(target);
    bool isClick = event.pressed && event.pressed == clicked && event.pressed->IsActive();
    if (isClick) {
      Clicks::SetLast(*event.pressed, event.position);
      Clicks::OnAnyClick(*event.pressed);
      CallHandlers(event.pressed, &IClickHandler::OnPointerClick, event);
    } else if (event.dragging) {
      CallHandlers(Weak<Node>(FindHandler<IDropHandler>(under)), &IDropHandler::OnDrop, event);
    }
  }
  if (event.dragging) CallHandlers(event.dragged, &IDragHandler::OnEndDrag, event);
  MoveOver(event, nullptr);  // A lifted finger is over nothing.
  DestroyKeptRows();         // A list may have kept a row for this press alone (Clicks::KeepIfPressed).
}

void Pointers::Scroll(Vector2 place, Vector2 notches) {
  PointerEvent event;
  event.position = event.pressPosition = place;
  event.scroll = notches;
  event.over = NodeUnder(place);
  CallHandlers(Weak<Node>(FindHandler<IScrollHandler>(event.over.get())), &IScrollHandler::OnScroll, event);
}
