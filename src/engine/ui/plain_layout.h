#pragma once
// A legible default for components that have no authored template, made from what they declare. Every
// member that refers to a widget, a node or another component becomes a node of its name, captioned by
// it: myConfirmBtn is a button "Confirm". What is named ...Prefab, ...Template or ...Item becomes the
// hidden row of the list before it, and a list of widgets some of them side by side.

#include <memory>

#include "core/json.h"
#include "engine/node.h"

struct PlainLayout {
  // As the text of a template, which an author can go on with.
  static Json Panel(const ClassInfo& info);
  static Json Window(const ClassInfo& info);  // in the middle of the screen, with a title and a close button
  static std::unique_ptr<Node> Make(const ClassInfo& info, bool window);
  // The window for a component's name, made once and kept; none when there is no such component.
  static Node* WindowOf(std::string_view name);

  // "myConfirmBtn" gives "Confirm", "TeamInvitePanel" gives "Team Invite".
  static std::string Caption(std::string_view name);

  // Components that every window gets on its root, and those on its close button.
  static inline std::vector<std::string> ofWindows, ofCloseButtons;
};
