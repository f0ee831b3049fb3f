// The lobby as a player meets it.

#include "account/console_info_recorder.h"
#include "account/player_requests.h"
#include "collection/screens/reward_dialogs.h"
#include "engine/camera.h"
#include "engine/input.h"
#include "events/records.h"
#include "guilds/competition.h"
#include "guilds/records.h"
#include "lobby/lobby_ui_root.h"
#include "lobby/notices.h"
#include "lobby/robot/robot.h"
#include "model/records.h"
#include "net/my_event_manager.h"
#include "net/net_hooks.h"
#include "progression/function_limits.h"
#include "progression/records.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "server/news.h"
#include "server/rewards.h"
#include "server/service.h"
#include "shop/monthly_rewards.h"
#include "startup/scenes.h"
#include "startup/version_manager.h"
#include "support/client.h"
#include "ui/windows/window_name.h"

namespace {

// The robot stands in the world and not in a window, so the helpers here reach it through the
// camera or by tapping objects, while windows are clicked by name.
struct Lobby : ClientTest {
  // Waits rather than asks: true as soon as the UI root is ready and the robot's screen is open in
  // the same moment, false if the wait runs out.
  bool IsUsable() {
    return WaitUntil(
        [] { return LobbyUIRoot::Instance()->RootUIReady && LobbyRobotController::Instance()->myScreenOpen; });
  }
  // An object that isn't found counts as hidden, so EXPECT_FALSE holds for a missing one as well
  // as for an inactive one.
  static bool IsShown(std::string_view thing) { return World::Find(thing) && World::Find(thing)->IsActive(); }
  // Makes one reward of amount 1 for each id and keeps their order. Ids that repeat stay separate
  // entries: {1, 5, 1} gives three rewards.
  static LobbyUIRoot::Rewards RewardsOf(const std::vector<int32_t>& ids) {
    LobbyUIRoot::Rewards rewards;
    for (int32_t id : ids) {
      rewards.emplace_back(New<ChestRewardData>())->Id = id;
      rewards.back()->Amount = 1;
    }
    return rewards;
  }
  // Turns the button's place in the world into a pixel of the main camera and keeps the finger
  // there for 3.3 seconds. The button must exist, as its position is read without a check.
  void HoldRobot(std::string_view button) {
    Vector3 pixel = Camera::Main()->View().WorldToScreen(World::Find(button)->Position());
    Input::Press({pixel.x, pixel.y});
    Wait(3.3);
    Input::Release();
  }
  // Types a line into the robot's console and sends it with BtnRB. A failed ASSERT in here leaves
  // just this helper; the test that called it goes on.
  void Command(std::string_view line) {
    ASSERT_TRUE(WaitUntil([] { return InputField::Focused(); }, 20));
    Input::Type(line);
    TapObject("BtnRB");
  }
};

TEST_F(Lobby, TheRobotStepsThroughTheModesAndOpensTheirGames) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  Wait(1);
  EXPECT_FALSE(WindowManager::Instance()->HasWindowPopup());
  SavePicture("lobby");
  TapObject("BtnLT");
  EXPECT_EQ(KeyValueStore::GetInt("Select_Mode"), 3);
  // One tap to the left and two to the right make one step to the right of the start, where the
  // private games are. One more step leads to the activities.
  TapObject("BtnRT");
  TapObject("BtnRT");
  TapObject("BtnRB");
  ASSERT_TRUE(IsOpen("GameListPrivatePanel"));
  Wait(0.5);
  SavePicture("private");
  Click("BtnBack");
  TapObject("BtnRT");
  TapObject("BtnRB");
  EXPECT_TRUE(IsOpen("GameListActivityPanel"));
  Wait(0.5);
  SavePicture("activity");
}

TEST_F(Lobby, ANewPlayerNamesHimselfAtTheRobot) {
  server.newPlayersAreBeginners = true;
  ASSERT_TRUE(EnterLobby());
  Wait(1);
  SavePicture("new_player");
  EXPECT_FALSE(LobbyUIRoot::Instance()->RootUIReady);
  EXPECT_FALSE(IsShown("WakeSparks"));
  TapObject("BtnStart");
  Command("Ben");  // is taken
  EXPECT_TRUE(IsShown("WakeSparks"));
  Wait(1);
  SavePicture("console");
  EXPECT_EQ(TextOf("Error"), LanguageManager::GetErrText(ErrCode::PLAYER_NAME_DUPLICATE));
  // No name is typed this time. BtnLB and then BtnRB are enough to get one, so the test can't know
  // it and asks merely that it isn't empty and that the server has the same.
  TapObject("BtnLB");
  TapObject("BtnRB");
  ASSERT_TRUE(WaitFor("Pause"));
  EXPECT_FALSE(Me().Name.empty());
  EXPECT_EQ(MeOnServer().Name, Me().Name);
  // This button ends the console here, but in the usable lobby it opens the window of the chosen
  // mode. One tap must not do both.
  TapObject("BtnRB");
  ASSERT_TRUE(IsUsable());
  EXPECT_FALSE(IsOpen("GameEntryPanel2")) << "the click that ended the console";
  EXPECT_EQ(TextOf("ProfileBtn/NameText"), Me().Name);
}

TEST_F(Lobby, ANewPlayerIsToldThatHisNameIsTakenAfterALostLinkToo) {
  server.newPlayersAreBeginners = true;
  ASSERT_TRUE(EnterLobby());
  Wait(1);
  TapObject("BtnStart");
  ASSERT_TRUE(WaitUntil([] { return InputField::Focused(); }, 20));
  // Kept to tell the old input field from the one that comes after the lost link. It is compared
  // by address and not read again.
  auto* firstLine = InputField::Focused();
  Input::Type("Be");
  Step();
  server.DropPlayerConnections();
  ASSERT_TRUE(WaitUntil([&] { return InputField::Focused() && InputField::Focused() != firstLine; }, 20));
  // The half-typed "Be" must be gone with the old field. If it were carried over, the console
  // would send "BeBen" and not the name that is taken.
  Command("Ben");
  Wait(1);
  EXPECT_EQ(TextOf("Error"), LanguageManager::GetErrText(ErrCode::PLAYER_NAME_DUPLICATE));
}

// The parameter is the fault that strikes the reply to the name change. The server has carried out
// the change in both cases, and the client has to find its way into the lobby.
struct NamedWithoutReply : Lobby, testing::WithParamInterface<ServerFront::Fault> {};

TEST_P(NamedWithoutReply, GoesOnAllTheSame) {
  server.newPlayersAreBeginners = true;
  ExpectError("");  // of the broken link
  ASSERT_TRUE(EnterLobby());
  Wait(1);
  TapObject("BtnStart");
  // Has to be set before the command, which sends the request that the fault is meant for. It
  // strikes once, so a second attempt is answered as usual.
  server.MisbehaveOnce(ReqType::PLAYER_CHANGE_NAME, GetParam());
  Command("Zoe");
  ASSERT_TRUE(WaitUntil([&] { return MeOnServer().Name == "Zoe"; }, 5));
  if (GetParam() == ServerFront::Missing) {  // The player tries another name.
    ASSERT_TRUE(WaitFor("Error"));
    TapObject("BtnLB");
    TapObject("BtnRB");
  }
  ASSERT_TRUE(WaitFor("Pause"));
  TapObject("BtnRB");
  ASSERT_TRUE(IsUsable());
  // Holds after the second attempt too: the server had already taken "Zoe", and the other name
  // doesn't replace it.
  EXPECT_EQ(TextOf("ProfileBtn/NameText"), "Zoe");
}
INSTANTIATE_TEST_SUITE_P(Replies, NamedWithoutReply, testing::Values(ServerFront::CutOff, ServerFront::Missing));

TEST_F(Lobby, TheStaffTakesOverAnAccountFromTheConsole) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  // A second player, whose id gives the staff an account to take over.
  OtherClient other(*this, "other");
  int32_t own = Me().Id;
  Wait(1);
  HoldRobot("BtnHead");
  Command("qzwtrkl");
  ASSERT_TRUE(WaitFor("HiddenDebugMenu"));
  for (auto* entry : FindVisible("EntryList")->Children())  // some of them lie further down
    if (entry->Get<Label>()->text == LanguageManager::GetText("接管账号")) entry->Get<Button>()->Click();
  // Fills in both fields anew at each call, so the failed attempt leaves nothing behind for the
  // next one.
  auto take = [&](const Text& id) {
    FindVisible("PlayerIdInput")->Get<InputField>()->SetText(id);
    FindVisible("PasswordInput")->Get<InputField>()->SetText(server.logins.StaffPassword);
    Click("LoginBtn");
  };
  ASSERT_TRUE(WaitFor("PlayerIdInput"));
  Set<Text> modes;
  // The set drops labels that repeat, so a size of 3 after three clicks means that the switch has
  // shown three different modes.
  for (int clicks = 0; clicks < 3; ++clicks) {
    Click("ModeSwitch");
    Wait(0.5);
    modes.Add(TextOf("ModeSwitch"));
  }
  EXPECT_EQ(modes.size(), 3u);
  Click("AccSwitch");
  EXPECT_EQ(TextOf("AccSwitch"), "X");
  // An id that isn't a number is refused with a message, and the login window stays for the next
  // attempt.
  take("4x");
  ASSERT_TRUE(IsOpen("MessageDialog"));
  CloseWindow();
  // The blanks around the id are on purpose: they must not keep the staff from getting in.
  take(Format(" {0} ", other.id));
  ASSERT_TRUE(WaitUntil([&] { return MeManager::MainPlayer() && Me().Id == other.id; }, 20));
  ASSERT_TRUE(WaitForScene("NewLobby"));
  EXPECT_FALSE(WindowManager::Instance()->HasWindowPopup());
  // The takeover lasts for the running session. After a restart the client must log in with what
  // it had saved before, which is checked against the id kept at the beginning.
  Restart();
  ASSERT_TRUE(EnterLobby());
  EXPECT_EQ(Me().Id, own) << "his own login is still the saved one";
}

TEST_F(Lobby, HoldingTheRobotsHeadOpensTheConsoleForCommands) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  Wait(1);
  // Low enough for the mode one step to the right to be locked, while the one the robot starts
  // with stays open. Both are tried at the end.
  Me().Level = 2;
  TapObject("BtnRT");
  HoldRobot("BtnScreen");
  EXPECT_FALSE(FindVisible("RobotCommand")) << "there the robot's eyes follow the finger, for as long as one likes";
  HoldRobot("BtnHead");
  Command("HELLO");
  ASSERT_TRUE(WaitUntil([] { return TextOf("Greeting").find("Ann") != std::string::npos; }, 5));
  // Commands are taken as typed. With a blank in front, "exit" is unknown and comes back in the
  // error, blank included; without it, the next line closes the console.
  Command(" exit");
  ASSERT_TRUE(WaitUntil([] { return TextOf("Error").ends_with(" exit"); }, 5));
  SavePicture("commands");
  Command("exit");
  EXPECT_FALSE(FindVisible("RobotCommand"));
  TapObject("BtnRB");
  EXPECT_FALSE(WindowManager::Instance()->HasWindowPopup()) << "the mode is still locked";
  TapObject("BtnLT");
  TapObject("BtnRB");
  EXPECT_TRUE(IsOpen("GameEntryPanel2"));
}

TEST_F(Lobby, TheBackKeyClosesWhatWasOpenedLast) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  Wait(1);
  HoldRobot("BtnHead");
  ASSERT_TRUE(FindVisible("RobotCommand"));
  TapObject("HeroBtn");
  ASSERT_TRUE(WaitFor("ToRobotBtn"));
  Click("MoreBtn");
  ASSERT_TRUE(WaitFor("More/Menu"));
  // Goes through the three in the reverse order of their opening. Each must still be visible
  // before its own press, which shows that the press before closed one thing and no more.
  for (auto* opened : {"More/Menu", "ToRobotBtn", "RobotCommand"}) {
    EXPECT_TRUE(FindVisible(opened));
    PressBack();
    Wait(0.5);
    EXPECT_FALSE(FindVisible(opened));
    // The question whether to leave the game must not come up as long as there was something to
    // close.
    EXPECT_FALSE(WindowManager::Instance()->HasWindowPopup());
  }
  PressBack();
  EXPECT_TRUE(IsOpen("ConfirmDialog")) << "nothing is left but the game";
}

// What the lobby asks for by itself is learnt from a first visit.
struct LobbyWithoutReplies : Lobby, testing::WithParamInterface<bool> {};

// Visits the lobby once to learn its requests, then again while each of them fails, and finally
// goes as far as the start of a game. With the parameter true the replies stay out, with false
// they bring an error.
TEST_P(LobbyWithoutReplies, IsUsable) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  Wait(2);
  // Begins behind the first PM_CONNECT, which must have been received, so that the connection
  // itself isn't disturbed. The set keeps each code once, however often it was asked for.
  std::set<int32_t> asked(std::ranges::find(server.receivedRequests, ReqType::PM_CONNECT) + 1,
                          server.receivedRequests.end());
  // With an empty or very small set the second visit would pass without having tried much.
  ASSERT_GT(asked.size(), 5u);
  Restart();
  // The two ways differ in how long they last: a missing reply is arranged for one request of the
  // code, while the failing answer stays in place for all that follow.
  for (int32_t code : asked) {
    if (GetParam())
      server.MisbehaveOnce(code, ServerFront::Missing);
    else
      server.answers[code] = [](auto& call) { return call.Fail(ErrCode::REQUEST_ERROR); };
  }
  ExpectError("");  // several tell their failure to the log
  ASSERT_TRUE(WaitFor("EnterBtn"));
  CloseWindowsAbove();
  ASSERT_TRUE(EnterLobby() && IsUsable());
  Wait(2);
  CloseWindowsAbove();
  Click("PlayBtn");
  Click("Slot/Game1");
  EXPECT_TRUE(WaitFor("StartBtn"));
}
INSTANTIATE_TEST_SUITE_P(, LobbyWithoutReplies, testing::Bool(),
                         [](auto& info) { return info.param ? "Missing" : "Failing"; });

TEST_F(Lobby, OpensWithoutALinkAndSaysNothingOfItsOwnRequests) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  Me().AllQuestionnaires = Absent;
  server.DropPlayerConnections();
  // The client notices the loss a little later. Loading the scene at once could still find the
  // link in order.
  ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status != ConnectStatus::Success; }));
  Scenes::Load("NewLobby");
  Wait(1);
  ASSERT_TRUE(IsUsable());
  // Checked again after the lobby is usable: had the link come back in the meantime, the test
  // would have shown nothing about a lobby without one.
  ASSERT_NE(ConnectManager::Instance()->Status, ConnectStatus::Success);
  EXPECT_FALSE(IsOpen("MessageDialog"));
  // Cleared while the link is down, so that the count at the end covers what the client asks for
  // once it is back, and nothing from the first visit.
  server.receivedRequests.clear();
  ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status == ConnectStatus::Success; }));
  Wait(1);
  EXPECT_FALSE(IsOpen("MessageDialog"));
  EXPECT_GT(std::ranges::count(server.receivedRequests, ReqType::DAILYPROMOTIONGIFT_GETLIST), 0);
}

TEST_F(Lobby, AStepOfTheEntryThatFailsNeitherStopsNorRepeatsTheOthers) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  int entries = 0;
  // Counts how often the lobby reports that it is set up. It is added after the first entry, so
  // the one expected below is the second entry's.
  MyEventManager::OnLobbyUIInited.Add(MeManager::Instance().get(), [&] { ++entries; });
  // Something for a later step to work off. The list must be empty at the end although the guild
  // step has failed before.
  FunctionOpenManager::NewLobbyFunctionList = {{.FunctionType = FunctionType::Roll}};
  auto guild = New<Guild>();
  guild->Id = 1;
  MeManager::Instance()->SetGuild(guild);
  MeManager::Instance()->GuildChannelSubscribed = false;
  auto usual = NetHooks::SubscribeGuild;
  // The hook is static and outlives the test, so the usual one is put back below. Nothing that can
  // leave the test early may stand between the two lines.
  NetHooks::SubscribeGuild = [](int32_t, bool) { throw AccessError("out of order"); };
  ExpectError("out of order");
  Scenes::Load("NewLobby");
  Wait(1);
  NetHooks::SubscribeGuild = usual;
  // The flag is set even though the hook has thrown. Without this check the test could pass
  // because the step was never reached.
  ASSERT_TRUE(MeManager::Instance()->GuildChannelSubscribed) << "the step has come so far";
  // An update of the player must not start the entry over again, which the count would show as 2.
  MeManager::Instance()->OnPlayerUpdate();
  Wait(1);
  EXPECT_EQ(entries, 1);
  EXPECT_TRUE(LobbyUIRoot::Instance()->RootUIReady && FunctionOpenManager::NewLobbyFunctionList.empty());
}

TEST_F(Lobby, AReturnGiftThatIsEmptyOrLeftDoesNotHoldUpTheOtherWindows) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  // An empty gift first, then one with a single item. With the item a further window shows what
  // was in the chest, so that pass has one more to close.
  for (auto& rewards : {RewardsOf({}), RewardsOf({5000})}) {
    auto gift = New<PlayerLastLongReturnMsg>();
    gift->RewardDataList = rewards;
    server.PushTo(Me().Id, MsgType::PLAYER_LAST_LONG_RETURN, gift);
    ASSERT_TRUE(WaitFor("ReturnGiftPanel"));
    // Waits behind the gift with low priority. If the gift kept the queue waiting after it was
    // closed, this panel would not appear.
    WindowManager::Instance()->PopupQueue(WindowName::OPEN_ROLL_PANEL, OrderedPopupPriority::Low);
    CloseWindow();
    Wait(0.5);
    if (!rewards.empty()) CloseWindow();  // what was in the chest
    EXPECT_TRUE(WaitFor("OpenRollPanel"));
    CloseWindowsAbove();
  }
}

TEST_F(Lobby, EachFunctionThatOpensIsTold) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  CloseWindowsAbove();
  using enum LimitCondition;
  // Three conditions that each open something else: the first match, the third match and level 6.
  // The windows are closed after each, so that the next one isn't held back.
  for (auto [condition, value, window] : {std::tuple{GameCount, 1, "OpenUniqueSkillPanel"},
                                          {GameCount, 3, "OpenSwitchPanel"},
                                          {Level, 6, "OpenGamePanel"}}) {
    FunctionOpenManager::DoFunctionOpen(condition, value);
    EXPECT_TRUE(WaitFor(window)) << window;
    CloseWindowsAbove();
  }
}

TEST_F(Lobby, AFunctionThatNoWindowHasToldOfIsToldOnTheNextVisit) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  CloseWindowsAbove();
  // The open shop keeps the news from being shown. It has to be remembered until the lobby is
  // loaded again.
  Click("ShopBtn");
  ASSERT_TRUE(WaitFor("ShopPanel"));
  FunctionOpenManager::DoFunctionOpen(LimitCondition::GameCount, 3);
  Wait(0.5);
  EXPECT_FALSE(FindVisible("OpenSwitchPanel"));
  Scenes::Load("NewLobby");  // as when a match has taken the player away
  EXPECT_TRUE(WaitFor("OpenSwitchPanel"));
  CloseWindowsAbove();
  // By now the news has been shown and closed, so a further visit must not bring it back.
  Scenes::Load("NewLobby");
  Wait(2);
  EXPECT_FALSE(FindVisible("OpenSwitchPanel")) << "though he knows it by now";
}

TEST_F(Lobby, ABadgeCallsOnlyForWhatHasComeSinceThePlayerLooked) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  CloseWindowsAbove();
  auto isCalling = [] { return bool(FindVisible("EventsBtn/Mark")); };
  EXPECT_TRUE(isCalling());
  Click("EventsBtn");
  ASSERT_TRUE(WaitFor("CelebrationPanel"));
  CloseWindowsAbove();
  EXPECT_FALSE(isCalling()) << "though gifts are left there";
  server.DropPlayerConnections();
  // Both waits are needed. Right after the drop the status still says Success, and a single wait
  // for Success would end before the link was lost.
  ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status != ConnectStatus::Success; }));
  ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status == ConnectStatus::Success; }));
  Wait(1);
  EXPECT_FALSE(isCalling()) << "after a lost link";
  auto& badges = *RedPointManager::Instance();
  auto& events = FindVisible("EventsBtn")->Find("Triggers")->Get<MultiRedPointMsg>()->myTriggers;
  // Looks for a trigger of this button that isn't set yet. One that is already set is old news and
  // would not make the badge call again.
  auto quiet = std::ranges::find_if(events, [&](auto event) { return !badges.GetTrigger(event); });
  ASSERT_NE(quiet, events.end());
  badges.SetTrigger(*quiet, /*value=*/true, /*save=*/false);
  EXPECT_TRUE(isCalling());
}

TEST_F(Lobby, ABadgeLeadsToThePageOfItsNews) {
  // The button opens the window, the mark stands on one of its tabs, and a click on that tab is
  // what clears the trigger.
  struct Way {
    RedPointTrigger trigger;
    const char* button;
    const char* mark;
    const char* tab;
  };
  ASSERT_TRUE(EnterLobby() && IsUsable());
  auto& badges = *RedPointManager::Instance();
  for (auto& way : {Way{RedPointTrigger::NewFans, "FriendsBtn", "FansObj/NewObj", "FansObj"},
                    Way{RedPointTrigger::SystemMessage, "ChatLine", "GMTab/RedObj", "GMTab"}}) {
    SCOPED_TRACE(way.button);
    CloseWindowsAbove();
    badges.SetTrigger(way.trigger, /*value=*/true, /*save=*/true);
    Click(way.button);
    EXPECT_TRUE(WaitFor(way.mark));
    // Opening the window isn't enough: the news stays marked until its own tab has been looked at.
    EXPECT_TRUE(badges.GetTrigger(way.trigger));
    SavePicture(way.tab);
    Click(way.tab);
    EXPECT_FALSE(badges.GetTrigger(way.trigger) || FindVisible(way.mark));
  }
}

TEST_F(Lobby, ASecondLevelUpShowsOnlyItsOwnRewards) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  // Two rewards, then one. If the panel kept what it showed before, the second pass would find
  // three slots.
  for (auto& rewards : {RewardsOf({1, 5}), RewardsOf({5})}) {
    ConsoleInfoRecorder::Instance()->NotifyLevelUp(11, rewards);
    Step();
    EXPECT_EQ(FindVisible("LevelUpPanel/Slot")->Children().size(), rewards.size());
    CloseWindow();
  }
  // But until the player has read of it, it is told together with the next one.
  ConsoleInfoRecorder::Instance()->NotifyLevelUp(11, RewardsOf({1, 5}));
  // No frame passes between the two calls, so the first panel hasn't been read. Its two rewards
  // and this one make three, and the level before the climb stays 11, not 12.
  ConsoleInfoRecorder::Instance()->NotifyLevelUp(12, RewardsOf({5}));
  Step();
  EXPECT_EQ(FindVisible("LevelUpPanel/Slot")->Children().size(), 3u);
  EXPECT_EQ(ConsoleInfoRecorder::Instance()->myPreLevel, 11);
}

// The player was thrown out before the lobby could show what he had won.
TEST_F(Lobby, WhatWaitsToBeShownIsForNoOtherPlayer) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  int32_t before = Me().Id;
  // The first pass logs in as somebody else, the second as the same player again. What was won is
  // shown in the second one alone.
  for (bool same : {false, true}) {
    MeManager::Instance()->Logout();
    ASSERT_TRUE(WaitForScene("Login"));
    // Noted after the logout, so it is the next login that must decide whether this is for the
    // player who comes in.
    ConsoleInfoRecorder::Instance()->NotifyLevelUp(11, RewardsOf({5}));
    // The news of a prize come with the login, before the lobby is there.
    server.Get<NewsService>().TellReward(before, {{5, 1}}, DCSourceOperate::Gift);
    Click("OrvellLoginBtn");
    ASSERT_TRUE(WaitForScene("NewLobby") && IsUsable());
    // exchange returns the id from before the logout and stores the new one, so the second pass
    // compares with the login of the first.
    EXPECT_EQ(std::exchange(before, Me().Id) == Me().Id, same);
    EXPECT_EQ(IsOpen("CollectionRewardDialog"), same);
    if (same) CloseWindow();
    Step();
    EXPECT_EQ(IsOpen("LevelUpPanel"), same) << "it was beneath";
  }
}

TEST_F(Lobby, AButtonAppearsWhenItsFunctionOpens) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  struct Case {
    int32_t level;
    bool teams, institute;  // The institute is locked before, but stands there.
  };
  // The levels rise because the same player is used throughout. At 2 both are locked, at 3 the
  // team hall appears, at 5 the institute can be used as well; the shop is there at all three.
  for (auto& [level, teams, institute] : {Case{2, false, false}, {3, true, false}, {5, true, true}}) {
    Me().SetLevel(level);
    Step();
    EXPECT_EQ(bool(FindVisible("TeamHallBtn")), teams) << level;
    EXPECT_EQ(FindVisible("InstituteBtn")->Get<Button>()->IsInteractable(), institute) << level;
    EXPECT_EQ(bool(FindVisible("InstituteBtn/DisableGo")), !institute) << level;
    EXPECT_TRUE(FindVisible("ShopBtn")) << level;
  }
}

TEST_F(Lobby, ARunningActivityOpensItsWindowWhileItOffersSomething) {
  // Sets up three activities: one that runs, one that ended in 2021, and a package with an empty
  // list. They get the ids 1 to 3, as the count is read after the entry was added.
  server.answers[ReqType::PLAYER_GET_ACTIVITY] = [](auto&) {
    auto rep = New<ActivityGetResponse>();
    auto add = [&](ActivityType type, const char* window, int lastYear, const char* data) {
      auto& activity = *rep->Activities.emplace_back(New<ActivityData>());
      activity.Id = rep->Activities.Count();
      activity.ActivityTypeCode = static_cast<int32_t>(type);
      activity.StartTime = DateTime::Of(2020, 1, 1);
      activity.EndTime = DateTime::Of(lastYear, 1, 1);
      activity.WindowName = window;
      activity.Data = data;
    };
    add(ActivityType::Banner, "PlayerBlockListPanel", 2100, "");
    add(ActivityType::Banner, "ChangeNamePanel", 2021, "");
    add(ActivityType::CollectionPackage, "SprayWallPanel", 2100, "[]");  // of which nothing is missing
    return rep;
  };
  ASSERT_TRUE(EnterLobby() && IsUsable());
  std::vector<bool> opened(3);
  // Watches for ten seconds and notes each window that was open at some step. A look at the end
  // would miss those that were closed by then.
  for (int steps = 0; steps < 100; ++steps, Wait(0.1)) {
    int index = 0;
    for (auto* window : {"PlayerBlockListPanel", "ChangeNamePanel", "SprayWallPanel"}) {
      opened[index] = opened[index] | IsOpen(window);
      ++index;
    }
    // At steps 9, 19 and so on, once a second, the top window is closed, so that others waiting
    // behind it get their turn.
    if (steps % 10 == 9 && !WindowManager::Instance()->myWindowList.empty()) CloseWindow();
  }
  EXPECT_EQ(opened, (std::vector{true, false, false}));
}

TEST_F(Lobby, ABeginnerIsOfferedTheStarterPackageAtEachLogin) {
  ASSERT_TRUE(EnterLobby());
  // The offer comes with a login, so each question costs a logout and a new login. When nothing is
  // offered, the full five seconds are waited.
  auto isOffered = [&] {
    MeManager::Instance()->Logout();
    EXPECT_TRUE(WaitForScene("Login") && EnterLobby());
    bool seen = WaitUntil([] { return IsOpen("StarterPackagePanel"); }, 5);
    Wait(0.5);
    SavePicture("starter_package");
    return seen;
  };
  EXPECT_FALSE(isOffered());
  MeOnServer().Level = 5;
  MeOnServer().DataEndCount = 8;
  EXPECT_FALSE(isOffered()) << "he has all of it";
  // From here something of the package is missing. What decides now is the count: with 7 there is
  // no offer, with 8 there is.
  TakeItems(MeOnServer(), 2010, 1, DCSourceOperate::Debug);
  MeOnServer().DataEndCount = 7;
  EXPECT_FALSE(isOffered()) << "his first matches are his own";
  MeOnServer().DataEndCount = 8;
  EXPECT_TRUE(isOffered());
  // The panel is part of the name because the offer and its confirmation both have a button called
  // BtnBuy or the like; the path picks the right one.
  Click("StarterPackagePanel/BuyBtn");
  Click("BuyPackageConfirmPanel/BuyBtn");
  Click("CollectionRewardDialog/ConfirmBtn");
  EXPECT_TRUE(WaitFor("StarterPackagePanel/HaveObj"));
  EXPECT_FALSE(FindVisible("StarterPackagePanel/BuyBtn")) << "it is his";
  SavePicture("starter_package_bought");
}

TEST_F(Lobby, TheRobotPointsToATournamentAndAsksAgainNoOftenerThanEachSecond) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  Wait(1);
  auto& state = *CompetitionStateManager::Instance();
  // Takes the first tournament the client knows of, so there must be at least one. The change is
  // made by reference, directly in the client's state.
  auto& status = state.CompetitionStatusDict.begin()->second;
  status.Status = CompetitionStatus::SignUp;
  TapObject("BtnRT");
  EXPECT_TRUE(FindVisible("SignUpNextTip") && !FindVisible("SignUpStartTip"));
  // One step back and one beyond it, to the mode the tournament belongs to. There the tip to start
  // takes the place of the tip that points on.
  TapObject("BtnLT");
  TapObject("BtnLT");
  SavePicture("sign_up");
  EXPECT_TRUE(FindVisible("SignUpStartTip") && !FindVisible("SignUpNextTip"));

  // Makes the state look out of date, so that a new request is due. It must not go out within half
  // a second of the tap, but must have gone out after one and a half.
  status.Time = 0;
  size_t before = server.receivedRequests.size();
  TapObject("BtnRT");
  Wait(0.5);
  EXPECT_EQ(server.receivedRequests.size(), before);
  Wait(1);
  EXPECT_GT(server.receivedRequests.size(), before);
}

TEST_F(Lobby, TheRobotAnswersTapsSwipesAndShakes) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  Wait(1);
  // Each entry of the path is a distance in pixels from where the finger came down, not from the
  // last place. An empty path is a tap. Returns the robot's animation two frames after the
  // release.
  auto moves = [&](std::string_view button, std::initializer_list<float> path) {
    Vector3 pixel = Camera::Main()->View().WorldToScreen(World::Find(button)->Position());
    Input::Press({pixel.x, pixel.y});
    Step();
    for (float x : path) {
      Input::Move({pixel.x + x, pixel.y});
      Step();
    }
    Input::Release();
    Step();
    Step();
    return World::Find("Robot")->Get<Animator>()->CurrentState().name;
  };
  EXPECT_EQ(moves("BtnHead", {-70}), "turn_left");
  Wait(5);
  // Back and forth twice is a shake, where a single move to one side is a turn.
  EXPECT_EQ(moves("BtnScreen", {60, 0, 60, 0}), "shake");
  Wait(5);
  // Six taps here and a seventh below. The pushes that follow must leave the stun as it is.
  for (int taps = 1; taps < 7; ++taps) moves("BtnHead", {});
  EXPECT_EQ(moves("BtnHead", {}), "stun");
  EXPECT_EQ(moves("BtnHead", {70}), "stun") << "which nothing interrupts";
}

TEST_F(Lobby, RewardsComeOneAfterTheOtherWithTitlesLast) {
  constexpr int32_t kTitle = 16031;
  ASSERT_TRUE(EnterLobby() && IsUsable());
  // The title stands first in the list but is shown after the other reward, in a dialog of its
  // own.
  LobbyUIRoot::PopupRewardInQueue(RewardsOf({kTitle, 1}));
  // An empty list must not open a window or hold up the queue.
  LobbyUIRoot::PopupRewardInQueue({});
  // Twelve rewards still fit the dialog for several; the thirteenth in the next call makes it the
  // one for many.
  LobbyUIRoot::PopupRewardInQueue(RewardsOf({1, 5, 1, 5, 1, 5, 1, 5, 1, 5, 1, 5}));
  LobbyUIRoot::PopupRewardInQueue(RewardsOf({1, 5, 1, 5, 1, 5, 1, 5, 1, 5, 1, 5, 1}));
  for (auto window : {"CollectionRewardDialog", "TitleRewardDialog", "MultipleCollectionRewardDialog",
                      "MuchCollectionRewardDialog"}) {
    EXPECT_TRUE(IsOpen(window)) << window;
    // One window at a time: the others wait in the queue and aren't stacked beneath.
    EXPECT_EQ(WindowManager::Instance()->myWindowList.size(), 1u);
    Wait(0.5);
    SavePicture(window);
    CloseWindow();
  }
  EXPECT_FALSE(WindowManager::Instance()->HasWindowPopup());
}

TEST_F(Lobby, ALongListOfRewardsBeginsWithTheFirst) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  const std::vector<int32_t> many(60, static_cast<int32_t>(PlayerItemType::Money));
  auto opens = [&] {
    WindowManager::Open<MuchCollectionRewardDialog>()->Init(RewardsOf(many));
    Wait(0.5);
    return FindVisible("MuchCollectionRewardDialog")->GetBelow<ScrollView>();
  };
  // Scrolls to the end before the window is closed. Opened again, it must stand at the top, where
  // y is 1, and not where it was left.
  opens()->SetNormalizedPosition({0, 0});
  CloseWindow();
  EXPECT_FLOAT_EQ(opens()->NormalizedPosition().y, 1);
}

TEST_F(Lobby, AQuestionnaireIsAnsweredForItsReward) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  // At level 6 the player came from match to match in his friend's room, where it isn't shown.
  for (auto* player : {&Me(), &MeOnServer()}) {
    // Set on the client and on the server, since the client decides what to show and the server
    // what to accept.
    player->Level = 7;
    player->CompletedQuestionnaires.clear();
  }
  int32_t diamonds = Me().Diamond();
  Click("PlayBtn");
  CloseWindow();
  Click("NextBtn");
  ASSERT_TRUE(IsOpen("MessageDialog")) << "nothing is chosen";
  CloseWindow();
  Click("Option1");
  Click("Option2");
  Click("NextBtn");
  // This question allows two answers, so the third toggle must stay off when it is clicked.
  Click("Option1");
  Click("Option2");
  Click("Option3");
  EXPECT_FALSE(FindVisible("Option3")->Get<Toggle>()->IsOn()) << "two at most";
  SavePicture("questionnaire");
  Click("NextBtn");
  Click("Answer");
  Input::Type("More hats");
  Click("NextBtn");
  ASSERT_TRUE(WaitFor("CollectionRewardDialog"));
  EXPECT_EQ(Me().Diamond(), diamonds + 30);
  EXPECT_TRUE(Me().CompletedQuestionnaires.contains(1));

  CloseWindow();
  Text sent;
  // Replaces the server's answer to collect the typed texts of all answers sent. If the window
  // still held the first questionnaire's, "More hats" would turn up here too.
  server.answers[ReqType::PLAYER_ANSWER_QUESTIONNAIRE] = [&](Call& call) {
    for (auto& answer : call.msg.data.To<PlayerAnswerQuestionnaireRequest>().Answers) sent += answer->OtherAnswer;
    return New<ResponseData>();
  };
  auto next = New<Questionnaire>();
  auto& question = *next->Questions.emplace_back(New<Question>());
  question.QuestionId = 3;
  question.QuestionType = QuestionType::Input;
  LobbyUIRoot::Instance()->PopQuastionnairePannel(next);
  Wait(0.5);
  PressBack();
  ASSERT_TRUE(WaitFor("QuestionnaireLeaveDialog")) << "the key asks what the cross asks";
  Click("QuestionnaireLeaveDialog/CancelBtn");
  Click("QuestionnairePanel/CloseBtn");
  ASSERT_TRUE(WaitFor("QuestionnaireLeaveDialog"));
  auto& text = *FindVisible("QuestionnaireLeaveDialog/Content")->Get<Label>();
  // The single open question is given as a 1 in colour. Without markup the player would read the
  // tag itself.
  EXPECT_TRUE(text.markup && text.text.find(">1</color>") != Text::npos) << text.text;
  SavePicture("questionnaire_leave");
  Click("QuestionnaireLeaveDialog/CancelBtn");
  Click("Answer");
  Input::Type("Fewer hats");
  Click("NextBtn");
  Wait(0.2);
  EXPECT_EQ(sent, "Fewer hats") << "the window keeps no answers";
}

TEST_F(Lobby, NoticesScrollAsOftenAsTheySayAndOnTheirChannels) {
  // Starts with no notices, so that the queue holds just those that are announced below.
  server.answers[ReqType::PLAYER_NOTIFICATION_GET] = [](auto&) { return New<NoticeGetResponse>(); };
  ASSERT_TRUE(EnterLobby() && IsUsable());
  FindVisible("Notices")->SetActive(false);  // so that they stay in the queue
  auto& notices = *NoticeManager::Instance();
  auto add = [&](int32_t id, NoticeType type, const char* content, int32_t duration) {
    auto notice = New<Notice>();
    notice->Id = id;
    notice->NoticeType = type;
    notice->Content = content;
    notice->Duration = duration;
    notice->RetryTimes = 2;
    notice->EndTime = TimeManager::GetTime() + 60'000;
    auto msg = New<NoticeAddMsg>();
    msg->Notice = notice;
    server.Announce(MsgType::NOTICE_ADD, msg);
  };
  // Empties the queue and returns the contents in order, so each check sees what has come since
  // the last one.
  auto taken = [&] {
    std::string all;
    for (auto& notice : std::exchange(notices.myNoticeQueue, {})) all += notice->Content;
    return all;
  };
  add(1, NoticeType::Immediately, "a", 2);
  add(2, NoticeType::Immediately, "b#elsewhere", 2);
  add(3, NoticeType::Delay, "c", 0);
  Wait(1);
  // "b" names another channel and is left out. The second "a" isn't due for two seconds, and "c"
  // stands in the queue once although it repeats.
  EXPECT_EQ(taken(), "ac");
  add(4, NoticeType::Immediately, "e", 0);
  Wait(0.5);
  EXPECT_EQ(std::ranges::count(taken(), 'e'), 2) << "also while the first one still waits for its turn";
  auto removal = New<NoticeRemoveMsg>();
  removal->NoticeID = 3;
  server.Announce(MsgType::NOTICE_REMOVE, removal);
  // The id was removed just before and must stay barred. If "d" were let in, it would go on as "c"
  // did and show up two seconds later.
  add(3, NoticeType::Delay, "d", 0);
  Wait(0.2);
  taken();  // "c" went on until the push had come
  Wait(2);
  // About 3.7 seconds have gone since the start, so "a" has come for the second time. With
  // RetryTimes at 2 that was its last, and three more seconds bring nothing.
  EXPECT_EQ(taken(), "a");
  Wait(3);
  EXPECT_EQ(taken(), "");
}

TEST_F(Lobby, WhatHasOpenedIsToldAtTheNextStart) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  WindowManager::Instance()->PauseWaitPopupWindow();  // He ends the game before he sees it.
  FunctionOpenManager::DoFunctionOpen(LimitCondition::GameCount, 3);
  for (bool isNews : {true, false}) {
    // Static data survives Restart. With the list emptied, the news can come back from what was
    // saved and from nowhere else.
    FunctionOpenManager::NewLobbyFunctionList.clear();
    Restart();
    ASSERT_TRUE(WaitFor("EnterBtn"));
    FunctionOpenManager::Init();  // as every new process does once
    ASSERT_TRUE(EnterLobby() && IsUsable());
    // It waits until the player has closed all others.
    auto isTold = [] {
      bool isOpen = IsOpen("OpenSwitchPanel");
      // The condition acts as well as asks: at each poll it closes the window on top, until the
      // awaited one appears or the time is up.
      if (!isOpen && WindowManager::Instance()->GetTopWindow()) CloseWindow();
      return isOpen;
    };
    EXPECT_EQ(WaitUntil(isTold, 5), isNews);
    CloseWindowsAbove();
  }
}

TEST_F(Lobby, OnlyANewerServerAsksForARestart) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  for (bool newer : {false, true}) {
    // Adding the bool gives the client's own version in the first pass and one higher in the
    // second. An equal version must not ask for anything.
    Text version = Format("{0}.{1}", VersionManager::GameRecordVersion, VersionManager::HotFixVersion + newer);
    server.Announce(MsgType::PLAYER_SERVER_VERSION_UPDATE, WithValue<StringMsg>(version));
    Wait(0.5);
    EXPECT_EQ(IsOpen(WindowName::HOTFIX_CONFIRM_DIALOG), newer);
  }
  SavePicture("newer_server");
}

TEST_F(Lobby, ATitleTellsWhenItWasGained) {
  constexpr int32_t kVeteran = 16032;
  ASSERT_TRUE(EnterLobby() && IsUsable());
  GiveByPush(server, MeOnServer(), {{kVeteran, 1}}, DCSourceOperate::Debug);
  Wait(1);
  // The title was given about one second ago, so the difference is near 1000 milliseconds. The
  // client must hold the server's time, not zero.
  EXPECT_NEAR(LocalServer::Now() - Me().TitleTime.Get(kVeteran), 1000, 200);
  CloseWindowsAbove();
  SavePicture("new_title");
  EXPECT_TRUE(FindVisible("ProfileBtn/RedObj"));
  Click("ProfileBtn");
  Click("ToggleSlot/Reveza");
  Wait(0.3);
  SavePicture("title_time");
  EXPECT_NE(TextOf("GainTime"), LanguageManager::GetText("未知时间获得"));
  EXPECT_TRUE(FindVisible("Reveza/RedObj"));
  OperPlayerChangeTitle::DoOperation(kVeteran);
  EXPECT_TRUE(WaitUntil([] { return !FindVisible("Reveza/RedObj"); }, 1)) << "What he wears isn't new to him.";
}

TEST_F(Lobby, TheOpenListOfTitlesStillFollowsThePlayerAfterAnOutage) {
  constexpr int32_t kVeteran = 16032;
  ASSERT_TRUE(EnterLobby() && IsUsable());
  Click("ProfileBtn");
  Click("ToggleSlot/Reveza");
  auto oldRecord = MeManager::MainPlayer();
  server.DropConnections();
  // After the outage the player is a new object. The page was opened with the old one and must
  // listen to the new one, or the title given below would not show.
  ASSERT_TRUE(WaitUntil([&] { return MeManager::MainPlayer() && MeManager::MainPlayer() != oldRecord; }, 20));
  Wait(0.3);
  ASSERT_FALSE(FindVisible("GainTime")) << "The player has no title yet.";
  Me().ActiveCollection(++Me().CollectionIndex, kVeteran, 1, {}, DCSourceOperate::Debug);
  Wait(0.3);
  EXPECT_TRUE(FindVisible("GainTime"));
}

TEST_F(Lobby, TheProfileChangesHeadAndGenderAndShowsRecords) {
  ASSERT_TRUE(EnterLobby());
  MeOnServer().RecordGameData(1, {.win = true, .kill = 7, .die = 2});
  MeOnServer().RecordGameData(2, {});
  MeOnServer().GetGameRecordData(2)->RankCount = {1};  // shorter than the ranges of its row
  Click("ProfileBtn");
  Click("SexBtn");
  Click("SexBox/Male");
  EXPECT_TRUE(WaitUntil([] { return Me().Gender == GenderType::Male; }, 5));
  EXPECT_FALSE(FindVisible("SexBox"));
  Click("SexBtn");
  // The box offers the other gender and leaves out the present one.
  EXPECT_TRUE(FindVisible("SexBox/Female") && !FindVisible("SexBox/Male"));
  Wait(0.3);
  SavePicture("profile");
  PressBack();  // closes the box, but not the page
  Wait(0.1);
  EXPECT_FALSE(FindVisible("SexBox"));
  Click("ProfilePage/Head");
  Click("SelectIconPanel/Female");
  EXPECT_TRUE(WaitUntil([] { return Me().Gender == GenderType::Female; }, 5));
  Click("pi3");
  EXPECT_TRUE(WaitUntil([] { return Me().Icon == "PlayerIcon/pi3"; }, 5));
  Wait(0.3);
  SavePicture("icons");
  CloseWindow();
  // Set back to Male outside the window, so that the click on Female in the reopened window has
  // something to change.
  Click("SexBtn");
  Click("SexBox/Male");
  EXPECT_TRUE(WaitUntil([] { return Me().Gender == GenderType::Male; }, 5));
  Click("ProfilePage/Head");
  Click("SelectIconPanel/Female");
  EXPECT_TRUE(WaitUntil([] { return Me().Gender == GenderType::Female; }, 5)) << "the window is shown again";
  CloseWindow();
  Click("ToggleSlot/Record");
  // 7 kills and 2 deaths make 3.50.
  EXPECT_TRUE(WaitUntil([] { return TextOf("KillDieRate") == "3.50"; }, 5));
  SavePicture("records");
  // Given on the client alone. It takes row 1, right after the pattern, so the rows read below are
  // titles he doesn't hold yet.
  Me().ActiveCollection(++Me().CollectionIndex, 16033, 1, {}, DCSourceOperate::Debug);
  Click("ToggleSlot/Reveza");
  auto rows = FindVisible("TitleRow")->Parent()->Children();  // the first is their pattern
  EXPECT_EQ(rows.at(2)->Find("Progress")->Get<Label>()->text, "0/1") << "what he holds comes first, then by task";
  EXPECT_EQ(rows.at(3)->Find("Progress")->Get<Label>()->text, "0/50");
  SavePicture("titles");
}

TEST(MonthlyRewards, OneIsDueEachEveningWhileTheCardRuns) {
  auto at = [](int day, int hour) { return DateTime::Of(2024, 3, day, hour).TotalMilliseconds(); };
  MonthlyRewardInfo card;
  card.LastReceiveTime = at(1, 12);
  card.ExpireTime = at(4, 12);
  EXPECT_EQ(MonthlyRewardUtils::CalcMissedMonthlyRewardNum(card, at(1, 21)), 0);
  // A reward falls due at 22 o'clock: at 21 there was none.
  EXPECT_EQ(MonthlyRewardUtils::CalcMissedMonthlyRewardNum(card, at(1, 22)), 1);
  card.FirstRewardNum = 1;
  // The evenings of the 1st, 2nd and 3rd lie before the card runs out at noon on the 4th. With the
  // one from FirstRewardNum that makes 4, however late he comes.
  EXPECT_EQ(MonthlyRewardUtils::CalcMissedMonthlyRewardNum(card, at(20, 0)), 4);
}

// A monthly card with a reward that waits. Both times are in milliseconds, by the server's clock.
void AddMonthlyCard(Player& player, int64_t lastReceived, int64_t expires) {
  constexpr int32_t kCard = 1000;
  auto& card = *(player.MonthlyRewardInfos[kCard] = New<MonthlyRewardInfo>());
  card.ProductId = kCard;
  // Counts as owed at once, so the tests needn't wait for an evening.
  card.FirstRewardNum = 1;
  card.LastReceiveTime = lastReceived;
  card.ExpireTime = expires;
}
constexpr int64_t kHour = 3'600'000;  // in milliseconds

TEST_F(Lobby, TheCatHandsOutWhatACardHasGathered) {
  // The server's answer is made up here, which is why the card is given to the client alone.
  server.answers[ReqType::PLAYER_MONTHLY_REWARD_RECEIVE] = [](auto&) {
    auto rep = New<MonthlyRewardReceiveResponse>();
    rep->AwardMsg = New<PlayerAwardItemMsg>();
    rep->AwardMsg->AwardDict = {{PlayerItemType::Diamond, 30}};
    return rep;
  };
  ASSERT_TRUE(EnterLobby() && IsUsable());
  EXPECT_FALSE(IsShown("Fish") || IsShown("Food"));  // the bowl holds only an event's gift
  AddMonthlyCard(Me(), TimeManager::GetTime(), TimeManager::GetTime() + kHour);
  Me().DecorationsInUse = {5600, 5601};
  // The list was written directly, so the lobby has to be told of it.
  MyEventManager::OnDecorationChanged();
  EXPECT_TRUE(IsShown("Fountain"));
  Wait(5.1);
  SavePicture("cat");
  EXPECT_TRUE(IsShown("Fish") && IsShown("CanOpen") && !IsShown("Food"));
  int32_t diamonds = Me().Diamond();
  TapObject("CatBtn");
  EXPECT_TRUE(WaitUntil([&] { return Me().Diamond() == diamonds + 30; }, 5));
  CloseWindowsAbove();
  TapObject("CeleBtn");  // its crown
  EXPECT_TRUE(WaitFor("MessageDialog"));
}

TEST_F(Lobby, ACardThatHasRunOutGoesWithItsLastReward) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  // Last reward and end of the card fall on the same moment, so no evening lies between them and
  // just the one from FirstRewardNum is left to fetch.
  int64_t justNow = TimeManager::GetTime() - 1000;
  for (auto* player : {&Me(), &MeOnServer()}) AddMonthlyCard(*player, justNow, /*expires=*/justNow);
  OperPlayerReceiveMonthlyReward::DoOperation([](auto&) {});
  EXPECT_TRUE(WaitUntil([] { return Me().MonthlyRewardInfos.empty(); }, 5)) << "the event's free gold is his again";
}

TEST_F(Lobby, ANameThatIsLeftHalfTypedCostsNoCard) {
  constexpr int32_t kNameCard = 25004;
  ASSERT_TRUE(EnterLobby() && IsUsable());
  for (auto* player : {&Me(), &MeOnServer()})
    player->ActiveCollection(++player->CollectionIndex, kNameCard, 1, {}, DCSourceOperate::Debug);
  Click("ProfileBtn");
  Click("Name/NameText");
  FindVisible("Name/InputField")->Get<InputField>()->SetText("Half");
  // Leaves the field without confirming. Neither the name nor the card on the server may have
  // changed.
  PressBack();
  Wait(0.5);
  EXPECT_EQ(MeOnServer().Name, "Ann");
  EXPECT_TRUE(MeOnServer().ExistCollection(kNameCard));
}

TEST_F(Lobby, ANameThatIsTypedWithoutACardIsKeptWhileTheCardIsBought) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  // Enough for the card, on both sides: the client offers the purchase and the server carries it
  // out.
  for (auto* player : {&Me(), &MeOnServer()}) player->ItemDict[PlayerItemType::Diamond] = 1000;
  Click("ProfileBtn");
  Click("Name/NameText");
  FindVisible("Name/InputField")->Get<InputField>()->SetText("Beth");
  Input::SetKeyHeld(KeyCode::Return, true);
  Input::SetKeyHeld(KeyCode::Return, false);
  ASSERT_TRUE(WaitFor("ConfirmDialog"));
  Wait(0.5);
  SavePicture("name_without_card");
  Click("ConfirmDialog/ConfirmBtn");
  ASSERT_TRUE(WaitFor("CollectionRewardDialog"));
  // Closes what the purchase has opened but leaves the panel with the name, which isn't typed
  // again: "Beth" has to be there still.
  CloseWindowsAbove(FindVisible("ChangeNamePanel"));
  Click("ChangeNamePanel/Btn");
  Click("ConfirmDialog/ConfirmBtn");
  EXPECT_TRUE(WaitUntil([&] { return MeOnServer().Name == "Beth" && Me().Name == "Beth"; }, 2));
}

TEST_F(Lobby, TheCatsBowlOpensOnceForACardsReward) {
  ASSERT_TRUE(EnterLobby() && IsUsable());
  int64_t now = TimeManager::GetTime();
  // Here the real answer of the server is used, so it must know of the card too.
  for (auto* player : {&Me(), &MeOnServer()}) AddMonthlyCard(*player, now, /*expires=*/now + kHour);
  Wait(5.1);
  EXPECT_TRUE(FindVisible("Bowl/CanOpen"));
  TapObject("CanOpen");
  EXPECT_TRUE(WaitUntil([] { return FindVisible("Bowl/Open"); }, 2));
  Wait(1);
  // One second later the bowl must still be open. It changes to Lucky afterwards, and the two are
  // not shown together.
  EXPECT_TRUE(FindVisible("Bowl/Open"));
  EXPECT_TRUE(WaitUntil([] { return FindVisible("Bowl/Lucky") && !FindVisible("Bowl/Open"); }, 6));
}

}  // namespace
