#pragma once
// The window of the snowball battle: the map, which is fetched again every few seconds, and beside it the chosen area
// and the player's own rewards. The rules are in events/snow_ball.h.

#include "events/celebration_manager.h"
#include "events/screens/event_page.h"
#include "events/snow_ball.h"

class PinchableScrollRect;
class ScrollGrid;
class SnowBallPanel;
class ToggleGroupDispatcher;
class UGUITweenColor;

// Calls back when it is touched and released without being dragged.
class ClickWithoutDrag : public Component, public IPressHandler, public IDragHandler, public IClickHandler {
 public:
  Callback<void()> myCallback;
  void OnPointerDown(PointerEvent&) override { dragged = false; }
  void OnBeginDrag(PointerEvent&) override { dragged = true; }
  void OnDrag(PointerEvent&) override {}
  void OnPointerClick(PointerEvent& event) override;
  COMPONENT(ClickWithoutDrag, Component)

 private:
  bool dragged = false;
};

// The base of the window's parts, which find the window by it.
class SnowBallPart : public Component {
 public:
  COMPONENT(SnowBallPart, Component)

 protected:
  SnowBallPanel& BattlePanel() const;
};

// One hexagon of the map.
class SnowBallPanelItem : public SnowBallPart {
 public:
  Vector2 myCoord;
  Ref<SBArea> myArea;
  void Refresh();
  void SetSelected(bool selected);
  void Created() override;
  void Disabled() override;
  COMPONENT(SnowBallPanelItem, SnowBallPart, myButton, myFactionIcon, mySign, mySigns, myHomeGo, mySelectedObj, myCoord,
            myTween)

 private:
  void StopTween();
  Weak<Button> myButton;
  Weak<Picture> myFactionIcon, mySign;
  List<Ref<Sprite>> mySigns;  // by faction
  Weak<Node> myHomeGo, mySelectedObj;
  Weak<UGUITweenColor> myTween;  // runs while the area is full but not occupied yet
  bool tweening = false;
};

// Lies over the map until the player has drawn his faction.
class SnowBallPanelSelectFaction : public SnowBallPart {
 public:
  void Created() override;
  void Enabled() override;
  COMPONENT(SnowBallPanelSelectFaction, SnowBallPart, myBtn, myIcons, myNames, myHints, myResult, myClickToClose)

 private:
  void OnSelectFaction();
  Routine PlaySelect(int32_t faction);
  Weak<Button> myBtn, myClickToClose;
  List<Weak<Picture>> myIcons;
  List<Weak<Label>> myNames;
  List<Weak<Node>> myHints;
  Weak<Label> myResult;
  RoutineSlot mySelecting;
  SingleRequest myRequest;
};

// What the chosen area yields, and how full it is; with the button that throws at it.
class SnowBallPanelAreaInfo : public SnowBallPart {
 public:
  void Refresh(const SBArea& area);
  void Created() override;
  COMPONENT(SnowBallPanelAreaInfo, SnowBallPart, myTitles, myName, myIcon, mySign, mySigns, myHomeIcon, myScore,
            myRewardHint, myThrowBtn, myRewardGrid)

 private:
  void OnThrowClick();
  List<Weak<Label>> myTitles;
  Weak<Label> myName, myScore, myRewardHint;
  Weak<Picture> myIcon;
  Weak<Picture> mySign;       // over a dim icon, in which the faction's sign can't be made out
  List<Ref<Sprite>> mySigns;  // by faction
  Weak<Node> myHomeIcon, myRewardGrid;
  Weak<Button> myThrowBtn;
};

// The players who have thrown the most at the chosen area.
class SnowBallPanelAreaTop : public SnowBallPart {
 public:
  void Init(const Ref<SBArea>& area);
  void OnRep(const SnowBallAreaInfoResponse& rep);
  bool IsVisible() const { return node->IsActiveSelf(); }
  void SetVisible(bool b) { node->SetActive(b); }
  void Created() override;
  COMPONENT(SnowBallPanelAreaTop, SnowBallPart, myScrollGrid, myItemPrefab, myItem)

 private:
  void OnFillItem(int index, Node& row);
  Weak<ScrollGrid> myScrollGrid;
  Weak<Node> myItemPrefab, myItem;
  Ref<SBArea> myArea;
  List<int32_t> myPlayerIds, myScores;
  List<Ref<PlayerBriefInfo>> myBriefs;
  CallbackOwner myAsked;
};

// What the player would get if the battle ended now.
class SnowBallCurrentInfo : public SnowBallPart {
 public:
  void Refresh();
  COMPONENT(SnowBallCurrentInfo, SnowBallPart, myRankDesc, myRewardGrid)

 private:
  Weak<Label> myRankDesc;
  Weak<Node> myRewardGrid;
};

class SnowBallRulePanel : public CelebrationRulePanel {
 public:
  static Ptr<SnowBallRulePanel> Popup(int32_t celId);
  COMPONENT(SnowBallRulePanel, CelebrationRulePanel)
};

class SnowBallPanel : public Component {
 public:
  int32_t myCelebrationId = 0;
  Ptr<const SnowBallConfig> myCfg;
  SBGrid myAreas;
  SBAreas myHomeAreas;
  Ref<SBArea> mySelected;
  SBPlayer myPlayer;  // The player's faction is -1 until it is known.
  int32_t MyRank = -1, WinFaction = -1;
  bool IsEnd = false;   // The battle is over.
  int64_t EndTime = 0;  // ms

  int64_t GetTimeForOccupy() const;  // the servers' time in ms, but no later than the end of the battle
  bool IsOccupied(const SBArea& area) const;
  int32_t KnownFaction(int32_t faction) const;  // the same faction; -1 if the event doesn't have it
  static Text GetFactionName(int32_t faction);
  const Ref<Sprite>& GetFactionIcon(int32_t faction) const;
  static void SetBright(Picture& image, bool bright);
  void SelectArea(const Ref<SBArea>& area, bool requireTop);  // with `requireTop` its best throwers, too
  void OnAreaClick(const Ref<SBArea>& area);
  void Refresh();  // Draws what the last replies have told.

  void Created() override;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(SnowBallPanel, Component, myCelebrationId, myNode2, myBgBtn, mySRClick, mySelectFaction, myAreaInfo,
            myAreaTop, myToggleGroup, myCurrInfo, myFactionIcons, myAreaParent, myFactionImg, mySnowBallCount,
            myRuleBtn, mySR, myHomePoses, myMinZoom, myMaxZoom)

 private:
  Routine Poll();
  void RequestAll();
  void OnReceiveAll(const SnowBallInfoResponse& rep);
  void RequestArea(bool requireTop);
  void OnReceive1AreaInfo(const SnowBallAreaInfoResponse& rep);
  void BgBtnClick();
  void ToggleChangedHandler(Node* toggle);
  void UpdateBallCount();
  void HandleOnThrowBallResult(int32_t errCode, int32_t count, const Ref<SnowBallAreaInfoResponse>& rep);

  Weak<Node> myNode2;       // all that shows only once the player has a faction
  Weak<Node> myAreaParent;  // holds the hexagons
  Weak<Button> myBgBtn, myRuleBtn;
  Weak<ClickWithoutDrag> mySRClick;
  Weak<SnowBallPanelSelectFaction> mySelectFaction;
  Weak<SnowBallPanelAreaInfo> myAreaInfo;
  Weak<SnowBallPanelAreaTop> myAreaTop;
  Weak<ToggleGroupDispatcher> myToggleGroup;
  Weak<SnowBallCurrentInfo> myCurrInfo;
  List<Ref<Sprite>> myFactionIcons;  // by faction; the last one stands for an area without a faction
  Weak<Picture> myFactionImg;
  Weak<Label> mySnowBallCount;
  Weak<PinchableScrollRect> mySR;
  List<Vector2> myHomePoses;  // by faction: where the map must be scrolled so that the home is in sight
  float myMinZoom = 0.5f, myMaxZoom = 2;
  List<Weak<SnowBallPanelItem>> myItems;
  bool requestAllPending = false;  // A request for the whole map waits for its reply.
  bool firstRefresh = false;       // The window has been opened, and no reply has come since.
  bool locateHome = true;          // The map is yet to be scrolled to the player's home.
};
