/*
 * Ends the actions of partner objects, stops and frees a character's movement, and puts objects
 * and nodes in place, all without state of its own. Partners are reached through ActionAgentOf,
 * while PlaceAtEnd and CreateTemporaryNode build on the two Place overloads. A block set by
 * BlockMovement stays until movement is allowed again.
 */
#include "battle/actions/action_kit.h"

#include "battle/actions/base_action.h"
#include "battle/match/utils.h"

ActionAgent* ActionAgentOf(MyGameObject* object) {
  // The cast gives null for a null object as well as for one without an agent, so callers test
  // only the result.
  auto* actor = dynamic_cast<IActionAgentObject*>(object);
  return actor ? actor->GetActionAgent().get() : nullptr;
}

bool IsActionOfType(const BaseAction* nextAction, MyActionType type) {
  return nextAction && nextAction->myType() == type;
}

Weak<MyCharacter> FindMainCharacter() {
  if (auto character = MeManager::MainCharacter()) return character;
  // While the match is still being applied, the session knows only the entity of the player's character.
  auto entity = MeManager::MainCharacterEntity();
  return entity ? entity->ObjectAs<MyCharacter>().get() : nullptr;
}

// The first test matters when there is no main character: two null references would otherwise
// count as equal.
bool IsMainCharacter(const Weak<MyCharacter>& character) { return character && character == FindMainCharacter(); }

// Partners may end each other by this without going round in circles: EndAction takes an action
// off its agent's list before running its end, so the call that comes back finds nothing to end.
void EndPartnerAction(MyGameObject* object, int32_t cookie, bool isBreak) {
  if (auto* agent = ActionAgentOf(object)) agent->EndActionByCookie(cookie, isBreak);
}

void EndPartnerAction(MyGameObject* object, MyActionType type) {
  if (auto* agent = ActionAgentOf(object)) agent->EndActionByType(type, /*isBreak=*/true);
}

void BlockMovement(const Weak<MyCharacter>& character) {
  if (!character) return;
  character->myMoveAgent->SetMoveEnable(false);
  character->myMoveAgent->StopTurn();
}

void AllowMovement(const Weak<MyCharacter>& character) {
  if (character) character->myMoveAgent->SetMoveEnable(true);
}

void ChoosePose(MyCharacter& character) {
  character.myAnimationController->UpdateWeaponPostfix();
  character.myMoveAgent->RestoreMove();  // A run has poses of its own.
}

void Place(MyGameObject& object, const Vector3& pos, const Quaternion& rot) {
  object.DoSetPosition(pos);
  object.SetRotation(rot);
}

void Place(Node& node, const Pose& pose) {
  // One invalid half rejects the whole pose, so a node never gets a new position with its old
  // rotation.
  if (!MathUtils::IsValid(pose.pos) || !MathUtils::IsValid(pose.rot)) return;
  node.SetPosition(pose.pos);
  node.SetRotation(pose.rot == Quaternion() ? Quaternion::Identity() : pose.rot);  // Unset, it holds only zeros.
}

void PlaceAtEnd(MyGameObject& object, const Ref<PosActionEndInfo>& place, const Quaternion& rot) {
  Place(object, place ? place->Pos : Utils::ToGround(object.node->Position()), place ? place->Rot : rot);
}

void LandAtEnd(MyCharacter& character, const Ref<PosActionEndInfo>& place) {
  if (!place) return character.myMoveAgent->FixOnNav();
  character.SetPosition(place->Pos);
  character.myMoveAgent->SetRotation(place->Rot);
}

Node* CreateTemporaryNode(std::string name, const Pose& pose, double seconds) {
  auto* node = new Node(std::move(name));
  Place(*node, pose);
  // The node destroys itself after this time, so the returned pointer must not be kept longer.
  node->Destroy(seconds);
  return node;
}

TriggerRun PlayHopTo(Node& object, const Pose& place, double seconds) {
  auto effect = TriggerManager::GetGlobalPrefab(&TriggerManager::myAccessoryDropTrigger);
  // Tested before the target node is made, so that none is left waiting for its end without an
  // effect.
  if (!effect) return {};
  return TriggerManager::ExecuteTrigger(effect, &object, CreateTemporaryNode("tmpDropTarget", place, seconds));
}
