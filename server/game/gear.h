#pragma once
// What fighters pick up: weapons, items and accessories.

#include "model/character_actions.h"
#include "model/weapon_entities.h"
#include "server/game/fighter.h"

struct WeaponFlyActionEntity;

namespace sim {

class WeaponBody : public BodyOf<WeaponEntity, WeaponInfo> {
 public:
  WeaponBody(Match& match, int32_t classId, Vector3 pos, Quaternion rot);

  Fighter* owner = nullptr;
  Fighter* lastOwner = nullptr;
  std::function<void(const Aim*)> onAttackRelease;  // while it is charged: lets go, or gives up without an aim

  bool IsOnGround() const;
  bool IsBall() const { return info.EntityType == EntityType::WeaponBall; }
  bool IsSpent() const;  // it can only be thrown
  bool IsWhole() const;  // no part of it is in the air
  bool IsReady() const;
  float Scale() const;      // in its owner's hand
  float ThrowDist() const;  // before it brakes; the larger it is, the farther
  // What it acts with.
  PropMap Props() const { return lastOwner ? PropsOf(*lastOwner, this) : PropMap(Empty); }
  int32_t NextSkill() const;  // quick strikes go through those of a combo

  void GiveTo(Fighter& fighter, bool picked);  // what he held goes to his back, or to the ground
  void Stow(Fighter& fighter);
  void LeaveOwner();
  void Drop(Vector3 at);
  void Hop(const Fighter& from, Vector3 to);
  void Throw(const Aim& aim, float lob = 0);  // flat, or in a high arc of that length

  void ApplyAction(int32_t actionId);
  bool CanBeTakenBy(const Fighter& fighter) const;  // to pick up
  void Catch(WeaponBody& other);                    // into the net that this is
  std::vector<WeaponBody*> caught;                  // the last one is thrown first

  Action& Cover(const Ref<CoveredActionEntity>& hiding);  // its owner
  void StartAiming();                                     // its owner stands and aims it
  void AdvanceCombo();
  void StartCoolDown(float seconds);  // before what shortens it
  void SpendBullets(int32_t bullets);
  void ReloadIfEmpty();  // once a shot is over, if it was the last one
  bool Refill();         // false when it takes no bullets
  void Discharge();
  bool TryBlock(Vector3 from, int32_t damage);

  float HitRadius() const override;  // of one that can be broken, where it lies
  void TakeBlow(const Blow& blow) override;
  void Step() override;
  void Refresh() override;
  float Appeal(const Fighter& robot) const override;

 private:
  void Fly(Fighter& thrower, Quaternion rot, float length, bool back, std::vector<Body*> hits = {});
  Fighter* NextFoe(const Fighter& thrower, const std::vector<Body*>& struck, float within) const;
  void Transfer(const Ref<WeaponFlyActionEntity>& flight, Vector3 exit);
  void Lob(Fighter& kicker, Quaternion rot, float length);
  void Break(Fighter& by);
  void Restock();
  int32_t Wear() const;  // what a throw costs it
  std::optional<WeaponComboSkillInfo> NextOfCombo() const;
  void Lay(Vector3 at);
  void SetBullets(int32_t clip, int32_t bullet);
  int32_t Energy() const;

  int32_t myFreeTime = -1;  // when it last left a hand
  size_t myCombo = 0;
  bool myIsEmpty = false;  // with a magazine to follow
};

bool ReplacesWornAccessory(const Fighter& fighter, int32_t accessoryId);  // of those that he wears
Vector3 BehindHim(const Fighter& fighter);                                // out of his reach, for what he has put down

// An item, which is used up or put into the bag, or an accessory, which is worn.
class Pickup : public Body {
 public:
  Pickup(Match& match, int32_t classId, Vector3 pos, Quaternion rot);

  Fighter* owner = nullptr;
  bool isPlanted = false;  // nobody takes it

  bool GiveTo(Fighter& fighter);  // false when he has no use or room for it
  void Drop(Vector3 at);
  void Use(Fighter& fighter);

  void Step() override;
  float Appeal(const Fighter& robot) const override;

 private:
  bool CanBeTakenBy(const Fighter& fighter) const;
  Fighter* LaidBy() const;
  void Wear(Fighter& fighter);
  void Pack(Fighter& fighter);
  void Hold(Fighter& fighter, Action& action, std::function<void()> undo);

  int32_t myFreeTime;
};

}  // namespace sim
