#pragma once
// Items and accessories. A fighter who touches one takes it. An item is used up at once or goes into his bag; an
// accessory is worn, and may take the place of another one.

#include "server/game/fighter.h"

namespace sim {

class Pickup : public Body {
 public:
  Pickup(Match& match, int32_t classId, Vector3 pos, Quaternion rot);

  Fighter* owner = nullptr;  // the fighter who wears it or has it in his bag
  bool isPlanted = false;    // It is a bomb that ticks, and nobody can take it.

  // Returns false when the fighter has no use or no room for it. An item for the bag goes into this cell; -1 stands for
  // the first that fits.
  bool GiveTo(Fighter& fighter, int32_t cell = -1);
  void Drop(Vector3 pos);
  void Use(Fighter& fighter);  // an item, from the ground or from the bag; some can be used several times

  void Step() override;
  float Appeal(const Fighter& robot) const override;

 private:
  bool CanBeTakenBy(const Fighter& fighter) const;
  bool CanBeTouchedBy(const Fighter& fighter) const;  // by its TouchType
  // The fighter who has made the item; null for what only lies about.
  Fighter* LaidBy() const;
  void TakeEffect(Fighter& fighter);
  void Wear(Fighter& fighter);
  void Pack(Fighter& fighter, int32_t cell);  // into his bag
  void Hold(Fighter& fighter, Action& action, std::function<void()> undo);

  int32_t myFreeSince;  // when it appeared, or was last dropped
};

// Whether an accessory of this class would take the place of one that the fighter wears.
bool ReplacesWornAccessory(const Fighter& fighter, int32_t accessoryId);

// Where a fighter puts down what he no longer wants: behind him, so that he doesn't touch it again.
Vector3 BehindHim(const Fighter& fighter);

}  // namespace sim
