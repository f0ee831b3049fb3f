#pragma once
// The windows that show what the player has been given; LobbyUIRoot chooses among them.

#include "collection/collection_manager.h"
#include "core/callback.h"
#include "engine/component.h"
#include "ui/controls/single_request.h"
#include "ui/lists/item_pool.h"

class Button;
class CollectionItemUI;
class GridGroup;
class Label;
class Picture;
class QualityColor;
class RewardModel;
class ScrollGrid;
class ToggleGroupDispatcher;
class UGUITweener;
struct AffectPropItemInfo;
struct ChestRewardData;

// One reward: the item, what was paid in its place, and how long it lasts.
class CollectionRewardItemUI : public Component {
 public:
  virtual void Init(const ChestRewardData& data);
  void SetClickShowDesc();
  void LetClicksThrough();  // to what it lies on
  COMPONENT(CollectionRewardItemUI, Component, mySlot, myAgiotageObj, myPlayerItemImage, myMoneyText, myNameText,
            myExpireObj, myExpireText, Optional, myModel)

 private:
  Weak<Node> mySlot, myAgiotageObj, myExpireObj;
  Weak<RewardModel> myModel;  // in place of the slot for what it can show
  Weak<Picture> myPlayerItemImage;
  Weak<Label> myMoneyText, myNameText, myExpireText;
  Weak<CollectionItemUI> myCollectionUI;
};

// Up to twelve, all in sight.
class CollectionRewardDialog : public Component {
 public:
  void Init(const List<Ref<ChestRewardData>>& rewardList);
  COMPONENT(CollectionRewardDialog, Component, myTypeList, myItemPrefabs, myDefItemPrefab, myRewardCount, mySlotScale,
            myGridColCount, myGrid, mySlot, myOpenBtn, Optional, myCannotOpenObj)

 private:
  void LayOut(int32_t count);
  void OfferToOpen(const ChestRewardData& reward);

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

// One item of a package that is about to be bought.
class CollectionPackageItem : public Component {
 public:
  void Init(const CollectionInfo& info, bool have);
  COMPONENT(CollectionPackageItem, Component, myNameText, myIcon, myHaveObj, myProductQuality)

 private:
  Weak<Label> myNameText;
  Weak<Picture> myIcon;
  Weak<Node> myHaveObj;
  Weak<QualityColor> myProductQuality;
};

// What a used item has raised; it fades and closes by itself.
class AffectPropItemRewardPanel : public Component {
 public:
  void Init(const AffectPropItemInfo& info);
  void OnOpen();
  MESSAGES(OnOpen)
  void Created() override;
  COMPONENT(AffectPropItemRewardPanel, Component, myMemoText, myValueText, myIconImagee, myTween)

 private:
  void OnFinish();
  Weak<Label> myMemoText, myValueText;
  Weak<Picture> myIconImagee;
  Weak<UGUITweener> myTween;
};

// The choice that one of the player's entries offers.
class SelectableItemPanel : public Component {
 public:
  void Init(int32_t index, Callback<void()> callback = {});  // which is called once he has chosen
  void Created() override;
  COMPONENT(SelectableItemPanel, Component, myDefPrefab, myTypeList, myToggleGroup, myTogglePrefab, myExistPrefab,
            myCannotSelectObj, myPlayerItemText, myStr, myConfirmBtn, Optional, myPrefabList)

 private:
  void AddOption(const CollectionInfo& info, int32_t count);
  void HandleOnConfirmClick();
  void DoSelect(int32_t id);

  Weak<Node> myDefPrefab, myTogglePrefab, myExistPrefab, myCannotSelectObj;
  List<CollectionType> myTypeList;
  List<Weak<Node>> myPrefabList, myToggleList;
  Weak<ToggleGroupDispatcher> myToggleGroup;
  Weak<Label> myPlayerItemText;
  Text myStr;
  Weak<Button> myConfirmBtn;
  int32_t myIndex = 0;
  List<int32_t> myIdList;
  Callback<void()> myCallback;
  SingleRequest myRequest;
  bool myCanSelect = false;
};

List<Ref<ChestRewardData>> KnownRewards(const List<Ref<ChestRewardData>>& rewards);  // the others are logged
