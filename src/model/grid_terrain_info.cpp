#include "model/grid_terrain_info.h"

#include "core/resouce_utils.h"
#include "core/string_util.h"

static Map<int32_t, Ref<GridTerrainInfo>> sInfos;
static Map<GridTerrainType, Map<GridTerrainType, GridTerrainType>> sChanges;

void GridTerrainInfo::Init() {
  ChangeTypeDict.clear();
  for (size_t i = 0; i < ChangeTypeList.size(); ++i) ChangeTypeDict.Add(ChangeTypeList[i], ChangeClassIdList[i]);
}

static GridTerrainType TypeNamed(std::string_view name) {
  auto type = ValueOf<GridTerrainType>(name);
  if (!type) throw AccessError("no type of terrain: " + std::string(name));
  return *type;
}

// A file is named after its type: Grass_1.json.
static Ref<GridTerrainInfo> NewInfo(std::string_view name) {
  switch (TypeNamed(name.substr(0, name.find('_')))) {
    using enum GridTerrainType;
    case Oil:
      return New<GridTerrainOilInfo>();
    case Fire:
      return New<GridTerrainFireInfo>();
    case Water:
      return New<GridTerrainWaterInfo>();
    case Ice:
      return New<GridTerrainIceInfo>();
    case Grass:
    case GrassNoFade:
      return New<GridTerrainGrassInfo>();
    case GrassFire:
      return New<GridTerrainGrassFireInfo>();
    case GrassAsh:
      return New<GridTerrainGrassAshInfo>();
    case WaterDeep:
      return New<GridTerrainWaterDeepInfo>();
    case Fall:
      return New<GridTerrainFallInfo>();
    default:
      throw AccessError("no class of terrain: " + std::string(name));
  }
}

// The list names a file for each terrain, such as "Oil_3.json". The name begins with the type, which tells the class.
static void LoadInfos() {
  const std::string folder = "AssetBundles/Config/GridTerrain/";
  ForEachLine(ResouceUtils::LoadText(folder + "entity_list.txt"), [&](std::string_view name) {
    if (name.empty()) return;
    Guard([&] {
      auto info = NewInfo(name);
      auto json = Json::Parse(ResouceUtils::LoadText(folder + std::string(name)), name);
      MembersFromJson(json, info->GetClass().Members(), info.get());
      info->Init();
      sInfos.Add(info->ClassId, info);
    });
  });
}

// Each row of the table is the terrain that lies in a cell, and each column one that comes onto it. Their entry is what
// lies there afterwards.
static void LoadChanges() {
  for (auto& row : CsvUtils::OpenCSVList("AssetBundles/Config/grid_terrain_mutex.csv")) {
    auto& changes = sChanges[TypeNamed(row.At<Text>("from"))];
    for (auto& column : row.FilledColumns())
      if (column != "from") changes[TypeNamed(column)] = TypeNamed(row.At<Text>(column));
  }
}

CONFIG_STEP(GridTerrainManager)  // lets the start of the program call its Init
void GridTerrainManager::Init() {
  RegisterClasses<GridTerrainInfo, GridTerrainOilInfo, GridTerrainFireInfo, GridTerrainWaterInfo, GridTerrainIceInfo,
                  GridTerrainGrassInfo, GridTerrainGrassFireInfo, GridTerrainGrassAshInfo, GridTerrainWaterDeepInfo,
                  GridTerrainFallInfo>();
  sInfos.clear();
  sChanges.clear();
  LoadInfos();
  LoadChanges();
}

Ptr<const GridTerrainInfo> GridTerrainManager::GetGridTerrainInfo(int32_t classId) { return sInfos.Get(classId).get(); }

GridTerrainType GridTerrainManager::GetGridTerrainType(GridTerrainType curType, GridTerrainType targetType) {
  auto* changes = sChanges.Find(curType);
  return changes ? changes->Get(targetType, targetType) : targetType;
}
