#pragma once
// The fixes to the client's own logic: scripts of the asset packages, run once after every update. The
// module N is the text asset "HotFixLua/N.bytes"; "main" is run, and requires the others. What scripts can
// do stands in engine/script.h.

#include "engine/component.h"
#include "engine/script.h"

class LuaHotFixer {
 public:
  static LuaHotFixer& Instance();  // made at first use, and kept for the run

  // Runs the module "main"; what fails in it is thrown, and the scripts then don't count as installed.
  void Init();
  // The text of a module, which the packages hold scrambled; none when it is missing or empty.
  static std::optional<std::string> DecryptLoad(const std::string& name);
  // The same for a module in plain text. The client itself never uses such modules.
  static std::optional<std::string> NormalLoad(const std::string& name);
  // Runs a module with a table of its own as its globals.
  void DoFile(const std::string& name, const LuaTable& scriptEnv);
  void GC();  // collects everything, once Init has succeeded
  LuaEnv& Env() { return myLuaEnv; }

 private:
  LuaEnv myLuaEnv;
  bool myInit = false;
};

// Collects the scripts' garbage after each scene that is loaded, from the first of these on.
class LuaGCWhenLevelLoaded : public Component {
 public:
  void Created() override;
  static void OnSceneLoaded(const std::string& name);
  COMPONENT(LuaGCWhenLevelLoaded, Component)
};
