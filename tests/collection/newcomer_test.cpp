// What the content holds is there for somebody who has just come and pays no real money.

#include <map>
#include <regex>

#include "account/player_level_manager.h"
#include "battle/modes/boss_manager.h"
#include "collection/drawing_manager.h"
#include "collection/item_tables.h"
#include "collection/new_marks.h"
#include "collection_fixture.h"
#include "engine/template.h"
#include "events/celebration_manager.h"
#include "events/event_rules.h"
#include "model/formula.h"
#include "progression/battle_pass.h"
#include "progression/player_rank_manager.h"
#include "progression/task_manager.h"
#include "shop/chest_manager.h"
#include "shop/daily_products.h"
#include "shop/shop_manager.h"

namespace {

using Reasons = std::map<std::string_view, std::string_view>;

// The short lists of what may be otherwise.
const Reasons kNeverHis = {{"HideScore", "the servers' own measure"}};
// The keys are names of types, while the list above has names of items. The reasons are for the
// reader; the test asks only whether a name is in the list.
const Reasons kWithoutAMark = {{"PlayerIcon", "everybody may choose any"},
                               {"PlayerItem", "counted on top of the pages"},
                               {"RandomReward", "drawn as it comes"},
                               {"Spray", "among his pictures"},
                               {"WeaponSkin", "the weapons' dots tell of them"}};

// Works out which ids a player can reach. Plays puts in what comes without conditions, and GoesOn
// adds what follows from it until a round brings nothing new. Amounts, weights and chances are
// left aside: an item counts as reached once it can come at all.
struct StartingOut : CollectionTest {
  void SetUp() override {
    server.newPlayersAreBeginners = true;
    CollectionTest::SetUp();
  }

  // Reads the types from the names of the enum, so that a new type is tested without a change
  // here.
  static std::vector<CollectionType> AllTypes() {
    std::vector<CollectionType> types;
    for (auto& [name, type] : EnumNames::Of(EnumList(CollectionType())).Entries())
      types.push_back(static_cast<CollectionType>(type));
    return types;
  }
  // Add tells whether the id was new. The |= keeps an earlier success, so that a known id that
  // comes later does not end the rounds too soon.
  void Get(int32_t id) { grows |= got.Add(id); }
  void Get(const Reward& items) {
    for (auto& [id, count] : items) Get(id);
  }
  // Takes the id of a reward, not of an item. An id without a reward adds nothing, so callers may
  // try ids that do not exist.
  void GetFixed(int32_t rewardId) {
    if (auto reward = RewardConfigManager::GetReward(rewardId)) Get(*reward);
  }
  // A rule comes in two kinds. One names packages, whose items still have to pass the filter of
  // their pack; the other lists ids of fixed rewards. A rule of neither kind adds nothing.
  void Draw(int32_t ruleId) {
    auto rule = RewardRuleManager::GetRewardRule(ruleId);
    if (auto* packs = dynamic_cast<const RewardRule*>(rule.get())) {
      for (auto& [name, weight] : packs->Weights) {
        for (auto& item : RewardRuleManager::GetCollectionListByPackage(name))
          if (RewardRuleManager::GetRewardPack(name)->FilterCollection(*item)) Get(item->Id);
      }
    }
    if (auto* rewards = dynamic_cast<const RewardRuleConfig*>(rule.get()))
      for (auto& [id, weight] : rewards->ConfigDict) GetFixed(id);
  }
  // A cost asks for all its parts together. An empty one is refused on purpose, since all_of is
  // true for nothing and would make the item free.
  bool CanPay(const Reward& cost) const {
    return !cost.empty() && std::ranges::all_of(cost, [&](auto& part) { return got.contains(part.first); });
  }
  // One currency that he has is enough here, unlike in CanPay. The number of a currency is also
  // its id as an item, so it can be looked up in got. The id must be known to the collection,
  // because its info is read unchecked.
  void Buy(int32_t id) {
    for (auto& [currency, price] : CollectionManager::GetCollectionInfo(id)->Price)
      if (got.contains(static_cast<int32_t>(currency))) Get(id);
  }

  // What needs nothing but to play and to come back.
  void Plays() {
    for (auto& [index, entry] : Me().CollectionDict) Get(entry->Id);
    using enum PlayerItemType;
    for (auto earned : {Score, Exp, Medal, Chest, Key, KeyPool, CreditScore}) Get(static_cast<int32_t>(earned));
    for (int32_t level = 1; level <= 50; ++level) Get(PlayerLevelManager::GetLevelAward(level));
    for (int32_t rank = 1; rank <= PlayerRankManager::MaxRank; ++rank) {
      for (int32_t id : {Formula::RANK_TO_FIRST_RANK_AWARD_ID(rank), Formula::RANK_TO_SEASON_RANK_AWARD_ID(rank),
                         Formula::RANK_TO_SEASON_AWARD_ID(rank)})
        GetFixed(id);
    }
    for (auto& slot : BattleRewardManager::GetRewards(0))
      if (!slot->IsAddition) Get(slot->Reward);
    for (auto& [id, task] : TaskManager::GetAllTasks()) Get(task.Reward);
    for (auto gift : {GiftType::ShareGift, GiftType::ShareHeroGift}) Get(GiftManager::GetGiftByType(gift)->Collection);
    for (auto& [id, event] : CelebrationManager::GetAll()) {
      // These two events ask for real money, so their gifts must not count as reached.
      if (event->Type == CelebrationType::FirstCharge || event->Type == CelebrationType::ChargeReward) continue;
      // Searches the raw text of an event instead of knowing the form of each kind. The first \w*
      // is greedy, so the last fitting word in a key decides: "RewardCollectionId" counts as
      // CollectionId. For example "DayRewards":[11,12] gives the kind Reward and the numbers 11
      // and 12. No space may follow the colon.
      static const std::regex kGiven(R"re("\w*(Reward|RuleId|CollectionId|TargetId)\w*":([-\[\],0-9]+))re"),
          kId("[0-9]+");
      // The iterators point into this text, so it needs a name and has to outlive the loop; the
      // same goes for ids below.
      std::string info(event->InfoText);
      for (std::sregex_iterator list(info.begin(), info.end(), kGiven), end; list != end; ++list) {
        std::string kind = (*list)[1], ids = (*list)[2];
        for (std::sregex_iterator one(ids.begin(), ids.end(), kId); one != end; ++one) {
          int32_t id = std::stoi(one->str());
          // Reward and RuleId hold ids of rewards, which have to be unpacked. The other two hold
          // ids of items.
          kind == "Reward" || kind == "RuleId" ? GetFixed(id) : Get(id);
        }
      }
    }
    Get(Celebration_ValentinesDay::kRose);
  }

  // What follows from what he has.
  void GoesOn() {
    // Goes over a copy, as Get adds to got meanwhile. What is added here gets its turn in the next
    // round.
    for (int32_t id : Set<int32_t>(got)) {
      if (auto boss = BossManager::GetTicketInfo(id))  // whose defeat may bring the next ticket
        if (auto next = BossManager::GetInfo(boss->Id + 1)) Get(next->TicketId);
      if (auto box = SelectableItemManager::GetInfo(id)) Get(box->SelectDict);
      if (auto random = RandomRewardManager::GetInfo(id)) Draw(random->RewardRule);
    }
    for (auto& info : CollectionManager::GetCollectionsByType(CollectionType::Chest)) {
      // A chest is open to him if he has it, or if it is sold for a cost that he can pay in full.
      // It then counts as reached itself, along with what it holds.
      if (auto chest = ChestManager::GetChestInfo(info->Id);
          chest && (got.contains(chest->Id) || (chest->OpenByCost && CanPay(chest->Cost)))) {
        Get(chest->Id);
        GetFixed(chest->RewardConfig);
        for (int32_t rule : chest->RewardRules) Draw(rule);
      }
    }
    // The product counts for each drawing that has one, whether or not he has reached the drawing
    // or its materials.
    for (auto& [id, drawing] : DrawingManager::All())
      if (drawing.ProductId > 0) Get(drawing.ProductId);
    for (auto& type : DailyProductManager::ProductTypeList) {
      for (int32_t slot = 0; slot < DailyProductManager::GetMaxSlot(type); ++slot) {
        if (auto rule = DailyProductManager::GetSlotConfig(type, slot, DateTime::Now())) {
          // Goods on constant sale are bought at the price of the item itself. The other slots
          // need only their currency and then offer whatever their rule can draw.
          if (rule->AlwaysSell)
            for (auto& [id, count] : rule->Reward) Buy(id);
          else if (got.contains(static_cast<int32_t>(rule->Currency)))
            Draw(rule->RewardRule);
        }
      }
    }
    // Of all that can be bought, the shop's page of heroes lists only these types.
    for (auto type : {CollectionType::Character, CollectionType::CharacterSkin}) {
      for (auto& info : CollectionManager::GetCollectionsByType(type))
        if (info->CanBuy) Buy(info->Id);
    }
    constexpr int32_t kGuildNameCard = 25005;      // The window for the guild's name sells it.
    constexpr int32_t kCharms[] = {34020, 34021};  // The page of their event does.
    Buy(kGuildNameCard);
    for (int32_t id : kCharms) Buy(id);
    for (auto& event : CelebrationManager::FindActiveCelebrations(DateTime::Now(), CelebrationType::Sell))
      for (auto& product : event->Config<SellConfig>().SellProductList) Buy(product.CollectionId);
  }

  // Holds ids of items, and currencies under the same numbers.
  Set<int32_t> got;
  bool grows = true;
};

// The rounds of GoesOn come to an end because got only grows and the content is finite. After
// that, three things are checked for the items of each type: that they can be reached, that a mark
// leads to them, and that their currencies can be earned.
TEST_F(StartingOut, OneCanGetAndFindAllThatTheContentHolds) {
  EXPECT_TRUE(Me().IsCollectionEquip(1400, CollectionType::WinAction));  // his first pose is on
  Plays();
  while (std::exchange(grows, false)) GoesOn();

  // Collects the types that some mark in the windows of the lobby or the bag stands for, read from
  // the templates without opening a window.
  Set<CollectionType> marked;
  for (auto* folder : {"Bundles/Prefabs/UI/Lobby/", "Bundles/Prefabs/NewUI/PlayerBagPanel"}) {
    for (auto& path : ResourcesManager::Instance().PathsBelow(folder)) {
      auto window = Template::Find(path);
      for (auto* mark : window->Root()->GetAll<CollectionTypesNewMark>(true))
        for (auto type : mark->myRewardTypes) marked.Add(type);
    }
  }

  // Sets, so that a name is reported once however many items share the fault.
  Set<std::string_view> missing, unseen, unpayable;
  for (auto type : AllTypes()) {
    // Drawings and icons need not be reached, but their marks and prices are still checked.
    bool isMade = type == CollectionType::Drawing, isFree = type == CollectionType::PlayerIcon;
    for (auto& info : CollectionManager::GetCollectionsByType(type)) {
      if (!got.contains(info->Id) && !isMade && !isFree) missing.Add(info->Name);
      if (!marked.contains(type)) unseen.Add(NameOf(type));
      // Looks at each currency of a price by itself: one that cannot be earned is reported even if
      // the item has another price as well.
      for (auto& [currency, price] : info->Price)
        if (!got.contains(static_cast<int32_t>(currency))) unpayable.Add(NameOf(currency));
    }
  }
  for (auto& name : missing) EXPECT_TRUE(kNeverHis.contains(name)) << "nobody can get " << name;
  for (auto& name : unseen) EXPECT_TRUE(kWithoutAMark.contains(name)) << "no dot leads to a new " << name;
  for (auto& name : unpayable) ADD_FAILURE() << "nobody can pay in " << name;
}

}  // namespace
