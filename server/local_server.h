#pragma once
// The game's servers in one, for tests and ./play; beside them stands the storage for the players' images and recorded
// matches. It keeps one Player an account. What each feature adds to it stands in a file of its own: see service.h.

#include <filesystem>
#include <typeindex>

#include "account/player.h"
#include "server/front/server_front.h"

class SavedFiles;
class ObjectStore;
class Service;

class LocalServer : public ServerFront {
 public:
  static constexpr int32_t kFirstSampleId = 101, kSampleCount = 20;  // players to befriend and to meet
  static bool IsSamplePlayer(int32_t id) { return id >= kFirstSampleId && id < kFirstSampleId + kSampleCount; }

  // With a folder it goes on where it stood, and keeps there what changes. The client's tables must be loaded before
  // anybody comes.
  explicit LocalServer(int port = 0, std::filesystem::path folder = {});
  ~LocalServer() override;
  void Update() override;  // answers what has come, then lets the services go on
  void Save();

  // Milliseconds as the client's TimeManager counts them. Tests hold and step that clock.
  static int64_t Now() { return DateTime::Now().TotalMilliseconds(); }
  ObjectStore& Storage() { return *myStore; }

  const Map<int32_t, Ref<Player>>& Players();  // by id, with the sample players
  Ref<Player> FindPlayer(int32_t id) { return Players().Get(id); }
  Player& GetPlayer(int32_t id);  // refuses the request when there is none

  template <class S>
  S& Get() {
    return static_cast<S&>(*myServices.at(typeid(S)));
  }

  // A new account has no name and has seen nothing; else it starts as Ann, who has played for a while.
  bool newPlayersAreBeginners = false;

 private:
  void AdmitPlayer(int32_t playerId, PlayerConnectMsg& msg, Call& call) override;
  void LinkLost(const NetPeer& peer, int32_t playerId, bool isPlayerLink) override;
  void SaveChanges() override { Save(); }
  void StartOnce();
  void Load();
  Ref<Player> CreatePlayer(int32_t id);
  template <class F>
  void EachService(F step) const;

  std::unique_ptr<SavedFiles> myFiles;  // none when nothing is to outlast the server
  std::unique_ptr<ObjectStore> myStore;
  Map<int32_t, Ref<Player>> myPlayers = Empty;
  std::unordered_map<std::type_index, std::unique_ptr<Service>> myServices;
  bool myHasStarted = false;
};
