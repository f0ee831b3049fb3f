#pragma once
// The hall: the window in which players find matches to watch. Each of its tabs lists live matches and below them
// recorded ones. A tab is a class derived from ObserveHallPanel_Base, which says what to ask the server for.

#include "spectating/screens/observe_items.h"

class ScrollGrid;
class ToggleGroupDispatcher;
struct LVGameInfoListResponse;

class ObserveHallPanel : public Component {
 public:
  static inline Text sLastPanelName;  // the tab that the player has chosen last; kept while the window is closed
  static void OpenLastPanel();        // Opens the window with that tab.
  void SwitchToLastPanel();

  void Created() override;
  void Started() override;
  COMPONENT(ObserveHallPanel, Component, myToggleGroup, myAllPanelKeys, myAllPanel, myGMBtn)

 private:
  void ShowPage(Node* toggle);
  Weak<ToggleGroupDispatcher> myToggleGroup;
  List<Text> myAllPanelKeys;    // the names of the tabs' toggles,
  List<Weak<Node>> myAllPanel;  // and the tabs' pages in the same order
  Weak<Node> myGMBtn;
};

class ObserveHallPanel_Base : public Component {
 public:
  virtual bool ListsByPlayer() const { return false; }  // Each live entry is about one player in the match.
  void ShowEmpty(bool empty);
  void Created() override;
  void Enabled() override;
  COMPONENT(ObserveHallPanel_Base, Component, myCommon)

 protected:
  virtual ObserveTab Tab() const { return {}; }
  virtual void Request() {}                      // Asks the server for the lists. Called when the tab is shown,
  virtual bool Repeats() const { return true; }  // and, if this is true, every 10 seconds after that.
  virtual void FillVideo(ObserveListPanelItem& item, const Ref<LVGameInfo>& video);
  void SetLiveMatches(const LVGameInfoListResponse& rep);    // Keeps them, and shows nothing yet.
  void SetVideosAndShow(const LVGameInfoListResponse& rep);  // Keeps them, and shows both lists.
  void Refresh();

  List<Ref<LVGameInfo>> myLiveList, myVideoList;
  List<int32_t> myLiveObserveCountList, myLiveFriendList;  // as in LVGameInfoListResponse

 private:
  Routine KeepFresh();
  void FillItem(int index, Node& row);
  Weak<Node> myCommon, myItemPrefab, myEmptyObject;
  Weak<ScrollGrid> myScrollGrid;
};

// The matches that the player has saved.
class ObserveHallPanel_Me : public ObserveHallPanel_Base {
 public:
  void UpdateItems();
  void Enabled() override;
  COMPONENT(ObserveHallPanel_Me, ObserveHallPanel_Base)

 private:
  ObserveTab Tab() const override { return ObserveTab::Me; }
  void Request() override { UpdateItems(); }
  bool Repeats() const override { return false; }
};
