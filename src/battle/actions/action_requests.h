#pragma once
// What the player asks the game server to let his character do. The callbacks come on success only.

#include "core/callback.h"
#include "core/vector.h"

class MyCharacter;
struct ActionResponse;
struct CatchCharacterResponse;
struct GameEntity;
struct GameIntArrayResponse;

struct OperRide {  // Who sits in seat 0 steers the mount. -1 asks for any free seat.
  static void DoOperation(int32_t mountId, int32_t seat, Callback<void()> callback = {});
};
struct OperRideEnd {
  static void DoOperation();
};
struct OperUpdateCanRide {  // asks for the mounts within reach
  static void DoOperation(Callback<void(const Ref<GameIntArrayResponse>&)> callback);
};

struct OperCatchCharacter {
  static void DoOperation(MyCharacter& character, Callback<void(const CatchCharacterResponse&)> callback = {});
};
struct OperCatchWeapon {  // The character holds out his empty hands for a weapon that flies by.
  static void DoOperation(Callback<void()> callback = {});
};
struct OperDropCharacter {  // The character lets go of the one whom he holds.
  static void DoOperation(Callback<void()> callback = {});
};

struct OperFall {  // The source is who has thrown the player's character; null if he falls by himself.
  static void DoOperation(const GameEntity* source, Callback<void(const ActionResponse&)> callback = {});
};
struct OperEndFall {
  static void DoOperation();
};

struct OperEmotion {
  static void DoOperation(int32_t emotionId, Callback<void()> callback = {});
};
struct OperExtraAnimation {
  static void DoOperation(int32_t actionId, int32_t animationId, Callback<void()> callback = {});
};

struct OperSecondaryMove {
  static void DoOperation(const Vector3& startPos, const Vector3& dir, Callback<void()> callback = {});
};
struct OperSecondaryMoveEnd {
  static void DoOperation(Callback<void()> callback = {});
};
