#pragma once
// The players' records as other services need them: how others see a player, what is counted of his matches, his level,
// and the lesson with which newcomers begin. account.cpp has what happens by itself; the requests stand in profile.cpp,
// match_records.cpp and session.cpp.

#include "server/service.h"

struct MatchOrder;
struct PlayerResult;

class AccountService : public Service {
 public:
  // The player as others see him in lists and on cards, with his present status.
  Ref<PlayerBriefInfo> Brief(const Player& player) const;
  // Whether the player is online, and what he does there. Never null.
  Ref<PlayerBriefStatus> StatusOf(int32_t playerId) const;
  // Two thirds of the sample players are always online. The others, for whom this is true, only are while they do
  // something.
  static bool IsMostlyAway(int32_t sampleId) { return sampleId % 3 == 0; }
  // Notes that the player was seen just now, if he is a sample player. Of real ones, their links tell that.
  void NoteIfSample(int32_t playerId);

  // Whether the player is a newcomer who hasn't finished the lesson yet. His first match is the lesson, whatever he
  // starts by himself (LessonFor); its end opens everything else.
  static constexpr int32_t kLesson = 9;  // the class id of its game
  bool NeedsLesson(int32_t playerId) const { return saved.Untaught.contains(playerId); }
  static MatchOrder LessonFor(int32_t playerId);
  // If the player needs the lesson, sends him into it and returns true. The caller then drops what he has asked for.
  bool StartLessonInstead(const Player& player);

  // Counts a match that has just ended. The rewards depend on how many matches the player has finished today, so this
  // must come before they are given.
  void RecordMatch(PlayerResult& result);
  // Sends the player's client his records by game, hero and weapon.
  void SendMatchRecords(const Player& player);

  void Started() override;
  void PlayerCreated(Player& player) override;
  void PlayerConnecting(Player& player) override;
  void PlayerConnected(Player& player, bool isReconnect) override;
  void Step() override;

  struct Saved {
    SavedSet<int32_t> Untaught;  // players who still need the lesson
    // By player: the last level for which he has got the awards. A higher one in his record is still to be told.
    SavedMap<int32_t, int32_t> RewardedLevels = Empty;
    // By player and game: how he has fared there lately. His own record doesn't save it.
    SavedMap<int32_t, Map<int32_t, Ref<PlayerGameStyleInfo>>> Styles = Empty;
    SavedSet<int32_t> Verified = Empty;  // players who have had the reward for verifying their identity
    DESCRIBE(Saved, Untaught, RewardedLevels, Styles, Verified)
  } saved;

 private:
  static void ForgetEarlierDaysCount(Player& player);
  PlayerStatus ActivityOf(int32_t playerId) const;
};
