#pragma once
// What is kept of a match beside its result: everybody's counts, its record, and a picture of its best player.

#include "core/containers.h"
#include "core/vector.h"
#include "engine/component.h"
#include "engine/draw/geometry.h"

class Bitmap;
class Button;
class FreeSizeBase;
class Label;
class Picture;
class PlayerIcon;
class RawImage;
class ScrollGrid;
struct CharacterCompleteInfo;
struct Sprite;

// One player's row, with the columns of the match's mode.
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
  Weak<Label> myScore, myMvpScore;  // each in a cell of its own
  Weak<PlayerIcon> myIcon;
  Weak<Picture> myGender;
  List<Ref<Sprite>> myGenderList;  // male, female
  Color mySelfNameColor{0, 1, 0, 1};
  std::optional<Color> myNameColor;
  Weak<FreeSizeBase> myFreeSizeRow;
};

// "Win" is the player's side here, and "Lose" the other one, whoever has won.
class GameCompleteDataPanel : public Component {
 public:
  void Created() override;
  void OnOpen();
  void ShowOwnRow();  // and no other of his side
  MESSAGES(OnOpen)
  COMPONENT(GameCompleteDataPanel, Component, myWinText, myLoseTextt, myWinScore, myLoseScore, myCoinObjs, myC4Objs,
            myBallObjs, myKillObj, myDieObj, myAssitObj, myKillFriendObj, myWinScrollGrid, myLoseScrollGrid,
            myWinItemPrefab, myLoseItemPrefab)

 private:
  Weak<Node> myWinText, myLoseTextt, myWinItemPrefab, myLoseItemPrefab;
  Weak<Label> myWinScore, myLoseScore;
  List<Weak<Node>> myCoinObjs, myC4Objs, myBallObjs, myKillObj, myDieObj, myAssitObj, myKillFriendObj;
  Weak<ScrollGrid> myWinScrollGrid, myLoseScrollGrid;
  List<Ref<CharacterCompleteInfo>> myWinCharacters, myLoseCharacters;
};

class GameCompleteDataPanelWrap : public Component {
 public:
  void Started() override;
  void OnOpen();  // again
  MESSAGES(OnOpen)
  COMPONENT(GameCompleteDataPanelWrap, Component, myPanel)

 private:
  Weak<GameCompleteDataPanel> myPanel;
};

// Shown where the match's list keeps records.
class SaveRecordBtn : public Component {
 public:
  void Created() override;
  void BtnClickHandler();
  COMPONENT(SaveRecordBtn, Component, myBtn)

 private:
  Weak<Button> myBtn;
};

// Takes a picture of the screen without its buttons.
class ShareMVPBtn : public Component {
 public:
  void Created() override;
  static Rect CaptureArea(int screenWidth, int screenHeight);  // 16 to 9, in the middle
  COMPONENT(ShareMVPBtn, Component, myBtn, myWindowName, myHideObjs)

 private:
  Routine Capture();
  Weak<Button> myBtn;
  Text myWindowName;
  List<Weak<Node>> myHideObjs;
};
