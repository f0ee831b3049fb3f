#pragma once
// The window of the snowball battle: the map, which is fetched again every few seconds, and the sections at its side.

#include "events/celebration_manager.h"
#include "events/screens/event_page.h"
#include "events/snow_ball.h"

class PinchableScrollRect;
class ScrollGrid;
class SnowBallPanel;
class ToggleGroupDispatcher;
class UGUITweenColor;

// Tells of a touch that didn't move what it touched.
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

// What lies in the window knows it.
class SnowBallPart : public Component {
 public:
  COMPONENT(SnowBallPart, Component)

 protected:
  SnowBallPanel& BattlePanel() const;
};

// One hexagon.
class SnowBallPanelItem : public SnowBallPart {
 public:
  Vector2 myCoord;
  Ref<SBArea> myArea;
  void Refresh();
  void SetSelected(bool selected);
  void Created() override;
  void Disabled() override;
  COMPONENT(SnowBallPanelItem, SnowBallPart, myButton, myFactionIcon, myHomeGo, mySelectedObj, myCoord, myTween)

 private:
  void StopTween();
  Weak<Button> myButton;
  Weak<Picture> myFactionIcon;
  Weak<Node> myHomeGo, mySelectedObj;
  Weak<UGUITweenColor> myTween;  // while its occupation time runs
  bool tweening = false;
};

// Over the map until the player has been given his faction.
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

class SnowBallPanelAreaInfo : public SnowBallPart {
 public:
  void Refresh(const SBArea& area);
  void Created() override;
  COMPONENT(SnowBallPanelAreaInfo, SnowBallPart, myTitles, myName, myIcon, myHomeIcon, myScore, myRewardHint,
            myThrowBtn, myRewardGrid)

 private:
  void OnThrowClick();
  List<Weak<Label>> myTitles;
  Weak<Label> myName, myScore, myRewardHint;
  Weak<Picture> myIcon;
  Weak<Node> myHomeIcon, myRewardGrid;
  Weak<Button> myThrowBtn;
};

// Who has thrown the most at an area.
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
  SBPlayer myPlayer;  // his faction is -1 until it is known
  int32_t MyRank = -1, WinFaction = -1;
  bool IsEnd = false;
  int64_t EndTime = 0;

  int64_t GetTimeForOccupy() const;  // it stands still once the battle is over
  bool IsOccupied(const SBArea& area) const;
  int32_t KnownFaction(int32_t faction) const;  // -1 for one that the event doesn't have
  static Text GetFactionName(int32_t faction);
  const Ref<Sprite>& GetFactionIcon(int32_t faction) const;
  static void SetBright(Picture& image, bool bright);
  void SelectArea(const Ref<SBArea>& area, bool requireTop);
  void OnAreaClick(const Ref<SBArea>& area);
  void Refresh();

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

  Weak<Node> myNode2, myAreaParent;  // what shows once he has a faction, and where the hexagons lie
  Weak<Button> myBgBtn, myRuleBtn;
  Weak<ClickWithoutDrag> mySRClick;
  Weak<SnowBallPanelSelectFaction> mySelectFaction;
  Weak<SnowBallPanelAreaInfo> myAreaInfo;
  Weak<SnowBallPanelAreaTop> myAreaTop;
  Weak<ToggleGroupDispatcher> myToggleGroup;
  Weak<SnowBallCurrentInfo> myCurrInfo;
  List<Ref<Sprite>> myFactionIcons;  // the last one is nobody's
  Weak<Picture> myFactionImg;
  Weak<Label> mySnowBallCount;
  Weak<PinchableScrollRect> mySR;
  List<Vector2> myHomePoses;  // of the map, so that each faction's home is in sight
  float myMinZoom = 0.5f, myMaxZoom = 2;
  List<Weak<SnowBallPanelItem>> myItems;
  bool requestAllPending = false, firstRefresh = false, locateHome = true;
};
