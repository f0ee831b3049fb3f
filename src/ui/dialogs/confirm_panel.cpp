#include "ui/dialogs/confirm_panel.h"

#include "engine/register_component.h"

REGISTER_COMPONENT(ConfirmPanel)

void ConfirmPanel::Init(std::string_view text) { SetText(myContent, text); }

void ConfirmPanel::Created() {
  myConfirmBtn->OnClick.Add(this, &ConfirmPanel::ConfirmBtnClickHandler);
  if (myCancelBtn) myCancelBtn->OnClick.Add(this, &ConfirmPanel::CancelBtnClickHandler);
}
