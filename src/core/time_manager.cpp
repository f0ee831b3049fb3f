#include "core/time_manager.h"

#include <mutex>

#include "core/codec.h"
#include "core/config_steps.h"
#include "core/log.h"
#include "core/table.h"

CONFIG_STEP(TimeManager)

static std::mutex sMutex;

// Servers that run beside the player leave the table empty: their zone is the device's own.
void TimeManager::Init() {
  auto rows = CsvUtils::OpenCSVList("AssetBundles/Config/local_time_offset.csv");
  ServerLocalTimeOffset = rows.empty() ? DateTime::Now().LocalOffset() : rows[0].At<int64_t>("local_time_offset");
}

int64_t TimeManager::GetTime() {
  if (!TimeSynced) LogUtils::Error("Time not synced while GetTimeImpl");
  std::lock_guard lock(sMutex);
  int64_t now = std::max(DateTime::Now().TotalMilliseconds() + TimeOffset, PreTime.load());
  PreTime = now;
  return now;
}

void TimeManager::HandleServerTime(int64_t time, bool forceReset) {
  constexpr float kSlowFrame = 0.2f;
  constexpr int64_t kMostStep = 50;
  if (TimeSynced && LastDeltaTime() > kSlowFrame) return;
  std::lock_guard lock(sMutex);
  int64_t offset = time - DateTime::Now().TotalMilliseconds();
  if (!TimeSynced.exchange(true) || forceReset) {
    TimeOffset = offset;
    PreTime = 0;
  } else {
    TimeOffset += std::clamp((offset - TimeOffset) / 10, -kMostStep, kMostStep);
  }
}
