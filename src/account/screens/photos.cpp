#include "account/screens/photos.h"

#include "account/screens/player_icon.h"
#include "sprays/records.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/parts.h"

REGISTER_COMPONENT(PhotoSelectObj)

void PhotoSelectObj::Created() { UGUIEventListener::Get(*node).onClick.Add(this, &PhotoSelectObj::ImageClickHandler); }

void PhotoSelectObj::Fill(const Ref<ImageInfo>& photo) {
  myPhoto = photo;
  myRemoteImage->Init(photo->FileName);
  Parts::Show(myWaitObj, photo->State == ImageState::Wait);
  Parts::Show(myBlockObj, photo->State == ImageState::Block);
  IconChangedHandler();
}

void PhotoSelectObj::HandlePlayerUpdate() {
  MeManager::MainPlayer()->OnIconChanged.Add(this, &PhotoSelectObj::IconChangedHandler);
  IconChangedHandler();
}

void PhotoSelectObj::IconChangedHandler() {
  mySelectObj->SetActive(myPhoto && MeManager::MainPlayer()->Icon == myPhoto->FileName);
}

void PhotoSelectObj::ImageClickHandler(Node&) {
  if (myPhoto->State != ImageState::Pass) return MessageDialog::Popup(LanguageManager::GetText("未审核成功的不可使用"));
  MeManager::MainPlayer()->ChangeIcon(myPhoto->FileName);
}
