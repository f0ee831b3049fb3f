#pragma once
// Between the player and others. The callbacks come on success only.

#include "core/callback.h"

struct PlayerGetRelationResponse;

struct OperPlayerGetRelation {
  static void DoOperation(int32_t playerId, Callback<void(const PlayerGetRelationResponse&)> callback);
};
struct OperPlayerFollowAdd {
  static void DoOperation(int32_t playerId, Callback<void()> callback = {});
};
struct OperPlayerGameEndLike {
  static void DoOperation(int32_t gameId, int32_t playerId, Callback<void()> callback = {});
};
