#pragma once
// How a match spawns entities and drops loot: parts of its settings, which the game server carries out.

#include "core/containers.h"
#include "core/describe.h"
#include "core/vector.h"
#include "protocol/enums.h"

ENUM(DropHpType, StableLargeFirst, StableSmallFirst, Random)

struct SingleEntityDropInfo {
  int32_t EntityId = 0;
  float Percent = 1;
  int32_t MinCount = 0, MaxCount = 0;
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
struct GameDropInfo {
  List<int32_t> EntityIdList;
  List<SingleDropInfo> DropInfoList;
  List<NewDropInfo> NewDropInfoList, LevelDropInfoList;
  bool CharacterDropEnable = true;
  float DropHpMaxRange = 1.5f;
  int32_t DropHpMin = 0, DropHpBase = 0;
  float DropHpPercent = 0, DropExpRange = 1.5f;
  int32_t DropExpMin = 0, DropExpBase = 0;
  float DropExpPercent = 0, DropMoneyPercent = 0;
  int32_t MoneyItemClassID = 0;
  DESCRIBE(GameDropInfo, EntityIdList, DropInfoList, NewDropInfoList, LevelDropInfoList, CharacterDropEnable,
           DropHpMaxRange, DropHpMin, DropHpBase, DropHpPercent, DropExpRange, DropExpMin, DropExpBase, DropExpPercent,
           DropMoneyPercent, MoneyItemClassID)
};

struct EntitySpawnInfo {
  List<int32_t> IdList = Empty, WeightList = Empty;
  int32_t Catalog = 0;
  Text WeightPostfix;
  List<Vector3> PosList;
  List<Quaternion> RotList;
  int32_t InitialAmount = 0;
  float InitialDelay = 0;
  int32_t UpdateAmount = 0, MaxAmount = 0, SpawnTimes = 0;
  bool OnlySpawnWhileDestroyed = false;
  float UpdateDelay = 30, UpdateDelayRange = 0;
  List<int32_t> SpawnAction;
  DESCRIBE(EntitySpawnInfo, IdList, WeightList, Catalog, WeightPostfix, PosList, RotList, InitialAmount, InitialDelay,
           UpdateAmount, MaxAmount, SpawnTimes, OnlySpawnWhileDestroyed, UpdateDelay, UpdateDelayRange, SpawnAction)
};
struct FixtureBlockSpawnInfo {
  float Percent = 1;
  int32_t ClassId = 0;
  Vector3 pos;
  Quaternion Rot;
  int32_t NavMask = 0;
  DESCRIBE(FixtureBlockSpawnInfo, Percent, ClassId, pos, Rot, NavMask)
};
struct WeaponSpawnGroupInfo {
  Text Group;
  bool Mutex = false;
  List<GameListType> EnableGameTypeList;
  DESCRIBE(WeaponSpawnGroupInfo, Group, Mutex, EnableGameTypeList)
};
