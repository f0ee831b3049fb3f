#include "server/rewards.h"

#include "collection/item_state.h"
#include "collection/item_tables.h"
#include "net/framed_connection.h"
#include "progression/award_manager.h"
#include "protocol/err_code.h"
#include "protocol/mp_serializer.h"
#include "protocol/msg_type.h"
#include "protocol/source_operate.h"

// ---- giving

// Null when there is no such parameter.
static Ref<CollectionParamExpireTime> ExpiryOf(const CollectionParamDict& params) {
  return params.Get(CollectionParamType::ExpireTime).As<CollectionParamExpireTime>();
}

// An item lasts some days from this time on, or until a date that is the same for all.
static void SetExpiry(ChestRewardData& row, const CollectionInfo& info, DateTime from) {
  auto expiry = New<CollectionParamExpireTime>();
  expiry->ExpireTime = info.ExpireDay > 0 ? from.AddDays(info.ExpireDay) : info.ExpireTime;
  row.ParamDict[CollectionParamType::ExpireTime] = expiry;
  row.ExprieDayDelta = info.ExpireDay;  // By this the client tells how long the player has it, or how much longer now.
}

// An item that offers a choice can have rules by which it gets options of its own. They are drawn when the player gets
// it.
static void DrawOptions(Player& player, ChestRewardData& row) {
  constexpr int kTries = 10;  // until a rule gives an option that isn't there yet
  auto item = SelectableItemManager::GetInfo(row.Id);
  if (!item || item->RuleList.empty()) return;
  // The player will choose one of the options, so the counts of an item that is drawn twice aren't added up.
  auto options = New<SelectableItemParam>();
  for (int32_t rule : item->RuleList) {
    int before = options->IdCountDict.Count();
    for (int i = 0; i < kTries && options->IdCountDict.Count() == before; ++i)
      for (auto& [id, count] : DrawReward(player, rule)) options->IdCountDict[id] = count;
  }
  row.ParamDict[CollectionParamType::SelectableItem] = options;
}

// Whether copies of the item have entries of their own. Others lie in one entry, or the player can have only one.
static bool HasEntryForEachCopy(const CollectionInfo& info) { return info.CanRepeat && !info.CanOverlap; }

// A player's whole record reaches his client as one message, so with too long a record he couldn't log in. It grows by
// each weapon kit that he keeps: some 3000 fill it, which takes more than a year.
static bool IsBagFull(const Player& player) {
  constexpr int32_t kAlwaysFit = 500;                                   // So many entries have room in any case.
  constexpr size_t kMostBytes = FramedConnection::kMaxPayload / 4 * 3;  // The rest is for what doesn't lie in the bag.
  return player.CollectionDict.Count() > kAlwaysFit && MPSerializer::SerializeUnsafe(&player).size() > kMostBytes;
}

void RequireRoomFor(const Player& player, const CollectionInfo& item) {
  bool takesRoom = HasEntryForEachCopy(item) && player.ExistCollection(item.Id);
  Require(!takesRoom || !IsBagFull(player), ErrCode::BAG_FULL);
}

// Whether the player's copies of the item are only counted. Of other items each copy has a row of its own.
static bool Stacks(const CollectionInfo& info) {
  return info.CanOverlap || info.CollectionType == CollectionType::PlayerItem;
}

void AddRows(RewardRows& rows, const RewardRows& more) {
  for (auto& row : more) {
    auto same = std::ranges::find(rows, row->Id, [](auto& it) { return it->Id; });
    bool isPaidOut = row->Agiotage > 0;  // Each of these tells how much the player got for it.
    if (same == rows.end() || isPaidOut || !Stacks(*CollectionManager::GetCollectionInfo(row->Id))) {
      rows.push_back(row);
      continue;
    }
    *same = New<ChestRewardData>(**same);  // a copy, as a letter keeps the rows that it has given
    (*same)->Amount += row->Amount;
  }
}

// How the client books so many of an item, by what the player has already.
static Ref<ChestRewardData> RowFor(Player& player, const CollectionInfo& info, int32_t count) {
  auto row = New<ChestRewardData>();
  row->Id = info.Id;
  row->Amount = count;
  row->ParamDict = Empty;
  if (info.CollectionType == CollectionType::PlayerItem) return row;
  if (info.CollectionType == CollectionType::HeroExperienceCard && player.ExistCollection(info.CharacterId)) {
    constexpr int32_t kGoldPerTrialCard = 300;  // for whoever owns the hero, as the card is of no use to him
    row->ItemType = PlayerItemType::Money;
    row->Agiotage = count * kGoldPerTrialCard;
    return row;
  }
  bool lastsForGood = info.ExpireDay == 0 && !info.CanExpire();
  auto& owned = player.FindCollectionsById(info.Id, info.CollectionType);
  bool needsOwnEntry = owned.empty() || (HasEntryForEachCopy(info) && !IsBagFull(player));
  if (needsOwnEntry) {
    row->Index = ++player.CollectionIndex;
    if (!lastsForGood) SetExpiry(*row, info, DateTime::Now());
    DrawOptions(player, *row);
    return row;
  }
  row->Index = owned[0];
  if (info.CanOverlap) return row;

  // He can have it only once, or his bag is full. If it is lent to him, it lasts longer now; else he gets what it is
  // worth.
  auto expiry = ExpiryOf(player.GetCollectionData(row->Index)->ParamDict);
  if (expiry && expiry->CanExpire()) {
    constexpr int32_t kForGood = -1;
    row->OnlyParamChange = true;
    // What has run out in the last moments may still be there.
    SetExpiry(*row, info, std::max(expiry->ExpireTime, DateTime::Now()));
    if (lastsForGood) row->ExprieDayDelta = kForGood;
  } else {
    constexpr int32_t kGoldPerQuality = 100;  // for an item without a price of its own
    bool hasPrice = info.AgioPrice > 0;
    row->ItemType = hasPrice ? info.AgioItemType : PlayerItemType::Money;
    row->Agiotage = hasPrice ? info.AgioPrice : kGoldPerQuality * (1 + static_cast<int32_t>(info.Quality));
  }
  return row;
}

// Gives gold in place of keys to whoever has as many as one can have.
static std::pair<int32_t, int32_t> PaidOutIfUseless(const Player& player, int32_t id, int32_t count) {
  constexpr int32_t kGoldPerKey = 2;  // about what the chests hold for it
  constexpr auto kGold = static_cast<int32_t>(PlayerItemType::Money);
  bool isKey = id == static_cast<int32_t>(PlayerItemType::Key);
  if (isKey && count > 0 && player.Key() >= Const::KEY_NO_GAIN) return {kGold, count * kGoldPerKey};
  return {id, count};
}

RewardRows Give(Player& player, const Reward& items, DCSourceOperate source) {
  RewardRows rows = Empty;
  for (auto& [promisedId, promisedCount] : items) {
    auto [id, count] = PaidOutIfUseless(player, promisedId, promisedCount);
    auto info = CollectionManager::GetCollectionInfo(id);
    Require(bool(info));
    auto random = RandomRewardManager::GetInfo(id);
    // What stacks is one row, whatever its count, which is below 0 for lost stars.
    bool stacks = !random && Stacks(*info);
    int32_t rowCount = count;
    if (stacks) rowCount = count != 0 ? 1 : 0;
    for (int32_t i = 0; i < rowCount; ++i) {
      RewardRows given;
      if (random) {
        given = Give(player, DrawReward(player, random->RewardRule), source);
      } else {
        given = {RowFor(player, *info, stacks ? count : 1)};
        player.Award(given, source);
      }
      // Player::Award doesn't change the medals.
      if (id == static_cast<int32_t>(PlayerItemType::Medal)) AwardManager::ChangeMedals(player, count, source);
      AddRows(rows, given);
    }
  }
  return rows;
}

RewardRows GiveFixedReward(Player& player, int32_t rewardId, DCSourceOperate source) {
  auto reward = RewardConfigManager::GetReward(rewardId);
  return reward ? Give(player, *reward, source) : Empty;
}

void PushRewards(LocalServer& server, int32_t playerId, const RewardRows& rewards, DCSourceOperate source) {
  // The client takes what is only counted, such as money, from one message, and all else from another.
  auto counters = New<PlayerAwardItemMsg>();
  auto others = New<PlayerAwardMsg>();
  counters->SourceOperate = others->SourceOperate = source;
  counters->Notify = others->Notify = false;  // The client shows no window for them.
  AwardManager::RewardListToPlayerItemDict(rewards, counters->AwardDict);
  // An item that was paid out in gold is one of the others: AwardDict goes by the rows' ids, and its row still has the
  // item's.
  for (auto& row : rewards)
    if (!counters->AwardDict.contains(static_cast<PlayerItemType>(row->Id))) others->RewardDataList.push_back(row);
  if (!counters->AwardDict.empty()) server.PushTo(playerId, MsgType::PLAYER_AWARD_ITEM, counters);
  if (!others->RewardDataList.empty()) server.PushTo(playerId, MsgType::PLAYER_AWARD, others);
}

RewardRows GiveByPush(LocalServer& server, Player& player, const Reward& items, DCSourceOperate source) {
  auto given = Give(player, items, source);
  PushRewards(server, player.Id, given, source);
  return given;
}

Ref<PlayerRewardResponse> RewardsReply(const RewardRows& rewards) {
  auto rep = New<PlayerRewardResponse>();
  rep->CollectionList = rewards;
  return rep;
}

// ---- taking

static int32_t ErrorForLacking(PlayerItemType currency) {
  if (currency == PlayerItemType::Money) return ErrCode::PLAYER_MONEY_NOT_ENOUGH;
  return currency == PlayerItemType::Diamond ? ErrCode::PLAYER_DIAMOND_NOT_ENOUGH
                                             : ErrCode::PLAYER_COLLECTION_NOT_ENOUGH;
}

void TakeCurrency(Player& player, PlayerItemType currency, int64_t amount, DCSourceOperate source) {
  Require(amount >= 0);
  Require(player.PlayerItemGet(currency) >= amount, ErrorForLacking(currency));
  if (amount == 0) return;  // PlayerItemMinus would take that for a mistake.
  bool isTaken = player.PlayerItemMinus(currency, amount, source);
  Require(isTaken);
  // PlayerItemMinus doesn't change the medals.
  if (currency == PlayerItemType::Medal) AwardManager::ChangeMedals(player, -amount, source);
}

void TakeItems(Player& player, int32_t collectionId, int32_t count, DCSourceOperate source) {
  auto info = CollectionManager::GetCollectionInfo(collectionId);
  Require(info && count > 0);
  if (info->CollectionType == CollectionType::PlayerItem)
    return TakeCurrency(player, static_cast<PlayerItemType>(collectionId), count, source);
  Require(player.GetCollectionAmount(collectionId) >= count, ErrCode::PLAYER_COLLECTION_NOT_ENOUGH);
  // One by one, as each copy can be an entry of its own.
  for (int32_t i = 0; i < count; ++i) player.RemoveCollection(collectionId, /*count=*/1, source);
}

void RequireMayPassOn(const Player& player) {
  // The lesson brings a newcomer to level 5. Only matches that count lead him further, and no duels with a friend.
  constexpr int32_t kFirstLevel = 6;
  Require(player.Level >= kFirstLevel, ErrCode::PLAYER_FUNCTION_LIMIT);
}

void TakeStar(LocalServer& server, Player& player) {
  if (player.Score() <= Const::PROTECT_RANK_STAR) return;  // Beginners keep their first stars.
  auto msg = New<PlayerAwardMsg>();
  msg->RewardDataList = Give(player, {{static_cast<int32_t>(PlayerItemType::Score), -1}}, DCSourceOperate::GameEnd);
  server.PushTo(player.Id, MsgType::PLAYER_PUNISH, msg);
}

// ---- drawing

// Whether the player's level is high enough for the pack. Not all rules ask for that.
static bool IsOpen(const Player& player, const RewardRule& rule, const RewardPack& pack) {
  return !rule.LimitLevel || pack.LimitLevel <= player.Level;
}

// Draws one of the rule's packs that are open to the player, by their weights. With a quality only packs of that one
// count. Null when there is none.
static Ptr<const RewardPack> DrawPack(const Player& player, const RewardRule& rule,
                                      std::optional<CollectionQuality> quality = {}) {
  List<Ptr<const RewardPack>> packs;
  List<int32_t> weights;
  for (auto& [name, weight] : rule.Weights) {
    auto pack = RewardRuleManager::GetRewardPack(name);
    if (!pack || weight <= 0 || !IsOpen(player, rule, *pack)) continue;
    if (quality && *quality != pack->PackQuality) continue;
    packs.push_back(pack);
    weights.push_back(weight);
  }
  return packs.empty() ? nullptr : packs[WeightRandomSelector(weights).SelectIndexByWeight()];
}

// Some rules guarantee a pack or a quality after so many draws without it. Null when no pack is open to the player.
static Ptr<const RewardPack> ChoosePack(Player& player, const RewardRule& rule) {
  auto pack = DrawPack(player, rule);
  if (!pack || (rule.MinTimes.empty() && rule.QualityMinTimes.empty())) return pack;

  auto& drawsWithout = player.RewardAtTimes[rule.Id];  // by the name of the pack or the quality
  auto& timesDrawn = player.RewardTimes[rule.Id];      // by pack
  for (auto& [quality, mostDraws] : rule.QualityMinTimes) {
    int32_t& draws = drawsWithout[Text(NameOf(quality))];
    ++draws;
    auto guaranteed = draws >= mostDraws ? DrawPack(player, rule, quality) : nullptr;
    if (guaranteed) pack = guaranteed;
  }
  for (auto& [name, mostDraws] : rule.MinTimes) {
    if (timesDrawn.Get(name) >= rule.MinTimesCount) continue;  // Who has drawn it so often has no guarantee any more.
    int32_t& draws = drawsWithout[name];
    ++draws;
    auto guaranteed = RewardRuleManager::GetRewardPack(name);
    if (draws >= mostDraws && IsOpen(player, rule, *guaranteed)) pack = guaranteed;
  }

  if (rule.QualityMinTimes.contains(pack->PackQuality)) drawsWithout[Text(NameOf(pack->PackQuality))] = 0;
  if (rule.MinTimes.contains(pack->Name)) {
    drawsWithout[pack->Name] = 0;
    ++timesDrawn[pack->Name];
  }
  return pack;
}

Reward DrawReward(Player& player, int32_t ruleId, const Reward& drawnBefore) {
  auto& rule = *RewardRuleManager::GetRewardRule(ruleId);       // by its Type a RewardRuleConfig or a RewardRule
  if (RandomUtils::Range(0.f, 1.f) >= rule.Percent) return {};  // Some rules give something only now and then.
  if (rule.Type == RewardRuleType::Config)
    return *RewardConfigManager::GetReward(static_cast<const RewardRuleConfig&>(rule).Selector.SelectByWeight());
  auto pack = ChoosePack(player, static_cast<const RewardRule&>(rule));
  if (!pack) return {};
  Collections items, newItems;
  for (auto& item : RewardRuleManager::GetCollectionListByPackage(pack->Name)) {
    if (!pack->FilterCollection(*item)) continue;
    items.push_back(item);
    if (ItemState::CanReceive(player, *item) && !drawnBefore.contains(item->Id)) newItems.push_back(item);
  }
  if (!newItems.empty()) items = newItems;
  if (items.empty()) return {};
  // Range never returns its upper end, so MaxCount can come, too.
  return {{items[RandomUtils::Below(items.Count())]->Id, RandomUtils::Range(pack->MinCount, pack->MaxCount + 1)}};
}
