#pragma once
// What the settings screens ask of the servers.

#include "core/callback.h"
#include "core/containers.h"
#include "core/describe.h"

struct OperSetAutoAim {  // During a match the game server is told as well.
  static void DoOperation(bool value, Callback<void()> callback = {});
};

// What a player may complain about in his feedback.
ENUM(FeedbackOption, OpponentStrong, OperationHard, PlayLittle, HotPhone, AwardLittle, NoneAspire)

struct OperPlayerFeedback {  // `option` has a bit for each FeedbackOption
  static void DoOperation(int32_t option, const Text& feedback, Callback<void(int32_t errCode)> callback);
};
