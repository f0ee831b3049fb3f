#pragma once
#include "core/containers.h"
#include "engine/node.h"

// A window with a text in sections. A line like [Prizes] is the title of what follows.
class RulePanel : public Component {
 public:
  static Ptr<RulePanel> Popup(const Text& content);
  // With `goesOn`, the last line has no gap below it, as more text is going to follow.
  void Init(const Text& content, bool goesOn = false);
  void Clear();
  void AddTitle(std::string_view s);
  void AddText(std::string_view s);
  void Created() override;
  COMPONENT(RulePanel, Component, myTitlePrefab, myTextPrefab)

 private:
  static void Add(const Node& shape, std::string_view s);
  Weak<Node> myTitlePrefab, myTextPrefab;  // hidden children of the content
};
