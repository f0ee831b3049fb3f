#pragma once
// What lies on the ground to be touched or picked up, and what a character wears beside its weapon.

#include "model/game_entity.h"
#include "model/item_info.h"
#include "model/source_info.h"
#include "protocol/enums.h"

// ---- items

struct ItemEntity : GameEntity, IActionHandleEntity {
  ::SourceInfo SourceInfo;  // the entity credited with the item; its id decides visibility
  int32_t Amount = 0;       // quantity the item gives
  RECORD_BASE(ItemEntity, GameEntity, ActionHandler, SourceInfo, Amount)
  Ptr<const ::ItemInfo> ItemInfo() const { return InfoAs<::ItemInfo>(); }
  void Apply() override;
};
struct ItemSubstitueEntity : ItemEntity {
  RECORD(ItemSubstitueEntity, ItemEntity)
  Ptr<const ::ItemSubstitueInfo> ItemSubstitueInfo() const { return InfoAs<::ItemSubstitueInfo>(); }
};
struct ItemBulletEntity : ItemEntity {
  RECORD(ItemBulletEntity, ItemEntity)
  Ptr<const ItemBulletInfo> BulletInfo() const { return InfoAs<ItemBulletInfo>(); }
};
struct ItemBagActionEntity : ItemEntity {
  RECORD(ItemBagActionEntity, ItemEntity)
  Ptr<const ItemBagActionInfo> BagActionInfo() const { return InfoAs<ItemBagActionInfo>(); }
};
struct ItemActionEntity : ItemEntity {
  RECORD(ItemActionEntity, ItemEntity)
  Ptr<const ::ItemActionInfo> ItemActionInfo() const { return InfoAs<::ItemActionInfo>(); }
};
struct ItemSkillEntity : ItemEntity {
  // Scale factor of the item's model: as soon as the client shows the item, it sets the model's scale to Scale on all
  // three axes.
  float Scale = 1;
  RECORD(ItemSkillEntity, ItemEntity, Scale)
  Ptr<const ::ItemSkillInfo> ItemSkillInfo() const { return InfoAs<::ItemSkillInfo>(); }
};
struct ItemSourceSkillEntity : ItemEntity {
  RECORD(ItemSourceSkillEntity, ItemEntity)
  Ptr<const ItemSourceSkillInfo> ItemSkillInfo() const { return InfoAs<ItemSourceSkillInfo>(); }
};
struct ItemPassiveBuffEntity : ItemEntity {
  int32_t AdditionMoney = 0;  // an additional amount of money that comes with this item
  RECORD_BASE(ItemPassiveBuffEntity, ItemEntity, AdditionMoney)
  Ptr<const ::ItemPassiveBuffInfo> ItemPassiveBuffInfo() const { return InfoAs<::ItemPassiveBuffInfo>(); }
};
struct ItemBagPassiveEntity : ItemPassiveBuffEntity {  // works while it is in the bag
  RECORD(ItemBagPassiveEntity, ItemPassiveBuffEntity)
};

// ---- accessories

struct AccessoryEntity : GameEntity, IActionHandleEntity {
  int32_t OwnerId = 0;  // the entity id of who wears it; 0 or less: nobody
  RECORD_BASE(AccessoryEntity, GameEntity, ActionHandler, OwnerId)
  Ptr<const ::AccessoryInfo> AccessoryInfo() const { return InfoAs<::AccessoryInfo>(); }
  void Apply() override;
};
struct AccessoryBulletEntity : AccessoryEntity {
  int32_t Count = 0;  // ammunition left
  RECORD(AccessoryBulletEntity, AccessoryEntity, Count)
  Ptr<const ::AccessoryBulletInfo> AccessoryBulletInfo() const { return InfoAs<::AccessoryBulletInfo>(); }
};
struct AccessoryActionListEntity : AccessoryEntity {
  RECORD(AccessoryActionListEntity, AccessoryEntity)
  Ptr<const ::AccessoryActionListInfo> AccessoryActionListInfo() const { return InfoAs<::AccessoryActionListInfo>(); }
};
struct AccessoryC4Entity : AccessoryEntity {
  C4State State{};                // bomb state
  int32_t RelativePlaceTime = 0;  // placement time, ms relative to InitTime
  RECORD(AccessoryC4Entity, AccessoryEntity, State, RelativePlaceTime)
  Ptr<const ::AccessoryC4Info> AccessoryC4Info() const { return InfoAs<::AccessoryC4Info>(); }
  int64_t PlaceTime() const { return ToAbsoluteTime(RelativePlaceTime); }
};
struct AccessoryC4ToolEntity : AccessoryEntity {
  RECORD(AccessoryC4ToolEntity, AccessoryEntity)
};
struct AccessoryMineEntity : AccessoryEntity {
  RECORD(AccessoryMineEntity, AccessoryEntity)
  Ptr<const ::AccessoryMineInfo> AccessoryMineInfo() const { return InfoAs<::AccessoryMineInfo>(); }
};
