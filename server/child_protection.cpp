#include "server/child_protection.h"

#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "server/bans.h"
#include "server/teams.h"

static constexpr int64_t kPlayTimeADay = 90 * 60'000;  // in ms
static constexpr int64_t kWarningTime = 5 * 60'000;    // in ms: how long before the end of the play time

SERVICE(ChildProtectionService)
ANSWER(PLAYER_CLIENT_FOCUS, &ChildProtectionService::SetFocus)

bool ChildProtectionService::IsMinor(const Player& player) {
  return player.CPLevel != ChildProtectLevel::Adult && player.CPLevel != ChildProtectLevel::Uncertified;
}

int64_t ChildProtectionService::TimeLeft(const Player& player) const {
  auto day = saved.Days.Get(player.Id);
  return day.Number == LocalServer::Today() ? std::max<int64_t>(kPlayTimeADay - day.Played, 0) : kPlayTimeADay;
}

bool ChildProtectionService::IsNearlyOver(const Player& player) const {
  return IsMinor(player) && TimeLeft(player) <= kWarningTime;
}

void ChildProtectionService::Started() {
  auto mayBeginNoMatch = [this](Player& player) {
    // This is asked anew with each request, and so the ban ends when the next day begins. Clients show no end of it.
    constexpr int64_t kOpenEnd = INT64_MAX;
    return IsNearlyOver(player) ? Ban{.Until = kOpenEnd} : Ban();
  };
  AddMatchBanRule(*server, mayBeginNoMatch, ErrCode::PLAYER_CHILD_PROTECT_FORBID_GAME);
}

void ChildProtectionService::PlayerConnected(Player& player, bool) {
  myPresent[player.Id] = {};
  if (IsNearlyOver(player)) SendWarning(player);
}

// A minor's time passes while his window has the focus. Once he was warned, it passes in any case, as his client counts
// down to the time that the warning named.
void ChildProtectionService::Step() {
  constexpr int64_t kEveryMs = 1000;
  constexpr int64_t kMostAtOnce = 10'000;  // ms; if more has passed, the device has slept
  if (!LocalServer::HasPassedSince(myLastRound, kEveryMs)) return;
  int64_t passed = std::clamp<int64_t>(LocalServer::Now() - myLastRound, 0, kMostAtOnce);
  myLastRound = LocalServer::Now();
  for (auto& [id, presence] : myPresent) {
    auto& player = server->GetPlayer(id);
    if (IsMinor(player) && (!presence.isAway || presence.isWarned)) {
      int64_t played = kPlayTimeADay - TimeLeft(player) + passed;
      saved.Days[id] = {LocalServer::Today(), played};
      // He can't be taken along into a friend's next match.
      if (IsNearlyOver(player)) server->Get<TeamService>().RemovePlayer(id);
    }
    if (presence.isWarned != IsNearlyOver(player)) SendWarning(player);
  }
}

// Warns the player if his time is nearly over, or else takes an earlier warning back. The error code has his client
// count down to the end; 0 stops that.
void ChildProtectionService::SendWarning(const Player& player) {
  bool warns = IsNearlyOver(player);
  myPresent[player.Id].isWarned = warns;
  if (warns)
    server->PushTo(player.Id, MsgType::PLAYER_CP_TIME_END, WithValue<LongMsg>(LocalServer::Now() + TimeLeft(player)));
  server->PushTo(player.Id, MsgType::PLAYER_CHILD_PROTECT,
                 WithValue<IntMsg>(warns ? ErrCode::PLAYER_CHILD_PROTECT_FORBID_GAME : 0));
}
