#pragma once
// The player's record: all that he has and has reached, apart from the match that he is in. The server owns it. The
// client has a copy, in which it notes what replies and pushes confirm. Who shows a value listens to the record's
// events:
//
//   if (auto& me = MeManager::MainPlayer()) me->OnRankUpdate.Add(this, &RankBadge::Show);
//
// Each connect brings a new record without listeners. They must be added again when MeManager::OnPlayerUpdate is
// raised.
//
// A member that has a Set function is changed by that function only, as it also tells the listeners. Other members may
// be written directly. All times are milliseconds by the servers' clock. What a record calls "collection" is an item
// that the player owns: its id tells what it is, its index which of the player's entries. "Class id" names a kind of
// match, weapon or task.
//
// The functions are in player_items.cpp, player_collections.cpp and so on, a file for each section below.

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
enum class DCSourceOperate : int32_t;  // protocol/source_operate.h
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
  Set<int32_t> RankRewardSet = Empty;               // ranks whose reward he has claimed
  int32_t Season = 0, Week = 0;                     // when he last played: his rank and scores belong to these
  Map<int32_t, int32_t> ExchangeCountDict = Empty;  // by event: how often he has made its exchange
  Map<PlayerItemType, int32_t> ItemDict = Empty;    // money, keys and all else that is only counted
  int64_t EssencesPoolUpdateTime = 0;
  float EssencesPoolUpdateValue = 0;
  Map<int32_t, int64_t> DrawingTimeDict = Empty;      // drawings that are being made: when he began
  Map<int32_t, int32_t> CompleteDrawingDict = Empty;  // how often he has made each drawing
  int64_t KeyPoolUpdateTime = 0;
  float KeyPoolUpdateValue = 0;
  int32_t KeyPoolBuyTimes = 0;
  int64_t KeyPoolLastBuyTime = 0;
  // How many he follows, how many follow him, and how many do both.
  int32_t FollowersCount = 0, FansCount = 0, BothFollowCount = 0;
  List<int32_t> RecentlyPlayerList = Empty;
  int32_t LikedCount = 0;
  Set<int32_t> ActivePlayerIconIds = Empty;
  Map<int32_t, int32_t> SelectedCharacterSkinId = Empty;  // by hero: the skin that he wears
  Text SprayFileName = "";                                // the spray that the player uses in matches
  int32_t WinActionId = 6000, LoseActionId = 5000, MVPActionId = 7000;
  Map<Text, Ref<ImageInfo>> ImageURLDict = Empty;   // uploaded and bought images by file name
  int32_t DataEndCount = 0, DailyDataEndCount = 0;  // matches that he has played to their end: all, and today's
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
  Map<int32_t, int32_t> FirstRankRewardSeasons = Empty;  // by rank: the season in which he first claimed its reward
  Map<Text, Text> TmpInfo = Empty;                       // what events keep of him; NewTmpInfo below is the newer one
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

  // The members below aren't sent. The first ones are used by the servers only; those in the sections are the client's.
  bool IsServerCopy = false;  // This record is the local server's, so nothing on the screen may follow it.
  int32_t Connection = -1;
  bool ItemConvert = false;
  int64_t CreateTime = 0, UnbanTime = 0, BlockChatTime = 0;
  Text BanReason = "", BlockChatReason = "";
  Map<int32_t, int32_t> CollectionLockDict = Empty;
  Map<int32_t, List<Ref<ChestAdditionRewardPlayerInfo>>> ChestAdditionRewardDict = Empty;
  Map<AdPlacement, Ref<ABTestConfig>> ABTestConfigDict = Empty;
  List<Ref<PlayerBriefInfo>> FollowInfoList, FansInfoList;

  // ---- player items: what is only counted, such as currencies, scores and keys

  // `source` tells where a change comes from, so that the screen can show it in the right way.

  // The last value is the change that was asked for. The counter may have changed by less, if it has reached its limit.
  Event<Player&, PlayerItemType, DCSourceOperate, int32_t> OnPlayerItemUpdate;
  Event<Player&, float, float> OnKeyPoolUpdate;  // what the pool held before, and what it holds now

  int32_t PlayerItemGet(PlayerItemType type) const;                                // never below 0
  int32_t GetPlayerItem(PlayerItemType type) const { return ItemDict.Get(type); }  // The same, but 0 for the key pool.
  // Add to a counter or take from it. The amount must be from 1 to 9,999,999; only scores take any number. They return
  // false, and log it, for another amount or one that the player doesn't have. They return true if a limit cuts the
  // gain.
  bool PlayerItemAdd(PlayerItemType type, int64_t value, DCSourceOperate source);
  bool PlayerItemMinus(PlayerItemType type, int64_t value, DCSourceOperate source);
  void PlayerItemSet(PlayerItemType type, int64_t value, DCSourceOperate source);
  int32_t ClampPlayerItem(int32_t preVal, int64_t val, PlayerItemType type) const;
  // The same for what a match brings or something costs. For scores the amount may be below 0, but a player with only a
  // few stars loses none. They return true if any of the counters has changed.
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
  int32_t KeyPoolBuyTimesToday() const;  // For purchases a day begins at 4:00.
  void SetKeyPoolBuyTimesToday(int32_t count);

  // ---- level and ranks, and the properties that the player gets by making drawings

  bool Inited = false;
  int32_t HideRank = 1;  // follows from a hidden score, by which the servers choose opponents
  Map<PlayerPropType, int32_t> PropDict = Empty;
  List<Ref<CustomJoystickData>> CustomJoystick = Empty;
  Event<Player&> OnLevelUpdate, OnRankUpdate, OnHideRankUpdate;
  Event<> OnIconChanged;

  void OnAfterDeserialize() override { Init(); }
  void Init();  // Runs on the network's thread.
  void CalcProp();
  int32_t GetProp(PlayerPropType type) const { return PropDict.Get(type); }

  void SetLevel(int32_t level) { Change(Level, level, OnLevelUpdate, *this); }
  void SetRank(int32_t rank);
  void SetHideRank(int32_t rank) { Change(HideRank, rank, OnHideRankUpdate, *this); }
  // Reckon the level from the experience, and the ranks from the scores. `scoreUp` tells whether the score has risen.
  void UpdateLevel();
  void UpdateRank(bool scoreUp);
  void UpdateHideRank(bool scoreUp);
  int32_t BattleLevel() const;
  void SetIcon(const Text& icon) { Change(Icon, icon, OnIconChanged); }
  void SaveJoystickData(const List<Ref<CustomJoystickData>>& layouts) { CustomJoystick = layouts; }

  bool MarkRankRewart(int32_t rank);  // The player claims a rank's reward: false if he has done so before.
  void RecordFirstRankReward(int32_t rank);
  void ClearRankReward() { RankRewardSet.clear(); }
  void SetExchangeCount(int32_t id, int32_t count);
  int32_t GetExchangeCount(int32_t id) const { return ExchangeCountDict.Get(id); }

  // ---- the bag: heroes, skins, chests and all else that the player owns one by one

  // Each entry has an index of its own. Several of a kind share one entry if that kind can be stacked.
  using CollectionParams = Map<CollectionParamType, Ref<CollectionParam>>;
  Set<int32_t> NewWeaponKit = Empty;  // kits that he has got for the first time and not looked at yet
  // He has got or lost some: the entry's index, what it is, and how many.
  Event<Player&, int32_t, const CollectionInfo&, int32_t> OnCollectionActive, OnCollectionRemove;
  Event<Player&, CollectionType, int32_t> OnCollectionEquip;    // He now wears the item with this id.
  static inline Callback<void(int32_t index)> OnNewCollection;  // A new entry; collection/ sets it to mark them.

  Ref<PlayerCollectionData> GetCollectionData(int32_t index) const;  // null for an unknown index
  bool HasCollectionData(int32_t index) const { return CollectionDict.contains(index); }
  // The indexes of all entries with this id, the oldest first. With CollectionType::None the type is looked up.
  const List<int32_t>& FindCollectionsById(int32_t collectionId, CollectionType type = CollectionType::None) const;
  const Map<int32_t, List<int32_t>>& FindCollectionsByType(CollectionType type) const;
  int32_t GetCollectionAmount(int32_t collectionId, CollectionType type = CollectionType::None) const;
  bool ExistCollection(int32_t collectionId, CollectionType type = CollectionType::None) const {
    return GetCollectionAmount(collectionId, type) > 0;
  }
  Map<int32_t, int32_t> CalcAmountDict(const List<CollectionType>& types) const;

  // Notes what the player has got, as the server's reply lists it. A row that fails is logged, and the others are
  // noted.
  void Award(const List<Ref<ChestRewardData>>& rewards, DCSourceOperate source);
  void ActiveCollection(int32_t index, int32_t id, int32_t count, const CollectionParams& params,
                        DCSourceOperate source);
  void CollectionParamChange(int32_t index, const CollectionParams& params);
  // Take `count` items away. They return false, and take nothing, if the player has fewer, or if `count` is above 1 for
  // a kind that can't be stacked. By id, all are taken from the oldest entry.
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
  void SelectWeaponSkin(int32_t weaponId, int32_t skinId);  // `skinId` 0: the weapon's own look
  bool AddDecorationsInUse(int32_t id) { return DecorationsInUse.Add(id); }
  bool RemoveDecorationsInUse(int32_t id) { return DecorationsInUse.erase(id); }
  void RemoveDecorationsInUseIfInvalid(int32_t id);
  void ClearDecorationsInUse() { DecorationsInUse.clear(); }

  // ---- weapon kits: parts that improve a weapon. Each slot of a weapon holds the index of one, or 0.

  Event<Player&, int32_t> OnWeaponKitWearChanged;          // weaponClassId
  Event<Player&, int32_t, int32_t, bool> OnWearedKitLock;  // weaponClassId, slot, locked; raised by the kits' requests

  // Put a kit into a slot or take it out. They return an error code, 0 for success.
  int32_t WearKit(int32_t slot, int32_t weaponClassId, int32_t kitIndex);
  int32_t TakeoffKit(int32_t slot, int32_t weaponClassId);
  bool IsSlotLocked(int32_t weaponClassId, int32_t slot) const;  // The weapon's level is too low for this slot.
  List<int32_t> GetEmptyKitSlots(int32_t weaponClassId) const;
  bool IsKitWeared(int32_t kitIndex) const;
  const List<int32_t>& GetWearedKitsByWeapon(int32_t weaponClassId) const;
  int32_t GetWearedKitByWeapon(int32_t weaponClassId, int32_t slot) const;  // 0 for an empty slot
  List<int32_t> GetOwnKitsByWeapon(int32_t weaponClassId) const;  // the ids of all that fit it, the best first
  Map<int32_t, List<int32_t>> GetWeaponKitDict() const;           // the worn kits' ids by weapon

  // ---- growth: the essences pool, drawings, weapons, heroes, composing and chests

  int32_t PreComposeKitLuckyValue = 0;  // ComposeKitLuckyValue before its last change
  int32_t RewardChestId = -1;           // the last gift of chests to all players that he has got
  Map<int32_t, int32_t> OpenChestCountDict = Empty, ReturnOpenChestCountDict;
  Event<> EssencePoolUpdate, OnWeaponExpLevelChanged;
  Event<Player&, int32_t> OnAddDrawingTime, OnRemoveDrawingTime, OnCompleteDrawingUpdate;  // drawingId
  Event<int32_t, int32_t> OnSkillLevelUpdate;                                              // skillId, level

  float EssencesPool() const;
  void SetEssencesPool(float value);
  int32_t CalcEssencesPoolMaxValue() const;
  int32_t CalcEssencesPoolSpeed() const;  // essences that flow into it in an hour

  int32_t CanMakeDrawing(const DrawingInfo& info) const;  // 0 if the player can, else an error code
  void SetDrawingTime(int32_t id, int64_t time);
  void RemoveDrawingTime(int32_t id);
  void AddCompleteDrawing(int32_t id);
  void CompleteDrawing(const DrawingInfo& info);

  bool IncreaseWeaponExp(const Map<int32_t, int32_t>& gains);  // returns whether any weapon has reached a new level
  int32_t GetWeaponExpLevel(int32_t weaponId) const { return WeaponExpLevelDict.Get(weaponId, 1); }
  int32_t GetWeaponExp(int32_t weaponId) const { return WeaponExpDict.Get(weaponId); }  // since it reached its level
  int32_t GetHeroExp(int32_t heroId) const { return HeroExpDict.Get(heroId); }
  void SetHeroExp(int32_t heroId, int32_t exp) { HeroExpDict[heroId] = exp; }
  int32_t CalcHeroLevel(int32_t heroId) const;
  int32_t GetSkillLevel(int32_t skillId) const { return SkillLevelDict.Get(skillId, 1); }
  void SetSkillLevel(int32_t skillId, int32_t level);

  bool ActiveComposeFormula(int32_t id) { return ActiveComposeFormulaSet.Add(id); }
  void SetComposeKitLuckyValue(int32_t value);
  int32_t GetPreComposeKitLuckyValue() const;               // before the last change
  bool RewardChest(int32_t rewardChestId, int32_t amount);  // false if he has got that gift before
  // Count the chests of a kind that the player opens. The second one counts those since he came back after a long time,
  // and returns -1 if he hasn't.
  int32_t NotifyOpenChest(int32_t chestIndex) { return ++OpenChestCountDict[chestIndex]; }
  int32_t NotifyReturnOpenChest(int32_t chestIndex);
  int32_t GetOpenChestCount(int32_t chestIndex) const { return OpenChestCountDict.Get(chestIndex); }

  // ---- profile: name, icon, images, emotions and what the device remembers

  List<int32_t> CommonEmojiIds;  // those used last, the latest first; saved on the device for all its accounts
  int32_t CPErrCode = 0;         // why the child protection has last warned or stopped him
  int64_t CPWarningEndTime = 0;
  Event<> OnNameChanged, OnGenderChanged, OnSprayChanged, OnRemoteImageUpdate, OnCommonEmojiUpdate;
  Event<int32_t> OnChildProtect;

  // These ask the server, and change the record when it agrees.
  void ChangeName(const Text& name, Callback<void()> success, Callback<void(int32_t errCode)> error);
  void ChangeGender(GenderType gender);
  void ChangeIcon(const Text& icon);
  void ChangeSpray(const Text& fileName);
  void DeleteImage(const Text& fileName);

  void SetSprayFileName(const Text& fileName) { Change(SprayFileName, fileName, OnSprayChanged); }
  Ref<ImageInfo> AddImage(const Text& fileName, ImageType type, ImageState state, int32_t like, int32_t deposit);
  void AddImage(const Ref<ImageInfo>& image);
  void RemoveImage(const Text& fileName);  // If it was his head or his spray, another one takes its place.
  bool ChangeImageState(const Text& fileName, ImageState state);
  Ref<ImageInfo> GetImageInfo(const Text& fileName) const { return ImageURLDict.Get(fileName); }
  List<Ref<ImageInfo>> GetAllImages() const;
  List<Ref<ImageInfo>> GetImageList(ImageType type) const;
  List<Ref<ImageInfo>> GetPasswdImageList(ImageType type) const;  // those that have passed the review
  int32_t GetImageCount(ImageType type) const { return GetImageList(type).Count(); }
  int32_t GetImageCount(ImageType type, bool isSelfDraw) const;  // his own works, or those that he has bought
  void AddBuySprayHistory(const Text& fileName);
  bool HasBuySpray(const Text& fileName) const;  // Also true for one that he has bought and then deleted.
  bool ActivePlayerIcon(int32_t id) { return ActivePlayerIconIds.Add(id); }

  bool SetCommonEmotion(int32_t index, int32_t emotionId);  // 0 empties the slot. False for one that he doesn't own.
  bool SwitchCommonEmotion(int32_t index1, int32_t index2);
  void NotifyCommonEmoji(int32_t emojiId);
  void SaveCommonEmoji() const;
  void LoadCommonEmoji();
  void ChildProtect(int32_t errCode);
  int32_t GetCPErrCode() const { return CPErrCode; }

  // ---- matches, seasons, tasks, bosses and titles

  int32_t DataGameCount = 0, DataWinCount = 0, DataConWinCount = 0, DataConLoseCount = 0, DataRanking = 0;
  int32_t DataScore = 0, DataKill = 0, DataKillSelf = 0, DataKillFriend = 0, DataDie = 0;
  // By the match's class id, and under 0 for all matches together: how he has fared lately. The servers choose his next
  // opponents by it.
  Map<int32_t, Ref<PlayerGameStyleInfo>> GameStyleInfo = Empty;
  // Class ids of the daily tasks that he has had or replaced lately, so that they don't come again at once; the latest
  // last.
  List<int32_t> ExcludeDailyBattleTasks = Empty, ExcludeReplacedBattleTasks = Empty;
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

  int32_t GetSeasonMaxScore();  // the highest score and rank that he has had in this season
  int32_t GetSeasonMaxRank();
  bool MarkSeasonRankReward(int32_t rank) { return SeasonRankRewardSet.Add(rank); }
  void ClearSeasonRankReward() { SeasonRankRewardSet.clear(); }
  bool MarkSeasonBattleReward(int32_t rewardId) { return BattleRewardSet.Add(rewardId); }
  void ClearSeasonBattleReward() { BattleRewardSet.clear(); }
  void ClearSeasonBattle();  // takes away the battle pass, its experience and its claimed rewards

  int32_t GetDailyBatlleTaskCount() const;
  void AddTask(const Ref<TaskData>& task, bool addToDailyExclude);
  void RemoveTask(const Ref<TaskData>& task);
  void AddExludeDailyBattleTask(int32_t taskClassId);
  void AddExludeReplacedBattleTask(int32_t taskClassId);
  void SetTaskExtraInfo(int32_t taskId, const Text& text) { TaskExtraInfo[taskId] = text; }
  Text GetTaskExtraInfo(int32_t taskId) const { return TaskExtraInfo.Get(taskId, ""); }

  // Only the state of boss challenges is kept here, not that of matches which are played only to see the boss.
  bool ActiveBoss(int32_t bossId);  // opens a boss for him; false if it was open before
  void AddOrUpdateBossChallengeData(const Ref<BossChallengeData>& data);
  Ref<BossChallengeData> GetBossChallengeData(int32_t bossId, BossGameType type) const;

  void SetTitleTime(int32_t titleId);  // He gets the title now.
  void SetRewardAtTimes(int32_t ruleId, const Map<Text, int32_t>& counts) { RewardAtTimes[ruleId] = counts; }
  Map<Text, int32_t> GetRewardAtTimes(int32_t ruleId) const { return RewardAtTimes.Get(ruleId); }
  void SetRewardTimes(int32_t ruleId, const Map<Text, int32_t>& counts) { RewardTimes[ruleId] = counts; }
  Map<Text, int32_t> GetRewardTimes(int32_t ruleId) const { return RewardTimes.Get(ruleId); }

  // ---- shop, payments and mail

  Map<int64_t, Ref<MailInfo>> MailInfoDict = Empty;  // the state of each mail, also of deleted ones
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
  static bool KeepInMailList(MailState state);  // False for states that mean the mail is gone.
  static bool KeepInMailList(const Ref<MailInfo>& info);
  static DCSourceOperate MailSender2SourceOperate(MailSender sender);

  // ---- other players, guilds, events, and players who come back after a long time

  List<Ref<Questionnaire>> AllQuestionnaires;
  Map<int32_t, Ref<PlayerBriefInfo>> ReturnCallbackPlayerDict;  // friends whom he can call back
  Event<Player&, int32_t> OnFansCountUpdate;                    // how many they were before
  Event<Player&> OnFollowersCountUpdate, OnBothFollowCountUpdate;
  Event<> OnLikedCountUpdate;

  void SetFollowersCount(int32_t count) { Change(FollowersCount, count, OnFollowersCountUpdate, *this); }
  void SetFansCount(int32_t count) { Change(FansCount, count, OnFansCountUpdate, *this, int32_t{FansCount}); }
  void SetBothFollowCount(int32_t count) { Change(BothFollowCount, count, OnBothFollowCountUpdate, *this); }
  void SetLikedCount(int32_t count) { Change(LikedCount, count, OnLikedCountUpdate); }
  bool HasLikedToday(int32_t playerId) const;
  bool LikePlayer(int32_t playerId);  // False if he has liked that player today.
  void AddRecentlyPlayer(int32_t playerId);
  bool AddGuildInvite(int32_t guildId) { return GuildInviteList.Add(guildId); }
  bool RemoveGuildInvite(int32_t guildId) { return GuildInviteList.erase(guildId); }
  bool ClearGuildInvite();
  bool IsInReturnActivity() const;  // He has come back lately, so the events for such players are open to him.
  bool AnswerQuestionnaire(int32_t id) { return CompletedQuestionnaires.Add(id); }

  // What events keep of the player, each under its own key: a text, or a record (T) as JSON. A record is null if there
  // is none or its text can't be read. Sources that use records include core/json_utils.h.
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
