/*
 * Releases waiting triggers; a reset forgets them.
 */
#include "battle/triggers/position_trigger.h"

REGISTER_COMPONENT(PositionTrigger)

void PositionTrigger::FirePositionSet() {
  // Set first, so WhenPlaced within a callback runs at once.
  myPositionSet = true;
  OnPositionSet();
}

void PositionTrigger::OnTriggerReset() {
  OnPositionSet.Clear();
  myPositionSet = false;
}
