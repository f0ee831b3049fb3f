#include "battle/control/command_requests.h"

#include "battle/actions/action_agent.h"
#include "battle/objects/my_character.h"
#include "model/character_actions.h"
#include "net/local_event_manager.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"

static const Route& GameRPC = GameNetUtils::GameRPC;

// Behind `IgnoreError` stands what is called on success only. A callback without it is called for every outcome.

static Ref<GameRequestData> NewPlainRequest() { return New<GameRequestData>(); }

// ---- the stick

// The character begins with `startSpd` along `dir`, and `acc` makes him faster. What is left of an earlier move to the
// side is `nSpd` along `nDir`, and `dec` slows that down. Speeds are in world units per second. `dir`, `acc` and `dec`
// are in fixed point.
void OperMove::DoOperation(const Vector3& startPos, const Vector3& dir, int32_t acc, float startSpd, int32_t dec,
                           float nSpd, const Vector3& nDir, OutcomeCallback callback) {
  auto req = New<MoveRequest>();
  req->StartPos = startPos;
  req->Dir = dir;
  req->Acc = acc;
  req->StartSpd = startSpd;
  req->Dec = dec;
  req->NSpd = nSpd;
  req->NDir = nDir;
  GameRPC(ReqType::GAME_MOVE, req, callback);
}

// The character slides on from `pos` with the velocity `nVec`, and `dec`, which is in fixed point, slows him down.
void OperStop::DoOperation(const Vector3& pos, int32_t dec, const Vector3& nVec, GameCallback callback) {
  auto req = New<StopRequest>();
  req->Pos = pos;
  req->Dec = dec;
  req->NVec = nVec;
  GameRPC(ReqType::GAME_STOP, req, IgnoreError, callback);
}

// `sourceRot` is the character's rotation just before the turn.
void OperTurn::DoOperation(const Vector3& dir, const Quaternion& sourceRot, OutcomeCallback callback) {
  auto req = New<TurnRequest>();
  req->Dir = dir;
  req->SourceRot = sourceRot;
  GameRPC(ReqType::GAME_TURN, req, callback);
}

void OperStopTurn::DoOperation(GameCallback callback) {
  GameRPC(ReqType::GAME_STOP_TURN, New<RequestData>(), IgnoreError,
          [callback](const Ref<GameResponseData>& res, int32_t errCode) {  // called on success only
            auto character = MeManager::MainMoveCharacter();
            auto turn = character ? character->myActionAgent->GetActionByType(MyActionType::Turn) : nullptr;
            // The spin of a strike has the type Turn as well, but another record. It goes on.
            bool isPlainTurn = turn && turn->myEntity.As<TurnActionEntity>();
            if (isPlainTurn) character->myActionAgent->EndAction(*turn, /*isBreak=*/true);
            callback(res, errCode);
          });
}

// ---- the buttons

template <class T>
static Ref<T> NewPosedRequest(const Vector3& pos, const Quaternion& rot) {
  auto req = New<T>();
  req->Pos = pos;
  req->Rot = rot;
  return req;
}

// `rot` is where the character faces, and `inputPos` where the finger is on the screen. `drag`: the player has dragged
// the button to aim. `canceled`: he has let it go where that gives the attack up.
static Ref<AttackBtnRequest> AttackBtn(const Vector3& pos, const Quaternion& rot, const Vector3& inputPos = {},
                                       bool drag = false, bool canceled = false) {
  auto req = NewPosedRequest<AttackBtnRequest>(pos, rot);
  req->InputPos = inputPos;
  req->Drag = drag;
  req->Canceled = canceled;
  return req;
}

static Ref<AimAttackBtnRequest> AimAttackBtn(const Vector3& pos, const Quaternion& rot, const Vector3& targetPos) {
  auto req = NewPosedRequest<AimAttackBtnRequest>(pos, rot);
  req->TargetPos = targetPos;
  return req;
}

// `drag` and `canceled` mean the same as for the attack button.
static Ref<SkillBtnRequest> SkillBtn(const Vector3& pos, const Quaternion& rot, int32_t skillIndex, bool drag = false,
                                     bool canceled = false) {
  auto req = NewPosedRequest<SkillBtnRequest>(pos, rot);
  req->SkillIndex = static_cast<uint8_t>(skillIndex);
  req->Drag = drag;
  req->Canceled = canceled;
  return req;
}

void OperBtnAttackDown::DoOperation(const Vector3& pos, const Quaternion& rot, const Vector3& inputPos,
                                    GameCallback callback) {
  GameRPC(ReqType::GAME_BTN_ATTACK_DOWN, AttackBtn(pos, rot, inputPos), callback);
}

void OperBtnAttackUp::DoOperation(const Vector3& pos, const Vector3& inputPos, const Quaternion& rot, bool drag,
                                  bool canceled, GameCallback callback) {
  GameRPC(ReqType::GAME_BTN_ATTACK_UP, AttackBtn(pos, rot, inputPos, drag, canceled), IgnoreError, callback);
}

// The player has aimed at a point with the attack button, and lets it go. Unless he has dragged it (`isDrag`), that is
// the point at which the skill aims by itself. (OperBtnAimAttackUp is for weapons with an aim mode of their own.)
void OperBtnAttackAimUp::DoOperation(const Vector3& pos, const Vector3& targetPos, bool canceled, bool isDrag,
                                     bool isLongPress, GameCallback callback) {
  auto req = New<AttackBtnAimRequest>();
  req->Pos = pos;
  req->TargetPos = targetPos;
  req->Canceled = canceled;
  req->IsDrag = isDrag;
  req->IsLongPress = isLongPress;
  GameRPC(ReqType::GAME_BTN_ATTACK_AIM_UP, req, IgnoreError, callback);
}

// ---- for a character who is in the aim mode of his weapon (MyActionType::Aim), where the attack button shoots

void OperBtnAimAttackDown::DoOperation(const Vector3& pos, const Quaternion& rot, const Vector3& targetPos,
                                       GameCallback callback) {
  GameRPC(ReqType::GAME_BTN_AIM_ATTACK_DOWN, AimAttackBtn(pos, rot, targetPos), IgnoreError, callback);
}

void OperBtnAimAttackUp::DoOperation(const Vector3& pos, const Quaternion& rot, const Vector3& targetPos,
                                     GameCallback callback) {
  GameRPC(ReqType::GAME_BTN_AIM_ATTACK_UP, AimAttackBtn(pos, rot, targetPos), callback);
}

void OperBtnAimExit::DoOperation(GameCallback callback) {
  GameRPC(ReqType::GAME_BTN_AIM_EXIT, NewPlainRequest(), IgnoreError, callback);
}

// ---- the buttons of the skills, of throwing, and of other actions

void OperBtnSkillDown::DoOperation(const Vector3& pos, const Quaternion& rot, int32_t skillIndex, GameCallback callback,
                                   GameCallback failCallback) {
  GameRPC(ReqType::GAME_BTN_SKILL_DOWN, SkillBtn(pos, rot, skillIndex), failCallback, callback);
}

void OperBtnSkillUp::DoOperation(const Vector3& pos, const Quaternion& rot, int32_t skillIndex, bool drag,
                                 bool canceled, GameCallback callback, GameCallback failCallback) {
  GameRPC(ReqType::GAME_BTN_SKILL_UP, SkillBtn(pos, rot, skillIndex, drag, canceled), failCallback, callback);
}

// The player has aimed at a point with the button of this skill, and lets it go.
void OperBtnSkillAimUp::DoOperation(const Vector3& pos, const Quaternion& rot, const Vector3& targetPos,
                                    int32_t skillIndex, bool isDrag, bool cancel, GameCallback callback) {
  auto req = NewPosedRequest<SkillBtnAimRequest>(pos, rot);
  req->TargetPos = targetPos;
  req->SkillIndex = static_cast<uint8_t>(skillIndex);
  req->IsDrag = isDrag;
  req->Cancel = cancel;
  GameRPC(ReqType::GAME_BTN_SKILL_AIM_UP, req, IgnoreError, callback);
}

void OperBtnThrowDown::DoOperation(const Vector3& pos, const Quaternion& rot, GameCallback callback) {
  GameRPC(ReqType::GAME_BTN_THROW_DOWN, AttackBtn(pos, rot), IgnoreError, callback);
}

void OperBtnThrowUp::DoOperation(const Vector3& pos, const Quaternion& rot, bool drag, bool canceled,
                                 GameCallback callback) {
  // A throw may well be refused. Only missing energy is worth a word to the player.
  auto refused = [](int32_t errCode) {
    auto events = LocalEventManager::Instance();
    if (events && errCode == ErrCode::ENEGY_NOT_ENOUGH) events->OnDoCharacterSkillFailed(errCode);
  };
  GameRPC(ReqType::GAME_BTN_THROW_UP, AttackBtn(pos, rot, /*inputPos=*/{}, drag, canceled), refused, callback);
}

// The action button is that of the bomb mode: while it is held, the character plants or defuses the bomb.
void OperBtnActionDown::DoOperation(GameCallback callback) {
  GameRPC(ReqType::GAME_BTN_ACTION_DOWN, NewPlainRequest(), IgnoreError, callback);
}

void OperBtnActionUp::DoOperation(GameCallback callback) {
  GameRPC(ReqType::GAME_BTN_ACTION_UP, NewPlainRequest(), IgnoreError, callback);
}

// ---- skills

// Tells where a running skill is aimed now. The point lies in a ring around `centerPos`.
void OperSkillAim::DoOperation(int32_t skillId, const Vector3& centerPos, const Vector3& targetPos,
                               Callback<void()> callback) {
  auto req = New<AimRequest>();
  req->SkillId = skillId;
  req->AimCenter = centerPos;
  req->TargetPos = targetPos;
  GameRPC(ReqType::GAME_SKILL_AIM, req, IgnoreError, callback);
}

// Shows the other players the mark on the ground that tells where the player's skill will go. `skillId` and
// `indicateId` are the class ids of the skill and of its mark.
void OperSkillIndicate::DoOperation(int32_t skillId, int32_t indicateId, const Vector3& targetPos,
                                    const Quaternion& targetRot, Callback<void()> callback) {
  auto req = New<SkillIndicateRequest>();
  req->SkillId = skillId;
  req->IndicateId = indicateId;
  req->TargetPos = targetPos;
  req->TargetRot = targetRot;
  GameRPC(ReqType::GAME_SKILL_INDICATE, req, IgnoreError, callback);
}

void OperSkillIndicateEnd::DoOperation(Callback<void()> callback) {
  GameRPC(ReqType::GAME_SKILL_INDICATE_END, nullptr, IgnoreError, callback);
}

// Breaks off a running skill of the player's character.
void OperEndSkill::DoOperation(int32_t actionCookie, Callback<void()> callback) {
  auto req = New<ActionEndRequest>();
  req->ActionCookie = actionCookie;
  req->EntityId = MeManager::MainCharacterEntity()->Id;
  GameRPC(ReqType::GAME_END_SKILL, req, IgnoreError, callback);
}

// ---- before the start

void OperClientReady::DoOperation(GameCallback callback) {
  GameRPC(ReqType::GAME_CLIENT_READY, NewPlainRequest(), callback);
}

// The player begins to choose a hero, tries one after another (OperChangeCharacter), and ends the choice.
void OperChangeCharacterStart::DoOperation(GameCallback callback) {
  GameRPC(ReqType::GAME_CHANGE_CHARACTER_START, NewPlainRequest(), callback);
}

// `slot`: the hero's place in a line-up of several, as the turns of a duel need it.
void OperChangeCharacter::DoOperation(int32_t characterClassId, int32_t slot, GameCallback callback) {
  GameRPC(ReqType::GAME_CHANGE_CHARACTER, List<int32_t>{characterClassId, slot}, callback);
}

// Without `confirm` the player keeps the hero whom he had before.
void OperChangeCharacterEnd::DoOperation(bool confirm, GameCallback callback) {
  GameRPC(ReqType::GAME_CHANGE_CHARACTER_END, confirm, callback);
}
