#pragma once
// What ranks earn, how past seasons ended, and the leaderboards.

#include "engine/world.h"
#include "progression/records.h"
#include "progression/reward_tables.h"

struct Player;
struct PlayerBriefInfo;
struct PlayerOpenChestResponse;

// A rank gives its first reward once, and another one in each later season in which it is reached.
struct RankReward {
  int32_t rank = 0;
  bool first = false;
  Ptr<const Reward> reward;  // none when there is nothing in it

  static RankReward Of(int32_t rank, bool first);
  static RankReward ForPlayer(const Player& player, int32_t rank);  // what claiming it would give him
  static RankReward FirstClaimable(const Player& player);           // may be without a reward
};

struct OperPlayerGetRankReward {  // always calls back, and shows nothing
  static void DoOperation(int32_t rank, Callback<void(const Ref<PlayerOpenChestResponse>&, int32_t errCode)> callback);
};

struct OperPlayerGetRankHistory {
  static void DoOperation(Callback<void(const List<Ref<PlayerRankHistoryInfo>>&)> callback);
};

// ---- leaderboards: what fails ends in silence

struct OperPlayerTopGet {  // the players' ids, the best first
  static void DoOperation(TopType topType, int32_t gameId, Callback<void(const IntArrayResponse&)> callback);
};

struct OperPlayerTopGetRanking {  // his own place from 0 on; below 0 he has none
  static void DoOperation(TopType topType, int32_t gameId, Callback<void(const IntResponse&)> callback);
};

// Keeps the boards and their players until it is told that they are old.
class TopManager : public SceneInstance<TopManager> {
 public:
  using Briefs = List<Ref<PlayerBriefInfo>>;
  using OnBriefs = Callback<void(const Briefs&)>;

  void GetTop(TopType topType, int32_t gameId, OnBriefs callback);
  void GetPlayerBriefList(const List<int32_t>& list, OnBriefs callback);
  List<int32_t> GetQueryList(const List<int32_t>& list) const;  // those that aren't kept
  void GetMeRanking(TopType topType, int32_t gameId, Callback<void(int32_t)> callback);
  void MarkAsDirty();

  static Ref<PlayerBriefInfo> ConvertPlayer(const Player& player);                        // as others see him
  static int32_t GetScore(const PlayerBriefInfo& info, TopType topType, int32_t gameId);  // on the board of a game
  static void Sort(Briefs& list, TopType topType, int32_t gameId);
  static void AssertList(const Briefs& list, const List<int32_t>& other, const Text& assertObj);

  void Created() override;
  COMPONENT(TopManager, Component)

 private:
  Map<TopType, Map<int32_t, List<int32_t>>> myTopDict;
  Map<int32_t, Ref<PlayerBriefInfo>> myInfoDict;
};
