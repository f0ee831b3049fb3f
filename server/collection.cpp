// What players own: heroes, costumes, weapon kits and other items, which they buy, wear, use and sell; the levels of
// heroes; and the institute, where blueprints become items.

#include "collection/drawing_manager.h"
#include "collection/essences_pool_manager.h"
#include "collection/hero_level_manager.h"
#include "collection/item_state.h"
#include "collection/item_tables.h"
#include "collection/time_limit_manager.h"
#include "collection/weapon_kit_manager.h"
#include "collection/weapon_skins.h"
#include "model/formula.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/source_operate.h"
#include "server/game/match.h"
#include "server/rewards.h"
#include "server/shop.h"
#include "server/teams.h"

using Source = DCSourceOperate;

// The item's row in the table. Refuses an unknown id.
static const CollectionInfo& RequireItem(int32_t id) {
  auto info = CollectionManager::GetCollectionInfo(id);
  Require(bool(info), ErrCode::PLAYER_COLLECTION_ID_NOT_EXIST);
  return *info;
}

// What the player has under this index. Refuses the request when that is nothing.
static Ref<PlayerCollectionData> RequireEntry(Player& player, int32_t index) {
  auto entry = player.GetCollectionData(index);
  Require(bool(entry), ErrCode::PLAYER_COLLECTION_INDEX_NOT_EXIST);
  return entry;
}

// What the player has under this index must be of the kind whose table `Manager` holds, such as UsableItemManager.
// Returns its row there. Refuses items of other kinds, and what has expired.
template <class Manager>
static auto& RequireUsable(Player& player, int32_t index) {
  auto entry = RequireEntry(player, index);
  Require(!entry->IsExpired(), ErrCode::PLAYER_COLLECTION_EXPIRED);
  auto item = Manager::GetInfo(entry->Id);
  Require(bool(item), ErrCode::PLAYER_PARAM_ID_ERROR);
  return *item;
}

// ---- what players start with, and what comes by itself

class CollectionService : public Service {
  void Started() override {
    server->Get<GameService>().OnPlayerResult.Add(this, &CollectionService::AfterMatch);
    server->Get<GameService>().OnPlayerGaveUp.Add(this, &CollectionService::TakeHeroCard);
  }

  void PlayerCreated(Player& player) override {
    // The ids of items in collection_config.csv, with their counts.
    const Reward forEverybody{
        {kFirstHero, 1},  // Bran
        {1100, 1},        // the emote Laugh
        {1400, 1},        // the move for when he wins
        {1410, 1},        // the move for when he loses
        {1420, 1},        // the move for when he was the best player
    };
    Give(player, forEverybody, Source::Init);
    player.EssencesPoolUpdateTime = LocalServer::Now();  // The pool fills from now on.
    bool isNewcomer = player.Name.empty();               // Staff and veterans are made with a name (new_players.cpp).
    if (LocalServer::IsSamplePlayer(player.Id))
      EquipSamplePlayer(player);
    else if (!isNewcomer)
      EquipVeteran(player);
  }

  static void EquipSamplePlayer(Player& player) {
    int32_t costume = 2000 + player.Id % 4 * 10;  // for one of the four heroes
    Give(player, {{kMika, 1}, {kOtto, 1}, {kSuri, 1}, {costume, 1}}, Source::Init);
    constexpr int32_t kLevelForCostume = 20;  // Sample players below it own their costume, but don't wear it.
    if (player.Level >= kLevelForCostume) player.SelectCharacterSkin(ItemState::HeroOf(costume), costume);
    // Ids of titles, each with the level from which on he has it. He wears the last one that he gets.
    constexpr std::pair<int32_t, int32_t> kTitles[] = {{16031, 10}, {16032, 20}, {16033, 30}};
    for (auto [title, neededLevel] : kTitles) {
      if (player.Level < neededLevel) continue;
      Give(player, {{title, 1}}, Source::Init);
      player.Title = title;
    }
  }

  // What somebody owns who has played for a while.
  static void EquipVeteran(Player& player) {
    const Reward heroesAndLooks{
        {kMika, 1},
        {2010, 1},  // a costume for her
        {6700, 1},  // a skin for the hammer
        {1101, 1},  // the emote Cry
        {1103, 1},  // the emote Thumbs Up
        {1200, 1},  // a twirl
        {5900, 1},  // a toy trumpet
        {5800, 4},  // skill books
        {static_cast<int32_t>(PlayerItemType::Essences), 900},
    };
    const Reward weaponKits{
        {4000, 4},  // Iron Head, for the hammer
        {4007, 2},  // Long Handle, for the hammer
        {4001, 1},  // Steel Head, for the hammer
        {4002, 1},  // Twin Hammer, for the hammer
        {4003, 2},  // Long Barrel, for the bubble gun
        {4004, 1},  // Soap Box, for the bubble gun
        {4005, 1},  // Thick Lid, for the pot lid
    };
    // One or more of all that the bag can use.
    const Reward usefulThings{
        {5000, 2},  // wooden chests
        {5100, 3},  // vouchers for chests
        {5300, 2},  // cards that bring gold
        {5301, 1},  // a card that fills the key pool
        {5400, 1},  // a box with a costume to choose
        {5600, 1},  // a lantern for the lobby
        {6300, 2},  // tickets for a boss
        {6400, 1},  // a coupon for a costume
        {6600, 1},  // a card that lends a costume for a week
    };
    for (auto* items : {&heroesAndLooks, &weaponKits, &usefulThings}) Give(player, *items, Source::Init);
    player.SetHeroExp(kFirstHero, /*exp=*/180);
    player.EssencesPoolUpdateValue = 120;  // essences that already wait in the pool
  }

  void PlayerConnecting(Player& player) override {
    // The book lists the kits that he has ever had. Those with which he began came before anybody noted them.
    for (auto& [id, indexes] : player.FindCollectionsByType(CollectionType::WeaponKit)) player.WeaponKitBook.Add(id);
    player.OnCollectionActive.Add(this, &CollectionService::EnterInBook);  // in place of the last login's listener

    for (int32_t id : Set<int32_t>(player.DecorationsInUse)) player.RemoveDecorationsInUseIfInvalid(id);
    ItemState::TakeOffWhatHasGone(player);
  }

  // What has run out while a player was away is taken only once his lobby can tell him so.
  void Step() override {
    constexpr int64_t kEveryMs = 1000;
    constexpr int64_t kTimeUntilLobbyIsReady = 3000;  // ms
    if (!LocalServer::HasPassedSince(myLastRound, kEveryMs)) return;
    myLastRound = LocalServer::Now();
    for (auto* player : server->OnlinePlayers()) {
      if (!LocalServer::HasPassedSince(player->LastConnectTime, kTimeUntilLobbyIsReady)) continue;
      if (FindExpired(*player).empty()) continue;
      auto expired = New<IntListMsg>();
      expired->ValList = ClearExpired(server->GetPlayerToChange(player->Id));
      server->PushTo(player->Id, MsgType::PLAYER_CLEAR_EXPIRE_COLLECTION, expired);
    }
  }

  // The indexes of what has run out.
  static List<int32_t> FindExpired(const Player& player) {
    List<int32_t> expired = Empty;
    for (auto& [index, entry] : player.CollectionDict) {
      auto expiry = entry->GetParam<CollectionParamExpireTime>(CollectionParamType::ExpireTime);
      if (expiry && expiry->CanExpire() && DateTime::Now() > expiry->ExpireTime) expired.push_back(index);
    }
    return expired;
  }
  // Takes away what has run out, and returns its indexes.
  static List<int32_t> ClearExpired(Player& player) {
    auto expired = FindExpired(player);
    for (int32_t index : expired)
      player.RemoveCollectionByIndex(index, RequireEntry(player, index)->Count, Source::Expire);
    return expired;
  }

  // The book shows the kits that the player has ever had.
  void EnterInBook(Player& player, int32_t, const CollectionInfo& info, int32_t) {
    if (info.CollectionType == CollectionType::WeaponKit && player.WeaponKitBook.Add(info.Id))
      server->PushTo(player.Id, MsgType::PLAYER_UNLOCK_WEAPONKIT_BOOK, WithValue<IntMsg>(info.Id));
  }

  // A card that has lent somebody a hero is used up by the match, also if he gives it up. The carnival's cards are of
  // another type, and last as long as it does.
  void TakeHeroCard(Player& player, const GamePlayerInfo& played) {
    auto card = CollectionManager::GetCollectionInfo(played.ExperienceCardId);
    if (card && card->CollectionType == CollectionType::HeroExperienceCard &&
        player.RemoveCollection(card->Id, 1, Source::UseHeroExperienceCard))
      server->PushTo(player.Id, MsgType::PLAYER_USE_EXPERIENCE_CARD, WithValue<IntMsg>(card->Id));
  }

  void AfterMatch(PlayerResult& result) {
    auto& player = result.player;
    if (!result.match.info->InGameRecord) return;  // It was training, where a card isn't used up either.
    TakeHeroCard(player, *result.line.player);

    // A weapon that wears a kit learns from being picked up, and from each knock-out.
    auto gains = New<IntDictMsg>();
    for (auto& [weapon, kits] : player.GetWeaponKitDict()) {
      auto used = result.line.data->WeaponData.Get(weapon);
      if (!used || kits.empty()) continue;
      gains->Dict[weapon] = std::min(used->PickCount + used->KillCount, Formula::MAX_WEAPN_EXP_GAIN_PER_GAME);
    }
    player.IncreaseWeaponExp(gains->Dict);
    if (!gains->Dict.empty()) server->PushTo(player.Id, MsgType::PLAYER_WEAPON_EXP_UPDATE, gains);
  }

 private:
  // heroes
  static constexpr int32_t kFirstHero = 100;  // Bran
  static constexpr int32_t kMika = 101;
  static constexpr int32_t kOtto = 102;
  static constexpr int32_t kSuri = 103;

  int64_t myLastRound = 0;  // when it last looked for what has run out
};
SERVICE(CollectionService)

// ---- all kinds of items

static auto Buy(Player& player, const PlayerCollectionActiveRequest& req) {
  constexpr int32_t kMostAtOnce = 999;
  auto& info = RequireItem(req.Id);
  Require(info.CanBuy && info.HasPrice(req.PayCurrency), ErrCode::PLAYER_COLLECTION_CANNOT_ACTIVE);
  Require(CollectionLimitManager::CanBuy(info, DateTime::Now()), ErrCode::PLAYER_COLLECTION_BUY_TIME_LIMIT);
  Require(ItemState::CanReceive(player, info), ErrCode::PLAYER_COLLECTION_ACTIVE_DUPLICATE);
  Require(req.Count >= 1 && req.Count <= (info.CanOverlap ? kMostAtOnce : 1));
  RequireRoomFor(player, info);
  ShopService::ChargeForItem(player, info, req.Count, req.PayCurrency, req.CouponIndex, Source::ActiveCollectionCost);
  return RewardsReply(Give(player, {{req.Id, req.Count}}, Source::Buy));
}
ANSWER(PLAYER_COLLECTION_ACTIVE, Buy)

static void Equip(TeamService& teams, Player& player, const IntRequest& req) {
  auto& info = RequireItem(req.Val);
  Require(Player::CanCollectionEquip(info), ErrCode::PLAYER_COLLECTION_CANNOT_EQUIP);
  Require(ItemState::IsOwned(player, info), ErrCode::PLAYER_COLLECTION_NOT_OWN);
  ItemState::Wear(player, info);
  teams.PlayerChanged(player);  // His team sees the new look at once.
}
ANSWER(PLAYER_COLLECTION_EQUIP, Equip)

// A locked kit can't be sold or used up by mistake.
static void Lock(Player& player, const IntRequest& req) {
  Require(bool(WeaponKitManager::KitAt(player, req.Val)), ErrCode::PLAYER_KIT_NOT_EXIST);
  player.LockCollection(req.Val);
}
ANSWER(PLAYER_LOCK_COLLECTION, Lock)

static void Unlock(Player& player, const IntRequest& req) { player.UnlockCollection(req.Val); }
ANSWER(PLAYER_UNLOCK_COLLECTION, Unlock)

// Refuses the request for a kit that a weapon wears, or that the player has locked.
static void RequireFree(Player& player, int32_t index) {
  Require(!player.IsKitWeared(index), ErrCode::PLAYER_KIT_WEARED);
  Require(!player.IsCollectionLocked(index), ErrCode::PLAYER_COLLECTION_ALL_LOCKED);
}

// `counts` tells by their indexes how many of the player's entries are sold.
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
  SellAll(server, player, {{/*index=*/req.Val, /*count=*/1}}, Source::SellKitAward);
}
ANSWER(PLAYER_SELL_KIT, SellKit)

// Only scripts of a client ask for this. `IdCount` holds the indexes of entries, not ids of items. The client takes
// away what the reply lists.
static auto SellMany(LocalServer& server, Player& player, const PlayerCollectionMultiSellRequest& req) {
  SellAll(server, player, req.IdCount, req.RewardSourceOperate);
  auto rep = New<IntDictResponseData>();
  rep->Dict = req.IdCount;
  return rep;
}
ANSWER(PLAYER_COLLECTION_MULTISELL, SellMany)

// ---- what is used

// The player chooses one of the item's options. If he has them all, he gets an amount of some currency in their place.
static auto UseSelectable(Player& player, const IntArrayRequest& req) {
  constexpr int32_t kCurrencyInstead = -1;  // in place of an option's id
  int32_t index = req.ValArray[0];
  int32_t id = req.ValArray[1];
  auto& item = RequireUsable<SelectableItemManager>(player, index);
  auto options = item.OptionsOf(*RequireEntry(player, index));
  Reward chosen;
  if (id == kCurrencyInstead) {
    for (auto& [option, count] : options)
      Require(!ItemState::CanReceive(player, RequireItem(option)),
              ErrCode::PLAYER_SELECTABLE_ITEM_COLLECTION_CAN_AWARD);
    chosen = {{static_cast<int32_t>(item.AgiotageType), item.AgiotageAmount}};
  } else {
    Require(options.contains(id), ErrCode::PLAYER_SELECTABLE_ITEM_ID_OUT_OF_RANGE);
    Require(ItemState::CanReceive(player, RequireItem(id)), ErrCode::PLAYER_SELECTABLE_ITEM_COLLECTION_DUPLICATE);
    RequireRoomFor(player, RequireItem(id));
    chosen = {{id, options.at(id)}};
  }
  player.RemoveCollectionByIndex(index, 1, Source::SelectableItemUseCost);
  return RewardsReply(Give(player, chosen, Source::SelectableItemUseAward));
}
ANSWER(PLAYER_USE_SELECTABLE_ITEM, UseSelectable)

// Lends an item to the player for some days. If it is lent to him already, he keeps it for so much longer. If he has it
// for good, he gets what it is worth. (The cost has the source of selectable items, as the client books it so, too.)
static auto UseUsable(Player& player, const IntArrayRequest& req) {
  int32_t usedIndex = req.ValArray[0];
  auto& effect = RequireUsable<UsableItemManager>(player, usedIndex).Obj;
  auto& owned = player.FindCollectionsById(RequireItem(effect.ToId).Id);
  auto ownedEntry = owned.empty() ? nullptr : RequireEntry(player, owned[0]);
  if (ownedEntry && !ownedEntry->CanExpire()) {
    player.RemoveCollectionByIndex(usedIndex, 1, Source::SelectableItemUseCost);
    return RewardsReply(Give(player, {{effect.ToId, 1}}, Source::UseUsableItem));  // Give pays out what he has.
  }

  auto row = New<ChestRewardData>();
  auto until = New<CollectionParamExpireTime>();
  if (ownedEntry) {
    auto lentUntil = ownedEntry->GetParam<CollectionParamExpireTime>(CollectionParamType::ExpireTime)->ExpireTime;
    until->ExpireTime = std::max(lentUntil, DateTime::Now()).AddDays(effect.AddDay);
    row->OnlyParamChange = true;
    row->Index = owned[0];
  } else {
    until->ExpireTime = DateTime::Now().AddDays(effect.AddDay);
    row->Index = ++player.CollectionIndex;
  }
  row->Id = effect.ToId;
  row->Amount = 1;
  row->ExprieDayDelta = effect.AddDay;
  row->ParamDict[CollectionParamType::ExpireTime] = until;
  player.RemoveCollectionByIndex(usedIndex, 1, Source::SelectableItemUseCost);
  player.Award({row}, Source::UseUsableItem);
  return RewardsReply({row});
}
ANSWER(PLAYER_USE_USABLE_ITEM, UseUsable)

// Uses up an item that fills the player's key pool, or adds to one of his currencies.
static void UseAffectProp(LocalServer& server, Player& player, const IntRequest& req) {
  auto item = AffectPropItemManager::GetInfo(req.Val);
  Require(bool(item), ErrCode::PLAYER_PARAM_ID_ERROR);
  TakeItems(player, req.Val, 1, Source::AffectPropItemUse);
  auto raised = item->AffectPropType == AffectPropType::KeyPool ? PlayerItemType::KeyPool : item->AffectPlayerItemType;
  GiveByPush(server, player, {{static_cast<int32_t>(raised), item->AffectValue}}, Source::UseAffectPropItemAward);
}
ANSWER(PLAYER_USE_AFFECT_PROP_ITEM, UseAffectProp)

// Puts a decoration up or away, or all away. The reply lists those that are in use then.
static auto Decorate(Player& player, const IntArrayRequest& req) {
  constexpr int32_t kChangeOne = 1;
  int32_t operation = req.ValArray[0];
  if (operation == kChangeOne) {
    int32_t index = req.ValArray[1];
    bool isInUse = req.ValArray[2] != 0;
    int32_t id = RequireEntry(player, index)->Id;
    Require(bool(DecorationManager::GetByCollectionId(id)), ErrCode::PLAYER_PARAM_ID_ERROR);
    if (isInUse)
      player.AddDecorationsInUse(id);
    else
      player.RemoveDecorationsInUse(id);
  } else {
    player.ClearDecorationsInUse();
  }
  return WithValue<IntArrayResponse>(List<int32_t>(player.DecorationsInUse.begin(), player.DecorationsInUse.end()));
}
ANSWER(PLAYER_DECORATION_OP, Decorate)

// ---- weapons

static void WearKit(Player& player, const IntArrayRequest& req) {
  // If the list is too short, `[]` throws, and the request is refused.
  int32_t slot = req.ValArray[0];
  int32_t weapon = req.ValArray[1];
  int32_t kitIndex = req.ValArray[2];
  RequireNoError(player.WearKit(slot, weapon, kitIndex));
}
ANSWER(PLAYER_WEAR_WEAPON_KIT, WearKit)

static void TakeOffKit(Player& player, const IntArrayRequest& req) {
  int32_t slot = req.ValArray[0];
  int32_t weapon = req.ValArray[1];
  RequireNoError(player.TakeoffKit(slot, weapon));
}
ANSWER(PLAYER_TAKEOFF_WEAPON_KIT, TakeOffKit)

// The request names a skin, or a weapon that is to have none.
static void SelectWeaponSkin(Player& player, const IntRequest& req) {
  constexpr int32_t kNoSkin = 0;
  int32_t weapon = WeaponSkinManager::GetWeaponId(req.Val);
  bool isSkin = weapon != 0;
  if (!isSkin) return player.SelectWeaponSkin(req.Val, kNoSkin);
  Require(player.ExistCollection(req.Val), ErrCode::PLAYER_COLLECTION_NOT_OWN);
  player.SelectWeaponSkin(weapon, req.Val);
}
ANSWER(PLAYER_USE_SELECT_WEAPON_SKIN, SelectWeaponSkin)

// Draws the product of materials that fit no formula: a kit of the same quality, or with luck a better one. Each time
// that it isn't better adds to the luck.
static int32_t DrawKit(Player& player, CollectionQuality quality) {
  // With so much luck the kit is better for sure, with half of it in every second try.
  constexpr int32_t kSureLuck = 20;
  constexpr int32_t kLuckPerMiss = 5;
  int32_t luck = player.ComposeKitLuckyValue + kLuckPerMiss;
  // Nothing is better than gold.
  bool isBetter = quality < CollectionQuality::Gold && RandomUtils::Below(kSureLuck) < luck;
  player.SetComposeKitLuckyValue(isBetter ? 0 : luck);
  auto drawnQuality = static_cast<CollectionQuality>(static_cast<int32_t>(quality) + isBetter);
  auto& kits = CollectionManager::GetQualityTypedCollections(drawnQuality, CollectionType::WeaponKit);
  return kits[RandomUtils::Below(kits.Count())]->Id;
}

// Makes a new kit of several, which must all have one quality. The request lists their indexes.
static auto Compose(Player& player, const IntArrayRequest& req) {
  Set<int32_t> materials;
  Set<CollectionQuality> qualities;
  for (int32_t index : req.ValArray) {
    auto kit = WeaponKitManager::KitAt(player, index);
    Require(bool(kit), ErrCode::PLAYER_KIT_NOT_EXIST);
    RequireFree(player, index);
    materials.Add(index);
    qualities.Add(kit->Quality());
  }
  bool isAnyListedTwice = materials.size() != req.ValArray.size();
  Require(materials.Count() == KitComposeFormula::kMaterialCount && !isAnyListedTwice && qualities.size() == 1,
          ErrCode::PLAYER_COMPOSE_MATERIAL_NOT_ENOUGH);

  auto formula = WeaponKitComposeManager::FindFormula(player, req.ValArray);
  int32_t product = formula ? formula->ProductId : DrawKit(player, *qualities.begin());
  if (formula) player.ActiveComposeFormula(formula->Id);  // The client lists the formulas that he has found.
  for (int32_t index : materials) player.RemoveCollectionByIndex(index, 1, Source::WeaponKitComposeCost);
  auto rep = New<PlayerComposeKitResponse>();
  rep->CollectionList = Give(player, {{product, 1}}, Source::WeaponKitComposeAward);
  rep->LuckyValue = player.ComposeKitLuckyValue;
  return rep;
}
ANSWER(PLAYER_KIT_COMPOSE, Compose)

// ---- heroes

// Turns essences into experience of a hero, as many as were asked for and can be used. Returns how many.
static int32_t LevelUpHero(Player& player, const IntArrayRequest& req) {
  int32_t hero = req.ValArray[0];
  int32_t wanted = req.ValArray[1];
  Require(player.ExistCollection(hero, CollectionType::Character), ErrCode::PLAYER_COLLECTION_NOT_OWN);
  int32_t expToLastLevel = HeroLevelManager::GetMaxExp(hero) - player.GetHeroExp(hero);
  int32_t gain = std::min(wanted, expToLastLevel);
  Require(expToLastLevel > 0, ErrCode::PLAYER_HERO_LEVEL_MAX);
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
  auto& levelInfo = *HeroSkillLevelManager::GetInfo(req.Val, level);  // A level's row holds the price of the next.
  Require(player.ExistCollection(levelInfo.CharacterId), ErrCode::PLAYER_COLLECTION_NOT_OWN);
  TakeItems(player, levelInfo.CostId, levelInfo.CostCount, Source::SkillUpgradeCost);
  player.SetSkillLevel(req.Val, level + 1);
}
ANSWER(PLAYER_HERO_SKILL_UPGRADE, UpgradeSkill)

// ---- the institute

// Collects the essences that the pool has made so far.
static int32_t PickEssences(Player& player) {
  auto whole = static_cast<int32_t>(player.EssencesPool());
  Require(whole >= 1, ErrCode::PLAYER_ESSENCES_EMPTY);
  player.SetEssencesPool(player.EssencesPool() - static_cast<float>(whole));
  player.AwardPlayerItem(PlayerItemType::Essences, whole, Source::PickEssences);
  return whole;
}
ANSWER(PLAYER_PICK_ESSENCES, PickEssences)

// `level` is the pool's level of speed or of size, and `levelInfo` its row in the table.
static void UpgradePool(Player& player, int32_t& level, int32_t highestLevel, const EssencesPoolInfo& levelInfo) {
  Require(level < highestLevel, ErrCode::PLAYER_ESS_POOL_MAX_LEVEL);
  Require(player.PlayerItemGet(levelInfo.CostType) >= levelInfo.Cost, ErrCode::PLAYER_ESS_POOL_COST);
  TakeCurrency(player, levelInfo.CostType, levelInfo.Cost, Source::EssPoolUpgradeCost);
  // The getter adds what the pool has made since it was last set. That must be stored before the level changes.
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

// Gives the player what he has made. Some drawings make no item, but raise his properties for good.
static void FinishDrawing(LocalServer& server, Player& player, const DrawingInfo& drawing) {
  player.CompleteDrawing(drawing);
  if (drawing.ProductId > 0)
    GiveByPush(server, player, {{drawing.ProductId, drawing.ProductCount}}, Source::MakeDrawing);
}

// Begins to make a blueprint's product, which may take hours. The reply is the time at which it began.
static auto MakeDrawing(LocalServer& server, Player& player, const IntRequest& req) {
  auto& drawing = RequireDrawing(req.Val);
  RequireNoError(player.CanMakeDrawing(drawing));
  player.CostPlayerItem(drawing.Cost, Source::MakeDrawingCost);
  int64_t now = LocalServer::Now();
  if (drawing.Time <= 0)
    FinishDrawing(server, player, drawing);
  else
    player.SetDrawingTime(drawing.Id, now);
  return WithValue<LongResponse>(now);
}
ANSWER(PLAYER_DRAWING_MAKE, MakeDrawing)

// Finishes a product. For the time that is still left the player pays diamonds. Returns how many.
static int32_t CompleteDrawing(LocalServer& server, Player& player, const IntRequest& req) {
  auto& drawing = RequireDrawing(req.Val);
  Require(player.DrawingTimeDict.contains(drawing.Id), ErrCode::PLAYER_DRAWING_NOT_MAKING);
  float elapsed = TimeManager::CalcTimeElapsed(player.DrawingTimeDict.at(drawing.Id));  // seconds, like drawing.Time
  int32_t price = Formula::DRAWING_COMPLETE_DIAMOND(drawing.Time - elapsed);            // 0 when no time is left
  TakeCurrency(player, PlayerItemType::Diamond, price, Source::CompleteDrawingCost);
  FinishDrawing(server, player, drawing);
  return price;
}
ANSWER(PLAYER_DRAWING_COMPLETE, CompleteDrawing)
