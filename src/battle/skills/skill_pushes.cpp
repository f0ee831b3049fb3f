// What the game server tells of running skills, and of what others aim at. GAME_PUSH lets the function above it handle
// all messages of that type.

#include "battle/objects/fixtures.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/moving_objects.h"
#include "battle/objects/my_character.h"
#include "battle/skills/indicate_manager.h"
#include "battle/skills/skill_scenario.h"
#include "net/local_event_manager.h"
#include "net/push.h"

// ---- the aims of others

// A character aims: shows the marks of his aim, or moves them.
static void MsgGameSkillIndicate(Game&, const SkillIndicateMsg& msg) {
  auto indicators = BroadcastIndicateManager::Instance();
  auto character = GameObjectManager::Find<MyCharacter>(msg.CharacterId);
  if (!character) {
    LogUtils::Error("MsgGameSkillIndicate, character is null");
    // He may have left the match while the marks of his last aim still stand.
    if (indicators) indicators->HideIndicate(msg.CharacterId);
    return;
  }

  // The IndicateManager already shows the player's own aim, which is also that of a helper whom he steers.
  bool isOwn = character == MeManager::MainCharacter() || character == MeManager::MainControlCharacter();
  if (!isOwn && indicators && msg.TargetPos.IsFinite() && msg.TargetRot.IsFinite())
    indicators->ShowIndicate(*character, msg.SkillId, msg.IndicateId, msg.TargetPos, msg.TargetRot);
}
GAME_PUSH(GAME_SKILL_INDICATE, MsgGameSkillIndicate)

// Another character, whose entity id is the value, no longer aims.
static void MsgGameSkillIndicateEnd(Game&, const GameIntMsg& msg) {
  // He may have left the match already, but his marks must go all the same.
  if (!GameObjectManager::Find<MyCharacter>(msg.Val)) LogUtils::Error("MsgGameSkillIndicateEnd, character is null");
  if (auto indicators = BroadcastIndicateManager::Instance()) indicators->HideIndicate(msg.Val);
}
GAME_PUSH(GAME_SKILL_INDICATE_END, MsgGameSkillIndicateEnd)

// The running skill with this entity id. Null if it is over, or if it is the player's own, which he aims on this
// client.
static Weak<SkillScenario> SkillOfAnother(int32_t skillId) {
  auto skill = GameObjectManager::Find<SkillScenario>(skillId);
  if (!skill) return nullptr;
  auto me = MeManager::MainCharacterEntity();
  bool isOwn = me && skill->mySkillEntity()->SourceInfo.Id == me->Id;
  return isOwn ? nullptr : skill;
}

// Another player aims his running skill at another point.
static void MsgGameSkillAim(Game&, const AimMsg& msg) {
  auto skill = SkillOfAnother(msg.SkillId);
  if (!skill || !msg.TargetPos.IsFinite()) return;
  skill->mySkillEntity()->TargetPos = msg.TargetPos;
  if (auto events = LocalEventManager::Instance()) events->OnSkillAimUpdate(skill.get(), msg.TargetPos);
}
GAME_PUSH(GAME_SKILL_AIM, MsgGameSkillAim)

// Another player has released the button by which he aimed his running skill. That can't cancel it any more.
static void MsgGameSkillAimUp(Game&, const AimUpMsg& msg) {
  auto skill = SkillOfAnother(msg.SkillId);
  if (auto events = LocalEventManager::Instance(); events && skill)
    events->OnSkillAimUp(skill.get(), /*canceled=*/false);
}
GAME_PUSH(GAME_SKILL_AIM_UP, MsgGameSkillAimUp)

// ---- running skills

// The skill has got another object that assists it.
static void MsgGameSkillAssistant(Game&, const GameSkillAssistantMsg& msg) {
  auto skill = GameObjectManager::Find<SkillScenario>(msg.SkillId);
  if (!skill) return;
  skill->mySkillEntity()->AssistantId = msg.AssistantId;
  if (skill->myAssistant) skill->myAssistant->CreateObject();  // looks up the object with that id
}
GAME_PUSH(GAME_SKILL_ASSISTANT, MsgGameSkillAssistant)

// Starts an effect of a running skill, and moves the skill before if the message has a place for it. MsgSkillTriggerEnd
// ends the effect by its TriggerIndex.
static void MsgSkillTriggerStart(Game&, const ClientSkillTriggerMsg& msg) {
  auto skill = GameObjectManager::Find<SkillScenario>(msg.SkillId);
  if (!skill) return;
  if (msg.HasPos) {
    skill->SetPosition(msg.SkillPos);  // It refuses a broken place itself, and so does SetRotation.
    skill->SetRotation(msg.SkillRot);
  }
  auto param = msg.CustomPos ? TriggerParams::Of({{"pos", msg.TriggerPos}, {"rot", msg.TriggerRot}}) : nullptr;
  skill->StartSkillClientTrigger(msg.TriggerIndex, msg.ClientTriggerId, param);
}
GAME_PUSH(GAME_SKILL_TRIGGER_START, MsgSkillTriggerStart)

static void MsgSkillTriggerEnd(Game&, const GameIntListMsg& msg) {
  if (msg.ValList.size() < 2) return LogUtils::Error("MsgSkillTriggerEnd, too few values");
  int32_t skillEntityId = msg.ValList[0];
  int32_t effectKey = msg.ValList[1];  // the key under which the effect was started
  if (auto skill = GameObjectManager::Find<SkillScenario>(skillEntityId)) skill->EndSkillClientTrigger(effectKey);
}
GAME_PUSH(GAME_SKILL_TRIGGER_END, MsgSkillTriggerEnd)

// ---- characters

// The character's anger is full, so he can use his great skill.
static void MsgSkillReady(Game&, const SkillReadyMsg& msg) {
  if (auto character = GameObjectManager::Find<MyCharacter>(msg.EntityId)) character->FireSkillReady();
}
GAME_PUSH(GAME_SKILL_READY, MsgSkillReady)

// A robot plays this character from now on, or his player does again.
static void MsgGameCharacterAIStateUpdate(Game&, const CharacterAIStateUpdateMsg& msg) {
  auto character = GameObjectManager::Find<MyCharacter>(msg.CharacterId);
  if (!character) return LogUtils::Error("MsgGameCharacterAIStateUpdate character not exist, id: {}", msg.CharacterId);
  character->FireAIStateUpdated(msg.IsAI);
}
GAME_PUSH(GAME_CHARACTER_AI_STATE_UPDATE, MsgGameCharacterAIStateUpdate)

// ---- what runs along a track

// A thing that a skill sends along a track; null, with an error line that begins with `who`, if it isn't there. These
// lines are fixed, with the commas that some of them have.
static Weak<PatrolSkillObject> FindPatrol(int32_t id, std::string_view who) {
  auto patrol = GameObjectManager::Find<PatrolSkillObject>(id);
  if (!patrol) LogUtils::Error("{} obj not found, id: {}", who, id);
  return patrol;
}

static void MsgPatrolSkillEntityMove(Game&, const PatrolSkillEntityMoveMsg& msg) {
  if (auto patrol = FindPatrol(msg.EntityId, "MsgPatrolSkillEntityMove"))
    patrol->Move(msg.RelativeStartTime, msg.StartTrackTime, msg.StartForward, msg.Rush);
}
GAME_PUSH(GAME_PATROL_SKILL_ENTITY_MOVE, MsgPatrolSkillEntityMove)

static void MsgPatrolSkillEntityStop(Game&, const PatrolSkillEntityStopMsg& msg) {
  if (auto patrol = FindPatrol(msg.EntityId, "MsgPatrolSkillEntityStop,")) patrol->Stop();
}
GAME_PUSH(GAME_PATROL_SKILL_ENTITY_STOP, MsgPatrolSkillEntityStop)

static void MsgPatrolSkillEntityDie(Game&, const PatrolSkillEntityDieMsg& msg) {
  if (auto patrol = FindPatrol(msg.EntityId, "MsgPatrolSkillEntityDie,")) patrol->Die();
}
GAME_PUSH(GAME_PATROL_SKILL_ENTITY_DIE, MsgPatrolSkillEntityDie)

// A thing that goes round a track moves on, from the point at which the server has it.
static void MsgSweepRobotRestartMove(Game&, const SweepRobotRestartMoveMsg& msg) {
  auto robot = GameObjectManager::Find<SweepRobotObject>(msg.Id);
  if (!robot) return LogUtils::Error("SweepRobotObject not exist while MsgSweepRobotRestartMove, id: {}", msg.Id);
  robot->RestartMove(msg.RelativeStartTime, msg.StartAnimTime, msg.Speed);
}
GAME_PUSH(GAME_SWEEP_ROBOT_RESTART_MOVE, MsgSweepRobotRestartMove)
