/*
 * Declares one struct per request, each with a static DoOperation that sends its arguments to the
 * game server by RPC. They share no state, so a call needs no object.
 */
#pragma once
// What the player does with his bag, weapons and toys. A `callback` is only called when the server has accepted it.

#include "core/callback.h"
#include "core/ref.h"
#include "core/vector.h"

struct GameResponseData;
struct IntGameResponse;
struct WeaponEntity;

using GameCallback = Callback<void(const Ref<GameResponseData>& reply, int32_t errCode)>;

struct OperBagClick {
  static void DoOperation(int32_t index, GameCallback callback = {});
};
struct OperBagDrop {
  static void DoOperation(int32_t index, GameCallback callback = {});
};
struct OperBagPick {
  static void DoOperation(int32_t index, int32_t entityId, GameCallback callback = {});
};
struct OperSwitchWeapon {
  static void DoOperation(GameCallback callback = {});
};
struct OperPickSpareWeapon {
  static void DoOperation(const WeaponEntity& weapon, GameCallback callback = {});
};
// A reply first reports the toy to MatchHooks as a used emoji, then runs `callback` with errCode
// 0.
struct OperGameToy {
  static void DoOperation(int32_t toyId, const Vector3& targetPos, GameCallback callback = {});
};
// Unlike the others, which ignore errors, this one lets the caller handle failure.
struct OperChangeWeapon {
  using Callback = ::Callback<void(const Ref<IntGameResponse>& reply, int32_t errCode)>;
  static void DoOperation(int32_t classID, Callback successCallback = {}, Callback failCallback = {});
};
