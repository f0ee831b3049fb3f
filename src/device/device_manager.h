#pragma once
// What only the device can do: who it is, permissions, its album, other apps. Its answers come later, by
// callbacks that are called once:
//
//   DeviceManager::Instance().RequestPermission(DeviceManager::CAMERA, [=](auto&, bool allow, bool) { ... });

#include <memory>
#include <optional>

#include "core/callback.h"
#include "core/containers.h"
#include "core/describe.h"
#include "engine/component.h"

class Bitmap;
struct AppIdConfig;

CONSTANTS(DeviceErrorCode, NONE = 0, CANCEL = 1, LOGINTYPE_NO_SUPPORT = 2, PERMISSION_SHOW_REASON = 3,
          PERMISSION_DENY = 4, ERROR = 99)

struct ShareChannel {
  static constexpr std::string_view QZONE = "QZone", QQFRIEND = "QQFriend", WX_SESSSION = "WXSession",
                                    WX_TIMELINE = "WXTimeLine";
};

// The base is a device that can do nothing; its callbacks are never called.
class DeviceManager {
 public:
  static constexpr std::string_view RECORD_AUDIO = "android.permission.RECORD_AUDIO",
                                    READ_EXTERNAL = "android.permission.READ_EXTERNAL_STORAGE",
                                    WRITE_EXTERNAL = "android.permission.WRITE_EXTERNAL_STORAGE",
                                    ACCESS_LOCATION = "android.permission.ACCESS_FINE_LOCATION",
                                    READ_PHONE_STATE = "android.permission.READ_PHONE_STATE",
                                    CAMERA = "android.permission.CAMERA";
  // The first character of a device id tells what kind of device made it.
  static constexpr char ANDROID_DEVICE_PREFIX = '0', IOS_DEVICE_PREFIX = '1', PC_DEVICE_PREFIX = '2';

  static DeviceManager& Instance();
  static void Replace(std::unique_ptr<DeviceManager> device);  // by a scripted one, or none for the real one
  virtual ~DeviceManager() = default;

  static inline bool IsIphoneX = false, IsWideScreen = false;
  void Init(const AppIdConfig& appIds);
  virtual void InitByPlatform(const AppIdConfig&) {}

  // The login type, pay type or share channel; a DeviceErrorCode; what came of it.
  using ResultCallback = Callback<void(const Text& type, int32_t code, const Text& data)>;
  using PermissionCallback = Callback<void(const Text& permission, bool allow, bool shouldShowReason)>;
  using PickCallback = Callback<void(const Text& image)>;  // its bytes; absent when the player cancelled

  // ---- the device
  virtual Text GetDeviceId() { return {}; }
  virtual Text GetCpuName() { return {}; }
  virtual Text GetLanguage();
  virtual Text GetIP(const Text&);             // where to connect to for a server's address
  virtual Text ReadAllText(std::string_view);  // a file of the app
  virtual Text GetKeychain(std::string_view);
  virtual void SaveKeychain(std::string_view, std::string_view) {}

  // ---- the player's leave, and what he chooses
  virtual void RequestPermission(std::string_view, PermissionCallback) {}
  virtual void OpenPackageSetting() {}
  virtual void OpenAlbum(PickCallback) {}
  virtual Text AlbumFile() { return {}; }  // where the player puts his picture on a device without an album
  virtual void NotificationMessage(std::string_view, DateTime) {}
  virtual void CleanNotification() {}
  virtual void Vibrate() {}

  // ---- where it is
  struct Location {
    enum State { Disabled, Initializing, Failed, Running } state = Disabled;
    float latitude = 0, longitude = 0;
    int64_t time = 0;  // ms since 1970
  };
  virtual Location StartLocation() { return LastLocation(); }
  virtual Location LastLocation() { return {}; }
  virtual void StopLocation() {}

  // ---- its cameras
  struct CameraInfo {
    Text name;
    bool facesUser = false;
  };
  struct FrameOrientation {  // how the camera says that its picture lies
    float rotationAngle = 0;
    bool verticallyMirrored = false;
  };
  // Takes the camera's newest picture. None if there is no other one since the last call.
  using FrameSource = std::function<std::optional<FrameOrientation>(Bitmap& frame)>;
  virtual List<CameraInfo> Cameras() { return {}; }
  // The camera runs while the result is kept.
  virtual FrameSource OpenCamera(const Text& /*name*/, int /*width*/, int /*height*/, int /*framesASecond*/) {
    return {};
  }
  enum class Orientation { Other, LandscapeLeft, LandscapeRight };
  virtual Orientation GetOrientation() { return Orientation::LandscapeLeft; }

  // ---- other apps
  virtual bool WXAppInstalled() { return true; }
  virtual bool QQAppInstalled() { return true; }
  virtual bool IsTapTapInstalled() { return false; }
  virtual void Login(std::string_view, ResultCallback) {}
  virtual void Bind(std::string_view, ResultCallback) {}
  virtual void Pay(std::string_view, std::string_view, ResultCallback) {}
  // `userData` comes back with the result, by which the caller knows again what was shared.
  virtual void ShareURL(std::string_view /*channel*/, std::string_view /*title*/, std::string_view /*description*/,
                        std::string_view /*url*/, std::string_view /*userData*/, ResultCallback) {}
  virtual void ShareImage(std::string_view /*channel*/, std::string_view /*image*/, std::string_view /*thumbnail*/,
                          std::string_view /*userData*/, ResultCallback) {}
  virtual void OpenMarketReview(std::string_view, std::string_view) {}
  virtual void AskReview() {}

  // Each calls its handler, if one waits, and forgets it.
  void FireOnLogin(const Text& type, int32_t code, const Text& data);
  void FireOnLogout(const Text& type, int32_t code, const Text& data);
  void FireOnShare(const Text& channel, int32_t code, const Text& data);
  void FireOnPay(const Text& type, int32_t code, const Text& order);
  void FireOnPermission(const Text& permission, bool allow, bool reason);
  void FireOnPick(const Text& image);
  const Text& ShareChannelInUse() const { return myShareChannel; }

 protected:
  ResultCallback OnLogin, OnLogout, OnShare, OnPay;
  PermissionCallback OnPermission;
  PickCallback OnPick;
  Text myShareChannel;

 private:
  template <class F>
  static F Take(F& handler) {
    return std::exchange(handler, {});
  }
};

// A computer with Linux. It asks for no permissions and knows none of the other apps: what is shared is saved, and
// its album and its camera are one picture file.
class DeviceManagerLinux : public DeviceManager {
 public:
  Text GetDeviceId() override;
  Text GetCpuName() override;
  Text GetIP(const Text& ip) override { return ip; }
  Text ReadAllText(std::string_view path) override;
  Text GetKeychain(std::string_view key) override;
  void SaveKeychain(std::string_view key, std::string_view value) override;
  void RequestPermission(std::string_view permission, PermissionCallback callback) override;
  void OpenAlbum(PickCallback callback) override;
  Text AlbumFile() override;
  Location LastLocation() override;  // from the settings "latitude" and "longitude"
  List<CameraInfo> Cameras() override;
  FrameSource OpenCamera(const Text& name, int, int, int) override;
  bool WXAppInstalled() override { return false; }
  bool QQAppInstalled() override { return false; }
  void Login(std::string_view type, ResultCallback callback) override;
  void Bind(std::string_view type, ResultCallback callback) override;
  void Pay(std::string_view type, std::string_view, ResultCallback callback) override;
  void ShareURL(std::string_view channel, std::string_view, std::string_view, std::string_view, std::string_view,
                ResultCallback callback) override;
  void ShareImage(std::string_view channel, std::string_view image, std::string_view, std::string_view userData,
                  ResultCallback callback) override;

 private:
  static void Refuse(std::string_view type, const ResultCallback& callback);
  Text myDeviceId;
};

// Hears the answers of the device's own services, each sent to the node "DeviceManager" as one text:
// type###code###data.
class DeviceManagerCallback : public Component {
 public:
  void LoginCallback(const Text& result);
  void LogoutCallback(const Text& result);
  void PayCallback(const Text& result);
  void ShareCallback(const Text& result);
  void PermissionCallback(const Text& result);
  void PickImageCallback(const Text& result);  // the image in Base64; nothing when the player cancelled
  MESSAGES(LoginCallback, LogoutCallback, PayCallback, ShareCallback, PermissionCallback, PickImageCallback)
  COMPONENT(DeviceManagerCallback, Component)
};
