#pragma once
// What the player asks to have done with the things that he owns.

#include "core/callback.h"

struct OperPlayerCollectionEquip {  // a refusal is silent
  static void DoOperation(int32_t id, Callback<void()> callback = {});
};
