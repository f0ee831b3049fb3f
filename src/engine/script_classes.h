#pragma once
// The client's classes and methods as scripts know them; only for the sources of engine/script.h.

#include "engine/script_values.h"

struct ScriptClass {
  static void Open(lua_State* L);
  static void Close();  // gives all methods back

  static const ClassInfo* InfoOf(std::string_view name);  // of records and components
  // Also where one source has seen only the declaration, whose identity is then its own.
  static bool Same(const std::type_info& a, const std::type_info& b) { return std::string_view(a.name()) == b.name(); }
  static const std::type_info& Pointee(const std::type_info& pointer);
  static std::string NameOf(const std::type_info& type);
  // What is known of a type that a source may have seen only by its declaration.
  static const std::type_info& FullType(const std::type_info& type);
  // Where the part of a base class lies in an object, none when it isn't one.
  static void* FindBase(void* at, const std::type_info& type, const std::type_info& base);
  // The object of a class at a place, when it is one that scripts may keep.
  static Object* SceneObjectAt(void* at, const std::type_info& type);
  static RefCounted* CountedAt(void* at, const std::type_info& type);

  // An event or method of the object at index 1; nil when there is none.
  static void PushMember(lua_State* L, const std::type_info& type, std::string_view name);
  static int Raise(lua_State* L, const HookEventType& type, void* event);
  static int CallFunction(lua_State* L, const HookFunction& type,
                          const void* function);  // with all but the first value
  static Ref<HookCallback> Callback(lua_State* L, int index);
};
