#pragma once
// The window of all that can be collected, a type at a time. It has a tab for each type, a list of all items of the
// type, a preview of the chosen one, and a bar below it to buy or to wear that.

#include "collection/new_marks.h"
#include "core/callback.h"
#include "ui/controls/single_request.h"
#include "ui/refresh_time.h"

class Animator;
class Button;
class CollectionModelPanel;
class CollectionShowPanel;
class Label;

// A tab.
class CollectionTypeBtn : public Component, public ICollectionNewMark {
 public:
  void Init(CollectionType type, Callback<void(CollectionType)> onClick);
  void DoSelect(bool selected);
  void BeforeNewCollectionUpdate() override { showNew = false; }
  void OnNewCollectionUpdate(int32_t index, const CollectionInfo& info) override;
  void AfterNewCollectionUpdate() override;
  void Started() override;
  COMPONENT(CollectionTypeBtn, Component, myTypeText, myBtn, mySelectedObjs, myNewObj, Optional, myUnSelectedObjs)

 private:
  List<Weak<Label>> myTypeText;
  Weak<Button> myBtn;
  List<Weak<Node>> mySelectedObjs, myUnSelectedObjs, myNewObj;
  CollectionType myType{};
  bool showNew = false;
};

// One item of the list, whether the player has it or not.
class CollectionItem : public Component {
 public:
  // Others only read these two.
  Ptr<const CollectionInfo> myInfo;
  bool myOwned = false;
  virtual void Init(const CollectionInfo& info, Callback<void(CollectionItem&)> onClick);
  virtual bool IsNewCollection() const;  // whether it has the "new" mark
  void UpdateContent();
  // Shows whether it is the chosen one. An item that the player lacks can't be chosen: nothing happens then, and the
  // result is false.
  bool DoSelect(bool selected);
  COMPONENT(CollectionItem, Component, myBtn, myNewObj, myImage, Optional, mySelectedObjs, myUnSelectedObjs, myNameText,
            myNoOwnObj, myOwnObj, myEquipObj, myCanBuyObj, myCannotBuyObj, myPlayerItemTypeImage, myPriceText)

 protected:
  virtual Ref<Sprite> GetSprite() const;

 private:
  void HandlePlayerUpdate();
  void Click();
  Weak<Button> myBtn;
  List<Weak<Node>> mySelectedObjs, myUnSelectedObjs, myNoOwnObj, myOwnObj, myEquipObj, myCanBuyObj, myCannotBuyObj;
  List<Weak<Label>> myNameText, myPriceText;
  List<Weak<Picture>> myPlayerItemTypeImage, myImage;
  Weak<Node> myNewObj;
  Callback<void(CollectionItem&)> OnClick;
};

class CollectionItemListPanel : public Component {
 public:
  virtual void Init(CollectionType type);  // lists all items of the type, and chooses the first that the player has
  virtual void UpdateContent();
  virtual void Select(CollectionItem& item);
  void Enabled() override { UpdateContent(); }
  COMPONENT(CollectionItemListPanel, Component, myTypeList, myItemTemplates, mySlot)

 private:
  List<CollectionType> myTypeList;
  List<Weak<Node>> myItemTemplates;
  Weak<Node> mySlot;
  List<Weak<CollectionItem>> myItemList;
  Weak<CollectionItem> myItem;
  RefreshTime myNextPrices;
};

// The bar below the preview.
class CollectionBuyEquipPanel : public Component {
 public:
  virtual void Init(const CollectionInfo& info);
  virtual bool CanBuy() const;
  Text GetExpireTimeString() const;  // until when the player has the item, in brackets; empty when he has it for good
  void Created() override;
  COMPONENT(CollectionBuyEquipPanel, Component, myPriceObj, myPlayerItemImage, myPriceText, myBuyObj, myBuyBtn,
            myCannotBuyObj, myOwnObj, myEquipObj, myEquipBtn, myEquipedObj, myAnimator, myMoneyNotEnoughAnim)

 private:
  void FollowPlayer();
  void Redraw();
  void Buy();
  Weak<Node> myPriceObj, myBuyObj, myCannotBuyObj, myEquipObj, myEquipedObj;
  Weak<Picture> myPlayerItemImage;
  Weak<Label> myPriceText, myOwnObj;
  Weak<Button> myBuyBtn, myEquipBtn;
  Weak<Animator> myAnimator;
  Text myMoneyNotEnoughAnim = "money";  // plays in place of the purchase when the player can't pay the price
  Ptr<const CollectionInfo> myInfo;
  SingleRequest myRequest;
  RefreshTime myNextPrice;  // when a sale begins or ends
};

class CollectionPanel : public SceneInstance<CollectionPanel> {
 public:
  Weak<CollectionModelPanel> myModelPanel;
  void Select(CollectionType type);             // opens the tab of this type
  void SelectItem(const CollectionItem& item);  // shows an item in the preview and the bar
  void ShowActiveEffect();                      // plays the effect of an item that has just been bought
  void OnClose();
  MESSAGES(OnClose)
  void Created() override;
  void Enabled() override;
  COMPONENT(CollectionPanel, Component, myTypeList, myTypeBtnTemplates, myPanelTemplates, myTypeBtnSlot, myPanelSlot,
            myDefaultShowPanel, myItemListPanel, myModelPanel, myBuyPanel, myActiveEffect, myEditEmotionBtn,
            myEditToyBtn)

 private:
  void EditSlots();  // opens the window that puts emotions or toys into the slots of a match
  List<CollectionType> myTypeList;
  List<CollectionType> myHasClickBtns;  // types whose tabs have been open, so that their "new" marks go at the end
  List<Weak<Node>> myTypeBtnTemplates, myPanelTemplates;  // one for each type of myTypeList: its tab, and its preview
  Weak<Node> myTypeBtnSlot, myPanelSlot, myActiveEffect;
  Weak<Node> myDefaultShowPanel;  // stands in place of the preview as long as no item is chosen
  Weak<CollectionItemListPanel> myItemListPanel;
  Weak<CollectionBuyEquipPanel> myBuyPanel;
  Weak<Button> myEditEmotionBtn, myEditToyBtn;
  CollectionType myType = CollectionType::None;
  Weak<CollectionShowPanel> myShowPanel;
  List<Weak<CollectionTypeBtn>> myBtnList;
  Map<CollectionType, Weak<CollectionShowPanel>> myShowPanelDict;
};
