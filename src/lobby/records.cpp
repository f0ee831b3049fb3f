/*
 * Hands the lobby's record types to the registration as template arguments, so it takes no data
 * and keeps no state of its own. It has to run before the first of these records is sent or read.
 */
#include "lobby/records.h"

#include "protocol/register_records.h"

// A record that isn't listed can't be sent or read. The order of the list doesn't matter.
void RegisterLobbyRecords() {
  // Records that only travel inside others are listed too, such as Option within Question.
  RegisterRecords<LobbyLoginRequest, LobbyExitGameRequest, LobbyKickoutGameRequest, LobbyLoseConnectionRequest,
                  GaMaAliveResponse, LobbyReconnectRequest, LobbyResumeGameRequest, LobbyStartGameRequest,
                  LobbyObserveGameRequest, LobbyTeamStartGameRequest, LobbyRobotExitGameRequest, LobbyInGamePlayerInfo,
                  GaMaCreateRequest, GaMaCreateResponse, GaMaPlayerExitRequest, GaMaPreObserveGameRequest,
                  GaMaPreStartGameRequest, GaMaPreStartTeamRequest, LobbyGameListResponse, LobbyStartGameResponse,
                  LobbyGameListRequest, LobbyGameManagerInfo, LobbyGaMaInfoResponse, LobbyGaMaAliveRequest,
                  NoticeAddMsg, NoticeRemoveMsg, NoticeGetResponse, Notice, PlayerAnswerQuestionnaireRequest,
                  Questionnaire, Question, Option, Answer, PlayerGetAllQuestionnaireResponse>();
}
