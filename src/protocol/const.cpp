#include "protocol/const.h"

#include "protocol/enums.h"

static constexpr int32_t kMuch = 999'999'999;

const Map<PlayerItemType, int32_t> Const::PlayerItemMaxValue = {
    {PlayerItemType::Money, kMuch},     {PlayerItemType::Diamond, kMuch},
    {PlayerItemType::BlackCoin, kMuch}, {PlayerItemType::CostumeVoucher, kMuch},
    {PlayerItemType::Score, kMuch},     {PlayerItemType::HideScore, kMuch},
    {PlayerItemType::Exp, kMuch},       {PlayerItemType::Medal, kMuch},
    {PlayerItemType::Key, kMuch},       {PlayerItemType::Essences, kMuch},
    {PlayerItemType::BattleExp, kMuch}, {PlayerItemType::Chest, 5},
    {PlayerItemType::CreditScore, 100},
};

const Map<PlayerPropType, int32_t> Const::DEF_PLAYER_PROP = {
    {PlayerPropType::KeyPoolMax, 300},
    {PlayerPropType::KeyPoolSpd, 12},
    {PlayerPropType::KeyPoolMax2, 1000},
    {PlayerPropType::KeyPoolSpd2, 6},
};

const Map<ImageType, int32_t> Const::MAX_IMAGE = {{ImageType::Photo, 6}, {ImageType::Spray, 8}};

Map<Text, int32_t> Const::IAP_PRODUCT_INFO() {
  Map<Text, int32_t> diamonds{Empty};
  for (auto [tier, count] : {std::pair{"6", 60}, {"30", 330}, {"68", 800}, {"128", 1600}, {"328", 4300}, {"648", 9000}})
    diamonds[IAP_PREFIX + "diamond." + tier] = count;
  return diamonds;
}
