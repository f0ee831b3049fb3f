#include "ui/dialogs/award_dialog.h"

#include "core/language_manager.h"
#include "ui/ui_hooks.h"
#include "ui/windows/window_manager.h"

REGISTER_COMPONENT(AwardDialog)

void AwardDialog::SetConfirmText(std::string_view text) { myConfirmText->text = text; }
void AwardDialog::ConfirmBtnClickHandler() { CloseAndRun(myCallback); }
void AwardDialog::Created() { myConfirmBtn->OnClick.Add(this, &AwardDialog::ConfirmBtnClickHandler); }

Ptr<AwardDialog> AwardDialog::Popup(std::string_view text, int32_t awardId, int32_t awardCount, Action callback) {
  auto dialog = WindowManager::Open<AwardDialog>();
  if (dialog) dialog->Init(text, awardId, awardCount, std::move(callback));
  return dialog;
}

void AwardDialog::Init(std::string_view text, int32_t awardId, int32_t awardCount, Action callback) {
  SetActions(std::move(callback));
  if (myCollectionItemUI) UiHooks::ShowCollectionItem(*myCollectionItemUI, awardId, awardCount);
  SetText(myContent, text);
  SetText(myConfirmText, LanguageManager::GetText("open"));  // unless the caller sets another text afterwards
}
