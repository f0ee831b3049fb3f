// What every finished match gives a player, and what it costs who has left it.

#include "battle/modes/boss_manager.h"
#include "model/formula.h"
#include "model/game_info.h"
#include "progression/award_manager.h"
#include "protocol/msg_type.h"
#include "protocol/source_operate.h"
#include "server/account.h"
#include "server/events.h"
#include "server/game/game_service.h"
#include "server/game/match.h"
#include "server/mail.h"
#include "server/rewards.h"
#include "server/shop.h"

namespace {

class MatchRewards : public Service {
 public:
  void Started() override {
    server->Get<GameService>().OnPlayerResult.Add(this, &MatchRewards::Pay);
    server->Get<GameService>().OnMatchFinished.Add(this, &MatchRewards::FineLeavers);
    server->Get<GameService>().OnResultUnseen.Add(this, &MatchRewards::MailResult);
  }

 private:
  // Returns by how much the player's stars really change, where the match would change them by `stars`. A beginner's
  // first stars are safe. Anybody else who would lose some loses one of his protect cards instead, if he has any.
  int32_t ProtectStars(Player& player, int32_t stars) {
    constexpr int32_t kCard = AwardManager::kProtectScoreCardId;
    if (stars >= 0) return stars;
    if (player.Score() <= Const::PROTECT_RANK_STAR) return 0;
    if (!player.ExistCollection(kCard)) return stars;
    TakeItems(player, kCard, 1, DCSourceOperate::ProtectScoreCost);
    server->PushTo(player.Id, MsgType::PLAYER_USE_PROTECT_SCORE_CARD, New<MessageData>());
    if (!server->HasLiveLink(player.Id))  // Nobody has read that.
      server->Get<MailService>().Send(player.Id, MailSender::System, "mail_shield", "mail_shield_text");
    return 0;
  }

  // Whoever has left a ranked match before its end loses a star, if the match would have cost him any.
  void FineLeavers(const MatchResult& match) {
    if (match.order.listType != GameListType::Ranking || !match.IsCounted()) return;
    for (auto& line : match.lines) {
      auto player = line.hasLeft ? server->FindPlayerToChange(line.player->PlayerId) : nullptr;
      if (!player) continue;
      int32_t stars = Formula::AWARD_SCORE(line.rank, /*end=*/false, line.win);
      if (ProtectStars(*player, stars) < 0) TakeStar(*server, *player);
    }
  }

  // Tells the player how his last match has ended, and what it has brought or cost him. That is booked already, so the
  // mail has no items to claim, but names each by its icon. The client looks up the other lines as keys of texts.
  void MailResult(int32_t playerId, const Text& modeName, const PlayerGameCompleteMsg& msg) {
    Text outcome = msg.Win ? "mail_result_won" : "mail_result_lost";
    // The result of who is out early says kDraw, too, as no side has won yet. But he has lost, and isn't the first.
    bool isFirst = msg.Rank == 0;
    if (msg.WinFaction == sim::kDraw && isFirst) outcome = "mail_result_draw";
    Text items = Empty;
    for (auto& row : msg.RewardList) {
      auto info = CollectionManager::GetCollectionInfo(row->Id);
      if (row->Amount != 0) items += fmt::format("<quad name={} size=30 width=1 /> {:+}    ", info->Icon, row->Amount);
    }
    server->Get<MailService>().Send(playerId, MailSender::System, "mail_result",
                                    Format("{0}\n{1}\n\n{2}", modeName, outcome, items));
  }

  struct RankOffset {
    int32_t average = 0;
    int32_t highest = 0;
  };
  // By how much the ranks of the other sides are above those of the player's own. No difference without another side.
  static RankOffset CompareRanks(const MatchResult& match, int32_t ownFaction) {
    struct Ranks {
      int32_t count = 0;
      int32_t sum = 0;
      int32_t highest = 0;
    };
    Ranks own, others;
    for (auto& line : match.lines) {
      auto& ranks = line.player->Faction == ownFaction ? own : others;
      ++ranks.count;
      ranks.sum += line.player->Rank;
      ranks.highest = std::max(ranks.highest, line.player->Rank);
    }
    if (others.count == 0) return {};
    return {others.sum / others.count - own.sum / own.count, others.highest - own.highest};
  }

  // Gives one player what he has earned. The message with his result carries it to his client. Whoever leaves before
  // the end gets no result, so `end` is always true here.
  void Pay(PlayerResult& result) {
    server->Get<AccountService>().RecordMatch(result);  // first, as only the first matches of a day bring keys
    auto& [player, match, line, msg] = result;
    if (!match.IsCounted()) return;

    Reward items = Empty;
    items[static_cast<int32_t>(PlayerItemType::Exp)] = Formula::AWARD_EXP(line.rank, /*end=*/true, line.win);
    // The formulas of stars and of the hidden score take a point from everybody who hasn't won. After a draw that would
    // be both sides, so these keep what they have. The result of who is out early says kDraw, too, as no side has won
    // yet. But he has lost, and isn't the first.
    bool isDraw = match.winFaction == sim::kDraw && line.rank == 1;
    if (match.order.listType == GameListType::Ranking) {
      int32_t stars = isDraw ? 0 : Formula::AWARD_SCORE(line.rank, /*end=*/true, line.win);
      items[static_cast<int32_t>(PlayerItemType::Score)] = ProtectStars(player, stars);
    }
    if (!isDraw) ChangeHiddenScore(player, line);

    auto boss = msg.OtherData.As<GameBossChallengeCompleteData>();
    if (!boss) AddKeysAndMedals(result, items);
    if (boss && !result.match.isTicketUnpaid) AddPrizeOfBoss(result, boss->BossId, items);
    MultiplyMatchRewards(result, items);
    // RecordMatch may have given a newcomer experience and medals already, which open nearly all buttons and modes for
    // him. Clients read only one row of each item, so both amounts go into the same one.
    AddRows(msg.RewardList, Give(player, items, DCSourceOperate::GameEnd));
  }

  // The strength of robots follows this score, which the player doesn't see. Unlike his stars, it is changed by matches
  // alone: by no protect card, and by no new season.
  void ChangeHiddenScore(Player& player, const MatchResult::Line& line) {
    auto msg = New<PlayerAwardItemMsg>();
    msg->SourceOperate = DCSourceOperate::GameEnd;
    msg->AwardDict = {
        {PlayerItemType::HideScore, Formula::AWARD_HIDE_SCORE(line.rank, /*end=*/true, line.win, line.mvp)}};
    player.AwardPlayerItem(msg->AwardDict, msg->SourceOperate);
    server->PushTo(player.Id, MsgType::PLAYER_AWARD_ITEM, msg);
  }

  static void AddPrizeOfBoss(const PlayerResult& result, int32_t bossId, Reward& items) {
    auto level = BossManager::GetInfo(bossId)->Level;
    auto prize = Formula::AWARD_ITEM_BOSS(/*end=*/true, result.line.win, result.line.mvp, result.msg.GameScore, level);
    items[static_cast<int32_t>(PlayerItemType::Money)] = prize.money;
    items[static_cast<int32_t>(PlayerItemType::Diamond)] = prize.diamond;
    items[static_cast<int32_t>(PlayerItemType::Essences)] = prize.essences;
  }

  void AddKeysAndMedals(PlayerResult& result, Reward& items) {
    auto& [player, match, line, msg] = result;

    // Only the first matches of a day bring keys.
    if (player.DailyDataEndCount <= Const::NO_KEY_MAX_DAILY_GAME_COUNT) {
      auto keys = KeysFor(result);
      msg.KeyReason = keys.reason;
      // The player's key pool adds several times what the match has earned, as far as it holds so many.
      int32_t pooled = server->Get<ShopService>().TakeFromKeyPool(player, keys.total);
      if (pooled > 0) msg.KeyReason[KeyReason::Pool] = pooled;
      items[static_cast<int32_t>(PlayerItemType::Key)] = keys.total + pooled;
    }

    // A player can only have as many medals as his chests need; what goes beyond it is lost.
    int32_t medals = player.Medal() + Formula::AWARD_MEDAL(line.rank, /*end=*/true, line.win, line.mvp);
    int32_t possibleMedals = player.ClampPlayerItem(player.Medal(), medals, PlayerItemType::Medal);
    items[static_cast<int32_t>(PlayerItemType::Medal)] = std::max(0, possibleMedals - player.Medal());
  }

  // How many keys the match brings the player, and for what.
  static Formula::Keys KeysFor(const PlayerResult& result) {
    auto& [player, match, line, msg] = result;
    bool hasRoom = player.Key() < Const::KEY_NO_GAIN;  // A player with too many keys gets none, as if he had left.
    if (match.info->CompleteType == GameCompleteType::Chiji) {
      int32_t factions = match.info->FactionPlayerCount.Count();
      return Formula::AWARD_KEY_CHIJI(line.rank, /*end=*/hasRoom, line.win, line.mvp, factions, player.CreditScore());
    }
    auto rankOffset = CompareRanks(match, line.player->Faction);  // Stronger rivals bring more.
    return Formula::AWARD_KEY(line.rank, /*end=*/hasRoom, line.win, line.mvp, msg.GameScore, rankOffset.highest,
                              rankOffset.average, player.CreditScore());
  }
};
SERVICE(MatchRewards)

}  // namespace
