#pragma once
// What a player asks for in the modes that have stores, a plane or gifts.

#include "core/callback.h"
#include "protocol/message_bases.h"

// The money changes with the push that follows.
struct OperBuyItem {
  static void DoOperation(int32_t storeId, int32_t goodsId, Callback<void()> callback = {});
};

struct OperPlaneDrop {
  using Callback = ::Callback<void(const Ref<GameResponseData>&, int32_t errCode)>;  // on success only
  static void DoOperation(Callback callback = {});
};

// Ends a battle royale for the player before it is over.
struct OperGameChijiEndAdvance {
  static void DoOperation(Callback<void(int32_t errCode)> callback = {});
};

struct OperChijiReliveSelectItem {
  static void DoOperation(int32_t classId, OperPlaneDrop::Callback callback = {});
};
