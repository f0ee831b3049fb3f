// The credit score, which only ranked matches and cups change. Leaving one costs some of it, and so do the reports of
// several players. Whoever falls too low can't play for a while, and then begins anew. Each such match that is played
// to its end gives a little back.

#include <map>

#include "model/game_info.h"
#include "protocol/msg_type.h"
#include "protocol/player_text.h"
#include "protocol/source_operate.h"
#include "server/bans.h"
#include "server/game/game_service.h"
#include "server/mail.h"
#include "server/rewards.h"
#include "server/shop.h"
#include "server/teams.h"
#include "social/accusation_manager.h"

namespace {

constexpr int32_t kFullScore = 100;
constexpr int32_t kLowestScore = 60;       // Below it the player is banned from matches.
constexpr int64_t kBanTime = 10 * 60'000;  // in ms

class CreditService : public Service {
 public:
  void Started() override {
    auto& games = server->Get<GameService>();
    games.OnPlayerResult.Add(this, &CreditService::RewardForPlaying);
    games.OnMatchFinished.Add(this, &CreditService::JudgeReportsOf);
    games.OnMatchFinished.Add(this, &CreditService::FineLeavers);
    games.OnMatchFinished.Add(this, &CreditService::FineAbsent);
    AddMatchBanRule(*server, [](Player& player) { return Ban{player.CreditScoreUnbanTime, "ban_low_credit"}; });
  }

  // When a ban ends, the player may play again, with a score that is high enough for it.
  void Step() override {
    for (auto& [id, player] : server->Players()) {
      if (player->CreditScoreUnbanTime == 0 || LocalServer::Now() < player->CreditScoreUnbanTime) continue;
      server->GetPlayerToChange(id).CreditScoreUnbanTime = 0;
      server->GetPlayerToChange(id).RestoreCreditScore();
      server->PushTo(id, MsgType::PLAYER_RESTORE_CREDIT_SCORE);
    }
  }

  // A player complains about another one: about what he did in a match, or about his name or a picture of his.
  void Report(Player& reporter, const PlayerAccusationRequest& req) {
    bool isAboutMatch = myMatches.contains(req.GameId) || server->Get<GameService>().Find(req.GameId);
    if (!isAboutMatch) return Log(reporter, req, "");
    Complaint complaint{req.TargetPlayerId, req.GameId, req.Reason};
    bool isNew = myReports[complaint].reporters.Add(reporter.Id);
    if (!isNew) return;
    Log(reporter, req, Format(" in match {0}", req.GameId));
    Judge(complaint);
  }

 private:
  // Rules judge only some of what happens in a match, and no picture, name or spray. So the staff finds each report in
  // the server's output.
  void Log(const Player& reporter, const PlayerAccusationRequest& req, std::string_view where) const {
    auto target = server->FindPlayer(req.TargetPlayerId);
    LogUtils::Info("local server: {} ({}) reports {} ({}) for {}{}: {}", reporter.Name, reporter.Id,
                   target ? target->Name : "", req.TargetPlayerId, NameOf(req.Reason), where,
                   PlayerText::CleanUp(req.Content, PlayerText::kMaxLineLength));
  }

  // Several players may make the same complaint.
  struct Complaint {
    int32_t targetId;
    int32_t gameId;
    AccusationReason reason;
    auto operator<=>(const Complaint&) const = default;
  };
  struct Reports {
    Set<int32_t> reporters;
    bool isPunished = false;
  };
  struct PlayedMatch {
    GameListType listType{};
    int32_t classId = 0;
    Map<int32_t, int32_t> sides;  // by player
    Map<int32_t, int32_t> deaths;
    Map<int32_t, int32_t> killedFriends;  // how many mates each player has knocked out
  };

  // Null when there is no such rule for the player in this match.
  static Ptr<const CreditScoreRule> RuleFor(const Player& player, const MatchResult& match, CreditScoreRuleType type) {
    return AccusationManager::RuleFor(player.Level, match.order.listType, match.info->ClassId, type);
  }

  // Punishes the target if enough players of the match have complained, and if he really did what they say: a rule's
  // `CompareVal` tells how many deaths, or how many mates knocked out, are too many. By some rules only the complaints
  // of his own side count.
  void Judge(const Complaint& complaint) {
    using enum CreditScoreRuleType;
    auto match = myMatches.find(complaint.gameId);
    auto target = server->FindPlayerToChange(complaint.targetId);
    if (match == myMatches.end()) return;  // The match still goes on, and nothing is decided before its end.
    if (!target || !match->second.sides.contains(target->Id)) return;
    auto& [listType, classId, sides, deaths, killedFriends] = match->second;
    auto& [reporters, isPunished] = myReports[complaint];
    for (auto type : {FeedEnemy, HurtFriend}) {
      auto rule = AccusationManager::RuleFor(target->Level, listType, classId, type);
      int32_t deeds = (type == FeedEnemy ? deaths : killedFriends).Get(target->Id);
      if (isPunished || !rule || rule->AccuseType != complaint.reason || deeds < rule->CompareVal) continue;
      auto validReports = std::ranges::count_if(reporters, [&](int32_t id) {
        return id != target->Id && sides.contains(id) && (!rule->OnlySameFaction || sides[id] == sides[target->Id]);
      });
      isPunished = validReports >= rule->AccuseCount;
      if (isPunished) Punish(*target, rule->AccusedCost, "mail_credit_reported", DCSourceOperate::Accusation);
    }
  }

  // Only players who have stayed to the end get a result, and so this reward.
  void RewardForPlaying(PlayerResult& result) {
    constexpr auto kItem = static_cast<int32_t>(PlayerItemType::CreditScore);
    auto rule = RuleFor(result.player, result.match, CreditScoreRuleType::CompleteGame);
    // The table tells what each deed costs. Playing to the end has a cost below 0.
    int32_t gain = rule ? std::min(-rule->BaseCost, kFullScore - result.player.CreditScore()) : 0;
    if (gain > 0) result.msg.RewardList.push_back(Give(result.player, {{kItem, gain}}, DCSourceOperate::GameEnd)[0]);
  }

  // Reports can come before the end of a match and after it. Those from before are judged now.
  void JudgeReportsOf(const MatchResult& match) {
    constexpr size_t kMostMatches = 100;  // about which reports are still taken
    auto& played = myMatches[match.gameId];
    played = {match.order.listType, match.info->ClassId, /*sides=*/{}, /*deaths=*/{}, /*killedFriends=*/{}};
    for (auto& line : match.lines) {
      int32_t id = line.player->PlayerId;
      played.sides[id] = line.player->Faction;
      played.deaths[id] = line.data->DieCount;
      played.killedFriends[id] = line.data->KillFriendCount;
    }
    for (auto& [complaint, reports] : myReports)
      if (complaint.gameId == match.gameId) Judge(complaint);
    if (myMatches.size() <= kMostMatches) return;
    int32_t oldestId = myMatches.begin()->first;
    // This also drops the reports about older matches that have ended without a result, and so never came into
    // myMatches.
    std::erase_if(myReports, [&](auto& entry) { return entry.first.gameId <= oldestId; });
    myMatches.erase(oldestId);
  }

  // Whoever has left the match before its end loses credit, if the table has a rule for that in this kind of match.
  // Robots never leave.
  void FineLeavers(const MatchResult& match) {
    for (auto& line : match.lines) {
      auto player = line.hasLeft ? server->FindPlayerToChange(line.player->PlayerId) : nullptr;
      if (!player) continue;
      auto rule = RuleFor(*player, match, CreditScoreRuleType::ForceExitGame);
      if (rule) Punish(*player, rule->BaseCost, "mail_credit_left");
    }
  }

  // Players who have stayed to the end, but had no link for long, or did nothing. The rules' `CompareVal` tells how
  // many seconds of that are allowed.
  void FineAbsent(const MatchResult& match) {
    using enum CreditScoreRuleType;
    for (auto& line : match.lines) {
      auto player = line.hasLeft || line.player->IsRobot ? nullptr : server->FindPlayerToChange(line.player->PlayerId);
      if (!player) continue;
      auto linkRule = RuleFor(*player, match, LongOffline);
      auto idleRule = RuleFor(*player, match, NoOperate);
      bool wasOffline = linkRule && line.totalTimeWithoutLink > static_cast<float>(linkRule->CompareVal);
      bool wasIdle = idleRule && line.longestIdleTime > static_cast<float>(idleRule->CompareVal);
      if (wasOffline)
        Punish(*player, linkRule->BaseCost, "mail_credit_away");
      else if (wasIdle)
        Punish(*player, idleRule->BaseCost, "mail_credit_idle");
    }
  }

  // Takes some of the player's credit score. `reasonKey` names the text that tells him why. The mail has a second text
  // below it: how he gets the credit back. A third one says so if he can't play for a while.
  void Punish(Player& player, int32_t cost, const Text& reasonKey, DCSourceOperate source = DCSourceOperate::GameEnd) {
    cost = std::min(cost, player.CreditScore());
    bool isBarred = player.CreditScore() - cost < kLowestScore;
    Text content = reasonKey + "\n\nmail_credit_back";
    if (isBarred) content += "\n\nmail_credit_barred";
    server->Get<MailService>().Send(player.Id, MailSender::System, "mail_credit", content);
    TakeCurrency(player, PlayerItemType::CreditScore, cost, source);
    server->Get<ShopService>().SendCost(player, PlayerItemType::CreditScore, cost, source);
    if (!isBarred) return;
    player.CreditScoreUnbanTime = LocalServer::Now() + kBanTime;
    server->Get<TeamService>().RemovePlayer(player.Id);
    server->PushTo(player.Id, MsgType::PLAYER_CREDIT_BAN_GAME, WithValue<LongMsg>(player.CreditScoreUnbanTime));
  }

  std::map<Complaint, Reports> myReports;
  std::map<int32_t, PlayedMatch> myMatches;  // the last ones, by id
};

}  // namespace

SERVICE(CreditService)
ANSWER(PLAYER_SUBMIT_ACCUSATION, &CreditService::Report)
