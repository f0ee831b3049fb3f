/*
 * Loads five CSV files into static tables, keyed by item id, and hands out their rows. Selectable
 * and usable items are also attached to the general item records once their tables are loaded. For
 * a selectable item, the choices offered are merged from the player's entry and the table row.
 */
#include "collection/item_tables.h"

#include "account/records.h"
#include "core/config_steps.h"

CONFIG_STEP(CollectionPackageManager)
CONFIG_STEP(SelectableItemManager)
CONFIG_STEP(UsableItemManager)
CONFIG_STEP(AffectPropItemManager)
CONFIG_STEP(DecorationManager)

static Table<int32_t, CollectionPackageInfo> sPackages;
static Table<int32_t, SelectableItemInfo> sSelectables;
static Table<int32_t, UsableItemInfo> sUsables;
static Table<int32_t, AffectPropItemInfo> sAffectProps;
static Table<int32_t, DecorationInfo> sDecorations;

static List<int32_t> IdsOf(const auto& table) {
  List<int32_t> ids = Empty;
  for (auto& [id, row] : table) ids.push_back(id);
  return ids;
}

void CollectionPackageManager::Init() { sPackages.Load("AssetBundles/Config/collection_package.csv", "id"); }
Ptr<const CollectionPackageInfo> CollectionPackageManager::GetInfo(int32_t id) { return sPackages.Find(id); }

void SelectableItemManager::Init() {
  sSelectables.Load("AssetBundles/Config/selectable_item.csv", "id");
  // This has to follow Load, as it walks the rows just read. The reference hands over the row in
  // the static table, not a copy that would end with the loop step.
  for (auto& [id, item] : sSelectables) CollectionManager::Attach(id, item);
}
Ptr<const SelectableItemInfo> SelectableItemManager::GetInfo(int32_t id) { return sSelectables.Find(id); }
List<int32_t> SelectableItemManager::GetIDList() { return IdsOf(sSelectables); }

Map<int32_t, int32_t> SelectableItemInfo::OptionsOf(const PlayerCollectionData& entry) const {
  auto own = entry.GetParam<SelectableItemParam>(CollectionParamType::SelectableItem);
  // An entry without options of its own starts empty and so gets exactly those of the table.
  Map<int32_t, int32_t> options = own ? own->IdCountDict : Empty;
  // Fills in only what the entry doesn't set itself. With {7: 2} in the entry and {7: 1, 8: 3} in
  // the table, the result is {7: 2, 8: 3}.
  for (auto& [id, count] : SelectDict)
    if (!options.contains(id)) options[id] = count;
  return options;
}

void UsableItemManager::Init() {
  sUsables.Load("AssetBundles/Config/usable_item.csv", "id");
  for (auto& [id, item] : sUsables) CollectionManager::Attach(id, item);
}
Ptr<const UsableItemInfo> UsableItemManager::GetInfo(int32_t id) { return sUsables.Find(id); }

void AffectPropItemManager::Init() {
  // The currency isn't among the described columns, so it is read here, and only for rows that
  // raise one. In KeyPool rows the field keeps its default, so check AffectPropType before using
  // it.
  sAffectProps.Load("AssetBundles/Config/affect_prop_items.csv", "id", [](auto& item, const CsvRow& cells) {
    if (item.AffectPropType == AffectPropType::PlayerItem)
      item.AffectPlayerItemType = cells.At<PlayerItemType>("player_item_type");
  });
}
Ptr<const AffectPropItemInfo> AffectPropItemManager::GetInfo(int32_t id) { return sAffectProps.Find(id); }
List<int32_t> AffectPropItemManager::GetIDList() { return IdsOf(sAffectProps); }

void DecorationManager::Init() { sDecorations.Load("AssetBundles/Config/decoration.csv", "collection_id"); }
Ptr<const DecorationInfo> DecorationManager::GetByCollectionId(int32_t collectionId) {
  return sDecorations.Find(collectionId);
}
