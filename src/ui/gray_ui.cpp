/*
 * Registers the GrayUI component and does nothing else.
 */
#include "ui/gray_ui.h"

REGISTER_COMPONENT(GrayUI)
