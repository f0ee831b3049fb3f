// Two panels for developers: one sets a switch of the servers, one tells which records this build knows.

#include "gm/gm_link.h"

class GMSwitchPanel : public Component {
 public:
  void Started() override {
    myConfirmBtn->OnClick.Add(this, [this] { OperGMChangeSwitch::DoOperation({{mySwitch, myVerifyToggle->IsOn()}}); });
  }
  COMPONENT(GMSwitchPanel, Component, myVerifyToggle, myConfirmBtn, mySwitch)

 private:
  Text mySwitch;  // the switch's name on the servers
  Weak<Toggle> myVerifyToggle;
  Weak<Button> myConfirmBtn;
};

REGISTER_COMPONENT(GMSwitchPanel)

// Tells whether this build can create the record of a name.
class GMTestPanel : public Component {
 public:
  void Created() override { myBtn->OnClick.Add(this, &GMTestPanel::Test); }
  COMPONENT(GMTestPanel, Component, myBtn, myInput, myText)

 private:
  void Test() {
    auto* info = ClassInfo::Find(myInput->GetText(), ClassOf<GSerializable>());
    if (!info || !info->create)
      return void(myText->text = Format("no record \"{0}\" can be created", myInput->GetText()));
    Ref<GSerializable> made(static_cast<GSerializable*>(info->create()));
    myText->text = Text(made->GetClass().name);
  }
  Weak<Button> myBtn;
  Weak<InputField> myInput;
  Weak<Label> myText;
};

REGISTER_COMPONENT(GMTestPanel)
