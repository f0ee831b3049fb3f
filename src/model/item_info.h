#pragma once
// Items, accessories, stores and toys.

#include "model/action_type.h"
#include "model/ai_info.h"
#include "model/entity_info.h"

// ---- items

ENUM(ItemTouchType, Any, Self, Enermy, Friend)
ENUM(ItemVisibleType, Any, Self, Enermy, Friend)

// Something that characters take by stepping on it, or carry in their bag.
struct ItemInfo : EntityInfo {
  Ref<::PhyInfo> PhyInfo;                              // the item's shape
  ItemTouchType TouchType{};                           // who may take it, as seen from who has made it
  ItemVisibleType VisibleType{};                       // who sees it, likewise
  MyActionType TouchAction = MyActionType::TouchItem;  // the action of who takes it
  int32_t Amount = 1;                                  // how many uses it has
  bool InBag = false;    // the item goes to the bag (true by default for bag-action and bullet items)
  bool Overlay = false;  // several of a class share a cell of the bag
  float DelayTouch = 0;  // seconds until anybody can take it
  RECORD(ItemInfo, EntityInfo, PhyInfo, TouchType, VisibleType, TouchAction, Amount, InBag, Overlay, DelayTouch)
};
// Gives who takes it some actions.
struct ItemActionInfo : ItemInfo {
  List<int32_t> ActionList;  // action ids
  RECORD(ItemActionInfo, ItemInfo, ActionList)
};
// Lies in the bag until its owner uses it.
struct ItemBagActionInfo : ItemInfo {
  int32_t ActionId = 0;  // what he gets then
  ItemBagActionInfo() { InBag = true; }
  RECORD(ItemBagActionInfo, ItemInfo, ActionId)
};
struct ItemBulletInfo : ItemInfo {
  ItemBulletInfo() { InBag = true; }
  RECORD(ItemBulletInfo, ItemInfo)
};
// Gives who takes it points or properties, for the rest of the match.
struct ItemPassiveBuffInfo : ItemInfo {
  int32_t Hp = 0, Exp = 0, Money = 0, Level = 0, Anger = 0, Bullet = 0;
  bool HpToExp = true;  // health beyond the maximum becomes experience
  List<PropType> PropKeys;
  List<int32_t> PropValues;
  bool UseGlobalEffect = true;  // also the common effect of all such items
  int32_t EffectTrigger = 0;    // effect on him; 0: none
  RECORD(ItemPassiveBuffInfo, ItemInfo, Hp, Exp, Money, Level, Anger, Bullet, HpToExp, PropKeys, PropValues,
         UseGlobalEffect, EffectTrigger)

  PropMap PropDict;
  void Init() override { PropDict = ToPropDict(PropKeys, PropValues); }
};
// Uses a skill where it lies.
struct ItemSkillInfo : ItemInfo {
  int32_t SkillId = 0;
  bool EffectBySkillSpeedScale = true;
  RECORD(ItemSkillInfo, ItemInfo, SkillId, EffectBySkillSpeedScale)
};
// Lets who takes it use a skill.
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

// Something that a character wears on his body.
struct AccessoryInfo : EntityInfo {
  Ref<::PhyInfo> PhyInfo;
  float PutdownRange = 2;       // world units within which it lies when he loses it
  bool PutdownRandom = true;    // put down at a random point of that range
  Vector3 PutdownOffset;        // offset of the put-down point
  List<int32_t> BlockDropArea;  // areas where it cannot be dropped
  List<PropType> PropKeys;      // properties that he has meanwhile, with their values at the same index in PropValues
  List<int32_t> PropValues;
  RECORD(AccessoryInfo, EntityInfo, PhyInfo, PutdownRange, PutdownRandom, PutdownOffset, BlockDropArea, PropKeys,
         PropValues)

  PropMap PropDict;  // of the wearer
  void Init() override { PropDict = ToPropDict(PropKeys, PropValues); }
};
// Gives him actions while he wears it.
struct AccessoryActionListInfo : AccessoryInfo {
  List<int32_t> ActionIds;
  RECORD(AccessoryActionListInfo, AccessoryInfo, ActionIds)
};
// Gives him bullets.
struct AccessoryBulletInfo : AccessoryInfo {
  int32_t Count = 0;
  RECORD(AccessoryBulletInfo, AccessoryInfo, Count)
};
// The bomb.
struct AccessoryC4Info : AccessoryInfo {
  Ref<::PhyInfo> DisposePhyInfo;  // who stands in this shape can disarm it
  int32_t ExplosionSkillID = 0;   // skill that strikes around it when it goes off
  int32_t ExplosionTime = 40;     // seconds
  RECORD(AccessoryC4Info, AccessoryInfo, DisposePhyInfo, ExplosionSkillID, ExplosionTime)
};
struct AccessoryC4ToolInfo : AccessoryInfo {
  RECORD(AccessoryC4ToolInfo, AccessoryInfo)
};
struct AccessoryMineInfo : AccessoryInfo {
  RECORD(AccessoryMineInfo, AccessoryInfo)
};

// ---- toys

// A toy that players put into the arena.
struct GameToyInfo : EntityInfo {
  Ref<PhyInfo> PhyRtBodyInfo;  // shape that is struck
  List<PropType> BattlePropKeys = Empty;
  List<int32_t> BattlePropValues = Empty;
  float LifeTime = 0;   // seconds until it vanishes
  float CD = 0;         // seconds between a player's uses
  int32_t SkillId = 0;  // whose aim its button shows
  RECORD(GameToyInfo, EntityInfo, PhyRtBodyInfo, BattlePropKeys, BattlePropValues, LifeTime, CD, SkillId)

  PropMap BattlePropDict;
  void Init() override { BattlePropDict = ToPropDict(BattlePropKeys, BattlePropValues); }
};
