#include "battle/triggers/trigger_kit.h"

#include "battle/actions/action_agent.h"
#include "battle/match/follow_camera.h"
#include "battle/objects/animation_controller.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/weapon.h"
#include "battle/skills/skill_scenario.h"
#include "battle/triggers/position_trigger.h"
#include "core/random_utils.h"
#include "lobby/ui_models.h"
#include "model/moving_entities.h"
#include "model/skill_info.h"

Node* TriggerKit::CreateShownCopy(const Weak<Node>& prefab, Node* parent) {
  Node* copy = prefab ? prefab->Copy(parent) : nullptr;
  if (copy) copy->SetActive(true);  // The original may be a child that is switched off.
  return copy;
}

void TriggerKit::RelayVisible(BaseTrigger& trigger, MyGameObject& object) {
  auto relay = [&trigger](MyGameObject* watched) { trigger.node->Send("OnParentVisible", watched->Visible()); };
  if (!object.Visible()) relay(&object);
  object.OnVisibleUpdated.Add(&trigger, relay);
}

void TriggerKit::Destroy(const Weak<Node>& node) {
  if (!node) return;
  node->SetActive(false);  // Destroy only takes effect after this frame.
  node->Destroy();
}

Ptr<SkillEntity> TriggerKit::ParentGunSkill(const BaseTrigger& trigger) {
  auto skill = trigger.ParentSkillEntity();
  return skill && skill->SkillInfo()->SkillType == SkillType::Gun ? skill : nullptr;
}

Weak<Node> TriggerKit::Assistant(const BaseTrigger& trigger) {
  auto& skill = trigger.myParentSkill();
  auto object = skill && skill->myAssistant ? skill->myAssistant->myObj() : nullptr;
  return object ? object->node : nullptr;
}

Weapon* TriggerKit::WeaponInHand(const Weak<MyCharacter>& character) {
  return character && character->myEquipAgent ? character->myEquipAgent->myWeapon.get() : nullptr;
}

ActionAgent* TriggerKit::ActionAgentOf(const Weak<Node>& node) {
  auto object = Get<IActionAgentObject>(node);
  return object ? object->GetActionAgent().get() : nullptr;
}

// By how many degrees a second a running action spins the object; 0 if none does.
float TriggerKit::RotateSpeed(const ActionAgent& actions) {
  auto rotation = actions.GetAction<IRotateAction>();
  return rotation ? rotation->GetRotateSpeed() : 0;
}

// The object may be a character, another thing of the match, or a figure in a window (UIModel).
Animator* TriggerKit::AnimatorOf(const Weak<Node>& node) {
  if (auto character = Get<MyCharacter>(node))
    return character->myAnimationController ? character->myAnimationController->myAnimator.get() : nullptr;
  if (auto object = Get<IAnimatorObject>(node)) return object->GetAnimator().get();
  if (auto model = Get<UIModel>(node)) return model->GetAnimator().get();
  return node ? node->GetBelow<Animator>().get() : nullptr;
}

Shake::Shake(BaseTrigger& trigger, Vector3 amount, float time, float halfDis) : myAmount(amount), myTime(time) {
  // Each axis begins at a random point of its swing, which takes 2 pi.
  myPhase = {RandomUtils::Range(0.f, 7.f), RandomUtils::Range(0.f, 7.f), RandomUtils::Range(0.f, 7.f)};
  auto camera = FollowCameraController::Instance();
  if (halfDis > 0 && trigger.node->Get<PositionTrigger>() && camera && camera->FollowObj())
    myAmount =
        amount * std::exp2(-Vector3::Distance(camera->FollowObj()->Position(), trigger.node->Position()) / halfDis);
  // The effect ends by the real clock, so that it doesn't last longer while the game is slowed down.
  if (auto life = trigger.node->Get<TimeToLiveTrigger>()) life->UseRealTime();
}

// The offset `elapsed` seconds after the start. Each axis swings at a pace of its own, so that one sees no pattern.
Vector3 Shake::At(float elapsed) const {
  constexpr Vector3 kPaces{61, 73, 53};  // radians a second
  Vector3 turn = myPhase + kPaces * elapsed;
  return myAmount * Vector3{std::sin(turn.x), std::sin(turn.y), std::sin(turn.z)} * (1 - elapsed / myTime);
}
