#pragma once
#include "engine/ui/layout_groups.h"
#include "engine/ui/scroll_view.h"
#include "ui/lists/visible_items.h"

// A scroll view along one axis, with the items of a list that whoever derives from it selects.
class ScrollLayoutRect : public ScrollView, public VisibleItems {
 public:
  void Created() override;
  void Clear();
  COMPONENT(ScrollLayoutRect, ScrollView, ScrollAxis)

 private:
  GridAxis ScrollAxis = GridAxis::Vertical;
};
