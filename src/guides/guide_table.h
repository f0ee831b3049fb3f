#pragma once
// Decides which guide of the lobby or the battle screen is due. That follows from counters of the player's record, such
// as his matches or his level: nothing is stored of the guides that he has seen. The UIGuideManager shows them.

#include "core/containers.h"
#include "core/describe.h"
#include "core/event.h"

ENUM(GuideScene, Lobby, Game)
ENUM(GuideEvent, GameCount, GameStart, Rank, Level)

struct Guide {
  int32_t Id = 0;
  GuideScene Scene{};
  GuideEvent Event{};
  int32_t Index = 0;    // The guide is due when the counter named by `Event` has this value.
  Text Prefab;          // name of the template below "Guide/"
  bool Repeat = false;  // The guide comes again in each new screen, until the counter has another value.
  int32_t Priority = 0;
  DESCRIBE(Guide, Id, Scene, Event, Index, Prefab, Repeat, Priority)
};

class MeManager;

namespace Common {

struct GuideManager {  // The one without `Common::` runs the script of the training match.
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
