#pragma once
// The game's servers in one, for tests and ./play; beside them stands the storage for the players' images and recorded
// matches. It keeps one Player an account. What each feature adds to it stands in a file of its own: see service.h.
//
//   LocalServer server(LocalServer::kPlayPort, folder);
//   while (…) server.Update();
//
// What a request has changed is saved before it is answered, in one transaction. While nothing can be saved, as on a
// full disk, requests that would change something are refused.

#include <filesystem>
#include <typeindex>

#include "account/player.h"
#include "server/database.h"
#include "server/front/saved_map.h"
#include "server/front/server_front.h"

class ObjectStore;
class Service;

class LocalServer : public ServerFront {
 public:
  // The sample players, whom one can befriend and meet. Their ids follow each other.
  static constexpr int32_t kFirstSampleId = 101;
  static constexpr int32_t kSampleCount = 20;
  static bool IsSamplePlayer(int32_t id) { return id >= kFirstSampleId && id < kFirstSampleId + kSampleCount; }

  // With a folder it goes on where it stood, and keeps there what changes. Port 0 stands for any free ones. The
  // client's tables must be loaded first; where they come later, the server can wait with its start for the first
  // request.
  enum class Start { AtOnce, WithFirstRequest };
  explicit LocalServer(int port = 0, std::filesystem::path folder = {}, Start start = Start::AtOnce);
  ~LocalServer() override;
  void Update() override;  // answers what has come, then lets the services go on
  bool Save();             // what may have changed since the last time; false when that isn't possible

  // Milliseconds as the client's TimeManager counts them. Tests hold and step that clock.
  static int64_t Now() { return DateTime::Now().TotalMilliseconds(); }
  // Whether so many milliseconds have passed since a time of Now(). Tests can also set that clock back. This is true
  // then, so that what is done again and again doesn't wait until the clock has caught up.
  static bool HasPassedSince(int64_t time, int64_t ms) { return std::abs(Now() - time) >= ms; }
  // The number of the day in the servers' calendar. Day 0 was a Monday.
  static int64_t Today() { return TimeManager::ToServerLocalDateTime(DateTime::Now()).TotalDays(); }
  ObjectStore& Storage() { return *myStore; }

  // ---- players: those who have an account, the sample players and the staff

  using PlayerMap = SavedMap<int32_t, Ref<Player>>;
  const PlayerMap& Players();                // by id
  const Player& GetPlayer(int32_t id);       // refuses the request when there is none
  Ptr<const Player> FindPlayer(int32_t id);  // null when there is none
  std::vector<const Player*> OnlinePlayers();

  // Each player that these give out is written by the next saves. A loop over them would have each request of anybody
  // wait until all players are written.
  Player& GetPlayerToChange(int32_t id);       // refuses the request when there is none
  Ref<Player> FindPlayerToChange(int32_t id);  // null when there is none
  Ref<Player> CreatePlayer(int32_t id);        // as everybody begins; a login does it for a new account

  template <class S>
  S& Get() {
    return static_cast<S&>(*myServices.at(typeid(S)));
  }

  // A new account has no name and has seen nothing; else it starts as Ann, who has played for a while.
  bool newPlayersAreBeginners = false;

  // For tests: the parts of the rows that the next save looks at, such as "players.All" for each player who may have
  // changed; and those that differ from what is saved though nobody has touched them, which would be lost in a crash.
  std::vector<std::string> FindPartsToSave();
  std::vector<std::string> FindUnsavedParts();
  Database* SavedIn() { return myDatabase.get(); }  // null when nothing is to outlast the server

 private:
  // Something described that outlasts the server: the logins, the players, or what one service saves. Its SavedMaps
  // have a row for each entry, the rest is one row.
  struct SavedPart {
    std::string_view name;
    const ValueType* type;
    void* object;
  };
  struct SavedPlayers {
    PlayerMap All = Empty;
    DESCRIBE(SavedPlayers, All)
  };

  void AdmitPlayer(int32_t playerId, PlayerConnectMsg& msg, Call& call) override;
  void LinkLost(const NetPeer& peer, int32_t playerId, bool isPlayerLink) override;
  bool SaveChanges(const Call& call) override;
  int32_t RefusalOf(const Call& call) override;
  void StartOnce();
  std::vector<SavedPart> SavedParts();
  std::vector<Database::Row> CollectRows(bool all);
  void Load();
  static void ReadPart(const SavedPart& part, WireReader& in);
  template <class F>
  void EachService(F step) const;

  std::unique_ptr<Database> myDatabase;  // null when nothing is to outlast the server
  std::unique_ptr<ObjectStore> myStore;
  SavedPlayers myPlayers;
  std::unordered_map<std::type_index, std::unique_ptr<Service>> myServices;
  bool myHasStarted = false;
  int64_t mySaveTime = 0;  // when it was last saved
};
