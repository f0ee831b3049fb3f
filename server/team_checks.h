#pragma once
// What the requests of teams have in common: who may do what in a team, and which games a team may play.

#include "server/teams.h"

// A member who is neither a robot nor a sample player.
bool IsRealPlayer(const TeamPlayerInfo& member);
bool HasRealPlayer(const Team& team);

// Whether each row of the team has a leader of its own, as in matches between guilds. He rules only his row, and the
// match starts by itself.
bool HasRowLeaders(const Team& team);
// The first row of this faction that has a free seat and hasn't said that it is complete; below 0: of any faction. Null
// when there is none.
Ref<TeamRow> OpenRow(const Team& team, int32_t faction);

// ---- Each of these refuses the request, unless …

Ref<Team> RequireTeamOf(TeamService& teams, const Player& player);      // the player has a team
Ref<Team> RequireIdleTeamOf(TeamService& teams, const Player& player);  // he has one that isn't in its match
// … he leads one that isn't in its match, or his row of it.
Ref<Team> RequireTeamLedBy(TeamService& teams, const Player& player);
// … the leader may change this row. Only where rows have leaders he may not change all.
void RequireRowLedBy(const Team& team, const Player& leader, const Ref<TeamRow>& row);
// … the game is in this list.
void RequireListed(int32_t gameClassId, GameListType type);
// … the lobby offers the player this game in this list at present. `entryId` names an entry of the older page of modes,
// whose game changes with the time; -1 is none.
void RequireOffered(const Player& player, int32_t gameClassId, GameListType type, int32_t entryId = -1);
// … the leader has a ticket for a boss which he hasn't promised to a match that is about to begin.
void RequireTicket(LocalServer& server, const Player& leader, int32_t ticketId);

// Some games are open on certain days only, and the ranked ones take turns. Gives 0 while this one is open, else the
// error code that says why not.
int32_t CheckOpen(int32_t gameClassId, GameListType type);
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
