#pragma once
// Behaviour that is wholly a script's: its functions awake, start, update and ondestroy are called in the
// life of the component. It runs in a table of its own, in which `self` is the component.

#include "core/containers.h"
#include "engine/component.h"
#include "engine/script.h"

class ScriptedBehaviour : public Component {
 public:
  // A scene object that the script knows by a name.
  struct Injection {
    Text name;
    Weak<Node> value;
    DESCRIBE(Injection, name, value)
  };
  Text myLuaFile;  // the module; without one no script is run
  List<Injection> injections;
  Text UsrData;

  static constexpr double GCInterval = 1;  // seconds between two steps of the collector
  static inline double LastGCTime = 0;     // of all components together
  static inline Text DefLuaFile;           // for a component without a module, while one is added

  const LuaTable& ScriptEnv() const { return myScriptEnv; }

  void Created() override;
  void Started() override;
  void EachFrame() override;
  void Destroyed() override;
  COMPONENT(ScriptedBehaviour, Component, myLuaFile, injections, UsrData)

 private:
  LuaTable myScriptEnv;
  std::function<void()> myLuaStart, myLuaUpdate, myLuaOnDestroy;
};

// For scripts, which find these on every scene object.
struct SceneObjectExtension {
  static bool IsNull(const Weak<Object>& o);  // also of a destroyed one
  static ScriptedBehaviour* AddLuaBehaviour(Node* go, const Text& luaFile);
};
