#pragma once
// Shows the promotion gifts on offer (see shop/promotion_gifts.h): as buttons in the lobby, and as banners in the shop.

#include "engine/world.h"
#include "shop/promotion_gifts.h"
#include "ui/controls/single_request.h"
#include "ui/refresh_time.h"

class Button;
class CanvasGroup;
class Label;
class Picture;

class PromotionGiftClientManager : public SceneInstance<PromotionGiftClientManager> {
 public:
  static constexpr auto BTN_PREFIX = "PG_";

  // What LoopActivePromotionGifts calls for each kind of gift. Each makes the node that shows the gift, and gives it
  // back; or it gives null. `expireTime` is the end of the offer in ms, as TimeManager::GetTime tells it.
  struct Handlers {
    // Of the new heroes' gifts, `minExpireTimeId` is the one that ends first, and `activeCount` their number.
    Callback<Node*(const NewHeroPromotionGiftInfo&, int64_t expireTime, int32_t minExpireTimeId, int32_t activeCount)>
        newHero;
    Callback<Node*(const OncePromotionGiftInfo&, int64_t expireTime)> once;
    Callback<Node*(const DailyPromotionGiftInfo&, int64_t expireTime)> daily;
    Callback<Node*(const NormalPromotionGiftInfo&)> normal;
    Callback<Node*(const LimitTimePromotionGiftInfo&, int32_t canBuyCount)> limit;
  };
  // Calls the handlers for all gifts that are on offer to the player, and then orders the nodes that they have made,
  // from the child `firstSiblingIndex` on: first the gifts that end, the next to end first, then the normal gift, then
  // the rest.
  static void LoopActivePromotionGifts(const Handlers& handlers, int firstSiblingIndex);
  static void HideAll(Node& parent, std::string_view prefix = BTN_PREFIX);  // children whose names begin so

  void RefreshPromotionGiftBtns();  // draws the lobby's buttons anew
  void RequestDailyData();          // asks the server for the daily gifts on offer
  // Shows the button `goName`, which is made from the template `bannerName`. Null, and logged, without that template.
  Node* AddBtn(const Text& goName, const Text& bannerName, DateTime expireTime);

  void Created() override;
  void Started() override;
  COMPONENT(PromotionGiftClientManager, Component, myBtnFirstSiblingIndex)

 private:
  void AwaitNextDraw();
  int32_t myBtnFirstSiblingIndex = 0;
  Map<int32_t, DateTime> myActiveIds;         // by daily gift on offer: since when
  Map<Text, Weak<Node>> myPromotionGiftBtns;  // the templates of the buttons, by name
  Weak<Node> myPromotionGiftBtnParent;
  RefreshTime myNextDraw;
  RefreshTime myNextHeroGift;  // when the gift ends whose button stands for all new heroes
};

// A banner in the shop, with the gift's content, its price and a button that buys it.
class PromotionGiftBannerBase : public Component {
 public:
  void SetProductId(int32_t productId) { myProductId = productId; }
  void SetReward(int32_t rewardId);
  // Counts down the seconds until the offer ends, and then hides the banner. Without `hasLeftTime` it has no end.
  void SetLeftSeconds(bool hasLeftTime, int32_t leftSeconds);
  void SetPrice(int32_t originalPrice, int32_t currentPrice);
  void SetTitle(const Text& text);
  void SetBuyCount(int32_t canBuyCount, int32_t maxCount);  // how many he can still buy, out of how many
  void OnBuyButton();

  void Created() override;
  COMPONENT(PromotionGiftBannerBase, Component, myRewardParent, myRewardCollectionItemUIScale, myBuyButton,
            myOriginalPrice, myCurrentPrice, myTitle, Optional, myRewardCollectionItemUIPrefab, myLeftTime, myBuyCount,
            myDark, myPlaceHolder)

 private:
  Routine CountDownLeftTime(int32_t leftSeconds);
  void ShowInPlace(bool isShown);  // only has an effect with myPlaceHolder

  Weak<Node> myRewardParent, myRewardCollectionItemUIPrefab, myDark;
  float myRewardCollectionItemUIScale = 1;
  Weak<Label> myLeftTime, myOriginalPrice, myCurrentPrice, myTitle, myBuyCount;
  Weak<Button> myBuyButton;
  Weak<CanvasGroup> myPlaceHolder;  // on the banner itself, which then keeps its place for the next gift of its kind
  int32_t myProductId = 0;
  RoutineSlot myCountdown;
  SingleRequest myRequest;
};

class PromotionGiftBannerNewHero : public PromotionGiftBannerBase {
 public:
  Weak<Picture> myCharacterIcon;
  COMPONENT(PromotionGiftBannerNewHero, PromotionGiftBannerBase, myCharacterIcon)
};
