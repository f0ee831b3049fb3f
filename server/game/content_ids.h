#pragma once
// Ids of the effects and things that the rules of the matches use by themselves, rather than because a skill, an item
// or a game names them. They stand in Config/Game/server_ids.json.

#include "core/describe.h"

namespace sim {

struct ContentIds {
  // Effects: numbers of templates in Bundles/Prefabs/Trigger.
  int32_t GasHit = 0;       // on who is hurt by gas
  int32_t FireHit = 0;      // on who is hurt by burning ground
  int32_t PitHit = 0;       // on who has fallen into a pit
  int32_t BombHit = 0;      // on who stands near the bomb when it goes off
  int32_t UseItem = 0;      // on who uses an item from his bag
  int32_t LeavePortal = 0;  // on who comes out of a portal
  int32_t InCarrier = 0;    // on who is carried along inside something
  int32_t Carrier = 0;      // on what carries him
  int32_t InPlane = 0;      // on who rides in the plane
  int32_t BringWeapon = 0;  // the plane that brings a new weapon in place of a broken one
  int32_t TurnToStone = 0;  // on who only seems to die
  int32_t TargetRises = 0;  // on a target that stands up again
  int32_t GoalJoy = 0;      // on everybody whose side has got a goal
  // These tell whoever swings a net why it catches nothing.
  int32_t NetIsTooSmall = 0;
  int32_t NetIsFull = 0;
  int32_t NetStaysEmpty = 0;
  // Things: class ids of Config/Entity.
  int32_t ClosingRing = 0;  // drives the last fighters of a free fight together
  int32_t Coin = 0;         // one piece of money
  int32_t Purse = 0;        // five pieces of money
  DESCRIBE(ContentIds, GasHit, FireHit, PitHit, BombHit, UseItem, LeavePortal, InCarrier, Carrier, InPlane, BringWeapon,
           TurnToStone, TargetRises, GoalJoy, NetIsTooSmall, NetIsFull, NetStaysEmpty, ClosingRing, Coin, Purse)
};

const ContentIds& Ids();

}  // namespace sim
