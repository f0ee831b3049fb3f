/*
 * Runs the updater against a web server in the same process, with an app folder and a server
 * folder whose packages differ. Run makes one complete update: it answers the question about the
 * download with the value of consent and returns the player's message or "done". Files in the
 * cache stay from one Run to the next within a test, which is how the tests see what is fetched
 * again, kept or removed. Failures are prepared beforehand as answers that replace a file a given
 * number of times, and the log of requests shows what was really asked for.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <fstream>

#include "engine/world.h"
#include "server/front/web_server.h"
#include "startup/ab_caching.h"
#include "startup/assets_by_path.h"
#include "startup/game_updater.h"
#include "startup/signature.h"
#include "support/core.h"
#include "support/folders.h"
#include "tools/pack/pack_content.h"

namespace fs = std::filesystem;

namespace {

using Strategy = GameUpdater::LoadStrategy;

// An app with its packages, and a server whose packages differ.
struct Update : testing::Test, TestFolders {
  const std::string key = Signature::NewKey();
  std::map<std::string, std::vector<WebServer::Answer>> instead;  // by path: given in place of the file, each once
  std::vector<std::string> requests;
  // Declared after the answers and the log that its handler uses, so it is destroyed before them.
  WebServer server{[this](auto& request) { return Serve(request.method, request.path); }};
  bool consent = true;  // the player's answer
  std::string asked;    // what he was asked about

  // A package whose name begins with "@" gets full paths below "assets/"; for the others the path
  // is given as it stands.
  static ContentPackage Package(const std::string& name, const std::string& path, const std::string& text) {
    return {name, {{name[0] == '@' ? "assets/" + path : path, text}}};
  }
  // The server has one new package, one unchanged and one changed, and lacks "@gone". The app
  // holds only the public key, which must fit the key that the server's packages are written with.
  Update() {
    WritePackages(folder / "app/AssetBundles",
                  {Package("@same", "same.txt", "built in"), Package("texts-a=txt", "a", "built in"),
                   Package("@gone", "gone.txt", "built in")},
                  key);
    Files::Write(folder / "app/content_key.pem", Signature::PublicKey(key));
    Serve({Package("@new", "texts/new.txt", "from the server"), Package("@same", "same.txt", "built in"),
           Package("texts-a=txt", "a", "from the server")});
  }
  // These are static and would carry the paths and loader of this test into the next.
  ~Update() override {
    World::ShutDown();
    ABUtil::RemoteAssetBundlePath.clear();
    ResouceUtils::AssetLoader = nullptr;
  }

  void Serve(std::vector<ContentPackage> packages) { WritePackages(folder / "server", std::move(packages), key); }
  // Undoes the percent escapes first, so "%25" becomes "%" and the two digits are skipped; two hex
  // digits must follow each "%". A prepared answer is used up by a GET only, so a request of
  // another kind doesn't spend it. After the last one the file itself is served again.
  WebServer::Answer Serve(const std::string& method, const std::string& address) {
    std::string path;
    for (size_t i = 0; i < address.size(); ++i) {
      bool isEscaped = address[i] == '%';
      path += isEscaped ? static_cast<char>(std::stoi(address.substr(i + 1, 2), nullptr, 16)) : address[i];
      if (isEscaped) i += 2;
    }
    requests.push_back(method + " " + path);
    auto& answers = instead[path];
    if (method == "GET" && !answers.empty()) {
      auto answer = answers.front();
      answers.erase(answers.begin());
      return answer;
    }
    Text bytes = Files::Read(folder / "server" / path.substr(1));
    return bytes.IsAbsent() ? WebServer::Answer{404, "nothing here"} : WebServer::Answer{200, bytes};
  }
  void Fail(const std::string& path, int times, const WebServer::Answer& answer) {
    instead[path].assign(static_cast<size_t>(times), answer);
  }

  // The error for the player, or "done".
  std::string Run(Strategy strategy = Strategy::PUBLISH) {
    // Each run has an updater of its own, as a new start of the app would. If nothing is reported
    // within 20,000 frames, at least 10 s, the result stays empty and fails the comparison.
    auto* updater = (new Node("update"))->Add<GameUpdater>();
    std::string result;
    requests.clear();
    asked.clear();
    updater->OnSuccess.Add(this, [&] { result = "done"; });
    updater->OnFailed.Add(this, [&](auto& error) { result = error; });
    updater->Downloader.DownloadEvent.Add(this, [&](int32_t count, int64_t size, auto feedBack) {
      asked = std::to_string(count) + " packages, " + std::to_string(size) + " bytes";
      feedBack->FeedBack(consent);
    });
    updater->StartUpdate(server.Address(), strategy, /*useHotFix=*/false);
    for (int i = 0; i < 20'000 && result.empty(); ++i) {
      World::RunFrame(0.05);
      usleep(500);
    }
    updater->node->Destroy();
    return result;
  }
  std::string Load(const std::string& path) { return ResouceUtils::LoadText(path); }
  size_t Size(const std::string& name) { return fs::file_size(folder / "server" / name); }
  bool IsCached(const std::string& name) { return fs::exists(ABUtil::ABFileName2CachePath(name)); }
};

TEST_F(Update, DownloadsWhatDiffersOnce) {
  // A file that no index mentions must not disturb the update.
  Files::Write(ABUtil::CacheABPath() + "/leftover", "");
  EXPECT_EQ(Run(), "done");
  EXPECT_EQ(asked, "2 packages, " + std::to_string(Size("@new") + Size("texts-a=txt")) + " bytes");
  // The path is found whatever its capitals are.
  EXPECT_EQ(Load("Texts/New.txt"), "from the server");
  EXPECT_EQ(Load("texts/a.txt"), "from the server");
  EXPECT_EQ(Load("same.txt"), "built in");
  // The server's list decides: a built-in package that it doesn't name can no longer be read.
  EXPECT_TRUE(ResouceUtils::LoadText("gone.txt").IsAbsent());

  EXPECT_EQ(Run(), "done");
  EXPECT_EQ(asked, "0 packages, 0 bytes");
  // The single request is the one for the list; the packages come from the cache.
  EXPECT_EQ(requests.size(), 1u);

  Serve({Package("texts-a=txt", "a", "again")});
  EXPECT_EQ(Run(), "done");
  EXPECT_EQ(Load("texts/a.txt"), "again");
  EXPECT_FALSE(IsCached("@new"));

  // With this strategy the server isn't asked at all, and the built-in text counts although a
  // newer one is cached.
  EXPECT_EQ(Run(Strategy::DEBUG_STREAMING), "done");
  EXPECT_TRUE(requests.empty());
  EXPECT_EQ(Load("texts/a.txt"), "built in");
}

TEST_F(Update, APackageCanHaveAnyNameThatAFileHas) {
  // These characters have a meaning in an address, so the name must be escaped on the way. An
  // unescaped "%25" would reach the server as "%" and miss the file.
  const std::string name = "a b#1?100%25 图";
  Serve({Package("texts-" + name + "=txt", name, "from the server")});
  EXPECT_EQ(Run(), "done");
  EXPECT_EQ(Load("texts/" + name + ".txt"), "from the server");
}

TEST_F(Update, TouchedFilesAreFetchedAgain) {
  EXPECT_EQ(Run(), "done");
  // The bytes are unchanged, but the time of the file is part of what the cache remembers, so the
  // package counts as changed.
  fs::last_write_time(ABUtil::ABFileName2CachePath("@new"), fs::file_time_type::clock::now() - std::chrono::hours(1));
  EXPECT_EQ(Run(), "done");
  EXPECT_EQ(asked, "1 packages, " + std::to_string(Size("@new")) + " bytes");
}

TEST_F(Update, ARefusedDownloadChangesNothing) {
  consent = false;
  EXPECT_EQ(Run(), "用户取消下载, 重启游戏以继续");
  EXPECT_FALSE(IsCached("@new"));
  EXPECT_FALSE(fs::exists(ABUtil::CacheCfgPath()));
}

TEST_F(Update, BrokenTransfersAreTriedAgain) {
  Text whole = Files::Read(folder / "server/@new");
  std::string wrong = whole;
  // One flipped bit leaves the size right, so only a check of the content can find it.
  wrong[wrong.size() - 8] ^= 1;
  // Four failures are made up for by a fifth attempt; the cases with 5 below use up all attempts.
  Fail("/AssetBundles", 4, {503, "busy"});
  Fail("/@new", 4, {200, wrong});
  Fail("/texts-a=txt", 4, {200, whole, whole.size() / 2});
  EXPECT_EQ(Run(), "done");
  EXPECT_EQ(Load("texts/new.txt"), "from the server");

  // With an empty cache the packages have to be downloaded once more, so the next failures are
  // really met.
  fs::remove_all(ABUtil::CacheABPath());
  Fail("/texts-a=txt", 5, {200, whole, whole.size() / 2});
  EXPECT_EQ(Run(), "下载更新失败, 请确保网络连接正常后重试");
  EXPECT_FALSE(fs::exists(ABUtil::CacheCfgPath()));  // Without the index, nothing that did arrive is trusted.
  EXPECT_EQ(Run(), "done");

  fs::remove_all(ABUtil::CacheABPath());
  Fail("/@new", 5, {200, wrong});
  EXPECT_EQ(Run(), "下载更新失败, 请确保网络连接正常后重试");
  // An empty answer ends the update at once, with another message. A second attempt would have got
  // the real file and ended in "done".
  Fail("/@new", 1, {200, ""});
  EXPECT_EQ(Run(), "下载更新错误, 请确保网络连接正常后重试");
  Fail("/AssetBundles", 5, {503, "busy"});
  EXPECT_EQ(Run(), "下载资源配置失败, 网络连接正常后重试, 错误原因: HTTP status 503 , code: 503");
}

// Three lists are refused: a login page, a name that leads out of the folder, and a list signed
// with another key. Each wrong answer is given once, so the refusal also shows that the list isn't
// asked for again: the next answer would be the good one.
TEST_F(Update, AListThatIsNotOursIsRefused) {
  constexpr auto kRefused = "资源配置表解析失败, 请确保网络连接正常后重试";
  Fail("/AssetBundles", 1, {200, "<html>Please log in to this network</html>"});
  EXPECT_EQ(Run(), kRefused);
  Fail("/AssetBundles", 1, {200, PackageManifest::Build({{"../evil", "1", Empty}}, key)});
  EXPECT_EQ(Run(), kRefused);
  Fail("/AssetBundles", 1, {200, PackageManifest::Build({}, Signature::NewKey())});
  EXPECT_EQ(Run(), kRefused);
  EXPECT_EQ(Run(), "done");
}

TEST_F(Update, AFullDiskIsReported) {
  Serve({Package("@new", "texts/new.txt", std::string(100'000, 'x'))});
  // Writing beyond the limit normally ends the process with this signal; when it is ignored, the
  // write fails with an error, much as on a full disk.
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit free{}, full{50'000, RLIM_INFINITY};
  getrlimit(RLIMIT_FSIZE, &free);
  // Set after the package of 100,000 bytes has been written for the server, as the limit of 50,000
  // holds for the whole process. It is lifted before the checks, so that a failed one can't leave
  // it in place.
  setrlimit(RLIMIT_FSIZE, &full);
  std::string result = Run();
  setrlimit(RLIMIT_FSIZE, &free);
  EXPECT_EQ(result, "下载失败, 请确保释放足够空间后重试");
  // The part that did fit must be removed too.
  EXPECT_TRUE(fs::is_empty(ABUtil::CacheABPath()));
}

TEST_F(Update, ADamagedCacheIsEmptied) {
  EXPECT_EQ(Run(), "done");
  auto path = ABUtil::ABFileName2CachePath("@new");
  auto time = fs::last_write_time(path);
  // The temporary stream is closed at the end of this statement, before the old time is put back.
  // With size and time unchanged, the damage is noticed only when the content is checked.
  std::fstream(path, std::ios::in | std::ios::out | std::ios::binary).seekp(20).put('x');
  fs::last_write_time(path, time);
  EXPECT_EQ(Run(), "初始化资源异常, 请确保网络连接正常后重试");
  // The whole cache goes, not just the damaged package, so the next run downloads afresh.
  EXPECT_FALSE(fs::exists(ABUtil::CacheABPath()));
  EXPECT_EQ(Run(), "done");
}

TEST_F(Update, AWebServerOfAnotherUserCanReadThePackages) {
  for (auto& file : fs::directory_iterator(folder / "server"))
    EXPECT_NE(fs::status(file).permissions() & fs::perms::others_read, fs::perms::none) << file;
}

}  // namespace
