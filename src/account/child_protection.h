#pragma once
// Minors, and players who haven't shown who they are, may only play for a time. The server decides when it is over.

#include "core/callback.h"
#include "core/containers.h"

struct ResponseData;

// Tells the server whether the app is in front of the player. A protected player's time only runs while it is.
struct OperPlayerClientFocus {
  static void DoOperation(bool focus);
};

// Hands the server what the publisher's account says of the identity and age of its owner. On success the player's
// record has the new ChildProtectLevel, and `rep` is that level as an IntResponse.
struct OperPlayerIDVerify {
  static void DoOperation(const Text& userId, const Text& game, const Text& channelNo, const Text& token,
                          const Text& adult, const Text& age,
                          Callback<void(const Ref<ResponseData>& rep, int32_t errCode)> callback = {});
};
