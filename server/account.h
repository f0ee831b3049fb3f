#pragma once
#include "server/service.h"

struct MatchOrder;
struct PlayerResult;

// What the players do at present, and how others see them.
class AccountService : public Service {
 public:
  Ref<PlayerBriefInfo> Brief(const Player& player) const;
  Ref<PlayerBriefStatus> StatusOf(int32_t playerId) const;
  void PlayerCreated(Player& player) override;
  void PlayerConnecting(Player& player) override;
  void PlayerConnected(Player& player, bool isReconnect) override;
  void Step() override;

  // A newcomer's first match is the lesson, whatever he starts by himself; only its end opens everything.
  bool NeedsLesson(int32_t playerId) const { return saved.Untaught.contains(playerId); }
  static MatchOrder LessonFor(int32_t playerId);

  void RecordMatch(PlayerResult& result);  // before he is paid, as that depends on the day's count
  void SendMatchRecords(const Player& player);

  struct Saved {
    SavedSet<int32_t> Untaught;
    SavedMap<int32_t, int32_t> RewardedLevels = Empty;  // the last that each has got his awards for
    DESCRIBE(Saved, Untaught, RewardedLevels)
  } saved;
};
