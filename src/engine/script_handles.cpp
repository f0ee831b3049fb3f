// What scripts can do with the records, objects, lists, maps, functions and events of the client. Each function here is
// the operation of a metatable, as __index. It finds its arguments on the stack from 1 on, leaves its results on top,
// and returns how many these are. Its upvalues are values that it got for good when it was made.

#include "engine/script_classes.h"
#include "engine/script_values.h"

namespace {

int Drop(lua_State* L) {
  static_cast<ScriptHandle*>(lua_touserdata(L, 1))->~ScriptHandle();
  return 0;
}

// Reads `object.name`. On the stack are the object and the name.
int ObjectIndex(lua_State* L) {
  return FromScript(L, [&] {
    auto& object = *HandleAt<ObjectHandle>(L, 1);
    auto name = ReadText(L, 2);
    // Of a destroyed object only the methods of Object can be called, which tell that it is destroyed.
    if (object.IsGone()) {
      ScriptClass::PushMember(L, typeid(Object), name);
      if (!lua_isnil(L, -1)) return 1;
    }
    auto described = object.GetMembers();  // throws for a destroyed object
    if (auto* member = FindMember(described.members, name)) {
      // A list, map or struct isn't copied: each use looks it up in its parent, the object at place 1 of the stack. So
      // it is good for as long as the object is, and ThisCall changes nothing.
      PushValue(L, *member->type, member->AddressIn(described.address), ScriptLifetime::ThisCall,
                {.parent = 1, .member = member});
      return 1;
    }
    ScriptClass::PushMember(L, *object.GetWhole().type, name);
    return 1;
  });
}
// Runs `object.name = value`. On the stack are the object, the name and the value.
int ObjectNewIndex(lua_State* L) {
  return FromScript(L, [&] {
    auto& object = *HandleAt<ObjectHandle>(L, 1);
    auto described = object.GetMembers();
    auto* member = FindMember(described.members, ReadText(L, 2));
    if (!member)
      throw ScriptError(
          fmt::format("{} has no member {}", ScriptClass::NameOf(*object.GetWhole().type), ReadText(L, 2)));
    ReadValue(L, 3, *member->type, member->AddressIn(described.address));
    return 0;
  });
}
// The text of an object, as for `print`: the name of its class.
int ObjectToString(lua_State* L) {
  return FromScript(L, [&] {
    auto& object = *HandleAt<ObjectHandle>(L, 1);
    lua_pushstring(L, object.IsGone() ? "a destroyed object" : ScriptClass::NameOf(*object.GetWhole().type).c_str());
    return 1;
  });
}

// Reads `list[index]`, `map[key]`, `set[item]` or `struct.member`. On the stack are the value and the key.
int ValueIndex(lua_State* L) {
  return FromScript(L, [&] {
    auto& type = *HandleAt<ValueHandle>(L, 1)->type;
    void* address = AddressOf(L, 1);
    if (type.kind == ValueKind::Struct) {
      if (auto* member = FindMember(type.members(), ReadText(L, 2))) {
        PushValue(L, *member->type, member->AddressIn(address), ScriptLifetime::ThisCall,
                  {.parent = 1, .member = member});
        return 1;
      }
      ScriptClass::PushMember(L, ScriptClass::Pointee(*type.pointerType), ReadText(L, 2));
      return 1;
    }
    if (type.kind == ValueKind::List && !lua_isinteger(L, 2)) return 0;  // nil, as for an item that isn't there
    void* item = ItemOf(L, 2, type, address);
    if (type.kind == ValueKind::Set) {
      lua_pushboolean(L, item != nullptr);
      return 1;
    }
    if (item) PushValue(L, *type.item, item, ScriptLifetime::ThisCall, {.parent = 1, .key = 2});
    return item ? 1 : 0;
  });
}

// Runs `list[index] = value` and the like. On the stack are the list, map, set or struct, the key and the value.
int ValueNewIndex(lua_State* L) {
  return FromScript(L, [&] {
    auto& type = *HandleAt<ValueHandle>(L, 1)->type;
    void* address = AddressOf(L, 1);
    if (type.kind == ValueKind::Struct) {
      auto* member = FindMember(type.members(), ReadText(L, 2));
      if (!member) throw ScriptError(fmt::format("there is no member {}", ReadText(L, 2)));
      ReadValue(L, 3, *member->type, member->AddressIn(address));
      return 0;
    }
    if (type.kind == ValueKind::Set) {
      if (lua_toboolean(L, 3))
        ItemOf(L, 2, type, address, /*add=*/true);
      else
        EraseItem(L, 2, type, address);
      return 0;
    }
    if (type.kind == ValueKind::List) {
      auto index = static_cast<size_t>(luaL_checkinteger(L, 2) - 1);  // Lua counts from 1.
      size_t count = type.container->count(address);
      // As in Lua's own tables, nil takes the last item away, and a value right behind the end is added.
      if (lua_isnil(L, 3) && index + 1 == count) {
        type.container->erase(address, &index);
        return 0;
      }
      if (index > count) throw ScriptError(fmt::format("item {} of a list with {}", index + 1, count));
    } else if (lua_isnil(L, 3)) {  // A map loses the entry.
      EraseItem(L, 2, type, address);
      return 0;
    }
    // The value is read before there is an item for it, as one that doesn't fit would leave an empty item.
    auto value = MakeValue(*type.item);
    ReadValue(L, 3, *type.item, value.get());
    type.item->copy(value.get(), ItemOf(L, 2, type, address, /*add=*/true));
    return 0;
  });
}

// `#list`: how many items a list, set or map has.
int ValueLength(lua_State* L) {
  return FromScript(L, [&] {
    auto& container = *HandleAt<ValueHandle>(L, 1)->type->container;
    bool isStruct = !container.count;
    if (isStruct) throw ScriptError("this has no length");
    lua_pushinteger(L, static_cast<lua_Integer>(container.count(AddressOf(L, 1))));
    return 1;
  });
}

// A step of `for key, value in pairs(list)`. The first upvalue is the handle, the second one tells how far the loop has
// come, so that the script may change the list meanwhile.
int ValueNext(lua_State* L) {
  return FromScript(L, [&] {
    lua_settop(L, 0);
    lua_pushvalue(L, lua_upvalueindex(1));
    auto& type = *HandleAt<ValueHandle>(L, 1)->type;
    void* address = AddressOf(L, 1);
    // Which one comes next: a member of the struct, an item of the list, or a slot of the set or map (Map::NextKey).
    auto next = static_cast<size_t>(lua_tointeger(L, lua_upvalueindex(2)));
    if (type.kind == ValueKind::Struct) {
      if (next == type.members().size()) return 0;  // Without a result the loop ends.
      auto& member = type.members()[next++];
      lua_pushlstring(L, member.name.data(), member.name.size());
      PushValue(L, *member.type, member.AddressIn(address), ScriptLifetime::ThisCall, {.parent = 1, .member = &member});
    } else if (type.kind == ValueKind::List) {
      void* item = type.container->find(address, &next, /*add=*/false);
      if (!item) return 0;
      lua_pushinteger(L, static_cast<lua_Integer>(++next));
      PushValue(L, *type.item, item, ScriptLifetime::ThisCall, {.parent = 1, .key = 2});
    } else {
      auto* key = const_cast<void*>(type.container->next(address, next));  // moves `next` on
      if (!key) return 0;
      if (type.kind == ValueKind::Set) {  // Its items are the keys, as in {[5] = true}.
        PushValue(L, *type.item, key, ScriptLifetime::Copy);
        lua_pushboolean(L, true);
      } else {
        PushValue(L, *type.key, key, ScriptLifetime::Copy);
        PushValue(L, *type.item, type.container->find(address, key, /*add=*/false), ScriptLifetime::ThisCall,
                  {.parent = 1, .key = 2});
      }
    }
    lua_pushinteger(L, static_cast<lua_Integer>(next));
    lua_replace(L, lua_upvalueindex(2));
    return 2;
  });
}
// `pairs(list)`: returns the function ValueNext, with the list and how far the loop has come as its upvalues.
int ValuePairs(lua_State* L) {
  lua_settop(L, 1);
  lua_pushinteger(L, 0);
  lua_pushcclosure(L, ValueNext, 2);
  return 1;
}

// A script calls a function that it has from the client.
int FunctionCall(lua_State* L) {
  return FromScript(L, [&] {
    auto& handle = *HandleAt<FunctionHandle>(L, 1);
    return ScriptClass::CallFunction(L, *handle.type, handle.function);
  });
}

// The address of the event whose handle is at index 1.
void* EventAt(lua_State* L) {
  auto* handle = HandleAt<EventHandle>(L, 1);
  if (!handle) throw ScriptError("an event needs a colon before Add and Remove");
  if (handle->event->address) return handle->event->address;  // a static one
  lua_getiuservalue(L, 1, 1);                                 // the object to which the event belongs
  auto* object = static_cast<std::byte*>(ScriptValues::ObjectAs(L, -1, *handle->event->owner));
  lua_pop(L, 1);
  return object + handle->event->offset;
}
// `event:Add(f, owner)` or `event:Remove(f)`. The owner, with whom the listener ends, may be left out.
template <bool Add>
int EventChange(lua_State* L) {
  return FromScript(L, [&] {
    void* event = EventAt(L);
    auto& type = *HandleAt<EventHandle>(L, 1)->event->type;
    luaL_checktype(L, 2, LUA_TFUNCTION);
    const void* function = lua_topointer(L, 2);
    type.remove(event, function);  // A listener that is added again replaces itself.
    if (Add) {
      auto* owner = static_cast<Object*>(ScriptValues::ObjectAs(L, 3, typeid(Object)));
      type.add(event, function, owner, ScriptClass::Callback(L, 2));
    }
    return 0;
  });
}
// `event(…)`: calls all who listen to it.
int EventRaise(lua_State* L) {
  return FromScript(L, [&] {
    void* event = EventAt(L);
    return ScriptClass::Raise(L, *HandleAt<EventHandle>(L, 1)->event->type, event);
  });
}

// Defines the metatable of a kind of handle.
void DefineKind(lua_State* L, const char* name, std::initializer_list<luaL_Reg> operations) {
  luaL_newmetatable(L, name);
  for (auto& operation : operations) {
    lua_pushcfunction(L, operation.func);
    lua_setfield(L, -2, operation.name);
  }
  lua_pushcfunction(L, Drop);
  lua_setfield(L, -2, "__gc");  // Lua calls it when no script has the handle any more.
  lua_pushboolean(L, false);
  lua_setfield(L, -2, "__metatable");  // Scripts can neither see nor change it.
  lua_pop(L, 1);
}

// Vectors are plain tables with the usual operators. This script gets their metatables.
constexpr const char* kVectors = R"(
local metas = ...
for kind, names in pairs {Vector2 = {"x", "y"}, Vector3 = {"x", "y", "z"}, Quaternion = {"x", "y", "z", "w"},
                          Color = {"r", "g", "b", "a"}} do
  local meta = metas[kind]
  local function each(operation)
    return function(a, b)
      local made = {}
      for _, name in ipairs(names) do
        made[name] = operation(type(a) == "number" and a or a[name], type(b) == "number" and b or b[name])
      end
      return setmetatable(made, meta)
    end
  end
  meta.__add = each(function(a, b) return a + b end)
  meta.__sub = each(function(a, b) return a - b end)
  meta.__mul = each(function(a, b) return a * b end)
  meta.__div = each(function(a, b) return a / b end)
  meta.__unm = each(function(a) return -a end)
  function meta.__eq(a, b)
    for _, name in ipairs(names) do if a[name] ~= b[name] then return false end end
    return true
  end
  _G[kind] = function(...)
    local made = {}
    for i, name in ipairs(names) do made[name] = select(i, ...) or 0 end
    return setmetatable(made, meta)
  end
end
)";

}  // namespace

void ScriptValues::Open(lua_State* L) {
  DefineKind(L, "object", {{"__index", ObjectIndex}, {"__newindex", ObjectNewIndex}, {"__tostring", ObjectToString}});
  DefineKind(L, "value",
             {{"__index", ValueIndex}, {"__newindex", ValueNewIndex}, {"__len", ValueLength}, {"__pairs", ValuePairs}});
  DefineKind(L, "function", {{"__call", FunctionCall}});
  DefineKind(L, "event", {{"__call", EventRaise}});
  luaL_getmetatable(L, "event");  // gets the methods event:Add and event:Remove
  lua_newtable(L);
  lua_pushcfunction(L, EventChange<true>);
  lua_setfield(L, -2, "Add");
  lua_pushcfunction(L, EventChange<false>);
  lua_setfield(L, -2, "Remove");
  lua_setfield(L, -2, "__index");
  lua_pop(L, 1);

  // The handles of objects by their addresses, for as long as a script holds them (see PushHandle).
  luaL_getsubtable(L, LUA_REGISTRYINDEX, "objects");
  lua_newtable(L);
  lua_pushstring(L, "v");  // The table doesn't keep its values alive.
  lua_setfield(L, -2, "__mode");
  lua_setmetatable(L, -2);
  lua_pop(L, 1);

  OpenTypes(L);
  luaL_loadstring(L, kVectors);  // gives these metatables their operators
  lua_newtable(L);
  for (auto* kind : {"Vector2", "Vector3", "Quaternion", "Color"}) {
    luaL_newmetatable(L, kind);
    lua_setfield(L, -2, kind);
  }
  lua_call(L, 1, 0);
}
