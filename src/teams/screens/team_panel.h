#pragma once
// The window of the player's team with its parts. It never changes the team: each control sends a request, and what
// comes of it is told by the TeamManager.

#include "core/callback.h"
#include "core/containers.h"
#include "engine/node.h"
#include "ui/controls/single_request.h"

class Animator;
class Button;
class ChatBtn;
class ChatMonitorPanel;
class ChatSenderUI;
class FreeSizeBase;
class Label;
class PanelBtnBackItem;
class PanelTitleItem;
class Picture;
class RemoteIcon;
class ScrollView;
class TeamPanel;
struct ChatMessageInfo;
struct Team;
struct TeamPlayerInfo;
struct TeamRow;

// One seat.
class TeamCharacterItem : public Component {
 public:
  Ref<TeamPlayerInfo> myPlayerInfo;  // null while the seat is free
  int32_t myIndex = 0, myFaction = 0;
  void Init(int32_t faction, int32_t index, const Ref<TeamPlayerInfo>& playerInfo);
  void SetTitle();
  void RefreshReady();
  COMPONENT(TeamCharacterItem, Component, myPlayerImage, myNameText, mySelfNameText, myShowDotLen, myLeaderObj,
            myEmpytObj, Optional, myTitleText, myMeObj, myRobotObj, myReadyObj, myReadCover, myFigure, myInGameObj)

 private:
  Weak<RemoteIcon> myPlayerImage;
  Weak<Picture> myFigure;  // the hero who stands there for the member
  Weak<Label> myNameText, mySelfNameText, myTitleText;
  int32_t myShowDotLen = 0;  // Of names with more characters only the first 3 are shown; 0 shows all in full.
  Weak<Node> myLeaderObj, myMeObj, myRobotObj, myEmpytObj, myReadyObj;
  Weak<Node> myReadCover;  // only in teams whose sides have leaders: shown while the side has confirmed it is complete
  Weak<Node> myInGameObj;  // says that the member still plays the match which this player has left
};

// Names some seats below it, such as "Captain": seat IndexList[i] is called PosList[i].
class TeamPosTitle : public Component {
 public:
  List<int32_t> IndexList;
  List<Text> PosList;
  COMPONENT(TeamPosTitle, Component, IndexList, PosList)
};

// A speech bubble over a seat, with what its member has just written in the chat.
class TeamBubble : public Component {
 public:
  Vector3 myOffset;
  void Set(int32_t playerId, const Text& text);
  void Hide();
  COMPONENT(TeamBubble, Component, myBg, myText, myOffset, myDelayDeactiveSeconds, myMeColor, myOtherColor, Optional,
            myFreeSizeText, myFreeSizeBg, myAnimator)

 private:
  Weak<Picture> myBg;
  Weak<Label> myText;
  float myDelayDeactiveSeconds = 4;
  Color myMeColor, myOtherColor;
  Weak<FreeSizeBase> myFreeSizeText, myFreeSizeBg;
  Weak<Animator> myAnimator;
};

// The menu over a seat: what the player can do with the member who sits there.
class TeamSubMenu : public Component {
 public:
  Vector3 myOffset;
  void Init(TeamPanel& teamPanel, TeamCharacterItem& item);
  bool OffersAnything() const;  // False if there is nothing that the player can do with that member.
  void Created() override;
  COMPONENT(TeamSubMenu, Component, myKickBtn, myExchangeBtn, myAddFriendBtn, myOffset)

 private:
  void KickBtnClickHandler();
  void ExchangeBtnClickHandler();
  void ShowSwitchMsg();
  void AddFriendBtnHandler();
  Weak<Button> myKickBtn, myExchangeBtn, myAddFriendBtn;
  Weak<TeamCharacterItem> myItem;
  Weak<TeamPanel> myTeamPanel;
  int32_t myAskedId = 0;        // the member whom the player has last asked for his seat; 0 for none
  double myLastSwitchTime = 0;  // when that was
};

class TeamAddAudienceBtn : public Component {
 public:
  void Init(const Team& team);
  COMPONENT(TeamAddAudienceBtn, Component, myLeaderOpen, myLeaderClose, myTeamView)

 private:
  Weak<Node> myLeaderOpen, myLeaderClose, myTeamView;
};

class TeamPanelAudience : public Component {
 public:
  Weak<Node> myAudienceGrid, myCharacterItemPrefab;
  void Refresh();
  void UpdateAudienceBtn();
  void Created() override;
  COMPONENT(TeamPanelAudience, Component, myTeamPanel, myAddAudienceBtn, myAudienceListGo, myAudienceSR, myAudienceGrid,
            myLeftArrow, myRightArrow, myCharacterItemPrefab)

 private:
  void AudienceBtnClickHandler();
  void OnScrollRectValueChanged(Vector2 position);
  Weak<TeamPanel> myTeamPanel;
  Weak<TeamAddAudienceBtn> myAddAudienceBtn;
  Weak<Node> myAudienceListGo, myLeftArrow, myRightArrow;
  Weak<ScrollView> myAudienceSR;
};

// Where its node stands in each of a window's layouts, which have names.
class UIPosConfig : public Component {
 public:
  struct Info {
    Text name;
    Vector3 pos;
    DESCRIBE(Info, name, pos)
  };
  void SetPos(std::string_view name);
  COMPONENT(UIPosConfig, Component, myList)

 private:
  List<Info> myList;
};

// Switches a window to another layout.
class UIPosManager : public Component {
 public:
  static constexpr std::string_view DEFAULT = "default", WITH_AUDIENCE = "withAudience";
  void SetPos(std::string_view name);  // moves all nodes with a UIPosConfig that lay below it at the first call
  COMPONENT(UIPosManager, Component)

 private:
  List<Weak<UIPosConfig>> myList;
};

class TeamPanel : public Component {
 public:
  Ref<Team> myTeam;
  bool myOpenTeamHallPanelOnClose = false;

  void Refresh();
  TeamCharacterItem* FindCharacterItem(int32_t playerId) const;
  void ShowBubble(int32_t playerId, const Text& content);
  void CloseSubMenu();
  void AudienceBtnClickHandler();
  void DelayDoClose();
  MESSAGES(AudienceBtnClickHandler)

  void Created() override;
  void Enabled() override;
  void Started() override;
  void Disabled() override;
  COMPONENT(TeamPanel, Component, myTeamCharacterItemPrefabList, myTitleItem, myTeamIDText, myBtnBackItem, myStartBtn,
            myStartObj, myReadyBtn, myReadyObj, myUnreadyBtn, myUnreadyObj, myGridList, myCenterGrid, myCoutScaleList,
            myAddRobotBtnList, myPublishRoomIDBtn, myInviteBtn, myExitBtn, myRowCompleteBtn, myRowUnCompleteBtn,
            myPrivateBG, mySearchBG, mySubMenu, myBubblePrefab, myBubbleParent, myUIPosMgr, myAudienceStuff,
            myCloseText, myNotFullStartText, myChatBtn, myChatMonitorPanel, Optional, myAnimator, myChatSenderUI)

 private:
  void Listen();
  void ShowTeam();
  void ShowChat();
  void MessageUpdateHandler(uint32_t channelId, const List<Ref<ChatMessageInfo>>& messages);
  void ShowGrids();
  void PlaceRows();
  void CreateItemForTeamRow(const TeamRow& row, Node& grid);
  Node& GetPrefab(int32_t faction) const;
  void ShowLayout();
  void UpdateItemList();
  void UpdateStartBtn();
  void UpdateReadyBtn();
  void UpdateRowBtns();
  void UpdateAddRobotBtn();
  void UpdateBG();
  void RefreshAllReadyFlag();
  void UpdateBubblePos(int32_t playerId);
  void RaiseAboveOthers(const TeamBubble& bubble);
  void RemoveBubble(int32_t playerId);

  void TeamItemClickHandler(TeamCharacterItem& item);
  void ShowSubMenu(TeamCharacterItem& item);
  void HandleOnStart();
  void AddRobot(size_t button);
  void PublishRoomIDBtnClickHandler();
  void InviteBtnClickHandler();
  void OnExitClick();
  void OnRowCompleteClick();
  void HandleOnClose();
  void DoClose();
  void DoCloseAndCheckOpenTeamHallPanel();
  void Close();

  void HandleOnTeamCreate();
  void HandleOnTeamJoin(const Ref<TeamPlayerInfo>& info, int32_t faction, int32_t index);
  void HandleOnTeamLeave(int32_t playerId);
  void HandleOnSeatsChanged(std::initializer_list<int32_t> playerIds);
  void TeamReadyChanged(bool allChanged, int32_t faction, int32_t index);
  void HandleOnDismissed(const Text& key, bool immediate);
  Routine CloseUnlessCovered();
  void HandleOnAudienceFactionChange(bool isAdd);

  List<Weak<Node>> myTeamCharacterItemPrefabList;  // by faction
  Weak<PanelTitleItem> myTitleItem;
  Weak<Label> myTeamIDText;
  Weak<PanelBtnBackItem> myBtnBackItem;
  Weak<Button> myStartBtn, myReadyBtn, myUnreadyBtn, myPublishRoomIDBtn, myInviteBtn, myExitBtn, myRowCompleteBtn,
      myRowUnCompleteBtn;
  double myStartCameAt = -1;  // when the player has become the leader of this team, in FrameTime::realNow
  Weak<Node> myStartObj, myReadyObj, myUnreadyObj, myCenterGrid, mySearchBG, myBubblePrefab, myBubbleParent;
  List<Weak<Node>> myGridList, myPrivateBG;
  List<Vector2> myCoutScaleList;  // A row is scaled by the y of the first entry whose x is above its number of seats.
  List<Weak<Button>> myAddRobotBtnList;
  Weak<TeamSubMenu> mySubMenu;
  Weak<ChatSenderUI> myChatSenderUI;
  Weak<ChatBtn> myChatBtn;
  Weak<ChatMonitorPanel> myChatMonitorPanel;
  Weak<Animator> myAnimator;
  Weak<UIPosManager> myUIPosMgr;
  Weak<TeamPanelAudience> myAudienceStuff;
  Text myCloseText = "msg_leave_team", myNotFullStartText;

  Map<int32_t, List<Weak<TeamCharacterItem>>> myCharacterItemList;  // by faction
  Map<int32_t, Weak<TeamBubble>> myBubbleDict;                      // by player
  uint32_t myChannelId = 0;
  bool myStarted = false;
  CallbackOwner myShown;         // the owner of its listeners
  SingleRequest myStartRequest;  // Until its reply has come, further taps send nothing.
};

// Whether the team has other real players, and ends for them if the player leaves it.
bool EndsForOthers(const Team& team);
// Asks the player whether to leave his team. `key` is the text of the question. He is also warned if he would end the
// team for the others.
void AskToLeave(const Team& team, Callback<void()> leave, std::string_view key);
