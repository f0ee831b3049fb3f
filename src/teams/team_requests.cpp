#include "teams/team_requests.h"

#include "account/me.h"
#include "account/player.h"
#include "battle/control/me_manager.h"
#include "lobby/records.h"
#include "model/game.h"
#include "net/connect_manager.h"
#include "net/game_net_utils.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "teams/team.h"
#include "ui/dialogs/prompts.h"
#include "ui/err_utils.h"

// A player who is shut out from matches also reads until when, which the reply tells.
static void ShowErrorOrBan(const Ref<ResponseData>& rep, int32_t errCode) {
  if (errCode == ErrCode::PLAYER_BAN_GAME)
    ErrUtils::ShowBanWindow(errCode, rep);
  else
    ShowError(errCode);
}

template <class Request>
static Ref<Request> MakeTargetRequest(int32_t playerId) {
  auto req = New<Request>();
  req->TargetPlayerId = playerId;
  return req;
}

static Ref<PlayerTeamSitRequest> MakeSeatRequest(int32_t index, int32_t faction) {
  auto req = New<PlayerTeamSitRequest>();
  req->Index = index;
  req->Faction = faction;
  return req;
}

void OperPlayerTeamCreate::DoOperation(int32_t gameClassId, GameListType type, int32_t entryId, int32_t faction,
                                       int32_t costId, Callback<void()> callback) {
  auto req = New<PlayerTeamCreateRequest>();
  req->GameClassId = gameClassId;
  req->GameType = type;
  req->Faction = faction;
  req->CostId = costId;
  req->EntryId = entryId;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TEAM_CREATE, req, ShowErrorOrBan, callback);
}

static void ShowJoinError(const Ref<ResponseData>& rep, int32_t errCode) {
  switch (errCode) {  // These have texts that help the player. Of all others he only learns that he couldn't join.
    case ErrCode::TEAM_NOT_EXISTS:
    case ErrCode::TEAM_NOT_IDLE:
    case ErrCode::TEAM_NOT_SUITABLE_TEAM:
    case ErrCode::PLAYER_CHILD_PROTECT_FORBID_GAME:
    case ErrCode::PLAYER_COMPETITION_TEAM_JOIN_RANK_ERROR:
    case ErrCode::PLAYER_COMPETITION_TEAM_CANNOT_JOIN_NORMAL_TEAM:
    case ErrCode::PLAYER_BAN_GAME:
      ShowErrorOrBan(rep, errCode);
      break;
    default:
      Prompts::Tell("join_team_failed");
  }
}

bool IsInTeamOrWithInviter(int32_t teamId, int32_t inviterId) {
  auto team = MeManager::MainTeam();
  return team && (team->Id == teamId || (inviterId != 0 && team->FindPlayerInfo(inviterId)));
}

void OperPlayerTeamJoin::DoOperation(int32_t teamId, int32_t faction,
                                     const Ref<TeamPlayerGetPublishDataRequest>& condition, Callback<void()> callback,
                                     Callback<void(int32_t)> failedCallback, int32_t inviterId) {
  if (IsInTeamOrWithInviter(teamId, inviterId)) return callback();
  auto req = New<PlayerTeamJoinRequest>();
  req->TeamId = teamId;
  req->Faction = faction;
  req->condition = condition;
  auto refused = [=](const Ref<ResponseData>& rep, int32_t errCode) {
    // Two players have invited each other and accept at the same time. The inviter is in the player's team by now, so
    // his own one has ended, and both are where they want to be.
    if (errCode == ErrCode::TEAM_NOT_EXISTS && IsInTeamOrWithInviter(teamId, inviterId)) return callback();
    ShowJoinError(rep, errCode);
    failedCallback(errCode);
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TEAM_JOIN, req, refused, [=](const TeamResponse& rep) {
    MeManager::Instance()->Team = rep.Team;
    // With this status a bar at the top leads back to the team.
    if (rep.Team->GameType == GameListType::Guild)
      MeManager::Instance()->SetPlayerStatus(PlayerStatus::InGuildTeam, /*param=*/nullptr);
    callback();
  });
}

void OperPlayerTeamLeave::DoOperation(Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TEAM_LEAVE, {}, IgnoreError, callback);
}

void OperPlayerTeamSit::DoOperation(int32_t index, int32_t faction, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TEAM_SIT, MakeSeatRequest(index, faction), IgnoreError, callback);
}

// Asks the member who sits there whether he changes seats with the player.
void OperPlayerTeamAskSit::DoOperation(int32_t index, int32_t faction, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TEAM_ASK_SIT, MakeSeatRequest(index, faction), IgnoreError, callback);
}

void OperPlayerTeamKick::DoOperation(int32_t playerId, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TEAM_KICK, MakeTargetRequest<PlayerTeamKickRequest>(playerId), IgnoreError,
                          callback);
}

void OperPlayerTeamSwitch::DoOperation(int32_t targetPlayerId, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TEAM_SWITCH, MakeTargetRequest<PlayerTeamSwitchRequest>(targetPlayerId),
                          IgnoreError, callback);
}

void OperPlayerTeamAddRobot::DoOperation(int32_t faction, Callback<void()> callback) {
  auto req = New<PlayerTeamAddRobotRequest>();
  req->Faction = faction;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TEAM_ADD_ROBOT, req, IgnoreError, callback);
}

// The leader takes his team to another game. With `isPrivate` the members play against each other. `faction` is the
// side that the leader wants, which the local server leaves open. Only scripts ask for this.
void OperPlayerTeamTransfer::DoOperation(int32_t gameClassId, bool isPrivate, int32_t faction,
                                         Callback<void()> callback) {
  auto req = New<PlayerTeamTransferRequest>();
  req->GameClassId = gameClassId;
  req->IsPrivate = isPrivate;
  req->Faction = faction;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TEAM_TRANSFER, req, IgnoreError, callback);
}

void OperPlayerTeamReady::DoOperation(bool ready, Callback<void()> callback) {
  auto req = New<PlayerTeamReadyRequest>();
  req->Ready = ready;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TEAM_READY, req, IgnoreError, callback);
}

void OperPlayerTeamInvite::DoOperation(int32_t playerId, Callback<void()> callback) {
  Me().AddRecentlyPlayer(playerId);  // for the list of those whom the player has lately had to do with
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TEAM_INVITE, MakeTargetRequest<PlayerTeamInviteRequest>(playerId), ShowError,
                          callback);
}

// The server starts the game that the team has chosen, so `gameId` is just -1.
void OperPlayerTeamStartGame::DoOperation(int32_t gameId, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TEAM_START_GAME, gameId, ShowError, callback);
}

void OperPlayerTeamRowComplete::DoOperation(bool complete, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TEAM_ROW_COMPLETE, complete, ShowError, callback);
}

void OperPlayerTeamAddAudienceFaction::DoOperation(Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TEAM_ADD_AUDIENCE_FACTION, {}, ShowError, callback);
}

void OperPlayerTeamRemoveAudienceFaction::DoOperation(Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TEAM_REMOVE_AUDIENCE_FACTION, {}, ShowError, callback);
}

// Puts the team into the list of the hall, or of the player's guild. Players see it there whose grade lies between the
// two.
void OperPlayerTeamPublish::DoOperation(TeamPublishType type, const Text& name, int32_t minGrade, int32_t maxGrade,
                                        Callback<void()> onSuc) {
  auto req = New<TeamPlayerPublishRequest>();
  req->Type = type;
  req->Name = name;
  req->MinGrade = minGrade;
  req->MaxGrade = maxGrade;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TEAM_PUBLISH, req, ShowError, onSuc);
}

void OperPlayerTeamGetPublishData::DoOperation(const List<int32_t>& teamIds,
                                               Callback<void(const TeamPublishInfoResponse&)> onSuc,
                                               Callback<void()> onFail) {
  auto refused = [=](int32_t errCode) {
    ErrUtils::ShowErrorUnlessOffline(errCode);
    onFail();
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TEAM_GET_PUBLISH_DATA, teamIds, refused, onSuc);
}

void OperPlayerTeamGetPublishTeamIds::DoOperation(const List<GameListType>& gameListTypes,
                                                  const List<int32_t>& gameClassIds,
                                                  Callback<void(const List<int32_t>&)> onSuc) {
  auto req = New<TeamPlayerGetPublishDataRequest>();
  // A List that was never filled is "absent", and would be sent as null. The request must hold lists, even if they are
  // empty. Lists that are made of two iterators are never absent.
  req->GameListTypes = {gameListTypes.begin(), gameListTypes.end()};
  req->GameClassIds = {gameClassIds.begin(), gameClassIds.end()};
  GameNetUtils::PlayerRPC(ReqType::PLAYER_TEAM_GET_PUBLISH_TEAM_IDS, req, ErrUtils::ShowErrorUnlessOffline,
                          [=](const IntArrayResponse& rep) { onSuc(rep.Val); });
}

// ---- matches without a team

void OperStartGame::DoOperation(int32_t gameClassId, GameListType gameType, int32_t entryId, int32_t characterClassId,
                                int32_t weaponClassId, Callback<void(int32_t errCode)> callback) {
  auto req = New<PlayerStartGameRequest>();
  req->GameClassId = gameClassId;
  req->GameType = gameType;
  req->EntryId = entryId;
  req->CharacterClassId = characterClassId;
  req->WeaponClassId = weaponClassId;
  DoOperation(req, std::move(callback));
}

void OperStartGame::DoOperation(const Ref<PlayerStartGameRequest>& req, Callback<void(int32_t)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_START_GAME, req, [=](const Ref<ResponseData>& rep, int32_t errCode) {
    if (errCode != 0) ShowErrorOrBan(rep, errCode);
    callback(errCode);
  });
}

// A player who wanted to leave his match when the link broke.
struct InterruptedExit {
  int32_t gameCookie = 0;  // stands for the match: each has another one
  Callback<void(int32_t)> callback;
};
static InterruptedExit sInterruptedExit;

// There is a new link. The player may have another match by now, or the result of that one.
static void LeaveAfterAll() {
  ConnectManager::Instance()->OnReConnectPlayerSuccess.Remove(&LeaveAfterAll);
  auto exit = std::exchange(sInterruptedExit, {});
  auto& game = MeManager::MainGame();
  if (game && !game->End && MeManager::Instance()->GameCookie == exit.gameCookie)
    OperExitGame::DoOperation(exit.callback);
}

void OperExitGame::DoOperation(Callback<void(int32_t)> callback) {
  auto answered = [=, left = MeManager::Instance()->GameCookie](int32_t errCode) {
    if (MeManager::Instance()->GameCookie != left) return;  // The player is on his way into a new match.
    auto& game = MeManager::MainGame();
    bool isPlaying = game && !game->End;
    if (isPlaying && ErrUtils::IsOffline(errCode)) Prompts::Toast("reconnect_waiting");
    // The request hasn't reached the server, which keeps the player's seat. So he stays in the match until it ends.
    if (isPlaying && errCode == NetCore::ErrCode::ERR_UNCONNECTED) return callback(errCode);
    // The link has broken before the reply, so the server may or may not have let the player go. If he only left the
    // match here, the server might keep his seat, and let him into no other match. So he asks again with the next link.
    if (isPlaying && errCode == NetCore::ErrCode::ERR_DISCONNECT) {
      sInterruptedExit = {left, callback};
      return ConnectManager::Instance()->OnReConnectPlayerSuccess.Add(&LeaveAfterAll);
    }
    ConnectManager::Instance()->EndGame();
    callback(errCode);
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_EXIT_GAME, New<PlayerRequestData>(), answered);
}

void OperResumeGame::DoOperation(Callback<void(int32_t)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_RESUME_GAME, New<PlayerRequestData>(), callback);
}

// For the staff: the matches that are being played, or only those that last too long.
void OperPlayerRequestGameList::DoOperation(int32_t page, bool onlyTimeExceed,
                                            Callback<void(const LobbyGameListResponse&, bool)> successCallback,
                                            Callback<void(int32_t)> failedCallback) {
  auto req = New<PlayerGameListRequest>();
  req->Page = page;
  req->OnlyTimeExceed = onlyTimeExceed;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_REQUEST_GAME_LIST, req, failedCallback,
                          [=](const LobbyGameListResponse& rep) { successCallback(rep, onlyTimeExceed); });
}
