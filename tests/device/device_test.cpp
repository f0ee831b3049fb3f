// The device's services, and the answers they send.

#include <gtest/gtest.h>

#include "device/device_manager.h"
#include "engine/world.h"
#include "startup/client_config_manager.h"
#include "support/core.h"

namespace {

// Hands requests on and leaves the answers to the test.
struct Phone : DeviceManager {
  // Nothing answers by itself: the callback waits in the manager until a test sends the reply
  // through Answer().
  void Login(std::string_view, ResultCallback callback) override { OnLogin = std::move(callback); }
  void ShareURL(std::string_view channel, std::string_view, std::string_view, std::string_view, std::string_view,
                ResultCallback callback) override {
    // Kept because a reply is reported under the channel that was asked for: below, an answer from
    // "other" is heard as QZone.
    myShareChannel = channel;
    OnShare = std::move(callback);
  }
  void RequestPermission(std::string_view, PermissionCallback callback) override { OnPermission = std::move(callback); }
  void OpenAlbum(PickCallback callback) override { OnPick = std::move(callback); }
};

struct Device : testing::Test {
  std::string heard;
  LogLines log;
  void SetUp() override {
    DeviceManager::Replace(std::make_unique<Phone>());
    DeviceManager::Instance().Init({});
  }
  void TearDown() override {
    // The stored callbacks capture this fixture, so the Phone has to go before it does.
    DeviceManager::Replace(nullptr);
    World::ShutDown();
  }
  static void Answer(std::string_view operation, const char* result) {
    // Replies come in as a message to the node named DeviceManager, with their fields joined by
    // ###.
    World::Find("DeviceManager")->Send(operation, Text(result));
  }
  DeviceManager::ResultCallback Hear() {
    return [this](const Text& type, int32_t code, const Text& data) {
      heard += fmt::format("{}/{}/{} ", type, code, data);
    };
  }
};

TEST_F(Device, AnswersAreHeardOnce) {
  auto& device = DeviceManager::Instance();
  device.Login("qq", Hear());
  Answer("LoginCallback", "qq###0###");  // without data it is none
  // A code that isn't a number is refused too, and neither refusal uses up the callback: the next
  // good answer is still heard.
  Answer("LoginCallback", "qq###none###id:token");
  EXPECT_EQ(heard, "");
  Answer("LoginCallback", "qq###0###id:token");
  // The first answer used the callback up, so this repetition reaches nobody.
  Answer("LoginCallback", "qq###0###id:token");
  device.ShareURL("QZone", "", "", "", "", Hear());
  Answer("ShareCallback", "other###1###");
  EXPECT_EQ(heard, "qq/0/id:token QZone/1/ ");
  EXPECT_EQ(log.Errors().size(), 2u);
}

TEST_F(Device, PermissionsAndPictures) {
  auto& device = DeviceManager::Instance();
  device.RequestPermission(DeviceManager::CAMERA, [this](const Text& permission, bool allow, bool reason) {
    heard += fmt::format("{} {} {} ", permission, allow, reason);
  });
  // "maybe" is neither true nor false and is passed over, with the callback still waiting.
  Answer("PermissionCallback", "camera###maybe###True");
  Answer("PermissionCallback", "camera###false###True");
  auto pick = [this](const Text& image) { heard += image.IsAbsent() ? "cancelled " : image + " "; };
  // A picture arrives as Base64; an empty reply means that nothing was picked and becomes an
  // absent Text.
  for (auto* picked : {"aGVsbG8=", ""}) {
    device.OpenAlbum(pick);
    Answer("PickImageCallback", picked);
  }
  EXPECT_EQ(heard, "camera false true hello cancelled ");
}

TEST(Linux, TheDeviceIsKnownAgain) {
  DeviceManagerLinux first, second;
  // Separate managers have to agree, so the id can't be drawn anew for each.
  EXPECT_EQ(first.GetDeviceId(), second.GetDeviceId());
  EXPECT_EQ(first.GetDeviceId()[0], DeviceManager::PC_DEVICE_PREFIX);
  EXPECT_GT(first.GetDeviceId().size(), 8u);
  EXPECT_FALSE(first.GetCpuName().empty());
  EXPECT_EQ(first.GetIP("10.0.0.7"), "10.0.0.7");
}

}  // namespace
