/*
 * Reads the ground height from the session's present match, adjusts the particle systems under a
 * node, and words the time left until an expiry.
 */
#include "battle/match/utils.h"

#include "core/language_manager.h"
#include "engine/particles.h"
#include "model/game.h"
#include "model/game_info.h"
#include "net/me_session.h"

float Utils::GroundHeight() {
  auto& game = MeSession::MainGame();
  return game ? game->Info()->GroundHeight : 0;
}

void Utils::ParticleScalePrepare(Node& node) {
  for (auto* particles : node.GetAll<ParticleSystem>(/*includeInactive=*/true))
    particles->scaling = ParticleScaling::Hierarchy;
}

// Multiplies the present lifetime, so repeated calls add up: scaling by 2 twice gives 4 times.
void Utils::ScaleParticleDistance(Node& node, float scale) {
  for (auto* particles : node.GetAll<ParticleSystem>(/*includeInactive=*/true))
    particles->lifetime = particles->lifetime * scale;
}

Text Utils::ExpireTimeToString(DateTime expire, DateTime now) {
  if (expire <= now) return LanguageManager::GetText("Item.Expired");
  // Each division rounds down and only the largest unit that isn't 0 is told: 47 hours 59 minutes
  // read as 1 day, 59 seconds as Item.ExpireSoon.
  int64_t minutes = (expire.ticks - now.ticks) / DateTime::kTicksPerSecond / 60;
  int64_t hours = minutes / 60;
  int64_t days = hours / 24;
  if (days > 0) return LanguageManager::GetText("Item.ExpireDay", days);
  if (hours > 0) return LanguageManager::GetText("Item.ExpireHour", hours);
  if (minutes > 0) return LanguageManager::GetText("Item.ExpireMinute", minutes);
  return LanguageManager::GetText("Item.ExpireSoon");
}
