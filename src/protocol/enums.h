/*
 * Plain sets of named numbers, with no logic of their own. An enumerator without a number gets the
 * one after its neighbour on the left, and the first gets 0. So PlayerItemType, which starts at
 * Money = 1, has Score = 2 and Diamond = 5. Where such a number leaves the program, a new name
 * belongs at the end, as one put in the middle shifts all behind it.
 */
#pragma once
// Enumerations that the records of several subsystems carry.

#include "core/describe.h"

// The same name can have different numbers in two of these enumerations: KeyPool is 0 here and in
// AdRewardItemType, but 12 in PlayerItemType. Translate by name and don't cast from one to the
// other. What a zeroed field means differs too: in MailState it is None, but in CollectionType it
// is Character, as None is 255 there.
ENUM(AdPlacement, KeyPool, LobbyFlyer)
ENUM(AdRewardItemType, KeyPool, Money, Diamond, BlackCoin)
ENUM(AdUserOperation, WatchReward, ClickReward, GivenReward, AbandonReward, CloseRewrad, CompensateReward,
     CompensateRewardNormal)
ENUM(BossGameType, Challenge, Cosplay)
ENUM(C4State, Drop, Pickup, Start, Explode, Dispose)
ENUM(ChildProtectLevel, Uncertified, Child, Young, Adult, Senior)
ENUM(CollectionParamType, CollectionParam, ExpireTime, SelectableItem, Count)
ENUM(CollectionType, Character, Emotion, ExtraAnimation, Spray, WinAction, LoseAction, MVPAction, CharacterSkin,
     PlayerIcon, Voice, WeaponKit, PlayerItem, Chest, Drawing, AffectPropItem, SelectableItem, Celebration, Decoration,
     RandomReward, SkillBook, GameToy, HeroExperienceCard, Title, ProtectScoreCard, BossTicket, ChestVoucher,
     ChangeNameCard, Coupon, CarnivalHeroCard, UsableItem, WeaponSkin, None = 255)
ENUM(CreditScoreRuleType, None, FeedEnemy, HurtFriend, CatchFriend, NoOperate, LongOffline, ForceExitGame, CompleteGame)
ENUM(GameListType, Ranking, Joy, Private, Boss, Activity, Novice, Solo, Guild, Competition)
ENUM(GameStyle, Normal, First, Second, Third, Compensate)
ENUM(GameStyleRate, Bad, Good, Excellent)
ENUM(GenderType, Female, Male)
ENUM(GiftType, FirstChargeGift, GiftCode, ShareGift, ShareHeroGift)
ENUM(ImageState, Wait, Pass, Block)
ENUM(ImageType, Photo, Spray)
ENUM(KeyReason, Win, Lose, Mvp, First, Pool, Ranking, GameScore, RankOffset, ValentinesDay, HighCreditScore, Carnival)
ENUM(MailState, None, Read, Reward, Delete, Invalid, Exceed)
ENUM(NoticeType, Immediately, Delay, Lobby)
ENUM(OrderState, Wait, Success, Finish, WaitVerify, VerifyFaild, Exception, Timeout)
ENUM(PlayerItemType, Money = 1, Score, Exp, HideScore, Diamond, Medal, Chest, Key, Essences, BattleExp, BlackCoin,
     KeyPool, CreditScore, CostumeVoucher)
ENUM(PlayerPropType, KeyPoolMax, KeyPoolSpd, KeyPoolMax2, KeyPoolSpd2)
ENUM(PlayerStatus, None, InTeam, InSpray, InGame, InChallenge, InGuildChallenge, InGuildTeam, InCompetition,
     InCompetitionGameCountDown)
ENUM(RollRewardType, BossChallenge)
ENUM(TaskState, Working, Completed, Received, Expired, Replaced, Removed)
ENUM(TeamStatus, Idle, Game)
