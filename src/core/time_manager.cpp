#include "core/time_manager.h"

#include <mutex>

#include "core/codec.h"
#include "core/config_steps.h"
#include "core/log.h"
#include "core/table.h"

CONFIG_STEP(TimeManager)

static std::mutex sMutex;

// The table of a server that runs on the player's own device is empty, as both are in the same zone.
void TimeManager::Init() {
  auto rows = CsvUtils::OpenCSVList("AssetBundles/Config/local_time_offset.csv");
  ServerLocalTimeOffset = rows.empty() ? DateTime::Now().LocalOffset() : rows[0].At<int64_t>("local_time_offset");
}

int64_t TimeManager::GetTime() {
  // Until a server has told its time, that of the device has to do.
  if (!TimeSynced) LogUtils::Error("Time not synced while GetTimeImpl");
  std::lock_guard lock(sMutex);
  // The time never goes back, also when the servers' clock turns out to be behind.
  int64_t now = std::max(DateTime::Now().TotalMilliseconds() + TimeOffset, PreTime.load());
  PreTime = now;
  return now;
}

void TimeManager::HandleServerTime(int64_t time, bool forceReset) {
  constexpr float kSlowFrame = 0.2f;         // seconds
  constexpr int64_t kLongestStep = 50;       // milliseconds
  constexpr int64_t kPartOfDifference = 10;  // Each call takes a tenth of the difference away.

  // During a slow frame the message may have waited, so that its time is old.
  if (TimeSynced && LastDeltaTime() > kSlowFrame) return;
  std::lock_guard lock(sMutex);
  int64_t offset = time - DateTime::Now().TotalMilliseconds();
  bool wasSynced = TimeSynced.exchange(true);
  if (!wasSynced || forceReset) {
    TimeOffset = offset;
    PreTime = 0;  // This once GetTime may go back.
  } else {
    TimeOffset += std::clamp((offset - TimeOffset) / kPartOfDifference, -kLongestStep, kLongestStep);
  }
}
