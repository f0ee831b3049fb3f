#include "server/rewards.h"

#include "progression/award_manager.h"

// ---- giving

static Ref<CollectionParamExpireTime> ExpiryOf(const CollectionParamDict& params) {
  return params.Get(CollectionParamType::ExpireTime).As<CollectionParamExpireTime>();
}

static void SetExpiry(ChestRewardData& row, const CollectionInfo& info, DateTime from) {
  auto expiry = New<CollectionParamExpireTime>();
  expiry->ExpireTime = info.ExpireDay > 0 ? from.AddDays(info.ExpireDay) : info.ExpireTime;
  row.ParamDict[CollectionParamType::ExpireTime] = expiry;
  row.ExprieDayDelta = info.ExpireDay;
}

static Ref<ChestRewardData> RowFor(Player& player, const CollectionInfo& info, int32_t count) {
  auto row = New<ChestRewardData>();
  row->Id = info.Id;
  row->Amount = count;
  row->ParamDict = Empty;
  if (info.CollectionType == CollectionType::PlayerItem) return row;
  auto& owned = player.FindCollectionsById(info.Id, info.CollectionType);
  if (owned.empty() || (info.CanRepeat && !info.CanOverlap)) {
    row->Index = ++player.CollectionIndex;
    if (info.ExpireDay > 0 || info.CanExpire()) SetExpiry(*row, info, DateTime::Now());
    return row;
  }
  row->Index = owned[0];
  if (info.CanOverlap) return row;
  if (auto expiry = ExpiryOf(player.GetCollectionData(row->Index)->ParamDict); expiry && expiry->CanExpire()) {
    row->OnlyParamChange = true;
    SetExpiry(*row, info, expiry->ExpireTime);
    if (info.ExpireDay == 0) row->ExprieDayDelta = -1;
  } else {
    constexpr int32_t kLeastMoney = 100;
    row->ItemType = info.AgioPrice > 0 ? info.AgioItemType : PlayerItemType::Money;
    row->Agiotage = info.AgioPrice > 0 ? info.AgioPrice : kLeastMoney * (1 + static_cast<int32_t>(info.Quality));
  }
  return row;
}

RewardRows Give(Player& player, const Reward& items, DCSourceOperate source) {
  RewardRows rows = Empty;
  for (auto& [id, count] : items) {
    auto info = CollectionManager::GetCollectionInfo(id);
    Require(bool(info));
    bool stacks = info->CanOverlap || info->CollectionType == CollectionType::PlayerItem;
    auto random = RandomRewardManager::GetInfo(id);
    for (int32_t left = stacks && !random ? count != 0 : count; left > 0; --left) {
      auto given = random ? Give(player, DrawReward(player, random->RewardRule), source)
                          : RewardRows{RowFor(player, *info, stacks ? count : 1)};
      if (!random) player.Award(given, source);
      if (id == static_cast<int32_t>(PlayerItemType::Medal)) AwardManager::ChangeMedals(player, count, source);
      rows.insert(rows.end(), given.begin(), given.end());
    }
  }
  return rows;
}

RewardRows GiveFixedReward(Player& player, int32_t rewardId, DCSourceOperate source) {
  auto reward = RewardConfigManager::GetReward(rewardId);
  return reward ? Give(player, *reward, source) : Empty;
}

void PushRewards(LocalServer& server, int32_t playerId, const RewardRows& rewards, DCSourceOperate source) {
  auto counters = New<PlayerAwardItemMsg>();
  auto others = New<PlayerAwardMsg>();
  counters->SourceOperate = others->SourceOperate = source;
  counters->Notify = others->Notify = false;
  AwardManager::RewardListToPlayerItemDict(rewards, counters->AwardDict);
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

void TakeCurrency(Player& player, PlayerItemType currency, int64_t amount, DCSourceOperate source) {
  Require(amount >= 0);
  Require(player.PlayerItemGet(currency) >= amount, currency == PlayerItemType::Money ? ErrCode::PLAYER_MONEY_NOT_ENOUGH
                                                    : currency == PlayerItemType::Diamond
                                                        ? ErrCode::PLAYER_DIAMOND_NOT_ENOUGH
                                                        : ErrCode::PLAYER_COLLECTION_NOT_ENOUGH);
  Require(amount == 0 || player.PlayerItemMinus(currency, amount, source));
  if (currency == PlayerItemType::Medal) AwardManager::ChangeMedals(player, -amount, source);
}

void TakeItems(Player& player, int32_t collectionId, int32_t count, DCSourceOperate source) {
  auto info = CollectionManager::GetCollectionInfo(collectionId);
  Require(info && count > 0);
  if (info->CollectionType == CollectionType::PlayerItem)
    return TakeCurrency(player, static_cast<PlayerItemType>(collectionId), count, source);
  Require(player.GetCollectionAmount(collectionId) >= count, ErrCode::PLAYER_COLLECTION_NOT_ENOUGH);
  for (; count > 0; --count) player.RemoveCollection(collectionId, 1, source);
}

void TakeStar(LocalServer& server, Player& player) {
  if (player.Score() <= Const::PROTECT_RANK_STAR) return;
  auto msg = New<PlayerAwardMsg>();
  msg->RewardDataList = Give(player, {{static_cast<int32_t>(PlayerItemType::Score), -1}}, DCSourceOperate::GameEnd);
  server.PushTo(player.Id, MsgType::PLAYER_PUNISH, msg);
}

// ---- drawing

static bool IsOpen(const Player& player, const RewardRule& rule, const RewardPack& pack) {
  return !rule.LimitLevel || pack.LimitLevel <= player.Level;
}

// One of the packs that he is old enough for, of a quality or of any; none without such a one.
static Ptr<const RewardPack> AnyPack(const Player& player, const RewardRule& rule,
                                     std::optional<CollectionQuality> quality = {}) {
  List<Ptr<const RewardPack>> packs;
  List<int32_t> weights;
  for (auto& [name, weight] : rule.Weights) {
    if (auto pack = RewardRuleManager::GetRewardPack(name);
        pack && weight > 0 && IsOpen(player, rule, *pack) && quality.value_or(pack->PackQuality) == pack->PackQuality) {
      packs.push_back(pack);
      weights.push_back(weight);
    }
  }
  return packs.empty() ? nullptr : packs[WeightRandomSelector(weights).SelectIndexByWeight()];
}

// The draws since a guaranteed pack or quality last came are counted under its name.
static Ptr<const RewardPack> ChoosePack(Player& player, const RewardRule& rule) {
  auto pack = AnyPack(player, rule);
  if (!pack || (rule.MinTimes.empty() && rule.QualityMinTimes.empty())) return pack;
  auto &since = player.RewardAtTimes[rule.Id], &times = player.RewardTimes[rule.Id];
  for (auto& [quality, latest] : rule.QualityMinTimes)
    if (auto due = ++since[Text(NameOf(quality))] >= latest ? AnyPack(player, rule, quality) : nullptr) pack = due;
  for (auto& [name, latest] : rule.MinTimes)
    if (auto due = RewardRuleManager::GetRewardPack(name);
        times.Get(name) < rule.MinTimesCount && ++since[name] >= latest && IsOpen(player, rule, *due))
      pack = due;
  if (rule.QualityMinTimes.contains(pack->PackQuality)) since[Text(NameOf(pack->PackQuality))] = 0;
  if (rule.MinTimes.contains(pack->Name)) {
    since[pack->Name] = 0;
    ++times[pack->Name];
  }
  return pack;
}

Reward DrawReward(Player& player, int32_t ruleId) {
  auto& rule = *RewardRuleManager::GetRewardRule(ruleId);
  if (RandomUtils::Range(0.f, 1.f) >= rule.Percent) return {};
  if (rule.Type == RewardRuleType::Config)
    return *RewardConfigManager::GetReward(static_cast<const RewardRuleConfig&>(rule).Selector.SelectByWeight());
  auto pack = ChoosePack(player, static_cast<const RewardRule&>(rule));
  if (!pack) return {};
  Collections items;
  for (auto& item : RewardRuleManager::GetCollectionListByPackage(pack->Name))
    if (pack->FilterCollection(*item)) items.push_back(item);
  if (items.empty()) return {};
  return {{items[RandomUtils::Below(items.Count())]->Id, RandomUtils::Range(pack->MinCount, pack->MaxCount + 1)}};
}
