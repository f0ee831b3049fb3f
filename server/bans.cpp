#include "server/bans.h"

#include "net/records.h"
#include "protocol/req_type.h"

namespace {

struct BanService : Service {
  std::vector<BanRule> matchBanRules;
};

bool Lasts(const Ban& ban) { return ban.Until > LocalServer::Now(); }

// The player's ban by this rule; none when there is no such player.
Ban FindBan(LocalServer& server, int32_t playerId, const BanRule& banOf) {
  auto player = server.FindPlayerToChange(playerId);
  return player ? banOf(*player) : Ban();
}

}  // namespace

SERVICE(BanService)

void AddBanRule(LocalServer& server, std::initializer_list<int32_t> codes, int32_t errCode, BanRule banOf) {
  using R = ReqType;
  for (int32_t code : codes) {
    // Only the code tells what a request is. A manipulated client could address it to another service, and send any
    // record with it.
    bool isLogin = code == R::AAA_LOGIN || code == R::AAA_LOGIN_BY_COOKIE || code == R::AAA_LOGIN_BY_PLAYER_ID;
    bool isConnect = code == R::PM_CONNECT || code == R::PM_RECONNECT;
    bool isDecision = code == R::PLAYER_CHALLENGE_RESPONSE || code == R::PLAYER_GUILD_CHALLENGE_RESPONSE;
    server.answers[code] = [=, &server, answer = server.answers.at(code)](Call& call) -> Ref<GSerializable> {
      auto refuse = [&](const Ban& ban) {
        auto rep = New<StringArrayResponse>();
        rep->List = {ToText(ban.Until), ban.Reason};
        call.errCode = errCode;
        return rep;
      };

      if (isLogin) {
        // Only the reply tells whose login it is. A banned player gets another reply, without the cookie that he would
        // need to go on.
        auto reply = answer(call);
        auto login = reply.As<AAALoginResponse>();
        if (!login) return reply;  // The login has failed.
        auto ban = FindBan(server, login->PlayerId, banOf);
        if (Lasts(ban)) return refuse(ban);
        return reply;
      }

      // A challenge can be turned down in spite of a ban.
      if (isDecision && !call.msg.data.To<IntBoolRequest>().ValB) return answer(call);

      // The link of a connect has no player yet, so the request names him.
      int32_t playerId = isConnect ? call.msg.data.To<PMConnectRequest>().PlayerId : call.playerId;
      auto ban = FindBan(server, playerId, banOf);
      if (Lasts(ban)) return refuse(ban);
      return answer(call);
    };
  }
}

void AddMatchBanRule(LocalServer& server, const BanRule& banOf, int32_t errCode) {
  using R = ReqType;
  server.Get<BanService>().matchBanRules.push_back(banOf);
  AddBanRule(
      server,
      {R::PLAYER_TEAM_CREATE, R::PLAYER_TEAM_JOIN, R::PLAYER_START_GAME, R::PLAYER_CHALLENGE, R::PLAYER_GUILD_CHALLENGE,
       R::PLAYER_CHALLENGE_RESPONSE, R::PLAYER_GUILD_CHALLENGE_RESPONSE, R::PLAYER_COMPETITION_SIGN_UP},
      errCode, banOf);
}

bool IsBannedFromMatches(LocalServer& server, int32_t playerId) {
  auto isBannedBy = [&](const BanRule& banOf) { return Lasts(FindBan(server, playerId, banOf)); };
  return std::ranges::any_of(server.Get<BanService>().matchBanRules, isBannedBy);
}
