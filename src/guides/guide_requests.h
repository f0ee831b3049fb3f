#pragma once
// What the script of the training match asks of the game server. What comes of it arrives by the ordinary pushes of a
// match. The script also uses the players' commands in battle/control/command_requests.h.

#include "core/callback.h"
#include "guides/guide_progress.h"

struct IntGameResponse;

struct OperGuideAppearEnemy {
  static void DoOperation(Callback<void()> callback = {});
};
struct OperGuideEndGame {
  static void DoOperation(Callback<void()> callback = {}, Callback<void()> failedCallback = {});
};
struct OperGuideRecordProgress {
  static void DoOperation(GuideGameProgressType type, Callback<void()> callback = {});
};
struct OperForceSpawnWeapon {  // `posIndex` is the entity id of the spawn point
  using Answer = Callback<void(const Ref<IntGameResponse>& rep, int32_t errCode)>;
  static void DoOperation(int32_t classID, int32_t posIndex, Answer successCallback = {}, Answer failedCallback = {});
};
