#pragma once
// How values pass between the client and its scripts; only for the sources of engine/script.h.

#include <lua.hpp>

#include "core/codec.h"
#include "core/script_hooks.h"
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
struct ScriptCall {
  ScriptCall(const HookMethod* method, void* self, uint64_t id = ++sLast)
      : method(method), self(self), id(id), outer(sCurrent) {
    sCurrent = this;
  }
  ScriptCall(const ScriptCall&) = delete;
  ~ScriptCall() { sCurrent = outer; }
  const HookMethod* method;  // none for other functions
  void* self;
  uint64_t id;
  ScriptCall* outer;
  static inline ScriptCall* sCurrent = nullptr;
  static inline uint64_t sLast = 0;
};

// How long the place of a value is good that a script gets.
enum class ScriptLifetime { Copy, Frame, Lasting };

struct ScriptValues {
  static inline lua_State* lua = nullptr;  // the thread that runs now; none without an environment
  static inline int64_t environment = 0;   // the number of the present one

  static void Open(lua_State* L);       // what scripts do with handles
  static void OpenTypes(lua_State* L);  // ScriptTypeUtils

  // From the client: `at` is where the value lies.
  static void Push(lua_State* L, const HookType& type, void* at, ScriptLifetime life);
  static void PushObject(lua_State* L, Object* object);
  static void PushObjectAt(lua_State* L, void* at, const std::type_info& type,
                           ScriptLifetime life);  // an object of that class
  // A list or map by the name of its type.
  static void PushNew(lua_State* L, const std::string& typeName, size_t items);

  // To the client, into a value that is there; throws when the script's value doesn't fit.
  static void Read(lua_State* L, int index, const HookType& type, void* at);
  static bool Fits(lua_State* L, int index, const HookType& type);
  // Whether a method may change it and the script has a copy, so that the change must be told.
  static bool IsReturned(const HookType& type);

  // An argument for a method of the client, kept until the call is over.
  using OwnedValue = std::unique_ptr<void, void (*)(void*)>;
  static void* MakeArgument(lua_State* L, int index, const HookType& type, std::vector<OwnedValue>& rooms);

  // The object at `index` as one of that class, none when it is none.
  static void* ObjectAs(lua_State* L, int index, const std::type_info& type);
};

// ---- what a script holds of the client

struct ScriptHandle {
  virtual ~ScriptHandle() = default;
};

struct ObjectHandle : ScriptHandle {  // one of three
  Ref<RefCounted> record;
  Weak<Object> scene;
  void* plain = nullptr;                 // known by its class only
  const std::type_info* type = nullptr;  // of a plain one
  uint64_t frame = 0;                    // in which a plain one is good; 0 for always
  const HookMoves* moves = nullptr;      // of a plain one that is the script's own
  ~ObjectHandle() override {
    if (moves) moves->drop(plain);
  }

  bool IsGone() const { return !record && !plain && !scene; }
  struct Whole {
    void* at;
    const std::type_info* type;
  };
  Whole GetWhole() const;  // with its actual class; throws when it is gone
  struct Described {
    void* at = nullptr;
    std::span<const Member> members;
  };
  Described GetMembers() const;
};

// A list, set, map or struct: a copy of its own, one at a place, or a part of another handle, which is then
// the first user value, with the key of an item as the second.
struct ValueHandle : ScriptHandle {
  ~ValueHandle() override {
    if (owned) type->container->drop(at);
  }
  const ValueType* type = nullptr;
  void* at = nullptr;
  bool owned = false;
  uint64_t frame = 0;
  const Member* member = nullptr;
};

struct FunctionHandle : ScriptHandle {
  ~FunctionHandle() override {
    if (function) type->drop(function);
  }
  const HookFunction* type = nullptr;
  void* function = nullptr;
};

struct EventHandle : ScriptHandle {  // its object is the user value
  const HookEvent* event = nullptr;
};

template <class T>
T& NewHandle(lua_State* L, const char* kind, int users = 0) {
  auto* handle = new (lua_newuserdatauv(L, sizeof(T), users)) T();
  luaL_setmetatable(L, kind);
  return *handle;
}

template <class T>
T* HandleAt(lua_State* L, int index) {
  if (lua_type(L, index) != LUA_TUSERDATA) return nullptr;
  return dynamic_cast<T*>(static_cast<ScriptHandle*>(lua_touserdata(L, index)));
}

struct ValueOrigin {  // of what is a part of the handle at `parent`
  int parent = 0;
  const Member* member = nullptr;
  int key = 0;
};
void PushValue(lua_State* L, const ValueType& type, void* at, ScriptLifetime life, ValueOrigin origin = {});
void ReadValue(lua_State* L, int index, const ValueType& type, void* at);
ScriptValues::OwnedValue MakeValue(const ValueType& type);  // an empty one
std::string_view ReadText(lua_State* L, int index);
const Member* FindMember(std::span<const Member> members, std::string_view name);
// Where the handle's value lies. Throws when it has gone with the one that it was a part of.
void* AddressOf(lua_State* L, int index);
// The item of a container with the key at `index`, none when there is none.
void* ItemOf(lua_State* L, int index, const ValueType& type, void* at, bool add = false);
void EraseItem(lua_State* L, int index, const ValueType& type, void* at);

// ---- calls

// Runs the function below its arguments on the stack; what fails in it is thrown.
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
