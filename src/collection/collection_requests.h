#pragma once
// What the player asks to have done with the things that he owns. An `id` is that of an item, an `index` that of one of
// his entries. The record is changed before the callback is called. One that takes an error code is always called, and
// shows the error itself; the others are called on success only, and a refusal is shown.

#include "core/callback.h"
#include "core/containers.h"

struct PlayerCollectionSellRequest;
struct PlayerComposeKitResponse;
struct PlayerRewardResponse;
enum class PlayerItemType : int32_t;

using OnErrCode = Callback<void(int32_t errCode)>;
using OnRewards = Callback<void(const PlayerRewardResponse& rep)>;

// ---- all kinds of items

struct OperPlayerCollectionActive {  // buys it; a coupon's index of 0 is none
  static void DoOperation(int32_t id, PlayerItemType itemType, int32_t count, int32_t couponIndex, OnRewards onSuc,
                          bool popupFail = true, OnErrCode onFail = {});
};
struct OperPlayerCollectionEquip {  // a refusal is silent
  static void DoOperation(int32_t id, Callback<void()> callback = {});
};
struct OperPlayerCollectionLock {
  static void DoOperation(int32_t index, OnErrCode cb = {});
};
struct OperPlayerCollectionUnlock {
  static void DoOperation(int32_t index, OnErrCode cb = {});
};
struct OperPlayerCollectionSell {
  static void DoOperation(const Ref<PlayerCollectionSellRequest>& req, Callback<void()> callback = {});
};

// ---- what is used

struct OperPlayerUseSelectableItem {  // an id of -1 takes the compensation
  static void DoOperation(int32_t itemIndex, int32_t id, OnRewards callback = {});
};
struct OperPlayerUseUsableItem {  // the caller books the rewards
  static void DoOperation(int32_t itemIndex, OnRewards callback = {});
};
struct OperPlayerUseAffectPropItem {
  static void DoOperation(int32_t affectPropItemId, Callback<void()> callback = {});
};
struct OperPlayerDecorations {
  static void Decorate(int32_t index, bool isDec, Callback<void(bool success, bool updated)> onSuc = {});
  static void Clear(Callback<void()> onSuc = {});  // a refusal is silent
};

// ---- weapons

struct OperPlayerWearWeaponKit {
  static void DoOperation(int32_t slot, int32_t weaponClassID, int32_t kitIndex, OnErrCode callback = {});
};
struct OperPlayerTakeoffWeaponKit {
  static void DoOperation(int32_t slot, int32_t weaponClassID, Callback<void()> callback = {});
};
struct OperPlayerSellKit {
  static void DoOperation(int32_t index, Callback<void()> callback = {});
};
struct OperPlayerSellMultiKit {
  static void DoOperation(const Map<int32_t, int32_t>& indexCountDict, Callback<void()> callback = {});
};
struct OperPlayerEquipWeaponSkin {  // the weapon's own id gives it its plain look
  static void DoOperation(int32_t weaponSkinId, Callback<void()> callback = {});
};
struct OperPlayerKitCompose {  // the reply may be none
  static void DoOperation(const List<int32_t>& mats,
                          Callback<void(int32_t errCode, const Ref<PlayerComposeKitResponse>& rep)> callback = {});
};

// ---- heroes and the institute

struct OperPlayerHeroLevelUp {  // offers so many essences
  static void DoOperation(int32_t classId, int32_t exp, OnErrCode callback = {});
};
struct OperPlayerHeroSkillUpgrade {
  static void DoOperation(int32_t skillId, OnErrCode callback = {});
};
struct OperPlayerPickEssences {
  static void DoOperation(OnErrCode callback = {});
};
struct OperPlayerUpgradeEssPoolSpd {
  static void DoOperation(OnErrCode callback = {});
};
struct OperPlayerUpgradeEssPoolMax {
  static void DoOperation(OnErrCode callback = {});
};
struct OperPlayerDrawingMake {
  static void DoOperation(int32_t drawingId, OnErrCode callback = {});
};
struct OperPlayerDrawingComplete {
  static void DoOperation(int32_t drawingId, OnErrCode callback = {});
};
