#include "ui/dialogs/confirm_panel.h"

#include "engine/register.h"

REGISTER_COMPONENT(ConfirmPanel)

void ConfirmPanel::Init(std::string_view text) { SetText(myContent, text); }

void ConfirmPanel::Created() {
  Bind(myConfirmBtn, &ConfirmPanel::ConfirmBtnClickHandler);
  Bind(myCancelBtn, &ConfirmPanel::CancelBtnClickHandler);
}
