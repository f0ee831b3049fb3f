#include "ui/widgets/grid_values.h"

#include <algorithm>

#include "engine/register_component.h"

REGISTER_COMPONENT(GridSlider)
REGISTER_COMPONENT(GridSelector)

// The value begins as the number of children that the template shows.
void GridSlider::Created() {
  auto& pips = mySlot->Children();
  while (myValue < MaxValue() && pips[static_cast<size_t>(myValue)]->IsActiveSelf()) ++myValue;
}

// Shows the first `value` children. Only those between the old value and the new one must change.
void GridSlider::SetValue(int value) {
  value = std::clamp(value, 0, MaxValue());
  auto pips = mySlot->Children();
  for (int i = std::min(value, myValue); i < std::min(std::max(value, myValue), MaxValue()); ++i)
    pips[static_cast<size_t>(i)]->SetActive(i < value);
  myValue = value;
}

void GridSelector::Created() {
  if (!mySlot) mySlot = node;
  for (auto* child : std::vector(mySlot->Children())) child->SetActive(false);
}

// Shows the child with this index in place of the last one. An index without a child shows nothing.
void GridSelector::SetValue(int value) {
  auto show = [&](bool shown) {
    auto& children = mySlot->Children();
    if (myValue >= 0 && myValue < static_cast<int>(children.size()))
      children[static_cast<size_t>(myValue)]->SetActive(shown);
  };
  show(false);
  myValue = value;
  show(true);
}
