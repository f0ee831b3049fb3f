#pragma once
// The classes of terrain that a cell of the grid can hold, and what becomes of one when another comes onto it.

#include "model/match_types.h"

ENUM(GrassState, Hide, Fade, Show)  // how the player sees somebody who stands in grass

struct GridTerrainInfo : GSerializable {
  int32_t ClassId = 0;            // the terrain class id; the key of the class in the manager
  GridTerrainType Type{};         // decides the entity class
  int32_t ActionId = 0;           // in the configuration; read by the servers only
  bool CanApplyCharacter = true;  // read by the servers only
  bool CanApplyWeapon = false, CanApplyWeaponBreakable = false, CanApplyAccessory = false;
  bool CanApplyItem = false;
  float Duration = 0;                 // above 0, ash grows back into grass
  int32_t LifeEndTerrainClassId = 0;  // read by the servers only
  List<GridTerrainType> ChangeTypeList;
  List<int32_t> ChangeClassIdList;
  bool CreateTerrainObject = false;  // a scene object is made for cells of this class
  int32_t TerrainObjectClassId = 0;  // of its object's template; below 1 it is its own
  bool ByVisual = true;              // its object is there only while the camera sees the cell
  RECORD(GridTerrainInfo, GSerializable, ClassId, Type, ActionId, CanApplyCharacter, CanApplyWeapon,
         CanApplyWeaponBreakable, CanApplyAccessory, CanApplyItem, Duration, LifeEndTerrainClassId, ChangeTypeList,
         ChangeClassIdList, CreateTerrainObject, TerrainObjectClassId, ByVisual)

  Map<GridTerrainType, int32_t> ChangeTypeDict = Empty;
  void Init();
  int32_t GetChangedClassId(GridTerrainType type) const { return ChangeTypeDict.Get(type); }  // 0: no rule
  int32_t ObjectClassId() const { return TerrainObjectClassId >= 1 ? TerrainObjectClassId : ClassId; }
};

#define GRID_TERRAIN_INFO(Kind, Base, ...)                    \
  GridTerrain##Kind##Info() { Type = GridTerrainType::Kind; } \
  RECORD(GridTerrain##Kind##Info, Base, __VA_ARGS__)

struct GridTerrainOilInfo : GridTerrainInfo {
  GRID_TERRAIN_INFO(Oil, GridTerrainInfo)
};
struct GridTerrainFireInfo : GridTerrainInfo {
  float Interval = 0;
  GRID_TERRAIN_INFO(Fire, GridTerrainInfo, Interval)
};
struct GridTerrainWaterInfo : GridTerrainInfo {
  GRID_TERRAIN_INFO(Water, GridTerrainInfo)
};
struct GridTerrainIceInfo : GridTerrainInfo {
  GRID_TERRAIN_INFO(Ice, GridTerrainInfo)
};
struct GridTerrainGrassInfo : GridTerrainInfo {
  float ViewRadius = 0;  // how far one sees through grass from within it
  GRID_TERRAIN_INFO(Grass, GridTerrainInfo, ViewRadius)
};
struct GridTerrainGrassFireInfo : GridTerrainFireInfo {
  GRID_TERRAIN_INFO(GrassFire, GridTerrainFireInfo)
};
struct GridTerrainGrassAshInfo : GridTerrainInfo {
  GRID_TERRAIN_INFO(GrassAsh, GridTerrainInfo)
};
struct GridTerrainWaterDeepInfo : GridTerrainInfo {
  GRID_TERRAIN_INFO(WaterDeep, GridTerrainInfo)
};
struct GridTerrainFallInfo : GridTerrainInfo {
  GRID_TERRAIN_INFO(Fall, GridTerrainInfo)
};
#undef GRID_TERRAIN_INFO

struct GridTerrainManager {
  static void Init();
  static Ptr<const GridTerrainInfo> GetGridTerrainInfo(int32_t classId);  // may be none
  // Without a rule the terrain that comes takes the place.
  static GridTerrainType GetGridTerrainType(GridTerrainType curType, GridTerrainType targetType);
};
