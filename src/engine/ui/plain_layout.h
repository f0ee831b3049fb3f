#pragma once
// A legible default for components that have no authored template: made from what they declare. Every
// member that refers to a widget, a node or another described component becomes a node of its name,
// captioned by it: myConfirmBtn is a button "Confirm". Nodes named ...Prefab, ...Template or ...Item become
// the hidden row of the list beside them.

#include <memory>

#include "core/json.h"
#include "engine/node.h"

struct PlainLayout {
  // As the text of a template, which an author can go on with.
  static Json Describe(const ClassInfo& info);        // a panel, as large as it needs to be
  static Json DescribeWindow(const ClassInfo& info);  // the panel in the middle of the screen, with title and close button
  static std::unique_ptr<Node> Make(const ClassInfo& info, bool window);
  // "myConfirmBtn" gives "Confirm", "TeamInvitePanel" gives "Team Invite".
  static std::string Caption(std::string_view name);
};
