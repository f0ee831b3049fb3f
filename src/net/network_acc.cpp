#include "net/network_acc.h"

#include "core/date_time.h"
#include "core/json_utils.h"
#include "core/language_manager.h"
#include "engine/app.h"
#include "engine/register_component.h"
#include "net/connect_manager.h"
#include "net/me_session.h"
#include "net/my_event_manager.h"
#include "net/net_hooks.h"

REGISTER_COMPONENT(NetworkAcc)

void AccelerationSdk::SetUserName(const Text& userId) { LogUtils::Info("acc: user {}", userId); }
void AccelerationSdk::StartSpeed(const Text& ip, int32_t port, const Text& pvpid) {
  LogUtils::Info("acc: start {}:{} match {}", ip, port, pvpid);
}
void AccelerationSdk::EndSpeed(const Text& ip, int32_t port, const Text& gameData) {
  LogUtils::Info("acc: end {}:{} {}", ip, port, gameData);
}
// Stands in for a device's own diagnosis of the way to the servers, and finds it good. "Reveza" is that service's name
// for it. It counts one device in the player's own network (jump_terminal), and no delay anywhere.
void AccelerationSdk::QueryReveza(const Text& tag) {
  LogUtils::Info("acc: query {}", tag);
  RevezaRet ret{.tag = tag, .jump_network = RevezaRet::kWifi, .jump_terminal = 1};
  ret.direct_desc = ret.export_desc = ret.terminal_desc = ret.router_desc = LanguageManager::GetText("reveza_good");
  RevezaResults.Enqueue(JsonUtils::ToJson(ret));
}
void AccelerationSdk::OnFocus(bool front) { LogUtils::Info("acc: {}", front ? "front" : "back"); }

void NetworkAcc::AbandonQuery() { myRevezaQueryCB = {}; }
bool NetworkAcc::AccEnable() const { return GlobalOpen && NetHooks::CanAccelerate(); }

void NetworkAcc::Created() {
  SetInstance();
  ConnectManager::Instance()->OnLoginSuccess.Add(this, [this] {
    if (AccEnable()) Sdk->SetUserName(std::to_string(MeSession::Instance()->PlayerId));
  });
  MyEventManager::OnConnectGame.Add(this, [this](const std::string& ip, int32_t port, int32_t id) {
    if (AccEnable()) Sdk->StartSpeed(ip, port, std::to_string(id));
  });
  MyEventManager::OnDisconnectGame.Add(this, [this](const std::string& ip, int32_t port) {
    // Remarks on the match could stand before the comma. There are none.
    if (AccEnable()) Sdk->EndSpeed(ip, port, fmt::format(", qos: {}", Sdk->QosWorking()));
  });
  App::OnFocus.Add(this, [this](bool front) { Sdk->OnFocus(front); });
}

void NetworkAcc::EachFrame() {
  while (auto result = Sdk->RevezaResults.TryDequeue()) {
    // The answer to QueryReveza has come.
    myQuerying = false;
    auto callback = std::exchange(myRevezaQueryCB, {});  // It may ask again.
    callback(*result);
  }
}

Text NetworkAcc::QueryReveza(RevezaCallback callback) {
  myRevezaQueryCB = std::move(callback);
  if (myQuerying) return Empty;
  myQuerying = true;
  auto now = DateTime::Now();
  // The player's id with the local time, so that each query has a tag of its own.
  Text tag = std::to_string(MeSession::Instance()->PlayerId) +
             now.AddMilliseconds(now.LocalOffset()).ToString("@yyyy-MM-dd_HH:mm:ss");
  Sdk->QueryReveza(tag);
  return tag;
}
