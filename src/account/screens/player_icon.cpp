#include "account/screens/player_icon.h"

#include "account/player_requests.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/parts.h"

REGISTER_COMPONENT(RemoteIcon)
REGISTER_COMPONENT(PlayerIcon)
REGISTER_COMPONENT(MainPlayerIcon)

RawImage& RemoteIcon::Icon() { return myIcon ? *myIcon : *Ptr<RawImage>(node->Get<RawImage>()); }

void RemoteIcon::Init(const Text& iconURL) {
  myIconURL = iconURL;
  myShown.Next();
  Load();
}

void RemoteIcon::Load() {
  if (myIconURL.empty() || myIconURL.find("remote") != Text::npos) return;
  // Other players name their icons: only those that there are are looked for.
  bool isKnown = ResourceManager::GetSpriteNamesFromAtlas("PlayerIcon").contains(ABUtil::LowerPath(myIconURL));
  auto sprite = isKnown ? ResourceManager::LoadSprite(myIconURL) : nullptr;
  Icon().texture = sprite ? sprite->texture : nullptr;
  if (sprite) Icon().uv = sprite->TextureRect();
}

void RemoteIcon::ClearIconTexture() {
  myShown.Drop();
  Icon().texture = nullptr;
}

void PlayerIcon::Created() {
  if (myBtn)
    myBtn->OnClick.Add(this, &PlayerIcon::Click);
  else
    UGUIEventListener::Get(*node).onClick.Add(this, [this](Node&) { Click(); });
}

void PlayerIcon::Fill(int32_t playerId, const Text& icon, const Text& characterIcon, const Text& overrideName) {
  myPlayerId = playerId, myIcon = icon, myOverrideName = overrideName;
  Parts::Show(myImage, !icon.empty());
  if (myImage && !icon.empty()) myImage->Init(icon);
  Parts::Show(myCharacterImage, !characterIcon.empty());
  if (myCharacterImage && !characterIcon.empty()) myCharacterImage->sprite = ResourceManager::LoadSprite(characterIcon);
}

void PlayerIcon::Click() { OpenCard(myPlayerId, myOverrideName, myIcon); }

void PlayerIcon::OpenCard(int32_t playerId, const Text&, const Text&) {
  if (playerId == MeManager::MainPlayer()->Id) return;
  OperPlayerGetInfo::DoOperation(playerId, [](const Ref<PlayerBriefInfo>& info) {
    if (info) WindowManager::Instance()->Popup(WindowName::PLAYER_INFO_PANEL);
  });
}

void MainPlayerIcon::Created() {
  if (!myEditable) return;
  UGUIEventListener::Get(*node).onClick.Add(
      this, [](Node&) { WindowManager::Instance()->Popup(WindowName::SELECT_ICON_PANEL); });
}

void MainPlayerIcon::HandlePlayerUpdate() {
  MeManager::MainPlayer()->OnIconChanged.Add(this, &MainPlayerIcon::Refresh);
  Refresh();
}

void MainPlayerIcon::Refresh() { myImage->Init(MeManager::MainPlayer()->Icon); }
