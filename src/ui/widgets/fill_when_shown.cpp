/*
 * Each component does its work in Started. The two loaders pair their lists by index and count
 * only one of them, so the other must be at least as long: three prefabs need three slots.
 */
#include "ui/widgets/fill_when_shown.h"

#include "core/key_value_store.h"
#include "core/language_manager.h"
#include "core/random_utils.h"
#include "startup/art_cache.h"
#include "ui/ui_utils.h"

REGISTER_COMPONENT(LoadPrefabAsync)
REGISTER_COMPONENT(LoadRawImageAsync)
REGISTER_COMPONENT(RandomRawImage)
REGISTER_COMPONENT(RandomTip)

void LoadPrefabAsync::Started() {
  for (size_t i = 0; i < myPrefabs.size(); ++i) UIUtils::InstantiateAsync(myPrefabs[i], *mySlots[i]);
}

void LoadRawImageAsync::Started() {
  for (size_t i = 0; i < myImages.size(); ++i) UIUtils::SetRawImageAsync(*myImages[i], myTextures[i]);
}

void RandomRawImage::Started() {
  auto index = static_cast<size_t>(RandomUtils::Below(myImageNames.Count()));
  myImage->texture = ResourceManager::LoadTexture(myImageNames[index]);
}

// In spite of its name it shows all tips in turn. The device stores which one was the last.
void RandomTip::Started() {
  constexpr auto kLast = "last_splash_tip_index";
  // Shared by all components of this type and gathered once; while no key matches, each start
  // searches again.
  static std::vector<Text> allKeys;
  if (allKeys.empty())
    for (auto& [key, row] : LanguageManager::Dict)
      if (key.starts_with("splash_tip_")) allKeys.push_back(key);
  if (allKeys.empty()) return;
  // With nothing stored, -1 + 1 gives the first tip. Of 5 tips, a stored 4 gives 5, which wraps to
  // 0.
  auto next = static_cast<size_t>(KeyValueStore::GetInt(kLast, -1)) + 1;
  if (next >= allKeys.size()) next = 0;
  KeyValueStore::SetInt(kLast, static_cast<int32_t>(next));
  KeyValueStore::Save();
  myText->text = LanguageManager::GetText(allKeys[next]);
}
