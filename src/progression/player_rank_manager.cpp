/*
 * Loads the table of ranks and converts between scores, ranks and grades. Init has to run first.
 * It insists that the ranks run from 1 without a gap, because GetRankInfo finds a rank by its
 * place in the list. The scores in the table are running totals, so what one rank takes is the
 * difference from the row before.
 */
#include "progression/player_rank_manager.h"

#include "core/config_steps.h"
#include "model/formula.h"

CONFIG_STEP(PlayerRankManager)

void PlayerRankManager::Init() {
  RankInfoList = ReadRows<RankInfo>("AssetBundles/Config/player_rank.csv");
  for (int32_t rank = 1; rank <= RankInfoList.Count(); ++rank)
    if (GetRankInfo(rank)->Rank != rank) throw CsvError(Format("player_rank.csv lacks rank {0}", rank));
  MaxRank = RankInfoList.back().Rank;
  MaxGrade = RankInfoList.back().Grade;
  Formula::CalcGradeByRank = CalcGradeByRank;  // The formulas lie in a lower layer, which can't call this one directly.
}

Ptr<const RankInfo> PlayerRankManager::GetRankInfo(int32_t rank) {
  return RankInfoList.HasIndex(rank - 1) ? &RankInfoList[rank - 1] : nullptr;
}

// The first rank that isn't full with this score. With `scoreUp` one that is just full counts as well.
int32_t PlayerRankManager::CalcRankByScore(int32_t score, bool scoreUp) {
  // With ranks that are full at 3 and 6, a score of 3 gives rank 2, since 3 > 3 fails. With
  // `scoreUp` the test is 3 > 2, which gives rank 1.
  for (int32_t i = 0; i < RankInfoList.Count(); ++i)
    if (RankInfoList[i].Score > score - (scoreUp ? 1 : 0)) return i + 1;
  return MaxRank;
}

int32_t PlayerRankManager::CalcGradeByRank(int32_t rank) {
  auto info = GetRankInfo(rank);
  return info ? info->Grade : 0;
}
int32_t PlayerRankManager::GetGradeRank(int32_t grade) {
  return static_cast<int32_t>(
      std::count_if(RankInfoList.begin(), RankInfoList.end(), [&](auto& info) { return info.Grade == grade; }));
}
// If ranks 4 to 6 form a grade, rank 5 goes back to 4 and gives 2.
int32_t PlayerRankManager::CalcRemainRank(int32_t rank) {
  int32_t grade = CalcGradeByRank(rank), first = rank;
  if (!GetRankInfo(rank)) return 0;
  while (first > 1 && CalcGradeByRank(first - 1) == grade) --first;
  return rank - first + 1;
}
int32_t PlayerRankManager::GetRankStartScore(int32_t rank) { return rank == 1 ? 0 : GetRankInfo(rank - 1)->Score; }
int32_t PlayerRankManager::GetRankScore(int32_t rank) {
  rank = std::min(rank, RankInfoList.Count());
  return rank < 1 ? 0 : GetRankInfo(rank)->Score - GetRankStartScore(rank);
}
int32_t PlayerRankManager::CalcRemainScore(int32_t rank, int32_t score) {
  return GetRankInfo(rank) ? score - GetRankStartScore(rank) : 0;
}
