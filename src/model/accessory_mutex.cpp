#include "model/accessory_mutex.h"

#include "core/config_steps.h"
#include "core/csv.h"
#include "core/to_number.h"

CONFIG_STEP(AccessoryMutexManager)  // lets the start of the program call its Init

static Map<int32_t, Map<int32_t, AccessoryMutexBehaviour>> sTable;

// Each row of the table is an accessory that is worn, each column one that is about to be put on.
void AccessoryMutexManager::Init() {
  auto rows = CsvUtils::OpenCSV<int32_t>("AssetBundles/Config/accessory_mutex.csv", "from");
  sTable.clear();
  for (auto& [worn, cells] : rows) {
    // The first cell that can't be read is logged and ends its row.
    CsvUtils::GuardRow(cells, [&] {
      for (auto column : cells.FilledColumns()) {
        if (column == "from") continue;
        auto other = ToNumber<int32_t>(column);
        if (!other) cells.Fail(column, "is no accessory");
        sTable[worn][*other] = cells.At<AccessoryMutexBehaviour>(column);
      }
    });
  }
}

AccessoryMutexBehaviour AccessoryMutexManager::GetBehaviour(int32_t curId, int32_t targetId) {
  auto* row = sTable.Find(curId);
  return row ? row->Get(targetId, AccessoryMutexBehaviour::Paral) : AccessoryMutexBehaviour::Paral;
}
