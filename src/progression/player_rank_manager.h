#pragma once
// The table of ranks. A player's score is the number of all his stars. So many stars fill a rank, then the next one
// begins. Several ranks form a grade: Junior II is a rank of the grade Junior.

#include "core/table.h"

struct RankInfo {
  int32_t Rank = 0;
  int32_t Score = 0;          // the player's score when this rank is full
  int32_t Grade = 0;          // the grade that the rank belongs to
  int32_t NewSeasonRank = 0;  // the rank that a player of this rank begins the next season with
  Text Name;
  int32_t MatchDiff = 0, MatchDiffMax = 0;  // not used by the client
  DESCRIBE(RankInfo, Rank, Score, Grade, NewSeasonRank, Name, MatchDiff, MatchDiffMax)
  COLUMN_NAMES(NewSeasonRank = new_season)
};

struct PlayerRankManager {
  static void Init();
  static Ptr<const RankInfo> GetRankInfo(int32_t rank);
  // A score that just fills a rank can mean two things: that rank with all its stars, or the next rank without any. It
  // is the first if the player has come up to it (`scoreUp`), else the second.
  static int32_t CalcRankByScore(int32_t score, bool scoreUp);
  static int32_t CalcGradeByRank(int32_t rank);    // 0 for an unknown rank
  static int32_t GetGradeRank(int32_t grade);      // how many ranks the grade has
  static int32_t CalcRemainRank(int32_t rank);     // the rank's place within its grade, from 1 on
  static int32_t GetRankStartScore(int32_t rank);  // the score with which the rank begins
  static int32_t GetRankScore(int32_t rank);       // how many stars fill the rank; above the last one as many as that
  // How many stars of the score belong to this rank: those above what the ranks before it take.
  static int32_t CalcRemainScore(int32_t rank, int32_t score);

  static inline List<RankInfo> RankInfoList;
  static inline int32_t MaxRank = 0, MaxGrade = 0;
};
