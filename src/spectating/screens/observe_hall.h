#pragma once
// Where matches are found to be watched: a window of tabs, each a list of live matches and then recorded ones.

#include "spectating/screens/observe_items.h"

class ScrollGrid;
class ToggleGroupDispatcher;
struct LVGameInfoListResponse;

class ObserveHallPanel : public Component {
 public:
  static inline Text sLastPanelName;  // the key of the tab that was chosen last
  static void OpenLastPanel();
  void SwitchToLastPanel();  // of one that is open

  void Created() override;
  void Started() override;
  COMPONENT(ObserveHallPanel, Component, myToggleGroup, myAllPanelKeys, myAllPanel, myGMBtn)

 private:
  void ShowPage(Node* toggle);
  Weak<ToggleGroupDispatcher> myToggleGroup;
  List<Text> myAllPanelKeys;  // the names of the toggles
  List<Weak<Node>> myAllPanel;
  Weak<Node> myGMBtn;
};

class ObserveHallPanel_Base : public Component {
 public:
  virtual bool ListsByPlayer() const { return false; }  // each live entry names whom to watch
  void ShowEmpty(bool empty);
  void Created() override;
  void Enabled() override;
  COMPONENT(ObserveHallPanel_Base, Component, myCommon)

 protected:
  virtual ObserveTab Tab() const { return {}; }
  virtual void Request() {}  // whenever it is shown
  virtual bool Repeats() const { return true; }
  virtual void FillVideo(ObserveListPanelItem& item, const Ref<LVGameInfo>& video);
  void SetLiveMatches(const LVGameInfoListResponse& rep);
  void SetVideosAndShow(const LVGameInfoListResponse& rep);  // and shows all
  void Refresh();

  List<Ref<LVGameInfo>> myLiveList, myVideoList;
  List<int32_t> myLiveObserveCountList, myLiveFriendList;

 private:
  Routine KeepFresh();
  void FillItem(int index, Node& row);
  Weak<Node> myCommon, myItemPrefab, myEmptyObject;
  Weak<ScrollGrid> myScrollGrid;
};

class ObserveHallPanel_Me : public ObserveHallPanel_Base {
 public:
  void UpdateItems();
  COMPONENT(ObserveHallPanel_Me, ObserveHallPanel_Base)

 private:
  ObserveTab Tab() const override { return ObserveTab::Me; }
  void Request() override { UpdateItems(); }
  bool Repeats() const override { return false; }
};
