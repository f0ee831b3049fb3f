#pragma once
// The bag: tabs, a grid of the player's entries, and beside it a pane for the chosen one, by its type.

#include "collection/owned_entries.h"
#include "core/callback.h"
#include "core/event.h"
#include "engine/node.h"
#include "ui/controls/single_request.h"
#include "ui/lists/item_pool.h"

class Button;
class CollectionItemUI;
class Label;
class PlayerBagPanel;
class ScrollGrid;
class ToggleGroupDispatcher;

// One tab, which shows items of certain types.
struct PlayerBagGroup {
  using CollectionBagInfo = OwnedEntry;
  Weak<Node> toggleObject;
  List<CollectionType> collectionTypes;
  DESCRIBE(PlayerBagGroup, toggleObject, collectionTypes)

  List<CollectionBagInfo> InfoList;  // the entries that are listed: first the new ones, then type by type
  int Count() const { return InfoList.Count(); }
  // An index is here a place in InfoList. Null when there is none.
  Ptr<CollectionBagInfo> GetInfo(int index) { return InfoList.HasIndex(index) ? &InfoList[index] : nullptr; }
  CollectionType GetCollectionType(int index) const;
  void RefreshIdList();                // fills InfoList from the player's record
  void NotifyClickCollection() const;  // takes the "new" marks from all items of this tab
};

// A cell of the list: "Bundles/Prefabs/UI/Collection/BagItem".
class PlayerBagItem : public Component {
 public:
  Event<PlayerBagItem&> OnClick;
  OwnedEntry myInfo;
  virtual void Init(int index, const OwnedEntry& info);  // `index` is the entry's place in the list
  int Index() const { return myIndex; }
  int32_t Id() const { return myInfo.Id(); }
  void Active();    // shows the cell as the chosen one
  void DeActive();  // shows it as one that isn't chosen
  void Enable();    // lets it be pressed
  void Disable();   // makes it dark, and deaf to presses
  void ShowLock(bool locked);
  void Created() override;
  COMPONENT(PlayerBagItem, Component, mySlot, myActive, myRedPoint, myDisable, mySelected, myLock, myBtn)

 private:
  void Click();
  Weak<Node> mySlot, myActive, myRedPoint, myDisable, mySelected, myLock;
  Weak<Button> myBtn;
  Weak<CollectionItemUI> myItemUI;
  int myIndex = 0;
};

// The pane beside the list, which shows the chosen entry and sells it. Its derived classes, in bag_panes.cpp, add what
// can be done with each type of item.
class PlayerBagDetailItem : public Component {
 public:
  Event<> OnRefresh;  // The pane has changed what the player owns.
  virtual void Init(PlayerBagPanel& panel, const OwnedEntry& info);
  void InitExpireTime();
  virtual bool CanSell() { return true; }  // asked when "Sell" is pressed; on false it tells the player why
  void SellBtnClickHandler();
  void Created() override;
  COMPONENT(PlayerBagDetailItem, Component, mySlot, myItemName, myDesc, myExpireObjs, myExpireDesc, mySellMoneyObj,
            myKitSellMoney, mySellBtn)

 protected:
  virtual void Sell(int32_t index);    // Sends the request; the player has agreed. `index` is that of the entry.
  Callback<void()> RefreshCallback();  // for requests: raises OnRefresh, if the pane still exists
  int32_t EntryIndex() const;          // the index that the shown entry has in the player's record

  Ptr<const CollectionInfo> collectionInfo;
  OwnedEntry myInfo;
  Weak<PlayerBagPanel> myPanel;
  SingleRequest myRequest;

 private:
  Weak<Node> mySlot, mySellMoneyObj;
  Weak<Label> myItemName, myDesc, myExpireDesc, myKitSellMoney;
  List<Weak<Node>> myExpireObjs;
  Weak<Button> mySellBtn;
  Weak<CollectionItemUI> myItemUI;
};

class PlayerBagPanel : public Component {
 public:
  Ptr<PlayerBagGroup> currentBagGroup;          // the open tab
  Weak<PlayerBagDetailItem> currentDetailItem;  // the pane that is shown
  void RefrashList();
  void RefrashDetailItem();
  void SelectFirstItem();
  void ShowLock(int32_t entryIndex, bool locked);  // without a new list, so that the entry keeps its place

  void OnOpen();
  void OnClose();
  MESSAGES(OnOpen, OnClose)
  void Created() override;
  void Enabled() override;
  COMPONENT(PlayerBagPanel, Component, myToggleGroup, myScrollGrid, myEmptyObj, myItemConfigs, myBagGroups)

 private:
  // The cell and the pane for one type of item. The first of them also serves all types that have none.
  struct ItemConfig {
    CollectionType collectionType{};
    Weak<Node> itemPrefab;
    Weak<PlayerBagDetailItem> detailItem;
    DESCRIBE(ItemConfig, collectionType, itemPrefab, detailItem)
  };
  const ItemConfig& ConfigOf(CollectionType type) const;
  ScrollItemPool& PoolOf(int index);       // the cells for the type of the entry at this place
  PlayerBagItem* CellAt(int index) const;  // null when the place isn't in sight
  void Select(int index);
  void OnToggleChanged(Node* toggle);
  void FollowPlayer();
  Routine RefreshInNextFrame();
  Node* OnGetItem(int index);
  void OnCacheItem(int index, Node& item);
  void OnItemClick(PlayerBagItem& item);

  Weak<ToggleGroupDispatcher> myToggleGroup;
  Weak<ScrollGrid> myScrollGrid;
  Weak<Node> myEmptyObj;
  List<ItemConfig> myItemConfigs;
  List<PlayerBagGroup> myBagGroups;
  Map<CollectionType, std::shared_ptr<ScrollItemPool>> myPools;  // a cell keeps the view of its first type
  int currentItemIndex = 0;
  RoutineSlot myRefresh;
};
