#pragma once
// For the sources of trigger kinds. A kind is its authored members, the hooks that it needs, and a struct `run` with
// all that changes during a run, which is as new at each start:
//
//   class BlinkTrigger : public BaseTrigger {
//     float myInterval = 1;
//     struct { float elapsed = 0; } run;
//     void EachFrame() override;
//     TRIGGER(BlinkTrigger, BaseTrigger, myInterval)  // COMPONENT for a kind without `run`
//   };
//   REGISTER_COMPONENT(BlinkTrigger)
//
// A kind that never calls EndAndDestroy or KeepRunningIf lets its effect run on. Then another trigger beside it, such
// as a TimeToLiveTrigger, or whoever has started the effect ends it.

#include "battle/triggers/position_trigger.h"
#include "battle/triggers/time_triggers.h"
#include "battle/triggers/trigger_helper.h"
#include "battle/triggers/trigger_manager.h"
#include "engine/register_component.h"

#define TRIGGER(Class, Base, ...)  \
  void OnTriggerReset() override { \
    Base::OnTriggerReset();        \
    run = {};                      \
  }                                \
  COMPONENT(Class, Base, __VA_ARGS__)

class ActionAgent;
class Animator;
class Renderer;
class Weapon;

// What kinds ask about the objects of their run. Each gives null for what isn't there.
struct TriggerKit {
  template <class T>
  static T* Get(const Weak<Node>& node) {
    return node ? node->Get<T>().get() : nullptr;
  }
  // A shown copy. The template of an effect may hold the original as a child that is switched off.
  static Node* CreateShownCopy(const Weak<Node>& prefab, Node* parent);
  static void Destroy(const Weak<Node>& node);  // hides the node at once; it is gone after this frame
  // Sends "OnParentVisible" to the trigger's node: now if the object is hidden, and at each change from now on. The
  // trigger must remove itself from the object's OnVisibleUpdated at its end.
  static void RelayVisible(BaseTrigger& trigger, MyGameObject& object);

  // Entity of the parent skill; null if it is no gun's.
  static Ptr<SkillEntity> ParentGunSkill(const BaseTrigger& trigger);
  // The helper that the parent skill has summoned, for example for its caster to steer.
  static Weak<Node> Assistant(const BaseTrigger& trigger);
  static Weapon* WeaponInHand(const Weak<MyCharacter>& character);
  static ActionAgent* ActionAgentOf(const Weak<Node>& node);
  static float RotateSpeed(const ActionAgent& actions);
  static Animator* AnimatorOf(const Weak<Node>& node);
  static Vector3 OffsetPosition(const Pose& place, Vector3 offset) {
    return place.pos + place.rot * (offset * place.scale);
  }
};

// A part of an attached object that wants to know whose effect it is.
struct ISourceSetter {
  virtual void SetSource(Weak<Node> source) = 0;
};

// A shake that stays within its amount and dies away.
class Shake {
 public:
  Shake() = default;
  // `time` in seconds. If the trigger has a place, the shake is halved for each `halfDis` world units between it and
  // whom the camera follows.
  Shake(BaseTrigger& trigger, Vector3 amount, float time, float halfDis);
  Vector3 At(float elapsed) const;

 private:
  Vector3 myAmount, myPhase;
  float myTime = 1;
};
