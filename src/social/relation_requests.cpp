#include "social/relation_requests.h"

#include "account/me.h"
#include "account/player_info_manager.h"
#include "net/push.h"
#include "progression/award_manager.h"
#include "progression/records.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "social/friends_manager.h"
#include "ui/err_utils.h"

void OperPlayerGetRelation::DoOperation(int32_t playerId, Callback<void(const PlayerGetRelationResponse&)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_RELATION, playerId, IgnoreError, callback);
}

void OperPlayerFollowAdd::DoOperation(int32_t playerId, Callback<void()> callback) {
  auto request = New<PlayerFollowRequest>();
  request->PlayerId = playerId;
  auto refused = [](int32_t errCode) {
    // The text for too many followed players has a place for the limit. The texts of other errors leave it out.
    MessageDialog::Popup(LanguageManager::GetErrTextParam(errCode, {ToText(Const::MAX_FOLLOWER)}));
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_ADD_FOLLOW, request, refused, [=](const BoolResponse& mutual) {
    auto item = New<FriendItem>();
    item->PlayerId = playerId;
    item->FollowTime = TimeManager::GetTime();
    PlayerInfoManager::GetInfo(playerId, [item](auto& info) { item->Score = info->Score; });  // to be sorted by rank
    FriendsUtils::AddFriend(item, FriendState::Follower);  // the list of those whom the player follows
    if (mutual.Val) FriendsUtils::AddFriend(item, FriendState::Both);
    callback();
  });
}

void OperPlayerGameEndLike::DoOperation(int32_t gameId, int32_t playerId, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GAME_END_LIKE, List<int32_t>{gameId, playerId}, ShowError, callback);
}

void OperPlayerFollowRemove::DoOperation(int32_t playerId, Callback<void()> callback) {
  auto request = New<PlayerFollowRequest>();
  request->PlayerId = playerId;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_REMOVE_FOLLOW, request, ShowError, [=](const BoolResponse& wasMutual) {
    FriendsUtils::RemoveFriend(playerId, FriendState::Follower);  // the list of those whom the player follows
    if (wasMutual.Val) FriendsUtils::RemoveFriend(playerId, FriendState::Both);
    callback();
  });
}

void OperPlayerLike::DoOperation(int32_t playerId, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_LIKE, playerId, ShowError, [=] {
    Me().LikePlayer(playerId);
    callback();
  });
}

void OperPlayerUnLike::DoOperation(int32_t playerId, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_UNLIKE, playerId, ShowError, callback);
}

void OperPlayerShield::DoOperation(int32_t playerId, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_SHIELD, playerId, ShowError, callback);
}

void OperPlayerUnShield::DoOperation(int32_t playerId, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_UNSHIELD, playerId, ShowError, callback);
}

void OperPlayerGive::DoOperation(int32_t playerId, const Map<int32_t, int32_t>& collectionDict,
                                 Callback<void(int32_t)> callback) {
  auto request = New<PlayerGiveRequest>();
  request->PlayerId = playerId;
  request->Collections = collectionDict;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GIVE, request, callback, [=] {
    for (auto [index, count] : request->Collections) Me().RemoveCollectionByIndex(index, count, DCSourceOperate::Give);
    callback(/*errCode=*/0);
  });
}

// Sets whether the player refuses private lines from fans whom he doesn't follow back.
void OperPlayerBlockFansChat::DoOperation(bool value, Callback<void()> callback,
                                          Callback<void(int32_t)> errorCallback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_BLOCK_FANS_CHAT, value, errorCallback, [=] {
    Me().BlockFansChat = value;
    callback();
  });
}

// Sets whether the player refuses invitations to teams from fans whom he doesn't follow back.
void OperPlayerBlockFansInvite::DoOperation(bool value, Callback<void()> callback,
                                            Callback<void(int32_t)> errorCallback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_BLOCK_FANS_INVITE, value, errorCallback, [=] {
    Me().BlockFansInvite = value;
    callback();
  });
}

// ---- lists and searches

// The lists of friends ask for this by themselves, so a lost link isn't told here.
void OperPlayerGetBlockList::DoOperation(Callback<void(const List<int32_t>&)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_BLOCK_LIST, {}, ErrUtils::ShowErrorUnlessOffline,
                          [=](const IntArrayResponse& rep) { callback(rep.Val); });
}

void OperPlayerGetMultiRelation::DoOperation(const List<int32_t>& ids, Callback<void(const List<int32_t>&)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_MULTI_RELATION, ids, IgnoreError,
                          [=](const IntArrayResponse& rep) { callback(rep.Val); });
}

void OperPlayerGetStangerDetail::DoOperation(int32_t playerId,
                                             Callback<void(const PlayerDetailGetResponse&)> callback) {
  auto log = [](int32_t errCode) { LogUtils::Error("OperPlayerChatGetDetailError:{}", errCode); };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_DETAIL, playerId, log, callback);
}

// Gives a part of one of the player's lists: `count` entries from `index` on, which is 0 for the first one.
void OperPlayerGetFriends::DoOperation(int32_t playerId, int32_t index, int32_t count, FriendState friendState,
                                       Callback<void(const PlayerGetFriendsResponse&)> callback) {
  auto request = New<PlayerGetFriendsRequest>();
  request->PlayerID = playerId;
  request->Index = index;
  request->PageCount = count;
  request->FriendState = friendState;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_FRIENDS, request, IgnoreError, callback);
}

// Gives `count` fans who began to follow before `followTime`, the latest first.
void OperPlayerGetFans::DoOperation(int32_t playerId, int64_t followTime, int32_t count,
                                    Callback<void(const PlayerGetFriendsResponse&)> callback) {
  auto request = New<PlayerGetFansRequest>();
  request->PlayerID = playerId;
  request->FollowTime = followTime;
  request->PageCount = count;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_FANS, request, IgnoreError, callback);
}

// Looks for players by name or id in the list that `state` names.
void OperPlayerFriendSearch::DoOperation(const Text& searchKey, FriendState state,
                                         Callback<void(const PlayerInfoGetResponse&)> callback) {
  auto request = New<StringArrayRequest>();
  request->List = {searchKey, ToText(static_cast<int32_t>(state))};
  GameNetUtils::PlayerRPC(ReqType::PLAYER_FRIEND_SEARCH, request, IgnoreError, callback);
}

void OperPlayerSearch::DoOperation(const Text& searchKey, Callback<void(const PlayerInfoGetResponse&)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_SEARCH, searchKey, IgnoreError, callback);
}

void OperPlayerGetLocationNear::DoOperation(const Ref<PlayerLocation>& location,
                                            Callback<void(const PlayerGetLocationNearResponse&)> callback) {
  auto request = New<PlayerGetLocationNearRequest>();
  request->Location = location;
  GameNetUtils::PlayerRPC(ReqType::SOCIAL_PLAYER_LOCATION_NEAR, request, IgnoreError, callback);
}

// ---- reports, and what comes of those about the player

// `callback` gets 0 when the report was taken.
void OperPlayerSubmitAccusation::DoOperation(int32_t targetPlayerId, bool isRobot, int32_t gameId, int32_t gameClassId,
                                             AccusationReason reason, const Text& content,
                                             Callback<void(int32_t)> callback) {
  auto request = New<PlayerAccusationRequest>();
  request->TargetPlayerId = targetPlayerId;
  request->IsRobot = isRobot;
  request->GameId = gameId;
  request->GameClassId = gameClassId;
  request->Reason = reason;
  request->Content = content;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_SUBMIT_ACCUSATION, request, callback);
}

static void MsgPlayerPunish(Player&, const PlayerAwardMsg& msg) {
  AwardManager::Instance()->Punish(msg.RewardDataList);
}
PLAYER_PUSH(PLAYER_PUNISH, MsgPlayerPunish)

static void MsgPlayerRestoreCreditScore(Player& player) { player.RestoreCreditScore(); }
PLAYER_PUSH(PLAYER_RESTORE_CREDIT_SCORE, MsgPlayerRestoreCreditScore)

// The player's credit score has become too low. He can't play until the time in the message (TimeManager::GetTime).
static void MsgPlayerCreditBanGame(const LongMsg& msg) {
  if (!MeManager::MainPlayer()) return LogUtils::Error("MsgPlayerBeBanGame while MainPlayer is null");
  Me().CreditScoreUnbanTime = msg.Val;
}
PLAYER_PUSH(PLAYER_CREDIT_BAN_GAME, MsgPlayerCreditBanGame)
