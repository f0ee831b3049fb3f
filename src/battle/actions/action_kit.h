#pragma once
// What many kinds of actions do, for their source files. Where an object may be null, nothing happens without it.

#include "battle/actions/action_agent.h"
#include "battle/objects/animation_controller.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/weapon.h"
#include "battle/triggers/trigger_manager.h"
#include "model/track.h"

template <class T = MyGameObject>
T* FindObject(int32_t entityId) {  // null when the match has no such object, or it is no T
  return dynamic_cast<T*>(MatchScene::Find(entityId));
}
// For an object without which an action makes no sense. If the match has none, this throws, so that the rest of the
// action's start is left out and the fault is logged.
template <class T>
T* RequireObject(int32_t entityId) {
  if (auto* object = FindObject<T>(entityId)) return object;
  throw AccessError("the match has no such object: " + std::to_string(entityId));
}
inline Node* NodeOf(const Component* object) { return object ? object->node : nullptr; }
inline Pose PoseOf(const Node& node) { return {node.Position(), node.Rotation()}; }
ActionAgent* ActionAgentOf(MyGameObject* object);
bool IsActionOfType(const BaseAction* nextAction, MyActionType type);
Weak<MyCharacter> FindMainCharacter();  // the player's own, also while the match is still being applied; may be null
bool IsMainCharacter(const Weak<MyCharacter>& character);

// Many actions have a partner on another object, as those of a rider and his mount. The one that ends first ends the
// other one by these.
void EndPartnerAction(MyGameObject* object, int32_t cookie, bool isBreak = true);
void EndPartnerAction(MyGameObject* object, MyActionType type);

void BlockMovement(const Weak<MyCharacter>& character);  // The character neither walks nor turns until AllowMovement.
void AllowMovement(const Weak<MyCharacter>& character);
void ChoosePose(MyCharacter& character);  // gives him the pose for what he does and holds now

// Moves only the model. The object's record keeps its place.
void Place(MyGameObject& object, const Vector3& pos, const Quaternion& rot);
void Place(Node& node, const Pose& pose);
// Leaves an object where the end of its action says. If that says nothing, it comes down where it is, turned by `rot`.
void PlaceAtEnd(MyGameObject& object, const Ref<PosActionEndInfo>& place, const Quaternion& rot);
// Leaves a character where the end of his action says. If that says nothing, he comes to the nearest ground on which he
// can stand.
void LandAtEnd(MyCharacter& character, const Ref<PosActionEndInfo>& place);

// Effects aim at nodes, so a mere place gets one for some seconds.
Node* CreateTemporaryNode(std::string name, const Pose& pose, double seconds);
// Lets an object hop to a place, as accessories do when they are dropped. Without an effect for that nothing happens,
// and the run was never started.
TriggerRun PlayHopTo(Node& object, const Pose& place, double seconds = 1);

// Gives what a passive buff brings at once and for good.
template <class Buff>
void GiveBuff(CharacterEntity& character, const Buff& buff) {
  if (buff.Hp != 0) {
    int32_t before = character.Hp();
    // With HpToExp, what the character doesn't need becomes experience.
    character.AddHp(buff.Hp, buff.ChangeHpType, buff.HpToExp);
    int32_t gained = character.Hp() - before;  // less than the buff gives if not so much was missing
    if (auto object = character.ObjectAs<MyCharacter>()) object->FireCure(gained);
  }
  if (buff.Anger != 0) character.AddAnger(buff.Anger, /*fireAddAnger=*/true);
  if constexpr (requires { buff.Money; })  // Only the buffs of the server's message bring money.
    if (buff.Money != 0) character.SetMoney(character.Money() + buff.Money);
  if (buff.Exp != 0) character.SetExp(character.Exp + buff.Exp);
  if (buff.Level != 0) character.AddLevel(buff.Level);
}
