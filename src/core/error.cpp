/*
 * Words the message of each kind of failed access and throws it as AccessError.
 */
#include "core/error.h"

#include <cxxabi.h>

#include <cstdlib>
#include <string>

void ThrowIndexError(size_t index, size_t size) {
  // Signed, so that an index counted below zero shows as -1 and not as a huge number.
  throw AccessError("index " + std::to_string(static_cast<int64_t>(index)) + " is outside of " + std::to_string(size) +
                    " items");
}
void ThrowKeyError(std::string_view container) { throw AccessError("missing key in " + std::string(container)); }
void ThrowDuplicateKey() { throw AccessError("an entry with this key is there already"); }

void ThrowEmptyReference(const std::type_info& type) {
  char* name = abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr);
  std::string text = "empty reference to " + std::string(name ? name : type.name());
  // The demangled name was allocated with malloc; the text holds a copy by now.
  std::free(name);
  throw AccessError(text);
}
