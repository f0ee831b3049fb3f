#pragma once
// The player's entries in the form in which lists show them.

#include "collection/collection_manager.h"

struct Player;
struct PlayerCollectionData;

struct OwnedEntry {
  Ref<PlayerCollectionData> Data;
  bool IsNew = false;   // The player hasn't looked at it yet.
  bool IsLock = false;  // The player has locked it, so that it isn't sold by mistake.
  bool IsMark = false;  // It is a decoration that stands in the lobby.
  int32_t Id() const;   // the item's; 0 without Data

  // All entries of a type, except kits that a weapon wears. The new ones come first, then those that are locked or
  // stand in the lobby, then the others. Within each of these groups the best quality comes first.
  static List<OwnedEntry> ListOf(const Player& player, CollectionType type);
};
