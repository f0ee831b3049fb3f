#include "server/challenges.h"

#include "guilds/records.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "server/account.h"
#include "server/game/match.h"
#include "server/guilds.h"
#include "server/relations.h"
#include "server/sample_replies.h"
#include "server/team_checks.h"
#include "teams/records.h"
#include "teams/team.h"

SERVICE(ChallengeService)

PlayerStatus ChallengeService::StatusOf(int32_t playerId) const {
  auto* open = myOpen.Find(playerId);
  if (!open) return PlayerStatus::None;
  return open->playersPerGuild > 0 ? PlayerStatus::InGuildChallenge : PlayerStatus::InChallenge;
}

void ChallengeService::Started() {
  server->Get<GameService>().OnMatchCreated.Add(this, &ChallengeService::EndChallengesOfPlayersIn);
}

// ---- challenging

void ChallengeService::ChallengePlayer(Player& player, Call& call, const IntArrayRequest& req) {
  int32_t gameClassId = req.ValArray[0];
  int32_t targetId = req.ValArray[1];
  bool isLive = req.ValArray[2] != 0;  // whether everybody may watch
  auto& target = server->GetPlayer(targetId);
  Require(target.Id != player.Id && !target.RefuseChallenge, ErrCode::PLAYER_SOLO_CHALLENGE_REFUSE);
  // A newcomer may play with other people before the lesson, but a duel with a sample player gives way to it.
  if (LocalServer::IsSamplePlayer(targetId) && server->Get<AccountService>().StartLessonInstead(player)) {
    // With the reply his client begins to wait for an answer; this ends it.
    call.AfterReply([this, id = player.Id] { server->PushTo(id, MsgType::PLAYER_SOLO_CHALLENGE_ACCEPT); });
    return;
  }
  // Only refuses a game that isn't for duels. The team that it makes isn't kept.
  server->Get<TeamService>().Make(gameClassId, GameListType::Solo);

  auto msg = New<PlayerChallengeMsg>();
  msg->PlayerInfo = server->Get<AccountService>().Brief(player);
  msg->GameClassId = gameClassId;
  msg->IsLive = isLive;
  Send(player, {.targetId = targetId, .gameClassId = gameClassId, .isLive = isLive}, MsgType::PLAYER_BE_CHALLENGED,
       msg);
}

void ChallengeService::ChallengeGuild(Player& player, const IntArrayRequest& req) {
  constexpr int32_t kGuildGame = 14;  // class id of the match that guilds play
  constexpr int32_t kMostPlayersPerGuild = 5;
  int32_t targetGuildId = req.ValArray[0];
  int32_t playersPerGuild = req.ValArray[1];
  bool isLive = req.ValArray[2] != 0;  // whether everybody may watch
  auto target = RequireGuild(*server, targetGuildId);
  Require(target->AllowChallenge && target->Id != player.GuildId && target->MemberCount > 0 &&
              !server->GetPlayer(target->CaptainId()).RefuseChallenge,
          ErrCode::PLAYER_GUILD_CHALLENGE_REFUSE);

  auto msg = New<PlayerGuildChallengeMsg>();
  msg->Guild = RequireGuildLedBy(*server, player);
  msg->PlayerId = player.Id;
  msg->IsLive = isLive;
  msg->PlayerCount = std::clamp(playersPerGuild, 1, kMostPlayersPerGuild);
  Send(player,
       {.targetId = target->CaptainId(),
        .gameClassId = kGuildGame,
        .playersPerGuild = msg->PlayerCount,
        .isLive = isLive},
       MsgType::PLAYER_BE_GUILD_CHALLENGED, msg);
}

// For both kinds of challenges: asks the other player. A sample player answers by himself: he only
// refuses while another real player is in his team.
void ChallengeService::Send(Player& player, Challenge challenge, int32_t msgType, const Ref<GSerializable>& msg) {
  auto& teams = server->Get<TeamService>();
  Require(server->Get<GameService>().ResumableClassId(player.Id) == 0, ErrCode::PLAYER_IN_GAME);
  Require(!teams.IsBlockedByTournament(player.Id), ErrCode::PLAYER_IN_COMPETITION);
  Require(!teams.IsBlockedByTournament(challenge.targetId), ErrCode::TARGET_PLAYER_IN_COMPETITION);
  // A player counts as online for a while after his link has died, but wouldn't hear of the challenge. Sample players
  // have no link, and some of them are offline.
  bool canHear = LocalServer::IsSamplePlayer(challenge.targetId)
                     ? server->Get<AccountService>().StatusOf(challenge.targetId)->Online
                     : server->HasLiveLink(challenge.targetId);
  Require(canHear, ErrCode::AAA_PLAYER_NOT_EXIST);
  Require(!myOpen.contains(player.Id), ErrCode::PLAYER_IN_SOLO_CHALLENGE);
  Require(!server->Get<RelationService>().Blocks(challenge.targetId, player.Id), ErrCode::PLAYER_BE_SHIELD);
  bool isOfGuild = challenge.playersPerGuild > 0;
  auto& games = server->Get<GameService>();
  bool isInMatch = games.ResumableClassId(challenge.targetId) != 0 || games.WatchedBy(challenge.targetId);
  Require(!isInMatch, isOfGuild ? ErrCode::PLAYER_GUILD_CHALLENGE_IN_GAME : ErrCode::PLAYER_SOLO_CHALLENGE_IN_GAME);
  RequireMayPlay(*server, challenge.targetId, isOfGuild);

  // Another question would take the place of the first one, and he might accept the wrong challenger.
  bool isAskedAlready =
      std::ranges::any_of(myOpen, [&](auto& open) { return open.second.targetId == challenge.targetId; });
  int32_t busy = isOfGuild ? ErrCode::PLAYER_GUILD_CHALLENGE_BUSY : ErrCode::PLAYER_SOLO_CHALLENGE_BUSY;
  Require(!isAskedAlready, busy);

  // Each challenge opens a window. Whoever calls one off can send the next one only after a pause.
  constexpr int64_t kPause = 500;  // in ms, as for invitations
  auto& lastTime = myLastTimes[player.Id];
  Require(LocalServer::HasPassedSince(lastTime, kPause), busy);
  lastTime = LocalServer::Now();

  myOpen[player.Id] = challenge;
  server->PushTo(challenge.targetId, msgType, msg);
  server->Get<DelayService>().RunSoon([this, id = player.Id] {
    // If the challenge has ended meanwhile, `Get` returns an empty one, whose targetId is 0.
    int32_t targetId = myOpen.Get(id).targetId;
    if (!LocalServer::IsSamplePlayer(targetId)) return;
    EndChallenge(id, /*isAccepted=*/!SitsWithRealPlayer(server->Get<TeamService>(), targetId, /*askerId=*/id));
  });
}

// ---- the answer

static bool LeadsGuild(LocalServer& server, int32_t playerId) {
  auto guild = GuildOf(server, server.GetPlayer(playerId));
  return guild && (guild->IsCaptain(playerId) || guild->IsViceCaptain(playerId));
}

// The reply to a guild's leader carries the team in which both guilds now gather. After any other answer it is empty.
Ref<TeamResponse> ChallengeService::Respond(Player& player, const IntBoolRequest& req) {
  int32_t challengerId = req.Val;
  bool accepts = req.ValB;
  auto rep = New<TeamResponse>();
  bool isOpen = myOpen.contains(challengerId) && myOpen.at(challengerId).targetId == player.Id;
  if (accepts) {
    Require(isOpen, ErrCode::PLAYER_SOLO_CHALLENGE_CANCELED);
    Require(server->Get<GameService>().ResumableClassId(player.Id) == 0, ErrCode::PLAYER_IN_GAME);
    auto& teams = server->Get<TeamService>();
    Require(!teams.IsBlockedByTournament(player.Id), ErrCode::PLAYER_IN_COMPETITION);
    RequireNotGathering(teams, player);
    Require(!teams.IsBlockedByTournament(challengerId), ErrCode::TARGET_PLAYER_IN_COMPETITION);
    // The challenger may have been banned since he asked.
    bool isOfGuild = myOpen.at(challengerId).playersPerGuild > 0;
    RequireMayPlay(*server, challengerId, isOfGuild);
    // Since the guild's challenge was sent, either leader may have left or lost the lead.
    if (isOfGuild)
      Require(LeadsGuild(*server, challengerId) && LeadsGuild(*server, player.Id),
              ErrCode::PLAYER_SOLO_CHALLENGE_CANCELED);
  }
  if (isOpen) rep->Team = EndChallenge(challengerId, accepts);
  return rep;
}

void ChallengeService::SendAnswer(int32_t challengerId, const Challenge& challenge, bool isAccepted) {
  int32_t msgType = 0;
  if (challenge.playersPerGuild == 0)
    msgType = isAccepted ? MsgType::PLAYER_SOLO_CHALLENGE_ACCEPT : MsgType::PLAYER_SOLO_CHALLENGE_REFUSE;
  else
    msgType = isAccepted ? MsgType::PLAYER_GUILD_CHALLENGE_ACCEPT : MsgType::PLAYER_GUILD_CHALLENGE_REFUSE;
  server->PushTo(challengerId, msgType);
}

// Tells the challenger the answer. If it is a yes, a duel begins at once, and guilds get the team that this returns.
Ref<Team> ChallengeService::EndChallenge(int32_t challengerId, bool isAccepted) {
  auto challenge = myOpen.at(challengerId);
  int32_t targetId = challenge.targetId;
  myOpen.erase(challengerId);
  SendAnswer(challengerId, challenge, isAccepted);
  if (!isAccepted) return nullptr;

  // The two may have challenged each other.
  if (auto crossed = myOpen.Get(targetId); crossed.targetId == challengerId) {
    SendAnswer(targetId, crossed, /*isAccepted=*/true);
    myOpen.erase(targetId);
  }
  if (challenge.playersPerGuild > 0) return GatherGuilds(challengerId, challenge);

  auto& teams = server->Get<TeamService>();
  server->Get<GameService>().CreateMatch({.gameClassId = challenge.gameClassId,
                                          .seats = {{challengerId, 0}, {targetId, 1}},
                                          .listType = GameListType::Solo,
                                          .fillWithRobots = false,
                                          .isHidden = !challenge.isLive});
  // A team can't start its match while one of its members is in another one.
  teams.RemovePlayer(challengerId);
  teams.RemovePlayer(targetId);
  return nullptr;
}

// Both leaders get a team with a row for each guild, and time to invite their members.
Ref<Team> ChallengeService::GatherGuilds(int32_t challengerId, const Challenge& challenge) {
  constexpr int32_t kTimeToGather = 90'000;  // ms, after which Step starts the match
  // An answer to another challenge of his own would take him out of the team again.
  WithdrawChallengeOf(challenge.targetId);
  auto& teams = server->Get<TeamService>();
  auto team = myGuildTeams.emplace_back(teams.Make(challenge.gameClassId, GameListType::Guild));
  team->AutoStartTime = kTimeToGather;
  team->IsPublicLive = challenge.isLive;
  for (auto& row : team->RowList) row->PlayerCount = challenge.playersPerGuild;
  teams.AddLeader(team, server->GetPlayerToChange(challengerId), /*faction=*/0);
  teams.AddPlayer(team, server->GetPlayerToChange(challenge.targetId), /*faction=*/1);
  return team;
}

// ---- challenges that end without an answer

// The player no longer waits for an answer. Whom he has challenged is told, and can't accept any more.
void ChallengeService::Cancel(Player& player) {
  if (auto* open = myOpen.Find(player.Id)) {
    server->PushTo(open->targetId, open->playersPerGuild > 0 ? MsgType::PLAYER_GUILD_CHALLENGE_CANCELED
                                                             : MsgType::PLAYER_CHALLENGE_CANCELED);
  }
  myOpen.erase(player.Id);
}

// The player goes elsewhere, and waits for no answer any more. His client ends its waiting as if he had got one.
void ChallengeService::WithdrawChallengeOf(int32_t challengerId) {
  auto* open = myOpen.Find(challengerId);
  if (!open) return;
  SendAnswer(challengerId, *open, /*isAccepted=*/true);
  Cancel(server->GetPlayerToChange(challengerId));
}

void ChallengeService::EndChallengesOfPlayersIn(sim::Match& match) {
  for (auto& seat : match.seats) WithdrawChallengeOf(seat.Id());
}

void ChallengeService::Step() {
  for (auto& [challengerId, challenge] : Map(myOpen))  // a copy, as EndChallenge erases entries
    if (LocalServer::Now() >= challenge.end) EndChallenge(challengerId, /*isAccepted=*/false);

  // Guilds whose time to gather is over begin their match.
  auto& teams = server->Get<TeamService>();
  for (auto& team : List(myGuildTeams)) {  // a copy, as teams are taken from the list
    if (LocalServer::Now() < team->CreateTime + team->AutoStartTime) continue;
    myGuildTeams.Remove(team);
    bool waits = teams.Find(team->Id) && team->Status == TeamStatus::Idle;
    // StartMatch throws when it refuses the team, as for a member who has been banned.
    if (waits && !Guard([&] { teams.StartMatch(team); })) teams.Dismiss(team, "team_dismissed");
  }
}

// ---- requests

static void RefuseChallenges(Player& player, const BoolRequest& req) { player.RefuseChallenge = req.Val; }

ANSWER(PLAYER_CHALLENGE, &ChallengeService::ChallengePlayer)
ANSWER(PLAYER_GUILD_CHALLENGE, &ChallengeService::ChallengeGuild)
ANSWER(PLAYER_CHALLENGE_RESPONSE, &ChallengeService::Respond)
ANSWER(PLAYER_GUILD_CHALLENGE_RESPONSE, &ChallengeService::Respond)
ANSWER(PLAYER_CANCEL_CHALLENGE, &ChallengeService::Cancel)
ANSWER(PLAYER_GUILD_CANCEL_CHALLENGE, &ChallengeService::Cancel)
ANSWER(PLAYER_REFUSE_CHALLENGE, RefuseChallenges)
