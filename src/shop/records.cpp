/*
 * Enters the record types that records.h declares with RECORD or RECORD_BASE into the protocol's
 * registry, in one call that takes no values, only the types.
 */
#include "shop/records.h"

#include "protocol/register_records.h"

// A record that isn't listed can't be sent or read. The order of the list doesn't matter.
void RegisterShopRecords() {
  // Records that travel inside others need their own entry too, such as AdRewardItem within
  // PlayerUpdateAdRewardMsg, and so does PlayerCheckiOSIAPRequest beside the two requests derived
  // from it. AllDiscountData and ABTestConfig are left out because they aren't MySerializable
  // records: the first is read from the JSON text in an activity's Data.
  RegisterRecords<ActivityData, ActivityGetResponse, PlayerCreateOrderRequest, PlayerCheckiOSIAPRequest,
                  PlayerCheckiOSIAPStartRequest, PlayerCheckiOSIAPEndRequest, PayOrder, PlayerGiftMsg,
                  PlayerAwardProductRequest, PlayerGiftCodeRequest, PlayerAdOperationRequest, PlayerAdOperationResponse,
                  PlayerUpdateAdRewardMsg, PlayerCheckAdRewardRequest, AdRewardItem, PlayerInitAdAbTestRequest,
                  PlayerOpenChestResponse, PlayerOpenKeyChestResponse, PlayerOpenChestRequest, PlayerRewardChestRequest,
                  PlayerRewardChestMsg, DailyRewardChestRequest, DailyRewardChestResponse, PlayerKeyPoolUpdateMsg,
                  PromotionGiftDailyData, PromotionGiftLimitTimeData, PromotionGiftNewHeroData, PromotionGiftNormalData,
                  PromotionGiftOnceData, PlayerPromotionGiftNormalMsg, PlayerPromotionGiftDailyMsg,
                  PlayerPromotionGiftNewHeroMsg, PlayerPromotionGiftOnceMsg, PlayerPromotionGiftLimitTimeMsg,
                  DailyPromotionGiftListResponse, PlayerDailyProductResponse, PlayerFillDailyProductMsg,
                  PlayerBuyDailyProductRequest, MonthlyRewardInfo, MonthlyRewardInfoGetResponse,
                  MonthlyRewardReceiveResponse, PlayerMonthlyRewardInfoMsg>();
}
