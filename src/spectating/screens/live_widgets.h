#pragma once
// Parts of two windows: a wall of live matches (NewUI/LiveGameWallPanel), and one to start a match that others can
// watch (NewUI/MyLiveGamePanel). No button of the lobby opens them; scripts can.

#include "core/event.h"
#include "engine/ui/buttons.h"

class MessageBlock;
class ScrollGrid;
class ToggleGroupDispatcher;
struct CharacterEntity;
struct GameInfo;
struct LVGameInfo;

class LiveGameItem : public Component {
 public:
  Weak<MessageBlock> myBlock;  // covers the screen until the match is entered; for scripts that start DelayClose
  void Init(const Ref<LVGameInfo>& info);
  Routine DelayClose();
  COMPONENT(LiveGameItem, Component, myBtn, myGameTypeName, myName, myTime, myPopular)

 private:
  Weak<Button> myBtn;
  Weak<Label> myGameTypeName, myName, myTime, myPopular;
  Ref<LVGameInfo> myInfo;
};

class LiveGameWallPanel : public Component {
 public:
  int32_t CurrentPage = 0, TotalPage = 0;
  List<Ref<LVGameInfo>> LiveList;
  void Refresh();  // Shows LiveList.
  void Created() override;
  COMPONENT(LiveGameWallPanel, Component, myItemPrefab, myScrollGrid, myEmptyObject)

 private:
  Weak<Node> myItemPrefab, myEmptyObject;
  Weak<ScrollGrid> myScrollGrid;
};

class LiveGamePlayerItem : public Component {
 public:
  Event<const Ref<CharacterEntity>&> OnClick;
  void Init(const Ref<CharacterEntity>& character);
  void Created() override;
  COMPONENT(LiveGamePlayerItem, Component, myNameText, myHeadImage, myBtn)

 private:
  Weak<Label> myNameText;
  Weak<Picture> myHeadImage;
  Weak<Button> myBtn;
  Ref<CharacterEntity> myCharacter;
};

class GameTypeItem : public Component {
 public:
  int32_t GameClassId = 0;
  void Init(const GameInfo& info);
  COMPONENT(GameTypeItem, Component, myGameTypeName, mySelectToggle)

 private:
  Weak<Label> myGameTypeName;
  Weak<Toggle> mySelectToggle;
};

class GameTypeSelect : public Component {
 public:
  int32_t CurrentSelectGameClassId = 0;
  void Started() override;
  COMPONENT(GameTypeSelect, Component, myToggleGroup, myItemPrefab)

 private:
  Weak<ToggleGroupDispatcher> myToggleGroup;
  Weak<Node> myItemPrefab;
};

class GameWaitTimeItem : public Component {
 public:
  int32_t myWaitTime = 0;
  COMPONENT(GameWaitTimeItem, Component, myWaitTime)
};

class MyLiveGamePanel : public Component {
 public:
  int32_t CurrentSelectWaitTime = 0;
  COMPONENT(MyLiveGamePanel, Component, myToggleGroup, myGameTypeSelect, myStartBtn)

 private:
  Weak<ToggleGroupDispatcher> myToggleGroup;
  Weak<GameTypeSelect> myGameTypeSelect;
  Weak<Button> myStartBtn;
};
