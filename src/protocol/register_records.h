#pragma once
// How a subsystem registers its records, in one function that the client calls before it connects:
//
//   void RegisterTeamRecords() { RegisterRecords<TeamData, TeamCreateRequest>(); }

#include "core/register_class.h"
#include "protocol/serialize_type.h"

template <class... T>
void RegisterRecords() {
  // The code by which the wire names the class. A record without one is sent as its nearest base class that has one.
  auto code = [](std::string_view name) {
    return static_cast<uint16_t>(ValueOf<SerializeType>(name).value_or(SerializeType::None));
  };
  // The codes come first, as RegisterClasses notes each class by its code.
  ((ClassOf<T>().typeCode = code(T::DescribedName)), ...);
  RegisterClasses<T...>();
}
