#pragma once
// Drawings: the plans by which players make things in the institute. Each is also an item of the same id.

#include "collection/collection_manager.h"
#include "model/prop_type.h"

ENUM(DrawingType, Intensive, Function, Produce)

// One drawing: a row of drawing.csv.
struct DrawingInfo : CollectionPartInfo {
  int32_t Id = 0;
  DrawingType Type{};
  int32_t Next = 0;
  bool Unique = false;  // It can be completed only once.
  float Time = 0;       // seconds that making it takes; 0: it is complete at once
  Map<PlayerItemType, int32_t> Cost;
  int32_t Level = 0;        // the level that the player must have
  int32_t PreDrawing = 0;   // the drawing that must be complete before; 0 for none
  int32_t CharacterId = 0;  // the hero under whom it is listed; 0 for none
  bool HideByCharacter = false;
  // The following is what it gives, each time it is completed.
  Map<PropType, int32_t> CharacterProp;     // added to the heroes' values in matches
  Map<PlayerPropType, int32_t> PlayerProp;  // added to the player's values, such as the size of the key pool
  int32_t ProductId = 0, ProductCount = 0;  // an item, and how many; 0 for none
  List<int32_t> SkillPropSkillList;
  Map<PropType, int32_t> SkillProp;
  DESCRIBE(DrawingInfo, Id, Type, Next, Unique, Time, Cost, Level, PreDrawing, CharacterId, HideByCharacter,
           CharacterProp, PlayerProp, ProductId, ProductCount, SkillPropSkillList, SkillProp)
  COLUMN_NAMES(SkillPropSkillList = skill_list)

  Map<PlayerItemType, int32_t> CostAddDict;  // the cost with negative numbers

  Text GetDesc() const override;  // tells what it gives, too
};

struct DrawingManager {
  static void Init();
  static Ptr<const DrawingInfo> GetDrawingInfo(int32_t id);  // null for an unknown id; on any thread
  static const Map<int32_t, DrawingInfo>& All();
};
