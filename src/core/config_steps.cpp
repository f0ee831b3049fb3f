#include "core/config_steps.h"

#include <map>
#include <utility>

#include "core/error.h"
#include "core/log.h"

// The managers in the order in which they load. Most stand in upper layers, which fill their steps here by CONFIG_STEP.
static constexpr std::string_view kOrder =
    "Formula TimeManager LanguageManager VersionManager PlayerRankManager PlayerLevelManager EntityLimitManager "
    "GameEntityManager GameManager NumericalManager StateMutexManager AnimationManager TextManager PlayerIconManager "
    "HiddenDebugMenu AccessoryMutexManager IndicateInfoManager TimeLimitManager CollectionPackageManager "
    "CollectionManager CompleteActionManager GridTerrainManager IllegalWordManager NicknameManager ChatChannelManager "
    "FunctionLimitManager FunctionOpenManager EntityUnlockManager GuideManager BottomDialogManager ChestManager "
    "RewardRuleManager RewardConfigManager SeasonManager DailyProductManager GiftManager ShopManager DrawingManager "
    "AdManager AffectPropItemManager SelectableItemManager UsableItemManager CelebrationManager YearMonsterManager "
    "SnowBallManager GameListManager DecorationManager RandomRewardManager HeroLevelManager HeroSkillLevelManager "
    "TaskManager ViewPropCfgManager ViewPropsManager WeaponKitManager WeaponSkinManager BattleRewardManager "
    "WeaponKitComposeManager EssencesPoolManager ControlPropManager PromotionGiftManager AccusationManager "
    "DependenceConfig BossManager RollRewardConfigManager GameEntryManager GameEntryManager2 GameGroupManager "
    "CollectionLimitManager CouponManager EmotionInfoManager UIModelPostfixManger GameRobotManager CompetitionManager "
    "CompetitionStateManager ";

// The steps that sources have filled, by the name of the manager. That happens before main.
static auto& Steps() {
  static std::map<std::string_view, void (*)()> steps;
  return steps;
}

bool ConfigSteps::Fill(std::string_view manager, void (*init)()) { return Steps().emplace(manager, init).second; }

void ConfigSteps::Run() {
  auto steps = std::exchange(Steps(), {});
  if (steps.empty()) return;
  for (auto order = kOrder; !order.empty();) {
    auto manager = order.substr(0, order.find(' '));
    order.remove_prefix(manager.size() + 1);
    auto step = steps.extract(manager);
    try {
      if (!step) throw AccessError("no source has this step");
      step.mapped()();
    } catch (const std::exception& error) {
      LogUtils::Error("{}: {}", manager, error.what());
    }
  }
  for (auto& [manager, init] : steps) LogUtils::Error("{}: not in the order of the steps", manager);
}
