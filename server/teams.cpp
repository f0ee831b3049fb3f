#include "server/teams.h"

#include "battle/modes/boss_manager.h"
#include "collection/records.h"
#include "core/illegal_words.h"
#include "guilds/competition.h"
#include "model/character_info.h"
#include "model/game_entity_manager.h"
#include "model/game_info.h"
#include "model/game_manager.h"
#include "progression/function_limits.h"
#include "progression/player_rank_manager.h"
#include "protocol/text_utils.h"
#include "server/account.h"
#include "server/game/game_service.h"
#include "server/game/match.h"
#include "server/rewards.h"
#include "server/social.h"
#include "teams/game_lists.h"

SERVICE(TeamService)

namespace {

constexpr int32_t kFirstRobotId = 2'000'000;  // plus that of the sample player whose part it plays

bool IsRealPlayer(const TeamPlayerInfo& member) {
  return !member.IsRobot && !LocalServer::IsSamplePlayer(member.PlayerId);
}

bool HasRealPlayer(const Team& team) {
  return std::ranges::any_of(team.Members(), [](auto& member) { return IsRealPlayer(*member); });
}

// The first with a free seat that hasn't said it is complete; below 0: of any side.
Ref<TeamRow> OpenRow(const Team& team, int32_t faction) {
  for (auto& row : team.RowList)
    if ((faction < 0 || row->Faction == faction) && !row->IsFull() && !row->RowComplete) return row;
  return nullptr;
}

bool LedByRows(const Team& team) { return team.GameListConfig()->TeamLeaderType == TeamLeaderType::RowLeader; }

Ref<Team> RequireIdleTeamOf(TeamService& teams, const Player& player) {
  auto team = teams.TeamOf(player.Id);
  Require(bool(team), ErrCode::TEAM_NOT_EXISTS);
  Require(team->Status == TeamStatus::Idle, ErrCode::TEAM_NOT_IDLE);
  return team;
}

Ref<Team> RequireTeamLedBy(TeamService& teams, const Player& player) {
  auto team = RequireIdleTeamOf(teams, player);
  Require(
      team->TeamLeaderId == player.Id || (LedByRows(*team) && team->FindSeat(player.Id).row->RowLeaderId == player.Id),
      ErrCode::TEAM_PLAYER_NOT_LEADER);
  return team;
}

// Where each row has its leader he rules only that one, and only until it is complete.
void RequireRule(const Team& team, const Player& leader, const Ref<TeamRow>& row) {
  if (!LedByRows(team)) return;
  Require(row == team.FindSeat(leader.Id).row, ErrCode::TEAM_PLAYER_NOT_ROW_LEADER);
  Require(!row->RowComplete, ErrCode::TEAM_ROW_COMPLETED);
}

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

void SetReady(TeamService& teams, Team& team, int32_t playerId, bool ready) {
  team.FindPlayerInfo(playerId)->Ready = ready;
  auto msg = WithPlayerId<TeamPlayerReadyMsg>(playerId);
  msg->Ready = ready;
  teams.Announce(team, MsgType::TEAM_PLAYER_READY, msg);
}

void Swap(TeamService& teams, Team& team, int32_t playerId, int32_t targetId) {
  Require(team.Switch(playerId, targetId), ErrCode::TEAM_SIT_FAILED);
  auto msg = WithPlayerId<TeamPlayerSwitchMsg>(playerId);
  msg->TargetPlayerId = targetId;
  teams.Announce(team, MsgType::TEAM_SWITCH, msg);
}

}  // namespace

static void RequireListed(int32_t gameClassId, GameListType type) {
  auto list = GameListManager::GetGameListConfig(type);
  Require(list && list->GameList.contains(gameClassId), ErrCode::GAME_NOT_IN_GAME_LIST);
}

static Ptr<const GameEntryInfo2> EntryOf(int32_t gameClassId) {
  for (auto* ids : {&GameEntryManager2::RankingEntryIds, &GameEntryManager2::JoyEntryIds})
    for (int32_t id : *ids)
      if (auto entry = GameEntryManager2::GetGameEntfyInfo(id); entry->GameClassId == gameClassId) return entry;
  return nullptr;
}

// What the lobby offers by entries is open on their days only, and ranked in its turn.
static void RequireOffered(const Player& player, int32_t gameClassId, GameListType type, int32_t entryId = -1) {
  RequireListed(gameClassId, type);
  Require(!FunctionLimitManager::IsGameLimit(&player, gameClassId), ErrCode::PLAYER_FUNCTION_LIMIT);
  if (!GameListManager::GetGameListConfig(type)->EnterByEntry) return;
  if (auto timed = GameEntryManager::GetGameEntfyInfo(entryId))
    return Require(timed->GameListType == type && GameEntryManager::GetCurrentGameId(entryId) == gameClassId,
                   ErrCode::GAME_ENTRY_UPDATED);
  auto entry = EntryOf(gameClassId);
  Require(bool(entry), ErrCode::GAME_ENTRY_NOT_EXIST);
  Require(GameEntryManager2::IsOpen(*entry, TimeManager::GetServerLocalDateTime()), ErrCode::GAME_ENTRY_NOT_OPEN);
  Require(type != GameListType::Ranking || GameEntryManager2::GetCurrentGameListType(entry->Id) == type,
          ErrCode::GAME_ENTRY_UPDATED);
}

// The servers found the teams of cups and challenges themselves.
static bool IsFoundedByPlayers(GameListType type) {
  return type != GameListType::Solo && type != GameListType::Guild && type != GameListType::Competition;
}

static void Describe(TeamPlayerInfo& member, const Player& player) {
  member.Name = player.Name;
  member.Icon = player.Icon;
  member.Gender = player.Gender;
  member.CharacterClassId = player.CharacterClassId;
  member.Level = player.Level;
  member.Rank = player.Rank;
  member.Score = player.Score();
  member.Season = player.Season;
  member.Title = player.Title;
  member.GuildId = player.GuildId;
}

Ref<TeamPlayerInfo> TeamService::MakeMember(const Player& player) {
  auto member = New<TeamPlayerInfo>();
  member->PlayerId = player.Id;
  Describe(*member, player);
  member->Ready = LocalServer::IsSamplePlayer(player.Id);
  return member;
}

Ref<Team> TeamService::TeamOf(int32_t playerId) const {
  for (auto& [id, team] : myTeams)
    if (team->FindPlayerInfo(playerId)) return team;
  return nullptr;
}

void TeamService::Announce(const Team& team, int32_t msgType, const Ref<GSerializable>& msg, int32_t but) {
  for (auto& member : team.Members())
    if (member->PlayerId != but) server->PushTo(member->PlayerId, msgType, msg);
}

// A private team has a row for each side of its game, any other only its own.
Ref<Team> TeamService::Make(int32_t gameClassId, GameListType type) {
  auto game = GameManager::GetGameInfo(gameClassId);
  Require(bool(game));
  RequireListed(gameClassId, type);
  auto team = New<Team>();
  team->Id = ++myLastId;
  team->GameClassId = gameClassId;
  team->GameType = type;
  team->CreateTime = LocalServer::Now();
  auto& sides = game->FactionPlayerCount;
  // Where each plays for himself, all wait in one row.
  bool eachAlone = sides.size() > 2;
  for (int32_t faction = 0; faction < (team->IsPrivate() && !eachAlone ? sides.Count() : 1); ++faction) {
    auto& row = team->RowList.emplace_back(New<TeamRow>());
    row->Faction = faction;
    row->PlayerCount = team->IsPrivate() && eachAlone ? std::min(game->MaxPlayerCount, 10) : sides[faction];
  }
  return team;
}

void TeamService::AddLeader(const Ref<Team>& team, Player& leader, int32_t faction) {
  AddPlayer(team, leader, faction);
  server->PushTo(leader.Id, MsgType::TEAM_CREATE, WithTeam<TeamCreateMsg>(team));
}

void TeamService::AddPlayer(const Ref<Team>& team, Player& player, int32_t faction) {
  Require(server->Get<GameService>().ResumableClassId(player.Id) == 0, ErrCode::PLAYER_IN_GAME);
  auto row = OpenRow(*team, faction);
  Require(bool(row), ErrCode::TEAM_FULL);
  RemovePlayer(player.Id, TeamPlayerLeaveReason::OperTeamJoin);
  myTeams[team->Id] = team;
  Seat(team, MakeMember(player), row->Faction);
}

// It shows whom one will meet in the match.
void TeamService::AddRobot(const Ref<Team>& team, int32_t faction) {
  Require(bool(OpenRow(*team, faction)), ErrCode::TEAM_ROW_FULL);
  auto isFree = [&](int32_t id) { return !team->FindPlayerInfo(id) && !team->FindPlayerInfo(kFirstRobotId + id); };
  int32_t tries = 0, id = 0;
  do id = LocalServer::kFirstSampleId + ++myLastRobot % LocalServer::kSampleCount;
  while (!isFree(id) && ++tries < LocalServer::kSampleCount);
  Require(isFree(id), ErrCode::TEAM_ROW_FULL);
  auto robot = MakeMember(server->GetPlayer(id));
  robot->PlayerId = kFirstRobotId + id;
  robot->IsRobot = robot->Ready = true;
  Seat(team, robot, faction);
}

void TeamService::Seat(const Ref<Team>& team, const Ref<TeamPlayerInfo>& member, int32_t faction) {
  auto seat = team->AddMember(member, faction);
  auto msg = New<TeamPlayerJoinMsg>();
  msg->PlayerInfo = member;
  msg->Faction = seat.row->Faction;
  msg->Index = seat.index;
  Announce(*team, MsgType::TEAM_MEMBER_ADD, msg, member->PlayerId);
}

void TeamService::RemovePlayer(int32_t playerId, TeamPlayerLeaveReason reason) {
  auto team = TeamOf(playerId);
  if (!team) return;
  auto& rules = *team->GameListConfig();
  bool ends = (rules.LeaderDismissTeam && team->TeamLeaderId == playerId) ||
              (rules.RowLeaderDismissTeam && team->FindSeat(playerId).row->RowLeaderId == playerId);
  bool wasPerson = IsRealPlayer(*team->FindPlayerInfo(playerId));
  auto msg = WithPlayerId<TeamPlayerLeaveMsg>(playerId);
  msg->Reason = reason;
  // The client of who is put out of a cup's team signs him up again, which he is in the team that he joins.
  bool staysInCup = reason == TeamPlayerLeaveReason::OperTeamJoin && team->GameType == GameListType::Competition;
  Announce(*team, MsgType::TEAM_MEMBER_REMOVE, msg, staysInCup ? playerId : 0);
  RemoveUnannounced(*team, playerId);
  if (ends || team->TeamLeaderId == 0 || (wasPerson && !HasRealPlayer(*team))) Dismiss(team, "team_dismissed");
}

void TeamService::RemoveUnannounced(Team& team, int32_t playerId) {
  team.RemoveMember(playerId);
  seatRequests.erase(playerId);
  if (myAway.contains(playerId)) myDropped.Add(playerId);
}

void TeamService::Dismiss(const Ref<Team>& team, const Text& key, bool immediately) {
  auto msg = New<TeamDismissMsg>();
  msg->MsgKey = key;
  msg->Immediately = immediately;
  Announce(*team, MsgType::TEAM_DISMISS, msg);
  for (auto& member : team->Members())
    if (!key.empty() && myAway.contains(member->PlayerId)) myDropped.Add(member->PlayerId);
  Unpublish(*team);
  myTeams.erase(team->Id);
}

// ---- into the match and back

// A boss costs the leader one of its tickets.
static void RequireTicket(const Player& leader, int32_t ticketId) {
  Require(BossManager::GetTicketInfo(ticketId) && leader.GetCollectionAmount(ticketId) > 0,
          ErrCode::PLAYER_GAME_TICKET_NOT_ENOUGH);
}

void TeamService::Begun(sim::Match& match) {
  if (match.order.payerId == 0) return;
  auto& leader = server->GetPlayer(match.order.payerId);
  auto cost = New<PlayerCostCollectionMsg>();
  cost->CollectionDict[match.order.costId] = 1;
  cost->SourceOperate = DCSourceOperate::StartGame;
  TakeItems(leader, match.order.costId, 1, cost->SourceOperate);
  server->PushTo(leader.Id, MsgType::PLAYER_COST_COLLECTION, cost);
}

void TeamService::StartMatch(const Ref<Team>& team) {
  bool pays = team->GameType == GameListType::Boss && !LocalServer::IsSamplePlayer(team->TeamLeaderId);
  if (pays) RequireTicket(server->GetPlayer(team->TeamLeaderId), team->CostId);
  MatchOrder order{.gameClassId = team->GameClassId,
                   .listType = team->GameType,
                   .costId = team->CostId,
                   .payerId = pays ? team->TeamLeaderId : 0,
                   .entryId = team->EntryId,
                   .isHidden = team->GameType == GameListType::Guild && !team->IsPublicLive,
                   .userData = team->UserData};
  bool eachAlone = team->IsPrivate() && GameManager::GetGameInfo(team->GameClassId)->FactionPlayerCount.size() > 2;
  List<int32_t> persons = Empty;
  for (auto& row : team->RowList)
    for (auto& [index, member] : row->PlayerDict) {
      if (row->IsAudience()) continue;
      int32_t part = member->PlayerId - kFirstRobotId;  // unless he has come himself
      int32_t id = member->IsRobot && !team->FindPlayerInfo(part) ? part : member->PlayerId;
      order.seats.push_back({id, eachAlone ? -1 : row->Faction, team->Id});
      if (IsRealPlayer(*member)) persons.push_back(member->PlayerId);
    }
  order.fillWithRobots = team->GameType != GameListType::Private;
  if (team->GameType == GameListType::Guild) order.factionSizeLimit = team->RowList[0]->PlayerCount;  // as was agreed
  if (persons.size() == 1 && server->Get<AccountService>().NeedsLesson(persons[0]))
    order = AccountService::LessonFor(persons[0]);
  auto& games = server->Get<GameService>();
  int32_t gameId = games.CreateMatch(order).game->Id;
  auto call = New<TeamAudienceEnterLiveMsg>();
  call->GameId = gameId;
  for (auto& member : team->Members())
    if (team->FindSeat(member->PlayerId).row->IsAudience())
      server->PushTo(member->PlayerId, MsgType::TEAM_AUDIENCE_ENTER_LIVE, call);
  Unpublish(*team);
  // Who was quite alone comes back to the lobby itself.
  if (team->GameListConfig()->DismissTeamOnStartGame || team->Members().size() < 2) return Dismiss(team);
  team->Status = TeamStatus::Game;
  team->SetAllInGame(true);
  for (auto& member : team->Members(false))
    if (IsRealPlayer(*member) && member->Ready) SetReady(*this, *team, member->PlayerId, false);
}

void TeamService::Started() {
  server->Get<GameService>().OnMatchStarted.Add(this, &TeamService::Begun);
  server->Get<GameService>().OnMatchFinished.Add(this, &TeamService::Finished);
}

void TeamService::Finished(const MatchResult& result) {
  for (auto& seat : result.order.seats)
    if (auto team = Find(seat.teamId)) ReturnFromMatch(*team);
}

void TeamService::ReturnFromMatch(Team& team) {
  if (team.Status == TeamStatus::Idle) return;
  team.Status = TeamStatus::Idle;
  team.SetAllInGame(false);
  for (auto& member : team.Members())
    if (IsRealPlayer(*member) && !server->IsOnline(member->PlayerId)) KeepSeat(member->PlayerId);
}

// ---- a lost link

void TeamService::KeepSeat(int32_t playerId) {
  constexpr int64_t kTime = 30'000;
  myAway[playerId] = LocalServer::Now() + kTime;
}

void TeamService::PlayerDisconnected(Player& player) {
  if (TeamOf(player.Id)) KeepSeat(player.Id);
}

void TeamService::Drop(int32_t playerId) {
  RemovePlayer(playerId, TeamPlayerLeaveReason::OperTeamLogin);
  if (!server->IsOnline(playerId)) myDropped.Add(playerId);
}

// A new login begins without a team, unless that is in a match.
void TeamService::PlayerConnected(Player& player, bool isReconnect) {
  myAway.erase(player.Id);
  auto team = TeamOf(player.Id);
  if (team && !isReconnect && team->Status == TeamStatus::Idle) return Drop(player.Id);
  if (team) server->PushTo(player.Id, MsgType::TEAM_CREATE, WithTeam<TeamCreateMsg>(team));
  if (!myDropped.erase(player.Id) || team) return;
  auto msg = WithPlayerId<TeamPlayerLeaveMsg>(player.Id);
  msg->Reason = TeamPlayerLeaveReason::OperTeamLogin;
  server->PushTo(player.Id, MsgType::TEAM_MEMBER_REMOVE, msg);
}

void TeamService::UpdateCountDown(const Team& team) {
  constexpr int64_t kTime = 5000;
  myStarts.erase(team.Id);
  if (std::ranges::all_of(team.RowList, [](auto& row) { return row->RowComplete; }))
    myStarts[team.Id] = LocalServer::Now() + kTime;
}

// A sample player who leads starts as soon as somebody real is ready.
void TeamService::Step() {
  constexpr int64_t kInterval = 2000;
  for (auto& [id, start] : Map(myStarts))
    if (auto team = Find(id); start <= LocalServer::Now() && myStarts.erase(id) && team)
      if (!Guard([&] { StartMatch(team); })) Dismiss(team, "team_dismissed");
  if (LocalServer::Now() < myNextLook) return;
  myNextLook = LocalServer::Now() + kInterval;
  for (auto& [playerId, until] : Map(myAway)) {
    auto team = TeamOf(playerId);
    if (team && (team->Status != TeamStatus::Idle || LocalServer::Now() < until)) continue;
    myAway.erase(playerId);
    if (team) Drop(playerId);
  }
  auto& games = server->Get<GameService>();
  for (auto& [id, team] : Map(myTeams)) {
    for (auto& member : team->Members())
      if (auto player = server->FindPlayer(member->PlayerId)) Describe(*member, *player);
    auto plays = [&](auto& member) { return games.MatchOf(member->PlayerId) != nullptr; };
    if (std::ranges::none_of(team->Members(), plays)) ReturnFromMatch(*team);
    if (team->Status == TeamStatus::Idle && LocalServer::IsSamplePlayer(team->TeamLeaderId) && HasRealPlayer(*team) &&
        team->GameType != GameListType::Competition && team->IsAllReady())
      Guard([&, &team = team] { StartMatch(team); });
  }
}

// ---- the hall

void TeamService::Publish(const Ref<Team>& team, const Player& leader, const TeamPlayerPublishRequest& req) {
  int32_t faction = LedByRows(*team) ? team->FindSeat(leader.Id).row->Faction : -1;
  std::erase_if(myPublished, [&](auto& info) { return info->Team == team && info->Faction == faction; });
  auto& info = *myPublished.emplace_back(New<TeamPublishInfo>());
  info.Team = team;
  info.Name = req.Name;
  info.Type = req.Type;
  info.GuildId = leader.GuildId;
  info.MinGrade = req.MinGrade;
  info.MaxGrade = req.MaxGrade;
  info.Faction = faction;
}

void TeamService::Unpublish(const Team& team) {
  std::erase_if(myPublished, [&](auto& info) { return info->Team.get() == &team; });
}

static bool IsShownTo(const Player& asker, const TeamPublishInfo& info) {
  return info.Type == TeamPublishType::World || info.GuildId == asker.GuildId;
}

Ref<TeamPublishInfo> TeamService::PublicationOf(int32_t teamId, const Player& asker) const {
  for (auto& info : myPublished)
    if (info->Team->Id == teamId && IsShownTo(asker, *info)) return info;
  return nullptr;
}

// Some of the sample players always look for others.
void TeamService::FillHall() {
  constexpr int32_t kTeams = 5, kFirstLeader = LocalServer::kFirstSampleId + LocalServer::kSampleCount - kTeams;
  constexpr GameListType kTypes[] = {GameListType::Ranking, GameListType::Joy, GameListType::Private};
  constexpr const char* kNames[kTeams] = {"冲段位！", "Just for fun", "新手友好", "Need one more", "来来来"};
  for (int32_t n = 0; n < kTeams; ++n) {
    if (TeamOf(kFirstLeader + n)) continue;
    auto type = kTypes[n % std::size(kTypes)];
    auto& games = GameListManager::GetGameListConfig(type)->GameList;
    auto team = Make(games[n % games.size()], type);
    if (team->GetMaxPlayerCount(false) < 2) team = Make(games[0], type);
    auto& leader = server->GetPlayer(kFirstLeader + n);
    myTeams[team->Id] = team;
    Seat(team, MakeMember(leader), -1);
    TeamPlayerPublishRequest req;
    req.Name = kNames[n];
    req.MinGrade = 1;
    req.MaxGrade = PlayerRankManager::MaxGrade;
    Publish(team, leader, req);
  }
}

List<Ref<TeamPublishInfo>> TeamService::FindPublished(const Player& asker,
                                                      const TeamPlayerGetPublishDataRequest& filter) {
  FillHall();
  List<Ref<TeamPublishInfo>> found;
  int32_t grade = PlayerRankManager::CalcGradeByRank(asker.Rank);
  for (auto& info : myPublished)
    if (filter.GameListTypes.contains(info->Team->GameType) && filter.GameClassIds.contains(info->Team->GameClassId) &&
        IsShownTo(asker, *info) && grade >= info->MinGrade && grade <= info->MaxGrade &&
        OpenRow(*info->Team, info->Faction))
      found.push_back(info);
  return found;
}

static void PublishTeam(TeamService& teams, Player& player, const TeamPlayerPublishRequest& req) {
  constexpr int kLongestName = 24;
  auto team = RequireTeamLedBy(teams, player);
  Require(!req.Name.empty(), ErrCode::TEAM_PUBLISH_NAME_EMPTY);
  Require(TextUtils::Length(req.Name) <= kLongestName, ErrCode::TEAM_PUBLISH_NAME_TOO_LONG);
  Require(IllegalWordManager::IsValidName(req.Name), ErrCode::TEAM_PUBLISH_NAME_ILLEGAL);
  Require(req.Type == TeamPublishType::World || player.GuildId > 0, ErrCode::TEAM_PUBLISH_NO_GUILD);
  teams.Publish(team, player, req);
}
ANSWER(PLAYER_TEAM_PUBLISH, PublishTeam)

static auto GetPublishedIds(TeamService& teams, Player& player, const TeamPlayerGetPublishDataRequest& req) {
  auto rep = New<IntArrayResponse>();
  rep->Val = Empty;
  for (auto& info : teams.FindPublished(player, req)) rep->Val.push_back(info->Team->Id);
  return rep;
}
ANSWER(PLAYER_TEAM_GET_PUBLISH_TEAM_IDS, GetPublishedIds)

static auto GetPublished(TeamService& teams, Player& player, const IntArrayRequest& req) {
  auto rep = New<TeamPublishInfoResponse>();
  for (int32_t id : req.ValArray) {
    auto info = teams.PublicationOf(id, player);
    if (!info) continue;
    auto& team = *info->Team;
    auto side = team.GetRow(info->Faction);
    auto& leader = *team.FindPlayerInfo(side ? side->RowLeaderId : team.TeamLeaderId);
    auto& row = *rep->List.emplace_back(New<TeamPublishInfoClient>());
    row.TeamId = id;
    row.Name = info->Name;
    row.Faction = info->Faction;
    row.PlayerCount = team.GetPlayerCount(false, true);
    row.MaxPlayerCount = team.GetMaxPlayerCount(false);
    row.AudienceCount = team.GetAudienceCount();
    row.MaxAudienceCount = team.GetMaxAudienceCount();
    row.LeaderId = leader.PlayerId;
    row.LeaderName = leader.Name;
    row.LeaderRank = leader.Rank;
    row.LeaderIcon = leader.Icon;
    row.LeaderGender = leader.Gender;
    row.GameListType = team.GameType;
    row.GameClassId = team.GameClassId;
    row.IsPrivateLive = team.IsPrivateLive;
  }
  return rep;
}
ANSWER(PLAYER_TEAM_GET_PUBLISH_DATA, GetPublished)

// ---- coming and going

bool TeamService::IsBlockedByTournament(int32_t playerId, GameListType wanted) const {
  auto team = TeamOf(playerId);
  return PlaysInTournament(*server, playerId) ||
         (team && team->GameType == GameListType::Competition && wanted != GameListType::Competition);
}

// An error code, or 0 for a team that he may join. In a guild match each guild has its row.
static int32_t CheckJoin(LocalServer& server, const Team& team, const Player& player, int32_t& faction) {
  if (server.Get<TeamService>().IsBlockedByTournament(player.Id, team.GameType))
    return ErrCode::PLAYER_COMPETITION_TEAM_CANNOT_JOIN_NORMAL_TEAM;
  if (auto cup = team.UserData.As<TeamCompetitionData>())
    return player.Rank >= CompetitionManager::GetInfo(cup->CompetitionId)->Rank
               ? 0
               : ErrCode::PLAYER_COMPETITION_TEAM_JOIN_RANK_ERROR;
  if (team.GameType != GameListType::Guild) return 0;
  for (auto& row : team.RowList) {
    if (auto leader = server.FindPlayer(row->RowLeaderId);
        leader && leader->GuildId > 0 && leader->GuildId == player.GuildId) {
      faction = row->Faction;
      return 0;
    }
  }
  return ErrCode::TEAM_PLAYERR_NOT_GUILD_MEMBER;
}

static void Create(TeamService& teams, Player& player, const PlayerTeamCreateRequest& req) {
  Require(!teams.IsBlockedByTournament(player.Id, req.GameType), ErrCode::PLAYER_IN_COMPETITION);
  Require(IsFoundedByPlayers(req.GameType), ErrCode::GAME_LIST_TYPE_NOT_EXIST);
  RequireOffered(player, req.GameClassId, req.GameType, req.EntryId);
  if (req.GameType == GameListType::Boss) RequireTicket(player, req.CostId);
  auto team = teams.Make(req.GameClassId, req.GameType);
  team->EntryId = req.EntryId;
  team->CostId = req.CostId;
  team->CostCount = req.CostId > 0;
  teams.AddLeader(team, player, req.Faction);
}
ANSWER(PLAYER_TEAM_CREATE, Create)

static auto Join(LocalServer& server, TeamService& teams, Player& player, const PlayerTeamJoinRequest& req) {
  int32_t faction = req.Faction;
  auto team = teams.Find(req.TeamId);
  if (req.TeamId == -1) {
    auto found = teams.FindPublished(player, *req.condition);
    Require(!found.empty(), ErrCode::TEAM_NOT_SUITABLE_TEAM);
    auto fits = std::ranges::find_if(found, [&](auto& info) {
      return !info->Team->FindPlayerInfo(player.Id) && CheckJoin(server, *info->Team, player, faction) == 0;
    });
    team = (fits == found.end() ? found[0] : *fits)->Team;  // or he is told what keeps him out
  }
  Require(bool(team), ErrCode::TEAM_NOT_EXISTS);
  Require(team->Status == TeamStatus::Idle, ErrCode::TEAM_NOT_IDLE);
  if (team->FindPlayerInfo(player.Id)) return WithTeam<TeamResponse>(team);
  if (int32_t errCode = CheckJoin(server, *team, player, faction)) Refuse(errCode);
  teams.AddPlayer(team, player, faction);
  return WithTeam<TeamResponse>(team);
}
ANSWER(PLAYER_TEAM_JOIN, Join)

static void Leave(TeamService& teams, Player& player) { teams.RemovePlayer(player.Id); }
ANSWER(PLAYER_TEAM_LEAVE, Leave)

static void Invite(LocalServer& server, TeamService& teams, RelationService& relations, Player& player,
                   const PlayerTeamInviteRequest& req) {
  auto team = RequireIdleTeamOf(teams, player);
  auto& guest = server.GetPlayer(req.TargetPlayerId);
  player.AddRecentlyPlayer(guest.Id);
  Require(!team->FindPlayerInfo(guest.Id), ErrCode::TEAM_TARGET_ALREADY_IN_TEAM);
  Require(!teams.IsBlockedByTournament(guest.Id, team->GameType), ErrCode::TARGET_PLAYER_IN_COMPETITION);
  Require(!relations.Blocks(guest.Id, player.Id), ErrCode::PLAYER_BE_SHIELD);
  Require(!guest.BlockFansInvite || relations.Follows(guest.Id, player.Id), ErrCode::PLAYER_BLOCK_FANS_INVITE);
  int32_t faction = -1;
  if (team->GameType == GameListType::Guild) {
    faction = team->FindSeat(player.Id).row->Faction;
    Require(guest.GuildId == player.GuildId, ErrCode::TEAM_PLAYERR_NOT_GUILD_MEMBER);
  }
  if (auto cup = team->UserData.As<TeamCompetitionData>())
    Require(guest.Rank >= CompetitionManager::GetInfo(cup->CompetitionId)->Rank,
            ErrCode::TEAM_INVITE_TARGET_RANK_NOT_ENOUGH);
  Require(bool(OpenRow(*team, faction)), ErrCode::TEAM_FULL);
  if (LocalServer::IsSamplePlayer(guest.Id)) return teams.AddPlayer(team, guest, faction);
  auto msg = New<PlayerInviteJoinTeamMsg>();
  msg->TeamId = team->Id;
  msg->GameClassId = team->GameClassId;
  msg->GameType = team->GameType;
  msg->Faction = faction;
  msg->PlayerInfo = team->FindPlayerInfo(player.Id);
  guest.AddRecentlyPlayer(player.Id);
  server.PushTo(guest.Id, MsgType::PLAYER_BE_INVITE_GAME, msg);
}
ANSWER(PLAYER_TEAM_INVITE, Invite)

static void Kick(TeamService& teams, Player& player, const PlayerTeamKickRequest& req) {
  auto team = RequireTeamLedBy(teams, player);
  Require(req.TargetPlayerId != player.Id && team->FindPlayerInfo(req.TargetPlayerId), ErrCode::TEAM_MEMBER_NOT_EXISTS);
  RequireRule(*team, player, team->FindSeat(req.TargetPlayerId).row);
  teams.Announce(*team, MsgType::TEAM_MEMBER_KICK, WithPlayerId<TeamKickMsg>(req.TargetPlayerId));
  teams.RemoveUnannounced(*team, req.TargetPlayerId);
}
ANSWER(PLAYER_TEAM_KICK, Kick)

static void AddRobot(TeamService& teams, Player& player, const PlayerTeamAddRobotRequest& req) {
  auto team = RequireTeamLedBy(teams, player);
  RequireRule(*team, player, team->GetRow(req.Faction));
  teams.AddRobot(team, req.Faction);
}
ANSWER(PLAYER_TEAM_ADD_ROBOT, AddRobot)

static void Transfer(TeamService& teams, Player& player, const PlayerTeamTransferRequest& req) {
  auto team = RequireTeamLedBy(teams, player);
  auto type = req.IsPrivate ? GameListType::Private : GameListType::Joy;
  Require(IsFoundedByPlayers(team->GameType), ErrCode::GAME_LIST_TYPE_NOT_EXIST);
  RequireOffered(player, req.GameClassId, type);
  auto next = teams.Make(req.GameClassId, type);
  Require(next->GetMaxPlayerCount(false) >= team->Members().Count(), ErrCode::TEAM_FULL);
  next->Id = team->Id;
  next->TeamLeaderId = team->TeamLeaderId;
  for (auto& member : team->Members()) next->AddMember(member, -1);
  *team = *next;
  teams.Announce(*team, MsgType::TEAM_TRANSFER, WithTeam<TeamTransferMsg>(team));
}
ANSWER(PLAYER_TEAM_TRANSFER, Transfer)

// ---- seats

static void Sit(TeamService& teams, Player& player, const PlayerTeamSitRequest& req) {
  auto team = RequireIdleTeamOf(teams, player);
  auto row = team->GetRow(req.Faction);
  Require(row && req.Index >= 0 && req.Index < row->PlayerCount && team->Sit(player.Id, req.Faction, req.Index),
          ErrCode::TEAM_SIT_FAILED);
  teams.seatRequests.erase(player.Id);
  auto msg = WithPlayerId<TeamPlayerSitMsg>(player.Id);
  msg->Faction = req.Faction;
  msg->Index = req.Index;
  teams.Announce(*team, MsgType::TEAM_SIT, msg);
}
ANSWER(PLAYER_TEAM_SIT, Sit)

static void AskSit(LocalServer& server, TeamService& teams, Player& player, const PlayerTeamSitRequest& req) {
  auto team = RequireIdleTeamOf(teams, player);
  auto row = team->GetRow(req.Faction);
  auto holder = row ? row->PlayerDict.Get(req.Index) : nullptr;
  Require(bool(holder), ErrCode::TEAM_POS_EMPTY);
  if (!IsRealPlayer(*holder)) return Swap(teams, *team, holder->PlayerId, player.Id);
  teams.seatRequests[player.Id] = holder->PlayerId;
  server.PushTo(holder->PlayerId, MsgType::TEAM_ASK_SIT, WithPlayerId<TeamPlayerAskSitMsg>(player.Id));
}
ANSWER(PLAYER_TEAM_ASK_SIT, AskSit)

// With who has asked him for his seat.
static void Switch(TeamService& teams, Player& player, const PlayerTeamSwitchRequest& req) {
  Require(teams.seatRequests.Get(req.TargetPlayerId) == player.Id, ErrCode::TEAM_SIT_FAILED);
  teams.seatRequests.erase(req.TargetPlayerId);
  Swap(teams, *RequireIdleTeamOf(teams, player), player.Id, req.TargetPlayerId);
}
ANSWER(PLAYER_TEAM_SWITCH, Switch)

static void AddAudience(TeamService& teams, Player& player) {
  auto team = RequireTeamLedBy(teams, player);
  Require(team->CanHasAudience());
  team->SetAudience(true);
  teams.Announce(*team, MsgType::TEAM_ADD_AUDIENCE_FACTION, New<TeamAddAudienceFactionMsg>());
}
ANSWER(PLAYER_TEAM_ADD_AUDIENCE_FACTION, AddAudience)

static void RemoveAudience(TeamService& teams, Player& player) {
  auto team = RequireTeamLedBy(teams, player);
  Require(!team->FindSeat(player.Id).row->IsAudience(), ErrCode::TEAM_REMOVE_AUDIENCE_FACTION_LEADER_IS_AUDIENCE);
  for (auto& member : team->Members())
    if (team->FindSeat(member->PlayerId).row->IsAudience())
      teams.RemovePlayer(member->PlayerId, TeamPlayerLeaveReason::RemoveAudience);
  team->SetAudience(false);
  teams.Announce(*team, MsgType::TEAM_REMOVE_AUDIENCE_FACTION, New<TeamRemoveAudienceFactionMsg>());
}
ANSWER(PLAYER_TEAM_REMOVE_AUDIENCE_FACTION, RemoveAudience)

// ---- starting

// Also while the others still play: who has left their match gets ready for the next one.
static void Ready(TeamService& teams, Player& player, const PlayerTeamReadyRequest& req) {
  auto team = teams.TeamOf(player.Id);
  Require(bool(team), ErrCode::TEAM_NOT_EXISTS);
  SetReady(teams, *team, player.Id, req.Ready);
}
ANSWER(PLAYER_TEAM_READY, Ready)

static void CompleteRow(TeamService& teams, Player& player, const BoolRequest& req) {
  auto team = RequireTeamLedBy(teams, player);
  auto own = team->FindSeat(player.Id).row;
  for (auto& row : team->RowList) {
    bool follows = std::ranges::none_of(row->PlayerDict, [](auto& seat) { return IsRealPlayer(*seat.second); });
    if (row != own && !follows) continue;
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
  Require(team->GameType != GameListType::Competition && !LedByRows(*team), ErrCode::TEAM_NOT_ALL_READY);
  Require(team->IsAllReady(), ErrCode::TEAM_NOT_ALL_READY);
  Require(team->GetPlayerCount(false, false) > 0, ErrCode::TEAM_NO_PLAYER);
  teams.StartMatch(team);
}
ANSWER(PLAYER_TEAM_START_GAME, StartTeam)

static void StartAlone(TeamService& teams, GameService& games, AccountService& accounts, Player& player,
                       const PlayerStartGameRequest& req) {
  constexpr int32_t kTryOut = 24;  // of a hero; it stands in no list
  Require(req.GameType != GameListType::Boss, ErrCode::PLAYER_GAME_TICKET_NOT_ENOUGH);
  if (req.GameClassId != kTryOut) RequireOffered(player, req.GameClassId, req.GameType, req.EntryId);
  Require(!teams.IsBlockedByTournament(player.Id), ErrCode::PLAYER_IN_COMPETITION);
  bool learns = accounts.NeedsLesson(player.Id);
  MatchOrder order{
      .gameClassId = req.GameClassId, .seats = {{player.Id}}, .listType = req.GameType, .entryId = req.EntryId};
  auto& match = games.CreateMatch(learns ? AccountService::LessonFor(player.Id) : order);
  teams.RemovePlayer(player.Id);
  if (learns) return;
  auto look = GameEntityManager::GetInfo<CharacterInfo>(req.CharacterClassId);
  if (!look || !look->IsPlayer || match.info.GameType != GameType::TrainingNovice) return;
  auto& seat = *match.SeatOf(player.Id);  // in training he may try what he doesn't own
  seat.lineUp[0] = seat.player->CharacterClassId = req.CharacterClassId;
  match.ConfirmChoice(seat);
}
ANSWER(PLAYER_START_GAME, StartAlone)
