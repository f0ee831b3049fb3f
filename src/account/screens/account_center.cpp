// In place of the publisher's user centre: it asks for the number of the player's identity card.

#include "account/orvell_sdk.h"
#include "core/json.h"
#include "engine/register_component.h"
#include "net/my_event_manager.h"
#include "ui/dialogs/confirm_panel.h"
#include "ui/dialogs/prompts.h"
#include "ui/effects/tween_kinds.h"

class AccountCenterPanel : public ConfirmPanel {
 public:
  void Created() override;
  void Enabled() override;
  void ConfirmBtnClickHandler() override;
  COMPONENT(AccountCenterPanel, ConfirmPanel, myInputField, myBlinkTween)

 private:
  Weak<InputField> myInputField;
  Weak<UGUITweenController> myBlinkTween;
};
REGISTER_COMPONENT(AccountCenterPanel)

void AccountCenterPanel::Created() {
  ConfirmPanel::Created();
  MyEventManager::OnIDVerifySuccess.Add(this, [this] { Prompts::CloseWindowOf(*this); });
}

void AccountCenterPanel::Enabled() {
  myInputField->SetText("");
  // The field becomes active only after the window.
  After(0, [this] { myInputField->StartEditing(); });
}

// The player has typed the number of his identity card. The server checks it together with his account, which only the
// publisher's answer to a login names. So the client logs in there once more, puts the number in the place of the
// token, and reports the result as the publisher's own user centre would.
void AccountCenterPanel::ConfirmBtnClickHandler() {
  if (myInputField->GetText().empty()) return myBlinkTween->BeginPlay();
  OrvellSdk::Instance().Login([card = myInputField->GetText()](const Text& data) {
    Json result = Json::Parse(data);
    result["token"] = card;
    OrvellSdk::Instance().BindIdcardEvent(result.ToString());
  });
}
