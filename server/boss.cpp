// Challenges of bosses: the records of them, and the roll for the prize of one that was won. Back in the lobby the
// clients of those who have won together join the roll. Each throws once, and the highest number gets the prize.

#include "battle/modes/boss_manager.h"
#include "battle/modes/roll_rewards.h"
#include "core/random_utils.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/source_operate.h"
#include "server/game/game_service.h"
#include "server/mail.h"
#include "server/rewards.h"

namespace {

int64_t TimeAfter(float seconds) { return LocalServer::Now() + static_cast<int64_t>(seconds * 1000); }

class BossService : public Service {
 public:
  struct Roll {
    Ref<RollRewardData> data;                     // the prize, and the players who may join
    Map<int32_t, Ref<RollRewardResult>> results;  // by player who has joined
    Map<int32_t, int64_t> due;                    // by player who is still to throw: when it is done for him
    Set<int32_t> contenders;                      // players whose numbers count in this round
    int64_t waitsUntil = 0;                       // Until then the roll waits for those who still look at the result.
    int32_t winner = 0;                           // 0 until it is decided
    RewardRows rewards;                           // as the winner's client books them
    int64_t end = 0;                              // when the roll is over, whoever has joined
    Set<int32_t> uninformed;                      // players who had no game link at the end, and so know of no roll
    DESCRIBE(Roll, data, results, due, contenders, waitsUntil, winner, rewards, end, uninformed)
  };
  struct Saved {
    Map<int32_t, Roll> Rolls = Empty;  // by the id of their match
    DESCRIBE(Saved, Rolls)
  } saved;

  void Started() override { server->Get<GameService>().OnPlayerResult.Add(this, &BossService::RecordChallenge); }

  // Sample players join with the first real one. A client also asks to join when its window for the roll is open again.
  // Once there is a winner, the answer goes to this client only: the winner's client books the prize whenever it comes
  // while no window shows the roll, and so would do it each time that somebody asks.
  void Join(Player& player, const PlayerRollRewardRequest& req) {
    auto& roll = RequireRollOf(player, req);
    if (roll.winner != 0) return server->PushTo(player.Id, kPush, StateOf(roll));
    Add(roll, player.Id);
    SendState(roll);
  }

  // A player throws for the prize. `due` holds those who still have to in this round.
  void Throw(Player& player, const PlayerRollRewardRequest& req) {
    auto& roll = RequireRollOf(player, req);
    Require(roll.due.contains(player.Id), ErrCode::ROLL_REWARD_PLAYER_ROLLED);
    ThrowFor(roll, player.Id);
  }

  void Step() override {
    for (auto& [id, roll] : saved.Rolls) {
      // A player who lets his time go by has the number drawn for him.
      for (auto [playerId, time] : Map(roll.due))  // a copy, as ThrowFor erases entries
        if (LocalServer::Now() >= time) ThrowFor(roll, playerId);
      // All have thrown. Decide empties `contenders`, or has all of them throw again.
      if (!roll.contenders.empty() && roll.due.empty() && !IsAwaited(roll)) Decide(roll);
    }
    for (auto& [id, roll] : Map(saved.Rolls)) {  // a copy, as entries are erased
      // Whoever has joined at the last moment still throws.
      if (LocalServer::Now() < roll.end || !roll.contenders.empty()) continue;
      if (roll.winner == 0) {
        // Nobody has joined in time, as when all have closed the game after the match. One of them still gets the
        // prize. The list is never empty, as a roll is only opened for a player who was there to the end.
        List<int32_t> players(roll.data->PlayerList.begin(), roll.data->PlayerList.end());
        SendPrizeByMail(roll, players[RandomUtils::Below(players.Count())]);
      }
      saved.Rolls.erase(id);
    }
  }

 private:
  static constexpr int32_t kPush = MsgType::PLAYER_GET_ROLL_REWARD_RESULT;
  static const RollRewardConfig& Config() { return *RollRewardConfigManager::GetConfig(RollRewardType::BossChallenge); }

  // Called for each player who has ended a match, before he is sent the result (`msg`). Its `OtherData` tells whether
  // the match was against a boss, and takes the roll for the prize to his client.
  void RecordChallenge(PlayerResult& result) {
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

    // Whoever has fought a boss finds him unlocked from then on.
    if (player.ActiveBoss(record->BossId))
      server->PushTo(player.Id, MsgType::PLAYER_ACTIVE_BOSS, WithValue<IntMsg>(record->BossId));

    // A match for which nobody has paid a ticket (costId) brings no prize.
    bool hasPrize = outcome->Win && match.order.costId > 0 && !match.isTicketUnpaid;
    if (!hasPrize) return;
    outcome->RollData = OpenRoll(match, *BossManager::GetInfo(record->BossId));
    if (line.hasLink) return;

    // His client hears neither of the result nor of the roll.
    auto& roll = saved.Rolls.at(match.gameId);
    roll.uninformed.Add(player.Id);
    Add(roll, player.Id);  // He lets his time go by, and has the number drawn for him.
  }

  // The player joins the roll, and the sample players with him: all of them are asked to throw.
  void Add(Roll& roll, int32_t playerId) {
    for (int32_t id : roll.data->PlayerList) {
      bool joinsNow = id == playerId || LocalServer::IsSamplePlayer(id);
      if (joinsNow && !roll.results.contains(id)) AskToThrow(roll, id, Config().FirstWaitTime);
    }
  }

  // The roll of a match, which all its players share. The prize is the ticket of the next row in the table: the next
  // level's, or after the last level the next boss's first. After the last row it is a chest.
  Ref<RollRewardData> OpenRoll(const MatchResult& match, const BossInfo& boss) {
    constexpr int32_t kChest = 5001;  // an item's id
    constexpr float kSecondsOpen = 1800;
    auto& roll = saved.Rolls[match.gameId];
    if (roll.data) return roll.data;
    roll.end = TimeAfter(kSecondsOpen);
    roll.waitsUntil = TimeAfter(Config().NoPersonWaitTime);
    auto next = BossManager::GetInfo(boss.Id + 1);
    roll.data = New<RollRewardData>();
    roll.data->Id = match.gameId;
    roll.data->RewardDict[next ? next->TicketId : kChest] = 1;
    for (auto& line : match.lines)
      if (!line.hasLeft && server->FindPlayer(line.player->PlayerId)) roll.data->PlayerList.Add(line.player->PlayerId);
    return roll.data;
  }

  Roll& RequireRollOf(const Player& player, const PlayerRollRewardRequest& req) {
    auto* roll = saved.Rolls.Find(req.Id);
    Require(roll, ErrCode::ROLL_REWARD_NOT_EXIST);
    Require(roll->data->PlayerList.contains(player.Id), ErrCode::ROLL_REWARD_PLAYER_NOT_EXIST);
    return *roll;
  }

  // Whether the roll still waits for somebody who may come to the lobby and join.
  bool IsAwaited(const Roll& roll) {
    auto mayCome = [&](int32_t id) {
      bool playsAgain = server->Get<GameService>().ResumableClassId(id) != 0;
      return !roll.results.contains(id) && server->IsOnline(id) && !playsAgain;
    };
    return LocalServer::Now() < roll.waitsUntil && std::ranges::any_of(roll.data->PlayerList, mayCome);
  }

  // The player has so many seconds to throw. Sample players take a part of them.
  void AskToThrow(Roll& roll, int32_t playerId, float seconds) {
    auto& result = roll.results[playerId];
    if (!result) result = New<RollRewardResult>();
    result->PlayerId = playerId;
    result->ShouldReroll = result->Roll > 0;  // He has thrown in an earlier round, which ended in a tie.
    result->RollStartTime = LocalServer::Now();
    result->RollEndTime = TimeAfter(seconds);
    bool isSample = LocalServer::IsSamplePlayer(playerId);
    roll.due[playerId] = TimeAfter(isSample ? seconds * RandomUtils::Range(0.1f, 0.4f) : seconds);
    roll.contenders.Add(playerId);
  }

  // Draws the player's number, whether he has thrown himself or has let his time go by.
  void ThrowFor(Roll& roll, int32_t playerId) {
    auto& result = *roll.results.at(playerId);
    // Range never returns its upper end, so RollMax can come, too.
    result.Roll = RandomUtils::Range(Config().RollMin, Config().RollMax + 1);
    result.ShouldReroll = false;
    roll.due.erase(playerId);
    SendState(roll);
  }

  // If several share the highest number, all throw again, also those with a lower one. Clients mark the highest of all
  // numbers that they know. If somebody kept his old number, it could be above the new ones.
  void Decide(Roll& roll) {
    auto contenders = std::exchange(roll.contenders, {});
    auto numberOf = [&](int32_t id) { return roll.results.at(id)->Roll; };
    int32_t best = std::ranges::max(contenders, {}, numberOf);
    bool isTie = std::ranges::count(contenders, numberOf(best), numberOf) > 1;
    if (isTie) {
      for (int32_t id : contenders) AskToThrow(roll, id, Config().RerollWaitTime);
    } else {
      roll.winner = best;
      // Who had no link when the match ended doesn't see the roll, and who has closed the game since doesn't either.
      // The prize then comes by mail.
      bool isGone = !LocalServer::IsSamplePlayer(best) && !server->HasLiveLink(best);
      if (isGone || roll.uninformed.contains(best))
        SendPrizeByMail(roll, best);
      else
        roll.rewards = Give(server->GetPlayerToChange(best), roll.data->RewardDict, DCSourceOperate::BossRoll);
    }
    SendState(roll);
  }

  // For a winner whose client shows no roll.
  void SendPrizeByMail(const Roll& roll, int32_t winner) {
    server->Get<MailService>().Send(winner, MailSender::System, "mail_boss_prize", "mail_boss_prize_text",
                                    roll.data->RewardDict);
  }

  static Ref<PlayerRollRewardResultMsg> StateOf(const Roll& roll) {
    auto msg = New<PlayerRollRewardResultMsg>();
    for (auto& [id, result] : roll.results) msg->Results.push_back(result);
    msg->WinPlayer = roll.winner;
    msg->RewardList = roll.rewards;  // the rewards, for the winner's client; empty before the decision
    return msg;
  }
  // To all who have joined by themselves.
  void SendState(const Roll& roll) {
    for (auto& [id, result] : roll.results)
      if (!roll.uninformed.contains(id)) server->PushTo(id, kPush, StateOf(roll));
  }
};
SERVICE(BossService)
ANSWER(PLAYER_JOIN_ROLL_REWARD, &BossService::Join)
ANSWER(PLAYER_ROLL_REWARD, &BossService::Throw)

}  // namespace
