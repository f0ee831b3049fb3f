// The game server tells which actions start and end. An end may well come for an object or a mount that is gone. Then
// nothing happens.

#include "battle/actions/action_kit.h"
#include "battle/actions/ride_manager.h"
#include "core/enum_names.h"
#include "net/local_event_manager.h"
#include "net/push.h"

static void MsgGameAction(Game&, const ActionMsg& msg) {
  if (auto* agent = ActionAgentOf(FindObject(msg.EntityId))) return agent->DoAction(msg.Action);
  LogUtils::Error("MsgGameAction entity not exist, id: {}, actionType: {}", msg.EntityId,
                  NameOf(msg.Action->ActionType));
}
GAME_PUSH(GAME_ACTION, MsgGameAction)

// Starts one action on each of several objects.
static void MsgActionList(Game&, const ActionListMsg& msg) {
  if (msg.EntityIdList.size() != msg.ActionList.size())
    LogUtils::Error("MsgActionList has {} entities for {} actions", msg.EntityIdList.size(), msg.ActionList.size());
  for (size_t i = 0; i < std::min(msg.EntityIdList.size(), msg.ActionList.size()); ++i) {
    auto* object = FindObject(msg.EntityIdList[i]);
    if (!object) LogUtils::Error("MsgActionList entity not found");
    if (auto* agent = ActionAgentOf(object)) agent->DoAction(msg.ActionList[i]);
  }
}
GAME_PUSH(GAME_ACTION_LIST, MsgActionList)

static void MsgGameActionEnd(Game&, const ActionEndMsg& msg) {
  if (auto* agent = ActionAgentOf(FindObject(msg.EntityId))) agent->EndActionByEndInfo(msg.EndInfo, msg.Isbreak);
}
GAME_PUSH(GAME_ACTION_END, MsgGameActionEnd)

// Unlike MsgGameActionEnd, the message has no Isbreak: all these actions count as broken off.
static void MsgGameActionEndList(Game&, const ActionEndListMsg& msg) {
  if (auto* agent = ActionAgentOf(FindObject(msg.EntityId)))
    for (auto& endInfo : msg.EndInfoList) agent->EndActionByEndInfo(endInfo, /*isBreak=*/true);
}
GAME_PUSH(GAME_ACTION_END_LIST, MsgGameActionEndList)

// ---- catching and riding

// The character lets go of the one whom he holds.
static void MsgDropCharacter(Game&, const DropCharacterMsg& msg) {
  if (auto* agent = ActionAgentOf(FindObject<MyCharacter>(msg.CharacterId)))
    agent->EndActionByType(MyActionType::CatchCharacter, /*isBreak=*/true);
}
GAME_PUSH(GAME_DROP_CHARACTER, MsgDropCharacter)

// A mount has come within reach of the player's character.
static void MsgRideAdd(Game&, const GameIntMsg& msg) {
  if (auto rides = RideManager::Instance()) rides->AddMount(FindObject<MyCharacter>(msg.Val));
}
GAME_PUSH(GAME_ADD_RIDE, MsgRideAdd)

static void MsgRideRemove(Game&, const GameIntMsg& msg) {
  if (auto rides = RideManager::Instance()) rides->RemoveMount(FindObject<MyCharacter>(msg.Val));
}
GAME_PUSH(GAME_REMOVE_RIDE, MsgRideRemove)

// ---- gestures, which EmotionManager and ExtraAnimationManager show

static void MsgEmotion(Game&, const EmotionMsg& msg) {
  auto* character = FindObject<MyCharacter>(msg.CharacterId);
  if (auto events = LocalEventManager::Instance(); events && character) events->OnEmotion(character, msg.EmotionId);
}
GAME_PUSH(GAME_EMOTION, MsgEmotion)

static void MsgExtraAnimation(Game&, const ExtraAnimationMsg& msg) {
  auto* character = FindObject<MyCharacter>(msg.CharacterId);
  if (auto events = LocalEventManager::Instance(); events && character)
    events->OnExtraAnimation(character, msg.AnimationId);
}
GAME_PUSH(GAME_EXTRA_ANIMATION, MsgExtraAnimation)
