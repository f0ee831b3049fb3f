// What the server tells of the player's team: each push changes the session's team, then tells the lobby.

#include "net/push.h"
#include "teams/records.h"
#include "teams/screens/invitations.h"
#include "teams/team.h"
#include "teams/team_manager.h"
#include "ui/dialogs/prompts.h"
#include "ui/windows/window_name.h"

// Raises an event of the TeamManager. In a match there is none, and nobody needs to hear of it.
template <class... A, class... B>
static void Fire(Event<A...> TeamManager::* event, const B&... values) {
  if (auto manager = TeamManager::Instance()) ((*manager).*event)(values...);
}

// Another member has left the team, or the player himself, who then has none.
static void RemoveFromTeam(const Player& me, int32_t playerId) {
  if (playerId != me.Id) {
    MeManager::MainTeam()->RemoveMember(playerId);
    return Fire(&TeamManager::OnTeamLeave, playerId);
  }
  Fire(&TeamManager::OnBeforeKicked);  // Its listeners still want to see the team.
  MeManager::Instance()->Team = nullptr;
  // Only a guild's team has a status of its own in the client. After another team this cancels nothing.
  MeManager::Instance()->CancelPlayerStatus(PlayerStatus::InGuildTeam);
  Fire(&TeamManager::OnKicked);  // Its listeners need to know only that he has no team, even if he left by himself.
}

static void MsgTeamJoin(const TeamPlayerJoinMsg& msg) {
  MeManager::MainTeam()->AddMemberByIndex(msg.PlayerInfo, msg.Faction, msg.Index);
  Fire(&TeamManager::OnTeamJoin, msg.PlayerInfo, msg.Faction, msg.Index);
}
PLAYER_PUSH(TEAM_MEMBER_ADD, MsgTeamJoin)

static void MsgTeamLeave(Player& me, const TeamPlayerLeaveMsg& msg) {
  // The player is told why if he didn't leave by himself.
  bool isMe = msg.PlayerId == me.Id;
  if (isMe && msg.Reason == TeamPlayerLeaveReason::RemoveAudience)  // The leader has sent the audience away.
    MessageDialog::Popup(LanguageManager::GetEnumName(msg.Reason));
  if (isMe && msg.Reason == TeamPlayerLeaveReason::OperTeamLogin)  // He was offline for too long.
    Prompts::Toast("TeamPlayerLeaveReason.OperTeamLogin");
  RemoveFromTeam(me, msg.PlayerId);
}
PLAYER_PUSH(TEAM_MEMBER_REMOVE, MsgTeamLeave)

static void MsgTeamKick(Player& me, const TeamKickMsg& msg) {
  RemoveFromTeam(me, msg.PlayerId);
  if (msg.PlayerId == me.Id) Prompts::Toast("team_kicked");
}
PLAYER_PUSH(TEAM_MEMBER_KICK, MsgTeamKick)

static void MsgTeamSit(const TeamPlayerSitMsg& msg) {
  MeManager::MainTeam()->Sit(msg.PlayerId, msg.Faction, msg.Index);
  Fire(&TeamManager::OnTeamSit, msg.PlayerId, msg.Index);
}
PLAYER_PUSH(TEAM_SIT, MsgTeamSit)

static void MsgTeamAskSit(const TeamPlayerAskSitMsg& msg) { Fire(&TeamManager::OnAskTeamSit, msg.PlayerId); }
PLAYER_PUSH(TEAM_ASK_SIT, MsgTeamAskSit)

static void MsgTeamSwitch(const TeamPlayerSwitchMsg& msg) {
  MeManager::MainTeam()->Switch(msg.PlayerId, msg.TargetPlayerId);
  Fire(&TeamManager::OnTeamSwitch, msg.PlayerId, msg.TargetPlayerId);
}
PLAYER_PUSH(TEAM_SWITCH, MsgTeamSwitch)

// The leader has taken the team to another game.
static void MsgTeamTransfer(const TeamTransferMsg& msg) {
  MeManager::Instance()->Team = msg.Team;
  Fire(&TeamManager::OnTransfer);
}
PLAYER_PUSH(TEAM_TRANSFER, MsgTeamTransfer)

// Whether all sides have confirmed that they are complete. Teams whose sides do so have no audience.
static bool IsComplete(const Team& team) {
  return std::ranges::all_of(team.RowList, [](auto& row) { return row->RowComplete; });
}

static void MsgTeamCreate(const TeamCreateMsg& msg) {
  MeManager::Instance()->Team = msg.Team;
  // After a lost link the same team comes anew. The other side may have called the start off meanwhile, and then the
  // window that waits for the start must go.
  if (auto windows = WindowManager::Instance(); windows && !IsComplete(*msg.Team))
    windows->Close(WindowName::TEAM_COMPLETE_BLOCK);
  Fire(&TeamManager::OnTeamCreate);
  if (msg.Team->GameType == GameListType::Guild)
    MeManager::Instance()->SetPlayerStatus(PlayerStatus::InGuildTeam, /*param=*/nullptr);
}
PLAYER_PUSH(TEAM_CREATE, MsgTeamCreate)

static void MsgTeamReady(const TeamPlayerReadyMsg& msg) {
  auto team = MeManager::MainTeam();
  // -1 stands for all members but the leader and the robots.
  if (msg.PlayerId == -1) {
    team->SetReadyExceptLeaderAndRobot(msg.Ready);
    return Fire(&TeamManager::OnReadyChanged, /*several=*/true, /*faction=*/-1, /*seat=*/-1);
  }
  auto seat = team->FindSeat(msg.PlayerId);
  seat.playerInfo->Ready = msg.Ready;
  Fire(&TeamManager::OnReadyChanged, /*several=*/false, seat.row->Faction, seat.index);
}
PLAYER_PUSH(TEAM_PLAYER_READY, MsgTeamReady)

static void MsgTeamDismiss(const TeamDismissMsg& msg) {
  MeManager::Instance()->Team = nullptr;
  // In the lobby the TeamManager tells why, in a dialog. During a match or its result a dialog would be in the way.
  if (!TeamManager::Instance() && !msg.MsgKey.empty()) Prompts::Toast(msg.MsgKey);
  Fire(&TeamManager::OnDismissed, msg.MsgKey, msg.Immediately);
  MeManager::Instance()->CancelPlayerStatus(PlayerStatus::InGuildTeam);
}
PLAYER_PUSH(TEAM_DISMISS, MsgTeamDismiss)

// The leader of a side has confirmed that it is complete, or takes that back. Once all sides are, the match begins.
static void MsgTeamRowComplete(const IntListMsg& msg) {
  auto team = MeManager::MainTeam();
  int32_t faction = msg.ValList[0];
  auto row = team->GetRow(faction);
  row->RowComplete = msg.ValList[1] != 0;
  Fire(&TeamManager::OnRowComplete, row->Faction, row->RowComplete);
  auto windows = WindowManager::Instance();
  if (!windows) return;  // A scene is being loaded.
  if (IsComplete(*team)) {
    windows->Popup(WindowName::TEAM_COMPLETE_BLOCK);
  } else {
    bool isSeen = windows->IsWindowPopup(WindowName::TEAM_COMPLETE_BLOCK);
    windows->Close(WindowName::TEAM_COMPLETE_BLOCK);  // also one that is covered, as the player can't close it himself
    if (isSeen) Prompts::Tell("一方取消了开始游戏，继续组队");  // "One side has called off the start."
  }
}
PLAYER_PUSH(TEAM_ROW_COMPLETE, MsgTeamRowComplete)

static void SetAudience(bool open) {
  MeManager::MainTeam()->SetAudience(open);
  Fire(&TeamManager::OnAudienceFactionChange, open);
}

static void MsgTeamAddAudienceFaction() { SetAudience(true); }
PLAYER_PUSH(TEAM_ADD_AUDIENCE_FACTION, MsgTeamAddAudienceFaction)

static void MsgTeamRemoveAudienceFaction() { SetAudience(false); }
PLAYER_PUSH(TEAM_REMOVE_AUDIENCE_FACTION, MsgTeamRemoveAudienceFaction)

static void MsgPlayerBeInviteGame(Player& me, const PlayerInviteJoinTeamMsg& msg) {
  // A minor whose play time is over isn't invited, also not while he verifies his age above that dialog.
  auto windows = WindowManager::Instance();
  if (windows && windows->FindOpen(WindowName::CHILD_PROTECT_DIALOG)) return;
  me.AddRecentlyPlayer(msg.PlayerInfo->PlayerId);
  ReceiveInvitation(msg);
}
PLAYER_PUSH(PLAYER_BE_INVITE_GAME, MsgPlayerBeInviteGame)
