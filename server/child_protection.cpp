#include "server/child_protection.h"

#include "server/bans.h"

static constexpr int64_t kADay = 90 * 60'000, kToFinish = 5 * 60'000;

SERVICE(ChildProtectionService)
ANSWER(PLAYER_CLIENT_FOCUS, &ChildProtectionService::Focus)

static int64_t Today() { return TimeManager::ToServerLocalDateTime(DateTime::Now()).Days(); }

bool ChildProtectionService::IsProtected(const Player& player) {
  return player.CPLevel != ChildProtectLevel::Adult && player.CPLevel != ChildProtectLevel::Uncertified;
}

int64_t ChildProtectionService::TimeLeft(const Player& player) const {
  auto day = kept.Days.Get(player.Id);
  return day.Number == Today() ? std::max<int64_t>(kADay - day.Played, 0) : kADay;
}

void ChildProtectionService::Started() {
  auto isOver = [this](Player& player) {
    return IsProtected(player) && TimeLeft(player) == 0 ? Ban{INT64_MAX, {}} : Ban();
  };
  BarFromMatches(*server, isOver, ErrCode::PLAYER_CHILD_PROTECT_FORBID_GAME);
}

void ChildProtectionService::Entered(Player& player, bool) {
  myPresent[player.Id] = {};
  if (IsProtected(player) && TimeLeft(player) <= kToFinish) Tell(player);
}

// What was announced doesn't stand still while he looks elsewhere.
void ChildProtectionService::Step() {
  constexpr int64_t kMostAtOnce = 10'000;  // the device may have slept
  int64_t passed = LocalServer::Now() - myLastLook;
  if (passed < 1000) return;
  myLastLook += passed;
  for (auto& [id, presence] : myPresent) {
    auto& player = server->GetPlayer(id);
    bool isProtected = IsProtected(player);
    if (isProtected && (!presence.isAway || presence.isWarned)) {
      int64_t played = kADay - TimeLeft(player) + std::min(passed, kMostAtOnce);
      kept.Days[id] = {Today(), played};
    }
    if (presence.isWarned != (isProtected && TimeLeft(player) <= kToFinish)) Tell(player);
  }
}

void ChildProtectionService::Tell(const Player& player) {
  bool warns = myPresent[player.Id].isWarned = IsProtected(player) && TimeLeft(player) <= kToFinish;
  if (warns)
    server->PushTo(player.Id, MsgType::PLAYER_CP_TIME_END, Carrying<LongMsg>(LocalServer::Now() + TimeLeft(player)));
  server->PushTo(player.Id, MsgType::PLAYER_CHILD_PROTECT,
                 Carrying<IntMsg>(warns ? ErrCode::PLAYER_CHILD_PROTECT_FORBID_GAME : 0));
}
