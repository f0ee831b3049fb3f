#pragma once
// How values pass between the client and its scripts. Only the sources behind engine/script.h include this.
//
// A script gets numbers and texts as values of Lua. Everything else it holds by a handle, which leads to the client's
// own object. Where a function takes `index`, that is a place on the stack of Lua: 1 is its lowest value, -1 the one on
// top.

// Not lua.hpp, which takes Lua's functions for those of C. On Debian 13 they are C++'s, as these headers know.
#include <lauxlib.h>
#include <lua.h>
#include <lualib.h>

#include "core/codec.h"
#include "core/script_hooks.h"
#include "engine/script.h"

// Keeps a value of a script, as a function or a table, for as long as the client needs it.
class ScriptReference {
 public:
  static std::shared_ptr<ScriptReference> Take(lua_State* L);  // takes the value off the top of the stack
  ScriptReference(const ScriptReference&) = delete;
  ~ScriptReference();
  lua_State* PutOnStack() const;  // returns the stack; throws when its environment has ended

 private:
  ScriptReference() = default;
  int myKey = 0;  // in Lua's registry
  int64_t myEnvironment = 0;
};

// A call from the client into a script, for as long as it runs. Calls may lie within each other.
struct ScriptCall {
  ScriptCall(const HookMethod* method, void* self, uint64_t id = ++sLast)
      : method(method), self(self), id(id), outer(sCurrent) {
    sCurrent = this;
  }
  ScriptCall(const ScriptCall&) = delete;
  ~ScriptCall() { sCurrent = outer; }
  const HookMethod* method;  // that the script replaces; null for other functions
  void* self;                // the object of that method
  uint64_t id;
  ScriptCall* outer;  // null for the outermost one
  static inline ScriptCall* sCurrent = nullptr;
  static inline uint64_t sLast = 0;
};

// What a script gets of a value: a copy, or the value itself. That is good until the present call is over (ThisCall),
// or for always (Lasting).
enum class ScriptLifetime { Copy, ThisCall, Lasting };

struct ScriptValues {
  static inline lua_State* lua = nullptr;  // the coroutine that runs now; null without an environment
  static inline int64_t environment = 0;   // number of the present environment

  static void Open(lua_State* L);       // defines what scripts can do with handles
  static void OpenTypes(lua_State* L);  // defines ScriptTypeUtils

  // These put a value of the client on the stack. `address` is where it lies, and for PushObjectAt `type` its class.
  static void Push(lua_State* L, const HookType& type, void* address, ScriptLifetime life);
  static void PushObject(lua_State* L, Object* object);
  static void PushObjectAt(lua_State* L, void* address, const std::type_info& type, ScriptLifetime life);
  // Puts a new list or map on the stack, by the name of its type and with so many empty items.
  static void PushNew(lua_State* L, const std::string& typeName, size_t items);

  // Copies a script's value into one of the client. Throws when it doesn't fit.
  static void Read(lua_State* L, int index, const HookType& type, void* address);
  static bool Fits(lua_State* L, int index, const HookType& type);
  // Whether a parameter is a reference to a plain value. A script gets a copy of it, so that what a method changes must
  // be given back as a further result.
  static bool IsReturned(const HookType& type);

  // Returns where the argument for a method of the client lies. When it had to be made from the script's value,
  // `madeValues` keeps it until the call is over.
  using OwnedValue = std::unique_ptr<void, void (*)(void*)>;
  static void* MakeArgument(lua_State* L, int index, const HookType& type, std::vector<OwnedValue>& madeValues);

  // The object or struct at `index` as one of that class. Null when it isn't one.
  static void* ObjectAs(lua_State* L, int index, const std::type_info& type);
};

// ---- handles: what a script holds of the client

struct ScriptHandle {
  virtual ~ScriptHandle() = default;
};

// An object: a record, a node or component, or a plain object of which only the class is known. The other two are
// empty.
struct ObjectHandle : ScriptHandle {
  Ref<RefCounted> record;
  Weak<Object> scene;
  void* plain = nullptr;
  const std::type_info* type = nullptr;  // of a plain one
  uint64_t callId = 0;                   // of the call in which a plain one is good; 0 for always
  const HookMoves* moves = nullptr;      // set when the script owns the plain one
  ~ObjectHandle() override {
    if (moves) moves->drop(plain);
  }

  bool IsGone() const { return !record && !plain && !scene; }
  struct Whole {
    void* address;
    const std::type_info* type;
  };
  Whole GetWhole() const;  // the object with its actual class; throws when it is gone
  struct Described {
    void* address = nullptr;
    std::span<const Member> members;
  };
  Described GetMembers() const;  // empty for an object without described members
};

// A list, set, map or struct. It is a copy that the script owns, or it lies at an address of the client, or it is a
// part of what another handle holds. In the last case its address is looked up each time: the other handle is the first
// user value of this one in Lua, and the key of an item is the second.
struct ValueHandle : ScriptHandle {
  ~ValueHandle() override {
    if (owned) type->container->drop(address);
  }
  const ValueType* type = nullptr;
  void* address = nullptr;
  bool owned = false;
  uint64_t callId = 0;             // as in ObjectHandle
  const Member* member = nullptr;  // of the object or struct that the other handle holds
};

struct FunctionHandle : ScriptHandle {
  ~FunctionHandle() override {
    if (function) type->drop(function);
  }
  const HookFunction* type = nullptr;
  void* function = nullptr;
};

struct EventHandle : ScriptHandle {  // The object to which the event belongs is its user value.
  const HookEvent* event = nullptr;
};

// Makes a handle on top of the stack. `kind` names its metatable. `userValues` is how many other values of Lua it can
// keep, by lua_setiuservalue.
template <class T>
T& NewHandle(lua_State* L, const char* kind, int userValues = 0) {
  auto* handle = new (lua_newuserdatauv(L, sizeof(T), userValues)) T();
  luaL_setmetatable(L, kind);
  return *handle;
}

// Null when there is another kind of value.
template <class T>
T* HandleAt(lua_State* L, int index) {
  if (lua_type(L, index) != LUA_TUSERDATA) return nullptr;
  return dynamic_cast<T*>(static_cast<ScriptHandle*>(lua_touserdata(L, index)));
}

// Says that a value is a part of what another handle holds.
struct ValueOrigin {
  int parent = 0;                  // place of the other handle on the stack; 0 for none
  const Member* member = nullptr;  // of an object or struct
  int key = 0;                     // place on the stack of the key of an item; 0 for a member
};
void PushValue(lua_State* L, const ValueType& type, void* address, ScriptLifetime life, ValueOrigin origin = {});
void ReadValue(lua_State* L, int index, const ValueType& type, void* address);
ScriptValues::OwnedValue MakeValue(const ValueType& type);  // an empty one
std::string_view ReadText(lua_State* L, int index);
const Member* FindMember(std::span<const Member> members, std::string_view name);
// Where the value of the handle at `index` lies. Throws when it was a part of something that is gone.
void* AddressOf(lua_State* L, int index);
// The item of a container whose key is at `index`. Null when there is none and `add` is false.
void* ItemOf(lua_State* L, int index, const ValueType& type, void* address, bool add = false);
void EraseItem(lua_State* L, int index, const ValueType& type, void* address);

// ---- calls

// Calls the function that lies on the stack below its arguments. An error of the script is thrown as a ScriptError.
void CallScript(lua_State* L, int arguments, int results);
// Runs what a script has asked for, and returns how many results that has put on the stack. What it throws becomes an
// error of the script.
template <class F>
int FromScript(lua_State* L, F&& step) {
  try {
    struct RunningCoroutine {
      lua_State* outer;
      ~RunningCoroutine() { ScriptValues::lua = outer; }
    } running{std::exchange(ScriptValues::lua, L)};
    return step();
  } catch (const std::exception& error) {
    // The message begins with the line of the script that has called.
    luaL_where(L, /*level=*/1);
    lua_pushstring(L, error.what());
    lua_concat(L, /*values=*/2);
  }
  return lua_error(L);  // Throws that message. As Lua is built as C++, destructors run, and only Lua catches it.
}
