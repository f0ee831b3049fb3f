#pragma once
// The configuration tables load once a run, in one fixed order, since some managers derive their data from
// others. A manager fills its own step in its source file:
//
//   CONFIG_STEP(BossManager)  // calls BossManager::Init() at its place in the list below
//
// What a step throws is logged and the next ones still run. Steps that nobody has filled are passed over.

#include "core/describe.h"

ENUM(ConfigStep, Formula, TimeManager, LanguageManager, VersionManager, PlayerRankManager, PlayerLevelManager,
     EntityLimitManager, GameEntityManager, GameManager, NumericalManager, StateMutexManager, AnimationManager,
     TextManager, PlayerIconManager, HiddenDebugMenu, AccessoryMutexManager, IndicateInfoManager, TimeLimitManager,
     CollectionPackageManager, CollectionManager, CompleteActionManager, GridTerrainManager, IllegalWordManager,
     NicknameManager, ChatChannelManager, FunctionLimitManager, FunctionOpenManager, EntityUnlockManager, GuideManager,
     BottomDialogManager, ChestManager, RewardRuleManager, RewardConfigManager, SeasonManager, DailyProductManager,
     GiftManager, ShopManager, DrawingManager, AdManager, AffectPropItemManager, SelectableItemManager,
     UsableItemManager, CelebrationManager, YearMonsterManager, SnowBallManager, GameListManager, DecorationManager,
     RandomRewardManager, HeroLevelManager, HeroSkillLevelManager, TaskManager, ViewPropCfgManager, ViewPropsManager,
     WeaponKitManager, WeaponSkinManager, BattleRewardManager, WeaponKitComposeManager, EssencesPoolManager,
     ControlPropManager, PromotionGiftManager, AccusationManager, DependenceConfig, BossManager,
     RollRewardConfigManager, GameEntryManager, GameEntryManager2, GameGroupManager, CollectionLimitManager,
     CouponManager, EmotionInfoManager, UIModelPostfixManger, GameRobotManager, CompetitionManager,
     CompetitionStateManager, Count)

struct ConfigSteps {
  static bool Fill(ConfigStep step, void (*init)());
  static void Run();
};

#define CONFIG_STEP(Manager) \
  [[maybe_unused]] static const bool sStep##Manager = ConfigSteps::Fill(ConfigStep::Manager, [] { Manager::Init(); });
