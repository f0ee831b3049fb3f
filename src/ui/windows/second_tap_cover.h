#pragma once
// Who taps the same place twice means it once. When a window has come up, or a tap has closed one, this lies for a
// moment over the place of the last click. So the second tap neither closes the new window nor presses what is seen
// there now.

#include "engine/world.h"

class SecondTapCover : public SceneInstance<SecondTapCover> {
 public:
  static void Start();
  static bool IsThere();
  // Shows and hides two buttons that lie in the same place, and of which one undoes the other, such as "Lock" and
  // "Unlock". When one of them takes the place of the other, a second quick tap doesn't press it.
  static void ShowInSamePlace(Node& first, bool showsFirst, Node& second, bool showsSecond);
  void Created() override { SetInstance(); }
  COMPONENT(SecondTapCover, Component)

 private:
  Routine CoverLastClick();
  RoutineSlot myTimer;
};
