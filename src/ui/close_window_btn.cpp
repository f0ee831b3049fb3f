/*
 * Turns a click into closing the last window, unless the node's own Button is not interactable.
 */
#include "ui/close_window_btn.h"

#include "engine/ui/selectable.h"
#include "ui/window_manager.h"

REGISTER_COMPONENT(CloseWindowBtn)

void CloseWindowBtn::OnPointerClick(PointerEvent&) {
  auto* button = node->Get<Button>();
  if (!button || button->IsInteractable()) WindowManager::Instance()->CloseLast();
}
