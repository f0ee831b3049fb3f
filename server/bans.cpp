#include "server/bans.h"

#include "account/records.h"
#include "net/records.h"

void Bar(LocalServer& server, std::initializer_list<int32_t> codes, int32_t errCode, BanOf banOf) {
  for (int32_t code : codes)
    server.answers[code] = [=, &server, answer = server.answers.at(code)](Call& call) -> Ref<GSerializable> {
      // Who is coming in is known by what he sends, or by what he would be told.
      auto connect = call.msg.data.As<PMConnectRequest>();
      auto login = call.msg.handle == Const::AAA_HANDLE ? answer(call).As<AAALoginResponse>() : nullptr;
      auto player = server.FindPlayer(login ? login->PlayerId : connect ? connect->PlayerId : call.playerId);
      auto ban = player ? banOf(*player) : Ban();
      if (ban.Until <= LocalServer::Now()) return login ? Ref<GSerializable>(login) : answer(call);
      auto rep = New<StringArrayResponse>();
      rep->List = {ToText(ban.Until), ban.Reason};
      return call.Fail(errCode), rep;
    };
}

void BarFromMatches(LocalServer& server, BanOf banOf) {
  using R = ReqType;
  Bar(server,
      {R::PLAYER_TEAM_CREATE, R::PLAYER_TEAM_JOIN, R::PLAYER_START_GAME, R::PLAYER_CHALLENGE,
       R::PLAYER_GUILD_CHALLENGE},
      ErrCode::PLAYER_BAN_GAME, std::move(banOf));
}
