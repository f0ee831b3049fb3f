#include "ui/lists/scroll_companions.h"

#include <algorithm>
#include <cmath>

#include "engine/register_component.h"
#include "engine/ui/node_rect.h"
#include "ui/ui_hooks.h"
#include "ui/ui_unique_id.h"

REGISTER_COMPONENT(ScrollRectFrameAdjuster)
REGISTER_COMPONENT(ScrollSideSign)
REGISTER_COMPONENT(ScrollViewExtend)
REGISTER_COMPONENT(AutoCenterItemScroll)

// ---- frames a second

void ScrollRectFrameAdjuster::AddBelow(Node& window) {
  for (auto* view : window.GetAll<ScrollView>(/*includeInactive=*/true))
    if (!view->node->Get<ScrollRectFrameAdjuster>()) view->node->Add<ScrollRectFrameAdjuster>()->myRect = view;
}

void ScrollRectFrameAdjuster::Disabled() { RestoreFrameRate(); }

void ScrollRectFrameAdjuster::Started() {
  myUniqueID = UiUniqueID::QueryUniqueID();
  myRect->OnValueChanged.Add(this, &ScrollRectFrameAdjuster::HandleValueChanged);
}

void ScrollRectFrameAdjuster::HandleValueChanged(Vector2 pos) {
  constexpr float kRoundingError = 0.001f;
  bool hasMoved = std::abs(pos.x - myPrePos.x) >= kRoundingError || std::abs(pos.y - myPrePos.y) >= kRoundingError;
  if (!IsActive() || !hasMoved) return;
  myPrePos = pos;
  myValueChanged = true;
  if (myHasRaisedFrameRate) return;
  myHasRaisedFrameRate = true;
  UiHooks::RaiseFrameRate(myUniqueID);
  Run(DelayRemoveDynaimcFramerate());
}

// The higher frame rate ends once the view hasn't moved for half a second.
Routine ScrollRectFrameAdjuster::DelayRemoveDynaimcFramerate() {
  while (myValueChanged) {
    myValueChanged = false;
    co_await Seconds(0.5);
  }
  RestoreFrameRate();
}

void ScrollRectFrameAdjuster::RestoreFrameRate() {
  if (!myHasRaisedFrameRate) return;
  myHasRaisedFrameRate = false;
  UiHooks::RestoreFrameRate(myUniqueID);
}

// ---- signs

void ScrollSideSign::Created() {
  if (!myRect) myRect = node->GetAbove<ScrollView>();
  myRect->OnValueChanged.Add(this, &ScrollSideSign::HandleOnScroll);
}
void ScrollSideSign::Started() { HandleOnScroll(myRect->NormalizedPosition()); }

void ScrollSideSign::HandleOnScroll(Vector2 pos) {
  constexpr float kNearEnd = 0.01f;  // A view that is so near its end, as a part of the whole way, counts as there.
  // `pos` is 0 at the left and at the lower end. A vertical list starts at its upper one.
  float fromStart = myRect->horizontal ? pos.x : 1 - pos.y;
  myContent->SetActive(mySide == SSSide::Start ? fromStart > kNearEnd : fromStart < 1 - kNearEnd);
}

// ---- growing views

void ScrollViewExtend::Started() {
  myDefaultHeight = myScrollRect->node->rect->Height();
  myScrollRect->OnValueChanged.Add(this, &ScrollViewExtend::OnScroll);
}

void ScrollViewExtend::OnScroll(Vector2 pos) {
  if (ignor) return;
  ignor = true;  // What follows scrolls the view, which calls this method again.
  Guard([&] {
    auto& view = *myScrollRect;
    auto& rect = *view.node->rect;
    float height = rect.Height(), content = view.Content()->rect->Height();
    float highest = myDefaultHeight + myExtendHeight;
    if (content <= highest) return rect.SetHeight(myDefaultHeight);  // Only a longer list makes the view grow.
    float scrolled = (1 - pos.y) * (content - height);               // from the top; below 0 beyond it
    if ((scrolled < 0 && height > myDefaultHeight) || (scrolled > 0 && height < highest)) {
      // The view grows by as much as it was scrolled, and the list stands at its upper end again.
      Vector2 velocity = view.Velocity();  // SetNormalizedPosition stops the view, but it shall glide on.
      rect.SetHeight(std::clamp(height + scrolled, myDefaultHeight, highest));
      view.SetNormalizedPosition({pos.x, 1});
      view.SetVelocity(velocity);
    }
  });
  ignor = false;
}
