// Boss challenges: what is kept of them, and the roll for the prize of one that was won.

#include "battle/modes/boss_manager.h"
#include "battle/modes/roll_rewards.h"
#include "core/random_utils.h"
#include "server/game/game_service.h"
#include "server/rewards.h"

namespace {

int64_t TimeAfter(float seconds) { return LocalServer::Now() + static_cast<int64_t>(seconds * 1000); }

class BossService : public Service {
 public:
  struct Roll {
    Ref<RollRewardData> data;
    Map<int32_t, Ref<RollRewardResult>> results;  // of who has joined
    Map<int32_t, int64_t> due;                    // who is still to throw, and by when
    Set<int32_t> contenders;
    int64_t waitsUntil = 0;  // for those who still look at the match's result
    int32_t winner = 0;
    RewardRows rewards;
    int64_t end = 0;  // when it is forgotten
    DESCRIBE(Roll, data, results, due, contenders, waitsUntil, winner, rewards, end)
  };
  struct Saved {
    Map<int32_t, Roll> Rolls = Empty;  // by the id of their match
    DESCRIBE(Saved, Rolls)
  } saved;

  void Started() override { server->Get<GameService>().OnPlayerResult.Add(this, &BossService::Settle); }

  // The sample players join with the first person.
  void Join(Player& player, const PlayerRollRewardRequest& req) {
    auto& roll = RollOf(player, req);
    for (int32_t id : roll.data->PlayerList)
      if (roll.winner == 0 && (id == player.Id || LocalServer::IsSamplePlayer(id)) && !roll.results.contains(id))
        Invite(roll, id, Config().FirstWaitTime);
    Tell(roll);
    if (!roll.results.contains(player.Id)) server->PushTo(player.Id, kPush, StateOf(roll));  // he is too late
  }

  void Throw(Player& player, const PlayerRollRewardRequest& req) {
    auto& roll = RollOf(player, req);
    Require(roll.due.contains(player.Id), ErrCode::ROLL_REWARD_PLAYER_ROLLED);
    ThrowFor(roll, player.Id);
  }

  // Who lets his time go by has the dice thrown for him.
  void Step() override {
    for (auto& [id, roll] : saved.Rolls) {
      for (auto [playerId, time] : Map(roll.due))
        if (LocalServer::Now() >= time) ThrowFor(roll, playerId);
      if (!roll.contenders.empty() && roll.due.empty() && !IsAwaited(roll)) Decide(roll);
    }
    for (auto& [id, roll] : Map(saved.Rolls))
      if (LocalServer::Now() >= roll.end) saved.Rolls.erase(id);
  }

 private:
  static constexpr int32_t kPush = MsgType::PLAYER_GET_ROLL_REWARD_RESULT;
  static const RollRewardConfig& Config() { return *RollRewardConfigManager::GetConfig(RollRewardType::BossChallenge); }

  void Settle(PlayerResult& result) {
    auto& [player, match, line, msg] = result;
    auto outcome = msg.OtherData.As<GameBossChallengeCompleteData>();
    if (!outcome) return;
    auto record = New<BossChallengeData>();
    record->GameClassId = match.order.gameClassId;
    record->BossId = outcome->BossId;
    record->StartTime = match.startTime;
    record->EndTime = match.endTime;
    record->ChallengerWin = outcome->Win;
    for (auto& member : match.lines) record->TeamMembers.push_back(member.player->PlayerId);
    player.AddOrUpdateBossChallengeData(record);
    auto added = New<PlayerBossChallengeDataAddMsg>();
    added->DataList = {record};
    server->PushTo(player.Id, MsgType::PLAYER_BOSS_CHALLENGE_DATA_ADD, added);
    if (player.ActiveBoss(record->BossId))
      server->PushTo(player.Id, MsgType::PLAYER_ACTIVE_BOSS, WithValue<IntMsg>(record->BossId));
    if (outcome->Win && match.order.costId > 0) outcome->RollData = Open(match, *BossManager::GetInfo(record->BossId));
  }

  // The prize is the ticket of the next row in the table: the next level's, or after the last level the next boss's
  // first. After the last row it is a chest.
  Ref<RollRewardData> Open(const MatchResult& match, const BossInfo& boss) {
    constexpr int32_t kChest = 5001;
    constexpr float kKeptSeconds = 1800;
    auto& roll = saved.Rolls[match.gameId];
    if (roll.data) return roll.data;
    roll.end = TimeAfter(kKeptSeconds);
    roll.waitsUntil = TimeAfter(Config().NoPersonWaitTime);
    auto next = BossManager::GetInfo(boss.Id + 1);
    roll.data = New<RollRewardData>();
    roll.data->Id = match.gameId;
    roll.data->RewardDict[next ? next->TicketId : kChest] = 1;
    for (auto& line : match.lines)
      if (!line.hasLeft && server->FindPlayer(line.player->PlayerId)) roll.data->PlayerList.Add(line.player->PlayerId);
    return roll.data;
  }

  Roll& RollOf(const Player& player, const PlayerRollRewardRequest& req) {
    auto* roll = saved.Rolls.Find(req.Id);
    Require(roll, ErrCode::ROLL_REWARD_NOT_EXIST);
    Require(roll->data->PlayerList.contains(player.Id), ErrCode::ROLL_REWARD_PLAYER_NOT_EXIST);
    return *roll;
  }

  // Somebody may still come to the lobby and join.
  bool IsAwaited(const Roll& roll) {
    return LocalServer::Now() < roll.waitsUntil && std::ranges::any_of(
                                                       roll.data->PlayerList,
                                                       [&](int32_t id) {
                                                         return !roll.results.contains(id) && server->IsOnline(id) &&
                                                                server->Get<GameService>().ResumableClassId(id) == 0;
                                                       });
  }

  void Invite(Roll& roll, int32_t playerId, float seconds) {
    auto& result = roll.results[playerId];
    if (!result) result = New<RollRewardResult>();
    result->PlayerId = playerId;
    result->ShouldReroll = result->Roll > 0;
    result->RollStartTime = LocalServer::Now();
    result->RollEndTime = TimeAfter(seconds);
    roll.due[playerId] =
        TimeAfter(LocalServer::IsSamplePlayer(playerId) ? seconds * RandomUtils::Range(0.1f, 0.4f) : seconds);
    roll.contenders.Add(playerId);
  }

  void ThrowFor(Roll& roll, int32_t playerId) {
    auto& result = *roll.results.at(playerId);
    result.Roll = RandomUtils::Range(Config().RollMin, Config().RollMax + 1);
    result.ShouldReroll = false;
    roll.due.erase(playerId);
    Tell(roll);
  }

  // Those who share the highest number throw again.
  void Decide(Roll& roll) {
    Map<int32_t, List<int32_t>> byNumber;
    int32_t highest = 0;
    for (int32_t id : std::exchange(roll.contenders, {})) {
      byNumber[roll.results.at(id)->Roll].push_back(id);
      highest = std::max(highest, roll.results.at(id)->Roll);
    }
    if (auto& best = byNumber.at(highest); best.size() > 1) {
      for (int32_t id : best) Invite(roll, id, Config().RerollWaitTime);
    } else {
      roll.winner = best[0];
      roll.rewards = Give(server->GetPlayer(roll.winner), roll.data->RewardDict, DCSourceOperate::BossRoll);
    }
    Tell(roll);
  }

  static Ref<PlayerRollRewardResultMsg> StateOf(const Roll& roll) {
    auto msg = New<PlayerRollRewardResultMsg>();
    for (auto& [id, result] : roll.results) msg->Results.push_back(result);
    msg->WinPlayer = roll.winner;
    msg->RewardList = roll.rewards;
    return msg;
  }
  void Tell(const Roll& roll) {
    for (auto& [id, result] : roll.results) server->PushTo(id, kPush, StateOf(roll));
  }
};
SERVICE(BossService)
ANSWER(PLAYER_JOIN_ROLL_REWARD, &BossService::Join)
ANSWER(PLAYER_ROLL_REWARD, &BossService::Throw)

}  // namespace
