#include "battle/triggers/trigger_helper.h"

#include "battle/actions/action_agent.h"
#include "battle/objects/animation_controller.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/weapon.h"
#include "battle/skills/skill_scenario.h"
#include "battle/triggers/trigger_kit.h"
#include "core/random_utils.h"
#include "lobby/ui_models.h"
#include "model/moving_entities.h"
#include "model/skill_info.h"
#include "presentation/follow_camera.h"

namespace {

constexpr std::string_view kAssistant = "assistant";

Pose PoseOf(const Node& node) { return {node.Position(), node.Rotation(), node.Scale()}; }

// From the parent skill to a point, heights aside.
Quaternion FlatLook(const BaseTrigger& trigger, Vector3 point) {
  if (!trigger.myParentSkill()) return Quaternion::Identity();
  Vector3 way = (point - trigger.myParentSkill()->node->Position()) * Vector3{1, 0, 1};
  return way.LengthSquared() > 0.001f ? Quaternion::LookRotation(way) : Quaternion::Identity();
}

}  // namespace

Weak<Node> TriggerHelper::GetTriggerSource(const BaseTrigger& trigger) {
  return trigger.myParentSkill() ? trigger.myParentAttacker() : trigger.mySource();
}

Node* TriggerHelper::GetTransform(Node& charObj, std::string_view boneName) {
  auto agent = boneName.empty() ? nullptr : charObj.GetBelow<AttachAgent>();
  Node* bone = agent ? agent->getBone(boneName).get() : nullptr;
  return bone ? bone : &charObj;
}

Weak<Node> TriggerHelper::GetParentObj(const BaseTrigger& trigger, bool attachToSource, std::string_view boneName) {
  auto& skill = trigger.myParentSkill();
  if (boneName == "target" || boneName == "skill") return skill ? skill->node : nullptr;
  if (boneName == "source" && skill) return skill->mySource;
  if (boneName.starts_with(kAssistant)) return TriggerKit::Assistant(trigger);
  if (boneName == "weapon") {
    auto* weapon = TriggerKit::WeaponInHand(trigger.mySourceCharacter());
    if (weapon && !attachToSource && trigger.myTargetCharacter())
      weapon = TriggerKit::WeaponInHand(trigger.myTargetCharacter());
    return weapon ? weapon->node : nullptr;
  }
  return attachToSource || !trigger.myTarget() ? trigger.mySource() : trigger.myTarget();
}

Pose TriggerHelper::GetTransform(const BaseTrigger& trigger, Weak<Node> parentObj, std::string_view boneName,
                                 Pose pose) {
  if (!parentObj) return pose;
  auto attackerScale = [&] { return trigger.myParentAttacker() ? trigger.myParentAttacker()->Scale() : pose.scale; };
  if (boneName == "center" || boneName == "top") {
    pose = PoseOf(*parentObj);
    if (auto character = parentObj->Get<MyCharacter>())
      pose.pos.y += character->myMoveAgent->GetMoveHeight() * pose.scale.y * (boneName == "top" ? 1 : 0.5f);
  } else if (boneName == "target") {
    if (auto skill = trigger.ParentSkillEntity())
      pose = {skill->TargetPos, FlatLook(trigger, skill->TargetPos), attackerScale()};
  } else if (boneName.starts_with(kAssistant)) {
    if (auto assistant = TriggerKit::Assistant(trigger))
      pose = PoseOf(*GetTransform(*assistant, boneName.substr(std::min(boneName.size(), kAssistant.size() + 1))));
  } else if (boneName == "skill") {
    if (auto skill = trigger.ParentSkillEntity()) {
      pose = PoseOf(*trigger.myParentSkill()->node);
      pose.scale = Vector3{1, 1, 1} * skill->Scale;
    }
  } else if (boneName == "weapon") {
    pose = PoseOf(*parentObj);
  } else if (boneName == "param" || boneName == "paramPos") {
    Vector3 pos = trigger.Param<Vector3>("pos").value_or(GetTransform(*parentObj, "param")->Position());
    pose = {pos, FlatLook(trigger, pos), attackerScale()};
    if (boneName == "param") {
      pose.rot = trigger.Param<Quaternion>("rot").value_or(pose.rot);
      pose.scale = pose.scale * trigger.Param<float>("scale").value_or(1);
    }
  } else {
    pose = PoseOf(*GetTransform(*parentObj, boneName));
  }
  return pose;
}

float TriggerHelper::GetTimeScale(const BaseTrigger& trigger) {
  auto scaler = trigger.node->Get<TimeScaleTrigger>();
  return scaler ? scaler->GetTimeScale() : 1;
}

static auto DistanceFrom(const Node& from) {
  return [place = from.Position()](const Weak<Node>& other) { return Vector3::Distance(place, other->Position()); };
}

TriggerHelper::Nodes& TriggerHelper::SortByDist(Weak<Node> go, Nodes& list) {
  if (go) std::ranges::sort(list, {}, DistanceFrom(*go));
  return list;
}

TriggerHelper::Nodes TriggerHelper::SortOneByOne(Weak<Node> go, Nodes& list) {
  if (!go) return list;
  Nodes chain = Empty;
  while (!list.empty()) {
    auto nearest = std::ranges::min_element(list, {}, DistanceFrom(*go));
    chain.push_back(go = *nearest);
    list.erase(nearest);
  }
  return chain;
}

// ---- for the kinds

REGISTER_COMPONENT(PositionTrigger)

void PositionTrigger::FirePositionSet() {
  myPositionSet = true;
  OnPositionSet();
}

void PositionTrigger::OnTriggerReset() {
  OnPositionSet.Clear();
  myPositionSet = false;
}

Node* TriggerKit::CreateShownCopy(const Weak<Node>& prefab, Node* parent) {
  Node* copy = prefab ? prefab->Copy(parent) : nullptr;
  if (copy) copy->SetActive(true);
  return copy;
}

void TriggerKit::RelayVisible(BaseTrigger& trigger, MyGameObject& object) {
  auto relay = [&trigger](MyGameObject* watched) { trigger.node->Send("OnParentVisible", watched->Visible()); };
  if (!object.Visible()) relay(&object);
  object.OnVisibleUpdated.Add(&trigger, relay);
}

void TriggerKit::Destroy(const Weak<Node>& node) {
  if (!node) return;
  node->SetActive(false);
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

float TriggerKit::RotateSpeed(const ActionAgent& actions) {
  auto rotation = actions.GetAction<IRotateAction>();
  return rotation ? rotation->GetRotateSpeed() : 0;
}

Animator* TriggerKit::AnimatorOf(const Weak<Node>& node) {
  if (auto character = Get<MyCharacter>(node))
    return character->myAnimationController ? character->myAnimationController->myAnimator.get() : nullptr;
  if (auto object = Get<IAnimatorObject>(node)) return object->GetAnimator().get();
  if (auto model = Get<UIModel>(node)) return model->GetAnimator().get();
  return node ? node->GetBelow<Animator>().get() : nullptr;
}

Shake::Shake(BaseTrigger& trigger, Vector3 amount, float time, float halfDis) : myAmount(amount), myTime(time) {
  myPhase = {RandomUtils::Range(0.f, 7.f), RandomUtils::Range(0.f, 7.f), RandomUtils::Range(0.f, 7.f)};
  auto camera = FollowCameraController::Instance();
  if (halfDis > 0 && trigger.node->Get<PositionTrigger>() && camera && camera->FollowObj())
    myAmount =
        amount * std::exp2(-Vector3::Distance(camera->FollowObj()->Position(), trigger.node->Position()) / halfDis);
  if (auto life = trigger.node->Get<TimeToLiveTrigger>()) life->UseRealTime();
}

Vector3 Shake::At(float elapsed) const {
  Vector3 turn = myPhase + Vector3{61, 73, 53} * elapsed;
  return myAmount * Vector3{std::sin(turn.x), std::sin(turn.y), std::sin(turn.z)} * (1 - elapsed / myTime);
}
