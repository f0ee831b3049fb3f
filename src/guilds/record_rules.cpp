// What the records of guilds and of tournament teams (guilds/records.h) can tell about their members.

#include "core/common_utils.h"
#include "core/illegal_words.h"
#include "guilds/records.h"
#include "protocol/err_code.h"

void CompTeamInfo::AddPlayer(const Ref<CompPlayerInfo>& player) {
  RemovePlayer(player->PlayerId);
  Players.push_back(player);
}

bool CompTeamInfo::RemovePlayer(int32_t playerId) {
  auto found = std::ranges::find_if(Players, [&](auto& player) { return player->PlayerId == playerId; });
  if (found == Players.end()) return false;
  Players.erase(found);
  return true;
}

List<int32_t> CompTeamInfo::PlayerIds() const {
  List<int32_t> ids = Empty;
  for (auto& player : Players) ids.push_back(player->PlayerId);
  return ids;
}

bool Guild::CanInvite(int32_t playerId) const {
  return IsLeader(playerId) || (AllowMemberInvite && RoleOf(playerId) == GuildMemberType::Member);
}

int32_t Guild::CaptainId() const {
  for (auto [id, role] : Members)
    if (role == GuildMemberType::Captain) return id;
  return 0;
}

List<int32_t> Guild::MemberIds() const {
  List<int32_t> ids = Empty;
  for (auto [id, role] : Members) ids.push_back(id);
  return ids;
}

// A copy for lists of guilds, which tell how many members a guild has, but not who they are.
Ref<Guild> Guild::CloneBrief() const {
  auto brief = New<Guild>(*this);
  brief->Members.clear();
  brief->Applicants.clear();
  return brief;
}

// The code of the error that the name would give; 0 for a good one.
int32_t Guild::CheckName(std::string_view name) {
  if (name.empty()) return ErrCode::GUILD_NAME_EMPTY;
  if (CommonUtils::GetByteCount(name) > Const::NAME_MAX_LENGTH) return ErrCode::GUILD_NAME_TOO_LONG;
  return IllegalWordManager::IsValidName(name) ? 0 : ErrCode::GUILD_NAME_ILLEGAL;
}
