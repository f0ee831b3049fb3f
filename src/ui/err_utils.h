#pragma once
#include "protocol/bases.h"

struct ErrUtils {
  // For errors by which the player is shut out for a while: until when and why, as far as the reply tells.
  static void ShowBanWindow(int32_t errCode, const Ref<ResponseData>& rep);
  // For requests that go out by themselves: of a lost link the reconnection tells, and the next one makes up for them.
  static void ShowRefusal(int32_t errCode);
};
