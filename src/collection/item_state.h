#pragma once
// What an item is to a player, so that all screens tell the same.

#include "collection/collection_manager.h"

struct Player;

struct ItemState {
  static int32_t HeroOf(int32_t look);  // who wears it, a costume or his own; 0 for none
  static bool IsOwned(const Player& player, const CollectionInfo& info);     // by any entry that hasn't expired
  static bool CanReceive(const Player& player, const CollectionInfo& info);  // he lacks it, or may have several
  static bool IsNew(const Player& player, int32_t id, CollectionType type);  // its first entry has the mark
  static bool CanBuyNow(const CollectionInfo& info);
  // Puts it on, as which he is then seen: a look makes its hero the one in the lobby.
  static void Wear(Player& player, const CollectionInfo& info);
  // What he no longer has makes room for the plain look, or for another pose of its kind.
  static void TakeOffWhatHasGone(Player& player);
  static int32_t Price(int32_t id, PlayerItemType currency);  // what is charged now; -1 when it has none
};
