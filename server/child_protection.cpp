#include "server/child_protection.h"

#include "server/bans.h"
#include "server/teams.h"

static constexpr int64_t kPlayTimeADay = 90 * 60'000;
static constexpr int64_t kWarningTime = 5 * 60'000;  // before the end of the play time

SERVICE(ChildProtectionService)
ANSWER(PLAYER_CLIENT_FOCUS, &ChildProtectionService::SetFocus)

// The number of the day in the server's calendar.
static int64_t Today() { return TimeManager::ToServerLocalDateTime(DateTime::Now()).TotalDays(); }

bool ChildProtectionService::IsProtected(const Player& player) {
  return player.CPLevel != ChildProtectLevel::Adult && player.CPLevel != ChildProtectLevel::Uncertified;
}

int64_t ChildProtectionService::TimeLeft(const Player& player) const {
  auto day = saved.Days.Get(player.Id);
  return day.Number == Today() ? std::max<int64_t>(kPlayTimeADay - day.Played, 0) : kPlayTimeADay;
}

void ChildProtectionService::Started() {
  auto isOver = [this](Player& player) {
    return IsProtected(player) && TimeLeft(player) == 0 ? Ban{INT64_MAX, {}} : Ban();
  };
  AddMatchBanRule(*server, isOver, ErrCode::PLAYER_CHILD_PROTECT_FORBID_GAME);
}

void ChildProtectionService::PlayerConnected(Player& player, bool) {
  myPresent[player.Id] = {};
  if (IsProtected(player) && TimeLeft(player) <= kWarningTime) SendWarning(player);
}

// Time passes while the player's window has the focus. Once the end has been announced for a certain minute, it passes
// in any case.
void ChildProtectionService::Step() {
  constexpr int64_t kMostAtOnce = 10'000;  // If more has passed, the device has slept.
  int64_t passed = LocalServer::Now() - myLastLook;
  if (passed < 1000) return;
  myLastLook += passed;
  for (auto& [id, presence] : myPresent) {
    auto& player = server->GetPlayer(id);
    bool isProtected = IsProtected(player);
    if (isProtected && (!presence.isAway || presence.isWarned)) {
      int64_t played = kPlayTimeADay - TimeLeft(player) + std::min(passed, kMostAtOnce);
      saved.Days[id] = {Today(), played};
      // He can't be taken along into a friend's next match.
      if (played >= kPlayTimeADay) server->Get<TeamService>().RemovePlayer(id);
    }
    if (presence.isWarned != (isProtected && TimeLeft(player) <= kWarningTime)) SendWarning(player);
  }
}

// Warns the player if his time is nearly over, or else takes an earlier warning back.
void ChildProtectionService::SendWarning(const Player& player) {
  bool warns = IsProtected(player) && TimeLeft(player) <= kWarningTime;
  myPresent[player.Id].isWarned = warns;
  if (warns)
    server->PushTo(player.Id, MsgType::PLAYER_CP_TIME_END, WithValue<LongMsg>(LocalServer::Now() + TimeLeft(player)));
  server->PushTo(player.Id, MsgType::PLAYER_CHILD_PROTECT,
                 WithValue<IntMsg>(warns ? ErrCode::PLAYER_CHILD_PROTECT_FORBID_GAME : 0));
}
