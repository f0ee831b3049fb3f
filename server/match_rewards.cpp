// What every finished match gives a player, and what it costs who has left it.

#include "battle/modes/boss_manager.h"
#include "model/formula.h"
#include "model/game_info.h"
#include "progression/award_manager.h"
#include "server/account.h"
#include "server/events.h"
#include "server/game/game_service.h"
#include "server/rewards.h"
#include "server/shop.h"

namespace {

class MatchRewards : public Service {
 public:
  void Started() override {
    server->Get<GameService>().OnPlayerResult.Add(this, &MatchRewards::Pay);
    server->Get<GameService>().OnMatchFinished.Add(this, &MatchRewards::FineLeavers);
  }

 private:
  // A card of his is lost in place of the stars.
  int32_t Protected(Player& player, int32_t stars) {
    constexpr int32_t kCard = AwardManager::kProtectScoreCardId;
    if (stars >= 0 || player.Score() <= Const::PROTECT_RANK_STAR || !player.ExistCollection(kCard)) return stars;
    TakeItems(player, kCard, 1, DCSourceOperate::ProtectScoreCost);
    server->PushTo(player.Id, MsgType::PLAYER_USE_PROTECT_SCORE_CARD, New<MessageData>());
    return 0;
  }

  void FineLeavers(const MatchResult& match) {
    if (match.order.listType != GameListType::Ranking || !match.info->InGameRecord) return;
    for (auto& line : match.lines)
      if (auto player = line.hasLeft ? server->FindPlayer(line.player->PlayerId) : nullptr)
        if (Protected(*player, Formula::AWARD_SCORE(line.rank, false, line.win)) < 0) TakeStar(*server, *player);
  }

  // By how much the others' ranks are above those of his own side: their average, and the highest.
  static std::pair<int32_t, int32_t> RankOffset(const MatchResult& match, int32_t faction) {
    int32_t count[2]{}, sum[2]{}, most[2]{};
    for (auto& line : match.lines) {
      bool own = line.player->Faction == faction;
      ++count[own];
      sum[own] += line.player->Rank;
      most[own] = std::max(most[own], line.player->Rank);
    }
    if (count[0] == 0) return {};
    return {sum[0] / count[0] - sum[1] / count[1], most[0] - most[1]};
  }

  void Pay(PlayerResult& result) {
    server->Get<AccountService>().RecordMatch(result);
    auto& [player, match, line, msg] = result;
    auto type = match.order.listType;
    if (!match.IsCounted()) return;

    Reward items = Empty;
    auto add = [&](PlayerItemType item, int32_t amount) { items[static_cast<int32_t>(item)] = amount; };
    add(PlayerItemType::Exp, Formula::AWARD_EXP(line.rank, true, line.win));
    if (type == GameListType::Ranking)
      add(PlayerItemType::Score, Protected(player, Formula::AWARD_SCORE(line.rank, true, line.win)));

    // Of his hidden rank neither a card nor a new season takes anything back, so robots go by it.
    auto hidden = New<PlayerAwardItemMsg>();
    hidden->SourceOperate = DCSourceOperate::GameEnd;
    hidden->AwardDict = {{PlayerItemType::HideScore, Formula::AWARD_HIDE_SCORE(line.rank, true, line.win, line.mvp)}};
    player.AwardPlayerItem(hidden->AwardDict, hidden->SourceOperate);
    server->PushTo(player.Id, MsgType::PLAYER_AWARD_ITEM, hidden);

    if (auto boss = msg.OtherData.As<GameBossChallengeCompleteData>()) {
      auto level = BossManager::GetInfo(boss->BossId)->Level;
      auto prize = Formula::AWARD_ITEM_BOSS(true, line.win, line.mvp, msg.GameScore, level);
      add(PlayerItemType::Money, prize.money);
      add(PlayerItemType::Diamond, prize.diamond);
      add(PlayerItemType::Essences, prize.essences);
    } else {
      int32_t factions = match.info->FactionPlayerCount.Count(), credit = player.CreditScore();
      auto [average, most] = RankOffset(match, line.player->Faction);
      bool earns = player.Key() < Const::KEY_NO_GAIN;
      auto keys = match.info->CompleteType == GameCompleteType::Chiji
                      ? Formula::AWARD_KEY_CHIJI(line.rank, earns, line.win, line.mvp, factions, credit)
                      : Formula::AWARD_KEY(line.rank, earns, line.win, line.mvp, msg.GameScore, most, average, credit);
      if (player.DailyDataEndCount <= Const::NO_KEY_MAX_DAILY_GAME_COUNT) {
        msg.KeyReason = keys.reason;
        int32_t pooled = server->Get<ShopService>().TakeFromKeyPool(player, keys.total);
        if (pooled > 0) msg.KeyReason[KeyReason::Pool] = pooled;
        add(PlayerItemType::Key, keys.total + pooled);
      }
      int32_t medals = player.Medal() + Formula::AWARD_MEDAL(line.rank, true, line.win, line.mvp);
      add(PlayerItemType::Medal,
          std::max(0, player.ClampPlayerItem(0, medals, PlayerItemType::Medal) - player.Medal()));
    }
    MultiplyMatchRewards(result, items);
    for (auto& row : Give(player, items, DCSourceOperate::GameEnd)) msg.RewardList.push_back(row);
  }
};
SERVICE(MatchRewards)

}  // namespace
