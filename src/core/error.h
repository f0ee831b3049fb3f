#pragma once
// The exception of all checked accesses, and how they throw it.

#include <cstddef>
#include <stdexcept>
#include <string_view>
#include <typeinfo>

// What a checked access throws: an index out of range, a missing key, an empty reference. The text
// says which; whoever guards the step logs it and goes on.
struct AccessError : std::runtime_error {
  using std::runtime_error::runtime_error;
};
[[noreturn]] void ThrowIndexError(size_t index, size_t size);
[[noreturn]] void ThrowKeyError(std::string_view container);
[[noreturn]] void ThrowDuplicateKey();
[[noreturn]] void ThrowEmptyReference(const std::type_info& type);
