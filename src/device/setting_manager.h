#pragma once
// The player's settings on this device. Each call reads the stored value, so nobody holds an old one:
//
//   SettingManager::SetSound(0.5f);
//   SettingManager::OnSettingChanged.Add(this, [this](const Text& key) {
//     if (key == SettingManager::SOUND) SetVolume(SettingManager::Sound());
//   });

#include <variant>

#include "core/enum_names.h"
#include "core/event.h"
#include "core/key_value_store.h"
#include "core/vector.h"

ENUM(QualityLevelEnum, Low, Mid, High, Highest)
ENUM(ColorLevelEnum, Normal, YanLi)
ENUM(ShadowLevelEnum, Low, Mid, High)
ENUM(FramerateLevelEnum, Low, Mid, High)

CONSTANTS(JoystickType, FIXED, DYNAMIC, LOCKED)
CONSTANTS(SkillControlType, DEFAULT, CUSTOM)
CONSTANTS(CameraMode, VERTICAL, HORIZON, OBLIQUE)

// Where the player has put the buttons of the skills.
struct SkillControlCustom {
  Vector3 Position;  // in units of the canvas
  float Scale = 0;
  DESCRIBE(SkillControlCustom, Position, Scale)
};

struct SettingManager {
  static constexpr std::string_view SOUND = "sound", MUSIC = "music", LANGUAGE = "language", JOYSTICK = "joystick",
                                    SKILLCONTROL = "skillcontrol", SKILLCONTROLCUSTOM = "skillcontrolcustom",
                                    CAMERA_MODE = "cameramode", CAMERA_DIST = "cameradist",
                                    QUALITY_LEVEL = "quality_level", COLOR_LEVEL = "color_level",
                                    SHADOW_LEVEL = "shadow_level", FRAMERATE_LEVEL = "framerate_level";

  static inline Event<const Text&> OnSettingChanged;  // the key of the setting
  static inline Event<> OnQualityChanged, OnColorLevelChanged, OnShadowLevelChanged;
  static inline bool IsDebug = false;  // set on the launch screen, for this run

  static float Sound() { return GetValue<float>(SOUND); }  // 0 to 1, as Music
  static void SetSound(float value);
  static float Music() { return GetValue<float>(MUSIC); }
  static void SetMusic(float value);
  static Text Language() { return GetValue<Text>(LANGUAGE); }
  static void SetLanguage(const Text& value);
  static int32_t Joystick() { return GetValue<int32_t>(JOYSTICK); }  // a JoystickType
  static void SetJoystick(int32_t value);
  static int32_t SkillControl() { return GetValue<int32_t>(SKILLCONTROL); }  // a SkillControlType
  static void SetSkillControl(int32_t value);
  static ::SkillControlCustom SkillControlCustom();
  static void SetSkillControlCustom(const ::SkillControlCustom& layout);
  static int32_t CameraMode() { return GetValue<int32_t>(CAMERA_MODE); }  // a ::CameraMode
  static void SetCameraMode(int32_t value);
  static float CameraDist() { return GetValue<float>(CAMERA_DIST); }
  static void SetCameraDist(float value);

  // These four raise their events also when the level stays the same.
  static QualityLevelEnum QualityLevel() { return GetValueEnum<QualityLevelEnum>(QUALITY_LEVEL); }
  static void SetQualityLevel(QualityLevelEnum level);
  static ColorLevelEnum ColorLevel() { return GetValueEnum<ColorLevelEnum>(COLOR_LEVEL); }
  static void SetColorLevel(ColorLevelEnum level);
  static ShadowLevelEnum ShadowLevel() { return GetValueEnum<ShadowLevelEnum>(SHADOW_LEVEL); }
  static void SetShadowLevel(ShadowLevelEnum level);
  static FramerateLevelEnum FramerateLevel() { return GetValueEnum<FramerateLevelEnum>(FRAMERATE_LEVEL); }
  static void SetFramerateLevel(FramerateLevelEnum level);

  // T is float, int32_t, Text or bool.
  template <class T>
  static T GetValue(std::string_view key) {
    if (!KeyValueStore::Has(key)) return GetDefaultValue<T>(key);
    if constexpr (std::is_same_v<T, float>)
      return KeyValueStore::GetFloat(key);
    else if constexpr (std::is_same_v<T, Text>)
      return KeyValueStore::GetText(key);
    else if constexpr (std::is_same_v<T, bool>)
      return KeyValueStore::GetInt(key) == 1;
    else
      return KeyValueStore::GetInt(key);
  }
  // Writes and tells only what differs from the present value, be that stored or the default.
  template <class T>
  static void SetValue(std::string_view key, const T& value) {
    if (GetValue<T>(key) == value) return;
    if constexpr (std::is_same_v<T, float>)
      KeyValueStore::SetFloat(key, value);
    else if constexpr (std::is_same_v<T, Text>)
      KeyValueStore::SetText(key, value);
    else
      KeyValueStore::SetInt(key, value);
    OnSettingChanged(Text(key));
  }
  // Kept by the member's name; one that isn't known reads as the default.
  template <class E>
  static E GetValueEnum(std::string_view key) {
    auto value = ValueOf<E>(KeyValueStore::GetText(key));
    return value ? *value : GetDefaultValue<E>(key);
  }
  static void SetValueEnum(std::string_view key, std::string_view name);

  // The zero value for a key that isn't known; throws when the key's values are of another type.
  template <class T>
  static T GetDefaultValue(std::string_view key) {
    auto value = DefaultOf(key);
    return value.index() == 0 ? T() : std::get<T>(value);
  }
  static Text GetCurrentLange() { return "zh_CN"; }

 private:
  using Default = std::variant<std::monostate, float, int32_t, Text, bool, QualityLevelEnum, ColorLevelEnum,
                               ShadowLevelEnum, FramerateLevelEnum>;
  static Default DefaultOf(std::string_view key);
};
