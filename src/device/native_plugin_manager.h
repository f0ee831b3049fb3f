#pragma once
// What the device's own code, outside of the game, calls by name. On Linux nothing does; scripts can.

#include "core/containers.h"
#include "engine/world.h"

// The node to which that code sends its messages.
class NativePluginManager : public SceneInstance<NativePluginManager> {
 public:
  void Created() override;
  COMPONENT(NativePluginManager, Component)
};

struct AppTool {
  static bool IsEmulator() { return false; }  // only phones are emulated
};

struct DebugUtil {
  static void ShowMsg(const Text& data);  // writes it into the log, and into the scene's labels "showMsgText"
};
