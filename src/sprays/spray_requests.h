#pragma once
// The requests about sprays, which are named by their file names. A callback that takes an error code runs in any case,
// with 0 for success, and must show the error. The others run only on success.

#include "core/callback.h"
#include "core/containers.h"

struct ImageInfo;

struct OperSpray {  // The player puts his spray on the ground of the match.
  static void DoOperation(const Text& fileName, Callback<void()> callback = {});
};
struct OperPlayerChangeSpray {  // Chooses the spray that he uses in matches.
  static void DoOperation(const Text& fileName, Callback<void()> callback = {});
};
struct OperPlayerBuySpray {  // `price` is what the player has seen; the server refuses if the author has changed it.
  static void DoOperation(const Text& fileName, int32_t price, Callback<void(int32_t errCode)> callback = {});
};
struct OperPlayerFetchSpray {  // Gets back, for nothing, a spray that he has bought and then deleted.
  static void DoOperation(const Text& fileName, Callback<void(int32_t errCode)> callback = {});
};
struct OperPlayerModifySprayPrice {
  static void DoOperation(const Text& fileName, int32_t price, bool forSale,
                          Callback<void(int32_t errCode)> callback = {});
};
struct OperPlayerSprayLike {  // `playerId` is the spray's author. The caller adds the like to the shown number.
  static void DoOperation(int32_t playerId, const Text& fileName, Callback<void()> callback = {});
};
struct OperPlayerSprayWall {  // Gives the best sprays of all players, the best one first.
  static void DoOperation(Callback<void(const List<Ref<ImageInfo>>&)> callback);
};
