// What the members of a team ask for: coming and going, seats, and the start.

#include "guilds/competition.h"
#include "model/character_info.h"
#include "model/game_entity_manager.h"
#include "model/game_info.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "server/account.h"
#include "server/challenges.h"
#include "server/game/match.h"
#include "server/relations.h"
#include "server/team_checks.h"

// ---- coming and going

// Whether the leader has blocked the player. In a match between guilds it is the guild that decides, and not a leader.
static bool KeepsOut(LocalServer& server, const Team& team, int32_t playerId) {
  return team.GameType != GameListType::Guild && server.Get<RelationService>().Blocks(team.TeamLeaderId, playerId);
}

// The side of the player's guild in a match between guilds; null when neither side is of it.
static Ref<TeamRow> RowOfOwnGuild(LocalServer& server, const Team& team, const Player& player) {
  for (auto& row : team.RowList) {
    auto leader = server.FindPlayer(row->RowLeaderId);
    if (leader && leader->GuildId > 0 && leader->GuildId == player.GuildId) return row;
  }
  return nullptr;
}

// An error code, or 0 when the player may join the team. Whether it has a free seat is another question, which
// TeamService::AddPlayer asks.
static int32_t CheckJoin(LocalServer& server, const Team& team, const Player& player) {
  auto& teams = server.Get<TeamService>();
  if (teams.IsBlockedByTournament(player.Id, team.GameType))
    return ErrCode::PLAYER_COMPETITION_TEAM_CANNOT_JOIN_NORMAL_TEAM;
  bool isLeadersGuest = teams.leadersGuests.Get(player.Id) == team.Id;  // The leader himself has invited him.
  if (!isLeadersGuest && KeepsOut(server, team, player.Id)) return ErrCode::PLAYER_BE_SHIELD;
  if (auto cup = team.UserData.As<TeamCompetitionData>()) {
    return player.Rank >= CompetitionManager::GetInfo(cup->CompetitionId)->Rank
               ? 0
               : ErrCode::PLAYER_COMPETITION_TEAM_JOIN_RANK_ERROR;
  }
  bool isOfOtherGuild = team.GameType == GameListType::Guild && !RowOfOwnGuild(server, team, player);
  return isOfOtherGuild ? ErrCode::TEAM_PLAYERR_NOT_GUILD_MEMBER : 0;
}

static void Create(TeamService& teams, Player& player, const PlayerTeamCreateRequest& req) {
  Require(!teams.IsBlockedByTournament(player.Id, req.GameType), ErrCode::PLAYER_IN_COMPETITION);
  RequireNotGathering(teams, player);
  Require(IsFoundedByPlayers(req.GameType), ErrCode::GAME_LIST_TYPE_NOT_EXIST);
  RequireOffered(player, req.GameClassId, req.GameType, req.EntryId);
  if (req.GameType == GameListType::Boss) RequireTicket(*teams.server, player, req.CostId);
  auto team = teams.Make(req.GameClassId, req.GameType);
  team->EntryId = req.EntryId;
  team->CostId = req.CostId;
  team->CostCount = req.CostId > 0;  // one ticket, or none
  teams.AddLeader(team, player, req.Faction);
}
ANSWER(PLAYER_TEAM_CREATE, Create)

static auto Join(LocalServer& server, TeamService& teams, Player& player, const PlayerTeamJoinRequest& req) {
  constexpr int32_t kAnyFromHall = -1;  // in place of a team's id
  auto team = teams.Find(req.TeamId);
  if (req.TeamId == kAnyFromHall) {
    auto found = teams.FindPublished(player, *req.condition);
    // He can still choose such a team himself, but isn't led to somebody whom he has blocked.
    auto unwanted = std::ranges::remove_if(
        found, [&](auto& info) { return server.Get<RelationService>().Blocks(player.Id, info->Team->TeamLeaderId); });
    found.erase(unwanted.begin(), unwanted.end());
    Require(!found.empty(), ErrCode::TEAM_NOT_SUITABLE_TEAM);
    auto fits = std::ranges::find_if(found, [&](auto& info) {
      return !info->Team->FindPlayerInfo(player.Id) && CheckJoin(server, *info->Team, player) == 0;
    });
    // If none fits, he is told below what keeps him out of the first one.
    team = (fits == found.end() ? found[0] : *fits)->Team;
  }
  Require(bool(team), ErrCode::TEAM_NOT_EXISTS);
  Require(team->Status == TeamStatus::Idle, ErrCode::TEAM_NOT_IDLE);
  if (team->FindPlayerInfo(player.Id)) return WithTeam<TeamResponse>(team);
  RequireNoError(CheckJoin(server, *team, player));

  bool isOfGuilds = team->GameType == GameListType::Guild;
  teams.AddPlayer(team, player, isOfGuilds ? RowOfOwnGuild(server, *team, player)->Faction : req.Faction);
  teams.leadersGuests.erase(player.Id);
  // An answer to a challenge of his own would take the player out of his guild's team again.
  if (isOfGuilds) server.Get<ChallengeService>().WithdrawChallengeOf(player.Id);
  return WithTeam<TeamResponse>(team);
}
ANSWER(PLAYER_TEAM_JOIN, Join)

static void Leave(TeamService& teams, Player& player) { teams.RemovePlayer(player.Id); }
ANSWER(PLAYER_TEAM_LEAVE, Leave)

static void Invite(LocalServer& server, TeamService& teams, RelationService& relations, Player& player,
                   const PlayerTeamInviteRequest& req) {
  auto team = RequireIdleTeamOf(teams, player);
  auto& guest = server.GetPlayerToChange(req.TargetPlayerId);
  player.AddRecentlyPlayer(guest.Id);  // The player's client has done the same before it sent this request.
  Require(!team->FindPlayerInfo(guest.Id), ErrCode::TEAM_TARGET_ALREADY_IN_TEAM);
  Require(!teams.IsBlockedByTournament(guest.Id, team->GameType), ErrCode::TARGET_PLAYER_IN_COMPETITION);
  Require(!relations.Blocks(guest.Id, player.Id), ErrCode::PLAYER_BE_SHIELD);
  bool isUnwantedFan = guest.BlockFansInvite && relations.IsMereFan(/*fanId=*/player.Id, guest.Id);
  Require(!isUnwantedFan, ErrCode::PLAYER_BLOCK_FANS_INVITE);
  RequireMayPlay(server, guest.Id);
  // Only the leader himself can invite somebody whom he has blocked.
  bool leads = team->TeamLeaderId == player.Id;
  Require(leads || !KeepsOut(server, *team, guest.Id), ErrCode::TEAM_PLAYER_NOT_LEADER);

  int32_t faction = -1;  // any
  if (team->GameType == GameListType::Guild) {
    faction = team->FindSeat(player.Id).row->Faction;
    Require(guest.GuildId == player.GuildId, ErrCode::TEAM_PLAYERR_NOT_GUILD_MEMBER);
  }
  if (auto cup = team->UserData.As<TeamCompetitionData>())
    Require(guest.Rank >= CompetitionManager::GetInfo(cup->CompetitionId)->Rank,
            ErrCode::TEAM_INVITE_TARGET_RANK_NOT_ENOUGH);
  Require(bool(OpenRow(*team, faction)), ErrCode::TEAM_FULL);
  // A sample player has no client that could accept the invitation, so he joins at once, or just doesn't come.
  if (LocalServer::IsSamplePlayer(guest.Id)) {
    if (!SitsWithRealPlayer(teams, guest.Id)) teams.AddPlayer(team, guest, faction);
    return;
  }

  if (leads) teams.leadersGuests[guest.Id] = team->Id;
  constexpr int64_t kPause = 500;  // in ms; clients have the player wait for longer before he asks the same guest again
  auto& lastTime = teams.invitationTimes[player.Id][guest.Id];
  if (!LocalServer::HasPassedSince(lastTime, kPause)) return;  // The guest has just been asked.
  lastTime = LocalServer::Now();
  auto msg = New<PlayerInviteJoinTeamMsg>();
  msg->TeamId = team->Id;
  msg->GameClassId = team->GameClassId;
  msg->GameType = team->GameType;
  msg->Faction = faction;
  msg->PlayerInfo = team->FindPlayerInfo(player.Id);
  guest.AddRecentlyPlayer(player.Id);  // The guest's client does the same when this invitation comes.
  server.PushTo(guest.Id, MsgType::PLAYER_BE_INVITE_GAME, msg);
}
ANSWER(PLAYER_TEAM_INVITE, Invite)

static void Kick(TeamService& teams, Player& player, const PlayerTeamKickRequest& req) {
  auto team = RequireTeamLedBy(teams, player);
  Require(req.TargetPlayerId != player.Id && team->FindPlayerInfo(req.TargetPlayerId), ErrCode::TEAM_MEMBER_NOT_EXISTS);
  // Between guilds each row has a leader of its own, who may not throw out the other guild's players.
  RequireRowLedBy(*team, player, team->FindSeat(req.TargetPlayerId).row);
  // While he is still a member, he hears of it, too.
  teams.Announce(*team, MsgType::TEAM_MEMBER_KICK, WithPlayerId<TeamKickMsg>(req.TargetPlayerId));
  teams.RemoveUnannounced(*team, req.TargetPlayerId);
}
ANSWER(PLAYER_TEAM_KICK, Kick)

static void AddRobot(TeamService& teams, Player& player, const PlayerTeamAddRobotRequest& req) {
  auto team = RequireTeamLedBy(teams, player);
  Require(team->IsPrivate());  // Elsewhere robots come by themselves, and a robot must not pass for a friend.
  RequireRowLedBy(*team, player, team->GetRow(req.Faction));
  teams.AddRobot(team, req.Faction);
}
ANSWER(PLAYER_TEAM_ADD_ROBOT, AddRobot)

// The leader takes the whole team to another game. It keeps its id, but gets the rows of that game. Only scripts of a
// client ask for this.
static void Transfer(TeamService& teams, Player& player, const PlayerTeamTransferRequest& req) {
  auto team = RequireTeamLedBy(teams, player);
  auto type = req.IsPrivate ? GameListType::Private : GameListType::Joy;
  // The team of a cup or a challenge has its game from the server.
  Require(IsFoundedByPlayers(team->GameType), ErrCode::GAME_LIST_TYPE_NOT_EXIST);
  RequireOffered(player, req.GameClassId, type);
  auto next = teams.Make(req.GameClassId, type);
  Require(next->GetMaxPlayerCount(/*includeAudience=*/false) >= team->Members().Count(), ErrCode::TEAM_FULL);
  next->Id = team->Id;
  next->TeamLeaderId = team->TeamLeaderId;
  constexpr int32_t kAnyRow = -1;
  for (auto& member : team->Members()) next->AddMember(member, kAnyRow);
  *team = *next;  // The record itself is changed, as the service and the hall's list refer to it.
  teams.Announce(*team, MsgType::TEAM_TRANSFER, WithTeam<TeamTransferMsg>(team));
}
ANSWER(PLAYER_TEAM_TRANSFER, Transfer)

// ---- seats

// The player moves to another seat of his team, which is free.
static void Sit(TeamService& teams, Player& player, const PlayerTeamSitRequest& req) {
  auto team = RequireIdleTeamOf(teams, player);
  auto row = team->GetRow(req.Faction);
  Require(row && req.Index >= 0 && req.Index < row->PlayerCount, ErrCode::TEAM_SIT_FAILED);
  bool hasMoved = team->Sit(player.Id, req.Faction, req.Index);  // false when somebody sits there
  Require(hasMoved, ErrCode::TEAM_SIT_FAILED);
  teams.DropSeatRequestsOf(player.Id);
  auto msg = WithPlayerId<TeamPlayerSitMsg>(player.Id);
  msg->Faction = req.Faction;
  msg->Index = req.Index;
  teams.Announce(*team, MsgType::TEAM_SIT, msg);
}
ANSWER(PLAYER_TEAM_SIT, Sit)

// Whoever holds a seat exchanges it with the player who has asked for it.
static void Swap(TeamService& teams, Team& team, int32_t holderId, int32_t askerId) {
  bool hasSwapped = team.Switch(holderId, askerId);
  Require(hasSwapped, ErrCode::TEAM_SIT_FAILED);
  for (int32_t id : {holderId, askerId}) teams.DropSeatRequestsOf(id);
  auto msg = WithPlayerId<TeamPlayerSwitchMsg>(holderId);
  msg->TargetPlayerId = askerId;
  teams.Announce(team, MsgType::TEAM_SWITCH, msg);
}

// The player wants a seat on which another one sits. If that one agrees, his client sends PLAYER_TEAM_SWITCH.
static void AskSit(LocalServer& server, TeamService& teams, Player& player, const PlayerTeamSitRequest& req) {
  auto team = RequireIdleTeamOf(teams, player);
  auto row = team->GetRow(req.Faction);
  auto holder = row ? row->PlayerDict.Get(req.Index) : nullptr;
  Require(bool(holder), ErrCode::TEAM_POS_EMPTY);
  if (!IsRealPlayer(*holder)) return Swap(teams, *team, holder->PlayerId, player.Id);  // Nobody need be asked.
  teams.seatRequests[player.Id].Add(holder->PlayerId);
  server.PushTo(holder->PlayerId, MsgType::TEAM_ASK_SIT, WithPlayerId<TeamPlayerAskSitMsg>(player.Id));
}
ANSWER(PLAYER_TEAM_ASK_SIT, AskSit)

// The player gives his seat to somebody who has asked him for it.
static void Switch(TeamService& teams, Player& player, const PlayerTeamSwitchRequest& req) {
  int32_t askerId = req.TargetPlayerId;
  bool wantsThisSeat = teams.seatRequests.Get(askerId).contains(player.Id);
  Require(wantsThisSeat, ErrCode::TEAM_SIT_FAILED);
  Swap(teams, *RequireIdleTeamOf(teams, player), /*holderId=*/player.Id, askerId);
}
ANSWER(PLAYER_TEAM_SWITCH, Switch)

// The leader opens a row for members who only want to watch the match.
static void AddAudience(TeamService& teams, Player& player) {
  auto team = RequireTeamLedBy(teams, player);
  Require(team->CanHasAudience());
  team->SetAudience(true);
  teams.Announce(*team, MsgType::TEAM_ADD_AUDIENCE_FACTION, New<TeamAddAudienceFactionMsg>());
}
ANSWER(PLAYER_TEAM_ADD_AUDIENCE_FACTION, AddAudience)

// The leader closes the row of those who only watch. Whoever sits there loses his place in the team.
static void RemoveAudience(TeamService& teams, Player& player) {
  auto team = RequireTeamLedBy(teams, player);
  Require(!team->FindSeat(player.Id).row->IsAudience(), ErrCode::TEAM_REMOVE_AUDIENCE_FACTION_LEADER_IS_AUDIENCE);
  for (auto& member : team->Members())  // a copy, as members are removed
    if (team->FindSeat(member->PlayerId).row->IsAudience())
      teams.RemovePlayer(member->PlayerId, TeamPlayerLeaveReason::RemoveAudience);
  team->SetAudience(false);
  teams.Announce(*team, MsgType::TEAM_REMOVE_AUDIENCE_FACTION, New<TeamRemoveAudienceFactionMsg>());
}
ANSWER(PLAYER_TEAM_REMOVE_AUDIENCE_FACTION, RemoveAudience)

// ---- starting

// The team needn't be idle: a player who has left its match early can get ready for the next one.
static void Ready(TeamService& teams, Player& player, const PlayerTeamReadyRequest& req) {
  teams.SetReady(*RequireTeamOf(teams, player), player.Id, req.Ready);
}
ANSWER(PLAYER_TEAM_READY, Ready)

// The leader of a row says that it is complete, or takes that back. A row without real players follows him. Teams whose
// rows have leaders have no audience, so each row is a side of the match.
static void CompleteRow(TeamService& teams, Player& player, const BoolRequest& req) {
  auto team = RequireTeamLedBy(teams, player);
  Require(HasRowLeaders(*team));
  auto ownRow = team->FindSeat(player.Id).row;
  bool isSomebodyAway = std::ranges::any_of(ownRow->PlayerDict, [&](auto& seat) {
    return IsRealPlayer(*seat.second) && !teams.server->IsOnline(seat.second->PlayerId);
  });
  Require(!req.Val || !isSomebodyAway, ErrCode::TEAM_NOT_ALL_READY);

  for (auto& row : team->RowList) {
    bool follows = std::ranges::none_of(row->PlayerDict, [](auto& seat) { return IsRealPlayer(*seat.second); });
    if (row != ownRow && !follows) continue;
    row->RowComplete = req.Val;
    auto msg = New<IntListMsg>();
    msg->ValList = {row->Faction, req.Val};
    teams.Announce(*team, MsgType::TEAM_ROW_COMPLETE, msg);
  }
  teams.UpdateCountDown(*team);
}
ANSWER(PLAYER_TEAM_ROW_COMPLETE, CompleteRow)

static void StartTeam(TeamService& teams, Player& player) {
  auto team = RequireTeamLedBy(teams, player);
  // A cup begins by itself, and so does a match once both sides have said that they are complete.
  Require(team->GameType != GameListType::Competition && !HasRowLeaders(*team), ErrCode::TEAM_NOT_ALL_READY);
  Require(team->IsAllReady(), ErrCode::TEAM_NOT_ALL_READY);
  // Perhaps everybody sits in the audience, and nobody would play.
  Require(team->GetPlayerCount(/*includeAudience=*/false, /*includeRobot=*/false) > 0, ErrCode::TEAM_NO_PLAYER);
  // The room may have outlived the day on which its game is open. RequireOffered would also ask whether the leader
  // could choose this game himself. He needn't, as he may have inherited the room from a friend of a higher level.
  RequireNoError(CheckStillOpen(*team));
  teams.StartMatch(team);
}
ANSWER(PLAYER_TEAM_START_GAME, StartTeam)

static void StartAlone(TeamService& teams, GameService& games, AccountService& accounts, Player& player,
                       const PlayerStartGameRequest& req) {
  constexpr int32_t kTryOut = 24;  // the game in which a player tries a hero; it stands in no list
  // A boss costs a ticket, and only a team's leader can pay that.
  Require(req.GameType != GameListType::Boss, ErrCode::PLAYER_GAME_TICKET_NOT_ENOUGH);
  Require(IsFoundedByPlayers(req.GameType), ErrCode::GAME_LIST_TYPE_NOT_EXIST);
  if (req.GameClassId != kTryOut) RequireOffered(player, req.GameClassId, req.GameType, req.EntryId);
  Require(!teams.IsBlockedByTournament(player.Id), ErrCode::PLAYER_IN_COMPETITION);
  RequireNotGathering(teams, player);

  bool needsLesson = accounts.NeedsLesson(player.Id);
  MatchOrder order{
      .gameClassId = req.GameClassId, .seats = {{player.Id}}, .listType = req.GameType, .entryId = req.EntryId};
  auto& match = games.CreateMatch(needsLesson ? AccountService::LessonFor(player.Id) : order);
  teams.RemovePlayer(player.Id);  // Not before: if the match is refused, he stays in his team.
  if (needsLesson) return;        // The lesson has come in place of the match that he wanted.

  // In training he may try a hero that he doesn't own.
  auto hero = GameEntityManager::GetInfo<CharacterInfo>(req.CharacterClassId);
  if (!hero || !hero->IsPlayer || match.info.GameType != GameType::TrainingNovice) return;
  auto& seat = *match.SeatOf(player.Id);
  seat.player->CharacterClassId = req.CharacterClassId;
  seat.lineUp[0] = req.CharacterClassId;
  match.ConfirmChoice(seat);
}
ANSWER(PLAYER_START_GAME, StartAlone)
