#include "collection/collection_requests.h"

#include "account/me.h"
#include "collection/drawing_manager.h"
#include "collection/essences_pool_manager.h"
#include "collection/hero_level_manager.h"
#include "collection/item_state.h"
#include "collection/screens/item_parts.h"
#include "collection/weapon_kit_manager.h"
#include "collection/weapon_skins.h"
#include "net/my_event_manager.h"
#include "net/push.h"
#include "progression/records.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "shop/coupon_manager.h"
#include "ui/dialogs/prompts.h"

using Source = DCSourceOperate;

// The server may answer a success without a record when it gives nothing. Callers get an empty one then.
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

    // The reply doesn't tell what the server has charged. It is reckoned here in the same way.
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
    if (locked)
      Me().LockCollection(index);
    else
      Me().UnlockCollection(index);

    // Better kits are never offered in place of locked ones, so the marks that tell of them must look again.
    auto kit = WeaponKitManager::KitAt(Me(), index);
    int32_t slot = kit ? Me().GetWearedKitsByWeapon(kit->FitWeapon).IndexOf(index) : -1;  // -1: no weapon wears it
    bool isWorn = slot >= 0;
    if (isWorn) Me().OnWearedKitLock(Me(), kit->FitWeapon, slot, locked);
    cb(0);
  });
}
void OperPlayerCollectionLock::DoOperation(int32_t index, OnErrCode cb) {
  ChangeLock(ReqType::PLAYER_LOCK_COLLECTION, index, /*locked=*/true, cb);
}
void OperPlayerCollectionUnlock::DoOperation(int32_t index, OnErrCode cb) {
  ChangeLock(ReqType::PLAYER_UNLOCK_COLLECTION, index, /*locked=*/false, cb);
}

// Takes the sold items away. The money for them comes later, by a push from the server. The requests that sell kits,
// further below, do the same.
void OperPlayerCollectionSell::DoOperation(const Ref<PlayerCollectionSellRequest>& req, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_COLLECTION_SELL, req, ShowError, [=] {
    Me().RemoveCollectionByIndex(req->Index, req->Count, req->SourceOperate);
    callback();
  });
}

// The server has taken these items from the player: amounts by item id.
static void MsgPlayerCostCollection(Player& player, const PlayerCostCollectionMsg& msg) {
  for (auto& [id, amount] : msg.CollectionDict) player.RemoveCollection(id, amount, msg.SourceOperate);
}
PLAYER_PUSH(PLAYER_COST_COLLECTION, MsgPlayerCostCollection)

// The entries with these indexes have expired.
static void MsgPlayerClearExpireCollection(Player& player, const IntListMsg& msg) {
  for (int32_t index : msg.ValList) {
    auto entry = player.GetCollectionData(index);
    if (!entry) continue;
    Text name = ItemParts::Name(entry->Id);
    player.RemoveCollectionByIndex(index, entry->Count, Source::Expire);
    Prompts::Toast("item_has_expired", name);
  }
}
PLAYER_PUSH(PLAYER_CLEAR_EXPIRE_COLLECTION, MsgPlayerClearExpireCollection)

// ---- what is used

// What the reply to the use of an item does. The servers book all of them like an item that offers a choice.
static auto BookUse(int32_t itemIndex, const OnRewards& callback) {
  return [=](const Ref<PlayerRewardResponse>& reply) {
    auto rep = OrNothing(reply);
    Me().RemoveCollectionByIndex(itemIndex, 1, Source::SelectableItemUseCost);
    Me().Award(rep->CollectionList, Source::SelectableItemUseAward);
    callback(*rep);
  };
}

void OperPlayerUseSelectableItem::DoOperation(int32_t itemIndex, int32_t id, OnRewards callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_USE_SELECTABLE_ITEM, List{itemIndex, id}, ShowError,
                          BookUse(itemIndex, callback));
}

void OperPlayerUseUsableItem::DoOperation(int32_t itemIndex, OnRewards callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_USE_USABLE_ITEM, List{itemIndex}, ShowError, BookUse(itemIndex, callback));
}

void OperPlayerUseAffectPropItem::DoOperation(int32_t affectPropItemId, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_USE_AFFECT_PROP_ITEM, affectPropItemId, ShowError, [=] {
    Me().RemoveCollection(affectPropItemId, 1, Source::AffectPropItemUse);
    callback();
  });
}

// The first value of a request tells what it asks for.
constexpr int32_t kDecorateOne = 1;
constexpr int32_t kClearDecorations = 2;

// The reply lists the ids of all decorations that are up now. It may come without that list.
void OperPlayerDecorations::Decorate(int32_t index, bool isDec, Callback<void(bool, bool)> callback) {
  auto answered = [=](const Ref<IntArrayResponse>& rep, int32_t errCode) {
    if (errCode != 0) ShowError(errCode);
    if (rep) {
      Me().ClearDecorationsInUse();
      for (int32_t id : rep->Val) Me().AddDecorationsInUse(id);
    }
    callback(/*success=*/errCode == 0, /*updated=*/bool(rep));
    if (errCode == 0) MyEventManager::OnDecorationChanged();
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_DECORATION_OP, List{kDecorateOne, index, int32_t{isDec}}, answered);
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
    callback(/*errCode=*/0);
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
  req->IdCount = indexCountDict;  // The servers call it so, but mean the indexes of entries.
  req->SourceOperate = Source::SellKit;
  req->RewardSourceOperate = Source::SellKitAward;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_COLLECTION_MULTISELL, req, ShowError, [=](const IntDictResponseData& rep) {
    for (auto& [index, count] : rep.Dict) Me().RemoveCollectionByIndex(index, count, Source::SellKit);
    callback();
  });
}

void OperPlayerEquipWeaponSkin::DoOperation(int32_t weaponSkinId, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_USE_SELECT_WEAPON_SKIN, weaponSkinId, ShowError, [=] {
    constexpr int32_t kNoSkin = 0;
    bool isSkin = bool(CollectionManager::GetCollectionInfo(weaponSkinId));
    if (isSkin)
      Me().SelectWeaponSkin(WeaponSkinManager::GetWeaponId(weaponSkinId), weaponSkinId);
    else
      Me().SelectWeaponSkin(weaponSkinId, kNoSkin);  // It is the id of a weapon.
    callback();
  });
}

// Changes the player's record as the server has: the materials go, and the new kit comes.
static void BookCompose(const List<int32_t>& mats, const Ref<PlayerComposeKitResponse>& rep) {
  // Formulas that the player has used are listed for him. The formula is found by the materials, so before they go.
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
  // The player has this kind of kit for the first time. The book shows it from now on.
  player.WeaponKitBook.Add(msg.Val);
  player.NewWeaponKit.Add(msg.Val);
}
PLAYER_PUSH(PLAYER_UNLOCK_WEAPONKIT_BOOK, MsgPlayerUnlockWeaponKitBook)

// ---- heroes

void OperPlayerHeroLevelUp::DoOperation(int32_t classId, int32_t exp, OnErrCode callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_HERO_LEVEL_UP, List{classId, exp}, callback, [=](const IntResponse& rep) {
    // The server takes only as many essences as the hero can still use. Each is a point of experience.
    int32_t spent = rep.Val;
    Me().SetHeroExp(classId, ClampTo<int32_t>(Me().GetHeroExp(classId) + int64_t{spent}));
    Me().PlayerItemMinus(PlayerItemType::Essences, spent, Source::HeroLevelUpCost);
    callback(/*errCode=*/0);
  });
}

void OperPlayerHeroSkillUpgrade::DoOperation(int32_t skillId, OnErrCode callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_HERO_SKILL_UPGRADE, skillId, callback, [=] {
    // The row of the present level tells what the next one costs.
    if (auto before = HeroSkillLevelManager::GetInfo(skillId, Me().GetSkillLevel(skillId))) {
      Me().SetSkillLevel(skillId, before->Level + 1);
      Me().RemoveCollection(before->CostId, before->CostCount, Source::SkillUpgradeCost);
    } else {
      LogUtils::Error("skill {} has no level {}", skillId, Me().GetSkillLevel(skillId));
    }
    callback(/*errCode=*/0);
  });
}

// A match has used up the card that lent the player a hero. `msg.Val` is the card's id.
static void MsgPlayerUseExperienceCard(Player& player, const IntMsg& msg) {
  if (!player.RemoveCollection(msg.Val, 1, Source::UseHeroExperienceCard))
    LogUtils::Error("MsgPlayerUseExperienceCard failed, heroId: {}", msg.Val);
}
PLAYER_PUSH(PLAYER_USE_EXPERIENCE_CARD, MsgPlayerUseExperienceCard)

// ---- the institute

void OperPlayerPickEssences::DoOperation(OnErrCode callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_PICK_ESSENCES, {}, callback, [=](const IntResponse& rep) {
    int32_t collected = rep.Val;
    Me().SetEssencesPool(Me().EssencesPool() - static_cast<float>(collected));
    Me().AwardPlayerItem(PlayerItemType::Essences, collected, Source::PickEssences);
    callback(/*errCode=*/0);
  });
}

// Raises the pool's speed or size. `level` is the member of the player's record that holds the level, and `find` gives
// a level's row in its table.
template <class Info>
static void UpgradePool(int32_t reqType, int32_t Player::* level, Ptr<const Info> (*find)(int32_t),
                        OnErrCode callback) {
  GameNetUtils::PlayerRPC(reqType, nullptr, callback, [=] {
    // EssencesPool() reckons the content by the present levels, so it is asked before these change. What has gathered
    // so far then stays as it is, and only the further essences follow the new level.
    float content = Me().EssencesPool();
    if (auto before = find(Me().*level))
      Me().PlayerItemMinus(before->CostType, before->Cost, Source::EssPoolUpgradeCost);
    ++(Me().*level);
    Me().SetEssencesPool(content);
    callback(/*errCode=*/0);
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
    int64_t startTime = rep.Val;
    auto& drawing = *DrawingManager::GetDrawingInfo(drawingId);
    Me().CostPlayerItem(drawing.Cost, Source::MakeDrawingCost);
    if (drawing.Time <= 0)  // The product is there at once.
      Me().CompleteDrawing(drawing);
    else
      Me().SetDrawingTime(drawingId, startTime);
    callback(/*errCode=*/0);
  });
}

void OperPlayerDrawingComplete::DoOperation(int32_t drawingId, OnErrCode callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_DRAWING_COMPLETE, drawingId, callback, [=](const IntResponse& rep) {
    // Diamonds pay for the time that was left.
    int32_t paidDiamonds = rep.Val;
    Me().CompleteDrawing(*DrawingManager::GetDrawingInfo(drawingId));
    if (paidDiamonds > 0) Me().CostPlayerItem({{PlayerItemType::Diamond, paidDiamonds}}, Source::CompleteDrawingCost);
    callback(/*errCode=*/0);
  });
}
