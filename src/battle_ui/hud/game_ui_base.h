#pragma once
// The base of all parts of the battle screen that need the match.

#include "core/callback.h"
#include "core/event.h"
#include "engine/world.h"

class MyCharacter;

// Listeners that end together, as those on the character or weapon that a widget shows at present:
//
//   mySubscriptions.Clear();
//   mySubscriptions.Add(character.OnDie, this, &Bar::UpdateSlider);  // an operation without parameters fits every
//   event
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

class GameUIBase : public Component {
 public:
  void Started() override;  // who overrides it calls this one first
  virtual void Init() {}    // once, when the match is in place
  // At the start if the player has a character, and at each change of it. Either may be none.
  virtual void MeUpdate(MyCharacter* /*preChar*/, MyCharacter* /*postChar*/) {}
  COMPONENT(GameUIBase, Component)
};

// Of something that each enemy faction has one of: the place of that faction's among `count`.
int EnemyIndex(int32_t faction, int count);
// 0 for the player's own character, 1 for a friend, 2 for an enemy.
int RelationIndex(const MyCharacter& character);
