#pragma once
// A ban is laid over the answers of the other features, which know nothing of it.

#include "server/service.h"

struct Ban {
  int64_t Until = 0;
  Text Reason;
  DESCRIBE(Ban, Until, Reason)
};
using BanRule = std::function<Ban(Player&)>;

// While a player's ban lasts, these requests of his are refused with its end and its reason; he may still decline.
void AddBanRule(LocalServer& server, std::initializer_list<int32_t> codes, int32_t errCode, BanRule banOf);
// Whoever bans him then takes him out of his team, too.
void AddMatchBanRule(LocalServer& server, const BanRule& banOf, int32_t errCode = ErrCode::PLAYER_BAN_GAME);
bool IsBannedFromMatches(LocalServer& server, int32_t playerId);
