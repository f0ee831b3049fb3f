#pragma once
// What the requests of teams have in common: who may do what in a team, and which games a team may play.

#include "server/teams.h"

// A member who is neither a robot nor a sample player.
bool IsRealPlayer(const TeamPlayerInfo& member);
bool HasRealPlayer(const Team& team);
// Whether a real player is in the team of this sample player, who then doesn't leave it for somebody else. The one who
// asks him, `askerId`, doesn't count.
bool SitsWithRealPlayer(TeamService& teams, int32_t sampleId, int32_t askerId = 0);

// Whether each row of the team has a leader of its own, as in matches between guilds. He rules only his row, and the
// match starts by itself.
bool HasRowLeaders(const Team& team);
// The first row of this side, or of any for -1, that still takes players: it has a free seat, and nobody has said that
// it is complete. Null when there is none.
Ref<TeamRow> OpenRow(const Team& team, int32_t faction);

// ---- what a request needs, or else is refused

// The player's team. Refuses the request when he has none.
Ref<Team> RequireTeamOf(TeamService& teams, const Player& player);
// The same, but also refuses the request while the team is in its match.
Ref<Team> RequireIdleTeamOf(TeamService& teams, const Player& player);
// The team that the player leads, or in which he leads his row. Refuses the request if he does neither, or if the team
// is in its match.
Ref<Team> RequireTeamLedBy(TeamService& teams, const Player& player);
// Refuses the request unless the leader may change this row. Where rows have leaders, each has only his own, until he
// has said that it is complete.
void RequireRowLedBy(const Team& team, const Player& leader, const Ref<TeamRow>& row);
// Refuses a game that isn't in this list.
void RequireListed(int32_t gameClassId, GameListType type);
// Refuses the request unless the lobby offers the player this game in this list now. `entryId` names an entry of the
// older page of modes, whose game changes with the time; -1 is none.
void RequireOffered(const Player& player, int32_t gameClassId, GameListType type, int32_t entryId = -1);
// Refuses the request unless the leader has such a ticket for a boss, and hasn't promised it to a match that is about
// to begin.
void RequireTicket(LocalServer& server, const Player& leader, int32_t ticketId);

// Refuses to call somebody into a match who is barred from matches or, as a minor, has played enough today.
void RequireMayPlay(LocalServer& server, int32_t playerId, bool isOfGuild = false);
// Refuses to begin something else while the player's guild gathers for its match: he would lose his seat there.
void RequireNotGathering(TeamService& teams, const Player& player);

// Some games are open on certain days only, and the ranked ones take turns. Gives 0 while this one is open, else the
// error code that says why not.
int32_t CheckOpen(int32_t gameClassId, GameListType type);
// The same for a team that was founded while its game was open. Only the day counts: a ranked team stays ranked when it
// is another game's turn, as it couldn't change its game.
int32_t CheckStillOpen(const Team& team);
// Whether this is a ranked team whose players are all still in a season that has ended. They begin the new one in the
// lobby, but not while their room is open.
bool IsOfEndedSeason(LocalServer& server, const Team& team);
// False for the teams of cups and challenges, which the server founds itself.
bool IsFoundedByPlayers(GameListType type);

template <class Msg>
Ref<Msg> WithPlayerId(int32_t playerId) {
  auto msg = New<Msg>();
  msg->PlayerId = playerId;
  return msg;
}

template <class Msg>
Ref<Msg> WithTeam(const Ref<Team>& team) {
  auto msg = New<Msg>();
  msg->Team = team;
  return msg;
}
