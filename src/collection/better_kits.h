#pragma once
// Finds kits in the player's bag that are better than those which his weapons wear.

#include "engine/world.h"
#include "ui/player_ui_base.h"

struct Player;
struct WeaponKitInfo;

// How a kit compares with the worst of those on its weapon that it could replace. It is also Up when a slot is free,
// and None when all that it could replace are locked.
ENUM(KitRating, None, Up, Equal, Down)
KitRating RateKit(const Player& player, const WeaponKitInfo& kit);

// Counts for each weapon how many kits the player has that are better than one which it wears. This "blue count" stands
// on the blue points of kit_points.h.
class KitBluePointManager : public SceneInstance<KitBluePointManager, PlayerUIBase> {
 public:
  Event<> OnBlueCountUpdated;
  Map<int32_t, int32_t> myBlueCountDict;                               // by weapon; only to be read
  static Map<int32_t, int32_t> CountBetterKits(const Player& player);  // by weapon; 0 or missing for none

  void Created() override;
  void EachFrame() override;
  COMPONENT(KitBluePointManager, PlayerUIBase)

 private:
  void HandlePlayerUpdate() override;
  void InitBlueCount();
  bool myNeedUpdate = false;
};
