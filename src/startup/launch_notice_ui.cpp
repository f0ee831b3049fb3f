#include "startup/launch_notice_ui.h"

#include "core/language_manager.h"
#include "engine/register_component.h"

REGISTER_COMPONENT(LaunchNoticeUI)
REGISTER_COMPONENT(LaunchUpdateUI)

void LaunchNoticeUI::Init(const UpdateNotice& notice) {
  myTitle->text = LanguageManager::TextOrItself(notice.title);
  myText->text = LanguageManager::TextOrItself(notice.content);
}

void LaunchNoticeUI::Created() {
  auto bind = [this](Weak<Button>& button, Event<>& event) {
    if (!button) return;
    button->OnClick.Add(this, [this, &event] {
      event();
      node->SetActive(false);
    });
  };
  bind(myCloseBtn, OnClose);
  bind(myConfirmBtn, OnConfirm);
}

void LaunchUpdateUI::Init(const Text& content) { myText->text = content; }
