#pragma once
// The client's classes and methods as scripts know them. Only the sources behind engine/script.h include this.
//
// Lua calls the functions that take a lua_State alone. They find their arguments on its stack from index 1 on, leave
// their results on top, and return how many results these are. None is nil for the script. Their upvalues are values
// that they got for good when they were made.

#include "engine/script_values.h"

struct ScriptClass {
  static void Open(lua_State* L);
  static void Close();  // ends all replacements of methods

  static const ClassInfo* InfoOf(std::string_view name);  // null for classes that are neither records nor components
  // Whether both are one class. Their type_info may differ when a source has seen only the declaration of the class.
  static bool Same(const std::type_info& a, const std::type_info& b) { return std::string_view(a.name()) == b.name(); }
  static const std::type_info& Pointee(const std::type_info& pointer);
  static std::string NameOf(const std::type_info& type);
  // The type_info of a source that has seen the whole class, if there is one.
  static const std::type_info& FullType(const std::type_info& type);
  // Where the part of a base class lies in an object. Null when it isn't a base class of it.
  static void* FindBase(void* address, const std::type_info& type, const std::type_info& base);
  // What lies at an address, as a node or component, or as a record. Null when it isn't one.
  static Object* SceneObjectAt(void* address, const std::type_info& type);
  static RefCounted* CountedAt(void* address, const std::type_info& type);

  // Puts an event or method of the object at index 1 on the stack, or nil when there is none.
  static void PushMember(lua_State* L, const std::type_info& type, std::string_view name);
  // These two pass on all values on the stack but the first.
  static int Raise(lua_State* L, const HookEventType& type, void* event);
  static int CallFunction(lua_State* L, const HookFunction& type, const void* function);
  static Ref<HookCallback> Callback(lua_State* L, int index);
};
