/*
 * Fills the windows that list a chest's rewards with their chances. ChestManager supplies a map
 * from pack name to rate; Sorted turns it into an ordered list of names, and each row then looks
 * its rate up in that same map. One window puts all names into a single list, while the other
 * first takes out the golden and purple packs that its caller names and shows the item behind
 * each. The colour of a row comes from the quality of its pack.
 */
#include "shop/screens/chest_rates.h"

#include "collection/screens/item_parts.h"
#include "collection/screens/item_views.h"
#include "model/formula.h"
#include "progression/reward_tables.h"

REGISTER_COMPONENT(RewardRatePanel)
REGISTER_COMPONENT(ChestRewardRatePanel)
REGISTER_COMPONENT(NiuDanRewardRatePanel)

// ---- rows

// A name and its chance.
class ChestRewardRateItem : public Component {
 public:
  void Init(const Text& name, float rate, Color color);
  COMPONENT(ChestRewardRateItem, Component, myNameText, myRateText)

 private:
  Weak<Label> myNameText, myRateText;
};
REGISTER_COMPONENT(ChestRewardRateItem)

void ChestRewardRateItem::Init(const Text& name, float rate, Color color) {
  // The pack's name is also the key of the text that the player reads.
  myNameText->text = LanguageManager::GetText(name);
  myRateText->text = RewardRatePanel::PercentText(rate);
  myNameText->color = myRateText->color = color;
}

// An item with its picture and its chance.
class ChestRewardRateItem2 : public Component {
 public:
  void Init(int32_t collectionId, float rate, Color color);
  COMPONENT(ChestRewardRateItem2, Component, myItemSlot, myItemName, myRateText)

 private:
  Weak<Node> myItemSlot;
  Weak<Label> myItemName, myRateText;
};
REGISTER_COMPONENT(ChestRewardRateItem2)

void ChestRewardRateItem2::Init(int32_t collectionId, float rate, Color color) {
  CollectionItemManager::Instance()->ShowIn(*myItemSlot, collectionId);
  myItemName->text = ItemParts::Name(collectionId);
  myItemName->color = color;
  myRateText->text = RewardRatePanel::PercentText(rate);
}

// ---- the windows

Text RewardRatePanel::PercentText(float rate) {
  // `rate` is a fraction, so 1 is 100%. A rate of 0.01234 becomes 1.234, is rounded as 123.4 to
  // 123, and is shown as 1.23%.
  float percent = rate * 100;
  return ToText(std::nearbyint(percent * 100) / 100) + "%";  // two decimals
}

// Three sources are asked in turn: the pack's own rule, the end of the name, and the lists of this
// window, with White as the fallback. A name without an underscore is compared as a whole, because
// rfind then gives npos and adding 1 makes it 0.
CollectionQuality RewardRatePanel::GetPackQuality(const Text& name) const {
  using enum CollectionQuality;
  if (auto pack = RewardRuleManager::GetRewardPack(name)) return pack->PackQuality;

  // Many names end in their quality, as "WeaponKit_Gold".
  for (auto quality : {White, Blue, Purple, Gold, None})
    if (name.substr(name.rfind('_') + 1) == NameOf(quality)) return quality;
  return ItemParts::ValueAt(myRewardTypeQualityList, myRewardTypeList, name, White);
}

Color RewardRatePanel::ColorOf(const Text& name) const {
  return ItemParts::ValueAt(myRewardQualityColorList, myRewardQualityList, GetPackQuality(name));
}

List<Text> RewardRatePanel::Sorted(const ChestManager::Rates& rates) const {
  List<Text> names;
  for (auto& [name, rate] : rates) names.push_back(name);
  // The quality is negated so that an ascending sort puts the highest first. Within a quality the
  // lower rate wins: of two golden packs with 0.02 and 0.005, the second is listed first.
  auto order = [&](auto& name) {
    // Float2Int keeps four decimals, as many as the window shows.
    return std::pair(-static_cast<int>(GetPackQuality(name)), Formula::Float2Int(rates.at(name)));
  };
  Sort(names, [&](auto& a, auto& b) { return order(a) < order(b); });
  return names;
}

void ChestRewardRatePanel::Init(int32_t chestId) {
  myItemUI->Init(chestId, /*count=*/1, /*showRedPoint=*/true);
  auto rates = ChestManager::CalcChestRewardRate(chestId);
  UIUtils::FillList(*myListUI, Sorted(rates), [&](Node& row, auto& name) {
    row.Get<ChestRewardRateItem>()->Init(name, rates.at(name), ColorOf(name));
  });
}

void NiuDanRewardRatePanel::Init(int32_t chestId, const List<Text>& goldPackNames, const List<Text>& purplePackNames) {
  auto rates = ChestManager::CalcChestRewardRate(chestId);
  List<Text> others;
  // Filtering the sorted names keeps their order, so the remaining packs need no sort of their
  // own.
  for (auto& name : Sorted(rates))
    if (!goldPackNames.contains(name) && !purplePackNames.contains(name)) others.push_back(name);
  InitGoldOrPurpleGrid(rates, goldPackNames, *mySpliterGold, *myItemGridGold);
  InitGoldOrPurpleGrid(rates, purplePackNames, *mySpliterPurple, *myItemGridPurple);
  InitOther(rates, others, *myItemGrid);
}

void NiuDanRewardRatePanel::InitGoldOrPurpleGrid(const ChestManager::Rates& rateDict, const List<Text>& packNames,
                                                 Node& spliter, Node& grid) {
  Map<Text, Ptr<const CollectionInfo>> prizes;  // by pack; each of these packs has one item
  for (auto& name : packNames) {
    if (!rateDict.contains(name)) {
      LogUtils::Error("NiuDanRewardRatePanel.Init {} 不存在", name);
      // A pack without a rate must not get into `prizes`, since the rows below read the rate with
      // at().
      continue;
    }
    auto items = RewardRuleManager::GetCollectionListByPackage(name);
    if (items.size() != 1)
      LogUtils::Error("NiuDanRewardRatePanel.Init pack:{} colList.Count = {} != 1", name, items.size());
    // A pack with several items is logged but still gets a row, with its first item. An empty one
    // gets none.
    if (!items.empty()) prizes[name] = items[0];
  }
  if (prizes.empty()) return;  // Without such a prize the section stays as it is.
  // One prize gives the title for the whole section, so the packs in it should share their type
  // and quality.
  auto& first = *prizes.begin()->second;
  spliter.GetBelow<Label>()->text =
      LanguageManager::GetText(Format("niudan_rate_title_{0}_{1}", first.CollectionType, first.Quality));
  // The first child is the hidden template of all others.
  UIUtils::FillList(*grid.Children().at(0), prizes, [&](Node& row, auto& prize) {
    auto& [pack, item] = prize;
    // Picture and name come from the item, chance and colour from its pack.
    row.Get<ChestRewardRateItem2>()->Init(item->Id, rateDict.at(pack), ColorOf(pack));
  });
}

// Each of `keys` must be in `rateDict`; Init ensures this by taking them from the same rates.
void NiuDanRewardRatePanel::InitOther(const ChestManager::Rates& rateDict, const List<Text>& keys, Node& grid) {
  UIUtils::FillList(*grid.Children().at(0), keys, [&](Node& row, auto& name) {
    row.Get<ChestRewardRateItem>()->Init(name, rateDict.at(name), ColorOf(name));
  });
}
