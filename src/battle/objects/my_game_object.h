#pragma once
// The base of everything that shows an entity in the scene, and what its kinds can be besides.
//
// A template needs to name only what it does otherwise: a reference to a component finds the first of its class on
// or below the object's node, one to a node finds it by name, and the renderers are all that there are.

#include "battle/triggers/effect_handle.h"
#include "core/event.h"
#include "engine/node.h"
#include "model/game_entity.h"
#include "model/scene.h"

class ActionAgent;
class Animator;
class BaseAction;
class MyCharacter;
class MyGameObject;
class Renderer;

// Reasons to hide an object. It is hidden while any of their bits is set.
ENUM(VisibleFlagType, Fade = 1, Hide, Die, Disable, Arm, Aim, Spare, HideWeapon, Bag, Attach, ChangeBody, Covered)
struct VisibleFlag {
  static constexpr int32_t FADE = 1 << 1;
  static constexpr int32_t HIDE = 1 << 2;
  static constexpr int32_t DIE = 1 << 3;
  static constexpr int32_t DISABLE = 1 << 4;
  static constexpr int32_t ARM = 1 << 5;
  static constexpr int32_t AIM = 1 << 6;
  static constexpr int32_t SPARE = 1 << 7;
  static constexpr int32_t HIDE_WEAPON = 1 << 8;
  static constexpr int32_t BAG = 1 << 9;
  static constexpr int32_t ATTACH = 1 << 10;
  static constexpr int32_t CHANGE_BODY = 1 << 11;
  static constexpr int32_t COVERED = 1 << 12;
  static constexpr int32_t Of(VisibleFlagType reason) { return 1 << (static_cast<int32_t>(reason) & 31); }
  // Takes away or adds a reason to hide the owner of the mask. True if he appears or vanishes by that.
  static bool SetShown(int32_t& hidingReasons, bool shown, int32_t reason) {
    bool wasShown = hidingReasons == 0;
    hidingReasons = shown ? hidingReasons & ~reason : hidingReasons | reason;
    return wasShown != (hidingReasons == 0);
  }
};

// Reasons to hide the round shadow at a character's feet.
struct CircleNodeVisibleFlag {
  static constexpr int32_t VISIBLE = 1 << 0;  // the character himself is hidden
  static constexpr int32_t GRASS = 1 << 1;
  static constexpr int32_t FADE = 1 << 2;
};

// An object that can be hit. Objects that override nothing here belong to no side and take no harm.
class IBattleObject {
 public:
  static constexpr int32_t kNoFaction = 100;
  static constexpr int32_t kMonsterFaction = 127;
  virtual ~IBattleObject() = default;

  Event<IBattleObject*> OnHpUpdated;
  void FireHpUpdated() { OnHpUpdated(this); }

  MyGameObject* GetObject();
  virtual int32_t GetFaction() const { return kNoFaction; }
  virtual int32_t GetHp() const { return 3000; }
  virtual void SetHp(int32_t /*hp*/, ChangeHpType) {}
  virtual int32_t GetBattleProp(PropType propType) const;
  virtual const PropMap& GetBattlePropDict() const;
  virtual Weak<Node> HpSliderPrefab() const { return {}; }
  virtual Weak<Node> GetDamageTrigger() const { return {}; }
  virtual bool IsInCamera() const { return true; }
  // Called after the health has been set. The source may be null.
  virtual void HandleOnDamage(IBattleObject* /*source*/, int32_t /*damageValue*/, bool /*playDamageAnimation*/) {}
  virtual void HandleOnCure(IBattleObject* /*source*/, int32_t /*cureValue*/) {}
};

struct IActionAgentObject {
  virtual ~IActionAgentObject() = default;
  virtual Weak<ActionAgent> GetActionAgent() const = 0;
};
struct IAnimatorObject {
  virtual ~IAnimatorObject() = default;
  virtual Weak<Animator> GetAnimator() const = 0;
};
struct IRendererObject {
  virtual ~IRendererObject() = default;
  virtual const List<Weak<Renderer>>& GetRenderers() const = 0;
};

class MyGameObject : public Component, public SceneObject {
 public:
  Event<MyGameObject*> OnStart, OnBeforeRemove, OnRemove, OnDestroyEvent, OnVisibleUpdated;

  float myDestroyDelay = 2;  // seconds that it stays after its removal
  bool myDestroying = false;
  List<Weak<Renderer>> myRenderers;

  virtual int32_t myClassId() const;  // class id of the record that a component of the node holds (entity_holders.h)
  bool HasStart() const { return myHasStart; }
  virtual bool Visible() const { return true; }
  void FireVisibleUpdated() { OnVisibleUpdated(this); }
  virtual void DoSetPosition(const Vector3& pos);

  // Fills in what its template leaves out: once a class, or once for an object that is placed in a scene.
  virtual void FindMissingParts();
  void DoStart() override;
  virtual void DoRemove(bool immediate);  // called by GameObjectManager when the entity leaves the match
  virtual void ClearListener();

  int32_t ClassId() const final { return myClassId(); }
  void SetPosition(const Vector3& pos) override;
  void SetRotation(const Quaternion& rot) override;
  void SetScale(float scale) override;
  void PlayAppear() override;

  void Created() override;
  void Destroyed() override;
  COMPONENT(MyGameObject, Component, myDestroyDelay, myComplete, Optional, myRenderers)

 protected:
  void ShowRenderers(bool shown);
  void PlaceOnTrack(const struct AnimationData& track, double time);  // time in seconds of the track
  void SetNavAreaClosed(int32_t area, bool closed);                   // nobody can walk there while it is closed
  static void Tint(Renderer& renderer, Color color);                  // keeps the transparency
  // The object is source and target of the effect.
  TriggerRun PlayOnSelf(Weak<Node> effect, Ref<TriggerParams> param = {});

 private:
  bool myHasStart = false, myComplete = false;
};

// An object that runs actions. Its ActionAgent plays them.
class ActionObject : public MyGameObject, public IActionAgentObject {
 public:
  Weak<ActionAgent> myActionAgent;
  Weak<ActionAgent> GetActionAgent() const override { return myActionAgent; }

  void PlayActions(const Ref<ActionHandler>& handler) override;
  void DoAction(const Ref<ActionEntity>& action) override;
  COMPONENT(ActionObject, MyGameObject, Optional, myActionAgent)
};

// A weapon, item or accessory, which may lie on the ground. While it lies in grass without an action, it shows that by
// an effect.
class LooseObject : public ActionObject {
 public:
  virtual void DoGrassIdleEffect() {}  // called when the object comes to lie in grass
  virtual void RemoveGrassIdleEffect();
  COMPONENT(LooseObject, ActionObject)

 protected:
  void ListenToActions(bool listen);
  virtual void MyActionAgent_OnActionStart(Node* obj, BaseAction& action);
  virtual void MyActionAgent_OnActionEnd(Node* obj, BaseAction& action, bool isBreak);
  void SetMarkedInGrass(bool marked);
  EffectHandle myGrassIdleEffectIns;
};

// A component that works only once its object has an entity. StartImpl is called at that moment.
class MyGameObjectComponent : public Component {
 public:
  Weak<MyGameObject> myGameObject;  // the nearest above it, unless it is set
  virtual void StartImpl() {}
  void Started() override;
  COMPONENT(MyGameObjectComponent, Component, Optional, myGameObject)
};

class ByVisualObject : public Component {
 public:
  COMPONENT(ByVisualObject, Component)
};
