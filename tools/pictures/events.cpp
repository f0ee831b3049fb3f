// The pages of the seasonal events, each by its id (Event601), and the windows that open from them.

#include "server/events.h"

#include "events/screens/event_panel.h"
#include "events/screens/return_gift.h"
#include "pictures.h"
#include "server/tasks.h"

// She has just come back, and has topped up and played with a friend.
static void OpenPage(int32_t celId) {
  // The player exists twice: `me` is the client's copy and `onServer` the server's record.
  // Returning and decorations are set on the first, tasks, top-up and event state on the second,
  // all before the events window is opened.
  auto& server = EnterLobbyOnline();
  auto& me = *MeManager::MainPlayer();
  auto& onServer = server.GetPlayerToChange(me.Id);
  me.IsLastLongReturning = true;
  me.LastLongReturnTime = DateTime::Now().ticks;
  me.AddDecorationsInUse(5600);
  for (int32_t task : CelebrationManager::GetInfo(631)->Config<TaskRewardConfig>().TaskIds)
    server.Get<TaskService>().Assign(onServer, task);
  CountTopUp(server, onServer, 36);
  SaveEventState(server, onServer, *CelebrationManager::GetInfo(625), Map<Text, int32_t>{{"GameCount", 2}});
  RunFor(0.2);
  Click("EventsBtn");
  // The panel's instance is used without a check, so the click on EventsBtn must have opened it by
  // now.
  CelebrationTotalPanel::Instance()->SwitchTo(celId);
  RunFor(0.5);
}

// The bool is there only to run this lambda before main(), which looks samples up by name. Each
// sample captures its id by value, since it runs long after the loop has ended.
static const bool sPages = [] {
  for (int32_t id : {601, 602, 603, 604, 606, 607, 608, 609, 610, 611, 612, 613, 614, 615, 619, 623, 624, 625,
                     626, 627, 628, 630, 631, 632, 633, 634, 635, 636, 637, 638, 639, 640, 641, 642, 643, 644,
                     645, 654, 660, 661, 662, 663, 664, 665, 666, 667, 668, 669, 850, 913, 915, 918, 971})
    Pictures::Add(("Event" + std::to_string(id)).c_str(), [id] { OpenPage(id); });
  return true;
}();

// Show() looks for a sample before a template, so a sample with a window's name replaces the bare
// window with one opened from a real page.
PICTURE(CelebrationTotalPanel) { OpenPage(601); }
PICTURE(NoticePagePanel) {
  OpenPage(601);
  Click("NoticePageTab");
}
PICTURE(CelebrationTaskXQPanel) {
  OpenPage(612);
  Click("InfoBtn");
}
PICTURE(YearMonsterRulePanel) {
  OpenPage(606);
  Click("QBtn");
}
PICTURE(ChristmasPanel) {
  OpenPage(662);
  Click("WinterFair/MoreBtn");
}
PICTURE(ChristmasPanelGifts) {
  OpenPage(662);
  Click("WinterFair/MoreBtn");
  Click("Panel/Gifts");
}
PICTURE(ChristmasPopup) {
  OpenPage(664);
  Click("ChristmasNews/MoreBtn");
}
PICTURE(ChristmasFinalGift) {
  OpenPage(665);
  Click("GiftBtn");
}
// Opened directly, without a page behind it; 30 and 4 are the values put into the text.
PICTURE(CelebrationReturnGiftPanel) {
  EnterLobbyOnline();
  CelebrationReturnGiftPanel::Popup(LanguageManager::GetText("last_long_return_award", 30, 4), {});
}

static void OpenSnowField() {
  OpenPage(654);
  Click("SnowBall/Btn");
}
// The order matters: the faction's window is opened and closed before B2 can be clicked.
// SnowBallPanelSelectFaction stops ahead of these clicks, and the samples below go on from their
// end.
static void ChooseArea() {
  OpenSnowField();
  Click("SelectFaction/Btn");
  Click("ClickToClose");
  Click("B2");
}

PICTURE(SnowBallPanelSelectFaction) { OpenSnowField(); }
PICTURE(SnowBallPanel) { ChooseArea(); }
PICTURE(SnowBallPanelAreaTop) {
  ChooseArea();
  Click("ToggleGroup/Top");
}
PICTURE(SelectSnowBallCountPanel) {
  ChooseArea();
  Click("ThrowBtn");
}
PICTURE(SnowBallRulePanel) {
  ChooseArea();
  Click("RuleBtn");
}
