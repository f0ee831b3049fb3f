#pragma once
// The shop's page of daily products, with a tab for each of their types.

#include "core/containers.h"
#include "engine/component.h"

class Button;
class CountdownUI;
class DisplayProductUnit;
class ToggleGroupDispatcher;
struct SlotRule;

class DailyProductPanel : public Component {
 public:
  static constexpr auto BLACK_MARKET = "BlackMarket", ITEM = "Item", TOY = "Toy";

  void SwitchToTab(const Text& tab);  // also to a hidden one
  Text GetCurSelect();
  void RefreshProduct(const Text& dailyProductType);

  void Created() override;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(DailyProductPanel, Component, myGrid, myPrefab, mySelloutPrefab, myLockPrefab, myExistPrefab, myRefreshObj,
            myCountdownUI, myRefreshBtn, myGroup, myTabGroup, myTabPrefab, myProductObj, myDisplayObj, myDisplayUnits)

 private:
  void FollowPlayer();
  void TabChanged(Node* tab);
  void Rebuild();
  void Fetch();
  Routine FetchWhenDue();
  bool FillGrid(const Text& type);  // whether its products change
  void AddCell(const Text& type, const SlotRule& rule);
  void FillShowcase();
  void AskToRefresh();

  Weak<Node> myGrid, myPrefab, mySelloutPrefab, myLockPrefab, myExistPrefab, myRefreshObj, myTabGroup, myTabPrefab;
  Weak<Node> myProductObj, myDisplayObj;
  Weak<CountdownUI> myCountdownUI;
  Weak<Button> myRefreshBtn;
  Weak<ToggleGroupDispatcher> myGroup;
  List<Weak<DisplayProductUnit>> myDisplayUnits;
  List<Weak<Node>> myTabList;
  RoutineSlot myRefreshCorotine;
};
