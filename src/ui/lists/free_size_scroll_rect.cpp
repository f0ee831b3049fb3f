#include "ui/lists/free_size_scroll_rect.h"

#include <algorithm>

#include "engine/register_component.h"
#include "engine/ui/node_rect.h"

REGISTER_COMPONENT(FreeSizeScrollRect)

// Positions lead from the middle of the content to the middle of an item, with y up. The view is the part of the
// content that is on the screen. An entry is a line of the data, and an item the node that shows it.

namespace {
// Gives the rectangle this height, and fixes it to the middle of its parent, whatever its template says. So it stays in
// its place when the parent's height changes.
void Center(NodeRect& rect, float height) {
  auto data = rect.Get();
  data.position.x += (0.5f - data.pivot.x) * data.size.x;
  data.pivot = {0.5f, 0.5f};
  data.anchorMin.y = data.anchorMax.y = 0.5f;
  data.size.y = height;
  rect.Set(data);
}
}  // namespace

void FreeSizeScrollRect::RemoveItemStart() {
  RemoveItem(/*itemIndex=*/0);
  ++myStartIndex;
}
void FreeSizeScrollRect::RemoveItemEnd() {
  RemoveItem(myUsedItems.size() - 1);
  --myEndIndex;
}
float FreeSizeScrollRect::VisibleLength() const { return Viewport()->rect->Height(); }
float FreeSizeScrollRect::VisibleBottom() const { return -VisibleLength() / 2 - Content()->rect->Position().y; }
float FreeSizeScrollRect::Top(const Node& item) { return item.LocalPosition().y + item.rect->Height() / 2; }
float FreeSizeScrollRect::Bottom(const Node& item) { return item.LocalPosition().y - item.rect->Height() / 2; }

// ---- the view and the items

// Whether the items reach up beyond the upper edge of the view.
bool FreeSizeScrollRect::IsStartOverVisible() const {
  return !myUsedItems.empty() && Top(*myUsedItems.front()) > VisibleBottom() + VisibleLength();
}
// Whether the items reach down beyond the lower edge of the view.
bool FreeSizeScrollRect::IsEndOverVisible() const {
  return !myUsedItems.empty() && Bottom(*myUsedItems.back()) < VisibleBottom();
}
// Whether the first item can be spared: it is out of sight, and those between it and the last one fill the view. The
// last one itself doesn't count, so more items are kept above the view than below it.
bool FreeSizeScrollRect::IsStartCompleteOverEnd() const {
  if (myUsedItems.empty()) return false;
  float bottom = Bottom(*myUsedItems.front());
  return bottom > VisibleBottom() + VisibleLength() && bottom - mySpacing - Top(*myUsedItems.back()) > VisibleLength();
}
// Whether the last item can be spared: it lies below the view, and the others are long enough to fill that. The gaps
// above and below the others count as part of their length.
bool FreeSizeScrollRect::IsEndCompleteOverVisible() const {
  if (myUsedItems.empty()) return false;
  float top = Top(*myUsedItems.back());
  return top < VisibleBottom() && Top(*myUsedItems.front()) + mySpacing - top > VisibleLength();
}

// `itemIndex` is its place among the items that exist, `index` that of its data.
Node& FreeSizeScrollRect::AddItem(int itemIndex, int index) {
  Node& item = myCachedItems.TakeOrCreate(*myItemPrefab, *Content(), /*tell=*/false);
  myUsedItems.insert(myUsedItems.begin() + itemIndex, &item);
  Guard([&] { OnFillData(item, index); });
  Center(*item.rect, item.rect->Height());  // OnFillData has given the item its height.
  return item;
}

void FreeSizeScrollRect::AddItemStart(bool init) {
  --myStartIndex;
  Node& item = AddItem(/*itemIndex=*/0, myStartIndex);
  float half = item.rect->Height() / 2;
  if (myUsedItems.size() > 1)
    Place(item, Top(*myUsedItems[1]) + mySpacing + half);
  else if (init)
    Place(item, -Content()->rect->Height() / 2 + mySpacing + half);
  else
    Place(item, VisibleBottom() - half);  // just below the view, which those before it will fill
}

void FreeSizeScrollRect::AddItemEnd(bool init) {
  int32_t index = myEndIndex;
  ++myEndIndex;
  Node& item = AddItem(myUsedItems.Count(), index);
  float half = item.rect->Height() / 2;
  if (size_t count = myUsedItems.size(); count > 1)
    Place(item, Bottom(*myUsedItems[count - 2]) - mySpacing - half);
  else if (init)
    Place(item, Content()->rect->Height() / 2 - mySpacing - half);
  else
    Place(item, VisibleBottom() + VisibleLength() + half);  // just above the view, which those behind it will fill
}

void FreeSizeScrollRect::RemoveItem(size_t itemIndex) {
  Node& item = *myUsedItems[itemIndex];
  myUsedItems.RemoveAt(itemIndex);
  myCachedItems.GiveBack(item, /*tell=*/false);  // The item's components don't hear of it.
}

bool FreeSizeScrollRect::RemoveHiddenStart() {
  int before = myStartIndex;
  while (myStartIndex < myEndIndex && IsStartCompleteOverEnd()) RemoveItemStart();
  return myStartIndex != before;
}
bool FreeSizeScrollRect::RemoveHiddenEnd() {
  int before = myEndIndex;
  while (myStartIndex < myEndIndex && IsEndCompleteOverVisible()) RemoveItemEnd();
  return myEndIndex != before;
}

void FreeSizeScrollRect::Place(Node& item, float y) const {
  float toEdge = (Content()->rect->Width() - item.rect->Width()) / 2;  // where an item touches the right edge
  float x = toEdge;
  if (myItemAlignment == HorAlignment::Center)
    x = 0;
  else if (myItemAlignment == HorAlignment::Left)
    x = -toEdge;
  item.SetLocalPosition({x, y, 0});
}

void FreeSizeScrollRect::MoveItems(size_t from, float by) {
  for (size_t i = from; i < myUsedItems.size(); ++i)
    myUsedItems[i]->SetLocalPosition(myUsedItems[i]->LocalPosition() + Vector3{0, by, 0});
}

void FreeSizeScrollRect::ResetContent() {
  auto& rect = *Content()->rect;
  Center(rect, VisibleLength());
  rect.SetPosition({rect.Position().x, 0});
  myPrePos = 0;
}

void FreeSizeScrollRect::MoveContent(float by) {
  auto& rect = *Content()->rect;
  rect.SetPosition(rect.Position() + Vector2{0, by});
  ShiftDragStart({0, by});  // A finger that drags the list goes on from the new place.
  myPrePos += by;
}

// Makes the content as high as its items, and moves both so that the items stay where they are seen. With `init` the
// items have just been made by Init, and nobody has seen them yet.
void FreeSizeScrollRect::UpdateRect(bool init) {
  if (myUsedItems.empty()) return ResetContent();
  float top = Top(*myUsedItems.front()) + mySpacing, bottom = Bottom(*myUsedItems.back()) - mySpacing;
  float height = top - bottom;
  float shift = (top + bottom) / 2;  // from the middle of the content to that of the items
  // Beyond an open end there are entries that have no item now.
  bool startOpen = myStartIndex != 0, endOpen = myEndIndex != myCount;
  bool isShortList = !startOpen && !endOpen && height < VisibleLength();
  if (isShortList && init) {
    // It stands at the top of the view. With myAlignBottom Init has put the items at the lower edge, so they move up.
    ResetContent();
    if (myAlignBottom) MoveItems(/*from=*/0, VisibleLength() - height);
    return;
  }
  if (isShortList) {
    // The items stay where they are for now. The content becomes as high as the view, and begins with the first item.
    // The base then lets it glide into the view, and so the items to the top.
    height = VisibleLength();
    shift = top - height / 2;  // The new middle lies half of the height below the upper edge.
  }

  // At an open end the content gets a margin, so that the player can scroll on. EachFrame then adds more items. As the
  // content grows at one end only, its middle moves by half of that.
  constexpr float kMargin = 200;
  if (startOpen) {
    height += kMargin;
    shift += kMargin / 2;
  }
  if (endOpen) {
    height += kMargin;
    shift -= kMargin / 2;
  }

  Content()->rect->SetHeight(height);
  MoveContent(shift);
  MoveItems(/*from=*/0, -shift);  // They are placed from the middle of the content, which has just moved.
}

// ---- the data

void FreeSizeScrollRect::Clear() {
  myStartIndex = myEndIndex = myCount = 0;
  while (!myUsedItems.empty()) RemoveItem(myUsedItems.size() - 1);
}

void FreeSizeScrollRect::Init(int count) {
  if (!myItemPrefab && !Content()->Children().empty()) myItemPrefab = Content()->Children()[0];
  for (auto& component : Content()->Components()) {  // nobody else lays out the content
    if (auto* element = dynamic_cast<UIElement*>(component.get());
        element && element->GetArrangeTarget() != ArrangeTarget::Nothing)
      element->SetEnabled(false);
  }
  Clear();
  ResetContent();
  myCount = std::max(0, count);
  myStartIndex = myEndIndex = myAlignBottom ? myCount : 0;  // No entry has an item yet.
  if (myAlignBottom) {
    while (myStartIndex > 0 && !IsStartOverVisible()) AddItemStart(/*init=*/true);
  } else {
    while (myEndIndex < myCount && !IsEndOverVisible()) AddItemEnd(/*init=*/true);
  }
  UpdateRect(/*init=*/true);
}

// The data has `count` more entries at its end. They get their items when the player scrolls to them (EachFrame).
void FreeSizeScrollRect::AddContentEnd(int count) {
  if (myCount == 0) return Init(count);
  myCount += count;
}

// The data has lost its first `count` entries.
void FreeSizeScrollRect::RemoveContentBegin(int count) {
  count = std::clamp(count, 0, myCount);
  bool removed = false;
  while (myStartIndex < std::min(count, myEndIndex)) {
    RemoveItemStart();
    removed = true;
  }
  myCount -= count;
  if (removed && myUsedItems.empty()) return Init(myCount);  // Nothing of what was seen is left.
  myStartIndex -= count;
  myEndIndex -= count;
  if (removed) UpdateRect(/*init=*/false);
}

// The data has a new entry at `index`.
void FreeSizeScrollRect::InsertConent(int index) {
  index = std::clamp(index, 0, myCount);
  bool hasRoomBelow = myEndIndex == myCount && !IsEndOverVisible();  // The last entry ends above the lower edge.
  ++myCount;
  bool isBehindItems = myUsedItems.empty() || index >= myEndIndex;
  bool isBeforeItems = !isBehindItems && index <= myStartIndex;
  bool isShortList = myStartIndex == 0 && hasRoomBelow;
  if (isBehindItems) {
    if (hasRoomBelow) AddItemEnd();  // Into an empty list the entry glides from above the view.
  } else if (isBeforeItems && !isShortList) {
    ++myStartIndex;  // It has no item, as it lies above the view.
    ++myEndIndex;
  } else {
    // It takes the place of the item that is there, and that one and all below it move down.
    int itemIndex = index - myStartIndex;
    float top = Top(*myUsedItems[itemIndex]);
    Node& item = AddItem(itemIndex, index);
    ++myEndIndex;
    float height = item.rect->Height();
    Place(item, top - height / 2);
    MoveItems(static_cast<size_t>(itemIndex) + 1, -height - mySpacing);
  }
  UpdateRect(/*init=*/false);
}

// The data has lost its entry at `index`.
void FreeSizeScrollRect::RemoveContent(int index) {
  if (myCount == 0) return;
  index = std::clamp(index, 0, myCount - 1);
  --myCount;
  if (index < myStartIndex) {  // It lies above the entries that have an item.
    --myStartIndex;
    --myEndIndex;
    return;
  }
  if (index < myEndIndex) {
    auto itemIndex = static_cast<size_t>(index - myStartIndex);
    MoveItems(itemIndex + 1, myUsedItems[itemIndex]->rect->Height() + mySpacing);
    RemoveItem(itemIndex);
    --myEndIndex;
    while (myEndIndex < myCount && !IsEndOverVisible()) AddItemEnd();
    if (myUsedItems.empty()) return Init(myCount);  // The last entry has gone, and it alone had an item.
  }
  UpdateRect(/*init=*/false);
}

void FreeSizeScrollRect::SetVisibleLength(float length) {
  float grown = length - node->rect->Height();
  node->rect->SetHeight(length);
  // The content's place counts from the middle of the view, which is now farther from the lower edge by half of what
  // the view has grown. What is seen at that edge shall stay there.
  MoveContent(-grown / 2);
  while (grown > 0 && myStartIndex > 0 && !IsStartOverVisible()) AddItemStart();
  UpdateRect(/*init=*/false);
}

void FreeSizeScrollRect::EditorResizeTree() {
  ResetContent();
  float y = Content()->rect->Height() / 2;
  for (auto* item : Content()->Children()) {
    Place(*item, y - mySpacing - item->rect->Height() / 2);
    y = Bottom(*item);
  }
}

// ---- scrolling

void FreeSizeScrollRect::EachFrame() {
  if (myCount == 0) return;
  float moved = Content()->rect->Position().y - myPrePos;
  if (moved == 0) return;
  myPrePos += moved;
  int start = myStartIndex, end = myEndIndex;
  // Entries that come into view get an item. Those that have left it at the other end lose theirs, unless the list has
  // come to its first or last entry, or is being dragged. OnEndDrag sees to the latter.
  if (moved < 0) {  // downwards, so that earlier entries come into view
    while (myStartIndex > 0 && !IsStartOverVisible()) AddItemStart();
    if (myStartIndex != 0 && !IsDragging()) RemoveHiddenEnd();
  } else {
    while (myEndIndex < myCount && !IsEndOverVisible()) AddItemEnd();
    if (myEndIndex != myCount && !IsDragging()) RemoveHiddenStart();
  }
  if (start != myStartIndex || end != myEndIndex) UpdateRect(/*init=*/false);
}

void FreeSizeScrollRect::OnEndDrag(PointerEvent& event) {
  ScrollView::OnEndDrag(event);
  // EachFrame has kept the items that went out of sight during the drag.
  bool removed = RemoveHiddenEnd();
  removed |= RemoveHiddenStart();
  if (removed) UpdateRect(/*init=*/false);
}
