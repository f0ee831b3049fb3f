#include "social/records.h"

#include "protocol/register_records.h"
#include "protocol/text_utils.h"

// A record that isn't listed can't be sent or read. The order of the list doesn't matter.
void RegisterSocialRecords() {
  RegisterRecords<Mail, MailInfo, MailFilter, ChatMessageInfo, ChatAddMessageMsg, ChatSubscribeRequest,
                  ChatUnsubscribeRequest, ChatAddMessageRequest, ChatConnectRequest, PlayerChatMessageRequest,
                  PlayerChatSubscribeRequest, PlayerEmojiRequest, PlayerEmojiMsg, ChatSubscribeResponse,
                  ChatQueryListResponse, PlayerChatPrivateRecieveRequest, PlayerChatPrivateSendRequest,
                  PlayerChatPrivateRecieveMsg, PlayerChatPrivateQueryResponse, PlayerChatPrivateChatInfo,
                  PlayerChatPrivateSendResponse, PlayerMailListMsg, PlayerReceiveMailMsg, MailSendRequest,
                  PlayerOperateMailRequest, MailGetListRequest, MailGetListResponse, MailSendResponse,
                  MailAddReceiverRequest, MailDeleteRequest, MailDeleteByUserRequest, PlayerOperateMailResponse,
                  PlayerAccusationRequest, AccusationBehaviourRequest, AccusationBehaviour,
                  PlayerCostCreditScoreRequest, PlayerFollowRequest, PlayerFollowResponse, PlayerBlockChatRequest,
                  FriendItem, PlayerGetFriendsResponse, PlayerGetFriendsRequest, PlayerGetFansRequest, PlayerLocation,
                  PlayerNear, PlayerGetLocationNearRequest, PlayerGetLocationNearResponse, PlayerGetRelationResponse,
                  PlayerFansAddRequest, PlayerBlockListUpdateMsg, PlayerGiveRequest, PlayerStateUpdateMsg>();
}

void PlayerAccusationRequest::OnBeforeSerialize() {
  constexpr int kLongest = 1000;
  if (!Content.empty()) Content = Text(TextUtils::Shorten(Content, kLongest));
}
