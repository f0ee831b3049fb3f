#pragma once
// The client's Lua environment. A script reads the client much as the sources do:
//
//   hotfix("ShopPanel", "Refresh", function(self, count)      -- nil instead gives the method back
//     self:Refresh(count + 1)                                 -- the method itself, not the replacement
//     self.myTitle.text = "Sale"                              -- described members
//     ShopManager.Find(7).Price = 3                           -- static methods by their class
//   end)
//   hotfix("ShopPanel", "Add(int, Text)", f)                  -- one of several with that name
//   hotfix("ShopPanel", "ShopPanel", f), hotfix("ShopPanel", "~ShopPanel", f)
//
// What a class of components only inherits is replaced for that class alone.
//
// Methods of records, of the rules of a match and of the engine, and those that a header defines, can be called but not
// replaced. Of the rules, Formula, the terrain, the requests and the pushes can be replaced, too.
//
// Events are heard and raised: shop.OnSold:Add(f), shop.OnSold:Add(f, panel) as long as the panel lives,
// shop.OnSold:Remove(f), shop.OnSold(3). The handler of a push is MsgPlayerPunish.OnMessage.
//
// Panel.Refresh(self, 1) calls the method of that very class, also where another overrides it. A record is
// made by its class: IntBoolRequest{Val = 1}. Numbers, enumerations, texts, vectors and times (in ticks)
// are values; records, scene objects, lists, sets and maps are the client's own: lists count from 1, and a
// plain table may be given in their place. A routine may be replaced by a function that waits:
// coroutine.yield() for the next frame, with seconds, or with a function that tells when to go on. What a
// method changes through a reference to a plain value comes as a further result.
//
// What isn't described is passed on as it is: to one method by value, or by reference as often as wanted. What
// belongs to a call can't be used after it.
//
// A replacement that fails ends the step that called it, as any method that throws. There is no way out to
// files, processes, native libraries or compiled chunks. Main thread only: other threads run the methods
// themselves.

#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "core/ref.h"

class ScriptReference;

struct ScriptError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// A table of the environment, for as long as somebody holds it.
class LuaTable {
 public:
  LuaTable() = default;
  explicit operator bool() const { return bool(myTable); }  // false for one that was never set
  void Set(const char* name, std::string_view text);
  void Set(const char* name, Object* object);  // a node or component; null becomes nil
  void Set(const char* name, const LuaTable& table);
  void SetMetaTable(const LuaTable& table);
  // One of its functions, to be called without arguments. Empty when there is none of this name.
  std::function<void()> GetFunction(const char* name) const;

 private:
  friend class LuaEnv;
  std::shared_ptr<ScriptReference> myTable;
};

// There is one at a time. Everything taken from it is of no use after its end.
class LuaEnv {
 public:
  // Gives the source text of a module, or nothing when it doesn't know it.
  using Loader = std::function<std::optional<std::string>(const std::string& module)>;

  LuaEnv();
  LuaEnv(const LuaEnv&) = delete;
  ~LuaEnv();

  void AddLoader(Loader loader) { myLoaders.push_back(std::move(loader)); }  // `require` asks them in order
  const std::vector<Loader>& Loaders() const { return myLoaders; }

  // Runs a source text; throws a ScriptError.
  void DoString(std::string_view chunk, const std::string& chunkName, const LuaTable& environment = {});
  LuaTable NewTable();
  LuaTable Global();
  void Tick();    // frees some of what scripts no longer use
  void FullGc();  // frees all of it

 private:
  std::vector<Loader> myLoaders;
};
