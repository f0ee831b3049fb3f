#pragma once
// Minors, and players who haven't shown who they are, may only play for a time. The server decides when it is over.

#include "core/callback.h"
#include "core/containers.h"

struct ResponseData;

struct OperPlayerClientFocus {
  static void DoOperation(bool focus);
};

// Takes what the publisher's account says of its owner.
struct OperPlayerIDVerify {
  static void DoOperation(const Text& userId, const Text& game, const Text& channelNo, const Text& token,
                          const Text& adult, const Text& age,
                          Callback<void(const Ref<ResponseData>& rep, int32_t errCode)> callback = {});
};
