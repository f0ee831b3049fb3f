#include "battle/objects/move_prophet.h"

#include "battle/actions/action_agent.h"
#include "battle/objects/my_character.h"
#include "engine/physics.h"
#include "engine/register_component.h"
#include "model/action_mutex.h"

REGISTER_COMPONENT(MoveProphet)

// Whether a character can't begin to walk while this action runs.
static bool ForbidsMoves(BaseAction& action) {
  return StateMutexManager::GetBehaviour(/*curType=*/action.myType(), MyActionType::Move) == ActionBehaviour::Discard;
}

// Whether a walk ends when this action begins. Another walk only takes its place.
static bool EndsWalk(BaseAction& action) {
  return action.myType() != MyActionType::Move &&
         StateMutexManager::GetBehaviour(/*curType=*/MyActionType::Move, action.myType()) == ActionBehaviour::Immediate;
}

// Makes this the ghost of the character, which shows where he will come to.
void MoveProphet::Init(MyCharacter* character) {
  myCharacter = character;
  ReturnToCharacter();
  node->SetRotation(myCharacter->node->Rotation());
  node->SetLocalScale(myCharacter->node->LocalScale());
  myCharacter->myActionAgent->OnActionStart.Add(this, &MoveProphet::MyActionAgent_OnActionStart);
  myCharacter->myActionAgent->OnActionEnd.Add(this, &MoveProphet::MyActionAgent_OnActionEnd);
  myCharacter->myCharacterEntity()->OnPropUpdated.Add(this, &MoveProphet::MyCharacterEntity_OnPropUpdated);
}

// Sends the ghost `dist` world units that way.
void MoveProphet::Move(const Vector3& dir, float dist, float speed) {
  myMoving = true;
  myMoveDir = dir;
  myMoveDist = dist;
  mySpeed = speed;
}

void MoveProphet::Stop() { myMoving = false; }
void MoveProphet::SetSpeed(float speed) { mySpeed = speed; }

// Puts the ghost back to its character.
void MoveProphet::ReturnToCharacter() {
  if (myCharacter) node->SetPosition(myCharacter->node->Position());
}

// The ghost goes on, unless an action forbids its character to walk.
void MoveProphet::EachFrame() {
  if (!myRestrictingActions.empty()) return ReturnToCharacter();
  if (!myMoving) return;
  float step = std::min(myMoveDist, FrameTime::delta * mySpeed);
  DoMove(myMoveDir * step, /*onGround=*/true);
  myMoveDist -= step;
  if (myMoveDist <= 0.01f) Stop();  // A centimetre more or less isn't seen.
}

// Moves the ghost by `dir`. On the ground it then goes down again, as it may have come over an edge.
void MoveProphet::DoMove(Vector3 dir, bool onGround) {
  if (onGround) dir.y = 0;
  myCharacterController->Move(dir);
  if (onGround && !myCharacterController->IsGrounded()) myCharacterController->Move({0, -dir.Length(), 0});
}

// The ghost waits beside its character while an action forbids him to walk. An action that merely ends his walk calls
// the ghost back, too, but lets it go again.
void MoveProphet::MyActionAgent_OnActionStart(Node* obj, BaseAction& action) {
  if (ForbidsMoves(action)) {
    myRestrictingActions.Add(action.myCookie());
    ReturnToCharacter();
  } else if (EndsWalk(action)) {
    Stop();
    ReturnToCharacter();
  }
}

// A running action can change its type, so what counts is which one has begun to forbid moves.
void MoveProphet::MyActionAgent_OnActionEnd(Node* obj, BaseAction& action, bool isBreak) {
  myRestrictingActions.erase(action.myCookie());
}

void MoveProphet::MyCharacterEntity_OnPropUpdated(CharacterEntity& entity) {
  node->SetLocalScale(entity.GetFloatProp(PropType::Scale));
}
