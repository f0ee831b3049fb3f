#include "model/entity_weights.h"

#include "core/csv.h"
#include "core/enum_names.h"
#include "model/entity_info.h"
#include "model/entity_limits.h"
#include "model/game_entity_manager.h"

namespace {
constexpr int32_t kAllTogether = -1;  // the catalog that holds the entities of all others

bool IsWeapon(int32_t classId) {
  auto info = GameEntityManager::GetEntityInfo(classId);
  return info && NameOf(info->EntityType).starts_with("Weapon");
}

struct Catalog {
  List<int32_t> ids = Empty;
  Map<Text, List<int32_t>> weights = Empty;  // by postfix, a weight for each id
};
Map<int32_t, Catalog> sCatalogs;
Map<Text, WeightRandomSelector> sSelectors;

std::string ToKey(int32_t catalog, std::string_view postfix, int32_t level) {
  return fmt::format("{}_{}_{}", catalog, postfix, level);
}
}  // namespace

// The table has a row for each entity, and columns of weights: "weight" and a postfix, which names the use. For each
// column, catalog and level a selector is made that draws among what players of that level can get.
void EntityWeightManager::Init() {
  constexpr std::string_view kWeight = "weight";
  sCatalogs.clear();
  sSelectors.clear();
  auto rows = CsvUtils::OpenCSVList("AssetBundles/Config/entity_weight.csv");
  if (rows.empty()) return;
  auto columns = rows[0].FilledColumns();
  std::erase_if(columns, [&](auto column) { return !column.starts_with(kWeight); });

  auto add = [&](int32_t catalog, const CsvRow& cells) {
    auto& content = sCatalogs[catalog];
    content.ids.push_back(cells.At<int32_t>("class_id"));
    for (auto column : columns)
      content.weights[Text(column.substr(kWeight.size()))].push_back(cells.At<int32_t>(column));
  };
  for (auto& cells : rows) {
    add(kAllTogether, cells);
    add(cells.At<int32_t>("catalog"), cells);
  }

  for (auto column : columns) {
    for (auto& [catalog, content] : sCatalogs) {
      for (auto& [level, limited] : EntityLimitManager::LimitDict) {
        auto postfix = column.substr(kWeight.size());
        sSelectors[ToKey(catalog, postfix, level)] = GenerateSelector(catalog, postfix, level);
      }
    }
  }
}
// `postfix` names the column of weights: "weight" with this behind it. At a level that the table of limits lacks,
// nothing is held back.
WeightRandomSelector EntityWeightManager::GenerateSelector(int32_t catalog, std::string_view postfix, int32_t level,
                                                           const List<int32_t>* limitIds) {
  auto& content = sCatalogs.at(catalog);
  auto& weights = content.weights.at(postfix);
  if (!limitIds) return EntityLimitManager::CreateEntitySelectorByLevel(content.ids, weights, level);
  List<int32_t> ids = Empty, idWeights = Empty;
  for (size_t i = 0; i < content.ids.size(); ++i) {
    int32_t id = content.ids[i];
    // The list names the match's weapons. Other things aren't limited by it.
    if (!limitIds->contains(id) && IsWeapon(id)) continue;
    ids.push_back(id);
    idWeights.push_back(weights[i]);
  }
  return EntityLimitManager::CreateEntitySelectorByLevel(ids, idWeights, level);
}
const WeightRandomSelector& EntityWeightManager::GetSelector(int32_t catalog, std::string_view postfix, int32_t level) {
  return sSelectors.at(ToKey(catalog, postfix, std::min(level, EntityLimitManager::MaxLimitLevel)));
}
int32_t EntityWeightManager::Select(int32_t catalog, std::string_view postfix, int32_t level) {
  return GetSelector(catalog, postfix, level).SelectByWeight();
}
List<int32_t> EntityWeightManager::GetIdByCatalog(int32_t catalog, std::string_view postfix, int32_t level) {
  return GetSelector(catalog, postfix, level).GetAvailableIdList();
}
List<int32_t> EntityWeightManager::GetCatalogIds(int32_t catalog) { return sCatalogs.at(catalog).ids; }
List<int32_t> EntityWeightManager::GetWeights(int32_t catalog, std::string_view postfix, const List<int32_t>& ids) {
  auto& content = sCatalogs.at(catalog);
  auto& weights = content.weights.at(postfix);
  List<int32_t> found = Empty;
  for (int32_t id : ids) found.push_back(weights[static_cast<size_t>(content.ids.IndexOf(id))]);
  return found;
}
int32_t EntityWeightManager::GetCatalog(int32_t id) {
  for (auto& [catalog, content] : sCatalogs)
    if (catalog != kAllTogether && content.ids.contains(id)) return catalog;
  return -1;
}
