#include "collection/collection_requests.h"

#include "account/me.h"
#include "collection/drawing_manager.h"
#include "collection/essences_pool_manager.h"
#include "collection/hero_level_manager.h"
#include "collection/item_state.h"
#include "collection/weapon_kit_manager.h"
#include "progression/records.h"
#include "protocol/req_type.h"
#include "shop/coupon_manager.h"

using Source = DCSourceOperate;

// A success that brings no rewards has none.
static Ref<PlayerRewardResponse> OrNothing(const Ref<PlayerRewardResponse>& rep) {
  return rep ? rep : New<PlayerRewardResponse>();
}

// ---- all kinds of items

void OperPlayerCollectionActive::DoOperation(int32_t id, PlayerItemType itemType, int32_t count, int32_t couponIndex,
                                             OnRewards onSuc, bool popupFail, OnErrCode onFail) {
  auto req = New<PlayerCollectionActiveRequest>();
  req->Id = id;
  req->PayCurrency = itemType;
  req->Count = count;
  req->CouponIndex = couponIndex;
  auto refused = [=](int32_t errCode) {
    if (popupFail) ShowError(errCode);
    onFail(errCode);
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_COLLECTION_ACTIVE, req, refused, [=](const Ref<PlayerRewardResponse>& reply) {
    auto rep = OrNothing(reply);
    Me().Award(rep->CollectionList, Source::Buy);
    auto price = ClampTo<int32_t>(int64_t{ItemState::Price(id, itemType)} * count);
    if (auto entry = couponIndex >= 1 ? Me().GetCollectionData(couponIndex) : nullptr) {
      if (auto coupon = CouponManager::GetInfo(entry->Id)) price = coupon->Discount(price);
      Me().RemoveCollectionByIndex(couponIndex, 1, Source::CouponUseCost);
    }
    if (price > 0) Me().CostPlayerItem({{itemType, price}}, Source::ActiveCollectionCost);
    onSuc(*rep);
  });
}

void OperPlayerCollectionEquip::DoOperation(int32_t id, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_COLLECTION_EQUIP, id, IgnoreError, [=] {
    ItemState::Wear(Me(), *CollectionManager::GetCollectionInfo(id));
    callback();
  });
}

static void ChangeLock(int32_t reqType, int32_t index, bool locked, OnErrCode cb) {
  GameNetUtils::PlayerRPC(reqType, index, cb, [=] {
    locked ? Me().LockCollection(index) : void(Me().UnlockCollection(index));
    if (auto kit = WeaponKitManager::KitAt(Me(), index))
      if (int32_t slot = Me().GetWearedKitsByWeapon(kit->FitWeapon).IndexOf(index); slot >= 0)
        Me().OnWearedKitLock(Me(), kit->FitWeapon, slot, locked);
    cb(0);
  });
}
void OperPlayerCollectionLock::DoOperation(int32_t index, OnErrCode cb) {
  ChangeLock(ReqType::PLAYER_LOCK_COLLECTION, index, true, cb);
}
void OperPlayerCollectionUnlock::DoOperation(int32_t index, OnErrCode cb) {
  ChangeLock(ReqType::PLAYER_UNLOCK_COLLECTION, index, false, cb);
}

void OperPlayerCollectionSell::DoOperation(const Ref<PlayerCollectionSellRequest>& req, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_COLLECTION_SELL, req, ShowError, [=] {
    Me().RemoveCollectionByIndex(req->Index, req->Count, req->SourceOperate);
    callback();
  });
}

static void MsgPlayerCostCollection(Player& player, const PlayerCostCollectionMsg& msg) {
  for (auto& [id, amount] : msg.CollectionDict) player.RemoveCollection(id, amount, msg.SourceOperate);
}
PLAYER_PUSH(PLAYER_COST_COLLECTION, MsgPlayerCostCollection)

static void MsgPlayerClearExpireCollection(Player& player, const IntListMsg& msg) {
  for (int32_t index : msg.ValList)
    if (auto entry = player.GetCollectionData(index))
      player.RemoveCollectionByIndex(index, entry->Count, Source::Expire);
}
PLAYER_PUSH(PLAYER_CLEAR_EXPIRE_COLLECTION, MsgPlayerClearExpireCollection)

// ---- what is used

void OperPlayerUseSelectableItem::DoOperation(int32_t itemIndex, int32_t id, OnRewards callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_USE_SELECTABLE_ITEM, List{itemIndex, id}, ShowError,
                          [=](const Ref<PlayerRewardResponse>& rep) {
                            Me().RemoveCollectionByIndex(itemIndex, 1, Source::SelectableItemUseCost);
                            if (rep) Me().Award(rep->CollectionList, Source::SelectableItemUseAward);
                            callback(*OrNothing(rep));
                          });
}

void OperPlayerUseUsableItem::DoOperation(int32_t itemIndex, OnRewards callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_USE_USABLE_ITEM, List{itemIndex}, ShowError,
                          [=](const Ref<PlayerRewardResponse>& rep) {
                            Me().RemoveCollectionByIndex(itemIndex, 1, Source::SelectableItemUseCost);
                            callback(*OrNothing(rep));
                          });
}

void OperPlayerUseAffectPropItem::DoOperation(int32_t affectPropItemId, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_USE_AFFECT_PROP_ITEM, affectPropItemId, ShowError, [=] {
    Me().RemoveCollection(affectPropItemId, 1, Source::AffectPropItemUse);
    callback();
  });
}

constexpr int32_t kDecorateOne = 1, kClearDecorations = 2;

void OperPlayerDecorations::Decorate(int32_t index, bool isDec, Callback<void(bool, bool)> onSuc) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_DECORATION_OP, List{kDecorateOne, index, int32_t{isDec}},
                          [=](const Ref<IntArrayResponse>& rep, int32_t errCode) {
                            if (errCode != 0) ShowError(errCode);
                            if (rep) {
                              Me().ClearDecorationsInUse();
                              for (int32_t id : rep->Val) Me().AddDecorationsInUse(id);
                            }
                            onSuc(errCode == 0, bool(rep));
                            if (errCode == 0) MyEventManager::OnDecorationChanged();
                          });
}

void OperPlayerDecorations::Clear(Callback<void()> onSuc) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_DECORATION_OP, List{kClearDecorations}, IgnoreError, [=] {
    Me().ClearDecorationsInUse();
    MyEventManager::OnDecorationChanged();
    onSuc();
  });
}

// ---- weapons

void OperPlayerWearWeaponKit::DoOperation(int32_t slot, int32_t weaponClassID, int32_t kitIndex, OnErrCode callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_WEAR_WEAPON_KIT, List{slot, weaponClassID, kitIndex}, callback, [=] {
    Me().WearKit(slot, weaponClassID, kitIndex);
    callback(0);
  });
}

void OperPlayerTakeoffWeaponKit::DoOperation(int32_t slot, int32_t weaponClassID, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TAKEOFF_WEAPON_KIT, List{slot, weaponClassID}, ShowError, [=] {
    Me().TakeoffKit(slot, weaponClassID);
    callback();
  });
}

void OperPlayerSellKit::DoOperation(int32_t index, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_SELL_KIT, index, ShowError, [=] {
    Me().RemoveCollectionByIndex(index, 1, Source::SellKit);
    callback();
  });
}

void OperPlayerSellMultiKit::DoOperation(const Map<int32_t, int32_t>& indexCountDict, Callback<void()> callback) {
  auto req = New<PlayerCollectionMultiSellRequest>();
  req->IdCount = indexCountDict;
  req->SourceOperate = Source::SellKit;
  req->RewardSourceOperate = Source::SellKitAward;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_COLLECTION_MULTISELL, req, ShowError, [=](const IntDictResponseData& rep) {
    for (auto& [index, count] : rep.Dict) Me().RemoveCollectionByIndex(index, count, Source::SellKit);
    callback();
  });
}

void OperPlayerEquipWeaponSkin::DoOperation(int32_t weaponSkinId, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_USE_SELECT_WEAPON_SKIN, weaponSkinId, ShowError, [=] {
    if (CollectionManager::GetCollectionInfo(weaponSkinId))
      Me().SelectWeaponSkin(WeaponSkinManager::GetWeaponId(weaponSkinId), weaponSkinId);
    else
      Me().SelectWeaponSkin(weaponSkinId, 0);
    callback();
  });
}

static void BookCompose(const List<int32_t>& mats, const Ref<PlayerComposeKitResponse>& rep) {
  if (auto formula = WeaponKitComposeManager::FindFormula(Me(), mats)) Me().ActiveComposeFormula(formula->Id);
  for (int32_t index : mats) Me().RemoveCollectionByIndex(index, 1, Source::WeaponKitComposeCost);
  if (!rep) return LogUtils::Error("the reply to a compose has no product");
  Me().Award(rep->CollectionList, Source::WeaponKitComposeAward);
  Me().SetComposeKitLuckyValue(rep->LuckyValue);
}

void OperPlayerKitCompose::DoOperation(const List<int32_t>& mats,
                                       Callback<void(int32_t, const Ref<PlayerComposeKitResponse>&)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_KIT_COMPOSE, mats,
                          [=](const Ref<PlayerComposeKitResponse>& rep, int32_t errCode) {
                            if (errCode == 0) BookCompose(mats, rep);
                            callback(errCode, rep);
                          });
}

static void MsgPlayerWeaponExpUpdate(Player& player, const IntDictMsg& msg) { player.IncreaseWeaponExp(msg.Dict); }
PLAYER_PUSH(PLAYER_WEAPON_EXP_UPDATE, MsgPlayerWeaponExpUpdate)

static void MsgPlayerUnlockWeaponKitBook(Player& player, const IntMsg& msg) {
  player.WeaponKitBook.Add(msg.Val);
  player.NewWeaponKit.Add(msg.Val);
}
PLAYER_PUSH(PLAYER_UNLOCK_WEAPONKIT_BOOK, MsgPlayerUnlockWeaponKitBook)

// ---- heroes

void OperPlayerHeroLevelUp::DoOperation(int32_t classId, int32_t exp, OnErrCode callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_HERO_LEVEL_UP, List{classId, exp}, callback, [=](const IntResponse& rep) {
    Me().SetHeroExp(classId, ClampTo<int32_t>(Me().GetHeroExp(classId) + int64_t{rep.Val}));
    Me().PlayerItemMinus(PlayerItemType::Essences, rep.Val, Source::HeroLevelUpCost);
    callback(0);
  });
}

void OperPlayerHeroSkillUpgrade::DoOperation(int32_t skillId, OnErrCode callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_HERO_SKILL_UPGRADE, skillId, callback, [=] {
    if (auto before = HeroSkillLevelManager::GetInfo(skillId, Me().GetSkillLevel(skillId))) {
      Me().SetSkillLevel(skillId, before->Level + 1);
      Me().RemoveCollection(before->CostId, before->CostCount, Source::SkillUpgradeCost);
    } else {
      LogUtils::Error("skill {} has no level {}", skillId, Me().GetSkillLevel(skillId));
    }
    callback(0);
  });
}

static void MsgPlayerUseExperienceCard(Player& player, const IntMsg& msg) {
  if (!player.RemoveCollection(msg.Val, 1, Source::UseHeroExperienceCard))
    LogUtils::Error("MsgPlayerUseExperienceCard failed, heroId: {}", msg.Val);
}
PLAYER_PUSH(PLAYER_USE_EXPERIENCE_CARD, MsgPlayerUseExperienceCard)

// ---- the institute

void OperPlayerPickEssences::DoOperation(OnErrCode callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_PICK_ESSENCES, {}, callback, [=](const IntResponse& rep) {
    Me().SetEssencesPool(Me().EssencesPool() - static_cast<float>(rep.Val));
    Me().AwardPlayerItem(PlayerItemType::Essences, rep.Val, Source::PickEssences);
    callback(0);
  });
}

// What has gathered so far counts by the old level.
template <class Info>
static void UpgradePool(int32_t reqType, int32_t Player::* level, Ptr<const Info> (*find)(int32_t),
                        OnErrCode callback) {
  GameNetUtils::PlayerRPC(reqType, nullptr, callback, [=] {
    float content = Me().EssencesPool();
    if (auto before = find(Me().*level))
      Me().PlayerItemMinus(before->CostType, before->Cost, Source::EssPoolUpgradeCost);
    ++(Me().*level);
    Me().SetEssencesPool(content);
    callback(0);
  });
}
void OperPlayerUpgradeEssPoolSpd::DoOperation(OnErrCode callback) {
  UpgradePool(ReqType::PLAYER_ESS_POOL_SPD_UPGRADE, &Player::EssencesPoolSpdLevel, EssencesPoolManager::GetSpdInfo,
              callback);
}
void OperPlayerUpgradeEssPoolMax::DoOperation(OnErrCode callback) {
  UpgradePool(ReqType::PLAYER_ESS_POOL_MAX_UPGRADE, &Player::EssencesPoolMaxLevel, EssencesPoolManager::GetMaxInfo,
              callback);
}

void OperPlayerDrawingMake::DoOperation(int32_t drawingId, OnErrCode callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_DRAWING_MAKE, drawingId, callback, [=](const LongResponse& rep) {
    auto& drawing = *DrawingManager::GetDrawingInfo(drawingId);
    Me().CostPlayerItem(drawing.Cost, Source::MakeDrawingCost);
    drawing.Time <= 0 ? Me().CompleteDrawing(drawing) : Me().SetDrawingTime(drawingId, rep.Val);
    callback(0);
  });
}

void OperPlayerDrawingComplete::DoOperation(int32_t drawingId, OnErrCode callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_DRAWING_COMPLETE, drawingId, callback, [=](const IntResponse& rep) {
    Me().CompleteDrawing(*DrawingManager::GetDrawingInfo(drawingId));
    if (rep.Val > 0) Me().CostPlayerItem({{PlayerItemType::Diamond, rep.Val}}, Source::CompleteDrawingCost);
    callback(0);
  });
}
