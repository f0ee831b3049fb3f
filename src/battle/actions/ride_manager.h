#pragma once
// The mounts of the match, and which of them can be ridden now.

#include "core/containers.h"
#include "core/event.h"
#include "engine/world.h"

class MyCharacter;
struct GameIntArrayResponse;

class RideManager : public SceneInstance<RideManager> {
 public:
  List<Weak<MyCharacter>> AmountList;       // the mounts within reach of the player's character
  List<Weak<MyCharacter>> UsableAmountSet;  // those of them that can be ridden now
  Event<> OnUsableAmountUpdate;

  void AddMount(MyCharacter* character);  // nothing happens for null
  void RemoveMount(MyCharacter* character);
  void UpdateCanRide(MyCharacter& character);
  static bool CanBeenRide(MyCharacter& character);
  void UpdateAllCanRide();  // asks the server which mounts are within reach
  void Clear();

  void Created() override;
  void Started() override;
  COMPONENT(RideManager, Component)

 private:
  void SetMounts(const Ref<GameIntArrayResponse>& mounts);
  void WatchMount(MyCharacter& character);
  void MyActionAgent_OnActionStateChanged(Node* mount);
};
