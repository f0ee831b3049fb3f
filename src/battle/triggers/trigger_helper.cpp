#include "battle/triggers/trigger_helper.h"

#include "battle/objects/character_agents.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/weapon.h"
#include "battle/skills/skill_scenario.h"
#include "battle/triggers/trigger_kit.h"
#include "model/moving_entities.h"

namespace {

constexpr std::string_view kAssistant = "assistant";

Pose PoseOf(const Node& node) { return {node.Position(), node.Rotation(), node.Scale()}; }

// The horizontal rotation from the parent skill towards a point.
Quaternion FlatLook(const BaseTrigger& trigger, Vector3 point) {
  if (!trigger.myParentSkill()) return Quaternion::Identity();
  Vector3 toPoint = (point - trigger.myParentSkill()->node->Position()) * Vector3{1, 0, 1};
  return toPoint.LengthSquared() > 0.001f ? Quaternion::LookRotation(toPoint) : Quaternion::Identity();
}

}  // namespace

// Who uses the skill to which the effect belongs; without a skill the effect's own source.
Weak<Node> TriggerHelper::GetTriggerSource(const BaseTrigger& trigger) {
  return trigger.myParentSkill() ? trigger.myParentAttacker() : trigger.mySource();
}

Node* TriggerHelper::GetTransform(Node& charObj, std::string_view boneName) {
  auto agent = boneName.empty() ? nullptr : charObj.GetBelow<AttachAgent>();
  Node* bone = agent ? agent->getBone(boneName).get() : nullptr;
  return bone ? bone : &charObj;
}

// The object on which a place lies; GetTransform then tells the exact point. The place's name is that of a bone, or one
// of the words in trigger_helper.h. `attachToSource`: a bone is the source's; otherwise the target's, if there is one.
Weak<Node> TriggerHelper::GetParentObj(const BaseTrigger& trigger, bool attachToSource, std::string_view boneName) {
  auto& skill = trigger.myParentSkill();
  if (boneName == "target" || boneName == "skill") return skill ? skill->node : nullptr;
  // Without a skill "source" is treated as the name of a bone, so the last line may give the target for it.
  if (boneName == "source" && skill) return skill->mySource;
  if (boneName.starts_with(kAssistant)) return TriggerKit::Assistant(trigger);
  if (boneName == "weapon") {
    auto* weapon = TriggerKit::WeaponInHand(trigger.mySourceCharacter());
    if (!weapon) return nullptr;  // An unarmed source has no such place, even where the target's weapon is meant.
    if (!attachToSource && trigger.myTargetCharacter()) weapon = TriggerKit::WeaponInHand(trigger.myTargetCharacter());
    return weapon ? weapon->node : nullptr;
  }
  return attachToSource || !trigger.myTarget() ? trigger.mySource() : trigger.myTarget();
}

// Where a bone is. Some names stand for other places: the middle or the top of a character, the target or the place of
// the skill, and a place that the effect gets as a parameter. `pose` is the answer if there is no such place.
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
      // Behind "assistant/" stands the name of one of its bones.
      pose = PoseOf(*GetTransform(*assistant, boneName.substr(std::min(boneName.size(), kAssistant.size() + 1))));
  } else if (boneName == "skill") {
    if (auto skill = trigger.ParentSkillEntity()) {
      pose = PoseOf(*trigger.myParentSkill()->node);
      pose.scale = Vector3{1, 1, 1} * skill->Scale;
    }
  } else if (boneName == "weapon") {
    pose = PoseOf(*parentObj);  // GetParentObj has found the weapon itself.
  } else if (boneName == "param" || boneName == "paramPos") {
    // Without the parameter it is the object's bone of the name "param" or, if there is none, the object itself.
    Vector3 pos = trigger.Param<Vector3>("pos").value_or(GetTransform(*parentObj, "param")->Position());
    pose = {pos, FlatLook(trigger, pos), attackerScale()};
    if (boneName == "param") {  // "paramPos" takes only the position from the parameters.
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
  return [start = from.Position()](const Weak<Node>& other) { return Vector3::Distance(start, other->Position()); };
}

TriggerHelper::Nodes& TriggerHelper::SortByDist(Weak<Node> go, Nodes& list) {
  if (go) std::ranges::sort(list, {}, DistanceFrom(*go));
  return list;
}

TriggerHelper::Nodes TriggerHelper::SortOneByOne(Weak<Node> go, Nodes& list) {
  if (!go) return list;  // There is no beginning for a chain, so all stays as it is.
  Nodes chain = Empty;
  while (!list.empty()) {
    auto nearest = std::ranges::min_element(list, {}, DistanceFrom(*go));
    go = *nearest;
    chain.push_back(go);
    list.erase(nearest);
  }
  return chain;
}
