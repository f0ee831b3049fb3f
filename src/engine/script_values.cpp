#include "engine/script_values.h"

#include <unordered_map>

#include "engine/node.h"
#include "engine/script_classes.h"

namespace {

[[noreturn]] void Fail(lua_State* L, int index, std::string_view expected) {
  throw ScriptError(fmt::format("{} expected, got {}", expected, luaL_typename(L, index)));
}

// ---- the types of values, by their identity

using Types = std::unordered_map<std::string_view, const ValueType*>;

// Adds a type with those of its items, keys and members.
void Collect(Types& types, const ValueType* type) {
  if (!type) return;
  bool isNew = types.emplace(type->pointerType->name(), type).second;
  if (!isNew) return;  // A type may lead back to itself.
  Collect(types, type->item);
  Collect(types, type->key);
  if (type->members)
    for (auto& member : type->members()) Collect(types, member.type);
}
template <class... T>
void CollectAll(Types& types) {
  (Collect(types, TypeOf<T>), ...);
}

// All types of values that the client knows. They are collected anew when more classes have been registered.
const Types& AllTypes() {
  static Types types;
  static size_t countAtLastTime = 0;
  auto remembered = RememberedTypes();
  if (size_t count = ClassInfo::All().size() + remembered.size(); count != countAtLastTime) {
    countAtLastTime = count;
    // Scripts can also make values of these types where no class has such a member.
    CollectAll<bool, int8_t, uint8_t, int16_t, uint16_t, int32_t, uint32_t, int64_t, uint64_t, long long, float, double,
               Text, Decimal, DateTime, Vector2, Vector3, Quaternion, Color, Json, List<uint8_t>, List<bool>,
               List<int32_t>, List<int64_t>, List<float>, List<Text>, List<Vector3>, List<Weak<Node>>, Set<int32_t>,
               Map<int32_t, int32_t>, Map<int32_t, Text>, Map<Text, Text>, Map<Text, int32_t>>(types);
    for (auto* info : ClassInfo::All())
      for (auto& member : info->Members()) Collect(types, member.type);
    for (auto* type : remembered) Collect(types, type);
    for (auto& method : HookMethod::All())
      for (auto* type = method.types; *type; ++type) Collect(types, (*type)->value);
  }
  return types;
}
const ValueType* FindType(const std::type_info& pointer) {
  auto found = AllTypes().find(pointer.name());
  return found == AllTypes().end() ? nullptr : found->second;
}

// ---- plain values

void PushText(lua_State* L, std::string_view text) { lua_pushlstring(L, text.data(), text.size()); }

// Puts a plain value on the stack. Arrays and objects become tables.
void PushJson(lua_State* L, const Json& json) {
  luaL_checkstack(L, 4, "a value is nested too deeply");
  if (json.IsBool()) return lua_pushboolean(L, json.AsBool());
  if (json.IsInteger()) return lua_pushinteger(L, json.AsInteger());
  if (json.IsNumber()) return lua_pushnumber(L, json.AsNumber());
  if (json.IsString()) return PushText(L, json.AsString());
  if (json.IsNull()) return lua_pushnil(L);
  lua_newtable(L);
  if (json.IsArray()) {
    lua_Integer index = 0;  // Lua counts from 1.
    for (auto& item : json.AsArray()) {
      PushJson(L, item);
      lua_rawseti(L, -2, ++index);
    }
  } else {
    for (auto& [name, item] : json.AsObject()) {
      PushText(L, name);
      PushJson(L, item);
      lua_rawset(L, -3);
    }
  }
}

// A plain value of a script. A table that has items counts as an array, any other one as an object. `level` tells how
// many tables hold the value.
Json ReadJson(lua_State* L, int index, int level = 0) {
  constexpr int kDeepest = 200;  // A table may hold itself, as the classes of many scripts do.
  if (level > kDeepest) throw ScriptError("a value is nested too deeply");
  luaL_checkstack(L, 4, "a value is nested too deeply");
  index = lua_absindex(L, index);
  switch (lua_type(L, index)) {
    case LUA_TNONE:
    case LUA_TNIL:
      return {};
    case LUA_TBOOLEAN:
      return lua_toboolean(L, index) != 0;
    case LUA_TNUMBER:
      return lua_isinteger(L, index) ? Json(lua_tointeger(L, index)) : Json(lua_tonumber(L, index));
    case LUA_TSTRING:
      return ReadText(L, index);
    case LUA_TTABLE:
      break;
    default:
      Fail(L, index, "a plain value");
  }
  if (lua_Integer count = luaL_len(L, index); count > 0) {
    Json::Array items;
    for (lua_Integer i = 1; i <= count; ++i) {
      lua_geti(L, index, i);
      items.push_back(ReadJson(L, -1, level + 1));
      lua_pop(L, 1);
    }
    return items;
  }
  Json::Object members;
  for (lua_pushnil(L); lua_next(L, index); lua_pop(L, 1)) {  // puts each name on the stack, and its value above it
    if (lua_type(L, -2) != LUA_TSTRING) Fail(L, -2, "a name");
    members.emplace_back(ReadText(L, -2), ReadJson(L, -1, level + 1));
  }
  return members;
}

// ---- containers

// An item of a set is its own key.
const ValueType& KeyTypeOf(const ValueType& setOrMap) { return setOrMap.key ? *setOrMap.key : *setOrMap.item; }

// Reads a table into a new container, so that one that doesn't fit leaves nothing half filled.
ScriptValues::OwnedValue ReadItems(lua_State* L, int index, const ValueType& type) {
  auto made = MakeValue(type);
  if (type.kind == ValueKind::List) {
    for (lua_Integer i = 1, count = luaL_len(L, index); i <= count; ++i) {
      auto itemIndex = static_cast<size_t>(i - 1);
      lua_geti(L, index, i);
      ReadValue(L, -1, *type.item, type.container->find(made.get(), &itemIndex, /*add=*/true));
      lua_pop(L, 1);
    }
    return made;
  }
  auto& keyType = KeyTypeOf(type);
  auto key = MakeValue(keyType);
  lua_getglobal(L, "pairs");
  lua_pushvalue(L, index);
  lua_call(L, 1, 3);
  // As `for key, value in pairs(table)`. On the stack are what `pairs` gave: a function, the table and the last key.
  for (;;) {
    for (int i = 0; i < 3; ++i) lua_pushvalue(L, -3);
    lua_call(L, 2, 2);  // takes the copies of all three, and gives the next key and its value
    if (lua_isnil(L, -2)) break;
    if (type.kind == ValueKind::Map) {
      ReadValue(L, -2, keyType, key.get());
      ReadValue(L, -1, *type.item, type.container->find(made.get(), key.get(), /*add=*/true));
    } else {
      // A set may be written {1, 2} or {[1] = true, [2] = true}. With false an item isn't in it.
      bool isListed = !lua_isboolean(L, -1);
      ReadValue(L, isListed ? -1 : -2, keyType, key.get());
      if (isListed || lua_toboolean(L, -1)) type.container->find(made.get(), key.get(), /*add=*/true);
    }
    lua_pop(L, 1);
    lua_replace(L, -2);  // This key is now the last one.
  }
  lua_pop(L, 5);  // these three, and the two results of the last call
  return made;
}

// What a script was lent for one call can't be used after it: throws when that call is over. 0 stands for always.
void CheckCallRuns(uint64_t callId) {
  if (callId == 0) return;
  for (auto* running = ScriptCall::sCurrent; running; running = running->outer)
    if (running->id == callId) return;
  throw ScriptError("this belonged to a call that is over");
}
// The call until whose end a value may be used, for CheckCallRuns.
uint64_t CallIdFor(ScriptLifetime life) {
  return life == ScriptLifetime::Lasting || !ScriptCall::sCurrent ? 0 : ScriptCall::sCurrent->id;
}

// Puts the handle of a record or of a scene object on the stack; the other one of them is null. Scripts compare objects
// and use them as keys, so that each has only one handle for as long as a script holds it.
void PushHandle(lua_State* L, Ref<RefCounted> record, Object* scene) {
  const void* address = record ? static_cast<const void*>(record.get()) : scene;
  if (!address) return lua_pushnil(L);
  luaL_getsubtable(L, LUA_REGISTRYINDEX, "objects");  // the handles by the addresses of their objects
  if (lua_rawgetp(L, -1, address) == LUA_TUSERDATA) {
    auto* known = HandleAt<ObjectHandle>(L, -1);
    // Another object may have lain there before.
    if (record ? known->record == record : known->scene == scene) return lua_remove(L, -2);  // leaves the handle
  }
  lua_pop(L, 1);
  auto& handle = NewHandle<ObjectHandle>(L, "object");
  handle.record = std::move(record);
  handle.scene = scene;
  lua_pushvalue(L, -1);
  lua_rawsetp(L, -3, address);
  lua_remove(L, -2);
}

// An empty value that is freed with its owner.
template <class T>
ScriptValues::OwnedValue Make() {
  return {new T(), [](void* value) { delete static_cast<T*>(value); }};
}
// An empty value of this type, into which ScriptValues::Read can copy what a script gives.
ScriptValues::OwnedValue MakeEmpty(const HookType& type) {
  switch (type.kind) {
    case HookType::Value:
      return MakeValue(*type.value);
    case HookType::String:
      return Make<std::string>();
    case HookType::Record:
      return Make<Ref<RefCounted>>();
    case HookType::Scene:
      return Make<Weak<Object>>();
    case HookType::Function:
      return {type.function->copy(/*function=*/nullptr), type.function->drop};
    case HookType::Optional:
    case HookType::Items:
      return {type.items->make(), type.items->drop};
    default:
      return Make<std::string_view>();  // also large enough for a number or a pointer
  }
}

}  // namespace

// ---- described values

std::string_view ReadText(lua_State* L, int index) {
  if (lua_type(L, index) != LUA_TSTRING) Fail(L, index, "a text");
  size_t size;
  const char* text = lua_tolstring(L, index, &size);
  return {text, size};
}

const Member* FindMember(std::span<const Member> members, std::string_view name) {
  auto found = std::find_if(members.begin(), members.end(), [&](auto& member) { return member.name == name; });
  return found == members.end() ? nullptr : &*found;
}

ScriptValues::OwnedValue MakeValue(const ValueType& type) {
  if (type.container) return {type.container->copy(/*value=*/nullptr), type.container->drop};
  switch (type.kind) {
    case ValueKind::Text:
      return Make<Text>();
    case ValueKind::Binary:
      return Make<List<uint8_t>>();
    case ValueKind::Decimal:
      return Make<Decimal>();
    case ValueKind::Any:
      return Make<Json>();
    case ValueKind::Record:
    case ValueKind::Asset:
      return Make<Ref<RefCounted>>();
    case ValueKind::Scene:
      return Make<Weak<Object>>();
    default:
      // Numbers, dates, vectors and colours. The largest have four floats, which take 16 bytes.
      return Make<std::array<double, 2>>();
  }
}

void PushValue(lua_State* L, const ValueType& type, void* address, ScriptLifetime life, ValueOrigin origin) {
  if (type.container) {  // A list, set, map or struct isn't copied into a table: the script gets a handle.
    auto& handle = NewHandle<ValueHandle>(L, "value", /*userValues=*/2);
    handle.type = &type;
    if (origin.parent != 0) {  // AddressOf looks the value up in the handle of which it is a part.
      handle.member = origin.member;
      lua_pushvalue(L, origin.parent);
      lua_setiuservalue(L, -2, 1);
      if (origin.key != 0) {
        lua_pushvalue(L, origin.key);
        lua_setiuservalue(L, -2, 2);
      }
    } else if (life == ScriptLifetime::Copy) {
      handle.address = type.container->copy(address);
      handle.owned = true;
    } else {
      handle.address = address;
      handle.callId = CallIdFor(life);
    }
    return;
  }
  switch (type.kind) {
    case ValueKind::Record:
    case ValueKind::Asset:
      return PushHandle(L, *static_cast<Ref<RefCounted>*>(address), /*scene=*/nullptr);
    case ValueKind::Scene:
      return PushHandle(L, /*record=*/nullptr, static_cast<Weak<Object>*>(address)->get());
    case ValueKind::DateTime:
      return lua_pushinteger(L, static_cast<DateTime*>(address)->ticks);
    case ValueKind::Binary: {
      auto& bytes = *static_cast<List<uint8_t>*>(address);
      return bytes.IsAbsent() ? lua_pushnil(L) : PushText(L, {reinterpret_cast<char*>(bytes.data()), bytes.size()});
    }
    default:
      break;
  }
  // What is left becomes a number, a text or a table, as it would in JSON.
  PushJson(L, type.toJson(address));
  // The tables of vectors and colours have the usual operators.
  if (lua_istable(L, -1) && type.kind != ValueKind::Any)
    luaL_setmetatable(L, ScriptClass::NameOf(ScriptClass::Pointee(*type.pointerType)).c_str());
}

// Reads a list, set, map or struct. `index` counts from the lowest value of the stack.
static void ReadContainer(lua_State* L, int index, const ValueType& type, void* address) {
  if (lua_isnoneornil(L, index)) return type.reset(address);
  auto* handle = HandleAt<ValueHandle>(L, index);
  if (handle && handle->type == &type) {
    void* from = AddressOf(L, index);
    if (from != address) type.copy(from, address);
    return;
  }

  // A table may hold itself, as in ReadJson. Each level leaves at least one value on the stack, so its height tells how
  // deep this one lies. ReadItems needs room for eight more.
  constexpr int kMostOnStack = 500;
  if (lua_gettop(L) > kMostOnStack) throw ScriptError("a value is nested too deeply");
  luaL_checkstack(L, 8, "a value is nested too deeply");

  // A container of another type is read as a table is, item by item.
  if (!handle && !lua_istable(L, index)) Fail(L, index, "a table");
  if (type.kind != ValueKind::Struct) return type.copy(ReadItems(L, index, type).get(), address);
  // Members that the table leaves out stay as they are.
  for (auto& member : type.members()) {
    if (lua_getfield(L, index, std::string(member.name).c_str()) != LUA_TNIL)
      ReadValue(L, -1, *member.type, member.AddressIn(address));
    lua_pop(L, 1);
  }
}

void ReadValue(lua_State* L, int index, const ValueType& type, void* address) {
  index = lua_absindex(L, index);
  if (type.container) return ReadContainer(L, index, type, address);
  bool none = lua_isnoneornil(L, index);
  auto* object = HandleAt<ObjectHandle>(L, index);
  auto isA = [&](auto* found) {
    return found && (!type.declaredClass || found->GetClass().IsKindOf(*type.declaredClass));
  };
  switch (type.kind) {
    case ValueKind::Record:
      if (!none && !(object && isA(dynamic_cast<GSerializable*>(object->record.get()))))
        Fail(L, index, type.declaredClass->name);
      *static_cast<Ref<RefCounted>*>(address) = none ? nullptr : object->record;
      return;
    case ValueKind::Asset:
      if (!none && !(object && object->record && ScriptValues::ObjectAs(L, index, *type.assetClass)))
        Fail(L, index, ScriptClass::NameOf(*type.assetClass));
      *static_cast<Ref<RefCounted>*>(address) = none ? nullptr : object->record;
      return;
    case ValueKind::Scene: {
      auto* target = object ? object->scene.get() : nullptr;
      bool wantsNode = !type.declaredClass;
      bool fits = wantsNode ? dynamic_cast<Node*>(target) != nullptr : isA(dynamic_cast<Component*>(target));
      if (!none && !fits) Fail(L, index, wantsNode ? "Node" : type.declaredClass->name);
      *static_cast<Weak<Object>*>(address) = target;
      return;
    }
    case ValueKind::DateTime:
      return void(static_cast<DateTime*>(address)->ticks = ReadJson(L, index).AsInteger());
    case ValueKind::Binary: {
      auto bytes = none ? std::string_view() : ReadText(L, index);
      *static_cast<List<uint8_t>*>(address) = none ? List<uint8_t>() : List<uint8_t>(bytes.begin(), bytes.end());
      return;
    }
    default:
      return type.fromJson(ReadJson(L, index), address);
  }
}

void* ItemOf(lua_State* L, int index, const ValueType& type, void* address, bool add) {
  if (type.kind == ValueKind::List) {
    auto itemIndex = static_cast<size_t>(lua_tointeger(L, index) - 1);  // Lua counts from 1.
    return type.container->find(address, &itemIndex, add);
  }
  auto& keyType = KeyTypeOf(type);
  auto key = MakeValue(keyType);
  ReadValue(L, index, keyType, key.get());
  void* item = type.container->find(address, key.get(), add);
  // What a set finds is `key`, which ends here. Any address but null tells that the item is there.
  return type.kind == ValueKind::Set && item ? address : item;
}

// Takes an item out of the set or map at `address`. Its key is at `index` of the stack.
void EraseItem(lua_State* L, int index, const ValueType& type, void* address) {
  auto& keyType = KeyTypeOf(type);
  auto key = MakeValue(keyType);
  ReadValue(L, index, keyType, key.get());
  type.container->erase(address, key.get());
}

void* AddressOf(lua_State* L, int index) {
  auto& handle = *HandleAt<ValueHandle>(L, index);
  if (handle.address) {
    CheckCallRuns(handle.callId);
    return handle.address;
  }

  // The value is a part of what another handle holds, and may have moved since the last time.
  lua_getiuservalue(L, index, 1);  // the other handle
  int parent = lua_gettop(L);
  void* address;
  if (auto* object = HandleAt<ObjectHandle>(L, parent)) {  // a member of a record or component
    address = handle.member->AddressIn(object->GetMembers().address);
  } else if (handle.member) {  // a member of a struct
    address = handle.member->AddressIn(AddressOf(L, parent));
  } else {  // an item of a list or map
    void* container = AddressOf(L, parent);
    lua_getiuservalue(L, index, 2);  // the key
    address = ItemOf(L, -1, *HandleAt<ValueHandle>(L, parent)->type, container);
  }
  lua_settop(L, parent - 1);
  if (!address) throw ScriptError("this item is gone");
  return address;
}

// ---- objects

// A base class may lie elsewhere in an object than the object itself. So this gives the address of the whole object,
// with its actual class.
ObjectHandle::Whole ObjectHandle::GetWhole() const {
  if (record) return {dynamic_cast<void*>(record.get()), &typeid(*record)};
  if (plain) {
    CheckCallRuns(callId);
    return Whole{plain, &ScriptClass::FullType(*type)};
  }
  auto& target = *scene;  // throws when it is destroyed
  return {dynamic_cast<void*>(&target), &typeid(target)};
}

// Only records and components have described members; for other objects there are none.
ObjectHandle::Described ObjectHandle::GetMembers() const {
  if (plain) CheckCallRuns(callId);
  auto* counted = plain ? ScriptClass::CountedAt(plain, *type) : record.get();
  if (auto* known = dynamic_cast<GSerializable*>(counted)) return {known, known->GetClass().Members()};
  if (counted) return {};
  auto* object = plain ? ScriptClass::SceneObjectAt(plain, *type) : &*scene;  // throws when it is destroyed
  if (auto* component = dynamic_cast<Component*>(object)) return {component, component->GetClass().Members()};
  return {};
}

void* ScriptValues::ObjectAs(lua_State* L, int index, const std::type_info& type) {
  if (auto* object = HandleAt<ObjectHandle>(L, index)) {
    auto whole = object->GetWhole();
    return ScriptClass::FindBase(whole.address, *whole.type, type);
  }
  auto* value = HandleAt<ValueHandle>(L, index);
  bool isSameStruct = value && ScriptClass::Same(ScriptClass::Pointee(*value->type->pointerType), type);
  return isSameStruct ? AddressOf(L, index) : nullptr;
}

void ScriptValues::PushObject(lua_State* L, Object* object) { PushHandle(L, /*record=*/nullptr, object); }

void ScriptValues::PushObjectAt(lua_State* L, void* address, const std::type_info& type, ScriptLifetime life) {
  if (!address) return lua_pushnil(L);
  // A script can't keep a record that is still being made, which nobody holds yet, nor anything that is being
  // destroyed, to which no Weak leads any more. Those are only lent.
  if (auto* scene = ScriptClass::SceneObjectAt(address, type); Weak<Object>(scene))
    return PushHandle(L, /*record=*/nullptr, scene);
  if (auto* record = ScriptClass::CountedAt(address, type); record && record->IsHeld())
    return PushHandle(L, Ref<RefCounted>(record), /*scene=*/nullptr);
  auto& handle = NewHandle<ObjectHandle>(L, "object");
  handle.plain = address;
  handle.type = &type;
  handle.callId = CallIdFor(life);
}

void ScriptValues::PushNew(lua_State* L, const std::string& typeName, size_t items) {
  auto withoutBlanks = [](std::string name) {
    std::erase(name, ' ');
    return name;
  };
  std::string wanted = withoutBlanks(typeName) + "*";  // Types are known by the names of their pointers: "List<int>*".
  for (auto& [id, type] : AllTypes()) {
    if (!type->container || withoutBlanks(ScriptClass::NameOf(*type->pointerType)) != wanted) continue;
    PushValue(L, *type, /*address=*/nullptr, ScriptLifetime::Copy);  // A copy of nothing is an empty container.
    for (size_t i = 0; i < items; ++i) type->container->find(HandleAt<ValueHandle>(L, -1)->address, &i, /*add=*/true);
    return;
  }
  throw ScriptError("the client knows no " + typeName);
}

// ---- arguments and results. The `id` of a type is that of a pointer to it, and Pointee gives its own.

void ScriptValues::Push(lua_State* L, const HookType& type, void* address, ScriptLifetime life) {
  luaL_checkstack(L, 4, "too many values");
  switch (type.kind) {
    case HookType::Value:
      if (type.value) return PushValue(L, *type.value, address, life);
      // What isn't described stays the client's own. Only a result by value is moved into the script's hands.
      if (life != ScriptLifetime::Copy || type.pass != HookType::ByValue)
        return PushObjectAt(L, address, ScriptClass::Pointee(*type.id), life);
      if (type.moves) {
        auto& handle = NewHandle<ObjectHandle>(L, "object");
        handle.plain = type.moves->take(address);
        handle.type = &ScriptClass::Pointee(*type.id);
        handle.moves = type.moves;
        return;
      }
      return lua_pushnil(L);  // It can be neither copied nor moved.
    case HookType::Enum:
      if (type.size == 1) return lua_pushinteger(L, *static_cast<int8_t*>(address));
      if (type.size == 2) return lua_pushinteger(L, *static_cast<int16_t*>(address));
      return lua_pushinteger(L, *static_cast<int32_t*>(address));
    case HookType::String:
      return PushText(L, *static_cast<std::string*>(address));
    case HookType::View:
      return PushText(L, *static_cast<std::string_view*>(address));
    case HookType::CString:
      return void(lua_pushstring(L, *static_cast<const char**>(address)));
    case HookType::Record:
      return PushHandle(L, *static_cast<Ref<RefCounted>*>(address), /*scene=*/nullptr);
    case HookType::Scene:
      return PushHandle(L, /*record=*/nullptr, static_cast<Weak<Object>*>(address)->get());
    case HookType::Pointer:
    case HookType::Lasting: {
      void* target = *static_cast<void**>(address);
      if (type.kind == HookType::Lasting)
        life = ScriptLifetime::Lasting;
      else if (life == ScriptLifetime::Copy)  // What a pointer leads to isn't copied.
        life = ScriptLifetime::ThisCall;
      auto* value = target ? FindType(*type.id) : nullptr;  // known for rows of tables
      return value ? PushValue(L, *value, target, life) : PushObjectAt(L, target, ScriptClass::Pointee(*type.id), life);
    }
    case HookType::Function: {
      if (!type.function->isSet(address)) return lua_pushnil(L);
      auto& handle = NewHandle<FunctionHandle>(L, "function");
      handle.type = type.function;
      handle.function = type.function->copy(address);
      return;
    }
    case HookType::Optional:
    case HookType::Items: {
      auto& items = *type.items;
      size_t count = items.count(address);
      // Of a list that goes on without the script, nothing may be taken out.
      if (type.pass != HookType::ByValue && items.item->moves) life = ScriptLifetime::ThisCall;
      if (type.kind == HookType::Optional)
        return count > 0 ? Push(L, *items.item, items.at(address, 0), life) : lua_pushnil(L);
      lua_createtable(L, static_cast<int>(count), 0);
      for (size_t i = 0; i < count; ++i) {
        Push(L, *items.item, items.at(address, i), life);
        lua_rawseti(L, -2, static_cast<lua_Integer>(i + 1));
      }
      return;
    }
    case HookType::Void:
    case HookType::Routine:
      return lua_pushnil(L);
  }
}

void ScriptValues::Read(lua_State* L, int index, const HookType& type, void* address) {
  index = lua_absindex(L, index);
  auto* given = HandleAt<ObjectHandle>(L, index);
  bool none = lua_isnoneornil(L, index) || (given && given->IsGone());
  // The object that the script gives, as the wanted class. Null for nil, and for an object that is gone. Throws when it
  // is anything else.
  auto object = [&]() -> void* {
    void* found = none ? nullptr : ObjectAs(L, index, ScriptClass::Pointee(*type.id));
    if (!found && !none) Fail(L, index, ScriptClass::NameOf(ScriptClass::Pointee(*type.id)));
    return found;
  };
  switch (type.kind) {
    case HookType::Value:
      if (type.value) return ReadValue(L, index, *type.value, address);
      if (void* found = object(); found && type.moves) return type.moves->give(found, address);
      throw ScriptError(ScriptClass::NameOf(ScriptClass::Pointee(*type.id)) + " can't be made by a script");
    case HookType::Enum: {
      int64_t number = ReadJson(L, index).AsInteger();
      std::memcpy(address, &number, type.size);
      return;
    }
    case HookType::String:
      return void(*static_cast<std::string*>(address) = ReadText(L, index));
    case HookType::View:
      return void(*static_cast<std::string_view*>(address) = ReadText(L, index));
    case HookType::CString:
      return void(*static_cast<const char**>(address) = none ? nullptr : ReadText(L, index).data());
    case HookType::Record:
      object();  // throws when it doesn't fit
      return void(*static_cast<Ref<RefCounted>*>(address) = none ? nullptr : given->record);
    case HookType::Scene:
      object();  // throws when it doesn't fit
      return void(*static_cast<Weak<Object>*>(address) = none ? nullptr : given->scene.get());
    case HookType::Pointer:
    case HookType::Lasting:
      return void(*static_cast<void**>(address) = object());
    case HookType::Function:
      if (auto* handle = HandleAt<FunctionHandle>(L, index); handle && handle->type == type.function)
        return type.function->assign(handle->function, address);
      if (!none && !lua_isfunction(L, index)) Fail(L, index, "a function");
      return type.function->set(address, none ? nullptr : ScriptClass::Callback(L, index));
    case HookType::Optional:
    case HookType::Items: {
      auto add = [&](int itemIndex) {  // Adds the value that is there on the stack.
        void* item = type.items->add(address);
        if (!item) throw ScriptError("a script can't make the items of this list");
        Read(L, itemIndex, *type.items->item, item);
      };
      type.items->clear(address);
      if (none) return;
      if (type.kind == HookType::Optional) return add(index);
      for (lua_Integer i = 1, count = luaL_len(L, index); i <= count; ++i) {
        lua_geti(L, index, i);
        add(/*itemIndex=*/-1);
        lua_pop(L, 1);
      }
      return;
    }
    case HookType::Void:
      return;
    case HookType::Routine:
      throw ScriptError("a script can't make a routine");
  }
}

void* ScriptValues::MakeArgument(lua_State* L, int index, const HookType& type, std::vector<OwnedValue>& madeValues) {
  if (type.kind == HookType::Value) {
    bool hasCodec = type.value != nullptr;
    if (!hasCodec) {  // Scripts have such values only as objects of the client.
      void* found = ObjectAs(L, index, ScriptClass::Pointee(*type.id));
      if (!found) Fail(L, index, ScriptClass::NameOf(ScriptClass::Pointee(*type.id)));
      return found;
    }
    // A reference to a list or struct of the client leads to that itself, so that the method can change it.
    auto* handle = HandleAt<ValueHandle>(L, index);
    if (handle && handle->type == type.value && type.pass != HookType::ByValue) return AddressOf(L, index);
  }
  madeValues.push_back(MakeEmpty(type));
  // What the method only fills in may be nil.
  if (!IsReturned(type) || !lua_isnil(L, index)) Read(L, index, type, madeValues.back().get());
  return madeValues.back().get();
}

// Whether a parameter of this type takes the value at `index`. Of several methods with one name, this finds the right
// one.
bool ScriptValues::Fits(lua_State* L, int index, const HookType& type) {
  int given = lua_type(L, index);
  auto* value = type.value;
  switch (type.kind) {
    case HookType::Enum:
      return given == LUA_TNUMBER;
    case HookType::String:
    case HookType::View:
    case HookType::CString:
      return given == LUA_TSTRING;
    case HookType::Optional:
      return given == LUA_TNIL || Fits(L, index, *type.items->item);
    case HookType::Items:
      return given == LUA_TTABLE;
    case HookType::Function:
      return given == LUA_TFUNCTION || given == LUA_TNIL || HandleAt<FunctionHandle>(L, index);
    case HookType::Value:
      break;
    default:  // a reference or pointer to an object
      return given == LUA_TNIL || ObjectAs(L, index, ScriptClass::Pointee(*type.id));
  }
  // A type without a codec: scripts have its values only as objects of the client.
  if (!value) return ObjectAs(L, index, ScriptClass::Pointee(*type.id));
  switch (value->kind) {
    case ValueKind::Bool:
      return given == LUA_TBOOLEAN;
    case ValueKind::Integer:
    case ValueKind::DateTime:
      return lua_isinteger(L, index);
    case ValueKind::Float:
    case ValueKind::Double:
      return given == LUA_TNUMBER;
    case ValueKind::Text:
    case ValueKind::Binary:
      return given == LUA_TSTRING || given == LUA_TNIL;
    case ValueKind::Decimal:
      return given == LUA_TSTRING;
    case ValueKind::Any:
      return true;
    default:  // a list, map, struct or vector
      break;
  }
  auto* handle = HandleAt<ValueHandle>(L, index);
  return given == LUA_TTABLE || (handle && handle->type == value);
}

bool ScriptValues::IsReturned(const HookType& type) {
  if (type.pass != HookType::ByReference) return false;
  // Texts, enumerations, references to objects and the like are copied for the script. Void and Routine have no value
  // that could be given back.
  if (type.kind != HookType::Value) return type.kind != HookType::Void && type.kind != HookType::Routine;
  bool hasCodec = type.value != nullptr;
  // A script gets lists, maps and structs, which have a `container`, as the client's own, and needn't give them back.
  // What has no codec is always an object of the client.
  return hasCodec && !type.value->container;
}
