#pragma once
// How values pass between the client and its scripts; only for the sources of engine/script.h.

#include <lua.hpp>

#include "core/codec.h"
#include "core/hotfix.h"
#include "engine/script.h"

// Something of the environment that the client keeps.
class ScriptReference {
 public:
  static std::shared_ptr<ScriptReference> Take(lua_State* L);  // the value on top of the stack
  ScriptReference(const ScriptReference&) = delete;
  ~ScriptReference();
  lua_State* Push() const;  // throws when its environment has ended

 private:
  ScriptReference() = default;
  int myPlace = 0;
  int64_t myEnvironment = 0;
};

// A call from the client into a script.
struct ScriptFrame {
  ScriptFrame(const HookMethod* method, void* self, uint64_t id = ++sLast) : method(method), self(self), id(id), outer(sCurrent) { sCurrent = this; }
  ScriptFrame(const ScriptFrame&) = delete;
  ~ScriptFrame() { sCurrent = outer; }
  const HookMethod* method;  // none for other functions
  void* self;
  uint64_t id;
  ScriptFrame* outer;
  static inline ScriptFrame* sCurrent = nullptr;
  static inline uint64_t sLast = 0;
};

// How long a plain pointer that a script holds is good.
enum class Life { Copy, Frame, Lasting };

struct ScriptValues {
  static inline lua_State* lua = nullptr;  // the thread that runs now; none without an environment
  static inline int64_t environment = 0;   // the number of the present one

  static void Open(lua_State* L);
  static void OpenTypes(lua_State* L);

  // From the client: `at` is where the value lies.
  static void Push(lua_State* L, const HookType& type, void* at, Life life);
  static void PushObject(lua_State* L, Object* object);
  static void PushPlain(lua_State* L, void* at, const std::type_info& type, Life life);  // an object of a class
  // A list or map by the name of its type.
  static void PushNew(lua_State* L, const std::string& typeName, size_t items);

  // To the client, into a value that is there; throws when the script's value doesn't fit.
  static void Read(lua_State* L, int index, const HookType& type, void* at);
  static bool Fits(lua_State* L, int index, const HookType& type);
  // Whether a method may change it and the script has a copy, so that the change must be told.
  static bool IsTold(const HookType& type);

  // An argument for a method of the client, kept until the call is over.
  using Room = std::unique_ptr<void, void (*)(void*)>;
  static void* Give(lua_State* L, int index, const HookType& type, std::vector<Room>& rooms);

  // The type that a pointer, reference or handle of that type refers to.
  static const std::type_info& Pointee(const HookType& type);
  // The object at `index` as one of that class, none when it is none.
  static void* As(lua_State* L, int index, const std::type_info& type);
};

// Runs the function and its arguments on top of the stack; what fails is thrown.
void CallScript(lua_State* L, int arguments, int results);
// Runs what a script asked for; what it throws goes on as an error of the script.
template <class F>
int FromScript(lua_State* L, F&& step) {
  try {
    struct Thread {
      lua_State* outer;
      ~Thread() { ScriptValues::lua = outer; }
    } thread{std::exchange(ScriptValues::lua, L)};
    return step();
  } catch (const std::exception& error) {
    luaL_where(L, 1);
    lua_pushstring(L, error.what());
    lua_concat(L, 2);
  }
  return lua_error(L);
}
