// The part of Match for what it counts: kills, scores, and the results that players are sent at the end.

#include "model/formula.h"
#include "protocol/msg_type.h"
#include "protocol/source_operate.h"
#include "server/game/fighter.h"
#include "server/game/mode.h"
#include "server/game/replay.h"
#include "server/object_store.h"
#include "server/rewards.h"

namespace sim {

constexpr float kTimeToSeeResult = 600;  // seconds after which a finished match is deleted

// ---- counts

void Match::SetScore(int32_t faction, int32_t score) {
  game->FactionScoreRecorder->UpdateFactionScore(faction, score);
  Announce<FactionScoreUpdateMsg>(MsgType::GAME_FACTION_SCORE_UPDATE, [&](auto& msg) {
    msg.Faction = faction;
    msg.Score = score;
  });
}

void Match::AnnouncePlayerData(const Seat& seat) {
  Announce<GameDataUpdateMsg>(MsgType::GAME_DATA_UPDATE, [&](auto& msg) { msg.CharacterGameDataList = {seat.data}; });
}

void Match::CountKill(Fighter& dead, const std::vector<Attacker>& attackers) {
  if (dead.seat) {
    auto& data = *dead.seat->data;
    ++data.DieCount;
    data.OnceKillCount = 0;
    data.LastKillerId = attackers.empty() ? 0 : attackers.back().fighter->PlayerId();
    AnnouncePlayerData(*dead.seat);
    Announce<GameDulIntMsg>(MsgType::GAME_KILL, [&](auto& msg) {
      msg.Val1 = data.PlayerId;
      msg.Val2 = data.LastKillerId;
    });
  }
  if (attackers.empty()) return;

  auto& killer = attackers.back();  // whoever has hurt the dead last
  CreditAttacker(killer, dead, /*isKiller=*/true);
  for (auto& helper : attackers) {
    constexpr float kLeastShare = 0.01f;  // His client tells him the share in whole percent.
    // The killer's player may also have attacked with a hero that fell before. That is no help.
    bool isOther = helper.fighter->seat != killer.fighter->seat;
    if (isOther && helper.share >= kLeastShare) CreditAttacker(helper, dead, /*isKiller=*/false);
  }
}

// Gives an attacker his counts, experience and money for a kill, or for having helped with it.
void Match::CreditAttacker(const Attacker& attacker, Fighter& dead, bool isKiller) {
  auto& fighter = *attacker.fighter;
  if (!fighter.seat) return;
  auto& data = *fighter.seat->data;
  if (!fighter.IsFoeOf(dead)) {
    if (!isKiller || !dead.seat || dead.seat == fighter.seat) return;
    ++data.KillFriendCount;  // He has felled a mate.
    AnnouncePlayerData(*fighter.seat);
    return;
  }

  // Where players fight each other, only players count as knock-outs, and not monsters.
  bool counts = dead.seat || !HasRivals(info);
  if (counts) ++(isKiller ? data.KillCount : data.HelpCount);
  if (dead.seat) {
    constexpr int32_t kLevelOfBigFighter = 4;
    SendTo(fighter.seat, MsgType::GAME_KILL_CONTRIBUTE, Filled<KillContributeMsg>([&](auto& msg) {
             msg.PlayerId = dead.PlayerId();
             msg.IsKiller = isKiller;
             msg.Hp = attacker.share;  // the part of all damage that has felled him
             msg.Revenge = isKiller && data.LastKillerId == dead.PlayerId();
             msg.KillBig = dead.self.Level >= kLevelOfBigFighter;
             // Kills in this life, with the present one, which is counted below. A helper's client ignores it.
             msg.KillCount = data.OnceKillCount + 1;
           }));
    if (isKiller) CountPlayerKill(fighter, dead);
  }
  AnnouncePlayerData(*fighter.seat);

  constexpr int32_t kExp = 120;
  constexpr int32_t kExpPerLevel = 30;
  int32_t exp = kExp + kExpPerLevel * dead.self.Level;
  if (!isKiller) exp /= 2;
  if (!dead.seat) exp /= 3;  // a monster
  fighter.Gain([&](auto& gain) {
    gain.Exp = exp;
    gain.Money = isKiller ? mode->KillMoney(dead) : 0;
    gain.UseGlobalEffect = false;  // The global effect is for whoever picks something up.
  });
}

// Counts a player's kill of another player: in one life, in quick succession, and whether it is the match's first one.
void Match::CountPlayerKill(Fighter& killer, const Fighter& dead) {
  constexpr float kMostSecondsBetweenKills = 8;
  auto& seat = *killer.seat;
  auto& data = *seat.data;
  bool continuesCombo = SecondsSince(seat.lastKillTime) < kMostSecondsBetweenKills;
  seat.comboKills = continuesCombo ? seat.comboKills + 1 : 1;
  seat.lastKillTime = Now();
  bool isFirstOfMatch = std::ranges::none_of(seats, [](auto& other) { return other.data->LastKillId > 0; });
  data.LastKillId = dead.PlayerId();
  ++data.OnceKillCount;
  if (data.LastKillerId == dead.PlayerId()) data.LastKillerId = 0;  // A death can be revenged only once.

  Announce<KillDataMsg>(MsgType::GAME_KILL_DATA, [&](auto& msg) {
    msg.KillerId = seat.Id();
    msg.DeadId = dead.PlayerId();
    msg.NoDieKillCount = data.OnceKillCount;
    // Clients take a 1 for the first kill of the match. So any other single one is told as 0.
    msg.ComboKillCount = seat.comboKills > 1 || isFirstOfMatch ? seat.comboKills : 0;
  });
  // A robot is pleased with itself, but not in the midst of a fight, where its bubble would cover somebody.
  constexpr float kFightsWithin = 8;  // metres
  if (!seat.isRealPlayer && data.OnceKillCount > 1 && !killer.NearestFoe(kFightsWithin)) killer.Say("^_^");
}

// ---- results

// What counts as a kill, as a help and as a death in a player's mark.
static int32_t KillsOf(const Match& match, const Seat& seat) {
  return seat.data->KillCount + match.mode->Deeds(seat) + match.mode->BalancedDeeds(seat);
}
static int32_t HelpsOf(const Match& match, const Seat& seat) {
  int32_t passesForGoals = seat.data->Assistant;
  return seat.data->HelpCount + passesForGoals + match.mode->BalancedDeeds(seat);
}
static int32_t DeathsOf(const Match& match, const Seat& seat) {
  return seat.data->DieCount + match.mode->BalancedDeeds(seat);
}

// A player's mark compares what he has done with the average and with the best player. Players who have got their
// result keep the mark that stands there.
static void UpdateGameScores(Match& match) {
  int32_t killSum = 0;
  float bestContribution = 1;
  int32_t livingPlayers = 0;
  for (auto& seat : match.seats) {
    killSum += KillsOf(match, seat);
    // Helping with a kill counts less than the kill itself.
    bestContribution = std::max(bestContribution, Formula::CalcKdaKill(KillsOf(match, seat), HelpsOf(match, seat)));
    if (seat.fighter && seat.fighter->Alive()) ++livingPlayers;
  }
  auto seatCount = static_cast<int32_t>(match.seats.size());
  auto mostKills = static_cast<int32_t>(std::ceil(bestContribution));
  if (match.phase != Match::Phase::Over) {
    // For an early result we assume that all who live will still fall, and that the best player kills a third of all.
    killSum += livingPlayers;
    mostKills = std::max(mostKills, seatCount / 3);
  }
  int32_t averageKills = killSum / seatCount;
  for (auto& seat : match.seats) {
    if (seat.hasFinished) continue;
    auto& data = *seat.data;
    data.GameScore = Formula::CALC_KDA(KillsOf(match, seat), HelpsOf(match, seat), DeathsOf(match, seat),
                                       data.KillFriendCount, averageKills, mostKills);
  }
}

MatchResult Match::MakeResult(int32_t winFaction) {
  MatchResult result{.gameId = game->Id,
                     .order = order,
                     .info = &info,
                     .winFaction = winFaction,
                     .isTicketUnpaid = isTicketUnpaid,
                     .factionScores = game->FactionScoreRecorder->FactionScoreDict,
                     .startTime = game->StartTime(),
                     .endTime = game->ToAbsoluteTime(Now()),
                     .fingerprint = game->Fingerprint};

  UpdateGameScores(*this);
  for (auto& seat : seats) {
    bool wins = seat.Faction() == winFaction;
    // The winners are first, even with fewer points. Whoever has as many or more stands one rank lower for it.
    int32_t rank = wins ? 1 : mode->RankOf(seat.Faction());
    bool comesAfterWinners = !wins && winFaction != kDraw && rank <= mode->RankOf(winFaction);
    if (comesAfterWinners) ++rank;
    result.lines.push_back({.player = seat.player,
                            .data = seat.data,
                            .win = wins,
                            .hasLeft = seat.hasLeft && !seat.hasFinished,  // Who has his result may go.
                            .hasLink = bool(seat.link),
                            .rank = rank,
                            .longestIdleTime = seat.longestIdleTime,
                            .totalTimeWithoutLink = seat.totalTimeWithoutLink});
  }

  if (phase == Phase::Over) {
    // The best player has won and has the best mark. Where several have the same, the damage to the boss decides, then
    // the mode's own points, and then all damage. A robot has played for whoever has left, so he comes last.
    auto merit = [this](auto& line) {
      auto& seat = *std::ranges::find(seats, line.player, &Seat::player);
      return std::tuple(line.win, !line.hasLeft, line.data->GameScore, seat.damageToBoss, line.data->Score,
                        seat.damageDealt);
    };
    std::ranges::max_element(result.lines, {}, merit)->mvp = true;
  }
  return result;
}

// The ids of the best players, of whom there is one in a finished match and none before.
static List<int32_t> MvpIds(const MatchResult& result) {
  List<int32_t> ids = Empty;  // Without `= Empty` a list without ids would be sent as null.
  for (auto& line : result.lines)
    if (line.mvp) ids.push_back(line.player->PlayerId);
  return ids;
}

// Notes that these players get their results together. Clients tell by it who is out, and whether others still fight.
void Match::AssignResultBatch(const std::vector<Seat*>& group) {
  ++myLastResultBatch;
  for (auto* seat : group)
    if (seat->resultBatch == 0) seat->resultBatch = myLastResultBatch;  // The others have got theirs before.
}

void Match::SendEarlyResults(const std::vector<Seat*>& group, int32_t rank) {
  auto result = MakeResult(kDraw);  // Nobody has won yet.
  AssignResultBatch(group);
  for (auto* seat : group) {
    if (rank > 0) std::ranges::find(result.lines, seat->player, &MatchResult::Line::player)->rank = rank;
    SendResult(*seat, result);
  }
}

// Gives a player his rewards, and sends him his own result with them. Does nothing for a robot, for who has left, and
// for who has got his result before.
void Match::SendResult(Seat& seat, const MatchResult& result) {
  if (!seat.isRealPlayer || seat.hasLeft || seat.hasFinished) return;
  seat.hasFinished = true;
  auto& line = *std::ranges::find(result.lines, seat.player, &MatchResult::Line::player);
  auto msg = New<PlayerGameCompleteMsg>();
  msg->WinFaction = result.winFaction;
  msg->Win = line.win;
  msg->Mvp = MvpIds(result);
  msg->Rank = line.rank - 1;  // Clients count from 0.
  msg->GameScore = static_cast<int16_t>(seat.data->GameScore);
  for (auto& other : seats) {
    msg->CharacterGameDataList.push_back(other.data);
    // Players who still fight have none.
    if (other.resultBatch > 0) msg->PlayerEndBatchDict[other.Id()] = other.resultBatch;
  }
  msg->OtherData = mode->OtherData(result);
  msg->Fingerprint = result.fingerprint;

  PlayerResult share{service.server->GetPlayerToChange(seat.Id()), result, line, *msg};
  // The services add his rewards to `msg`. He gets his result even if one of them fails.
  Guard([&] { service.OnPlayerResult(share); });
  if (seat.link) return service.SendPlayerResult(seat.Id(), info.Name, msg);

  // Without a game link his client has no match any more, and ignores a result. It only needs to book what he has won.
  // If his player link is gone as well, he gets a new record with the next one, in which that is booked already.
  PushRewards(*service.server, seat.Id(), msg->RewardList, DCSourceOperate::GameEnd);
  if (info.InGameRecord) service.OnResultUnseen(seat.Id(), info.Name, *msg);  // Nobody waits for the end of training.
}

// ---- the end

void Match::Finish(int32_t winFaction) {
  if (phase == Phase::Over) return;
  peace = true;

  // Clients hear nothing more after this, so nobody may be seen aiming, and all must stand where the server has them.
  for (auto& seat : seats) EndMarks(seat);
  for (auto* fighter : fighters) {
    fighter->StopAtOnce();
    // Whoever rides, is held or flies through the air stays where the clients show him with that.
    if (fighter->Alive() && fighter->CanBeMoved()) fighter->AnnouncePose();
  }
  phase = Phase::Over;
  myEndTime = Now();

  if (!game->Started) {
    // There is no result to send. Clients that still wait learn of the end when they connect again.
    for (auto* group : {&seats, &mySpectators}) {
      for (auto& seat : *group)
        if (seat.link) seat.link->Close();
    }
    return;
  }

  auto result = MakeResult(winFaction);
  auto outcome = New<GameCompleteMsg>();
  outcome->WinFaction = winFaction;
  outcome->Mvp = MvpIds(result);
  myReplay->Note(MsgType::GAME_GAME_COMPLETE, Now() - game->RelativeStartTime, *outcome);
  StoreReplay(result);

  // By this alone a client would show the end without the player's rewards. So while his own result, which is made
  // below, can't reach him, the service holds this back as well.
  for (auto* group : {&seats, &mySpectators})
    for (auto& seat : *group) service.SendMatchOutcome(*this, seat, outcome);
  std::vector<Seat*> all;
  for (auto& seat : seats) all.push_back(&seat);
  AssignResultBatch(all);
  for (auto& seat : seats) SendResult(seat, result);
  Guard([&] { service.OnMatchFinished(result); });
}

void Match::StoreReplay(MatchResult& result) {
  auto file = myReplay->File(result.endTime - result.startTime);
  file.shrink_to_fit();  // The storage keeps it in memory.
  // The storage gives a file to everybody who knows its name. So only those who may see the match must learn it.
  result.replayName = fmt::format("replay_{}.bin", DrawSecret());
  result.replaySize = static_cast<int64_t>(file.size());
  service.server->Storage().Put(result.replayName, std::move(file));
  myReplay = nullptr;
}

// Whoever is still connected may be looking at the result.
bool Match::CanBeDeleted() const {
  if (phase != Phase::Over) return false;
  if (SecondsSince(myEndTime) > kTimeToSeeResult) return true;
  auto isConnected = [](auto& seat) { return bool(seat.link); };
  return std::ranges::none_of(seats, isConnected) && std::ranges::none_of(mySpectators, isConnected);
}

}  // namespace sim
