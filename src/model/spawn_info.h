#pragma once
// How a match spawns entities and drops loot: parts of its settings, which the game server carries out.

#include "core/containers.h"
#include "core/describe.h"
#include "core/vector.h"
#include "protocol/enums.h"

ENUM(DropHpType, StableLargeFirst, StableSmallFirst, Random)

// One kind of thing that may fall out of something broken.
struct SingleEntityDropInfo {
  int32_t EntityId = 0;  // class id
  float Percent = 1;     // chance, as a share
  int32_t MinCount = 0;  // how many at least, and MaxCount at most
  int32_t MaxCount = 0;
  DESCRIBE(SingleEntityDropInfo, EntityId, Percent, MinCount, MaxCount)
};
struct SingleDropInfo {
  DropHpType DropHp{};
  int32_t Hp = 0;
  bool OnlyOnePerDrop = false;
  List<SingleEntityDropInfo> EntityDropList;
  float DropMinRange = 0, DropMaxRange = 1;
  DESCRIBE(SingleDropInfo, DropHp, Hp, OnlyOnePerDrop, EntityDropList, DropMinRange, DropMaxRange)

  const SingleEntityDropInfo* FindInfo(int32_t id) const {
    for (auto& info : EntityDropList)
      if (info.EntityId == id) return &info;
    return nullptr;
  }
};
struct NewSingleDropInfo {
  float Percent = 1;
  int32_t MinCount = 1, MaxCount = 1;
  List<int32_t> CatalogList, CatalogWeightList;  // of the weight table, and a weight for each
  Text WeightPostfix;                            // the weight table's column
  DESCRIBE(NewSingleDropInfo, Percent, MinCount, MaxCount, CatalogList, CatalogWeightList, WeightPostfix)
};
struct NewDropInfo {
  DropHpType DropHp{};
  int32_t Hp = 0, Exp = 0;
  List<NewSingleDropInfo> SingleInfoList;
  float DropMinRange = 0, DropMaxRange = 1;
  DESCRIBE(NewDropInfo, DropHp, Hp, Exp, SingleInfoList, DropMinRange, DropMaxRange)
};
// What is left behind where something breaks or somebody falls.
struct GameDropInfo {
  List<int32_t> EntityIdList;  // class ids of what can break; DropInfoList has at the same index what falls out of it
  List<SingleDropInfo> DropInfoList;
  List<NewDropInfo> NewDropInfoList, LevelDropInfoList;
  bool CharacterDropEnable = true;
  float DropHpMaxRange = 1.5f;
  int32_t DropHpMin = 0, DropHpBase = 0;
  float DropHpPercent = 0, DropExpRange = 1.5f;
  int32_t DropExpMin = 0, DropExpBase = 0;
  float DropExpPercent = 0, DropMoneyPercent = 0;
  int32_t MoneyItemClassID = 0;  // carried only, as all numbers for characters above it
  DESCRIBE(GameDropInfo, EntityIdList, DropInfoList, NewDropInfoList, LevelDropInfoList, CharacterDropEnable,
           DropHpMaxRange, DropHpMin, DropHpBase, DropHpPercent, DropExpRange, DropExpMin, DropExpBase, DropExpPercent,
           DropMoneyPercent, MoneyItemClassID)
};

// Things that appear on the map again and again.
struct EntitySpawnInfo {
  List<int32_t> IdList = Empty;  // class ids to draw from, by the weights at the same index
  List<int32_t> WeightList = Empty;
  int32_t Catalog = 0;  // in place of IdList: draws from this catalog of entity_weights.h
  Text WeightPostfix;
  List<Vector3> PosList;  // places where they appear, with RotList at the same index
  List<Quaternion> RotList;
  int32_t InitialAmount = 0;  // how many there are at the start
  float InitialDelay = 0;
  int32_t UpdateAmount = 0;  // how many come each time, UpdateDelay seconds after the last ones
  int32_t MaxAmount = 0, SpawnTimes = 0;
  bool OnlySpawnWhileDestroyed = false;
  float UpdateDelay = 30, UpdateDelayRange = 0;
  List<int32_t> SpawnAction;
  DESCRIBE(EntitySpawnInfo, IdList, WeightList, Catalog, WeightPostfix, PosList, RotList, InitialAmount, InitialDelay,
           UpdateAmount, MaxAmount, SpawnTimes, OnlySpawnWhileDestroyed, UpdateDelay, UpdateDelayRange, SpawnAction)
};
// A barrier that may stand on the map.
struct FixtureBlockSpawnInfo {
  float Percent = 1;  // its chance, as a share
  int32_t ClassId = 0;
  Vector3 pos;
  Quaternion Rot;
  int32_t NavMask = 0;  // number of the navigation area that it closes
  DESCRIBE(FixtureBlockSpawnInfo, Percent, ClassId, pos, Rot, NavMask)
};
struct WeaponSpawnGroupInfo {
  Text Group;
  bool Mutex = false;
  List<GameListType> EnableGameTypeList;
  DESCRIBE(WeaponSpawnGroupInfo, Group, Mutex, EnableGameTypeList)
};
