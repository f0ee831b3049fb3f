#pragma once
// Challenges: a player asks another one for a duel, or the leader of a guild asks another guild for a match. Sample
// players answer after a moment. A challenge without an answer counts as refused after 20 seconds. Until then nobody
// else can challenge the same player.

#include "server/service.h"

struct Team;
struct TeamResponse;
namespace sim {
class Match;
}

class ChallengeService : public Service {
 public:
  // PlayerStatus::InChallenge or InGuildChallenge while the player waits for an answer, else None.
  PlayerStatus StatusOf(int32_t playerId) const;

  void ChallengePlayer(Player& player, Call& call, const IntArrayRequest& req);
  void ChallengeGuild(Player& player, const IntArrayRequest& req);
  Ref<TeamResponse> Respond(Player& player, const IntBoolRequest& req);
  void Cancel(Player& player);
  void WithdrawChallengeOf(int32_t challengerId);

  void Started() override;
  void PlayerConnected(Player& player, bool) override { Cancel(player); }  // His client has forgotten the challenge.
  void PlayerDisconnected(Player& player) override { Cancel(player); }
  void Step() override;

 private:
  struct Challenge {
    int32_t targetId = 0;  // the player who must answer
    int32_t gameClassId = 0;
    int32_t playersPerGuild = 0;  // 0 in a duel of two players
    bool isLive = false;          // whether others may watch the match
    int64_t end = LocalServer::Now() + 20'000;
  };
  void Send(Player& player, Challenge challenge, int32_t msgType, const Ref<GSerializable>& msg);
  void SendAnswer(int32_t challengerId, const Challenge& challenge, bool isAccepted);
  Ref<Team> EndChallenge(int32_t challengerId, bool isAccepted);
  Ref<Team> GatherGuilds(int32_t challengerId, const Challenge& challenge);
  void EndChallengesOfPlayersIn(sim::Match& match);

  Map<int32_t, Challenge> myOpen;     // by challenger
  Map<int32_t, int64_t> myLastTimes;  // by challenger: when he sent the last one, in ms
  List<Ref<Team>> myGuildTeams;       // teams of two guilds, whose matches start by themselves when their time is over
};
