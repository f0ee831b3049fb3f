#pragma once
// Hands texts and pictures to the device's social apps, in which the player shares them. When the app answers that he
// has, the player server is told, and he may get a reward.

#include "device/device_manager.h"
#include "engine/world.h"

class Texture;
enum class ShareType : int32_t;
enum class GiftType : int32_t;

class ShareManager : public MonoSingleton<ShareManager> {
 public:
  // Heroes and skins whose shared picture has the second layout, and those whose picture has the third one. All others
  // have the first.
  static inline List<int32_t> ShareSkins = {137, 156, 167, 9075, 9025, 9035, 9085, 9094};
  static inline List<int32_t> ShareSkins2 = {178, 9110, 168};
  static Ref<Texture> GetQRCode(ShareType shareType);  // null for a type whose pictures have no code

  static constexpr const char* kNoDetail = "0";  // `data` for a picture of which the type tells everything

  // `channel` is the app and the place in it: see ShareChannel.
  void ShareGame(const Text& channel);  // one of the game's posters
  void ShareURL(const Text& channel);   // the address where the game can be had
  // Shares an encoded picture, with a small one for the app's preview. `data` tells what it shows, such as a hero's id.
  // `callback` gets the app's answer.
  void ShareImage(const Text& channel, std::string_view image, std::string_view thumbData, ShareType shareType,
                  const Text& data, DeviceManager::ResultCallback callback = {});
  void Created() override;
  COMPONENT(ShareManager, Component)

 private:
  void ShareHandler(const Text& channel, int32_t errCode, const Text& data);
  // Reports the share, and fetches the rewards that a player gets once.
  void ShareSuccessHandler(const Text& shareChannel, ShareType shareType, const Text& data);
  // Tells the events that reward sharing.
  void ShareSuccessHandler_Cel(const Text& shareChannel, ShareType shareType, const Text& data);
  void PlayerUpdateHandler();
};

// ---- requests. An error isn't shown, and the callback isn't called then.

// Tells the player server that the player has shared something.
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
