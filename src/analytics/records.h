/*
 * Plain data structs for messages that are filled in, sent and read elsewhere; there is no logic
 * in them. RECORD gets the struct, its base and its members, and can know just the members named
 * to it, so a new field has to be both declared and listed. Channel, Media, Simulator and Level
 * recur in many records, but at varying places, so set them by name. Numbers and enums start at
 * zero, which means that an unset value looks the same as a real zero.
 */
#pragma once
// Reports for the data-collection service; the client sends the first few only.

#include "core/log.h"
#include "guides/guide_progress.h"
#include "protocol/enums.h"
#include "protocol/message_bases.h"
#include "protocol/source_operate.h"

// Has to run before the first of these records is sent or read. A struct added below also needs a
// place in the list inside this function, and the compiler won't tell if it is left out.
void RegisterAnalyticsRecords();

// Declaring them is enough here, as the records hold them through Ref. Code that reads their
// members has to include the full definitions.
struct AccusationBehaviour;
struct ChestRewardData;

// ---- the client's own reports

ENUM(ShareType, Game = 41, Hero, Spray, MVP, LongImage, Record, Football, Spysies, Competition, Celebration)

ENUM(DCOperate, Register, ChangeName, ChangeIcon, Login, Reconnect, Disconnect, CreateTeam, JoinTeam, LeaveTeam,
     StartGame, EndGame, OpenEquipUI, CloseEquipUI, ActiveWeapon, EquipWeapon, Feedback, OpenCharacterUI,
     CloseCharacterUI, ActiveCharacter, ChangeGender, ChangeSpray, Follow, Unfollow, AddSpray, AddPhoto, EditSpray,
     CreatePlayer, MakeDrawing, CompleteDrawing, Charge, WeaponKitWear, WeaponKitTakeOff, WeaponKitSell, ShopBuy,
     ChangePassword, Like, UnLike, Shield, UnShield, BlockFansChat, BlockFansInvite, ShareGame, ShareHero, ShareSpray,
     SignIn, FinishTask, TaskStateChange, CharacterLevel, SkillLevel, EssencesSpd, EssencesMax, Compose, ClickMorvesh,
     RedeemGiftCode, RefuseChallenge, RefuseObserve, LastLongReturn, BuyGrowthFund, GetGrowthFundReward,
     ClickCelebrationLink)

struct LogStartGameRequest : RequestData {
  // There is no GameId, so this report can't be tied to one particular match; DCStartGameReq has
  // that id.
  int32_t PlayerId = 0, GameClassId = 0;
  bool IsPrivate = false;
  RECORD(LogStartGameRequest, RequestData, PlayerId, GameClassId, IsPrivate)
};
struct LogPickWeaponRequest : RequestData {
  // DCPickWeaponReq has the same three ids, and GameId besides.
  int32_t PlayerId = 0, GameClassId = 0, WeaponClassId = 0;
  RECORD(LogPickWeaponRequest, RequestData, PlayerId, GameClassId, WeaponClassId)
};
// Not a request itself, as its base shows. DCRegisterReq repeats all of its members one by one, so
// a member added here gets into that report only if it is added and copied there as well.
struct DeviceData : MySerializable {
  // A Text can also be absent, which isn't the same as empty. The members with an initializer are
  // empty from the start; DeviceId and Channel get no such value and depend on whoever fills the
  // record.
  Text DeviceId, Channel, DeviceModel = "", DeviceType = "", OperatingSystem = "", ProcessorType = "";
  // An int32_t ends at 2147483647, so 2 GiB counted in bytes (2147483648) would already overflow:
  // the size has to come in a larger unit.
  int32_t ProcessorCount = 0, MemorySize = 0;
  Text GraphicsDeviceName = "";
  int32_t GraphicsMemorySize = 0, GraphicsShaderLevel = 0;
  bool Simulator = false;
  Text Media;
  RECORD(DeviceData, MySerializable, DeviceId, Channel, DeviceModel, DeviceType, OperatingSystem, ProcessorType,
         ProcessorCount, MemorySize, GraphicsDeviceName, GraphicsMemorySize, GraphicsShaderLevel, Simulator, Media)
};
struct DCFeedbackReq : RequestData {
  int32_t PlayerId = 0, Level = 0, Option = 0;
  Text Feedback, Channel = "", Media = "";
  bool Simulator = false;
  RECORD(DCFeedbackReq, RequestData, PlayerId, Level, Option, Feedback, Channel, Media, Simulator)
};
struct PlayerDCOperateRequest : PlayerRequestData {
  // An unset Operate is 0, which is Register, so forgetting it looks like a valid report. The
  // numbers follow from the order of the list: Login is 3, and a name put in before it would make
  // it 4. Add new names at the end, so that numbers kept elsewhere stay right.
  DCOperate Operate{};
  Text P1, P2;
  RECORD(PlayerDCOperateRequest, PlayerRequestData, Operate, P1, P2)
};
// The leading :: is needed where a member has the same name as its type, since the member hides
// the type inside the struct; some records below do the same. The enum starts at 41, so Hero is 42
// and Celebration 50. The start value 0 is none of its names, which makes an unset member
// recognizable.
struct PlayerDCOperateShareRequest : PlayerRequestData {
  ::ShareType ShareType{};
  Text ShareChannel, Data;
  RECORD(PlayerDCOperateShareRequest, PlayerRequestData, ShareType, ShareChannel, Data)
};

// ---- accounts

struct DCLevelReq : RequestData {
  int32_t PlayerId = 0, Level = 0;
  Text Channel = "";
  bool Simulator = false;
  Text Media = "";
  RECORD(DCLevelReq, RequestData, PlayerId, Level, Channel, Simulator, Media)
};
struct DCRankReq : RequestData {
  int32_t PlayerId = 0, Rank = 0;
  Text Channel = "";
  bool Simulator = false;
  int32_t Level = 0;
  Text Media = "";
  RECORD(DCRankReq, RequestData, PlayerId, Rank, Channel, Simulator, Level, Media)
};
struct DCHideRankReq : RequestData {
  // An int32_t and not a bool like Simulator, so don't take for granted that it is just 0 or 1.
  int32_t PlayerId = 0, HideRank = 0;
  Text Channel = "";
  bool Simulator = false;
  int32_t Level = 0;
  Text Media = "";
  RECORD(DCHideRankReq, RequestData, PlayerId, HideRank, Channel, Simulator, Level, Media)
};
struct DCLoginReq : RequestData {
  int32_t PlayerId = 0;
  Text Version = "", Ip = "", Mac = "";
  int32_t Level = 0;
  Text Channel = "";
  bool Simulator = false;
  Text Media = "";
  bool Avemd5 = false;
  // RECORD_BASE instead of RECORD, as DCLoginQueryRep is derived from this record. No other struct
  // here is the base of another.
  RECORD_BASE(DCLoginReq, RequestData, PlayerId, Version, Ip, Mac, Level, Channel, Simulator, Media, Avemd5)
};
// DCDisconnectReq has the very same members; which of the two happened is told by the type of the
// record alone.
struct DCReconnectReq : RequestData {
  int32_t PlayerId = 0, Level = 0;
  Text Channel = "", Media = "";
  bool Simulator = false;
  RECORD(DCReconnectReq, RequestData, PlayerId, Level, Channel, Media, Simulator)
};
struct DCDisconnectReq : RequestData {
  int32_t PlayerId = 0, Level = 0;
  Text Channel = "", Media = "";
  bool Simulator = false;
  RECORD(DCDisconnectReq, RequestData, PlayerId, Level, Channel, Media, Simulator)
};
struct DCCountReq : RequestData {
  int32_t Count = 0;
  RECORD(DCCountReq, RequestData, Count)
};
struct DCRegisterReq : RequestData {
  int32_t PlayerId = 0;
  Text Version, Channel, Account, AccountType, DeviceModel = "", DeviceType = "", OperatingSystem = "";
  Text ProcessorType = "";
  int32_t ProcessorCount = 0, MemorySize = 0;
  Text GraphicsDeviceName = "";
  int32_t GraphicsMemorySize = 0, GraphicsShaderLevel = 0;
  Text DeviceId;
  bool Simulator = false;
  Text Media;
  RECORD(DCRegisterReq, RequestData, PlayerId, Version, Channel, Account, AccountType, DeviceModel, DeviceType,
         OperatingSystem, ProcessorType, ProcessorCount, MemorySize, GraphicsDeviceName, GraphicsMemorySize,
         GraphicsShaderLevel, DeviceId, Simulator, Media)
};
struct DCCreatePlayerReq : RequestData {
  Text Account, AccountType;
  int32_t PlayerId = 0;
  Text Channel;
  bool Simulator = false;
  Text Media;
  RECORD(DCCreatePlayerReq, RequestData, Account, AccountType, PlayerId, Channel, Simulator, Media)
};
struct DCChangeNameReq : RequestData {
  int32_t PlayerId = 0;
  Text Name;
  int32_t Level = 0;
  Text Channel = "", Media = "";
  bool Simulator = false;
  RECORD(DCChangeNameReq, RequestData, PlayerId, Name, Level, Channel, Media, Simulator)
};
struct DCChangeIconReq : RequestData {
  int32_t PlayerId = 0;
  Text Icon;
  int32_t Level = 0;
  Text Channel = "", Media = "";
  bool Simulator = false;
  RECORD(DCChangeIconReq, RequestData, PlayerId, Icon, Level, Channel, Media, Simulator)
};
struct DCChangeGenderReq : RequestData {
  int32_t PlayerId = 0;
  GenderType Gender{};
  int32_t Level = 0;
  Text Channel = "", Media = "";
  bool Simulator = false;
  RECORD(DCChangeGenderReq, RequestData, PlayerId, Gender, Level, Channel, Media, Simulator)
};
struct DCPlayerIntArrayReq : RequestData {
  int32_t PlayerId = 0, Level = 0;
  Text Channel = "", Media = "";
  List<int32_t> ValArray;
  bool Simulator = false;
  RECORD(DCPlayerIntArrayReq, RequestData, PlayerId, Level, Channel, Media, ValArray, Simulator)
};
struct DCQueryRep : ResponseData {
  int32_t PlayerId = 0;
  // Starts as a list without entries, so an answer that has no values can still be walked through.
  List<int32_t> ValArray = Empty;
  DateTime Time;
  RECORD(DCQueryRep, ResponseData, PlayerId, ValArray, Time)
};
struct DCQueryLoginRep : ResponseData {
  Text Ip, Channel, Media;
  DateTime Time;
  RECORD(DCQueryLoginRep, ResponseData, Ip, Channel, Media, Time)
};
// In spite of the Rep in its name it comes from DCLoginReq, and so from RequestData, not from
// ResponseData. RECORD names just Time, because the members of the login belong to the base.
struct DCLoginQueryRep : DCLoginReq {
  DateTime Time;
  RECORD(DCLoginQueryRep, DCLoginReq, Time)
};

// ---- terms of the servers' logs. No report of the client has them, but scripts may use them.

ENUM(DCDurationType, Login, Game, Wait)
ENUM(DCGuildOperation, Create, GetRecommend, Search, Enter, Exit, Kickout, Kickedout, AllowEnter, AllowedEnter, Modifer,
     RefuseEnter, RefusedEnter, TransferCaptain, BecomeCaptain, Applicant, SetViceCaptain, RemoveViceCaptain,
     BecomeViceCaptain, ViceCaptainRemoved, ChangeName, Invite, BeInvite, InviteEnter, InviteRefuse)

// ---- matches

ENUM(DCTeamOperate, Create, Join, Leave)

struct DCTeamReq : RequestData {
  int32_t PlayerId = 0, TeamId = 0;
  // Create is 0 here, but CreateTeam is 6 in DCOperate, so a value of one enum can't simply be
  // cast to the other.
  DCTeamOperate Operate{};
  int32_t Level = 0;
  Text Channel = "", Media = "";
  bool Simulator = false;
  RECORD(DCTeamReq, RequestData, PlayerId, TeamId, Operate, Level, Channel, Media, Simulator)
};
struct DCBuyWeaponReq : RequestData {
  int32_t PlayerId = 0, GameClassId = 0, WeaponId = 0, GameId = 0;
  RECORD(DCBuyWeaponReq, RequestData, PlayerId, GameClassId, WeaponId, GameId)
};
// DCEndGameReq has PlayerId and GameId too, and the pair connects a player's start with his end.
// TeamId is in this record only; the later one has just the flag InTeam.
struct DCStartGameReq : RequestData {
  int32_t PlayerId = 0, GameId = 0, GameClassId = 0;
  bool IsPrivate = false;
  int32_t TeamId = 0, Level = 0;
  ::GameStyle GameStyle{};
  int32_t GameRank = 0;
  bool RankingGame = false;
  Text Channel = "", Media = "";
  bool Simulator = false;
  RECORD(DCStartGameReq, RequestData, PlayerId, GameId, GameClassId, IsPrivate, TeamId, Level, GameStyle, GameRank,
         RankingGame, Channel, Media, Simulator)
};
struct DCEndGameReq : RequestData {
  int32_t PlayerId = 0, GameId = 0, GameClassId = 0;
  // Three separate flags, which are false until they are set. Win is therefore also false for a
  // match that hasn't ended, so read it together with End.
  bool Started = false, End = false, Win = false;
  int32_t Ranking = 0, KillCount = 0, DieCount = 0, Level = 0;
  ::GameStyle GameStyle{};
  int32_t GameRank = 0, SwitchCount = 0;
  float WaitDuration = 0, Duration = 0;
  Text Channel = "", Media = "";
  bool RankingGame = false;
  int32_t CharacterId = 0, SkinId = 0;
  bool InTeam = false;
  int32_t CharacterLevel = 0;
  bool Simulator = false, IsPrivate = false;
  int32_t Faction = 0, Score = 0, GameScore = 0, EvaScore = 0, GameScoreAdd = 0;
  RECORD(DCEndGameReq, RequestData, PlayerId, GameId, GameClassId, Started, End, Win, Ranking, KillCount, DieCount,
         Level, GameStyle, GameRank, SwitchCount, WaitDuration, Duration, Channel, Media, RankingGame, CharacterId,
         SkinId, InTeam, CharacterLevel, Simulator, IsPrivate, Faction, Score, GameScore, EvaScore, GameScoreAdd)
};
// Describes the match as a whole and so has no PlayerId. The results of a single player are in
// DCEndGameReq under the same GameId, with his Faction to compare with WinFaction.
struct DCGameReq : RequestData {
  int32_t GameId = 0, GameClassId = 0;
  bool Started = false, End = false;
  int32_t RobotCount = 0, WinFaction = 0;
  float WaitDuration = 0, Duration = 0;
  ::GameStyle GameStyle{};
  int32_t GameRank = 0;
  bool RankingGame = false, IsPrivate = false;
  RECORD(DCGameReq, RequestData, GameId, GameClassId, Started, End, RobotCount, WinFaction, WaitDuration, Duration,
         GameStyle, GameRank, RankingGame, IsPrivate)
};
struct DCPickWeaponReq : RequestData {
  int32_t PlayerId = 0, WeaponClassId = 0, GameClassId = 0, GameId = 0;
  RECORD(DCPickWeaponReq, RequestData, PlayerId, WeaponClassId, GameClassId, GameId)
};
struct DCXjlCompleteCountReq : RequestData {
  int32_t GameId = 0, Count = 0;
  RECORD(DCXjlCompleteCountReq, RequestData, GameId, Count)
};
struct DCGuideGameProgressReq : RequestData {
  int32_t PlayerId = 0, GameId = 0;
  GuideGameProgressType ProgressType{};
  RECORD(DCGuideGameProgressReq, RequestData, PlayerId, GameId, ProgressType)
};
struct DCGameStoreBuyReq : RequestData {
  // The four ids of DCBuyWeaponReq, with Money added.
  int32_t PlayerId = 0, GameId = 0, WeaponId = 0, Money = 0, GameClassId = 0;
  RECORD(DCGameStoreBuyReq, RequestData, PlayerId, GameId, WeaponId, Money, GameClassId)
};
struct DCBattleTask : RequestData {
  int32_t PlayerId = 0, Level = 0, TaskId = 0, TaskClassId = 0;
  ::TaskState TaskState{};
  Text Channel, Media;
  bool Simulator = false;
  RECORD(DCBattleTask, RequestData, PlayerId, Level, TaskId, TaskClassId, TaskState, Channel, Media, Simulator)
};
struct DCAccusationBehaviourReq : RequestData {
  int32_t GameId = 0, PlayerId = 0;
  // A Ref may be null, so a reader has to check it before using the behaviour.
  Ref<AccusationBehaviour> Behaviour;
  RECORD(DCAccusationBehaviourReq, RequestData, GameId, PlayerId, Behaviour)
};
struct DCGameBossReq : RequestData {
  int32_t GameId = 0, GameClassId = 0;
  bool End = false;
  int32_t BossId = 0;
  ::BossGameType BossGameType{};
  int32_t BossPlayerId = 0;
  List<int32_t> TeamMembers;
  // Plain numbers, whereas other records keep a point in time as a DateTime. Both need the same
  // unit and origin, or their difference isn't the length of the fight.
  int64_t StartTime = 0, EndTime = 0;
  bool ChallengeWin = false;
  RECORD(DCGameBossReq, RequestData, GameId, GameClassId, End, BossId, BossGameType, BossPlayerId, TeamMembers,
         StartTime, EndTime, ChallengeWin)
};
struct DCRollRewardReq : RequestData {
  RollRewardType Type{};
  int32_t Id = 0;
  // Being a list of maps, it keeps its entries apart, and the same key may occur in several of
  // them. Reward is a single map, where a key stands once: gains of 2 and 3 under one key have to
  // be added up to 5 first, or one of them is lost.
  List<Map<Text, int32_t>> Results;
  Map<int32_t, int32_t> Reward;
  RECORD(DCRollRewardReq, RequestData, Type, Id, Results, Reward)
};
struct DCCreditScoreReq : RequestData {
  // The changed, original and final values are separate members, and no code here derives one from
  // the others, so the sender has to set all three.
  int32_t GameId = 0, PlayerId = 0, ChangedVal = 0, OriginVal = 0;
  CreditScoreRuleType ChangeType{};
  int32_t GameClassId = 0, FinalVal = 0;
  RECORD(DCCreditScoreReq, RequestData, GameId, PlayerId, ChangedVal, OriginVal, ChangeType, GameClassId, FinalVal)
};

// ---- items, shop and payments

ENUM(DCWeaponKitOperate, Wear, Takeoff, Sell)

struct DCPlayerItemReq : RequestData {
  int32_t PlayerId = 0;
  PlayerItemType Type{};
  int32_t Value = 0, FinalValue = 0;
  DCSourceOperate SourceOperate{};
  int32_t Level = 0;
  Text Channel, Media;
  bool Simulator = false;
  DateTime Time;
  RECORD(DCPlayerItemReq, RequestData, PlayerId, Type, Value, FinalValue, SourceOperate, Level, Channel, Media,
         Simulator, Time)
};
struct DCActiveWeaponReq : RequestData {
  int32_t PlayerId = 0, WeaponClassId = 0;
  List<int32_t> ActiveWeaponIds;
  int32_t Level = 0;
  RECORD(DCActiveWeaponReq, RequestData, PlayerId, WeaponClassId, ActiveWeaponIds, Level)
};
struct DCEquipWeaponReq : RequestData {
  int32_t PlayerId = 0;
  // False until it is set, so a report that forgets it reads as taking the weapon off.
  // DCEquipCollectionReq has no such flag.
  bool Equip = false;
  int32_t WeaponClassId = 0;
  List<int32_t> EquipWeaponIds;
  int32_t Level = 0;
  RECORD(DCEquipWeaponReq, RequestData, PlayerId, Equip, WeaponClassId, EquipWeaponIds, Level)
};
struct DCActiveCharacterReq : RequestData {
  int32_t PlayerId = 0, CharacterClassId = 0;
  List<int32_t> ActiveCharacterIds;
  int32_t Level = 0;
  Text Channel = "", Media = "";
  bool Simulator = false;
  RECORD(DCActiveCharacterReq, RequestData, PlayerId, CharacterClassId, ActiveCharacterIds, Level, Channel, Media,
         Simulator)
};
struct DCWeaponKitReq : RequestData {
  int32_t PlayerId = 0, KitId = 0, WeaponId = 0;
  // Wear, Takeoff and Sell are 0, 1 and 2 here, while the matching names in DCOperate are 30, 31
  // and 32. Going from one enum to the other needs a conversion.
  DCWeaponKitOperate Operation{};
  int32_t Level = 0, WeaponLevel = 0, Slot = 0;
  Text Channel = "", Media = "";
  bool Simulator = false;
  RECORD(DCWeaponKitReq, RequestData, PlayerId, KitId, WeaponId, Operation, Level, WeaponLevel, Slot, Channel, Media,
         Simulator)
};
struct DCChargeReq : RequestData {
  Text OrderId, Channel, PayType;
  // A Decimal, because an amount such as 0.1 has no exact binary floating-point form, and sums of
  // many payments would drift. Add up amounts only where Currency is the same.
  Decimal Amount;
  Text Currency;
  int32_t ProductId = 0, ChargeDiamond = 0, PlayerId = 0, PlayerLevel = 0, PlayerDiamond = 0, PlayerMoney = 0;
  int32_t PlayerRank = 0;
  Text DeviceId, IP;
  bool Simulator = false;
  Text Media;
  RECORD(DCChargeReq, RequestData, OrderId, Channel, PayType, Amount, Currency, ProductId, ChargeDiamond, PlayerId,
         PlayerLevel, PlayerDiamond, PlayerMoney, PlayerRank, DeviceId, IP, Simulator, Media)
};
// OrderId is also in DCChargeReq and DCPayStepReq, so the reports about one order can be put
// together by it.
struct DCPayHistoryReq : RequestData {
  Text OrderId, Channel, PayType;
  int32_t PlayerId = 0;
  Decimal Amount;
  Text Currency;
  int32_t ProductId = 0;
  OrderState Status{};
  bool Simulator = false;
  Text Media;
  RECORD(DCPayHistoryReq, RequestData, OrderId, Channel, PayType, PlayerId, Amount, Currency, ProductId, Status,
         Simulator, Media)
};
struct DCChestAwardReq : RequestData {
  int32_t PlayerId = 0, Id1 = 0, Id2 = 0, Level = 0;
  // The list may be empty and its entries are Refs, which may be null; a reader has to cope with
  // both.
  List<Ref<ChestRewardData>> RewardList;
  Text Channel, Media;
  bool Simulator = false;
  RECORD(DCChestAwardReq, RequestData, PlayerId, Id1, Id2, Level, RewardList, Channel, Media, Simulator)
};
struct DCActiveCollectionReq : RequestData {
  int32_t PlayerId = 0, Level = 0;
  // The one flag in these records that starts as true. A report that doesn't set it tells of an
  // activation, so the opposite has to be set explicitly.
  bool IsActive = true;
  int32_t CollectionType = 0, CollectionId = 0;
  DCSourceOperate Source{};
  int32_t Amount = 0;
  Text Channel, Media;
  bool Simulator = false;
  RECORD(DCActiveCollectionReq, RequestData, PlayerId, Level, IsActive, CollectionType, CollectionId, Source, Amount,
         Channel, Media, Simulator)
};
struct DCEquipCollectionReq : RequestData {
  int32_t PlayerId = 0, Level = 0, CollectionId = 0;
  Text Channel, Media;
  bool Simulator = false;
  RECORD(DCEquipCollectionReq, RequestData, PlayerId, Level, CollectionId, Channel, Media, Simulator)
};
struct DCShopOperationReq : RequestData {
  int32_t PlayerId = 0, ProductId = 0;
  Text ProductType;
  int32_t Level = 0;
  // Cost can be understood only together with this, and costs of different types mustn't be
  // summed. As it is free text, the compiler finds no misspelling.
  Text CostType;
  Decimal Cost;
  Text ProductName, Channel = "", Media = "";
  bool Simulator = false;
  RECORD(DCShopOperationReq, RequestData, PlayerId, ProductId, ProductType, Level, CostType, Cost, ProductName, Channel,
         Media, Simulator)
};
struct DCGrowthFundRewardReq : RequestData {
  int32_t PlayerId = 0, CelebrationId = 0, RewardIndex = 0;
  RECORD(DCGrowthFundRewardReq, RequestData, PlayerId, CelebrationId, RewardIndex)
};
struct DCRedeemGiftCodeReq : RequestData {
  int32_t PlayerId = 0;
  Text GiftCode;
  int32_t GiftId = 0;
  RECORD(DCRedeemGiftCodeReq, RequestData, PlayerId, GiftCode, GiftId)
};
struct DCPayStepReq : RequestData {
  int32_t PlayerId = 0, ProductId = 0;
  // Step is free text and not an enum, so sender and reader have to agree on the exact spelling.
  // The same goes for State in DCOperateMailReq.
  Text Step, OrderId;
  RECORD(DCPayStepReq, RequestData, PlayerId, ProductId, Step, OrderId)
};

// ---- operations, chat, events and ads

struct DCOperateReq : RequestData {
  int32_t PlayerId = 0;
  DCOperate Operate{};
  int32_t Level = 0;
  Text Channel = "";
  bool Simulator = false;
  Text Media = "";
  RECORD(DCOperateReq, RequestData, PlayerId, Operate, Level, Channel, Simulator, Media)
};
struct DCClickMorvesh : RequestData {
  int32_t PlayerId = 0, Level = 0;
  Text Channel = "", Media = "";
  bool Simulator = false;
  RECORD(DCClickMorvesh, RequestData, PlayerId, Level, Channel, Media, Simulator)
};
struct DCAdUserOperationReq : RequestData {
  int32_t PlayerId = 0;
  AdPlacement Placement{};
  AdUserOperation AdOperation{};
  Text Channel = "", Media = "";
  RECORD(DCAdUserOperationReq, RequestData, PlayerId, Placement, AdOperation, Channel, Media)
};
struct DCAdABTestReq : RequestData {
  AdPlacement Placement{};
  int32_t PlayerId = 0;
  bool IsOpen = false;
  int32_t Limit = 0;
  float Cd = 0;
  RECORD(DCAdABTestReq, RequestData, Placement, PlayerId, IsOpen, Limit, Cd)
};
struct DCOperateMailReq : RequestData {
  int32_t PlayerId = 0;
  int64_t MailId = 0;
  Text State, Param;
  RECORD(DCOperateMailReq, RequestData, PlayerId, MailId, State, Param)
};
struct DCQuestionnaireReq : RequestData {
  // There is room for one question, so a questionnaire with 5 questions takes 5 records with the
  // same QuestionnaireId.
  int32_t PlayerId = 0, QuestionnaireId = 0, QuestionId = 0;
  Text Answer, OtherAnswer, Channel, Media;
  bool Simulator = false;
  RECORD(DCQuestionnaireReq, RequestData, PlayerId, QuestionnaireId, QuestionId, Answer, OtherAnswer, Channel, Media,
         Simulator)
};
struct DCChatReq : RequestData {
  int32_t PlayerId = 0;
  Text PlayerName;
  // ChannelType is a number and not the Channel of the other records, which is a Text; this record
  // has no such member.
  int32_t ChannelType = 0, TargetId = 0;
  Text Content;
  DateTime Time;
  RECORD(DCChatReq, RequestData, PlayerId, PlayerName, ChannelType, TargetId, Content, Time)
};
struct DCClickLinkReq : RequestData {
  int32_t PlayerId = 0, CelebrationId = 0;
  Text Link;
  RECORD(DCClickLinkReq, RequestData, PlayerId, CelebrationId, Link)
};
struct DCSignInReq : RequestData {
  int32_t PlayerId = 0, CelebrationId = 0, Count = 0;
  RECORD(DCSignInReq, RequestData, PlayerId, CelebrationId, Count)
};
struct DCOperateShareReq : RequestData {
  int32_t PlayerId = 0;
  // The same enum as ShareType in PlayerDCOperateShareRequest, but under another name: copying
  // members by equal names would miss it and leave 0. ShareChannel and Data are called the same in
  // both.
  ShareType Operate{};
  int32_t Level = 0;
  Text Channel = "";
  bool Simulator = false;
  Text Media = "", ShareChannel, Data;
  RECORD(DCOperateShareReq, RequestData, PlayerId, Operate, Level, Channel, Simulator, Media, ShareChannel, Data)
};
struct DCGMBanBlockReq : RequestData {
  Text GM, Operation;
  int32_t PlayerId = 0;
  // A float holds whole numbers exactly up to 16777216. If it counts seconds, that is about 194
  // days, and longer times may be rounded.
  float BanBlockTime = 0;
  Text Content;
  DateTime Time;
  RECORD(DCGMBanBlockReq, RequestData, GM, Operation, PlayerId, BanBlockTime, Content, Time)
};
