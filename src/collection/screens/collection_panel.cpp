/*
 * Runs the window in which the player looks through his items by type, buys them and puts them on.
 * A tab calls CollectionPanel::Select, which brings up the preview for that type and has the list
 * build its cells. The list picks the first owned item and reports it by SelectItem, as it does
 * later for a clicked cell, and from there the item goes to the buy and equip bar and to the
 * preview. Cells and bar listen to the player's record and redraw themselves. The previews for
 * models share one stage that belongs to the window, so each must show or hide it for itself.
 */
#include "collection/screens/collection_panel.h"

#include "account/me.h"
#include "battle/triggers/effect_handle.h"
#include "battle_ui/hud/emote_lists.h"
#include "collection/collection_requests.h"
#include "collection/item_state.h"
#include "collection/new_marks.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/model_panels.h"
#include "lobby/extra_animation_manager.h"
#include "lobby/ui_models.h"
#include "model/entity_info.h"
#include "model/game_entity_manager.h"
#include "shop/activity_manager.h"
#include "social/emotions.h"
#include "ui/parts.h"

// ---- cells of the list for certain types of items

class CollectionItemImage : public CollectionItem {
 public:
  // Behaves just as its base does and differs only in the component name.
  COMPONENT(CollectionItemImage, CollectionItem)
};

// Takes its picture from the entity's record instead of the item's row.
class CollectionItemSkin : public CollectionItem {
 public:
  COMPONENT(CollectionItemSkin, CollectionItem)

 private:
  Ref<Sprite> GetSprite() const override;
};

// Has the picture of a skin cell, but a wider rule for the "new" mark.
class CollectionItemCharacter : public CollectionItemSkin {
 public:
  COMPONENT(CollectionItemCharacter, CollectionItemSkin)

 private:
  bool IsNewCollection() const override;
};

class CollectionItemEmotion : public CollectionItem {
 public:
  COMPONENT(CollectionItemEmotion, CollectionItem)

 private:
  Ref<Sprite> GetSprite() const override;
};

// ---- previews for certain types of items

class CollectionShowPanel : public Component {
 public:
  // Overrides call this first, because it sets myInfo and makes the node active, and their own
  // steps need both.
  virtual void Show(const CollectionInfo& info);
  COMPONENT(CollectionShowPanel, Component, myNameText, myDescText)

 protected:
  // The window's one stage for models. It is hidden when another type is chosen, so who uses it must show it again.
  static CollectionModelPanel& Models() { return *CollectionPanel::Instance()->myModelPanel; }
  // The item shown last. A figure that finishes loading late acts out this one, not the one for
  // which loading began.
  Ptr<const CollectionInfo> myInfo;

 private:
  Weak<Label> myNameText, myDescText;
};

// For what a hero does, such as a pose: a plain figure acts it out.
class CollectionShowPanelActor : public CollectionShowPanel {
 public:
  void Show(const CollectionInfo& info) override;
  COMPONENT(CollectionShowPanelActor, CollectionShowPanel, myCharacterId)

 private:
  // Does nothing here, so that a plain CollectionShowPanelActor only shows the figure.
  virtual void Act(Node& /*model*/) {}
  void ActIfFigureIsThere();
  int32_t myCharacterId = Const::BLACK_MAN_ID;
};

class CollectionShowPanelCompleteAction : public CollectionShowPanelActor {
 public:
  void Disabled() override;
  COMPONENT(CollectionShowPanelCompleteAction, CollectionShowPanelActor)

 private:
  void Act(Node& model) override;
  // Kept so that the running effect can be ended when another item is chosen or the preview is
  // hidden.
  EffectHandle myTriggerObj;
};

class CollectionShowPanelExtraAnimation : public CollectionShowPanelActor {
 public:
  COMPONENT(CollectionShowPanelExtraAnimation, CollectionShowPanelActor)

 private:
  void Act(Node& model) override;
};

class CollectionShowPanelEmotion : public CollectionShowPanel {
 public:
  COMPONENT(CollectionShowPanelEmotion, CollectionShowPanel, myImage, myGif)

 private:
  void Show(const CollectionInfo& info) override;
  Weak<Picture> myImage;
  Weak<GifEmotionItem> myGif;
};

class CollectionShowPanelGameToy : public CollectionShowPanel {
 public:
  COMPONENT(CollectionShowPanelGameToy, CollectionShowPanel)

 private:
  void Show(const CollectionInfo& info) override;
};

REGISTER_COMPONENT(CollectionTypeBtn)
REGISTER_COMPONENT(CollectionItem)
REGISTER_COMPONENT(CollectionItemImage)
REGISTER_COMPONENT(CollectionItemSkin)
REGISTER_COMPONENT(CollectionItemCharacter)
REGISTER_COMPONENT(CollectionItemEmotion)
REGISTER_COMPONENT(CollectionItemListPanel)
REGISTER_COMPONENT(CollectionBuyEquipPanel)
REGISTER_COMPONENT(CollectionShowPanel)
REGISTER_COMPONENT(CollectionShowPanelActor)
REGISTER_COMPONENT(CollectionShowPanelCompleteAction)
REGISTER_COMPONENT(CollectionShowPanelExtraAnimation)
REGISTER_COMPONENT(CollectionShowPanelEmotion)
REGISTER_COMPONENT(CollectionShowPanelGameToy)
REGISTER_COMPONENT(CollectionPanel)

// The price in the currency that the item's row names first; 0 for none.
static int32_t PriceOf(const CollectionInfo& info) {
  // A negative result is raised to 0, so -1 is shown as 0.
  return std::max(0, ItemState::Price(info.Id, info.PreferBuyItemType()));
}

// ---- the window

void CollectionPanel::Created() {
  // Must come before the first selection, since the list and the previews reach the window by
  // Instance().
  SetInstance();
  // The lists run in parallel: entry i of myTypeList has its tab in myTypeBtnTemplates[i] and its
  // preview in myPanelTemplates[i]. A new type needs an entry at the same place in each.
  for (size_t i = 0; i < myTypeList.size(); ++i) {
    auto tab = UIUtils::Instantiate(*myTypeBtnTemplates[i], *myTypeBtnSlot)->Get<CollectionTypeBtn>();
    tab->Init(myTypeList[i], {this, &CollectionPanel::Select});
    myBtnList.push_back(tab);
  }
  // One handler serves both buttons, as EditSlots passes on the type of the open tab.
  myEditEmotionBtn->OnClick.Add(this, &CollectionPanel::EditSlots);
  myEditToyBtn->OnClick.Add(this, &CollectionPanel::EditSlots);
}

// Each time the window is shown it starts at the first tab, so myTypeList must not be empty.
void CollectionPanel::Enabled() { Select(myTypeList[0]); }

// Clears everything that belongs to the old type before it builds the new one. If the player owns
// nothing of the new type, no item gets chosen, and the default preview stays with the bar hidden.
void CollectionPanel::Select(CollectionType type) {
  int typeIndex = myTypeList.IndexOf(type);
  for (int i = 0; i < myBtnList.Count(); ++i) myBtnList[i]->DoSelect(i == typeIndex);

  // Nothing is chosen yet of the new type.
  Parts::Show(myShowPanel, false);
  myShowPanel = nullptr;
  myModelPanel->Hide();
  Parts::Show(myDefaultShowPanel, true);
  Parts::Show(myBuyPanel, false);
  Parts::Show(myActiveEffect, false);
  myType = type;
  // A type without a tab has index -1 and must not reach the template list below. By then all tabs
  // are unselected.
  if (typeIndex < 0) return;

  // The reference points into the dictionary, so the assignment below also stores the preview
  // there. Each type's preview is made on its first use and then kept.
  auto& preview = myShowPanelDict[type];
  if (!preview)
    preview =
        UIUtils::Instantiate(*myPanelTemplates[typeIndex], *myPanelSlot, /*resize=*/true)->Get<CollectionShowPanel>();
  // Must be set before the list's Init, which can come back into SelectItem at once and use it
  // there.
  myShowPanel = preview;
  myItemListPanel->Init(type);  // This chooses an item, which the preview then shows.
  if (!myHasClickBtns.contains(type)) myHasClickBtns.push_back(type);  // Its "new" marks go when the window closes.
  Parts::Show(myEditEmotionBtn, type == CollectionType::Emotion);
  Parts::Show(myEditToyBtn, type == CollectionType::GameToy);
}

// Reached only through the list's Select, and only for an item that the player owns.
void CollectionPanel::SelectItem(const CollectionItem& item) {
  Parts::Show(myBuyPanel, true);
  myBuyPanel->Init(*item.myInfo);
  Parts::Show(myDefaultShowPanel, false);
  if (myShowPanel) myShowPanel->Show(*item.myInfo);
}

// The bar calls this after a purchase. Select hides the effect again when the tab changes.
void CollectionPanel::ShowActiveEffect() { Parts::Replay(myActiveEffect); }

// What stood in the tabs that the player has opened is no longer new.
void CollectionPanel::OnClose() {
  // The list is emptied afterwards, so that the next visit counts only the tabs opened then.
  NewMarks().RemoveNewCollectionTypes(myHasClickBtns);
  myHasClickBtns.clear();
}

void CollectionPanel::EditSlots() { WindowManager::Open<SelectCommonEmotionPanel>()->Init(myType); }

void CollectionTypeBtn::Started() { NewMarks().Register(*this); }

void CollectionTypeBtn::Init(CollectionType type, Callback<void(CollectionType)> onClick) {
  myType = type;
  for (auto& text : myTypeText) text->text = LanguageManager::GetEnumName(type);
  // The type is captured by value, since the parameter is gone by the time of a click.
  myBtn->OnClick.Add(this, [=] { onClick(type); });
}

void CollectionTypeBtn::DoSelect(bool selected) {
  Parts::Show(mySelectedObjs, selected);
  Parts::Show(myUnSelectedObjs, !selected);
}

void CollectionTypeBtn::OnNewCollectionUpdate(int32_t, const CollectionInfo& info) {
  // A new skin marks the tab of the heroes as well as that of the skins. The reverse doesn't hold:
  // a new hero leaves the tab of the skins unmarked.
  bool isHeroesSkin = myType == CollectionType::Character && info.CollectionType == CollectionType::CharacterSkin;
  if (info.CollectionType == myType || isHeroesSkin) showNew = true;
}

void CollectionTypeBtn::AfterNewCollectionUpdate() { Parts::Show(myNewObj, showNew); }

// ---- the list

void CollectionItemListPanel::Init(CollectionType type) {
  mySlot->DestroyChildren();
  myItemList.clear();
  myItem = nullptr;
  // The list has its own myTypeList, parallel to myItemTemplates. The type must be in it, as the
  // index isn't checked.
  auto& shape = *myItemTemplates[myTypeList.IndexOf(type)];
  auto items = CollectionManager::GetCollectionsByType(type);
  Sort(items, [](auto& a, auto& b) { return a->Id < b->Id; });
  for (auto& info : items) {
    auto item = UIUtils::Instantiate(shape, *mySlot)->Get<CollectionItem>();
    item->Init(*info, {this, &CollectionItemListPanel::Select});
    myItemList.push_back(item);
  }
  // myOwned was set by each cell's Init just above. If no cell is owned, nothing is selected and
  // the window isn't told of an item.
  auto firstOwned = std::ranges::find_if(myItemList, [](auto& item) { return item->myOwned; });
  if (firstOwned != myItemList.end()) Select(**firstOwned);
}

void CollectionItemListPanel::UpdateContent() {
  for (auto& item : myItemList) item->UpdateContent();
  // The timer calls this method again at the next price change, and that call sets the timer anew.
  myNextPrices.Set(*this, ActivityManager::Instance()->NextChange(), [this] { UpdateContent(); });
}

void CollectionItemListPanel::Select(CollectionItem& item) {
  // The old cell is unselected first. In the other order, a second click on the same cell would
  // leave it unmarked.
  if (myItem) myItem->DoSelect(/*selected=*/false);
  myItem = &item;
  if (item.DoSelect(/*selected=*/true)) CollectionPanel::Instance()->SelectItem(item);
}

// Keeps a pointer to `info`, not a copy, so the row must outlive the cell. myInfo has to be set
// before GetSprite and HandlePlayerUpdate, which read it.
void CollectionItem::Init(const CollectionInfo& info, Callback<void(CollectionItem&)> onClick) {
  myInfo = &info;
  OnClick = std::move(onClick);
  myBtn->OnClick.Add(this, &CollectionItem::Click);
  for (auto& text : myNameText) text->text = LanguageManager::GetText(info.Name);
  for (auto& image : myImage) image->sprite = GetSprite();
  // Without a player the cell stays unfilled until his record arrives by the event below.
  if (MeManager::MainPlayer()) HandlePlayerUpdate();
  MeManager::Instance()->OnPlayerUpdate.Add(this, &CollectionItem::HandlePlayerUpdate);
}

// Called with each new record of the player, whose events must be listened to anew.
void CollectionItem::HandlePlayerUpdate() {
  auto cameOrWent = [this](Player&, int32_t, const CollectionInfo& info, int32_t) {
    if (info.Id == myInfo->Id) UpdateContent();
  };
  Me().OnCollectionActive.Add(this, cameOrWent);
  Me().OnCollectionRemove.Add(this, cameOrWent);
  Me().OnCollectionEquip.Add(this, [this](Player&, CollectionType, int32_t id) {
    // The mark on the cell still tells the state before the change. If item 5 is worn and the
    // player puts on 6, cell 5 redraws because its mark is shown, cell 6 because the id matches,
    // and cell 7 does nothing.
    bool wasWorn = !myEquipObj.empty() && Parts::IsShown(myEquipObj[0]);
    if (id == myInfo->Id || wasWorn) UpdateContent();  // Another item may have taken this one's place.
  });
  UpdateContent();
}

void CollectionItem::UpdateContent() {
  myOwned = ItemState::IsOwned(Me(), *myInfo);
  // Cells of items that the player lacks can't be pressed, so Click is for owned ones.
  myBtn->interactable = myOwned;
  Parts::Show(myOwnObj, myOwned);
  Parts::Show(myNoOwnObj, !myOwned);
  Parts::Show(myNewObj, IsNewCollection());
  Parts::Show(myEquipObj, Me().IsCollectionEquip(myInfo->Id, myInfo->CollectionType));
  // A cell is in one of three states: owned, on sale, or neither. An owned item never counts as on
  // sale here, even if the shop still offers it.
  bool onSale = !myOwned && ItemState::CanBuyNow(*myInfo);
  Parts::Show(myCanBuyObj, onSale);
  Parts::Show(myCannotBuyObj, !myOwned && !onSale);
  if (!onSale) return;
  for (auto& text : myPriceText) text->text = ToText(PriceOf(*myInfo));
  for (auto& image : myPlayerItemTypeImage)
    Parts::SetSprite(image, UIUtils::GetPlayerItemSpriteName(myInfo->PreferBuyItemType()));
}

// False, and nothing changes, if the player hasn't got the item that is to be selected.
bool CollectionItem::DoSelect(bool selected) {
  // Only selecting needs ownership. Unselecting must work even for an item that has been lost in
  // the meantime.
  if (selected && !myOwned) return false;
  Parts::Show(mySelectedObjs, selected);
  Parts::Show(myUnSelectedObjs, !selected);
  return true;
}

void CollectionItem::Click() {
  OnClick(*this);
  if (!Parts::IsShown(myNewObj)) return;
  NewMarks().RemoveNewCollectionsById(myInfo->Id);
  // Asks again instead of just hiding the mark: a skin whose hero is still new remains marked
  // after its own entry is gone.
  myNewObj->SetActive(IsNewCollection());
}

bool CollectionItem::IsNewCollection() const {
  return myOwned && ItemState::IsNew(Me(), myInfo->Id, myInfo->CollectionType);
}

// A skin is also new as long as its hero is.
bool CollectionItemCharacter::IsNewCollection() const {
  // The second test doesn't ask whether the player has the skin, so one that he lacks is marked
  // too while its hero is new.
  return CollectionItem::IsNewCollection() || ItemState::IsNew(Me(), myInfo->CharacterId, CollectionType::Character);
}

Ref<Sprite> CollectionItem::GetSprite() const { return ResourceManager::LoadSprite(myInfo->Icon); }

Ref<Sprite> CollectionItemSkin::GetSprite() const {
  return ResourceManager::LoadSprite(GameEntityManager::GetEntityInfo(myInfo->Id)->Icon);
}

Ref<Sprite> CollectionItemEmotion::GetSprite() const { return EmotionManager::GetSprite(myInfo->Id); }

// ---- the bar

void CollectionBuyEquipPanel::Created() {
  // Connected once for all items. The handlers read myInfo when pressed, so Init only has to
  // exchange it, and it must have run before the first press.
  myBuyBtn->OnClick.Add(this, &CollectionBuyEquipPanel::Buy);
  myEquipBtn->OnClick.Add(
      this, [this] { OperPlayerCollectionEquip::DoOperation(myInfo->Id, {this, &CollectionBuyEquipPanel::Redraw}); });
}

void CollectionBuyEquipPanel::Init(const CollectionInfo& info) {
  myInfo = &info;
  Parts::SetSprite(myPlayerItemImage, UIUtils::GetPlayerItemSpriteName(info.PreferBuyItemType()));
  if (MeManager::MainPlayer()) FollowPlayer();
  MeManager::Instance()->OnPlayerUpdate.Add(this, &CollectionBuyEquipPanel::FollowPlayer);
}

// Called with each new record of the player, whose events must be listened to anew.
void CollectionBuyEquipPanel::FollowPlayer() {
  // Unlike the cells, the bar doesn't compare ids: it redraws when any item comes or goes.
  Me().OnCollectionActive.Add(this, [this](auto&&...) { Redraw(); });  // The item may be a gift.
  Me().OnCollectionRemove.Add(this, [this](auto&&...) { Redraw(); });  // A lent item has run out.
  Redraw();
}

bool CollectionBuyEquipPanel::CanBuy() const { return ItemState::CanBuyNow(*myInfo); }

// The conditions exclude each other, so the bar shows one state: on sale, not for sale, can be put
// on, worn, or merely owned. For example, an owned item that can be worn but isn't gives wearable
// = true and worn = false, and only myEquipObj shows.
void CollectionBuyEquipPanel::Redraw() {
  bool owned = Me().ExistCollection(myInfo->Id), onSale = !owned && CanBuy();
  bool wearable = owned && Player::CanCollectionEquip(*myInfo);
  bool worn = wearable && Me().IsCollectionEquip(myInfo->Id, myInfo->CollectionType);
  Parts::SetText(myPriceText, ToText(PriceOf(*myInfo)));
  Parts::Show(myPriceObj, onSale);
  Parts::Show(myBuyObj, onSale);
  Parts::Show(myCannotBuyObj, !owned && !onSale);
  Parts::Show(myEquipObj, wearable && !worn);
  Parts::Show(myEquipedObj, worn);
  Parts::Show(myOwnObj, owned && !wearable);
  myOwnObj->text = LanguageManager::GetText("collection_actived") + GetExpireTimeString();
  myNextPrice.Set(*this, ActivityManager::Instance()->NextChange(), [this] { Redraw(); });
}

// In brackets, or empty.
Text CollectionBuyEquipPanel::GetExpireTimeString() const {
  Text timeLeft = ItemParts::TimeLeft(*myInfo);
  // A time left of "3 days" becomes "（3 days）". An item without a time limit in its text gets no
  // empty brackets.
  return timeLeft.empty() ? timeLeft : Format("（{0}）", timeLeft);
}

void CollectionBuyEquipPanel::Buy() {
  auto currency = myInfo->PreferBuyItemType();
  // Too little money ends the purchase before any request is made: with 50 against a price of 60
  // only the animation plays. An amount equal to the price is enough.
  if (Me().GetPlayerItem(currency) < PriceOf(*myInfo)) return Parts::Play(myAnimator, myMoneyNotEnoughAnim);
  auto bought = [] { CollectionPanel::Instance()->ShowActiveEffect(); };
  // The lambda holds `currency` and `bought` by reference, so it has to run before Buy returns.
  myRequest.Run([&] {
    OperPlayerCollectionActive::DoOperation(myInfo->Id, currency, /*count=*/1, /*couponIndex=*/0, {this, bought});
  });
}

// ---- the previews

void CollectionShowPanel::Show(const CollectionInfo& info) {
  myInfo = &info;
  node->SetActive(true);
  Parts::SetText(myNameText, LanguageManager::GetText(info.Name));
  if (myDescText) myDescText->text = info.GetDesc();
}

// myCharacterId is the figure that shows what the item does, such as a pose. It stays from item to item.
void CollectionShowPanelActor::Show(const CollectionInfo& info) {
  CollectionShowPanel::Show(info);
  // From one pose to the next the figure is already there, so nothing is loaded and the call below
  // acts at once. If it still has to load, the callback acts when it is ready.
  bool isFigureThere = Models().ClassId() == myCharacterId;
  if (!isFigureThere) Models().Show(myCharacterId, {this, &CollectionShowPanelActor::ActIfFigureIsThere});
  ActIfFigureIsThere();
}

// Called at once, and again when the figure has been loaded.
void CollectionShowPanelActor::ActIfFigureIsThere() {
  // Loading may end after the player has gone to another tab. This preview is then hidden and must
  // not bring the stage back.
  if (!IsActive()) return;
  Models().Show();  // The stage is hidden, if another type was chosen before.
  // Empty as long as no figure has been loaded.
  if (Models().myCurrentObj) Act(*Models().myCurrentObj);
}

void CollectionShowPanelCompleteAction::Act(Node& model) {
  // The old effect is ended before its handle is overwritten, or nothing here could end it any
  // more.
  myTriggerObj.End();
  myTriggerObj = CompleteActionManager::PlayCompleteAction(model, myInfo->Id);
}

// Also covers a change of tab or the closing of the window while the effect is still running.
void CollectionShowPanelCompleteAction::Disabled() { myTriggerObj.End(); }

void CollectionShowPanelExtraAnimation::Act(Node& model) {
  constexpr float kFade = 0.15f;  // seconds
  // Blends from the present animation into the new one, so that the figure doesn't jump between
  // poses.
  model.Get<UIModel>()->GetAnimator()->CrossFade(ExtraAnimationManager::GetAnimationName(myInfo->Id), kFade);
}

void CollectionShowPanelEmotion::Show(const CollectionInfo& info) {
  CollectionShowPanel::Show(info);
  // An emote is a flat picture and needs no model.
  Models().Hide();
  bool isAnimated = EmotionInfoManager::IsGif(info.Id);
  if (isAnimated)
    myGif->Init(info.Id);
  else
    myImage->sprite = EmotionManager::GetSprite(info.Id);
  myGif->SetEnabled(isAnimated);  // It changes the sprite of the same picture, so it must stop for other emotes.
}

void CollectionShowPanelGameToy::Show(const CollectionInfo& info) {
  CollectionShowPanel::Show(info);
  // The toy is itself the model, so its item id is loaded in place of a figure's. No callback is
  // needed, as nothing is acted out.
  Models().Show(info.Id);
  Models().Show();  // The stage is hidden, if another type was chosen before.
}
