#include "ui/windows/second_tap_cover.h"

#include "engine/register_component.h"
#include "engine/ui/canvas.h"
#include "engine/ui/clicks.h"
#include "engine/ui/graphic.h"

REGISTER_COMPONENT(SecondTapCover)

void SecondTapCover::Start() {
  if (auto cover = Instance()) cover->Run(cover->myTimer, cover->CoverLastClick());
}

bool SecondTapCover::IsThere() {
  auto cover = Instance();
  return cover && cover->node->Get<Graphic>()->touchable;
}

void SecondTapCover::ShowInSamePlace(Node& first, bool showsFirst, Node& second, bool showsSecond) {
  bool secondComes = first.IsActiveSelf() && !showsFirst && showsSecond;
  bool firstComes = second.IsActiveSelf() && !showsSecond && showsFirst;
  // A click elsewhere may be the first half of a double click, as on a weapon's kit. The cover would take the second.
  auto wasClicked = [](const Node& button) { return button.rect->ContainsPixel(Clicks::lastPlace); };
  bool canBeRepeated = (secondComes && wasClicked(first)) || (firstComes && wasClicked(second));
  first.SetActive(showsFirst);
  second.SetActive(showsSecond);
  if (canBeRepeated) Start();
}

Routine SecondTapCover::CoverLastClick() {
  constexpr double kQuickTaps = 0.4;  // seconds from one to the other
  auto& cover = *node->Get<Graphic>();
  node->SetPosition(Canvas::FromScreen(Clicks::lastPlace));
  cover.touchable = true;
  // A new window is filled in its first two frames. On a slow device these alone may take longer than two quick taps.
  co_await NextFrame();
  co_await NextFrame();
  co_await RealSeconds(kQuickTaps);
  cover.touchable = false;
}
