#pragma once
// The shop's window, which has a page for each tab. All ways into it are these two:
//
//   ShopPanel::SwitchToPanel(ShopPanel::DIAMOND);
//   ShopPanel::SwitchToDailyRecommendation("BlackMarket");

#include "core/containers.h"
#include "engine/component.h"

class ToggleGroupDispatcher;

class ShopPanel : public Component {
 public:
  // The tabs.
  static constexpr auto ACTIVITY = "Activity";
  static constexpr auto DAILY_RECOMMENDATION = "DailyRecommendation";
  static constexpr auto HERO = "Hero";
  static constexpr auto DIAMOND = "Diamond";
  static constexpr auto MONEY = "Money";
  static constexpr auto CHEST = "Chest";
  static constexpr auto NIUDAN = "NiuDan";

  static void SwitchToPanel(Text panelName);                 // opens another page when this one has nothing to show
  static void SwitchToDailyRecommendation(const Text& tab);  // `tab` is a type of daily products

  // Each shows the tab if its page has something to show, and tells whether that is so.
  bool UpdateActivityTabButtonVisible();
  bool UpdateNiuDanTabButtonVisible();
  void ToggleChangedHandler(Node* obj);

  void Created() override;
  void Enabled() override;
  void Disabled() override;
  COMPONENT(ShopPanel, Component, myToggleGroup, myAllPanelKeys, myAllPanel)

 private:
  bool ShowTab(std::string_view name, bool shown);  // gives back `shown`

  Weak<ToggleGroupDispatcher> myToggleGroup;
  List<Text> myAllPanelKeys;
  List<Weak<Node>> myAllPanel;
};
