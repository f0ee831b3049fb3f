#include "teams/lesson.h"

#include "account/me.h"
#include "model/game.h"
#include "model/game_info.h"
#include "teams/team_requests.h"
#include "ui/dialogs/prompts.h"

static constexpr int32_t kLessonClassId = 9;
static bool sIsWanted = false;  // The player has asked for the lesson itself, and it hasn't appeared yet.

bool Lesson::IsDue() {
  constexpr int32_t kMatchesInsteadOfIt = 2;  // After the lesson itself, the server counts as many.
  return Me().DataEndCount < kMatchesInsteadOfIt;
}

// The lesson belongs to no entry (-1), and asks for no other hero or weapon than the player's own (0).
void Lesson::Start() {
  OperStartGame::DoOperation(kLessonClassId, GameListType::Novice, /*entryId=*/-1, /*characterClassId=*/0,
                             /*weaponClassId=*/0, [](int32_t errCode) { sIsWanted = errCode == 0; });
}

void Lesson::ExplainUnlessWanted() {
  bool wasWanted = sIsWanted;
  sIsWanted = false;
  auto& game = MeManager::MainGame();
  bool isLesson = game && game->Info()->ClassId == kLessonClassId && !MeManager::Instance()->IsObserve;
  // Whoever comes back into a running lesson has read it already.
  if (isLesson && !game->Started && !wasWanted) Prompts::Toast("lesson_first");
}
