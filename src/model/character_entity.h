#pragma once

#include "model/game_entity.h"
#include "model/prop_dict.h"
#include "protocol/bases.h"
#include "protocol/enums.h"

struct BagCell : MySerializable {
  int32_t Index = 0;
  List<int32_t> Entities;
  RECORD(BagCell, MySerializable, Index, Entities)
};
// The cells of a bag by their index.
struct BagCells : Map<int32_t, Ref<BagCell>> {
  using Map<int32_t, Ref<BagCell>>::Map;
};
struct CharacterEntity : GameEntity, PropLayers {
  Text Name = "";
  int32_t Weapon = -1, SpareWeapon = -1;
  BagCells Bag;
  Ref<::ActionHandler> ActionHandler;
  bool IsPlayer = false, IsRobot = false;
  bool IsAI = false;  // driven by the server's AI now
  bool IsGM = false;
  Text Icon = "";
  int32_t WinActionId = 0, LoseActionId = 0, MVPActionId = 0, Anger = 0, _Hp = 0, PreEnegy = 0;
  int32_t RelativePreEnergyTime = 0;  // stamp, ms relative to InitTime
  int32_t Exp = 0, Level = 0, AdditionLevel = 0, _Money = 5, PlayerID = 0, Faction = 127;
  Map<int32_t, int32_t> LastSkillTimeDict = Empty;
  List<int32_t> AccessoryList = Empty;
  GenderType Gender{};
  int32_t _Shield = 0;
  float StunWeakFactor = 1;
  RECORD(CharacterEntity, GameEntity, Name, Weapon, SpareWeapon, Bag, ActionHandler, IsPlayer, IsRobot, IsAI, IsGM,
         Icon, WinActionId, LoseActionId, MVPActionId, Anger, _Hp, PreEnegy, RelativePreEnergyTime, Exp, Level,
         AdditionLevel, _Money, PlayerID, Faction, LevelPropDict, PassivePropDict, LastSkillTimeDict, AccessoryList,
         Gender, _Shield, StunWeakFactor, GamePropDict)
};
