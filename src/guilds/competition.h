#pragma once
// Tournaments. Players call them cups. The server runs them; the client has their table, the state that it was last
// told, and the requests. In a query, tournament 0 means the one that the player is in.

#include "core/callback.h"
#include "core/table.h"
#include "engine/world.h"
#include "guilds/records.h"
#include "ui/texts/time_span.h"

struct CompetitionInfo {
  int32_t Id = 0;
  int32_t SignUpDuration = 0;  // seconds
  List<int32_t> GameIds;       // class ids of its matches, which take turns
  int32_t Rank = 0;            // the lowest rank with which one may take part
  int32_t DelayEnd = 0;        // seconds from its end to the next sign-up
  // By the stage's name, then by the place: the reward, and a task that the place fulfils.
  Map<Text, List<int32_t>> RewardDict, TaskDict;
  // The schedule of the real servers, which neither the client nor the local server follows.
  DateTime StartTime;
  int32_t Interval = 0, LoopTimes = 0;
  List<int32_t> MatchGroups;
  int32_t MatchCount = 0;
  bool SaveVideo = false;
  DESCRIBE(CompetitionInfo, Id, StartTime, Interval, LoopTimes, SignUpDuration, GameIds, Rank, MatchGroups, MatchCount,
           SaveVideo, DelayEnd, RewardDict, TaskDict)
  COLUMN_NAMES(SignUpDuration = signup_duration)
  Text Notice, Rule;

  int32_t GetGameId(int32_t index) const;
  // The reward for having come so far in the tree. 0 if the table has none, which is logged.
  int32_t GetRewardId(int32_t groupLevelCount, int32_t groupLevel, int32_t nodeLevel) const;
};

struct CompetitionManager {
  static constexpr std::string_view CsvFile = "AssetBundles/Config/competition.csv";
  static constexpr int32_t kRegularId = 100;  // the daily cup, which is a single group
  static constexpr int32_t kPeakId = 200;     // the Peak Cup, whose winners of each group meet in further groups

  static void Init();
  static Ptr<const CompetitionInfo> GetInfo(int32_t id);
  static inline Table<int32_t, CompetitionInfo> InfoDict;
};

struct CompetitionStatusData {
  int32_t CompetitionId = 0;
  CompetitionStatus Status{};
  int32_t SignUpCount = 0;  // players who have signed up
  float Time = 0;           // seconds that the phase had left at InitTime
  int32_t GameClassId = 0;
  DateTime InitTime;

  TimeSpan Age() const;
  TimeSpan TimeLeft() const;  // never below 0
};

class CompetitionStateManager : public MonoSingleton<CompetitionStateManager> {
 public:
  static constexpr int64_t CompetitionStatusDataExpireTime = 10;  // seconds

  MulAction<const CompetitionStatusData&> OnCompetitionStatusUpdate;
  MulAction<> OnPlayerUpdate;

  PlayerCompetitionStatus PlayerStatus{};
  int32_t CompetitionId = 0;
  int64_t EnterGameTime = 0;  // when the player's next match begins; 0 or less while he has no opponent
  int32_t CompetitionTeamId = 0;
  // The groups of one tournament: the player's own, or one whose groups he has looked at since. Absent until they are
  // fetched.
  List<List<Ref<CompGroupBriefInfo>>> GroupBriefLists;
  int32_t GroupsOf = 0;                    // that tournament
  Ref<PlayerCompetitionResultMsg> Result;  // the player's last result, until it is shown
  Map<int32_t, CompetitionStatusData> CompetitionStatusDict;

  static void Init();
  Ptr<const CompetitionStatusData> GetCompetitionStatus(int32_t competitionId) const {
    return CompetitionStatusDict.Find(competitionId);
  }
  void SetCompetitionStatus(int32_t competitionId, const CompetitionStatusResponse& status);
  void SetAllCompetitionStatus(const Map<int32_t, Ref<CompetitionStatusResponse>>& statusDict);
  // Tells the listeners of OnCompetitionStatusUpdate how the tournament stands: what is known if that is new enough,
  // else the server is asked. `force` asks in any case.
  void RefreshCompetitionStatus(int32_t competitionId, bool force);
  void SetPlayerStatus(PlayerCompetitionStatus status, int32_t competitionId);

  void UpdateAllState();
  void CompetitionStart(bool suc);
  // Leaves the tournament for which the player has signed up, together with his team. Who leaves only his team, or is
  // put out of it, stays signed up alone.
  void Withdraw();
  void PopResult();
  // The player was on his way back from the lobby into a match, but doesn't get there or doesn't want to. Opens what
  // the lobby would have opened, and then calls `then`; for anybody else it only does the latter.
  void StayInLobby(Callback<void()> then);
  // Asks where the player's team plays now, and shows that group. `withHierarchy` also fetches the tree of all groups,
  // unless it is known; without it the group's title may be shorter.
  static void OpenOwnGroup(bool withHierarchy, Callback<void(int32_t errCode)> onError, Callback<void()> then = {});

  void Started() override;
  COMPONENT(CompetitionStateManager, Component)

 private:
  void CatchUp();
  void MyEventManager_OnLobbyUIInited();
  // Opens the window of his sign-up or of his group, and the last result. `then` is called when they are there.
  void ShowWhereItStands(Callback<void()> then = {});
  void MyEventManager_BeforeGameApply();
  void OnGameComplete(int32_t winFaction);
  void Instance_OnBeforeKicked();
  int32_t myPlayerId = 0;        // whom all this is about; 0 for nobody
  bool myIsWithdrawing = false;  // The server hasn't answered yet.
  bool myIsOnWayBack = false;    // from the lobby into a match
};

inline CompetitionStateManager& Competition() { return *CompetitionStateManager::Instance(); }

// ---- requests. A refusal is shown, unless the callback takes the error code.

struct OperPlayerCompetitionSignUp {
  static void DoOperation(int32_t competitionId, int32_t competitionIndex, bool needConfirm,
                          Callback<void()> callback = {});
};

struct OperPlayerCompetitionSignUpCancel {
  static void DoOperation(int32_t competitionId, int32_t competitionIndex, Callback<void()> callback = {});
};

struct OperPlayerCompetitionGiveup {
  enum Kind : int32_t { kStartVote = 1, kCastVote, kQueryVote };
  using VoteCallback = Callback<void(const Ref<CompGiveupVoteInfo>&)>;
  static void StartVote(VoteCallback callback = {});
  static void Vote(bool agree, VoteCallback callback = {});
  static void Query(int32_t groupLevel, int32_t groupIndex, VoteCallback callback = {});  // gives null without a vote
};

// `compId` is the tournament's id. `subComId` names a part of it, but is always 0: the client knows no such parts.
struct OperPlayerCompetitionQuery {
  static void QueryPlayerStatus(Callback<void(const CompetitionPlayerStatusResponse&)> callback = {});
  static void QueryCompetitionStatus(int32_t competitionId,
                                     Callback<void(const CompetitionStatusResponse&)> callback = {});
  static void QueryCompetitionStatusAll(Callback<void(const CompetitionStatusAllResponse&)> callback = {});
  // These two also call back after an error. The reply is null then.
  static void QueryCompetitionSubGroup(int32_t compId, int32_t subComId, int32_t groupLevel, int32_t groupIndex,
                                       Callback<void(const Ref<CompetitionGroupResponse>&, int32_t errCode)> callback);
  static void QueryCompetitionSubIndex(int32_t compId, int32_t subComId, bool includeHierarchy,
                                       Callback<void(const Ref<CompetitionIndexResponse>&, int32_t errCode)> callback);
  // Gives the last champions; null if there are none yet.
  static void QueryTop(int32_t competitionId, Callback<void(const Ref<CompGroupResult>&)> callback);
};
