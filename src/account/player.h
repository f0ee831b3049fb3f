#pragma once
// The player's own record, which outlasts matches.

#include "account/records.h"
#include "protocol/bases.h"
#include "protocol/enums.h"
#include "shop/records.h"

struct ImageInfo;
struct PlayerWeaponData;
struct TaskData;

ENUM(CollectionType, Character, Emotion, ExtraAnimation, Spray, WinAction, LoseAction, MVPAction, CharacterSkin,
     PlayerIcon, Voice, WeaponKit)

struct Player : MySerializable {
  int32_t Id = 0;
  Text Channel, Name = "";
  GenderType Gender{};
  bool BlockFansChat = false, BlockFansInvite = false;
  Text Icon = "PlayerIcon/pi0";
  int32_t CharacterClassId = 100;
  bool IsGM = false, IsRobot = false, IsBan = false;
  int32_t TestIndex = 0, Level = 1, Rank = 1, MaxRank = 1;
  Set<int32_t> RankRewardSet = Empty;
  int32_t Season = 0, Week = 0;
  Map<int32_t, int32_t> ExchangeCountDict = Empty;
  Map<PlayerItemType, int32_t> ItemDict = Empty;
  int64_t EssencesPoolUpdateTime = 0;
  float EssencesPoolUpdateValue = 0;
  Map<int32_t, int64_t> DrawingTimeDict = Empty;
  Map<int32_t, int32_t> CompleteDrawingDict = Empty;
  int64_t KeyPoolUpdateTime = 0;
  float KeyPoolUpdateValue = 0;
  int32_t KeyPoolBuyTimes = 0;
  int64_t KeyPoolLastBuyTime = 0;
  int32_t FollowersCount = 0, FansCount = 0, BothFollowCount = 0;
  List<int32_t> RecentlyPlayerList = Empty;
  int32_t LikedCount = 0;
  Set<int32_t> ActivePlayerIconIds = Empty;
  Map<int32_t, int32_t> SelectedCharacterSkinId = Empty;
  Text SprayFileName = "";
  int32_t WinActionId = 6000, LoseActionId = 5000, MVPActionId = 7000;
  Map<Text, Ref<ImageInfo>> ImageURLDict = Empty;  // uploaded and bought images by file name
  int32_t DataEndCount = 0, DailyDataEndCount = 0;
  int64_t DailyDataRecordTime = 0;
  Map<int32_t, int32_t> WeaponExpDict = Empty, WeaponExpLevelDict = Empty;
  Map<Text, Map<int32_t, List<int32_t>>> DailyProduct = Empty;
  int64_t DailyProductRefreshTime = 0;
  Map<Text, Set<int32_t>> DailyProductSellState = Empty;
  Map<Text, int32_t> DailyProductManualRefreshCount = Empty;
  Map<Text, int64_t> DailyProductLastManualRefreshTime = Empty;
  bool HasPay = false, HasShareGame = false;
  Map<AdPlacement, Ref<AdRewardItem>> AdRewardDict = Empty;
  int64_t DailyPromotionLastBuyTime = 0;
  Decimal PayAmount;
  int32_t SeasonMaxScore = 0, SeasonMaxRank = 1;
  Map<int32_t, Ref<PlayerGameData>> DataGameRecord = Empty;
  Set<int32_t> SeasonRankRewardSet = Empty, CompletedQuestionnaires = Empty;
  Map<int32_t, int32_t> FirstRankRewardSeasons = Empty;
  Map<Text, Text> TmpInfo = Empty;
  Set<int32_t> DecorationsInUse = Empty;
  Map<Text, bool> ShareDict = Empty;
  Map<int32_t, Text> TaskExtraInfo = Empty;
  Map<int32_t, Ref<MySerializable>> ReservedFields;
  float TotalConnectTime = 0;
  int64_t LastConnectTime = 0;
  ChildProtectLevel CPLevel{};
  Map<int32_t, int32_t> HeroExpDict = Empty, SkillLevelDict = Empty;
  Set<int32_t> ActiveComposeFormulaSet = Empty;
  int32_t EssencesPoolSpdLevel = 1, EssencesPoolMaxLevel = 1, SprayBlockTimes = 0;
  int64_t NextUploadSprayTime = 0;
  bool HasBattlePass = false;
  Set<int32_t> BattleRewardSet = Empty;
  DateTime LastDailyBattleTaskRefreshTime = DateTime::Of(2019, 1, 1);
  DateTime LastDailyBattleTaskReplaceTime = DateTime::Of(2019, 1, 1);
  int32_t BattleTaskReplaceTimesToday = 0;
  List<Ref<TaskData>> Tasks = Empty;
  Ref<PromotionGiftNormalData> PromotionGiftNormal = New<PromotionGiftNormalData>();
  Ref<PromotionGiftDailyData> PromotionGiftDaily = New<PromotionGiftDailyData>();
  Ref<PromotionGiftNewHeroData> PromotionGiftNewHero = New<PromotionGiftNewHeroData>();
  Ref<PromotionGiftOnceData> PromotionGiftOnce = New<PromotionGiftOnceData>();
  int32_t ComposeKitLuckyValue = 0;
  bool UnlockBlackMarket = false;
  Set<int32_t> WeaponKitBook = Empty, CollectionLockSet = Empty;
  Map<int32_t, Set<int32_t>> WearedKitLockDict = Empty;
  Map<int32_t, int64_t> TitleTime = Empty;
  int32_t Title = 0;
  int64_t CreditScoreUnbanTime = 0;
  int32_t GuildId = 0;
  Map<int32_t, int64_t> LikedPlayers = Empty;
  bool Simulator = false;
  Set<int32_t> ActiveBossSet = Empty;
  List<Text> BuySprayHistory = Empty;
  bool RefuseChallenge = false, RefuseObserve = false;
  int64_t LastLongReturnTime = 0;
  bool IsLastLongReturning = false;
  Map<Text, Text> NewTmpInfo = Empty;
  bool ObserveAwardQuiet = false;
  Ref<PromotionGiftLimitTimeData> PromotionGiftLimitTime = New<PromotionGiftLimitTimeData>();
  Text Media;
  Set<int32_t> GuildInviteList = Empty;
  Map<int32_t, List<int32_t>> WeaponKits = Empty;
  int32_t CollectionIndex = 0;
  Map<int32_t, Ref<PlayerCollectionData>> CollectionDict = Empty;
  Map<CollectionType, Map<int32_t, List<int32_t>>> TypedCollectionDict = Empty;
  bool IsGuest = false;
  Map<int32_t, Ref<PlayerCharacterData>> DataCharacterRecord = Empty;
  Map<int32_t, Ref<PlayerWeaponData>> DataWeaponRecord = Empty;
  Map<int32_t, Map<Text, int32_t>> RewardAtTimes = Empty, RewardTimes = Empty;
  Map<int32_t, Ref<MonthlyRewardInfo>> MonthlyRewardInfos = Empty;
  bool AutoAim = true;
  List<int32_t> CommonEmotions;
  int64_t SprayIncomeCheckPoint = 0;
  Map<int32_t, int32_t> WeaponSkins = Empty;
  float TotalConnectTimeHistory = 0;
  int64_t GuestRefreshTime = 0;
  Ref<PlayerCompetitionData> CompetitionData = New<PlayerCompetitionData>();
  RECORD(Player, MySerializable, Id, Channel, Name, Gender, BlockFansChat, BlockFansInvite, Icon, CharacterClassId,
         IsGM, IsRobot, IsBan, TestIndex, Level, Rank, MaxRank, RankRewardSet, Season, Week, ExchangeCountDict,
         ItemDict, EssencesPoolUpdateTime, EssencesPoolUpdateValue, DrawingTimeDict, CompleteDrawingDict,
         KeyPoolUpdateTime, KeyPoolUpdateValue, KeyPoolBuyTimes, KeyPoolLastBuyTime, FollowersCount, FansCount,
         BothFollowCount, RecentlyPlayerList, LikedCount, ActivePlayerIconIds, SelectedCharacterSkinId, SprayFileName,
         WinActionId, LoseActionId, MVPActionId, ImageURLDict, DataEndCount, DailyDataEndCount, DailyDataRecordTime,
         WeaponExpDict, WeaponExpLevelDict, DailyProduct, DailyProductRefreshTime, DailyProductSellState,
         DailyProductManualRefreshCount, DailyProductLastManualRefreshTime, HasPay, HasShareGame, AdRewardDict,
         DailyPromotionLastBuyTime, PayAmount, SeasonMaxScore, SeasonMaxRank, DataGameRecord, SeasonRankRewardSet,
         CompletedQuestionnaires, FirstRankRewardSeasons, TmpInfo, DecorationsInUse, ShareDict, TaskExtraInfo,
         ReservedFields, TotalConnectTime, LastConnectTime, CPLevel, HeroExpDict, SkillLevelDict,
         ActiveComposeFormulaSet, EssencesPoolSpdLevel, EssencesPoolMaxLevel, SprayBlockTimes, NextUploadSprayTime,
         HasBattlePass, BattleRewardSet, LastDailyBattleTaskRefreshTime, LastDailyBattleTaskReplaceTime,
         BattleTaskReplaceTimesToday, Tasks, PromotionGiftNormal, PromotionGiftDaily, PromotionGiftNewHero,
         PromotionGiftOnce, ComposeKitLuckyValue, UnlockBlackMarket, WeaponKitBook, CollectionLockSet,
         WearedKitLockDict, TitleTime, Title, CreditScoreUnbanTime, GuildId, LikedPlayers, Simulator, ActiveBossSet,
         BuySprayHistory, RefuseChallenge, RefuseObserve, LastLongReturnTime, IsLastLongReturning, NewTmpInfo,
         ObserveAwardQuiet, PromotionGiftLimitTime, Media, GuildInviteList, WeaponKits, CollectionIndex, CollectionDict,
         TypedCollectionDict, IsGuest, DataCharacterRecord, DataWeaponRecord, RewardAtTimes, RewardTimes,
         MonthlyRewardInfos, AutoAim, CommonEmotions, SprayIncomeCheckPoint, WeaponSkins, TotalConnectTimeHistory,
         GuestRefreshTime, CompetitionData)
};
