#pragma once
// The windows in which the player agrees to a price:
//
//   BuyConfirmPanel::AskToBuy(id);          // one item at its own prices
//   BuyConfirmPanel::Show(id, 1, buy);  // tells `buy` the currency and the coupon; who then calls Close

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
  using Confirm = Callback<void(PlayerItemType currency, int32_t couponIndex)>;  // 0 is no coupon
  using Prices = Map<PlayerItemType, int32_t>;

  // Without a list of currencies it offers gold and diamonds.
  static void Show(int32_t id, int32_t count, Confirm confirmCallback, const List<PlayerItemType>& currency = {});
  static void Close();
  static void AskToBuy(int32_t id, Callback<void()> bought = {});

  void Init(int32_t id, int32_t count, Confirm confirmCallback, const List<PlayerItemType>& currency);
  bool Buy(PlayerItemType currency);  // whether the caller was told
  void UpdateCouponUI();
  void HandleCouponClicked();

  void Created() override;
  COMPONENT(BuyConfirmPanel, Component, mySlot, myName, myDesc, myBtnGrid, myBtnList, myCouponObj, myCouponText,
            myCouponBtn, myShowDescTypes, myShowDescIds, Optional, myFitWeaponText, myGrid)

 private:
  void AddButton(const Node& shape, PlayerItemType currency);
  int32_t BestCoupon() const;
  int32_t FullPrice(PlayerItemType currency) const;
  bool UsesCoupon(PlayerItemType currency) const;
  int32_t PriceIn(PlayerItemType currency) const;  // with the coupon

  Weak<Node> mySlot, myBtnGrid, myCouponObj;
  Weak<Label> myName, myDesc, myFitWeaponText, myCouponText;
  Weak<FreeSizeBase> myGrid;
  List<Weak<Node>> myBtnList;
  Weak<Button> myCouponBtn;
  List<CollectionType> myShowDescTypes;
  List<int32_t> myShowDescIds;

  Confirm myConfirmCallback;
  Ptr<const CollectionInfo> myColInfo;
  Prices myPriceDict;
  int32_t myCount = 0;
  int32_t myCouponIndex = -1;  // -1: none fits; 0: he wants none
  SingleRequest myRequest;
};

// A chest with what comes with it.
class BuyChestConfirmPanel : public Component {
 public:
  void Init(int32_t productId);

  void Created() override;
  COMPONENT(BuyChestConfirmPanel, Component, myUnit, myBuyBtn)

 private:
  void Buy();
  void Bought(int32_t chestId, PlayerItemType itemType, int32_t amount);

  Weak<ProductChestUnit> myUnit;
  Weak<Button> myBuyBtn;
  int32_t myProductId = 0;
  SingleRequest myRequest;
};

// The vouchers that he lacks.
class BuyChestVoucherConfirmPanel : public Component {
 public:
  using SuccessCallback = Callback<void()>;

  static void Popup(int32_t voucherId, int32_t needCount, SuccessCallback successCallback);  // if they are for sale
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
  PlayerItemType myUseCurrency{};
  SuccessCallback mySuccessCallback;
};

// Items that are sold together; he pays for those that he lacks.
class BuyPackageConfirmPanel : public Component {
 public:
  static void Popup(int32_t packageId);
  void Init(int32_t packageId);
  void AddCollectionItem(const CollectionInfo& collection, bool have);

  void Created() override;
  COMPONENT(BuyPackageConfirmPanel, Component, myItemPrefab, myPlusPrefab, myBuyBtn, myPriceText, myPriceIcon,
            myAllHaveObj)

 private:
  void Buy();

  Weak<Node> myItemPrefab, myPlusPrefab, myAllHaveObj;
  Weak<Button> myBuyBtn;
  Weak<Label> myPriceText;
  Weak<Picture> myPriceIcon;
  Ptr<const CollectionPackageInfo> myPackage;
  int32_t myPrice = 0;
  List<Weak<Node>> objs;
  SingleRequest myRequest;
};
