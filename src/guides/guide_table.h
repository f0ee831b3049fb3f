#pragma once
// Which guide of the lobby or the battle screen is due. That follows from the player's counters alone: nothing of it is
// stored. The guides themselves are shown by the UIGuideManager.

#include "core/containers.h"
#include "core/describe.h"
#include "core/event.h"

ENUM(GuideScene, Lobby, Game)
ENUM(GuideEvent, GameCount, GameStart, Rank, Level)

struct Guide {
  int32_t Id = 0;
  GuideScene Scene{};
  GuideEvent Event{};
  int32_t Index = 0;    // the value of that counter
  Text Prefab;          // below "Guide/"
  bool Repeat = false;  // with each new screen, until the counter moves on
  int32_t Priority = 0;
  DESCRIBE(Guide, Id, Scene, Event, Index, Prefab, Repeat, Priority)
};

class MeManager;

namespace Common {

struct GuideManager {
  static constexpr std::string_view CsvFile = "AssetBundles/Config/guide.csv";
  static inline MulAction<const Guide&> OnStartGuide, OnStartRepeatGuide, OnEndRepeatGuide;
  static inline MulAction<> OnResetGuide;  // another player record has come

  static void Init();
  static void ListenTo(MeManager& me);  // from the start of a session
  static Ptr<const Guide> GetGuide(int32_t guideId);
  static void TryDoGuide(GuideEvent ge, int32_t val, bool onlyRepeat);
  static void ClearRepeatGuide(GuideEvent ge);
};

}  // namespace Common
