#pragma once
// The session as the features know it: what net/me_session.h holds, and what the player does in a match with the stick
// and the buttons. Only movement is foreseen here; all else waits for the server.
//
//   MeManager::Instance()->TryMove(direction);  // while the stick is held, and then Stop()
//
// Without a character the stick and the buttons do nothing.

#include "net/me_session.h"

class BaseAction;

class MeManager : public MeSession {
 public:
  static Weak<MeManager> Instance() { return static_cast<MeManager*>(MeSession::Instance().get()); }

  // ---- the player in the match
  Ref<GamePlayerInfo> FindGamePlayer(int32_t playerId) const;  // null when that player isn't in the match
  bool IsMeCharacter(const Ref<::CharacterEntity>& character) const;
  static int32_t Faction();  // the player's side; for a spectator that of the player whom he watches

  // ---- the stick. The character moves at once, and the server is told at most ten times a second.
  void TryMove(const Vector3& dir);  // The stick is held. A character that can't move turns.
  void Stop();                       // The stick was let go.
  bool CanMove() const;
  void Move(const Vector3& dir);
  void Slide();
  void TryTurn(const Vector3& dir);
  void Turn(const Vector3& dir);
  void StopTurn();
  void SecondaryMove(const Vector3& dir);
  void SecondaryMoveEnd();
  // The stick moves another character from now on, which goes on as the last one ran.
  void ChangeMoveCharacter(const Character& preChar, const Character& curChar);
  bool TryMoving() const { return myCommands.tryMoving; }

  // ---- the buttons, for the control character. `inputPos` is the finger's place on the screen, in pixels.
  void DoAttackBtnDown(const Quaternion& rot, const Vector3& inputPos);
  void DoAttackBtnDrag(const Quaternion& rot, const Vector3& inputPos);
  void DoAttackBtnUp(const Quaternion& rot, bool drag, bool canceled, const Vector3& inputPos);
  void DoAttackBtnAimUp(const Vector3& targetPos, bool canceled, bool isDrag, bool isLongPress);
  void DoSkillBtnDown(const Quaternion& rot, int32_t skillIndex);
  void DoSkillBtnUp(const Quaternion& rot, int32_t skillIndex, bool drag, bool canceled);
  void DoSkillBtnAimUp(const Vector3& targetPos, int32_t skillIndex, bool isDrag, bool cancel);
  void DoThrowBtnDown(const Quaternion& rot);
  void DoThrowBtnUp(const Quaternion& rot, bool drag, bool canceled);
  void DoActionBtnDown();
  void DoActionBtnUp();
  void DoAimAttackBtnDown();
  void DoAimAttackBtnUp();
  void DoAimExit();
  bool TrySwitchWeapon();
  void Aim(int32_t skillId, const Vector3& centerPos, const Vector3& targetPos);  // moves the aim of a running skill
  void DoSkillIndicate(int32_t skillId, int32_t indicateId, const Vector3& pos, const Quaternion& rot);
  void DoSkillIndicateEnd();

  void ResetGameContent() override;
  COMPONENT(MeManager, MeSession)

 private:
  // Sends requests of one kind no more than ten times a second. Of those that come sooner only the newest goes out
  // later.
  struct Throttle {
    double sentAt = 0;  // seconds
    std::function<void()> newest;
    RoutineSlot wait;
  };
  // What the player has begun with the stick and the buttons. It ends with the match.
  struct Commands {
    Throttle move, turn;
    Vector3 lastMoveDirection;
    int32_t lastMoveSpeed = 0;
    bool tryMoving = false, attackBtnDown = false;
    Quaternion attackBtnRot;
    Vector3 attackBtnPos;
    RoutineSlot resume, attackRetry;
  };
  void SendThrottled(Throttle& throttle, std::function<void()> request);
  Routine SendLater(Throttle& throttle, double delay);
  void SetListening(const Character& character, bool listen);
  void HandleOnPropUpdated();
  void HandleOnActionStart(BaseAction& action);
  void HandleOnActionEnd();
  Routine DelayTryMove();
  Routine DelayCastAttackBtnDown();
  Commands myCommands;
};
