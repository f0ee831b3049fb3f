// The order in which the managers load their configuration tables (core/config_steps.h). A manager whose Init asks
// another one for its data stands behind it.

#include "core/config_order.h"

// Sets the load order once, while static objects are initialized before main, by running a lambda
// whose result merely initializes a constant. The order is a single string of names separated by
// spaces, and names such as TextManager and CollectionManager are the ones their own files pass to
// CONFIG_STEP.
[[maybe_unused]] static const bool sHasOrder = [] {
  // The literals join into one string, so each needs its trailing space: without it,
  // PlayerLevelManager and EntityLimitManager would merge into one name. TimeLimitManager must
  // stay ahead of CollectionManager, whose Init cuts its periods at
  // TimeLimitManager::Boundaries().
  ConfigOrder::managers =
      "Formula TimeManager LanguageManager VersionManager PlayerRankManager PlayerLevelManager "
      "EntityLimitManager GameEntityManager GameManager NumericalManager StateMutexManager AnimationManager "
      "TextManager PlayerIconManager HiddenDebugMenu AccessoryMutexManager IndicateInfoManager TimeLimitManager "
      "CollectionPackageManager CollectionManager CompleteActionManager GridTerrainManager IllegalWordManager "
      "NicknameManager ChatChannelManager FunctionLimitManager FunctionOpenManager EntityUnlockManager GuideManager "
      "BottomDialogManager ChestManager RewardRuleManager RewardConfigManager SeasonManager DailyProductManager "
      "GiftManager ShopManager DrawingManager AdManager AffectPropItemManager SelectableItemManager "
      "UsableItemManager CelebrationManager YearMonsterManager SnowBallManager GameListManager DecorationManager "
      "RandomRewardManager HeroLevelManager HeroSkillLevelManager TaskManager ViewPropCfgManager ViewPropsManager "
      "WeaponKitManager WeaponSkinManager BattleRewardManager WeaponKitComposeManager EssencesPoolManager "
      "ControlPropManager PromotionGiftManager AccusationManager DependenceConfig BossManager "
      "RollRewardConfigManager GameEntryManager GameEntryManager2 GameGroupManager CollectionLimitManager "
      "CouponManager EmotionInfoManager UIModelPostfixManger GameRobotManager CompetitionManager "
      "CompetitionStateManager ";
  return true;
}();
