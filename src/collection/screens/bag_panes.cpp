// The panes of the bag, one for each type of item. Each adds to the base in bag.h what the player can do with that
// type.

#include "account/me.h"
#include "battle/modes/screens/boss_panels.h"
#include "collection/collection_requests.h"
#include "collection/item_tables.h"
#include "collection/new_marks.h"
#include "collection/screens/bag.h"
#include "collection/screens/reward_dialogs.h"
#include "collection/screens/selectable_item_panel.h"
#include "collection/screens/weapon_detail.h"
#include "collection/weapon_kit_manager.h"
#include "lobby/lobby_ui_root.h"
#include "progression/records.h"
#include "shop/chest_manager.h"
#include "shop/screens/chest_dialog.h"
#include "shop/screens/shop_panel.h"
#include "shop/shop_requests.h"
#include "social/screens/friends_screens.h"
#include "ui/dialogs/message_dialog.h"
#include "ui/dialogs/prompts.h"
#include "ui/parts.h"
#include "ui/windows/second_tap_cover.h"
#include "ui/windows/window_name.h"

// For items that can be given to a friend.
class CelebrationBagDetailItem : public PlayerBagDetailItem {
 public:
  void Init(PlayerBagPanel& panel, const OwnedEntry& info) override;
  void Created() override;
  COMPONENT(CelebrationBagDetailItem, PlayerBagDetailItem, myGiveBtn)

 private:
  void GiveBtnClickHandler();
  Weak<Button> myGiveBtn;
};

class ChestBagDetailItem : public CelebrationBagDetailItem {
 public:
  void Init(PlayerBagPanel& panel, const OwnedEntry& info) override;
  void Created() override;
  COMPONENT(ChestBagDetailItem, CelebrationBagDetailItem, myOpenBtn, myOpenBtnText)

 private:
  void OpenBtnClickHandler();
  Weak<Button> myOpenBtn;
  Weak<Label> myOpenBtnText;
};

// Created binds the button once to a virtual handler. A derived pane overrides only
// UseBtnClickHandler and changes what a press does without touching the button.
class UsableBagDetailItem : public PlayerBagDetailItem {
 public:
  void Created() override;
  COMPONENT(UsableBagDetailItem, PlayerBagDetailItem, myUseBtn)

 private:
  virtual void UseBtnClickHandler();
  void Use();
  Weak<Button> myUseBtn;
};

class ChestVoucherBagDetailItem : public UsableBagDetailItem {
 public:
  COMPONENT(ChestVoucherBagDetailItem, UsableBagDetailItem)

 private:
  void UseBtnClickHandler() override;
};

class BossTicketBagDetailItem : public UsableBagDetailItem {
 public:
  COMPONENT(BossTicketBagDetailItem, UsableBagDetailItem)

 private:
  void UseBtnClickHandler() override;
};

class DecorationBagDetailItem : public PlayerBagDetailItem {
 public:
  void Init(PlayerBagPanel& panel, const OwnedEntry& info) override;
  bool CanSell() override;
  void Created() override;
  COMPONENT(DecorationBagDetailItem, PlayerBagDetailItem, myDecBtn, myCancelDecBtn)

 private:
  void BtnClickHandler(bool isDec);  // puts the decoration up in the lobby, or away
  Weak<Button> myDecBtn, myCancelDecBtn;
};

class SelectableBagDetailItem : public PlayerBagDetailItem {
 public:
  void Init(PlayerBagPanel& panel, const OwnedEntry& info) override;
  COMPONENT(SelectableBagDetailItem, PlayerBagDetailItem, myOpenBtn)

 private:
  void OpenBtnClickHandler();
  Weak<Button> myOpenBtn;
};

// There is nothing to press: a lost ranked match uses the card by itself.
class ProtectScoreCardBagDetailItem : public PlayerBagDetailItem {
 public:
  COMPONENT(ProtectScoreCardBagDetailItem, PlayerBagDetailItem)
};

class DrawingBagDetailItem : public PlayerBagDetailItem {
 public:
  COMPONENT(DrawingBagDetailItem, PlayerBagDetailItem)
};

class WeaponKitBagDetailItem : public PlayerBagDetailItem {
 public:
  void Init(PlayerBagPanel& panel, const OwnedEntry& info) override;
  void Created() override;
  COMPONENT(WeaponKitBagDetailItem, PlayerBagDetailItem, myEquipBtn, myFitWeaponText, myUniqueText, myLockBtn,
            myUnLockBtn)

 private:
  void Sell(int32_t index) override;
  void SetLock(bool locked);
  Weak<Button> myEquipBtn, myLockBtn, myUnLockBtn;
  Weak<Label> myFitWeaponText, myUniqueText;
};

REGISTER_COMPONENT(CelebrationBagDetailItem)
REGISTER_COMPONENT(ChestBagDetailItem)
REGISTER_COMPONENT(UsableBagDetailItem)
REGISTER_COMPONENT(ChestVoucherBagDetailItem)
REGISTER_COMPONENT(BossTicketBagDetailItem)
REGISTER_COMPONENT(DecorationBagDetailItem)
REGISTER_COMPONENT(SelectableBagDetailItem)
REGISTER_COMPONENT(ProtectScoreCardBagDetailItem)
REGISTER_COMPONENT(DrawingBagDetailItem)
REGISTER_COMPONENT(WeaponKitBagDetailItem)

// ---- gifts and chests

void CelebrationBagDetailItem::Created() {
  // The base connects the sell button here. Without this call the pane would show it, but a press
  // would do nothing.
  PlayerBagDetailItem::Created();
  myGiveBtn->OnClick.Add(this, &CelebrationBagDetailItem::GiveBtnClickHandler);
}

void CelebrationBagDetailItem::Init(PlayerBagPanel& panel, const OwnedEntry& info) {
  // Must come first: it sets collectionInfo and myInfo, which until then still belong to the entry
  // shown before, or are empty on the first use.
  PlayerBagDetailItem::Init(panel, info);
  Parts::Show(myGiveBtn, collectionInfo->CanGive);
}

void CelebrationBagDetailItem::GiveBtnClickHandler() {
  // The gift names the entry by its index, since several entries can share an item id and differ
  // in what they have of their own, such as an expiry time.
  WindowManager::Open<FriendsPanel>(WindowName::FRIENDS_GIVE_PANEL)->InitGive(EntryIndex(), RefreshCallback());
}

void ChestBagDetailItem::Created() {
  CelebrationBagDetailItem::Created();
  myOpenBtn->OnClick.Add(this, &ChestBagDetailItem::OpenBtnClickHandler);
}

void ChestBagDetailItem::Init(PlayerBagPanel& panel, const OwnedEntry& info) {
  CelebrationBagDetailItem::Init(panel, info);
  myOpenBtnText->text = ChestRewardDialog::GetChestOpenBtnText(info.Id(), /*isBag=*/true);
}

void ChestBagDetailItem::OpenBtnClickHandler() {
  // This callback doesn't end with the pane, so that the player sees what was in the chest in any case.
  auto opened = [id = myInfo.Id(), refresh = RefreshCallback()](const Ref<PlayerOpenChestResponse>& rep, int32_t) {
    // The id was copied at the press, because myInfo may belong to another entry when the reply
    // comes.
    ChestRewardDialog::ShowChestOpenResult(id, rep->RewardList, /*count=*/1);
    refresh();
  };
  auto refused = [](auto&, int32_t errCode) { MessageDialog::Popup(errCode); };
  // It captures the two callbacks by reference, which holds only while this method runs, so Run
  // must call it before it returns.
  auto open = [&] {
    // The refusal, unlike the result, is tied to the pane, so no error pops up once the pane is
    // gone.
    OperPlayerOpenChest::DoOperation(myInfo.Id(), OperPlayerOpenChest::kNotFromShop, opened, {this, refused});
  };
  myRequest.Run(open, myOpenBtn);
}

// ---- what is used

void UsableBagDetailItem::Created() {
  PlayerBagDetailItem::Created();
  myUseBtn->OnClick.Add(this, &UsableBagDetailItem::UseBtnClickHandler);
}

void UsableBagDetailItem::UseBtnClickHandler() {
  // Run keeps the button switched off until the reply, so quick taps can't use up several items.
  myRequest.Run([this] { Use(); }, myUseBtn);
}

void UsableBagDetailItem::Use() {
  // An item of this type raises a currency or the key pool, by a push. Any other gives rewards.
  if (collectionInfo->CollectionType == CollectionType::AffectPropItem) {
    // The refresh below can fill the pane with the next item and so replace myInfo. The check for
    // what is left therefore works with this copy of the id.
    auto used = [id = myInfo.Id(), refresh = RefreshCallback()] {
      WindowManager::Open<AffectPropItemRewardPanel>()->Init(*AffectPropItemManager::GetInfo(id));
      refresh();
      // If one of three was used, the id still exists and the button stays free for the next
      // press. If the only one was used, the cover starts, so that a quick second tap doesn't use
      // the neighbour that now fills the pane.
      if (!Me().ExistCollection(id))
        SecondTapCover::Start();  // It was the last one. The next item moves up to its place.
    };
    return OperPlayerUseAffectPropItem::DoOperation(myInfo.Id(), {this, used});
  }

  // This callback doesn't end with the pane: the player sees the rewards even if he has closed the bag.
  auto used = [refresh = RefreshCallback()](const PlayerRewardResponse& rep) {
    LobbyUIRoot::PopupRewardInQueue(rep.CollectionList);
    refresh();
  };
  OperPlayerUseUsableItem::DoOperation(EntryIndex(), used);
}

void ChestVoucherBagDetailItem::UseBtnClickHandler() {
  // This handler sends no request, so it doesn't need myRequest: the press only leads to the shop,
  // to one of two tabs by what the voucher pays for.
  ShopPanel::SwitchToPanel(ChestManager::PaysForCapsules(myInfo.Id()) ? "NiuDan" : "Chest");
}

void BossTicketBagDetailItem::UseBtnClickHandler() {
  if (auto boss = BossManager::GetTicketInfo(myInfo.Id())) WindowManager::Open<BossPanel>()->Init(*boss);
}

void SelectableBagDetailItem::Init(PlayerBagPanel& panel, const OwnedEntry& info) {
  PlayerBagDetailItem::Init(panel, info);
  // Expired entries remain in the list, as ListOf doesn't filter them, so the button that opens
  // one must be hidden here.
  Parts::Show(myOpenBtn, !info.Data->IsExpired());
  // The same pane is filled anew for each chosen item. Add then replaces the earlier listener.
  myOpenBtn->OnClick.Add(this, &SelectableBagDetailItem::OpenBtnClickHandler);
}

void SelectableBagDetailItem::OpenBtnClickHandler() {
  WindowManager::Open<SelectableItemPanel>()->Init(EntryIndex(), RefreshCallback());
}

// ---- decorations

void DecorationBagDetailItem::Created() {
  PlayerBagDetailItem::Created();
  // The lambdas capture just the pane and read its entry at the press, so connecting them once is
  // enough for all entries shown later.
  myDecBtn->OnClick.Add(this, [this] { BtnClickHandler(/*isDec=*/true); });
  myCancelDecBtn->OnClick.Add(this, [this] { BtnClickHandler(/*isDec=*/false); });
}

void DecorationBagDetailItem::Init(PlayerBagPanel& panel, const OwnedEntry& info) {
  PlayerBagDetailItem::Init(panel, info);
  bool isUp = info.IsMark;
  // Exactly one button of the pair shows: for a decoration that is up, isUp is true, so the first
  // is hidden and the second appears.
  SecondTapCover::ShowInSamePlace(*myDecBtn->node, !isUp, *myCancelDecBtn->node, isUp);
}

bool DecorationBagDetailItem::CanSell() {
  if (myInfo.IsMark) Prompts::Tell("cannot_sell_dec_inuse");
  return !myInfo.IsMark;
}

void DecorationBagDetailItem::BtnClickHandler(bool isDec) {
  auto answered = [this, id = myInfo.Id()] {  // also after a refusal, which the request has shown to the player
    // The mark must go before the refresh, which builds the list from NewMarks: otherwise the
    // entry would be listed as new again. It can still be new here, since the bag selects its
    // first item without a click.
    NewMarks().RemoveNewCollectionsById(id);
    // A full rebuild is needed, as IsMark decides the sort group: a decoration just put up moves
    // from the last group to the second.
    OnRefresh();
  };
  OperPlayerDecorations::Decorate(EntryIndex(), isDec, {this, answered});
}

// ---- kits

void WeaponKitBagDetailItem::Created() {
  PlayerBagDetailItem::Created();
  myEquipBtn->OnClick.Add(this, [this] { WeaponDetailPanel::OpenAtKit(myInfo.Id()); });
  myLockBtn->OnClick.Add(this, [this] { SetLock(true); });
  myUnLockBtn->OnClick.Add(this, [this] { SetLock(false); });
}

void WeaponKitBagDetailItem::Init(PlayerBagPanel& panel, const OwnedEntry& info) {
  PlayerBagDetailItem::Init(panel, info);
  myFitWeaponText->text = WeaponKitManager::GetFitWeapons(info.Id());
  myUniqueText->SetEnabled(WeaponKitManager::GetInfo(info.Id())->Unique);
  SecondTapCover::ShowInSamePlace(*myLockBtn->node, !info.IsLock, *myUnLockBtn->node, info.IsLock);
}

// Replaces only the request, as kits have one of their own. The CanSell check, the question to the
// player and the switched-off button of SellBtnClickHandler still apply.
void WeaponKitBagDetailItem::Sell(int32_t index) { OperPlayerSellKit::DoOperation(index, RefreshCallback()); }

// The index is copied at the press, so the answer marks the right entry even if another is shown
// by then. When ToastError returns false, ShowLock sets the flag in the list and fills the pane
// anew, whose Init then swaps the lock buttons. The entry keeps its place until the next full
// refresh, where a locked one that isn't new joins the second group.
void WeaponKitBagDetailItem::SetLock(bool locked) {
  auto answered = [this, locked, index = EntryIndex()](int32_t errCode) {
    if (!Prompts::ToastError(errCode)) myPanel->ShowLock(index, locked);
  };
  if (locked)
    OperPlayerCollectionLock::DoOperation(EntryIndex(), {this, answered});
  else
    OperPlayerCollectionUnlock::DoOperation(EntryIndex(), {this, answered});
}
