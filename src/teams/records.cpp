/*
 * Makes the records of this module known to the protocol layer in one call, through the type list
 * of RegisterRecords. Besides the requests, replies and pushes that teams/records.h defines, the
 * list takes in the objects some of them carry, such as Team and TeamPlayerInfo.
 */
#include "teams/records.h"

#include "protocol/register_records.h"
#include "teams/team.h"

// A record that isn't listed can't be sent or read. The order of the list doesn't matter.
void RegisterTeamsRecords() {
  // Has to run before the first of these records is sent or read. Team, TeamPlayerInfo, TeamRow,
  // TeamData and TeamCompetitionData have no definition in teams/records.h. A new struct with a
  // RECORD line there needs its name here too.
  RegisterRecords<Team, TeamPlayerInfo, TeamRow, TeamData, TeamCompetitionData, TeamPublishInfoClient, TeamPublishInfo,
                  PlayerInviteJoinTeamMsg, TeamKickMsg, TeamPlayerLeaveMsg, TeamPlayerJoinMsg, TeamPlayerSitMsg,
                  TeamPlayerSwitchMsg, TeamPlayerAskSitMsg, TeamPlayerReadyMsg, TeamTransferMsg, TeamCreateMsg,
                  TeamDismissMsg, TeamAddAudienceFactionMsg, TeamRemoveAudienceFactionMsg, TeamAudienceEnterLiveMsg,
                  PlayerTeamAddRobotRequest, PlayerTeamCreateRequest, PlayerTeamInviteRequest, PlayerTeamJoinRequest,
                  PlayerTeamKickRequest, PlayerTeamSitRequest, PlayerTeamSwitchRequest, PlayerTeamTransferRequest,
                  PlayerTeamReadyRequest, TeamResponse, TeamPublishInfoResponse, TeamPlayerPublishRequest,
                  TeamPlayerGetPublishDataRequest, PlayerExitGameResponse, PlayerStartGameRequest,
                  PlayerGameListRequest, PlayerInviteJoinTeamRequest, PlayerRobotTeamJoinRequest,
                  PlayerGamePlayerInfoRequest, PlayerGamePlayerInfoResponse, TeamAddRobotRequest, TeamCreateRequest,
                  TeamInviteRequest, TeamKickRequest, TeamKickServiceRequest, TeamPlayerLeaveRequest,
                  TeamPlayerJoinRequest, TeamPlayerSitRequest, TeamPlayerSwitchRequest, TeamPlayerReadyRequest,
                  TeamStartGameRequest, TeamTransferRequest, TeamSetStatusRequest, TeamUpdatePlayerInfoInGameReqeust,
                  PlayerChallengeMsg, ChallengeAcceptRequest, PlayerChallengeRequest, TeamCompetitionClearRequest>();
}
