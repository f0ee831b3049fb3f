#pragma once
// The player's own record, which outlasts matches. The server owns it: what a reply or a push confirms is applied
// here, and who shows a value listens to the record's events. Each connect brings another record, so listeners
// come again with MeManager::OnPlayerUpdate:
//
//   if (auto& me = MeManager::MainPlayer()) me->OnRankUpdate.Add(this, &RankBadge::Show);
//
// A field with a Set operation is changed by that, which also tells the listeners; the others are free to write.
//
// Each group of operations has its own source file, player_items.cpp and so on.

#include "account/records.h"
#include "core/callback.h"
#include "core/event.h"
#include "core/numbers.h"
#include "protocol/const.h"
#include "protocol/enums.h"
#include "protocol/message_bases.h"
#include "shop/records.h"

struct ABTestConfig;
struct BossChallengeData;
struct ChestAdditionRewardPlayerInfo;
struct CollectionInfo;
struct DrawingInfo;
struct ImageInfo;
struct JsonUtils;
struct Mail;
struct MailInfo;
struct PlayerWeaponData;
struct Questionnaire;
struct TaskData;
enum class MailSender : int32_t;

struct Player : MySerializable {
  int32_t Id = 0;
  Text Channel, Name = "";
  GenderType Gender{};
  bool BlockFansChat = false, BlockFansInvite = false;
  Text Icon{Const::DEF_ICON};
  int32_t CharacterClassId = Const::DEF_CHARACTER_ID;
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

  // What doesn't travel: first what only the servers' own copy fills, then the client's state by its operations.
  bool IsServerCopy = false;  // the local server's copy, of which nothing in the client hears
  int32_t Connection = -1;
  bool ItemConvert = false;
  int64_t CreateTime = 0, UnbanTime = 0, BlockChatTime = 0;
  Text BanReason = "", BlockChatReason = "";
  Map<int32_t, int32_t> CollectionLockDict = Empty;
  Map<int32_t, List<Ref<ChestAdditionRewardPlayerInfo>>> ChestAdditionRewardDict =
      Empty;  // only the real servers use it
  Map<AdPlacement, Ref<ABTestConfig>> ABTestConfigDict = Empty;
  List<Ref<PlayerBriefInfo>> FollowInfoList, FansInfoList;

  // ---- items: counters of currencies, scores, keys and the like

  // The change is the one that was asked for, also when a bound has cut it. What a listener throws is logged.
  Event<Player&, PlayerItemType, DCSourceOperate, int32_t> OnPlayerItemUpdate;
  Event<Player&, float, float> OnKeyPoolUpdate;  // content before, value written

  int32_t PlayerItemGet(PlayerItemType type) const;                                // never below 0
  int32_t GetPlayerItem(PlayerItemType type) const { return ItemDict.Get(type); }  // as stored, without the key pool
  // Amounts go from 1 to 9,999,999, but for the scores, which take any. What is out of that range or can't be paid
  // is logged, and false; what a bound cuts is true.
  bool PlayerItemAdd(PlayerItemType type, int64_t value, DCSourceOperate source);
  bool PlayerItemMinus(PlayerItemType type, int64_t value, DCSourceOperate source);
  void PlayerItemSet(PlayerItemType type, int64_t value, DCSourceOperate source);
  int32_t ClampPlayerItem(int32_t preVal, int64_t val, PlayerItemType type) const;
  // The same for results of matches and prices; true when anything was booked. A score of few stars is protected.
  bool AwardPlayerItem(PlayerItemType type, int32_t amount, DCSourceOperate source);
  bool AwardPlayerItem(const Map<PlayerItemType, int32_t>& amounts, DCSourceOperate source);
  bool CostPlayerItem(const Map<PlayerItemType, int32_t>& amounts, DCSourceOperate source);

  int32_t Money() const { return PlayerItemGet(PlayerItemType::Money); }
  int32_t Score() const { return PlayerItemGet(PlayerItemType::Score); }
  int32_t Exp() const { return PlayerItemGet(PlayerItemType::Exp); }
  int32_t HideScore() const { return PlayerItemGet(PlayerItemType::HideScore); }
  int32_t Diamond() const { return PlayerItemGet(PlayerItemType::Diamond); }
  int32_t Medal() const { return PlayerItemGet(PlayerItemType::Medal); }
  int32_t Chest() const { return PlayerItemGet(PlayerItemType::Chest); }
  int32_t Key() const { return PlayerItemGet(PlayerItemType::Key); }
  int32_t BattleExp() const { return PlayerItemGet(PlayerItemType::BattleExp); }
  int32_t BlackCoin() const { return PlayerItemGet(PlayerItemType::BlackCoin); }
  int32_t CostumeVoucher() const { return PlayerItemGet(PlayerItemType::CostumeVoucher); }
  int32_t CreditScore() const { return PlayerItemGet(PlayerItemType::CreditScore); }
  void RestoreCreditScore();

  // The key pool fills by the hour.
  float KeyPool() const;
  void SetKeyPool(float value);
  void AddKeyPool(int64_t value);
  void MinusKeyPool(int64_t value);
  int32_t KeyPoolBuyTimesToday() const;  // a day of purchases begins at 4:00
  void SetKeyPoolBuyTimesToday(int32_t count);

  // ---- level, ranks and the properties that follow from completed drawings

  bool Inited = false;
  int32_t HideRank = 1;
  Map<PlayerPropType, int32_t> PropDict = Empty;
  List<Ref<CustomJoystickData>> CustomJoystick = Empty;
  Event<Player&> OnLevelUpdate, OnRankUpdate, OnHideRankUpdate;
  Event<> OnIconChanged;

  void OnAfterDeserialize() override { Init(); }
  void Init();  // on the network's thread
  void CalcProp();
  int32_t GetProp(PlayerPropType type) const { return PropDict.Get(type); }

  void SetLevel(int32_t level) { Change(Level, level, OnLevelUpdate, *this); }
  void SetRank(int32_t rank);
  void SetHideRank(int32_t rank) { Change(HideRank, rank, OnHideRankUpdate, *this); }
  void UpdateLevel();  // each after a change of what it follows from
  void UpdateRank(bool scoreUp);
  void UpdateHideRank(bool scoreUp);
  int32_t BattleLevel() const;
  void SetIcon(const Text& icon) { Change(Icon, icon, OnIconChanged); }
  void SaveJoystickData(const List<Ref<CustomJoystickData>>& layouts) { CustomJoystick = layouts; }

  bool MarkRankRewart(int32_t rank);  // false when it was taken before
  void RecordFirstRankReward(int32_t rank);
  void ClearRankReward() { RankRewardSet.clear(); }
  void SetExchangeCount(int32_t id, int32_t count);
  int32_t GetExchangeCount(int32_t id) const { return ExchangeCountDict.Get(id); }

  // ---- collections: what the player owns besides items, each entry under its own index

  using CollectionParams = Map<CollectionParamType, Ref<CollectionParam>>;
  Set<int32_t> NewWeaponKit = Empty;  // entered in the kit book and not looked at yet
  Event<Player&, int32_t, const CollectionInfo&, int32_t> OnCollectionActive, OnCollectionRemove;  // index, count
  Event<Player&, CollectionType, int32_t> OnCollectionEquip;                                       // id
  static inline Callback<void(int32_t index)> OnNewCollection;  // set by who marks new entries

  Ref<PlayerCollectionData> GetCollectionData(int32_t index) const;
  bool HasCollectionData(int32_t index) const { return CollectionDict.contains(index); }
  // Indexes, in the order in which they came. CollectionType::None has the type looked up.
  const List<int32_t>& FindCollectionsById(int32_t collectionId, CollectionType type = CollectionType::None) const;
  const Map<int32_t, List<int32_t>>& FindCollectionsByType(CollectionType type) const;
  int32_t GetCollectionAmount(int32_t collectionId, CollectionType type = CollectionType::None) const;
  bool ExistCollection(int32_t collectionId, CollectionType type = CollectionType::None) const {
    return GetCollectionAmount(collectionId, type) > 0;
  }
  Map<int32_t, int32_t> CalcAmountDict(const List<CollectionType>& types) const;

  // Books a whole list of rewards. A row that can't be booked is logged, and the others are.
  void Award(const List<Ref<ChestRewardData>>& rewards, DCSourceOperate source);
  void ActiveCollection(int32_t index, int32_t id, int32_t count, const CollectionParams& params,
                        DCSourceOperate source);
  void CollectionParamChange(int32_t index, const CollectionParams& params);
  // False when the player has fewer, and for more than one of what doesn't stack. By id they are taken from the
  // first entry only.
  bool RemoveCollectionByIndex(int32_t index, int32_t count, DCSourceOperate source);
  bool RemoveCollection(int32_t collectionId, int32_t count, DCSourceOperate source);

  bool IsCollectionLocked(int32_t index) const { return CollectionLockSet.contains(index); }
  void LockCollection(int32_t index) { CollectionLockSet.Add(index); }
  bool UnlockCollection(int32_t index) { return CollectionLockSet.erase(index); }

  static bool CanCollectionEquip(const CollectionInfo& info);
  void EquipCollection(const CollectionInfo& info);
  bool IsCollectionEquip(int32_t collectionId, CollectionType type) const;
  void SelectCharacterSkin(int32_t characterId, int32_t skinId) { SelectedCharacterSkinId[characterId] = skinId; }
  int32_t GetSelectedSkin(int32_t characterId) const { return SelectedCharacterSkinId.Get(characterId, characterId); }
  void SelectWeaponSkin(int32_t weaponId, int32_t skinId);  // below 1: none
  bool AddDecorationsInUse(int32_t id) { return DecorationsInUse.Add(id); }
  bool RemoveDecorationsInUse(int32_t id) { return DecorationsInUse.erase(id); }
  void RemoveDecorationsInUseIfInvalid(int32_t id);
  void ClearDecorationsInUse() { DecorationsInUse.clear(); }

  // ---- weapon kits, worn in the slots of a weapon: each slot holds an entry's index or 0

  Event<Player&, int32_t> OnWeaponKitWearChanged;          // weaponClassId
  Event<Player&, int32_t, int32_t, bool> OnWearedKitLock;  // weaponClassId, slot, locked; not raised by the record

  int32_t WearKit(int32_t slot, int32_t weaponClassId, int32_t kitIndex);  // an error code, 0 for success
  int32_t TakeoffKit(int32_t slot, int32_t weaponClassId);                 // likewise
  bool IsSlotLocked(int32_t weaponClassId, int32_t slot) const;
  List<int32_t> GetEmptyKitSlots(int32_t weaponClassId) const;
  bool IsKitWeared(int32_t kitIndex) const;
  const List<int32_t>& GetWearedKitsByWeapon(int32_t weaponClassId) const;
  int32_t GetWearedKitByWeapon(int32_t weaponClassId, int32_t slot) const;
  List<int32_t> GetOwnKitsByWeapon(int32_t weaponClassId) const;  // an id for each copy, the best first
  Map<int32_t, List<int32_t>> GetWeaponKitDict() const;           // the worn kits' ids by weapon

  // ---- growth: the essences pool, drawings, weapons, heroes, composing and chests

  int32_t PreComposeKitLuckyValue = 0, RewardChestId = -1;
  Map<int32_t, int32_t> OpenChestCountDict = Empty, ReturnOpenChestCountDict;
  Event<> EssencePoolUpdate, OnWeaponExpLevelChanged;
  Event<Player&, int32_t> OnAddDrawingTime, OnRemoveDrawingTime, OnCompleteDrawingUpdate;  // drawingId
  Event<int32_t, int32_t> OnSkillLevelUpdate;                                              // skillId, level

  float EssencesPool() const;
  void SetEssencesPool(float value);
  int32_t CalcEssencesPoolMaxValue() const;
  int32_t CalcEssencesPoolSpeed() const;  // an hour

  int32_t CanMakeDrawing(const DrawingInfo& info) const;  // an error code, 0 for yes
  void SetDrawingTime(int32_t id, int64_t time);
  void RemoveDrawingTime(int32_t id);
  void AddCompleteDrawing(int32_t id);
  void CompleteDrawing(const DrawingInfo& info);

  bool IncreaseWeaponExp(const Map<int32_t, int32_t>& gains);  // whether any weapon has another level
  int32_t GetWeaponExpLevel(int32_t weaponId) const { return WeaponExpLevelDict.Get(weaponId, 1); }
  int32_t GetWeaponExp(int32_t weaponId) const { return WeaponExpDict.Get(weaponId); }  // within its level
  int32_t GetHeroExp(int32_t heroId) const { return HeroExpDict.Get(heroId); }
  void SetHeroExp(int32_t heroId, int32_t exp) { HeroExpDict[heroId] = exp; }
  int32_t CalcHeroLevel(int32_t heroId) const;
  int32_t GetSkillLevel(int32_t skillId) const { return SkillLevelDict.Get(skillId, 1); }
  void SetSkillLevel(int32_t skillId, int32_t level);

  bool ActiveComposeFormula(int32_t id) { return ActiveComposeFormulaSet.Add(id); }
  void SetComposeKitLuckyValue(int32_t value);
  int32_t GetPreComposeKitLuckyValue() const;  // before the last change
  bool RewardChest(int32_t rewardChestId, int32_t amount);
  int32_t NotifyOpenChest(int32_t chestIndex) { return ++OpenChestCountDict[chestIndex]; }
  int32_t GetOpenChestCount(int32_t chestIndex) const { return OpenChestCountDict.Get(chestIndex); }
  int32_t NotifyReturnOpenChest(int32_t chestIndex);  // the new count; -1 for who doesn't return

  // ---- profile: name, icon, images, emotions and what the device remembers

  List<int32_t> CommonEmojiIds;  // used last, the latest first; the same for all accounts of the device
  int32_t CPErrCode = 0;         // the last code of the child protection
  int64_t CPWarningEndTime = 0;
  Event<> OnNameChanged, OnGenderChanged, OnSprayChanged, OnRemoteImageUpdate, OnCommonEmojiUpdate;
  Event<int32_t> OnChildProtect;

  // Requests; what the server refuses changes nothing.
  void ChangeName(const Text& name, Callback<void()> success, Callback<void(int32_t errCode)> error);
  void ChangeGender(GenderType gender);
  void ChangeIcon(const Text& icon);
  void ChangeSpray(const Text& fileName);
  void DeleteImage(const Text& fileName);

  void SetSprayFileName(const Text& fileName) { Change(SprayFileName, fileName, OnSprayChanged); }
  Ref<ImageInfo> AddImage(const Text& fileName, ImageType type, ImageState state, int32_t like, int32_t deposit);
  void AddImage(const Ref<ImageInfo>& image);
  void RemoveImage(const Text& fileName);  // an icon or a spray in use is replaced
  bool ChangeImageState(const Text& fileName, ImageState state);
  Ref<ImageInfo> GetImageInfo(const Text& fileName) const { return ImageURLDict.Get(fileName); }
  List<Ref<ImageInfo>> GetAllImages() const;
  List<Ref<ImageInfo>> GetImageList(ImageType type) const;
  List<Ref<ImageInfo>> GetPasswdImageList(ImageType type) const;  // those that have passed the review
  int32_t GetImageCount(ImageType type) const { return GetImageList(type).Count(); }
  int32_t GetImageCount(ImageType type, bool isSelfDraw) const;
  void AddBuySprayHistory(const Text& fileName);
  bool HasBuySpray(const Text& fileName) const;
  bool ActivePlayerIcon(int32_t id) { return ActivePlayerIconIds.Add(id); }

  bool SetCommonEmotion(int32_t index, int32_t emotionId);  // 0 empties the slot
  bool SwitchCommonEmotion(int32_t index1, int32_t index2);
  void NotifyCommonEmoji(int32_t emojiId);
  void SaveCommonEmoji() const;
  void LoadCommonEmoji();
  void ChildProtect(int32_t errCode);
  int32_t GetCPErrCode() const { return CPErrCode; }

  // ---- matches, seasons, tasks, bosses and titles

  int32_t DataGameCount = 0, DataWinCount = 0, DataConWinCount = 0, DataConLoseCount = 0, DataRanking = 0;
  int32_t DataScore = 0, DataKill = 0, DataKillSelf = 0, DataKillFriend = 0, DataDie = 0;
  Map<int32_t, Ref<PlayerGameStyleInfo>> GameStyleInfo = Empty;  // by the match's class; 0 is of all together
  List<int32_t> ExcludeDailyBattleTasks = Empty, ExcludeReplacedBattleTasks = Empty;  // the latest last
  Map<int32_t, Ref<BossChallengeData>> BossChallengeDataDict = Empty;
  Event<> OnGameDataUpdate;
  Event<const Ref<TaskData>&> OnTaskAdd, OnTaskRemove;
  Event<int32_t> OnBossActive;
  Event<const Ref<BossChallengeData>&> OnBossChallengeDataUpdate;

  struct MatchResult {
    bool win = false, mvp = false;
    int32_t ranking = 0, kill = 0, die = 0, gameScore = 0, goal = 0, assistant = 0, steal = 0;
  };
  void RecordGameData(int32_t gameClassId, const MatchResult& result);
  void RecordCharacterData(int32_t characterClassId, const MatchResult& result);
  void RecordWeaponData(const Map<int32_t, Ref<PlayerWeaponData>>& weapons);
  void ClearWeekGameScore();
  Ref<PlayerGameData> GetGameRecordData(int32_t gameClassId) const { return DataGameRecord.Get(gameClassId); }
  Ref<PlayerGameStyleInfo> GetGameStyleInfo(int32_t gameClassId);
  void RecordGameStyleInfo(int32_t gameClassId, GameStyle style, GameStyleRate rate, bool win);

  int32_t GetSeasonMaxScore();  // at least what the player has now
  int32_t GetSeasonMaxRank();
  bool MarkSeasonRankReward(int32_t rank) { return SeasonRankRewardSet.Add(rank); }
  void ClearSeasonRankReward() { SeasonRankRewardSet.clear(); }
  bool MarkSeasonBattleReward(int32_t rewardId) { return BattleRewardSet.Add(rewardId); }
  void ClearSeasonBattleReward() { BattleRewardSet.clear(); }
  void ClearSeasonBattle();  // with the battle pass and its experience

  int32_t GetDailyBatlleTaskCount() const;
  void AddTask(const Ref<TaskData>& task, bool addToDailyExclude);
  void RemoveTask(const Ref<TaskData>& task);
  void AddExludeDailyBattleTask(int32_t taskClassId);
  void AddExludeReplacedBattleTask(int32_t taskClassId);
  void SetTaskExtraInfo(int32_t taskId, const Text& text) { TaskExtraInfo[taskId] = text; }
  Text GetTaskExtraInfo(int32_t taskId) const { return TaskExtraInfo.Get(taskId, ""); }

  // Only challenges have a place here; a boss played for show has none.
  bool ActiveBoss(int32_t bossId);  // false when it was active
  void AddOrUpdateBossChallengeData(const Ref<BossChallengeData>& data);
  Ref<BossChallengeData> GetBossChallengeData(int32_t bossId, BossGameType type) const;

  void SetTitleTime(int32_t titleId);  // obtained now
  void SetRewardAtTimes(int32_t ruleId, const Map<Text, int32_t>& counts) { RewardAtTimes[ruleId] = counts; }
  Map<Text, int32_t> GetRewardAtTimes(int32_t ruleId) const { return RewardAtTimes.Get(ruleId); }
  void SetRewardTimes(int32_t ruleId, const Map<Text, int32_t>& counts) { RewardTimes[ruleId] = counts; }
  Map<Text, int32_t> GetRewardTimes(int32_t ruleId) const { return RewardTimes.Get(ruleId); }

  // ---- shop, payments and mail

  Map<int64_t, Ref<MailInfo>> MailInfoDict = Empty;  // the state of each mail, also of those that are gone
  Map<int64_t, Ref<Mail>> MailDict = Empty;
  Event<> OnDailyProductRebuild, OnDailyPromotionBuyTimeUpdate, OnPayAmountUpdate, OnShare;
  Event<> OnMonthlyRewardInfoUpdate;
  Event<Player&> OnPlayerAdRewardUpdate;

  int32_t GetDailyProductManualRefreshCountToday(const Text& type) const;
  void SetDailyProductManualRefreshCountToday(const Text& type, int32_t count);
  void UpdateSellState(const Text& type, int32_t slot) { DailyProductSellState[type].Add(slot); }
  void SetDailyPromotionLastBuyTime(int64_t time);
  void SetPayAmount(const Decimal& amount);
  void SetPay() { HasPay = true; }
  void SetShare();
  void SetShare(const Text& key) { ShareDict[key] = true; }
  bool HasShare(const Text& key) const { return ShareDict.Get(key); }
  static Text GetShareKey(GiftType shareType, const Text& key);
  void UpdateAdReward(const Map<AdPlacement, Ref<AdRewardItem>>& rewards);

  void AddNewMail(const Ref<Mail>& mail);
  void AddNewMailInfo(int64_t mailId);
  void AddMail(const Ref<Mail>& mail);
  void ChangeMailState(int64_t mailId, MailState state);
  static bool KeepInMailList(MailState state);  // the others are final
  static bool KeepInMailList(const Ref<MailInfo>& info);
  static DCSourceOperate MailSender2SourceOperate(MailSender sender);

  // ---- other players, guilds, events and coming back after a long time

  List<Ref<Questionnaire>> AllQuestionnaires;
  Map<int32_t, Ref<PlayerBriefInfo>> ReturnCallbackPlayerDict;
  Event<Player&, int32_t> OnFansCountUpdate;  // the count before
  Event<Player&> OnFollowersCountUpdate, OnBothFollowCountUpdate;
  Event<> OnLikedCountUpdate;

  void SetFollowersCount(int32_t count) { Change(FollowersCount, count, OnFollowersCountUpdate, *this); }
  void SetFansCount(int32_t count) { Change(FansCount, count, OnFansCountUpdate, *this, int32_t{FansCount}); }
  void SetBothFollowCount(int32_t count) { Change(BothFollowCount, count, OnBothFollowCountUpdate, *this); }
  void SetLikedCount(int32_t count) { Change(LikedCount, count, OnLikedCountUpdate); }
  bool HasLikedToday(int32_t playerId) const;
  bool LikePlayer(int32_t playerId);  // false for the second time on a day
  void AddRecentlyPlayer(int32_t playerId);
  bool AddGuildInvite(int32_t guildId) { return GuildInviteList.Add(guildId); }
  bool RemoveGuildInvite(int32_t guildId) { return GuildInviteList.erase(guildId); }
  bool ClearGuildInvite();
  bool IsInReturnActivity() const;
  bool AnswerQuestionnaire(int32_t id) { return CompletedQuestionnaires.Add(id); }

  // What events keep of the player by key, as text or as the JSON of a T. One that can't be read is none. Sources
  // that use the latter include core/json_utils.h.
  Text GetTmpInfo(const Text& key, const Text& fallback = "") const { return GetInfo(TmpInfo, key, fallback); }
  void SetTmpInfo(const Text& key, const Text& value) { TmpInfo[key] = value; }
  void RemoveTmpInfo(const Text& key) { TmpInfo.erase(key); }
  Text GetNewTmpInfo(const Text& key, const Text& fallback = "") const { return GetInfo(NewTmpInfo, key, fallback); }
  void SetNewTmpInfo(const Text& key, const Text& value) { NewTmpInfo[key] = value; }
  void RemoveNewTmpInfo(const Text& key) { NewTmpInfo.erase(key); }
  template <class T>
  auto GetTmpInfo(const Text& key) const {
    return ParseInfo<T>(GetTmpInfo(key));
  }
  template <class T>
  auto GetNewTmpInfo(const Text& key) const {
    return ParseInfo<T>(GetNewTmpInfo(key));
  }
  template <class T, class Writer = JsonUtils>
    requires(!std::is_convertible_v<const T&, Text>)
  void SetTmpInfo(const Text& key, const T& value) {
    TmpInfo[key] = Writer::ToJson(value);
  }
  template <class T, class Writer = JsonUtils>
    requires(!std::is_convertible_v<const T&, Text>)
  void SetNewTmpInfo(const Text& key, const T& value) {
    NewTmpInfo[key] = Writer::ToJson(value);
  }

 private:
  // Stores a value that differs, and tells the listeners.
  template <class T, class... A, class... B>
  static void Change(T& field, std::type_identity_t<T> value, const Event<A...>& changed, B&&... args) {
    if (field == value) return;
    field = std::move(value);
    changed(args...);
  }
  bool RemoveCollection(const Ref<PlayerCollectionData>& data, int32_t count, const CollectionInfo& info);
  static Text GetInfo(const Map<Text, Text>& infos, const Text& key, const Text& fallback) {
    return key.IsAbsent() ? Text("") : infos.Get(key, fallback);
  }
  template <class T, class Reader = JsonUtils>
  static auto ParseInfo(const Text& text) {
    decltype(Reader::template FromJson<T>(text)) value{};
    if (!text.empty()) Guard([&] { value = Reader::template FromJson<T>(text); });
    return value;
  }
};
