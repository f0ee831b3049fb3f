#pragma once
// The windows that show what the player has been given. Others don't open them, but hand the rewards to
// LobbyUIRoot::PopupRewardInQueue, which chooses the window and waits for its turn.

#include "collection/collection_manager.h"
#include "core/callback.h"
#include "engine/component.h"
#include "ui/lists/item_pool.h"

class Button;
class CollectionItemUI;
class GridGroup;
class Label;
class Picture;
class QualityColor;
class RewardModel;
class ScrollGrid;
class UGUITweener;
struct AffectPropItemInfo;
struct ChestRewardData;

// One reward: the item, how long it lasts, and the money that the player got if he had it already.
class CollectionRewardItemUI : public Component {
 public:
  virtual void Init(const ChestRewardData& data);
  void SetClickShowDesc();  // A click explains the item. That is so from Init on.
  void LetClicksThrough();  // Clicks go to what lies below it, such as a button.
  COMPONENT(CollectionRewardItemUI, Component, mySlot, myAgiotageObj, myPlayerItemImage, myMoneyText, myNameText,
            myExpireObj, myExpireText, Optional, myModel, myPurpleLight, myGoldLight)

 private:
  Weak<Node> mySlot, myAgiotageObj, myExpireObj;
  Weak<Node> myPurpleLight, myGoldLight;  // behind what is of that quality
  Weak<RewardModel> myModel;              // takes the place of the slot for items that it can show
  Weak<Picture> myPlayerItemImage;
  Weak<Label> myMoneyText, myNameText, myExpireText;
  Weak<CollectionItemUI> myCollectionUI;
};

// Shows up to twelve rewards, all in sight.
class CollectionRewardDialog : public Component {
 public:
  void Init(const List<Ref<ChestRewardData>>& rewardList);
  COMPONENT(CollectionRewardDialog, Component, myTypeList, myItemPrefabs, myDefItemPrefab, myRewardCount, mySlotScale,
            myGridColCount, myGrid, mySlot, myOpenBtn, Optional, myCannotOpenObj, myUsualStage, myLargeStage)

 private:
  void LayOut(int32_t count);
  void OfferToOpen(const ChestRewardData& reward);  // adds a button that leads on, if the reward is a kit or a choice

  List<CollectionType> myTypeList;
  List<Weak<Node>> myItemPrefabs;
  Weak<Node> myDefItemPrefab, mySlot, myCannotOpenObj;
  // The usual stage is hidden, and the large one shown, when one reward of myTypeList fills the screen. In a template
  // without a usual stage none ever does.
  List<Weak<Node>> myUsualStage;
  Weak<Node> myLargeStage;
  // Layouts: from so many rewards on, there are so many columns, and the cells have this size.
  List<int32_t> myRewardCount, myGridColCount;
  List<float> mySlotScale;
  Weak<GridGroup> myGrid;
  Weak<Button> myOpenBtn;
};

// Shows any number of rewards, in a list that scrolls.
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
  // By type, since a cell that is used again can only show another item of the same type.
  Map<CollectionType, std::shared_ptr<ScrollItemPool>> myItemPoolDict;
};

// One item of a package that the player is about to buy. `count` is how many of it he gets; `have` tells that he has
// the item already.
class CollectionPackageItem : public Component {
 public:
  void Init(const CollectionInfo& info, int32_t count, bool have);
  COMPONENT(CollectionPackageItem, Component, myNameText, myCountText, myIcon, myHaveObj, myProductQuality)

 private:
  Weak<Label> myNameText, myCountText;
  Weak<Picture> myIcon;
  Weak<Node> myHaveObj;
  Weak<QualityColor> myProductQuality;
};

// Tells by how much an item has raised something when it was used. It fades and closes by itself.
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

// Leaves out rewards whose items the client doesn't know, and logs them.
List<Ref<ChestRewardData>> WithoutUnknownItems(const List<Ref<ChestRewardData>>& rewards);
