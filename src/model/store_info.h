#pragma once
// The settings of stores, where characters buy things for the money of the match.

#include "model/entity_info.h"
#include "model/match_types.h"

struct StoreInfo : EntityInfo {
  Ref<::PhyInfo> PhyInfo;         // collider description
  int32_t Faction = -1;           // the side that may buy; below 0: everybody
  List<int32_t> EntityIdList;     // class ids of the goods; empty: any
  List<int32_t> EntityPriceList;  // below 0: the price of the goods themselves
  RECORD(StoreInfo, EntityInfo, PhyInfo, Faction, EntityIdList, EntityPriceList)
};
struct ProductGroup : MySerializable {
  Text Name;                        // group name (the title of its goods grid)
  List<int32_t> IdList, PriceList;  // of goods, by their class ids
  RECORD(ProductGroup, MySerializable, Name, IdList, PriceList)
};
struct ProductGroupParent {
  Text Name;  // group name
  List<Text> Groups;
  DESCRIBE(ProductGroupParent, Name, Groups)
};
struct ManualStoreInfo : StoreInfo {
  ::RoleType RoleType{};
  List<Ref<ProductGroup>> Groups;        // the product groups of the configuration
  List<ProductGroupParent> GroupParent;  // the tabs
  int32_t OpenTime = 0;                  // seconds
  RECORD(ManualStoreInfo, StoreInfo, RoleType, Groups, GroupParent, OpenTime)

  Map<Text, List<Ref<ProductGroup>>> ProductDict = Empty;  // by tab
  void Init() override;
};
struct AutoStoreInfo : StoreInfo {
  List<int32_t> EntityWeightList;                   // by which goods are drawn from the list of class ids above
  float RefreshInterval = 0, DeliveryInterval = 0;  // seconds
  RECORD(AutoStoreInfo, StoreInfo, EntityWeightList, RefreshInterval, DeliveryInterval)
};
// A store that draws from a catalog of entity_weights.h.
struct AutoStoreInTypeInfo : AutoStoreInfo {
  int32_t Catalog = 0;
  Text WeightPostfix;
  RECORD(AutoStoreInTypeInfo, AutoStoreInfo, Catalog, WeightPostfix)
};
