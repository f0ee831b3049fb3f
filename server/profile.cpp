// Players' profiles: how others see them, and what each changes of his own.

#include "core/illegal_words.h"
#include "progression/leaderboards.h"
#include "protocol/err_code.h"
#include "protocol/source_operate.h"
#include "protocol/text_utils.h"
#include "server/account.h"
#include "server/challenges.h"
#include "server/game/match.h"
#include "server/names.h"
#include "server/relations.h"
#include "server/teams.h"
#include "server/tournaments.h"
#include "sprays/records.h"
#include "teams/team.h"

// ---- how others see a player

// When a player who isn't online was last there, in ms.
static int64_t LastSeen(const Player& player) {
  if (!LocalServer::IsSamplePlayer(player.Id)) return player.LastConnectTime;
  // Even if nobody plays with them, sample players look in every four days, each at another time.
  constexpr int64_t kHour = 3'600'000;
  constexpr int64_t kBetweenVisits = 96 * kHour;
  int32_t number = player.Id - LocalServer::kFirstSampleId;
  int64_t sinceVisit = (LocalServer::Now() - number * 5 * kHour) % kBetweenVisits;
  return std::max(player.LastConnectTime, LocalServer::Now() - sinceVisit);
}

// The player as others see him in lists and on cards.
Ref<PlayerBriefInfo> AccountService::Brief(const Player& player) const {
  auto brief = TopManager::ConvertPlayer(player);
  brief->Status = StatusOf(player.Id);
  int64_t seen = brief->Status->Online ? LocalServer::Now() : LastSeen(player);
  brief->LastConnectTime = TimeManager::ToServerLocalDateTime(seen).ticks;
  return brief;
}

// What the player does, as his friends are told; None while he is only in the lobby, or away.
PlayerStatus AccountService::ActivityOf(int32_t playerId) const {
  auto& games = server->Get<GameService>();
  // Who watches a match can't be invited or challenged either.
  if (games.MatchOf(playerId) || games.WatchedBy(playerId)) return PlayerStatus::InGame;
  if (PlaysInTournament(*server, playerId)) return PlayerStatus::InCompetition;
  auto challenge = server->Get<ChallengeService>().StatusOf(playerId);
  if (challenge != PlayerStatus::None) return challenge;
  auto team = server->Get<TeamService>().TeamOf(playerId);
  if (!team) return PlayerStatus::None;
  if (team->GameType == GameListType::Competition) return PlayerStatus::InCompetition;
  return team->GameType == GameListType::Guild ? PlayerStatus::InGuildTeam : PlayerStatus::InTeam;
}

Ref<PlayerBriefStatus> AccountService::StatusOf(int32_t playerId) const {
  auto status = New<PlayerBriefStatus>();
  auto activity = ActivityOf(playerId);
  if (LocalServer::IsSamplePlayer(playerId))
    status->Online = activity != PlayerStatus::None || !IsMostlyAway(playerId);
  else
    status->Online = server->IsOnline(playerId);
  if (!status->Online || activity == PlayerStatus::None) return status;
  status->SetStatus(activity, /*value=*/true);
  if (auto* match = server->Get<GameService>().MatchOf(playerId)) status->GameClassId = match->info.ClassId;
  return status;
}

static auto GetInfos(LocalServer& server, AccountService& accounts, const PlayerInfoGetRequest& req) {
  auto rep = New<PlayerInfoGetResponse>();
  Set<int32_t> listed;  // An id may stand twice in the request, or be nobody's.
  for (int32_t id : req.IdList) {
    auto player = server.FindPlayer(id);
    if (player && listed.Add(id)) rep->BriefInfos.push_back(accounts.Brief(*player));
  }
  return rep;
}
ANSWER_ANYBODY(PLAYER_INFO_GET, GetInfos)

static auto GetStatus(AccountService& accounts, const PlayerInfoGetStatusRequest& req) {
  auto rep = New<PlayerInfoGetStatusResponse>();
  for (int32_t id : req.IdList) rep->StatusDict[id] = accounts.StatusOf(id);
  return rep;
}
ANSWER_ANYBODY(PLAYER_INFO_GET_STATUS, GetStatus)

ANSWER(PLAYER_UPDATE_STATUS, DoNothing)  // The server knows by itself what each player does.

// ---- the profile

static void ChangeName(LocalServer& server, Player& player, const PlayerChangeNameRequest& req) {
  RequireVisibleName(req.Name, ErrCode::PLAYER_NAME_EMPTY, ErrCode::PLAYER_NAME_ILLEGAL);
  if (req.Name == player.Name) return;  // The player asks again because the first reply was lost.
  RequireNoError(TextUtils::CheckLength(req.Name));
  Require(IllegalWordManager::IsValidName(req.Name), ErrCode::PLAYER_NAME_ILLEGAL);
  for (auto& [id, other] : server.Players()) Require(other->Name != req.Name, ErrCode::PLAYER_NAME_DUPLICATE);
  // The first name is free, any other one costs a card.
  if (!player.Name.empty()) {
    Require(player.RemoveCollection(Const::PLAYER_CHANGE_NAME_CARD_ID, 1, DCSourceOperate::ChangePlayerNameCost),
            ErrCode::PLAYER_NO_CHANGE_NAME_CARD);
  }
  player.Name = req.Name;
  server.Get<RelationService>().AnnounceStatusAgain(player.Id);  // By this his followers' clients learn the new name.
}
ANSWER(PLAYER_CHANGE_NAME, ChangeName)

// The icon can be one of the pictures that the player has, or a photo of his own that has passed the review. The last
// three digits of a picture's id are the number in its name.
static void ChangeIcon(Player& player, const PlayerChangeIconRequest& req) {
  auto photo = player.GetImageInfo(req.IconName);
  bool isApproved = photo && photo->ImageType == ImageType::Photo && photo->State == ImageState::Pass;
  bool isOwned = std::ranges::any_of(player.ActivePlayerIconIds,
                                     [&](int32_t id) { return req.IconName == Format("PlayerIcon/pi{0}", id % 1000); });
  Require(isApproved || isOwned);
  player.SetIcon(req.IconName);
}
ANSWER(PLAYER_CHANGE_ICON, ChangeIcon)

static void ChangeGender(Player& player, const PlayerChangeGenderRequest& req) {
  Require(req.Gender == GenderType::Female || req.Gender == GenderType::Male);
  player.Gender = req.Gender;
}
ANSWER(PLAYER_CHANGE_GENDER, ChangeGender)

static void ChangeTitle(Player& player, const IntRequest& req) {
  Require(req.Val == 0 || player.ExistCollection(req.Val, CollectionType::Title));
  player.Title = req.Val;  // 0 for none
}
ANSWER(PLAYER_CHANGE_TITLE, ChangeTitle)

// This request comes on both links: on the one for the player's record, on the other for his running match.
static void SetAutoAim(Player& player, GameService& games, const BoolRequest& req) {
  player.AutoAim = req.Val;
  auto* match = games.MatchOf(player.Id);
  if (!match) return;
  if (auto* seat = match->SeatOf(player.Id)) seat->player->AutoAim = req.Val;
}
ANSWER(PLAYER_SET_AUTO_AIM, SetAutoAim)
