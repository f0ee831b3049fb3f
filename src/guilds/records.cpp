/*
 * Passes the record types of guilds, challenges and tournaments to RegisterRecords as template
 * arguments, so the set is fixed at compile time.
 */
#include "guilds/records.h"

#include "protocol/register_records.h"

// A record that isn't listed can't be sent or read. The order of the list doesn't matter.
void RegisterGuildsRecords() {
  // Records held inside others need their own entry too, such as CompNodeInfo in the NodeLists of
  // CompGroupInfo. ChestRewardData, PlayerCompetitionData and TeamPlayerInfo are only
  // forward-declared in records.h, and this list doesn't cover them.
  RegisterRecords<PlayerCompetitonResult, CompGiveupVoteInfo, CompGiveupVoteInfoRequest, CompGiveupVoteInfoMsg,
                  PlayerCompetitonStartRequest, PlayerCompetitonResultRequest, CompetitionSignUpRequest,
                  CompetitionStatusAllResponse, PlayerCompetitionSignResponse, PlayerCompetitionDataUpdateMsg,
                  PlayerCompetitionResultMsg, CompetitionStatusResponse, CompetitionPlayerStatusResponse,
                  CompTeamInfoShort, CompPlayerInfo, CompTreeNode, CompTeamInfo, CompGroupResult, CompGroupResultList,
                  CompVideoInfo, CompVideoInfos, CompGameStartInfo, CompGameEndInfo, CompGroupInfo, CompGroupBriefInfo,
                  CompNodeInfo, CompetitionIndexResponse, CompetitionGroupResponse, CompetitionTeamStatusResponse,
                  Guild, GuildMember, GuildListResponse, GuildCreateRequest, GuildModiferRequest,
                  PlayerGuildChallengeRequest, PlayerGuildChallengeMsg>();
}
