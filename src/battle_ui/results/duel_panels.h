#pragma once
// The results of one against one, be they two players or two guilds. A casual match brings rewards, which ResultSummary
// lists on the panel. A challenge brings none.

#include "core/containers.h"
#include "engine/component.h"
#include "ui/controls/single_request.h"

class Button;
class GuildIconItem;
class Label;
class ModelView;
class Picture;
struct CharacterCompleteInfo;
struct Sprite;

// Follows another player, and tells if that has been done already.
class FollowBtn : public Component {
 public:
  void Created() override;
  void Init(int32_t playerId);
  COMPONENT(FollowBtn, Component, myFollowBtn, myHasFollowObj)

 private:
  void ShowFollowed(bool followed);
  Weak<Button> myFollowBtn;
  Weak<Node> myHasFollowObj;
  int32_t myPlayerId = 0;
  SingleRequest myRequest;
};

// The base: who has won, and the way to the lobby.
class DuelCompletePanel : public Component {
 public:
  using Characters = List<Ref<CharacterCompleteInfo>>;
  void Created() override;
  void Init(const Characters& characterList, const CharacterCompleteInfo& meCharacter, int32_t winFaction);
  COMPONENT(DuelCompletePanel, Component, myCloseBtn, myWinObj, myLoseObj)

 private:
  virtual void ShowSides(const CharacterCompleteInfo& /*me*/, const Characters& /*opponents*/, bool /*isWin*/) {}
  Weak<Button> myCloseBtn;
  Weak<Node> myWinObj, myLoseObj;
};

class GameGuildCompletePanel : public DuelCompletePanel {
 public:
  COMPONENT(GameGuildCompletePanel, DuelCompletePanel, mySelfGuildName, myEnermyGuildName, mySelfGuildIcon,
            myEnermyGuildIcon)

 private:
  void ShowSides(const CharacterCompleteInfo& me, const Characters& opponents, bool isWin) override;
  Weak<Label> mySelfGuildName, myEnermyGuildName;
  Weak<GuildIconItem> mySelfGuildIcon, myEnermyGuildIcon;
};

// Two players, each with his hero.
class GameSoloCompletePanel : public DuelCompletePanel {
 public:
  COMPONENT(GameSoloCompletePanel, DuelCompletePanel, mySelfName, myEnermyName, mySelfGender, myEnermyGender,
            myFemaleSprite, myMaleSprite, myFollowBtn, Optional, mySelfModel, myEnermyModel)

 private:
  void ShowSides(const CharacterCompleteInfo& me, const Characters& opponents, bool isWin) override;
  virtual void ShowModels(const CharacterCompleteInfo& side, bool own, bool won);
  Weak<Label> mySelfName, myEnermyName;
  Weak<Picture> mySelfGender, myEnermyGender;
  Ref<Sprite> myFemaleSprite, myMaleSprite;
  Weak<ModelView> mySelfModel, myEnermyModel;
  Weak<FollowBtn> myFollowBtn;
};

// Two players who have fought with several heroes in turn. Each line-up is shown, and the first hero of it poses.
class GameSoloInTurnCompletePanel : public GameSoloCompletePanel {
 public:
  COMPONENT(GameSoloInTurnCompletePanel, GameSoloCompletePanel, mySelfModels, myEnermyModels, mySelfModelBgs,
            myEnermyModelBgs)

 private:
  void ShowModels(const CharacterCompleteInfo& side, bool own, bool won) override;
  List<Weak<ModelView>> mySelfModels, myEnermyModels;
  List<Weak<Node>> mySelfModelBgs, myEnermyModelBgs;
};
