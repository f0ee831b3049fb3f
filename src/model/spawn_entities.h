#pragma once

#include "model/game_entity.h"
#include "protocol/bases.h"

// A point that spawns weapons at intervals.
struct WeaponSpawnEntity : GameEntity {
  int32_t RelativeSpawnTime = 0;
  RECORD_BASE(WeaponSpawnEntity, GameEntity, RelativeSpawnTime)
};
struct WeaponSpawnInTypeEntity : WeaponSpawnEntity {
  RECORD(WeaponSpawnInTypeEntity, WeaponSpawnEntity)
};
struct ProductGroup : MySerializable {
  Text Name;
  List<int32_t> IdList, PriceList;
  RECORD(ProductGroup, MySerializable, Name, IdList, PriceList)
};
struct StoreEntity : GameEntity {
  RECORD_BASE(StoreEntity, GameEntity)
};
struct ManualStoreEntity : StoreEntity {
  int32_t RelativeLastOpenTime = 0;
  bool Enable = false;
  Map<Text, List<Ref<ProductGroup>>> ProductDict = Empty;  // goods on sale by menu tab
  Map<int32_t, int32_t> PriceDict = Empty;                 // price of each goods, keyed by the goods' entity class id
  RECORD(ManualStoreEntity, StoreEntity, RelativeLastOpenTime, Enable, ProductDict, PriceDict)
};
struct AutoStoreEntity : StoreEntity {
  int32_t GoodsIndex = 0;  // index of the goods on offer in the store's configured goods list
  RECORD_BASE(AutoStoreEntity, StoreEntity, GoodsIndex)
};
struct AutoStoreInTypeEntity : AutoStoreEntity {
  int32_t GoodsClassId = 0;  // entity class id of the goods on show
  RECORD(AutoStoreInTypeEntity, AutoStoreEntity, GoodsClassId)
};
struct WeaponSpawnCatalogEntity : GameEntity {
  int32_t RelativeSpawnTime = 0;
  RECORD(WeaponSpawnCatalogEntity, GameEntity, RelativeSpawnTime)
};
