// Components that only templates name.

#include "engine/input.h"
#include "engine/trails.h"

// What is spawned to be seen once, and then goes by itself.
class FleetingEffect : public Component {
 public:
  void Created() override { node->Destroy(myTime); }
  COMPONENT(FleetingEffect, Component, myTime)

 private:
  float myTime = 1;
};
REGISTER_COMPONENT(FleetingEffect)

// What is shown again elsewhere draws no streak from where it was.
class TrailReset : public Component {
 public:
  void Enabled() override { myTrail->Clear(); }
  COMPONENT(TrailReset, Component, myTrail)

 private:
  Weak<TrailRenderer> myTrail;
};
REGISTER_COMPONENT(TrailReset)

// Put on a list that a button opens during a match. The list closes at the next touch beside it, and that touch still
// does what it is for. It also closes when its button is hidden, as between two rounds. myOpener is what holds the
// button: that opens and closes the list by itself.
class ClosesByTouchBeside : public Component {
 public:
  void EachFrame() override;
  void Disabled() override { node->SetActive(false); }
  COMPONENT(ClosesByTouchBeside, Component, myOpener)

 private:
  bool HasBegunHere(const Touch& touch) const;
  Weak<Node> myOpener;
};
REGISTER_COMPONENT(ClosesByTouchBeside)

bool ClosesByTouchBeside::HasBegunHere(const Touch& touch) const {
  auto* pressed = Pointers::NodeUnder(touch.pressPosition);
  return pressed && (pressed->IsBelow(*node) || (myOpener && pressed->IsBelow(*myOpener)));
}

void ClosesByTouchBeside::EachFrame() {
  bool isTouchedBeside = false;
  for (auto& touch : Input::Touches()) {
    if (touch.phase == Touch::Ended || touch.phase == Touch::Cancelled) continue;
    // One finger may still aim a toy of the list while another begins to steer the hero.
    if (HasBegunHere(touch)) return;
    if (touch.phase == Touch::Began) isTouchedBeside = true;
  }
  if (isTouchedBeside) node->SetActive(false);
}
