#include "core/config_steps.h"

#include <array>

#include "core/enum_names.h"
#include "core/log.h"

namespace {
auto& Steps() {  // filled before main
  static std::array<void (*)(), static_cast<size_t>(ConfigStep::Count)> steps{};
  return steps;
}
}  // namespace

bool ConfigSteps::Fill(ConfigStep step, void (*init)()) {
  Steps()[static_cast<size_t>(step)] = init;
  return true;
}

void ConfigSteps::Run() {
  for (size_t i = 0; i < Steps().size(); ++i) {
    if (!Steps()[i]) continue;
    try {
      Steps()[i]();
    } catch (const std::exception& error) {
      LogUtils::Error("{}: {}", NameOf(static_cast<ConfigStep>(i)), error.what());
    }
  }
}
