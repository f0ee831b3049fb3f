#pragma once
// The one road to the social apps. What was shared comes back in the device's answer, and is then reported and
// rewarded.

#include "device/device_manager.h"
#include "engine/world.h"

class Texture;
enum class ShareType : int32_t;
enum class GiftType : int32_t;

class ShareManager : public MonoSingleton<ShareManager> {
 public:
  // Heroes and skins whose picture has the second layout, and the third.
  static inline List<int32_t> ShareSkins = {137, 156, 167, 9075, 9025, 9035, 9085, 9094};
  static inline List<int32_t> ShareSkins2 = {178, 9110, 168};
  static Ref<Texture> GetQRCode(ShareType shareType);  // may be none

  void ShareGame(const Text& channel);
  void ShareURL(const Text& channel);
  void ShareImage(const Text& channel, std::string_view image, std::string_view thumbData, ShareType shareType,
                  const Text& data, DeviceManager::ResultCallback callback = {});
  void Created() override;
  COMPONENT(ShareManager, Component)

 private:
  void ShareHandler(const Text& type, int32_t errCode, const Text& data);
  void ShareSuccessHandler(const Text& shareChannel, ShareType shareType, const Text& data);
  void ShareSuccessHandler_Cel(const Text& shareChannel, ShareType shareType, const Text& data);
  void PlayerUpdateHandler();
};

// ---- refusals of these are silent

struct OperPlayerDCOperateShare {
  static void DoOperation(ShareType operate, const Text& shareChannel, const Text& shareData,
                          Callback<void()> callback = {});
};
struct OperPlayerGetShareGameReward {
  static void DoOperation(Callback<void()> callback, bool retryOnce);
};
struct OperPlayerGetShareReward {
  static void DoOperation(GiftType giftType, const Text& key, Callback<void()> callback, bool retryOnce);
};
