#pragma once
// The player's entries as lists show them, and which of his kits would be better than those that he wears.

#include "collection/collection_manager.h"
#include "engine/world.h"
#include "ui/player_ui_base.h"

struct Player;
struct PlayerCollectionData;
struct WeaponKitInfo;

struct OwnedEntry {
  Ref<PlayerCollectionData> Data;
  bool IsNew = false, IsLock = false;
  bool IsMark = false;  // a decoration on display
  int32_t Id() const;

  // All of a type but for the kits that are worn: the new ones, those that are locked or on display, then the others;
  // within each group the best first.
  static List<OwnedEntry> ListOf(const Player& player, CollectionType type);
};

ENUM(KitRating, None, Up, Equal, Down)
KitRating RateKit(const Player& player, const WeaponKitInfo& kit);  // against what its weapon wears

// Counts for each weapon the copies of kits that would be better than one that it wears.
class KitBluePointManager : public SceneInstance<KitBluePointManager, PlayerUIBase> {
 public:
  Event<> OnBlueCountUpdated;
  Map<int32_t, int32_t> myBlueCountDict;  // by weapon
  static Map<int32_t, int32_t> CountBetterKits(const Player& player);

  void Created() override;
  void EachFrame() override;
  COMPONENT(KitBluePointManager, PlayerUIBase)

 private:
  void HandlePlayerUpdate() override;
  void InitBlueCount();
  bool myNeedUpdate = false;
};
