#pragma once
// The staff's own link, with its own login, and the requests that go over it. It lives from the opening of the login
// window until the menu closes.

#include "core/callback.h"
#include "engine/world.h"
#include "gm/records.h"
#include "net/game_net_utils.h"
#include "net/tav_network.h"

class MyGMTavNetwork : public SceneInstance<MyGMTavNetwork> {
 public:
  static inline Text GMName, GMPassword;  // GMPassword is only the digest of the password.
  TavNetwork GMNetwork;
  MulAction<> OnConnect, OnConnected, OnConnectError;

  void Setup() { GMNetwork.Init({}); }
  void Connect(const std::string& ip, int port);
  void Disconnect() { GMNetwork.Close(); }
  void Created() override { SetInstance(); }
  void EachFrame() override { GMNetwork.Update(); }
  void Destroyed() override { Disconnect(); }
  COMPONENT(MyGMTavNetwork, Component)
};

struct GMNetUtils {
  static constexpr const char* kVersion = "1.0.0";
  static const Route GMRPC;  // Its requests derive from GMRequestData. Each gets its signature here.
};

// Signs the staff's requests. A signature is valid for one day. The secret words in it are settings of the app.
struct AuthenticateUtils {
  static Text CalcRequestSign(const Text& user, const Text& password, int32_t msgType, const Text& version);
  static Text CalcRequestSign2(const Text& user, int32_t msgType, const Text& version);
  static Text Digest(const Text& password);
};

namespace GMTool {

using Images = List<Ref<ImageInfo>>;

struct OperAuth {
  static void DoOperation(Callback<void(const Ref<BoolResponse>& rep, int32_t errCode)> callback);
};

struct OperQueryImages {
  static void DoOperation(ImageState state, ImageType imageType, int64_t startTime, int64_t endTime, int32_t playerId,
                          Callback<void(const Ref<GMImageGetResponse>& rep, int32_t errCode)> callback);
};
// Lets a picture pass the review, or blocks it. `isForWall` also puts it on the wall of sprays, as if it had been made
// at `time`; -1 leaves its own time.
struct OperImageReview {
  static void DoOperation(const Text& fileName, ImageState state, int32_t playerId, float scoreFactor, int64_t time,
                          bool isForWall, Callback<void(int32_t errCode)> callback = {});
};

// ---- the wall of sprays; errors are shown, and call nobody

struct OperQueryInTopSpray {
  static void DoOperation(Callback<void(const Images&)> callback);
};
struct OperQueryTopSpray {
  static void DoOperation(int32_t index, int32_t count, Callback<void(const Images&)> callback);
};
struct OperQueryOutTopSpray {
  static void DoOperation(int32_t index, int32_t count, Callback<void(const Images&)> callback);
};
struct OperSprayWallDelete {
  static void DoOperation(const Text& sprayId, Callback<void()> callback = {});
};
struct OperSprayWallResort {
  static void DoOperation(Callback<void()> callback = {});
};

}  // namespace GMTool

struct OperGMChangeSwitch {
  static void DoOperation(const Map<Text, bool>& data, Callback<void()> callback = {});
};
