#include "server/teams.h"

#include <map>

#include "collection/records.h"
#include "model/game_info.h"
#include "model/game_manager.h"
#include "net/net_clock.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/source_operate.h"
#include "server/account.h"
#include "server/bans.h"
#include "server/game/game_service.h"
#include "server/game/match.h"
#include "server/guilds.h"
#include "server/mail.h"
#include "server/rewards.h"
#include "server/team_checks.h"
#include "server/tournaments.h"
#include "teams/game_lists.h"

SERVICE(TeamService)

// A robot in a team plays the part of a sample player. Its id is this plus the sample player's.
static constexpr int32_t kFirstRobotId = 2'000'000;

// ---- members

void CopyProfile(const Player& player, GamePlayerInfo& info) {
  info.PlayerId = player.Id;
  info.Name = player.Name;
  info.Icon = player.Icon;
  info.Gender = player.Gender;
  info.Level = player.Level;
  info.Rank = player.Rank;
  info.Score = player.Score();
  info.Season = player.Season;
  info.Title = player.Title;
  info.GuildId = player.GuildId;
}

// Copies what the members of a team see of each other.
static void Describe(TeamPlayerInfo& member, const Player& player) {
  CopyProfile(player, member);
  member.CharacterClassId = player.GetSelectedSkin(player.CharacterClassId);  // as he is seen in a match
}

// Returns whether any member looks different now.
static bool UpdateProfiles(LocalServer& server, const Team& team) {
  bool hasChanged = false;
  for (auto& member : team.Members()) {
    auto player = server.FindPlayer(member->PlayerId);
    if (!player) continue;  // a robot
    auto before = Clone(member);
    Describe(*member, *player);
    hasChanged |= !SameRecord(before.get(), member.get());
  }
  return hasChanged;
}

Ref<TeamPlayerInfo> TeamService::MakeMember(const Player& player) {
  auto member = New<TeamPlayerInfo>();
  Describe(*member, player);
  member->Ready = LocalServer::IsSamplePlayer(player.Id);  // Real players say themselves when they are.
  return member;
}

Ref<Team> TeamService::TeamOf(int32_t playerId) const {
  for (auto& [id, team] : myTeams)
    if (team->FindPlayerInfo(playerId)) return team;
  return nullptr;
}

void TeamService::Announce(const Team& team, int32_t msgType, const Ref<GSerializable>& msg, int32_t exceptPlayerId) {
  for (auto& member : team.Members())
    if (member->PlayerId != exceptPlayerId) server->PushTo(member->PlayerId, msgType, msg);
}

Ref<Team> TeamService::Make(int32_t gameClassId, GameListType type) {
  auto game = GameManager::GetGameInfo(gameClassId);
  Require(bool(game));
  RequireListed(gameClassId, type);
  auto team = New<Team>();
  team->Id = ++saved.LastId;
  team->GameClassId = gameClassId;
  team->GameType = type;
  team->CreateTime = LocalServer::Now();

  auto addRow = [&](int32_t playerCount) {
    int32_t faction = team->RowList.Count();
    auto& row = team->RowList.emplace_back(New<TeamRow>());
    row->Faction = faction;
    row->PlayerCount = playerCount;
  };
  auto& sides = game->FactionPlayerCount;  // the number of players by side
  if (!team->IsPrivate()) {
    addRow(sides[0]);  // The team is only one side of its match. Private rooms, duels and guilds have all sides in one.
  } else if (sides.size() <= 2) {
    for (int32_t playerCount : sides) addRow(playerCount);
  } else {
    // All wait in one row, in which those who sit next to each other are a side: see SideOf.
    constexpr int32_t kMostInOneRow = 10;
    addRow(std::min(game->MaxPlayerCount, kMostInOneRow));
  }
  return team;
}

void TeamService::AddLeader(const Ref<Team>& team, Player& leader, int32_t faction) {
  AddPlayer(team, leader, faction);
  server->PushTo(leader.Id, MsgType::TEAM_CREATE, WithTeam<TeamCreateMsg>(team));
}

void TeamService::AddPlayer(const Ref<Team>& team, Player& player, int32_t faction) {
  bool isInMatch = server->Get<GameService>().ResumableClassId(player.Id) != 0;  // or could go back into one
  Require(!isInMatch, ErrCode::PLAYER_IN_GAME);
  auto row = OpenRow(*team, faction);
  Require(bool(row), ErrCode::TEAM_FULL);
  RemovePlayer(player.Id, TeamPlayerLeaveReason::OperTeamJoin);
  myTeams[team->Id] = team;  // A new team is known from its first member on.
  Seat(team, MakeMember(player), row->Faction);
}

// The guild for which a side of the team fights in a match between two guilds; 0 while nobody leads the side.
static int32_t GuildOf(const Team& team, const TeamRow& row) {
  auto leader = team.FindPlayerInfo(row.RowLeaderId);
  return leader ? leader->GuildId : 0;
}

// The robot shows the name and the look of the sample player whom one will meet in the match.
void TeamService::AddRobot(const Ref<Team>& team, int32_t faction) {
  Require(bool(OpenRow(*team, faction)), ErrCode::TEAM_ROW_FULL);
  bool isOfGuilds = team->GameType == GameListType::Guild;
  int32_t rivalGuildId = isOfGuilds ? GuildOf(*team, *team->GetRow(1 - faction)) : 0;
  auto isFree = [&](int32_t id) {
    return !team->FindPlayerInfo(id) && !team->FindPlayerInfo(kFirstRobotId + id) &&
           !IsOfGuild(*server, id, rivalGuildId);
  };
  int32_t sampleId = 0;
  // The sample players take turns: the search goes on behind the last one that was found.
  for (int32_t tries = 0; tries < LocalServer::kSampleCount; ++tries) {
    ++myLastRobot;
    sampleId = LocalServer::kFirstSampleId + myLastRobot % LocalServer::kSampleCount;
    if (isFree(sampleId)) break;
  }
  Require(isFree(sampleId), ErrCode::TEAM_ROW_FULL);  // The search may have ended without a free one.
  auto robot = MakeMember(server->GetPlayerToChange(sampleId));
  robot->PlayerId = kFirstRobotId + sampleId;
  robot->IsRobot = true;
  robot->Ready = true;
  if (isOfGuilds) robot->GuildId = GuildOf(*team, *team->GetRow(faction));
  Seat(team, robot, faction);
}

// Gives the member the first free seat of this side, or of any for -1, and tells the others.
void TeamService::Seat(const Ref<Team>& team, const Ref<TeamPlayerInfo>& member, int32_t faction) {
  auto seat = team->AddMember(member, faction);
  auto msg = New<TeamPlayerJoinMsg>();
  msg->PlayerInfo = member;
  msg->Faction = seat.row->Faction;
  msg->Index = seat.index;
  Announce(*team, MsgType::TEAM_MEMBER_ADD, msg,
           /*exceptPlayerId=*/member->PlayerId);  // He gets the whole team instead.
}

void TeamService::RemovePlayer(int32_t playerId, TeamPlayerLeaveReason reason, bool wasTold) {
  auto team = TeamOf(playerId);
  if (!team) return;
  bool endsTeam = team->EndsWithout(playerId);
  bool wasRealPlayer = IsRealPlayer(*team->FindPlayerInfo(playerId));
  auto msg = WithPlayerId<TeamPlayerLeaveMsg>(playerId);
  msg->Reason = reason;

  // When a client hears that its player has lost his place in a cup's team, it signs him up again. So it isn't told if
  // he only changes to another team of the cup.
  bool staysInCup = reason == TeamPlayerLeaveReason::OperTeamJoin && team->GameType == GameListType::Competition;
  Announce(*team, MsgType::TEAM_MEMBER_REMOVE, msg, /*exceptPlayerId=*/staysInCup || wasTold ? playerId : 0);
  bool wasLeader = team->TeamLeaderId == playerId;
  RemoveUnannounced(*team, playerId, reason);
  bool hasNoLeader = team->TeamLeaderId == 0;  // Only robots are left, and none of them can lead.
  // Sample players go on without real ones only in teams of their own, as the hall has them.
  bool wasLastRealPlayer = wasRealPlayer && !HasRealPlayer(*team);
  if (endsTeam || hasNoLeader || wasLastRealPlayer) return Dismiss(team, "team_dismissed");
  // Each client looks for the heir by the order in which it has come to know the members, so they may disagree.
  if (wasLeader) ShowMembers(*team);
}

// For a player of whose going the team has been told already.
void TeamService::RemoveUnannounced(Team& team, int32_t playerId, TeamPlayerLeaveReason reason) {
  team.RemoveMember(playerId);
  DropSeatRequestsOf(playerId);
  TellWhenBack(playerId, reason);
}

void TeamService::DropSeatRequestsOf(int32_t playerId) {
  seatRequests.erase(playerId);
  for (auto& [askerId, holderIds] : Map(seatRequests)) {
    seatRequests[askerId].erase(playerId);
    if (seatRequests[askerId].empty()) seatRequests.erase(askerId);
  }
}

// The player's link may be dead without anybody having noticed. His client then hears that he has lost his seat when he
// is back, and why.
void TeamService::TellWhenBack(int32_t playerId, TeamPlayerLeaveReason reason) {
  bool hasClient = server->FindPlayer(playerId) && !LocalServer::IsSamplePlayer(playerId);
  if (hasClient) myLostSeats[playerId] = {.time = NetClock::Now(), .reason = reason};
}

void TeamService::Dismiss(const Ref<Team>& team, const Text& key) {
  // Without a text the team ends because its match or its cup begins. The clients then keep its window until that
  // covers it, and whoever is offline hears of the beginning itself when he is back.
  bool begins = key.empty();
  auto msg = New<TeamDismissMsg>();
  msg->MsgKey = key;
  msg->Immediately = !begins;
  Announce(*team, MsgType::TEAM_DISMISS, msg);
  for (auto& member : team->Members()) {
    DropSeatRequestsOf(member->PlayerId);
    if (!begins) TellWhenBack(member->PlayerId);
  }
  Unpublish(*team);
  myTeams.erase(team->Id);
  myRunningMatches.erase(team->Id);
}

bool TeamService::IsBlockedByTournament(int32_t playerId, GameListType wanted) const {
  auto team = TeamOf(playerId);
  bool isSignedUp = team && team->GameType == GameListType::Competition;
  return PlaysInTournament(*server, playerId) || (isSignedUp && wanted != GameListType::Competition);
}

// ---- into the match and back

// A boss costs the leader one of its tickets, but only once the match has really begun. Who has left before pays
// nothing, and so does who has used his ticket up since the match was made. Then there is no prize either.
void TeamService::ChargeTicket(sim::Match& match) {
  if (match.order.payerId == 0) return;
  auto& leader = server->GetPlayerToChange(match.order.payerId);
  match.isTicketUnpaid = !match.SeatOf(leader.Id) || leader.GetCollectionAmount(match.order.costId) == 0;
  if (match.isTicketUnpaid) return;
  auto cost = New<PlayerCostCollectionMsg>();
  cost->CollectionDict[match.order.costId] = 1;
  cost->SourceOperate = DCSourceOperate::StartGame;
  TakeItems(leader, match.order.costId, /*count=*/1, cost->SourceOperate);
  saved.TicketsInPlay[match.game->Id] = {leader.Id, match.order.costId};
  server->PushTo(leader.Id, MsgType::PLAYER_COST_COLLECTION, cost);
}

// For which side of the match somebody in this row plays. In a private team whose game has more than two sides, all
// wait in one row. Its first seats are the first side, and so on: each seat is a side in "Last One Standing", and each
// pair of neighbours in "Island Rumble".
static int32_t SideOf(const Team& team, const TeamRow& row, int32_t seatIndex) {
  auto& sides = GameManager::GetGameInfo(team.GameClassId)->FactionPlayerCount;
  return team.IsPrivate() && sides.size() > 2 ? seatIndex / sides[0] : row.Faction;
}

// The match that the team has waited for. Its seats are those of the team, without the audience.
MatchOrder TeamService::OrderFor(const Team& team) const {
  bool pays = team.GameType == GameListType::Boss && !LocalServer::IsSamplePlayer(team.TeamLeaderId);
  MatchOrder order{.gameClassId = team.GameClassId,
                   .listType = team.GameType,
                   .costId = team.CostId,
                   .payerId = pays ? team.TeamLeaderId : 0,
                   .entryId = team.EntryId,
                   .isHidden = team.GameType == GameListType::Guild && !team.IsPublicLive,
                   .userData = team.UserData};

  Map<int32_t, int32_t> playersBySide;
  List<int32_t> realPlayers = Empty;
  for (auto& row : team.RowList) {
    if (row->IsAudience()) continue;
    // By their seats, as players of some modes take turns in that order. PlayerDict has them as they have come.
    std::map<int32_t, Ref<TeamPlayerInfo>> membersBySeat(row->PlayerDict.begin(), row->PlayerDict.end());
    int32_t nextSeat = 0;
    for (auto& [index, member] : membersBySeat) {
      // In a match between guilds robots take the free seats, also one before that of a player.
      bool fillsGaps = team.GameType == GameListType::Guild;
      for (; fillsGaps && nextSeat < index; ++nextSeat) order.seats.push_back({.faction = row->Faction});
      nextSeat = index + 1;

      int32_t id = member->PlayerId;
      if (member->IsRobot) {
        // The robot is played as the sample player whose part it has, unless that one has come himself.
        int32_t sampleId = id - kFirstRobotId;
        if (!team.FindPlayerInfo(sampleId)) id = sampleId;
      }
      int32_t side = SideOf(team, *row, index);
      order.seats.push_back({.playerId = id, .faction = side, .teamId = team.Id});
      ++playersBySide[side];
      if (IsRealPlayer(*member)) realPlayers.push_back(member->PlayerId);
    }
  }
  if (realPlayers.size() == 1 && server->Get<AccountService>().NeedsLesson(realPlayers[0]))
    return AccountService::LessonFor(realPlayers[0]);

  if (team.GameType == GameListType::Private) {
    // The players add their robots themselves. Only if they are all on one side, the match gives them rivals: as many
    // as they are.
    order.fillWithRobots = false;
    for (auto& [side, players] : playersBySide) order.factionSizeLimit = std::max(order.factionSizeLimit, players);
  }
  if (team.GameType == GameListType::Guild) {  // Both sides are as large as was agreed.
    order.factionSizeLimit = team.RowList[0]->PlayerCount;
    for (auto& row : team.RowList)
      if (!row->IsAudience()) order.guildIds.push_back(GuildOf(team, *row));
  }
  return order;
}

void TeamService::StartMatch(const Ref<Team>& team) {
  auto order = OrderFor(*team);
  if (order.payerId != 0) RequireTicket(*server, server->GetPlayerToChange(order.payerId), order.costId);
  for (auto& member : team->Members(/*includeAudience=*/false))
    Require(!IsBannedFromMatches(*server, member->PlayerId), ErrCode::PLAYER_SOLO_CHALLENGE_BAN_GAME);
  int32_t gameId = server->Get<GameService>().CreateMatch(order).game->Id;
  myRunningMatches[team->Id] = gameId;
  for (auto& member : team->Members()) {
    myLeftMatch.erase(member->PlayerId);  // That was an earlier match.
    CallIfAudience(*team, member->PlayerId);
  }

  // A player who was quite alone comes back to the lobby itself.
  if (team->GameListConfig()->DismissTeamOnStartGame || team->Members().size() < 2) return Dismiss(team);
  team->Status = TeamStatus::Game;
  team->SetAllInGame(true);
  // For the next match they get ready anew. Clients that hear it of all members at once go on showing for some seconds
  // who was ready, until the match covers the room. Single news would look as if somebody had taken his word back.
  for (auto& member : team->Members())
    if (IsRealPlayer(*member)) member->Ready = false;
  constexpr int32_t kAllMembers = -1;
  Announce(*team, MsgType::TEAM_PLAYER_READY, WithPlayerId<TeamPlayerReadyMsg>(kAllMembers));  // Its Ready is false.
}

// Has the client of a member who sits in the audience watch the team's match.
void TeamService::CallIfAudience(const Team& team, int32_t playerId) {
  if (!team.FindSeat(playerId).row->IsAudience()) return;
  auto call = New<TeamAudienceEnterLiveMsg>();
  call->GameId = myRunningMatches.Get(team.Id);
  server->PushTo(playerId, MsgType::TEAM_AUDIENCE_ENTER_LIVE, call);
}

void TeamService::SetReady(Team& team, int32_t playerId, bool isReady) {
  team.FindPlayerInfo(playerId)->Ready = isReady;
  auto msg = WithPlayerId<TeamPlayerReadyMsg>(playerId);
  msg->Ready = isReady;
  Announce(team, MsgType::TEAM_PLAYER_READY, msg);
}

void TeamService::Started() {
  auto& games = server->Get<GameService>();
  games.OnMatchStarted.Add(this, &TeamService::ChargeTicket);
  games.OnMatchFinished.Add(this, &TeamService::MatchFinished);
  games.OnPlayerLeft.Add(this, [this](int32_t playerId) {
    auto team = TeamOf(playerId);
    if (!team || team->Status != TeamStatus::Game) return;
    myLeftMatch.Add(playerId);  // The player isn't called back into it.
    team->FindPlayerInfo(playerId)->InGame = false;
    ShowMembers(*team);
  });

  // The server has stopped during these boss matches. Whoever has paid a ticket for one gets it back by mail.
  auto lostTickets = std::exchange(saved.TicketsInPlay, Empty);
  for (auto& [gameId, ticket] : lostTickets)
    server->Get<MailService>().Send(ticket.PlayerId, MailSender::System, "mail_ticket", "mail_ticket_text",
                                    {{ticket.ItemId, 1}});
}

void TeamService::PlayerChanged(const Player& player) {
  auto team = TeamOf(player.Id);
  if (team && UpdateProfiles(*server, *team)) ShowMembers(*team);
}

// Sends the team anew to those who are in its room, as there is no push that tells only who plays, or who has another
// name or hero now.
void TeamService::ShowMembers(Team& team) {
  for (auto& member : team.Members())
    if (!member->InGame) server->PushTo(member->PlayerId, MsgType::TEAM_CREATE, WithTeam<TeamCreateMsg>(Ref(&team)));
}

void TeamService::MatchFinished(const MatchResult& result) {
  // The ticket for the match is spent. Only a match that ends with the server gives it back, see Started.
  saved.TicketsInPlay.erase(result.gameId);
  for (auto& seat : result.order.seats) {
    auto team = Find(seat.teamId);
    // If all its members have left this match, the team may be in another one by now.
    if (team && myRunningMatches.Get(team->Id) == result.gameId) ReturnFromMatch(*team);
  }
}

// The team waits in its room again. Who is away now has as long to come back as if he had just lost his link.
void TeamService::ReturnFromMatch(Team& team) {
  if (team.Status == TeamStatus::Idle) return;
  team.Status = TeamStatus::Idle;
  team.SetAllInGame(false);
  ShowMembers(team);
  myRunningMatches.erase(team.Id);
  for (auto& member : team.Members())
    if (IsRealPlayer(*member) && !server->IsOnline(member->PlayerId)) KeepSeat(team, member->PlayerId);
}

// ---- a lost link

// The team waits for a member without a link. He counts as not ready, so that nobody takes him into a match in which he
// can't play. If he is back in time, he is as ready as before.
void TeamService::KeepSeat(Team& team, int32_t playerId) {
  constexpr int64_t kTimeToComeBack = 30'000;  // ms
  bool isReady = team.FindPlayerInfo(playerId)->Ready;
  auto& seat = myAway[playerId];
  seat.until = LocalServer::Now() + kTimeToComeBack;
  // If his seat is kept a second time before he is back, he counts as not ready already.
  seat.wasReady |= isReady;
  if (isReady) SetReady(team, playerId, /*isReady=*/false);
}

void TeamService::PlayerDisconnected(Player& player) {
  if (auto team = TeamOf(player.Id)) KeepSeat(*team, player.Id);
}

// Takes a player out who hasn't come back in time, or has begun anew.
void TeamService::Drop(int32_t playerId) { RemovePlayer(playerId, TeamPlayerLeaveReason::OperTeamLogin); }

void TeamService::PlayerConnected(Player& player, bool isReconnect) {
  bool wasReady = isReconnect && myAway.Get(player.Id).wasReady;
  myAway.erase(player.Id);
  auto team = TeamOf(player.Id);
  // A new login begins without a team, unless that is in a match. His client hears of it with the other members.
  if (team && !isReconnect && team->Status == TeamStatus::Idle) return Drop(player.Id);

  auto* lostSeat = myLostSeats.Find(player.Id);
  if (team) {
    server->PushTo(player.Id, MsgType::TEAM_CREATE, WithTeam<TeamCreateMsg>(team));
    if (wasReady) SetReady(*team, player.Id, /*isReady=*/true);
    // The audience was called when the match began, and the call may have been lost. Who has left the match himself
    // stays in the room. After a new login the player's client has forgotten all that, so he is called in any case.
    auto* watched = server->Get<GameService>().WatchedBy(player.Id);  // It may still be the room's last match.
    bool isWatching = isReconnect && watched && watched->game->Id == myRunningMatches.Get(team->Id);
    bool hasLeft = isReconnect && myLeftMatch.contains(player.Id);
    if (team->Status == TeamStatus::Game && !isWatching && !hasLeft) CallIfAudience(*team, player.Id);
  } else if (lostSeat) {
    auto msg = WithPlayerId<TeamPlayerLeaveMsg>(player.Id);
    msg->Reason = lostSeat->reason;
    server->PushTo(player.Id, MsgType::TEAM_MEMBER_REMOVE, msg);
  }
  myLostSeats.erase(player.Id);
}

// ---- what happens by itself

void TeamService::UpdateCountDown(const Team& team) {
  constexpr int64_t kTimeToStart = 5000;  // ms; until then a row can take its word back
  myStarts.erase(team.Id);
  bool isComplete = std::ranges::all_of(team.RowList, [](auto& row) { return row->RowComplete; });
  if (isComplete) myStarts[team.Id] = LocalServer::Now() + kTimeToStart;
}

void TeamService::Step() {
  // The count-down to the match is over for these teams. One that is refused its match is dismissed.
  for (auto& [id, start] : Map(myStarts)) {  // a copy, as entries are erased; so are those below
    if (LocalServer::Now() < start) continue;
    myStarts.erase(id);
    auto team = Find(id);
    if (team && !Guard([&] { StartMatch(team); })) Dismiss(team, "team_dismissed");
  }

  constexpr int64_t kEveryMs = 2000;  // how often all that follows is done
  if (!LocalServer::HasPassedSince(myLastRound, kEveryMs)) return;
  myLastRound = LocalServer::Now();

  // Once a player's client has heard that he lost his seat, it needn't be told again when he is back.
  for (auto& [playerId, lostSeat] : Map(myLostSeats))
    if (server->HasReceived(playerId, lostSeat.time)) myLostSeats.erase(playerId);

  // Whoever hasn't come back in time loses his seat, but not while his team is in its match.
  for (auto& [playerId, seat] : Map(myAway)) {
    auto team = TeamOf(playerId);
    if (team && (team->Status != TeamStatus::Idle || LocalServer::Now() < seat.until)) continue;
    myAway.erase(playerId);
    if (team) Drop(playerId);
  }

  // New names and ranks of members are shown. A team whose players have all left their match doesn't wait for its end.
  auto& games = server->Get<GameService>();
  for (auto& [id, team] : Map(myTeams)) {
    if (UpdateProfiles(*server, *team)) ShowMembers(*team);
    auto plays = [&](auto& member) { return games.MatchOf(member->PlayerId) != nullptr; };
    if (std::ranges::none_of(team->Members(), plays)) ReturnFromMatch(*team);
    if (team->Status != TeamStatus::Idle) continue;
    // The new season sets everybody back. Stars that the team went on winning before that would be lost.
    if (IsOfEndedSeason(*server, *team))
      Dismiss(team, "battle_pass_season_over");
    else if (LocalServer::IsSamplePlayer(team->TeamLeaderId))
      LeadAsSample(team);
  }
}

// A sample player who leads starts as soon as somebody real has come, and all are ready.
void TeamService::LeadAsSample(const Ref<Team>& team) {
  if (team->GameType == GameListType::Competition) return;  // A cup begins by itself.
  // The game's time in the lobby is over. Its guests read that; an empty room gives way to another one.
  int32_t errCode = HasRealPlayer(*team) ? CheckStillOpen(*team) : CheckOpen(team->GameClassId, team->GameType);
  if (errCode != 0) return Dismiss(team, "GAME_ENTRY_UPDATED");
  if (HasRealPlayer(*team) && team->IsAllReady()) Guard([&] { StartMatch(team); });
}
