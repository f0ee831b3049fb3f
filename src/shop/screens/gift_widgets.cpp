#include "shop/screens/gift_widgets.h"

#include "account/orvell_sdk.h"
#include "collection/screens/item_parts.h"
#include "collection/screens/item_views.h"
#include "engine/seconds_passed.h"
#include "lobby/lobby_ui_root.h"
#include "net/my_event_manager.h"
#include "progression/reward_tables.h"
#include "shop/screens/shop_panel.h"
#include "ui/widgets/item_widgets.h"

REGISTER_COMPONENT(PromotionGiftClientManager)
REGISTER_COMPONENT(PromotionGiftBannerBase)
REGISTER_COMPONENT(PromotionGiftBannerNewHero)

// ---- a button in the lobby

class PromotionGiftBtn : public Component {
 public:
  void SetLeftSeconds(DateTime expireTime);  // counts down to this time, and then hides the button
  void SetCount(int32_t c);                  // how many gifts the button stands for; 1 isn't written
  void UpdateEffectVisible();

  void Enabled() override { Run(myCountdown, CountDownLeftTime()); }
  void EachFrame() override { UpdateEffectVisible(); }
  COMPONENT(PromotionGiftBtn, Component, myMiniteText, myCountText, myCountParent, Optional, myEffect)

 private:
  Routine CountDownLeftTime();

  Weak<Label> myMiniteText, myCountText;
  Weak<Node> myEffect, myCountParent;
  DateTime myExpireTime;
  Vector3 myLastPosition;
  RoutineSlot myCountdown;
};
REGISTER_COMPONENT(PromotionGiftBtn)

void PromotionGiftBtn::SetLeftSeconds(DateTime expireTime) {
  myExpireTime = expireTime;
  if (IsActive()) Enabled();  // which begins the countdown anew
}

void PromotionGiftBtn::SetCount(int32_t c) {
  Parts::Show(myCountParent, c != 1);
  Parts::SetText(myCountText, ToText(c));
}

// "3 h", "5 min" or "20 s".
static Text LargestUnit(int64_t seconds) {
  constexpr int64_t kMinute = 60;
  constexpr int64_t kHour = 60 * kMinute;
  if (seconds >= kHour) return LanguageManager::GetText("TimeSpanUI.hour", seconds / kHour);
  if (seconds >= kMinute) return LanguageManager::GetText("TimeSpanUI.minute", seconds / kMinute);
  return LanguageManager::GetText("TimeSpanUI.second", seconds);
}

Routine PromotionGiftBtn::CountDownLeftTime() {
  for (;;) {
    TimeSpan untilEnd{myExpireTime.ticks - TimeManager::GetDateTime().ticks};
    int64_t secondsLeft = std::max<int64_t>(0, untilEnd.TotalSeconds());
    myMiniteText->text = LargestUnit(secondsLeft);
    if (secondsLeft == 0) break;
    co_await Seconds(1);
  }
  // Enabled may have come here at once. The button can't be hidden inside of the call that shows it.
  co_await Seconds(0);
  node->SetActive(false);
}

// In a scrolling list the effect is only shown while the button is at least as wide as the list, and neither the
// upper nor the lower edge of the list cuts it off. Elsewhere it stays as the template has it.
void PromotionGiftBtn::UpdateEffectVisible() {
  if (node->Position() == myLastPosition) return;
  myLastPosition = node->Position();
  auto mask = node->GetAbove<Mask>();
  if (!mask) return;
  // Corner 0 is the lower left one, 2 the upper right one.
  auto own = node->rect->WorldCorners(), list = mask->node->rect->WorldCorners();
  bool isAsWideAsList = own[0].x <= list[0].x && own[2].x >= list[2].x;
  bool isCutOff = own[0].y < list[0].y || own[2].y > list[2].y;
  Parts::Show(myEffect, isAsWideAsList && !isCutOff);
}

// ---- all gifts on offer

namespace {
// The nodes that show gifts stand in the order of these groups.
enum class GiftGroup { Timed, Normal, Counted, SoldOut };

struct ShownGift {
  std::pair<GiftGroup, int64_t> order;  // Within a group the lowest number comes first.
  Node* node;                           // null when the handler has made none
};
}  // namespace

static void PutInOrder(List<ShownGift> gifts, int firstSiblingIndex) {
  Sort(gifts, [](auto& a, auto& b) { return a.order < b.order; });
  for (auto& gift : gifts) {
    if (!gift.node) continue;
    gift.node->SetSiblingIndex(firstSiblingIndex);
    ++firstSiblingIndex;
  }
}

// The handler is also told which of these gifts ends first and how many there are, so all must be known before.
static void ShowNewHeroGifts(const Player& player, int64_t now, const PromotionGiftClientManager::Handlers& handlers,
                             List<ShownGift>& shown) {
  struct Offer {
    int32_t id;
    int64_t end;
  };
  List<Offer> offers;
  for (auto& [id, end] : player.PromotionGiftNewHero->Actives)
    if (end > now && PromotionGiftManager::GetNewHeroProGift(id)) offers.push_back({id, end});
  auto endsFirst = std::ranges::min_element(offers, {}, &Offer::end);
  for (auto& [id, end] : offers) {
    auto& gift = *PromotionGiftManager::GetNewHeroProGift(id);
    shown.push_back({{GiftGroup::Timed, end}, handlers.newHero(gift, end, endsFirst->id, offers.Count())});
  }
}

void PromotionGiftClientManager::LoopActivePromotionGifts(const Handlers& handlers, int firstSiblingIndex) {
  auto& player = MeManager::MainPlayer();
  if (!player) return;
  using Gifts = PromotionGiftManager;
  using enum GiftGroup;
  List<ShownGift> shown;
  int64_t now = TimeManager::GetTime();
  ShowNewHeroGifts(*player, now, handlers, shown);

  for (auto& [id, end] : player->PromotionGiftOnce->Actives) {
    if (auto gift = Gifts::GetOnceProGift(id); gift && end > now)
      shown.push_back({{Timed, end}, handlers.once(*gift, end)});
  }

  // Which daily gifts are on offer doesn't stand in the player's record. The server was asked for it.
  for (auto& [id, since] : Instance() ? Instance()->myActiveIds : Map<int32_t, DateTime>()) {
    auto gift = Gifts::GetDailyProGift(id);
    if (!gift || player->Level < gift->LevelMin || player->Level > gift->LevelMax) continue;
    int64_t start = since.TotalMilliseconds(), end = start + gift->Minutes * int64_t{60'000};
    bool isBought = player->PromotionGiftDaily->Buys.Get(id) >= start;
    if (now < end && !isBought) shown.push_back({{Timed, end}, handlers.daily(*gift, end)});
  }

  // The player has one normal gift at a time, or none (0).
  if (auto gift = Gifts::GetNormalProGift(player->PromotionGiftNormal->CurrentId); gift && gift->Id >= 1)
    shown.push_back({{Normal, 0}, handlers.normal(*gift)});

  // Some gifts can be bought a number of times a day, week or month. They are always on offer, and stay in sight when
  // the player has used these up. CanBuy needs the time, as he may buy them again in the next period.
  for (auto& [id, gift] : Gifts::LimitTimeProGifts) {
    int32_t left = 0;
    bool canBuy = player->PromotionGiftLimitTime->CanBuy(gift, now, left);
    int64_t highestIdFirst = -int64_t{id};
    shown.push_back({{canBuy ? Counted : SoldOut, highestIdFirst}, handlers.limit(gift, left)});
  }
  PutInOrder(shown, firstSiblingIndex);
}

void PromotionGiftClientManager::HideAll(Node& parent, std::string_view prefix) {
  for (auto* child : parent.Children())
    if (child->name.starts_with(prefix)) child->SetActive(false);
}

void PromotionGiftClientManager::Created() { SetInstance(); }

void PromotionGiftClientManager::Started() {
  // The lobby has a template of a button for each banner. All must lie in one node, where their copies go, too.
  for (auto& shape : LobbyUIRoot::Instance()->myPromotionGiftBtns) {
    if (myPromotionGiftBtnParent && myPromotionGiftBtnParent != shape->Parent())
      LogUtils::Error("PromotionGiftClientManager error 100");
    myPromotionGiftBtnParent = shape->Parent();
    shape->SetActive(false);
    myPromotionGiftBtns.Add(shape->name, shape);
  }
  MeManager::Instance()->OnPlayerUpdate.Add(this, &PromotionGiftClientManager::RequestDailyData);
  MyEventManager::OnPromotionGiftUpdate.Add(this, &PromotionGiftClientManager::RefreshPromotionGiftBtns);
  MyEventManager::OnLobbyUIInited.Add(this, &PromotionGiftClientManager::RefreshPromotionGiftBtns);
  RefreshPromotionGiftBtns();
  if (MeManager::MainPlayer()) RequestDailyData();
}

void PromotionGiftClientManager::RequestDailyData() {
  auto arrived = [this](auto& activeIds) {
    myActiveIds = activeIds;
    MyEventManager::OnPromotionGiftUpdate();
    AwaitNextDraw();
  };
  OperPlayerGetPromotionGiftDailyList::DoOperation({this, arrived});
}

// Asks again when the server has drawn new daily gifts, which each rule does at its own hour.
void PromotionGiftClientManager::AwaitNextDraw() {
  constexpr int64_t kTimeForTheServer = 3000;  // ms
  DateTime now = TimeManager::GetDateTime();
  DateTime next = now.AddDays(1);
  for (auto& [id, rule] : PromotionGiftManager::DailyProRules) {
    DateTime draw = now.Date().AddMilliseconds(rule.RefreshHourUtc * int64_t{3'600'000} + kTimeForTheServer);
    if (draw <= now) draw = draw.AddDays(1);
    next = std::min(next, draw);
  }
  myNextDraw.Set(*this, next, [this] { RequestDailyData(); });
}

// The gifts of all new heroes share one button, that of the gift which ends first. The normal and the counted gifts
// have none.
void PromotionGiftClientManager::RefreshPromotionGiftBtns() {
  HideAll(*myPromotionGiftBtnParent);  // AddBtn shows again what is still on offer.
  auto add = [this](std::string_view kind, const PromotionGiftInfoBase& gift, int64_t end) {
    return AddBtn(Format("{0}{1}_{2}", BTN_PREFIX, kind, gift.Id), gift.Banner, TimeManager::ToDateTime(end));
  };
  auto newHero = [&](const NewHeroPromotionGiftInfo& gift, int64_t end, int32_t firstToEndId, int32_t count) -> Node* {
    if (gift.Id != firstToEndId) return nullptr;
    // The button hides itself when its gift ends. The next one to end then gets a button.
    myNextHeroGift.Set(*this, TimeManager::ToDateTime(end), [this] { RefreshPromotionGiftBtns(); });
    auto* button = add("newHero", gift, end);
    if (button) button->Get<PromotionGiftBtn>()->SetCount(count);
    return button;
  };
  auto once = [&](auto& gift, int64_t end) { return add("once", gift, end); };
  auto daily = [&](auto& gift, int64_t end) { return add("daily", gift, end); };
  LoopActivePromotionGifts({.newHero = newHero, .once = once, .daily = daily}, myBtnFirstSiblingIndex);
}

Node* PromotionGiftClientManager::AddBtn(const Text& goName, const Text& bannerName, DateTime expireTime) {
  auto button = myPromotionGiftBtnParent->Child(goName);
  if (!button) {
    auto shape = myPromotionGiftBtns.Get(bannerName);
    if (!shape) {
      LogUtils::Error("myPromotionGiftBtns.ContainsKey(bannerName), bannerName={}", bannerName);
      return nullptr;
    }
    button = UIUtils::Instantiate(*shape, *myPromotionGiftBtnParent);
    button->name = goName;
  }
  button->Get<PromotionGiftBtn>()->SetLeftSeconds(expireTime);
  button->SetActive(true);
  button->Get<Button>()->OnClick.Add(this, [] { ShopPanel::SwitchToPanel(ShopPanel::ACTIVITY); });
  return button.get();
}

// ---- a banner in the shop

void PromotionGiftBannerBase::Created() { myBuyButton->OnClick.Add(this, &PromotionGiftBannerBase::OnBuyButton); }
void PromotionGiftBannerBase::OnBuyButton() {
  myRequest.Run([&] { PayUtils::PayOrvell(myProductId); }, myBuyButton);
}

void PromotionGiftBannerBase::SetTitle(const Text& text) { Parts::SetText(myTitle, text); }

void PromotionGiftBannerBase::SetReward(int32_t rewardId) {
  // Some banners have cells of their own for the items, others make the usual views.
  auto reward = RewardConfigManager::GetReward(rewardId);
  auto fill = [this](Node& item, auto& entry) {
    auto& [id, count] = entry;
    if (!myRewardCollectionItemUIPrefab) return item.Get<RewardItem>()->SetReward(id, count);
    auto* view =
        item.Children().empty() ? UIUtils::Instantiate(*myRewardCollectionItemUIPrefab, item) : item.Children()[0];
    view->SetLocalScale(myRewardCollectionItemUIScale);
    view->Get<CollectionItemUI>()->Init(id, count, /*showRedPoint=*/true);
    view->Get<CollectionItemUI>()->SetClickShowDesc();
  };
  // The first child is the hidden template of all others.
  UIUtils::FillList(*myRewardParent->Children().at(0), reward ? *reward : Reward(), fill);
}

void PromotionGiftBannerBase::SetLeftSeconds(bool hasLeftTime, int32_t leftSeconds) {
  ShowInPlace(true);
  Parts::Show(myLeftTime, hasLeftTime);
  if (myLeftTime && hasLeftTime) Run(myCountdown, CountDownLeftTime(leftSeconds));
}

Routine PromotionGiftBannerBase::CountDownLeftTime(int32_t leftSeconds) {
  for (SecondsPassed passed;; co_await passed.Next()) {
    int32_t left = std::max(0, leftSeconds - passed);
    int32_t hours = left / 3600;
    int32_t minutes = left / 60 % 60;
    int32_t seconds = left % 60;
    myLeftTime->text = Format("{0:D2}:{1:D2}:{2:D2}", hours, minutes, seconds);
    if (left == 0) break;
  }

  // PromotionGiftClientManager::AwaitNextDraw brings the next gift some seconds later. Until then the banner leaves its
  // place empty. Otherwise those below would move up and down again, and a tap could buy the wrong one.
  if (myPlaceHolder) {
    constexpr float kMostSecondsUntilNext = 8;
    ShowInPlace(false);
    co_await Seconds(kMostSecondsUntilNext);
  }
  node->SetActive(false);
}

void PromotionGiftBannerBase::ShowInPlace(bool isShown) {
  if (!myPlaceHolder) return;
  myPlaceHolder->alpha = isShown ? 1 : 0;
  myPlaceHolder->touchable = isShown;
}

void PromotionGiftBannerBase::SetPrice(int32_t originalPrice, int32_t currentPrice) {
  myOriginalPrice->text = ToText(originalPrice);
  myCurrentPrice->text = ToText(currentPrice);
}

void PromotionGiftBannerBase::SetBuyCount(int32_t canBuyCount, int32_t maxCount) {
  Parts::SetText(myBuyCount, Format("{0}/{1}", maxCount - canBuyCount, maxCount));  // how many he has bought
  Parts::Show(myDark, canBuyCount == 0);
}
