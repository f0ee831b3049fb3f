/*
 * Turns one string into titles and text blocks, each a copy of one of two hidden templates. Init
 * first clears the copies made for the last text, then splits the new one into lines; the lines
 * between two titles are gathered into a single block.
 */
#include "ui/dialogs/rule_panel.h"

#include "engine/ui/graphic.h"
#include "ui/ui_utils.h"
#include "ui/windows/window_manager.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(RulePanel)

void RulePanel::AddTitle(std::string_view s) { Add(*myTitlePrefab, s); }
void RulePanel::AddText(std::string_view s) { Add(*myTextPrefab, s); }

Ptr<RulePanel> RulePanel::Popup(const Text& content) {
  auto panel = WindowManager::Open<RulePanel>(WindowName::RULE_PANEL);
  panel->Init(content);
  return panel;
}

void RulePanel::Created() {
  myTitlePrefab->SetActive(false);
  myTextPrefab->SetActive(false);
}

void RulePanel::Init(const Text& content, bool goesOn) {
  Clear();
  std::string body;
  auto addBody = [&] {
    if (!body.empty()) AddText(body);
    body.clear();
  };
  for (std::string_view rest = content; !rest.empty();) {
    auto line = rest.substr(0, rest.find_first_of("\r\n"));
    // One break character goes with each line, so "a\r\nb" gives "a", an empty line and "b". Empty
    // lines are skipped, and min covers a last line without a break.
    rest.remove_prefix(std::min(rest.size(), line.size() + 1));  // also the line feed
    if (line.size() >= 2 && line.front() == '[' && line.back() == ']') {
      addBody();
      AddTitle(line.substr(1, line.size() - 2));
    } else if (!line.empty()) {
      body.append(line).append("\n");
    }
  }
  // More text is going to follow, so there is no gap below the last line.
  if (goesOn && !body.empty()) body.pop_back();
  addBody();
}

void RulePanel::Add(const Node& shape, std::string_view s) {
  auto* line = UIUtils::Instantiate(shape, *shape.Parent());
  line->GetBelow<Label>(/*includeInactive=*/true)->text = Text(s);
  line->SetActive(true);
}

void RulePanel::Clear() {
  // The templates lie among their copies and must survive, as Add needs them for the next text.
  UIUtils::DestroyChildren(*myTitlePrefab->Parent(),
                           [&](Node& child) { return myTitlePrefab != &child && myTextPrefab != &child; });
}
