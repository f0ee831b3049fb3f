#include "account/screens/photos.h"

#include "account/me.h"
#include "account/records.h"
#include "account/screens/player_icon.h"
#include "device/device_manager.h"
#include "device/permissions.h"
#include "engine/draw/bitmap.h"
#include "sprays/oss_manager.h"
#include "sprays/records.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/dialogs/prompts.h"
#include "ui/parts.h"

// Takes a picture from the album, once in seven days.
class PhotoAddBtn : public Component {
 public:
  void Created() override;
  COMPONENT(PhotoAddBtn, Component, myPickBtn)

 private:
  void AddButtonClickHandler();
  void PermissionHandler(const Text& permission, bool allow, bool shouldShowReason);
  void OpenAlbum();
  Weak<Button> myPickBtn;
};

// Makes a photo of a head that is still the address from an older kind of login.
class UploadPlayerIcon : public PlayerUIBase {
 public:
  COMPONENT(UploadPlayerIcon, PlayerUIBase)

 private:
  void Init() override;
  void OSSManagerInitHandler();
  Routine UploadIcon(Text icon);
};

REGISTER_COMPONENT(PhotoSelectObj)
REGISTER_COMPONENT(PhotoAddBtn)
REGISTER_COMPONENT(UploadPlayerIcon)

void PhotoSelectObj::Created() { UGUIEventListener::Get(*node).onClick.Add(this, &PhotoSelectObj::ImageClickHandler); }

void PhotoSelectObj::Fill(const Ref<ImageInfo>& photo) {
  myPhoto = photo;
  myRemoteImage->Init(photo->FileName);
  Parts::Show(myWaitObj, photo->State == ImageState::Wait);
  Parts::Show(myBlockObj, photo->State == ImageState::Block);
  IconChangedHandler();
}

void PhotoSelectObj::HandlePlayerUpdate() {
  Me().OnIconChanged.Add(this, &PhotoSelectObj::IconChangedHandler);
  IconChangedHandler();
}

void PhotoSelectObj::IconChangedHandler() { mySelectObj->SetActive(myPhoto && Me().Icon == myPhoto->FileName); }

void PhotoSelectObj::ImageClickHandler(Node&) {
  if (myPhoto->State != ImageState::Pass) return Prompts::Tell("未审核成功的不可使用");
  Me().ChangeIcon(myPhoto->FileName);
}

// ---- a new photo

void PhotoAddBtn::Created() { myPickBtn->OnClick.Add(this, &PhotoAddBtn::AddButtonClickHandler); }

void PhotoAddBtn::AddButtonClickHandler() {
  constexpr int64_t kDaysBetween = 7;
  int64_t newest = 0;
  for (auto& photo : Me().GetImageList(ImageType::Photo)) newest = std::max(newest, photo->Time);
  DateTime next = TimeManager::ToDateTime(newest).AddDays(kDaysBetween);
  Text rules = LanguageManager::GetText("photo_rules");
  if (newest > 0 && TimeManager::GetTime() < next.TotalMilliseconds()) {
    Text day = next.AddMilliseconds(next.LocalOffset()).ToString("yyyy/MM/dd");
    return MessageDialog::PopupEx(rules + "\n" + LanguageManager::GetText("photo_next", day));
  }
  auto ask = [this] {
    DeviceManager::Instance().RequestPermission(DeviceManager::READ_EXTERNAL, {this, &PhotoAddBtn::PermissionHandler});
  };
  ConfirmDialog::Popup(rules, {this, ask});
}

void PhotoAddBtn::PermissionHandler(const Text&, bool allow, bool shouldShowReason) {
  if (allow) return OpenAlbum();
  ExplainMissingPermission("photo", shouldShowReason);
}

static void TellFailure() { Prompts::Tell("上传失败"); }

static void UploadPhoto(const Text& picked) {
  constexpr int kSide = 256;  // pixels
  std::string jpeg;
  try {
    jpeg = Bitmap::Decode(picked).Scaled(kSide, kSide).Jpeg();
  } catch (const std::exception&) {
    return TellFailure();
  }
  auto stored = [](const Text& name) {
    OperPlayerUploadImage::DoOperation(name, ImageType::Photo, /*callback=*/{}, /*retryOnce=*/true);
  };
  OSSManager::Instance()->UploadImage(std::move(jpeg), ImageType::Photo, /*fileName=*/{}, stored, TellFailure);
}

void PhotoAddBtn::OpenAlbum() {
  auto picked = [](const Text& image) {
    if (image.empty()) {  // On a device without an album the player is told into which file to put his picture.
      if (Text file = DeviceManager::Instance().AlbumFile(); !file.empty())
        MessageDialog::PopupEx(LanguageManager::GetText("photo_from_file", file));
      return;
    }
    // The button is hidden when all places are taken. But while the album was open, an earlier upload may have taken
    // the last one.
    bool hasRoom = Me().GetImageCount(ImageType::Photo) < Const::MAX_IMAGE.at(ImageType::Photo);
    if (hasRoom) UploadPhoto(image);
  };
  DeviceManager::Instance().OpenAlbum({this, picked});
}

// ---- an old head

void UploadPlayerIcon::Init() {
  auto& storage = *OSSManager::Instance();
  if (storage.myInit)
    OSSManagerInitHandler();
  else
    storage.OnInit.Add(this, &UploadPlayerIcon::OSSManagerInitHandler);
}

void UploadPlayerIcon::OSSManagerInitHandler() {
  if (auto& player = MeManager::MainPlayer(); player && player->Icon.find("http://") != Text::npos)
    Run(UploadIcon(player->Icon));
}

Routine UploadPlayerIcon::UploadIcon(Text icon) {
  // "http" becomes "https", also in an address within the address.
  if (icon.find("https") == icon.npos) {
    for (size_t http = icon.find("http"); http != icon.npos; http = icon.find("http", http + 4))
      icon.insert(http + 4, "s");
  }
  MyWWW download(icon, /*retryTimes=*/3, /*timeout=*/10);
  co_await download.WaitForLoaded();
  if (download.IsError()) co_return LogUtils::Error("GetIcon failed:{} , error:{}", icon, download.error);
  auto registered = [](const PlayerImageResponse& rep) {
    auto& photo = *rep.ImageInfo;
    // Until the photo is approved, he has one of the heads that come with the client.
    Me().ChangeIcon(photo.State == ImageState::Pass ? photo.FileName : "PlayerIcon/pi0");
  };
  auto stored = [=](const Text& name) {
    // If this fails, the icon is still an address, and all of this is tried again the next time.
    OperPlayerUploadImage::DoOperation(name, ImageType::Photo, registered, /*retryOnce=*/false);
  };
  auto failed = [=] { LogUtils::Error("Upload icon failed:{}", icon); };
  OSSManager::Instance()->UploadImage(download.text, ImageType::Photo, /*fileName=*/{}, stored, failed);
}
