/*
 * Sends the player's spray actions to the server and keeps his own image records in step with the
 * answers. Where a request changes local data, it does so in the success handler and before the
 * caller's callback, so the callback already finds the new state in Me(). The pushes at the end
 * change the same records without a request.
 */
#include "sprays/spray_requests.h"

#include "account/me.h"
#include "account/records.h"
#include "net/push.h"
#include "protocol/req_type.h"
#include "sprays/records.h"

void OperSpray::DoOperation(const Text& fileName, Callback<void()> callback) {
  auto req = New<SprayRequest>();
  req->SprayName = fileName;
  GameNetUtils::GameRPC(ReqType::GAME_SPRAY, req, IgnoreError, callback);
}

void OperPlayerChangeSpray::DoOperation(const Text& fileName, Callback<void()> callback) {
  // The lambda keeps its own copy of the name, because the caller's string may be gone when the
  // answer comes.
  GameNetUtils::PlayerRPC(ReqType::PLAYER_CHANGE_SPRAY, fileName, IgnoreError, [=] {
    Me().SetSprayFileName(fileName);
    callback();
  });
}

void OperPlayerBuySpray::DoOperation(const Text& fileName, int32_t price, Callback<void(int32_t)> callback) {
  auto req = New<IntStringRequest>();
  req->Int = price;
  req->Str = fileName;
  // The callback is passed twice: as the error handler it gets the error code, and on success it
  // is called with 0 below.
  GameNetUtils::PlayerRPC(ReqType::PLAYER_BUY_SPRAY, req, callback, [=](const PlayerImageResponse& rep) {
    Me().AddImage(rep.ImageInfo);
    Me().AddBuySprayHistory(rep.ImageInfo->FileName);
    callback(0);
  });
}

void OperPlayerFetchSpray::DoOperation(const Text& fileName, Callback<void(int32_t)> callback) {
  // Unlike buying, this adds nothing to the purchase history.
  GameNetUtils::PlayerRPC(ReqType::PLAYER_FETCH_SPRAY, fileName, callback, [=](const PlayerImageResponse& rep) {
    Me().AddImage(rep.ImageInfo);
    callback(0);
  });
}

void OperPlayerModifySprayPrice::DoOperation(const Text& fileName, int32_t price, bool forSale,
                                             Callback<void(int32_t)> callback) {
  auto req = New<PlayerSprayPriceRequest>();
  req->FileName = fileName;
  req->Price = price;
  req->ForSale = forSale;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_MODIFY_SPRAY_PRICE, req, callback, [=] {
    // The image may have been deleted while the request was under way. Success is reported even
    // then.
    if (auto image = Me().GetImageInfo(fileName)) {
      image->ForSale = forSale;
      if (forSale) image->Price = price;  // A spray that is taken off the market keeps its last price.
    }
    callback(0);
  });
}

void OperPlayerSprayLike::DoOperation(int32_t playerId, const Text& fileName, Callback<void()> callback) {
  auto req = New<StringArrayRequest>();
  req->List = {ToText(playerId), fileName};
  // This callback gets no error code, so the error is shown from here.
  GameNetUtils::PlayerRPC(ReqType::PLAYER_LIKE_SPRAY, req, ShowError, callback);
}

void OperPlayerSprayWall::DoOperation(Callback<void(const List<Ref<ImageInfo>>&)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_SPRAY_WALL, {}, IgnoreError,
                          [=](const SprayListResponse& rep) { callback(rep.List); });
}

// ---- what happens to the player's own

static void MsgSprayStateChange(Player& player, const PlayerSprayStateMsg& msg) {
  // SprayBtn::Click checks this state, so a spray that loses Pass can't be used from the next
  // click on.
  player.ChangeImageState(msg.FileName, msg.State);
}
PLAYER_PUSH(PLAYER_SPRAY_STATE_CHANGE, MsgSprayStateChange)

// In the next two messages `Val` is the spray's file name. If the player has deleted it meanwhile, they throw, which is
// only logged.
static void MsgPlayerSprayLikeAdd(Player& player, const StringMsg& msg) {
  // The message carries no total. Each one adds a single like, so 7 becomes 8.
  ++player.GetImageInfo(msg.Val)->Like;
  player.OnRemoteImageUpdate();
}
PLAYER_PUSH(PLAYER_SPRAY_LIKE_ADDED, MsgPlayerSprayLikeAdd)

static void MsgPlayerSpraySellAdd(Player& player, const StringMsg& msg) {
  ++player.GetImageInfo(msg.Val)->SellCount;
  player.OnRemoteImageUpdate();
}
PLAYER_PUSH(PLAYER_SPRAY_SELL_ADDED, MsgPlayerSpraySellAdd)
