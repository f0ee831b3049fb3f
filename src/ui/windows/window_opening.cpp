/*
 * Ties callbacks to one opening of a window, through an owner beside its PopupWindow that OnClose
 * drops.
 */
#include "ui/windows/window_opening.h"

#include "engine/register_component.h"
#include "ui/windows/popup_window.h"

const Object* WindowOpening::UntilClosed(const Component& part) {
  auto window = part.node->GetAbove<PopupWindow>();
  return window ? window->node->GetOrAdd<WindowOpening>()->myOwner.CurrentOwner() : &part;
}

REGISTER_COMPONENT(WindowOpening)
