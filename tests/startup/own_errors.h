#pragma once
#include "support/core.h"

// What was logged as an error, without what is normal in these tests: templates name components of the features, which
// aren't linked here, and the tables load without those of the features between them.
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
