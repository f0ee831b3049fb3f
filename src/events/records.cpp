/*
 * Hands the record types of the seasonal events to the protocol's registry in one call, covering
 * what is kept of a player as well as the requests, replies and pushes.
 */
#include "events/records.h"

#include "protocol/register_records.h"

// A record that isn't listed can't be sent or read. The order of the list doesn't matter.
void RegisterEventsRecords() {
  // The types are template arguments, so a new RECORD struct in records.h is registered only once
  // its name is added here. That includes types that occur only inside others, such as DayInfo in
  // PlayerMonthlyCardInfo.
  RegisterRecords<
      PlayerTmpInfoMsg, PlayerCelebrationInfoMsg, DayInfo, PlayerSignInOldRewardInfo, PlayerSignInRewardInfo,
      PlayerEverydayRewardInfo, PlayerSignInOldRequest, PlayerSignInOldResponse, PlayerReturnCallbackInfo,
      OldPlayerCheckRequest, OldPlayerSendRewardRequest, OldPlayerPayReturnRequest, PlayerLastLongReturnMsg,
      PlayerReturnCallbackListMsg, PlayerReturnCallbackResponse, PlayerChargeRewardInfo, ChargeRewardResponse,
      PlayerGrowthFundInfo, PlayerMonthlyCardInfo, PlayerBuyCelebrationResponse, PlayerGrowthFundResponse,
      PlayerFanPaiResult, PlayerShareRewardInfo, PlayerKaiHeiInfo, PlayerFanPaiInfo, PlayerExchangeResponse, SBArea,
      SBAreaShort, SBPlayer, PlayerSnowBallInfo, SnowBallInfoResponse, SnowBallAreaInfoResponse, YearMonsterCard,
      YearMonsterCharacter, PlayerYearMonsterInfo, YearMonsterCardPlayResponse, PlayerRollDiceInfo,
      PlayerRollDiceResponse, PlayerChristmasData, PlayerSpysiesInfo, PlayerValentinesDayInfo, SpysiesRewardResponse>();
}
