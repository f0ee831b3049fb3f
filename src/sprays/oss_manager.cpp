/*
 * Moves pictures and battle records between the game and an object storage, and tells the game
 * server which pictures a player owns. Credentials come first: until the first reply with a token
 * there is no client, and each transfer is refused at once. From then on a timer renews them, and
 * the frame update hands out the results of transfers. Downloaded pictures go through the cache,
 * records don't. An upload only stores the object; a separate request then makes it one of the
 * player's images.
 */
#include "sprays/oss_manager.h"

#include "account/me.h"
#include "account/player.h"
#include "account/records.h"
#include "battle/control/me_manager.h"
#include "core/language_manager.h"
#include "core/time_manager.h"
#include "core/to_number.h"
#include "engine/register_component.h"
#include "net/game_net_utils.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "startup/channel_manager.h"
#include "ui/dialogs/message_dialog.h"

REGISTER_COMPONENT(OSSManager)

MyOSSClient* OSSManager::Client() { return Instance() && Instance()->myClient ? &*Instance()->myClient : nullptr; }

// The cache is set up before any transfer can begin, as the client is only made after a token has
// arrived.
void OSSManager::Created() {
  SetInstance();
  myCache.Init();
}

// Without a main player the request waits for the player's update.
void OSSManager::Started() {
  if (MeManager::MainPlayer()) return GetToken();
  MeManager::Instance()->OnPlayerUpdate.Add(this, &OSSManager::GetToken);
}

void OSSManager::EachFrame() {
  if (myClient) myClient->Update();
}

// Dispose drops the transfers without running their callbacks, so the waiting records are told of
// the failure here. The map is emptied before the loop, so an onFail that changes it can't disturb
// the iteration. Those who wait for images or uploads hear nothing.
void OSSManager::Destroyed() {
  if (myClient) myClient->Dispose();
  for (auto& [number, onFail] : std::exchange(myWaitingRecords, {})) onFail();
}

// ---- credentials

// The milliseconds of a time like "2031-02-03T04:05:06+08:00". A time without a zone is one of the device's zone.
static int64_t UtcOf(std::string_view time) {
  constexpr size_t kDateLength = 10;  // The date itself has "-", too.
  size_t zone = time.find_first_of("Z+-", kDateLength);
  DateTime written = DateTime::Parse(time.substr(0, zone));
  if (zone == time.npos) return written.TotalMilliseconds() - written.LocalOffset();
  if (time[zone] == 'Z') return written.TotalMilliseconds();

  // Hours, and after them perhaps minutes: "+08", "+0530" or "+05:30".
  auto twoDigitsAt = [&](size_t index) {
    return ToNumber<int>(time.substr(std::min(index, time.size()), 2)).value_or(0);
  };
  // "+08" ends at zone + 3. Its last two characters are the hours again, and would otherwise count
  // as 8 minutes.
  bool hasMinutes = time.size() > zone + 3;
  int64_t minutes = twoDigitsAt(zone + 1) * 60 + (hasMinutes ? twoDigitsAt(time.size() - 2) : 0);
  // A zone ahead of UTC shows a later clock, so its offset is subtracted: 04:05:06+08:00 gives 480
  // minutes, and thus 20:05:06 of the day before.
  return written.TotalMilliseconds() - (time[zone] == '-' ? -minutes : minutes) * 60'000;
}

// Can be called by the player's update while a wait is still running. Stopping the timer first
// keeps that old wait from asking once more.
void OSSManager::GetToken() {
  constexpr int64_t kRetrySeconds = 5;
  myTimer.Stop();
  OperPlayerGetOSSToken::DoOperation({this, &OSSManager::TakeToken},
                                     {this, [this](int32_t) { Run(myTimer, DelayGetToken(kRetrySeconds)); }});
}

// Only the first token decides on the address and the bucket. Later ones just replace the
// credentials, so transfers under way stay in the client's list. OnInit runs once, when Client()
// already returns something.
void OSSManager::TakeToken(const OSSTokenResponse& token) {
  if (myClient) {
    myClient->SwitchCredentials(token.AccessKeyId, token.AccessSecretKey, token.SecretToken);
  } else {
    myClient.emplace(ChannelManager::CurrentServer().uploadURL, token.Bucket, token.AccessKeyId, token.AccessSecretKey,
                     token.SecretToken);
  }
  if (!myInit) {
    myInit = true;
    OnInit();
  }

  // New credentials are asked for when these end.
  int64_t seconds = 0;  // stays 0 if the end can't be read
  Guard([&] { seconds = (UtcOf(token.Expiration) - TimeManager::GetTime()) / 1000; });
  Run(myTimer, DelayGetToken(seconds));
}

Routine OSSManager::DelayGetToken(int64_t seconds) {
  constexpr int64_t kWaitWithoutEnd = 30;  // if the credentials have ended already, or their end can't be read
  // Less than a full second was rounded down to 0 by the caller, and so waits 30 seconds too.
  co_await RealSeconds(seconds <= 0 ? kWaitWithoutEnd : seconds);
  GetToken();
}

// ---- objects

// Such as "remote_3_1v6v2_100234_1_240305140709.png" for version 1.6.2, so that the only dot is that of ".png". Nobody
// takes the name apart again. Only "remote" is looked for: it tells that the picture lies in the storage.
static Text NewName(ImageType imageType) {
  auto& server = ChannelManager::CurrentServer();
  Text version = server.version;
  std::ranges::replace(version, '.', 'v');
  DateTime now = DateTime::Now();
  return Format("remote_{0}_{1}_{2}_{3}_{4}.png", server.id, version, Me().Id, static_cast<int32_t>(imageType),
                now.AddMilliseconds(now.LocalOffset()).ToString("yyMMddHHmmss"));
}

static void LogError(const std::string& error) {
  if (!error.empty()) LogUtils::Error("RemoteImageManager Download Failed:{}", error);
}

// The callback gets the name because it may have been made here. The failure callback can run
// before this returns, if there is no client or the transfer can't begin.
void OSSManager::UploadImage(std::string textureData, ImageType imageType, Text fileName,
                             Callback<void(const Text&)> callback, Callback<void()> failedCallback) {
  if (!myClient) return failedCallback();
  if (fileName.empty()) fileName = NewName(imageType);
  LogUtils::Debug("RemoteImageManager Start UploadImage {}...", fileName);
  myClient->PutObjectAsync(fileName, std::move(textureData), [=](const std::string& error, const std::string&) {
    LogUtils::Debug("RemoteImaeManager Upload Response:{}", error);
    if (error.empty())
      callback(fileName);
    else
      failedCallback();
  });
}

// Each size is kept as an image of its own: "a.png" at 64 by 64 becomes "a.png_64_64", and 0 by 0
// means the original under its plain name.
Text OSSManager::GetKey(const Text& fileName, int32_t width, int32_t height) {
  return width == 0 && height == 0 ? fileName : Text(Format("{0}_{1}_{2}", fileName, width, height));
}

void OSSManager::GetImage(const Text& fileName, ImageType imageType, int32_t width, int32_t height,
                          Callback<void(const Ref<Texture>&)> callback) {
  if (!myClient) return callback(nullptr);
  Text key = GetKey(fileName, width, height);
  if (auto texture = myCache.GetImage(key, imageType)) return callback(texture);
  std::string process;
  // Both sides are needed for resizing. With only one of them the original is loaded, though its
  // key still has the sizes.
  if (width >= 1 && height >= 1) process = Format("image/resize,m_fixed,w_{0},h_{1}", width, height);
  myClient->GetObjectAsync(fileName, process, [=, this](const std::string& error, const std::string& bytes) {
    LogError(error);
    if (!error.empty()) return;  // The callback doesn't run after an error.
    myCache.SetImage(key, bytes, imageType);
    // Null if the bytes were no image, since SetImage then keeps nothing.
    callback(myCache.GetImage(key, imageType));
  });
}

void OSSManager::GetRecordFile(const Text& fileName, Callback<void(const Text&, const std::string&)> callback,
                               Callback<void()> onFail) {
  if (!myClient) return onFail();
  int32_t number = ++myLastRecord;
  // Entered before the transfer starts, because a transfer that can't begin runs its callback
  // within GetObjectAsync. Its erase would then come too early, and Destroyed would call onFail a
  // second time. The number, unlike the file's name, also tells two requests for the same file
  // apart.
  myWaitingRecords[number] = onFail;  // Destroyed calls it if the scene ends before the reply.
  myClient->GetObjectAsync(fileName, /*process=*/{}, [=, this](const std::string& error, const std::string& bytes) {
    myWaitingRecords.erase(number);
    LogError(error);
    if (error.empty())
      callback(fileName, bytes);
    else
      onFail();
  });
}

// ---- requests

void OperPlayerGetOSSToken::DoOperation(Callback<void(const OSSTokenResponse&)> callback,
                                        Callback<void(int32_t)> failedCallback) {
  // PlayerRPC takes the failure callback before the one for success, the reverse of the order
  // here.
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_OSS_TOKEN, {}, failedCallback, callback);
}

void OperPlayerUploadImage::DoOperation(const Text& fileName, ImageType imageType,
                                        Callback<void(const PlayerImageResponse&)> callback, bool retryOnce) {
  auto req = New<PlayerUploadImageRequest>();
  req->FileName = fileName;
  req->ImageType = imageType;
  // A player whose sprays were blocked can't upload for some time. The reply tells how long, in ms.
  auto refused = [](const Ref<LongResponse>& barredMs, int32_t errCode) {
    if (errCode != ErrCode::PLAYER_BLOCK_UPLOAD_SPRAY || !barredMs) return ShowError(errCode);
    // Whole seconds are turned into hours with a fraction: 5,400,000 ms are 5400 s, shown as 1.5.
    Text hours = Format("{0}", static_cast<float>(barredMs->Val / 1000) / 3600);
    MessageDialog::Popup(LanguageManager::GetErrTextParam(errCode, {hours}));
  };
  // The image is added to the player's own list first, so the callback already finds it there.
  auto registered = [=](const PlayerImageResponse& rep) {
    Me().AddImage(rep.ImageInfo);
    callback(rep);
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_UPLOAD_IMAGE, req, refused, registered, retryOnce);
}

// The local list changes only after the server has agreed. On an error nothing is shown, and the
// callback doesn't run.
void OperPlayerDeleteImage::DoOperation(const Text& file, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_DELETE_IMAGE, file, IgnoreError, [=] {
    Me().RemoveImage(file);
    callback();
  });
}
