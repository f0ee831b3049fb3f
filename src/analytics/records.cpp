#include "analytics/records.h"

#include "protocol/register_records.h"

// A record that isn't listed can't be sent or read. The order of the list doesn't matter.
void RegisterAnalyticsRecords() {
  RegisterRecords<LogStartGameRequest, LogPickWeaponRequest, DeviceData, DCFeedbackReq, PlayerDCOperateRequest,
                  PlayerDCOperateShareRequest, DCLevelReq, DCRankReq, DCHideRankReq, DCLoginReq, DCReconnectReq,
                  DCDisconnectReq, DCCountReq, DCRegisterReq, DCCreatePlayerReq, DCChangeNameReq, DCChangeIconReq,
                  DCChangeGenderReq, DCPlayerIntArrayReq, DCQueryRep, DCQueryLoginRep, DCLoginQueryRep, DCTeamReq,
                  DCBuyWeaponReq, DCStartGameReq, DCEndGameReq, DCGameReq, DCPickWeaponReq, DCXjlCompleteCountReq,
                  DCGuideGameProgressReq, DCGameStoreBuyReq, DCBattleTask, DCAccusationBehaviourReq, DCGameBossReq,
                  DCRollRewardReq, DCCreditScoreReq, DCPlayerItemReq, DCActiveWeaponReq, DCEquipWeaponReq,
                  DCActiveCharacterReq, DCWeaponKitReq, DCChargeReq, DCPayHistoryReq, DCChestAwardReq,
                  DCActiveCollectionReq, DCEquipCollectionReq, DCShopOperationReq, DCGrowthFundRewardReq,
                  DCRedeemGiftCodeReq, DCPayStepReq, DCOperateReq, DCClickMorvesh, DCAdUserOperationReq, DCAdABTestReq,
                  DCOperateMailReq, DCQuestionnaireReq, DCChatReq, DCClickLinkReq, DCSignInReq, DCOperateShareReq,
                  DCGMBanBlockReq>();
  // Scripts find a type by the records that have it as a member. No record has one of these two.
  MakeKnownToScripts(ValueTypeOf<DCDurationType>::value);
  MakeKnownToScripts(ValueTypeOf<DCGuildOperation>::value);
}
