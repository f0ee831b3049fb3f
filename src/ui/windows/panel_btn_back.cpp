/*
 * Sends a click on the back button to its listeners or else to the closing of the window.
 */
#include "ui/windows/panel_btn_back.h"

#include "ui/ui_utils.h"
#include "ui/windows/window_buttons.h"

REGISTER_COMPONENT(PanelBtnBack)
REGISTER_COMPONENT(PanelBtnBackItem)

void PanelBtnBack::Created() { myBtn->OnClick.Add(this, &PanelBtnBack::OnClick); }

void PanelBtnBack::OnClick() {
  if (myOnClick.Count() > 0)
    myOnClick();
  else
    CloseWindowBtn::CloseFor(*this);
}

void PanelBtnBackItem::Created() { Init(); }

void PanelBtnBackItem::Init() {
  // AddListener may come before Created; the check keeps it to one button.
  if (!myBtnBack) myBtnBack = UIUtils::Instantiate(*myBtnBackPrefab, *node)->Get<PanelBtnBack>();
}
