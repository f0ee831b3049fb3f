#pragma once
#include "core/event.h"
#include "engine/world.h"
#include "net/tav_network.h"

// The client's two connections to servers. All that they receive is handled here, late in each frame.
class MyTavNetwork : public SceneInstance<MyTavNetwork> {
 public:
  std::unique_ptr<TavNetwork> PlayerNetwork;  // the account server, then the player server
  std::unique_ptr<TavNetwork> GameNetwork;    // the match

  // Whether the handlers of all pushes are in place; OnInit tells when they are.
  bool IsInit = false;
  Event<> OnInit;

  float LastDeltaTime = 0;  // seconds between the last two times that the networks were looked after

  static NetConfig GetPlayerConfig();
  static NetConfig GetGameConfig();
  // Allows and counts one more error line to the servers: 21 a match, and 21 a player record outside of matches.
  static bool CheckServerLogCount();

  void Created() override;
  void Started() override;
  void LateFrame() override;
  void Destroyed() override;
  static constexpr LateStep kLateStep = LateStep::Network;
  COMPONENT(MyTavNetwork, Component)

 private:
  void HandleEngineLog(std::string_view line);
  void OnSceneLoaded(const std::string& scene);

  double myLastTime = 0;
  std::shared_ptr<void> myLogListening;
};
