#include "ui/layout/free_size.h"

#include <algorithm>

#include "engine/register_component.h"
#include "engine/ui/graphic.h"
#include "engine/ui/node_rect.h"
#include "ui/texts/picture_text.h"
#include "ui/texts/ugui_text.h"
#include "ui/ui_utils.h"

REGISTER_COMPONENT(FreeSizeBase)
REGISTER_COMPONENT(FreeSizeRow)
REGISTER_COMPONENT(FreeSizeCol)
REGISTER_COMPONENT(FreeSizeGrid)
REGISTER_COMPONENT(FreeSizeWrap)
REGISTER_COMPONENT(FreeSizeText)
REGISTER_COMPONENT(FreeSizeTextWrap)
REGISTER_COMPONENT(FreeSizeRichText)

// ---- the tree

Ptr<FreeSizeBase> FreeSizeBase::Above() const { return node->Parent() ? node->Parent()->Get<FreeSizeBase>() : nullptr; }

std::vector<Node*> FreeSizeBase::Items() const {
  std::vector<Node*> items;
  for (auto* child : node->Children())
    if (child->IsActiveSelf() && child->rect) items.push_back(child);
  return items;
}

void FreeSizeBase::CollectChild(FreeSizeBase& node, size_t depth, Levels& levels) {
  if (levels.size() == depth) levels.emplace_back();
  levels[depth].emplace_back(&node);
  for (auto* child : node.Items())
    if (auto below = child->Get<FreeSizeBase>()) CollectChild(*below, depth + 1, levels);
}

void FreeSizeBase::ResizeTree() {
  myDirty = false;  // before the layout, which marks anew whatever gets another size
  auto* root = this;
  while (auto above = root->Above()) root = above.get();
  Levels levels;
  CollectChild(*root, /*depth=*/0, levels);
  // The deepest come first, as each layout is as large as what it holds.
  for (auto level = levels.rbegin(); level != levels.rend(); ++level)
    for (auto& layout : *level)
      if (layout) Guard([&] { layout->Resize(); });
}

// Sizes this layout, then all that it lies in, as each is as large as what it holds.
void FreeSizeBase::ResizeLine() {
  for (auto* layout = this; layout; layout = layout->Above().get()) {
    layout->myDirty = false;
    layout->Resize();
  }
}

void FreeSizeBase::Resize() {
  ResizeImpl();
  OnResize(*this);
}

void FreeSizeBase::EachFrame() {
  if (myAutoResize && myDirty) ResizeLine();
}

// ---- rows and columns

namespace {

// The room that items need side by side on the axis `along`, with gaps between them.
Vector2 SizeOf(const std::vector<Node*>& items, int along, float spacing) {
  Vector2 total;
  total[along] = -spacing;  // there is one gap less than there are items
  for (auto* item : items) {
    Vector2 size = item->rect->Size();
    total[along] += size[along] + spacing;
    total[1 - along] = std::max(total[1 - along], size[1 - along]);
  }
  return total;
}

// Puts the items one after the other from `start` on: to the right if `along` is 0, downwards if it is 1. `across`
// gives the other coordinate of an item. All coordinates lead from the middle of the parent to that of the item.
template <class F>
void Stack(const std::vector<Node*>& items, int along, float start, float spacing, F across) {
  float direction = along == 0 ? 1 : -1;
  for (auto* item : items) {
    float size = item->rect->Size()[along];
    Vector2 middle;
    middle[along] = start + direction * size / 2;
    middle[1 - along] = across(*item);
    item->SetLocalPosition({middle.x, middle.y, 0});
    start += direction * (size + spacing);
  }
}

}  // namespace

void FreeSizeRow::ResizeImpl() {
  if (node->Children().empty()) return;
  auto items = Items();
  bool free = myItemAlignment == VerAlignment::Free;  // Each item keeps its height above the row's middle.
  Vector2 size = SizeOf(items, /*along=*/0, mySpacing);
  size = {std::max(size.x, myMinWidth), free ? node->rect->Height() : size.y};
  UIUtils::SetSize(*node, size, myAlign);
  Stack(items, /*along=*/0, -size.x / 2, mySpacing, [&](Node& item) {
    float toEdge = (size.y - item.rect->Height()) / 2;
    if (free) return item.LocalPosition().y;
    if (myItemAlignment == VerAlignment::Top) return toEdge;
    if (myItemAlignment == VerAlignment::Buttom) return -toEdge;
    return 0.f;
  });
}

// Puts the items below each other. With myMinParentHeight the column is at least as high as what it lies in.
void FreeSizeCol::ResizeImpl() {
  if (node->Children().empty()) return;
  auto items = Items();
  Vector2 size = SizeOf(items, /*along=*/1, mySpacing);
  size.y = std::max(size.y + myPaddingTop + myPaddingBottom,
                    myMinParentHeight ? node->Parent()->rect->Height() : myMinHeight);
  UIUtils::SetSize(*node, size, myAlign);
  Stack(items, /*along=*/1, size.y / 2 - myPaddingTop, mySpacing, [&](Node& item) {
    float toEdge = (size.x - item.rect->Width()) / 2;
    if (myItemAlignment == HorAlignment::Left) return -toEdge;
    if (myItemAlignment == HorAlignment::Right) return toEdge;
    return 0.f;
  });
}

// ---- frames

void FreeSizeGrid::ResizeImpl() {
  if (!myGrid) return;
  auto& cells = myGrid->node->Children();
  auto count = std::count_if(cells.begin(), cells.end(), [](auto* cell) { return cell->IsActiveSelf(); });
  UIUtils::UpdateGridSize(*myGrid, static_cast<size_t>(count), myAlign, myMinSize);
}

// Makes the node as large as its child and the paddings around it, on each axis that is switched on.
void FreeSizeWrap::ResizeImpl() {
  if (!myChild) return;
  UIUtils::Margins frame{.left = myPaddingLeft,
                         .right = myPaddingRight,
                         .top = myPaddingTop,
                         .bottom = myPaddingButtom,
                         .min = {myMinX, myMinY}};
  if (myWidthActive && myHeightActive) {
    frame.max = {myMaxX, myMaxY};  // A frame that fits one axis alone has none.
    UIUtils::SetOutterSizeByInner(*node, *myChild, myAlign, frame);
  } else if (myWidthActive) {
    UIUtils::SetOutterWidthByInner(*node, *myChild, myAlign, frame);
  } else if (myHeightActive) {
    UIUtils::SetOutterHeightByInner(*node, *myChild, myAlign, frame);
  }
}

// Each padding is the way from an edge of the node to that edge of the child.
void FreeSizeWrap::GeneratePadding() {
  Vector2 edge = node->rect->Size() * 0.5f;
  Vector2 half = myChild->rect->Size() * 0.5f;
  Vector3 middle = myChild->LocalPosition();
  myPaddingTop = edge.y - middle.y - half.y;
  myPaddingButtom = edge.y + middle.y - half.y;
  myPaddingLeft = edge.x + middle.x - half.x;
  myPaddingRight = edge.x - middle.x - half.x;
}

// ---- texts

void FitText(SizeFitter& fitter, float printed, float minWidth, float maxWidth) {
  if (minWidth > 0 || maxWidth > 0) {
    float limit = 0;  // the width that the text gets in place of its own
    if (maxWidth > 0 && printed > maxWidth)
      limit = maxWidth;
    else if (minWidth > 0 && printed < minWidth)
      limit = minWidth;
    // The fitter keeps a width that is set here. Without one it gives the text the width that it needs.
    fitter.horizontal = limit > 0 ? FitMode::Unconstrained : FitMode::PreferredSize;
    if (limit > 0) fitter.node->rect->SetWidth(limit);
  }
  for (int axis : {0, 1}) fitter.Arrange(axis);  // at once, as what lies around the text is laid out next
}

void FreeSizeText::ResizeImpl() {
  FitText(*myFilter, UIUtils::CalculatePrintedSize(*myText).x, myMinWidth, myMaxWidth);
}

void FreeSizeTextWrap::ResizeImpl() {
  // `size` gives the width of the text if no line were wrapped, and its height when it is wrapped at the node's width.
  constexpr float kBlankAtEnd = 10;  // units for each blank at the end of the text, as the layout leaves those out
  auto size = [&] { return UGUIText::GetSize(*myText, myText->text, kBlankAtEnd); };
  // SizeBeyondAnchors is the whole size of a node that its anchors don't stretch.
  node->rect->SetSizeBeyondAnchors({std::min(size().x, myMaxWidth), 0});
  // Its height follows from that width.
  node->rect->SetSizeBeyondAnchors({node->rect->SizeBeyondAnchors().x, size().y});
}

void FreeSizeRichText::ResizeImpl() {
  auto& text = *myRichTextGenerator;
  FitText(*myFilter, text.PrintedWidth(), /*minWidth=*/0, static_cast<float>(text.myMaxLineWidth));
}
