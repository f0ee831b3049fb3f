#include "engine/script_values.h"

#include <cxxabi.h>
#include <fmt/format.h>

#include <unordered_map>
#include <unordered_set>

#include "core/numbers.h"
#include "engine/node.h"
#include "engine/register.h"
#include "engine/script_classes.h"

namespace {

[[noreturn]] void Fail(lua_State* L, int index, std::string_view expected) {
  throw ScriptError(fmt::format("{} expected, got {}", expected, luaL_typename(L, index)));
}

// ---- the types of values, by their identity

using Types = std::unordered_map<std::string_view, const ValueType*>;

void Collect(Types& types, const ValueType* type) {
  if (!type || !types.emplace(type->id->name(), type).second) return;
  Collect(types, type->item);
  Collect(types, type->key);
  if (type->members)
    for (auto& member : type->members()) Collect(types, member.type);
}

const Types& AllTypes() {
  static Types types;
  static size_t classes = 0;
  if (classes != ClassInfo::All().size()) {
    classes = ClassInfo::All().size();
    for (auto* type : {TypeOf<bool>, TypeOf<int8_t>, TypeOf<uint8_t>, TypeOf<int16_t>, TypeOf<uint16_t>, TypeOf<int32_t>,
                       TypeOf<uint32_t>, TypeOf<int64_t>, TypeOf<uint64_t>, TypeOf<long long>, TypeOf<float>,
                       TypeOf<double>, TypeOf<Text>, TypeOf<Decimal>, TypeOf<DateTime>, TypeOf<Vector2>, TypeOf<Vector3>,
                       TypeOf<Quaternion>, TypeOf<Color>, TypeOf<Json>, TypeOf<List<uint8_t>>, TypeOf<List<bool>>,
                       TypeOf<List<int32_t>>, TypeOf<List<int64_t>>, TypeOf<List<float>>, TypeOf<List<Text>>,
                       TypeOf<List<Vector3>>, TypeOf<List<Weak<Node>>>, TypeOf<Set<int32_t>>, TypeOf<Map<int32_t, int32_t>>,
                       TypeOf<Map<int32_t, Text>>, TypeOf<Map<Text, Text>>, TypeOf<Map<Text, int32_t>>})
      Collect(types, type);
    for (auto* info : ClassInfo::All())
      for (auto& member : info->Members()) Collect(types, member.type);
  }
  return types;
}

const ValueType* FindValueType(const std::type_info& id) {
  auto found = AllTypes().find(id.name());
  return found == AllTypes().end() ? nullptr : found->second;
}

const ValueType* ValueOf(const HookType& type) {
  auto& known = const_cast<HookType&>(type);
  if (type.kind == HookType::Value && !type.known) known.value = FindValueType(*type.id), known.known = true;
  return type.value;
}

// ---- what a script holds

struct Handle {
  virtual ~Handle() = default;
};

// A record, a scene object, or something that is only known by its class.
struct ObjectHandle : Handle {
  Ref<Counted> record;
  Weak<Object> scene;
  void* plain = nullptr;
  const std::type_info* type = nullptr;  // of a plain one
  uint64_t frame = 0;                    // in which a plain one is good; 0 for always
};

// A list, set, map or struct: a copy of its own, one of a call, or a part of another handle, which is then
// the first user value, with the key of an item as the second.
struct ValueHandle : Handle {
  ~ValueHandle() override {
    if (owned) type->held->drop(at);
  }
  const ValueType* type;
  void* at = nullptr;
  bool owned = false;
  uint64_t frame = 0;
  const Member* member = nullptr;
};

struct FunctionHandle : Handle {
  ~FunctionHandle() override { type->drop(function); }
  const HookFunction* type;
  void* function;
};

int Drop(lua_State* L) { return static_cast<Handle*>(lua_touserdata(L, 1))->~Handle(), 0; }

template <class T>
T& NewHandle(lua_State* L, const char* kind, int users = 0) {
  auto* handle = new (lua_newuserdatauv(L, sizeof(T), users)) T();
  luaL_setmetatable(L, kind);
  return *handle;
}
template <class T>
T* HandleAt(lua_State* L, int index) {
  return lua_type(L, index) == LUA_TUSERDATA ? dynamic_cast<T*>(static_cast<Handle*>(lua_touserdata(L, index))) : nullptr;
}

void CheckFrame(uint64_t frame) {
  if (frame == 0) return;
  for (auto* active = ScriptFrame::sCurrent; active; active = active->outer)
    if (active->id == frame) return;
  throw ScriptError("this belonged to a call that is over");
}
uint64_t FrameOf(Life life) { return life == Life::Lasting || !ScriptFrame::sCurrent ? 0 : ScriptFrame::sCurrent->id; }

// ---- objects

// The whole object with its actual class.
struct Whole {
  void* at = nullptr;
  const std::type_info* type = nullptr;
};
Whole WholeOf(const ObjectHandle& object) {
  if (object.record) return {dynamic_cast<void*>(object.record.get()), &typeid(*object.record)};
  if (object.plain) return CheckFrame(object.frame), Whole{object.plain, object.type};
  auto& target = *object.scene;
  return {dynamic_cast<void*>(&target), &typeid(target)};
}

struct Members {
  void* at = nullptr;
  std::span<const Member> list;
};
Members MembersOf(const ObjectHandle& object) {
  if (object.plain) CheckFrame(object.frame);
  auto* counted = object.plain ? ScriptClass::CountedAt(object.plain, *object.type) : object.record.get();
  if (auto* record = dynamic_cast<GSerializable*>(counted)) return {record, record->GetClass().Members()};
  if (counted) return {};
  auto* scene = object.plain ? ScriptClass::SceneObjectAt(object.plain, *object.type) : &*object.scene;
  if (auto* component = dynamic_cast<Component*>(scene)) return {component, component->GetClass().Members()};
  return {};
}
const Member* Find(std::span<const Member> members, std::string_view name) {
  auto found = std::find_if(members.begin(), members.end(), [&](auto& member) { return member.name == name; });
  return found == members.end() ? nullptr : &*found;
}

// Scripts compare objects and use them as keys, so each has one handle as long as somebody holds that.
void PushHandle(lua_State* L, Ref<Counted> record, Object* scene) {
  const void* address = record ? static_cast<const void*>(record.get()) : scene;
  luaL_getsubtable(L, LUA_REGISTRYINDEX, "objects");
  if (lua_rawgetp(L, -1, address) == LUA_TUSERDATA) {
    auto* known = HandleAt<ObjectHandle>(L, -1);
    if (record ? known->record == record : known->scene == scene) return lua_remove(L, -2);
  }
  lua_pop(L, 1);
  auto& handle = NewHandle<ObjectHandle>(L, "object");
  handle.record = std::move(record);
  handle.scene = scene;
  lua_pushvalue(L, -1);
  lua_rawsetp(L, -3, address);
  lua_remove(L, -2);
}

// ---- values

struct Origin {  // of a value that is a part of the handle at `parent`
  int parent = 0;
  const Member* member = nullptr;
  int key = 0;
};

void PushFloats(lua_State* L, const char* kind, std::initializer_list<const char*> names, const void* at) {
  lua_createtable(L, 0, static_cast<int>(names.size()));
  auto* number = static_cast<const float*>(at);
  for (auto* name : names) lua_pushnumber(L, *number++), lua_setfield(L, -2, name);
  luaL_setmetatable(L, kind);
}

void PushJson(lua_State* L, const Json& json) {
  luaL_checkstack(L, 4, "a value is nested too deeply");
  if (json.IsBool()) return lua_pushboolean(L, json.AsBool());
  if (json.IsInteger()) return lua_pushinteger(L, json.AsInteger());
  if (json.IsNumber()) return lua_pushnumber(L, json.AsNumber());
  if (json.IsString()) return void(lua_pushlstring(L, json.AsString().data(), json.AsString().size()));
  if (json.IsNull()) return lua_pushnil(L);
  lua_newtable(L);
  lua_Integer place = 0;
  if (json.IsArray())
    for (auto& item : json.AsArray()) PushJson(L, item), lua_rawseti(L, -2, ++place);
  else
    for (auto& [name, item] : json.AsObject()) lua_pushlstring(L, name.data(), name.size()), PushJson(L, item), lua_rawset(L, -3);
}

int64_t IntegerAt(const ValueType& type, const void* at) {
  switch (type.size) {
    case 1: return type.isSigned ? *static_cast<const int8_t*>(at) : *static_cast<const uint8_t*>(at);
    case 2: return type.isSigned ? *static_cast<const int16_t*>(at) : *static_cast<const uint16_t*>(at);
    case 4: return type.isSigned ? *static_cast<const int32_t*>(at) : *static_cast<const uint32_t*>(at);
    default: return *static_cast<const int64_t*>(at);
  }
}

void PushValue(lua_State* L, const ValueType& type, void* at, Life life, Origin origin = {}) {
  switch (type.kind) {
    case ValueKind::Bool: return lua_pushboolean(L, *static_cast<const bool*>(at));
    case ValueKind::Integer: return lua_pushinteger(L, IntegerAt(type, at));
    case ValueKind::Enum: return lua_pushinteger(L, *static_cast<const int32_t*>(at));
    case ValueKind::Float: return lua_pushnumber(L, *static_cast<const float*>(at));
    case ValueKind::Double: return lua_pushnumber(L, *static_cast<const double*>(at));
    case ValueKind::Text: {
      auto& text = *static_cast<const Text*>(at);
      return text.IsAbsent() ? lua_pushnil(L) : void(lua_pushlstring(L, text.data(), text.size()));
    }
    case ValueKind::Binary: {
      auto& bytes = *static_cast<const List<uint8_t>*>(at);
      return bytes.IsAbsent() ? lua_pushnil(L) : void(lua_pushlstring(L, reinterpret_cast<const char*>(bytes.data()), bytes.size()));
    }
    case ValueKind::Decimal: return void(lua_pushstring(L, static_cast<const Decimal*>(at)->ToString().c_str()));
    case ValueKind::DateTime: return lua_pushinteger(L, static_cast<const DateTime*>(at)->ticks);
    case ValueKind::Vector2: return PushFloats(L, "Vector2", {"x", "y"}, at);
    case ValueKind::Vector3: return PushFloats(L, "Vector3", {"x", "y", "z"}, at);
    case ValueKind::Quaternion: return PushFloats(L, "Quaternion", {"x", "y", "z", "w"}, at);
    case ValueKind::Color: return PushFloats(L, "Color", {"r", "g", "b", "a"}, at);
    case ValueKind::Any: return PushJson(L, *static_cast<const Json*>(at));
    case ValueKind::Record: return static_cast<const Ref<Counted>*>(at)->get() ? PushHandle(L, *static_cast<const Ref<Counted>*>(at), nullptr) : lua_pushnil(L);
    case ValueKind::Scene: return ScriptValues::PushObject(L, static_cast<const Weak<Object>*>(at)->get());
    case ValueKind::Struct:
    case ValueKind::List:
    case ValueKind::Set:
    case ValueKind::Map: {
      auto& handle = NewHandle<ValueHandle>(L, "value", 2);
      handle.type = &type;
      if (origin.parent != 0) {
        handle.member = origin.member;
        lua_pushvalue(L, origin.parent), lua_setiuservalue(L, -2, 1);
        if (origin.key != 0) lua_pushvalue(L, origin.key), lua_setiuservalue(L, -2, 2);
      } else if (life == Life::Copy) {
        handle.at = type.held->copy(at);
        handle.owned = true;
      } else {
        handle.at = at;
        handle.frame = FrameOf(life);
      }
      return;
    }
    case ValueKind::Gap:
    case ValueKind::OffWire: return lua_pushnil(L);
  }
}

// A value of a type that is empty at first.
template <class T>
ScriptValues::Room Make() {
  return {new T(), [](void* value) { delete static_cast<T*>(value); }};
}
ScriptValues::Room MakeValue(const ValueType& type) {
  if (type.held) return {type.held->copy(nullptr), type.held->drop};
  switch (type.kind) {
    case ValueKind::Text: return Make<Text>();
    case ValueKind::Binary: return Make<List<uint8_t>>();
    case ValueKind::Decimal: return Make<Decimal>();
    case ValueKind::Any: return Make<Json>();
    case ValueKind::Record: return Make<Ref<Counted>>();
    case ValueKind::Scene: return Make<Weak<Object>>();
    default: return Make<std::array<double, 2>>();  // at most four floats
  }
}

void ReadFloats(lua_State* L, int index, std::initializer_list<const char*> names, void* at) {
  if (!lua_istable(L, index)) Fail(L, index, "a vector");
  auto* number = static_cast<float*>(at);
  for (auto* name : names) {
    lua_getfield(L, index, name);
    *number++ = static_cast<float>(lua_tonumber(L, -1));
    lua_pop(L, 1);
  }
}

int64_t ReadInteger(lua_State* L, int index) {
  if (lua_isinteger(L, index)) return lua_tointeger(L, index);
  if (lua_type(L, index) != LUA_TNUMBER) Fail(L, index, "a number");
  return Truncate<int64_t>(lua_tonumber(L, index));
}
template <class T>
void SetInteger(int64_t value, void* at) { *static_cast<T*>(at) = Truncate<T>(value); }
void SetSized(int64_t value, size_t size, bool isSigned, void* at) {
  switch (size) {
    case 1: return isSigned ? SetInteger<int8_t>(value, at) : SetInteger<uint8_t>(value, at);
    case 2: return isSigned ? SetInteger<int16_t>(value, at) : SetInteger<uint16_t>(value, at);
    case 4: return isSigned ? SetInteger<int32_t>(value, at) : SetInteger<uint32_t>(value, at);
    default: *static_cast<int64_t*>(at) = value;
  }
}

std::string_view ReadText(lua_State* L, int index) {
  if (lua_type(L, index) != LUA_TSTRING && lua_type(L, index) != LUA_TNUMBER) Fail(L, index, "a text");
  size_t size;
  const char* text = lua_tolstring(L, index, &size);
  return {text, size};
}

Json ReadJson(lua_State* L, int index) {
  luaL_checkstack(L, 4, "a value is nested too deeply");
  switch (lua_type(L, index)) {
    case LUA_TNIL: return {};
    case LUA_TBOOLEAN: return lua_toboolean(L, index) != 0;
    case LUA_TNUMBER: return lua_isinteger(L, index) ? Json(static_cast<int64_t>(lua_tointeger(L, index))) : Json(lua_tonumber(L, index));
    case LUA_TSTRING: return Json(ReadText(L, index));
    case LUA_TTABLE: break;
    default: Fail(L, index, "a plain value");
  }
  index = lua_absindex(L, index);
  if (lua_Integer count = luaL_len(L, index); count > 0) {
    Json::Array items;
    for (lua_Integer i = 1; i <= count; ++i) lua_geti(L, index, i), items.push_back(ReadJson(L, -1)), lua_pop(L, 1);
    return items;
  }
  Json::Object members;
  for (lua_pushnil(L); lua_next(L, index); lua_pop(L, 1)) {
    lua_pushvalue(L, -2);
    std::string name(ReadText(L, -1));
    lua_pop(L, 1);
    members.emplace_back(std::move(name), ReadJson(L, -1));
  }
  return members;
}

void* PlaceOf(lua_State* L, int index, const ValueHandle& handle);

void ReadValue(lua_State* L, int index, const ValueType& type, void* at) {
  index = lua_absindex(L, index);
  bool none = lua_isnil(L, index);
  switch (type.kind) {
    case ValueKind::Bool: return void(*static_cast<bool*>(at) = lua_toboolean(L, index) != 0);
    case ValueKind::Integer: return SetSized(ReadInteger(L, index), type.size, type.isSigned, at);
    case ValueKind::Enum: return SetInteger<int32_t>(ReadInteger(L, index), at);
    case ValueKind::Float:
    case ValueKind::Double: {
      if (lua_type(L, index) != LUA_TNUMBER) Fail(L, index, "a number");
      if (type.kind == ValueKind::Float) *static_cast<float*>(at) = static_cast<float>(lua_tonumber(L, index));
      else *static_cast<double*>(at) = lua_tonumber(L, index);
      return;
    }
    case ValueKind::Text: return void(none ? *static_cast<Text*>(at) = Absent : *static_cast<Text*>(at) = ReadText(L, index));
    case ValueKind::Binary: {
      auto bytes = none ? std::string_view() : ReadText(L, index);
      return void(*static_cast<List<uint8_t>*>(at) = none ? List<uint8_t>(Absent) : List<uint8_t>(bytes.begin(), bytes.end()));
    }
    case ValueKind::Decimal: return void(*static_cast<Decimal*>(at) = Decimal::Parse(ReadText(L, index)));
    case ValueKind::DateTime: return void(static_cast<DateTime*>(at)->ticks = ReadInteger(L, index));
    case ValueKind::Vector2: return ReadFloats(L, index, {"x", "y"}, at);
    case ValueKind::Vector3: return ReadFloats(L, index, {"x", "y", "z"}, at);
    case ValueKind::Quaternion: return ReadFloats(L, index, {"x", "y", "z", "w"}, at);
    case ValueKind::Color: return ReadFloats(L, index, {"r", "g", "b", "a"}, at);
    case ValueKind::Any: return void(*static_cast<Json*>(at) = ReadJson(L, index));
    case ValueKind::Record:
    case ValueKind::Scene: {
      auto* object = HandleAt<ObjectHandle>(L, index);
      auto isA = [&](auto* found) { return found && (!type.info || found->GetClass().Is(*type.info)); };
      if (type.kind == ValueKind::Record) {
        if (!none && !(object && isA(dynamic_cast<GSerializable*>(object->record.get())))) Fail(L, index, type.info->name);
        *static_cast<Ref<Counted>*>(at) = none ? nullptr : object->record;
      } else {
        auto* target = object ? object->scene.get() : nullptr;
        if (!none && !(type.info ? isA(dynamic_cast<Component*>(target)) : dynamic_cast<Node*>(target) != nullptr))
          Fail(L, index, type.info ? type.info->name : "Node");
        *static_cast<Weak<Object>*>(at) = target;
      }
      return;
    }
    case ValueKind::Struct:
    case ValueKind::List:
    case ValueKind::Set:
    case ValueKind::Map: break;
    case ValueKind::Gap:
    case ValueKind::OffWire: return;
  }
  if (none) return type.reset(at);
  if (auto* handle = HandleAt<ValueHandle>(L, index); handle && handle->type == &type) {
    if (auto* from = PlaceOf(L, index, *handle); from != at) type.copy(from, at);
    return;
  }
  if (!lua_istable(L, index) && !HandleAt<ValueHandle>(L, index)) Fail(L, index, "a table");
  if (type.kind == ValueKind::Struct) {
    for (auto& member : type.members()) {
      if (lua_getfield(L, index, std::string(member.name).c_str()) != LUA_TNIL) ReadValue(L, -1, *member.type, member.In(at));
      lua_pop(L, 1);
    }
    return;
  }
  // Into a new one, since a failure must not leave half of it.
  auto made = MakeValue(type);
  if (type.kind == ValueKind::List) {
    size_t count = static_cast<size_t>(luaL_len(L, index));
    for (size_t i = 0; i < count; ++i) {
      lua_geti(L, index, static_cast<lua_Integer>(i + 1));
      ReadValue(L, -1, *type.item, type.held->find(made.get(), &i, true));
      lua_pop(L, 1);
    }
  } else {
    auto key = MakeValue(type.key ? *type.key : *type.item);
    lua_getglobal(L, "pairs");
    lua_pushvalue(L, index);
    lua_call(L, 1, 3);
    for (;;) {  // as `for k, v in pairs(t)`
      lua_pushvalue(L, -3), lua_pushvalue(L, -3), lua_pushvalue(L, -3);
      lua_call(L, 2, 2);
      if (lua_isnil(L, -2)) break;
      bool listed = !type.key && !lua_isboolean(L, -1);  // a set may be written {1, 2} or {[1] = true}
      ReadValue(L, listed ? -1 : -2, type.key ? *type.key : *type.item, key.get());
      void* item = type.held->find(made.get(), key.get(), true);
      if (type.key) ReadValue(L, -1, *type.item, item);
      lua_pop(L, 1);
      lua_replace(L, -2);
    }
    lua_pop(L, 5);
  }
  type.copy(made.get(), at);
}

// The item of a container with the key at `index`, none when there is none.
void* ItemOf(lua_State* L, int index, const ValueType& type, void* at, bool add = false) {
  if (type.kind == ValueKind::List) {
    if (!lua_isinteger(L, index)) return nullptr;
    auto place = static_cast<size_t>(lua_tointeger(L, index) - 1);
    return type.held->find(at, &place, add);
  }
  auto& keyType = type.key ? *type.key : *type.item;
  auto key = MakeValue(keyType);
  ReadValue(L, index, keyType, key.get());
  void* item = type.held->find(at, key.get(), add);
  return type.key || !item ? item : at;  // the item of a set is the key, which ends here
}

// Throws when the handle's value has gone with the one that it was a part of.
void* PlaceOf(lua_State* L, int index, const ValueHandle& handle) {
  if (handle.at) return CheckFrame(handle.frame), handle.at;
  lua_getiuservalue(L, index, 1);
  int parent = lua_gettop(L);
  void* place;
  if (auto* object = HandleAt<ObjectHandle>(L, parent)) {
    place = handle.member->In(MembersOf(*object).at);
  } else {
    auto& outer = *HandleAt<ValueHandle>(L, parent);
    place = PlaceOf(L, parent, outer);
    if (handle.member) {
      place = handle.member->In(place);
    } else {
      lua_getiuservalue(L, index, 2);
      place = ItemOf(L, -1, *outer.type, place);
      lua_pop(L, 1);
    }
  }
  lua_pop(L, 1);
  if (!place) throw ScriptError("this item is gone");
  return place;
}

// ---- what scripts do with handles

// Only extensions can be asked of a destroyed object, as whether it is one.
bool IsGone(const ObjectHandle& object) { return !object.record && !object.plain && !object.scene; }

int ObjectIndex(lua_State* L) {
  return FromScript(L, [&] {
    auto& object = *HandleAt<ObjectHandle>(L, 1);
    std::string_view name = ReadText(L, 2);
    if (IsGone(object) && (ScriptClass::PushMethod(L, typeid(Object), name), !lua_isnil(L, -1))) return 1;
    auto members = MembersOf(object);
    if (auto* member = Find(members.list, name)) return PushValue(L, *member->type, member->In(members.at), Life::Frame, {1, member}), 1;
    return ScriptClass::PushMethod(L, *WholeOf(object).type, name), 1;
  });
}
int ObjectNewIndex(lua_State* L) {
  return FromScript(L, [&] {
    auto& object = *HandleAt<ObjectHandle>(L, 1);
    auto members = MembersOf(object);
    auto* member = Find(members.list, ReadText(L, 2));
    if (!member) throw ScriptError(fmt::format("{} has no member {}", ScriptClass::NameOf(*WholeOf(object).type), ReadText(L, 2)));
    return ReadValue(L, 3, *member->type, member->In(members.at)), 0;
  });
}
int ObjectToString(lua_State* L) {
  return FromScript(L, [&] {
    auto& object = *HandleAt<ObjectHandle>(L, 1);
    return lua_pushstring(L, IsGone(object) ? "a destroyed object" : ScriptClass::NameOf(*WholeOf(object).type).c_str()), 1;
  });
}

int ValueIndex(lua_State* L) {
  return FromScript(L, [&] {
    auto& handle = *HandleAt<ValueHandle>(L, 1);
    void* at = PlaceOf(L, 1, handle);
    if (handle.type->kind == ValueKind::Struct) {
      auto* member = Find(handle.type->members(), ReadText(L, 2));
      if (member) PushValue(L, *member->type, member->In(at), Life::Frame, {1, member});
      return member ? 1 : 0;
    }
    void* item = ItemOf(L, 2, *handle.type, at);
    if (handle.type->kind == ValueKind::Set) return lua_pushboolean(L, item != nullptr), 1;
    if (item) PushValue(L, *handle.type->item, item, Life::Frame, {1, nullptr, 2});
    return item ? 1 : 0;
  });
}
int ValueNewIndex(lua_State* L) {
  return FromScript(L, [&] {
    auto& handle = *HandleAt<ValueHandle>(L, 1);
    auto& type = *handle.type;
    void* at = PlaceOf(L, 1, handle);
    if (type.kind == ValueKind::Struct) {
      auto* member = Find(type.members(), ReadText(L, 2));
      if (!member) throw ScriptError(fmt::format("there is no member {}", ReadText(L, 2)));
      return ReadValue(L, 3, *member->type, member->In(at)), 0;
    }
    bool remove = lua_isnil(L, 3) || (type.kind == ValueKind::Set && !lua_toboolean(L, 3));
    if (type.kind == ValueKind::List) {
      auto place = static_cast<size_t>(ReadInteger(L, 2) - 1), count = type.held->count(at);
      if (remove && place + 1 == count) return type.held->erase(at, &place), 0;
      if (place > count) throw ScriptError(fmt::format("item {} of a list with {}", place + 1, count));
    }
    if (remove && type.kind != ValueKind::List) {
      auto& keyType = type.key ? *type.key : *type.item;
      auto key = MakeValue(keyType);
      ReadValue(L, 2, keyType, key.get());
      return type.held->erase(at, key.get()), 0;
    }
    // Read first: a value that doesn't fit must leave no empty item.
    auto value = MakeValue(*type.item);
    if (type.kind != ValueKind::Set) ReadValue(L, 3, *type.item, value.get());
    void* item = ItemOf(L, 2, type, at, true);
    if (type.kind != ValueKind::Set) type.item->copy(value.get(), item);
    return 0;
  });
}
int ValueLength(lua_State* L) {
  return FromScript(L, [&] {
    auto& handle = *HandleAt<ValueHandle>(L, 1);
    if (!handle.type->held->count) throw ScriptError("this has no length");
    return lua_pushinteger(L, static_cast<lua_Integer>(handle.type->held->count(PlaceOf(L, 1, handle)))), 1;
  });
}
// Goes on behind the place in the second upvalue, whatever has changed meanwhile.
int ValueNext(lua_State* L) {
  return FromScript(L, [&] {
    lua_settop(L, 0);
    lua_pushvalue(L, lua_upvalueindex(1));
    auto& handle = *HandleAt<ValueHandle>(L, 1);
    auto& type = *handle.type;
    void* at = PlaceOf(L, 1, handle);
    auto place = static_cast<size_t>(lua_tointeger(L, lua_upvalueindex(2)));
    if (type.kind == ValueKind::List || type.kind == ValueKind::Struct) {
      bool isList = type.kind == ValueKind::List;
      if (place >= (isList ? type.held->count(at) : type.members().size())) return lua_pushnil(L), 1;
      if (isList) {
        lua_pushinteger(L, static_cast<lua_Integer>(place + 1));
        PushValue(L, *type.item, type.held->find(at, &place, false), Life::Frame, {1, nullptr, 2});
      } else {
        auto& member = type.members()[place];
        lua_pushlstring(L, member.name.data(), member.name.size());
        PushValue(L, *member.type, member.In(at), Life::Frame, {1, &member});
      }
      ++place;
    } else {
      auto* key = const_cast<void*>(type.held->next(at, place));
      if (!key) return lua_pushnil(L), 1;
      PushValue(L, type.key ? *type.key : *type.item, key, Life::Copy);
      if (type.key) PushValue(L, *type.item, type.held->find(at, key, false), Life::Frame, {1, nullptr, 2});
      else lua_pushboolean(L, true);
    }
    lua_pushinteger(L, static_cast<lua_Integer>(place));
    lua_replace(L, lua_upvalueindex(2));
    return 2;
  });
}
int ValuePairs(lua_State* L) {
  lua_settop(L, 1);
  lua_pushinteger(L, 0);
  lua_pushcclosure(L, ValueNext, 2);
  return 1;
}

int FunctionCall(lua_State* L) {
  return FromScript(L, [&] {
    auto& handle = *HandleAt<FunctionHandle>(L, 1);
    return ScriptClass::CallFunction(L, *handle.type, handle.function);
  });
}

void Kind(lua_State* L, const char* name, std::initializer_list<luaL_Reg> operations) {
  luaL_newmetatable(L, name);
  for (auto& operation : operations) lua_pushcfunction(L, operation.func), lua_setfield(L, -2, operation.name);
  lua_pushcfunction(L, Drop), lua_setfield(L, -2, "__gc");
  lua_pushboolean(L, false), lua_setfield(L, -2, "__metatable");  // out of the scripts' reach
  lua_pop(L, 1);
}

// Vectors are plain tables with the usual operators; the chunk is given their metatables.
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

// An empty value for an argument.
ScriptValues::Room RoomFor(const HookType& type) {
  switch (type.kind) {
    case HookType::Value: return MakeValue(*ValueOf(type));
    case HookType::String: return Make<std::string>();
    case HookType::Record: return Make<Ref<Counted>>();
    case HookType::Scene: return Make<Weak<Object>>();
    case HookType::Function: return {type.function->copy(nullptr), type.function->drop};
    default: return Make<std::string_view>();  // that, or a number or pointer
  }
}

}  // namespace

void ScriptValues::Open(lua_State* L) {
  Kind(L, "object", {{"__index", ObjectIndex}, {"__newindex", ObjectNewIndex}, {"__tostring", ObjectToString}});
  Kind(L, "value", {{"__index", ValueIndex}, {"__newindex", ValueNewIndex}, {"__len", ValueLength}, {"__pairs", ValuePairs}});
  Kind(L, "function", {{"__call", FunctionCall}});

  luaL_getsubtable(L, LUA_REGISTRYINDEX, "objects");
  lua_newtable(L);
  lua_pushstring(L, "v"), lua_setfield(L, -2, "__mode");
  lua_setmetatable(L, -2);
  lua_pop(L, 1);

  OpenTypes(L);

  luaL_loadstring(L, kVectors);
  lua_newtable(L);
  for (auto* kind : {"Vector2", "Vector3", "Quaternion", "Color"}) luaL_newmetatable(L, kind), lua_setfield(L, -2, kind);
  lua_call(L, 1, 0);
}

const std::type_info& ScriptValues::Pointee(const HookType& type) {
  return *static_cast<const abi::__pointer_type_info*>(type.id)->__pointee;
}

void ScriptValues::PushObject(lua_State* L, Object* object) { object ? PushHandle(L, nullptr, object) : lua_pushnil(L); }

void ScriptValues::PushNew(lua_State* L, const std::string& typeName, size_t items) {
  auto same = [&](std::string pointer) { return std::erase(pointer, ' '), pointer == typeName + "*"; };
  for (auto& [id, type] : AllTypes()) {
    if (!type->held || !same(ScriptClass::NameOf(*type->id))) continue;
    PushValue(L, *type, nullptr, Life::Copy);
    for (size_t i = 0; i < items; ++i) type->held->find(HandleAt<ValueHandle>(L, -1)->at, &i, true);
    return;
  }
  throw ScriptError("the client knows no " + typeName);
}

void ScriptValues::PushPlain(lua_State* L, void* at, const std::type_info& type, Life life) {
  if (!at) return lua_pushnil(L);
  // While an object is made or destroyed no script may keep it.
  if (auto* scene = ScriptClass::SceneObjectAt(at, type); Weak<Object>(scene)) return PushHandle(L, nullptr, scene);
  if (auto* record = ScriptClass::CountedAt(at, type); record && record->IsHeld()) return PushHandle(L, Ref<Counted>(record), nullptr);
  auto& handle = NewHandle<ObjectHandle>(L, "object");
  handle.plain = at;
  handle.type = &type;
  handle.frame = FrameOf(life);
}

void ScriptValues::Push(lua_State* L, const HookType& type, void* at, Life life) {
  luaL_checkstack(L, 4, "too many values");
  switch (type.kind) {
    case HookType::Value: {
      auto* value = ValueOf(type);
      return value ? PushValue(L, *value, at, life) : PushPlain(L, at, Pointee(type), life);
    }
    case HookType::Enum: return lua_pushinteger(L, type.size == 1 ? *static_cast<int8_t*>(at) : type.size == 2 ? *static_cast<int16_t*>(at) : *static_cast<int32_t*>(at));
    case HookType::String: return void(lua_pushlstring(L, static_cast<std::string*>(at)->data(), static_cast<std::string*>(at)->size()));
    case HookType::View: return void(lua_pushlstring(L, static_cast<std::string_view*>(at)->data(), static_cast<std::string_view*>(at)->size()));
    case HookType::CString: return void(lua_pushstring(L, *static_cast<const char**>(at)));
    case HookType::Record: return static_cast<Ref<Counted>*>(at)->get() ? PushHandle(L, *static_cast<Ref<Counted>*>(at), nullptr) : lua_pushnil(L);
    case HookType::Scene: return PushObject(L, static_cast<Weak<Object>*>(at)->get());
    case HookType::Lasting: life = Life::Lasting; [[fallthrough]];
    case HookType::Pointer: return PushPlain(L, *static_cast<void**>(at), Pointee(type), life == Life::Copy ? Life::Frame : life);
    case HookType::Function: {
      if (!type.function->isSet(at)) return lua_pushnil(L);
      auto& handle = NewHandle<FunctionHandle>(L, "function");
      handle.type = type.function;
      handle.function = type.function->copy(at);
      return;
    }
    case HookType::Void:
    case HookType::Routine: return lua_pushnil(L);
  }
}

void* ScriptValues::As(lua_State* L, int index, const std::type_info& type) {
  if (auto* object = HandleAt<ObjectHandle>(L, index)) {
    auto whole = WholeOf(*object);
    return ScriptClass::PartOf(whole.at, ScriptClass::Complete(*whole.type), type);
  }
  auto* value = HandleAt<ValueHandle>(L, index);  // a struct whose methods are called
  return value && FindValueType(type) == value->type ? PlaceOf(L, index, *value) : nullptr;
}

void ScriptValues::Read(lua_State* L, int index, const HookType& type, void* at) {
  index = lua_absindex(L, index);
  auto* given = HandleAt<ObjectHandle>(L, index);
  bool none = lua_isnoneornil(L, index) || (given && IsGone(*given));
  auto object = [&]() -> void* {
    void* found = none ? nullptr : As(L, index, Pointee(type));
    if (!found && !none) Fail(L, index, ScriptClass::NameOf(Pointee(type)));
    return found;
  };
  switch (type.kind) {
    case HookType::Value:
      if (!ValueOf(type)) throw ScriptError(ScriptClass::NameOf(Pointee(type)) + " can't be made by a script");
      return ReadValue(L, index, *ValueOf(type), at);
    case HookType::Enum: return SetSized(ReadInteger(L, index), type.size, true, at);
    case HookType::String: return void(static_cast<std::string*>(at)->assign(ReadText(L, index)));
    case HookType::View: return void(*static_cast<std::string_view*>(at) = ReadText(L, index));
    case HookType::CString: return void(*static_cast<const char**>(at) = none ? nullptr : ReadText(L, index).data());
    case HookType::Record:
      object();
      return void(*static_cast<Ref<Counted>*>(at) = none ? nullptr : given->record);
    case HookType::Scene:
      object();
      return void(*static_cast<Weak<Object>*>(at) = none ? Weak<Object>() : given->scene);
    case HookType::Pointer:
    case HookType::Lasting: return void(*static_cast<void**>(at) = object());
    case HookType::Function:
      if (auto* handle = HandleAt<FunctionHandle>(L, index); handle && handle->type == type.function) return type.function->assign(handle->function, at);
      if (!none && !lua_isfunction(L, index)) Fail(L, index, "a function");
      return type.function->set(at, none ? nullptr : ScriptClass::Callback(L, index));
    case HookType::Void: return;
    case HookType::Routine: throw ScriptError("a script can't make a routine");
  }
}

void* ScriptValues::Give(lua_State* L, int index, const HookType& type, std::vector<Room>& rooms) {
  if (type.kind == HookType::Value) {
    auto* handle = HandleAt<ValueHandle>(L, index);
    auto* value = ValueOf(type);
    if (value && handle && handle->type == value && type.pass != HookType::ByValue) return PlaceOf(L, index, *handle);
    if (!value) {
      void* found = As(L, index, Pointee(type));
      if (!found) Fail(L, index, ScriptClass::NameOf(Pointee(type)));
      if (type.pass == HookType::ByValue) throw ScriptError(ScriptClass::NameOf(Pointee(type)) + " can't be copied by a script");
      return found;
    }
  }
  rooms.push_back(RoomFor(type));
  if (!IsTold(type) || !lua_isnil(L, index)) Read(L, index, type, rooms.back().get());
  return rooms.back().get();
}

bool ScriptValues::Fits(lua_State* L, int index, const HookType& type) {
  int given = lua_type(L, index);
  auto* value = ValueOf(type);
  switch (type.kind) {
    case HookType::Enum: return given == LUA_TNUMBER;
    case HookType::String:
    case HookType::View:
    case HookType::CString: return given == LUA_TSTRING;
    case HookType::Function: return given == LUA_TFUNCTION || given == LUA_TNIL || HandleAt<FunctionHandle>(L, index);
    case HookType::Value: break;
    default: return given == LUA_TNIL || As(L, index, Pointee(type));
  }
  if (!value) return As(L, index, Pointee(type));
  switch (value->kind) {
    case ValueKind::Bool: return given == LUA_TBOOLEAN;
    case ValueKind::Integer:
    case ValueKind::DateTime: return lua_isinteger(L, index);
    case ValueKind::Float:
    case ValueKind::Double: return given == LUA_TNUMBER;
    case ValueKind::Text:
    case ValueKind::Binary: return given == LUA_TSTRING || given == LUA_TNIL;
    case ValueKind::Decimal: return given == LUA_TSTRING;
    case ValueKind::Any: return true;
    default: break;
  }
  auto* handle = HandleAt<ValueHandle>(L, index);
  return given == LUA_TTABLE || (handle && handle->type == value);
}

bool ScriptValues::IsTold(const HookType& type) {
  if (type.pass != HookType::ByReference) return false;
  if (type.kind != HookType::Value) return type.kind != HookType::Void && type.kind != HookType::Routine;
  auto* value = ValueOf(type);
  return value && !value->held;
}
