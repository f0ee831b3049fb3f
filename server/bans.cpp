#include "server/bans.h"

#include "net/records.h"

namespace {

struct BanService : Service {
  std::vector<BanRule> matchBanRules;
};

bool Lasts(const Ban& ban) { return ban.Until > LocalServer::Now(); }

}  // namespace

SERVICE(BanService)

void AddBanRule(LocalServer& server, std::initializer_list<int32_t> codes, int32_t errCode, BanRule banOf) {
  using R = ReqType;
  for (int32_t code : codes) {
    // Only the code tells what a request is. A manipulated client could send any handle and any record with it.
    bool isLogin = code == R::AAA_LOGIN || code == R::AAA_LOGIN_BY_COOKIE || code == R::AAA_LOGIN_BY_PLAYER_ID;
    bool isConnect = code == R::PM_CONNECT || code == R::PM_RECONNECT;
    bool isDecision = code == R::PLAYER_CHALLENGE_RESPONSE || code == R::PLAYER_GUILD_CHALLENGE_RESPONSE;
    server.answers[code] = [=, &server, answer = server.answers.at(code)](Call& call) -> Ref<GSerializable> {
      // A challenge can be turned down in spite of a ban.
      if (isDecision && !call.msg.data.To<IntBoolRequest>().ValB) return answer(call);

      // Whose request is it? Before the login is done, the link has no player yet. A connect names him. A login has to
      // be answered first: only the reply tells who it is.
      auto loginReply = isLogin ? answer(call) : nullptr;
      auto login = loginReply.As<AAALoginResponse>();
      if (isLogin && !login) return loginReply;
      int32_t playerId = call.playerId;
      if (isConnect) playerId = call.msg.data.To<PMConnectRequest>().PlayerId;
      if (login) playerId = login->PlayerId;
      auto player = server.FindPlayerToChange(playerId);
      auto ban = player ? banOf(*player) : Ban();
      if (!Lasts(ban)) return isLogin ? loginReply : answer(call);

      auto rep = New<StringArrayResponse>();
      rep->List = {ToText(ban.Until), ban.Reason};
      call.Fail(errCode);
      return rep;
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
  auto player = server.FindPlayerToChange(playerId);
  auto bans = [&](const BanRule& banOf) { return Lasts(banOf(*player)); };
  return player && std::ranges::any_of(server.Get<BanService>().matchBanRules, bans);
}
