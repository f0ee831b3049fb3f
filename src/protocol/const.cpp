/*
 * Defines the tables that the header can only declare, since the enumerators they use come from
 * protocol/enums.h; the constant maps are filled once, but the diamond packs are built anew on
 * each call because IAP_PREFIX can change at run time.
 */
#include "protocol/const.h"

#include "protocol/enums.h"

// Two amounts at this cap add up to 1,999,999,998, which still fits in an int32_t.
static constexpr int32_t kMaxAmount = 999'999'999;

const Map<PlayerItemType, int32_t> Const::PlayerItemMaxValue = {
    {PlayerItemType::Money, kMaxAmount},     {PlayerItemType::Diamond, kMaxAmount},
    {PlayerItemType::BlackCoin, kMaxAmount}, {PlayerItemType::CostumeVoucher, kMaxAmount},
    {PlayerItemType::Score, kMaxAmount},     {PlayerItemType::HideScore, kMaxAmount},
    {PlayerItemType::Exp, kMaxAmount},       {PlayerItemType::Medal, kMaxAmount},
    {PlayerItemType::Key, kMaxAmount},       {PlayerItemType::Essences, kMaxAmount},
    {PlayerItemType::BattleExp, kMaxAmount}, {PlayerItemType::Chest, 5},
    {PlayerItemType::CreditScore, 100},
};

const Map<PlayerPropType, int32_t> Const::DEF_PLAYER_PROP = {
    {PlayerPropType::KeyPoolMax, 300},
    {PlayerPropType::KeyPoolSpd, 12},
    {PlayerPropType::KeyPoolMax2, 1000},
    {PlayerPropType::KeyPoolSpd2, 6},
};

const Map<ImageType, int32_t> Const::MAX_IMAGE = {{ImageType::Photo, 6}, {ImageType::Spray, 8}};

// How many diamonds each pack of the store holds, by the pack's identifier there.
Map<Text, int32_t> Const::IAP_PRODUCT_INFO() {
  Map<Text, int32_t> diamonds{Empty};
  // Tier "30" gives the key IAP_PREFIX + "diamond.30" with 330 diamonds.
  for (auto [tier, count] : {std::pair{"6", 60}, {"30", 330}, {"68", 800}, {"128", 1600}, {"328", 4300}, {"648", 9000}})
    diamonds[IAP_PREFIX + "diamond." + tier] = count;
  return diamonds;
}
