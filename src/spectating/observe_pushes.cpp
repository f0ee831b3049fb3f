// The pushes of a match about its spectators: their comments, likes and vouchers, and whom the camera is to follow.

#include "battle/match/follow_camera.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_game_object.h"
#include "model/game.h"
#include "model/records.h"
#include "net/push.h"
#include "spectating/observe_requests.h"
#include "spectating/records.h"
#include "teams/records.h"
#include "ui/dialogs/prompts.h"

static void MsgBullectMsg(Game& game, const LiveGameBulletMsg& msg) { game.OnBulletMsg(msg.PlayerId, msg.Msg); }
GAME_PUSH(LIVE_GAME_BULLET_MSG, MsgBullectMsg)

static void MsgLiveGameLike(Game& game, const LiveGameLikeMsg& msg) {
  for (auto& [playerId, count] : msg.PlayerLikedCount) MeManager::Instance()->PlayerLikedCount[playerId] = count;
  game.OnLiveGameLike(msg.ToPlayerId, msg.FromPlayerName);
}
GAME_PUSH(LIVE_GAME_LIKE, MsgLiveGameLike)

// A viewer has given a player a voucher. The screen gives one at a time, so the counts in `Dict` are all 1.
static void MsgLiveGameAward(Game& game, const LiveGameAwardMsg& msg) {
  for (auto& [id, count] : msg.Dict) game.OnObserveAward(msg.FromPlayerId, id, msg.ToPlayerId);
}
GAME_PUSH(LIVE_GAME_AWARD, MsgLiveGameAward)

static void MsgLiveGameObserveCount(Game& game, const GameIntListMsg& msg) {
  enum Counter { Spectators, Likes };
  auto& me = *MeManager::Instance();
  int32_t counter = msg.ValList[0], value = msg.ValList[1];
  if (counter == Spectators) {
    me.ObserveCount = value;
    game.OnLiveGameObserveCountChanged();
  } else if (counter == Likes) {
    if (me.lvGameInfo) me.lvGameInfo->LikedCount = value;  // Only spectators have a lvGameInfo.
    game.OnLiveGameLikeCountChanged();
  }
}
GAME_PUSH(LIVE_GAME_OBSERVE_COUNT, MsgLiveGameObserveCount)

// Viewers can write comments on the match from now on ("bullet messages"), or no longer.
static void MsgLiveOrVideoEnableBullet(Game& game, const GameIntMsg& msg) {
  MeManager::Instance()->ObserveBulletEnabled = msg.Val == 1;
  game.OnLiveOrVideoEnableBullet();
}
GAME_PUSH(LIVE_OR_VIDEO_ENABLE_BULLET, MsgLiveOrVideoEnableBullet)

static void MsgLiveGameBeRecommended(Game&) { Prompts::Toast("live_game_be_recommended"); }
GAME_PUSH(LIVE_GAME_BE_RECOMMENDED, MsgLiveGameBeRecommended)

// A player's camera follows another entity from now on. A spectator who watches this player sees the same.
static void MsgSwitchObserve(Game&, const GameDulIntMsg& msg) {
  int32_t playerId = msg.Val1;
  int32_t entityId = msg.Val2;  // 0: his own hero
  auto& me = *MeManager::Instance();
  if (playerId != (me.IsObserve ? me.ObservePlayerId : me.Player()->Id)) return;
  if (entityId == 0) return FollowCameraController::Instance()->StopObserve();
  if (auto object = GameObjectManager::Find(entityId)) FollowCameraController::Instance()->Observe(object->node);
}
GAME_PUSH(GAME_SWITCH_OBSERVE, MsgSwitchObserve)

// A team's match begins, and this player sits among the spectators in the team's room.
static void MsgTeamAudienceEnterLive(const TeamAudienceEnterLiveMsg& msg) {
  OperPlayerSearchLive::SearchByGameId(msg.GameId, [](const LVGameInfoListResponse& rep) {
    if (rep.GameList.size() != 1) return LogUtils::Error("rep.GameList.Count = {} != 1", rep.GameList.size());
    OperPlayerEnterLiveGame::EnterFirst(rep);
  });
}
PLAYER_PUSH(TEAM_AUDIENCE_ENTER_LIVE, MsgTeamAudienceEnterLive)
