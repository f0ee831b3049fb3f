/*
 * Reads a list of icon names from a config file and hands out random ones; Init has to run first,
 * since Names starts out empty.
 */
#include "core/config_steps.h"
#include "core/containers.h"
#include "core/random_utils.h"
#include "core/resouce_utils.h"

// The icons that come with the client.
struct PlayerIconManager {
  static void Init();
  static Text GetRandomIcon();

  static inline List<Text> Names;
};

CONFIG_STEP(PlayerIconManager)

void PlayerIconManager::Init() { Names = ResouceUtils::LoadLines("AssetBundles/Config/player_icon.txt"); }
Text PlayerIconManager::GetRandomIcon() { return Names[RandomUtils::Range(0, Names.Count())]; }
