#pragma once
#include "core/callback.h"
#include "core/concurrent_queue.h"
#include "core/containers.h"
#include "engine/world.h"

// The device's service that speeds up the way to the game servers. This one is for devices without it: it only logs.
class AccSdk {
 public:
  virtual ~AccSdk() = default;
  virtual void SetUserName(const Text& userId);
  virtual void StartSpeed(const Text& ip, int32_t port, const Text& pvpid);
  virtual int32_t QosWorking() { return 0; }
  virtual void EndSpeed(const Text& ip, int32_t port, const Text& gameData);
  virtual void QueryReveza(const Text& tag);  // how good the way is; the answer goes to RevezaResults
  virtual void OnFocus(bool front);

  ConcurrentQueue<Text> RevezaResults;  // may be filled on any thread
};

// Has matches accelerated where the chosen server and the player allow it.
class NetworkAcc : public SceneInstance<NetworkAcc> {
 public:
  std::unique_ptr<AccSdk> Sdk = std::make_unique<AccSdk>();
  bool GlobalOpen = true;  // the player's own switch
  bool AccEnable() const;

  using RevezaCallback = Callback<void(const Text& result)>;
  // Gives the query's tag, or nothing while one runs: its result then goes to the new caller.
  Text QueryReveza(RevezaCallback callback);
  void AbandonQuery();

  void Created() override;
  void EachFrame() override;
  COMPONENT(NetworkAcc, Component)

  bool myQuerying = false;
  RevezaCallback myRevezaQueryCB;
};
