#include "engine/script.h"

#include "engine/script_classes.h"
#include "engine/script_values.h"

// ---- references

std::shared_ptr<ScriptReference> ScriptReference::Take(lua_State* L) {
  std::shared_ptr<ScriptReference> reference(new ScriptReference);
  reference->myEnvironment = ScriptValues::environment;
  reference->myKey = luaL_ref(L, LUA_REGISTRYINDEX);  // takes the value off the stack
  return reference;
}
ScriptReference::~ScriptReference() {
  if (ScriptValues::lua && myEnvironment == ScriptValues::environment)
    luaL_unref(ScriptValues::lua, LUA_REGISTRYINDEX, myKey);
}
lua_State* ScriptReference::PutOnStack() const {
  if (!ScriptValues::lua || myEnvironment != ScriptValues::environment)
    throw ScriptError("the script's environment has ended");
  // Also room for what the caller puts on the stack next.
  luaL_checkstack(ScriptValues::lua, 8, "calls are nested too deeply");
  lua_rawgeti(ScriptValues::lua, LUA_REGISTRYINDEX, myKey);
  return ScriptValues::lua;
}

void CallScript(lua_State* L, int arguments, int results) {
  // Lua calls this function with the message of an error, and takes what it returns: the message with all calls that
  // led to it. It must lie below the function that is called.
  int handlerIndex = lua_gettop(L) - arguments;
  lua_pushcfunction(L, [](lua_State* L) {
    luaL_traceback(L, L, luaL_tolstring(L, 1, nullptr), 1);
    return 1;
  });
  lua_insert(L, handlerIndex);
  int state = lua_pcall(L, arguments, results, handlerIndex);
  lua_remove(L, handlerIndex);
  if (state == LUA_OK) return;
  std::string message = lua_tostring(L, -1);
  lua_pop(L, 1);
  throw ScriptError(message);
}

// ---- tables

void LuaTable::Set(const char* name, std::string_view text) {
  auto* L = myTable->PutOnStack();
  lua_pushlstring(L, text.data(), text.size());
  lua_setfield(L, -2, name);  // -2 is the table, as the text lies above it.
  lua_pop(L, 1);
}
void LuaTable::Set(const char* name, Object* object) {
  auto* L = myTable->PutOnStack();
  ScriptValues::PushObject(L, object);
  lua_setfield(L, -2, name);
  lua_pop(L, 1);
}
void LuaTable::Set(const char* name, const LuaTable& table) {
  auto* L = myTable->PutOnStack();
  table.myTable->PutOnStack();
  lua_setfield(L, -2, name);
  lua_pop(L, 1);
}
void LuaTable::SetMetaTable(const LuaTable& table) {
  auto* L = myTable->PutOnStack();
  table.myTable->PutOnStack();
  lua_setmetatable(L, -2);
  lua_pop(L, 1);
}
std::function<void()> LuaTable::GetFunction(const char* name) const {
  auto* L = myTable->PutOnStack();
  std::function<void()> function;
  if (lua_getfield(L, -1, name) == LUA_TFUNCTION)
    ScriptValues::Read(L, -1, HookTypeOf<std::function<void()>>::type, &function);
  lua_pop(L, 2);  // the function and the table
  return function;
}

// ---- the environment

namespace {

constexpr const char* kOnlySourceText = "t";  // a mode of Lua's loading functions

// Lua calls the functions that take a lua_State alone. They find their arguments on its stack from index 1 on, leave
// their results on top, and return how many results these are. Their upvalues are values that they got for good when
// they were made. FromScript runs their steps, and turns what these throw into an error of the script.

// print and LogUtils: writes its arguments as one line, with tabs between them.
template <LogType Type>
int Log(lua_State* L) {
  std::string line;
  for (int i = 1; i <= lua_gettop(L); ++i) {
    if (i > 1) line += '\t';
    line += luaL_tolstring(L, i, nullptr);
    lua_pop(L, 1);
  }
  return FromScript(L, [&] {
    if constexpr (Type == LogType::Error) LogUtils::Error(line);
    if constexpr (Type == LogType::Warn) LogUtils::Warn(line);
    if constexpr (Type == LogType::Info) LogUtils::Info(line);
    if constexpr (Type == LogType::Debug) LogUtils::Debug(line);
    return 0;
  });
}

// Finds a module for `require`, and returns it as a function that runs its source text. For a module that nobody knows
// it returns a text, which Lua puts into its error message. The first upvalue is the environment.
int Search(lua_State* L) {
  return FromScript(L, [&] {
    std::string module = luaL_checkstring(L, 1);
    for (auto& loader : static_cast<LuaEnv*>(lua_touserdata(L, lua_upvalueindex(1)))->Loaders()) {
      if (auto chunk = loader(module)) {
        if (luaL_loadbufferx(L, chunk->data(), chunk->size(), module.c_str(), kOnlySourceText) != LUA_OK)
          throw ScriptError(lua_tostring(L, -1));
        return 1;
      }
    }
    lua_pushfstring(L, "no package has the script '%s'", module.c_str());
    return 1;
  });
}

// Lua's own `load`, but only for source texts: nobody checks compiled chunks. The original is the first upvalue. It
// takes the mode as its third argument, and as the fourth one a table of globals, if there is one.
int Load(lua_State* L) {
  lua_settop(L, 4);  // Arguments that were left out are nil.
  bool hasEnvironment = !lua_isnil(L, 4);
  lua_pushstring(L, kOnlySourceText);
  lua_replace(L, 3);
  lua_pushvalue(L, lua_upvalueindex(1));
  lua_insert(L, 1);
  // The original is now the first of five values. A nil as the last one would leave the chunk without globals.
  if (!hasEnvironment) lua_settop(L, 4);
  lua_call(L, hasEnvironment ? 4 : 3, LUA_MULTRET);
  return lua_gettop(L);
}

// Puts another table in place of a library's one, with no more than these of its functions.
void KeepOnly(lua_State* L, const char* table, std::initializer_list<const char*> names) {
  lua_newtable(L);
  lua_getglobal(L, table);  // the old one, which lies above the new one
  for (auto* name : names) {
    lua_getfield(L, -1, name);
    lua_setfield(L, -3, name);
  }
  lua_pop(L, 1);
  lua_setglobal(L, table);
}

}  // namespace

LuaEnv::LuaEnv() {
  if (ScriptValues::lua) throw ScriptError("there is an environment for scripts already");
  auto* L = luaL_newstate();
  for (auto& library : {luaL_Reg{LUA_GNAME, luaopen_base},
                        {LUA_LOADLIBNAME, luaopen_package},
                        {LUA_COLIBNAME, luaopen_coroutine},
                        {LUA_TABLIBNAME, luaopen_table},
                        {LUA_OSLIBNAME, luaopen_os},
                        {LUA_STRLIBNAME, luaopen_string},
                        {LUA_MATHLIBNAME, luaopen_math},
                        {LUA_UTF8LIBNAME, luaopen_utf8},
                        {LUA_DBLIBNAME, luaopen_debug}}) {
    luaL_requiref(L, library.name, library.func, /*asGlobal=*/1);
    lua_pop(L, 1);
  }

  // Scripts mustn't reach files, processes and libraries, nor break the environment, so all that leads there is
  // removed.
  KeepOnly(L, LUA_OSLIBNAME, {"clock", "date", "difftime", "time"});
  KeepOnly(L, LUA_DBLIBNAME, {"traceback"});
  lua_getglobal(L, "load");
  lua_pushcclosure(L, Load, 1);
  lua_setglobal(L, "load");
  for (auto* name : {"dofile", "loadfile"}) {
    lua_pushnil(L);
    lua_setglobal(L, name);
  }
  // `require` finds modules only through our loaders.
  lua_getglobal(L, LUA_LOADLIBNAME);
  lua_newtable(L);
  lua_pushlightuserdata(L, this);
  lua_pushcclosure(L, Search, 1);
  lua_rawseti(L, -2, 1);
  lua_setfield(L, -2, "searchers");
  for (auto* name : {"loadlib", "searchpath", "path", "cpath", "config"}) {
    lua_pushnil(L);
    lua_setfield(L, -2, name);
  }
  // `require "os"` must give the same short libraries.
  luaL_getsubtable(L, LUA_REGISTRYINDEX, LUA_LOADED_TABLE);
  for (auto* name : {LUA_OSLIBNAME, LUA_DBLIBNAME}) {
    lua_getglobal(L, name);
    lua_setfield(L, -2, name);
  }
  lua_settop(L, 0);

  lua_pushcfunction(L, Log<LogType::Info>);
  lua_setglobal(L, "print");
  lua_newtable(L);
  lua_pushcfunction(L, Log<LogType::Debug>);
  lua_setfield(L, -2, "Debug");
  lua_pushcfunction(L, Log<LogType::Info>);
  lua_setfield(L, -2, "Info");
  lua_pushcfunction(L, Log<LogType::Warn>);
  lua_setfield(L, -2, "Warn");
  lua_pushcfunction(L, Log<LogType::Error>);
  lua_setfield(L, -2, "Error");
  lua_setglobal(L, "LogUtils");

  ++ScriptValues::environment;
  ScriptValues::lua = L;
  ScriptValues::Open(L);
  ScriptClass::Open(L);
}

LuaEnv::~LuaEnv() {
  ScriptClass::Close();  // No method is replaced any more.
  auto* L = ScriptValues::lua;
  ++ScriptValues::environment;  // Whoever still holds a table or function of this one can tell that it has ended.
  lua_close(L);
  ScriptValues::lua = nullptr;
}

void LuaEnv::DoString(std::string_view chunk, const std::string& chunkName, const LuaTable& environment) {
  auto* L = ScriptValues::lua;
  if (luaL_loadbufferx(L, chunk.data(), chunk.size(), chunkName.c_str(), kOnlySourceText) != LUA_OK) {
    std::string message = lua_tostring(L, -1);
    lua_pop(L, 1);
    throw ScriptError(message);
  }
  if (environment) {
    environment.myTable->PutOnStack();
    // The first upvalue of a chunk is its table of globals.
    lua_setupvalue(L, -2, 1);
  }
  // What the client lends the script is good until this call is over.
  ScriptCall call(/*method=*/nullptr, /*self=*/nullptr);
  CallScript(L, /*arguments=*/0, /*results=*/0);
}

LuaTable LuaEnv::NewTable() {
  LuaTable table;
  lua_newtable(ScriptValues::lua);
  table.myTable = ScriptReference::Take(ScriptValues::lua);
  return table;
}
LuaTable LuaEnv::Global() {
  LuaTable table;
  lua_pushglobaltable(ScriptValues::lua);
  table.myTable = ScriptReference::Take(ScriptValues::lua);
  return table;
}
void LuaEnv::Tick() { lua_gc(ScriptValues::lua, LUA_GCSTEP, 0); }
void LuaEnv::FullGc() { lua_gc(ScriptValues::lua, LUA_GCCOLLECT); }
