#include "battle/actions/move_actions.h"

#include "battle/actions/action_kit.h"
#include "model/action_path.h"
#include "model/formula.h"

namespace {

// Whether the player's stick moves this character.
bool IsSteered(const Weak<MyCharacter>& character) { return character == MeManager::MainMoveCharacter(); }
bool WalksOn(const BaseAction* next) {
  return IsActionOfType(next, MyActionType::Move) || IsActionOfType(next, MyActionType::NavMove);
}

void Stop(MyCharacter& character, bool allowSlide = false) {
  if (character.myMoveAgent->myMoving) character.myMoveAgent->Stop(character.node->Position(), allowSlide);
}

// Unless another turn follows, the character faces the way that he walks again.
void EndTurn(MyCharacter& character, const BaseAction* next) {
  if (IsActionOfType(next, MyActionType::Turn)) return;
  character.myMoveAgent->StopTurn();
  character.myMoveAgent->ResetRotation();
}

}  // namespace

// ---- walking

// A plain walk has its full speed from the start, and no slide to the side.
void MoveAction::StartImpl() { Walk(/*acc=*/0, /*dec=*/0, /*startSpd=*/0, /*nSpd=*/0, /*nDir=*/{}); }
void AccMoveAction::StartImpl() {
  auto& record = myEntity.To<AccMoveActionEntity>();
  Walk(record.Acc, record.Dec, record.StartSpd, record.NSpd, record.NDir);
}

// `startSpd` is the character's speed at first, which `acc` brings to that of the record. `nSpd` along `nDir` is what
// is left of an earlier move to the side, and `dec` slows it down.
void MoveAction::Walk(int32_t acc, int32_t dec, float startSpd, float nSpd, const Vector3& nDir) {
  constexpr float kEndless = 10000;  // world units: the walk lasts until the server or the player ends it
  auto& record = myEntity.To<MoveActionEntity>();
  // The player's own walk has begun when he moved the stick.
  if (record.UserMove && IsSteered(myCharacter)) return;
  myCharacter->myMoveAgent->Move(record.StartPos, record.Dir.Normalized(), kEndless, Formula::Int2Float(record.Speed),
                                 acc, dec, startSpd, nSpd, nDir, RecordStartTime(),
                                 static_cast<float>(record.TurnSpeed));
}

// Stops the character, unless another walk or a slide goes on from this one.
void MoveAction::EndImpl(bool, BaseAction* nextAction) {
  if (WalksOn(nextAction)) return;
  auto stop = myEndInfo.As<MoveActionEndInfo>();
  if (!stop) {  // The server has told nothing about the end.
    if (!IsActionOfType(nextAction, MyActionType::Slide)) Stop(*myCharacter);
    return;
  }

  // The player's own character has stopped when the player let go of the stick.
  if (stop->UserStop && IsSteered(myCharacter)) return;
  Stop(*myCharacter);
  auto& agent = *myCharacter->myMoveAgent;
  if (agent.CanTurn())
    agent.Turn(stop->Rot * Vector3{0, 0, 1}, /*turnSpeed=*/-1);  // as fast as the character turns by himself
}

void SlideAction::StartImpl() {
  auto& record = myEntity.To<SlideActionEntity>();
  // The player's own slide has begun when he let go of the stick.
  if (record.UserMove && IsSteered(myCharacter)) return;
  // At first it is as fast as NSpd along NDir, and Dec slows it down.
  myCharacter->myMoveAgent->Slide(record.StartPos, record.NDir * record.NSpd, record.Dec);
}

void SlideAction::UpdateImpl() { myShouldEnd = !myCharacter->myMoveAgent->mySliding; }
void SlideAction::EndImpl(bool isBreak, BaseAction*) {
  if (IsSteered(myCharacter) && !isBreak) return;  // The player's own slide runs on until it comes to rest.
  if (myCharacter->myMoveAgent->mySliding) myCharacter->myMoveAgent->EndSlide(ObjectNode()->Position());
}

void NavMoveAction::StartImpl() {
  constexpr float kCatchUp = 0.5f;  // seconds; a shorter delay is made up by the agent
  auto& path = myNavEntity->Path;
  if (path.size() < 2 || myNavEntity->Speed <= 0) {
    myShouldEnd = true;
  } else if (SecondsSinceStart() <= kCatchUp) {
    if (!WalkLeg(path[0], RecordStartTime())) UpdateImpl();  // A leg without length is left out.
  } else {
    // The character is set to where he must be by now.
    auto [index, pos] = LegAt(*myNavEntity, SecondsSinceStart());
    myIndex = index;
    myCharacter->SetPosition(pos);
    if (index == path.Count() - 1) return;  // UpdateImpl sees that the character has arrived.

    path[static_cast<size_t>(index)] = pos;  // Only the rest of this leg is still to be walked.
    if (!WalkLeg(pos, TimeManager::GetTime())) UpdateImpl();
  }
}

// Walks as far and in the direction as the present leg of the path leads, beginning at `from`, where the character is
// now. False if the leg has no length.
bool NavMoveAction::WalkLeg(const Vector3& from, int64_t startTime) {
  auto& record = *myNavEntity;
  auto legIndex = static_cast<size_t>(myIndex);
  Vector3 leg = record.Path[legIndex + 1] - record.Path[legIndex];
  if (leg.Length() < 0.00001f) return false;
  myCharacter->myMoveAgent->Move(from, leg.Normalized(), leg.Length(), Formula::Int2Float(record.Speed), /*acc=*/0,
                                 /*dec=*/0, /*startSpd=*/0, /*nSpd=*/0, /*nDir=*/{}, startTime,
                                 static_cast<float>(record.TurnSpeed));
  return true;
}

// Once a leg of the path has been walked, the next one begins.
void NavMoveAction::UpdateImpl() {
  auto& agent = *myCharacter->myMoveAgent;
  if (agent.myMoving) return;
  for (++myIndex; myIndex < myNavEntity->Path.Count() - 1; ++myIndex)
    if (WalkLeg(agent.GetMoveCurrentPos(), TimeManager::GetTime())) return;
  myShouldEnd = true;
}

// The player's own character slides on until he comes to rest. The others do so only by a SlideAction of the server's.
void NavMoveAction::EndImpl(bool, BaseAction* nextAction) {
  if (!WalksOn(nextAction)) Stop(*myCharacter, /*allowSlide=*/IsMainCharacter(myCharacter));
}

// ---- turning

void TurnAction::StartImpl() {
  if (IsMainCharacter(myCharacter)) return;  // He has turned when the player asked for it.
  myCharacter->myMoveAgent->Turn(myTurnEntity->Dir, static_cast<float>(myTurnEntity->TurnSpeed));
}

void TurnAction::EndImpl(bool, BaseAction* nextAction) { EndTurn(*myCharacter, nextAction); }

void RotateAction::StartImpl() {
  auto& record = *myRotateEntity;
  auto angle = static_cast<float>(record.Angle);
  myCharacter->myMoveAgent->SetRotation(record.SourceRot);
  myCharacter->myMoveAgent->Rotate(angle, GetRotateSpeed(), record.RotateDirection);
  // A change of the properties changes the speed of the turn that runs. `angle` is still that of the whole turn, as the
  // agent knows how far the character has turned.
  myCharacter->myCharacterEntity()->OnPropUpdated.Add(this, [this, angle](CharacterEntity&) {
    myCharacter->myMoveAgent->ChangeRotateSpeed(angle, GetRotateSpeed(), myRotateEntity->RotateDirection);
  });
}

// The record's speed in degrees a second, times the properties that it names. ExtraProp is added to these first.
float RotateAction::GetRotateSpeed() const {
  auto& record = *myRotateEntity;
  auto& props = myCharacter->myCharacterEntity()->PropDict;
  auto speed = static_cast<float>(record.TurnSpeed);
  for (PropType type : record.AffectSpeedProps)
    speed *= Formula::Int2Float(Formula::GetProp(props, type) + record.ExtraProp.Get(type));
  return speed;
}

void RotateAction::EndImpl(bool, BaseAction* nextAction) { EndTurn(*myCharacter, nextAction); }

void RestrictTurnAction::StartImpl() {
  myTarget = FindObject(myTurnEntity->TargetId);
  myCharacter->myMoveAgent->SetRotation(myTurnEntity->SourceRot);
  myCharacter->myMoveAgent->Turn(myTurnEntity->Dir, static_cast<float>(myTurnEntity->TurnSpeed));
}

void RestrictTurnAction::UpdateImpl() {
  if (!myTarget) return;
  Vector3 toTarget = myTarget->node->Position() - ObjectNode()->Position();
  myCharacter->myMoveAgent->Turn({toTarget.x, 0, toTarget.z}, static_cast<float>(myTurnEntity->TurnSpeed));
}

// A character who walks faces his way again. One who stands goes on turning to where his target was last.
void RestrictTurnAction::EndImpl(bool, BaseAction* nextAction) {
  if (!IsActionOfType(nextAction, MyActionType::RestrictTurn)) myCharacter->myMoveAgent->ResetRotation();
}
