/*
 * Answers two small questions for callers: how high the main game's ground lies, and which
 * localized phrase tells the time left before an expiry.
 */
#include "model/utils.h"

#include "core/language_manager.h"
#include "model/game.h"
#include "model/game_info.h"
#include "net/me_session.h"

float Utils::GroundHeight() {
  auto& game = MeSession::MainGame();
  // Without a main game the height is 0.
  return game ? game->Info()->GroundHeight : 0;
}

Text Utils::ExpireTimeToString(DateTime expire, DateTime now) {
  if (expire <= now) return LanguageManager::GetText("Item.Expired");
  // Each division drops the remainder, so 47 hours 59 minutes left reads as 1 day, and under 60
  // seconds as soon.
  int64_t minutes = (expire.ticks - now.ticks) / DateTime::kTicksPerSecond / 60;
  int64_t hours = minutes / 60;
  int64_t days = hours / 24;
  if (days > 0) return LanguageManager::GetText("Item.ExpireDay", days);
  if (hours > 0) return LanguageManager::GetText("Item.ExpireHour", hours);
  if (minutes > 0) return LanguageManager::GetText("Item.ExpireMinute", minutes);
  return LanguageManager::GetText("Item.ExpireSoon");
}
