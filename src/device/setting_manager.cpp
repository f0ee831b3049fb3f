#include "device/setting_manager.h"

#include "core/json_utils.h"
#include "device/cpu_level_manager.h"

namespace {

// Low, Mid and High stand in the same order everywhere.
template <class E>
E ByDevice() {
  auto level = CPULevelManager::GetCPULevel();
  return level == CPULevel::UnKnow ? E::Mid : static_cast<E>(level);
}

constexpr SkillControlCustom kPlainLayout{{}, 1};

}  // namespace

void SettingManager::SetSound(float value) { SetValue(SOUND, value); }
void SettingManager::SetMusic(float value) { SetValue(MUSIC, value); }
void SettingManager::SetLanguage(const Text& value) { SetValue(LANGUAGE, value); }
void SettingManager::SetJoystick(int32_t value) { SetValue(JOYSTICK, value); }
void SettingManager::SetSkillControl(int32_t value) { SetValue(SKILLCONTROL, value); }
void SettingManager::SetCameraMode(int32_t value) { SetValue(CAMERA_MODE, value); }
void SettingManager::SetCameraDist(float value) { SetValue(CAMERA_DIST, value); }
void SettingManager::SetQualityLevel(QualityLevelEnum level) {
  SetValueEnum(QUALITY_LEVEL, NameOf(level));
  OnQualityChanged();
}
void SettingManager::SetColorLevel(ColorLevelEnum level) {
  SetValueEnum(COLOR_LEVEL, NameOf(level));
  OnColorLevelChanged();
}
void SettingManager::SetShadowLevel(ShadowLevelEnum level) {
  SetValueEnum(SHADOW_LEVEL, NameOf(level));
  OnShadowLevelChanged();
}
void SettingManager::SetFramerateLevel(FramerateLevelEnum level) { SetValueEnum(FRAMERATE_LEVEL, NameOf(level)); }

// What a setting is until the player changes it.
SettingManager::Default SettingManager::DefaultOf(std::string_view key) {
  if (key == SOUND || key == MUSIC) return 0.75f;
  if (key == LANGUAGE) return GetCurrentLange();
  if (key == JOYSTICK) return int32_t{JoystickType::FIXED};
  if (key == SKILLCONTROL) return int32_t{SkillControlType::DEFAULT};
  if (key == SKILLCONTROLCUSTOM) return JsonUtils::ToJson(kPlainLayout);
  if (key == CAMERA_MODE) return int32_t{::CameraMode::HORIZON};
  if (key == CAMERA_DIST) return 12.f;  // metres
  if (key == QUALITY_LEVEL) return ByDevice<QualityLevelEnum>();
  if (key == COLOR_LEVEL) return ColorLevelEnum::Normal;
  if (key == SHADOW_LEVEL) return ByDevice<ShadowLevelEnum>();
  if (key == FRAMERATE_LEVEL) return ByDevice<FramerateLevelEnum>();
  return {};  // All others are switches that are off.
}

void SettingManager::SetValueEnum(std::string_view key, std::string_view name) {
  KeyValueStore::SetText(key, name);
  OnSettingChanged(Text(key));
}

SkillControlCustom SettingManager::SkillControlCustom() {
  ::SkillControlCustom layout = kPlainLayout;
  // If the saved text can't be read, the plain layout stays.
  Guard([&] { layout = JsonUtils::FromJson<::SkillControlCustom>(GetValue<Text>(SKILLCONTROLCUSTOM)); });
  return layout.Scale > 0 ? layout : kPlainLayout;
}

void SettingManager::SetSkillControlCustom(const ::SkillControlCustom& layout) {
  SetValue(SKILLCONTROLCUSTOM, JsonUtils::ToJson(layout));
}
