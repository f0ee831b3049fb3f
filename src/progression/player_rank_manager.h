#pragma once
// The table of ranks. A score is counted in stars, and each rank reaches up to its own; ranks form grades.

#include "core/table.h"

struct RankInfo {
  int32_t Rank = 0;
  int32_t Score = 0;  // with which the rank is full
  int32_t Grade = 0, NewSeasonRank = 0;
  Text Name;
  int32_t MatchDiff = 0, MatchDiffMax = 0;
  DESCRIBE(RankInfo, Rank, Score, Grade, NewSeasonRank, Name, MatchDiff, MatchDiffMax)
  COLUMN_NAMES(NewSeasonRank = new_season)
};

struct PlayerRankManager {
  static void Init();
  static Ptr<const RankInfo> GetRankInfo(int32_t rank);
  // On the way up, a full rank stays with all its stars; else it is the next one without any.
  static int32_t CalcRankByScore(int32_t score, bool scoreUp);
  static int32_t CalcGradeByRank(int32_t rank);  // 0 for a rank that isn't there
  static int32_t GetGradeRank(int32_t grade);    // how many ranks it has
  static int32_t CalcRemainRank(int32_t rank);   // its place within its grade, from 1 on
  static int32_t GetRankStartScore(int32_t rank);
  static int32_t GetRankScore(int32_t rank);  // its stars
  static int32_t CalcRemainScore(int32_t rank, int32_t score);

  static inline List<RankInfo> RankInfoList;
  static inline int32_t MaxRank = 0, MaxGrade = 0;
};
