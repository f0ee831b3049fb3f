// Small things that depend on the device and on the edition of the app.

#include "account/sdk_utils.h"
#include "core/resouce_utils.h"
#include "device/device_manager.h"
#include "engine/app.h"
#include "startup/channel_manager.h"
#include "startup/version_manager.h"
#include "ui/dialogs/prompts.h"
#include "ui/windows/window_buttons.h"
#include "ui/windows/window_name.h"

// Has the device tell a player who is away when his pool of essences is full.
class NotificationManager : public Component {
 public:
  void Created() override;
  COMPONENT(NotificationManager, Component)

 private:
  void OnApplicationPause(bool paused);
};

// Offers the store's forum or the shop.
class BirdMenuUI : public Component {
 public:
  void Created() override;
  COMPONENT(BirdMenuUI, Component, myTapTapBtn, myShopBtn)

 private:
  Weak<Node> myTapTapBtn, myShopBtn;
};

class QRCodeBtn : public WindowBtn {
 public:
  COMPONENT(QRCodeBtn, WindowBtn)

 private:
  void Click() override;
};

class FeedBackMsg : public Component {
 public:
  void OnFeedBack();
  MESSAGES(OnFeedBack)
  COMPONENT(FeedBackMsg, Component, myGroupNumber)

 private:
  Text myGroupNumber = "100200300";
};

// Writes the versions into the label beside it, once the server list is there.
class LaunchVersion : public Component {
 public:
  void Created() override;
  void EachFrame() override;
  COMPONENT(LaunchVersion, Component)

 private:
  Text LocalVersion;  // of the app as it was installed; VersionManager::Version also counts its updates
};

REGISTER_COMPONENT(NotificationManager)
REGISTER_COMPONENT(BirdMenuUI)
REGISTER_COMPONENT(QRCodeBtn)
REGISTER_COMPONENT(FeedBackMsg)
REGISTER_COMPONENT(LaunchVersion)

void NotificationManager::Created() {
  DeviceManager::Instance().CleanNotification();
  App::OnFocus.Add(this, [this](bool hasFocus) { OnApplicationPause(!hasFocus); });
}

void NotificationManager::OnApplicationPause(bool paused) {
  auto& device = DeviceManager::Instance();
  if (!paused) return device.CleanNotification();
  auto& player = MeManager::MainPlayer();
  if (!player) return;
  float missing = player->CalcEssencesPoolMaxValue() - player->EssencesPool();
  int32_t essencesPerHour = player->CalcEssencesPoolSpeed();
  if (missing <= 0 || essencesPerHour <= 0) return;
  DateTime now = DateTime::Now();
  auto wait = static_cast<int64_t>(missing / essencesPerHour * 3'600'000.0);  // milliseconds
  // The device takes its own local time.
  device.NotificationMessage(LanguageManager::GetText("essences_full"), now.AddMilliseconds(now.LocalOffset() + wait));
}

void BirdMenuUI::Created() {
  myTapTapBtn->SetActive(SDKUtils::IsTapTap());
  myShopBtn->SetActive(!SDKUtils::IsTapTap());
}

void QRCodeBtn::Click() { WindowManager::Instance()->Popup(WindowName::QRCODE_DIALOG); }

void FeedBackMsg::OnFeedBack() { Prompts::Tell("feedback_group", myGroupNumber); }

void LaunchVersion::Created() { LocalVersion = ResouceUtils::LoadAppFile("version.txt"); }

void LaunchVersion::EachFrame() {
  if (!ChannelManager::IsInit()) return;
  node->Get<Label>()->text = Format("Client Version:{0}, Server Version:{1}, local version: {2}",
                                    VersionManager::Version, ChannelManager::CurrentServer().version, LocalVersion);
}
