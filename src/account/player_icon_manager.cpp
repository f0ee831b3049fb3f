#include "account/player_icon_manager.h"

#include "core/config_steps.h"
#include "core/random_utils.h"
#include "core/resouce_utils.h"

CONFIG_STEP(PlayerIconManager)

void PlayerIconManager::Init() { Names = ResouceUtils::LoadLines("AssetBundles/Config/player_icon.txt"); }
Text PlayerIconManager::GetRandomIcon() { return Names[RandomUtils::Range(0, Names.Count())]; }
