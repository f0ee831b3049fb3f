#pragma once
// Requests about what the player owns. An `id` is that of a kind of item, an `index` that of one of his entries.
//
// The player's record is changed before the callback is called. A callback that takes an error code is always called,
// with 0 for success, and must tell the player of an error by itself. The other callbacks are called only on success; a
// refusal is then shown in a message, unless a comment says that it is silent.

#include "core/callback.h"
#include "core/containers.h"

struct PlayerCollectionSellRequest;
struct PlayerComposeKitResponse;
struct PlayerRewardResponse;
enum class PlayerItemType : int32_t;

using OnErrCode = Callback<void(int32_t errCode)>;
using OnRewards = Callback<void(const PlayerRewardResponse& rep)>;

// ---- all kinds of items

// Buys so many of an item. `couponIndex` is the entry of the coupon that is used up; 0 for none. `popupFail` tells
// whether a refusal is shown; `onFail` is called in either case.
struct OperPlayerCollectionActive {
  static void DoOperation(int32_t id, PlayerItemType itemType, int32_t count, int32_t couponIndex, OnRewards onSuc,
                          bool popupFail = true, OnErrCode onFail = {});
};
// Puts on a skin, a pose and the like, or chooses a hero. A refusal is silent.
struct OperPlayerCollectionEquip {
  static void DoOperation(int32_t id, Callback<void()> callback = {});
};
// A locked kit can't be sold or composed by mistake.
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

// Takes the option `id` of an item that offers a choice. -1 takes the money that it gives who has all of them.
struct OperPlayerUseSelectableItem {
  static void DoOperation(int32_t itemIndex, int32_t id, OnRewards callback = {});
};
// Uses up an item that gives rewards.
struct OperPlayerUseUsableItem {
  static void DoOperation(int32_t itemIndex, OnRewards callback = {});
};
// Uses up an item that raises a currency or the key pool. The gain comes by a push.
struct OperPlayerUseAffectPropItem {
  static void DoOperation(int32_t affectPropItemId, Callback<void()> callback = {});
};
struct OperPlayerDecorations {
  // Puts a decoration up in the lobby, or away. `updated` is false when the reply hasn't told which are up now. A
  // refusal is shown, and the callback is called then, too.
  static void Decorate(int32_t index, bool isDec, Callback<void(bool success, bool updated)> callback = {});
  static void Clear(Callback<void()> onSuc = {});  // puts all away; a refusal is silent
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
// Gives a weapon the look of a skin. The weapon's own id gives it back its plain look.
struct OperPlayerEquipWeaponSkin {
  static void DoOperation(int32_t weaponSkinId, Callback<void()> callback = {});
};
// Makes a new kit of those with the indexes `mats`. `rep` is null after an error.
struct OperPlayerKitCompose {
  static void DoOperation(const List<int32_t>& mats,
                          Callback<void(int32_t errCode, const Ref<PlayerComposeKitResponse>& rep)> callback = {});
};

// ---- heroes and the institute

// Spends up to `exp` essences on the hero's experience; the server takes only as many as he can still use.
struct OperPlayerHeroLevelUp {
  static void DoOperation(int32_t classId, int32_t exp, OnErrCode callback = {});
};
struct OperPlayerHeroSkillUpgrade {
  static void DoOperation(int32_t skillId, OnErrCode callback = {});
};
// Collects what the essences pool holds. The two after it raise the pool's speed and size by a level.
struct OperPlayerPickEssences {
  static void DoOperation(OnErrCode callback = {});
};
struct OperPlayerUpgradeEssPoolSpd {
  static void DoOperation(OnErrCode callback = {});
};
struct OperPlayerUpgradeEssPoolMax {
  static void DoOperation(OnErrCode callback = {});
};
// Begins to make what a drawing is the plan for. One that takes no time is complete at once.
struct OperPlayerDrawingMake {
  static void DoOperation(int32_t drawingId, OnErrCode callback = {});
};
// Takes the finished product. For time that is still left the player pays diamonds.
struct OperPlayerDrawingComplete {
  static void DoOperation(int32_t drawingId, OnErrCode callback = {});
};
