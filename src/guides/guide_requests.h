#pragma once
// What the script of the training match asks of the game server. What comes of it arrives by the ordinary pushes of a
// match.

#include "core/callback.h"
#include "guides/guide_progress.h"

struct DriveAiRequest;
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

// ---- for a step of the script. An id of -1 stands for an object that isn't there.

struct OperGuideSpawnEntity {
  static void DoOperation(int32_t sourceId, int32_t entityClassId, const Vector3& pos, const Quaternion& rot, bool drop,
                          bool arm, Callback<void()> callback = {});
};
struct OperGuideDestroyEntity {
  static void DoOperation(int32_t entityId, bool immediate, Callback<void()> callback = {});
};
struct OperGuideDriveAi {
  static void DoOperation(const Ref<DriveAiRequest>& order, Callback<void()> callback = {});
};
