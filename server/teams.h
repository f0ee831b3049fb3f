#pragma once
// The teams in which players wait for their match. Sample players follow every invitation, and are ready at once.

#include "model/team.h"
#include "server/service.h"
#include "teams/records.h"

struct MatchResult;
namespace sim {
class Match;
}

class TeamService : public Service {
 public:
  // For services that found teams of their own. Whoever is added leaves the team that he was in.
  Ref<Team> Make(int32_t gameClassId, GameListType type);
  void AddLeader(const Ref<Team>& team, Player& leader, int32_t faction = -1);  // he gets TEAM_CREATE
  void AddPlayer(const Ref<Team>& team, Player& player, int32_t faction = -1);
  void RemovePlayer(int32_t playerId, TeamPlayerLeaveReason reason = TeamPlayerLeaveReason::OperTeamLeave);
  void RemoveUnannounced(Team& team, int32_t playerId);  // once all have been told; who is away hears of it later
  void Dismiss(const Ref<Team>& team, const Text& key = {}, bool immediately = true);
  void StartMatch(const Ref<Team>& team);
  void Announce(const Team& team, int32_t msgType, const Ref<GSerializable>& msg, int32_t exceptPlayerId = 0);
  Ref<Team> TeamOf(int32_t playerId) const;
  Ref<Team> Find(int32_t teamId) const { return myTeams.Get(teamId); }
  static Ref<TeamPlayerInfo> MakeMember(const Player& player);

  void Publish(const Ref<Team>& team, const Player& leader, const TeamPlayerPublishRequest& req);
  List<Ref<TeamPublishInfo>> FindPublished(const Player& asker, const TeamPlayerGetPublishDataRequest& filter);
  Ref<TeamPublishInfo> PublicationOf(int32_t teamId, const Player& asker) const;
  void AddRobot(const Ref<Team>& team, int32_t faction);
  void UpdateCountDown(const Team& team);  // to its match, as long as all its rows are complete
  bool IsBlockedByTournament(int32_t playerId,
                             GameListType wanted = GameListType::Private) const;  // signed up for one, or in it
  Map<int32_t, int32_t> seatRequests;                                             // by who asks, its holder

  void Started() override;
  void PlayerConnected(Player& player, bool isReconnect) override;
  void PlayerDisconnected(Player& player) override;
  void Step() override;

 private:
  void Seat(const Ref<Team>& team, const Ref<TeamPlayerInfo>& member, int32_t faction);
  void FillHall();
  void Unpublish(const Team& team);
  void Begun(sim::Match& match);  // a boss costs its ticket only now
  void Finished(const MatchResult& result);
  void ReturnFromMatch(Team& team);  // from its match
  void KeepSeat(int32_t playerId);   // for a while, until he is back
  void Drop(int32_t playerId);       // who isn't; he is told of it later
  Map<int32_t, Ref<Team>> myTeams;
  std::vector<Ref<TeamPublishInfo>> myPublished;  // one of each side that can be joined
  Map<int32_t, int64_t> myStarts;                 // of the teams that count down
  Map<int32_t, int64_t> myAway;                   // by player without a link: until when his seat is kept
  Set<int32_t> myDropped;                         // who has lost it since
  int32_t myLastId = 1000, myLastRobot = 0;
  int64_t myNextLook = 0;
};

bool PlaysInTournament(LocalServer& server, int32_t playerId);  // that has begun, until he is out of it
