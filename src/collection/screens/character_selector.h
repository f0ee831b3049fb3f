#pragma once
// Heroes who stand on a ring of slots in a scene. A tap on one of them makes all walk on by a slot, so that another
// hero comes to the main slot. That one is chosen; at the start it is the player's own hero.

#include "core/containers.h"
#include "engine/node.h"

class MyCharacter;

class CharacterSelector : public Component {
 public:
  int32_t GetCurrentCharacterId() const;  // the chosen hero
  void Next();
  void Prev();
  int32_t NextSlotIndex(int32_t i) const { return (i + 1) % mySlotList.Count(); }
  int32_t PreSlotIndex(int32_t i) const { return (i == 0 ? mySlotList.Count() : i) - 1; }
  void Started() override;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(CharacterSelector, Component, mySlotList, myMainSlotIndex)

 private:
  struct Place {
    Weak<MyCharacter> character;  // empty when there are fewer heroes than slots
    RoutineSlot walk;
  };
  static int32_t IdAt(int32_t slot) { return slot + 1; }  // the entity id of the hero who was made for this slot
  void FillRing();
  void FollowChoice();  // which hero the player wears, by his present record
  void BringOwnHero();  // fills the ring anew if another hero has the main slot
  MyCharacter* Create(int32_t classId, int32_t slot);
  void OnClickCharacter(MyCharacter* character);
  void Turn(int32_t comesFirst);  // the slot whose hero walks to the first slot
  Routine MoveTo(Weak<MyCharacter> character, Weak<Node> slot);

  List<Weak<Node>> mySlotList;
  int32_t myMainSlotIndex = 1;
  List<Place> myCharacterPos;  // one for each slot
};
