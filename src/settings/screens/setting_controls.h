#pragma once
// The controls of the settings screens. Each shows its setting when it appears, and writes it as soon as the player
// changes it.

#include "engine/component.h"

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
  Weak<Node> myCameraToggle;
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

// ---- These stand on the node of a sound, and keep its volume at what the player has set.

class MusicControl : public Component {
 public:
  void Created() override;
  COMPONENT(MusicControl, Component, myVolume)

 private:
  void Apply(const Text& key);
  float myVolume = 1;  // the sound's own volume, which the setting multiplies
};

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
  void Started() override;
  COMPONENT(AutoAimControl, Component, myToggle)

 private:
  Weak<Toggle> myToggle;
};

// A toggle that moves only once the server has agreed. Until then a mask over it takes the taps.
class PlayerFlagToggle : public Component {
 public:
  void Started() override;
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
