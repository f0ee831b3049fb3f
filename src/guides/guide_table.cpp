#include "guides/guide_table.h"

#include "account/me.h"
#include "core/config_steps.h"
#include "core/table.h"
#include "model/game.h"
#include "net/my_event_manager.h"

namespace Common {

CONFIG_STEP(GuideManager)

static List<Guide> sGuides, sRepeating;

static void StartDueGuides(GuideEvent ge, int32_t val) { GuideManager::TryDoGuide(ge, val, /*onlyRepeat=*/false); }

// A new record of the player has come. From now on its changes start the guides.
static void FollowPlayer() {
  auto& player = MeManager::MainPlayer();
  if (!player) return;
  // The + makes a plain function of a lambda. Only such a function can listen without an owner.
  player->OnGameDataUpdate.Add(+[] { StartDueGuides(GuideEvent::GameCount, Me().DataEndCount); });
  player->OnRankUpdate.Add(+[](Player& me) { StartDueGuides(GuideEvent::Rank, me.Rank); });
  player->OnLevelUpdate.Add(+[](Player& me) { StartDueGuides(GuideEvent::Level, me.Level); });
  GuideManager::OnResetGuide();
  // No match has ended just now, so only the guides that repeat begin here, and not those that come once. Guides for a
  // rank or a level wait until that changes.
  GuideManager::TryDoGuide(GuideEvent::GameCount, player->DataEndCount, /*onlyRepeat=*/true);
}

// A guide for "the first match" has the number 1, though none is ended yet. A match that the lists of modes don't
// offer, such as a lesson, starts no guide.
static void StartMatchGuides() {
  int32_t numberOfThisMatch = Me().DataEndCount + 1;
  if (MeManager::MainGame()->Info()->NormalGame) StartDueGuides(GuideEvent::GameStart, numberOfThisMatch);
}

void GuideManager::Init() { sGuides = ReadRows<Guide>(CsvFile); }

void GuideManager::ListenTo(MeManager& me) {
  FollowPlayer();
  me.OnPlayerUpdate.Add(FollowPlayer);
  MyEventManager::OnEnterGame.Add(StartMatchGuides);
}

Ptr<const Guide> GuideManager::GetGuide(int32_t guideId) {
  auto found = std::ranges::find(sGuides, guideId, &Guide::Id);
  return found == sGuides.end() ? nullptr : &*found;
}

// Starts the guides that wait for just this: the event's value is now `val`, such as the level that was reached.
void GuideManager::TryDoGuide(GuideEvent ge, int32_t val, bool onlyRepeat) {
  ClearRepeatGuide(ge);
  for (auto& guide : sGuides) {
    if (guide.Event != ge || guide.Index != val) continue;
    if (guide.Repeat) {
      sRepeating.push_back(guide);
      OnStartRepeatGuide(guide);
    } else if (!onlyRepeat) {
      OnStartGuide(guide);
    }
  }
}

// The event's value has changed, so the guides end that were repeated for the value before.
void GuideManager::ClearRepeatGuide(GuideEvent ge) {
  auto guides = std::exchange(sRepeating, {});
  for (auto& guide : guides) {
    if (guide.Event == ge)
      OnEndRepeatGuide(guide);
    else
      sRepeating.push_back(guide);
  }
}

}  // namespace Common
