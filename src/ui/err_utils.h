#pragma once
// Errors of servers as windows and texts for the player.

#include "protocol/message_bases.h"

struct ErrUtils {
  // Tells a player who is shut out for a while until when and why, as far as the reply says it.
  static void ShowBanWindow(int32_t errCode, const Ref<ResponseData>& rep);
  // Some error codes are used twice, by two families of errors. Gives the text of the one whose name begins with
  // `family`.
  static Text GetErrorText(int32_t errCode, std::string_view family);
  // Whether a request has failed only because the link is lost.
  static bool IsOffline(int32_t errCode);
  // For requests that the client sends without the player's doing. A lost link isn't shown here, as the reconnection
  // tells the player of it, and the next such request makes up for this one.
  static void ShowErrorUnlessOffline(int32_t errCode);
};
