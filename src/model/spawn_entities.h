#pragma once
// Stores, and the points where weapons appear.

#include "model/game_entity.h"
#include "model/item_info.h"
#include "model/store_info.h"
#include "model/weapon_info.h"

struct CharacterEntity;

// ---- weapon spawners

struct WeaponSpawnEntity : GameEntity {
  int32_t RelativeSpawnTime = 0;  // of the next one
  RECORD_BASE(WeaponSpawnEntity, GameEntity, RelativeSpawnTime)
  Ptr<const ::WeaponSpawnInfo> WeaponSpawnInfo() const { return InfoAs<::WeaponSpawnInfo>(); }
  int64_t SpawnTime() const { return ToAbsoluteTime(RelativeSpawnTime); }
};
struct WeaponSpawnInTypeEntity : WeaponSpawnEntity {
  RECORD(WeaponSpawnInTypeEntity, WeaponSpawnEntity)
  Ptr<const ::WeaponSpawnInTypeInfo> WeaponSpawnInTypeInfo() const { return InfoAs<::WeaponSpawnInTypeInfo>(); }
};
struct WeaponSpawnCatalogEntity : GameEntity {
  int32_t RelativeSpawnTime = 0;
  RECORD(WeaponSpawnCatalogEntity, GameEntity, RelativeSpawnTime)
  Ptr<const WeaponSpawnCatalogInfo> WeaponSpawnInfo() const { return InfoAs<WeaponSpawnCatalogInfo>(); }
  int64_t SpawnTime() const { return ToAbsoluteTime(RelativeSpawnTime); }
};

// ---- stores. Goods are named by their class ids; CanBuy gives an error code, 0 for yes

struct StoreEntity : GameEntity {
  RECORD_BASE(StoreEntity, GameEntity)
  Ptr<const ::StoreInfo> StoreInfo() const { return InfoAs<::StoreInfo>(); }
  virtual int32_t CanBuy(const CharacterEntity& character, int32_t goodsId) const;
  virtual int32_t GetPrice(int32_t goodsId) const;
};

// A counter with a menu, which opens now and then.
struct ManualStoreEntity : StoreEntity {
  int32_t RelativeLastOpenTime = 0;  // time the store last opened, milliseconds relative to the match's InitTime
  bool Enable = false;               // it is open
  Map<Text, List<Ref<ProductGroup>>> ProductDict = Empty;  // by the menu's tabs
  Map<int32_t, int32_t> PriceDict = Empty;                 // price of each goods class id in this store
  RECORD(ManualStoreEntity, StoreEntity, RelativeLastOpenTime, Enable, ProductDict, PriceDict)
  Ptr<const ::ManualStoreInfo> ManualStoreInfo() const { return InfoAs<::ManualStoreInfo>(); }
  int64_t LastOpenTime() const { return ToAbsoluteTime(RelativeLastOpenTime); }
  int32_t CanBuy(const CharacterEntity& character, int32_t goodsId) const override;
  int32_t GetPrice(int32_t goodsId) const override { return PriceDict.at(goodsId); }
};

// Offers one thing at a time.
struct AutoStoreEntity : StoreEntity {
  int32_t GoodsIndex = 0;  // in the configured list
  RECORD_BASE(AutoStoreEntity, StoreEntity, GoodsIndex)
  Ptr<const ::AutoStoreInfo> AutoStoreInfo() const { return InfoAs<::AutoStoreInfo>(); }
  void Apply() override;
  using StoreEntity::CanBuy;
  using StoreEntity::GetPrice;
  int32_t GetPrice() const { return GetPrice(OfferedClassId()); }
  virtual bool CanBuy(const CharacterEntity& character) const { return CanBuy(character, OfferedClassId()) == 0; }

 private:
  int32_t OfferedClassId() const { return StoreInfo()->EntityIdList[static_cast<size_t>(GoodsIndex)]; }
};
struct AutoStoreInTypeEntity : AutoStoreEntity {
  int32_t GoodsClassId = 0;  // what it shows; below 1: nothing
  RECORD(AutoStoreInTypeEntity, AutoStoreEntity, GoodsClassId)
  Ptr<const ::AutoStoreInTypeInfo> AutoStoreInTypeInfo() const { return InfoAs<::AutoStoreInTypeInfo>(); }
};
