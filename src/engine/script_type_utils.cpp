// ScriptTypeUtils: makes lists and maps of a type that a script chooses, for methods that change what they are given.
// For all others a plain table does. A type is named as in the sources: "int", "Text", "List<int>", or a class.

#include "engine/script_classes.h"
#include "engine/script_values.h"

namespace {

// The name of the type of members that hold such values: a record is held as a Ref, a component as a Weak.
std::string TypeName(lua_State* L, int index) {
  std::string name = luaL_checkstring(L, index);
  if (name == "string") return "Text";
  auto* info = ScriptClass::InfoOf(name);
  if (info && info->IsKindOf(ClassOf<GSerializable>())) return "Ref<" + name + ">";
  return info || name == "Node" ? "Weak<" + name + ">" : name;
}
std::string ListName(lua_State* L) { return "List<" + TypeName(L, 1) + ">"; }
std::string MapName(lua_State* L) { return "Map<" + TypeName(L, 1) + "," + TypeName(L, 2) + ">"; }

// MakeGenericListType("int") gives "List<int>", which can be the item of a further list.
template <std::string (*Name)(lua_State*)>
int MakeType(lua_State* L) {
  return FromScript(L, [&] {
    lua_pushstring(L, Name(L).c_str());
    return 1;
  });
}
// NewList("int") or NewDic("int", "Text") gives an empty list or map.
template <std::string (*Name)(lua_State*)>
int New(lua_State* L) {
  return FromScript(L, [&] {
    ScriptValues::PushNew(L, Name(L), /*items=*/0);
    return 1;
  });
}
// NewArray("int", 3) gives a list of three items that are 0.
int NewArray(lua_State* L) {
  return FromScript(L, [&] {
    lua_Integer items = luaL_checkinteger(L, 2);
    luaL_argcheck(L, items >= 0, 2, "an array can't have less than no items");
    ScriptValues::PushNew(L, ListName(L), static_cast<size_t>(items));
    return 1;
  });
}

}  // namespace

void ScriptValues::OpenTypes(lua_State* L) {
  const luaL_Reg ScriptTypeUtils[] = {{"NewArray", NewArray},
                                      {"NewList", New<ListName>},
                                      {"NewDic", New<MapName>},
                                      {"MakeGenericListType", MakeType<ListName>},
                                      {"MakeGenericDictionaryType", MakeType<MapName>},
                                      {}};
  luaL_newlib(L, ScriptTypeUtils);
  lua_setglobal(L, "ScriptTypeUtils");
}
