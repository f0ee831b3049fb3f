#pragma once
// The session as the features know it: what net/me_session.h holds, the characters that the player commands or watches
// in a match, and what he does there with the stick and the buttons. Only movement is foreseen here; all else waits for
// the server.
//
//   MeManager::Instance()->TryMove(direction);  // while the stick is held, and then Stop()
//
// Without a character the stick and the buttons do nothing.

#include "net/me_session.h"

class Weapon;
class BaseAction;
class ManualStore;
class MyCharacter;
struct GameResponseData;
struct LVGameInfo;

class MeManager : public MeSession {
 public:
  static Weak<MeManager> Instance() { return static_cast<MeManager*>(MeSession::Instance().get()); }

  // Each is none while there is no such thing, or no session object.
  static Weak<::ManualStore> MainStore() { return Instance() ? Instance()->Store : nullptr; }
  static Weak<::MyCharacter> MainCharacter() { return Instance() ? Instance()->myCharacter : nullptr; }
  static Weak<::MyCharacter> MainMoveCharacter() { return Instance() ? Instance()->MyMoveCharacter() : nullptr; }
  static Weak<::MyCharacter> MainControlCharacter() { return Instance() ? Instance()->MyControlCharacter() : nullptr; }
  static int32_t MainObservePlayerId() { return Instance() ? Instance()->ObservePlayerId : -1; }

  // ---- the player in the match
  Ref<GamePlayerInfo> FindGamePlayer(int32_t playerId) const;  // null when that player isn't in the match
  bool IsMeCharacter(const Ref<::CharacterEntity>& character) const;
  static int32_t Faction();   // the player's side; for a spectator that of the player whom he watches
  int32_t MeFaction = -1;     // the side that the match has given him, for the time before he has a character
  Weak<::ManualStore> Store;  // the shop of the match in which his character stands; none elsewhere
  // The last match was a won ball game, which the lobby offers to share once.
  static inline bool LastWinFootball = false;

  // ---- the characters in the match
  using Character = Weak<::MyCharacter>;
  const Character& MyCharacter() const { return myCharacter; }
  void SetMyCharacter(const Character& character);
  // The characters that the stick moves and the buttons command. They are the player's own, or another one while he
  // rides or steers it; setting none gives him back his own.
  const Character& MyMoveCharacter() const { return myMoveCharacter ? myMoveCharacter : myCharacter; }
  void SetMyMoveCharacter(const Character& character);
  const Character& MyControlCharacter() const { return myControlCharacter ? myControlCharacter : myCharacter; }
  void SetMyControlCharacter(const Character& character);
  const Character& MyObCharacter() const { return myObCharacter; }  // the character that a spectator watches
  void SetMyObCharacter(const Character& character);
  // Each is raised with the last character and the new one, OnMoveCharacterChange before OnMoveCharacterUpdated.
  MulAction<const Character&, const Character&> OnCharacterUpdated, OnControlCharacterUpdated, OnMoveCharacterChange;
  MulAction<> OnMoveCharacterUpdated, OnObCharacterUpdated;

  // The server has answered an aimed attack: its reply, which may be none, and the error code.
  MulAction<const Ref<GameResponseData>&, int32_t> OnAimSkillResponse;
  MulAction<const Ref<GameResponseData>&> OnCharacterSkillUpResponse;  // The server has carried out a skill.

  // Lets the camera follow another thing in place of a player's character. The last call counts. It gives a ticket,
  // with which UnfollowEntity takes it back.
  struct FollowInfo : RefCounted {
    int32_t playerId = 0, entityId = 0;
  };
  Ref<FollowInfo> FollowEntity(int32_t playerId, int32_t entityId);
  void UnfollowEntity(Ref<FollowInfo>& identity);
  int32_t GetFollowEntity(int32_t playerId) const;  // 0: the camera follows his character
  MulAction<> OnFollowEntityUpdated;

  // ---- watching a match
  bool IsWatchingLive = false;
  Ref<LVGameInfo> lvGameInfo;
  bool ObserveBulletEnabled = false;
  int32_t ObserveCount = 0;     // how many watch the match
  int32_t ObservePlayerId = 0;  // the player whom this one watches
  List<int32_t> ObserveLikes = Empty;
  Map<int32_t, int32_t> PlayerLikedCount = Empty;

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
  void ClearListener();
  COMPONENT(MeManager, MeSession)

 protected:
  void ResetCharacters() override;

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
  Routine AttackWithNextWeapon(Weak<Weapon> held);
  Commands myCommands;
  Character myCharacter, myMoveCharacter, myControlCharacter, myObCharacter;
  Map<int32_t, List<Ref<FollowInfo>>> followDict;  // by player, the oldest first
};
