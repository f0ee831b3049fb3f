/*
 * Checks that settings are stored, announced and read back, and what is used instead when nothing
 * usable is stored. The fixture opens the store and collects both events in one string, so that
 * their order shows too. Tests then go through SettingManager, or put raw text into KeyValueStore
 * beneath it to see how reading copes.
 */
#include "device/setting_manager.h"

#include <gtest/gtest.h>

#include "device/cpu_level_manager.h"
#include "support/content.h"
#include "support/core.h"

namespace {

struct Settings : testing::Test {
  ProjectContent content;
  std::string told;
  Settings() {
    KeyValueStore::Open({});
    SettingManager::OnSettingChanged.Add(this, [this](const Text& key) { told += key + " "; });
    SettingManager::OnQualityChanged.Add(this, [this] { told += "quality! "; });
  }
  ~Settings() override {
    // Both events are static and their listeners capture this, so they must be removed before the
    // fixture is gone.
    SettingManager::OnSettingChanged.RemoveAll(this);
    SettingManager::OnQualityChanged.RemoveAll(this);
  }
};

TEST_F(Settings, OnlyRealChangesAreStoredAndTold) {
  // 0.75 is already the value in force, so this is no change.
  SettingManager::SetSound(0.75f);
  EXPECT_FALSE(KeyValueStore::Has("sound"));
  SettingManager::SetSound(0);
  SettingManager::SetSound(0);
  EXPECT_EQ(SettingManager::Sound(), 0);
  EXPECT_EQ(SettingManager::Music(), 0.75f);
  EXPECT_EQ(told, "sound ");
}

TEST_F(Settings, LevelsAreAlwaysTold) {
  SettingManager::SetQualityLevel(QualityLevelEnum::Highest);
  // Unlike a volume, a level is told again even when it stays the same.
  SettingManager::SetQualityLevel(QualityLevelEnum::Highest);
  EXPECT_EQ(told, "quality_level quality! quality_level quality! ");
  EXPECT_EQ(KeyValueStore::GetText("quality_level"), "Highest");
}

TEST_F(Settings, ALevelThatIsntKnownIsTheDevices) {
  auto untouched = SettingManager::ShadowLevel();
  // None of these is accepted as a shadow level, so reading falls back to the one found before
  // anything was stored.
  for (auto* stored : {"mid", "", "Highest"}) {
    KeyValueStore::SetText("shadow_level", stored);
    EXPECT_EQ(SettingManager::ShadowLevel(), untouched) << stored;
  }
  for (auto level : {ShadowLevelEnum::Low, ShadowLevelEnum::High}) {
    KeyValueStore::SetText("shadow_level", NameOf(level));
    EXPECT_EQ(SettingManager::ShadowLevel(), level);
  }
}

TEST_F(Settings, ALayoutOfTheButtonsIsKept) {
  EXPECT_EQ(SettingManager::SkillControlCustom().Scale, 1);
  SettingManager::SetSkillControlCustom({{12.5f, -3, 0}, 1.25f});
  EXPECT_EQ(SettingManager::SkillControlCustom().Position, Vector3(12.5f, -3, 0));
  EXPECT_EQ(SettingManager::SkillControlCustom().Scale, 1.25f);
  // Broken JSON counts as no layout.
  KeyValueStore::SetText("skillcontrolcustom", "{]");
  EXPECT_EQ(SettingManager::SkillControlCustom().Scale, 1);
}

TEST_F(Settings, AProcessorsLevelIsFoundInItsName) {
  // Capitals don't matter to the match, and a name without a known part gives UnKnow.
  for (auto [name, level] : {std::pair("Qualcomm Snapdragon 865", CPULevel::High),
                             {"SNAPDRAGON 450", CPULevel::Low},
                             {"Abacus", CPULevel::UnKnow},
                             {"", CPULevel::UnKnow}})
    EXPECT_EQ(CPULevelManager::LevelOf(name), level) << name;
}

}  // namespace
