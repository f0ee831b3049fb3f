#pragma once
#include "core/containers.h"
#include "engine/node.h"

class Button;
class FreeSizeBase;
class Label;
class Picture;
enum class PlayerItemType : int32_t;

// A reward: the icon and the amount of an item. A click tells more about it.
class RewardItem : public Component {
 public:
  Weak<Label> myAmount;
  void SetReward(int32_t collectionId, int32_t amount);
  virtual void OnButtonClick();
  void Created() override;
  COMPONENT(RewardItem, Component, myIcon, myScale, myAmount, myButton, myAlwaysUseSmallIcon)

 protected:
  Weak<Picture> myIcon;
  float myScale = 1;
  Weak<Button> myButton;
  bool myAlwaysUseSmallIcon = false;  // not a larger heap for larger amounts
  int32_t myCollectionId = 0, myAmountInt = 0;
};

// What an item costs, in gold or in diamonds, with the old price struck through while there is a discount.
class UnlockRewardCost : public Component {
 public:
  void Init(int32_t rewardId);
  COMPONENT(UnlockRewardCost, Component, myOriginMoneyObj, myOriginDiamondObj, myCurMoneyObj, myCurDiamondObj,
            myMoneyLine, myDiamondLine, myOriginMoneyText, myOriginDiamondText, myCurMoneyText, myCurDiamondText,
            Optional, myFreeSizes, myOrObj)

 private:
  Weak<Node> myOriginMoneyObj, myOriginDiamondObj, myCurMoneyObj, myCurDiamondObj;
  List<Weak<FreeSizeBase>> myFreeSizes;
  Weak<Node> myMoneyLine, myDiamondLine, myOrObj;
  Weak<Label> myOriginMoneyText, myOriginDiamondText, myCurMoneyText, myCurDiamondText;
};

// Makes its icon when it is shown for the first time.
class IconPrefab : public Component {
 public:
  void SetVisible(bool value);
  COMPONENT(IconPrefab, Component, myPrefab)

 private:
  Weak<Node> myPrefab, myObj;
};

// A progress made of cells.
class GridProgress : public Component {
 public:
  void SetProgress(int progress);
  COMPONENT(GridProgress, Component, myItemPrefab, mySlot)

 private:
  Weak<Node> myItemPrefab, mySlot;
};

// A progress shown by a part of a filled picture.
class ImageProgressUI : public Component {
 public:
  void SetValue(float progress);
  COMPONENT(ImageProgressUI, Component, myProgressImage, myProgressMin, myProgressMax)

 private:
  Weak<Picture> myProgressImage;
  float myProgressMin = 0, myProgressMax = 1;
};
