#include "model/item_requests.h"

#include "model/match_hooks.h"
#include "model/records.h"
#include "model/weapon_entities.h"
#include "net/game_net_utils.h"
#include "protocol/req_type.h"

// Uses the thing in the bag's cell `index`.
void OperBagClick::DoOperation(int32_t index, GameCallback callback) {
  GameNetUtils::GameRPC(ReqType::GAME_BAG_CLICK, index, IgnoreError, callback);
}

void OperBagDrop::DoOperation(int32_t index, GameCallback callback) {
  GameNetUtils::GameRPC(ReqType::GAME_BAG_DROP, index, IgnoreError, callback);
}

// Asks to pick up the thing `entityId` into the bag's cell `index`.
void OperBagPick::DoOperation(int32_t index, int32_t entityId, GameCallback callback) {
  auto request = New<PickToBagRequest>();
  request->Index = index;
  request->EntityId = entityId;
  GameNetUtils::GameRPC(ReqType::GAME_BAG_PICK, request, IgnoreError, callback);
}

void OperSwitchWeapon::DoOperation(GameCallback callback) {
  GameNetUtils::GameRPC(ReqType::GAME_SWITCH_WEAPON, New<GameRequestData>(), IgnoreError, callback);
}

// Asks to take a weapon from the ground as the spare one, while another is in the hand.
void OperPickSpareWeapon::DoOperation(const WeaponEntity& weapon, GameCallback callback) {
  auto request = New<PickWeaponRequest>();
  request->WeaponId = weapon.Id;
  GameNetUtils::GameRPC(ReqType::GAME_PICK_SPARE_WEAPON, request, IgnoreError, callback);
}

void OperGameToy::DoOperation(int32_t toyId, const Vector3& targetPos, GameCallback callback) {
  auto request = New<UseGameToyRequest>();
  request->ToyId = toyId;
  request->TargetPos = targetPos;
  GameNetUtils::GameRPC(ReqType::GAME_TOY, request, IgnoreError, [=](const Ref<GameResponseData>& reply) {
    // Toys are offered among the emojis, those used last first.
    MatchHooks::NotifyCommonEmoji(toyId);
    callback(reply, /*errCode=*/0);
  });
}

void OperChangeWeapon::DoOperation(int32_t classID, Callback successCallback, Callback failCallback) {
  GameNetUtils::GameRPC(ReqType::GAME_CHANGE_WEAPON, classID, failCallback, successCallback);
}
