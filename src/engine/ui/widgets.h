#pragma once
// Everything that a window is made of.

#include "engine/ui/buttons.h"
#include "engine/ui/canvas.h"
#include "engine/ui/drop_down.h"
#include "engine/ui/graphic.h"
#include "engine/ui/input_field.h"
#include "engine/ui/layout_groups.h"
#include "engine/ui/node_rect.h"
#include "engine/ui/scroll_view.h"
#include "engine/ui/slider.h"
