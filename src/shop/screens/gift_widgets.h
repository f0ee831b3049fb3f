#pragma once
// The promotion gifts on offer, as buttons of the lobby and as banners of the shop.

#include "engine/world.h"
#include "shop/promotion_gifts.h"
#include "ui/controls/single_request.h"

class Button;
class Label;
class Picture;

class PromotionGiftClientManager : public SceneInstance<PromotionGiftClientManager> {
 public:
  static constexpr auto BTN_PREFIX = "PG_";

  // Each gives the node that it has made for the gift, or none. Times are the servers'.
  struct Handlers {
    Callback<Node*(const NewHeroPromotionGiftInfo&, int64_t expireTime, int32_t minExpireTimeId, int32_t activeCount)>
        newHero;
    Callback<Node*(const OncePromotionGiftInfo&, int64_t expireTime)> once;
    Callback<Node*(const DailyPromotionGiftInfo&, int64_t expireTime)> daily;
    Callback<Node*(const NormalPromotionGiftInfo&)> normal;
    Callback<Node*(const LimitTimePromotionGiftInfo&, int32_t canBuyCount)> limit;
  };
  // Orders those nodes from that place on: by their ends, then the normal gift, then the counted ones.
  static void LoopActivePromotionGifts(const Handlers& handlers, int firstSiblingIndex);
  static void HideAll(Node& parent, std::string_view prefix = BTN_PREFIX);

  void RefreshPromotionGiftBtns();
  void RequestDailyData();
  Node* AddBtn(const Text& goName, const Text& bannerName, DateTime expireTime);

  void Created() override;
  void Started() override;
  COMPONENT(PromotionGiftClientManager, Component, myBtnFirstSiblingIndex)

 private:
  int32_t myBtnFirstSiblingIndex = 0;
  Map<int32_t, DateTime> myActiveIds;  // since when each daily gift is on offer
  Map<Text, Weak<Node>> myPromotionGiftBtns;
  Weak<Node> myPromotionGiftBtnParent;
};

class PromotionGiftBannerBase : public Component {
 public:
  void SetProductId(int32_t productId) { myProductId = productId; }
  void SetReward(int32_t rewardId);
  void SetLeftSeconds(bool hasLeftTime, int32_t leftSeconds);  // it hides at their end
  void SetPrice(int32_t originalPrice, int32_t currentPrice);
  void SetTitle(const Text& text);
  void SetBuyCount(int32_t canBuyCount, int32_t maxCount);
  void OnBuyButton();

  void Created() override;
  COMPONENT(PromotionGiftBannerBase, Component, myRewardParent, myRewardCollectionItemUIScale, myBuyButton,
            myOriginalPrice, myCurrentPrice, myTitle, Optional, myRewardCollectionItemUIPrefab, myLeftTime, myBuyCount,
            myDark)

 private:
  Routine CountDownLeftTime(int32_t leftSeconds);

  Weak<Node> myRewardParent, myRewardCollectionItemUIPrefab, myDark;
  float myRewardCollectionItemUIScale = 1;
  Weak<Label> myLeftTime, myOriginalPrice, myCurrentPrice, myTitle, myBuyCount;
  Weak<Button> myBuyButton;
  int32_t myProductId = 0;
  RoutineSlot myCountdown;
  SingleRequest myRequest;
};

class PromotionGiftBannerNewHero : public PromotionGiftBannerBase {
 public:
  Weak<Picture> myCharacterIcon;
  COMPONENT(PromotionGiftBannerNewHero, PromotionGiftBannerBase, myCharacterIcon)
};
