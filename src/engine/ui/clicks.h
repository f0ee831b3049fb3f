#pragma once
// Hears of every click, and keeps the rows of lists that a finger is about to click.

#include "core/event.h"
#include "core/ref.h"
#include "core/vector.h"

class Node;

struct Clicks {
  static inline MulAction<Node&> OnAnyClick;  // raised just before the clicked node hears of it

  static inline Vector2 lastPlace;     // of the last click, in pixels of the screen
  static inline double lastTime = -1;  // when it was, by FrameTime::realNow
  static inline Weak<Node> lastNode;   // what it was on
  static void SetLast(Node& node, Vector2 place);

  // For lists that are filled anew and no longer need a row. False when no finger is on it: the list does with it what
  // it likes. A row on which a finger has just come down isn't the list's any more. It stays as it is and where it is,
  // in front of the new rows, until the finger is lifted, and is then destroyed. So a tap reaches what was pressed, and
  // never another row.
  static bool KeepIfPressed(Node& row);
  // Whether a row must stay for such a tap. False for one whose toggle is pressed: that row stays with its list.
  static bool MustStay(const Node& row);
};
