#pragma once
#include "core/callback.h"
#include "engine/ui/buttons.h"

// The user agreement. A player must accept it once on each device; later he can only read it.
class AgreementPanel : public Component {
 public:
  static constexpr std::string_view AgreementKey = "AcceptAgreement";
  using Handler = Callback<void(bool agreed)>;

  void Init(bool onlyView, Handler cb);  // `cb` is called when the player confirms his choice; unused with `onlyView`.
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
