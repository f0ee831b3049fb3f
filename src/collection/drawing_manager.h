#pragma once
// The blueprints that players make in the institute; each is a collection item of the same id.

#include "collection/collection_manager.h"
#include "model/prop_type.h"

ENUM(DrawingType, Intensive, Function, Produce)

struct DrawingInfo : CollectionPartInfo {
  int32_t Id = 0;
  DrawingType Type{};
  int32_t Next = 0;
  bool Unique = false;  // can be completed once only
  float Time = 0;       // seconds; without, it is complete at once
  Map<PlayerItemType, int32_t> Cost;
  int32_t Level = 0;       // of the player
  int32_t PreDrawing = 0;  // must be complete before
  int32_t CharacterId = 0;
  bool HideByCharacter = false;
  // What it gives, each time it is completed.
  Map<PropType, int32_t> CharacterProp;
  Map<PlayerPropType, int32_t> PlayerProp;
  int32_t ProductId = 0, ProductCount = 0;
  List<int32_t> SkillPropSkillList;
  Map<PropType, int32_t> SkillProp;
  DESCRIBE(DrawingInfo, Id, Type, Next, Unique, Time, Cost, Level, PreDrawing, CharacterId, HideByCharacter,
           CharacterProp, PlayerProp, ProductId, ProductCount, SkillPropSkillList, SkillProp)
  COLUMN_NAMES(SkillPropSkillList = skill_list)

  Map<PlayerItemType, int32_t> CostAddDict;  // the cost as a change of the player's items

  Text GetDesc() const override;  // with what it gives
};

struct DrawingManager {
  static void Init();
  static Ptr<const DrawingInfo> GetDrawingInfo(int32_t id);  // on any thread
  static const Map<int32_t, DrawingInfo>& All();
};
