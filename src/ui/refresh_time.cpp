#include "ui/refresh_time.h"

#include "core/time_manager.h"

// The clock is looked at each second, since it can be set by the servers, or leap when the device has slept.
static Routine WaitFor(DateTime time, std::function<void()> step) {
  while (TimeManager::GetDateTime() < time) co_await Seconds(1);
  step();
}

void RefreshTime::Set(Component& owner, DateTime time, std::function<void()> step) {
  myWait.Stop();
  if (time > TimeManager::GetDateTime()) owner.Run(myWait, WaitFor(time, std::move(step)));
}

DateTime RefreshTime::NextDay() {
  DateTime nextDay = TimeManager::GetServerLocalDateTime().Date().AddDays(1);
  return nextDay.AddMilliseconds(-TimeManager::ServerLocalTimeOffset);  // from the servers' local time back to UTC
}
