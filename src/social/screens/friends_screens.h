#pragma once
// Lists of other players: a row, a list that is turned page by page, and the window with a tab for each list. Which
// players stand in them is told by social/friends_manager.h.

#include "core/event.h"
#include "social/friends_manager.h"
#include "social/screens/player_row.h"

class FriendRedpoint;
class FriendsList;
class SelectGiveCount;
class ToggleGroupDispatcher;

class FriendsUnit : public PlayerRow {
 public:
  void Fill(const Ref<PlayerBriefInfo>& info, bool isFans);
  void MarkIfAmong(const List<int32_t>& blockedIds);
  void Created() override;
  COMPONENT(FriendsUnit, PlayerRow, myShowDetailWhenClick, myShowChatWhenClick, Optional, myRedPoint, myRelationObj,
            myFollowBtn, myChatBtn, mySelectedObj, myBlockedObj)

 private:
  friend class FriendsPageControl;
  void Click();
  void OpenChat();

  Weak<FriendRedpoint> myRedPoint;
  Weak<Node> myRelationObj, mySelectedObj, myBlockedObj;
  Weak<Button> myFollowBtn, myChatBtn;
  bool myShowDetailWhenClick = true, myShowChatWhenClick = false;
};

// Shows the lists of players page by page. If the template of its rows has a mark for it, one row can be selected.
class FriendsPageControl : public Component {
 public:
  MulAction<> OnSelectedUnitChanged;
  FriendsSortType mySortType = FriendsSortType::FollowTime;

  void ShowFriends(FriendState state, bool keepsSelected = false);
  void ShowGuild() { ShowFriends(FriendState::GuildMember); }
  void ShowSearchPlayers(const Text& searchKey);
  const Ref<PlayerBriefInfo>& SelectedPlayer() const { return mySelectPlayer; }
  void SetSelectedPlayer(const Ref<PlayerBriefInfo>& info);
  void OnClose() { SetSelectedPlayer(nullptr); }

  void Created() override;
  void Enabled() override;
  COMPONENT(FriendsPageControl, Component, myFriendsList, myPrevBtn, myNextBtn, myPageCount)

 private:
  void Changed(FriendState state);
  Routine RefreshStatuses();
  void RenameSelected(const PlayerInfos& newer);

  Weak<FriendsList> myFriendsList;
  Weak<Button> myPrevBtn, myNextBtn;
  int32_t myPageCount = 5;
  Map<FriendState, std::shared_ptr<IFriendPage>> myPageDict;
  FriendState myState = FriendState::Follower;
  bool myWasShown = false;
  Ref<PlayerBriefInfo> mySelectPlayer;  // null while none is selected
  CallbackOwner myShown;                // the owner of the reply with the list
  CallbackOwner mySearch;               // the owner of the reply to a search
  bool myAsksForOther = false;          // The player has asked for another list or page, which is not shown yet.
};

// The lists behind tabs: to talk to somebody, to invite him into the team, or to give him something.
class FriendsPanel : public Component {
 public:
  void InitGive(int32_t colIndex, Callback<void()> onGiveSuccess);
  void ShowOnlyGuild();
  void OnOpen();
  void OnClose();
  MESSAGES(OnOpen, OnClose)
  void Created() override;
  COMPONENT(FriendsPanel, Component, myFollowersObj, myFansObj, myGuildObj, myToggleDispatcher, myBothFollowToggle,
            mySearchField, myFriendsPageUI, Optional, myDropDown, myGiveBtn, mySelectGiveCount)

 private:
  void Select(Node& tab);
  void Show();
  void Give();

  Weak<Toggle> myFollowersObj, myFansObj, myGuildObj, myBothFollowToggle;
  Weak<ToggleGroupDispatcher> myToggleDispatcher;
  Weak<InputField> mySearchField;
  Weak<FriendsPageControl> myFriendsPageUI;
  Weak<DropDown> myDropDown;
  Weak<Button> myGiveBtn;
  Weak<SelectGiveCount> mySelectGiveCount;
  int32_t myGiveCollectionIndex = 0;
  Callback<void()> OnGiveSuccess;
};
