// What the local server keeps, and what a damaged or full disk does to it.

#include <sqlite3.h>
#include <sys/resource.h>

#include <csignal>
#include <fstream>
#include <random>

#include "events/celebration_manager.h"
#include "progression/task_manager.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "server/events.h"
#include "server/game/game_service.h"
#include "server/game/match.h"
#include "server/local_server.h"
#include "server/news.h"
#include "server/object_store.h"
#include "server/tasks.h"
#include "support/client.h"

namespace fs = std::filesystem;

// Starts servers on a folder below the test's data folder, lets them write, then copies, damages
// or removes what they wrote and opens the folder again. Most tests end the first server by
// leaving its scope before the next one starts, so what the second knows can only come from the
// files. Some open the database alone, without a server around it. The tests of refused changes
// and held replies ask the running server instead, and the one of who is online counts what its
// next save would write.
struct Saving : ClientTest {
  static constexpr size_t kPageSize = 4096;
  const fs::path folder = dataFolder / "server";
  const Json phone = Json::Parse(R"({"PhoneNo": "13800000002", "Password": "secret"})");

  // A fatal assertion can't stand in a constructor, so a failure here is only recorded and the
  // test's body still runs.
  Saving() { EXPECT_TRUE(EnterLobby()); }

  // What all players own together.
  static int64_t Money(LocalServer& server) {
    int64_t money = 0;
    for (auto& [id, player] : server.Players()) money += player->Money();
    return money;
  }
  // Raises the sum that Money finds by exactly 1, so that a test can tell the state before this
  // change from the one after it.
  static void GiveCoin(LocalServer& server, int32_t playerId) {
    server.GetPlayerToChange(playerId).PlayerItemAdd(PlayerItemType::Money, 1, DCSourceOperate::Official);
  }
  // Fills one page of the database with something else.
  static void Damage(const fs::path& file, size_t page) {
    // Opened for reading too, since a stream opened for writing alone would empty the file first.
    // Page 3, for example, begins at byte 12288.
    std::fstream bytes(file, std::ios::in | std::ios::out | std::ios::binary);
    bytes.seekp(static_cast<std::streamoff>(page * kPageSize));
    bytes << std::string(kPageSize, 'x');
  }
  // Replaces the server's folder by a copy of this one.
  void CopyFrom(const fs::path& other) {
    // The old folder has to go first: without further options fs::copy fails on a file that exists
    // already, and a server.db.damaged1 from the round before would stay.
    fs::remove_all(folder);
    fs::copy(other, folder);
  }
};

TEST_F(Saving, ADamagedDatabaseCostsNoMoreThanItsLastChanges) {
  ExpectError("server.db is damaged");
  auto whole = dataFolder / "whole";
  int64_t copied = 0;
  int64_t saved = 0;
  {
    LocalServer server(0, whole);
    server.logins.LogIn(phone);
    copied = Money(server);
    server.Save();
    // The copy is made before the coin is given, so the two files differ by it. With 500 owned by
    // all, the copy holds 500 and the database 501. No Save follows the coin; the end of the
    // server has to write it.
    server.SavedIn()->MakeCopy();
    GiveCoin(server, 101);
    saved = copied + 1;
  }

  // The default seed is fixed, so a failure can be repeated; TEST_SEED draws other pages and
  // DAMAGES sets the number of rounds.
  std::minstd_rand chance(std::getenv("TEST_SEED") ? std::stoul(std::getenv("TEST_SEED")) : 1);
  const int rounds = std::getenv("DAMAGES") ? std::stoi(std::getenv("DAMAGES")) : 24;
  int damagesFound = 0;
  for (int round = 0; round < rounds; ++round) {
    CopyFrom(whole);
    // A file of 40960 bytes has 10 pages, of which one from 0 to 9 is drawn. The file must have at
    // least one full page.
    size_t page = chance() % (fs::file_size(folder / "server.db") / kPageSize);
    Damage(folder / "server.db", page);
    // The log gathers the errors of all rounds, so only what is added while this server starts
    // tells whether it noticed the damage.
    size_t errors = logged.Errors().size();
    LocalServer server(0, folder);
    bool isFound = logged.Errors().size() > errors;  // Not every page is in use.
    if (isFound) ++damagesFound;
    // A noticed damage brings the copy back, without the coin; otherwise nothing may be missing.
    // The phone had logged in before the copy was made, so its player is known either way.
    EXPECT_EQ(Money(server), isFound ? copied : saved) << "damaged page " << page;
    EXPECT_EQ(server.logins.LogIn(phone), 1) << "damaged page " << page;
    EXPECT_EQ(fs::exists(folder / "server.db.damaged1"), isFound);
  }
  // Of 24 rounds more than 6 must hit a page that matters, or the test would prove little.
  EXPECT_GT(damagesFound, rounds / 4);
}

// A loss of power can leave such a file.
TEST_F(Saving, AnEmptyDatabaseIsReplacedByItsCopy) {
  ExpectError("server.db is damaged (it is missing or empty)");
  int64_t copied = 0;
  {
    LocalServer server(0, folder);
    GiveCoin(server, 101);
    server.Save();
    server.SavedIn()->MakeCopy();
    copied = Money(server);
  }
  // SQLite takes a file of 0 bytes for a new database and reports no error, so this loss must be
  // noticed by a separate check.
  fs::resize_file(folder / "server.db", 0);
  LocalServer server(0, folder);
  EXPECT_EQ(Money(server), copied);
}

// After a crash the last changes still stand in the journal alone. On a full disk they can't be taken over into the
// file.
TEST_F(Saving, AFullDiskCostsNothingOfTheJournal) {
  auto killed = dataFolder / "killed";
  int64_t saved = 0;
  {
    LocalServer server(0, folder);
    GiveCoin(server, 101);
    server.Save();
    saved = Money(server);
    // Closing the last connection normally takes the journal over into the file and removes it, so
    // a copy made after this scope would have no journal left to test.
    fs::copy(folder, killed);  // while the server runs, as a crash would leave it
  }
  CopyFrom(killed);
  // By default this signal ends the process when a write goes beyond the limit. Ignored, it lets
  // the write fail with an error, as on a full disk.
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit free{};
  getrlimit(RLIMIT_FSIZE, &free);
  // Only the soft limit falls to 1 byte. The hard one stays as it was, because a process without
  // privileges couldn't raise it again.
  rlimit full{1, free.rlim_max};
  setrlimit(RLIMIT_FSIZE, &full);
  {
    // Both the opening and the closing run under the limit, and the journal must survive both.
    Database database(folder);
  }
  // The limit holds for the whole process, so it is lifted before a server starts that has to
  // write again.
  setrlimit(RLIMIT_FSIZE, &free);
  EXPECT_EQ(Money(*std::make_unique<LocalServer>(0, folder)), saved);
}

TEST_F(Saving, ADatabaseThatCantBeOpenedIsNamed) {
  // Gives the message with which the opening fails, or an empty text when it succeeds; the
  // database is closed again at once.
  auto failure = [&] {
    try {
      Database another(folder);
    } catch (const std::exception& error) {
      return std::string(error.what());
    }
    return std::string();
  };
  auto file = (folder / "server.db").string();
  {
    Database first(folder);
    EXPECT_EQ(failure(), "another server uses " + file);
  }
  fs::remove_all(folder);
  // A folder in the place of the file makes SQLite itself refuse, and its own words must reach the
  // message.
  fs::create_directories(folder / "server.db");
  EXPECT_EQ(failure(), file + " can't be opened: unable to open database file");

  // Only the journal is left.
  fs::remove_all(folder);
  fs::create_directories(folder);
  Files::Write(folder / "server.db-wal", "a journal");
  ExpectError("server.db is damaged (it is missing or empty): all that it held is lost");
  // There is no copy to go back to, yet the opening succeeds with an empty database. The loss is
  // logged once and not thrown.
  EXPECT_EQ(failure(), "");
  EXPECT_EQ(logged.Errors().size(), 1u);
}

TEST_F(Saving, ALostDatabaseAndOneWhoseCopyIsDamagedTooDontKeepTheServerFromStarting) {
  ExpectError("server.db is damaged");
  {
    // The server is a temporary that ends with this statement, and its end writes the files.
    LocalServer(0, folder).GetPlayerToChange(101).Name = "Renamed";
  }
  fs::remove(folder / "server.db");
  {
    EXPECT_EQ(LocalServer(0, folder).Players().Count(), LocalServer::kSampleCount);
  }
  // The number of players is the same whether they came from the copy or were made anew, so only
  // the text of the error tells the two cases apart.
  EXPECT_NE(logged.Errors().back().find("what has changed since"), std::string::npos);
  for (auto* name : {"server.db", "server.db.copy"}) Files::Write(folder / name, "something else");
  EXPECT_EQ(LocalServer(0, folder).Players().Count(), LocalServer::kSampleCount);
  EXPECT_NE(logged.Errors().back().find("all that it held is lost"), std::string::npos);
  // What was damaged is set aside and not overwritten. It gets the number 1 because the loss
  // before it left no file to set aside.
  EXPECT_EQ(Files::Read(folder / "server.db.damaged1"), "something else");
}

TEST_F(Saving, NothingIsChangedOrPromisedWhileNothingCanBeSaved) {
  struct Server : LocalServer {
    using LocalServer::LocalServer;
    using ServerFront::RefusalOf;
  } kept(0, folder);
  // Asks only whether the server would refuse such a request of player 101, where 0 means no; the
  // request itself is not carried out.
  auto ask = [&](int32_t reqType, const Payload& req) {
    NetCore::NetMessage msg{};
    msg.msgTagType = reqType;
    msg.data = req.data;
    ServerFront::Call call{nullptr, msg, 101};
    return kept.RefusalOf(call);
  };
  kept.SavedIn()->leastRoom = UINT64_MAX;  // Now any disk counts as full.
  ExpectError("the disk is full");
  for (int time = 0; time < 3; ++time) {
    EXPECT_EQ(ask(ReqType::PLAYER_CHANGE_GENDER, {}), ErrCode::SQL_UPDATE_FAIELD);
    EXPECT_EQ(ask(ReqType::PLAYER_GET_FRIENDS, {}), 0);
  }
  // Three changes were refused, but a full disk is reported once and not for each of them.
  EXPECT_EQ(logged.Errors().size(), 1u);
  kept.SavedIn()->leastRoom = 0;
  // As soon as there is room the same server takes changes again, without a new start.
  EXPECT_EQ(ask(ReqType::PLAYER_CHANGE_GENDER, {}), 0);
}

// The client gives a request up after 30 seconds. What its player has bought by it he learns from a new link.
TEST_F(Saving, AReplyThatWasHeldTooLongEndsItsLink) {
  // A server without a game or a disk: canSave decides whether a save succeeds, and purchases
  // counts how often the request was really carried out.
  struct Server : ServerFront {
    bool canSave = false;
    int purchases = 0;
    Server() {
      answers[ReqType::PLAYER_BUY_MONEY] = [this](auto&) {
        ++purchases;
        return New<ResponseData>();
      };
    }
    void AdmitPlayer(int32_t, PlayerConnectMsg&, Call&) override {}
    bool SaveChanges(const Call&) override { return canSave; }
    void BeginToSave() {
      canSave = true;
      SendHeldReplies();
    }
  };
  for (bool isLate : {false, true}) {
    Server full;
    TavNetwork link;
    std::optional<int32_t> answer;
    auto buy = [&] { link.RPC(0, ReqType::PLAYER_BUY_MONEY, {}, [&](auto&, int32_t errCode) { answer = errCode; }); };
    // Steps the server and then the link before each look at the condition, so that messages
    // travel while it waits.
    auto waitUntil = [&](auto isDone) {
      return WaitUntil([&] {
        full.Update();
        link.Update();
        return isDone();
      });
    };
    link.Connect("127.0.0.1", full.Port(), [](auto&, int32_t) {});
    ASSERT_TRUE(waitUntil([&] { return link.Connected(); }));
    buy();
    ASSERT_TRUE(waitUntil([&] { return full.purchases == 1; }));
    // In milliseconds: 5 seconds stay within the client's patience of 30, and 31 exceed it.
    clock.Advance(isLate ? 31'000 : 5'000);
    if (isLate) {
      buy();  // The player has read that it failed. This reaches the server before it can save again.
      Wait(0.5);
    }
    full.BeginToSave();
    ASSERT_TRUE(waitUntil([&] { return answer.has_value(); }));
    EXPECT_EQ(link.Connected(), !isLate);
    EXPECT_EQ(*answer == 0, !isLate);
    // In the late round the player has asked twice, but the second request must not buy again.
    EXPECT_EQ(full.purchases, 1);
  }
}

struct SavingForMany : ClientTest {
  SavingForMany() : ClientTest(OnDisk) {}
};

// A save writes those who have changed, and not everybody who is online.
TEST_F(SavingForMany, WhoOnlyIsOnlineCostsNothing) {
  ASSERT_TRUE(EnterLobby());
  std::vector<std::unique_ptr<OtherClient>> others;
  for (auto* name : {"Ann", "Bea", "Cid", "Dan", "Eve"}) others.push_back(std::make_unique<OtherClient>(*this, name));
  auto ask = New<PlayerInfoGetRequest>();
  for (auto& other : others) ask->IdList.push_back(other->id);
  auto search = New<StringArrayRequest>();
  search->List = {"a", "1"};
  // Each player whom the next save would write stands in this list under the same part name.
  auto countPlayers = [&] { return std::ranges::count(server.FindPartsToSave(), "players.All"); };
  Wait(10);
  for (int round = 0; round < 3; ++round) {
    server.Save();
    others[0]->SendRequest(ReqType::PLAYER_INFO_GET, ask);
    others[0]->SendRequest(ReqType::PLAYER_FRIEND_SEARCH, search);
    others[0]->SendRequest(ReqType::PLAYER_GET_DETAIL, others[1]->id);
    Wait(1.5);
  }
  EXPECT_LE(countPlayers(), 2) << "the one who asks, and the player at this client";
  // Fetching a player this way marks him as changed even if nothing is done to him. This also
  // shows that the count above can rise at all.
  for (auto& other : others) server.GetPlayerToChange(other->id);  // as to change them
  EXPECT_GE(countPlayers(), 5);
}

TEST_F(Saving, ADaysGainsAndUnheardNewsOutlastTheServer) {
  const CelebrationInfo* lanterns = nullptr;
  for (auto& [id, event] : CelebrationManager::GetAll())
    if (event->Type == CelebrationType::ChestAdditionRewardRule) lanterns = &*event;
  ASSERT_TRUE(lanterns);
  auto [lantern, dayMax] = *lanterns->Config<ChestAdditionRewardRuleInfo>().DayMax.begin();
  for (int start = 0; start < 2; ++start) {
    LocalServer server(0, folder);
    int32_t playerId = server.logins.LogIn(phone);
    auto& events = server.Get<EventService>();
    // Asks for one more than a day allows. With a maximum of 20 the first server grants 20 of 21,
    // and the second, which must remember them, grants 0.
    EXPECT_EQ(events.CountWithinDayMax(playerId, *lanterns, lantern, dayMax + 1), start == 0 ? dayMax : 0);
    auto& news = server.Get<NewsService>();
    if (start == 0) news.TellReward(playerId, {{1, 100}}, DCSourceOperate::Gift);
    auto& unheard = news.saved.Unheard.at(playerId);
    ASSERT_EQ(unheard.size(), 1u);
    EXPECT_EQ(unheard[0].Items, (Reward{{1, 100}}));
  }
}

TEST_F(Saving, WhatIsGoneWhenTheServerEndsStaysGone) {
  // The first server adds the entry, the second finds and erases it, and the third must not see it
  // come back.
  for (bool isThere : {false, true, false}) {
    LocalServer server(0, folder);
    auto& unheard = server.Get<NewsService>().saved.Unheard;
    EXPECT_EQ(unheard.contains(7), isThere);
    if (isThere)
      unheard.erase(7);
    else
      unheard[7] = Empty;
  }
}

// Each row had a checksum in it.
TEST_F(Saving, ADatabaseOfAnEarlierVersionIsStillOfUse) {
  fs::create_directories(folder);
  sqlite3* earlier = nullptr;
  sqlite3_open((folder / "server.db").c_str(), &earlier);
  // The row holds the letters a, b, c and d as bytes, with d in the place of the checksum.
  const char* sql =
      "CREATE TABLE entry (part BLOB NOT NULL, key BLOB NOT NULL, value BLOB NOT NULL, checksum BLOB NOT NULL,"
      " UNIQUE (part, key)); INSERT INTO entry VALUES (x'61', x'62', x'63', x'64')";
  EXPECT_EQ(sqlite3_exec(earlier, sql, nullptr, nullptr, nullptr), SQLITE_OK);
  sqlite3_close(earlier);
  Database database(folder);
  EXPECT_EQ(database.ReadRow("a", "b"), "c");
  // One row is replaced and one is new. The old table demands a checksum in each row, so the new
  // one shows that rows without it can be written.
  EXPECT_TRUE(database.Write({{"a", "b", "changed"}, {"a", "new", "row"}}));
}

TEST_F(Saving, NoFileHoldsThePasswordOfTheStaff) {
  Text password;
  {
    LocalServer server(0, folder);
    password = server.logins.StaffPassword;
  }
  // The files are read after the server has ended, so that its last writes are searched too.
  for (auto& file : fs::directory_iterator(folder))
    EXPECT_EQ(Files::Read(file.path()).find(password), std::string::npos) << file.path();
}

// By the style of the last matches the server chooses how strong the robots of the next one are.
TEST_F(Saving, APlayersStyleOutlastsTheServer) {
  // A new player begins with the style First. The match finished on the first server makes it
  // Second, which the next server has to read from the disk.
  for (auto style : {GameStyle::First, GameStyle::Second}) {
    LocalServer server(0, folder);
    int32_t playerId = server.logins.LogIn(phone);
    if (!server.FindPlayer(playerId)) server.CreatePlayer(playerId);
    auto& match = server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{playerId, 0}}});
    EXPECT_EQ(match.SeatOf(playerId)->player->Style, style);
    while (!match.game->Started) match.Step();
    match.Finish(0);
  }
}

// The server draws no daily task that the player has had lately.
TEST_F(Saving, APlayersLastDailyTasksOutlastTheServer) {
  constexpr int32_t kPlayer = LocalServer::kFirstSampleId;
  int32_t replacedTask = 0;
  {
    LocalServer server(0, folder);
    auto& player = server.GetPlayerToChange(kPlayer);
    auto tasks = TaskManager::TasksOf(player, TaskType::BattleDaily);
    // Relies on the player having a task whose reward can't be taken yet.
    auto task = *std::ranges::find_if(tasks, [](auto& it) { return !it->CanGetReward(); });
    replacedTask = task->TaskClassId;
    // The task to replace is named by its TaskId, but what the player's list of exclusions keeps
    // is its TaskClassId.
    server.Get<TaskService>().Replace(player, *WithValue<IntRequest>(task->TaskId));
  }
  LocalServer server(0, folder);
  EXPECT_EQ(server.GetPlayer(kPlayer).ExcludeDailyBattleTasks, List<int32_t>{replacedTask});
}
