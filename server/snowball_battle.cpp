// The snowball battle, a seasonal event: one battle for all players, in which the sample players throw, too. Each
// player belongs to a faction. Its balls fill the areas next to what it holds; a full area becomes the faction's after
// a while.

#include "events/snow_ball.h"
#include "protocol/err_code.h"
#include "protocol/source_operate.h"
#include "server/events.h"
#include "server/mail.h"

using Source = DCSourceOperate;
using Scores = Map<int32_t, int32_t>;  // by player

// The battle of another event than the present one. Its members are those of SnowBallService::Saved.
struct PausedBattle {
  SBAreas areas;
  Map<int32_t, Ref<SBPlayer>> players;
  Map<Text, Scores> thrown;
  Map<int32_t, int64_t> paidDays;
  DESCRIBE(PausedBattle, areas, players, thrown, paidDays)
};

class SnowBallService : public Service {
  using Rules = Celebration_SnowBall;
  // Three balls fill an area, and it is held after a moment, so that one player alone gets somewhere.
  static constexpr int32_t kBallScore = 100;  // The rules that players read (snow_ball_rule.txt) tell it, too.
  static constexpr int32_t kFullScore = 300;
  static constexpr int32_t kHoldMs = 8000;  // from when an area is full until it is held
  static constexpr int32_t kRivalsEveryMs = 15'000;

 public:
  struct Saved {
    SBAreas areas;
    SavedMap<int32_t, Ref<SBPlayer>> players;
    SavedMap<Text, Scores> thrown;  // by the area's name: what each player has thrown there
    // By player: the last day for which he has got his rewards; -1 after the final one.
    SavedMap<int32_t, int64_t> paidDays;
    int32_t event = 0;                       // the id of the event whose battle this is
    SavedMap<int32_t, PausedBattle> others;  // the battles of other events of this type, by their ids
    DESCRIBE(Saved, areas, players, thrown, paidDays, event, others)
  } saved;

  // Returns the faction for which the player will throw. The request carries the event's id.
  int32_t Join(Player& player, const IntArrayRequest& req) {
    Open(RequireRunningEvent(req.ValArray[0], CelebrationType::SnowBall).ID);
    Require(!saved.players.contains(player.Id), ErrCode::SNOW_BALL_SELECT_FACTION_REPEAT);
    saved.paidDays[player.Id] = LocalServer::Today();  // The first reward comes tomorrow.
    return Enter(player.Id).Faction;
  }

  Ref<SnowBallInfoResponse> GetMap(Player& player, const IntArrayRequest& req) {
    Open(req.ValArray[0]);
    // The sample players throw only while somebody looks at the map.
    if (!IsOver() && LocalServer::HasPassedSince(myLastRivalThrow, kRivalsEveryMs)) {
      myLastRivalThrow = LocalServer::Now();
      RivalThrows();
    }
    SendDueRewards(player);  // The day or the battle may have ended since the player came.

    auto rep = New<SnowBallInfoResponse>();
    rep->SNOW_BALL_OCCUPY_SCORE = kFullScore;
    rep->SNOW_BALL_OCCUPY_TIME = kHoldMs;
    rep->IsEnd = IsOver();
    rep->EndTime = myEvent->EndTime.TotalMilliseconds();
    rep->WinFaction = Leader();  // while the battle goes on, the one that would win now
    if (saved.players.contains(player.Id))
      rep->Player = saved.players.at(player.Id);
    else
      rep->Player->Faction = kNobody;  // He hasn't joined.
    rep->MyRank = RankOf(player.Id);
    for (auto& area : saved.areas) {
      auto& sent = *rep->Areas.emplace_back(New<SBAreaShort>());
      sent.Faction = static_cast<int8_t>(area->Faction);
      sent.Score = area->Score;
      sent.OccTime = area->OccTime;
    }
    return rep;
  }

  Ref<SnowBallAreaInfoResponse> GetArea(Player& player, const IntArrayRequest& req) {
    bool withRanking = req.ValArray[3] != 0;  // The values before it name the event and the area.
    return Describe(AreaOf(req), player.Id, withRanking);
  }

  Ref<SnowBallAreaInfoResponse> Throw(Player& player, const IntArrayRequest& req) {
    auto area = AreaOf(req);
    auto& cfg = RequireRunningEvent(myEvent->ID, CelebrationType::SnowBall).Config<SnowBallConfig>();
    auto thrower = saved.players.Get(player.Id);
    Require(bool(thrower), ErrCode::SNOW_BALL_PLAYER_NULL);
    RequireNoError(Rules::CanThrow(*area, *myHomes[thrower->Faction], LocalServer::Now()));
    int32_t count = req.ValArray[3];  // the number of balls; the values before it name the event and the area
    TakeItems(player, cfg.SnowBallId, count, Source::Cele_SnowBall);

    Reward won = Empty;
    for (int32_t ball = 0; ball < count; ++ball) {
      Hit(*area, *thrower);
      for (auto& [id, amount] : DrawReward(player, cfg.OneBallRewardRuleId)) won[id] += amount;
    }
    auto rep = Describe(area, player.Id, /*withRanking=*/true);
    rep->CollectionList = Give(player, won, Source::Cele_SnowBall);
    return rep;
  }

  // What has fallen due while the player was away comes now.
  void PlayerConnected(Player& player, bool /*isReconnect*/) override {
    for (auto& [id, cel] : CelebrationManager::GetAll()) {
      if (cel->Type == CelebrationType::SnowBall) {
        Open(id);
        SendDueRewards(player);
      }
    }
  }

 private:
  // A player gets by mail what the areas of his faction yield each day, and after the end the final rewards. For the
  // days that he was away he is paid when he comes back, but not for more than a week.
  void SendDueRewards(Player& player) {
    constexpr int64_t kAllPaid = -1;
    auto* paidDay = saved.paidDays.Find(player.Id);
    if (!paidDay || *paidDay == kAllPaid) return;  // He hasn't joined, or has had the final rewards.
    int64_t today = LocalServer::Today();
    if (*paidDay == today && !IsOver()) return;

    constexpr int64_t kMostDays = 7;
    int64_t lastDay = TimeManager::ToServerLocalDateTime(myEvent->EndTime).TotalDays();  // of the battle
    // At least 1 while the battle goes on, as the clock may have been set back.
    int64_t unpaidDays = IsOver() ? std::clamp<int64_t>(lastDay - *paidDay, 0, kMostDays)
                                  : std::clamp<int64_t>(today - *paidDay, 1, kMostDays);
    *paidDay = IsOver() ? kAllPaid : today;
    auto& thrower = *saved.players.at(player.Id);
    thrower.TodayScore = 0;

    Reward output = Rules::DailyOutput(Held(thrower.Faction));
    for (auto& [id, amount] : output) amount *= static_cast<int32_t>(unpaidDays);
    if (unpaidDays > 0) MailReward(player, "mail_snowball_daily", output);
    if (IsOver()) MailReward(player, "mail_snowball_final", FinalRewards(thrower));
  }

  void MailReward(const Player& player, const Text& content, const Reward& reward) {
    if (!reward.empty())
      server->Get<MailService>().Send(player.Id, MailSender::System, "mail_snowball", content, reward);
  }

  // For the player's rank among all, and for being in the faction that has won. Who has thrown nothing gets what the
  // last rank gets.
  Reward FinalRewards(const SBPlayer& thrower) const {
    auto& cfg = myEvent->Config<SnowBallConfig>();
    Reward due = Empty;
    constexpr int32_t kRewardId = 2;  // its index in a row of the final rewards
    int32_t rank = RankOf(thrower.PlayerId);
    bool hasThrown = rank >= 0;
    if (hasThrown)
      AddFixedReward(due, cfg.GetFinalRewardId(rank));
    else if (!cfg.FinalRewards.empty())
      AddFixedReward(due, cfg.FinalRewards.back()[kRewardId]);
    if (thrower.Faction == Leader()) AddFixedReward(due, cfg.WinFactionRewardId);
    return due;
  }

  // Makes the battle of this event the present one. All other methods are about that. Refuses the request when there is
  // no such event.
  void Open(int32_t celId) {
    auto cel = CelebrationManager::GetInfo(celId);
    Require(cel && cel->Type == CelebrationType::SnowBall, ErrCode::CELEBRATION_NOT_EXIST);
    Const::SNOW_BALL_OCCUPY_TIME = kHoldMs;  // The rules of events/snow_ball.h read it there.
    if (cel == myEvent) return;
    myEvent = cel;
    int32_t lastEvent = std::exchange(saved.event, celId);
    if (lastEvent != 0 && lastEvent != celId) {
      saved.others[lastEvent] = PauseBattle();
      ResumeBattle(saved.others.Get(celId));
      saved.others.erase(celId);
    }

    LoadMap();
    if (saved.players.empty()) BeginBattle();
  }

  // The map comes from the event's table, and the state of its areas from what is saved.
  void LoadMap() {
    Rules::InitAreas(myMap, myHomes, myEvent->Config<SnowBallConfig>());
    auto savedAreas = std::exchange(saved.areas, Rules::AllAreas(myMap));
    for (auto& savedArea : savedAreas) {
      auto area = Rules::GetArea(myMap, savedArea->x, savedArea->y);
      if (!area) continue;
      area->Faction = savedArea->Faction;
      area->Score = savedArea->Score;
      area->OccTime = savedArea->OccTime;
    }
  }

  // The sample players join, and each has thrown a ball beside the home of his faction already.
  void BeginBattle() {
    for (int32_t i = 0; i < LocalServer::kSampleCount; ++i) Enter(LocalServer::kFirstSampleId + i);
    for (auto& entry : saved.players) {
      auto& player = *saved.players.at(entry.first);
      auto& first = *myHomes[player.Faction]->ValidNeighbors[0];
      Hit(first, player);
      bool isFull = first.OccTime > 0;
      if (isFull) first.OccTime = LocalServer::Now() - kHoldMs;  // so that it is held at once
    }
  }

  // Moves the present battle out of `saved`, where that of another event follows.
  PausedBattle PauseBattle() {
    PausedBattle battle;
    battle.areas = std::exchange(saved.areas, {});
    MoveEntries(saved.players, battle.players);
    MoveEntries(saved.thrown, battle.thrown);
    MoveEntries(saved.paidDays, battle.paidDays);
    return battle;
  }
  // Makes a paused battle the present one. For an event that has had none it is empty.
  void ResumeBattle(PausedBattle battle) {
    saved.areas = battle.areas;
    MoveEntries(battle.players, saved.players);
    MoveEntries(battle.thrown, saved.thrown);
    MoveEntries(battle.paidDays, saved.paidDays);
  }
  static void MoveEntries(auto& from, auto& to) {
    for (auto& entry : from) to[entry.first] = from.at(entry.first);
    from.clear();
  }

  // The factions are filled in turn.
  SBPlayer& Enter(int32_t playerId) {
    auto player = New<SBPlayer>();
    saved.players[playerId] = player;
    player->PlayerId = playerId;
    player->Faction = saved.players.Count() % myHomes.Count();
    return *player;
  }

  // A ball first wears down what another faction has built up.
  void Hit(SBArea& area, SBPlayer& thrower) {
    if (area.Score == 0) area.Faction = thrower.Faction;
    area.Score = std::min(area.Score + (area.Faction == thrower.Faction ? kBallScore : -kBallScore), kFullScore);
    if (area.Score == 0) area.Faction = kNobody;
    // OccTime is since when the area has been full; 0 while it isn't.
    if (area.Score < kFullScore)
      area.OccTime = 0;
    else if (area.OccTime == 0)
      area.OccTime = LocalServer::Now();
    thrower.Score += kBallScore;
    thrower.TodayScore += kBallScore;
    saved.thrown[SnowBallConfig::GetName(area.x, area.y)][thrower.PlayerId] += kBallScore;
  }

  // A sample player throws a ball where his faction can still gain something.
  void RivalThrows() {
    auto& rival = *saved.players.at(LocalServer::kFirstSampleId + RandomUtils::Range(0, LocalServer::kSampleCount));
    SBAreas targets;
    for (auto& area : saved.areas) {
      int32_t errCode = Rules::CanThrow(*area, *myHomes[rival.Faction], LocalServer::Now());
      bool isOwnAndFull = area->Faction == rival.Faction && area->Score >= kFullScore;
      if (errCode == 0 && !isOwnAndFull) targets.push_back(area);
    }
    if (!targets.empty()) Hit(*targets[RandomUtils::Below(targets.Count())], rival);
  }

  // The request begins with the event's id, and the area's x and y.
  Ref<SBArea> AreaOf(const IntArrayRequest& req) {
    Open(req.ValArray[0]);
    auto area = Rules::GetArea(myMap, req.ValArray[1], req.ValArray[2]);
    Require(bool(area), ErrCode::SNOW_BALL_INVALID_X_Y);
    return area;
  }

  // With the ranking come the players who have thrown into this area, the best first, and the place of who asks.
  Ref<SnowBallAreaInfoResponse> Describe(const Ref<SBArea>& area, int32_t playerId, bool withRanking) const {
    auto rep = New<SnowBallAreaInfoResponse>();
    rep->Area = area;
    rep->HasTopData = withRanking;
    if (!withRanking) return rep;
    auto scores = saved.thrown.Get(SnowBallConfig::GetName(area->x, area->y));
    rep->TopPlayerIds = Ranked(scores);
    for (int32_t id : rep->TopPlayerIds) rep->TopScores.push_back(scores.at(id));
    rep->MyRank = rep->TopPlayerIds.IndexOf(playerId);
    rep->MyScore = scores.Get(playerId);
    return rep;
  }

  // The ids of the players who have a score, the best first.
  static List<int32_t> Ranked(const Scores& scores) {
    List<int32_t> ids = Empty;
    for (auto& [id, score] : scores)
      if (score > 0) ids.push_back(id);
    std::ranges::stable_sort(ids, std::greater(), [&](int32_t id) { return scores.at(id); });
    return ids;
  }
  // From 0; -1 for a player who has thrown nothing.
  int32_t RankOf(int32_t playerId) const {
    Scores scores;
    for (auto& [id, player] : saved.players) scores[id] = player->Score;
    return Ranked(scores).IndexOf(playerId);
  }
  bool IsOver() const { return DateTime::Now() >= myEvent->EndTime; }
  // The areas that the faction holds now, or held when the battle ended.
  SBAreas Held(int32_t faction) const {
    return Rules::AreasOccupiedBy(myMap, faction, std::min(LocalServer::Now(), myEvent->EndTime.TotalMilliseconds()));
  }
  int32_t Leader() const {
    return std::ranges::max(myHomes, {}, [&](auto& home) { return Held(home->Faction).size(); })->Faction;
  }

  Ref<CelebrationInfo> myEvent;  // whose battle is the present one
  SBGrid myMap;
  SBAreas myHomes;  // by faction: the area where it begins
  int64_t myLastRivalThrow = 0;
};
SERVICE(SnowBallService)
ANSWER(PLAYER_SNOW_BALL_SELECT_FACTION, &SnowBallService::Join)
ANSWER(PLAYER_SNOW_BALL_GET_INFO, &SnowBallService::GetMap)
ANSWER(PLAYER_SNOW_BALL_GET_AREA_INFO, &SnowBallService::GetArea)
ANSWER(PLAYER_SNOW_BALL_THROW_BALL, &SnowBallService::Throw)
