#include "core/config_steps.h"

#include <map>
#include <utility>

#include "core/config_order.h"
#include "core/error.h"
#include "core/log.h"

// The steps that sources have filled, by the name of the manager. That happens before main.
static auto& Steps() {
  static std::map<std::string_view, void (*)()> steps;
  return steps;
}

bool ConfigSteps::Fill(std::string_view manager, void (*init)()) { return Steps().emplace(manager, init).second; }

void ConfigSteps::Run() {
  auto steps = std::exchange(Steps(), {});
  if (steps.empty()) return;  // They have run already.
  auto run = [](std::string_view manager, void (*init)()) {
    try {
      if (!init) throw AccessError("no source has this step");
      init();
    } catch (const std::exception& error) {
      LogUtils::Error("{}: {}", manager, error.what());
    }
  };

  for (auto names = ConfigOrder::managers; !names.empty();) {  // Each name has a blank behind it, also the last one.
    auto manager = names.substr(0, names.find(' '));
    names.remove_prefix(manager.size() + 1);
    auto step = steps.extract(manager);
    run(manager, step ? step.mapped() : nullptr);
  }
  // The steps that remain are missing in ConfigOrder. They run all the same, so that their tables are there.
  for (auto& [manager, init] : steps) {
    LogUtils::Error("{}: not in the order of the steps", manager);
    run(manager, init);
  }
}
