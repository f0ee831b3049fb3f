#pragma once
// The cells in which the shop shows what it sells, and the buttons that buy it. The pages which consist of them stand
// in product_pages.cpp.

#include "collection/collection_manager.h"
#include "ui/controls/single_request.h"
#include "ui/player_ui_base.h"

class Button;
class CollectionItemUI;
class Graphic;
class Label;
class Picture;
struct ChestInfo;

// An item with its price in one currency. While there is a discount, the full price stands beside it.
class ProductUnit : public Component {
 public:
  struct DiscountInfo {
    Weak<Node> myPriceGo1, myPriceGo2;  // the full price, and what is left of it
    Weak<Label> myPriceText1, myPriceText2;
    Weak<Picture> myPriceIcon1, myPriceIcon2;
    DESCRIBE(DiscountInfo, myPriceGo1, myPriceText1, myPriceIcon1, myPriceGo2, myPriceText2, myPriceIcon2)
  };

  void Init(int32_t id, PlayerItemType currency, bool recommend, int32_t count);
  COMPONENT(ProductUnit, Component, mySlot, myPriceGo, myPriceText, myPriceIcon, myEnableColor, myDisableColor, myName,
            Optional, myDiscountInfo, myRecommendIcon)

 protected:
  virtual void InitItem(const CollectionInfo& info, int32_t count);

  Weak<Node> mySlot, myPriceGo, myRecommendIcon;
  Weak<Label> myPriceText, myName;
  Weak<Picture> myPriceIcon;
  DiscountInfo myDiscountInfo;
  Color myEnableColor, myDisableColor;  // the price's colour if the player can pay it, and if he can't
};

// An item's price in gold; in diamonds if it isn't sold for gold.
class PriceText : public Component {
 public:
  Weak<Picture> Icon;
  Weak<Label> ContentText;

  void Init(int32_t id);
  void Created() override;
  COMPONENT(PriceText, Component, Icon, ContentText)
};

// Paints a frame in the colours of a quality. Each list has one colour for each quality, in the order of the enum.
class ProductQuality : public Component {
 public:
  void Init(int32_t id);
  void Init(const CollectionInfo& info) { Init(info.Quality); }
  void Init(CollectionQuality q);
  void SetWhite() { Init(CollectionQuality::White); }
  void SetBlue() { Init(CollectionQuality::Blue); }
  void SetPurple() { Init(CollectionQuality::Purple); }
  void SetGold() { Init(CollectionQuality::Gold); }
  void SetNone() { Init(CollectionQuality::None); }
  COMPONENT(ProductQuality, Component, myColorBG, myColorBottom, myColorShadow, myColorPrice, myColorText,
            myColorOutline, Optional, myFrame, myBG, myShadow, myPrice, myText, myOutline, myEffects)

 private:
  List<Color> myColorBG, myColorBottom, myColorShadow, myColorPrice, myColorText, myColorOutline;
  Weak<Picture> myFrame, myBG, myShadow, myPrice;
  List<Weak<Label>> myText, myOutline;
  List<Weak<Node>> myEffects;
};

// A chest, with the gold or essences that one gets besides.
class ProductChestUnit : public Component {
 public:
  void Init(int32_t productId);  // a row of buy_chest.csv
  void BuyHandler();
  void ChestInfoBtnClickHandler();

  void Created() override;
  COMPONENT(ProductChestUnit, Component, myResizeChestIcon, myItemText, myItemIcon, myCostText, myCostIcon, myColors,
            myProductId, Optional, myChestName, myChestIcon, myEffectSlot, myEffect, myAllRewardCount, myRewardPrefab,
            myRewardGrid, myBuyBtn, myChestInfoBtn)

 private:
  void ShowFixedRewards(const ChestInfo& chest);

  Weak<Label> myChestName, myItemText, myCostText, myAllRewardCount;
  Weak<Picture> myChestIcon, myItemIcon, myCostIcon;
  bool myResizeChestIcon = true;
  Weak<Node> myEffectSlot, myRewardPrefab, myRewardGrid;
  List<Weak<Node>> myEffect;  // one for each quality, as the next list
  List<Color> myColors;
  Weak<Button> myBuyBtn, myChestInfoBtn;
  int32_t myProductId = 0;
};

// A button that opens a number of chests of one kind. If the player has too few vouchers for that, it first offers to
// buy them.
class ProductChestBtn : public Component {
 public:
  void Init(const ChestInfo& info, int32_t count);
  void HandleOnButtonClick();
  void OpenChest();

  void Created() override;
  COMPONENT(ProductChestBtn, Component, myOpenCountTextKey, myCostTextKey, myOpenCountText, myCostText, myCostIcon,
            myBtn)

 private:
  Text myOpenCountTextKey = "voucher_chest_open_count", myCostTextKey = "voucher_chest_cost";
  Weak<Label> myOpenCountText, myCostText;
  Weak<Picture> myCostIcon;
  Weak<Button> myBtn;
  Ptr<const ChestInfo> myInfo;
  int32_t myCount = 0;
  SingleRequest myRequest;
};
