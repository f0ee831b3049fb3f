/*
 * Makes a list scroll along its one configured axis.
 */
#include "ui/lists/scroll_layout_rect.h"

#include "engine/register_component.h"

REGISTER_COMPONENT(ScrollLayoutRect)

void ScrollLayoutRect::Clear() { CacheAllItems(); }

void ScrollLayoutRect::Created() {
  // Both flags are overwritten, so exactly one is true.
  horizontal = ScrollAxis == GridAxis::Horizontal;
  vertical = !horizontal;
}
