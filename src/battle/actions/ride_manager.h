#pragma once
// The mounts of the match, and which of them can be ridden now.

#include "core/containers.h"
#include "core/event.h"
#include "engine/world.h"

class MyCharacter;
struct GameIntArrayResponse;

class RideManager : public SceneInstance<RideManager> {
 public:
  List<Weak<MyCharacter>> AmountList, UsableAmountSet;  // all mounts within reach, and those that can be ridden
  Event<> OnUsableAmountUpdate;

  void AddMount(MyCharacter* character);  // nothing happens for null
  void RemoveMount(MyCharacter* character);
  void UpdateCanRide(MyCharacter& character);
  static bool CanBeenRide(MyCharacter& character);
  void UpdateAllCanRide();  // asks the server
  void Clear();

  void Created() override;
  void Started() override;
  COMPONENT(RideManager, Component)

 private:
  void SetMounts(const Ref<GameIntArrayResponse>& mounts);
  void Watch(MyCharacter& character);
  void MyActionAgent_OnActionStateChanged(Node* mount);
};
