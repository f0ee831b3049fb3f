#include "guides/guide_table.h"

#include "account/me.h"
#include "core/config_steps.h"
#include "core/table.h"
#include "model/game.h"

namespace Common {

CONFIG_STEP(GuideManager)

static List<Guide> sGuides, sRepeating;

static void StartDueGuides(GuideEvent ge, int32_t val) { GuideManager::TryDoGuide(ge, val, /*onlyRepeat=*/false); }

static void FollowPlayer() {
  auto& player = MeManager::MainPlayer();
  if (!player) return;
  player->OnGameDataUpdate.Add(+[] { StartDueGuides(GuideEvent::GameCount, Me().DataEndCount); });
  player->OnRankUpdate.Add(+[](Player& me) { StartDueGuides(GuideEvent::Rank, me.Rank); });
  player->OnLevelUpdate.Add(+[](Player& me) { StartDueGuides(GuideEvent::Level, me.Level); });
  GuideManager::OnResetGuide();
  // The guides that come once wait until the counter changes.
  GuideManager::TryDoGuide(GuideEvent::GameCount, player->DataEndCount, /*onlyRepeat=*/true);
}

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
