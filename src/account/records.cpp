/*
 * Registers the account records, and Player itself, by naming their types as template arguments of
 * a single call. It must have run before the first of them is sent or read. A new record needs its
 * RECORD line in records.h and its name here.
 */
#include "account/records.h"

#include "account/player.h"
#include "protocol/register_records.h"

// A record that isn't listed can't be sent or read. The order of the list doesn't matter.
void RegisterAccountRecords() {
  // Records that travel inside others need an entry too, as PlayerGameScoreData does for
  // PlayerBriefInfo. Of the types that records.h declares but doesn't define, Player alone is
  // listed here.
  RegisterRecords<
      Player, RobotRegisterRequest, AAALoginRequest, AAALoginByCookieRequest, AAAPhoneRegisterRequest,
      AAAPhoneResetRequest, AAALoginByPlayerIdRequest, AccountData, AAADestroyRequest, AAARobotConnectRequest,
      AAAPlayerTransferRequest, AAABroadcastRequest, AAABroadcastRewardRequest, AAAPMInfoResponse, AAAPlayerManagerInfo,
      AAAPMAliveRequest, AAAStandardPlayerRequest, AAAMultiPlayerTransferRequest, PlayerBindThirdpartyRequest,
      WeixinAuthInfo, FastLoginAuthInfo, PhoneAuthInfo, PasswordAuthInfo, PhoneBindData, WeixinBindData,
      TestLoginAuthInfo, QQLoginAuthInfo, QQBindData, OrvellAuthInfo, PlayerUpdateAccountRequest, PlayerCollectionData,
      PlayerCompResult, PlayerGameData, PlayerGameStyleInfo, PlayerGameScoreData, PlayerCharacterData,
      PlayerCompetitionData, PlayerBriefInfo, PlayerDetailInfo, PlayerBriefStatus, PlayerInfoSetStatusRequest,
      PlayerInfoGetRequest, PlayerInfoGetResponse, PlayerDetailGetResponse, PlayerInfoGetStatusRequest,
      PlayerInfoGetStatusResponse, PlayerChangeIconRequest, PlayerChangeNameRequest, PlayerUploadImageRequest,
      PlayerImageResponse, PlayerBeforeUploadImageRequest, OSSTokenRequest, OSSTokenResponse, PlayerChangeGenderRequest,
      PlayerUploadImageResponse, PlayerReviewTransferRequest, PlayerJoystickListRequest, PlayerLevelUpMsg,
      PlayerTitleTimeMsg, PlayerGameRecordRequest, PlayerGetGameRecordResponse, PlayerGetGameRecordRequest,
      PlayerGameStyleRecordRequest, PlayerGameRecordDataMsg>();
}
