#pragma once
#include "core/containers.h"
#include "engine/node.h"

class MyCharacter;

// Heroes on a ring of slots in a scene; a tap on one makes all walk a slot further. The player's own begins on the
// main slot.
class CharacterSelector : public Component {
 public:
  int32_t GetCurrentCharacterId() const;
  void Next();
  void Prev();
  int32_t NextSlotIndex(int32_t i) const { return (i + 1) % mySlotList.Count(); }
  int32_t PreSlotIndex(int32_t i) const { return (i == 0 ? mySlotList.Count() : i) - 1; }
  void Started() override;
  COMPONENT(CharacterSelector, Component, mySlotList, myMainSlotIndex)

 private:
  struct Place {
    Weak<MyCharacter> character;  // none where the heroes are too few
    RoutineSlot walk;
  };
  MyCharacter* Create(int32_t classId, int32_t slot);
  void OnClickCharacter(MyCharacter* character);
  void Turn(int32_t comesFirst);
  Routine MoveTo(Weak<MyCharacter> character, Weak<Node> slot);

  List<Weak<Node>> mySlotList;
  int32_t myMainSlotIndex = 1;
  List<Place> myCharacterPos;  // by slot
};
