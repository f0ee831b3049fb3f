#pragma once
// Whatever is in a match: an entity, with the actions that run on it and what the server does about them.

#include "model/action_entity.h"
#include "model/skill_info.h"
#include "server/game/match.h"

namespace sim {

class WeaponBody;

struct Action {
  Ref<ActionEntity> record;
  int32_t until = -1;                         // it ends by itself then
  std::function<bool(float seconds)> onStep;  // with each step; true ends it
  std::function<void(bool broken)> onEnd;
  int32_t nextDamageTime = 0;       // when it hurts next; one that renews it goes on from there
  bool over = false, told = false;  // the clients know already that it ends

  MyActionType Type() const { return record->ActionType; }
  int32_t Cookie() const { return record->Cookie; }
};

// Whatever a fighter does reckons with these: his own properties, what he has learned of the skill, and the kits of the
// weapon that he does it with.
PropMap PropsOf(const Fighter& fighter, const WeaponBody* with = nullptr, int32_t skillId = 0);
// How much larger than authored his skill is, both in its reach and on the screens. It grows with him and his weapon.
float SkillScale(const Fighter& fighter, const SkillInfo& skill, const WeaponBody* with = nullptr);

// A hit step of a skill meets somebody.
struct Blow {
  Fighter& source;
  const SkillInfo& skill;
  int32_t index = 0;  // of the step
  Vector3 from;
  int32_t castId = 0;
  const WeaponBody* weapon = nullptr;
  float size = 1;             // of its shape
  Vector3 range = {1, 1, 1};  // and that by its axes
  float nearness = 0;         // of who is hit, to its middle: 1 there, 0 at its rim

  PropMap Props() const { return PropsOf(source, weapon, skill.ClassId); }
  const HitInfo& Hit() const { return skill.TriggerList[static_cast<size_t>(index)].To<HitInfo>(); }
  int32_t DamageOrCure(const PropMap& target) const;  // the health that it takes or gives
};

const SkillInfo& SkillOf(int32_t classId);
// The statuses and pushes that skills, items and games name by id, from Config/Game/actions.json.
Ref<ActionEntity> NewAction(int32_t actionId);

class Body {
 public:
  Body(Match& match, int32_t classId, Vector3 pos, Quaternion rot);
  virtual ~Body() = default;

  Match& match;
  const Ref<GameEntity> entity;
  bool gone = false;

  int32_t Id() const { return entity->Id; }
  int32_t ClassId() const { return entity->_ClassID; }
  Vector3 Pos() const { return entity->_Pos; }
  Quaternion Rot() const { return entity->_Rot; }
  void Place(Vector3 pos) { entity->_Pos = pos; }
  void Face(Quaternion rot) { entity->_Rot = rot; }
  void AnnouncePose();

  // ---- actions. A new one ends those that the table of exclusions says, as it does on the clients

  Action& StartAction(const Ref<ActionEntity>& record, float seconds = -1);
  template <class T>
  Action& StartAction(auto&& fill, float seconds = -1) {
    return StartAction(Filled<T>(fill), seconds);
  }
  // the clients end it by themselves
  void ShowAction(const Ref<ActionEntity>& record) { RemoveAction(StartAction(record), false); }
  bool Can(MyActionType type, MySubActionType subType = {}) const;
  Action* Doing(MyActionType type) const;
  Action* FindAction(int32_t cookie) const;
  void EndAction(int32_t cookie, bool broken = true, Ref<ActionEndInfo> info = nullptr);
  void EndAction(MyActionType type, Ref<ActionEndInfo> info = nullptr);
  void EndAll(std::initializer_list<MyActionType> but = {});
  void EndSilently(MyActionType type);     // which the clients end by themselves
  Ref<ActionEndInfo> EndInfoHere() const;  // an end at its present place

  virtual void Step();
  virtual void Removing() { EndAll(); }
  virtual void Refresh() {}                     // brings its entity up to date, for who comes late
  virtual bool IsKept() const { return true; }  // once it is gone; not if nobody can point to it

  virtual float HitRadius() const { return 0; }  // within which it is hit; 0: never
  virtual bool IsFoeOf(const Fighter&) const { return true; }
  virtual void TakeBlow(const Blow&) {}
  virtual float Appeal(const Fighter&) const { return 0; }  // how far a robot would walk for it

 protected:
  void AnnounceHit(const Blow& blow, int32_t value);

 private:
  void RemoveAction(Action& action, bool broken);
  const Ref<const EntityInfo> myInfo{entity->Info().get()};  // a client in the same process may load its tables anew
  std::vector<std::shared_ptr<Action>> myActions;
  Ptr<ActionHandler> myHandler;
};

// A body with its entity and settings as those of its kind.
template <class Entity, class Info>
class BodyOf : public Body {
 public:
  using Body::Body;
  Entity& self = entity.To<Entity>();
  const Info& info = dynamic_cast<const Info&>(*entity->Info());
};

}  // namespace sim
