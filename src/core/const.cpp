/*
 * Fills fixed tables of limits, defaults and purchase amounts. The three constants are built
 * during static initialization, so static initializers in other sources can't rely on finding them
 * filled; the product table is built anew by each call.
 */
#include "core/const.h"

namespace {
// Two such amounts add up to 1,999,999,998, which still fits into int32_t.
constexpr int32_t kMuch = 999'999'999;

// The numbers are cast to E unchecked, and one listed twice keeps its last value.
template <class E>
Map<E, int32_t> ByNumber(std::initializer_list<std::pair<int32_t, int32_t>> entries) {
  Map<E, int32_t> map{Empty};
  for (auto [number, value] : entries) map[static_cast<E>(number)] = value;
  return map;
}
}  // namespace

const Map<PlayerItemType, int32_t> Const::PlayerItemMaxValue = ByNumber<PlayerItemType>({
    {1, kMuch},   // Money
    {5, kMuch},   // Diamond
    {11, kMuch},  // BlackCoin
    {14, kMuch},  // CostumeVoucher
    {2, kMuch},   // Score
    {4, kMuch},   // HideScore
    {3, kMuch},   // Exp
    {6, kMuch},   // Medal
    {8, kMuch},   // Key
    {9, kMuch},   // Essences
    {10, kMuch},  // BattleExp
    {7, 5},       // Chest
    {13, 100},    // CreditScore
});

const Map<PlayerPropType, int32_t> Const::DEF_PLAYER_PROP = ByNumber<PlayerPropType>({
    {0, 300},   // KeyPoolMax
    {1, 12},    // KeyPoolSpd
    {2, 1000},  // KeyPoolMax2
    {3, 6},     // KeyPoolSpd2
});

const Map<ImageType, int32_t> Const::MAX_IMAGE = ByNumber<ImageType>({
    {0, 6},  // Photo
    {1, 8},  // Spray
});

Map<Text, int32_t> Const::IAP_PRODUCT_INFO() {
  Map<Text, int32_t> diamonds{Empty};
  // The tier ends the key: "30" gives IAP_PREFIX + "diamond.30" with the value 330.
  for (auto [tier, count] : {std::pair{"6", 60}, {"30", 330}, {"68", 800}, {"128", 1600}, {"328", 4300}, {"648", 9000}})
    diamonds[IAP_PREFIX + "diamond." + tier] = count;
  return diamonds;
}
