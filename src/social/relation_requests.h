#pragma once
// The player's requests about other players. A callback comes on success only, unless it takes the error code.

#include "core/callback.h"
#include "social/records.h"

struct PlayerDetailGetResponse;
struct PlayerInfoGetResponse;

// ---- a refusal of these is shown

struct OperPlayerFollowAdd {
  static void DoOperation(int32_t playerId, Callback<void()> callback = {});
};

struct OperPlayerFollowRemove {
  static void DoOperation(int32_t playerId, Callback<void()> callback = {});
};

struct OperPlayerLike {
  static void DoOperation(int32_t playerId, Callback<void()> callback = {});
};

struct OperPlayerUnLike {
  static void DoOperation(int32_t playerId, Callback<void()> callback = {});
};

struct OperPlayerGameEndLike {
  static void DoOperation(int32_t gameId, int32_t playerId, Callback<void()> callback = {});
};

struct OperPlayerShield {  // blocks the other player, who can then no longer write to this one
  static void DoOperation(int32_t playerId, Callback<void()> callback = {});
};

struct OperPlayerUnShield {
  static void DoOperation(int32_t playerId, Callback<void()> callback = {});
};

struct OperPlayerGetBlockList {
  static void DoOperation(Callback<void(const List<int32_t>&)> callback);
};

// ---- a refusal of these is silent

struct OperPlayerGetRelation {
  static void DoOperation(int32_t playerId, Callback<void(const PlayerGetRelationResponse&)> callback);
};

struct OperPlayerGetMultiRelation {  // gives those of the ids whom the player follows
  static void DoOperation(const List<int32_t>& ids, Callback<void(const List<int32_t>&)> callback);
};

struct OperPlayerGetStangerDetail {  // a refusal is logged
  static void DoOperation(int32_t playerId, Callback<void(const PlayerDetailGetResponse&)> callback);
};

struct OperPlayerGetFriends {
  static void DoOperation(int32_t playerId, int32_t index, int32_t count, FriendState friendState,
                          Callback<void(const PlayerGetFriendsResponse&)> callback);
};

struct OperPlayerGetFans {  // gives fans who began to follow before `followTime`, the latest first
  static void DoOperation(int32_t playerId, int64_t followTime, int32_t count,
                          Callback<void(const PlayerGetFriendsResponse&)> callback);
};

struct OperPlayerFriendSearch {
  static void DoOperation(const Text& searchKey, FriendState state,
                          Callback<void(const PlayerInfoGetResponse&)> callback);
};

struct OperPlayerSearch {
  static void DoOperation(const Text& searchKey, Callback<void(const PlayerInfoGetResponse&)> callback);
};

struct OperPlayerGetLocationNear {
  static void DoOperation(const Ref<PlayerLocation>& location,
                          Callback<void(const PlayerGetLocationNearResponse&)> callback = {});
};

// ---- these hand a refusal to the caller

struct OperPlayerGive {  // `collectionDict`: how many of each entry of the player's collection, by its index
  static void DoOperation(int32_t playerId, const Map<int32_t, int32_t>& collectionDict,
                          Callback<void(int32_t errCode)> callback = {});
};

struct OperPlayerBlockFansChat {
  static void DoOperation(bool value, Callback<void()> callback, Callback<void(int32_t errCode)> errorCallback = {});
};

struct OperPlayerBlockFansInvite {
  static void DoOperation(bool value, Callback<void()> callback, Callback<void(int32_t errCode)> errorCallback = {});
};

struct OperPlayerSubmitAccusation {
  static void DoOperation(int32_t targetPlayerId, bool isRobot, int32_t gameId, int32_t gameClassId,
                          AccusationReason reason, const Text& content, Callback<void(int32_t errCode)> callback);
};
