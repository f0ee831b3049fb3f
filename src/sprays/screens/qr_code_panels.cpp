// Showing the player's and his team's QR code, and reading those of others.

#include "device/cpu_level_manager.h"
#include "device/permissions.h"
#include "engine/app.h"
#include "engine/draw/screen.h"
#include "engine/register_component.h"
#include "engine/worker.h"
#include "social/screens/player_card.h"
#include "sprays/qr_code_utils.h"
#include "sprays/screens/share_panels.h"
#include "sprays/share_manager.h"
#include "teams/screens/invitations.h"
#include "teams/team.h"
#include "teams/team_manager.h"
#include "teams/team_requests.h"
#include "ui/dialogs/prompts.h"
#include "ui/parts.h"

// Shows the player's own code, and can hand it to another app as a picture. The classes below show other codes.
class QRCodeIcon : public Component {
 public:
  void Created() override;
  void Enabled() override;
  COMPONENT(QRCodeIcon, Component, myQRCode, Optional, myIdText, mySaveBtn)

 protected:
  void Show(int32_t id, const Text& content);

 private:
  void Save();
  Weak<Label> myIdText;
  Weak<RawImage> myQRCode;
  Weak<Button> mySaveBtn;
  Text myContent;
};
class PlayerQRCodePanel : public QRCodeIcon {
 public:
  COMPONENT(PlayerQRCodePanel, QRCodeIcon)
};
class TeamQRCodePanel : public QRCodeIcon {
 public:
  void Enabled() override;
  COMPONENT(TeamQRCodePanel, QRCodeIcon)
};
// A code with the address where the game can be had, to be scanned by another device.
class QRCodeDialog : public QRCodeIcon {
 public:
  void Enabled() override { Show(0, myAddress); }
  COMPONENT(QRCodeDialog, QRCodeIcon, myAddress)

 private:
  Text myAddress;
};
REGISTER_COMPONENT(QRCodeDialog)
REGISTER_COMPONENT(QRCodeIcon)
REGISTER_COMPONENT(PlayerQRCodePanel)
REGISTER_COMPONENT(TeamQRCodePanel)

void QRCodeIcon::Created() {
  if (mySaveBtn) mySaveBtn->OnClick.Add(this, &QRCodeIcon::Save);
}

// This goes straight to the device, not through the ShareManager, as it isn't to be reported and rewarded.
void QRCodeIcon::Save() {
  auto png = QRCodeUtils::Encode(myContent, QRCodeUtils::kSide, QRCodeUtils::kSide).Png();
  WindowManager::Open<SharePanel>()->Init([png](const Text& channel) {
    DeviceManager::Instance().ShareImage(channel, png, /*thumbData=*/png, /*userData=*/"", /*callback=*/{});
  });
}

void QRCodeIcon::Show(int32_t id, const Text& content) {
  myContent = content;
  Parts::SetText(myIdText, ToText(id));
  myQRCode->texture = QRCodeUtils::GenerateTexture(content);
}

void QRCodeIcon::Enabled() {
  if (auto me = MeManager::MainPlayer()) Show(me->Id, QRCodeUtils::ToPlayerQRCode(me->Id));
}

void TeamQRCodePanel::Enabled() {
  if (auto team = MeManager::MainTeam()) Show(team->Id, QRCodeUtils::ToTeamQRCode(team->Id));
}

// ---- scanning. A worker thread looks for the code in a copy of the camera's picture.

class QRCodeScanPanel : public Component {
 public:
  void Created() override;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(QRCodeScanPanel, Component, myImage, myText, myAlbumBtn, myScanFramesDelay, myDecodeInterval,
            myDecodeInThread)

 private:
  void StartScan();
  Routine ShowCamera();
  void ShowFrame(DeviceManager::FrameOrientation filmed);
  Routine Decode();
  void OnScanOut(QRCodeUtils::Code code);
  void OnAlbumClick();
  void OnAlbumPicture(const Text& bytes);
  void OnApplicationPause(bool pause);
  void WithPermission(std::string_view permission, const char* subject, std::function<void()> then);

  Weak<RawImage> myImage;
  Weak<Label> myText;
  Weak<Button> myAlbumBtn;
  int32_t myScanFramesDelay = 3;  // frames until the camera gives usable pictures
  float myDecodeInterval = 0.1f;  // seconds between two looks for a code
  bool myDecodeInThread = true;
  Bitmap camData;  // the camera's last picture
  DeviceManager::Orientation
      lastDeviceOrientation{};  // how the device was last held, if that was on one of its long sides
  bool myHadCamera = false;     // The camera was used before by this window.
  bool myHasNewFrame = false;   // camData hasn't been searched yet.
  bool scanPause = false;       // The album is open.
  CallbackOwner myAsked;
};
REGISTER_COMPONENT(QRCodeScanPanel)

void QRCodeScanPanel::Created() {
  myAlbumBtn->OnClick.Add(this, &QRCodeScanPanel::OnAlbumClick);
  App::OnFocus.Add(this, [this](bool focus) { OnApplicationPause(!focus); });
}

// Calls `then` if the device allows it. Else the player is told that he has refused it; `subject` names the text.
void QRCodeScanPanel::WithPermission(std::string_view permission, const char* subject, std::function<void()> then) {
  auto answered = [=](const Text&, bool allow, bool showReason) {
    if (allow)
      then();
    else
      ExplainMissingPermission(subject, showReason);
  };
  // An answer to an earlier question is dropped.
  DeviceManager::Instance().RequestPermission(permission, {myAsked.NewOwner(), answered});
}

void QRCodeScanPanel::Enabled() {
  Text file = DeviceManager::Instance().AlbumFile();
  myText->text = file.empty() ? Text() : LanguageManager::GetText("qrcode_file_hint", file);
  StartScan();
}

void QRCodeScanPanel::StartScan() {
  if (!IsActive()) return;
  Disabled();  // ends an earlier scan
  WithPermission(DeviceManager::CAMERA, "qrcode", [this] { Run(ShowCamera()); });
}

void QRCodeScanPanel::Disabled() {
  StopRoutines();
  myAsked.DropCallbacks();
  camData = {};
  myHasNewFrame = false;
  myImage->texture = nullptr;
  myImage->color = {0, 0, 0, 1};
}

// The app has gone to the background, where it mustn't use the camera, or is back.
void QRCodeScanPanel::OnApplicationPause(bool pause) {
  if (!IsActive()) return;
  LogUtils::Debug("pause:{}", pause);
  if (pause) return StopRoutines();
  if (!scanPause) StartScan();
}

// The camera runs for as long as this routine holds `film`.
Routine QRCodeScanPanel::ShowCamera() {
  constexpr int kFramesASecond = 30;
  if (myHadCamera) co_await Seconds(0.2);  // The device needs a moment until the camera can be used again.
  auto& device = DeviceManager::Instance();
  auto cameras = device.Cameras();
  if (cameras.empty()) co_return Prompts::Tell("当前设备没有可用的摄像头，无法扫描二维码");
  Text name = cameras[0].name;  // unless one doesn't face the player; of several such, the last one is taken
  for (auto& camera : cameras)
    if (!camera.facesUser) name = camera.name;

  // The picture is a half or a third as wide as the screen, so that slower devices keep up.
  int divisor = CPULevelManager::GetCPULevel() == CPULevel::High ? 2 : 3;
  auto film = device.OpenCamera(name, std::max(Screen::Width(), Screen::Height()) / divisor,
                                std::min(Screen::Width(), Screen::Height()) / divisor, kFramesASecond);
  myHadCamera = true;
  for (int frame = 0; frame < myScanFramesDelay; ++frame) co_await NextFrame();
  Run(Decode());
  for (;;) {
    if (auto held = device.GetOrientation(); held != DeviceManager::Orientation::Other) lastDeviceOrientation = held;
    if (auto filmed = film(camData)) ShowFrame(*filmed);
    co_await NextFrame();
  }
}

// Shows the camera's picture upright, however the device is held and the camera is built in, and in its own
// proportions.
void QRCodeScanPanel::ShowFrame(DeviceManager::FrameOrientation filmed) {
  auto flip = [](bool isUpsideDown) { return Quaternion::Euler(isUpsideDown ? 180 : 0, 0, 0); };
  myImage->node->SetLocalRotation(flip(lastDeviceOrientation == DeviceManager::Orientation::LandscapeRight) *
                                  flip(filmed.verticallyMirrored) * Quaternion::Euler(0, filmed.rotationAngle, 0));
  auto& texture = myImage->texture;
  if (texture && texture->Width() == camData.Width() && texture->Height() == camData.Height())
    texture->Update(camData);
  else
    texture = New<Texture>(camData);
  myImage->color = {};  // white: the picture keeps its own colours
  auto& rect = *myImage->node->rect;
  rect.SetHeight(rect.Width() * static_cast<float>(camData.Height()) / static_cast<float>(camData.Width()));
  myHasNewFrame = true;
}

Routine QRCodeScanPanel::Decode() {
  for (;;) {
    co_await RealSeconds(myDecodeInterval);
    if (!myHasNewFrame) continue;
    myHasNewFrame = false;
    auto decode = [frame = camData] { return QRCodeUtils::Decode(frame); };
    std::string text = myDecodeInThread ? co_await OnWorker(decode) : decode();
    if (auto code = QRCodeUtils::TryGetQRCodeContent(text)) co_return OnScanOut(*code);
  }
}

void QRCodeScanPanel::OnScanOut(QRCodeUtils::Code code) {
  DeviceManager::Instance().Vibrate();
  Prompts::CloseWindowOf(*this);
  // A code of any other type does nothing. A newer client may have made it.
  if (code.type == QRCodeType::Player) PlayerInfoPanel::Open(code.id);
  if (code.type == QRCodeType::Team) {
    ConfirmTeamChange(code.id, /*inviterId=*/0, [id = code.id] {
      OperPlayerTeamJoin::DoOperation(id, kAnyFaction, /*condition=*/nullptr,
                                      {TeamManager::Instance().get(), &TeamManager::JoinTeamSuccess});
    });
  }
}

void QRCodeScanPanel::OnAlbumClick() {
  LogUtils::Debug("OpenAlbum");
  WithPermission(DeviceManager::READ_EXTERNAL, "qrcode_photo", [this] {
    scanPause = true;  // OnApplicationPause doesn't start the camera when the app comes back from the album.
    DeviceManager::Instance().OpenAlbum({this, &QRCodeScanPanel::OnAlbumPicture});
  });
}

void QRCodeScanPanel::OnAlbumPicture(const Text& bytes) {
  LogUtils::Debug("OpenAlbum callback");
  scanPause = false;
  if (!IsActive()) return;
  if (bytes.empty()) {  // The player has picked nothing.
    // OnApplicationPause has left the camera off while the album was open. If there never was one, starting it would
    // only tell the player so once more.
    if (myHadCamera) StartScan();
    return;
  }
  std::string text;
  try {
    text = QRCodeUtils::Decode(Bitmap::Decode(bytes));
  } catch (const std::exception&) {
    // The file is no picture. That is told below, like a picture without a code.
  }
  if (auto code = QRCodeUtils::TryGetQRCodeContent(text)) return OnScanOut(*code);
  myText->text = text;  // what the foreign code says; empty if there was none
  MessageDialog::Popup(LanguageManager::GetText("没有扫描到可识别的二维码"), {this, &QRCodeScanPanel::StartScan});
}
