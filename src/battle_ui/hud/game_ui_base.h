#pragma once
// The base of all parts of the battle screen that need the match.

#include "core/callback.h"
#include "core/event.h"
#include "engine/world.h"

class MyCharacter;

// Listeners that end together. A widget keeps them for what it shows at present, such as a character or a weapon, and
// clears them before it shows another one:
//
//   mySubscriptions.Clear();
//   mySubscriptions.Add(character.OnDie, this, &Bar::UpdateSlider);
//
// An operation without parameters, as here, fits every event.
class Subscriptions {
 public:
  template <OnThrow Policy, class... A, class T, class F>
  void Add(EventOf<Policy, A...>& event, T* listener, F operation) {
    event.AddWithoutReplacing(myOwner.CurrentOwner(), Callback<void(A...)>(listener, std::move(operation)));
  }
  void Clear() { myOwner.DropCallbacks(); }

 private:
  CallbackOwner myOwner;
};

// Parts of the battle screen begin their work in Init, not in Started, as the match may come later than the screen.
class GameUIBase : public Component {
 public:
  // Sees to the calls of Init and MeUpdate. A class that overrides it calls this one first.
  void Started() override;
  // Called once, as soon as the match is in place.
  virtual void Init() {}
  // Called at the start if the player has a character, and whenever he gets another one or loses it. `preChar` is the
  // one that he had, `postChar` the one that he has now; either may be null.
  virtual void MeUpdate(MyCharacter* /*preChar*/, MyCharacter* /*postChar*/) {}
  COMPONENT(GameUIBase, Component)
};

// Templates list colours, scores and markers of the enemies without one for the player's own faction. This gives the
// index of a faction in such a list of `count` entries; the last one serves all factions that the list is too short
// for.
int EnemyIndex(int32_t faction, int count);

// Templates also list a look for each relation to the player: this gives 0 for his own character, 1 for a friend and
// 2 for an enemy.
int RelationIndex(const MyCharacter& character);
