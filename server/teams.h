#pragma once
// The teams in which players wait for their match; players call them rooms. Sample players follow every invitation, and
// are ready at once. teams.cpp has what happens by itself, team_requests.cpp what the members ask for, and
// team_hall.cpp the list of teams that look for players.

#include "server/service.h"
#include "teams/records.h"
#include "teams/team.h"

struct MatchOrder;
struct MatchResult;
namespace sim {
class Match;
}

// Fills in what the others in a team or a match see of a player, such as name, level and rank.
void CopyProfile(const Player& player, GamePlayerInfo& info);

class TeamService : public Service {
 public:
  // ---- for services that found teams of their own

  // A new team without members. It isn't known to this service before its first member is added.
  Ref<Team> Make(int32_t gameClassId, GameListType type);
  // Both take the player out of the team in which he was, and refuse the request when there is no free seat. `faction`
  // is the row in which he gets it; -1 is the first row with a free one. The first player is the leader, and gets
  // TEAM_CREATE.
  void AddLeader(const Ref<Team>& team, Player& leader, int32_t faction = -1);
  void AddPlayer(const Ref<Team>& team, Player& player, int32_t faction = -1);
  void AddRobot(const Ref<Team>& team, int32_t faction);
  // Takes the player out of his team, if he has one, and tells its members. The team may end with that. `wasTold`: he
  // knows it already.
  void RemovePlayer(int32_t playerId, TeamPlayerLeaveReason reason = TeamPlayerLeaveReason::OperTeamLeave,
                    bool wasTold = false);
  // The same, when the members have been told already. `reason` is for a player whose link is dead: he hears it later.
  void RemoveUnannounced(Team& team, int32_t playerId,
                         TeamPlayerLeaveReason reason = TeamPlayerLeaveReason::OperTeamLogin);
  // Ends the team. `key` names the text that its members read, if any.
  void Dismiss(const Ref<Team>& team, const Text& key = {});
  // Sends the team into its match.
  void StartMatch(const Ref<Team>& team);

  // ---- for all services

  Ref<Team> TeamOf(int32_t playerId) const;  // null when the player is in none
  Ref<Team> Find(int32_t teamId) const { return myTeams.Get(teamId); }
  // Pushes a message to all members but one; 0 excepts nobody.
  void Announce(const Team& team, int32_t msgType, const Ref<GSerializable>& msg, int32_t exceptPlayerId = 0);
  // Whether a tournament keeps the player from joining a team of the wanted type: he is signed up, or plays in it.
  bool IsBlockedByTournament(int32_t playerId, GameListType wanted = GameListType::Private) const;

  // The player looks another way. His team sees that at once. Without this call it would do so within two seconds.
  void PlayerChanged(const Player& player);

  // The record by which a player's team knows him.
  static Ref<TeamPlayerInfo> MakeMember(const Player& player);

  // ---- for the requests

  void SetReady(Team& team, int32_t playerId, bool isReady);
  // Where each row has its own leader, the match starts by itself once all rows are complete. Called when that may have
  // changed: it starts the count-down, or stops it.
  void UpdateCountDown(const Team& team);
  Map<int32_t, Set<int32_t>> seatRequests;  // by the player who asks for seats: the players who sit there
  // Drops what the player has asked for, and what others ask of him. Called when he leaves his seat.
  void DropSeatRequestsOf(int32_t playerId);
  // By player: the team to which its leader has invited him. He may come once, even if the leader has blocked him.
  Map<int32_t, int32_t> leadersGuests;
  Map<int32_t, Map<int32_t, int64_t>> invitationTimes;  // by the player who has invited, and his guest; only the last

  // Puts the team on the hall's list. Where each row has its leader, it is only his own row that is listed.
  void Publish(const Ref<Team>& team, const Player& leader, const TeamPlayerPublishRequest& req);
  // The listed teams which the player may see, which fit the filter, and in which a seat is free.
  List<Ref<TeamPublishInfo>> FindPublished(const Player& asker, const TeamPlayerGetPublishDataRequest& filter);
  Ref<TeamPublishInfo> PublicationOf(int32_t teamId, const Player& asker) const;  // null when it isn't listed for him

  struct Ticket {
    int32_t PlayerId = 0;  // who has paid it
    int32_t ItemId = 0;
    DESCRIBE(Ticket, PlayerId, ItemId)
  };
  struct Saved {
    Map<int32_t, Ticket> TicketsInPlay = Empty;  // the tickets of the boss matches that run now, by match
    int32_t LastId = 1000;  // of the newest team. Old calls in the guilds' chats name teams that are gone by now.
    DESCRIBE(Saved, TicketsInPlay, LastId)
  } saved;

  void Started() override;
  void PlayerConnected(Player& player, bool isReconnect) override;
  void PlayerDisconnected(Player& player) override;
  void Step() override;

 private:
  void Seat(const Ref<Team>& team, const Ref<TeamPlayerInfo>& member, int32_t faction);
  void FillHall();
  void Unpublish(const Team& team);
  void ChargeTicket(sim::Match& match);
  MatchOrder OrderFor(const Team& team) const;
  void CallIfAudience(const Team& team, int32_t playerId);
  void MatchFinished(const MatchResult& result);
  void ShowMembers(Team& team);
  void ReturnFromMatch(Team& team);
  void KeepSeat(Team& team, int32_t playerId);
  void Drop(int32_t playerId);
  void TellWhenBack(int32_t playerId, TeamPlayerLeaveReason reason = TeamPlayerLeaveReason::OperTeamLogin);
  void LeadAsSample(const Ref<Team>& team);

  Map<int32_t, Ref<Team>> myTeams;
  std::vector<Ref<TeamPublishInfo>> myPublished;
  Map<int32_t, int64_t> myStarts;  // by team: when its count-down ends
  struct KeptSeat {
    int64_t until = 0;      // by LocalServer::Now
    bool wasReady = false;  // before the player's link was lost
  };
  Map<int32_t, KeptSeat> myAway;  // by player without a link
  struct LostSeat {
    double time = 0;  // by NetClock
    TeamPlayerLeaveReason reason{};
  };
  Map<int32_t, LostSeat> myLostSeats;      // by player whose client may not have heard of it yet
  Map<int32_t, int32_t> myRunningMatches;  // by team: the match that it plays
  Set<int32_t> myLeftMatch;                // players who have left the last match of their team
  int32_t myLastRobot = 0;
  int64_t myLastRound = 0;
};
