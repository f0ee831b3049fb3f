#include "server/game/game_service.h"

#include "model/game_manager.h"
#include "model/team.h"
#include "server/game/match.h"
#include "teams/records.h"

SERVICE(GameService)

GameService::GameService() = default;
GameService::~GameService() = default;

sim::Match& GameService::CreateMatch(const MatchOrder& order) {
  Require(bool(GameManager::GetGameInfo(order.gameClassId)), ErrCode::GAME_NOT_EXISTS);
  for (auto& seat : order.seats) Require(ResumableClassId(seat.playerId) == 0, ErrCode::PLAYER_IN_GAME);
  auto made = std::make_unique<Match>(*this, order, ++saved.LastGameId);
  auto& match = *myMatches.emplace_back(std::move(made));
  for (auto& seat : match.seats) {
    if (!seat.isRealPlayer) continue;
    Leave(seat.Id());
    server->PushTo(seat.Id(), MsgType::LOBBY_GAME_START, Admit(seat.Id(), match.game->Id));
  }
  OnMatchCreated(match);
  return match;
}

Ref<LobbyStartGameMsg> GameService::Admit(int32_t playerId, int32_t gameId) {
  int32_t cookie = DrawSecretNumber();
  myTickets[playerId] = {gameId, cookie};
  return sim::Filled<LobbyStartGameMsg>([&](auto& msg) {
    msg.Ip = "127.0.0.1";
    msg.Port = server->GamePort();
    msg.ManagerHandle = ServerFront::kGameManager;
    msg.Cookie = cookie;
  });
}

Ref<LobbyStartGameMsg> GameService::Watch(int32_t playerId, int32_t gameId) {
  auto* match = Find(gameId);
  Require(match && match->phase != Match::Phase::Over, ErrCode::GAME_NOT_EXISTS);
  Require(ResumableClassId(playerId) == 0, ErrCode::PLAYER_IN_GAME);
  Leave(playerId);
  match->AddSpectator(playerId);
  return Admit(playerId, gameId);
}

// ---- who is where

sim::Match* GameService::Find(int32_t gameId) const {
  for (auto& match : myMatches)
    if (match->game->Id == gameId) return match.get();
  return nullptr;
}

std::vector<sim::Match*> GameService::Matches() const {
  std::vector<Match*> matches;
  for (auto& match : myMatches) matches.push_back(match.get());
  return matches;
}

sim::Match* GameService::MatchByTicket(int32_t playerId) const { return Find(myTickets.Get(playerId).gameId); }

sim::Match* GameService::MatchOf(int32_t playerId) const {
  auto* match = MatchByTicket(playerId);
  return match && !match->SeatOf(playerId)->isSpectator ? match : nullptr;
}

sim::Match* GameService::WatchedBy(int32_t playerId) const {
  return MatchOf(playerId) ? nullptr : MatchByTicket(playerId);
}

int32_t GameService::ResumableClassId(int32_t playerId) const {
  auto* match = MatchOf(playerId);
  return match && match->phase != Match::Phase::Over && !match->SeatOf(playerId)->hasFinished ? match->info.ClassId : 0;
}

// ---- in and out

void GameService::Connect(Call& call, const IntArrayRequest& req) {
  Require(req.ValArray.size() == 2);
  int32_t playerId = req.ValArray[0];
  auto* match = MatchByTicket(playerId);
  Require(match, ErrCode::GAME_NOT_EXISTS);
  Require(myTickets.at(playerId).cookie == req.ValArray[1], ErrCode::GAME_COOKIE_ERROR);
  // It is over, too, for who has been put out: he would lie there without a result.
  Require(WatchedBy(playerId) ? match->phase != Match::Phase::Over : ResumableClassId(playerId) != 0,
          ErrCode::GAME_END);
  server->BindLink(call.peer, playerId);
  call.AfterReply([match, playerId, link = call.peer] { match->Connect(*match->SeatOf(playerId), link); });
}
ANSWER(GAMA_CONNECT, &GameService::Connect)

void GameService::Resume(Player& player) {
  Require(ResumableClassId(player.Id) != 0, ErrCode::PLAYER_NOT_IN_GAME);
  server->PushTo(player.Id, MsgType::LOBBY_GAME_START, Admit(player.Id, MatchOf(player.Id)->game->Id));
}
ANSWER(PLAYER_RESUME_GAME, &GameService::Resume)

void GameService::Leave(int32_t playerId) {
  auto* match = MatchByTicket(playerId);
  if (!myTickets.erase(playerId)) return;
  if (match) match->Leave(*match->SeatOf(playerId));
  OnPlayerLeft(playerId);
}

static auto Exit(GameService& games, Player& player) {
  games.Leave(player.Id);
  return New<PlayerExitGameResponse>();
}
ANSWER(PLAYER_EXIT_GAME, Exit)
ANSWER(PLAYER_EXIT_OBSERVE_GAME, Exit)

void GameService::PlayerConnected(Player& player, bool isReconnect) {
  // On a reconnect his client may still have the match, and links to it by itself; else it has never heard of it, or
  // has left it without being heard.
  if (isReconnect && (!MatchOf(player.Id) || MatchOf(player.Id)->SeatOf(player.Id)->link)) return;
  int32_t classId = ResumableClassId(player.Id);
  if (classId == 0 || !MatchOf(player.Id)->info.CanReconnect) return Leave(player.Id);
  server->PushTo(player.Id, MsgType::GAME_RE_ENTER,
                 sim::Filled<LobbyReEnterMsg>([&](auto& msg) { msg.ClassId = classId; }));
}

void GameService::LinkLost(const NetPeer& peer) {
  for (auto& [playerId, ticket] : myTickets)
    if (auto* match = Find(ticket.gameId))
      if (auto& seat = *match->SeatOf(playerId); seat.link.get() == &peer) match->Disconnect(seat);
}

// ---- results

void GameService::SendPlayerResult(int32_t playerId, const Ref<PlayerGameCompleteMsg>& own) {
  if (server->HasLiveLink(playerId)) return server->PushTo(playerId, MsgType::PLAYER_GAME_COMPLETE, own);
  myHeldResults[playerId].own = own;
}

void GameService::SendMatchOutcome(Match& match, const sim::Seat& seat, const Ref<GameCompleteMsg>& outcome) {
  constexpr int64_t kPatience = 15'000;
  bool lacksOwn =
      seat.hasFinished ? myHeldResults.contains(seat.Id()) : seat.isRealPlayer && !server->HasLiveLink(seat.Id());
  if (!lacksOwn || !seat.link) return match.SendTo(&seat, MsgType::GAME_GAME_COMPLETE, outcome);
  auto& held = myHeldResults[seat.Id()];
  held.outcome = outcome;
  held.due = LocalServer::Now() + kPatience;
}

void GameService::Deliver(int32_t playerId, bool own) {
  auto held = myHeldResults.Get(playerId);
  auto* match = MatchByTicket(playerId);
  if (!myHeldResults.erase(playerId) || !match) return;
  if (own && held.own) server->PushTo(playerId, MsgType::PLAYER_GAME_COMPLETE, held.own);
  if (held.outcome) match->SendTo(match->SeatOf(playerId), MsgType::GAME_GAME_COMPLETE, held.outcome);
}

void GameService::PlayerReconnecting(Player& player) { Deliver(player.Id, true); }

void GameService::Step() {
  for (auto& [playerId, held] : Map(myHeldResults))
    if (bool heard = server->HasLiveLink(playerId); heard || (held.outcome && LocalServer::Now() > held.due))
      Deliver(playerId, heard);
  for (auto* match : Matches())
    if (!Guard([&] { match->CatchUp(LocalServer::Now()); })) match->Finish(-1);
  std::erase_if(myMatches, [](auto& match) { return match->CanBeDeleted(); });
}
