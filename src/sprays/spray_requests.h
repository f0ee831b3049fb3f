#pragma once
// Sprays are known by their file names. Those that take an error code are called in any case, the others on success.

#include "core/callback.h"
#include "core/containers.h"

struct ImageInfo;

struct OperSpray {  // in a match
  static void DoOperation(const Text& fileName, Callback<void()> callback = {});
};
struct OperPlayerChangeSpray {
  static void DoOperation(const Text& fileName, Callback<void()> callback = {});
};
struct OperPlayerBuySpray {  // at the price that he has seen
  static void DoOperation(const Text& fileName, int32_t price, Callback<void(int32_t errCode)> callback = {});
};
struct OperPlayerFetchSpray {  // one that he has bought and then deleted
  static void DoOperation(const Text& fileName, Callback<void(int32_t errCode)> callback = {});
};
struct OperPlayerModifySprayPrice {
  static void DoOperation(const Text& fileName, int32_t price, bool forSale,
                          Callback<void(int32_t errCode)> callback = {});
};
struct OperPlayerSprayLike {  // names its author
  static void DoOperation(int32_t playerId, const Text& fileName, Callback<void()> callback = {});
};
struct OperPlayerSprayWall {
  static void DoOperation(Callback<void(const List<Ref<ImageInfo>>&)> callback);
};
