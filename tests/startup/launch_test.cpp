/*
 * Packs the sample content into a temporary app folder and runs the launch from there, up to the
 * login scene or the state where it must stop. The fixture reads the packed server list and client
 * configuration into memory; a test edits these copies, and Start writes them back before it opens
 * the app, so edits have to come before Start or be followed by WriteList. From then on the tests
 * drive frames by hand until a state or scene is reached, and click the buttons of the launch
 * screen as a player would. Where a download is needed, a web server inside the test process gives
 * the answers.
 */
#include <gtest/gtest.h>

#include "core/json_utils.h"
#include "core/key_value_store.h"
#include "core/language_manager.h"
#include "engine/app.h"
#include "engine/world.h"
#include "own_errors.h"
#include "server/front/web_server.h"
#include "startup/channel_manager.h"
#include "startup/client_config_manager.h"
#include "startup/launch_ui_root.h"
#include "startup/signature.h"
#include "startup/version_manager.h"
#include "support/core.h"
#include "support/folders.h"
#include "support/project.h"
#include "tools/pack/pack_content.h"

namespace fs = std::filesystem;

namespace {

// The folder is found from the running binary, so the working directory does not matter.
std::string Art() { return fs::read_symlink("/proc/self/exe").parent_path() / "art"; }  // as the build has made it

using State = LaunchUIRoot::LaunchState;

// The sample content as an app, started without a picture.
struct Launch : testing::Test, TestFolders {
  // The same key goes into the packing of the app and of what the update tests serve, so that both
  // come from one signer.
  const std::string app = folder / "app", key = Signature::NewKey();
  ServerList servers;
  ClientConfigData config;

  Launch() {
    PackContent(ProjectPath("content"), Art(), app, key);
    KeyValueStore::Open({});
    servers = JsonUtils::FromJson<ServerList>(Files::Read(app + "/server_list.json"));
    config = JsonUtils::FromJson<ClientConfigData>(Files::Read(app + "/client_config.json"));
  }
  // The body of this destructor runs before the TestFolders base is destroyed, so the app is
  // closed while its folder is still in the fixture's hands.
  ~Launch() override { App::Close(); }
  // Separate from Start, so that a test can also change the list under a running app.
  void WriteList() { Files::Write(app + "/server_list.json", JsonUtils::ToJson(servers)); }
  void Start() {
    WriteList();
    Files::Write(app + "/client_config.json", JsonUtils::ToJson(config));
    App::Options options;
    options.headless = true;
    App::Open(options);
  }
  // Runs at most 20,000 frames of 0.05 s, which is 1000 s of game time but only some seconds of
  // real time. The short sleep gives the web server real time to answer. The condition is asked
  // before the first frame and once more at the end, so it must bear being called repeatedly.
  static bool Until(const std::function<bool()>& done) {
    for (int i = 0; i < 20'000 && !done(); ++i) {
      App::RunFrame(0.05);
      usleep(200);
    }
    return done();
  }
  // The launch screen need not exist in every frame, hence the check for null. The state is looked
  // at between frames, so one that is entered and left within a single frame is not seen.
  static bool Reaches(State state) {
    return Until([&] { return LaunchUIRoot::Instance() && LaunchUIRoot::Instance()->State() == state; });
  }
  static bool EntersLogin() {
    return Until([] { return World::SceneName() == "Login"; });
  }
  // Gives the node itself, or its component of type T. Nothing is checked for null: the launch
  // screen, the path and the component must exist, so wait for a state with Reaches first.
  template <class T = Node>
  static T& Find(const std::string& path) {
    Node* node = World::Find("LaunchUI")->Child(path).get();
    if constexpr (std::is_same_v<T, Node>)
      return *node;
    else
      return *node->Get<T>();
  }
};

TEST_F(Launch, BuiltInPackagesLeadToTheLoginScene) {
  LogLines log;
  Start();
  ASSERT_TRUE(EntersLogin());
  App::RunFrame(0.05);
  EXPECT_EQ(LanguageManager::GetText("character_100"), "布兰");
  EXPECT_EQ(OwnErrors(log), std::vector<std::string>());
}

TEST_F(Launch, AHotUpdateIsDownloadedOnceThePlayerAgrees) {
  fs::copy(ProjectPath("content"), folder / "newer", fs::copy_options::recursive);
  std::string table = folder / "newer/assets/AssetBundles/Config/text.csv/common.csv", texts = Files::Read(table);
  // The two characters of the old name take three bytes each in UTF-8, so 6 replaces the name and
  // leaves the comma that ends the cell.
  Files::Write(table, texts.replace(texts.find("布兰,"), 6, "布兰二世"));
  PackContent(folder / "newer", Art(), folder / "server", key);
  WebServer server([&](auto& request) {
    // Cuts the slash in front and the query behind: "/a/b?x" becomes "a/b". Without a question
    // mark, find gives npos, and the huge count simply takes the rest of the path.
    Text bytes = Files::Read(folder / "server" / request.path.substr(1, request.path.find('?') - 1));
    return bytes.IsAbsent() ? WebServer::Answer{404, "not here"} : WebServer::Answer{200, bytes};
  });
  auto& chosen = servers.list[0];
  chosen.version = "1.5.4";
  chosen.disableHotFix = false;
  chosen.assetBundleUrlAndroid = server.Address() + "/AssetBundles";
  chosen.showUpdateConfirm = true;
  // The version ends in 4, so of the notices 2, 3 and 5 the one for 3 has to be shown: the highest
  // that is not above 4. They are out of order on purpose of the check, and the text of 3 is a key
  // that must be translated.
  chosen.hotfixNotices = {
      {3, {true, "new items", "Launch.retry"}}, {5, {true, "not yet", "five"}}, {2, {true, "older", "two"}}};
  Files::Write(folder / "server/list.json", JsonUtils::ToJson(servers));
  // The empty address and the one that is answered with 404 must be passed over until the third
  // gives the list.
  config.serverListUrls = {"", server.Address() + "/missing.json", server.Address() + "/list.json"};
  Start();

  ASSERT_TRUE(Reaches(State::StartUpdate));
  Node& question = Find("HotUpdateUI/HotfixNoticeDialog");
  ASSERT_TRUE(Until([&] { return question.IsActive(); }));
  EXPECT_EQ(question.Find("Title")->Get<Label>()->text, "new items");
  // Position 0 means that the text begins with the translated notice and an empty line; what
  // follows is left open.
  EXPECT_EQ(question.Find("Text")->Get<Label>()->text.find(LanguageManager::GetText("Launch.retry") + "\n\n"), 0u);
  question.Find("ConfirmBtn")->Get<Button>()->Click();
  ASSERT_TRUE(EntersLogin());
  App::RunFrame(0.05);
  EXPECT_EQ(LanguageManager::GetText("character_100"), "布兰二世");
  EXPECT_EQ(VersionManager::Version, "1.5.4");
}

TEST_F(Launch, ARefusedDownloadEndsThere) {
  // Every request gets the same list of one package. That is enough here, because the player
  // closes the question before the package itself is wanted.
  WebServer server(
      [&](auto&) { return WebServer::Answer{200, PackageManifest::Build({{"@config", "1", Empty}}, key)}; });
  servers.list[0].version = "1.5.1";
  servers.list[0].disableHotFix = false;
  servers.list[0].assetBundleUrlAndroid = server.Address();
  servers.list[0].showUpdateConfirm = true;
  servers.list[0].hotfixNotices = {{1, {true, "new", "one"}}};
  Start();
  ASSERT_TRUE(Reaches(State::StartUpdate));
  Node& question = Find("HotUpdateUI/HotfixNoticeDialog");
  ASSERT_TRUE(Until([&] { return question.IsActive(); }));
  question.Find("CloseBtn")->Get<Button>()->Click();
  ASSERT_TRUE(Reaches(State::UpdateFailed));
  EXPECT_EQ(Find<Label>("LoadText").text, LanguageManager::GetText("用户取消下载, 重启游戏以继续"));
}

TEST_F(Launch, AClientThatIsTooOldIsSentToTheStore) {
  // The middle number differs here, which calls for a new client; the tests with 1.5.1 and 1.5.4
  // change the last number and get a download instead.
  servers.list[0].version = "1.6.0";
  Start();
  ASSERT_TRUE(Reaches(State::UpdateVersionWrong));
  EXPECT_EQ(Find("UpdateGameBtn/Panel/Title").Get<Label>()->text, LanguageManager::GetText(servers.update.title));
  EXPECT_FALSE(Find("HotUpdateUI").IsActive());
}

TEST_F(Launch, AServerInMaintenanceIsLookedAtAgain) {
  servers.list[0].status = ServerStatus::Gray;
  Start();
  ASSERT_TRUE(Reaches(State::ServerGray));
  // The list is replaced while the app waits, so the launch can only go on if it reads the list
  // again by itself.
  servers.list[0].status = ServerStatus::Green;
  WriteList();
  double since = FrameTime::now;
  ASSERT_TRUE(Reaches(State::StartUpdate));
  // The wait is 10 s of game time, and the tolerance of 0.2 s is four frames.
  EXPECT_NEAR(FrameTime::now - since, 10, 0.2);
}

TEST_F(Launch, AMissingServerListCanBeTriedAgain) {
  Start();
  // An empty file, a text that isn't JSON, and good JSON without a server: each must end in the
  // same state, with its own kind of message.
  for (auto [list, told] :
       {std::pair("", "\n err empty"), std::pair("{]", "Exception:"), std::pair("{\"list\": []}", "Exception:")}) {
    Files::Write(app + "/server_list.json", list);
    // In the first round the launch screen may not be there yet, and a frame brings it up; after a
    // failure the retry button starts the next attempt.
    if (LaunchUIRoot::Instance())
      Find<Button>("ReTryBtn").Click();
    else
      App::RunFrame(0.05);
    ASSERT_TRUE(Reaches(State::GetServerListFailed));
    EXPECT_NE(Find<Label>("LoadText").text.find(told), std::string::npos) << list;
  }
  WriteList();
  Find<Button>("ReTryBtn").Click();
  EXPECT_TRUE(EntersLogin());
}

TEST_F(Launch, ThePlayerChoosesAServer) {
  // These two settings make the launch stop twice, at the notice and at the choice of a server.
  servers.notice.show = true;
  config.autoSelectServer = false;
  Start();
  ASSERT_TRUE(Reaches(State::ShowNotice));
  Find("NoticeUI/CloseBtn").Get<Button>()->Click();
  ASSERT_TRUE(Reaches(State::ShowSelectServer));
  EXPECT_EQ(Find<Label>("SelectServerMsg/Btn/ServerText").text, servers.list[0].name);
  Find<Button>("SelectServerMsg/Btn").Click();
  auto items = Find("SelectServerMsg/serverListPanel/Panel").GetAll<ServerItemUI>();
  ASSERT_EQ(items.size(), 2u);
  items[1]->Btn().Click();
  Find<Button>("SelectServerMsg/serverListPanel/Panel/CloseBtn").Click();
  EXPECT_EQ(Find<Label>("SelectServerMsg/Btn/ServerText").text, servers.list[1].name);
  Find<Button>("SelectServerMsg/ConfirmBtn").Click();
  EXPECT_TRUE(EntersLogin());
  // The choice is kept by id and not by its place in the list.
  EXPECT_EQ(KeyValueStore::GetInt("last_server"), servers.list[1].id);
}

}  // namespace
