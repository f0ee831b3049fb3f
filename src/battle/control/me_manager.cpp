#include "battle/control/me_manager.h"

#include "battle/actions/action_agent.h"
#include "battle/actions/action_requests.h"
#include "battle/control/command_requests.h"
#include "battle/match/follow_camera.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/weapon_kinds.h"
#include "battle/skills/skill_lookup.h"
#include "model/character_actions.h"
#include "net/local_event_manager.h"

REGISTER_COMPONENT(MeManager)

static constexpr double kOperInterval = 0.1;  // seconds between two moves, two turns, or two tries of an attack
static constexpr float kFixedPoint = 10000;
static constexpr float kEndless = 10000;    // world units: farther than any map
static constexpr float kOwnTurnSpeed = -1;  // the character turns as fast as its properties say
static constexpr float kTiny = 0.00001f;

// ---- the player in the match

Ref<GamePlayerInfo> MeManager::FindGamePlayer(int32_t playerId) const { return GamePlayerInfo::Find(playerId); }

bool MeManager::IsMeCharacter(const Ref<::CharacterEntity>& character) const {
  return character->IsPlayer && character->PlayerID == PlayerId;
}

int32_t MeManager::Faction() {
  auto& me = *Instance();
  return me.CharacterEntity ? me.CharacterEntity->Faction : me.MeFaction;
}

void MeManager::ResetGameContent() {
  MeSession::ResetGameContent();
  myCommands = {};
}

void MeManager::ResetCharacters() {
  SetMyCharacter(nullptr);
  SetMyObCharacter(nullptr);
  Store = nullptr;
  followDict.clear();
}

// Nothing in the client calls this, but scripts can. They expect that it empties these events and no others, so a new
// event isn't added here.
void MeManager::ClearListener() {
  OnCharacterUpdated.Clear();
  OnAimSkillResponse.Clear();
  OnCharacterSkillUpResponse.Clear();
  OnPlayerUpdate.Clear();
  OnGamePlayerAdd.Clear();
  OnGamePlayerRemove.Clear();
}

// ---- the characters in the match

void MeManager::SetMyCharacter(const Character& character) {
  if (character == myCharacter) return;
  Character before = std::exchange(myCharacter, character);
  OnCharacterUpdated(before, character);
}

void MeManager::SetMyMoveCharacter(const Character& character) {
  // `myMoveCharacter` is never the player's own character, so passing that changes nothing. Only null lets the stick
  // move it again.
  if (character == myMoveCharacter || (character && character == myCharacter)) return;
  Character before = MyMoveCharacter();
  myMoveCharacter = character;
  OnMoveCharacterChange(before, MyMoveCharacter());
  OnMoveCharacterUpdated();
}

void MeManager::SetMyControlCharacter(const Character& character) {
  // As in SetMyMoveCharacter: only null, not the player's own character, lets the buttons command that one again.
  if (character == myControlCharacter || (character && character == myCharacter)) return;
  Character before = MyControlCharacter();
  myControlCharacter = character;
  OnControlCharacterUpdated(before, MyControlCharacter());
}

void MeManager::SetMyObCharacter(const Character& character) {
  if (character == myObCharacter) return;
  myObCharacter = character;
  OnObCharacterUpdated();
}

// Whether the camera follows this player's character. What the others ride doesn't move it.
static bool IsWatched(int32_t playerId) {
  auto watched = MeManager::Instance()->MyObCharacter();
  auto character = watched ? watched : MeManager::MainCharacter();
  auto entity = character ? character->myCharacterEntity() : nullptr;
  return entity && entity->PlayerID == playerId;
}

Ref<MeManager::FollowInfo> MeManager::FollowEntity(int32_t playerId, int32_t entityId) {
  auto info = New<FollowInfo>();
  info->playerId = playerId;
  info->entityId = entityId;
  followDict[playerId].push_back(info);
  if (IsWatched(playerId)) OnFollowEntityUpdated();
  return info;
}

void MeManager::UnfollowEntity(Ref<FollowInfo>& identity) {
  auto* list = identity ? followDict.Find(identity->playerId) : nullptr;
  if (!list) return;
  list->Remove(identity);
  bool isWatched = IsWatched(identity->playerId);
  identity = nullptr;  // The ticket has been used.
  if (isWatched) OnFollowEntityUpdated();
}

int32_t MeManager::GetFollowEntity(int32_t playerId) const {
  auto* list = followDict.Find(playerId);
  return list && !list->empty() ? list->back()->entityId : 0;
}

// ---- the stick

// Sends the request now, or when enough time has passed since the last one. Only the newest of those that wait is sent.
void MeManager::SendThrottled(Throttle& throttle, std::function<void()> request) {
  double elapsed = FrameTime::now - throttle.sentAt;
  if (elapsed > kOperInterval) {
    throttle.wait.Stop();  // An older request may be due in this very frame.
    throttle.sentAt = FrameTime::now;
    return request();
  }
  throttle.newest = std::move(request);
  if (!throttle.wait.IsRunning()) Run(throttle.wait, SendLater(throttle, kOperInterval - elapsed));
}

Routine MeManager::SendLater(Throttle& throttle, double delay) {
  co_await Seconds(delay);
  throttle.sentAt = FrameTime::now;
  auto request = std::exchange(throttle.newest, {});
  request();
}

// A character that can't walk now at least turns, and walks as soon as he can.
void MeManager::TryMove(const Vector3& dir) {
  if (!MyMoveCharacter()) return;
  myCommands.tryMoving = true;
  myCommands.lastMoveDirection = dir;
  SetListening(MyMoveCharacter(), /*listen=*/true);
  if (CanMove())
    Move(dir);
  else
    TryTurn(dir);
}

// Who carries a rider doesn't walk by himself.
bool MeManager::CanMove() const {
  return MyMoveCharacter() && MyMoveCharacter()->myActionAgent->CanDoAction(MyActionType::Move) &&
         !(MyCharacter() && MyCharacter()->myActionAgent->IsCurrentActionType(MyActionType::BeenRide));
}

// Ends a move that only the client has begun. Moves that the server has started have cookies of 0 and more, and go on.
static void EndForeseenMove(const MyCharacter& character) {
  auto move = character.myActionAgent->GetActionByType(MyActionType::Move);
  if (move && move->myCookie() < 0) character.myActionAgent->EndAction(*move, /*isBreak=*/true);
}

static void EndRefusedMove(int32_t errCode) {
  auto character = MeManager::MainMoveCharacter();
  if (errCode != 0 && character) EndForeseenMove(*character);
}

// Lets the character walk at once, and tells the server.
void MeManager::Move(const Vector3& dir) {
  auto character = MyMoveCharacter();
  if (!character) return;
  auto& actions = *character->myActionAgent;
  auto& agent = *character->myMoveAgent;
  // Most characters face the way that they walk, so a turn elsewhere ends.
  if (actions.IsCurrentActionType(MyActionType::Turn) && !character->CanMultiJoystick()) StopTurn();

  myCommands.lastMoveSpeed = character->myCharacterEntity()->GetSpeed();
  Vector3 startPos = character->node->Position();
  agent.Move(startPos, dir, kEndless, TimeManager::GetTime(), kOwnTurnSpeed);
  // `nSpd` and `nDir` are what is left of the motion before, to the side. The values are noted now, as the request may
  // go out later, when another move has changed them.
  auto request = [=, acc = agent.myAcc, dec = agent.myDec, startSpd = agent.myStartSpd, nSpd = agent.myStartNSpd,
                  nDir = agent.myStartNDir] {
    OperMove::DoOperation(startPos, dir * kFixedPoint, acc, startSpd, dec, nSpd, nDir, EndRefusedMove);
  };

  // Until the server's own action comes, this one stands for the walk. As a UserMove it leaves the agent alone, which
  // moves already.
  if (!actions.IsCurrentActionType(MyActionType::Move) && !actions.IsCurrentActionType(MyActionType::NavMove)) {
    auto move = New<MoveActionEntity>();
    move->ActionType = MyActionType::Move;
    move->UserMove = true;
    move->Cookie = actions.NewCookie();  // below 0, by which EndForeseenMove knows it
    actions.DoAction(move);
  }
  // This comes last: without a link the request is refused at once, which has to find the action that it ends.
  SendThrottled(myCommands.move, request);
}

// The stick was let go. The character slides on for a little, and the server learns how.
void MeManager::Stop() {
  if (!myCommands.tryMoving) return;
  myCommands.tryMoving = false;
  myCommands.move.wait.Stop();  // A move that still waits would reach the server after the stop.
  auto character = MyMoveCharacter();
  if (!character) return;
  SetListening(character, /*listen=*/false);
  auto& agent = *character->myMoveAgent;
  bool slides = agent.myMoving;  // Otherwise Stop does nothing, and the agent still has the values of an earlier slide.
  agent.Stop(character->node->Position(), /*allowSlide=*/true);
  Vector3 slideVelocity = slides ? agent.myStartNDir * agent.myStartNSpd : Vector3{};
  OperStop::DoOperation(character->node->Position(), agent.mySlideDec, slideVelocity);
}

// Only scripts call this. Lets the character slide on with the speed that he has, whatever the stick does. If he has
// none, or nothing would slow him down, the server isn't told.
void MeManager::Slide() {
  auto character = MyMoveCharacter();
  if (!character) return;
  auto& agent = *character->myMoveAgent;
  agent.Slide();
  if (agent.mySlideDec < 1 || agent.myStartNSpd < kTiny) return;
  myCommands.move.wait.Stop();
  auto answered = [character](int32_t errCode) {
    if (errCode != 0 && character) character->myMoveAgent->Stop(character->node->Position(), /*allowSlide=*/false);
  };
  // A move without a direction of its own is a slide.
  OperMove::DoOperation(character->node->Position(), /*dir=*/{}, /*acc=*/0, /*startSpd=*/0, agent.mySlideDec,
                        agent.myStartNSpd, agent.myStartNDir, answered);
}

void MeManager::TryTurn(const Vector3& dir) {
  if (MyMoveCharacter() && MyMoveCharacter()->CanTurn()) Turn(dir);
}

void MeManager::Turn(const Vector3& dir) {
  auto character = MyMoveCharacter();
  if (!character) return;
  auto startRot = character->node->Rotation();
  character->myMoveAgent->Turn(dir, kOwnTurnSpeed);
  SendThrottled(myCommands.turn, [=] { OperTurn::DoOperation(dir, startRot); });
}

// The server's answer ends the turn.
void MeManager::StopTurn() {
  if (!MyMoveCharacter()) return;
  myCommands.turn.wait.Stop();  // A turn that hasn't been sent yet is dropped.
  OperStopTurn::DoOperation();
}

// The finger has left the outer ring of the stick. What that means is up to the server.
void MeManager::SecondaryMove(const Vector3& dir) {
  if (MyMoveCharacter()) OperSecondaryMove::DoOperation(MyMoveCharacter()->node->Position(), dir);
}

void MeManager::SecondaryMoveEnd() {
  if (MyMoveCharacter()) OperSecondaryMoveEnd::DoOperation();
}

// ---- a walk begins again when something changes on which it depends

// Begins or ends to listen to the character's speed and actions. While the stick is held, a change of these makes his
// walk begin again. Listeners of before go in any case, so that none is there twice.
void MeManager::SetListening(const Character& character, bool listen) {
  if (!character) return;
  auto& actions = *character->myActionAgent;
  auto& props = character->myCharacterEntity()->OnPropUpdated;
  actions.OnActionStart.RemoveAll(this);
  actions.OnActionEnd.RemoveAll(this);
  props.RemoveAll(this);
  if (!listen) return;
  actions.OnActionStart.Add(this, [this](Node*, BaseAction& action) { HandleOnActionStart(action); });
  actions.OnActionEnd.Add(this, [this](Node*, BaseAction&, bool) { HandleOnActionEnd(); });
  props.Add(this, [this](::CharacterEntity&) { HandleOnPropUpdated(); });
}

static bool IsMoving(const Weak<MyCharacter>& character) { return character && character->myMoveAgent->myMoving; }

void MeManager::HandleOnPropUpdated() {
  auto& character = MyMoveCharacter();
  if (TryMoving() && IsMoving(character) && character->myCharacterEntity()->GetSpeed() != myCommands.lastMoveSpeed)
    Move(myCommands.lastMoveDirection);
}

// During such a skill the character may walk, but with another speed.
void MeManager::HandleOnActionStart(BaseAction& action) {
  bool movable = action.myType() == MyActionType::MovableSkill || action.myType() == MyActionType::MovableSkillEnd;
  if (movable && TryMoving() && IsMoving(MyMoveCharacter())) Move(myCommands.lastMoveDirection);
}

void MeManager::HandleOnActionEnd() {
  if (!myCommands.resume.IsRunning() && !IsMoving(MyMoveCharacter())) Run(myCommands.resume, DelayTryMove());
}

// An action that has kept the character from walking is over, and the stick is still held: he walks on.
Routine MeManager::DelayTryMove() {
  do {
    co_await NextFrame();
    if (!TryMoving() || IsMoving(MyMoveCharacter()) || !CanMove()) break;
    Move(myCommands.lastMoveDirection);
  } while (!IsMoving(MyMoveCharacter()));  // a move that is refused at once, as without a link, is tried again
}

// The stick moves another character now, such as a mount. If the one before was walking, this one walks on in his
// place.
void MeManager::ChangeMoveCharacter(const Character& preChar, const Character& curChar) {
  SetListening(preChar, /*listen=*/false);
  SetListening(curChar, /*listen=*/true);  // The listeners do nothing while the stick isn't held.
  if (preChar && curChar && preChar != curChar) {
    // Move, called below, goes on from this motion. The clock isn't taken over, so he has the full speed at once.
    auto& from = *preChar->myMoveAgent;
    auto& to = *curChar->myMoveAgent;
    to.myMoving = from.myMoving;
    to.myStartSpd = from.myStartSpd;
    to.myStartNSpd = from.myStartNSpd;
    to.myStartNDir = from.myStartNDir;
    to.myPreferSpd = from.myPreferSpd;
    to.myPreferDir = from.myPreferDir;
    // If the server hasn't heard of the old character's move yet, it will move the new one by that request. So nobody
    // but the client can end the old one's move.
    EndForeseenMove(*preChar);
  }
  if (IsMoving(MyMoveCharacter())) Move(myCommands.lastMoveDirection);
}

// ---- the buttons

static Weak<Weapon> HeldWeapon() {
  auto character = MeManager::MainControlCharacter();
  return character ? character->myEquipAgent->myWeapon : nullptr;
}

static Quaternion LookAlong(const Vector3& dir, const Quaternion& otherwise) {
  return dir.LengthSquared() < kTiny ? otherwise : Quaternion::LookRotation(dir);
}

static void SkillFailed(const Ref<GameResponseData>&, int32_t errCode) {
  if (auto events = LocalEventManager::Instance()) events->OnDoCharacterSkillFailed(errCode);
}

static void SkillDone(const Ref<GameResponseData>& reply, int32_t) {
  MeManager::Instance()->OnCharacterSkillUpResponse(reply);
}

// Some weapons attack when the button is pressed (IsContinuedCast), the others when it is let go. What happens without
// a weapon is up to the server.
void MeManager::DoAttackBtnDown(const Quaternion& rot, const Vector3& inputPos) {
  myCommands.attackBtnDown = true;
  DoAttackBtnDrag(rot, inputPos);  // only notes the aim
  if (!MyControlCharacter()) return;
  auto weapon = HeldWeapon();
  bool attacksWhenLetGo = weapon && !weapon->IsContinuedCast();
  if (attacksWhenLetGo) {
    // That goes for an empty gun as well: until it is loaded, its button stands for a throw. Who still holds the button
    // by then wants to shoot, so this is tried again.
    bool isGun = dynamic_cast<WeaponWithBullet*>(weapon.get()) != nullptr;
    Run(myCommands.attackRetry, isGun ? DelayCastAttackBtnDown() : AttackWithNextWeapon(weapon));
    return;
  }
  auto answered = [this](const Ref<GameResponseData>&, int32_t errCode) {
    // The server refuses an attack while the weapon cools down, say. Weapons whose template sets
    // myContinueCastOnAttackDown try again until the button is let go.
    auto held = HeldWeapon();
    bool triesAgain = held && held->myContinueCastOnAttackDown;
    if (errCode != 0 && myCommands.attackBtnDown && triesAgain) Run(myCommands.attackRetry, DelayCastAttackBtnDown());
  };
  Run(myCommands.attackRetry, AttackWithNextWeapon(weapon));
  OperBtnAttackDown::DoOperation(MyControlCharacter()->node->Position(), rot, inputPos, {this, answered});
}

Routine MeManager::DelayCastAttackBtnDown() {
  co_await Seconds(kOperInterval);
  if (myCommands.attackBtnDown) DoAttackBtnDown(myCommands.attackBtnRot, myCommands.attackBtnPos);
}

// Who still holds the button when another weapon comes into his hand wants to attack with it. But a ball that comes
// while he punches mustn't be kicked away at once.
Routine MeManager::AttackWithNextWeapon(Weak<Weapon> held) {
  do {
    co_await Seconds(kOperInterval);
    if (!HeldWeapon()) held = nullptr;  // The same one may come back.
  } while (HeldWeapon() == held);
  if (!dynamic_cast<WeaponBall*>(HeldWeapon().get())) DoAttackBtnDown(myCommands.attackBtnRot, myCommands.attackBtnPos);
}

// Notes where the held button is aimed, in case that a refused attack is tried again.
void MeManager::DoAttackBtnDrag(const Quaternion& rot, const Vector3& inputPos) {
  myCommands.attackBtnRot = rot;
  myCommands.attackBtnPos = inputPos;
}

void MeManager::DoAttackBtnUp(const Quaternion& rot, bool drag, bool canceled, const Vector3& inputPos) {
  myCommands.attackBtnDown = false;
  myCommands.attackRetry.Stop();  // A refused attack is tried again only while the button is held.
  if (auto& character = MyControlCharacter())
    OperBtnAttackUp::DoOperation(character->node->Position(), inputPos, rot, drag, canceled);
}

void MeManager::DoAttackBtnAimUp(const Vector3& targetPos, bool canceled, bool isDrag, bool isLongPress) {
  myCommands.attackBtnDown = false;
  myCommands.attackRetry.Stop();
  if (auto& character = MyControlCharacter())
    OperBtnAttackAimUp::DoOperation(character->node->Position(), targetPos, canceled, isDrag, isLongPress);
}

void MeManager::DoSkillBtnDown(const Quaternion& rot, int32_t skillIndex) {
  if (auto& character = MyControlCharacter())
    OperBtnSkillDown::DoOperation(character->node->Position(), rot, skillIndex, /*callback=*/{}, SkillFailed);
}

void MeManager::DoSkillBtnUp(const Quaternion& rot, int32_t skillIndex, bool drag, bool canceled) {
  if (auto& character = MyControlCharacter())
    OperBtnSkillUp::DoOperation(character->node->Position(), rot, skillIndex, drag, canceled, SkillDone, SkillFailed);
}

void MeManager::DoSkillBtnAimUp(const Vector3& targetPos, int32_t skillIndex, bool isDrag, bool cancel) {
  auto& character = MyControlCharacter();
  auto skill = character ? FindSkillInfo(character->GetSkill(skillIndex)) : nullptr;
  if (!skill) return;
  auto pos = character->node->Position();
  // Some skills are cast straight away from the camera, all others towards their target. CurrentSetting is how the
  // camera usually looks, even while an effect turns it elsewhere.
  auto rot = skill->FaceAgainstCamera
                 ? Quaternion::Euler(0, FollowCameraController::Instance()->CurrentSetting().yaw, 0)
                 : LookAlong(targetPos - pos, character->node->Rotation());
  OperBtnSkillAimUp::DoOperation(pos, rot, targetPos, skillIndex, isDrag, cancel, SkillDone);
}

void MeManager::DoThrowBtnDown(const Quaternion& rot) {
  if (auto& character = MyControlCharacter()) OperBtnThrowDown::DoOperation(character->node->Position(), rot);
}

void MeManager::DoThrowBtnUp(const Quaternion& rot, bool drag, bool canceled) {
  if (auto& character = MyControlCharacter())
    OperBtnThrowUp::DoOperation(character->node->Position(), rot, drag, canceled);
}

// The button by which one plants or defuses the bomb.
void MeManager::DoActionBtnDown() { OperBtnActionDown::DoOperation(); }
void MeManager::DoActionBtnUp() { OperBtnActionUp::DoOperation(); }

// Only for an aimed weapon that fires while its button is held. There is none yet: WeaponAim::HasSkillDown is always
// false, and all of them fire when the button is let go.
void MeManager::DoAimAttackBtnDown() {
  auto* weapon = dynamic_cast<WeaponAim*>(HeldWeapon().get());
  if (!weapon || !weapon->HasSkillDown()) return;
  auto& character = *MyControlCharacter();
  auto pos = character.node->Position();
  auto rot = LookAlong(weapon->myAimPos - pos, character.myMoveAgent->GetCharacterRotation());
  OperBtnAimAttackDown::DoOperation(pos, rot, weapon->myAimPos);
}

// The player lets the aimed weapon shoot. Another weapon may be in his hand by now, and then nothing happens. The shot
// goes out from where he stood when he aimed (myStartPos), as myAimPos was reckoned from there.
void MeManager::DoAimAttackBtnUp() {
  // On the keyboard one key attacks and shoots. It may have been pressed before the aiming began.
  myCommands.attackBtnDown = false;
  myCommands.attackRetry.Stop();

  auto* weapon = dynamic_cast<WeaponAim*>(HeldWeapon().get());
  if (!weapon) return;
  auto rot =
      LookAlong(weapon->myAimPos - weapon->myStartPos, MyControlCharacter()->myMoveAgent->GetCharacterRotation());
  auto answered = [this](const Ref<GameResponseData>& reply, int32_t errCode) { OnAimSkillResponse(reply, errCode); };
  OperBtnAimAttackUp::DoOperation(weapon->myStartPos, rot, weapon->myAimPos, {this, answered});
}

void MeManager::DoAimExit() { OperBtnAimExit::DoOperation(); }

// Always true: whether there is another weapon is up to the server.
bool MeManager::TrySwitchWeapon() {
  OperSwitchWeapon::DoOperation();
  return true;
}

void MeManager::Aim(int32_t skillId, const Vector3& centerPos, const Vector3& targetPos) {
  OperSkillAim::DoOperation(skillId, centerPos, targetPos);
}

void MeManager::DoSkillIndicate(int32_t skillId, int32_t indicateId, const Vector3& pos, const Quaternion& rot) {
  OperSkillIndicate::DoOperation(skillId, indicateId, pos, rot);
}

void MeManager::DoSkillIndicateEnd() { OperSkillIndicateEnd::DoOperation(); }
