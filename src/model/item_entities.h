#pragma once

#include "model/game_entity.h"
#include "model/source_info.h"
#include "protocol/bases.h"
#include "protocol/enums.h"

// ---- items

struct ItemEntity : GameEntity {
  Ref<::ActionHandler> ActionHandler;
  ::SourceInfo SourceInfo;
  int32_t Amount = 1;
  RECORD_BASE(ItemEntity, GameEntity, ActionHandler, SourceInfo, Amount)
};

struct ItemSubstitueEntity : ItemEntity {
  RECORD(ItemSubstitueEntity, ItemEntity)
};
struct ItemBulletEntity : ItemEntity {
  RECORD(ItemBulletEntity, ItemEntity)
};
struct ItemBagActionEntity : ItemEntity {
  RECORD(ItemBagActionEntity, ItemEntity)
};
struct ItemActionEntity : ItemEntity {
  RECORD(ItemActionEntity, ItemEntity)
};
struct ItemSourceSkillEntity : ItemEntity {
  RECORD(ItemSourceSkillEntity, ItemEntity)
};

struct ItemPassiveBuffEntity : ItemEntity {
  int32_t AdditionMoney = 0;
  RECORD_BASE(ItemPassiveBuffEntity, ItemEntity, AdditionMoney)
};

struct ItemBagPassiveEntity : ItemPassiveBuffEntity {
  RECORD(ItemBagPassiveEntity, ItemPassiveBuffEntity)
};

// ---- accessories

struct AccessoryEntity : GameEntity {
  Ref<::ActionHandler> ActionHandler;
  int32_t OwnerId = 0;  // entity id of the character wearing it
  RECORD_BASE(AccessoryEntity, GameEntity, ActionHandler, OwnerId)
};
struct AccessoryBulletEntity : AccessoryEntity {
  int32_t Count = 0;
  RECORD(AccessoryBulletEntity, AccessoryEntity, Count)
};
struct AccessoryActionListEntity : AccessoryEntity {
  RECORD(AccessoryActionListEntity, AccessoryEntity)
};
struct AccessoryC4Entity : AccessoryEntity {
  C4State State{};
  int32_t RelativePlaceTime = 0;  // placement time, ms relative to InitTime
  RECORD(AccessoryC4Entity, AccessoryEntity, State, RelativePlaceTime)
};
struct AccessoryC4ToolEntity : AccessoryEntity {
  RECORD(AccessoryC4ToolEntity, AccessoryEntity)
};
struct AccessoryMineEntity : AccessoryEntity {
  RECORD(AccessoryMineEntity, AccessoryEntity)
};

struct ItemSkillEntity : ItemEntity {
  float Scale = 1;
  RECORD(ItemSkillEntity, ItemEntity, Scale)
};
