#include "account/screens/agreement_panel.h"

#include "core/key_value_store.h"
#include "engine/register_component.h"

REGISTER_COMPONENT(AgreementPanel)

void AgreementPanel::OnConFirm2() { node->SetActive(false); }

void AgreementPanel::Created() {
  myConfirmBtn->OnClick.Add(this, &AgreementPanel::OnConFirm);
  myConfirmBtn2->OnClick.Add(this, &AgreementPanel::OnConFirm2);
  myAgreeToggle->OnValueChanged.Add(this, &AgreementPanel::OnAgreeToggle);
  OnAgreeToggle(myAgreeToggle->IsOn());
}

void AgreementPanel::Init(bool onlyView, Handler cb) {
  for (auto* part : {myConfirmBtn->node, myAgreeToggle->node, myDisagreeToggle->node}) part->SetActive(!onlyView);
  myConfirmBtn2->node->SetActive(onlyView);
  OnConfirm = std::move(cb);
}

// Only who agrees can press the button.
void AgreementPanel::OnAgreeToggle(bool value) {
  constexpr float kGrey = 0.5f;
  myConfirmBtn->interactable = value;
  for (auto* graphic : myConfirmBtn->node->GetAll<Graphic>(/*includeInactive=*/true))
    graphic->color = value ? Color{1, 1, 1, 1} : Color{kGrey, kGrey, kGrey, 1};
}

void AgreementPanel::OnConFirm() {
  bool agreed = myAgreeToggle->IsOn();
  if (agreed) {  // Else the button is off. But no agreement may ever be stored that the player hasn't given.
    KeyValueStore::SetInt(AgreementKey, 1);
    KeyValueStore::Save();
  }
  node->SetActive(false);
  OnConfirm(agreed);
}
