#pragma once
// The storage of players' images and of recorded matches. Each scene that shows them has a manager, which borrows its
// credentials from the player server. Until it has them uploads fail and there are no images:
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
  bool myInit = false;
  MulAction<> OnInit;
  static MyOSSClient* Client();  // may be none

  // Without a name it makes one. The image is the player's once OperPlayerUploadImage has told of it.
  void UploadImage(std::string textureData, ImageType imageType, Text fileName,
                   Callback<void(const Text& name)> callback, Callback<void()> failedCallback = {});
  // 0 x 0 is its own size. The texture may be none; a download that fails calls nobody.
  void GetImage(const Text& fileName, ImageType imageType, int32_t width, int32_t height,
                Callback<void(const Ref<Texture>&)> callback);
  void GetRecordFile(const Text& fileName, Callback<void(const Text& name, const std::string& bytes)> callback,
                     Callback<void()> onFail = {});
  static Text GetKey(const Text& fileName, int32_t width, int32_t height);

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
  Map<int32_t, Callback<void()>> myWaitingRecords;  // how each download of a match fails
  int32_t myLastRecord = 0;
};

struct OperPlayerGetOSSToken {
  static void DoOperation(Callback<void(const OSSTokenResponse&)> callback,
                          Callback<void(int32_t errCode)> failedCallback);
};
// Errors are shown, and call nobody.
struct OperPlayerUploadImage {
  static void DoOperation(const Text& fileName, ImageType imageType,
                          Callback<void(const PlayerImageResponse&)> callback, bool retryOnce);
};
struct OperPlayerDeleteImage {
  static void DoOperation(const Text& file, Callback<void()> callback = {});
};
