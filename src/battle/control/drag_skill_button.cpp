#include "battle/control/drag_skill_button.h"

#include "battle/skills/indicate_manager.h"
#include "battle_ui/hud/cancel_skill_region.h"
#include "engine/ui/canvas.h"

REGISTER_COMPONENT(DragSkillButton)
REGISTER_COMPONENT(SkillBtnJoyStick)

// Whether a press has moved further than the threshold, which is in pixels, squared.
bool DragSkillButton::IsDraging(const PointerEvent* data, float squaredThreshold) {
  if (!data) return false;
  auto drag = data->position - data->pressPosition;
  return squaredThreshold < drag.x * drag.x + drag.y * drag.y;
}

void DragSkillButton::OnPointerDown(PointerEvent& event) {
  // A second finger may press the button while the first one still drags it. IsLongPress then stays as it is, because
  // the button has been held all the time.
  IsDrag = false;
  DragData.reset();
  DownUpButton::OnPointerDown(event);
  if (!IsDown()) return;  // A listener of the press has hidden the button, which ends the press.
  Run(myLongPressCorotine, WaitLongPress());
  if (mySkillJoyStick) mySkillJoyStick->ShowDelay();
}

// A press counts as long once it lasts as long as the marks on the ground take to appear.
Routine DragSkillButton::WaitLongPress() {
  auto indicators = IndicateManager::Instance();
  co_await Seconds(indicators ? indicators->myDelay : 0);
  IsLongPress = true;
}

void DragSkillButton::OnDrag(PointerEvent& event) {
  if (!IsDown()) return;
  // Phones have more pixels than a small screen, but they lie closer together. So a thumb slips over more of them.
  float morePixels = std::max(1.f, Canvas::PixelsPerUnit());
  float squaredThreshold = myDragThreshold * morePixels * morePixels;  // in pixels, squared
  // A press that has become a drag stays one, even if the finger comes back.
  if (!IsDrag && !IsDraging(&event, squaredThreshold)) return;
  IsDrag = true;
  if (mySkillJoyStick) mySkillJoyStick->OnDrag(event);
  if (myCancelSkillRegion) myCancelSkillRegion->OnDrag(event);
  DragData = event;
  OnButtonDrag(node, event);
}

void DragSkillButton::OnPointerUp(PointerEvent& event) {
  DownUpButton::OnPointerUp(event);
  myLongPressCorotine.Stop();
  if (mySkillJoyStick) mySkillJoyStick->OnPointerUp();
  if (myCancelSkillRegion) myCancelSkillRegion->OnPointerUp(event);
  if (IsDrag) OnButtonDragEnd();
  // The listeners of OnUp and OnButtonDragEnd, called above, may ask for both.
  IsDrag = false;
  IsLongPress = false;
}

// ---- the small stick within a button

Vector3 WithinRadius(const Vector3& offset, float radius) {
  return offset.Length() > radius ? offset.Normalized() * radius : offset;
}

// The small stick appears a moment after the press, so that a tap never shows it.
void SkillBtnJoyStick::ShowDelay() {
  StopRoutines();
  After(myShowDelay, [this] { myBackground->SetActive(true); });
}

void SkillBtnJoyStick::OnDrag(const PointerEvent& event) {
  auto offset = myBackground->rect->ScreenToLocal(event.position);
  DragButton({offset.x, offset.y, 0});
}

void SkillBtnJoyStick::DragButton(const Vector3& offset) {
  myButton->SetLocalPosition(WithinRadius(offset, myRadiusView));
}

void SkillBtnJoyStick::OnPointerUp() {
  StopRoutines();  // After a short press, the small stick doesn't appear any more.
  myButton->SetLocalPosition({});
  myBackground->SetActive(false);
}
