#pragma once
// Tells of each request to the match. The player's input doesn't wait for these, as it does from MyEventManager::OnRpc
// to OnRpcResponse for all others.

#include "core/event.h"

struct GameRpcEvents {
  static inline Event<int32_t> OnSent, OnAnswered;  // reqType; OnAnswered comes with any outcome
};
