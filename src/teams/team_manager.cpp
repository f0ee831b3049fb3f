#include "teams/team_manager.h"

#include "core/to_number.h"
#include "guilds/screens/competition_entry.h"
#include "lobby/lobby_ui_root.h"
#include "teams/team.h"
#include "teams/team_requests.h"
#include "ui/dialogs/prompts.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(TeamManager)

void TeamManager::Created() {
  SetInstance();
  OnKicked.Add(this, &TeamManager::Ended);
  OnDismissed.Add(this, [this](const Text& key, bool /*immediate*/) {
    Ended();
    if (!key.empty()) MessageDialog::Popup(LanguageManager::TextOrItself(key));
  });
  // The question may be about the member who has just left: whether to start with a free seat, or to end his team.
  OnTeamLeave.Add(this, [this](int32_t) { myCloseQuestion(); });
  // After a lost link the server sends the player's record anew, and with it his team. Competition() then asks the
  // server for the state of tournaments, and raises this event with the reply. If there is no team by then, the player
  // has lost his seat.
  Competition().OnPlayerUpdate.Add(this, [this] {
    if (myShownTeamId != 0 && !MeManager::MainTeam()) OnKicked();
  });
}

// The player has no team any more. That isn't left to the team's window, which hears nothing while it is covered.
void TeamManager::Ended() {
  myShownTeamId = 0;
  myCloseQuestion();  // the one that Ask has opened, if it is still there
  constexpr std::string_view kTeamCode = "TeamQRCodePanel";
  // The chat may show the team's channel.
  for (auto window : {WindowName::TEAM_INVITE_PANEL, WindowName::TEAM_PUBLISH_SETTING_PANEL,
                      WindowName::TEAM_COMPLETE_BLOCK, WindowName::CHAT_ROOM_PANEL, kTeamCode})
    WindowManager::Instance()->Close(window);
}

void TeamManager::PopupNewTeamPanel() {
  if (MeManager::MainTeam()->Id != myShownTeamId) PopupTeamPanel();
}

void TeamManager::Ask(Callback<void()> yes, std::string_view question) {
  auto dialog = ConfirmDialog::Popup(question, std::move(yes));
  // There is only a TeamManager in the lobby. A match, or its result, can ask too.
  if (dialog && Instance()) Instance()->myCloseQuestion = Prompts::WindowCloser(*dialog);
}

void TeamManager::LeaveTeam() {
  myShownTeamId = 0;
  OperPlayerTeamLeave::DoOperation();
}

static void PopupCompetitionTeam(const CompetitionPlayerStatusResponse& rep) {
  WindowManager::Open<CompetitionPreparePanel>()->Init(rep.CompetitionId);
  // A player who has just joined may have been looking at a prize. Its window was closed with all others, so the next
  // prize that waits can come now.
  if (auto lobby = LobbyUIRoot::Instance()) lobby->CheckPopupNextReward();
}

Node* TeamManager::PopupTeamPanel() {
  auto& team = *MeManager::MainTeam();
  myShownTeamId = team.Id;
  std::string_view window = WindowName::TEAM_PANEL;
  switch (team.GameType) {
    case GameListType::Private:
    case GameListType::Boss:
    case GameListType::Guild:
      // Some games have a team window of their own.
      if (int own = myClassIdList.IndexOf(team.GameClassId); own >= 0) window = myTeamPanelNameList[own];
      break;
    case GameListType::Competition:
      // The window needs the tournament's id, for which the server is asked.
      OperPlayerCompetitionQuery::QueryPlayerStatus({this, PopupCompetitionTeam});
      return nullptr;
    case GameListType::Solo:
      return nullptr;  // A duel begins at once.
    default:
      break;
  }
  return WindowManager::Instance()->Popup(window);
}

// Only scripts call this, once they have read the code that another team shows. Its text is the team's id.
void TeamManager::HandleQRCode(std::string_view content) {
  if (auto teamId = ToNumber<int32_t>(content))
    OperPlayerTeamJoin::DoOperation(*teamId, kAnyFaction, /*condition=*/nullptr, {this, &TeamManager::JoinTeamSuccess});
}

void TeamManager::JoinTeamSuccess() { PopupTeamPanel(); }
