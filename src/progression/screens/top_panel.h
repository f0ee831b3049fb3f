#pragma once
// The leaderboards: that of the ranks and one for each game, of all players or of his friends.

#include "progression/leaderboards.h"

class Label;
class Picture;
class ScrollGrid;
class Toggle;
class ToggleGroupDispatcher;
struct Sprite;

// A place as a badge.
class TopIcon : public Component {
 public:
  void Init(int32_t place);  // from 1; below 1 the player has none
  COMPONENT(TopIcon, Component, myTopIconArray, myImage, myIndexText, myPos)

 private:
  List<Ref<Sprite>> myTopIconArray;  // the badge of each place; all further places have the last one
  Weak<Picture> myImage;
  Weak<Label> myIndexText;
  List<Vector3> myPos;  // where the number stands: in the badges of the podium, and in all others
};

// A player's row. Each kind of board has its own subclass, which adds the value that the board is ordered by.
class TopUnit : public Component {
 public:
  void Init(int32_t place, const PlayerBriefInfo& info, TopType topType, int32_t gameId);
  COMPONENT(TopUnit, Component, myNameText, myIcon, myTopIcon, Optional, myGenderIcon)

 protected:
  virtual void FillData(const PlayerBriefInfo&, TopType, int32_t /*gameId*/) {}

 private:
  Weak<Label> myNameText;
  Weak<class PlayerIcon> myIcon;
  Weak<Picture> myGenderIcon;
  Weak<TopIcon> myTopIcon;
};

// A board: its podium, the list of the others, and the player's own row. This class is the board of the ranks;
// subclasses are those of the games.
class TopField : public Component {
 public:
  Callback<void()> OnTopTypeChnanged;
  int32_t currentGameId = 0;

  virtual TopType GetTopType() const { return TopType::RankTop; }
  virtual void ResetAll();
  void Refresh(const TopManager::Briefs& playerList, const PlayerBriefInfo& myInfo, int32_t myTopRanking);

  void Created() override;
  COMPONENT(TopField, Component, myTopUnits, myTopUnit, mySelfUnit, myScrollTitle, myScrollGrid, myScrollRect)

 private:
  List<Weak<TopUnit>> myTopUnits;       // the podium
  Weak<TopUnit> myTopUnit, mySelfUnit;  // the row that the list copies, and the player's own
  Weak<Node> myScrollTitle;
  Weak<ScrollGrid> myScrollGrid;
  Weak<class ExtendableHeightScrollRect> myScrollRect;
  TopManager::Briefs myPlayerList;
};

struct TopTypeInfo {
  Weak<Node> toggle;
  Weak<TopField> topField;
  int32_t gameId = 0;
  DESCRIBE(TopTypeInfo, toggle, topField, gameId)
};

class TopPanel : public Component {
 public:
  static inline bool ShowCompetitionTop = false;  // The window opens on the tournament's tab the next time.

  void OnOpen();
  void OnClose();
  MESSAGES(OnOpen, OnClose)
  void Created() override;
  COMPONENT(TopPanel, Component, myToggleDispatcher, myFriendToggle, myHistoryRankObj, myCompetitionToggle,
            myCompetitionTop, topTypeInfos)

 private:
  void ShowHistoryButton();
  void ToggleChangedHandler(Node* selected);
  void RefreshList();
  void ShowAll(const TopManager::Briefs& players);
  void ShowFriends(const TopManager::Briefs& friends);
  void Refresh(const TopManager::Briefs& players, int32_t myTopRanking);

  Weak<ToggleGroupDispatcher> myToggleDispatcher;
  Weak<Toggle> myFriendToggle;
  Weak<Node> myHistoryRankObj, myCompetitionToggle, myCompetitionTop;
  List<TopTypeInfo> topTypeInfos;
  Weak<TopField> currentTopField;
  int32_t myLastRequestNumber = 0;   // Replies to earlier requests are dropped.
  int32_t myShownRequestNumber = 0;  // the last request whose reply is shown
};
