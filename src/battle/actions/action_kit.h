#pragma once
// What many kinds of actions do; for their sources. Where an object may be none, nothing happens without it.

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
inline Node* NodeOf(const Component* object) { return object ? object->node : nullptr; }
inline Pose PoseOf(const Node& node) { return {node.Position(), node.Rotation()}; }
ActionAgent* ActionAgentOf(MyGameObject* object);
bool IsActionOfType(const BaseAction* nextAction, MyActionType type);
Weak<MyCharacter> FindMainCharacter();  // the player's, also while the match is still being applied; may be none
bool IsMainCharacter(const Weak<MyCharacter>& character);

// Ends the other half of a pair.
void EndPartnerAction(MyGameObject* object, int32_t cookie, bool isBreak = true);
void EndPartnerAction(MyGameObject* object, MyActionType type);

void BlockMovement(const Weak<MyCharacter>& character);  // until AllowMovement he neither walks nor turns by himself
void AllowMovement(const Weak<MyCharacter>& character);
void ChoosePose(MyCharacter& character);  // anew, by what he does and holds now

// Only where its model stands, not its record.
void Place(MyGameObject& object, const Vector3& pos, const Quaternion& rot);
void Place(Node& node, const Pose& pose);
// Where the end of an action says; else on the ground below it, turned so.
void PlaceAtEnd(MyGameObject& object, const Ref<PosActionEndInfo>& place, const Quaternion& rot);
// Where the end of an action says, with his feet; else at the nearest place to stand on.
void LandAtEnd(MyCharacter& character, const Ref<PosActionEndInfo>& place);

Node* CreateTemporaryNode(std::string name, const Pose& pose, double seconds);  // something that an effect can aim at
// Lets it hop to a place from where it is; without the effect for that nothing happens, and the run was never started.
TriggerRun PlayHopTo(Node& object, const Pose& place, double seconds = 1);

template <class Buff>
void GiveBuff(CharacterEntity& character, const Buff& buff) {  // what a passive buff gives at once and for good
  if (buff.Hp != 0) {
    int32_t before = character.Hp();
    character.AddHp(buff.Hp, buff.ChangeHpType, buff.HpToExp);
    if (auto object = character.ObjectAs<MyCharacter>()) object->FireCure(character.Hp() - before);
  }
  if (buff.Anger != 0) character.AddAnger(buff.Anger, /*fireAddAnger=*/true);
  if constexpr (requires { buff.Money; })
    if (buff.Money != 0) character.SetMoney(character.Money() + buff.Money);
  if (buff.Exp != 0) character.SetExp(character.Exp + buff.Exp);
  if (buff.Level != 0) character.AddLevel(buff.Level);
}
