#pragma once
// What a player asks for in the modes that have stores, a plane or gifts.

#include "core/callback.h"
#include "protocol/message_bases.h"

// Buys what a store of the match sells. The money changes with the push that follows. If the server refuses, the
// callback doesn't come.
struct OperBuyItem {
  static void DoOperation(int32_t storeId, int32_t goodsId, Callback<void()> callback = {});
};

// The player's character jumps out of the plane.
struct OperPlaneDrop {
  using Callback = ::Callback<void(const Ref<GameResponseData>&, int32_t errCode)>;  // on success only
  static void DoOperation(Callback callback = {});
};

// Ends a battle royale for the player before it is over.
struct OperGameChijiEndAdvance {
  static void DoOperation(Callback<void(int32_t errCode)> callback = {});
};

// Chooses one of the things that are offered to who comes back in a battle royale.
struct OperChijiReliveSelectItem {
  static void DoOperation(int32_t classId, OperPlaneDrop::Callback callback = {});
};
