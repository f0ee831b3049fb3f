// Who pays gets something. A player who has reached every limit asks for all that costs anything. Each request must
// either be refused and change nothing, or bring him something besides the price: an item, a level, another currency or
// a step of an event. New requests with a price belong in this table.

#include <regex>

#include "collection/essences_pool_manager.h"
#include "collection/hero_level_manager.h"
#include "collection/item_state.h"
#include "collection/records.h"
#include "events/celebration_manager.h"
#include "events/event_requests.h"
#include "progression/season_manager.h"
#include "protocol/req_type.h"
#include "server/shop.h"
#include "shop_fixture.h"

namespace {

struct Payment {
  const char* name;
  int32_t reqType;
  Payload (*request)(Player& payer);
};

// Owns all, has raised all, and can pay any price.
void ReachEveryLimit(Player& player) {
  for (int32_t type = 0; type <= static_cast<int32_t>(CollectionType::WeaponSkin); ++type) {
    for (auto& info : CollectionManager::GetCollectionsByType(static_cast<CollectionType>(type)))
      if (ItemState::CanReceive(player, *info) && info->CollectionType != CollectionType::PlayerItem)
        Give(player, {{info->Id, info->CanOverlap ? 50 : 1}}, DCSourceOperate::Debug);
  }
  for (auto& [hero, indexes] : player.FindCollectionsByType(CollectionType::Character)) {
    player.SetHeroExp(hero, HeroLevelManager::GetMaxExp(hero));
    for (int32_t skill : HeroSkillLevelManager::GetSkillByHero(hero))
      player.SetSkillLevel(skill, HeroSkillLevelManager::GetMaxLevel(skill));
  }
  player.EssencesPoolSpdLevel = EssencesPoolManager::SpdMaxLevel;
  player.EssencesPoolMaxLevel = EssencesPoolManager::MaxMaxLevel;
  auto& season = *SeasonManager::GetSeasonInfo(player.Season);
  player.ItemDict[PlayerItemType::BattleExp] = SeasonManager::GetAddBattleExp(season.MaxLevel, season.Id);
  using enum PlayerItemType;
  for (auto currency : {Money, Diamond, Essences, BlackCoin, CostumeVoucher}) player.ItemDict[currency] = 500'000;
  player.ItemDict[Key] = 900;
}

int32_t EventOf(CelebrationType type) { return CelebrationManager::FindActiveCelebration(DateTime::Now(), type)->ID; }
int32_t EntryOf(const Player& player, int32_t id) { return player.FindCollectionsById(id)[0]; }

Payload Purchase(int32_t id, PlayerItemType currency) {
  auto req = New<PlayerCollectionActiveRequest>();
  req->Id = id;
  req->PayCurrency = currency;
  req->Count = 1;
  return req;
}

Payload DailyPurchase(const Text& type, int32_t slot, PlayerItemType currency) {
  auto req = New<PlayerBuyDailyProductRequest>();
  req->DailyProductType = type;
  req->Slot = slot;
  req->Currency = currency;
  return req;
}

using R = ReqType;
using Currency = PlayerItemType;
const Payment kPayments[] = {
    {"Costume", R::PLAYER_COLLECTION_ACTIVE, [](auto&) { return Purchase(2020, Currency::Diamond); }},
    {"Hero", R::PLAYER_COLLECTION_ACTIVE, [](auto&) { return Purchase(103, Currency::Money); }},
    {"Trumpet", R::PLAYER_COLLECTION_ACTIVE, [](auto&) { return Purchase(5900, Currency::Money); }},
    {"ShowcaseCostume", R::PLAYER_BUY_DAILY_PRODUCT, [](auto&) { return DailyPurchase("Toy", 0, Currency::Diamond); }},
    {"DailyItem", R::PLAYER_BUY_DAILY_PRODUCT, [](auto&) { return DailyPurchase("Item", 0, Currency::Diamond); }},
    {"RefreshOfDailyProducts", R::PLAYER_REFRESH_DAILY_PRODUCT, [](auto&) { return Payload(Text("Daily")); }},
    {"RefreshOfTheShowcase", R::PLAYER_REFRESH_DAILY_PRODUCT, [](auto&) { return Payload(Text("Toy")); }},
    {"Package", R::PLAYER_BUY_COLLECTION_PACKAGE, [](auto&) { return Payload(1); }},
    {"Chest", R::PLAYER_BUY_CHEST, [](auto&) { return Payload(1); }},
    {"KeyChest", R::PLAYER_OPEN_CHEST, [](auto&) { return Payload(List{1}); }},
    {"IronChests", R::PLAYER_OPEN_CHEST, [](auto&) { return Payload(List{5001, 2}); }},
    {"CostumeChest", R::PLAYER_OPEN_CHEST, [](auto&) { return Payload(List{5002, 10}); }},
    {"Capsule", R::PLAYER_OPEN_CHEST, [](auto&) { return Payload(List{5003, 1}); }},
    {"Gold", R::PLAYER_BUY_MONEY, [](auto&) { return Payload(1); }},
    {"KeyPool", R::PLAYER_BUY_KEY_POOL, [](auto&) { return Payload(); }},
    {"Choice", R::PLAYER_USE_SELECTABLE_ITEM, [](auto& player) { return Payload(List{EntryOf(player, 5400), -1}); }},
    {"LentCostume", R::PLAYER_USE_USABLE_ITEM, [](auto& player) { return Payload(List{EntryOf(player, 6600)}); }},
    {"GoldCard", R::PLAYER_USE_AFFECT_PROP_ITEM, [](auto&) { return Payload(5300); }},
    {"PoolCard", R::PLAYER_USE_AFFECT_PROP_ITEM, [](auto&) { return Payload(5301); }},
    {"HeroLevel", R::PLAYER_HERO_LEVEL_UP, [](auto&) { return Payload(List{100, 500}); }},
    {"SkillLevel", R::PLAYER_HERO_SKILL_UPGRADE, [](auto&) { return Payload(10001); }},
    {"PoolSpeed", R::PLAYER_ESS_POOL_SPD_UPGRADE, [](auto&) { return Payload(); }},
    {"PoolSize", R::PLAYER_ESS_POOL_MAX_UPGRADE, [](auto&) { return Payload(); }},
    {"Pass", R::PLAYER_BUY_SEASON_BATTLE_PASS, [](auto&) { return Payload(false); }},
    {"PassWithLevels", R::PLAYER_BUY_SEASON_BATTLE_PASS, [](auto&) { return Payload(true); }},
    {"PassLevels", R::PLAYER_BUY_BATTLE_LEVEL,
     [](auto& player) {
       player.HasBattlePass = true;
       return Payload(1);
     }},
    {"GrowthFund", R::PLAYER_BUY_GROWTH_FUND, [](auto&) { return Payload(EventOf(CelebrationType::GrowthFund)); }},
    {"Dice", R::PLAYER_ROLL_DICE, [](auto&) { return Payload(List{EventOf(CelebrationType::RollDice)}); }},
    {"LuckyDraw", R::PLAYER_CELEBRATION_OP, [](auto&) { return Payload(List{EventOf(CelebrationType::Spysies)}); }},
    {"Card", R::PLAYER_CELE_FANPAI,
     [](auto&) { return Payload(List<int32_t>{OperPlayerFanPai::Flip, EventOf(CelebrationType::FanPai), 0}); }},
};

struct FairPrice : ShopTest {
  // All that his record tells, a line for each value. What he owns has a line for each piece, so that a loss and a gain
  // don't cancel each other.
  static std::set<std::string> AllOf(const Player& player) {
    std::set<std::string> lines;
    auto add = [&](auto& self, const std::string& path, const Json& value) -> void {
      if (value.IsObject()) {
        for (auto& [key, member] : value.AsObject()) self(self, path + '/' + std::string(key), member);
      } else {
        lines.insert(path + ' ' + value.ToString());
      }
    };
    add(add, "", RecordToJson(&player));
    std::erase_if(lines, [](auto& line) { return line.starts_with("/Tasks "); });  // They come and go by the clock.
    return lines;
  }
  static std::map<PlayerItemType, int32_t> Purse(const Player& player) {
    std::map<PlayerItemType, int32_t> purse;
    for (auto& [type, amount] : player.ItemDict) purse[type] = amount;
    return purse;
  }
  void Pay(const Payment& payment);
};

void FairPrice::Pay(const Payment& payment) {
  OtherClient client(*this, payment.name);
  auto& payer = server.GetPlayerToChange(client.id);
  ReachEveryLimit(payer);
  Wait(0.1);  // Some titles follow from what he owns.
  auto request = payment.request(payer);
  auto all = AllOf(payer);
  auto purse = Purse(payer);
  std::map<int32_t, int32_t> items;
  for (auto& [index, entry] : payer.CollectionDict) items[entry->Id] += entry->Count;
  int32_t passLevel = payer.BattleLevel();

  auto reply = client.SendRequest(payment.reqType, request);
  std::vector<std::string> changes;
  std::ranges::set_symmetric_difference(all, AllOf(payer), std::back_inserter(changes));
  if (reply.errCode != 0) {
    EXPECT_EQ(changes, std::vector<std::string>()) << "refused by " << reply.errCode;
    return;
  }

  std::vector<std::string> gains;
  for (auto& [type, amount] : Purse(payer)) {
    bool counts = type != PlayerItemType::BattleExp || payer.BattleLevel() > passLevel;
    if (counts && amount > purse[type]) gains.emplace_back(NameOf(type));
  }
  std::map<int32_t, int32_t> itemsNow;
  for (auto& [index, entry] : payer.CollectionDict) itemsNow[entry->Id] += entry->Count;
  for (auto& [id, count] : itemsNow)
    if (count > items[id]) gains.push_back(std::to_string(id));
  // Anything else that isn't a price: a level, a state of an event, new products.
  static const std::regex mayBePrice("^/(ItemDict|CollectionDict|CollectionIndex|RewardTimes|RewardAtTimes|Last)");
  for (auto& line : changes)
    if (!std::regex_search(line, mayBePrice)) gains.push_back(line);
  EXPECT_FALSE(gains.empty()) << "paid for nothing";
}

TEST_F(FairPrice, BringsSomethingOrIsRefused) {
  for (auto& payment : kPayments) {
    SCOPED_TRACE(payment.name);
    Pay(payment);
  }
}

}  // namespace
