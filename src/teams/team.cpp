// The seats of a team: who sits where, who leads, and who may start.

#include "teams/team.h"

#include "model/game_info.h"
#include "model/game_manager.h"
#include "teams/game_lists.h"

bool Team::IsPrivate() const {
  return GameType == GameListType::Private || GameType == GameListType::Solo || GameType == GameListType::Guild;
}

Ptr<const GameListConfig> Team::GameListConfig() const { return GameListManager::GetGameListConfig(GameType); }

bool Team::EndsWithout(int32_t playerId) const {
  auto& rules = *GameListConfig();
  if (rules.LeaderDismissTeam && TeamLeaderId == playerId) return true;
  auto row = FindSeat(playerId).row;
  return rules.RowLeaderDismissTeam && row && row->RowLeaderId == playerId;
}

// How easy the match is made. A player who has fared badly gets an easier one only if all his mates have, too.
GameStyle Team::Style() const {
  std::optional<GameStyle> common;
  if (!IsPrivate()) {  // Private matches are never made easier.
    for (auto& member : Members()) {
      if (member->IsRobot) continue;
      if (common && common != member->Style) return GameStyle::Normal;
      common = member->Style;
    }
  }
  return common.value_or(GameStyle::Normal);
}

// ---- seats

// A faulty record may name nobody for a taken seat. Such a seat is free.
void TeamRow::OnAfterDeserialize() {
  for (auto& [index, member] : Map(PlayerDict))
    if (!member) PlayerDict.erase(index);
}

int32_t TeamRow::FindFreeIndex() const {
  for (int32_t index = 0; index < PlayerCount; ++index)
    if (!PlayerDict.contains(index)) return index;
  return -1;
}

// Gives the player the first free seat of that side, or of any side if `faction` is below 0. If all are taken, he isn't
// in the team, and the result is empty.
Team::Seat Team::AddMember(const Ref<TeamPlayerInfo>& playerInfo, int32_t faction) {
  // These two are set even if no seat is free. Whoever calls this has made sure of one. AddMemberByIndex sets the
  // leader, too, since clients call it alone when somebody joins.
  if (TeamLeaderId < 1) TeamLeaderId = playerInfo->PlayerId;
  playerInfo->TeamId = Id;
  for (auto& row : RowList) {
    int32_t index = faction < 0 || row->Faction == faction ? row->FindFreeIndex() : -1;
    if (index < 0) continue;
    playerInfo->Index = index;
    AddMemberByIndex(playerInfo, row->Faction, index);
    return {row, index, playerInfo};
  }
  return {};
}

// The first member leads the team, and the first one of each side leads that side.
void Team::AddMemberByIndex(const Ref<TeamPlayerInfo>& playerInfo, int32_t faction, int32_t index) {
  int32_t id = playerInfo->PlayerId;
  auto row = GetRow(faction);
  row->PlayerDict.Add(index, playerInfo);
  if (TeamLeaderId < 1) TeamLeaderId = id;
  if (row->RowLeaderId < 1) row->RowLeaderId = id;
}

void Team::RemoveMember(int32_t playerId) {
  if (auto seat = FindSeat(playerId); seat.row) {
    seat.playerInfo->TeamId = 0;
    seat.row->PlayerDict.erase(seat.index);
  }
  // RowLeaderId stays: where sides have leaders, the team ends when one of them leaves (EndsWithout).
  // The first member who isn't a robot leads the team from now on, even if he is in the audience.
  if (playerId != TeamLeaderId) return;
  auto members = Members();
  auto heir = std::ranges::find_if(members, [](auto& member) { return !member->IsRobot; });
  TeamLeaderId = heir == members.end() ? 0 : (*heir)->PlayerId;
}

static void AssignSeat(const Team::Seat& seat, const Ref<TeamPlayerInfo>& member) {
  seat.row->PlayerDict[seat.index] = member;
  member->Index = seat.index;
}

// False if the seat is taken, or can't be chosen by this member.
bool Team::Sit(int32_t playerId, int32_t faction, int32_t index) {
  auto row = GetRow(faction);
  if (!row || row->PlayerDict.contains(index)) return false;
  auto from = FindSeat(playerId);
  bool crosses = from.row->Faction != faction;
  // A side whose leader has confirmed that it is complete stays as it is. Where sides have leaders nobody can cross, so
  // this is the member's own side.
  if ((!GameListConfig()->TeamAllowSwitchFaction && crosses) || row->RowComplete) return false;
  from.row->PlayerDict.erase(from.index);
  AssignSeat({row, index, {}}, from.playerInfo);
  return true;
}

// Two members change seats. False if they can't.
bool Team::Switch(int32_t playerId, int32_t targetPlayerId) {
  auto firstSeat = FindSeat(playerId), other = FindSeat(targetPlayerId);
  if (!firstSeat.row || !other.row) return false;
  if (!GameListConfig()->TeamAllowSwitchFaction && firstSeat.row->Faction != other.row->Faction) return false;
  // The leader of their side has confirmed who sits where. Where sides have leaders nobody can cross, so both sit on
  // the same one.
  if (firstSeat.row->RowComplete) return false;
  AssignSeat(firstSeat, other.playerInfo);
  AssignSeat(other, firstSeat.playerInfo);
  return true;
}

Ref<TeamRow> Team::GetRow(int32_t faction) const {
  for (auto& row : RowList)
    if (row->Faction == faction) return row;
  return nullptr;
}

Team::Seat Team::FindSeat(int32_t playerId) const {
  for (auto& row : RowList) {
    for (auto& [index, member] : row->PlayerDict)
      if (member->PlayerId == playerId) return {row, index, member};
  }
  return {};
}

Ref<TeamPlayerInfo> Team::FindPlayerInfo(int32_t playerId) const { return FindSeat(playerId).playerInfo; }

List<Ref<TeamPlayerInfo>> Team::Members(bool includeAudience) const {
  List<Ref<TeamPlayerInfo>> members;
  for (auto& row : RowList) {
    if (includeAudience || !row->IsAudience())
      for (auto& [index, member] : row->PlayerDict) members.push_back(member);
  }
  return members;
}

int32_t Team::GetPlayerCount(bool includeAudience, bool includeRobot) const {
  auto counts = [&](auto& member) { return includeRobot || !member->IsRobot; };
  return static_cast<int32_t>(std::ranges::count_if(Members(includeAudience), counts));
}

int32_t Team::GetMaxPlayerCount(bool includeAudience) const {
  int32_t count = 0;
  for (auto& row : RowList)
    if (includeAudience || !row->IsAudience()) count += row->PlayerCount;
  return count;
}

bool Team::IsFull() const {
  return std::ranges::all_of(RowList, [](auto& row) { return row->IsFull(); });
}

// ---- the audience

// Only private rooms with a single leader can have an audience, and not the training for beginners.
bool Team::CanHasAudience() const {
  return GameType == GameListType::Private && GameListConfig()->TeamLeaderType == TeamLeaderType::TeamLeader &&
         GameManager::GetGameInfo(GameClassId)->GameType != ::GameType::TrainingNovice;
}

int32_t Team::GetAudienceRowIndex() const {
  auto row = GetRow(AUDIENCE_FACTION);
  return row ? RowList.IndexOf(row) : -1;
}

int32_t Team::GetAudienceCount() const { return HasAudienceRow() ? GetRow(AUDIENCE_FACTION)->PlayerDict.Count() : 0; }

int32_t Team::GetMaxAudienceCount() const { return HasAudienceRow() ? GetRow(AUDIENCE_FACTION)->PlayerCount : 0; }

void Team::SetAudience(bool open) {
  IsPrivateLive = open;
  if (open == HasAudienceRow()) return;
  if (!open) return RowList.RemoveAt(GetAudienceRowIndex());
  auto& row = RowList.emplace_back(New<TeamRow>());
  row->Faction = AUDIENCE_FACTION;
  row->PlayerCount = AUDIENCE_SEATS;
}

// ---- ready and in the match

void Team::SetAllInGame(bool inGame) {
  for (auto& member : Members(/*includeAudience=*/false)) member->InGame = inGame;
}

bool Team::IsAllInGame() const {
  return GetPlayerCount(/*includeAudience=*/false, /*includeRobot=*/false) > 0 &&
         std::ranges::all_of(Members(/*includeAudience=*/false), [](auto& member) { return member->InGame; });
}

bool Team::IsAllReady() const {
  return std::ranges::all_of(Members(/*includeAudience=*/false),
                             [&](auto& member) { return member->Ready || member->PlayerId == TeamLeaderId; });
}

void Team::SetReadyExceptLeaderAndRobot(bool ready) {
  for (auto& member : Members())
    if (member->PlayerId != TeamLeaderId && !member->IsRobot) member->Ready = ready;
}
