// The two guilds of a guild match, beside the seats of its team.

#include "account/me.h"
#include "guilds/guild_requests.h"
#include "guilds/records.h"
#include "guilds/screens/guild_screens.h"
#include "protocol/player_text.h"
#include "teams/team.h"
#include "teams/team_manager.h"
#include "ui/parts.h"

class TeamGuildPanel : public Component {
 public:
  void Enabled() override;
  void Disabled() override { myShown.DropCallbacks(); }
  COMPONENT(TeamGuildPanel, Component, myGuildNameTexts, myGuildIcons, myRowCompleteObj0, myRowCompleteObj1)

 private:
  enum Side { Own, Other };
  void Refresh();
  void OnTeamJoin(const Ref<TeamPlayerInfo>& member, int32_t faction, int32_t index);
  void HandleOnRowComplete(int32_t faction, bool complete);
  void FetchOther(int32_t guildId);
  void ShowGuild(Side side, const Guild& guild);
  List<Weak<Label>> myGuildNameTexts;  // by side
  List<Weak<GuildIconItem>> myGuildIcons;
  List<Weak<Node>> myRowCompleteObj0, myRowCompleteObj1;
  bool myKnowsOther = false;  // That guild stays: when the leader of its side leaves, the team ends.
  CallbackOwner myShown;      // the owner of its listeners
};
REGISTER_COMPONENT(TeamGuildPanel)

static bool IsOwn(int32_t faction) {
  auto row = MeManager::MainTeam()->FindSeat(Me().Id).row;
  return row && row->Faction == faction;
}

void TeamGuildPanel::Enabled() {
  // Listeners of the last time that the panel was shown are dropped.
  auto owner = myShown.NewOwner();
  TeamManager::Instance()->OnTeamCreate.Add(owner, [this] { Refresh(); });  // The team comes anew after a lost link.
  TeamManager::Instance()->OnTeamJoin.Add(owner, std::bind_front(&TeamGuildPanel::OnTeamJoin, this));
  TeamManager::Instance()->OnRowComplete.Add(owner, std::bind_front(&TeamGuildPanel::HandleOnRowComplete, this));
  myKnowsOther = false;
  myGuildNameTexts[Other]->text = "?";  // until one of its members is in the team
  Refresh();
}

// Shows the player's guild, and the other one as soon as one of its members is in the team.
void TeamGuildPanel::Refresh() {
  auto team = MeManager::MainTeam();
  if (!team) return;
  for (auto* side : node->Children()) side->SetActive(team->GameType == GameListType::Guild);  // only in guild matches
  if (auto guild = MeManager::MainGuild()) ShowGuild(Own, *guild);
  int32_t other = 0;
  for (auto& row : team->RowList) {
    if (row->IsAudience()) continue;
    HandleOnRowComplete(row->Faction, row->RowComplete);
    for (auto& [index, member] : row->PlayerDict)
      if (!IsOwn(row->Faction) && member->GuildId >= 1) other = member->GuildId;
  }
  if (other != 0) FetchOther(other);
}

void TeamGuildPanel::OnTeamJoin(const Ref<TeamPlayerInfo>& member, int32_t /*faction*/, int32_t /*index*/) {
  if (!myKnowsOther && member->GuildId > 0 && member->GuildId != Me().GuildId) FetchOther(member->GuildId);
}

// Marks the guild whose side is ready to start.
void TeamGuildPanel::HandleOnRowComplete(int32_t faction, bool complete) {
  Parts::Show(IsOwn(faction) ? myRowCompleteObj0 : myRowCompleteObj1, complete);
}

void TeamGuildPanel::FetchOther(int32_t guildId) {
  myKnowsOther = true;
  OperPlayerGetGuild::DoOperation(
      guildId, {myShown.CurrentOwner(), [this](const Ref<Guild>& guild) { ShowGuild(Other, *guild); }});
}

void TeamGuildPanel::ShowGuild(Side side, const Guild& guild) {
  myGuildNameTexts[side]->text = PlayerText::CleanName(guild.Name);
  myGuildIcons[side]->Init(guild.Icon);
}
