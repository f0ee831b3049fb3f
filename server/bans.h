#pragma once
// Bans. A rule tells whether a player is banned at present; it is laid over the answers to other features' requests,
// which know nothing of bans:
//
//   AddMatchBanRule(*server, [](Player& player) { return Ban{player.CreditScoreUnbanTime, "ban_low_credit"}; });

#include "protocol/err_code.h"
#include "server/service.h"

struct Ban {
  int64_t Until = 0;  // in ms, as LocalServer::Now() counts; 0 or a time in the past means that there is no ban
  Text Reason;        // a text, or the key of one
  DESCRIBE(Ban, Until, Reason)
};
using BanRule = std::function<Ban(Player&)>;

// While the rule gives a running ban, the player's requests with these codes are refused by `errCode`, and the reply
// tells the ban's end and reason. An answer to somebody's question is let through if it is a "no".
void AddBanRule(LocalServer& server, std::initializer_list<int32_t> codes, int32_t errCode, BanRule banOf);
// The same for all requests that lead into a match. It doesn't touch the team in which the player sits already: whoever
// bans him must take him out of it.
void AddMatchBanRule(LocalServer& server, const BanRule& banOf, int32_t errCode = ErrCode::PLAYER_BAN_GAME);
// Whether one of the rules that were added by AddMatchBanRule bans the player now.
bool IsBannedFromMatches(LocalServer& server, int32_t playerId);
