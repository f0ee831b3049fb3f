#pragma once
// A weapon in a match: in a hand, on a back, flying, or lying about for anybody to take.
//
//   match.Add<WeaponBody>(classId, place, rot).GiveTo(fighter, /*picked=*/false);

#include "model/character_actions.h"
#include "model/weapon_entities.h"
#include "server/game/fighter.h"

struct WeaponFlyActionEntity;

namespace sim {

class WeaponBody : public BodyOf<WeaponEntity, WeaponInfo> {
 public:
  WeaponBody(Match& match, int32_t classId, Vector3 pos, Quaternion rot);

  Fighter* owner = nullptr;      // the fighter who has it in his hand or on his back
  Fighter* lastOwner = nullptr;  // the same, or who had it last; null if nobody ever had
  // Set while a weapon is charged, and called when the attack button is let go: with its aim, or null to give up.
  std::function<void(const Aim*)> onAttackRelease;

  bool IsOnGround() const;
  bool IsBall() const { return info.EntityType == EntityType::WeaponBall; }
  // Its owner can hide in it, but not strike with it.
  bool IsCover() const { return info.EntityType == EntityType::WeaponCover; }
  bool IsSpent() const;     // It can only be thrown.
  bool IsWhole() const;     // No part of it is in the air.
  bool IsReady() const;     // It can strike or shoot: it has cooled down and is loaded.
  float Scale() const;      // how many times as large as authored it is in its owner's hand
  float ThrowDist() const;  // how far it flies before it brakes, in metres
  PropMap Props() const { return lastOwner ? PropsOf(*lastOwner, this) : PropMap(Empty); }
  int32_t NextSkill() const;  // the skill of its next strike: strikes in quick succession make a combo

  // ---- changing hands

  // Puts it into a hand. What was there goes to the back, or to the ground. `picked` only matters for what is shown and
  // counted: the fighter has taken it up from the ground.
  void GiveTo(Fighter& fighter, bool picked);
  void Stow(Fighter& fighter);  // onto his back
  void LeaveOwner();
  void Drop(Vector3 pos);
  void Hop(const Fighter& from, Vector3 to);  // It flies a short way and lies there.
  void Throw(const Aim& aim, float lob = 0);  // flat; or in a high arc of this length, in metres

  void ApplyAction(int32_t actionId);               // a status of Config/Game/actions.json
  bool CanBeTakenBy(const Fighter& fighter) const;  // The fighter can take it from the ground.
  void Catch(WeaponBody& other);                    // A net takes the other weapon in.
  std::vector<WeaponBody*> caught;                  // the weapons in the net; the last one is thrown first

  // ---- using it

  Action& Cover(const Ref<CoveredActionEntity>& hiding);  // Its owner hides in it.
  void StartAiming();                                     // Its owner stands still and aims it.
  void AdvanceCombo();
  void StartCoolDown(float seconds);  // The properties of owner and weapon may shorten it.
  bool IsEmpty() const;               // It is a gun, and its magazine is used up.
  // How many bullets a gun costs that fires for so many seconds without a break; 0 for one that pays by the shot. The
  // seconds are those of the skill, which pass `skillSpeed` times as fast as the match's.
  int32_t BulletsFiredIn(float seconds, float skillSpeed) const;
  void SpendBullets(int32_t bullets);
  // Call it when a shot is over: it acts after the last one of a magazine.
  void ReloadIfEmpty();
  void Refill();     // gives it full magazines, if it takes bullets
  void Discharge();  // takes the energy that a charged strike costs
  // A shield takes a blow in its owner's place. False when it can't.
  bool TryBlock(const Blow& blow, int32_t damage);

  float HitRadius() const override;  // above 0 only for one that can be broken and lies on the ground
  void TakeBlow(const Blow& blow) override;
  void Hurt(int32_t attack, const Hazard& by);  // Something of the map hurts it, while its owner hides in it.
  void Step() override;
  void Refresh() override;
  float Appeal(const Fighter& robot) const override;

 private:
  // `back`: it returns to the thrower. `struck` are those whom it has hit before.
  void Fly(Fighter& thrower, Quaternion rot, float length, bool back, std::vector<Body*> struck = {});
  Ref<WeaponFlyActionEntity> PlanFlight(const Fighter& thrower, Quaternion rot, float length, bool back) const;
  bool ReturnsWhenThrown() const;
  Fighter* CatcherNear(const Fighter& thrower) const;
  bool StrikeInFlight(Fighter& thrower, Vector3 from, bool back, std::vector<Body*>& struck);
  void EndFlight(Fighter& thrower, bool isHome, bool hasStruck);
  Fighter* NextFoe(const Fighter& thrower, const std::vector<Body*>& struck, float within) const;
  void LeavePortal(const Ref<WeaponFlyActionEntity>& flight, Vector3 exit);
  void Lob(Fighter& kicker, Quaternion rot, float length);
  const PropMap& BattleProps() const;  // only for a weapon that can be broken
  void LoseQuality(int32_t damage, Fighter& breaker);
  void Break(Fighter& by);
  void BringAnother();
  int32_t ThrowWear() const;
  std::optional<WeaponComboSkillInfo> NextOfCombo() const;
  void LieAt(Vector3 place);
  void LoadKitsOf(const Fighter& fighter);
  void LeaveGround();
  void SetBullets(int32_t clip, int32_t bullet);
  int32_t Energy() const;  // only for a weapon that is charged

  int32_t myFreeSince = -1;   // when it last left a hand; -1: it has never been in one
  size_t myCombo = 0;         // how many strikes of a combo have been done
  bool myMustReload = false;  // The magazine is empty, and the next one follows when the shot is over.
};

}  // namespace sim
