#include "shop/shop_requests.h"

#include "account/me.h"
#include "account/orvell_sdk.h"
#include "account/saved_logins.h"
#include "account/screens/player_detail_panel.h"
#include "account/sdk_utils.h"
#include "collection/collection_manager.h"
#include "device/device_manager.h"
#include "lobby/lobby_ui_root.h"
#include "net/my_event_manager.h"
#include "net/push.h"
#include "progression/award_manager.h"
#include "progression/records.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "shop/screens/shop_panel.h"
#include "shop/shop_manager.h"
#include "startup/channel_manager.h"
#include "startup/client_config_manager.h"
#include "ui/dialogs/prompts.h"
#include "ui/windows/window_name.h"

using Source = DCSourceOperate;

// ---- refusals

void ShowShortage(PlayerItemType currency, Callback<void()> leave) {
  Text name(NameOf(currency));
  Text text = LanguageManager::GetText(name + "_not_enough");
  if (currency != PlayerItemType::Money && currency != PlayerItemType::Diamond) return MessageDialog::Popup(text);
  ConfirmDialog::Popup(text, [=] {
    leave();
    ShopPanel::SwitchToPanel(name);  // The pages for gold and diamonds are called as these currencies.
  });
}

void ShowShortage(int32_t collectionId, Callback<void()> leave) {
  if (CollectionManager::GetCollectionInfo(collectionId)->CollectionType == CollectionType::PlayerItem)
    return ShowShortage(static_cast<PlayerItemType>(collectionId), leave);
  Prompts::Tell(Format("{0}_not_enough", collectionId));
}

void ShowBuyError(int32_t errCode) {
  if (errCode == ErrCode::PLAYER_MONEY_NOT_ENOUGH || errCode == ErrCode::MONEY_NOT_ENOUPH)
    ShowShortage(PlayerItemType::Money);
  else if (errCode == ErrCode::PLAYER_DIAMOND_NOT_ENOUGH)
    ShowShortage(PlayerItemType::Diamond);
  else
    ShowError(errCode);
}

// ---- chests and bundles

void OperPlayerOpenChest::DoOperation(int32_t chestId, int32_t count, Answer callback, Answer errCallback) {
  List<int32_t> request{chestId};
  if (count > 0) request.push_back(count);  // It tells the server that the player is in the shop.
  auto opened = [=](const Ref<PlayerOpenChestResponse>& rep) {
    for (auto& [id, amount] : rep->CostDict) Me().RemoveCollection(id, amount, Source::OpenChest);
    // RemoveCollection leaves medals as they are. CostDict tells how many have been paid, so it is taken off.
    AwardManager::ChangeMedals(Me(), -int64_t{rep->CostDict.Get(static_cast<int32_t>(PlayerItemType::Medal))},
                               Source::OpenChest);
    // The id of the chest itself, if it was an item of the player's. 0 if he has paid for it instead.
    if (rep->CostChest > 0) Me().RemoveCollection(rep->CostChest, 1, Source::OpenChest);
    Me().Award(rep->RewardList, Source::ChestAward);
    callback(rep, /*errCode=*/0);
    MyEventManager::OnOpenChestSuccess();
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_OPEN_CHEST, request, errCallback, opened);
}

void OperBuyChest::DoOperation(int32_t productId, Callback<void(int32_t, PlayerItemType, int32_t)> successCallback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_BUY_CHEST, productId, ShowBuyError, [=](const PlayerRewardResponse& rep) {
    auto& offer = *ShopManager::GetChestProduct(productId);
    for (auto& [id, count] : offer.Cost) Me().RemoveCollection(id, count, Source::BuyChest);
    Me().AwardPlayerItem(offer.Bonus(), Source::BuyChest);
    Me().Award(rep.CollectionList, Source::BuyChest);
    auto bonusType = offer.Essences >= 1 ? PlayerItemType::Essences : PlayerItemType::Money;
    successCallback(offer.ChestId, bonusType, offer.Bonus().Get(bonusType));
  });
}

void OperBuyCollectionPackage::DoOperation(int32_t packageId,
                                           Callback<void(const List<Ref<ChestRewardData>>&)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_BUY_COLLECTION_PACKAGE, packageId, ShowError,
                          [=](const PlayerRewardResponse& rep) {
                            // The caller takes the price off the player's record.
                            Me().Award(rep.CollectionList, Source::Buy);
                            callback(rep.CollectionList);
                          });
}

void OperBuyKeyPool::DoOperation(Callback<void()> successCallback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_BUY_KEY_POOL, {}, ShowError, successCallback);
}

void OperPlayerNiuDan::DoOperation(int32_t, Callback<void()>) {}

void OperPlayerBuyMoney::DoOperation(int32_t productId, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_BUY_MONEY, productId, ShowBuyError, callback);
}

void OperPlayerRedeemGiftCode::DoOperation(const Text& giftCode, Answer callback, Answer errCallback) {
  auto req = New<PlayerGiftCodeRequest>();
  req->GiftCode = giftCode;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_REDEEM_GIFT_CODE, req, errCallback, callback);
}

// ---- real money

// Tells why an order was refused. Where the player lacks something that he can get, a button leads there.
static void ShowOrderError(int32_t errCode) {
  auto offer = [&](std::string_view buttonText, Dialog::Action action) {
    ConfirmDialog::Popup(LanguageManager::GetErrText(errCode), action)
        ->SetConfirmText(LanguageManager::GetText(buttonText));
  };
  auto verify = [] {
    WindowManager::Instance()->CloseLast();  // the one in which he wanted to pay, as he can't do so yet
    WindowManager::Instance()->Popup(WindowName::ID_VERIFY_PANEL);
  };
  switch (errCode) {
    case ErrCode::PLAYER_UNCERTIFIED_CANNOT_PAY:
      return offer("go_id_verify", verify);
    case ErrCode::PLAYER_GUEST_NO_PAY:
      return offer("upgrade_account", [] { OrvellSdk::Instance().AccountCenter(); });
    case ErrCode::PLAYER_OLD_CHANNEL_CANNOT_PAY:
      return offer("bind", [] { SDKUtils::Bind(); });
    default:
      ShowError(errCode);
  }
}

void OperPlayerCreatePayOrder::DoOperation(int32_t productId, PayType payType, const Text& extData,
                                           Callback<void(const Text&)> callback,
                                           Callback<void(int32_t)> failedCallback) {
  auto req = New<PlayerCreateOrderRequest>();
  req->ProductId = productId;
  req->PayType = payType;
  req->ExtData = extData;
  req->Channel = ClientConfigManager::Channel();
  req->ServerId = ChannelManager::CurrentServer().id;
  req->DeviceId = DeviceManager::Instance().GetDeviceId();
  req->Media = OrvellSdk::Instance().GetProperties(PropEnum::media);
  auto refused = [=](int32_t errCode) {
    ShowOrderError(errCode);
    failedCallback(errCode);
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_CREATE_PAY_ORDER, req, refused, [=](const StringResponse& rep) {
    LogUtils::Debug("OperCreatePayOrder:{}", rep.Val);
    callback(rep.Val);
  });
}

// Hands an order to the publisher's payment service, which has its own screens. What has been bought comes by pushes.
static void StartPayment(const Text& order) { OrvellSdk::Instance().Pay(order, /*payEvent=*/{}); }

void PayUtils::PayOrvell(int32_t productId) {
  // Only a player who logs in through the publisher (a "new" login type) can pay. Others are asked to link an account.
  // When the client doesn't know how he has logged in, the server decides.
  auto& account = MeManager::Instance()->AccountData;
  if (!account || LoginType::IsNewLoginType(account->ThirdpartyType))
    return OperPlayerCreatePayOrder::DoOperation(productId, PayType::orvell, DeviceData(), StartPayment);
  Prompts::Ask([] { PlayerDetailPanel::SwitchToPanel(PlayerDetailPanel::PROFILE); },
               "请先通过个人信息界面完成Orvell账号绑定");
}

// ---- pushes

// The chests of a new day have come while the player is there.
static void MsgPlayerRewardChest(Player& player, const PlayerRewardChestMsg& msg) {
  player.AwardPlayerItem(PlayerItemType::Chest, msg.Chest, Source::RewardChest);
}
PLAYER_PUSH(PLAYER_REWARD_CHEST, MsgPlayerRewardChest)

static void MsgPlayerRecieveGift(Player& player, const PlayerGiftMsg& msg) {
  if (auto gift = GiftManager::GetGift(msg.GiftId); gift && gift->GiftType == GiftType::FirstChargeGift)
    player.SetPay();  // This gift is for the first payment, so he has paid now.

  // All gifts are booked with this source, whatever they are for.
  player.Award(msg.CollectionList, Source::FirstPay);
  LobbyUIRoot::PopupRewardInQueue(msg.CollectionList);
}
PLAYER_PUSH(PLAYER_RECIEVE_GIFT, MsgPlayerRecieveGift)

// The monthly cards that the player has bought. Each of them brings a reward a day. The server sends them after a
// purchase, and after a reward was claimed.
static void MsgPlayerMonthlyRewardInfo(Player& player, const PlayerMonthlyRewardInfoMsg& msg) {
  player.MonthlyRewardInfos.clear();
  for (auto& card : msg.MonthlyRewardInfo) player.MonthlyRewardInfos[card->ProductId] = card;
  player.OnMonthlyRewardInfoUpdate();
}
PLAYER_PUSH(PLAYER_MONTHLY_REWARD_INFO, MsgPlayerMonthlyRewardInfo)

// The player has bought the shop's offer that he can buy once a day (DailyPromotionUnit).
static void MsgPlayerDailyPromotionBuyTimeUpdate(Player& player, const LongMsg& msg) {
  player.SetDailyPromotionLastBuyTime(msg.Val);
}
PLAYER_PUSH(PLAYER_DAILYPROMOTION_BUYTIME_UPDATE, MsgPlayerDailyPromotionBuyTimeUpdate)

static void MsgPlayerPayAmountUpdate(Player& player, const DecimalMsg& msg) { player.SetPayAmount(msg.Val); }
PLAYER_PUSH(PLAYER_PAY_AMOUNT_UPDATE, MsgPlayerPayAmountUpdate)
