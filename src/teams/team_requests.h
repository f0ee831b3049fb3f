#pragma once
// The requests of teams, and those that start and leave a match. The server owns the team: what it grants comes as
// pushes. Callbacks are for success unless they take the code.

#include "core/callback.h"
#include "teams/records.h"

struct LobbyGameListResponse;

constexpr int32_t kAnyFaction = -1;  // in place of a side: whichever has room

struct OperPlayerTeamCreate {
  // `entryId` -1: without an entry. `costId`: the item that a match costs, 0 for none.
  static void DoOperation(int32_t gameClassId, GameListType type, int32_t entryId, int32_t faction, int32_t costId,
                          Callback<void()> callback = {});
};
// Whether the player belongs to this team already, or whoever has invited him into it has come into the player's team
// meanwhile. Then there is nothing to join. `inviterId` is 0 when nobody has invited him.
bool IsInTeamOrWithInviter(int32_t teamId, int32_t inviterId);
struct OperPlayerTeamJoin {
  // `teamId` -1 joins any published team that meets the condition. When `callback` comes, MeManager has the team.
  // `inviterId`: who has invited the player; 0 when he comes by himself.
  static void DoOperation(int32_t teamId, int32_t faction, const Ref<TeamPlayerGetPublishDataRequest>& condition,
                          Callback<void()> callback, Callback<void(int32_t errCode)> failedCallback = {},
                          int32_t inviterId = 0);
};

// ---- a refusal of these is silent
struct OperPlayerTeamLeave {
  static void DoOperation(Callback<void()> callback = {});
};
struct OperPlayerTeamSit {
  static void DoOperation(int32_t index, int32_t faction, Callback<void()> callback = {});
};
struct OperPlayerTeamAskSit {
  static void DoOperation(int32_t index, int32_t faction, Callback<void()> callback = {});
};
struct OperPlayerTeamKick {
  static void DoOperation(int32_t playerId, Callback<void()> callback = {});
};
struct OperPlayerTeamSwitch {
  static void DoOperation(int32_t targetPlayerId, Callback<void()> callback = {});
};
struct OperPlayerTeamAddRobot {
  static void DoOperation(int32_t faction, Callback<void()> callback = {});
};
struct OperPlayerTeamTransfer {
  static void DoOperation(int32_t gameClassId, bool isPrivate, int32_t faction, Callback<void()> callback = {});
};
struct OperPlayerTeamReady {
  static void DoOperation(bool ready, Callback<void()> callback = {});
};

// ---- a refusal of these is shown
struct OperPlayerTeamInvite {
  static void DoOperation(int32_t playerId, Callback<void()> callback = {});
};
struct OperPlayerTeamStartGame {
  static void DoOperation(int32_t gameId, Callback<void()> callback = {});
};
struct OperPlayerTeamRowComplete {
  static void DoOperation(bool complete, Callback<void()> callback = {});
};
struct OperPlayerTeamAddAudienceFaction {
  static void DoOperation(Callback<void()> callback = {});
};
struct OperPlayerTeamRemoveAudienceFaction {
  static void DoOperation(Callback<void()> callback = {});
};
struct OperPlayerTeamPublish {
  static void DoOperation(TeamPublishType type, const Text& name, int32_t minGrade, int32_t maxGrade,
                          Callback<void()> onSuc);
};
struct OperPlayerTeamGetPublishData {
  static void DoOperation(const List<int32_t>& teamIds, Callback<void(const TeamPublishInfoResponse&)> onSuc,
                          Callback<void()> onFail);
};
struct OperPlayerTeamGetPublishTeamIds {
  static void DoOperation(const List<GameListType>& gameListTypes, const List<int32_t>& gameClassIds,
                          Callback<void(const List<int32_t>&)> onSuc);
};

// ---- matches without a team

struct OperStartGame {  // a refusal is shown
  static void DoOperation(int32_t gameClassId, GameListType gameType, int32_t entryId, int32_t characterClassId,
                          int32_t weaponClassId, Callback<void(int32_t errCode)> callback = {});
  static void DoOperation(const Ref<PlayerStartGameRequest>& req, Callback<void(int32_t errCode)> callback = {});
};
// Leaves the match. The client forgets it even if the server refuses, but not if the link is lost: the server then
// still keeps the player's seat.
struct OperExitGame {
  static void DoOperation(Callback<void(int32_t errCode)> callback = {});
};
// Asks to be let into the match again that the player is still in, after a restart or a lost link.
struct OperResumeGame {
  static void DoOperation(Callback<void(int32_t errCode)> callback = {});
};
struct OperPlayerRequestGameList {
  static void DoOperation(int32_t page, bool onlyTimeExceed,
                          Callback<void(const LobbyGameListResponse&, bool timeExceed)> successCallback,
                          Callback<void(int32_t errCode)> failedCallback = {});
};
