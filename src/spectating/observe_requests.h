#pragma once
// Watching matches, and keeping them to be watched. The callbacks come on success only.

#include "core/callback.h"
#include "core/containers.h"

// Through whose eyes the player sees the match.
struct OperObservePlayer {
  static void SwitchToSelf(Callback<void()> callback = {});
  static void SwitchToNext(Callback<void(int32_t characterId)> callback = {});
  static void SwitchToId(int32_t id, Callback<void()> callback = {});
};

// Only until its result screen is left. With `needConfirm` the player is asked before an older record has to go.
struct OperGaMaSaveGameRecordSelf {
  static void DoOperation(int32_t gameId, const Text& gameFingerprint, bool needConfirm,
                          Callback<void()> callback = {});
};

struct OperGaMaSaveGameRecord {  // for the staff, after a report
  static void DoOperation(int32_t gameId, Callback<void()> callback = {});
};
