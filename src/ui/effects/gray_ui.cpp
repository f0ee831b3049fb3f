/*
 * Greys the paint state while its switch is on.
 */
#include "ui/effects/gray_ui.h"

REGISTER_COMPONENT(GrayUI)

void GrayUI::ChangePaintState(PaintState& state) const {
  // Never resets it to 0, so grey set earlier stays.
  if (myGray) state.grey = 1;
}
