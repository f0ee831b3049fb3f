// The window with the player's own sprays: the uploaded ones, of which he chooses one for his matches, and below them
// his drawings on this device.

#include "account/me.h"
#include "account/screens/player_icon.h"
#include "engine/register_component.h"
#include "sprays/local_image_manager.h"
#include "sprays/oss_manager.h"
#include "sprays/records.h"
#include "sprays/screens/draw_panel.h"
#include "sprays/screens/spray_items.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/dialogs/prompts.h"
#include "ui/parts.h"
#include "ui/windows/window_buttons.h"
#include "ui/windows/window_name.h"

static LocalImageManager& Drawings() { return *LocalImageManager::Instance(); }

// The item of the list on which a button lies.
template <class Item>
static Item& ItemOf(const Component& button) {
  return *button.node->GetAbove<Item>();
}

class DrawImageListPanel : public PlayerUIBase {
 public:
  void Created() override;
  void Enabled() override;
  COMPONENT(DrawImageListPanel, PlayerUIBase, myRemotePrefab, myLocalPrefab, myAddBtn, myEmptyObj)

 private:
  void HandlePlayerUpdate() override;
  void RefreshRemote();
  void RefreshLocal();
  Weak<RemoteImageItem> myRemotePrefab;
  Weak<LocalImageItem> myLocalPrefab;
  Weak<Node> myAddBtn, myEmptyObj;
  List<Weak<LocalImageItem>> myLocalImages;
};
REGISTER_COMPONENT(DrawImageListPanel)

void DrawImageListPanel::Created() {
  if (!Drawings().IsInit()) Drawings().Init();
  Drawings().OnUpdate.Add(this, &DrawImageListPanel::RefreshLocal);
  auto& shape = *myLocalPrefab->node;
  while (myLocalImages.Count() < Const::MAX_LOCAL_SPRAY)
    myLocalImages.push_back(shape.Copy(shape.Parent())->Get<LocalImageItem>());
  myAddBtn->SetAsLastSibling();
}

// The sprays may have been liked and sold while the window was hidden.
void DrawImageListPanel::Enabled() {
  if (MeManager::MainPlayer()) RefreshRemote();
}

void DrawImageListPanel::HandlePlayerUpdate() {
  Me().OnRemoteImageUpdate.Add(this, &DrawImageListPanel::RefreshRemote);
  Me().OnSprayChanged.Add(this, &DrawImageListPanel::RefreshRemote);
  RefreshRemote();
  RefreshLocal();
}

// Shows the sprays that the player has made, and then those that he has bought, both the newest first.
void DrawImageListPanel::RefreshRemote() {
  auto images = Me().GetImageList(ImageType::Spray);
  std::ranges::sort(images, {}, [](auto& image) {
    bool isBought = image->PlayerId != Me().Id;
    return std::tuple(isBought, -image->Time, std::string(image->FileName));
  });
  myEmptyObj->SetActive(images.empty());
  UIUtils::FillList(*myRemotePrefab, images, [](RemoteImageItem& item, auto& image) { item.Init(image); });
}

void DrawImageListPanel::RefreshLocal() {
  auto& names = Drawings().AllFiles;
  for (int i = 0; i < myLocalImages.Count(); ++i) {
    Parts::Show(myLocalImages[i], names.HasIndex(i));
    if (names.HasIndex(i)) myLocalImages[i]->Init(names[i]);
  }
  myAddBtn->SetActive(names.Count() < Const::MAX_LOCAL_SPRAY);
}

// ---- the spray that the player uses in matches

class MainPlayerSprayIcon : public PlayerUIBase {
 public:
  COMPONENT(MainPlayerSprayIcon, PlayerUIBase, myImage, myEditable)

 private:
  void Init() override;
  void HandlePlayerUpdate() override;
  void Refresh();
  Weak<RemoteIcon> myImage;
  bool myEditable = false;  // A tap opens the window in which the player chooses another.
};
REGISTER_COMPONENT(MainPlayerSprayIcon)

// Called once, as soon as there is a player.
void MainPlayerSprayIcon::Init() {
  if (myEditable) {
    UGUIEventListener::Get(*node).onClick.Add(
        this, [](Node&) { WindowManager::Instance()->Popup(WindowName::IMAGE_LIST_PANEL); });
  }
}

void MainPlayerSprayIcon::HandlePlayerUpdate() {
  Me().OnSprayChanged.Add(this, &MainPlayerSprayIcon::Refresh);
  Refresh();
}

void MainPlayerSprayIcon::Refresh() {
  myImage->ClearIconTexture();
  myImage->Init(Me().SprayFileName);
}

// Marks the chosen spray in the list, and chooses another one by a tap.
class SpraySelectObj : public PlayerUIBase {
 public:
  void Created() override;
  COMPONENT(SpraySelectObj, PlayerUIBase, mySelectObj, myButton)

 private:
  void HandlePlayerUpdate() override;
  void SprayChangedHandler();
  void Click();
  Weak<Node> mySelectObj;
  Weak<Button> myButton;
};
REGISTER_COMPONENT(SpraySelectObj)

void SpraySelectObj::Created() {
  myButton->OnClick.Add(this, &SpraySelectObj::Click);
  ItemOf<RemoteImageItem>(*this).OnInit.Add(this, &SpraySelectObj::SprayChangedHandler);
}

void SpraySelectObj::HandlePlayerUpdate() {
  Me().OnSprayChanged.Add(this, &SpraySelectObj::SprayChangedHandler);
  SprayChangedHandler();
}

void SpraySelectObj::SprayChangedHandler() {
  auto& image = ItemOf<RemoteImageItem>(*this).Info();
  mySelectObj->SetActive(image && image->FileName == Me().SprayFileName);
}

void SpraySelectObj::Click() {
  auto& image = *ItemOf<RemoteImageItem>(*this).Info();
  if (image.State != ImageState::Pass) return Prompts::Tell("未审核成功的不可使用");
  Me().ChangeSpray(image.FileName);
}

// ---- the windows with the buttons for one spray

class SprayMenuPanel : public Component {  // for a drawing
 public:
  void Init(const Text& fileName) { myImage->Init(fileName); }
  COMPONENT(SprayMenuPanel, Component, myImage)

 private:
  Weak<LocalImageItem> myImage;
};
REGISTER_COMPONENT(SprayMenuPanel)

REGISTER_COMPONENT(RemoteSprayMenuPanel)

void RemoteSprayMenuPanel::Init(const ImageInfo& imageInfo) { myImage->Init(imageInfo.FileName); }

// ---- the buttons

class SprayAddBtn : public WindowBtn {
 public:
  COMPONENT(SprayAddBtn, WindowBtn)

 private:
  void Click() override;
};
REGISTER_COMPONENT(SprayAddBtn)

void SprayAddBtn::Click() {
  ImageResulutionDialog::Open([](int32_t side) {
    // GetNewSpray gives the name of the file in which the drawing will be saved.
    WindowManager::Open<DrawPanel>()->Init(side, side, DrawSaver(LocalImageManager::GetNewSpray()));
  });
}

class OpenSprayMenuBtn : public WindowBtn {
 public:
  COMPONENT(OpenSprayMenuBtn, WindowBtn)

 private:
  void Click() override;
};
REGISTER_COMPONENT(OpenSprayMenuBtn)

void OpenSprayMenuBtn::Click() {
  WindowManager::Open<SprayMenuPanel>()->Init(ItemOf<LocalImageItem>(*this).FileName());
}

// Closes the SprayMenuPanel on which the next three buttons lie. They can go on after it: the window is only hidden,
// and still knows its drawing.
static void CloseMenu() { WindowManager::Instance()->Close(WindowName::SPRAY_MENU_PANEL); }

class SprayEditBtn : public WindowBtn {
 public:
  COMPONENT(SprayEditBtn, WindowBtn)

 private:
  void Click() override;
};
REGISTER_COMPONENT(SprayEditBtn)

void SprayEditBtn::Click() {
  auto& item = ItemOf<LocalImageItem>(*this);
  CloseMenu();
  WindowManager::Open<DrawPanel>()->Init(item.Pixels(), Drawings().GetColors(item.FileName()),
                                         DrawSaver(item.FileName()));
}

class LocalSprayDeleteBtn : public WindowBtn {
 public:
  COMPONENT(LocalSprayDeleteBtn, WindowBtn)

 private:
  void Click() override;
};
REGISTER_COMPONENT(LocalSprayDeleteBtn)

void LocalSprayDeleteBtn::Click() {
  CloseMenu();
  Text name = ItemOf<LocalImageItem>(*this).FileName();
  Prompts::Ask([name] { Drawings().DeleteImage(name); }, "确定要删除本地喷涂？");
}

class SprayUploadBtn : public WindowBtn {
 public:
  COMPONENT(SprayUploadBtn, WindowBtn)

 private:
  void Click() override;
};
REGISTER_COMPONENT(SprayUploadBtn)

// Sends the picture to the storage. When it is there, the player server is told of it, and has it reviewed.
static void UploadSpray(const Text& picture) {
  auto& storage = *OSSManager::Instance();
  auto stored = [&storage](const Text& name) {
    storage.myUploadsSpray = false;
    OperPlayerUploadImage::DoOperation(name, ImageType::Spray, /*callback=*/{}, /*retryOnce=*/false);
  };
  auto failed = [&storage] {
    storage.myUploadsSpray = false;
    Prompts::Tell("上传失败");
  };
  storage.myUploadsSpray = true;
  storage.UploadImage(picture, ImageType::Spray, /*fileName=*/{}, {&storage, stored}, {&storage, failed});
}

void SprayUploadBtn::Click() {
  // Only one of the player's sprays at a time can be on its way, or wait for its review.
  auto waits = [](auto& image) { return image->PlayerId == Me().Id && image->State == ImageState::Wait; };
  if (OSSManager::Instance()->myUploadsSpray || std::ranges::any_of(Me().GetImageList(ImageType::Spray), waits))
    return Prompts::Tell("请等待上一个喷涂审核完毕");

  CloseMenu();  // Below it lies the list, in which the player can delete sprays if he has too many.
  if (Me().GetImageCount(ImageType::Spray, /*isSelfDraw=*/true) >= Const::MAX_IMAGE.at(ImageType::Spray))
    return Prompts::Tell("喷涂数量超上限，请删除一些");

  auto upload = [picture = Drawings().GetBytes(ItemOf<LocalImageItem>(*this).FileName())] { UploadSpray(picture); };
  auto dialog = WindowManager::Open<ConfirmDialog>(WindowName::UPLOAD_SPRAY_CONFIRM_PANEL);
  dialog->Init(LanguageManager::GetText("上缴{0}金币押金上传喷涂？", Const::SPRAY_DEPOSIT) + "\n<color=#ff0000>" +
                   LanguageManager::GetText("审核通过以后押金退还，不通过不退") + "</color>",
               upload, /*cancelCallback=*/{});
  dialog->SetConfirmText(ToText(Const::SPRAY_DEPOSIT));
}

class PhotoDeleteBtn : public WindowBtn {
 public:
  COMPONENT(PhotoDeleteBtn, WindowBtn, myRemoteImage)

 private:
  void Click() override;
  Weak<RemoteIcon> myRemoteImage;
};
class RemoteSprayDeleteBtn : public PhotoDeleteBtn {
 public:
  COMPONENT(RemoteSprayDeleteBtn, PhotoDeleteBtn)

 private:
  void Created() override;
};
REGISTER_COMPONENT(PhotoDeleteBtn)
REGISTER_COMPONENT(RemoteSprayDeleteBtn)

// A spray that comes with the game has no author, and can't be deleted.
void RemoteSprayDeleteBtn::Created() {
  PhotoDeleteBtn::Created();
  auto& item = ItemOf<RemoteImageItem>(*this);
  item.OnInit.Add(this, [this, &item] { node->SetActive(item.Info()->PlayerId > 0); });
}

void PhotoDeleteBtn::Click() {
  Text name = myRemoteImage->IconURL();
  Prompts::Ask([name] { Me().DeleteImage(name); }, "确定要删除？");
}
