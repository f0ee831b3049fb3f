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
#include "pictures.h"
#include "server/teams.h"
#include "teams/screens/invitations.h"

// A sample of clicks from the lobby on.
static void Add(const char* name, std::vector<const char*> clicks, std::function<void(LocalServer&)> before = {}) {
  Pictures::Add(name, [=] {
    auto& server = EnterLobbyOnline();
    if (before) {
      Pass(1);
      before(server);
    }
    for (auto* click : clicks) Click(click);
    Pass(1);
  });
}

static void Tap(std::string_view thing) {
  Vector3 pixel = Camera::Main()->View().WorldToScreen(World::Find(thing)->Position());
  Input::Press({pixel.x, pixel.y});
  Pass(0.05);
  Input::Release();
  Pass(0.5);
}

static void HasPlayed(LocalServer& server) {
  for (int32_t game : {1, 1, 2, 3}) server.GetPlayer(Me().Id).RecordGameData(game, {.win = true, .kill = 7, .die = 2});
}

static void JoinsGuildTeam(LocalServer& server) {
  auto& teams = server.Get<TeamService>();
  auto team = teams.Make(14, GameListType::Guild);
  teams.Open(team, server.GetPlayer(Me().Id), 1);
  for (int32_t i : {0, 1, 2}) teams.Add(team, server.GetPlayer(LocalServer::kFirstSampleId + i), i % 2);
}

static void IsInvited(LocalServer& server) {
  auto other = TeamService::MemberOf(server.GetPlayer(LocalServer::kFirstSampleId));
  WindowManager::Open<InvitePanel>()->Fill(1, GameListType::Ranking, *other, 1001, -1);
}

static void LevelsUp(LocalServer&) {
  List<Ref<ChestRewardData>> rewards;
  for (int32_t id : {1, 5}) {
    rewards.emplace_back(New<ChestRewardData>())->Id = id;
    rewards.back()->Amount = 200;
  }
  ConsoleInfoRecorder::Instance()->NotifyLevelUp(11, rewards);
}

static void IsBarred(LocalServer& server) {
  Me().CPLevel = ChildProtectLevel::Uncertified;
  server.PushTo(Me().Id, MsgType::PLAYER_CHILD_PROTECT, Carrying<IntMsg>(ErrCode::PLAYER_CHILD_PROTECT_FORBID_GAME));
}

// The window stays only while a login is under way.
static void Connects(LocalServer&) {
  auto& status = ConnectManager::Instance()->Status;
  auto usual = std::exchange(status, ConnectStatus::Login);
  WindowManager::Instance()->Popup(WindowName::CONNECT_PANEL);
  status = usual;
}

static const bool sSamples = [] {
  Add("LobbyOnline", {});
  Add("LobbyNewcomer", {}, [](LocalServer&) { Me().SetLevel(1); });
  Add("LobbyMore", {"MoreBtn"});
  Add("HeroRing", {}, [](auto&) {
    Tap("HeroBtn");
    Pass(1);
  });
  Add("GameEntryPanel2", {"PlayBtn"});
  Add("GameEntryPanel2Locked", {"PlayBtn"}, [](auto&) { Me().Level = 1; });
  Add("GameRulePanel", {"PlayBtn", "Game1/GameDescBtn"});
  Add("GameListPrivatePanel", {"PrivateBtn"});
  Add("TeamPanel", {"PlayBtn", "Slot/Game1"});
  Add("TeamPanelPrivate", {"PrivateBtn", "Game1", "AddRobotBtn1", "AddAudienceBtn", "ConfirmBtn"});
  Add("TeamPanelOfSix", {"PrivateBtn", "Game2"});
  Add("TeamPanelOfTen", {"PrivateBtn", "Game8", "AddAudienceBtn", "ConfirmBtn"});
  Add("TeamPanelGuild", {}, JoinsGuildTeam);
  Add("TeamPublishSettingPanel", {"PrivateBtn", "Game1", "PublishRoomIDBtn"});
  Add("InvitePanel", {}, IsInvited);
  Add("TeamHallPanel", {"TeamHallBtn"});
  Add("TeamHallFilter", {"TeamHallBtn", "FilterBtn"});
  Add("EnterTeamIDPanel", {"TeamHallBtn", "EnterTeamBtn"});
  Add("BossListPanel", {"BossBtn"});
  Add("BossPanel", {}, [](auto&) {
    Click("BossBtn");
    World::Find("ListUI")->Children()[0]->Get<Button>()->Click();
  });
  Add("Profile", {"ProfileBtn"});
  Add("ProfileRecords", {"ProfileBtn", "ToggleSlot/Record"}, HasPlayed);
  Add("ProfileTitles", {"ProfileBtn", "ToggleSlot/Reveza"});
  Add("ProfileSettings", {"ProfileBtn", "ToggleSlot/Setting"});
  Add("SelectIconPanel", {"ProfileBtn", "ProfilePage/Head"});
  Add("LevelUpPanel", {}, LevelsUp);
  Add("OpenGamePanel", {}, [](auto&) { WindowManager::Open<LevelUpGameImage>(WindowName::OPEN_GAME_PANEL)->Init(2); });
  Add("EntityUnlockPanel", {},
      [](auto&) { WindowManager::Instance()->Popup("EntityUnlockPanel")->Send("Init", List{311, 312}); });
  Add("TitleRewardDialog", {}, [](auto&) { WindowManager::Open<TitleRewardDialog>()->Init(16031); });
  Add("QuestionnairePanel", {"PlayBtn", "BtnBack", "Option1"}, [](auto&) { Me().Level = 6; });
  Add("ReleaseNotesPanel", {},
      [](auto&) { WindowManager::Open<ReleaseNotesPanel>()->Init(LanguageManager::GetText("releasenotes_1.5")); });
  Add("BindConfirmPanel", {"MoreBtn", "BindBtn"});
  Add("ConnectPanel", {}, Connects);
  Add("ChildProtectDialog", {}, IsBarred);
  Add("IDVerifyPanel", {"VerifyBtn"}, IsBarred);
  for (auto* name : {"GameEntryPanel", "GameListActivityPanel", "TeamGamePanel", "TeamCompleteBlock", "EnterNamePanel",
                     "OpenRollPanel", "OpenSwitchPanel", "OpenUniqueSkillPanel", "AppReviewPanel", "ReconnectPanel",
                     "WeaponChangePanel"})
    Add(name, {}, [name](auto&) { WindowManager::Instance()->Popup(name); });
  return true;
}();
