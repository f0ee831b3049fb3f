// What the servers tell of the rules of each mode. It goes into the match's record, whose events the screens follow.
#include "battle/modes/mode_messages.h"

#include "account/player.h"
#include "battle/match/mode_games.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/items.h"
#include "battle/objects/moving_objects.h"
#include "core/to_number.h"
#include "model/game_modes.h"
#include "model/records.h"
#include "net/push.h"

// The match as that of a mode. Throws in a match of another mode.
template <class Mode>
static Mode& GameAs(Game& game) {
  return *Ptr<Mode>(dynamic_cast<Mode*>(&game));
}

// ---- bomb

// In each of these the bomb itself changes first, as listeners of the match's event look at its new state.

static Weak<AccessoryC4> FindBomb(const C4Msg& msg) { return GameObjectManager::Find<AccessoryC4>(msg.EntityId); }

static void MsgC4BeforeGameStart(Game& game) { GameAs<GameTeamC4>(game).BeforeStartMatch(); }
GAME_PUSH(GAME_BEFORE_C4_START, MsgC4BeforeGameStart)

static void MsgC4GameStart(Game& game) { GameAs<GameTeamC4>(game).RealStartMatch(); }
GAME_PUSH(GAME_C4_START, MsgC4GameStart)

// A player has taken up the bomb. Nothing changes for a bomb whose object isn't in the scene.
static void MsgPickupC4(Game& game, const C4Msg& msg) {
  auto bomb = FindBomb(msg);
  if (!bomb) return;
  bomb->Pickup();
  GameAs<GameTeamC4>(game).OnPickupC4(msg.PlayerId);
}
GAME_PUSH(GAME_PICKUP_C4, MsgPickupC4)

// The bomb lies on the ground again. Nobody has it now, so the event names the bomb and not a player.
static void MsgDropC4(Game& game, const C4Msg& msg) {
  auto bomb = FindBomb(msg);
  if (!bomb) return;
  bomb->Drop();
  GameAs<GameTeamC4>(game).OnDropC4(msg.EntityId);
}
GAME_PUSH(GAME_DROP_C4, MsgDropC4)

// A player has planted the bomb at that time of the match. His results count how often he does so.
static void MsgPlaceC4(Game& game, const C4Msg& msg) {
  auto bomb = FindBomb(msg);
  if (!bomb) return;
  bomb->Place(msg.RelativeTime);
  GameAs<GameTeamC4>(game).FirePlaceC4(bomb.get(), msg.RelativeTime, msg.PlayerId);
}
GAME_PUSH(GAME_PLACE_C4, MsgPlaceC4)

// A player has defused the bomb, which his results count as well.
static void MsgDisposeC4(Game& game, const C4Msg& msg) {
  auto bomb = FindBomb(msg);
  if (!bomb) return;
  bomb->Dispose();
  GameAs<GameTeamC4>(game).FireDisposeC4(msg.PlayerId);
}
GAME_PUSH(GAME_DISPOSE_C4, MsgDisposeC4)

// A bomb that goes off must be in the scene, so a missing one throws.
static void MsgExplodeC4(Game& game, const C4Msg& msg) {
  FindBomb(msg)->Explode();
  GameAs<GameTeamC4>(game).OnExplodeC4(msg.PlayerId);
}
GAME_PUSH(GAME_EXPLODE_C4, MsgExplodeC4)

// Attackers and defenders change places. They see the field with different cameras.
static void MsgExchangeRole(Game& game) {
  auto& bombs = GameAs<GameTeamC4>(game);
  bombs.ExchangeRole();
  if (auto* scene = dynamic_cast<MyGameC4*>(MyGame::Instance().get())) scene->UpdateCamera();
  bombs.OnExchangeRole();
}
GAME_PUSH(GAME_EXCHANGE_ROLE, MsgExchangeRole)

// ---- ball

// The message has two texts: when the round begins, in ms of the match, and how many seconds it lasts.
static void StartClock(GameTeamBall& game, const GameStringArrayMsg& msg, Event<int64_t, float>& event) {
  auto start = ToNumber<int32_t>(msg.List[0]);
  auto seconds = ToNumber<float>(msg.List[1]);
  if (!start || !seconds) throw AccessError("the times of a ball game are no numbers");
  game.RelativeMatchStartTime = *start;
  game.TotalTime = *seconds;
  event(game.MatchStartTime(), game.TotalTime);
}

static void MsgGameBallStart(Game& game, const GameStringArrayMsg& msg) {
  auto& ball = GameAs<GameTeamBall>(game);
  StartClock(ball, msg, ball.OnStart);
}
GAME_PUSH(GAME_BALL_START, MsgGameBallStart)

// The time is up and the score is even, so the game goes on for a while.
static void MsgGameBallOvertime(Game& game, const GameStringArrayMsg& msg) {
  auto& ball = GameAs<GameTeamBall>(game);
  StartClock(ball, msg, ball.OnOvertime);
}
GAME_PUSH(GAME_BALL_OVERTIME, MsgGameBallOvertime)

// A character has scored, and cheers. After an own goal the point goes to the other side than his.
static void MsgGameBallGoal(Game& game, const GameIntListMsg& msg) {
  int32_t characterId = msg.ValList[0];
  int32_t cheerActionId = msg.ValList[1];
  int32_t scoringFaction = msg.ValList[2];
  GameAs<GameTeamBall>(game).OnGoal(characterId, cheerActionId, scoringFaction);
}
GAME_PUSH(GAME_BALL_GOAL, MsgGameBallGoal)

// A character has taken the ball from a foe in front of his own goal.
static void MsgBallDefenceSuccess(Game& game, const GameIntMsg& msg) {
  int32_t defenderId = msg.Val;
  GameAs<GameTeamBall>(game).OnDefenceSuccess(defenderId);
}
GAME_PUSH(GAME_BALL_DEFENCE_SUCCESS, MsgBallDefenceSuccess)

// Somebody has struck a boulder of the map, and it rolls along its track. It isn't the ball that the teams play with.
// A boulder that isn't in the scene throws.
static void MsgBallRoll(Game&, const BallRollMsg& msg) {
  GameObjectManager::Find<BallObject>(msg.Id)->StartRoll(msg.Dir, msg.StartPos, msg.RelativeStartTime, msg.Length);
}
GAME_PUSH(GAME_BALL_ROLL, MsgBallRoll)

// ---- battle royale

// The poison begins a new step. It will close in on a circle round Center, from the one round PreCenter.
static void MsgChijiStep(Game& game, const ChijiStepMsg& msg) {
  auto& royale = GameAs<GameChiji>(game);
  royale.Step = msg.Step;
  royale.RelativeStepStartTime = msg.RelativeStepTime;
  royale.Center = msg.Center;
  royale.PreCenter = msg.PreCenter;
  // The map shows the new circle.
  if (auto* scene = dynamic_cast<MyGameChiji*>(MyGame::Instance().get())) scene->OnStepUpdate();
}
GAME_PUSH(GAME_CHIJI_STEP, MsgChijiStep)

// The last fighter of a faction is out of the match.
static void MsgChijiFactionEnd(Game& game, const GameIntMsg& msg) {
  int32_t faction = msg.Val;
  GameAs<GameChiji>(game).NotifyFactionEnd(faction);
}
GAME_PUSH(GAME_CHIJI_FACTION_END, MsgChijiFactionEnd)

// From now on the dead stay dead.
static void MsgChijiDeathMode(Game& game) {
  auto& royale = GameAs<GameChijiRelive>(game);
  royale.Mode = ChijiReliveMode::Death;
  royale.OnModeUpdate();
}
GAME_PUSH(GAME_CHIJI_RELIVE_KILL_MODE, MsgChijiDeathMode)

static void MsgChijiReliveSelectItem(Game& game, const GameIntListMsg& msg) {
  auto& royale = GameAs<GameChijiRelive>(game);
  royale.OfferedItemIds = msg.ValList;  // for a screen that isn't there yet
  royale.OnSelectItem(royale.OfferedItemIds);
}
GAME_PUSH(GAME_CHIJI_RELIVE_SELECT_ITEM, MsgChijiReliveSelectItem)

// ---- stars

static void MsgGameStarDataAdd(Game& game, const CharacterStarDataAddMsg& msg) {
  if (auto stars = game.GetPart<PlayerStarRecorder>()) stars->AddData(msg.CharacterStarData);
}
GAME_PUSH(GAME_STAR_DATA_ADD, MsgGameStarDataAdd)

static void MsgGameStarDataRemove(Game& game, const CharacterStarDataRemoveMsg& msg) {
  if (auto stars = game.GetPart<PlayerStarRecorder>())
    stars->RemoveData(msg.PlayerId);  // a character's id, in spite of its name
}
GAME_PUSH(GAME_STAR_DATA_REMOVE, MsgGameStarDataRemove)

static void MsgGameStarDataUpdate(Game& game, const CharacterStarDataUpdateMsg& msg) {
  if (auto stars = game.GetPart<PlayerStarRecorder>())
    // A faulty record is only logged, and the others still count.
    for (auto& data : msg.CharacterStarDataList) Guard([&] { stars->UpdateData(data); });
}
GAME_PUSH(GAME_STAR_DATA_UPDATE, MsgGameStarDataUpdate)

// This character has enough stars to win if he keeps them for some seconds. 0: nobody has enough any longer.
static void MsgGameStarCompleteUpdate(Game& game, const CharacterStarCompleteUpdateMsg& msg) {
  GameAs<GameTeamStar>(game).UpdateStarComplete(msg.CharacterId);
}
GAME_PUSH(GAME_STAR_COMPLETE_UPDATE, MsgGameStarCompleteUpdate)

// ---- the mine

// It is a pit out of which gems come. Both sides gather them. In the records "mine" also stands for the gems: MineData
// tells how many a player has. It is kept by the player's id, while the stars are kept by the character's.

static void MsgGameMineDataAdd(Game& game, const GamePlayerMineDataAddMsg& msg) {
  if (auto mines = game.GetPart<PlayerMineRecorder>()) mines->AddData(msg.MineData);
}
GAME_PUSH(GAME_MINE_DATA_ADD, MsgGameMineDataAdd)

static void MsgGameMineDataRemove(Game& game, const GamePlayerMineDataRemoveMsg& msg) {
  if (auto mines = game.GetPart<PlayerMineRecorder>()) mines->RemoveData(msg.PlayerId);
}
GAME_PUSH(GAME_MINE_DATA_REMOVE, MsgGameMineDataRemove)

static void MsgGameMineDataUpdate(Game& game, const GamePlayerMineDataUpdateMsg& msg) {
  if (auto mines = game.GetPart<PlayerMineRecorder>())
    for (auto& data : msg.MineDataList) Guard([&] { mines->UpdateData(data); });
}
GAME_PUSH(GAME_MINE_DATA_UPDATE, MsgGameMineDataUpdate)

// This side has enough gems to win if it keeps them for some seconds. Below 0: no side has enough any longer.
static void MsgGameMineCompleteUpdate(Game& game, const TeamMineCompleteUpdateMsg& msg) {
  GameAs<GameTeamMine>(game).UpdateMineComplete(msg.FactionID);
}
GAME_PUSH(GAME_MINE_COMPLETE_UPDATE, MsgGameMineCompleteUpdate)

// ---- monster defence

// Null in a match of another mode, in which these messages do nothing.
static GameMonsterDefence* AsMonsterDefence(Game& game) { return dynamic_cast<GameMonsterDefence*>(&game); }

void MsgMonsterDefenceBatch(Game& game, const MonsterDefenceBatchMsg& msg) {
  if (auto* defence = AsMonsterDefence(game)) defence->OnBatchStart(msg.BatchIndex);
}
GAME_PUSH(GAME_MONSTER_DEFENCE_BATCH, MsgMonsterDefenceBatch)

// No server sends the other four messages, so the client itself calls none of these functions. Scripts can call them.

void MsgMonsterDefenceBatchEnd(Game& game, const MonsterDefenceBatchEndMsg& msg) {
  if (auto* defence = AsMonsterDefence(game)) defence->OnBatchEnd(msg.BatchIndex);
}

void MsgMonsterKillDataAdd(Game& game, const MonsterKillDataAddMsg& msg) {
  auto* defence = AsMonsterDefence(game);
  if (!defence) return;
  defence->MonsterKillRecorder->DataDict.Add(msg.Data->CharacterId, msg.Data);
  defence->OnMonsterKillDataAdd(*msg.Data);
}

void MsgMonsterKillDataRemove(Game& game, const MonsterKillDataRemoveMsg& msg) {
  auto* defence = AsMonsterDefence(game);
  if (!defence) return;
  defence->MonsterKillRecorder->DataDict.erase(msg.Id);
  defence->OnMonsterKillDataRemove(msg.Id);
}

void MsgMonsterKillDataUpdate(Game& game, const MonsterKillDataUpdateMsg& msg) {
  auto* defence = AsMonsterDefence(game);
  if (!defence) return;
  defence->MonsterKillRecorder->DataDict[msg.Data->CharacterId] = msg.Data;
  defence->OnMonsterKillDataUpdate(*msg.Data);
}

// ---- bosses

// How the player has fared against bosses. His record takes only the results of challenges.
static void MsgPlayerBossChallengeDataAdd(Player& player, const PlayerBossChallengeDataAddMsg& msg) {
  for (auto& data : msg.DataList) {
    if (data->BossGameType == BossGameType::Challenge)
      player.AddOrUpdateBossChallengeData(data);
    else
      LogUtils::Error("MsgPlayerBossChallengeDataAdd, not of a challenge, boss: {}", data->BossId);
  }
}
PLAYER_PUSH(PLAYER_BOSS_CHALLENGE_DATA_ADD, MsgPlayerBossChallengeDataAdd)

static void MsgPlayerActiveBoss(Player& player, const IntMsg& msg) { player.ActiveBoss(msg.Val); }
PLAYER_PUSH(PLAYER_ACTIVE_BOSS, MsgPlayerActiveBoss)
