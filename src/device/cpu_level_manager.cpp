#include "device/cpu_level_manager.h"

#include "core/table.h"
#include "device/device_manager.h"

namespace {

struct CpuRow {
  CPULevel level{};
  DESCRIBE(CpuRow, level)
};

}  // namespace

CPULevel CPULevelManager::GetCPULevel() {
  static const CPULevel level = LevelOf(DeviceManager::Instance().GetCpuName());
  return level;
}

// The table has parts of names, in small letters and without blanks. The first row counts whose part the name holds.
CPULevel CPULevelManager::LevelOf(std::string_view cpuName) {
  Table<Text, CpuRow> rows;
  rows.Load("AssetBundles/Config/cpu_level.csv", "cpu_name");
  std::string name;
  for (char c : cpuName)
    if (c != ' ') name += static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
  for (auto& [pattern, row] : rows)
    if (name.find(pattern) != name.npos) return row.level;
  return CPULevel::UnKnow;
}
