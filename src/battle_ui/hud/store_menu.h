#pragma once
// The menu that opens when the player steps up to a store in the match. It has a tab for each kind of goods.

#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"
#include "core/vector.h"
#include "ui/controls/quick_taps.h"
#include "ui/controls/single_request.h"

class Button;
class CountdownUI;
class FreeSizeWrap;
class Label;
class Picture;
class StoreMenu;
class ToggleGroupDispatcher;
struct ManualStoreEntity;
struct ProductGroup;
struct StoreEntity;

class StoreMenuManager : public SceneInstance<StoreMenuManager> {
 public:
  void Created() override;
  void Show(const Ref<ManualStoreEntity>& store);
  void Hide(int32_t classID);
  COMPONENT(StoreMenuManager, Component, myMenuPrefab)

 private:
  Weak<Node> myMenuPrefab;
  Map<int32_t, Weak<StoreMenu>> myCacheMenu;  // by the stores' class
};

// One thing on offer; a tap buys it.
class GoodsIcon : public Component {
 public:
  void Created() override;
  void Enabled() override;
  void Disabled() override;
  void Init(int32_t storeID, int32_t classID);
  void Refresh();
  void RefreshTextColor(const StoreEntity& store);
  COMPONENT(GoodsIcon, Component, myIcon, myPrice, myDisableColor, myEnableColor, myClickArea, myName)

 private:
  Weak<Picture> myIcon;
  Weak<Label> myPrice, myName;
  Color myDisableColor, myEnableColor;
  Weak<Node> myClickArea;
  int32_t myStoreID = 0, myClassID = 0;
  Subscriptions mySubscriptions;
  QuickTaps myTaps;
  SingleRequest myRequest;
};

// A group of goods with its name.
class GoodsGrid : public Component {
 public:
  void Init(int32_t storeID, const List<int32_t>& goodsList, const Text& name);
  void Refresh();
  COMPONENT(GoodsGrid, Component, myGrid, myPrefab, myName)

 private:
  Weak<Node> myGrid, myPrefab;
  Weak<Label> myName;
  List<Weak<GoodsIcon>> myObjs;
};

// The page of one tab.
class ManualStoreProductUI : public Component {
 public:
  void Init(int32_t storeId, const ManualStoreEntity& store, const Text& tab);
  void Refresh();
  COMPONENT(ManualStoreProductUI, Component, myParent, myPrefab)

 private:
  Weak<Node> myParent, myPrefab;
};

// The menu of one class of stores.
class StoreMenu : public Component {
 public:
  void Created() override;
  void Init(const Ref<ManualStoreEntity>& store);
  const Ref<ManualStoreEntity>& Store() const { return myStore; }
  void Show();
  void Hide();
  void Refresh();
  void ChangeTab(const Text& tab);
  COMPONENT(StoreMenu, Component, myTabPrefab, myTabGrid, myProductUIPrefab, myContentParent, myToggleGroup,
            myDisableCountdown, myCloseBtn)

 private:
  Weak<Node> myTabPrefab, myTabGrid, myProductUIPrefab;
  Weak<FreeSizeWrap> myContentParent;
  Weak<ToggleGroupDispatcher> myToggleGroup;
  Weak<CountdownUI> myDisableCountdown;  // until the store closes
  Weak<Button> myCloseBtn;
  Weak<ManualStoreProductUI> myCurrPage;
  Map<Text, Weak<ManualStoreProductUI>> myPageDict;
  std::vector<std::pair<Weak<Node>, Text>> myTabsDict;
  Ref<ManualStoreEntity> myStore;
};
