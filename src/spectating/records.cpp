/*
 * Hands the record types that records.h defines to the protocol layer in a single call, which has
 * to come before the first of them is sent or read.
 */
#include "spectating/records.h"

#include "protocol/register_records.h"

// A record that isn't listed can't be sent or read. The order of the list doesn't matter.
void RegisterSpectatingRecords() {
  // A new record in records.h needs an entry here too. Nested records such as LVPlayerInfo have
  // their own, and so does LVGameInfoListResponse beside the type derived from it. CompVideoInfo
  // is only declared in that header, so it isn't in this list.
  RegisterRecords<LVGameInfo, LVPlayerInfo, BulletMsgInfo, LVGameInfoListResponse, Competition_LVGameInfoListResponse,
                  LVPlayerGameInfo, LGGamePlayerInfo, LGViewerPlayerInfo, GameKickoutObserveMsg, GameStartObserveMsg,
                  PlayerObserveGameRequest, LiveGameInfo, LiveGameCreateRequest, LiveGameEnterRequest,
                  LiveGamePlayerMsgRequest, LiveGameBulletMsgRequest, LiveGameBulletMsg, LiveGameLikeRequest,
                  LiveGameLikeMsg, LiveGameAwardRequest, LiveGameAwardMsg, EnterLiveResponse, LiveGameConnectRequest,
                  LiveOrVideoAwardPayRequest, GameRecordRequest, GameRecordStartRequest, GameRecordHead,
                  VideoSearchResponse, VideoBulletMsgRequest, VideoGetBulletsRequest, VideoGetBulletsResponse,
                  VideoLikeRequest, VideoAwardRequest, VideoCanAwardResponse, EnterVideoResponse,
                  PlayerSaveRecordRequest>();
}
