// The controls of the settings screens. Each shows its setting when it appears, and writes it as soon as the player
// changes it.

#include "account/me.h"
#include "device/setting_manager.h"
#include "engine/audio.h"
#include "engine/component.h"
#include "guilds/guild_requests.h"
#include "presentation/quality_adjust.h"
#include "settings/match_control_settings.h"
#include "settings/setting_requests.h"
#include "social/relation_requests.h"
#include "spectating/observe_requests.h"
#include "ui/controls/toggles.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/dialogs/prompts.h"

class AudioSource;
class Label;
class Slider;
class Toggle;
class ToggleGroupDispatcher;

// The root of a page of settings. When the page closes, the changes are written to the disk: they outlast a crash.
class SettingPanel : public Component {
 public:
  void Disabled() override;
  COMPONENT(SettingPanel, Component, Optional, myCameraToggle)

 private:
  Weak<Node> myCameraToggle;  // Templates may name it, but nothing uses it.
};

// ---- a slider and a toggle for the setting of any key

class SettingSlider : public Component {
 public:
  void Enabled() override;
  COMPONENT(SettingSlider, Component, myKey)

 private:
  Text myKey;
};

class SettingToggle : public Component {
 public:
  void Enabled() override;
  COMPONENT(SettingToggle, Component, myKey)

 private:
  Text myKey;
};

// ---- These stand on the node of a piece of music or a sound.

// Keeps a source at the volume that the player has set for music. It is for sources outside of the group "Music", whose
// volume the mixer sets already.
class MusicControl : public Component {
 public:
  void Created() override;
  COMPONENT(MusicControl, Component, myVolume)

 private:
  void Apply(const Text& key);
  float myVolume = 1;  // the sound's own volume, which the setting multiplies
};

// Has nothing to do: the volume of all sounds is set at one place, in the mixer.
class SoundControl : public Component {
 public:
  COMPONENT(SoundControl, Component)
};

// ---- Settings with several values. Each control stands on the node of a ToggleGroupDispatcher; its toggle i chooses
// value i.

class SettingChoice : public Component {
 public:
  void Enabled() override;
  COMPONENT(SettingChoice, Component, myToggles)

 protected:
  virtual int32_t LoadValue() const { return 0; }
  virtual void SaveValue(int32_t) {}
  void ShowSavedValue();

 private:
  void Choose(Node* toggle);
  List<Weak<Toggle>> myToggles;
};

class SettingViewControl : public SettingChoice {
 public:
  void Enabled() override;
  COMPONENT(SettingViewControl, SettingChoice, mySlider, myDist, myMaxDist, myMinDist)

 private:
  int32_t LoadValue() const override;
  void SaveValue(int32_t value) override;
  void SetDistance(float ratio);
  Weak<Slider> mySlider;
  Weak<Label> myDist;
  float myMaxDist = 20, myMinDist = 10;
};

class SettingJoystickControl : public SettingChoice {
 public:
  COMPONENT(SettingJoystickControl, SettingChoice)

 private:
  int32_t LoadValue() const override;
  void SaveValue(int32_t value) override;
};

class SettingSkillBtnControl : public SettingChoice {
 public:
  void Created() override;
  COMPONENT(SettingSkillBtnControl, SettingChoice, myCustomUI)

 private:
  int32_t LoadValue() const override;
  void SaveValue(int32_t value) override;
  Weak<Node> myCustomUI;
};

class QualityControl : public SettingChoice {
 public:
  COMPONENT(QualityControl, SettingChoice)

 private:
  int32_t LoadValue() const override;
  void SaveValue(int32_t value) override;
};

class ColorControl : public SettingChoice {
 public:
  COMPONENT(ColorControl, SettingChoice)

 private:
  int32_t LoadValue() const override;
  void SaveValue(int32_t value) override;
};

class ShadowControl : public SettingChoice {
 public:
  COMPONENT(ShadowControl, SettingChoice)

 private:
  int32_t LoadValue() const override;
  void SaveValue(int32_t value) override;
};

class FrameRateControl : public SettingChoice {
 public:
  COMPONENT(FrameRateControl, SettingChoice)

 private:
  int32_t LoadValue() const override;
  void SaveValue(int32_t value) override;
};

// ---- the options of a running match

class ControlSettingPanel : public Component {
 public:
  void Started() override;
  COMPONENT(ControlSettingPanel, Component, myAutoPickToggle, myAutoSwitchToggle, myThrowBtnToggle)

 private:
  Weak<Toggle> myAutoPickToggle, myAutoSwitchToggle, myThrowBtnToggle;
};

// ---- settings that the servers keep

class AutoAimControl : public Component {
 public:
  void Enabled() override;
  COMPONENT(AutoAimControl, Component, myToggle)

 private:
  Weak<Toggle> myToggle;
};

// A toggle that moves only once the server has agreed. Until then a mask over it takes the taps.
class PlayerFlagToggle : public Component {
 public:
  void Enabled() override;
  COMPONENT(PlayerFlagToggle, Component, myToggle, myMask)

 protected:
  using Request = void (*)(bool, Callback<void()>, Callback<void(int32_t)>);
  virtual bool IsOn() const { return false; }
  virtual void Click(bool /*wasOn*/) {}
  void SendRequest(Request request, bool value);

 private:
  Weak<Toggle> myToggle;
  Weak<Node> myMask;
};

class ChallengeSettingUI : public PlayerFlagToggle {
 public:
  COMPONENT(ChallengeSettingUI, PlayerFlagToggle)

 private:
  bool IsOn() const override;
  void Click(bool wasOn) override;
};

class TeamInviteSettingUI : public PlayerFlagToggle {
 public:
  COMPONENT(TeamInviteSettingUI, PlayerFlagToggle)

 private:
  bool IsOn() const override;
  void Click(bool wasOn) override;
};

class ObserveSettingUI : public PlayerFlagToggle {
 public:
  COMPONENT(ObserveSettingUI, PlayerFlagToggle)

 private:
  bool IsOn() const override;
  void Click(bool wasOn) override;
};

class ObserveAwardSettingUI : public PlayerFlagToggle {
 public:
  COMPONENT(ObserveAwardSettingUI, PlayerFlagToggle)

 private:
  bool IsOn() const override;
  void Click(bool wasOn) override;
};

REGISTER_COMPONENT(SettingPanel)
REGISTER_COMPONENT(SettingSlider)
REGISTER_COMPONENT(SettingToggle)
REGISTER_COMPONENT(MusicControl)
REGISTER_COMPONENT(SoundControl)
REGISTER_COMPONENT(SettingChoice)
REGISTER_COMPONENT(SettingViewControl)
REGISTER_COMPONENT(SettingJoystickControl)
REGISTER_COMPONENT(SettingSkillBtnControl)
REGISTER_COMPONENT(QualityControl)
REGISTER_COMPONENT(ColorControl)
REGISTER_COMPONENT(ShadowControl)
REGISTER_COMPONENT(FrameRateControl)
REGISTER_COMPONENT(ControlSettingPanel)
REGISTER_COMPONENT(AutoAimControl)
REGISTER_COMPONENT(PlayerFlagToggle)
REGISTER_COMPONENT(ChallengeSettingUI)
REGISTER_COMPONENT(TeamInviteSettingUI)
REGISTER_COMPONENT(ObserveSettingUI)
REGISTER_COMPONENT(ObserveAwardSettingUI)

void SettingPanel::Disabled() { KeyValueStore::Save(); }

void SettingSlider::Enabled() {
  Ptr slider = node->Get<Slider>();
  slider->OnValueChanged.RemoveAll(this);  // SetValue must not save the setting again.
  slider->SetValue(SettingManager::GetValue<float>(myKey));
  slider->OnValueChanged.Add(this, [this](float value) { SettingManager::SetValue(myKey, value); });
}

void SettingToggle::Enabled() {
  Ptr toggle = node->Get<Toggle>();
  // From the second time on the listener below hears this. It then writes what is stored already, which does nothing.
  // Adding it again only replaces it.
  toggle->SetOn(SettingManager::GetValue<bool>(myKey));
  toggle->OnValueChanged.Add(this, [this](bool on) { SettingManager::SetValue(myKey, on); });
}

void MusicControl::Created() {
  Apply(Text(SettingManager::MUSIC));
  SettingManager::OnSettingChanged.Add(this, &MusicControl::Apply);
}

void MusicControl::Apply(const Text& key) {
  if (key != SettingManager::MUSIC) return;
  Ptr source = node->Get<AudioSource>();
  source->SetEnabled(SettingManager::Music() > 0);
  source->volume = SettingManager::Music() * myVolume;
}

// ---- one of several

void SettingChoice::Enabled() {
  auto& chosen = node->Get<ToggleGroupDispatcher>()->myToggleChangedEvent;
  chosen.RemoveAll(this);  // What is shown now must not be saved as the player's choice.
  ShowSavedValue();
  chosen.Add(this, &SettingChoice::Choose);
}

void SettingChoice::ShowSavedValue() {
  node->Get<ToggleGroupDispatcher>()->SetCurrentSelect(
      myToggles[std::clamp(LoadValue(), 0, myToggles.Count() - 1)]->node);
}

void SettingChoice::Choose(Node* toggle) {
  for (int32_t value = 0; value < myToggles.Count(); ++value)
    if (myToggles[value]->node == toggle) return SaveValue(value);
}

void SettingViewControl::Enabled() {
  SettingChoice::Enabled();
  mySlider->OnValueChanged.RemoveAll(this);  // SetValue must not save the distance again.
  mySlider->SetValue((SettingManager::CameraDist() - myMinDist) / (myMaxDist - myMinDist));
  mySlider->OnValueChanged.Add(this, &SettingViewControl::SetDistance);
  myDist->text = Format("{0:F2}", SettingManager::CameraDist());
}

void SettingViewControl::SetDistance(float ratio) {
  SettingManager::SetCameraDist(std::lerp(myMinDist, myMaxDist, ratio));
  myDist->text = Format("{0:F2}", SettingManager::CameraDist());
}

int32_t SettingViewControl::LoadValue() const { return SettingManager::CameraMode(); }
void SettingViewControl::SaveValue(int32_t value) { SettingManager::SetCameraMode(value); }

int32_t SettingJoystickControl::LoadValue() const { return SettingManager::Joystick(); }
void SettingJoystickControl::SaveValue(int32_t value) { SettingManager::SetJoystick(value); }

void SettingSkillBtnControl::Created() {
  SettingManager::OnSettingChanged.Add(this, [this](const Text& key) {
    if (key == SettingManager::SKILLCONTROL) ShowSavedValue();  // the editor has saved a layout
  });
}

int32_t SettingSkillBtnControl::LoadValue() const { return SettingManager::SkillControl(); }
void SettingSkillBtnControl::SaveValue(int32_t value) { SettingManager::SetSkillControl(value); }

int32_t QualityControl::LoadValue() const { return static_cast<int32_t>(SettingManager::QualityLevel()); }
void QualityControl::SaveValue(int32_t value) {
  QualityAdjust::Instance()->SetQualityLevel(QualityLevelEnum(value));
  SettingManager::SetQualityLevel(QualityLevelEnum(value));
}

int32_t ColorControl::LoadValue() const { return static_cast<int32_t>(SettingManager::ColorLevel()); }
void ColorControl::SaveValue(int32_t value) {
  QualityAdjust::Instance()->SetColorLevel(ColorLevelEnum(value));
  SettingManager::SetColorLevel(ColorLevelEnum(value));
}

int32_t ShadowControl::LoadValue() const { return static_cast<int32_t>(SettingManager::ShadowLevel()); }
void ShadowControl::SaveValue(int32_t value) {
  QualityAdjust::Instance()->SetShadowLevel(ShadowLevelEnum(value));
  SettingManager::SetShadowLevel(ShadowLevelEnum(value));
}

int32_t FrameRateControl::LoadValue() const { return static_cast<int32_t>(SettingManager::FramerateLevel()); }
void FrameRateControl::SaveValue(int32_t value) {
  QualityAdjust::Instance()->SetFramerateLevel(FramerateLevelEnum(value));
  SettingManager::SetFramerateLevel(FramerateLevelEnum(value));
}

// ---- the options of a running match

void ControlSettingPanel::Started() {
  Ptr options = MySettingManager::Instance().get();
  auto bind = [&](Toggle& toggle, bool on, void (MySettingManager::*set)(bool)) {
    toggle.SetOn(on);
    toggle.OnValueChanged.Add(&*options, set);  // The toggle calls the options themselves, not this panel.
  };
  bind(*myAutoPickToggle, options->AutoPick(), &MySettingManager::SetAutoPick);
  bind(*myAutoSwitchToggle, options->AutoSwitch(), &MySettingManager::SetAutoSwitch);
  bind(*myThrowBtnToggle, options->ThrowBtnEnable(), &MySettingManager::SetThrowBtnEnable);
}

// ---- what the servers keep

void AutoAimControl::Enabled() {
  myToggle->OnValueChanged.RemoveAll(this);  // Only a tap is to be sent.
  myToggle->SetOn(Me().AutoAim);
  myToggle->OnValueChanged.Add(this, [](bool on) { OperSetAutoAim::DoOperation(on); });
}

void PlayerFlagToggle::Enabled() {
  myToggle->SetOn(IsOn());
  // This listener replaces the one from the last time.
  UGUIEventListener::Get(*myMask).onClick.Add(this, [this](Node&) { Click(myToggle->IsOn()); });
}

// After a success the toggle shows the player's new flag. After an error it stays as it is.
void PlayerFlagToggle::SendRequest(Request request, bool value) {
  request(value, {this, [this] { myToggle->SetOn(IsOn()); }},
          [](int32_t errCode) { MessageDialog::Popup(Format("Error:{0}", errCode)); });
}

// Some toggles allow what the player's flag refuses: who taps one that is on sets the flag.
bool ChallengeSettingUI::IsOn() const { return !Me().RefuseChallenge; }
void ChallengeSettingUI::Click(bool wasOn) { SendRequest(OperPlayerRefuseChallenge::DoOperation, wasOn); }

bool TeamInviteSettingUI::IsOn() const { return Me().BlockFansInvite; }
void TeamInviteSettingUI::Click(bool wasOn) { SendRequest(OperPlayerBlockFansInvite::DoOperation, !wasOn); }

bool ObserveSettingUI::IsOn() const { return !Me().RefuseObserve; }
void ObserveSettingUI::Click(bool wasOn) {
  auto refuse = [this](bool refused) { SendRequest(OperPlayerRefuseObserve::DoOperation, refused); };
  if (!wasOn) return refuse(false);
  Prompts::Ask({this, [=] { refuse(true); }}, "refuse_observe_confirm");
}

bool ObserveAwardSettingUI::IsOn() const { return !Me().ObserveAwardQuiet; }
void ObserveAwardSettingUI::Click(bool wasOn) { SendRequest(OperPlayerObserveAwardQuiet::DoOperation, wasOn); }
