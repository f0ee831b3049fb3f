#include "engine/ui/drop_down.h"

#include <algorithm>

#include "engine/register_component.h"
#include "engine/ui/canvas.h"
#include "engine/ui/node_rect.h"

namespace {

constexpr int32_t kListOrder = 30000;  // above all windows

// Covers the screen while a list is open. A touch beside the list closes it.
class DropDownBlocker : public Component, public IPressHandler {
 public:
  Weak<DropDown> owner;
  Weak<Node> list;
  // A component on the list may hide it, as by the Escape key. It is then closed.
  void EachFrame() override {
    if (owner && list && !list->IsActiveSelf()) owner->Close();
  }
  void OnPointerDown(PointerEvent&) override {
    if (owner) owner->Close();
  }
  COMPONENT(DropDownBlocker, Component)
};
REGISTER_COMPONENT(DropDownBlocker)

// The outermost node above this one that has a canvas, or the node itself when there is none.
Node* OutermostCanvas(Node* node) {
  Node* outermost = node;
  for (auto* above = node; above; above = above->Parent())
    if (above->Get<Canvas>()) outermost = above;
  return outermost;
}

}  // namespace

REGISTER_COMPONENT(DropDown)

void DropDown::Created() {
  if (myTemplate) myTemplate->SetActive(false);
  UpdateLook();
}

void DropDown::UpdateLook() {
  auto caption = node->Get<Label>();
  if (caption) caption->text = options.HasIndex(value) ? options[static_cast<size_t>(value)] : Text("");
}

// With fewer options another one may be chosen now. OnValueChanged isn't raised for that: the caller can ask for Value.
void DropDown::SetOptions(const List<Text>& texts) {
  options = texts;
  value = std::clamp(value, 0, std::max(0, options.Count() - 1));
  UpdateLook();
}

void DropDown::SetValue(int index) {
  index = std::clamp(index, 0, std::max(0, options.Count() - 1));
  if (index == value) return;
  value = index;
  UpdateLook();
  OnValueChanged(value);
}

Node* DropDown::CreateDropdownList(Node& shape) { return shape.Copy(node); }
void DropDown::DestroyDropdownList(Node& list) { list.Destroy(); }

void DropDown::Open() {
  if (myList || !IsActive()) return;
  // The blocker lies over the screen and below the list, so that a touch beside the list closes it.
  auto* blocker = new Node("Blocker", OutermostCanvas(node));
  NodeRect::Of(*blocker).Attach(Anchor::Fill);
  blocker->Add<Graphic>();  // draws nothing, but catches the touches
  blocker->Add<DropDownBlocker>()->owner = this;
  blocker->Add<Canvas>()->order = kListOrder - 1;
  myBlocker = blocker;

  Node* list = CreateDropdownList(myTemplate ? *myTemplate : *Theme::Widget("DropDown")->Child("Template"));
  myList = list;
  list->GetOrAdd<Canvas>()->order = kListOrder;
  list->SetActive(true);
  blocker->Get<DropDownBlocker>()->list = list;
  auto firstRow = list->GetBelow<Toggle>(/*includeInactive=*/true);
  if (!firstRow) return;
  float rowHeight = firstRow->node->rect->Height();
  Node* rows = firstRow->node->Parent();
  AddRows(*firstRow->node);
  FitList(*rows, rowHeight);
}

// Adds a row for each option, and destroys the one that they are copies of.
void DropDown::AddRows(Node& firstRow) {
  for (int i = 0; i < options.Count(); ++i) {
    auto* row = firstRow.Copy(firstRow.Parent());
    auto toggle = row->Get<Toggle>();
    if (auto label = row->GetBelow<Label>(/*includeInactive=*/true)) label->text = options[static_cast<size_t>(i)];
    toggle->SetOn(i == value);  // before anybody hears of it
    // Rows are in no ToggleGroup, so a touch on the chosen one switches it off. That changes no value, but closes the
    // list as well.
    toggle->OnValueChanged.Add(this, [this, i](bool) {
      SetValue(i);
      Close();
    });
  }
  firstRow.Destroy();
}

// Makes the list no higher than its rows, but leaves room for one when there are none. Puts it above the field where
// there is no room below.
void DropDown::FitList(Node& rows, float rowHeight) {
  auto& list = *myList->rect;
  Layout::RebuildNow(myList.get());
  auto& viewport = rows.Parent()->rect;
  float around = list.Height() - (viewport ? viewport->Height() : 0);  // what the list has above and below its rows
  list.SetHeight(std::min(list.Height(), std::max(rows.rect->Height(), rowHeight) + around));
  bool isBelowScreen = Canvas::ToScreen(list.WorldCorners()[0]).y < 0;
  if (!isBelowScreen) return;
  auto data = list.Get();  // instead of hanging from the field's lower edge it now stands on the upper one
  data.anchorMin.y = data.anchorMax.y = 1;
  data.pivot.y = 0;
  data.position.y = -data.position.y;
  list.Set(data);
}

void DropDown::Close() {
  if (myBlocker) myBlocker->Destroy();
  if (myList) DestroyDropdownList(*myList);
  myList = nullptr;
  myBlocker = nullptr;
}

void DropDown::Disabled() {
  Selectable::Disabled();
  Close();
}

void DropDown::OnPointerClick(PointerEvent& event) {
  if (event.IsPrimary() && IsInteractable()) Open();
}
