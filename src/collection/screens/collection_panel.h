#pragma once
// The window of all that can be collected, a type at a time: tabs, a list, a preview, and a bar to buy or to wear.

#include "collection/new_marks.h"
#include "core/callback.h"

class Animator;
class Button;
class CollectionModelPanel;
class CollectionShowPanel;
class Label;

class CollectionTypeBtn : public Component, public ICollectionNewMark {
 public:
  void Init(CollectionType type, Callback<void(CollectionType)> onClick);
  void DoSelect(bool b);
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

// One item of the list, owned or not.
class CollectionItem : public Component {
 public:
  Ptr<const CollectionInfo> myInfo;  // both for reading
  bool myOwned = false;
  virtual void Init(const CollectionInfo& info, Callback<void(CollectionItem&)> onClick);
  virtual bool IsNewCollection() const;
  void UpdateContent();
  bool DoSelect(bool b);  // false for one that he lacks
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
  virtual void Init(CollectionType type);  // selects the first that he has
  virtual void UpdateContent();
  virtual void Select(CollectionItem& item);
  COMPONENT(CollectionItemListPanel, Component, myTypeList, myItemTemplates, mySlot)

 private:
  List<CollectionType> myTypeList;
  List<Weak<Node>> myItemTemplates;
  Weak<Node> mySlot;
  List<Weak<CollectionItem>> myItemList;
  Weak<CollectionItem> myItem;
};

class CollectionBuyEquipPanel : public Component {
 public:
  virtual void Init(const CollectionInfo& info);
  virtual bool CanBuy() const;
  Text GetExpireTimeString() const;
  void Created() override;
  COMPONENT(CollectionBuyEquipPanel, Component, myPriceObj, myPlayerItemImage, myPriceText, myBuyObj, myBuyBtn,
            myCannotBuyObj, myOwnObj, myEquipObj, myEquipBtn, myEquipedObj, myAnimator, myMoneyNotEnoughAnim)

 private:
  void Redraw();
  void Buy();
  Weak<Node> myPriceObj, myBuyObj, myCannotBuyObj, myEquipObj, myEquipedObj;
  Weak<Picture> myPlayerItemImage;
  Weak<Label> myPriceText, myOwnObj;
  Weak<Button> myBuyBtn, myEquipBtn;
  Weak<Animator> myAnimator;
  Text myMoneyNotEnoughAnim = "money";
  Ptr<const CollectionInfo> myInfo;
};

class CollectionPanel : public SceneInstance<CollectionPanel> {
 public:
  Weak<CollectionModelPanel> myModelPanel;
  void Select(CollectionType type);
  void SelectItem(const CollectionItem& item);
  void ShowActiveEffect();
  void OnClose();
  MESSAGES(OnClose)
  void Created() override;
  void Enabled() override;
  COMPONENT(CollectionPanel, Component, myTypeList, myTypeBtnTemplates, myPanelTemplates, myTypeBtnSlot, myPanelSlot,
            myDefaultShowPanel, myItemListPanel, myModelPanel, myBuyPanel, myActiveEffect, myEditEmotionBtn,
            myEditToyBtn)

 private:
  void EditSlots();
  List<CollectionType> myTypeList, myHasClickBtns;
  List<Weak<Node>> myTypeBtnTemplates, myPanelTemplates;  // by type
  Weak<Node> myTypeBtnSlot, myPanelSlot, myDefaultShowPanel, myActiveEffect;
  Weak<CollectionItemListPanel> myItemListPanel;
  Weak<CollectionBuyEquipPanel> myBuyPanel;
  Weak<Button> myEditEmotionBtn, myEditToyBtn;
  CollectionType myType = CollectionType::None;
  Weak<CollectionShowPanel> myShowPanel;
  List<Weak<CollectionTypeBtn>> myBtnList;
  Map<CollectionType, Weak<CollectionShowPanel>> myShowPanelDict;
};
