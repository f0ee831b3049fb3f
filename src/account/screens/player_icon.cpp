#include "account/screens/player_icon.h"

#include "account/me.h"
#include "model/game_player.h"
#include "social/screens/player_card.h"
#include "sprays/oss_manager.h"
#include "sprays/spray_manager.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/parts.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(RemoteIcon)
REGISTER_COMPONENT(PlayerIcon)
REGISTER_COMPONENT(MainPlayerIcon)

RawImage& RemoteIcon::Icon() { return myIcon ? *myIcon : *Ptr<RawImage>(node->Get<RawImage>()); }

void RemoteIcon::Init(const Text& iconURL) {
  myIconURL = iconURL;
  Load();
}

void RemoteIcon::Load() {
  auto request = myShown.NewOwner();  // what comes for an earlier one is dropped
  if (myIconURL.empty()) return;
  if (myIconURL.find("remote") != Text::npos) {  // a picture that a player has uploaded
    auto storage = OSSManager::Instance();
    if (!storage) return;
    if (!storage->myInit) return storage->OnInit.Add(this, &RemoteIcon::Load);
    auto loaded = [this](const Ref<Texture>& texture) {
      Icon().texture = texture;
      Icon().uv = {0, 0, 1, 1};
    };
    return storage->GetImage(myIconURL, myImageType, myWidth, myHeight, {request, loaded});
  }
  if (auto spray = SprayManager::GetTexture(myIconURL)) {  // a spray that comes with the game
    Icon().texture = spray;
    Icon().uv = {0, 0, 1, 1};
    return;
  }
  // Else it is one of the heads that come with the client. The name can come from another player's record and be wrong.
  // A sprite that doesn't exist isn't loaded.
  bool isKnown = ResourceManager::GetSpriteNamesFromAtlas("PlayerIcon").contains(ABUtil::LowerPath(myIconURL));
  auto sprite = isKnown ? ResourceManager::LoadSprite(myIconURL) : nullptr;
  Icon().texture = sprite ? sprite->texture : nullptr;
  if (sprite) Icon().uv = sprite->TextureRect();
}

void RemoteIcon::ClearIconTexture() {
  myShown.DropCallbacks();
  Icon().texture = nullptr;
}

Ref<Sprite> HeroFigureIn(int32_t look, bool cheers) {
  // A server may know newer looks than this client, or tell none.
  bool isKnown = ResourceManager::GetSpriteNamesFromAtlas("team").contains(Format("team/{0}", look));
  return ResourceManager::LoadSprite(
      Format("team/{0}{1}", isKnown ? look : Const::DEF_CHARACTER_ID, cheers ? "_cheers" : ""));
}

Ref<Sprite> HeroFigureOf(const GamePlayerInfo& player, bool cheers) {
  bool isMe = player.PlayerId == Me().Id;
  return HeroFigureIn(isMe ? Me().GetSelectedSkin(Me().CharacterClassId) : player.CharacterClassId, cheers);
}

void PlayerIcon::Created() {
  if (myBtn)
    myBtn->OnClick.Add(this, &PlayerIcon::Click);
  else
    UGUIEventListener::Get(*node).onClick.Add(this, [this](Node&) { Click(); });
}

void PlayerIcon::Fill(int32_t playerId, const Text& icon, const Text& characterIcon, const Text& overrideName) {
  // Until the new player's picture has come, the icon is empty. It must not show that of the player before.
  if (myImage && playerId != myPlayerId) myImage->ClearIconTexture();
  myPlayerId = playerId;
  myIcon = icon;
  myOverrideName = overrideName;
  Parts::Show(myImage, !icon.empty());
  if (myImage && !icon.empty()) myImage->Init(icon);
  Parts::Show(myCharacterImage, !characterIcon.empty());
  if (myCharacterImage && !characterIcon.empty()) myCharacterImage->sprite = ResourceManager::LoadSprite(characterIcon);
}

void PlayerIcon::Click() { OpenCard(myPlayerId, myOverrideName, myIcon); }

// The card shows the name and icon with which the player was seen in a match, if they are given, else his own.
void PlayerIcon::OpenCard(int32_t playerId, const Text& overrideName, const Text& overrideIcon) {
  if (playerId == Me().Id) return;
  PlayerInfoPanel::Open(playerId, [=](PlayerInfoPanel& card) {
    card.OverrideName(overrideName);
    card.OverrideIcon(overrideIcon);
  });
}

void MainPlayerIcon::Created() {
  if (!myEditable) return;
  UGUIEventListener::Get(*node).onClick.Add(
      this, [](Node&) { WindowManager::Instance()->Popup(WindowName::SELECT_ICON_PANEL); });
}

void MainPlayerIcon::HandlePlayerUpdate() {
  Me().OnIconChanged.Add(this, &MainPlayerIcon::Refresh);
  Refresh();
}

void MainPlayerIcon::Refresh() { myImage->Init(Me().Icon); }
