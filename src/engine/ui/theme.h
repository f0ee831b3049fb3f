#pragma once
// The look of everything that has no artwork of its own: colours, shapes and texts, in this one place.

#include <string_view>

#include "core/describe.h"
#include "core/vector.h"
#include "engine/draw/geometry.h"

class Json;
class Node;
class Painter;

// Ready shapes, from None, which draws nothing, to signs like Check.
ENUM(BoxStyle, None, Backdrop, Dim, Panel, Header, Group, Row, RowChosen, Slot, Field, Button, ButtonBlue, ButtonRed,
     ButtonQuiet, Tab, TabOn, Track, Bar, Knob, Badge, Bubble, Plain, Circle, Check, Arrow, Cross)
ENUM(TextRole, Body, Title, Heading, Button, Small, Number, Faint)

struct Theme {
  struct RoleLook {
    float size;  // of the letters, in units of the canvas
    Color color;
    float outline;  // width
    Color outlineColor;
    bool bold;
  };
  static const RoleLook& Of(TextRole role);
  // `fill` is the part of it that is shown, from the left, as in a progress bar.
  static void Draw(Painter& painter, BoxStyle style, const Rect& area, Color color, float fill = 1);
  // Ready-made widgets for templates: {"use": "Widgets/Button"}. Both functions throw for an unknown name.
  static Node* Widget(std::string_view name);
  static const Json& WidgetJson(std::string_view name);
};
