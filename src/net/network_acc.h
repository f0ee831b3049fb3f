#pragma once
#include "core/callback.h"
#include "core/concurrent_queue.h"
#include "core/containers.h"
#include "engine/world.h"

// What the service has found out about the way to the servers, as it writes it in JSON. Each stretch of the way has a
// value (jump_…), a mark for how good that is (…_status), and the same in words (…_desc).
struct RevezaRet {
  static constexpr int32_t kMobile = 3, kWifi = 4;
  int32_t flag = 0;  // Another value means that it has failed, for the reason `desc`.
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
  // Asks how good the way to the servers is, and gives the query's tag. While another query runs, its tag is empty, and
  // the result of the running one goes to this callback alone.
  Text QueryReveza(RevezaCallback callback);
  void AbandonQuery();

  void Created() override;
  void EachFrame() override;
  COMPONENT(NetworkAcc, Component)

 private:
  bool myQuerying = false;
  RevezaCallback myRevezaQueryCB;
};
