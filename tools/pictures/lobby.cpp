// The lobby, its teams and the player's own windows.

#include "account/console_info_recorder.h"
#include "account/me.h"
#include "account/screens/level_up.h"
#include "account/screens/titles.h"
#include "engine/camera.h"
#include "engine/input.h"
#include "lobby/notices.h"
#include "model/records.h"
#include "net/connect_manager.h"
#include "net/my_event_manager.h"
#include "pictures.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "server/teams.h"
#include "teams/screens/invitations.h"
#include "ui/windows/window_name.h"

// A sample of clicks from the lobby on.
static void AddSample(const char* name, std::vector<const char*> clicks,
                      std::function<void(LocalServer&)> before = {}) {
  // Copies the clicks and `before`, as the sample runs only when its name is asked for. `before`
  // comes ahead of the clicks, so it can prepare what they will open.
  Pictures::Add(name, [=] {
    auto& server = EnterLobbyOnline();
    if (before) {
      RunFor(1);
      before(server);
    }
    for (auto* click : clicks) Click(click);
    RunFor(1);
  });
}

// For things that stand in the world: it finds the thing's pixel through the main camera and
// presses there. The press lasts 0.05 s so that frames run with it held before the release.
static void Tap(std::string_view thing) {
  Vector3 pixel = Camera::Main()->View().WorldToScreen(World::Find(thing)->Position());
  Input::Press({pixel.x, pixel.y});
  RunFor(0.05);
  Input::Release();
  RunFor(0.5);
}

// Four wins, two of them in game 1. They go into the server's record before ProfileRecords opens
// the profile.
static void RecordMatches(LocalServer& server) {
  for (int32_t game : {1, 1, 2, 3})
    server.GetPlayerToChange(Me().Id).RecordGameData(game, {.win = true, .kill = 7, .die = 2});
}

// The player leads with 1, and the sample players get 0, 1 and 0, which makes two of each.
static void JoinGuildTeam(LocalServer& server) {
  auto& teams = server.Get<TeamService>();
  auto team = teams.Make(14, GameListType::Guild);
  teams.AddLeader(team, server.GetPlayerToChange(Me().Id), 1);
  for (int32_t i : {0, 1, 2}) teams.AddPlayer(team, server.GetPlayerToChange(LocalServer::kFirstSampleId + i), i % 2);
}

// Fills the window directly; no team is made for the ID and no invitation goes through the server.
static void ShowInvitation(LocalServer& server) {
  auto other = TeamService::MakeMember(server.GetPlayerToChange(LocalServer::kFirstSampleId));
  WindowManager::Open<InvitePanel>()->Fill(/*gameClassId=*/1, GameListType::Ranking, *other, /*teamID=*/1001,
                                           /*faction=*/-1);
}

// Two rewards of 200 each. emplace_back() returns the new element, so back() on the next line is
// the same one.
static void ShowLevelUp(LocalServer&) {
  List<Ref<ChestRewardData>> rewards;
  for (int32_t id : {1, 5}) {
    rewards.emplace_back(New<ChestRewardData>())->Id = id;
    rewards.back()->Amount = 200;
  }
  ConsoleInfoRecorder::Instance()->NotifyLevelUp(11, rewards);
}

// The level is set on the client first, and then the server pushes the ban as a message, so the
// client's own handling of it brings up what is seen. IDVerifyPanel goes on from there with
// VerifyBtn.
static void ForbidPlaying(LocalServer& server) {
  Me().CPLevel = ChildProtectLevel::Uncertified;
  server.PushTo(Me().Id, MsgType::PLAYER_CHILD_PROTECT, WithValue<IntMsg>(ErrCode::PLAYER_CHILD_PROTECT_FORBID_GAME));
}

// All that can lie over the lobby or be put up in it at the same time.
static void ShowAllExtras(LocalServer&) {
  // Written straight into the field, so the change has to be announced by hand.
  Me().DecorationsInUse = {5600, 5601};
  MyEventManager::OnDecorationChanged();

  Click("TournamentBtn");
  Click("GameListCompetitionPanel/Cup100/Btn");
  Click("SignUpBtn");
  // Signing up leaves these windows open, and they would cover the lobby.
  for (auto* window : {"CompetitionPreparePanel", "GameListCompetitionPanel"}) WindowManager::Instance()->Close(window);

  // In milliseconds, like the time it is added to. The end is set before ChildProtect() is called,
  // and the dialog is then confirmed so that it doesn't hide the lobby.
  constexpr int64_t kFiveMinutes = 300'000;
  Me().CPWarningEndTime = TimeManager::GetTime() + kFiveMinutes;
  Me().ChildProtect(ErrCode::PLAYER_CHILD_PROTECT_FORBID_GAME);
  Click("ConfirmDialog/ConfirmBtn");
}

// The window stays only while a login is under way.
static void ShowConnectPanel(LocalServer&) {
  // Has to be a reference: Login must be in the manager itself while Popup() runs. The usual
  // status is put back right after, so the frames that follow see the real one.
  auto& status = ConnectManager::Instance()->Status;
  auto usual = std::exchange(status, ConnectStatus::Login);
  WindowManager::Instance()->Popup(WindowName::CONNECT_PANEL);
  status = usual;
}

// Runs before main(), like the PICTURE samples. The entries differ in how they get to a window: by
// clicks as a player would, by changing state first, or by opening it directly when no clicks are
// given.
static const bool sSamples = [] {
  AddSample("LobbyOnline", {});
  AddSample("LobbyNewcomer", {}, [](LocalServer&) { Me().SetLevel(1); });
  AddSample("LobbyMore", {"MoreBtn"});
  AddSample("LobbyFull", {}, ShowAllExtras);
  AddSample("HeroRing", {}, [](auto&) {
    Tap("HeroBtn");
    RunFor(1);
  });
  AddSample("GameEntryPanel2", {"PlayBtn"});
  // The level is lowered before PlayBtn is clicked, so the panel already opens for a player of
  // level 2.
  AddSample("GameEntryPanel2Locked", {"PlayBtn"}, [](auto&) { Me().Level = 2; });
  AddSample("GameRulePanel", {"PlayBtn", "Game1/GameDescBtn"});
  AddSample("GameListPrivatePanel", {"PrivateBtn"});
  AddSample("TeamPanel", {"PlayBtn", "Slot/Game1"});
  AddSample("TeamPanelPrivate", {"PrivateBtn", "Game1", "AddRobotBtn1", "AddAudienceBtn", "ConfirmBtn"});
  AddSample("TeamPanelOfSix", {"PrivateBtn", "Game2"});
  AddSample("TeamPanelOfTen", {"PrivateBtn", "Game8", "AddAudienceBtn", "ConfirmBtn"});
  AddSample("TeamPanelOfThree", {"PrivateBtn", "Game10", "AddRobotBtn"});
  AddSample("TeamPanelOfPairs", {"PrivateBtn", "Game15", "AddRobotBtn"});
  AddSample("TeamPanelGuild", {}, JoinGuildTeam);
  AddSample("TeamPublishSettingPanel", {"PrivateBtn", "Game1", "PublishRoomIDBtn"});
  AddSample("InvitePanel", {}, ShowInvitation);
  AddSample("TeamHallPanel", {"TeamHallBtn"});
  AddSample("TeamHallFilter", {"TeamHallBtn", "FilterBtn"});
  AddSample("EnterTeamIDPanel", {"TeamHallBtn", "EnterTeamBtn"});
  AddSample("BossListPanel", {"BossBtn"});
  // The entry is taken by its position in the list and not by name, so BossBtn must be clicked
  // first and the list must have at least one child.
  AddSample("BossPanel", {}, [](auto&) {
    Click("BossBtn");
    World::Find("ListUI")->Children()[0]->Get<Button>()->Click();
  });
  AddSample("Profile", {"ProfileBtn"});
  AddSample("ProfileRecords", {"ProfileBtn", "ToggleSlot/Record"}, RecordMatches);
  AddSample("ProfileTitles", {"ProfileBtn", "ToggleSlot/Reveza"});
  AddSample("ProfileSettings", {"ProfileBtn", "ToggleSlot/Setting"});
  AddSample("SelectIconPanel", {"ProfileBtn", "ProfilePage/Head"});
  AddSample("LevelUpPanel", {}, ShowLevelUp);
  AddSample("OpenGamePanel", {},
            [](auto&) { WindowManager::Open<LevelUpGameImage>(WindowName::OPEN_GAME_PANEL)->Init(2); });
  AddSample("EntityUnlockPanel", {},
            [](auto&) { WindowManager::Instance()->Popup("EntityUnlockPanel")->Send("Init", List{311, 312}); });
  AddSample("TitleRewardDialog", {}, [](auto&) { WindowManager::Open<TitleRewardDialog>()->Init(16031); });
  // Cleared before the clicks, so that no questionnaire counts as completed when the player comes
  // back from the window of PlayBtn.
  AddSample("QuestionnairePanel", {"PlayBtn", "BtnBack", "Option1"},
            [](auto&) { Me().CompletedQuestionnaires.clear(); });
  AddSample("ReleaseNotesPanel", {}, [](auto&) {
    WindowManager::Open<ReleaseNotesPanel>()->Init(LanguageManager::GetText("releasenotes_1.5"));
  });
  AddSample("BindConfirmPanel", {"MoreBtn", "BindBtn"});
  AddSample("ConnectPanel", {}, ShowConnectPanel);
  AddSample("ChildProtectDialog", {}, ForbidPlaying);
  AddSample("IDVerifyPanel", {"VerifyBtn"}, ForbidPlaying);
  // These are opened by name over the lobby, with a server and a player behind them. Without a
  // sample, Show() would put up only the bare template on a backdrop.
  for (auto* name : {"GameEntryPanel", "GameListActivityPanel", "TeamGamePanel", "TeamCompleteBlock", "EnterNamePanel",
                     "OpenRollPanel", "OpenSwitchPanel", "OpenUniqueSkillPanel", "AppReviewPanel", "ReconnectPanel",
                     "WeaponChangePanel"})
    AddSample(name, {}, [name](auto&) { WindowManager::Instance()->Popup(name); });
  return true;
}();
