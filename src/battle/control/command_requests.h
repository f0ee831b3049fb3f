/*
 * Sends the player's input and choices in a match to the server. The functions keep no state: each
 * one packs its arguments into a request, or sends a plain value or nothing, and hands that to
 * GameNetUtils::GameRPC under its own ReqType. Press and release of a button are separate
 * requests, and the answer comes back later through the callback.
 */
#pragma once
// The player's commands in a match. `pos` is where his character stands, `inputPos` his finger on the screen.
// A callback is called on success only; behind the words "every outcome" it is also called with an error.

#include "model/item_requests.h"

using OutcomeCallback = Callback<void(int32_t errCode)>;  // 0: success

// ---- the stick

struct OperMove {  // every outcome
  // `acc` and `dec` are whole numbers in fixed point, but the speeds are plain floats. A float
  // passed for `acc` would lose its fraction silently: 0.5 becomes 0.
  static void DoOperation(const Vector3& startPos, const Vector3& dir, int32_t acc, float startSpd, int32_t dec,
                          float nSpd, const Vector3& nDir, OutcomeCallback callback = {});
};
struct OperStop {
  static void DoOperation(const Vector3& pos, int32_t dec, const Vector3& nVec, GameCallback callback = {});
};
struct OperTurn {  // every outcome
  static void DoOperation(const Vector3& dir, const Quaternion& sourceRot, OutcomeCallback callback = {});
};
struct OperStopTurn {
  // On success the character's plain turn is ended here first, then `callback` runs. After an
  // error the local turn goes on.
  static void DoOperation(GameCallback callback = {});
};

// ---- the buttons

struct OperBtnAttackDown {  // every outcome
  static void DoOperation(const Vector3& pos, const Quaternion& rot, const Vector3& inputPos,
                          GameCallback callback = {});
};
struct OperBtnAttackUp {
  static void DoOperation(const Vector3& pos, const Vector3& inputPos, const Quaternion& rot, bool drag, bool canceled,
                          GameCallback callback = {});
};
struct OperBtnAttackAimUp {
  // `canceled` comes before `isDrag` here, but OperBtnSkillAimUp takes them the other way round.
  // Both are bool, so the compiler doesn't notice a swap.
  static void DoOperation(const Vector3& pos, const Vector3& targetPos, bool canceled, bool isDrag, bool isLongPress,
                          GameCallback callback = {});
};
struct OperBtnAimAttackDown {
  static void DoOperation(const Vector3& pos, const Quaternion& rot, const Vector3& targetPos,
                          GameCallback callback = {});
};
struct OperBtnAimAttackUp {  // every outcome
  static void DoOperation(const Vector3& pos, const Quaternion& rot, const Vector3& targetPos,
                          GameCallback callback = {});
};
struct OperBtnAimExit {
  static void DoOperation(GameCallback callback = {});
};
struct OperBtnSkillDown {
  // `skillIndex` is sent as one byte, so it must lie within 0 to 255; 256 would arrive as 0.
  // Errors go to `failCallback`.
  static void DoOperation(const Vector3& pos, const Quaternion& rot, int32_t skillIndex, GameCallback callback = {},
                          GameCallback failCallback = {});
};
struct OperBtnSkillUp {
  static void DoOperation(const Vector3& pos, const Quaternion& rot, int32_t skillIndex, bool drag, bool canceled,
                          GameCallback callback = {}, GameCallback failCallback = {});
};
struct OperBtnSkillAimUp {
  static void DoOperation(const Vector3& pos, const Quaternion& rot, const Vector3& targetPos, int32_t skillIndex,
                          bool isDrag, bool cancel, GameCallback callback = {});
};
struct OperBtnThrowDown {
  static void DoOperation(const Vector3& pos, const Quaternion& rot, GameCallback callback = {});
};
struct OperBtnThrowUp {
  // After an error `callback` isn't called. Missing energy is reported through LocalEventManager
  // instead, and other errors are dropped.
  static void DoOperation(const Vector3& pos, const Quaternion& rot, bool drag, bool canceled,
                          GameCallback callback = {});
};
struct OperBtnActionDown {
  static void DoOperation(GameCallback callback = {});
};
struct OperBtnActionUp {
  static void DoOperation(GameCallback callback = {});
};

// ---- skills

struct OperSkillAim {  // `skillId` is that of the running skill's entity
  static void DoOperation(int32_t skillId, const Vector3& centerPos, const Vector3& targetPos,
                          Callback<void()> callback = {});
};
struct OperSkillIndicate {
  static void DoOperation(int32_t skillId, int32_t indicateId, const Vector3& targetPos, const Quaternion& targetRot,
                          Callback<void()> callback = {});
};
struct OperSkillIndicateEnd {
  static void DoOperation(Callback<void()> callback = {});
};
struct OperEndSkill {
  // The request also carries the Id of the main character's entity, so call this only while there
  // is one.
  static void DoOperation(int32_t actionCookie, Callback<void()> callback = {});
};

// ---- before the start, each with every outcome

struct OperClientReady {
  static void DoOperation(GameCallback callback = {});
};
struct OperChangeCharacterStart {
  static void DoOperation(GameCallback callback = {});
};
struct OperChangeCharacter {
  // Both numbers travel in a bare list, class id first, so their order alone tells them apart.
  static void DoOperation(int32_t characterClassId, int32_t slot, GameCallback callback = {});
};
struct OperChangeCharacterEnd {
  static void DoOperation(bool confirm, GameCallback callback = {});
};
