#pragma once
// The teams in which players wait for their match. Sample players follow every invitation, and are ready at once.

#include "model/team.h"
#include "server/service.h"
#include "teams/records.h"

struct MatchResult;

class TeamService : public Service {
 public:
  // For services that found teams of their own. Whoever is added leaves the team that he was in.
  Ref<Team> Make(int32_t gameClassId, GameListType type);
  void Open(const Ref<Team>& team, Player& leader, int32_t faction = -1);  // he gets TEAM_CREATE
  void Add(const Ref<Team>& team, Player& player, int32_t faction = -1);
  void Remove(int32_t playerId, TeamPlayerLeaveReason reason = TeamPlayerLeaveReason::OperTeamLeave);
  void Dismiss(const Ref<Team>& team, const Text& key = {}, bool immediately = true);
  void StartMatch(const Ref<Team>& team);
  void Tell(const Team& team, int32_t msgType, const Ref<GSerializable>& msg, int32_t but = 0);
  Ref<Team> TeamOf(int32_t playerId) const;
  Ref<Team> Find(int32_t teamId) const { return myTeams.Get(teamId); }
  static Ref<TeamPlayerInfo> MemberOf(const Player& player);

  void Publish(const Ref<Team>& team, const Player& leader, const TeamPlayerPublishRequest& req);
  List<Ref<TeamPublishInfo>> Published(const Player& asker, const TeamPlayerGetPublishDataRequest& filter);
  Ref<TeamPublishInfo> PublicationOf(int32_t teamId) const { return myPublished.Get(teamId); }
  void AddRobot(const Ref<Team>& team, int32_t faction);
  void CountDown(const Team& team);  // to its match, as long as all its rows are complete

  void Started() override;
  void Entered(Player& player, bool again) override;
  void Left(Player& player) override;
  void Step() override;

 private:
  void Seat(const Ref<Team>& team, const Ref<TeamPlayerInfo>& member, int32_t faction);
  void FillHall();
  void Finished(const MatchResult& result);
  Map<int32_t, Ref<Team>> myTeams;
  Map<int32_t, Ref<TeamPublishInfo>> myPublished;
  Map<int32_t, int64_t> myStarts;  // of the teams that count down
  Set<int32_t> myDropped;          // who lost his team with his link
  int32_t myLastId = 1000, myLastRobot = 0;
  int64_t myNextLook = 0;
};
