// The hall of matches to be watched. The spectator's screen needs a match: the tests Watching.* show it.

#include "server/spectating.h"

#include "pictures.h"
#include "protocol/source_operate.h"
#include "server/game/match.h"
#include "shop/chest_manager.h"
#include "spectating/records.h"
#include "spectating/screens/game_observe_ui.h"
#include "spectating/screens/live_widgets.h"
#include "spectating/screens/select_voucher_panel.h"

// With a record of each kind.
static void OpenHall(const char* tab) {
  auto& server = EnterLobbyOnline();
  auto& me = *MeManager::MainPlayer();
  // The comparison needs a std::string: two const char pointers would be compared by address.
  me.IsGM = tab == std::string("Tabs/GM");  // a tab that only the staff has
  // The server's copy gets the same value, so both sides agree on whether the player is staff.
  server.GetPlayerToChange(me.Id).IsGM = me.IsGM;
  for (auto [game, list] : {std::pair(6, GameListType::Ranking), std::pair(13, GameListType::Solo),
                            std::pair(1, GameListType::Competition), std::pair(3, GameListType::Competition)}) {
    // Each match is played on the server until it has started and is then finished. This happens
    // before the hall is opened, so its lists already have the records.
    auto& match = server.Get<GameService>().CreateMatch({.gameClassId = game, .listType = list});
    // The level is set before the first step. The last argument is true for game 1 alone, so the
    // two tournament matches differ.
    SetTournamentLevel(server, match.game->Id, game == 1);
    while (!match.game->Started) match.Step();
    match.Finish(0);
  }
  Click("SpectateBtn");
  Click(tab);
  RunFor(1);
}

// Registers six pictures, ObserveHallRecommend to ObserveHallGM, before main. Each lambda keeps
// its own copy of the tab's name, because it runs long after the loop.
static const bool sTabs = [] {
  for (std::string tab : {"Recommend", "Friend", "Match", "Competition", "Me", "GM"})
    Pictures::Add(("ObserveHall" + tab).c_str(), [tab] { OpenHall(("Tabs/" + tab).c_str()); });
  return true;
}();
PICTURE(ObserveRecommendRulePanel) {
  OpenHall("Tabs/Recommend");
  Click("QuestionMark");
}
PICTURE(ObserveHallFound) {
  OpenHall("Tabs/GM");
  Click("ListAllLivesByPlayerIdBtn");
}

PICTURE(MessageDialogObserve) {
  EnterLobbyOnline();
  MessageDialogObserve::Popup();
}
PICTURE(SelectVoucherPanel) {
  EnterLobbyOnline();
  // The player must have at least one voucher.
  int32_t id = ChestManager::myVouchers[0]->Id;
  // Raising the index first gives the new entry a number after the last one used.
  MeManager::MainPlayer()->ActiveCollection(++MeManager::MainPlayer()->CollectionIndex, id, 3, {},
                                            DCSourceOperate::Debug);
  WindowManager::Open<SelectVoucherPanel>()->Init(id);
}
PICTURE(LiveGameWallPanel) {
  EnterLobbyOnline();
  auto& wall = *WindowManager::Open<LiveGameWallPanel>();
  for (int32_t game : {1, 2, 3, 6}) wall.LiveList.emplace_back(New<LVGameInfo>())->GameClassId = game;
  // The matches were added to the list after the window opened, so it has to be told to show them.
  wall.Refresh();
}
PICTURE(MyLiveGamePanel) {
  EnterLobbyOnline();
  WindowManager::Open<MyLiveGamePanel>();
}
