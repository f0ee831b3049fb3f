#pragma once
// The shop's page of products that change each day, with a tab for each of their types; see shop/daily_products.h.

#include "core/containers.h"
#include "engine/component.h"
#include "ui/controls/single_request.h"
#include "ui/refresh_time.h"

class Button;
class CountdownUI;
class DisplayProductUnit;
class ToggleGroupDispatcher;
struct SlotRule;

class DailyProductPanel : public Component {
 public:
  // The types for which the page does something special.
  static constexpr auto BLACK_MARKET = "BlackMarket";
  static constexpr auto ITEM = "Item";
  static constexpr auto TOY = "Toy";

  void SwitchToTab(const Text& tab);  // by the type's name; a hidden tab is shown then
  Text GetCurSelect();                // the type of the open tab; empty for none
  void RefreshProduct(const Text& dailyProductType);

  void Created() override;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(DailyProductPanel, Component, myGrid, myPrefab, mySelloutPrefab, myLockPrefab, myExistPrefab, myRefreshObj,
            myCountdownUI, myRefreshBtn, myGroup, myTabGroup, myTabPrefab, myProductObj, myDisplayObj, myDisplayUnits)

 private:
  void FollowPlayer();
  void TabChanged(Node* tab);
  void Rebuild();                  // draws the open tab by the player's record
  void Fetch();                    // asks the server for the products, and draws them
  void RebuildOrFetch();           // the latter if the server has drawn new products since
  Routine FetchWhenDue();          // does so when the server has drawn new ones
  void RebuildWhenOffersChange();  // with a sale, a new day, or a product that is sold only for a season
  void CloseOutdatedOffer(const Text& type);
  bool FillGrid(const Text& type);  // whether the player waits for new products, so that the page counts down to them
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
  List<std::pair<int32_t, int32_t>> myShownProducts;  // the id and count in each slot; the id is 0 for an empty one
  RoutineSlot myRefreshCorotine;
  RefreshTime myNextOffers;
  SingleRequest myRefreshRequest;
};
