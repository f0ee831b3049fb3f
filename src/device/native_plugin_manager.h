#pragma once
#include "core/containers.h"
#include "engine/world.h"

// The node to which the device's own code sends its messages.
class NativePluginManager : public SceneInstance<NativePluginManager> {
 public:
  void Created() override;
  COMPONENT(NativePluginManager, Component)
};

struct AppTool {
  static bool IsEmulator() { return false; }  // only phones are emulated
};

struct DebugUtil {
  static void ShowMsg(const Text& data);  // in the log, and in the scene's texts for it
};
