#include "device/device_manager.h"

#include <openssl/evp.h>

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "core/key_value_store.h"
#include "core/log.h"
#include "core/random_utils.h"
#include "core/resouce_utils.h"
#include "core/string_util.h"
#include "core/time_util.h"
#include "core/to_number.h"
#include "device/credential_store.h"
#include "device/system_info.h"
#include "engine/app.h"
#include "engine/draw/bitmap.h"
#include "engine/draw/screen.h"
#include "engine/files.h"
#include "engine/register_component.h"
#include "engine/world.h"
#include "net/net_hooks.h"
#include "startup/client_config_manager.h"
#include "ui/dialogs/prompts.h"

REGISTER_COMPONENT(DeviceManagerCallback)

static const bool sStarts = App::OnStart(App::Services, [] {
  ClientConfigManager::InitDevice = [](const AppIdConfig& appIds) { DeviceManager::Instance().Init(appIds); };
  NetHooks::DeviceId = [] { return DeviceManager::Instance().GetDeviceId(); };
});

static std::unique_ptr<DeviceManager> sReplaced;

Text DeviceManager::GetIP(const Text&) { return {}; }
Text DeviceManager::ReadAllText(std::string_view) { return {}; }
Text DeviceManager::GetKeychain(std::string_view) { return {}; }
void DeviceManager::FireOnLogin(const Text& type, int32_t code, const Text& data) { Take(OnLogin)(type, code, data); }
void DeviceManager::FireOnLogout(const Text& type, int32_t code, const Text& data) { Take(OnLogout)(type, code, data); }
void DeviceManager::FireOnShare(const Text& channel, int32_t code, const Text& data) {
  Take(OnShare)(channel, code, data);
}
void DeviceManager::FireOnPay(const Text& type, int32_t code, const Text& order) { Take(OnPay)(type, code, order); }
void DeviceManager::FireOnPermission(const Text& permission, bool allow, bool reason) {
  Take(OnPermission)(permission, allow, reason);
}
void DeviceManager::FireOnPick(const Text& image) { Take(OnPick)(image); }

DeviceManager& DeviceManager::Instance() {
  static DeviceManagerLinux device;
  return sReplaced ? *sReplaced : device;
}

void DeviceManager::Replace(std::unique_ptr<DeviceManager> device) { sReplaced = std::move(device); }

void DeviceManager::Init(const AppIdConfig& appIds) {
  Text model = SystemInfo::Model();
  // These have a notch in the screen.
  IsIphoneX = model == "iPhone10,3" || model == "iPhone10,6";
  IsWideScreen = Screen::Aspect() > 1.8f;  // wider than 16 : 9
  // The device's own services send their answers to the node of this name.
  if (!World::Find("DeviceManager")) {
    auto* receiver = new Node("DeviceManager");
    receiver->Add<DeviceManagerCallback>();
    receiver->SurviveSceneLoads();
  }
  InitByPlatform(appIds);
}

// The user's language, as "de_DE". The system also names the encoding, as in "de_DE.UTF-8", which is cut off.
Text DeviceManager::GetLanguage() {
  for (auto* name : {"LC_ALL", "LC_MESSAGES", "LANG"})
    if (const char* language = std::getenv(name); language && *language)
      return Text(std::string_view(language).substr(0, std::string_view(language).find('.')));
  return "en_US";
}

// ---- Linux

void DeviceManagerLinux::RequestPermission(std::string_view permission, PermissionCallback callback) {
  callback(Text(permission), /*allow=*/true, /*shouldShowReason=*/false);
}
void DeviceManagerLinux::OpenAlbum(PickCallback callback) { callback(Files::Read(AlbumFile())); }
Text DeviceManagerLinux::AlbumFile() { return Files::DataFolder() + "/photo.png"; }
DeviceManager::Location DeviceManagerLinux::LastLocation() {
  return {Location::Running, KeyValueStore::GetFloat("latitude", 31.23f), KeyValueStore::GetFloat("longitude", 121.47f),
          TimeUtil::GetTime()};
}
List<DeviceManager::CameraInfo> DeviceManagerLinux::Cameras() { return {CameraInfo{AlbumFile()}}; }
// A picture file takes the place of the camera, which is named by its path. Each time that the file is written, it is a
// new frame.
DeviceManager::FrameSource DeviceManagerLinux::OpenCamera(const Text& path, int, int, int) {
  return [path](Bitmap& frame) -> std::optional<FrameOrientation> {
    // When the file was written that was taken last. A camera that is opened again doesn't take the same picture twice.
    static auto seen = std::filesystem::file_time_type::min();
    std::error_code missing;
    auto written = std::filesystem::last_write_time(path.c_str(), missing);
    if (missing || written == seen) return {};  // no new picture
    try {
      frame = Bitmap::Decode(Files::Read(path));
      seen = written;
      return FrameOrientation{};
    } catch (const std::exception&) {  // The file may be half written.
      return {};
    }
  };
}
void DeviceManagerLinux::Login(std::string_view type, ResultCallback callback) { Refuse(type, callback); }
void DeviceManagerLinux::Bind(std::string_view type, ResultCallback callback) { Refuse(type, callback); }
void DeviceManagerLinux::Pay(std::string_view type, std::string_view, ResultCallback callback) {
  Refuse(type, callback);
}
void DeviceManagerLinux::ShareURL(std::string_view channel, std::string_view /*title*/,
                                  std::string_view /*description*/, std::string_view url, std::string_view /*userData*/,
                                  ResultCallback callback) {
  Prompts::Tell("share_link", url);
  Refuse(channel, callback);
}
// No other app can be asked to share the picture. It is saved, and the player reads where.
void DeviceManagerLinux::ShareImage(std::string_view channel, std::string_view image, std::string_view /*thumbnail*/,
                                    std::string_view userData, ResultCallback callback) {
  std::string path = fmt::format("{}/shared_{}.{}", Files::DataFolder(), DateTime::Now().TotalMilliseconds(),
                                 image.starts_with("\x89PNG") ? "png" : "jpg");
  bool saved = !image.empty() && Files::Write(path, image);
  MessageDialog::Popup(saved ? LanguageManager::GetText("share_saved", path)
                             : LanguageManager::GetText("SaveFileFailed"));
  callback(Text(channel), saved ? DeviceErrorCode::NONE : DeviceErrorCode::ERROR, Text(userData));
}
void DeviceManagerLinux::Refuse(std::string_view type, const ResultCallback& callback) {
  callback(Text(type), DeviceErrorCode::LOGINTYPE_NO_SUPPORT, Empty);
}

Text DeviceManagerLinux::GetDeviceId() {
  if (!myDeviceId.empty()) return myDeviceId;
  Text identity = SystemInfo::Identity();
  if (identity.empty()) identity = KeyValueStore::GetText("identity");
  if (identity.empty()) {
    // Nothing tells this device from others, so it makes an id up and keeps it.
    identity = std::to_string(DateTime::Now().ticks) + std::to_string(RandomUtils::Range(0, 1000));
    KeyValueStore::SetText("identity", identity);
    KeyValueStore::Save();
  }
  myDeviceId = PC_DEVICE_PREFIX + identity;
  return myDeviceId;
}

Text DeviceManagerLinux::GetCpuName() { return SystemInfo::Processor(); }
Text DeviceManagerLinux::ReadAllText(std::string_view path) { return ResouceUtils::LoadAppFile(path); }
Text DeviceManagerLinux::GetKeychain(std::string_view key) { return CredentialStore::Get(key); }
void DeviceManagerLinux::SaveKeychain(std::string_view key, std::string_view value) {
  if (value.empty())
    CredentialStore::Delete(key);
  else
    CredentialStore::Set(key, value);
}

// ---- answers of services

// An answer that can't be read is dropped. Whoever waits for it goes on waiting, for the next answer of that kind.

namespace {

// The parts of type###code###data. Empty ones are left out.
List<Text> SplitResult(const Text& result) {
  auto parts = StringUtil::ExplodeString(result, "###");
  parts.erase(std::remove(parts.begin(), parts.end(), Text()), parts.end());
  return parts;
}

std::optional<bool> Flag(Text text) {
  for (char& c : text) c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
  if (text == "true") return true;
  if (text == "false") return false;
  return std::nullopt;
}

using Fire = std::function<void(DeviceManager&, const Text& type, int32_t code, const Text& data)>;

// Reads an answer, and hands its parts to `fire`. The data isn't logged, as it may be secret, such as that of a login.
void Handle(const Text& result, size_t minParts, size_t maxParts, const Fire& fire) {
  auto parts = SplitResult(result);
  auto code = parts.size() > 1 ? ToNumber<int32_t>(parts[1]) : std::nullopt;
  if (parts.size() < minParts || parts.size() > maxParts || !code)
    return LogUtils::Error("a device result can't be read: {} parts", parts.size());
  if (*code == DeviceErrorCode::CANCEL)
    LogUtils::Info("device: {} was cancelled", parts[0]);
  else if (*code != DeviceErrorCode::NONE)
    LogUtils::Error("device: {} failed with {}", parts[0], *code);
  fire(DeviceManager::Instance(), parts[0], *code, parts.size() > 2 ? parts[2] : Text(Empty));
}

}  // namespace

void DeviceManagerCallback::LoginCallback(const Text& result) { Handle(result, 3, 3, &DeviceManager::FireOnLogin); }
void DeviceManagerCallback::LogoutCallback(const Text& result) { Handle(result, 3, 3, &DeviceManager::FireOnLogout); }
void DeviceManagerCallback::PayCallback(const Text& result) { Handle(result, 3, 3, &DeviceManager::FireOnPay); }
// The client knows the channel from its own request, whatever the answer calls it. The data may be missing, and if it
// has a ### itself, what follows there is left out.
void DeviceManagerCallback::ShareCallback(const Text& result) {
  Handle(result, /*minParts=*/2, /*maxParts=*/SIZE_MAX, [](DeviceManager& device, auto&, int32_t code, auto& data) {
    device.FireOnShare(Text(device.ShareChannelInUse()), code, data);
  });
}

void DeviceManagerCallback::PermissionCallback(const Text& result) {
  auto parts = SplitResult(result);
  auto allow = parts.size() == 3 ? Flag(parts[1]) : std::nullopt, reason = allow ? Flag(parts[2]) : std::nullopt;
  if (!reason) return LogUtils::Error("a permission result can't be read: {}", result);
  DeviceManager::Instance().FireOnPermission(parts[0], *allow, *reason);
}

void DeviceManagerCallback::PickImageCallback(const Text& result) {
  if (result.empty()) return DeviceManager::Instance().FireOnPick(Absent);
  std::string image(result.size() / 4 * 3, '\0');
  int size = EVP_DecodeBlock(reinterpret_cast<unsigned char*>(image.data()),
                             reinterpret_cast<const unsigned char*>(result.data()), static_cast<int>(result.size()));
  if (size < 0) return LogUtils::Error("a picked image can't be read");
  // Each '=' at the end stands for a byte that isn't there.
  if (result.ends_with('=')) --size;
  if (result.ends_with("==")) --size;
  image.resize(static_cast<size_t>(size));
  DeviceManager::Instance().FireOnPick(image);
}
