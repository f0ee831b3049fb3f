// What players own: buying, wearing, using and selling it, kits, heroes' levels and the institute.

#include "collection/drawing_manager.h"
#include "collection/essences_pool_manager.h"
#include "collection/hero_level_manager.h"
#include "collection/item_state.h"
#include "collection/item_tables.h"
#include "collection/time_limit_manager.h"
#include "collection/weapon_kit_manager.h"
#include "model/formula.h"
#include "server/game/game_service.h"
#include "server/rewards.h"
#include "server/shop.h"
#include "shop/coupon_manager.h"

using Source = DCSourceOperate;

static const CollectionInfo& RequireItem(int32_t id) {
  auto info = CollectionManager::GetCollectionInfo(id);
  Require(bool(info), ErrCode::PLAYER_COLLECTION_ID_NOT_EXIST);
  return *info;
}

static Ref<PlayerCollectionData> RequireEntry(Player& player, int32_t index) {
  auto entry = player.GetCollectionData(index);
  Require(bool(entry), ErrCode::PLAYER_COLLECTION_INDEX_NOT_EXIST);
  return entry;
}

template <class Manager>
static auto& RequireUsable(Player& player, int32_t index) {
  auto entry = RequireEntry(player, index);
  Require(!entry->IsExpired(), ErrCode::PLAYER_COLLECTION_EXPIRED);
  auto item = Manager::GetInfo(entry->Id);
  Require(bool(item), ErrCode::PLAYER_PARAM_ID_ERROR);
  return *item;
}

// ---- what they start with, and what comes by itself

class CollectionService : public Service {
  void Started() override {
    server->Get<GameService>().OnPlayerResult.Add(this, &CollectionService::AfterMatch);
    server->Get<GameService>().OnPlayerGaveUp.Add(this, &CollectionService::TakeHeroCard);
  }

  void PlayerCreated(Player& player) override {
    auto give = [&](const Reward& items) { Give(player, items, Source::Init); };
    give({{100, 1}, {1100, 1}, {1400, 1}, {1410, 1}, {1420, 1}});
    player.EssencesPoolUpdateTime = LocalServer::Now();
    if (LocalServer::IsSamplePlayer(player.Id)) {
      give({{101, 1}, {102, 1}, {103, 1}, {2000 + player.Id % 4 * 10, 1}});
      constexpr std::pair<int32_t, int32_t> kTitles[] = {{16031, 10}, {16032, 20}, {16033, 30}};  // from which level on
      for (auto [title, level] : kTitles) {
        if (player.Level >= level) {
          give({{title, 1}});
          player.Title = title;
        }
      }
      return;
    }
    if (player.Name.empty()) return;
    give({{101, 1}, {2010, 1}, {6700, 1}, {1101, 1}, {1103, 1}, {1200, 1}, {5900, 3}, {5800, 4}, {9, 900}});
    give({{4000, 4}, {4007, 2}, {4001, 1}, {4002, 1}, {4003, 2}, {4004, 1}, {4005, 1}});
    give({{5000, 2}, {5100, 3}, {5300, 2}, {5301, 1}, {5400, 1}, {5600, 1}, {6300, 2}, {6400, 1}, {6600, 1}});
    player.SetHeroExp(100, 180);
    player.EssencesPoolUpdateValue = 120;
  }

  void PlayerConnecting(Player& player) override {
    for (auto& [id, indexes] : player.FindCollectionsByType(CollectionType::WeaponKit)) player.WeaponKitBook.Add(id);
    player.OnCollectionActive.Add(this, &CollectionService::EnterInBook);
    ClearExpired(player);
    for (int32_t id : Set<int32_t>(player.DecorationsInUse)) player.RemoveDecorationsInUseIfInvalid(id);
    ItemState::TakeOffWhatHasGone(player);
  }

  void Step() override {
    constexpr int64_t kPause = 1000;
    if (LocalServer::Now() < myNextLook) return;
    myNextLook = LocalServer::Now() + kPause;
    for (auto& [id, player] : server->Players()) {
      if (!server->IsOnline(id)) continue;
      auto expired = New<IntListMsg>();
      expired->ValList = ClearExpired(server->GetPlayer(id));
      if (!expired->ValList.empty()) server->PushTo(id, MsgType::PLAYER_CLEAR_EXPIRE_COLLECTION, expired);
    }
  }

  static List<int32_t> ClearExpired(Player& player) {
    List<int32_t> expired = Empty;
    for (auto& [index, entry] : player.CollectionDict)
      if (entry->IsExpired()) expired.push_back(index);
    for (int32_t index : expired)
      player.RemoveCollectionByIndex(index, RequireEntry(player, index)->Count, Source::Expire);
    return expired;
  }

  void EnterInBook(Player& player, int32_t, const CollectionInfo& info, int32_t) {
    if (info.CollectionType == CollectionType::WeaponKit && player.WeaponKitBook.Add(info.Id))
      server->PushTo(player.Id, MsgType::PLAYER_UNLOCK_WEAPONKIT_BOOK, WithValue<IntMsg>(info.Id));
  }

  // A card that has lent somebody a hero is used up by the match, also if he gives it up. Those of the carnival last as
  // long as it does.
  void TakeHeroCard(Player& player, const GamePlayerInfo& played) {
    auto card = CollectionManager::GetCollectionInfo(played.ExperienceCardId);
    if (card && card->CollectionType == CollectionType::HeroExperienceCard &&
        player.RemoveCollection(card->Id, 1, Source::UseHeroExperienceCard))
      server->PushTo(player.Id, MsgType::PLAYER_USE_EXPERIENCE_CARD, WithValue<IntMsg>(card->Id));
  }

  // A weapon that wears a kit learns from being picked up and from each knock-out.
  void AfterMatch(PlayerResult& result) {
    auto& player = result.player;
    TakeHeroCard(player, *result.line.player);
    if (!result.match.info->InGameRecord) return;
    auto gains = New<IntDictMsg>();
    for (auto& [weapon, kits] : player.GetWeaponKitDict())
      if (auto used = result.line.data->WeaponData.Get(weapon); used && !kits.empty())
        gains->Dict[weapon] = std::min(used->PickCount + used->KillCount, Formula::MAX_WEAPN_EXP_GAIN_PER_GAME);
    player.IncreaseWeaponExp(gains->Dict);
    if (!gains->Dict.empty()) server->PushTo(player.Id, MsgType::PLAYER_WEAPON_EXP_UPDATE, gains);
  }

 private:
  int64_t myNextLook = 0;  // for what has run out
};
SERVICE(CollectionService)

// ---- all kinds of items

static auto Buy(Player& player, const PlayerCollectionActiveRequest& req) {
  constexpr int32_t kMostAtOnce = 999;
  auto& info = RequireItem(req.Id);
  Require(info.CanBuy && info.HasPrice(req.PayCurrency), ErrCode::PLAYER_COLLECTION_CANNOT_ACTIVE);
  Require(CollectionLimitManager::CanBuy(info, DateTime::Now()), ErrCode::PLAYER_COLLECTION_BUY_TIME_LIMIT);
  Require(ItemState::CanReceive(player, info), ErrCode::PLAYER_COLLECTION_ACTIVE_DUPLICATE);
  Require(req.Count >= 1 && req.Count <= (info.CanRepeat ? kMostAtOnce : 1));
  ShopService::ChargeForItem(player, info, req.Count, req.PayCurrency, req.CouponIndex, Source::ActiveCollectionCost);
  return RewardsReply(Give(player, {{req.Id, req.Count}}, Source::Buy));
}
ANSWER(PLAYER_COLLECTION_ACTIVE, Buy)

static void Equip(Player& player, const IntRequest& req) {
  auto& info = RequireItem(req.Val);
  Require(Player::CanCollectionEquip(info), ErrCode::PLAYER_COLLECTION_CANNOT_EQUIP);
  Require(ItemState::IsOwned(player, info), ErrCode::PLAYER_COLLECTION_NOT_OWN);
  ItemState::Wear(player, info);
}
ANSWER(PLAYER_COLLECTION_EQUIP, Equip)

static void Lock(Player& player, const IntRequest& req) {
  Require(bool(WeaponKitManager::KitAt(player, req.Val)), ErrCode::PLAYER_KIT_NOT_EXIST);
  player.LockCollection(req.Val);
}
ANSWER(PLAYER_LOCK_COLLECTION, Lock)

static void Unlock(Player& player, const IntRequest& req) { player.UnlockCollection(req.Val); }
ANSWER(PLAYER_UNLOCK_COLLECTION, Unlock)

static void RequireFree(Player& player, int32_t index) {
  Require(!player.IsKitWeared(index), ErrCode::PLAYER_KIT_WEARED);
  Require(!player.IsCollectionLocked(index), ErrCode::PLAYER_COLLECTION_ALL_LOCKED);
}

static void SellAll(LocalServer& server, Player& player, const Map<int32_t, int32_t>& counts, Source source) {
  Reward proceeds;
  for (auto& [index, count] : counts) {
    auto entry = RequireEntry(player, index);
    auto& info = RequireItem(entry->Id);
    Require(info.CanSell, ErrCode::PLAYER_COLLECTION_CANNOT_SELL);
    Require(count >= 1 && count <= entry->Count, ErrCode::PLAYER_COLLECTION_NOT_ENOUGH);
    RequireFree(player, index);
    proceeds[static_cast<int32_t>(info.SellItemType)] += info.SellPrice * count;
  }
  for (auto& [index, count] : counts) player.RemoveCollectionByIndex(index, count, source);
  GiveByPush(server, player, proceeds, source);
}

static void Sell(LocalServer& server, Player& player, const PlayerCollectionSellRequest& req) {
  SellAll(server, player, {{req.Index, req.Count}}, req.RewardSourceOperate);
}
ANSWER(PLAYER_COLLECTION_SELL, Sell)

static void SellKit(LocalServer& server, Player& player, const IntRequest& req) {
  SellAll(server, player, {{req.Val, 1}}, Source::SellKitAward);
}
ANSWER(PLAYER_SELL_KIT, SellKit)

static auto SellMany(LocalServer& server, Player& player, const PlayerCollectionMultiSellRequest& req) {
  SellAll(server, player, req.IdCount, req.RewardSourceOperate);
  auto rep = New<IntDictResponseData>();
  rep->Dict = req.IdCount;
  return rep;
}
ANSWER(PLAYER_COLLECTION_MULTISELL, SellMany)

// ---- what is used

static auto UseSelectable(Player& player, const IntArrayRequest& req) {
  int32_t index = req.ValArray[0], id = req.ValArray[1];
  auto& item = RequireUsable<SelectableItemManager>(player, index);
  auto options = item.OptionsOf(*RequireEntry(player, index));
  Reward chosen = {{static_cast<int32_t>(item.AgiotageType), item.AgiotageAmount}};
  if (id == -1) {
    for (auto& [option, count] : options)
      Require(!ItemState::CanReceive(player, RequireItem(option)),
              ErrCode::PLAYER_SELECTABLE_ITEM_COLLECTION_CAN_AWARD);
  } else {
    Require(options.contains(id), ErrCode::PLAYER_SELECTABLE_ITEM_ID_OUT_OF_RANGE);
    Require(ItemState::CanReceive(player, RequireItem(id)), ErrCode::PLAYER_SELECTABLE_ITEM_COLLECTION_DUPLICATE);
    chosen = {{id, options.at(id)}};
  }
  player.RemoveCollectionByIndex(index, 1, Source::SelectableItemUseCost);
  return RewardsReply(Give(player, chosen, Source::SelectableItemUseAward));
}
ANSWER(PLAYER_USE_SELECTABLE_ITEM, UseSelectable)

// Lends an item for some days, or for some more.
static auto UseUsable(Player& player, const IntArrayRequest& req) {
  auto& effect = RequireUsable<UsableItemManager>(player, req.ValArray[0]).Obj;
  auto& owned = player.FindCollectionsById(RequireItem(effect.ToId).Id);
  auto row = New<ChestRewardData>();
  auto until = New<CollectionParamExpireTime>();
  until->ExpireTime = DateTime::Now();
  if (!owned.empty()) {
    auto entry = RequireEntry(player, owned[0]);
    Require(entry->CanExpire(), ErrCode::PLAYER_COLLECTION_ACTIVE_DUPLICATE);
    until->ExpireTime = entry->GetParam<CollectionParamExpireTime>(CollectionParamType::ExpireTime)->ExpireTime;
  }
  until->ExpireTime = until->ExpireTime.AddDays(effect.AddDay);
  row->OnlyParamChange = !owned.empty();
  row->Index = owned.empty() ? ++player.CollectionIndex : owned[0];
  row->Id = effect.ToId;
  row->Amount = 1;
  row->ExprieDayDelta = effect.AddDay;
  row->ParamDict[CollectionParamType::ExpireTime] = until;
  player.RemoveCollectionByIndex(req.ValArray[0], 1, Source::SelectableItemUseCost);
  player.Award({row}, Source::UseUsableItem);
  return RewardsReply({row});
}
ANSWER(PLAYER_USE_USABLE_ITEM, UseUsable)

static void UseAffectProp(LocalServer& server, Player& player, const IntRequest& req) {
  auto item = AffectPropItemManager::GetInfo(req.Val);
  Require(bool(item), ErrCode::PLAYER_PARAM_ID_ERROR);
  TakeItems(player, req.Val, 1, Source::AffectPropItemUse);
  auto raised = item->AffectPropType == AffectPropType::KeyPool ? PlayerItemType::KeyPool : item->AffectPlayerItemType;
  GiveByPush(server, player, {{static_cast<int32_t>(raised), item->AffectValue}}, Source::UseAffectPropItemAward);
}
ANSWER(PLAYER_USE_AFFECT_PROP_ITEM, UseAffectProp)

static auto Decorate(Player& player, const IntArrayRequest& req) {
  if (req.ValArray[0] == 1) {
    int32_t id = RequireEntry(player, req.ValArray[1])->Id;
    Require(bool(DecorationManager::GetByCollectionId(id)), ErrCode::PLAYER_PARAM_ID_ERROR);
    req.ValArray[2] != 0 ? player.AddDecorationsInUse(id) : player.RemoveDecorationsInUse(id);
  } else {
    player.ClearDecorationsInUse();
  }
  return WithValue<IntArrayResponse>(List<int32_t>(player.DecorationsInUse.begin(), player.DecorationsInUse.end()));
}
ANSWER(PLAYER_DECORATION_OP, Decorate)

// ---- weapons

static void WearKit(Player& player, const IntArrayRequest& req) {
  RequireNoError(player.WearKit(req.ValArray[0], req.ValArray[1], req.ValArray[2]));
}
ANSWER(PLAYER_WEAR_WEAPON_KIT, WearKit)

static void TakeOffKit(Player& player, const IntArrayRequest& req) {
  RequireNoError(player.TakeoffKit(req.ValArray[0], req.ValArray[1]));
}
ANSWER(PLAYER_TAKEOFF_WEAPON_KIT, TakeOffKit)

static void SelectWeaponSkin(Player& player, const IntRequest& req) {
  int32_t weapon = WeaponSkinManager::GetWeaponId(req.Val);
  if (weapon == 0) return player.SelectWeaponSkin(req.Val, 0);
  Require(player.ExistCollection(req.Val), ErrCode::PLAYER_COLLECTION_NOT_OWN);
  player.SelectWeaponSkin(weapon, req.Val);
}
ANSWER(PLAYER_USE_SELECT_WEAPON_SKIN, SelectWeaponSkin)

// Without a formula it gives any kit of the same quality, or with luck a better one. Each miss adds to the luck.
static int32_t DrawKit(Player& player, CollectionQuality quality) {
  constexpr int32_t kSureLuck = 20, kLuckOfAMiss = 5;
  bool better =
      quality < CollectionQuality::Gold && RandomUtils::Below(kSureLuck) < player.ComposeKitLuckyValue + kLuckOfAMiss;
  player.SetComposeKitLuckyValue(better ? 0 : player.ComposeKitLuckyValue + kLuckOfAMiss);
  auto& kits = CollectionManager::GetQualityTypedCollections(
      static_cast<CollectionQuality>(static_cast<int32_t>(quality) + better), CollectionType::WeaponKit);
  return kits[RandomUtils::Below(kits.Count())]->Id;
}

static auto Compose(Player& player, const IntArrayRequest& req) {
  Set<int32_t> materials;
  for (int32_t index : req.ValArray) {
    auto kit = WeaponKitManager::KitAt(player, index);
    Require(bool(kit), ErrCode::PLAYER_KIT_NOT_EXIST);
    RequireFree(player, index);
    if (kit->Quality() == WeaponKitManager::KitAt(player, req.ValArray[0])->Quality()) materials.Add(index);
  }
  Require(materials.Count() == KitComposeFormula::kMaterialCount && materials.size() == req.ValArray.size(),
          ErrCode::PLAYER_COMPOSE_MATERIAL_NOT_ENOUGH);
  auto formula = WeaponKitComposeManager::FindFormula(player, req.ValArray);
  int32_t product =
      formula ? formula->ProductId : DrawKit(player, WeaponKitManager::KitAt(player, req.ValArray[0])->Quality());
  if (formula) player.ActiveComposeFormula(formula->Id);
  for (int32_t index : materials) player.RemoveCollectionByIndex(index, 1, Source::WeaponKitComposeCost);
  auto rep = New<PlayerComposeKitResponse>();
  rep->CollectionList = Give(player, {{product, 1}}, Source::WeaponKitComposeAward);
  rep->LuckyValue = player.ComposeKitLuckyValue;
  return rep;
}
ANSWER(PLAYER_KIT_COMPOSE, Compose)

// ---- heroes

static int32_t LevelUpHero(Player& player, const IntArrayRequest& req) {
  int32_t hero = req.ValArray[0];
  Require(player.ExistCollection(hero, CollectionType::Character), ErrCode::PLAYER_COLLECTION_NOT_OWN);
  int32_t room = HeroLevelManager::GetMaxExp(hero) - player.GetHeroExp(hero), gain = std::min(req.ValArray[1], room);
  Require(room > 0, ErrCode::PLAYER_HERO_LEVEL_MAX);
  Require(gain > 0 && gain <= player.PlayerItemGet(PlayerItemType::Essences), ErrCode::PLAYER_HERO_LEVEL_UP_COST);
  TakeCurrency(player, PlayerItemType::Essences, gain, Source::HeroLevelUpCost);
  player.SetHeroExp(hero, player.GetHeroExp(hero) + gain);
  return gain;
}
ANSWER(PLAYER_HERO_LEVEL_UP, LevelUpHero)

static void UpgradeSkill(Player& player, const IntRequest& req) {
  int32_t level = player.GetSkillLevel(req.Val);
  Require(level < HeroSkillLevelManager::GetMaxLevel(req.Val), ErrCode::PLAYER_SKILL_LEVEL_MAX);
  Require(HeroSkillLevelManager::CanUpgrade(player, req.Val), ErrCode::PLAYER_SKILL_UPGRADE_COST);
  auto& now = *HeroSkillLevelManager::GetInfo(req.Val, level);
  Require(player.ExistCollection(now.CharacterId), ErrCode::PLAYER_COLLECTION_NOT_OWN);
  TakeItems(player, now.CostId, now.CostCount, Source::SkillUpgradeCost);
  player.SetSkillLevel(req.Val, level + 1);
}
ANSWER(PLAYER_HERO_SKILL_UPGRADE, UpgradeSkill)

// ---- the institute

static int32_t PickEssences(Player& player) {
  auto whole = static_cast<int32_t>(player.EssencesPool());
  Require(whole >= 1, ErrCode::PLAYER_ESSENCES_EMPTY);
  player.SetEssencesPool(player.EssencesPool() - static_cast<float>(whole));
  player.AwardPlayerItem(PlayerItemType::Essences, whole, Source::PickEssences);
  return whole;
}
ANSWER(PLAYER_PICK_ESSENCES, PickEssences)

static void UpgradePool(Player& player, int32_t& level, int32_t highest, const EssencesPoolInfo& now) {
  Require(level < highest, ErrCode::PLAYER_ESS_POOL_MAX_LEVEL);
  Require(player.PlayerItemGet(now.CostType) >= now.Cost, ErrCode::PLAYER_ESS_POOL_COST);
  TakeCurrency(player, now.CostType, now.Cost, Source::EssPoolUpgradeCost);
  player.SetEssencesPool(player.EssencesPool());
  ++level;
}

static void UpgradePoolSpeed(Player& player) {
  auto& level = player.EssencesPoolSpdLevel;
  UpgradePool(player, level, EssencesPoolManager::SpdMaxLevel, *EssencesPoolManager::GetSpdInfo(level));
}
ANSWER(PLAYER_ESS_POOL_SPD_UPGRADE, UpgradePoolSpeed)

static void UpgradePoolSize(Player& player) {
  auto& level = player.EssencesPoolMaxLevel;
  UpgradePool(player, level, EssencesPoolManager::MaxMaxLevel, *EssencesPoolManager::GetMaxInfo(level));
}
ANSWER(PLAYER_ESS_POOL_MAX_UPGRADE, UpgradePoolSize)

static const DrawingInfo& RequireDrawing(int32_t id) {
  auto drawing = DrawingManager::GetDrawingInfo(id);
  Require(bool(drawing), ErrCode::PLAYER_DRAWING_NOT_EXIST);
  return *drawing;
}

static void Finish(LocalServer& server, Player& player, const DrawingInfo& drawing) {
  player.CompleteDrawing(drawing);
  if (drawing.ProductId > 0)
    GiveByPush(server, player, {{drawing.ProductId, drawing.ProductCount}}, Source::MakeDrawing);
}

static auto MakeDrawing(LocalServer& server, Player& player, const IntRequest& req) {
  auto& drawing = RequireDrawing(req.Val);
  RequireNoError(player.CanMakeDrawing(drawing));
  player.CostPlayerItem(drawing.Cost, Source::MakeDrawingCost);
  int64_t now = LocalServer::Now();
  drawing.Time <= 0 ? Finish(server, player, drawing) : player.SetDrawingTime(drawing.Id, now);
  return WithValue<LongResponse>(now);
}
ANSWER(PLAYER_DRAWING_MAKE, MakeDrawing)

static int32_t CompleteDrawing(LocalServer& server, Player& player, const IntRequest& req) {
  auto& drawing = RequireDrawing(req.Val);
  Require(player.DrawingTimeDict.contains(drawing.Id), ErrCode::PLAYER_DRAWING_NOT_MAKING);
  float elapsed = TimeManager::CalcTimeElapsed(player.DrawingTimeDict.at(drawing.Id));
  int32_t price = Formula::DRAWING_COMPLETE_DIAMOND(drawing.Time - elapsed);
  TakeCurrency(player, PlayerItemType::Diamond, price, Source::CompleteDrawingCost);
  Finish(server, player, drawing);
  return price;
}
ANSWER(PLAYER_DRAWING_COMPLETE, CompleteDrawing)
