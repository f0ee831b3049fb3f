#pragma once
// What an item is to a player: his own, new, for sale. All screens and the local server ask here, so that they agree.

#include "collection/collection_manager.h"

struct Player;

struct ItemState {
  static int32_t HeroOf(int32_t look);  // the hero who is seen in this look, a skin or his own id; 0 for none
  // Whether the player has it, and not only entries that have expired. Player::ExistCollection counts these, too, until
  // the server takes them away.
  static bool IsOwned(const Player& player, const CollectionInfo& info);
  // Whether the player could be given one: he lacks it, or may have several.
  static bool CanReceive(const Player& player, const CollectionInfo& info);
  // Whether the player has got it lately and hasn't looked at it yet.
  static bool IsNew(const Player& player, int32_t id, CollectionType type);
  static bool CanBuyNow(const CollectionInfo& info);  // whether it is for sale at this time
  // Changes the player's record so that he wears the item. With a hero or a skin he also chooses that hero.
  static void Wear(Player& player, const CollectionInfo& info);
  // Changes the player's record where he wears what he no longer has, such as a lent skin. The hero or weapon gets its
  // own look back, and a pose is replaced by another one that the player has.
  static void TakeOffWhatHasGone(Player& player);
  // What one costs now, with discounts; -1 when it isn't sold for this currency.
  static int32_t Price(int32_t id, PlayerItemType currency);
};
