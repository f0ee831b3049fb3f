// The seasonal events, but for their games: see event_games.cpp. Claims are judged by the client's own rules.

#include "server/events.h"

#include "analytics/records.h"
#include "collection/item_state.h"
#include "events/event_requests.h"
#include "events/year_monster.h"
#include "progression/task_manager.h"
#include "server/account.h"
#include "server/game/game_service.h"
#include "server/tasks.h"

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

void PushEventState(LocalServer& server, const Player& player, const CelebrationInfo& cel) {
  auto msg = New<PlayerCelebrationInfoMsg>();
  msg->CelId = cel.ID;
  msg->InfoStr = player.GetNewTmpInfo(CelebrationUtils::ToCelKey(cel.ID));
  server.PushTo(player.Id, MsgType::PLAYER_CELEBRATION_INFO, msg);
}

void AddFixedReward(Reward& sum, int32_t rewardId) {
  if (auto reward = RewardConfigManager::GetReward(rewardId))
    for (auto& [id, count] : *reward) sum[id] += count;
}

static Celebrations Running(Kind type) { return CelebrationManager::FindActiveCelebrations(DateTime::Now(), type); }
static DateTime LocalNow() { return Celebration_Common::ToLocal(DateTime::Now()); }

// ---- what they add to other features

int32_t TakeMonthlyEventGift(LocalServer& server, Player& player) {
  bool active = false, open = false;
  auto cfg = Celebration_MonthlyCard::Check1(DateTime::Now(), player, active, open);
  if (!cfg || !open) return 0;
  auto& cel = RequireRunningEvent(Kind::MonthlyCardReward);
  auto state = New<PlayerMonthlyCardInfo>();
  (state->dict[Celebration_MonthlyCard::DayIndex(DateTime::Now(), cel)] = New<DayInfo>())->Money0Got = true;
  SaveEventState(server, player, cel, state);
  return cfg->Money0;
}

void CountTopUp(LocalServer& server, Player& player, int32_t amount) {
  for (auto& cel : Running(Kind::ChargeReward)) {
    auto state = EventState<PlayerChargeRewardInfo>(player, *cel);
    state->ChargeAmount += amount;
    SaveEventState(server, player, *cel, state);
  }
}

// As much of it as he may still get today.
static int32_t CountWithinDayMax(Player& player, const CelebrationInfo& cel, int32_t id, int32_t count) {
  auto& got = player.ChestAdditionRewardDict[cel.ID];
  auto today = std::ranges::find_if(got, [&](auto& entry) { return entry->CollectionId == id; });
  auto& entry = today != got.end() ? **today : *got.emplace_back(New<ChestAdditionRewardPlayerInfo>());
  if (TimeManager::CalcDaysUtc(TimeManager::ToDateTime(entry.Time), DateTime::Now()) != 0) entry.Count = 0;
  count = std::min(count, cel.Config<ChestAdditionRewardRuleInfo>().DayMax.Get(id, INT32_MAX) - entry.Count);
  entry.CollectionId = id;
  entry.Time = LocalServer::Now();
  entry.Count += count;
  return count;
}

RewardRows GiveChestExtras(Player& player, int32_t chestId) {
  Reward extras = Empty;
  for (auto& cel : Running(Kind::ChestAdditionReward))
    if (auto& cfg = cel->Config<ChestAdditionRewardInfo>(); cfg.ChestIndex == chestId)
      AddFixedReward(extras, cfg.Reward);
  for (auto& cel : Running(Kind::ChestAdditionRewardRule))
    if (auto& cfg = cel->Config<ChestAdditionRewardRuleInfo>(); cfg.ChestIndex == chestId)
      for (int32_t rule : cfg.RuleList)
        for (auto& [id, count] : DrawReward(player, rule)) extras[id] += CountWithinDayMax(player, *cel, id, count);
  return Give(player, extras, Source::ChestAward);
}

static bool PlayedWithAFriend(const PlayerResult& result) {
  auto& seats = result.match.order.seats;
  auto mine = std::ranges::find(seats, result.player.Id, &MatchOrder::OrderedSeat::playerId);
  return !result.line.hasLeft && mine != seats.end() && mine->teamId != 0 &&
         std::ranges::count(seats, mine->teamId, &MatchOrder::OrderedSeat::teamId) > 1;
}

// Here these events are for teams only.
void MultiplyMatchRewards(PlayerResult& result, Reward& items) {
  if (!PlayedWithAFriend(result)) return;
  auto multiply = [&](PlayerItemType item, int32_t by) {  // gives what that adds
    auto* amount = items.Find(static_cast<int32_t>(item));
    int32_t more = amount ? *amount * (by - 1) : 0;
    if (amount) *amount += more;
    return more;
  };
  for (auto& cel : Running(Kind::MultipleExp)) multiply(PlayerItemType::Exp, cel->Config<MultipleExpConfig>().Multiple);
  for (auto& cel : Running(Kind::MultipleKey)) {
    auto& cfg = cel->Config<MultipleKeyConfig>();
    if (int32_t more = multiply(PlayerItemType::Key, cfg.Multiple)) result.msg.KeyReason[cfg.KeyReason] += more;
  }
}

// ---- claims

static void RequireClaimable(const EventProgress& progress, int32_t index) {
  Require(progress.statuses.HasIndex(index), ErrCode::PLAYER_REWARD_NOT_EXIST);
  Require(progress.statuses[index] != RewardStatus::Claimed, ErrCode::PLAYER_TASK_HAS_RECEIVED);
  Require(progress.CanClaim(index), ErrCode::PLAYER_TASK_STILL_WORKING);
}

static void MarkClaimed(List<int32_t>& statuses, int32_t index) {
  if (!statuses.HasIndex(index)) statuses.resize(index + 1);
  statuses[index] = RewardStatus::Claimed;
}

// ---- what goes on by itself

class EventService : public Service {
 public:
  struct Saved {
    int32_t tickets = 42'000, ticketMultiple = 1;  // of the carnival, from all players
    SavedMap<int32_t, int64_t> shareDays;          // by player: when he last shared the picture of a day
    int32_t carnival = 0;                          // whose tickets these are
    DESCRIBE(Saved, tickets, ticketMultiple, shareDays, carnival)
  } saved;

  void Started() override { server->Get<GameService>().OnPlayerResult.Add(this, &EventService::AfterMatch); }

  // Who has played for a while has something for each game.
  void PlayerCreated(Player& player) override {
    constexpr int32_t kStock = 34000;
    if (!player.Name.empty() && !LocalServer::IsSamplePlayer(player.Id)) GiveFixedReward(player, kStock, Source::Init);
  }

  // The daily gifts begin anew once all are claimed, and none waits for a day that only a wrong clock has told.
  static void OpenSignIns(Player& player) {
    constexpr int32_t kDaily = 601;
    for (auto& cel : Running(Kind::SignIn)) {
      auto state = EventState<PlayerSignInRewardInfo>(player, *cel);
      int32_t yesterday = TimeManager::CalcDaysUtc(cel->StartTime, DateTime::Now());  // days are kept from 1
      bool isDone = cel->ID == kDaily && state->Last <= yesterday &&
                    state->Count >= cel->Config<SignInRewardConfig>().RewardIds.Count();
      if (!isDone && state->Last <= yesterday + 1) continue;
      state->Last = std::min(state->Last, yesterday);
      if (isDone) state->Count = 0;
      CelebrationUtils::SetCelebrationPlayerData(player, cel->ID, state);
    }
    // Sets a claim that lies in the future to yesterday. Returns whether there was one, so that the state must be
    // stored.
    auto correctFutureClaim = [](const CelebrationInfo& cel, const Ref<PlayerSignInOldRewardInfo>& state) {
      int32_t yesterday = TimeManager::CalcDaysUtc(cel.StartTime, DateTime::Now());
      if (!state || state->Last <= yesterday + 1) return false;
      state->Last = yesterday;
      return true;
    };
    for (auto& cel : Running(Kind::SignInOld)) {
      auto& key = cel->Config<SignInOldRewardConfig>().Key;
      auto state = player.GetTmpInfo<PlayerSignInOldRewardInfo>(key);
      if (correctFutureClaim(*cel, state)) player.SetTmpInfo(key, state);
    }
    for (auto& cel : Running(Kind::ReturnSignIn)) {
      auto& key = cel->Config<SignInOldRewardConfig>().Key;
      auto state = player.GetNewTmpInfo<PlayerSignInOldRewardInfo>(key);
      if (correctFutureClaim(*cel, state)) player.SetNewTmpInfo(key, state);
    }
    for (auto& cel : Running(Kind::EverydayReward)) {
      auto state = EventState<PlayerEverydayRewardInfo>(player, *cel);
      if (state->LastTimeLocal <= LocalNow().AddDays(1).TotalMilliseconds()) continue;  // he may have changed his zone
      state->LastTimeLocal = 0;
      CelebrationUtils::SetCelebrationPlayerData(player, cel->ID, state);
    }
  }

  static void FindFriendsAway(Player& player) {
    constexpr int32_t kFriendsAway = 7, kFriendsBack = 2;
    if (player.Name.empty() || !player.GetNewTmpInfo(Celebration_ReturnCallback::kListKey).empty()) return;
    Set<int32_t> away = Empty;
    auto recall = New<PlayerReturnCallbackInfo>();
    for (int32_t i = 0; i < kFriendsAway; ++i) away.Add(LocalServer::kFirstSampleId + 2 * i);
    for (int32_t i = 0; i < kFriendsBack; ++i) recall->ReturnList.Add(LocalServer::kFirstSampleId + 4 + 4 * i);
    player.SetNewTmpInfo(Celebration_ReturnCallback::kListKey, away);
    player.SetNewTmpInfo(Celebration_ReturnCallback::kStateKey, recall);
  }

  // Each return has its own gifts and tasks.
  static void BeginReturn(Player& player) {
    player.IsLastLongReturning = true;
    player.LastLongReturnTime = DateTime::Now().ticks;
    for (auto& cel : Running(Kind::ReturnSignIn)) player.RemoveNewTmpInfo(cel->Config<SignInOldRewardConfig>().Key);
    for (auto& task : TaskManager::TasksOf(player, TaskType::Return)) player.RemoveTask(task);
  }

  void PlayerConnecting(Player& player) override {
    constexpr int64_t kLongAbsence = 14 * 86'400'000LL;
    if (int64_t away = LocalServer::Now() - player.LastConnectTime; player.LastConnectTime > 0 && away > kLongAbsence) {
      BeginReturn(player);
      myAbsences[player.Id] = away;
    }
    player.OnCollectionActive.Add(this, &EventService::ItemCame);
    FindFriendsAway(player);
    OpenSignIns(player);
    HandOutTasks(player);
  }

  void PlayerConnected(Player& player, bool) override {
    PushRecallList(player);
    ForgetOldShares(player);
    if (!myAbsences.contains(player.Id)) return;
    constexpr int32_t kWelcomeChest = 5001;
    auto msg = New<PlayerLastLongReturnMsg>();
    msg->TimeSpanTicks = TimeManager::TimeToTick(myAbsences.at(player.Id));
    msg->RewardDataList = Give(player, {{kWelcomeChest, 1}}, Source::LastLongReturn);
    myAbsences.erase(player.Id);
    server->PushTo(player.Id, MsgType::PLAYER_LAST_LONG_RETURN, msg);
  }

  void Step() override {
    for (int32_t id : std::exchange(myCollectors, {})) {  // after the reply that has brought the items
      auto& player = server->GetPlayer(id);
      CountTasks(player);
      server->Get<TaskService>().SendTasks(player);
    }
    if (auto running = CelebrationManager::FindActiveCelebrations(DateTime::Now()); running != myRunning) {
      myRunning = running;
      for (auto& [id, player] : server->Players())
        if (server->IsOnline(id) && HandOutTasks(server->GetPlayer(id)))
          server->Get<TaskService>().SendTasks(server->GetPlayer(id));
    }
    int64_t today = TimeManager::ToServerLocalDateTime(DateTime::Now()).TotalDays();
    if (std::exchange(myDay, today) == today) return;
    for (auto& entry : server->Players()) {  // for the others it begins when they come
      if (!server->IsOnline(entry.first)) continue;
      auto& player = server->GetPlayer(entry.first);
      ForgetOldShares(player);
      OpenSignIns(player);
      for (auto kind : {Kind::SignIn, Kind::SignInOld, Kind::ReturnSignIn, Kind::EverydayReward, Kind::Share})
        for (auto& cel : Running(kind)) PushEventState(*server, player, *cel);  // which sets their red points
    }
  }

  int32_t& Tickets() {
    if (auto cel = CelebrationManager::FindActiveCelebration(DateTime::Now(), Kind::Carnival))
      if (int32_t before = std::exchange(saved.carnival, cel->ID); before != 0 && before != cel->ID)
        saved.tickets = Saved().tickets;
    return saved.tickets;
  }

  // The tasks that no match counts: coming, and owning the items that they name.
  static void CountTasks(Player& player) {
    for (auto& task : player.Tasks) {
      auto info = task->Info();
      if (!info || task->TaskState != TaskState::Working) continue;
      if (info->ContentType == "Login") task->CompletedTimes = 1;
      if (info->ContentType == "HeroCount")
        task->CompletedTimes = player.FindCollectionsByType(CollectionType::Character).Count();
      if (info->ContentType != "CollectItem") continue;
      task->CompletedTimes = static_cast<int32_t>(
          std::ranges::count_if(ItemsOf(*info), [&](int32_t id) { return player.ExistCollection(id); }));
    }
  }

  void CountShare(Player& player, ShareType type) {
    if (type == ShareType::Hero) server->Get<TaskService>().Advance(player, "Share");
    if (type == ShareType::LongImage) Invite(player);
    if (type == ShareType::Celebration) {
      saved.shareDays[player.Id] = LocalNow().TotalDays();
      MarkShared(player, true);
    }
  }

 private:
  static List<int32_t> ItemsOf(const TaskInfo& info) {
    return JsonUtils::FromJson<Map<Text, List<int32_t>>>(info.EventParams).Get("Items");
  }

  static bool Wants(const TaskInfo& info, const CollectionInfo& item) {
    return info.ContentType == "HeroCount" ? item.CollectionType == CollectionType::Character
                                           : info.ContentType == "CollectItem" && ItemsOf(info).contains(item.Id);
  }

  void ItemCame(Player& player, int32_t, const CollectionInfo& item, int32_t) {
    for (auto& task : player.Tasks)
      if (task->Info() && task->TaskState == TaskState::Working && Wants(*task->Info(), item))
        myCollectors.Add(player.Id);
  }

  // Each invitation brings one more friend back.
  void Invite(Player& player) {
    auto recall = player.GetNewTmpInfo<PlayerReturnCallbackInfo>(Celebration_ReturnCallback::kStateKey);
    if (!recall) return;
    for (int32_t id : player.GetNewTmpInfo<Set<int32_t>>(Celebration_ReturnCallback::kListKey))
      if (recall->ReturnList.Add(id)) break;
    player.SetNewTmpInfo(Celebration_ReturnCallback::kStateKey, recall);
    PushRecallList(player);
  }

  // The days of a repeating event come again, so a share is forgotten once its day is over.
  void ForgetOldShares(Player& player) {
    if (saved.shareDays.Get(player.Id, LocalNow().TotalDays()) == LocalNow().TotalDays()) return;
    saved.shareDays.erase(player.Id);
    MarkShared(player, false);
  }

  void MarkShared(Player& player, bool today) {
    for (auto& cel : Running(Kind::EverydayReward)) {
      auto state = EventState<PlayerEverydayRewardInfo>(player, *cel);
      state->SharedTimes.clear();
      state->SharedTimes.resize(Celebration_EverydayReward::DayIndex(LocalNow(), *cel));
      state->SharedTimes.push_back(today);
      SaveEventState(*server, player, *cel, state);
    }
  }

  // Whether his list has changed. The tasks of an event go with its end.
  static bool HandOutTasks(Player& player) {
    List<int32_t> due, over;
    for (auto& [id, cel] : CelebrationManager::GetAll()) {
      bool isOn = CelebrationManager::IsActive(*cel, DateTime::Now()) &&
                  (cel->Type != Kind::ReturnTask || player.IsInReturnActivity());
      auto& tasks = isOn ? due : over;
      if (auto cfg = cel->FindConfig<TaskRewardConfig>())
        tasks.insert(tasks.end(), cfg->TaskIds.begin(), cfg->TaskIds.end());
      if (auto duel = cel->FindConfig<YearMonsterConfig>())
        for (int32_t card : duel->Me.CardPool) tasks.push_back(YearMonsterManager::GetCardCfg(card)->TaskClassId);
    }
    bool hasChanged = false;
    for (auto& task : List(player.Tasks)) {
      if (over.contains(task->TaskClassId) && !due.contains(task->TaskClassId)) {
        player.RemoveTask(task);
        player.TaskExtraInfo.erase(task->TaskClassId);
        hasChanged = true;
      }
    }
    for (int32_t id : due) {
      if (id > 0 && std::ranges::none_of(player.Tasks, [&](auto& task) { return task->TaskClassId == id; })) {
        player.AddTask(TaskManager::NewTaskData(id), false);
        hasChanged = true;
      }
    }
    CountTasks(player);
    return hasChanged;
  }

  void PushRecallList(Player& player) {
    auto msg = New<PlayerReturnCallbackListMsg>();
    msg->PlayerList = player.GetNewTmpInfo<Set<int32_t>>(Celebration_ReturnCallback::kListKey);
    msg->PlayerReturnCallbackInfo =
        player.GetNewTmpInfo<PlayerReturnCallbackInfo>(Celebration_ReturnCallback::kStateKey);
    for (int32_t id : msg->PlayerList)
      msg->PlayerInfoDict[id] = server->Get<AccountService>().Brief(server->GetPlayer(id));
    if (!msg->PlayerList.empty()) server->PushTo(player.Id, MsgType::PLAYER_RETURN_CALLBACK_LIST, msg);
  }

  void AfterMatch(PlayerResult& result) {
    if (!result.match.IsCounted() || result.line.hasLeft) return;
    CountHero(result.player, ItemState::HeroOf(result.line.player->CharacterClassId));
    if (PlayedWithAFriend(result)) CountTeamMatch(result);
  }

  void CountHero(Player& player, int32_t heroId) {
    for (auto& task : player.Tasks) {
      Text counted = player.GetTaskExtraInfo(task->TaskClassId), hero = ToText(heroId) + ",";
      if (!task->Info() || task->Info()->ContentType != "DifferentHeroes" || counted.find(hero) != counted.npos)
        continue;
      player.SetTaskExtraInfo(task->TaskClassId, counted + hero);
      auto msg = New<PlayerTaskExtraInfoMsg>();
      msg->TaskExtraInfo = player.TaskExtraInfo;
      server->PushTo(player.Id, MsgType::PLAYER_TASKEXTRAINFO, msg);
      return server->Get<TaskService>().Advance(player, "DifferentHeroes");
    }
  }

  void CountTeamMatch(PlayerResult& result) {
    auto& player = result.player;
    for (auto& cel : Running(Kind::KaiHei)) {
      auto state = EventState<PlayerKaiHeiInfo>(player, *cel);
      ++state->GameCount;
      SaveEventState(*server, player, *cel, state);
    }
    for (auto& cel : Running(Kind::ValentinesDay)) {
      constexpr int32_t kRose = 34004;
      auto state = EventState<PlayerValentinesDayInfo>(player, *cel);
      if (state->GotCount++ >= cel->Config<ValentinesDayConfig>().MaxRewardCount) continue;
      result.msg.RewardList.push_back(Give(player, {{kRose, 1}}, Source::GameEnd)[0]);
      SaveEventState(*server, player, *cel, state);
    }
  }

  Map<int32_t, int64_t> myAbsences;  // of who is yet to be welcomed back
  Set<int32_t> myCollectors;         // who have got something that a task of theirs wants
  int64_t myDay = 0;
  Celebrations myRunning;
};
SERVICE(EventService)

// ---- day by day

template <class State>
static Ref<State> SignedIn(const CelebrationInfo& cel, const EventProgress& days) {
  Require(days.CanClaim(), ErrCode::PLAYER_TASK_HAS_RECEIVED);
  auto state = New<State>();
  state->Last = TimeManager::CalcDaysUtc(cel.StartTime, DateTime::Now()) + 1;
  state->Count = days.statuses.IndexOf(RewardStatus::Claimable) + 1;
  return state;
}

static auto SignIn(LocalServer& server, Player& player, const IntArrayRequest& req) {
  auto& cel = RequireRunningEvent(req.ValArray[0], Kind::SignIn);
  auto state =
      SignedIn<PlayerSignInRewardInfo>(cel, Celebration_SignInReward::CalcProgresses(DateTime::Now(), cel, player));
  SaveEventState(server, player, cel, state);
  return RewardsReply(
      GiveFixedReward(player, cel.Config<SignInRewardConfig>().RewardIds[state->Count - 1], Source::Cele_SignIn));
}
ANSWER(PLAYER_SIGNIN, SignIn)

static auto SignInOld(LocalServer& server, Player& player, const PlayerSignInOldRequest& req) {
  using Rules = Celebration_SignInOldReward;
  auto& cel = RequireRunningEvent(req.CelId, req.New ? Kind::ReturnSignIn : Kind::SignInOld);
  auto& cfg = cel.Config<SignInOldRewardConfig>();
  Require(!req.New || player.IsInReturnActivity(), ErrCode::CELEBRATION_OUT_OF_TIME);
  auto rep = New<PlayerSignInOldResponse>();
  auto days = (req.New ? Rules::CalcProgresses_New : Rules::CalcProgresses)(DateTime::Now(), cel, player);
  rep->SignInKey = cfg.Key;
  rep->SignInInfo = SignedIn<PlayerSignInOldRewardInfo>(cel, days);
  rep->CollectionList = GiveFixedReward(player, cfg.RewardIds[rep->SignInInfo->Count - 1], Source::Cele_SignIn);
  if (req.New) {
    player.SetNewTmpInfo(cfg.Key, rep->SignInInfo);
    return rep;
  }
  player.SetTmpInfo(cfg.Key, rep->SignInInfo);
  auto msg = New<PlayerTmpInfoMsg>();
  msg->Type = cel.Type;
  msg->TmpInfo = player.TmpInfo;
  server.PushTo(player.Id, MsgType::PLAYER_TMPINFO, msg);
  return rep;
}
ANSWER(PLAYER_SIGNIN_OLD, SignInOld)

static auto ClaimToday(LocalServer& server, Player& player, const IntArrayRequest& req) {
  auto& cel = RequireRunningEvent(req.ValArray[0], Kind::EverydayReward);
  auto state = EventState<PlayerEverydayRewardInfo>(player, cel);
  Require(Celebration_EverydayReward::CanGetReward(LocalNow(), cel, state), ErrCode::PLAYER_TASK_HAS_RECEIVED);
  state->LastTimeLocal = LocalNow().TotalMilliseconds();
  SaveEventState(server, player, cel, state);
  int32_t reward = cel.Config<EverydayRewardConfig>().RewardIds[Celebration_EverydayReward::DayIndex(LocalNow(), cel)];
  return RewardsReply(GiveFixedReward(player, reward, Source::Cele_EverydayReward));
}
ANSWER(PLAYER_GET_EVERYDAY_REWARD, ClaimToday)

// ---- with friends

static auto Share(LocalServer& server, Player& player, const IntArrayRequest& req) {
  auto& cel = RequireRunningEvent(req.ValArray[1], Kind::Share);
  auto& tasks = cel.Config<ShareRewardConfig>().Rewards;
  auto state = EventState<PlayerShareRewardInfo>(player, cel);
  int32_t today = TimeManager::CalcDaysUtc(cel.StartTime, DateTime::Now()), value = req.ValArray[2];
  Text timesKey = CelebrationUtils::ToCelKey(cel.ID) + "Times";
  auto times = player.GetNewTmpInfo<Map<int32_t, int32_t>>(timesKey);  // by task
  if (state->DayIndex != today) {
    (state = New<PlayerShareRewardInfo>())->DayIndex = today;
    times = Empty;
  }
  RewardRows given = Empty;
  if (req.ValArray[0] == OperPlayerGetShareRewardCele::Report) {
    for (int32_t i = 0; i < tasks.Count(); ++i)
      if (tasks[i].type == static_cast<ShareType>(value) && ++times[i] == std::max(tasks[i].count, 1))
        state->Finishes.push_back(i);
    player.SetNewTmpInfo(timesKey, times);
  } else {
    RequireClaimable(Celebration_ShareReward::CalcProgresses(DateTime::Now(), cel, player), value);
    state->Gots.push_back(value);
    given = GiveFixedReward(player, tasks[value].rewardId, Source::Cele_Share);
  }
  SaveEventState(server, player, cel, state);
  return RewardsReply(given);
}
ANSWER(PLAYER_GET_SHARE_REWARD_CELE, Share)

// Each share is told once, whatever events are on.
static void CountShare(EventService& events, Player& player, const PlayerDCOperateShareRequest& req) {
  events.CountShare(player, req.ShareType);
}
ANSWER(PLAYER_DC_OPERATE_SHARE, CountShare)

static auto ClaimRecall(Player& player, const IntRequest& req) {
  auto& cel = RequireRunningEvent(Kind::ReturnCallback);
  RequireClaimable(Celebration_ReturnCallback::CalcProgresses(cel, player), req.Val);
  auto rep = New<PlayerReturnCallbackResponse>();
  rep->Info = player.GetNewTmpInfo<PlayerReturnCallbackInfo>(Celebration_ReturnCallback::kStateKey);
  MarkClaimed(rep->Info->StatusList, req.Val);
  player.SetNewTmpInfo(Celebration_ReturnCallback::kStateKey, rep->Info);
  rep->CollectionList =
      GiveFixedReward(player, cel.Config<ReturnCallbackConfig>().RewardIds[req.Val], Source::LastLongReturnCallback);
  return rep;
}
ANSWER(PLAYER_RETURN_CALLBACK_REWARD, ClaimRecall)

static auto ClaimTeamStep(LocalServer& server, Player& player, const IntArrayRequest& req) {
  auto& cel = RequireRunningEvent(req.ValArray[0], Kind::KaiHei);
  int32_t step = req.ValArray[1];
  RequireClaimable(Celebration_KaiHei::CalcProgresses(cel, player), step);
  auto state = EventState<PlayerKaiHeiInfo>(player, cel);
  state->RewardsGot.push_back(step);
  SaveEventState(server, player, cel, state);
  return RewardsReply(GiveFixedReward(player, cel.Config<KaiHeiConfig>().Rewards[step].RewardId, Source::Cele_KaiHei));
}
ANSWER(PLAYER_KAIHEI_OP, ClaimTeamStep)

ANSWER(PLAYER_CLICK_CELEBRATION_LINK, DoNothing)
ANSWER(PLAYER_CLICK_MORVESH, DoNothing)

// ---- paying, buying and exchanging

// Any one of `count` that isn't taken yet.
static int32_t DrawAnother(int32_t count, const List<int32_t>& taken) {
  List<int32_t> left;
  for (int32_t i = 0; i < count; ++i)
    if (!taken.contains(i)) left.push_back(i);
  return left[RandomUtils::Below(left.Count())];
}

static Ref<ResponseData> TopUpOperation(LocalServer& server, Player& player, const List<int32_t>& values) {
  using Rules = Celebration_ChargeReward;
  auto& cel = RequireRunningEvent(values[0], Kind::ChargeReward);
  auto& cfg = cel.Config<ChargeRewardConfig>();
  auto state = EventState<PlayerChargeRewardInfo>(player, cel);
  auto rep = New<ChargeRewardResponse>();
  if (values[1] == OperPlayerChargeReward::NewRound) {
    Require(Rules::CanAddRound(state, cfg));
    ++state->Round;
  } else if (int32_t step = values[2]; values[3] == OperPlayerChargeReward::Normal) {
    RequireClaimable(Rules::CalcProgresses(state, cfg), step);
    state->RewardsGot.push_back(step);
    rep->CollectionList = GiveFixedReward(player, cfg.Rewards[step].RewardId, Source::Cele_ChargeReward);
  } else {
    Require(cfg.Rewards.HasIndex(step) && Rules::CanGetReward2(state, cfg, step), ErrCode::PLAYER_REWARD_NOT_EXIST);
    rep->DrawIndex = DrawAnother(cfg.Rewards[step].RewardIds.Count(), state->RewardsGot2[step]);
    state->RewardsGot2[step].push_back(rep->DrawIndex);
    rep->CollectionList =
        GiveFixedReward(player, cfg.Rewards[step].RewardIds[rep->DrawIndex], Source::Cele_ChargeReward);
  }
  SaveEventState(server, player, cel, state);
  return rep;
}

static auto BuyFund(Player& player, const IntRequest& req) {
  auto& cel = RequireRunningEvent(req.Val, Kind::GrowthFund);
  auto& cfg = cel.Config<GrowthFundConfig>();
  Require(!Celebration_GrowthFund::IsBought(cel, player), ErrCode::PLAYER_GROWTH_FUND_HAS_EXIST);
  Require(player.PlayerItemGet(cfg.Currency) >= cfg.Amount, ErrCode::MONEY_NOT_ENOUPH);
  TakeCurrency(player, cfg.Currency, cfg.Amount, Source::BuyGrowthFund);
  auto rep = New<PlayerGrowthFundResponse>();
  player.SetNewTmpInfo(cfg.Key, rep->Info = New<PlayerGrowthFundInfo>());
  return rep;
}
ANSWER(PLAYER_BUY_GROWTH_FUND, BuyFund)

static auto ClaimFund(Player& player, const IntArrayRequest& req) {
  auto& cel = RequireRunningEvent(req.ValArray[0], Kind::GrowthFund);
  auto& cfg = cel.Config<GrowthFundConfig>();
  int32_t step = req.ValArray[1];
  RequireClaimable(Celebration_GrowthFund::CalcProgresses(cel, player), step);
  auto rep = New<PlayerGrowthFundResponse>();
  rep->Info = player.GetNewTmpInfo<PlayerGrowthFundInfo>(cfg.Key);
  MarkClaimed(rep->Info->StatusList, step);
  player.SetNewTmpInfo(cfg.Key, rep->Info);
  rep->CollectionList = GiveFixedReward(player, cfg.RewardIds[step], Source::GetGrowthFundReward);
  return rep;
}
ANSWER(PLAYER_GET_GROWTH_FUND_REWARD, ClaimFund)

static auto BuyAtSale(Player& player, const IntArrayRequest& req) {
  auto& products = RequireRunningEvent(req.ValArray[0], Kind::Sell).Config<SellConfig>().SellProductList;
  Require(std::ranges::count(products, req.ValArray[1], &SellProductInfo::CollectionId) > 0,
          ErrCode::PLAYER_PARAM_ID_ERROR);
  auto& item = *CollectionManager::GetCollectionInfo(req.ValArray[1]);
  auto rep = New<PlayerBuyCelebrationResponse>();
  rep->ItemType = item.PreferBuyItemType();
  rep->Cost = item.GetPrice(rep->ItemType);
  TakeCurrency(player, rep->ItemType, rep->Cost, Source::BuyCelebration);
  rep->CollectionList = Give(player, {{item.Id, 1}}, Source::BuyCelebration);
  return rep;
}
ANSWER(PLAYER_BUY_CELEBRATION, BuyAtSale)

// Takes an item that stacks, and tells it by its entry.
static void Spend(Player& player, int32_t id, int32_t count, Source source, Map<int32_t, int32_t>& costs) {
  auto entries = player.FindCollectionsById(id);
  TakeItems(player, id, count, source);
  costs[entries[0]] = count;
}

static auto Exchange(Player& player, const IntRequest& req) {
  auto& cel = RequireRunningEvent(req.Val, Kind::Exchange);
  auto& cfg = cel.Config<ItemExchangeInfo>();
  Require(Celebration_Exchange::HasTimesLeft(cel, player), ErrCode::CELEBRATION_EXCHANGE_COMPLETE);
  Require(Celebration_Exchange::IsUnlocked(cel, player), ErrCode::CELEBRATION_EXCHANGE_PRE_CONDITION);
  Require(Celebration_Exchange::HasItems(cel, player), ErrCode::CELEBRATION_EXCHANGE_NOT_ENOUGH);
  auto rep = New<PlayerExchangeResponse>();
  for (auto& [id, count] : cfg.SourceItems)
    if (!cfg.DontRemoveItem) Spend(player, id, count, Source::CelebrationExchangeCost, rep->CostDict);
  rep->Reward = Give(player, {{cfg.TargetId, cfg.TargetAmount}}, Source::CelebrationExchange)[0];
  rep->CelebrationId = cel.ID;
  rep->ExchangeCount = player.GetExchangeCount(cel.ID) + 1;
  player.SetExchangeCount(cel.ID, rep->ExchangeCount);
  return rep;
}
ANSWER(PLAYER_EXCHANGE_ITEM, Exchange)

// ---- luck

// Here the cards' rules are fixed rewards, each under one card. The last card also brings the final one.
static Ref<ResponseData> TurnCard(LocalServer& server, Player& player, const IntArrayRequest& req) {
  auto& cel = RequireRunningEvent(req.ValArray[1], Kind::FanPai);
  auto& cfg = cel.Config<FanPaiConfig>();
  auto state = EventState<PlayerFanPaiInfo>(player, cel);
  if (req.ValArray[0] == OperPlayerFanPai::Shuffle) {
    int32_t price = state->Dict.size() < cfg.RuleIds.size() ? cfg.RefreshMoney : 0;
    TakeCurrency(player, PlayerItemType::Money, price, Source::Cele_FanPai);
    SaveEventState(server, player, cel, New<PlayerFanPaiInfo>());
    return WithValue<IntResponse>(price);
  }
  int32_t cardIndex = req.ValArray[2];
  Require(cfg.RuleIds.HasIndex(cardIndex) && !state->Dict.contains(cardIndex), ErrCode::PLAYER_TASK_HAS_RECEIVED);
  TakeItems(player, cfg.CostId, cfg.CostCount, Source::Cele_FanPai);
  List<int32_t> taken;
  for (auto& [other, card] : state->Dict) taken.push_back(card->RuleIndex);
  auto& card = *(state->Dict[cardIndex] = New<PlayerFanPaiResult>());
  card.RuleIndex = DrawAnother(cfg.RuleIds.Count(), taken);
  auto rep = New<PlayerRewardResponse2>();
  rep->CollectionList1 = GiveFixedReward(player, cfg.RuleIds[card.RuleIndex], Source::Cele_FanPai);
  for (auto& row : rep->CollectionList1) {
    card.Items.push_back(row->Id);
    card.Items.push_back(row->Amount);
  }
  if (state->Dict.size() == cfg.RuleIds.size())
    rep->CollectionList2 = GiveFixedReward(player, cfg.FinalRewardId, Source::Cele_FanPai);
  SaveEventState(server, player, cel, state);
  return rep;
}
ANSWER(PLAYER_CELE_FANPAI, TurnCard)

static auto RollDice(LocalServer& server, Player& player, const IntArrayRequest& req) {
  auto& cel = RequireRunningEvent(req.ValArray[0], Kind::RollDice);
  auto& cfg = cel.Config<RollDiceConfig>();
  auto rep = New<PlayerRollDiceResponse>();
  Spend(player, cfg.DiceId, 1, Source::Cele_RollDice, rep->CostDict);
  auto state = EventState<PlayerRollDiceInfo>(player, cel);
  rep->RollResult = RandomUtils::Range(1, 7);
  state->Index = (state->Index + rep->RollResult) % cfg.Rewards.Count();
  rep->CollectionList = GiveFixedReward(player, cfg.Rewards[state->Index], Source::Cele_RollDice);
  SaveEventState(server, player, cel, state);
  return rep;
}
ANSWER(PLAYER_ROLL_DICE, RollDice)

static Ref<ResponseData> LuckyDraw(LocalServer& server, Player& player, int32_t celId) {
  auto& cel = RequireRunningEvent(celId, Kind::Spysies);
  auto& cfg = cel.Config<SpysiesConfig>();
  TakeItems(player, cfg.CoinId, 1, Source::Cele_Spysies);
  auto state = EventState<PlayerSpysiesInfo>(player, cel);
  state->GotRewardCounts.resize(cfg.Rewards.size());
  WeightRandomSelector cells;
  for (int32_t i = 0; i < cfg.Rewards.Count(); ++i)
    cells.Add(Celebration_Spysies::IsExhausted(cfg, state, i) ? 0 : cfg.Rewards[i].Rate);
  auto rep = New<SpysiesRewardResponse>();
  ++state->GotRewardCounts[rep->DrawIndex = state->CurrentIndex = cells.SelectIndexByWeight()];
  rep->CollectionList = GiveFixedReward(player, cfg.Rewards[rep->DrawIndex].RewardId, Source::Cele_Spysies);
  SaveEventState(server, player, cel, state);
  return rep;
}

static auto Operate(LocalServer& server, Player& player, const IntArrayRequest& req) {
  auto& values = req.ValArray;  // a draw names nothing but its event
  return values.size() == 1 ? LuckyDraw(server, player, values[0]) : TopUpOperation(server, player, values);
}
ANSWER(PLAYER_CELEBRATION_OP, Operate)

// ---- festivals

static int32_t CountTickets(EventService& events) { return events.Tickets(); }
ANSWER(PLAYER_GET_CARNIVAL_TICKET, CountTickets)

static int32_t AddTicket(EventService& events, Player& player) {
  constexpr int32_t kCrowd = 2000;  // who follow each player's example
  Require(DateTime::Now() <= RequireRunningEvent(Kind::Carnival).Config<CarnivalConfig>().TicketEndTime,
          ErrCode::CELEBRATION_OUT_OF_TIME);
  Require(player.ExistCollection(CarnivalConfig::kTicketId), ErrCode::CARNIVAL_TICKET_NOT_ENOUGH);
  TakeItems(player, CarnivalConfig::kTicketId, 1, Source::CarnivalTicketCost);
  return events.Tickets() = std::min(events.Tickets() + kCrowd * events.saved.ticketMultiple, 1'000'000'000);
}
ANSWER(PLAYER_ADD_CARNIVAL_TICKET, AddTicket)

static auto ClaimCarnival(EventService& events, Player& player, const IntRequest& req) {
  auto& cel = RequireRunningEvent(Kind::Carnival);
  RequireClaimable(Celebration_Carnival::CalcProgresses(cel, player, events.Tickets()), req.Val);
  auto claimed = CelebrationUtils::GetCelebrationPlayerData<List<int32_t>>(player, cel.ID);
  claimed.push_back(req.Val);
  CelebrationUtils::SetCelebrationPlayerData(player, cel.ID, claimed);
  auto& reward = cel.Config<CarnivalConfig>().Rewards[req.Val];
  auto msg = New<PlayerRewardMsg>();
  msg->SourceOperate = Source::Official;
  msg->CollectionList = Give(player, {{reward.CollectionId, reward.Amount}}, msg->SourceOperate);
  events.server->PushTo(player.Id, MsgType::PLAYER_REWARD, msg);
  return WithValue<IntArrayResponse>(claimed);
}
ANSWER(PLAYER_GET_CARNIVAL_REWARD, ClaimCarnival)

static int32_t GetMultiple(EventService& events, Player& player) {
  Require(player.IsGM);
  return events.saved.ticketMultiple;
}
ANSWER(PLAYER_GET_CARNIVAL_TICKET_MULTIPLE, GetMultiple)

static int32_t SetMultiple(EventService& events, Player& player, const IntRequest& req) {
  Require(player.IsGM && req.Val >= 1 && req.Val <= 1000);
  return events.saved.ticketMultiple = req.Val;
}
ANSWER(PLAYER_SET_CARNIVAL_TICKET_MULTIPLE, SetMultiple)

static auto Christmas(LocalServer& server, Player& player, const IntArrayRequest& req) {
  bool final = req.ValArray[0] == OperPlayerChristmas::Final;
  auto& cel = RequireRunningEvent(final ? Kind::ChristmasEnd : Kind::Christmas);
  auto state = EventState<PlayerChristmasData>(player, cel);
  int32_t reward = 0;
  if (final) {
    Require(!std::exchange(state->FinalRewardGot, true), ErrCode::PLAYER_CHRISTMAS_REWARD_GOT);
    auto& cfg = cel.Config<ChristmasEndConfig>();
    int32_t points = Celebration_Christmas::CalcPlayerFenWei(player, cfg.Item2FenWei);
    for (auto& band : cfg.Rewards)
      if (band.FenWeiMin <= points && points <= band.FenWeiMax) reward = band.RewardId;
  } else {
    int32_t level = req.ValArray[2];
    Require(!state->RewardGot.contains(level), ErrCode::PLAYER_CHRISTMAS_REWARD_GOT);
    if (Celebration_Christmas::CalcProgresses(cel, player).CanClaim(level))
      reward = cel.Config<ChristmasConfig>().FenWeiRewards[level].RewardId;
    state->RewardGot.push_back(level);
  }
  Require(reward != 0, ErrCode::PLAYER_CHRISTMAS_FENWEI_NOT_ENOUGH);
  SaveEventState(server, player, cel, state);
  return RewardsReply(GiveFixedReward(player, reward, final ? Source::Cele_ChristmasFinal : Source::Cele_Christmas));
}
ANSWER(PLAYER_CHRISTMAS_OP, Christmas)
