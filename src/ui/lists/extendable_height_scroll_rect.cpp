#include "ui/lists/extendable_height_scroll_rect.h"

#include <algorithm>

#include "engine/register_component.h"
#include "engine/ui/node_rect.h"

REGISTER_COMPONENT(ExtendableHeightScrollRect)

void ExtendableHeightScrollRect::Started() { myDefaultHeight = node->rect->Height(); }

void ExtendableHeightScrollRect::ResetHeight() {
  if (myDefaultHeight == 0) return;  // The list was never shown, and so still has its first height.
  node->rect->SetHeight(myDefaultHeight);
  SetNormalizedPosition({0, 1});  // its upper end
  StopMovement();
}

void ExtendableHeightScrollRect::OnDrag(PointerEvent& event) {
  float height = node->rect->Height();
  ScrollView::OnDrag(event);
  // The finger has changed the height, and not the place of the content. Its further way counts from here.
  if (node->rect->Height() != height) OnBeginDrag(event);
}

// The base moves its content by this function, at each drag, turn of the wheel and frame of a glide. Here a part of
// these movements changes the height of the list instead.
void ExtendableHeightScrollRect::SetContentAnchoredPosition(Vector2 position) {
  auto& content = *Content()->rect;
  Vector2 now = content.Position();
  Vector2 move = position - now;
  // How far the content's upper edge lies above the view's, and its right edge to the right of it.
  Vector2 over = ContentBounds().Min() + ContentBounds().Size() - ViewBounds().Min() - ViewBounds().Size();
  if (!horizontal) move.x = over.x = 0;
  float height = node->rect->Height();
  float highest = myDefaultHeight + myExtendHeight;
  float overAfterMove = over.y + move.y;
  // A drag up makes the list higher before it scrolls. A drag down makes it lower once its first row is in view again.
  bool grows = move.y > 0 && overAfterMove >= 0 && height < highest;
  bool shrinks = move.y < 0 && overAfterMove <= 0 && height > myDefaultHeight;
  bool isShort = content.Height() < myDefaultHeight;  // All of it is seen already.
  if (!vertical || isShort || !(grows || shrinks)) return ScrollView::SetContentAnchoredPosition(position);
  node->rect->SetHeight(std::clamp(height + move.y, myDefaultHeight, highest));
  myPrevPosition = now - move;  // The base reckons the speed from this: the list glides on as fast as the finger.
  // The content's upper edge comes to the view's. `over` still tells how far, as the content is fixed to that edge, and
  // so has moved with it.
  content.SetPosition(now - over);
  UpdateBounds();
}
