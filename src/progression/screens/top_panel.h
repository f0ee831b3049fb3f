#pragma once
// The leaderboards: that of the ranks and one for each game, of all players or of his friends.

#include "progression/rankings.h"

class Label;
class Picture;
class ScrollGrid;
class Toggle;
class ToggleGroupDispatcher;
struct Sprite;

// A place as a badge.
class TopIcon : public Component {
 public:
  void Init(int32_t index);  // below 0 he has none
  COMPONENT(TopIcon, Component, myTopIconArray, myImage, myIndexText)

 private:
  List<Ref<Sprite>> myTopIconArray;  // the last serves all further places
  Weak<Picture> myImage;
  Weak<Label> myIndexText;
};

// A player's row. It shows what it has parts for: his rank, or his score in a game.
class TopUnit : public Component {
 public:
  void Init(int32_t index, const PlayerBriefInfo& info, TopType topType, int32_t gameId);
  COMPONENT(TopUnit, Component, myNameText, myIcon, myGenderIcon, myTopIcon, myRank, myRankStar, myScoreText)

 private:
  Weak<Label> myNameText, myScoreText;
  Weak<class PlayerIcon> myIcon;
  Weak<Picture> myGenderIcon;
  Weak<TopIcon> myTopIcon;
  Weak<class RankSetter> myRank;
  Weak<class RankStar> myRankStar;
};

// A board: its podium, the list of the others, and the player's own row. One with a week toggle is that of a game.
class TopField : public Component {
 public:
  Callback<void()> OnTopTypeChnanged;
  int32_t currentGameId = 0;

  TopType GetTopType() const;
  void ResetAll();
  void Refresh(const TopManager::Briefs& playerList, const PlayerBriefInfo& myInfo, int32_t myTopRanking);

  void Created() override;
  COMPONENT(TopField, Component, myTopUnits, myTopUnit, mySelfUnit, myScrollGrid, myWeekToggle)

 private:
  List<Weak<TopUnit>> myTopUnits;
  Weak<TopUnit> myTopUnit, mySelfUnit;
  Weak<ScrollGrid> myScrollGrid;
  Weak<Toggle> myWeekToggle;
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
  static inline bool ShowCompetitionTop = false;  // the next opening is on the tournament's tab

  void OnOpen();
  void OnClose();
  MESSAGES(OnOpen, OnClose)
  void Created() override;
  COMPONENT(TopPanel, Component, myToggleDispatcher, myFriendToggle, myHistoryRankObj, myCompetitionToggle,
            myCompetitionTop, topTypeInfos)

 private:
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
  int32_t myAsking = 0;  // counts the boards asked for; answers for earlier ones are dropped
};
