#include "settings/screens/setting_controls.h"

#include "account/me.h"
#include "engine/audio.h"
#include "guilds/guild_requests.h"
#include "presentation/quality_adjust.h"
#include "settings/match_control_settings.h"
#include "settings/setting_manager.h"
#include "settings/setting_requests.h"
#include "social/relation_requests.h"
#include "spectating/observe_requests.h"
#include "ui/controls/toggles.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/dialogs/prompts.h"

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
  mySlider->OnValueChanged.RemoveAll(this);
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

int32_t QualityControl::LoadValue() const { return int32_t(SettingManager::QualityLevel()); }
void QualityControl::SaveValue(int32_t value) {
  QualityAdjust::Instance()->SetQualityLevel(QualityLevelEnum(value));
  SettingManager::SetQualityLevel(QualityLevelEnum(value));
}

int32_t ColorControl::LoadValue() const { return int32_t(SettingManager::ColorLevel()); }
void ColorControl::SaveValue(int32_t value) {
  QualityAdjust::Instance()->SetColorLevel(ColorLevelEnum(value));
  SettingManager::SetColorLevel(ColorLevelEnum(value));
}

int32_t ShadowControl::LoadValue() const { return int32_t(SettingManager::ShadowLevel()); }
void ShadowControl::SaveValue(int32_t value) {
  QualityAdjust::Instance()->SetShadowLevel(ShadowLevelEnum(value));
  SettingManager::SetShadowLevel(ShadowLevelEnum(value));
}

int32_t FrameRateControl::LoadValue() const { return int32_t(SettingManager::FramerateLevel()); }
void FrameRateControl::SaveValue(int32_t value) {
  QualityAdjust::Instance()->SetFramerateLevel(FramerateLevelEnum(value));
  SettingManager::SetFramerateLevel(FramerateLevelEnum(value));
}

// ---- the options of a running match

void ControlSettingPanel::Started() {
  Ptr options = MySettingManager::Instance().get();
  auto bind = [&](Toggle& toggle, bool on, void (MySettingManager::*set)(bool)) {
    toggle.SetOn(on);
    toggle.OnValueChanged.Add(&*options, set);
  };
  bind(*myAutoPickToggle, options->AutoPick(), &MySettingManager::SetAutoPick);
  bind(*myAutoSwitchToggle, options->AutoSwitch(), &MySettingManager::SetAutoSwitch);
  bind(*myThrowBtnToggle, options->ThrowBtnEnable(), &MySettingManager::SetThrowBtnEnable);
}

// ---- what the servers keep

void AutoAimControl::Started() {
  myToggle->SetOn(Me().AutoAim);
  myToggle->OnValueChanged.Add(this, [](bool on) { OperSetAutoAim::DoOperation(on); });
}

void PlayerFlagToggle::Started() {
  myToggle->SetOn(IsOn());
  UGUIEventListener::Get(*myMask).onClick.Add(this, [this](Node&) { Click(myToggle->IsOn()); });
}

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
