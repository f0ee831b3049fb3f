// The credit score. Leaving a match costs some, and so do the reports of several players; who falls too low loses a
// star, can't play for a while, and then begins anew. Each match that is played to its end gives a little back.

#include <map>

#include "model/game_info.h"
#include "server/bans.h"
#include "server/game/game_service.h"
#include "server/rewards.h"
#include "server/shop.h"
#include "server/social.h"
#include "social/accusation_manager.h"

namespace {

constexpr int32_t kItem = static_cast<int32_t>(PlayerItemType::CreditScore), kFull = 100, kLowest = 60;
constexpr int64_t kBanTime = 10 * 60'000;

class CreditService : public Service {
 public:
  void Started() override {
    server->Get<GameService>().OnPlayerResult.Add(this, &CreditService::Praise);
    server->Get<GameService>().OnFinished.Add(this, &CreditService::Finished);
    server->Get<GameService>().OnFinished.Add(this, &CreditService::FineAbsent);
    BarFromMatches(*server, [](Player& player) { return Ban{player.CreditScoreUnbanTime, "ban_low_credit"}; });
  }

  void Step() override {
    for (auto& [id, player] : server->Players()) {
      if (player->CreditScoreUnbanTime == 0 || LocalServer::Now() < player->CreditScoreUnbanTime) continue;
      player->CreditScoreUnbanTime = 0;
      player->RestoreCreditScore();
      server->PushTo(id, MsgType::PLAYER_RESTORE_CREDIT_SCORE);
    }
  }

  void Report(Player& reporter, const PlayerAccusationRequest& req) {
    auto target = server->FindPlayer(req.TargetPlayerId);
    auto& reporters = myReports[{req.TargetPlayerId, req.GameId, req.Reason}];
    if (!target || req.GameId == 0 || !reporters.Add(reporter.Id)) return;
    using enum CreditScoreRuleType;
    for (auto type : {FeedEnemy, HurtFriend})
      if (auto rule = AccusationManager::GetRule("", type);
          rule && rule->AccuseType == req.Reason && rule->AccuseCount == reporters.Count())
        Punish(*target, rule->AccusedCost, "mail_credit_reported");
  }

 private:
  // None in a match among friends.
  static Ptr<const CreditScoreRule> RuleFor(const Player& player, const MatchResult& match, CreditScoreRuleType type) {
    auto list = match.order.listType;
    auto rule = AccusationManager::GetRule(AccusationManager::GetPostfix(list), type);
    bool holds = rule && (list == GameListType::Ranking || list == GameListType::Competition) &&
                 player.Level >= rule->MinLevel && !rule->ExcludeGame.contains(match.info->ClassId);
    return holds ? rule : nullptr;
  }

  void Praise(PlayerResult& result) {
    auto rule = RuleFor(result.player, result.match, CreditScoreRuleType::CompleteGame);
    int32_t gain = rule ? std::min(-rule->BaseCost, kFull - result.player.CreditScore()) : 0;
    if (gain > 0) result.msg.RewardList.push_back(Give(result.player, {{kItem, gain}}, DCSourceOperate::GameEnd)[0]);
  }

  void Finished(const MatchResult& match) {
    for (auto& line : match.lines)
      if (auto player = line.left ? server->FindPlayer(line.player->PlayerId) : nullptr)
        if (auto rule = RuleFor(*player, match, CreditScoreRuleType::ForceExitGame))
          Punish(*player, rule->BaseCost, "mail_credit_left");
  }

  // Who has stayed to the end, but didn't play.
  void FineAbsent(const MatchResult& match) {
    using enum CreditScoreRuleType;
    for (auto& line : match.lines) {
      auto player = line.left || line.player->IsRobot ? nullptr : server->FindPlayer(line.player->PlayerId);
      if (!player) continue;
      if (auto rule = RuleFor(*player, match, LongOffline); rule && line.awayTime > float(rule->CompareVal))
        Punish(*player, rule->BaseCost, "mail_credit_away");
      else if (auto idle = RuleFor(*player, match, NoOperate); idle && line.idleTime > float(idle->CompareVal))
        Punish(*player, idle->BaseCost, "mail_credit_idle");
    }
  }

  void Punish(Player& player, int32_t cost, const Text& why) {
    server->Get<MailService>().Send(player.Id, MailSender::System, "mail_credit", why);
    cost = std::min(cost, player.CreditScore());
    Pay(player, PlayerItemType::CreditScore, cost, DCSourceOperate::GameEnd);
    server->Get<ShopService>().TellCost(player, PlayerItemType::CreditScore, cost, DCSourceOperate::GameEnd);
    if (player.CreditScore() >= kLowest) return;
    TakeStar(*server, player);
    player.CreditScoreUnbanTime = LocalServer::Now() + kBanTime;
    server->PushTo(player.Id, MsgType::PLAYER_CREDIT_BAN_GAME, Carrying<LongMsg>(player.CreditScoreUnbanTime));
  }

  std::map<std::tuple<int32_t, int32_t, AccusationReason>, Set<int32_t>> myReports;  // by whom, which match, what for
};

}  // namespace

SERVICE(CreditService)
ANSWER(PLAYER_SUBMIT_ACCUSATION, &CreditService::Report)
