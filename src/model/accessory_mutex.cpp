#include "model/accessory_mutex.h"

#include "core/codec.h"
#include "core/config_steps.h"
#include "core/csv.h"

CONFIG_STEP(AccessoryMutexManager)

static Map<int32_t, Map<int32_t, AccessoryMutexBehaviour>> sTable;

// Each row of the table is an accessory that is worn, each column one that is about to be put on.
void AccessoryMutexManager::Init() {
  auto rows = CsvUtils::OpenCSV<int32_t>("AssetBundles/Config/accessory_mutex.csv", "from");
  sTable.clear();
  for (auto& line : rows) {
    auto& row = line.second;
    CsvUtils::GuardRow(row, [&] {
      for (auto column : row.FilledColumns()) {
        if (column == "from") continue;
        int32_t to = 0;
        KeyFromJson(std::string(column), 0, *TypeOf<int32_t>, &to);
        sTable[line.first][to] = row.At<AccessoryMutexBehaviour>(column);
      }
    });
  }
}

// Paral: both can be worn at the same time.
AccessoryMutexBehaviour AccessoryMutexManager::GetBehaviour(int32_t curId, int32_t targetId) {
  auto* row = sTable.Find(curId);
  return row ? row->Get(targetId) : AccessoryMutexBehaviour::Paral;
}
