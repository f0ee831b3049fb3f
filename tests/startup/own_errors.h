#pragma once
#include "support/core.h"

// What was logged as an error. Scenes also hold components of the libraries above, which are missing here.
inline std::vector<std::string> OwnErrors(const LogLines& log) {
  auto errors = log.Errors();
  std::erase_if(errors, [](auto& error) {
    return error.find("there is no component") != error.npos || error.find("with another component") != error.npos;
  });
  return errors;
}
