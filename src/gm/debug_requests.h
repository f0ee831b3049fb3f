#pragma once
// What developers ask of the servers to try things out. The servers grant it to staff accounts only.

#include "core/containers.h"

enum class PlayerItemType : int32_t;
struct CharacterEntity;

// ---- in a match

struct OperAddSpeed {  // sets the speed, in spite of its name; 10,000 stands for 1
  static void DoOperation(int32_t speed);
  // Changes the hero's basic speed so that he now has `speed` in all, with what statuses and weapons add. Client and
  // server each call this for their own record of him.
  static void Apply(CharacterEntity& hero, int32_t speed);
};
// Sets the scores, and adds nothing to the old ones. `rank` is for the player's place; the local server reckons that by
// itself.
struct OperDebugGameScore {
  static void DoOperation(int32_t meScore, int32_t ourScore, int32_t enemyScore, int32_t rank);
};
struct OperDebugAddRobot {
  static void DoOperation();
};
struct OperDebugRandomDestroy {
  enum Kind : int32_t { AnyWeapon = 1, AnyCharacter, OwnWeapon, OwnCharacter };
  static void DestroyWeapon();
  static void DestroyCharacter();
  static void DestroyMyWeapon();
  static void DestroyMyCharacter();
};

// ---- in the lobby

struct OperDebugBattleTask {
  static void DoOperation(const List<int32_t>& ps);
};
struct OperDebugActiveCollection {
  static void DoOperation(const Map<int32_t, int32_t>& dict);
};
struct OperDebugAward {
  static void DoOperation(const Map<PlayerItemType, int32_t>& award);
};
