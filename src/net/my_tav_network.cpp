#include "net/my_tav_network.h"

#include <thread>

#include "core/time_manager.h"
#include "engine/app.h"
#include "engine/register_component.h"
#include "net/game_net_utils.h"
#include "net/me_session.h"
#include "net/net_clock.h"
#include "net/push.h"
#include "net/records.h"
#include "protocol/req_type.h"
#include "protocol/text_utils.h"

REGISTER_COMPONENT(MyTavNetwork)

static void SendLog(LogType type, std::string_view text) {
  auto& player = MeSession::MainPlayer();
  auto log = New<LogRequest>();
  log->LogType = type;
  log->PlayerId = player ? MeSession::Instance()->PlayerId : 0;
  if (player) log->Name = NetHooks::PlayerName(player);
  log->Msg = text;
  log->Version = NetHooks::Version();
  GameNetUtils::LogRPC(ReqType::CLIENT_LOG, log);
}

NetConfig MyTavNetwork::GetPlayerConfig() {
  NetConfig config;
  config.port = 9222;            // Each Connect names its own.
  config.heartBeatTimeOut = 15;  // seconds without any message
  config.connectTimeOut = 5;     // seconds
  return config;
}

NetConfig MyTavNetwork::GetGameConfig() {
  NetConfig config = GetPlayerConfig();
  config.dpMode = 2;  // KCP and, where that fails, TCP
  return config;
}

void MyTavNetwork::Created() {
  SetInstance();
  PlayerNetwork = std::make_unique<TavNetwork>();
  PlayerNetwork->Init(GetPlayerConfig());
  GameNetwork = std::make_unique<TavNetwork>();
  GameNetwork->Init(GetGameConfig());
  myLastTime = NetClock::Now();
  TimeManager::LastDeltaTime = [] { return Instance() ? Instance()->LastDeltaTime : 0; };
  World::OnSceneLoaded.Add(this, &MyTavNetwork::OnSceneLoaded);
  LogUtils::ServerLog = [](std::string_view text) { SendLog(LogType::Info, text); };
  myLogListening = LogUtils::Listen([this, main = std::this_thread::get_id()](LogType type, std::string_view line) {
    // Errors are sent to the servers, which only the main thread may do.
    if (type == LogType::Error && std::this_thread::get_id() == main) HandleEngineLog(line);
  });
}

void MyTavNetwork::Started() {
  App::targetFrameRate = 30;  // until QualityAdjust sets it by the settings
  Push::RegisterAll(*PlayerNetwork, *GameNetwork);
  IsInit = true;
  OnInit();
}

void MyTavNetwork::LateFrame() {
  // A message that is handled now may have waited since the last frame. After a slow frame TimeManager therefore
  // ignores the servers' time.
  LastDeltaTime = static_cast<float>(NetClock::Now() - myLastTime);
  PlayerNetwork->Update();
  GameNetwork->Update();
  myLastTime = NetClock::Now();
}

void MyTavNetwork::Destroyed() {
  myLogListening.reset();
  PlayerNetwork->Close();
  GameNetwork->Close();
}

// A match that was watched may have fixed the game network to TCP.
void MyTavNetwork::OnSceneLoaded(const std::string& scene) {
  if (scene == "NewLobby") GameNetwork->ModeOverride = TavNetwork::TryKcp;
}

// Counts one more error line to the servers. False when there have been too many in this match or session.
bool MyTavNetwork::CheckServerLogCount() {
  constexpr int32_t kMaxErrorLines = 21;
  auto me = MeSession::Instance();
  if (!me || (!me->Game() && !me->Player())) return false;
  int32_t& count = me->Game() ? me->GameLogCount : me->PlayerLogCount;
  if (count >= kMaxErrorLines) return false;
  ++count;
  return true;
}

void MyTavNetwork::HandleEngineLog(std::string_view line) {
  if (!PlayerNetwork->Connected() || !CheckServerLogCount()) return;
  SendLog(LogType::Error, TextUtils::Shorten(fmt::format("{} {}\n", World::SceneName(), line), 512));
}
