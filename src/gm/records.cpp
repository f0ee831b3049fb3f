/*
 * Makes the staff's record types known to the protocol layer in a single call, which has to come
 * before the first of them is sent or read.
 */
#include "gm/records.h"

#include "protocol/register_records.h"

// A record that isn't listed can't be sent or read. The order of the list doesn't matter.
void RegisterGMRecords() {
  // Each struct that gm/records.h defines stands here, including bases such as GMIntRequest.
  // ImageInfo is only declared there, so it isn't listed.
  RegisterRecords<GMRequestData, GMPlayerForceDestroyGameRequest, PlayerGMBlockChatRequest, GMStringArrayRequest,
                  GMAddNoticeRequest, GMRemoveNoticeRequest, GMSetPrivilegeRequest, GMBlockChatRequest,
                  GMSendMessageRequest, GMEditMessageRequest, GMDeleteMessageRequest, GMIntRequest, GMUIntRequest,
                  GMAddPropRequest, GMSetStandardPlayerRequest, GMSendMailRequest, GMImageGetRequest, GMIntArrayRequest,
                  GMStringRequest, GMDeleteMailRequest, GMSprayStateRequest, GMBoolRequest, GMSwitchRequest,
                  GMObjectRequest, GMIntDateTimeRequest, GMIntArrayDateTimeRequest, SimpleMail, GMGetMailLogResponse,
                  OperateMailLog, GiftCodeLog, GMGetGiftCodeLogResponse, GMQueryAccusationRep, GMQueryGuajiRep,
                  GMImageGetResponse, GMSwitchResponse, CreditScoreChangeData, GMGetCreditScoreResponse,
                  GMLoginResponse>();
}
