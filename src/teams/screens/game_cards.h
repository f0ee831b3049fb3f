#pragma once
// How a game is shown wherever the lobby lists games or teams.

#include "core/containers.h"
#include "core/event.h"
#include "engine/component.h"
#include "model/match_types.h"

class Button;
class Label;
class Picture;
class RawImage;
struct GameInfo;
struct Sprite;

Text GameName(int32_t gameClassId);  // "" for an unknown game

// The table of the games' icons: mySprites1 by class id, mySprites2 by type.
class GameIconConfig : public Component {
 public:
  List<int32_t> myGameClassIds;
  List<Ref<Sprite>> mySprites1;
  List<GameType> myGameTypes;
  List<Ref<Sprite>> mySprites2;
  COMPONENT(GameIconConfig, Component, myGameClassIds, mySprites1, myGameTypes, mySprites2)
};

// Shows the icon of a game. If the game has none of its own, it is that of its type. An unknown game changes nothing.
class GameIcon : public Component {
 public:
  void Init(int32_t gameClassId);
  COMPONENT(GameIcon, Component, myConfig, myIcon)

 private:
  Weak<GameIconConfig> myConfig;
  Weak<Picture> myIcon;
};

// What all cards of a game have: its pictures, name and number of players, a lock and the way to its rules.
class GameCard : public Component {
 public:
  int32_t myClassId = 0;
  bool Locked = false;
  static Text PlayerCountText(const GameInfo& info);
  void Created() override;
  COMPONENT(GameCard, Component, myImages, Optional, myNameImage, myNameText, myPlayerCountText, myLockObj, myLockText,
            myBtn, myGameDescBtn)

 protected:
  bool ShowGame(int32_t classId);  // false for an unknown game, which leaves the card as it is
  void UpdateLock();               // locks the card while the player's level is too low for the game
  virtual void HandleOnClick() {}
  Weak<Node> myLockObj;
  Weak<Label> myLockText;
  Weak<Button> myBtn;

 private:
  void HandleDescClick();
  List<Weak<RawImage>> myImages;
  Weak<RawImage> myNameImage;
  Weak<Label> myNameText, myPlayerCountText;
  Weak<Button> myGameDescBtn;
};

class GameImage : public GameCard {
 public:
  Event<int32_t> OnClick;  // its class id
  void Init(int32_t classId);
  void Enabled() override { UpdateLock(); }  // The player may have come to a higher level while it was hidden.
  COMPONENT(GameImage, GameCard)

 private:
  void HandleOnClick() override;
};

// The name of the game that the player's team is going to play.
class GameModeNameUI : public Component {
 public:
  void Enabled() override;
  COMPONENT(GameModeNameUI, Component, myText)

 private:
  Weak<Label> myText;
};

ENUM(GameMode, Search, Private)

// Tells scripts which mode its node stands for.
class GameModeToken : public Component {
 public:
  GameMode myGameMode = GameMode::Search;
  COMPONENT(GameModeToken, Component, myGameMode)
};

class GameRuleBtn : public Component {
 public:
  void Created() override;
  COMPONENT(GameRuleBtn, Component, myBtn, myGameClassId)

 private:
  Weak<Button> myBtn;
  int32_t myGameClassId = 0;
};

class GameRulePanel : public Component {
 public:
  void Init(int32_t gameClassId);
  COMPONENT(GameRulePanel, Component, myNameText, myRuleText, myGameImage, myShareBtn)

 private:
  Weak<Label> myNameText, myRuleText;
  Weak<RawImage> myGameImage;
  Weak<Node> myShareBtn;
};
