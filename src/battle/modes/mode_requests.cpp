/*
 * Sends requests of a running match through GameNetUtils::GameRPC, each under its own ReqType, and
 * hands the caller's callback on.
 */
#include "battle/modes/mode_requests.h"

#include "model/records.h"
#include "net/game_net_utils.h"
#include "protocol/req_type.h"

void OperBuyItem::DoOperation(int32_t storeId, int32_t goodsId, Callback<void()> callback) {
  auto request = New<BuyItemRequest>();
  request->StoreId = storeId;
  request->GoodsId = goodsId;
  GameNetUtils::GameRPC(ReqType::GAME_BUY_ITEM, request, IgnoreError, callback);
}

void OperPlaneDrop::DoOperation(Callback callback) {
  GameNetUtils::GameRPC(ReqType::GAME_PLANE_DROP, {}, IgnoreError, callback);
}

// Unlike the other requests it passes no IgnoreError, and its callback takes an int32_t.
void OperGameChijiEndAdvance::DoOperation(Callback<void(int32_t)> callback) {
  GameNetUtils::GameRPC(ReqType::GAME_CHIJI_END_ADVANCE, nullptr, callback);
}

// The callback's type is borrowed from OperPlaneDrop, so a change there changes this signature
// too.
void OperChijiReliveSelectItem::DoOperation(int32_t classId, OperPlaneDrop::Callback callback) {
  GameNetUtils::GameRPC(ReqType::GAME_CHIJI_RELIVE_SELECT_ITEM, classId, IgnoreError, callback);
}
