#pragma once
// The windows that show what the player has been given; LobbyUIRoot chooses among them.

#include "collection/collection_manager.h"
#include "engine/component.h"
#include "ui/lists/item_pool.h"

class Button;
class CollectionItemUI;
class GridGroup;
class Label;
class Picture;
class ScrollGrid;
struct ChestRewardData;

// One reward: the item, what was paid in its place, and how long it lasts.
class CollectionRewardItemUI : public Component {
 public:
  virtual void Init(const ChestRewardData& data);
  void SetClickShowDesc();
  COMPONENT(CollectionRewardItemUI, Component, mySlot, myAgiotageObj, myPlayerItemImage, myMoneyText, myNameText,
            myExpireObj, myExpireText)

 private:
  Weak<Node> mySlot, myAgiotageObj, myExpireObj;
  Weak<Picture> myPlayerItemImage;
  Weak<Label> myMoneyText, myNameText, myExpireText;
  Weak<CollectionItemUI> myCollectionUI;
};

// Up to twelve, all in sight.
class CollectionRewardDialog : public Component {
 public:
  void Init(const List<Ref<ChestRewardData>>& rewardList);
  COMPONENT(CollectionRewardDialog, Component, myTypeList, myItemPrefabs, myDefItemPrefab, myRewardCount, mySlotScale,
            myGridColCount, myGrid, mySlot, myOpenBtn, myCannotOpenObj)

 private:
  void LayOut(int32_t count);

  List<CollectionType> myTypeList;
  List<Weak<Node>> myItemPrefabs;
  Weak<Node> myDefItemPrefab, mySlot, myCannotOpenObj;
  List<int32_t> myRewardCount, myGridColCount;  // from so many rewards on, so many columns
  List<float> mySlotScale;
  Weak<GridGroup> myGrid;
  Weak<Button> myOpenBtn;
};

// Any number, in a list that scrolls.
class MuchCollectionRewardDialog : public Component {
 public:
  void Init(const List<Ref<ChestRewardData>>& rewardList);
  void Created() override;
  COMPONENT(MuchCollectionRewardDialog, Component, myItemPrefab, myScrollGrid)

 private:
  Node* MyScrollGrid_OnGetItem(int index);
  void MyScrollGrid_OnCacheItem(int index, Node& item);
  ScrollItemPool& PoolOf(int index);

  Weak<Node> myItemPrefab;
  Weak<ScrollGrid> myScrollGrid;
  List<Ref<ChestRewardData>> myRewardList;
  Map<CollectionType, std::shared_ptr<ScrollItemPool>> myItemPoolDict;  // a cell keeps the view of its first type
};
