#pragma once
// Registering RECORD classes: a subsystem names its own in one function.
//
//   void RegisterTeamRecords() { RegisterClasses<TeamData, TeamCreateRequest>(); }

#include "core/codec.h"

template <class T>
inline constexpr auto ClassTraits = T::template DescribedTraits<T>();

template <class T>
void RegisterClass(ClassInfo& info) {
  info.name = T::DescribedName;
  info.ownMembers = T::template DescribedMembers<T>;
  if constexpr (!std::is_void_v<typename T::DescribedBase>) info.base = &ClassOf<typename T::DescribedBase>();
  if constexpr (std::is_default_constructible_v<T>)
    info.create = []() -> void* { return static_cast<typename T::DescribedRoot*>(new T()); };
  if constexpr (requires { typename T::DescribedPolymorphic; })
    info.polymorphic = std::is_same_v<typename T::DescribedPolymorphic, T>;
  if constexpr (requires { T::template DescribedTraits<T>(); }) info.traits = &ClassTraits<T>;
  ClassInfo::Register(info);
}

// Always returns true, so that the definition of a static variable can call it.
template <class... T>
bool RegisterClasses() {
  (RegisterClass<T>(ClassOf<T>()), ...);
  return true;
}
