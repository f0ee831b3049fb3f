#include "server/bans.h"

#include "account/records.h"
#include "net/records.h"

namespace {

struct BanService : Service {
  std::vector<BanRule> matchBanRules;
};

bool Lasts(const Ban& ban) { return ban.Until > LocalServer::Now(); }

}  // namespace

SERVICE(BanService)

void AddBanRule(LocalServer& server, std::initializer_list<int32_t> codes, int32_t errCode, BanRule banOf) {
  for (int32_t code : codes) {
    server.answers[code] = [=, &server, answer = server.answers.at(code)](Call& call) -> Ref<GSerializable> {
      auto decision = call.msg.data.As<IntBoolRequest>();
      if (decision && !decision->ValB) return answer(call);  // A challenge can be turned down in spite of a ban.

      // A link that is still coming in isn't bound to a player. A connect names him, and a login has to be answered
      // before one knows whose it is.
      auto connect = call.msg.data.As<PMConnectRequest>();
      auto login = call.msg.handle == Const::AAA_HANDLE ? answer(call).As<AAALoginResponse>() : nullptr;
      int32_t playerId = call.playerId;
      if (connect) playerId = connect->PlayerId;
      if (login) playerId = login->PlayerId;
      auto player = server.FindPlayer(playerId);
      auto ban = player ? banOf(*player) : Ban();
      if (!Lasts(ban)) return login ? Ref<GSerializable>(login) : answer(call);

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
  auto player = server.FindPlayer(playerId);
  auto bans = [&](const BanRule& banOf) { return Lasts(banOf(*player)); };
  return player && std::ranges::any_of(server.Get<BanService>().matchBanRules, bans);
}
