// Ranks, seasons, the battle pass, tasks and leaderboards.

#include "battle/control/me_manager.h"
#include "battle_ui/results/award_panel.h"
#include "pictures.h"
#include "progression/screens/rank_panels.h"
#include "progression/screens/season_panels.h"
#include "server/local_server.h"
#include "ui/windows/window_manager.h"

// Logs in afresh for a picture and then clicks to a window, or opens one directly with numbers of
// its own. Open serves the pictures that start from one lobby button. Later windows are reached by
// calling the Show function of an earlier picture, so a change to an early step moves everything
// built on it. The waits after clicks give answers and windows time to come.
static void Open(const char* button) {
  EnterLobbyOnline();
  Click(button);
  RunFor(0.5);
}

PICTURE(RankingPanel) { Open("RankBtn"); }
PICTURE(RankAwardPanel) {
  Open("RankBtn");
  Click("RankAwardBtn");
  Click("CollectionRewardDialog/ConfirmBtn");
  // The first click brings up a reward dialog, so the button is clicked again once that is
  // confirmed.
  Click("RankAwardBtn");
}
PICTURE(SeasonAwardPanel) {
  Open("RankBtn");
  Click("SeasonAwardBtn");
}
PICTURE(RankScorePanel) {
  Open("RankBtn");
  Click("LadderBtn");
}
PICTURE(RankingHistoryPanel) {
  Open("RankBtn");
  Click("HistoryBtn");
  RunFor(0.5);
}
PICTURE(RankChangePanel) {
  EnterLobbyOnline();
  RankChangePanel::PopupIfChanged(30, 31, 9, 10, OrderedPopupPriority::Low);
  RunFor(3.5);
}
PICTURE(PunishPanel) {
  EnterLobbyOnline();
  auto& me = *MeManager::MainPlayer();
  // The first pair is one above the player's present rank and score, the second is the present
  // one: at rank 12 the panel gets 13 and 12.
  WindowManager::Open<PunishPanel>()->Init(me.Rank + 1, me.Score() + 1, me.Rank, me.Score());
}

PICTURE(NewSeasonPanel) {
  auto& server = EnterLobbyOnline();
  auto& me = *MeManager::MainPlayer();
  --me.Season;  // Now the client asks for the new one.
  // The server's copy has to go down with the client's: if the client goes from season 5 to 4, the
  // server's player does too.
  server.GetPlayerToChange(me.Id).Season = me.Season;
  Click("RankBtn");
  // Takes away the window opened last, so that it does not stay over the season's panel.
  WindowManager::Instance()->CloseLast();
  RunFor(1);
}
PICTURE(SeasonRewardDialog) {
  // Goes on in the same login as the picture above. The function it calls has to be defined
  // earlier in the file.
  ShowNewSeasonPanel();
  Click("NewSeasonPanel/ConfirmBtn");
  RunFor(1);
}
PICTURE(SeasonRankPanel) {
  ShowSeasonRewardDialog();
  Click("SeasonRewardDialog/ConfirmBtn");
  RunFor(1);
}

PICTURE(BattlePassPanel) { Open("BattlePassBtn"); }
PICTURE(BattlePassTasks) { Open("TasksBtn"); }
PICTURE(BattlePassWeeks) {
  Open("TasksBtn");
  Click("WeeklyTaskToggle");
}
PICTURE(BattlePassMissed) {
  Open("BattlePassBtn");
  Click("ScrollGrid/GetBtn");
  RunFor(1);
}
PICTURE(BuyBattlePassPanel) {
  ShowBattlePassMissed();
  Click("BuyBattlePassBtn");
}
PICTURE(BattlePassUnLockPanel) {
  ShowBuyBattlePassPanel();
  Click("BuyPassLevelBtn");
  Click("ConfirmDialog/ConfirmBtn");
  RunFor(1);
}
PICTURE(BattleLevelUpPanel) {
  ShowBattlePassUnLockPanel();
  Click("BattlePassUnLockPanel/ConfirmBtn");
  RunFor(1);
}
// The end of a chain of five pictures that starts at BattlePassMissed. The pass bought on the way
// and the levels gained are on the one server that they share.
PICTURE(BuyBattleLevelPanel) {
  ShowBattleLevelUpPanel();
  Click("BattleLevelUpPanel/ConfirmBtn");
  Click("BuyLevelBtn");
}

PICTURE(TopPanel) { Open("RankingBtn"); }
PICTURE(TopPanelFriends) {
  Open("RankingBtn");
  Click("TopPanel/FriendToggle");
  RunFor(0.5);
}
PICTURE(TopPanelGame) {
  Open("RankingBtn");
  Click("Game2Tab");
  RunFor(0.5);
}
