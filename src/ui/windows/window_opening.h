#pragma once
// What a reply may do to a window. A server may answer so late that the player has closed the window by then, or has
// opened it again for something else. Callbacks of this owner do nothing any more once the window has been closed:
//
//   OperPlayerGetGuild::DoOperation(id, {WindowOpening::Of(*this), [](auto& guild) { GuildPanel::Open(guild); }});
//
// `Prompts::WindowCloser` gives one that closes the window.

#include "core/callback.h"
#include "engine/component.h"

// It is put beside the PopupWindow when it is first asked for.
class WindowOpening : public Component {
 public:
  // The owner for the window in which the component lies. Outside of all windows it is the component itself.
  static const Object* Of(const Component& part);

  void OnClose() { myOwner.DropCallbacks(); }
  MESSAGES(OnClose)
  COMPONENT(WindowOpening, Component)

 private:
  CallbackOwner myOwner;
};
