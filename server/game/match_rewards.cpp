// What every finished match gives a player.

#include "battle/modes/boss_manager.h"
#include "model/formula.h"
#include "model/game_info.h"
#include "server/game/game_service.h"
#include "server/rewards.h"

namespace {

// Turns each result that the game service reports into items: Started subscribes Pay, which
// gathers the amounts by item id, hands them to Give and puts the returned rows into the message
// of that same result.
class MatchRewards : public Service {
 public:
  void Started() override { server->Get<GameService>().OnPlayerResult.Add(this, &MatchRewards::Pay); }

 private:
  void Pay(PlayerResult& result) {
    // These names refer to the members of result itself, so what is written to msg below reaches
    // the caller.
    auto& [player, match, line, msg] = result;
    auto type = match.order.listType;
    bool friendly = type == GameListType::Private || type == GameListType::Solo || type == GameListType::Guild;
    // Leaving here keeps RewardList and KeyReason as they came.
    if (friendly || !match.info->InGameRecord) return;

    Reward items = Empty;
    // Sets the amount instead of summing, so a second call for the same item would replace the
    // first.
    auto add = [&](PlayerItemType item, int32_t amount) { items[static_cast<int32_t>(item)] = amount; };
    add(PlayerItemType::Exp, Formula::AWARD_EXP(line.rank, true, line.win));
    // With a negative winFaction a ranked match still gives Exp, but no Score entry.
    if (type == GameListType::Ranking && match.winFaction >= 0)
      add(PlayerItemType::Score, Formula::AWARD_SCORE(line.rank, true, line.win));

    // Boss challenges pay these three items in place of keys, and leave KeyReason alone.
    if (auto boss = msg.OtherData.As<GameBossChallengeCompleteData>()) {
      auto level = BossManager::GetInfo(boss->BossId)->Level;
      auto prize = Formula::AWARD_ITEM_BOSS(true, line.win, line.mvp, msg.GameScore, level);
      add(PlayerItemType::Money, prize.money);
      add(PlayerItemType::Diamond, prize.diamond);
      add(PlayerItemType::Essences, prize.essences);
    } else {
      int32_t factions = match.info->FactionPlayerCount.Count(), credit = player.CreditScore();
      auto keys = match.info->CompleteType == GameCompleteType::Chiji
                      ? Formula::AWARD_KEY_CHIJI(line.rank, true, line.win, line.mvp, factions, credit)
                      : Formula::AWARD_KEY(line.rank, true, line.win, line.mvp, msg.GameScore, 0, 0, credit);
      add(PlayerItemType::Key, keys.total);
      msg.KeyReason = keys.reason;
    }
    for (auto& row : Give(player, items, DCSourceOperate::GameEnd)) msg.RewardList.push_back(row);
  }
};
SERVICE(MatchRewards)

}  // namespace
