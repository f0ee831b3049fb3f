#pragma once
// The storage of players' images and of recorded matches. Each scene that shows them has a manager, which asks the
// player server for the credentials. Until it has them, uploads fail and images are missing:
//
//   auto& storage = *OSSManager::Instance();
//   storage.myInit ? Load() : storage.OnInit.Add(this, &Widget::Load);

#include "engine/world.h"
#include "sprays/image_cache.h"
#include "sprays/my_oss_client.h"

struct OSSTokenResponse;
struct PlayerImageResponse;

class OSSManager : public SceneInstance<OSSManager> {
 public:
  bool myInit = false;          // The first credentials are there.
  bool myUploadsSpray = false;  // The player's spray is on its way into the storage, so that he can't upload another.
  MulAction<> OnInit;
  static MyOSSClient* Client();  // null before the first credentials, and in a scene without a manager

  // Puts an image into the storage. Without a name it gets one. It belongs to the player only after
  // OperPlayerUploadImage has told the player server of it.
  void UploadImage(std::string textureData, ImageType imageType, Text fileName,
                   Callback<void(const Text& name)> callback, Callback<void()> failedCallback = {});
  // Fetches an image, scaled to `width` x `height` pixels, or in its own size if both are 0. The callback gets null if
  // there are no credentials yet or the file is no image. It doesn't run if the download fails.
  void GetImage(const Text& fileName, ImageType imageType, int32_t width, int32_t height,
                Callback<void(const Ref<Texture>&)> callback);
  // Fetches the recording of a match. `onFail` also runs if the scene ends before it has come.
  void GetRecordFile(const Text& fileName, Callback<void(const Text& name, const std::string& bytes)> callback,
                     Callback<void()> onFail = {});
  static Text GetKey(const Text& fileName, int32_t width, int32_t height);  // the image's key in the cache

  void Created() override;
  void Started() override;
  void EachFrame() override;
  void Destroyed() override;
  COMPONENT(OSSManager, Component)

 private:
  void GetToken();
  void TakeToken(const OSSTokenResponse& token);
  Routine DelayGetToken(int64_t seconds);
  std::optional<MyOSSClient> myClient;
  ImageCache myCache;
  RoutineSlot myTimer;
  Map<int32_t, Callback<void()>> myWaitingRecords;  // by download of a recording: its `onFail`
  int32_t myLastRecord = 0;                         // number of the last such download
};

struct OperPlayerGetOSSToken {
  static void DoOperation(Callback<void(const OSSTokenResponse&)> callback,
                          Callback<void(int32_t errCode)> failedCallback);
};
// Tells the player server of an image that is in the storage. The player then has it, and it waits for its review. On
// an error a dialog tells why, and `callback` isn't called. `retryOnce` sends the request again if the link breaks
// before the reply.
struct OperPlayerUploadImage {
  static void DoOperation(const Text& fileName, ImageType imageType,
                          Callback<void(const PlayerImageResponse&)> callback, bool retryOnce);
};
struct OperPlayerDeleteImage {
  static void DoOperation(const Text& file, Callback<void()> callback = {});
};
