#pragma once
// Items, accessories, stores and toys.

#include "model/action_type.h"
#include "model/ai_info.h"
#include "model/entity_info.h"

// ---- items

ENUM(ItemTouchType, Any, Self, Enermy, Friend)
ENUM(ItemVisibleType, Any, Self, Enermy, Friend)

struct ItemInfo : EntityInfo {
  Ref<::PhyInfo> PhyInfo;
  ItemTouchType TouchType{};
  ItemVisibleType VisibleType{};
  MyActionType TouchAction = MyActionType::TouchItem;
  int32_t Amount = 1;
  bool InBag = false;
  bool Overlay = false;  // several of a class share a cell of the bag
  float DelayTouch = 0;
  RECORD(ItemInfo, EntityInfo, PhyInfo, TouchType, VisibleType, TouchAction, Amount, InBag, Overlay, DelayTouch)
};
struct ItemActionInfo : ItemInfo {
  List<int32_t> ActionList;
  RECORD(ItemActionInfo, ItemInfo, ActionList)
};
struct ItemBagActionInfo : ItemInfo {
  int32_t ActionId = 0;
  ItemBagActionInfo() { InBag = true; }
  RECORD(ItemBagActionInfo, ItemInfo, ActionId)
};
struct ItemBulletInfo : ItemInfo {
  ItemBulletInfo() { InBag = true; }
  RECORD(ItemBulletInfo, ItemInfo)
};
struct ItemPassiveBuffInfo : ItemInfo {
  int32_t Hp = 0, Exp = 0, Money = 0, Level = 0, Anger = 0, Bullet = 0;
  bool HpToExp = true;
  List<PropType> PropKeys;
  List<int32_t> PropValues;
  bool UseGlobalEffect = true;
  int32_t EffectTrigger = 0;
  RECORD(ItemPassiveBuffInfo, ItemInfo, Hp, Exp, Money, Level, Anger, Bullet, HpToExp, PropKeys, PropValues,
         UseGlobalEffect, EffectTrigger)

  PropMap PropDict;
  void Init() override { PropDict = ToPropDict(PropKeys, PropValues); }
};
struct ItemSkillInfo : ItemInfo {
  int32_t SkillId = 0;
  bool EffectBySkillSpeedScale = true;
  RECORD(ItemSkillInfo, ItemInfo, SkillId, EffectBySkillSpeedScale)
};
struct ItemSourceSkillInfo : ItemInfo {
  int32_t SkillId = 0;
  bool WaitSkillEnd = false;
  RECORD(ItemSourceSkillInfo, ItemInfo, SkillId, WaitSkillEnd)
};
struct ItemSubstitueInfo : ItemInfo {
  int32_t SubstitueTimes = 0;
  CharacterAiType AiType{};
  RECORD(ItemSubstitueInfo, ItemInfo, SubstitueTimes, AiType)
};

// ---- accessories

struct AccessoryInfo : EntityInfo {
  Ref<::PhyInfo> PhyInfo;
  float PutdownRange = 2;
  bool PutdownRandom = true;
  Vector3 PutdownOffset;
  List<int32_t> BlockDropArea;
  List<PropType> PropKeys;
  List<int32_t> PropValues;
  RECORD(AccessoryInfo, EntityInfo, PhyInfo, PutdownRange, PutdownRandom, PutdownOffset, BlockDropArea, PropKeys,
         PropValues)

  PropMap PropDict;  // of the wearer
  void Init() override { PropDict = ToPropDict(PropKeys, PropValues); }
};
struct AccessoryActionListInfo : AccessoryInfo {
  List<int32_t> ActionIds;
  RECORD(AccessoryActionListInfo, AccessoryInfo, ActionIds)
};
struct AccessoryBulletInfo : AccessoryInfo {
  int32_t Count = 0;
  RECORD(AccessoryBulletInfo, AccessoryInfo, Count)
};
struct AccessoryC4Info : AccessoryInfo {
  Ref<::PhyInfo> DisposePhyInfo;
  int32_t ExplosionSkillID = 0;
  int32_t ExplosionTime = 40;  // seconds
  RECORD(AccessoryC4Info, AccessoryInfo, DisposePhyInfo, ExplosionSkillID, ExplosionTime)
};
struct AccessoryC4ToolInfo : AccessoryInfo {
  RECORD(AccessoryC4ToolInfo, AccessoryInfo)
};
struct AccessoryMineInfo : AccessoryInfo {
  RECORD(AccessoryMineInfo, AccessoryInfo)
};

// ---- stores

struct StoreInfo : EntityInfo {
  Ref<::PhyInfo> PhyInfo;
  int32_t Faction = -1;           // that may buy; below 0: every one
  List<int32_t> EntityIdList;     // class ids of the goods; empty: any
  List<int32_t> EntityPriceList;  // below 0: the price of the goods themselves
  RECORD(StoreInfo, EntityInfo, PhyInfo, Faction, EntityIdList, EntityPriceList)
};
struct ProductGroup : MySerializable {
  Text Name;
  List<int32_t> IdList, PriceList;  // of goods, by their class ids
  RECORD(ProductGroup, MySerializable, Name, IdList, PriceList)
};
struct ProductGroupParent {
  Text Name;
  List<Text> Groups;
  DESCRIBE(ProductGroupParent, Name, Groups)
};
struct ManualStoreInfo : StoreInfo {
  ::RoleType RoleType{};
  List<Ref<ProductGroup>> Groups;
  List<ProductGroupParent> GroupParent;  // the tabs
  int32_t OpenTime = 0;                  // seconds
  RECORD(ManualStoreInfo, StoreInfo, RoleType, Groups, GroupParent, OpenTime)

  Map<Text, List<Ref<ProductGroup>>> ProductDict = Empty;  // by tab
  void Init() override;
};
struct AutoStoreInfo : StoreInfo {
  List<int32_t> EntityWeightList;
  float RefreshInterval = 0, DeliveryInterval = 0;  // seconds
  RECORD(AutoStoreInfo, StoreInfo, EntityWeightList, RefreshInterval, DeliveryInterval)
};
struct AutoStoreInTypeInfo : AutoStoreInfo {
  int32_t Catalog = 0;
  Text WeightPostfix;
  RECORD(AutoStoreInTypeInfo, AutoStoreInfo, Catalog, WeightPostfix)
};

// ---- toys

struct GameToyInfo : EntityInfo {
  Ref<PhyInfo> PhyRtBodyInfo;
  List<PropType> BattlePropKeys = Empty;
  List<int32_t> BattlePropValues = Empty;
  float LifeTime = 0;
  float CD = 0;         // seconds between a player's uses
  int32_t SkillId = 0;  // whose aim its button shows
  RECORD(GameToyInfo, EntityInfo, PhyRtBodyInfo, BattlePropKeys, BattlePropValues, LifeTime, CD, SkillId)

  PropMap BattlePropDict;
  void Init() override { BattlePropDict = ToPropDict(BattlePropKeys, BattlePropValues); }
};
