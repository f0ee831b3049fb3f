// The window that shows weapons which have become available to the player.

#include "collection/screens/weapon_cards.h"
#include "model/game_entity_manager.h"
#include "model/weapon_info.h"

class EntityUnlockPanel : public Component {
 public:
  void Init(const List<int32_t>& list);
  MESSAGES(Init)
  COMPONENT(EntityUnlockPanel, Component, myIconPrefab, mySlot)

 private:
  Weak<Node> myIconPrefab, mySlot;
};

REGISTER_COMPONENT(EntityUnlockPanel)

void EntityUnlockPanel::Init(const List<int32_t>& list) {
  mySlot->DestroyChildren();
  // A level unlocks other things as well, but this window has only cards for weapons.
  for (int32_t classId : list) {
    if (GameEntityManager::GetInfo<WeaponInfo>(classId))
      UIUtils::Instantiate(*myIconPrefab, *mySlot)->Get<WeaponItem>()->Init(classId);
  }
}
