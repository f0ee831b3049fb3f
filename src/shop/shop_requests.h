#pragma once
// Requests by which the player buys, opens and redeems something. His record is changed before the callback is called:
// by the request itself, or by pushes that the server sends before its answer. A request without a callback for errors
// shows a refusal by itself.

#include "core/callback.h"
#include "engine/ui/buttons.h"
#include "shop/records.h"

// Tells the player that he has too little of an item. If that is gold or diamonds, he can go to the shop's page for it;
// `leave` is called when he does, so that the window which he was in can close.
void ShowShortage(int32_t collectionId, Callback<void()> leave = {});
void ShowShortage(PlayerItemType currency, Callback<void()> leave = {});
void ShowBuyError(int32_t errCode);  // as ShowShortage if the error means that, else as a message

// Opens a chest. With a count the player buys so many in the shop. With kNotFromShop he opens one that he has; the
// chests of the lobby have no entry of their own, and he pays for one, or by keys for as many as he can.
struct OperPlayerOpenChest {
  static constexpr int32_t kNotFromShop = 0;
  using Answer = Callback<void(const Ref<PlayerOpenChestResponse>& response, int32_t errCode)>;
  static void DoOperation(int32_t chestId, int32_t count, Answer callback, Answer errCallback = {});
};

// `productId` is a row of buy_chest.csv. The callback gets the id of the chest, and what the player got besides. If
// that was gold and essences, it hears of the essences only.
struct OperBuyChest {
  static void DoOperation(int32_t productId,
                          Callback<void(int32_t chestId, PlayerItemType, int32_t amount)> successCallback);
};

// The callback gets what the player got. It must take the price off his record.
struct OperBuyCollectionPackage {
  static void DoOperation(int32_t packageId, Callback<void(const List<Ref<ChestRewardData>>&)> callback);
};

struct OperBuyKeyPool {
  static void DoOperation(Callback<void()> successCallback = {});
};

// Does nothing, and is there for scripts: a draw of the machine is the opening of a chest.
struct OperPlayerNiuDan {
  static void DoOperation(int32_t celId, Callback<void()> callback);
};

struct OperPlayerBuyMoney {
  static void DoOperation(int32_t productId, Callback<void()> callback = {});
};

// Makes an order for a product of real money. `order` is what the payment service wants to see. A refusal is shown,
// where possible with a button that leads to what is missing, and then `failedCallback` is called.
struct OperPlayerCreatePayOrder {
  static void DoOperation(int32_t productId, PayType payType, const Text& extData,
                          Callback<void(const Text& order)> callback,
                          Callback<void(int32_t errCode)> failedCallback = {});
};

// `rep` may be null.
struct OperPlayerRedeemGiftCode {
  using Answer = Callback<void(const Ref<IntResponse>& rep, int32_t errCode)>;
  static void DoOperation(const Text& giftCode, Answer callback, Answer errCallback);
};
