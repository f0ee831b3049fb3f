#pragma once
#include "protocol/message_bases.h"

struct ErrUtils {
  // For errors by which the player is shut out for a while: until when and why, as far as the reply tells.
  static void ShowBanWindow(int32_t errCode, const Ref<ResponseData>& rep);
  // Some numbers belong to two families of errors: this tells the one whose names begin so.
  static Text GetErrorText(int32_t errCode, std::string_view family);
  // For requests that go out by themselves: of a lost link the reconnection tells, and the next one makes up for them.
  static void ShowErrorUnlessOffline(int32_t errCode);
};
