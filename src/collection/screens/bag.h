#pragma once
// The bag: tabs, a grid of the player's entries, and beside it a pane for the chosen one, by its type.

#include "collection/owned_entries.h"
#include "core/callback.h"
#include "ui/controls/single_request.h"
#include "ui/lists/item_pool.h"

class Button;
class CollectionItemUI;
class Label;
class PlayerBagPanel;
class ScrollGrid;
class ToggleGroupDispatcher;

// One tab.
struct PlayerBagGroup {
  using CollectionBagInfo = OwnedEntry;
  Weak<Node> toggleObject;
  List<CollectionType> collectionTypes;
  DESCRIBE(PlayerBagGroup, toggleObject, collectionTypes)

  List<CollectionBagInfo> InfoList;  // all that are new, then type by type
  int Count() const { return InfoList.Count(); }
  Ptr<CollectionBagInfo> GetInfo(int index) { return InfoList.HasIndex(index) ? &InfoList[index] : nullptr; }
  CollectionType GetCollectionType(int index) const;
  void RefreshIdList();
  void NotifyClickCollection() const;
};

// A cell: "Bundles/Prefabs/UI/Collection/BagItem".
class PlayerBagItem : public Component {
 public:
  Event<PlayerBagItem&> OnClick;
  OwnedEntry myInfo;
  virtual void Init(int index, const OwnedEntry& info);
  int Index() const { return myIndex; }
  int32_t Id() const { return myInfo.Id(); }
  void Active();
  void DeActive();
  void Enable();
  void Disable();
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

// What the panes of all types show and do.
class PlayerBagDetailItem : public Component {
 public:
  Event<> OnRefresh;  // it has changed the bag
  virtual void Init(PlayerBagPanel& panel, const OwnedEntry& info);
  void InitExpireTime();
  virtual bool CanSell() { return true; }
  void SellBtnClickHandler();
  void Created() override;
  COMPONENT(PlayerBagDetailItem, Component, mySlot, myItemName, myDesc, myExpireObjs, myExpireDesc, mySellMoneyObj,
            myKitSellMoney, mySellBtn)

 protected:
  virtual void Sell(int32_t index);
  Callback<void()> RefreshCallback();
  int32_t EntryIndex() const;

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
  Ptr<PlayerBagGroup> currentBagGroup;
  Weak<PlayerBagDetailItem> currentDetailItem;
  void RefrashList();
  void RefrashDetailItem();
  void SelectFirstItem();
  void ShowLock(int32_t entryIndex, bool locked);  // in place

  void OnOpen();
  void OnClose();
  MESSAGES(OnOpen, OnClose)
  void Created() override;
  void Enabled() override;
  COMPONENT(PlayerBagPanel, Component, myToggleGroup, myScrollGrid, myEmptyObj, myItemConfigs, myBagGroups)

 private:
  // For a type; the first one also serves those that have none.
  struct ItemConfig {
    CollectionType collectionType{};
    Weak<Node> itemPrefab;
    Weak<PlayerBagDetailItem> detailItem;
    DESCRIBE(ItemConfig, collectionType, itemPrefab, detailItem)
  };
  const ItemConfig& ConfigOf(CollectionType type) const;
  ScrollItemPool& PoolOf(int index);
  PlayerBagItem* CellAt(int index) const;
  void Select(int index);
  void OnToggleChanged(Node* toggle);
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
};
