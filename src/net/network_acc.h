#pragma once
#include "core/callback.h"
#include "core/concurrent_queue.h"
#include "core/containers.h"
#include "engine/world.h"

// A diagnosis as the service writes it in JSON. Of each stretch of the way: its value, how good that is, and in words.
struct RevezaRet {
  static constexpr int32_t kMobile = 3, kWifi = 4;
  int32_t flag = 0;  // else it has failed, for the reason `desc`
  Text desc, tag;
  int32_t jump_network = 0, jump_direct = 0, jump_export = 0, jump_terminal = 0, jump_router = 0;
  int32_t direct_status = 0, export_status = 0, terminal_status = 0, router_status = 0;
  Text direct_desc, export_desc, terminal_desc, router_desc;
  DESCRIBE(RevezaRet, flag, desc, tag, jump_network, jump_direct, jump_export, jump_terminal, jump_router,
           direct_status, export_status, terminal_status, router_status, direct_desc, export_desc, terminal_desc,
           router_desc)
};

// The device's service that speeds up the way to the game servers. This one is for devices without it: it logs, and its
// diagnosis is that of a server on the same machine.
class AccelerationSdk {
 public:
  virtual ~AccelerationSdk() = default;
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
  std::unique_ptr<AccelerationSdk> Sdk = std::make_unique<AccelerationSdk>();
  bool GlobalOpen = true;  // the player's own switch
  bool AccEnable() const;

  using RevezaCallback = Callback<void(const Text& result)>;
  // Gives the query's tag, or nothing while one runs: its result then goes to the new caller.
  Text QueryReveza(RevezaCallback callback);
  void AbandonQuery();

  void Created() override;
  void EachFrame() override;
  COMPONENT(NetworkAcc, Component)

 private:
  bool myQuerying = false;
  RevezaCallback myRevezaQueryCB;
};
