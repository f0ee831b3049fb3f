#include "startup/scripted_behaviour.h"

#include "engine/frame_time.h"
#include "engine/register_component.h"
#include "startup/lua_hot_fixer.h"

REGISTER_COMPONENT(ScriptedBehaviour)

void ScriptedBehaviour::Created() {
  auto& fixer = LuaHotFixer::Instance();
  myScriptEnv = fixer.Env().NewTable();
  auto globals = fixer.Env().NewTable();  // what the script doesn't define itself
  globals.Set("__index", fixer.Env().Global());
  myScriptEnv.SetMetaTable(globals);
  myScriptEnv.Set("self", this);
  for (auto& injection : injections) myScriptEnv.Set(injection.name.c_str(), injection.value.get());
  if (!UsrData.empty()) myScriptEnv.Set("UsrData", UsrData);

  if (myLuaFile.empty()) myLuaFile = DefLuaFile;  // AddLuaBehaviour names the script there.
  if (myLuaFile.empty()) return;
  fixer.DoFile(myLuaFile, myScriptEnv);
  myLuaStart = myScriptEnv.GetFunction("start");
  myLuaUpdate = myScriptEnv.GetFunction("update");
  myLuaOnDestroy = myScriptEnv.GetFunction("ondestroy");
  if (auto awake = myScriptEnv.GetFunction("awake")) awake();
}

void ScriptedBehaviour::Started() {
  if (myLuaStart) myLuaStart();
}

void ScriptedBehaviour::EachFrame() {
  if (myLuaUpdate) myLuaUpdate();
  if (FrameTime::now - LastGCTime > GCInterval) {
    LuaHotFixer::Instance().Env().Tick();
    LastGCTime = FrameTime::now;
  }
}

void ScriptedBehaviour::Destroyed() {
  // The script's last function may fail, and nothing must stay behind then. So all is let go of before it runs. Only
  // the function itself and its table are kept until the end of this call.
  auto last = std::exchange(myLuaOnDestroy, nullptr);
  myLuaStart = myLuaUpdate = nullptr;
  auto environment = std::exchange(myScriptEnv, {});
  injections.clear();
  if (last) last();
}

bool SceneObjectExtension::IsNull(const Weak<Object>& o) { return !o; }

ScriptedBehaviour* SceneObjectExtension::AddLuaBehaviour(Node* go, const Text& luaFile) {
  ScriptedBehaviour::DefLuaFile = luaFile;  // Created reads it, which runs within Add.
  auto* added = go->Add<ScriptedBehaviour>();
  ScriptedBehaviour::DefLuaFile = Empty;
  added->myLuaFile = luaFile;  // On a node that is switched off, Created runs later.
  return added;
}
