#pragma once
#include "core/record.h"

// A function that is called with a received message names what it wants of it by its parameters:
// `const IntMsg&` must be there, else this throws; `const Ref<IntMsg>&` is none where there is no IntMsg;
// `int32_t` is the error code.
template <class P>
decltype(auto) ArgumentFrom(const Ref<GSerializable>& record, [[maybe_unused]] int32_t errCode = 0) {
  using T = std::remove_cvref_t<P>;
  if constexpr (std::is_same_v<T, int32_t>) {
    return errCode;
  } else if constexpr (requires { typename T::element_type; }) {
    return record.As<typename T::element_type>();
  } else {
    return record.To<T>();
  }
}

template <class P>
const ClassInfo* RecordClassOf() {
  using T = std::remove_cvref_t<P>;
  if constexpr (requires { typename T::element_type; })
    return &ClassOf<typename T::element_type>();
  else
    return &ClassOf<T>();
}
