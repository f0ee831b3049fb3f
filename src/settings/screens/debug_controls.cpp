// For testers: numbers that are changed by a slider or by typing.

#include "battle/match/follow_camera.h"
#include "battle/objects/my_character.h"
#include "core/to_number.h"
#include "gm/debug_requests.h"

// Keeps a slider and a field in step. The field may hold a value beyond the slider's ends.
class NumberControl : public Component {
 public:
  COMPONENT(NumberControl, Component, mySlider)

 protected:
  void Bind(InputField& field, float value, float left, float right, bool whole);
  float myCurrent = 0;
  bool myIsChanged = false;  // by the tester, since Bind

 private:
  Weak<Slider> mySlider;
  bool myDoing = false;  // The slider is being set to what the field holds, or the other way round.
};

// The speed of the player's character. The server gets it when the control is hidden.
class SpeedControl : public NumberControl {
 public:
  void Enabled() override;
  void Disabled() override;
  COMPONENT(SpeedControl, NumberControl, mySpeedText, myMaxSpeed, myMinSpeed)

 private:
  Weak<InputField> mySpeedText;
  int32_t myMaxSpeed = 0, myMinSpeed = 0;
};

// Shows the camera's distance. A change stays in this control, and moves no camera.
class ViewDepthControl : public NumberControl {
 public:
  void Started() override;
  COMPONENT(ViewDepthControl, NumberControl, myValue, myMaxDepth, myMinDepth)

 private:
  void Init();
  Weak<InputField> myValue;
  // At the slider's right and left end. The slider brings the camera nearer, so the "maximum" is the smaller distance.
  float myMaxDepth = 1, myMinDepth = 10;
};

REGISTER_COMPONENT(NumberControl)
REGISTER_COMPONENT(SpeedControl)
REGISTER_COMPONENT(ViewDepthControl)

// Begins with `value`. `left` and `right` are the values at the slider's two ends. `whole`: only whole numbers count.
void NumberControl::Bind(InputField& field, float value, float left, float right, bool whole) {
  // Slider and field set each other. This keeps the one that is set from setting the other again.
  auto withoutEcho = [this](auto step) {
    if (myDoing) return;
    myDoing = true;
    step();
    myDoing = false;
  };
  auto toSlider = [=, this] { mySlider->SetValue((myCurrent - left) / (right - left)); };
  auto toField = [=, this, &field] { field.SetText(Format(whole ? "{0:F0}" : "{0:F3}", myCurrent)); };
  myCurrent = value;
  myIsChanged = false;
  withoutEcho(toSlider);
  withoutEcho(toField);
  // The page binds anew each time it is shown. These listeners replace those of the last time.
  mySlider->OnValueChanged.Add(this, [=, this](float ratio) {
    withoutEcho([&] {
      myIsChanged = true;
      myCurrent = std::lerp(left, right, ratio);
      if (whole) myCurrent = std::trunc(myCurrent);
      toField();
    });
  });
  field.OnValueChanged.Add(this, [=, this](const Text& text) {
    auto typed = ToNumber<float>(text);
    // The value may become an int32_t later, so it must fit into one. ToNumber also reads "nan", which isn't below 1e9.
    if (!typed || !(std::abs(*typed) < 1e9f) || (whole && *typed != std::trunc(*typed))) return;
    withoutEcho([&] {
      myIsChanged = true;
      myCurrent = *typed;
      toSlider();
    });
  });
}

// The hero may be another one than last time, or slower with what he holds.
void SpeedControl::Enabled() {
  if (auto hero = MeManager::MainCharacterEntity())
    Bind(*mySpeedText, hero->GetProp(PropType::Speed), myMinSpeed, myMaxSpeed, /*whole=*/true);
}

// The speed is sent when the tester leaves the page, and not with each move of the slider. The client needs it as well,
// for its own prediction. An unchanged speed isn't sent: if something slowed the hero when the page opened, he would
// stay slow for good.
void SpeedControl::Disabled() {
  bool isChanged = std::exchange(myIsChanged, false);
  auto hero = MeManager::MainCharacterEntity();
  if (!isChanged || !hero || !MeManager::MainCharacter()) return;
  OperAddSpeed::DoOperation(static_cast<int32_t>(myCurrent));
  OperAddSpeed::Apply(*hero, static_cast<int32_t>(myCurrent));
}

// Until the camera has its settings, there is no value to show.
void ViewDepthControl::Started() {
  auto camera = FollowCameraController::Instance();
  if (camera->myComplete)
    Init();
  else
    camera->OnSettingUpdate.Add(this, &ViewDepthControl::Init);
}

void ViewDepthControl::Init() {
  Bind(*myValue, FollowCameraController::Instance()->CurrentSetting().dist, myMinDepth, myMaxDepth, /*whole=*/false);
}
