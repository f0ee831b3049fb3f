/*
 * Words the time left until an expiry in the largest unit of which at least one whole is left.
 */
#include "core/utils.h"

#include "core/language_manager.h"

Text Utils::ExpireTimeToString(DateTime expire, DateTime now) {
  if (expire <= now) return LanguageManager::GetText("Item.Expired");
  int64_t seconds = (expire.ticks - now.ticks) / DateTime::kTicksPerSecond;
  // The largest unit must come first. Parts are dropped: 90,000 seconds give 1 day, 7,199 give 1
  // hour.
  for (auto [unit, key] : {std::pair{86'400, "Item.ExpireDay"}, {3600, "Item.ExpireHour"}, {60, "Item.ExpireMinute"}})
    if (seconds >= unit) return LanguageManager::GetText(key, seconds / unit);
  return LanguageManager::GetText("Item.ExpireSoon");
}
