#pragma once
#include "support/core.h"

// What was logged as an error. Here are no components of the libraries above, nor the order in
// which they load their tables.
inline std::vector<std::string> OwnErrors(const LogLines& log) {
  auto errors = log.Errors();
  std::erase_if(errors, [](auto& error) {
    return std::ranges::any_of(
        std::initializer_list<std::string_view>{"there is no component", "with another component",
                                                "not in the order of the steps"},
        [&](auto part) { return error.find(part) != error.npos; });
  });
  return errors;
}
