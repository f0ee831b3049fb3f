// What matches, ranks and seasons bring a player. Among it are keys, with which he opens his chests. `end` says that he
// has stayed until the end of the match. Otherwise he gets nothing, and loses a star. Parameters without a name count
// for nothing.

#include <cmath>

#include "core/log.h"
#include "core/math_utils.h"
#include "core/numbers.h"
#include "core/time_manager.h"
#include "model/formula.h"
#include "protocol/const.h"

// ---- what a match gives

// Only who strikes the last blow gets money.
int32_t Formula::KILL_MONEY(int32_t level, bool killer, float) { return killer ? 2 * level + 2 : 0; }
int32_t Formula::KILL_MONEY_ARENA(int32_t level, bool killer, float hp) { return KILL_MONEY(level, killer, hp); }
int32_t Formula::KILL_MONEY_C4(int32_t, bool killer, float) { return killer ? 5 : 0; }
int32_t Formula::KILL_MONEY_FREEFIGHT(int32_t, bool, float) { return 0; }

namespace {
void Add(Formula::Keys& keys, KeyReason reason, int32_t count) {
  keys.reason[reason] = count;
  keys.total += count;
}
void AddForCredit(Formula::Keys& keys, int32_t creditScore) {
  if (creditScore >= 90) Add(keys, KeyReason::HighCreditScore, 2);
}
}  // namespace

// The rank offsets tell how much higher the other sides' highest and average ranks are than those of the player's side.
// The first value, the player's place, and the fourth, whether he was the best, count for nothing here.
Formula::Keys Formula::AWARD_KEY(int32_t, bool end, bool win, bool, int32_t gameScore, int32_t maxRankOffset,
                                 int32_t averRankOffset, int32_t creditScore) {
  Keys keys;
  if (!end) return keys;
  if (gameScore >= 1) Add(keys, KeyReason::GameScore, ClampTo<int32_t>(int64_t{gameScore} * 15 / 100));
  if (win)
    Add(keys, KeyReason::Win, Const::WIN_KEY);
  else if (Const::LOSE_KEY > 0)
    Add(keys, KeyReason::Lose, Const::LOSE_KEY);
  if (averRankOffset > 5 || (averRankOffset >= 2 && maxRankOffset >= 10))
    Add(keys, KeyReason::RankOffset, 6);
  else if (averRankOffset > 2 || (averRankOffset >= 1 && maxRankOffset >= 5))
    Add(keys, KeyReason::RankOffset, 3);
  AddForCredit(keys, creditScore);
  return keys;
}
// `rank` is the place, from 1 on: the last one gets nothing for it.
Formula::Keys Formula::AWARD_KEY_CHIJI(int32_t rank, bool end, bool, bool mvp, int32_t factionCount,
                                       int32_t creditScore) {
  Keys keys;
  if (!end || factionCount < 1) return keys;
  int32_t share = (Const::CHIJI_TOTAL_KEY - Const::CHIJI_MVP_KEY) / factionCount;
  int32_t count = ClampTo<int32_t>(static_cast<float>(factionCount - rank) * static_cast<float>(share));
  Add(keys, KeyReason::Ranking, count + (mvp ? Const::CHIJI_MVP_KEY : 0));
  AddForCredit(keys, creditScore);
  return keys;
}
// In stars. Whoever leaves before the end (`end` is false) loses one, even if his side wins.
int32_t Formula::AWARD_SCORE(int32_t, bool end, bool win) { return end && win ? 1 : -1; }
// The same for the hidden score, by which servers choose opponents. Whoever leaves keeps that as it is.
int32_t Formula::AWARD_HIDE_SCORE(int32_t, bool end, bool win, bool) {
  if (!end) return 0;
  return win ? 1 : -1;
}
int32_t Formula::AWARD_EXP(int32_t, bool end, bool) { return end ? 40 : 0; }
int32_t Formula::AWARD_MEDAL(int32_t, bool end, bool win, bool mvp) {
  if (!end) return 0;
  return (win ? Const::WIN_MEDAL : Const::LOSE_MEDAL) + (mvp ? Const::MVP_MEDAL : 0);
}
Formula::BossItems Formula::AWARD_ITEM_BOSS(bool end, bool win, bool mvp, int32_t gameScore, BossLevel level) {
  if (!end) return {};
  BossItems items{win ? Const::BOSS_WIN_MONEY : Const::BOSS_LOSE_MONEY,
                  win ? Const::BOSS_WIN_DIAMOND : Const::BOSS_LOSE_DIAMOND,
                  win ? Const::BOSS_WIN_ESSENCES : Const::BOSS_LOSE_ESSENCES};
  if (mvp) {
    items.money += Const::BOSS_MVP_MONEY;
    items.diamond += Const::BOSS_MVP_DIAMOND;
    items.essences += Const::BOSS_MVP_ESSENCES;
  }
  if (gameScore > 0) items.money += 5 * gameScore;
  int32_t times = static_cast<int32_t>(level) + 1;  // Levels count from 1, so even a normal boss gives all this twice.
  return {items.money * times, items.diamond * times, items.essences * times};
}
// The reward table has the first reward of each rank under its number, that of a season from 201 on, and that of a
// grade at a season's end from 51 on.
int32_t Formula::RANK_TO_FIRST_RANK_AWARD_ID(int32_t rank) { return rank; }
int32_t Formula::RANK_TO_SEASON_RANK_AWARD_ID(int32_t rank) { return rank + 200; }
int32_t Formula::RANK_TO_SEASON_AWARD_ID(int32_t rank) { return GRADE_TO_SEASON_AWARD_ID(CalcGradeByRank(rank)); }
int32_t Formula::GRADE_TO_SEASON_AWARD_ID(int32_t grade) { return grade + 50; }
int32_t Formula::GET_KIT_WEAPON_LEVEL_LIMIT(int32_t slot) {
  // No weapon reaches level 9999: a slot that doesn't exist never opens.
  return KIT_WEAPON_EXP_LIMIT.HasIndex(slot) ? KIT_WEAPON_EXP_LIMIT[static_cast<size_t>(slot)] : 9999;
}

// Gives the amounts in as few items as possible. What is less than the smallest item is worth is lost.
Map<int32_t, int32_t> Formula::CalcDrop(const Map<DropType, int32_t>& drops) {
  Map<int32_t, int32_t> counts = Empty;
  for (auto [type, amount] : drops) {
    if (type != DropType::Exp && type != DropType::Hp) {
      LogUtils::Error("Unsupported DropType: {}", static_cast<int32_t>(type));
      return Absent;
    }
    auto& ids = type == DropType::Exp ? ExpItemIds : HpItemIds;
    auto& values = type == DropType::Exp ? ExpItemValues : HpItemValues;
    for (size_t i = ids.size(); i-- > 0;) {  // from the last item, which is worth most
      if (amount < values[i]) continue;
      counts[ids[i]] = amount / values[i];
      amount %= values[i];
    }
  }
  return counts;
}

// Doubles the differences around the average and halves those at the ends. Both values go from -0.5 to 0.5.
static float StretchAroundAverage(float x) {
  float sign = x > 0 ? 1.f : -1.f;
  float size = std::abs(x);
  if (size < 0.1f) return 2 * x;
  if (size < 0.3f) return sign * (size + 0.1f);
  return sign * ((size - 0.3f) * 0.5f + 0.4f);
}

// Returns 0 to 120: 60 for as many kills, helps and deaths as the average, and 120 for `maxKill` kills without a death.
int16_t Formula::CALC_KDA(int32_t kill, int32_t help, int32_t die, int32_t killFriend, int32_t avgKill,
                          int32_t maxKill) {
  float worst = CalcKdaKill(/*kill=*/0, /*help=*/0) + CalcKdaDie(/*die=*/maxKill, /*killFriend=*/0);
  float best = CalcKdaKill(/*kill=*/maxKill, /*help=*/0) + CalcKdaDie(/*die=*/0, /*killFriend=*/0);
  float middle = CalcKdaKill(/*kill=*/avgKill, /*help=*/avgKill) + CalcKdaDie(/*die=*/avgKill, /*killFriend=*/0);
  float value = MathUtils::Clamp(worst, best, CalcKdaKill(kill, help) + CalcKdaDie(die, killFriend));
  bool above = value >= middle;
  float spread = above ? best - middle : middle - worst;
  if (spread == 0) return 0;  // There is nothing to compare, as when nobody has knocked out anybody.

  // 0 for the worst, 0.5 for the middle and 1 for the best.
  float share = above ? (value - middle) * 0.5f / spread + 0.5f : (value - worst) * 0.5f / spread;
  return ClampTo<int16_t>((StretchAroundAverage(share - 0.5f) + 0.5f) * 120);
}
float Formula::CalcKdaKill(int32_t kill, int32_t help) {
  return static_cast<float>(kill) + 0.7f * static_cast<float>(help);
}
float Formula::CalcKdaDie(int32_t die, int32_t killFriend) {  // the first two knocked-out team-mates don't count
  return static_cast<float>(-(die + std::max(0, killFriend - 2))) * 0.5f;
}
int32_t Formula::CalcMaxHeroLevel(int32_t grade) { return grade * 10; }
int32_t Formula::CalcReliveExp(int32_t) { return 0; }

// ---- prices and calendar

// The next moment at which it is `refreshTime` o'clock.
int64_t Formula::GET_PRODUCT_REFRESH_TIME(int64_t now, int32_t refreshTime) {
  DateTime refresh = TimeManager::ToDateTime(now).Date().AddMilliseconds(int64_t{refreshTime} * 3'600'000);
  return (refresh.TotalMilliseconds() > now ? refresh : refresh.AddDays(1)).TotalMilliseconds();
}
// The price for completing a drawing at once: a diamond, and another for each 5 minutes that are left.
int32_t Formula::DRAWING_COMPLETE_DIAMOND(float leftTime) {
  return leftTime > 0 ? ClampTo<int32_t>(leftTime / 300) + 1 : 0;
}
DateTime Formula::GET_TIME_OF_DAY_OUT(DateTime time, TimeKind kind) {
  // The last second of the day as clocks eight hours east of UTC show it. Scripts may pass numbers that are no kind.
  int hour = kind == TimeKind::Local ? 23 : 15;
  if (kind != TimeKind::Unspecified && kind != TimeKind::Utc && kind != TimeKind::Local) return time.Date();
  return time.Date().AddMilliseconds((hour * 3600 + 59 * 60 + 59) * 1000);
}
// The second way of entering a match has replaced the first. What it offers has the ids from 10 on.
bool Formula::IsEntry2(int32_t entryId) { return entryId > 9; }
bool Formula::UseEntry2() { return true; }
