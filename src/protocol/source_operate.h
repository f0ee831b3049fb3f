/*
 * One long enumeration and no logic. Its numbers aren't written out but follow from the order of
 * the names, so that order is part of its meaning.
 */
#pragma once
// Where a gain or loss of the player comes from.

#include "core/describe.h"

// Counting starts at GameEnd = 0, and there is no entry for an unknown source: a field left at
// zero reads as GameEnd. Add new names behind Competition. One put in front of OpenChest would
// move it from 3 to 4, which so far means Debug. Some actions have separate entries for what is
// paid and what is received, such as SelectableItemUseCost and SelectableItemUseAward.
ENUM(DCSourceOperate, GameEnd, ActiveCollectionCost, CollectionTansfer, OpenChest, Debug, RewardChest, SellKitAward,
     Pay, Buy, ChestAward, TakeOff, Wear, SellKit, SeasonStart, RankAward, DailyProduct, BuyMoney, FirstPay,
     MakeDrawingCost, NextDrawing, MakeDrawing, PickEssences, RewardAd, BuyChest, SellAffectPropItemAward,
     UseAffectPropItemAward, AffectPropItemSell, AffectPropItemUse, BuyKeyPool, CompleteDrawingCost, Gift, Official,
     SelectableItemUseCost, SelectableItemSell, SelectableItemUseAward, DailyProductRefresh, MonthlyReward, Init,
     CelebrationExchangeCost, CelebrationExchange, Give, Share, Receive, Questionnaire, Cele_Christmas,
     Cele_ChristmasFinal, Cele_ChargeReward, Cele_MonthlyCard, BuyCelebration, LiveOrVideoAward, LiveGameBet,
     Cele_SignIn, Cele_Share, Cele_Task, BuyCollectionPackage, HeroLevelUpCost, SkillUpgradeCost, BuyBattlePassCost,
     BattleReward, BattleAdditionReward, BuyBattleLevelCost, CompleteTask, WeaponKitComposeCost, WeaponKitComposeAward,
     EssPoolUpgradeCost, BuyBattlePassLevelCost, BuyBattlePassLevelReward, BuyBattleLevelReward, LevelUp, GMGive,
     UseHeroExperienceCard, ResotreCreditScore, Accusation, Cele_KaiHei, CreateGuildCost, Expire, StartGame, BuySpray,
     SellSpray, SprayDeposit, SprayDepositBack, Roll, BossRoll, LastLongReturn, LastLongReturnSignIn,
     LastLongReturnCallback, BindOrvell, MailReward, BuyChestVoucher, BuyGrowthFund, GetGrowthFundReward,
     ProtectScoreCost, Cele_FanPai, ChangeGuildNameCost, ChangePlayerNameCost, CouponUseCost, CarnivalReward,
     CarnivalTicketCost, CarnivalTicketReward, Cele_SnowBall, Cele_RollDice, UseUsableItem, Cele_YearMonster,
     Cele_EverydayReward, Cele_Spysies, Competition)
