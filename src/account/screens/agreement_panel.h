#pragma once
#include "core/callback.h"
#include "engine/ui/buttons.h"

// The user agreement: asked for once on a device, later only shown.
class AgreementPanel : public Component {
 public:
  static constexpr std::string_view AgreementKey = "AcceptAgreement";
  using Handler = Callback<void(bool agreed)>;

  void Init(bool onlyView, Handler cb);
  void Created() override;
  COMPONENT(AgreementPanel, Component, myAgreeToggle, myDisagreeToggle, myConfirmBtn, myConfirmBtn2)

 private:
  void OnAgreeToggle(bool value);
  void OnConFirm();
  void OnConFirm2();
  Weak<Toggle> myAgreeToggle, myDisagreeToggle;
  Weak<Button> myConfirmBtn;
  Weak<Button> myConfirmBtn2;  // closes it while it is only shown
  Handler OnConfirm;
};
