#include "server/news.h"

#include "account/records.h"
#include "events/records.h"
#include "guilds/records.h"
#include "net/net_clock.h"
#include "progression/records.h"
#include "protocol/msg_type.h"
#include "protocol/source_operate.h"
#include "server/rewards.h"
#include "shop/records.h"
#include "social/records.h"

SERVICE(NewsService)

// The list of a message from which the client books rewards; null when its type has none.
static RewardRows* RewardRowsIn(MessageData& msg) {
  if (auto* levelUp = dynamic_cast<PlayerLevelUpMsg*>(&msg)) return &levelUp->RewardList;
  if (auto* cup = dynamic_cast<PlayerCompetitionResultMsg*>(&msg)) return &cup->RewardList;
  if (auto* welcome = dynamic_cast<PlayerLastLongReturnMsg*>(&msg)) return &welcome->RewardDataList;
  if (auto* reward = dynamic_cast<PlayerRewardMsg*>(&msg)) return &reward->CollectionList;
  if (auto* gift = dynamic_cast<PlayerGiftMsg*>(&msg)) return &gift->CollectionList;
  return nullptr;
}

// Returns whether any was removed.
static bool RemoveIf(List<NewsService::News>& list, auto isUnwanted) {
  auto unwanted = std::ranges::remove_if(list, isUnwanted);
  bool hasAny = !unwanted.empty();
  list.erase(unwanted.begin(), unwanted.end());
  return hasAny;
}

void NewsService::Tell(int32_t playerId, int32_t msgType, const Ref<MessageData>& msg, const Reward& items,
                       DCSourceOperate source) {
  Add(playerId, {.Type = msgType, .Message = msg, .Items = items, .Source = source});
}

// The message lists the items only once they are given, when it goes out.
void NewsService::TellReward(int32_t playerId, const Reward& items, DCSourceOperate source) {
  auto msg = New<PlayerRewardMsg>();
  msg->SourceOperate = source;
  Tell(playerId, MsgType::PLAYER_REWARD, msg, items, source);
}

void NewsService::TellUntilLogin(int32_t playerId, int32_t msgType) {
  Add(playerId, {.Type = msgType, .Message = New<MessageData>(), .EndsWithLogin = true});
}

void NewsService::Add(int32_t playerId, const News& news) {
  if (LocalServer::IsSamplePlayer(playerId)) {  // He has no client that could hear the news.
    Give(server->GetPlayerToChange(playerId), news.Items, news.Source);
    return;
  }
  saved.Unheard[playerId].push_back(news);
}

void NewsService::Send(Player& player, News& news) {
  news.sentAt = NetClock::Now();
  // The items are given only now, and the client books them from the message's list.
  if (!news.Items.empty() && !news.AreItemsGiven) {
    news.AreItemsGiven = true;
    *RewardRowsIn(*news.Message) = Give(player, news.Items, news.Source);
  }
  server->PushTo(player.Id, news.Type, news.Message);
}

// The rewards that a reply lists, whatever its class.
static RewardRows RewardsIn(const GSerializable& reply) {
  RewardRows rewards = Empty;
  for (auto& member : reply.GetClass().Members()) {
    auto* value = member.AddressIn(&reply);
    if (member.type == TypeOf<RewardRows>) {
      AddRows(rewards, *static_cast<const RewardRows*>(value));
    } else if (member.type == TypeOf<Ref<ChestRewardData>>) {
      if (auto& row = *static_cast<const Ref<ChestRewardData>*>(value)) rewards.push_back(row);
    }
  }
  return rewards;
}

// Whether the reward can be taken back and given once more. More follows from a level or a rank than can be undone.
static bool CanBeGivenAnew(const Ref<ChestRewardData>& row) {
  using enum PlayerItemType;
  static const List hasConsequences{Exp, BattleExp, Score, HideScore, CreditScore};
  return !row->OnlyParamChange && !hasConsequences.contains(static_cast<PlayerItemType>(row->Id));
}

void NewsService::NoteReply(int32_t playerId, const GSerializable& reply) {
  if (playerId == 0) return;
  // Players do one thing after the other, so whoever asks for the next has seen what the last reply brought. But after
  // a lost link he hasn't: then `sentAt` is empty until Step sends him these news.
  auto isSeen = [](const News& news) { return news.WasInReply && news.sentAt; };
  if (auto* unheard = saved.Unheard.Find(playerId)) RemoveIf(*unheard, isSeen);

  // A player who asks again for the items of a letter gets the same reply from MailService.
  bool isRepeatedOnDemand = dynamic_cast<const PlayerOperateMailResponse*>(&reply);
  auto msg = New<PlayerRewardMsg>();
  msg->CollectionList = RewardsIn(reply);
  bool canBeTold = !msg->CollectionList.empty() && std::ranges::all_of(msg->CollectionList, CanBeGivenAnew);
  if (isRepeatedOnDemand || !canBeTold) return;

  News news{.Type = MsgType::PLAYER_REWARD, .Message = msg, .AreItemsGiven = true};
  for (auto& row : msg->CollectionList) news.Items[row->Id] += row->Amount;
  news.sentAt = NetClock::Now();
  news.WasInReply = true;
  saved.Unheard[playerId].push_back(news);
}

bool NewsService::TakeBack(int32_t playerId, int32_t msgType) {
  auto* list = saved.Unheard.Find(playerId);
  return list && RemoveIf(*list, [&](News& news) { return news.Type == msgType; });
}

// Takes items back out of the player's record. False when they aren't there as they were given: he has used them since,
// or they have prolonged what was lent to him. And false for an item with parameters of its own. Given anew, it would
// have other options, and the player could break his link until he likes them; or he would keep for good what was lent.
static bool TakeBackItems(Player& player, const RewardRows& rows, DCSourceOperate source) {
  Map<PlayerItemType, int32_t> counters;
  Map<int32_t, int32_t> entries;  // how many copies, by the entry's index
  for (auto& row : rows) {
    auto info = CollectionManager::GetCollectionInfo(row->Id);
    if (row->OnlyParamChange || !row->ParamDict.empty()) return false;
    if (row->Agiotage > 0)  // He had the item already, and got this in its place.
      counters[row->ItemType] += row->Agiotage;
    else if (info && info->CollectionType == CollectionType::PlayerItem)
      counters[static_cast<PlayerItemType>(row->Id)] += row->Amount;
    else
      entries[row->Index] += row->Amount;
  }

  for (auto& [type, amount] : counters)
    if (player.GetPlayerItem(type) < amount) return false;
  for (auto& [index, count] : entries) {
    auto entry = player.GetCollectionData(index);
    if (!entry || entry->Count < count) return false;
  }
  for (auto& [type, amount] : counters) TakeCurrency(player, type, amount, source);
  for (auto& [index, count] : entries) player.RemoveCollectionByIndex(index, count, source);
  return true;
}

// Whether news that the player may not have heard must go out over his new link. The record that he gets now must not
// hold their items, or they would count twice. So they are taken back, to be given anew. If he has used them, he has
// heard.
static bool PrepareToSendAgain(Player& player, NewsService::News& news) {
  news.sentAt.reset();
  if (!news.AreItemsGiven) return true;
  news.AreItemsGiven = false;
  return TakeBackItems(player, *RewardRowsIn(*news.Message), news.Source);
}

void NewsService::PlayerConnecting(Player& player) {
  bool isReconnect = myReconnectingId == player.Id;
  myReconnectingId = 0;
  auto* list = saved.Unheard.Find(player.Id);
  if (!list) return;
  if (!isReconnect) RemoveIf(*list, [](const News& news) { return news.WasInReply; });  // He will see what he has.
  List<News> toSend = Empty;
  for (auto& news : *list)
    if (PrepareToSendAgain(player, news)) toSend.push_back(news);
  *list = std::move(toSend);
}

void NewsService::PlayerConnected(Player& player, bool isReconnect) {
  auto* list = saved.Unheard.Find(player.Id);
  if (list && !isReconnect) RemoveIf(*list, [](News& news) { return news.EndsWithLogin; });
}

void NewsService::Step() {
  List<int32_t> informed;  // players who have heard all
  for (auto& [playerId, unheard] : saved.Unheard) {
    auto wasHeard = [&](const News& news) { return news.sentAt && server->HasReceived(playerId, *news.sentAt); };
    auto canBeSent = [&](const News& news) { return !news.sentAt && server->HasLiveLink(playerId); };
    auto hasChanged = [&](const News& news) { return wasHeard(news) || canBeSent(news); };
    if (std::ranges::none_of(unheard, hasChanged)) continue;  // What `at` gives out is saved again.
    auto& list = saved.Unheard.at(playerId);
    RemoveIf(list, wasHeard);
    if (list.empty()) informed.push_back(playerId);
    for (auto& news : list)
      if (canBeSent(news)) Send(server->GetPlayerToChange(playerId), news);
  }
  for (int32_t playerId : informed) saved.Unheard.erase(playerId);
}
