#pragma once
#include "core/containers.h"

// Who caused an action, damage or an item. Records send only the Id.
struct SourceInfo {
  int32_t Id = 0;         // the entity that it is credited to
  int32_t ExcutorId = 0;  // the entity that did it
  int32_t PlayerId = 0;   // player behind the source
  Text Name;              // source's name
  int32_t Faction = 0;    // source's faction
  bool IsPlayer = false, IsRobot = false;
  int32_t SourceWeaponClassId = 0, SourceWeaponEntityId = 0;
  bool Inited = false;  // all of the above is known, not just the Id
};
