#include "social/relation_requests.h"

#include "social/records.h"

void OperPlayerGetRelation::DoOperation(int32_t playerId, Callback<void(const PlayerGetRelationResponse&)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_RELATION, playerId, Silent,
                          [=](const PlayerGetRelationResponse& rep) { callback(rep); });
}

void OperPlayerFollowAdd::DoOperation(int32_t playerId, Callback<void()> callback) {
  auto request = New<PlayerFollowRequest>();
  request->PlayerId = playerId;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_ADD_FOLLOW, request, ShowError, [=](const BoolResponse& mutual) {
    auto& me = *MeManager::MainPlayer();
    auto item = New<FriendItem>();
    item->PlayerId = playerId, item->FollowTime = TimeManager::GetTime();
    me.SetFollowersCount(me.FollowersCount + 1);
    MyEventManager::OnFriendAdd(item, FriendState::Follower);
    if (mutual.Val) {
      me.SetBothFollowCount(me.BothFollowCount + 1);
      MyEventManager::OnFriendAdd(item, FriendState::Both);
    }
    callback();
  });
}

void OperPlayerGameEndLike::DoOperation(int32_t gameId, int32_t playerId, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GAME_END_LIKE, List<int32_t>{gameId, playerId}, ShowError,
                          [=] { callback(); });
}
