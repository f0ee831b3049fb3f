#pragma once
// The windows in which the player agrees to a price:
//
//   BuyConfirmPanel::AskToBuy(id);      // buys one of an item
//   BuyConfirmPanel::Show(id, 1, buy);  // only asks; `buy` then buys it, and closes the window

#include "engine/component.h"
#include "ui/controls/single_request.h"

class Button;
class CollectionItemUI;
class FreeSizeBase;
class Label;
class Picture;
class ProductChestUnit;
struct CollectionInfo;
struct CollectionPackageInfo;

class BuyConfirmPanel : public Component {
 public:
  // The player has agreed to pay in this currency. `couponIndex` is his entry of the coupon that he uses; 0 for none.
  // `close` is to be called when he has got the item.
  using Confirm = Callback<void(PlayerItemType currency, int32_t couponIndex, Callback<void()> close)>;
  using Prices = Map<PlayerItemType, int32_t>;

  // Asks for so many of an item, with a button for each of the currencies in which it is sold. An empty list stands for
  // gold and diamonds.
  static void Show(int32_t id, int32_t count, Confirm confirmCallback, const List<PlayerItemType>& currency = {});
  static void Close();  // whatever it asks for
  // Asks, buys and shows the item. `bought` is called at the end.
  static void AskToBuy(int32_t id, Callback<void()> bought = {});

  void Init(int32_t id, int32_t count, Confirm confirmCallback, const List<PlayerItemType>& currency);
  // A button was pressed. False when the callback isn't called: the price has changed, or the player can't pay.
  bool Buy(PlayerItemType currency);
  void UpdateCouponUI();
  void HandleCouponClicked();

  void Created() override;
  COMPONENT(BuyConfirmPanel, Component, mySlot, myName, myDesc, myBtnGrid, myBtnList, myCouponObj, myCouponText,
            myCouponBtn, myShowDescTypes, myShowDescIds, Optional, myFitWeaponText, myGrid)

 private:
  void AddButton(const Node& shape, PlayerItemType currency);
  int32_t BestCoupon() const;                        // a value for myCouponIndex
  int32_t FullPrice(PlayerItemType currency) const;  // without a coupon; below 1 when it isn't sold for this currency
  bool UsesCoupon(PlayerItemType currency) const;
  int32_t PriceIn(PlayerItemType currency) const;  // with the coupon

  Weak<Node> mySlot, myBtnGrid, myCouponObj;
  Weak<Label> myName, myDesc, myFitWeaponText, myCouponText;
  Weak<FreeSizeBase> myGrid;
  List<Weak<Node>> myBtnList;
  Weak<Button> myCouponBtn;
  List<CollectionType> myShowDescTypes;  // Items of these types, and those with the ids below, show their description.
  List<int32_t> myShowDescIds;

  Confirm myConfirmCallback;
  Ptr<const CollectionInfo> myColInfo;
  Prices myPriceDict;  // the full prices that the player sees
  int32_t myCount = 0;
  int32_t myCouponIndex = -1;  // the player's entry; 0: he wants to use none; -1: he has none that fits
  SingleRequest myRequest;
};

// For a chest, with all that one gets besides.
class BuyChestConfirmPanel : public Component {
 public:
  void Init(int32_t productId);  // a row of buy_chest.csv

  void Created() override;
  COMPONENT(BuyChestConfirmPanel, Component, myUnit, myBuyBtn)

 private:
  void Buy();

  Weak<ProductChestUnit> myUnit;
  Weak<Button> myBuyBtn;
  int32_t myProductId = 0;
  SingleRequest myRequest;
};

// For vouchers that the player lacks to open a chest.
class BuyChestVoucherConfirmPanel : public Component {
 public:
  using SuccessCallback = Callback<void()>;

  // `needCount` is how many he must have in the end. The callback is called when he has bought them. When they aren't
  // for sale, he only reads that he has too few.
  static void Popup(int32_t voucherId, int32_t needCount, SuccessCallback successCallback);
  void Init(int32_t voucherId, int32_t needCount, SuccessCallback successCallback);

  void Created() override;
  COMPONENT(BuyChestVoucherConfirmPanel, Component, myText1, myText2, myIcon, myConfirmBtn, Optional, myFreeSize)

 private:
  void Confirm();

  Weak<Label> myText1, myText2;
  Weak<Picture> myIcon;
  Weak<Button> myConfirmBtn;
  Weak<FreeSizeBase> myFreeSize;
  int32_t myVoucherId = 0, myBuyCount = 0;
  int32_t myNeedCount = 0;  // how many he must have in the end
  int32_t myPrice = 0;      // of one voucher, as the player sees it
  PlayerItemType myUseCurrency{};
  SuccessCallback mySuccessCallback;
  SingleRequest myRequest;
};

// For items that are sold together. The player pays only for those that he lacks.
class BuyPackageConfirmPanel : public Component {
 public:
  static void Popup(int32_t packageId);
  void Init(int32_t packageId);
  void AddCollectionItem(const CollectionInfo& collection, int32_t count, bool have);

  void Created() override;
  COMPONENT(BuyPackageConfirmPanel, Component, myItemPrefab, myPlusPrefab, myBuyBtn, myPriceText, myPriceIcon,
            myAllHaveObj)

 private:
  void FollowPlayer();
  void Buy();

  Weak<Node> myItemPrefab, myPlusPrefab, myAllHaveObj;
  Weak<Button> myBuyBtn;
  Weak<Label> myPriceText;
  Weak<Picture> myPriceIcon;
  Ptr<const CollectionPackageInfo> myPackage;
  int32_t myPrice = 0;
  List<Weak<Node>> objs;  // the cells, and the plus signs between them
  SingleRequest myRequest;
};
