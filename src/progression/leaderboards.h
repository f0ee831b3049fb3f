#pragma once
// The leaderboards: how they are fetched, and kept while their window is open. What fails ends in silence.

#include "engine/world.h"
#include "progression/records.h"

struct Player;
struct PlayerBriefInfo;

// `gameId` is the class id of the game whose board it is; the board of the ranks has none.
struct OperPlayerTopGet {  // the players' ids, the best first
  static void DoOperation(TopType topType, int32_t gameId, Callback<void(const IntArrayResponse&)> callback);
};

struct OperPlayerTopGetRanking {  // the player's own place: 0 is the first, below 0 he has none
  static void DoOperation(TopType topType, int32_t gameId, Callback<void(const IntResponse&)> callback);
};

// Keeps the boards and the players on them until MarkAsDirty, so that the window can switch between them.
class TopManager : public SceneInstance<TopManager> {
 public:
  using Briefs = List<Ref<PlayerBriefInfo>>;
  using OnBriefs = Callback<void(const Briefs&)>;

  void GetTop(TopType topType, int32_t gameId, OnBriefs callback);
  void GetPlayerBriefList(const List<int32_t>& list, OnBriefs callback);
  List<int32_t> GetQueryList(const List<int32_t>& list) const;  // players of the list who have yet to be fetched
  void GetMeRanking(TopType topType, int32_t gameId, Callback<void(int32_t)> callback);
  void MarkAsDirty();

  static Ref<PlayerBriefInfo> ConvertPlayer(const Player& player);  // the player's own record as others see it
  // The score by which a game's board is ordered: of all time or of this week.
  static int32_t GetScore(const PlayerBriefInfo& info, TopType topType, int32_t gameId);
  static void Sort(Briefs& list, TopType topType, int32_t gameId);
  static void AssertList(const Briefs& list, const List<int32_t>& other, const Text& assertObj);

  void Created() override;
  COMPONENT(TopManager, Component)

 private:
  Map<TopType, Map<int32_t, List<int32_t>>> myTopDict;
  Map<int32_t, Ref<PlayerBriefInfo>> myInfoDict;
  CallbackOwner myRequests;  // A reply that comes after MarkAsDirty is ignored.
};
