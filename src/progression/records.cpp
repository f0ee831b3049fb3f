#include "progression/records.h"

#include "progression/task_data.h"
#include "protocol/register_records.h"

// A record that isn't listed can't be sent or read. The order of the list doesn't matter.
void RegisterProgressionRecords() {
  RegisterRecords<TaskData, PlayerRewardTimesUpdateMsg, PlayerAwardResponse, PlayerAwardItemMsg, PlayerAwardMsg,
                  PlayerAwardRequest, PlayerRewardResponse, PlayerRewardResponse2, PlayerRewardMsg,
                  PlayerGetRankHistoryResponse, PlayerRankHistoryInfo, RankTopUpdateRequest, PlayerSeasonUpdateResponse,
                  PlayerTaskExtraInfoMsg, PlayerGameTaskResultRequest, PlayerTaskUpdateMsg,
                  PlayerBattleTaskUpdateRequest, PlayerFinishTaskRequest, PlayerTopGetRequst, PlayerWeeklyTopResult,
                  PlayerTopBossChallengeResponse>();
}
