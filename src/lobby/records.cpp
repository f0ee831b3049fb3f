#include "lobby/records.h"

#include "protocol/register_records.h"

void RegisterLobbyRecords() {
  RegisterRecords<LobbyLoginRequest, LobbyExitGameRequest, LobbyKickoutGameRequest, LobbyLoseConnectionRequest,
                  GaMaAliveResponse, LobbyReconnectRequest, LobbyResumeGameRequest, LobbyStartGameRequest,
                  LobbyObserveGameRequest, LobbyTeamStartGameRequest, LobbyRobotExitGameRequest, LobbyInGamePlayerInfo,
                  GaMaCreateRequest, GaMaCreateResponse, GaMaPlayerExitRequest, GaMaPreObserveGameRequest,
                  GaMaPreStartGameRequest, GaMaPreStartTeamRequest, LobbyGameListResponse, LobbyStartGameResponse,
                  LobbyGameListRequest, LobbyGameManagerInfo, LobbyGaMaInfoResponse, LobbyGaMaAliveRequest,
                  NoticeAddMsg, NoticeRemoveMsg, NoticeGetResponse, Notice, PlayerAnswerQuestionnaireRequest,
                  Questionnaire, Question, Option, Answer, PlayerGetAllQuestionnaireResponse>();
}
