#pragma once
// The table with everybody's counts in a match that is over.

#include "core/containers.h"
#include "core/vector.h"
#include "engine/component.h"

class FreeSizeBase;
class Label;
class Picture;
class PlayerIcon;
class ScrollGrid;
struct CharacterCompleteInfo;
struct Sprite;

// The row of one player. Its columns depend on the mode of the match.
class CompleteDataItem : public Component {
 public:
  void Init(const CharacterCompleteInfo& info);
  COMPONENT(CompleteDataItem, Component, myName, myIcon, myGender, myGenderList, myKillCount, myDieCount, myHelpCount,
            myKillFriendCount, myCoinCount, myTotalCoinCount, myPlaceC4Count, myDisposeC4Count, myBallPointCount,
            myBallAssistCount, myBallStealCount, myBallOlongCount, myScore, myMvpScore, mySelfNameColor, Optional,
            myFreeSizeRow)

 private:
  Weak<Label> myName, myKillCount, myDieCount, myHelpCount, myKillFriendCount, myCoinCount, myTotalCoinCount;
  Weak<Label> myPlaceC4Count, myDisposeC4Count, myBallPointCount, myBallAssistCount, myBallStealCount, myBallOlongCount;
  Weak<Label> myScore, myMvpScore;  // one of them is shown, each in a cell of its own
  Weak<PlayerIcon> myIcon;
  Weak<Picture> myGender;
  List<Ref<Sprite>> myGenderList;  // male, female
  Color mySelfNameColor{0, 1, 0, 1};
  std::optional<Color> myNameColor;  // the template's colour, for the names of the others
  Weak<FreeSizeBase> myFreeSizeRow;
};

// The table. In the names of its parts "Win" stands for the player's side and "Lose" for the other one, whoever has
// won.
class GameCompleteDataPanel : public Component {
 public:
  void Created() override;
  void OnOpen();
  void ShowOwnRow();  // shows only the player's own row
  MESSAGES(OnOpen)
  COMPONENT(GameCompleteDataPanel, Component, myWinText, myLoseTextt, myWinScore, myLoseScore, myCoinObjs, myC4Objs,
            myBallObjs, myKillObj, myDieObj, myAssitObj, myKillFriendObj, myWinScrollGrid, myLoseScrollGrid,
            myWinItemPrefab, myLoseItemPrefab)

 private:
  void ShowRows();
  Weak<Node> myWinText, myLoseTextt, myWinItemPrefab, myLoseItemPrefab;
  Weak<Label> myWinScore, myLoseScore;
  List<Weak<Node>> myCoinObjs, myC4Objs, myBallObjs, myKillObj, myDieObj, myAssitObj, myKillFriendObj;
  Weak<ScrollGrid> myWinScrollGrid, myLoseScrollGrid;
  List<Ref<CharacterCompleteInfo>> myWinCharacters, myLoseCharacters;
};

// The player's own row, as a window of its own.
class GameCompleteDataPanelWrap : public Component {
 public:
  void Started() override;
  void OnOpen();  // The window may be opened again.
  MESSAGES(OnOpen)
  COMPONENT(GameCompleteDataPanelWrap, Component, myPanel)

 private:
  Weak<GameCompleteDataPanel> myPanel;
};
