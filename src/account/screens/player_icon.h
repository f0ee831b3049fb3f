#pragma once
// Players' heads. "Bundles/Prefabs/UI/Common/PlayerIcon" is a framed one with both components:
//
//   myPlayerIcon->Fill(info.Id, info.Icon);   // a tap opens his card

#include "core/callback.h"
#include "protocol/enums.h"
#include "ui/player_ui_base.h"

class Button;
class Picture;
class RawImage;
struct GamePlayerInfo;
struct Sprite;

// A picture that comes with the client, or one that a player has uploaded: its name then holds "remote".
class RemoteIcon : public Component {
 public:
  void Init(const Text& iconURL);
  void ClearIconTexture();
  const Text& IconURL() const { return myIconURL; }  // the name that Init got
  COMPONENT(RemoteIcon, Component, myImageType, myWidth, myHeight, Optional, myIcon)

 private:
  void Load();
  RawImage& Icon();
  Weak<RawImage> myIcon;  // If it isn't set, the RawImage on the same node is used.
  ImageType myImageType = ImageType::Photo;
  int32_t myWidth = 0, myHeight = 0;  // pixels to which an uploaded picture is scaled; 0: its own size
  Text myIconURL;
  CallbackOwner myShown;
};

class PlayerIcon : public Component {
 public:
  void Fill(int32_t playerId, const Text& icon, const Text& characterIcon = {}, const Text& overrideName = {});
  // Opens a player's card, as a tap on his head does. Does nothing for the player himself.
  static void OpenCard(int32_t playerId, const Text& overrideName = {}, const Text& overrideIcon = {});
  void Created() override;
  COMPONENT(PlayerIcon, Component, myImage, myBtn, Optional, myCharacterImage)

 private:
  void Click();
  Weak<RemoteIcon> myImage;
  Weak<Picture> myCharacterImage;
  Weak<Button> myBtn;
  int32_t myPlayerId = 0;
  Text myIcon, myOverrideName;
};

// The sprite of a whole hero: in this look, or in the one that the player wears in the lobby.
Ref<Sprite> HeroFigureIn(int32_t look, bool cheers);
Ref<Sprite> HeroFigureOf(const GamePlayerInfo& player, bool cheers);

// The player's own head, which follows his record.
class MainPlayerIcon : public PlayerUIBase {
 public:
  void Created() override;
  COMPONENT(MainPlayerIcon, PlayerUIBase, myImage, myEditable)

 private:
  void HandlePlayerUpdate() override;
  void Refresh();
  Weak<RemoteIcon> myImage;
  bool myEditable = false;  // A tap opens the window in which the player chooses another head.
};
