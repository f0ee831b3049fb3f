#include "server/team_checks.h"

#include "battle/modes/boss_manager.h"
#include "progression/function_limits.h"
#include "progression/season_manager.h"
#include "protocol/err_code.h"
#include "server/bans.h"
#include "server/child_protection.h"
#include "server/game/match.h"
#include "teams/game_lists.h"

bool IsRealPlayer(const TeamPlayerInfo& member) {
  return !member.IsRobot && !LocalServer::IsSamplePlayer(member.PlayerId);
}

bool HasRealPlayer(const Team& team) {
  return std::ranges::any_of(team.Members(), [](auto& member) { return IsRealPlayer(*member); });
}

bool SitsWithRealPlayer(TeamService& teams, int32_t sampleId, int32_t askerId) {
  auto team = teams.TeamOf(sampleId);
  return team && std::ranges::any_of(team->Members(), [&](auto& member) {
           return IsRealPlayer(*member) && member->PlayerId != askerId;
         });
}

bool HasRowLeaders(const Team& team) { return team.GameListConfig()->TeamLeaderType == TeamLeaderType::RowLeader; }

Ref<TeamRow> OpenRow(const Team& team, int32_t faction) {
  for (auto& row : team.RowList)
    if ((faction < 0 || row->Faction == faction) && !row->IsFull() && !row->RowComplete) return row;
  return nullptr;
}

// ---- who may do what

Ref<Team> RequireTeamOf(TeamService& teams, const Player& player) {
  auto team = teams.TeamOf(player.Id);
  Require(bool(team), ErrCode::TEAM_NOT_EXISTS);
  return team;
}

Ref<Team> RequireIdleTeamOf(TeamService& teams, const Player& player) {
  auto team = RequireTeamOf(teams, player);
  Require(team->Status == TeamStatus::Idle, ErrCode::TEAM_NOT_IDLE);
  return team;
}

Ref<Team> RequireTeamLedBy(TeamService& teams, const Player& player) {
  auto team = RequireIdleTeamOf(teams, player);
  bool leadsRow = HasRowLeaders(*team) && team->FindSeat(player.Id).row->RowLeaderId == player.Id;
  Require(team->TeamLeaderId == player.Id || leadsRow, ErrCode::TEAM_PLAYER_NOT_LEADER);
  return team;
}

void RequireRowLedBy(const Team& team, const Player& leader, const Ref<TeamRow>& row) {
  if (!HasRowLeaders(team)) return;
  Require(row == team.FindSeat(leader.Id).row, ErrCode::TEAM_PLAYER_NOT_ROW_LEADER);
  Require(!row->RowComplete, ErrCode::TEAM_ROW_COMPLETED);
}

// ---- which games

bool IsFoundedByPlayers(GameListType type) {
  return type != GameListType::Solo && type != GameListType::Guild && type != GameListType::Competition;
}

void RequireListed(int32_t gameClassId, GameListType type) {
  auto list = GameListManager::GetGameListConfig(type);
  Require(list && list->GameList.contains(gameClassId), ErrCode::GAME_NOT_IN_GAME_LIST);
}

// The lobby's entry that leads to this game; null when there is none.
static Ptr<const GameEntryInfo2> EntryOf(int32_t gameClassId) {
  for (auto* ids : {&GameEntryManager2::RankingEntryIds, &GameEntryManager2::JoyEntryIds}) {
    for (int32_t id : *ids) {
      auto entry = GameEntryManager2::GetGameEntfyInfo(id);
      if (entry->GameClassId == gameClassId) return entry;
    }
  }
  return nullptr;
}

// Gives 0 on the days on which the game is open, else the error code that says why not.
static int32_t CheckDay(int32_t gameClassId, GameListType type) {
  if (!GameListManager::GetGameListConfig(type)->EnterByEntry) return 0;  // Only the lobby's entries have times.
  auto entry = EntryOf(gameClassId);
  if (!entry) return ErrCode::GAME_ENTRY_NOT_EXIST;
  bool isOpen = GameEntryManager2::IsOpen(*entry, TimeManager::GetServerLocalDateTime());
  return isOpen ? 0 : ErrCode::GAME_ENTRY_NOT_OPEN;
}

int32_t CheckOpen(int32_t gameClassId, GameListType type) {
  if (int32_t errCode = CheckDay(gameClassId, type)) return errCode;
  if (type != GameListType::Ranking) return 0;
  // The ranked games take turns. The player's page may still show this one as ranked.
  bool isRankedNow = GameEntryManager2::GetCurrentGameListType(EntryOf(gameClassId)->Id) == GameListType::Ranking;
  return isRankedNow ? 0 : ErrCode::GAME_ENTRY_UPDATED;
}

// The entry of the older page of modes, whose game changes with the time. Null when the request names none, or when one
// gets into the games of this list without an entry. GameEntryManager2 knows the present page.
static Ptr<const GameEntryInfo> ChangingEntryOf(int32_t entryId, GameListType type) {
  auto entry = GameEntryManager::GetGameEntfyInfo(entryId);
  return entry && GameListManager::GetGameListConfig(type)->EnterByEntry ? entry : nullptr;
}

int32_t CheckStillOpen(const Team& team) {
  return ChangingEntryOf(team.EntryId, team.GameType) ? 0 : CheckDay(team.GameClassId, team.GameType);
}

bool IsOfEndedSeason(LocalServer& server, const Team& team) {
  auto isInRunningSeason = [&](auto& member) {
    if (!IsRealPlayer(*member)) return false;
    int32_t season = server.GetPlayer(member->PlayerId).Season;
    return SeasonManager::CalcSeason(DateTime::Now(), season).Id == season;
  };
  return team.GameType == GameListType::Ranking && HasRealPlayer(team) &&
         std::ranges::none_of(team.Members(), isInRunningSeason);
}

// Refuses a game that isn't open in this list now.
static void RequireOpen(int32_t gameClassId, GameListType type, int32_t entryId) {
  auto changingEntry = ChangingEntryOf(entryId, type);
  if (!changingEntry) return RequireNoError(CheckOpen(gameClassId, type));
  Require(changingEntry->GameListType == type && GameEntryManager::GetCurrentGameId(entryId) == gameClassId,
          ErrCode::GAME_ENTRY_UPDATED);
}

void RequireOffered(const Player& player, int32_t gameClassId, GameListType type, int32_t entryId) {
  RequireListed(gameClassId, type);
  Require(!FunctionLimitManager::IsGameLimit(&player, gameClassId), ErrCode::PLAYER_FUNCTION_LIMIT);
  // Only the entries of the older page ask for a level of their own.
  auto changingEntry = ChangingEntryOf(entryId, type);
  if (changingEntry) Require(player.Level >= changingEntry->Level, ErrCode::PLAYER_LEVEL_NOT_ENOUGH);
  RequireOpen(gameClassId, type, entryId);
}

void RequireTicket(LocalServer& server, const Player& leader, int32_t ticketId) {
  // A match takes its ticket when it really begins. Until then it is promised.
  int32_t promised = 0;
  for (auto* match : server.Get<GameService>().Matches()) {
    bool hasBegun = match->phase == sim::Match::Phase::Playing || match->phase == sim::Match::Phase::Over;
    bool willPay = !hasBegun && match->order.payerId == leader.Id && match->SeatOf(leader.Id);
    if (willPay && match->order.costId == ticketId) ++promised;
  }
  Require(BossManager::GetTicketInfo(ticketId) && leader.GetCollectionAmount(ticketId) > promised,
          ErrCode::PLAYER_GAME_TICKET_NOT_ENOUGH);
}

void RequireMayPlay(LocalServer& server, int32_t playerId, bool isOfGuild) {
  // This is one of the bans, too, but the other player must not read that a child was banned.
  Require(!server.Get<ChildProtectionService>().IsNearlyOver(server.GetPlayer(playerId)),
          ErrCode::PLAYER_BE_CHALLENGE_CHILD_PROTECT);
  Require(!IsBannedFromMatches(server, playerId),
          isOfGuild ? ErrCode::PLAYER_GUILD_CHALLENGE_BAN_GAME : ErrCode::PLAYER_SOLO_CHALLENGE_BAN_GAME);
}

void RequireNotGathering(TeamService& teams, const Player& player) {
  auto team = teams.TeamOf(player.Id);
  bool isGathering = team && team->GameType == GameListType::Guild && team->Status == TeamStatus::Idle;
  Require(!isGathering, ErrCode::PLAYER_IN_GUILD_TEAM);
}
