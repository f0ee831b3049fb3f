#pragma once
#include "server/service.h"

struct MatchOrder;
struct PlayerResult;

// What the players do at present, and how others see them.
class AccountService : public Service {
 public:
  Ref<PlayerBriefInfo> Brief(const Player& player) const;
  Ref<PlayerBriefStatus> StatusOf(int32_t playerId) const;
  void Found(Player& player) override;
  void Coming(Player& player) override;
  void Entered(Player& player, bool again) override;
  void Step() override;

  // A newcomer's first match is the lesson, whatever he starts by himself; only its end opens everything.
  bool NeedsLesson(int32_t playerId) const { return kept.Untaught.contains(playerId); }
  static MatchOrder LessonFor(int32_t playerId);

  void RecordMatch(PlayerResult& result);  // before he is paid, as that depends on the day's count
  void TellRecords(const Player& player);

  struct Kept {
    Set<int32_t> Untaught;
    Map<int32_t, int32_t> ToldLevels = Empty;  // the last that each has got his awards for
    DESCRIBE(Kept, Untaught, ToldLevels)
  } kept;
};
