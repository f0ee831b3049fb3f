#pragma once
// What the player buys, opens and redeems. His record is changed before the callback is called. Where there is no
// callback for errors, a refusal is shown.

#include "core/callback.h"
#include "engine/ui/buttons.h"
#include "shop/records.h"

// Tells him that he has too little of an item; for gold and diamonds it offers the shop's page, and calls `leave` on
// the way there.
void ShowShortage(int32_t collectionId, Callback<void()> leave = {});
void ShowShortage(PlayerItemType currency, Callback<void()> leave = {});
void ShowBuyError(int32_t errCode);  // as a shortage where it is one

struct OperPlayerOpenChest {  // a count of 0 is one chest, too
  using Answer = Callback<void(const Ref<PlayerOpenChestResponse>& response, int32_t errCode)>;
  static void DoOperation(int32_t index, int32_t count, Answer callback, Answer errCallback = {});
};

struct OperBuyChest {  // calls back with the chest and what came with it
  static void DoOperation(int32_t productId,
                          Callback<void(int32_t chestId, PlayerItemType, int32_t amount)> successCallback);
};

struct OperBuyCollectionPackage {  // the caller books the price
  static void DoOperation(int32_t packageId, Callback<void(const List<Ref<ChestRewardData>>&)> callback);
};

struct OperBuyKeyPool {
  static void DoOperation(Callback<void()> successCallback = {});
};

struct OperPlayerNiuDan {  // sends nothing: a draw is the opening of a chest
  static void DoOperation(int32_t celId, Callback<void()> callback);
};

struct OperPlayerBuyMoney {
  static void DoOperation(int32_t productId, Callback<void()> callback = {});
};

struct OperPlayerCreatePayOrder {  // a refusal is shown, with the way out of it
  static void DoOperation(int32_t productId, PayType payType, const Text& extData,
                          Callback<void(const Text& order)> callback,
                          Callback<void(int32_t errCode)> failedCallback = {});
};

struct OperPlayerRedeemGiftCode {  // the reply may be none
  using Answer = Callback<void(const Ref<IntResponse>& rep, int32_t errCode)>;
  static void DoOperation(const Text& giftCode, Answer callback, Answer errCallback);
};
