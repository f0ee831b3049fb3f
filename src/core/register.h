/*
 * Gathers what a class tells of itself into a constant ClassInfo, so that RegisterClasses has only
 * to hand the infos to ClassInfo::Register, in the order named.
 */
#pragma once
// Registering RECORD classes: a subsystem names its own in one function.
//
//   void RegisterTeamRecords() { RegisterClasses<TeamData, TeamCreateRequest>(); }

#include "core/codec.h"

template <class T>
inline constexpr auto ClassTraits = T::template DescribedTraits<T>();

template <class T>
constexpr ClassInfo DescribeClass() {
  ClassInfo* base = nullptr;
  // Only the address is taken, so the base's info needn't be initialized first.
  if constexpr (!std::is_void_v<typename T::DescribedBase>) base = &Described<typename T::DescribedBase>::info;
  void* (*create)() = nullptr;
  // The void* holds the address of the DescribedRoot part, so it must be cast back to that, not to
  // T.
  if constexpr (std::is_default_constructible_v<T>) 
    create = []() -> void* { return static_cast<typename T::DescribedRoot*>(new T()); };
  bool polymorphic = false;
  // A class that merely inherits DescribedPolymorphic from its base gets false.
  if constexpr (requires { typename T::DescribedPolymorphic; })
    polymorphic = std::is_same_v<typename T::DescribedPolymorphic, T>;
  const void* traits = nullptr;
  if constexpr (requires { T::template DescribedTraits<T>(); }) traits = &ClassTraits<T>;
  return {T::DescribedName, base, T::template DescribedMembers<T>, create, polymorphic, traits};
}

template <class T>
constinit ClassInfo Described<T>::info = DescribeClass<T>();

template <class... T>
void RegisterClasses() {
  (ClassInfo::Register(ClassOf<T>()), ...);
}
