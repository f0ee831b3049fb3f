// The hall: the list of teams that look for players. Some of the sample players always do.

#include "core/illegal_words.h"
#include "progression/player_rank_manager.h"
#include "protocol/err_code.h"
#include "protocol/text_utils.h"
#include "server/names.h"
#include "server/team_checks.h"
#include "teams/game_lists.h"
#include "teams/team.h"

// Puts the team on the hall's list, in place of its last entry there. Where rows have leaders, each lists only his own.
void TeamService::Publish(const Ref<Team>& team, const Player& leader, const TeamPlayerPublishRequest& req) {
  int32_t faction = HasRowLeaders(*team) ? team->FindSeat(leader.Id).row->Faction : -1;  // -1: the whole team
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

// A team that plays is listed again when it is back.
static bool IsShownTo(const Player& asker, const TeamPublishInfo& info) {
  bool isForHim = info.Type == TeamPublishType::World || info.GuildId == asker.GuildId;
  return isForHim && info.Team->Status == TeamStatus::Idle;
}

// The team's entry on the hall's list; null when it has none that this player may see.
Ref<TeamPublishInfo> TeamService::PublicationOf(int32_t teamId, const Player& asker) const {
  for (auto& info : myPublished)
    if (info->Team->Id == teamId && IsShownTo(asker, *info)) return info;
  return nullptr;
}

// A game of this list that is open now; there always is one. `wish` is any number, and leads to another one for each
// team.
static int32_t OpenGameFor(GameListType type, int32_t wish) {
  List<int32_t> games;
  for (int32_t game : GameListManager::GetGameListConfig(type)->GameList)
    if (CheckOpen(game, type) == 0) games.push_back(game);
  return games[wish % games.size()];
}

// The last sample players each have a team on the hall's list, so that it is never empty.
void TeamService::FillHall() {
  constexpr int32_t kTeams = 5;
  constexpr int32_t kFirstLeader = LocalServer::kFirstSampleId + LocalServer::kSampleCount - kTeams;
  constexpr GameListType kTypes[] = {GameListType::Ranking, GameListType::Joy, GameListType::Private};
  const char* names[kTeams] = {
      InServersLanguage("Up the ranks!", "冲段位！"), InServersLanguage("Just for fun", "随便玩玩"),
      InServersLanguage("New players welcome", "新手友好"), InServersLanguage("Who's with me?", "求队友"),
      InServersLanguage("Come and play", "来来来")};
  for (int32_t n = 0; n < kTeams; ++n) {
    if (TeamOf(kFirstLeader + n)) continue;
    auto type = kTypes[n % std::size(kTypes)];
    auto team = Make(OpenGameFor(type, n), type);
    // Nobody could join a team for one. In each list the first of the open games is for more.
    if (team->GetMaxPlayerCount(/*includeAudience=*/false) < 2) team = Make(OpenGameFor(type, /*wish=*/0), type);
    auto& leader = server->GetPlayerToChange(kFirstLeader + n);
    myTeams[team->Id] = team;  // Make leaves that to who seats the first member.
    constexpr int32_t kAnyRow = -1;
    Seat(team, MakeMember(leader), kAnyRow);
    TeamPlayerPublishRequest req;
    req.Type = TeamPublishType::World;
    req.Name = names[n];
    req.MinGrade = 1;
    req.MaxGrade = PlayerRankManager::MaxGrade;
    Publish(team, leader, req);
  }
}

List<Ref<TeamPublishInfo>> TeamService::FindPublished(const Player& asker,
                                                      const TeamPlayerGetPublishDataRequest& filter) {
  FillHall();  // Teams of sample players are made when somebody looks.
  List<Ref<TeamPublishInfo>> found;
  int32_t grade = PlayerRankManager::CalcGradeByRank(asker.Rank);
  for (auto& info : myPublished) {
    auto& team = *info->Team;
    bool isWanted = filter.GameListTypes.contains(team.GameType) && filter.GameClassIds.contains(team.GameClassId);
    bool fitsGrade = grade >= info->MinGrade && grade <= info->MaxGrade;
    if (isWanted && fitsGrade && IsShownTo(asker, *info) && OpenRow(team, info->Faction)) found.push_back(info);
  }
  // A quick join takes the first team. So those with a real player come first, as he may be waiting for others, and
  // rooms in which one can only watch come last.
  auto place = [](auto& info) {
    if (OpenRow(*info->Team, info->Faction)->IsAudience()) return 2;
    return HasRealPlayer(*info->Team) ? 0 : 1;
  };
  std::ranges::stable_sort(found, {}, place);
  return found;
}

// ---- requests

static void PublishTeam(TeamService& teams, Player& player, const TeamPlayerPublishRequest& req) {
  constexpr int kLongestName = 24;
  auto team = RequireTeamLedBy(teams, player);
  RequireVisibleName(req.Name, ErrCode::TEAM_PUBLISH_NAME_EMPTY, ErrCode::TEAM_PUBLISH_NAME_ILLEGAL);
  Require(TextUtils::Length(req.Name) <= kLongestName, ErrCode::TEAM_PUBLISH_NAME_TOO_LONG);
  Require(IllegalWordManager::IsValidName(req.Name), ErrCode::TEAM_PUBLISH_NAME_ILLEGAL);
  bool isForAll = req.Type == TeamPublishType::World;
  Require(isForAll || player.GuildId > 0, ErrCode::TEAM_PUBLISH_NO_GUILD);
  Require(!isForAll || team->GameType != GameListType::Guild);  // Nobody else could join it.
  teams.Publish(team, player, req);
}
ANSWER(PLAYER_TEAM_PUBLISH, PublishTeam)

static auto GetPublishedIds(TeamService& teams, Player& player, const TeamPlayerGetPublishDataRequest& req) {
  auto rep = New<IntArrayResponse>();
  rep->Val = Empty;  // Without this a list without ids would be sent as null.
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
    auto publishedRow = team.GetRow(info->Faction);  // null if the whole team is listed
    // Both kinds of leaders are there: the team ends when the leader of a row leaves, and its own one is replaced.
    auto& leader = *team.FindPlayerInfo(publishedRow ? publishedRow->RowLeaderId : team.TeamLeaderId);
    auto& shown = *rep->List.emplace_back(New<TeamPublishInfoClient>());
    shown.TeamId = id;
    shown.Name = info->Name;
    shown.Faction = info->Faction;
    shown.PlayerCount = team.GetPlayerCount(/*includeAudience=*/false, /*includeRobot=*/true);
    shown.MaxPlayerCount = team.GetMaxPlayerCount(/*includeAudience=*/false);
    shown.AudienceCount = team.GetAudienceCount();
    shown.MaxAudienceCount = team.GetMaxAudienceCount();
    shown.LeaderId = leader.PlayerId;
    shown.LeaderName = leader.Name;
    shown.LeaderRank = leader.Rank;
    shown.LeaderIcon = leader.Icon;
    shown.LeaderGender = leader.Gender;
    shown.GameListType = team.GameType;
    shown.GameClassId = team.GameClassId;
    shown.IsPrivateLive = team.IsPrivateLive;
  }
  return rep;
}
ANSWER(PLAYER_TEAM_GET_PUBLISH_DATA, GetPublished)
