#include "battle/actions/ride_manager.h"

#include "battle/actions/action_kit.h"
#include "battle/actions/action_requests.h"
#include "battle/actions/ride_actions.h"
#include "engine/register_component.h"

REGISTER_COMPONENT(RideManager)

void RideManager::Created() { SetInstance(); }

// Asks the server which mounts are near: now, and whenever the player gets another character.
void RideManager::Started() {
  if (MeManager::MainCharacter()) UpdateAllCanRide();
  if (auto me = MeManager::Instance()) {
    me->OnCharacterUpdated.Add(this, [this](auto&, auto& now) {
      if (now) UpdateAllCanRide();
    });
  }
}

void RideManager::UpdateAllCanRide() { OperUpdateCanRide::DoOperation({this, &RideManager::SetMounts}); }

// The server has told all mounts within reach of the player's character.
void RideManager::SetMounts(const Ref<GameIntArrayResponse>& mounts) {
  Clear();
  if (!mounts || mounts->Val.IsAbsent()) return;  // No answer. RideBtns reads the lists itself, and offers no mount.
  for (int32_t id : mounts->Val) {
    auto* mount = FindObject<MyCharacter>(id);
    if (!mount || AmountList.contains(mount)) continue;
    WatchMount(*mount);
    if (CanBeenRide(*mount)) UsableAmountSet.push_back(mount);
  }
  OnUsableAmountUpdate();
}

// A mount has come within reach. Whether it can be ridden depends on what it does. The server may name a mount again;
// the listeners then replace the earlier ones.
void RideManager::WatchMount(MyCharacter& character) {
  if (!AmountList.contains(&character)) AmountList.push_back(&character);
  character.myActionAgent->OnActionStateChanged.Add(this, &RideManager::MyActionAgent_OnActionStateChanged);
  character.OnBeforeRemove.Add(this, [this, &character](auto&&) { RemoveMount(&character); });
}

bool RideManager::CanBeenRide(MyCharacter& character) {
  auto& agent = *character.myActionAgent;
  // A mount that somebody rides may have another seat.
  return agent.GetAction<BeenRideAction>() || agent.CanDoAction(MyActionType::BeenRide);
}

void RideManager::AddMount(MyCharacter* character) {
  if (!character) return;
  WatchMount(*character);
  UpdateCanRide(*character);
}

// The mount is gone, or no longer within reach.
void RideManager::RemoveMount(MyCharacter* character) {
  if (!character || !AmountList.Remove(character)) return;
  UsableAmountSet.Remove(character);
  character->myActionAgent->OnActionStateChanged.RemoveAll(this);
  OnUsableAmountUpdate();
}

// Puts a mount on the list of those that can be ridden, or takes it off.
void RideManager::UpdateCanRide(MyCharacter& character) {
  bool usable = CanBeenRide(character);
  if (usable == UsableAmountSet.contains(&character)) return;
  if (usable)
    UsableAmountSet.push_back(&character);
  else
    UsableAmountSet.Remove(&character);
  OnUsableAmountUpdate();
}

void RideManager::MyActionAgent_OnActionStateChanged(Node* mount) { UpdateCanRide(*mount->Get<MyCharacter>()); }

// Forgets all mounts, without an event: SetMounts raises it when it has the new ones.
void RideManager::Clear() {
  for (auto& mount : AmountList)
    if (mount) mount->myActionAgent->OnActionStateChanged.RemoveAll(this);
  AmountList.clear();
  UsableAmountSet.clear();
}
