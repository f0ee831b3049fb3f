#pragma once
// What a reply may do to a window. A server may answer so late that the player has closed the window by then, or has
// opened it again for something else. Callbacks of this owner do nothing any more once the window has been closed:
//
//   auto open = [](auto& guild) { GuildPanel::Open(guild); };
//   OperPlayerGetGuild::DoOperation(id, {WindowOpening::UntilClosed(*this), open});
//
// `Prompts::WindowCloser` gives one that closes the window.

#include "core/callback.h"
#include "engine/component.h"

// It is put beside the PopupWindow when it is first asked for.
class WindowOpening : public Component {
 public:
  // Gives the owner for callbacks that shall run only until the window is closed in which the component lies. Outside
  // of all windows that is the component itself.
  static const Object* UntilClosed(const Component& part);

  void OnClose() { myOwner.DropCallbacks(); }
  MESSAGES(OnClose)
  COMPONENT(WindowOpening, Component)

 private:
  CallbackOwner myOwner;
};
