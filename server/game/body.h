#pragma once
// Whatever is in a match: an entity, with the actions that run on it and what the server does about them.

#include "model/action_entity.h"
#include "server/game/match.h"

namespace sim {

struct Blow;
struct Hazard;

// What a function returns that is called with each step, as Action::onStep is.
constexpr bool kGoesOn = false;
constexpr bool kDone = true;

// An action that runs on a body. It ends by itself at its time, by `onStep`, or when somebody calls EndAction.
struct Action {
  Ref<ActionEntity> record;                   // as the clients know it
  int32_t until = -1;                         // the time at which it ends by itself; -1: never
  std::function<bool(float seconds)> onStep;  // Called with each step, by its age, until it returns kDone.
  std::function<void(bool broken)> onEnd;     // Called once. `broken`: it was cut short.
  // When an action that hurts again and again does so next. One that renews it goes on from there.
  int32_t nextDamageTime = 0;
  bool over = false;
  bool told = false;  // The clients have been told already that it ends.

  MyActionType Type() const { return record->ActionType; }
  int32_t Cookie() const { return record->Cookie; }
};

// Makes the status or push that stands under this id in Config/Game/actions.json. Skills, items and games name it so.
// Throws when there is none.
Ref<ActionEntity> NewAction(int32_t actionId);

class Body {
 public:
  Body(Match& match, int32_t classId, Vector3 pos, Quaternion rot);
  virtual ~Body() = default;

  Match& match;
  const Ref<GameEntity> entity;
  bool gone = false;  // It has been removed from the match, and is only kept so that pointers to it stay valid.

  int32_t Id() const { return entity->Id; }
  int32_t ClassId() const { return entity->_ClassID; }
  Vector3 Pos() const { return entity->_Pos; }
  Quaternion Rot() const { return entity->_Rot; }
  // Clients aren't told of either: they follow from the actions. Where they don't, AnnouncePose tells both.
  void Place(Vector3 pos) { entity->_Pos = pos; }
  void Face(Quaternion rot) { entity->_Rot = rot; }
  virtual void AnnouncePose();

  // ---- actions. Config/state_mutex.csv says which running ones a new one ends, and which ones keep it from starting

  // Starts an action and tells the clients. It lasts for so many seconds; -1: until somebody ends it. This doesn't ask
  // whether the body can do it now: see Can.
  Action& StartAction(const Ref<ActionEntity>& record, float seconds = -1);
  template <class T>
  Action& StartAction(auto&& fill, float seconds = -1) {
    return StartAction(Filled<T>(fill), seconds);
  }
  // For an action that only shows something: the clients end it by themselves, and the server forgets it at once.
  void ShowAction(const Ref<ActionEntity>& record) { RemoveAction(StartAction(record), /*broken=*/false); }
  bool Can(MyActionType type, MySubActionType subType = {}) const;  // no running action forbids it
  Action* Doing(MyActionType type) const;                           // the running action of this type, or null
  Action* FindAction(int32_t cookie) const;                         // null when it has ended
  // `info` tells the clients how it has ended, for example where. Without one they go on from what they show.
  void EndAction(int32_t cookie, bool broken = true, Ref<ActionEndInfo> info = nullptr);
  void EndAction(MyActionType type, Ref<ActionEndInfo> info = nullptr);  // all of this type
  void EndAll(std::initializer_list<MyActionType> but = {});
  void EndSilently(MyActionType type);     // for actions that the clients end by themselves
  Ref<ActionEndInfo> EndInfoHere() const;  // The action has ended where the body is now.

  // ---- what each kind of body does

  virtual void Step();                          // thirty times a second
  virtual void Removing() { EndAll(); }         // just before it leaves the match
  virtual void Refresh() {}                     // Brings its entity up to date, before a client gets it.
  virtual bool IsKept() const { return true; }  // false: nothing points to it once it is gone, so it is deleted

  virtual float HitRadius() const { return 0; }      // the radius within which it is hit; 0: it can't be hit now
  bool CanBeHit() const { return HitRadius() > 0; }  // false for the dead, vehicles, and who is still in the plane
  virtual bool IsFoeOf(const Fighter&) const { return true; }
  virtual void TakeBlow(const Blow&) {}
  virtual float Appeal(const Fighter&) const { return 0; }  // how far, in metres, this robot would walk for it

 protected:
  void AnnounceHit(const Blow& blow, int32_t value);  // `value` is the health that the blow takes or gives.
  void AnnounceHit(const Hazard& by, int32_t damage);

 private:
  void RemoveAction(Action& action, bool broken);
  // A client in the same process may load its tables anew. This keeps the ones with which the match has begun.
  const Ref<const EntityInfo> myInfo{entity->Info().get()};
  std::vector<std::shared_ptr<Action>> myActions;
  Ptr<ActionHandler> myHandler;  // holds the same actions in the entity's record
};

// A body with its entity and its class's settings as those of its kind: `self` and `info`.
template <class Entity, class Info>
class BodyOf : public Body {
 public:
  using Body::Body;
  Entity& self = entity.To<Entity>();
  const Info& info = dynamic_cast<const Info&>(*entity->Info());
};

}  // namespace sim
