#include "server/game/game_service.h"

#include "model/game_manager.h"
#include "net/net_clock.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "server/game/match.h"
#include "teams/records.h"

SERVICE(GameService)

GameService::GameService() = default;
GameService::~GameService() = default;

// Milliseconds in which a client hears of a new match, or is known to have lost its link.
static constexpr int64_t kLongestWayToClient = 5000;

sim::Match& GameService::CreateMatch(const MatchOrder& order) {
  Require(bool(GameManager::GetGameInfo(order.gameClassId)), ErrCode::GAME_NOT_EXISTS);
  for (auto& seat : order.seats) Require(ResumableClassId(seat.playerId) == 0, ErrCode::PLAYER_IN_GAME);
  auto made = std::make_unique<Match>(*this, order, ++saved.LastGameId);
  auto& match = *myMatches.emplace_back(std::move(made));
  for (auto& seat : match.seats) {
    if (!seat.isRealPlayer) continue;
    bool comesFromAnother = myTickets.contains(seat.Id());
    Leave(seat.Id());  // what he still watches, or a match that is over for him
    server->PushTo(seat.Id(), MsgType::LOBBY_GAME_START, Admit(seat.Id(), match.game->Id));
    // His client may still ask to leave the last one, see StopPlaying.
    if (comesFromAnother) myTickets.at(seat.Id()).unknownUntil = LocalServer::Now() + kLongestWayToClient;
  }
  OnMatchCreated(match);
  return match;
}

// Gives the player a new ticket, and returns the record by which his client finds the game server and shows it.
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
  Leave(playerId);  // what he has watched until now, or a match that is over for him
  match->AddSpectator(playerId);
  return Admit(playerId, gameId);
}

bool HasRivals(const GameInfo& info) { return info.FactionPlayerCount.size() > 1; }
bool MatchResult::IsCounted() const { return info->InGameRecord && !order.IsFriendly(); }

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
  if (!match || match->phase == Match::Phase::Over) return 0;
  return match->SeatOf(playerId)->hasFinished ? 0 : match->info.ClassId;
}

// ---- in and out

void GameService::Connect(Call& call, const IntArrayRequest& req) {
  Require(req.ValArray.size() == 2);
  int32_t playerId = req.ValArray[0];
  int32_t cookie = req.ValArray[1];
  auto* match = MatchByTicket(playerId);
  Require(match, ErrCode::GAME_END);  // A player whose phone has slept can come when the match has long been over.
  Require(myTickets.at(playerId).cookie == cookie, ErrCode::GAME_COOKIE_ERROR);

  // For a player who is out, the match is over as soon as he has his result. If he came in again, nothing would lead
  // him out.
  bool canEnter = WatchedBy(playerId) ? match->phase != Match::Phase::Over : ResumableClassId(playerId) != 0;
  Require(canEnter, ErrCode::GAME_END);
  myTickets.at(playerId).unknownUntil = 0;
  myTickets.at(playerId).silentLink = nullptr;
  server->BindLink(call.peer, playerId);
  // This sends him the whole match, which comes behind the reply.
  call.AfterReply([match, playerId, link = call.peer] { match->Connect(*match->SeatOf(playerId), link); });
}
ANSWER_ANYBODY(GAMA_CONNECT, &GameService::Connect)

void GameService::Resume(Player& player) {
  Require(ResumableClassId(player.Id) != 0, ErrCode::PLAYER_NOT_IN_GAME);
  server->PushTo(player.Id, MsgType::LOBBY_GAME_START, Admit(player.Id, MatchOf(player.Id)->game->Id));
}
ANSWER(PLAYER_RESUME_GAME, &GameService::Resume)

void GameService::Leave(int32_t playerId) {
  auto* match = MatchByTicket(playerId);
  myHeldResults.erase(playerId);  // He needs to hear no more of how his match has ended: his client has left it.
  if (!myTickets.erase(playerId)) return;
  if (match) match->Leave(*match->SeatOf(playerId));
  OnPlayerLeft(playerId);
}

void GameService::StopPlaying(int32_t playerId) {
  if (MatchOf(playerId) && LocalServer::Now() >= myTickets.at(playerId).unknownUntil) Leave(playerId);
}

void GameService::StopWatching(int32_t playerId) {
  if (!MatchOf(playerId)) Leave(playerId);
}

void GameService::VoidTicket(int32_t playerId) {
  if (myTickets.contains(playerId)) myTickets.at(playerId).cookie = DrawSecretNumber();
}

static auto Exit(GameService& games, Player& player) {
  games.StopPlaying(player.Id);
  return New<PlayerExitGameResponse>();
}
ANSWER(PLAYER_EXIT_GAME, Exit)

static auto ExitWatched(GameService& games, Player& viewer) {
  games.StopWatching(viewer.Id);
  return New<PlayerExitGameResponse>();
}
ANSWER(PLAYER_EXIT_OBSERVE_GAME, ExitWatched)

void GameService::PlayerConnected(Player& player, bool isReconnect) {
  auto* match = MatchOf(player.Id);
  if (!isReconnect) {
    // A client that has logged in anew has no match to which it belongs. The login has ended the old client's links,
    // but that client may have come back by its ticket. So the ticket ends as well, and a robot plays until the player
    // has a new one by PLAYER_RESUME_GAME.
    GiveUpHeldResult(player.Id);
    VoidTicket(player.Id);
    if (match) {
      for (auto& link : {match->SeatOf(player.Id)->link, myTickets.at(player.Id).silentLink})
        if (link) link->Close();
    }
  } else {
    if (!match) return;
    // His client may still have the match. Then it has a game link, or makes one by itself. Without any it has never
    // heard of the match, or has left it while nobody could hear that.
    bool hasGameLink = match->SeatOf(player.Id)->link || myTickets.at(player.Id).silentLink;
    if (hasGameLink) return;
  }

  int32_t classId = ResumableClassId(player.Id);
  if (classId == 0 || !match->info.CanReconnect) return Leave(player.Id);
  server->PushTo(player.Id, MsgType::GAME_RE_ENTER,
                 sim::Filled<LobbyReEnterMsg>([&](auto& msg) { msg.ClassId = classId; }));
}

void GameService::LinkLost(const NetPeer& peer) {
  for (auto& [playerId, ticket] : myTickets) {
    auto* match = Find(ticket.gameId);
    if (!match) continue;
    auto& seat = *match->SeatOf(playerId);
    if (seat.link.get() == &peer) match->Disconnect(seat);
    if (ticket.silentLink.get() == &peer) ticket.silentLink = nullptr;
  }
}

// The player link of a client that ends is lost at once. But its game link is made of single datagrams: it falls
// silent, and is only given up half a minute later. A robot takes over before that, when both signs have come.
void GameService::LetRobotsPlayForEndedClients() {
  for (auto& [playerId, ticket] : myTickets) {
    auto* match = Find(ticket.gameId);
    bool isHeardAgain = ticket.silentLink && !ticket.silentLink->IsSilent();
    if (!match) {  // It is over and gone. The player's client learns that when it links anew.
      if (isHeardAgain) std::exchange(ticket.silentLink, nullptr)->Close();
      continue;
    }

    auto& seat = *match->SeatOf(playerId);
    bool plays = ResumableClassId(playerId) != 0;
    if (plays && seat.link && seat.link->IsSilent() && !server->IsOnline(playerId)) {
      ticket.silentLink = seat.link;
      match->Disconnect(seat);
    } else if (isHeardAgain) {
      // The phone has only slept. If the match is over for the player by now, his client learns that when it links
      // anew.
      auto link = std::exchange(ticket.silentLink, nullptr);
      if (plays)
        match->Connect(seat, link);
      else
        link->Close();
    }
  }
}

// ---- results

void GameService::SendPlayerResult(int32_t playerId, const Text& modeName, const Ref<PlayerGameCompleteMsg>& own) {
  auto& held = myHeldResults[playerId];
  held.modeName = modeName;
  held.own = own;
  if (server->HasLiveLink(playerId)) SendHeldResult(playerId, /*withOwn=*/true);
}

void GameService::SendMatchOutcome(Match& match, const sim::Seat& seat, const Ref<GameCompleteMsg>& outcome) {
  constexpr int64_t kLongestWait = 15'000;  // milliseconds
  bool ownResultWaits = false;
  if (seat.hasFinished) {  // He was out before the end, and his own result was made then. Or he only watches.
    auto* heldBefore = myHeldResults.Find(seat.Id());
    ownResultWaits = heldBefore && !heldBefore->sentAt;
  } else {  // His own result is made next, and will wait if his player link is broken.
    ownResultWaits = seat.isRealPlayer && !server->HasLiveLink(seat.Id());
  }
  if (!ownResultWaits || !seat.link) return match.SendTo(&seat, MsgType::GAME_GAME_COMPLETE, outcome);

  auto& held = myHeldResults[seat.Id()];
  held.outcome = outcome;
  held.due = LocalServer::Now() + kLongestWait;
}

// Sends what a player has still to hear of the end: his own result, and who has won. `withOwn` is false when the first
// can't be sent.
void GameService::SendHeldResult(int32_t playerId, bool withOwn) {
  auto& held = myHeldResults.at(playerId);
  if (withOwn && held.own) {
    server->PushTo(playerId, MsgType::PLAYER_GAME_COMPLETE, held.own);
    held.sentAt = NetClock::Now();  // It is sent again if his link turns out to have been dead by then.
  }
  auto* match = MatchByTicket(playerId);
  if (held.outcome && match) match->SendTo(match->SeatOf(playerId), MsgType::GAME_GAME_COMPLETE, held.outcome);
  held.outcome = nullptr;
}

// The player's client can't show the result any more, so MatchRewards sends it by mail.
void GameService::GiveUpHeldResult(int32_t playerId) {
  auto* found = myHeldResults.Find(playerId);
  if (!found) return;
  HeldResult held = *found;
  myHeldResults.erase(playerId);
  if (held.own) OnResultUnseen(playerId, held.modeName, *held.own);
}

void GameService::PlayerReconnecting(Player& player) {
  if (myHeldResults.contains(player.Id)) SendHeldResult(player.Id, /*withOwn=*/true);
}

void GameService::SendDueResults() {
  for (auto& [playerId, held] : Map(myHeldResults)) {  // a copy, as entries are erased
    if (held.sentAt) {  // All is sent, but is kept until his client has been heard: the link may have been dead.
      if (server->HasReceived(playerId, *held.sentAt)) myHeldResults.erase(playerId);
      continue;
    }
    if (server->HasLiveLink(playerId)) {
      SendHeldResult(playerId, /*withOwn=*/true);
      continue;
    }
    bool isOverdue = held.outcome && LocalServer::Now() > held.due;
    if (!isOverdue) continue;
    SendHeldResult(playerId, /*withOwn=*/false);
    GiveUpHeldResult(playerId);  // His client shows the outcome without the own result, and forgets the match.
  }
}

void GameService::Step() {
  SendDueResults();
  LetRobotsPlayForEndedClients();
  for (auto* match : Matches()) {
    bool works = Guard([&] { match->CatchUp(LocalServer::Now()); });
    if (!works) match->Finish(sim::kDraw);  // The match has failed before its start. What fails later is only logged.
  }
  std::erase_if(myMatches, [](auto& match) { return match->CanBeDeleted(); });
}
