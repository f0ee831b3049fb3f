#include "model/entity_limits.h"

#include <fmt/format.h>

#include "core/codec.h"
#include "core/config_steps.h"
#include "core/csv.h"
#include "core/enum_names.h"
#include "model/entity_info.h"
#include "model/game_entity_manager.h"

CONFIG_STEP(EntityLimitManager)

void EntityLimitManager::Init() {
  LimitDict.clear();
  for (auto& [level, cells] : CsvUtils::OpenCSV<int32_t>("AssetBundles/Config/entity_limit.csv", "level")) {
    List<int32_t> ids = Empty;
    for (auto column : cells.FilledColumns())
      if (int32_t id = cells.At<int32_t>(column); column != "level" && id > 0) ids.push_back(id);
    LimitDict[level] = std::move(ids);
    MaxLimitLevel = std::max(MaxLimitLevel, level);
  }
}
bool EntityLimitManager::IsLimit(int32_t level, int32_t classId) {
  auto* ids = LimitDict.Find(level);
  return ids && ids->contains(classId);
}
int32_t EntityLimitManager::GetUnLimitLevel(int32_t classId) {
  for (int32_t level = 1; level <= MaxLimitLevel; ++level)
    if (LimitDict.contains(level) && !IsLimit(level, classId)) return level;
  return -1;
}
WeightRandomSelector EntityLimitManager::CreateEntitySelectorByLevel(const List<int32_t>& ids,
                                                                     const List<int32_t>& weights, int32_t level) {
  List<int32_t> allowed = Empty, allowedWeights = Empty;
  for (size_t i = 0; i < ids.size(); ++i) {
    if (IsLimit(level, ids[i])) continue;
    allowed.push_back(ids[i]);
    allowedWeights.push_back(weights[i]);
  }
  return {std::move(allowed), allowedWeights};
}
Map<int32_t, WeightRandomSelector> EntityLimitManager::CreateEntitySelectorsByLevel(const List<int32_t>& ids,
                                                                                    const List<int32_t>& weights) {
  Map<int32_t, WeightRandomSelector> selectors = Empty;
  for (auto& [level, limited] : LimitDict) selectors[level] = CreateEntitySelectorByLevel(ids, weights, level);
  return selectors;
}

namespace {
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

void EntityWeightManager::Init() {
  constexpr std::string_view kWeight = "weight";
  sCatalogs.clear();
  sSelectors.clear();
  auto rows = CsvUtils::OpenCSVList("AssetBundles/Config/entity_weight.csv");
  if (rows.empty()) return;
  auto columns = rows[0].FilledColumns();
  std::erase_if(columns, [&](auto column) { return !column.starts_with(kWeight); });
  auto add = [&](int32_t catalog, const CsvRow& cells) {
    auto& to = sCatalogs[catalog];
    to.ids.push_back(cells.At<int32_t>("class_id"));
    for (auto column : columns) to.weights[Text(column.substr(kWeight.size()))].push_back(cells.At<int32_t>(column));
  };
  for (auto& cells : rows) add(-1, cells);
  for (auto& cells : rows) add(cells.At<int32_t>("catalog"), cells);
  for (auto column : columns)
    for (auto& [catalog, content] : sCatalogs)
      for (auto& [level, limited] : EntityLimitManager::LimitDict) {
        auto postfix = column.substr(kWeight.size());
        sSelectors[ToKey(catalog, postfix, level)] = GenerateSelector(catalog, postfix, level);
      }
}
WeightRandomSelector EntityWeightManager::GenerateSelector(int32_t catalog, std::string_view postfix, int32_t level,
                                                           const List<int32_t>* limitIds) {
  auto& content = sCatalogs.at(catalog);
  auto& weights = content.weights.at(postfix);
  if (!limitIds) return EntityLimitManager::CreateEntitySelectorByLevel(content.ids, weights, level);
  List<int32_t> ids = Empty, idWeights = Empty;
  for (size_t i = 0; i < content.ids.size(); ++i) {
    int32_t id = content.ids[i];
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
int32_t EntityWeightManager::GetCatalog(int32_t id) {
  for (auto& [catalog, content] : sCatalogs)
    if (catalog != -1 && content.ids.contains(id)) return catalog;
  return -1;
}
