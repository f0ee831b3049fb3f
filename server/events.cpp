#include "server/events.h"

#include "analytics/records.h"
#include "collection/item_state.h"
#include "events/year_monster.h"
#include "progression/task_manager.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/source_operate.h"
#include "server/account.h"
#include "server/game/game_service.h"
#include "server/news.h"
#include "server/relations.h"
#include "server/tasks.h"

SERVICE(EventService)

using Source = DCSourceOperate;
using Kind = CelebrationType;

const CelebrationInfo& RequireRunningEvent(int32_t celId, Kind type) {
  auto cel = CelebrationManager::GetInfo(celId);
  Require(cel && cel->Type == type, ErrCode::CELEBRATION_NOT_EXIST);
  Require(CelebrationManager::IsActive(*cel, DateTime::Now()), ErrCode::CELEBRATION_OUT_OF_TIME);
  return *cel;
}

const CelebrationInfo& RequireRunningEvent(Kind type) {
  auto cel = CelebrationManager::FindActiveCelebration(DateTime::Now(), type);
  Require(bool(cel), ErrCode::CELEBRATION_OUT_OF_TIME);
  return *cel;
}

Celebrations RunningEvents(Kind type) { return CelebrationManager::FindActiveCelebrations(DateTime::Now(), type); }

// Sends the player's client what he has claimed, won or counted in the event. His record holds it as a text.
void PushEventState(LocalServer& server, const Player& player, const CelebrationInfo& cel) {
  auto msg = New<PlayerCelebrationInfoMsg>();
  msg->CelId = cel.ID;
  msg->InfoStr = player.GetNewTmpInfo(CelebrationUtils::ToCelKey(cel.ID));
  server.PushTo(player.Id, MsgType::PLAYER_CELEBRATION_INFO, msg);
}

void AddFixedReward(Reward& sum, int32_t rewardId) {
  auto reward = RewardConfigManager::GetReward(rewardId);
  if (!reward) return;
  for (auto& [id, count] : *reward) sum[id] += count;
}

DateTime LocalNow() { return Celebration_Common::ToLocal(DateTime::Now()); }

// ---- what the events add to other features

int32_t TakeMonthlyEventGift(LocalServer& server, Player& player) {
  bool isActive = false;  // not needed: without an event there are no settings
  bool isUnclaimed = false;
  auto cfg = Celebration_MonthlyCard::Check1(DateTime::Now(), player, isActive, isUnclaimed);
  if (!cfg || !isUnclaimed) return 0;

  auto& cel = RequireRunningEvent(Kind::MonthlyCardReward);
  auto today = New<DayInfo>();
  today->Money0Got = true;  // Money0 is the gold that every player gets. Nothing else is claimed here.
  auto state = New<PlayerMonthlyCardInfo>();  // by day; earlier ones are of no use any more
  state->dict[Celebration_MonthlyCard::DayIndex(DateTime::Now(), cel)] = today;
  SaveEventState(server, player, cel, state);
  return cfg->Money0;
}

void CountTopUp(LocalServer& server, Player& player, int32_t amount) {
  for (auto& cel : RunningEvents(Kind::ChargeReward)) {
    auto state = EventState<PlayerChargeRewardInfo>(player, *cel);
    state->ChargeAmount += amount;
    SaveEventState(server, player, *cel, state);
  }
}

int32_t EventService::CountWithinDayMax(int32_t playerId, const CelebrationInfo& cel, int32_t itemId, int32_t count) {
  auto& gains = saved.chestGains[playerId][cel.ID];
  int64_t today = LocalServer::Today();
  if (gains.Day != today) gains = {.Day = today};
  int32_t dayMax = cel.Config<ChestAdditionRewardRuleInfo>().DayMax.Get(itemId, INT32_MAX);
  int32_t left = std::max(dayMax - gains.Counts[itemId], 0);  // The table may have allowed more earlier today.
  int32_t allowed = std::min(count, left);
  gains.Counts[itemId] += allowed;
  return allowed;
}

// Events can add to what a chest holds: a fixed reward, or drawn ones, of which a day brings only so many.
RewardRows GiveChestExtras(LocalServer& server, Player& player, int32_t chestId) {
  auto& events = server.Get<EventService>();
  Reward extras = Empty;
  // In spite of its name `ChestIndex` is the item's id.
  for (auto& cel : RunningEvents(Kind::ChestAdditionReward)) {
    auto& cfg = cel->Config<ChestAdditionRewardInfo>();
    if (cfg.ChestIndex == chestId) AddFixedReward(extras, cfg.Reward);
  }
  for (auto& cel : RunningEvents(Kind::ChestAdditionRewardRule)) {
    auto& cfg = cel->Config<ChestAdditionRewardRuleInfo>();
    if (cfg.ChestIndex != chestId) continue;
    for (int32_t rule : cfg.RuleList)
      for (auto& [id, count] : DrawReward(player, rule))
        extras[id] += events.CountWithinDayMax(player.Id, *cel, id, count);
  }
  return Give(player, extras, Source::ChestAward);
}

// Whether the player has come into the match with a friend, and stayed to its end.
static bool PlayedWithAFriend(const PlayerResult& result) {
  auto& seats = result.match.order.seats;
  auto ownSeat = std::ranges::find(seats, result.player.Id, &MatchOrder::OrderedSeat::playerId);
  bool hadTeam = ownSeat != seats.end() && ownSeat->teamId != 0;
  return !result.line.hasLeft && hadTeam &&
         std::ranges::count(seats, ownSeat->teamId, &MatchOrder::OrderedSeat::teamId) > 1;
}

// Some events multiply the experience and the keys of a match. Their texts promise that only to players who come with a
// friend.
void MultiplyMatchRewards(PlayerResult& result, Reward& items) {
  if (!PlayedWithAFriend(result)) return;
  // Returns how many items that adds.
  auto multiply = [&](PlayerItemType item, int32_t factor) {
    auto* amount = items.Find(static_cast<int32_t>(item));
    if (!amount) return 0;
    int32_t added = *amount * (factor - 1);
    *amount += added;
    return added;
  };
  for (auto& cel : RunningEvents(Kind::MultipleExp))
    multiply(PlayerItemType::Exp, cel->Config<MultipleExpConfig>().Multiple);
  for (auto& cel : RunningEvents(Kind::MultipleKey)) {
    auto& cfg = cel->Config<MultipleKeyConfig>();
    int32_t addedKeys = multiply(PlayerItemType::Key, cfg.Multiple);
    if (addedKeys > 0) result.msg.KeyReason[cfg.KeyReason] += addedKeys;  // The result lists for what keys came.
  }
}

// ---- coming and the days

void EventService::Started() { server->Get<GameService>().OnPlayerResult.Add(this, &EventService::AfterMatch); }

// Whoever has played for a while has something for each game among the events.
void EventService::PlayerCreated(Player& player) {
  constexpr int32_t kStock = 34000;  // a row in the table of fixed rewards
  if (!player.Name.empty() && !LocalServer::IsSamplePlayer(player.Id)) GiveFixedReward(player, kStock, Source::Init);
}

void EventService::PlayerConnecting(Player& player) {
  constexpr int64_t kLongAbsence = 14 * 86'400'000LL;  // two weeks, in ms
  int64_t absence = LocalServer::Now() - player.LastConnectTime;
  if (player.LastConnectTime > 0 && absence > kLongAbsence) {
    BeginReturn(player);
    myAbsences[player.Id] = absence;  // PlayerConnected welcomes him back.
  }
  // This comes with each login, and replaces the listener of the last one.
  player.OnCollectionActive.Add(this, &EventService::NoteNewItem);
  BeginDay(player);
  UpdateTasks(player);
}

void EventService::PlayerConnected(Player& player, bool isReconnect) {
  if (!isReconnect) OfferRecall(player);  // He may call back friends who have long been away.
  PushRecallList(player);
  ForgetOldShare(player);
  // Who was away for weeks is welcomed with a chest.
  if (!myAbsences.contains(player.Id)) return;
  constexpr int32_t kWelcomeChest = 5001;  // an item's id
  auto msg = New<PlayerLastLongReturnMsg>();
  msg->TimeSpanTicks = TimeManager::TimeToTick(myAbsences.at(player.Id));
  myAbsences.erase(player.Id);
  server->Get<NewsService>().Tell(player.Id, MsgType::PLAYER_LAST_LONG_RETURN, msg, {{kWelcomeChest, 1}},
                                  Source::LastLongReturn);
}

// A player is back after weeks. Each return has its own gifts and tasks.
void EventService::BeginReturn(Player& player) {
  player.IsLastLongReturning = true;
  player.LastLongReturnTime = DateTime::Now().ticks;
  for (auto& cel : RunningEvents(Kind::ReturnSignIn)) player.RemoveNewTmpInfo(cel->Config<SignInOldRewardConfig>().Key);
  for (auto& task : TaskManager::TasksOf(player, TaskType::Return)) player.RemoveTask(task);
}

// Days of these events are counted from 1. If the clock was ahead, a player may have claimed on a day that is still to
// come; he then counts as having claimed yesterday. Returns whether that has changed the state.
static bool CorrectFutureClaim(const CelebrationInfo& cel, const Ref<PlayerSignInOldRewardInfo>& state) {
  int32_t today = TimeManager::CalcDaysUtc(cel.StartTime, DateTime::Now()) + 1;
  if (!state || state->Last <= today) return false;
  state->Last = today - 1;
  return true;
}

// Corrects the states of the events with daily gifts, so that the player can claim today's. In them `Last` is the day
// of the latest claim and `Count` the number of claimed gifts.
void EventService::BeginDay(Player& player) {
  constexpr int32_t kDailySignIn = 601;  // the id of the event that begins anew once all its gifts are claimed
  for (auto& cel : RunningEvents(Kind::SignIn)) {
    auto state = EventState<PlayerSignInRewardInfo>(player, *cel);
    int32_t today = TimeManager::CalcDaysUtc(cel->StartTime, DateTime::Now()) + 1;  // Days are counted from 1.
    bool isComplete = state->Count >= cel->Config<SignInRewardConfig>().RewardIds.Count();
    if (state->Last > today)
      state->Last = today - 1;  // The clock was ahead, see CorrectFutureClaim.
    else if (cel->ID == kDailySignIn && isComplete && state->Last < today)
      state->Count = 0;  // The event begins anew on the day after the last gift.
    else
      continue;
    CelebrationUtils::SetCelebrationPlayerData(player, cel->ID, state);
  }
  for (auto& cel : RunningEvents(Kind::SignInOld)) {
    auto& key = cel->Config<SignInOldRewardConfig>().Key;
    auto state = player.GetTmpInfo<PlayerSignInOldRewardInfo>(key);
    if (CorrectFutureClaim(*cel, state)) player.SetTmpInfo(key, state);
  }
  for (auto& cel : RunningEvents(Kind::ReturnSignIn)) {
    auto& key = cel->Config<SignInOldRewardConfig>().Key;
    auto state = player.GetNewTmpInfo<PlayerSignInOldRewardInfo>(key);
    if (CorrectFutureClaim(*cel, state)) player.SetNewTmpInfo(key, state);
  }
  for (auto& cel : RunningEvents(Kind::EverydayReward)) {
    auto state = EventState<PlayerEverydayRewardInfo>(player, *cel);
    // The player's own zone counts here, and he may have changed it: less than a day ahead is possible.
    if (state->LastTimeLocal <= LocalNow().AddDays(1).TotalMilliseconds()) continue;
    state->LastTimeLocal = 0;
    CelebrationUtils::SetCelebrationPlayerData(player, cel->ID, state);
  }
}

// ---- tasks

// The items that a task wants the player to own.
static List<int32_t> ItemsOf(const TaskInfo& info) {
  return JsonUtils::FromJson<Map<Text, List<int32_t>>>(info.EventParams).Get("Items");
}

// Counts the tasks that no match counts: those for coming, and for owning the items that they name.
static void CountTasks(Player& player) {
  for (auto& task : player.Tasks) {
    auto info = task->Info();
    if (!info || task->TaskState != TaskState::Working) continue;
    if (info->ContentType == "Login") task->CompletedTimes = 1;
    if (info->ContentType == "HeroCount")
      task->CompletedTimes = player.FindCollectionsByType(CollectionType::Character).Count();
    if (info->ContentType == "CollectItem") {
      auto isOwned = [&](int32_t id) { return player.ExistCollection(id); };
      task->CompletedTimes = static_cast<int32_t>(std::ranges::count_if(ItemsOf(*info), isOwned));
    }
  }
}

// ---- what happens by itself

void EventService::Step() {
  // Players have got items that their tasks want. These are counted here and not at once, so that the client has had
  // the reply with the items before.
  for (int32_t id : std::exchange(myCollectors, {})) {
    auto& player = server->GetPlayerToChange(id);
    CountTasks(player);
    server->Get<TaskService>().SendTasks(player);
  }

  constexpr int64_t kSecond = 1000;
  if (LocalServer::HasPassedSince(myEventsTime, kSecond)) {
    myEventsTime = LocalServer::Now();
    FollowEvents();
  }

  int64_t today = LocalServer::Today();
  if (today == myDay) return;
  myDay = today;
  for (auto* online : server->OnlinePlayers()) {  // For the others the day begins when they come.
    auto& player = server->GetPlayerToChange(online->Id);
    ForgetOldShare(player);
    BeginDay(player);
    // BeginDay may have changed their states. Even if it hasn't, the push has the client look anew at what the event
    // offers today.
    for (auto kind : {Kind::SignIn, Kind::SignInOld, Kind::ReturnSignIn, Kind::EverydayReward, Kind::Share})
      for (auto& cel : RunningEvents(kind)) PushEventState(*server, player, *cel);
  }
}

// When an event has begun or ended, the tasks of those who are online change with it.
void EventService::FollowEvents() {
  auto running = CelebrationManager::FindActiveCelebrations(DateTime::Now());
  if (running == myRunning) return;
  myRunning = running;
  for (auto* player : server->OnlinePlayers())
    if (UpdateTasks(server->GetPlayerToChange(player->Id))) server->Get<TaskService>().SendTasks(*player);
}

// Gives the player the tasks of the running events, takes away those of all others, and counts them. Returns whether
// his list has changed.
bool EventService::UpdateTasks(Player& player) {
  List<int32_t> due, over;
  for (auto& [id, cel] : CelebrationManager::GetAll()) {
    bool isForPlayer = cel->Type != Kind::ReturnTask || player.IsInReturnActivity();
    bool isOn = CelebrationManager::IsActive(*cel, DateTime::Now()) && isForPlayer;
    auto& tasks = isOn ? due : over;
    if (auto cfg = cel->FindConfig<TaskRewardConfig>())
      tasks.insert(tasks.end(), cfg->TaskIds.begin(), cfg->TaskIds.end());
    if (auto duel = cel->FindConfig<YearMonsterConfig>())
      for (int32_t card : duel->Me.CardPool) tasks.push_back(YearMonsterManager::GetCardCfg(card)->TaskClassId);
  }

  bool hasChanged = false;
  for (auto& task : List(player.Tasks)) {  // a copy, as tasks are removed
    // A running event may have the same task as one that is over.
    if (!over.contains(task->TaskClassId) || due.contains(task->TaskClassId)) continue;
    player.RemoveTask(task);
    hasChanged = true;
  }
  for (int32_t id : due) {
    bool hasTask = std::ranges::any_of(player.Tasks, [&](auto& task) { return task->TaskClassId == id; });
    if (id <= 0 || hasTask) continue;  // 0: the card of the duel has no task.
    player.AddTask(TaskManager::NewTaskData(id), /*addToDailyExclude=*/false);
    hasChanged = true;
  }
  CountTasks(player);
  return hasChanged;
}

void EventService::RenewTasks(Player& player, const Set<int32_t>& taskClassIds) {
  for (auto& task : List(player.Tasks))  // a copy, as tasks are removed
    if (taskClassIds.contains(task->TaskClassId)) player.RemoveTask(task);
  UpdateTasks(player);  // gives him new ones, as their event still runs
}

static bool WantsItem(const TaskInfo& info, const CollectionInfo& item) {
  if (info.ContentType == "HeroCount") return item.CollectionType == CollectionType::Character;
  return info.ContentType == "CollectItem" && ItemsOf(info).contains(item.Id);
}

// If one of the player's tasks wants the item, the next step counts his tasks.
void EventService::NoteNewItem(Player& player, int32_t, const CollectionInfo& item, int32_t) {
  for (auto& task : player.Tasks)
    if (task->Info() && task->TaskState == TaskState::Working && WantsItem(*task->Info(), item))
      myCollectors.Add(player.Id);
}

// ---- friends who have long been away

// An event has the player call back friends who have long been away. Here these are sample players who are mostly away
// and whom he follows, or who follow him. Two of them are back already. Whoever began lately can't have such old
// friends. He gets this at a login when he has played more.
void EventService::OfferRecall(Player& player) {
  constexpr int32_t kLevelOfOldPlayers = 8;
  constexpr int32_t kFriendsBack = 2;
  bool hasList = !player.GetNewTmpInfo(Celebration_ReturnCallback::kListKey).empty();
  if (player.Level < kLevelOfOldPlayers || hasList) return;
  auto& relations = server->Get<RelationService>();
  Set<int32_t> away = Empty;
  auto recall = New<PlayerReturnCallbackInfo>();
  for (int32_t id = LocalServer::kFirstSampleId; LocalServer::IsSamplePlayer(id); ++id) {
    bool isFriend = relations.Follows(player.Id, id) || relations.Follows(id, player.Id);
    if (!isFriend || !AccountService::IsMostlyAway(id)) continue;
    away.Add(id);
    if (recall->ReturnList.Count() < kFriendsBack) recall->ReturnList.Add(id);
  }
  if (away.empty()) return;
  player.SetNewTmpInfo(Celebration_ReturnCallback::kListKey, away);
  player.SetNewTmpInfo(Celebration_ReturnCallback::kStateKey, recall);
}

// Tells the player's client which friends he can call back, and who of them is back.
void EventService::PushRecallList(Player& player) {
  auto msg = New<PlayerReturnCallbackListMsg>();
  msg->PlayerList = player.GetNewTmpInfo<Set<int32_t>>(Celebration_ReturnCallback::kListKey);
  if (msg->PlayerList.empty()) return;
  msg->PlayerReturnCallbackInfo = player.GetNewTmpInfo<PlayerReturnCallbackInfo>(Celebration_ReturnCallback::kStateKey);
  for (int32_t id : msg->PlayerList)
    msg->PlayerInfoDict[id] = server->Get<AccountService>().Brief(server->GetPlayer(id));
  server->PushTo(player.Id, MsgType::PLAYER_RETURN_CALLBACK_LIST, msg);
}

// Each invitation that the player shares brings one more friend back.
void EventService::BringFriendBack(Player& player) {
  auto recall = player.GetNewTmpInfo<PlayerReturnCallbackInfo>(Celebration_ReturnCallback::kStateKey);
  if (!recall) return;
  for (int32_t id : player.GetNewTmpInfo<Set<int32_t>>(Celebration_ReturnCallback::kListKey)) {
    bool wasAway = recall->ReturnList.Add(id);
    if (wasAway) break;
  }
  player.SetNewTmpInfo(Celebration_ReturnCallback::kStateKey, recall);
  PushRecallList(player);
}

// ---- sharing

void EventService::CountShare(Player& player, ShareType type) {
  // Tasks for sharing want the picture of a hero.
  if (type == ShareType::Hero) server->Get<TaskService>().Advance(player, "Share");
  if (type == ShareType::LongImage) BringFriendBack(player);  // Such a picture invites friends who have long been away.
  if (type == ShareType::Celebration) {
    saved.shareDays[player.Id] = LocalNow().TotalDays();
    SetSharedToday(player, true);
  }
}

// An event can reward a player for sharing its picture of the day. The days of a repeating event come again, so that he
// has shared is forgotten once the day is over.
void EventService::ForgetOldShare(Player& player) {
  int64_t today = LocalNow().TotalDays();
  if (saved.shareDays.Get(player.Id, today) == today) return;  // This also holds for a player who has shared nothing.
  saved.shareDays.erase(player.Id);
  SetSharedToday(player, false);
}

void EventService::SetSharedToday(Player& player, bool hasShared) {
  for (auto& cel : RunningEvents(Kind::EverydayReward)) {
    auto state = EventState<PlayerEverydayRewardInfo>(player, *cel);
    // `SharedTimes` has an entry for each day of the event. Only today's counts.
    state->SharedTimes.clear();
    state->SharedTimes.resize(Celebration_EverydayReward::DayIndex(LocalNow(), *cel));
    state->SharedTimes.push_back(hasShared);
    SaveEventState(*server, player, *cel, state);
  }
}

// ---- the carnival

// The tickets that all players together have given in the carnival. With a new carnival they are counted anew.
int32_t& EventService::CarnivalTickets() {
  auto cel = CelebrationManager::FindActiveCelebration(DateTime::Now(), Kind::Carnival);
  if (!cel) return saved.tickets;
  int32_t lastCarnival = std::exchange(saved.carnival, cel->ID);
  // Before the first carnival (0) `tickets` holds the number for its beginning already.
  bool isNew = lastCarnival != 0 && lastCarnival != cel->ID;
  if (isNew) saved.tickets = Saved().tickets;  // the number with which each carnival begins
  return saved.tickets;
}

// ---- matches

void EventService::AfterMatch(PlayerResult& result) {
  if (!result.match.IsCounted() || result.line.hasLeft) return;
  CountHero(result.player, ItemState::HeroOf(result.line.player->CharacterClassId));
  if (PlayedWithAFriend(result)) CountTeamMatch(result);
}

// For tasks that want several heroes to be played. The text beside the task lists those that have counted.
void EventService::CountHero(Player& player, int32_t heroId) {
  for (auto& task : player.Tasks) {
    if (!task->Info() || task->Info()->ContentType != "DifferentHeroes") continue;
    Text counted = player.GetTaskExtraInfo(task->TaskClassId);
    Text hero = ToText(heroId) + ",";
    if (("," + counted).find("," + hero) != counted.npos) continue;
    player.SetTaskExtraInfo(task->TaskClassId, counted + hero);
    auto msg = New<PlayerTaskExtraInfoMsg>();
    msg->TaskExtraInfo = player.TaskExtraInfo;
    server->PushTo(player.Id, MsgType::PLAYER_TASKEXTRAINFO, msg);
    return server->Get<TaskService>().Advance(player, "DifferentHeroes");  // There is at most one such task.
  }
}

// For the events that reward matches which are played with a friend.
void EventService::CountTeamMatch(PlayerResult& result) {
  auto& player = result.player;
  for (auto& cel : RunningEvents(Kind::KaiHei)) {
    auto state = EventState<PlayerKaiHeiInfo>(player, *cel);
    ++state->GameCount;
    SaveEventState(*server, player, *cel, state);
  }
  for (auto& cel : RunningEvents(Kind::ValentinesDay)) {
    auto state = EventState<PlayerValentinesDayInfo>(player, *cel);
    if (state->GotCount >= cel->Config<ValentinesDayConfig>().MaxRewardCount) continue;
    ++state->GotCount;
    result.msg.RewardList.push_back(Give(player, {{Celebration_ValentinesDay::kRose, 1}}, Source::GameEnd)[0]);
    SaveEventState(*server, player, *cel, state);
  }
}
