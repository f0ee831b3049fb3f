#pragma once
#include "support/core.h"

// What was logged as an error. Components and tables of the libraries above are missing here.
inline std::vector<std::string> OwnErrors(const LogLines& log) {
  auto errors = log.Errors();
  std::erase_if(errors, [](auto& error) {
    return std::ranges::any_of(
        std::initializer_list<std::string_view>{"there is no component", "with another component",
                                                "no source has this step"},
        [&](auto part) { return error.find(part) != error.npos; });
  });
  return errors;
}
