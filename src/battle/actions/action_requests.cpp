#include "battle/actions/action_requests.h"

#include "battle/actions/action_kit.h"
#include "model/character_actions.h"
#include "model/match_hooks.h"
#include "protocol/req_type.h"

namespace {

// Starts an action that the server's reply has brought. The character may have left the match by now.
void StartAction(const Weak<MyCharacter>& character, const Ref<ActionEntity>& action) {
  if (character) character->myActionAgent->DoAction(action);
}

// Afterwards the gesture stands first among those that the player has used.
void SendGesture(int32_t reqType, const Payload& request, int32_t emojiId, Callback<void()> callback) {
  GameNetUtils::GameRPC(reqType, request, IgnoreError, [=] {
    MatchHooks::NotifyCommonEmoji(emojiId);
    callback();
  });
}

}  // namespace

void OperRide::DoOperation(int32_t mountId, int32_t seat, Callback<void()> callback) {
  GameNetUtils::GameRPC(ReqType::GAME_RIDE, List<int32_t>{mountId, seat}, IgnoreError, callback);
}

void OperRideEnd::DoOperation() { GameNetUtils::GameRPC(ReqType::GAME_RIDE_END); }
void OperUpdateCanRide::DoOperation(Callback<void(const Ref<GameIntArrayResponse>&)> callback) {
  GameNetUtils::GameRPC(ReqType::GAME_UPDATE_CAN_RIDE, nullptr, IgnoreError, callback);
}

void OperCatchCharacter::DoOperation(MyCharacter& character, Callback<void(const CatchCharacterResponse&)> callback) {
  auto request = New<CatchCharacterRequest>();
  request->CharacterId = character.myEntity->Id;
  GameNetUtils::GameRPC(ReqType::GAME_CATCH_CHARACTER, request, IgnoreError,
                        [=, caught = Weak(&character)](const CatchCharacterResponse& rep) {
                          // The reply brings what both do now: the player's character holds, and the other one is held.
                          StartAction(MeManager::MainCharacter(), rep.CatchAction);
                          StartAction(caught, rep.CatchedAction);
                          callback(rep);
                        });
}

void OperCatchWeapon::DoOperation(Callback<void()> callback) {
  GameNetUtils::GameRPC(ReqType::GAME_CATCH_WEAPON, New<GameRequestData>(), IgnoreError, callback);
}

void OperDropCharacter::DoOperation(Callback<void()> callback) {
  GameNetUtils::GameRPC(ReqType::GAME_DROP_CHARACTER, New<GameRequestData>(), IgnoreError, callback);
}

void OperFall::DoOperation(const GameEntity* source, Callback<void(const ActionResponse&)> callback) {
  auto request = New<FallRequest>();
  // Who falls without being thrown counts as his own thrower.
  request->ThrowCharacterID = source ? source->Id : MeManager::MainCharacterEntity()->Id;
  GameNetUtils::GameRPC(ReqType::GAME_FALL, request, IgnoreError, [=](const ActionResponse& rep) {
    StartAction(MeManager::MainCharacter(), rep.Action);
    callback(rep);
  });
}

// Tells the server that the player's character has landed, and where.
void OperEndFall::DoOperation() {
  auto me = MeManager::MainCharacter();
  auto fall = me ? me->myActionAgent->GetActionByType(MyActionType::Fall) : nullptr;
  if (!fall) return;
  auto request = New<FallEndRequest>();
  request->EndPos = me->node->Position();
  request->ActionCookie = fall->myCookie();
  GameNetUtils::GameRPC(ReqType::GAME_END_FALL, request, IgnoreError, [](const ActionEndResponse& rep) {
    auto character = MeManager::MainCharacter();  // may have left the match by now
    // A fall has no end of its own, so the landing breaks it off.
    if (character) character->myActionAgent->EndActionByCookie(rep.ActionCookie, /*isbreak=*/true);
  });
}

void OperEmotion::DoOperation(int32_t emotionId, Callback<void()> callback) {
  auto request = New<EmotionRequest>();
  request->EmotionId = emotionId;
  SendGesture(ReqType::GAME_EMOTION, request, emotionId, callback);
}

// `animationId` is the item that the player has chosen, and `actionId` the action by which his character shows it.
void OperExtraAnimation::DoOperation(int32_t actionId, int32_t animationId, Callback<void()> callback) {
  auto request = New<ExtraAnimationRequest>();
  request->ActionId = actionId;
  request->AnimationId = animationId;
  SendGesture(ReqType::GAME_EXTRA_ANIMATION, request, animationId, callback);
}

// The finger is beyond the outer ring of the stick. What that means is up to the server.
void OperSecondaryMove::DoOperation(const Vector3& startPos, const Vector3& dir, Callback<void()> callback) {
  auto request = New<MoveRequest>();
  request->StartPos = startPos;
  request->Dir = dir;
  GameNetUtils::GameRPC(ReqType::GAME_SECONDARY_MOVE, request, IgnoreError, callback);
}

void OperSecondaryMoveEnd::DoOperation(Callback<void()> callback) {
  GameNetUtils::GameRPC(ReqType::GAME_SECONDARY_MOVE_END, {}, IgnoreError, callback);
}
