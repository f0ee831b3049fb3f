#include "battle/objects/nav_object.h"

#include "battle/actions/action_agent.h"
#include "battle/objects/my_character.h"
#include "engine/navigation.h"
#include "engine/physics.h"
#include "engine/register.h"
#include "model/action_mutex.h"

REGISTER_COMPONENT(NavObject)
REGISTER_COMPONENT(MoveProphet)

void NavObject::Created() {
  if (!myNavAgent) myNavAgent = node->GetOrAdd<NavAgent>();
}

void NavObject::Reset(const Vector3& pos, uint32_t mask) {
  node->SetPosition({pos.x, NavHeight, pos.z});
  myNavAgent->areaMask = mask;
}

void NavObject::Move(const Vector3& dir) { myNavAgent->Move(dir); }

// ---- the ghost

static bool ForbidsMoves(BaseAction& action) {
  return StateMutexManager::GetBehaviour(action.myType(), MyActionType::Move) == ActionBehaviour::Discard;
}

void MoveProphet::Init(MyCharacter* character) {
  myCharacter = character;
  GoBack();
  node->SetRotation(myCharacter->node->Rotation());
  node->SetLocalScale(myCharacter->node->LocalScale());
  myCharacter->myActionAgent->OnActionStart.Add(this, &MoveProphet::MyActionAgent_OnActionStart);
  myCharacter->myActionAgent->OnActionEnd.Add(this, &MoveProphet::MyActionAgent_OnActionEnd);
  myCharacter->myCharacterEntity()->OnPropUpdated.Add(this, &MoveProphet::MyCharacterEntity_OnPropUpdated);
}

void MoveProphet::Move(const Vector3& dir, float dist, float speed) {
  myMoving = true;
  myMoveDir = dir;
  myMoveDist = dist;
  mySpeed = speed;
}

void MoveProphet::Stop() { myMoving = false; }
void MoveProphet::SetSpeed(float speed) { mySpeed = speed; }

void MoveProphet::GoBack() {
  if (myCharacter) node->SetPosition(myCharacter->node->Position());
}

void MoveProphet::EachFrame() {
  if (myRestrictCount > 0) return GoBack();
  if (!myMoving) return;
  float step = std::min(myMoveDist, FrameTime::delta * mySpeed);
  DoMove(myMoveDir * step, true);
  myMoveDist -= step;
  if (myMoveDist <= 0.01f) Stop();
}

void MoveProphet::DoMove(Vector3 dir, bool onGround) {
  if (onGround) dir.y = 0;
  myCharacterController->Move(dir);
  if (onGround && !myCharacterController->IsGrounded()) myCharacterController->Move({0, -dir.Length(), 0});
}

void MoveProphet::MyActionAgent_OnActionStart(Node* obj, BaseAction& action) {
  if (ForbidsMoves(action)) {
    ++myRestrictCount;
    GoBack();
  } else if (action.myType() != MyActionType::Move &&
             StateMutexManager::GetBehaviour(MyActionType::Move, action.myType()) == ActionBehaviour::Immediate) {
    Stop();
    GoBack();
  }
}

void MoveProphet::MyActionAgent_OnActionEnd(Node* obj, BaseAction& action, bool isBreak) {
  if (ForbidsMoves(action)) myRestrictCount = std::max(0, myRestrictCount - 1);
}

void MoveProphet::MyCharacterEntity_OnPropUpdated(CharacterEntity& entity) {
  node->SetLocalScale(entity.GetFloatProp(PropType::Scale));
}
