#include "progression/records.h"

#include "protocol/register.h"

void RegisterProgressionRecords() {
  RegisterRecords<PlayerRewardTimesUpdateMsg, PlayerAwardResponse, PlayerAwardItemMsg, PlayerAwardMsg,
                  PlayerAwardRequest, PlayerRewardResponse, PlayerRewardResponse2, PlayerRewardMsg,
                  PlayerGetRankHistoryResponse, PlayerRankHistoryInfo, RankTopUpdateRequest, PlayerSeasonUpdateResponse,
                  PlayerTaskExtraInfoMsg, PlayerGameTaskResultRequest, PlayerTaskUpdateMsg,
                  PlayerBattleTaskUpdateRequest, PlayerFinishTaskRequest, PlayerTopGetRequst, PlayerWeeklyTopResult,
                  PlayerTopBossChallengeResponse>();
}
