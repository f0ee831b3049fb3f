#pragma once
// A character: a player's hero, a robot, a monster or a mount. Players and robots give it the same commands, which
// answer with an error code, 0 for done.

#include "model/character_entity.h"
#include "server/game/body.h"

namespace sim {

class WeaponBody;
class Cast;
class Pickup;
class Robot;

// What of the map hurts somebody: its skill's first hit shows it, or else an effect.
struct Hazard {
  static constexpr int32_t kGas = 1006;  // an effect
  const Body* body = nullptr;
  const SkillInfo* skill = nullptr;
  int32_t effectId = 0;
};

struct Aim {
  Quaternion rot;
  bool exact = false;  // else it turns to a foe within reach
  std::optional<Vector3> target;
};

struct Attacker {
  Fighter* fighter;
  int32_t time, damage;  // of his last blow, and of all
};

class Fighter : public BodyOf<CharacterEntity, CharacterInfo> {
 public:
  static constexpr int32_t kMonsterFaction = 127;  // the faction of all that belongs to none

  Fighter(Match& match, int32_t classId, const Pose& at, int32_t faction, Seat* seat = nullptr);
  ~Fighter() override;

  Seat* const seat;
  std::unique_ptr<Robot> robot;  // that steers it at present
  WeaponBody *weapon = nullptr, *spareWeapon = nullptr;
  std::vector<Pickup*> carried;  // what it wears or has in its bag
  Fighter* mount = nullptr;
  Fighter* puppet = nullptr;  // that obeys his player in his place

  int32_t Faction() const { return self.Faction; }
  int32_t PlayerId() const { return self.PlayerID; }
  bool Alive() const { return !gone && self.Hp() > 0; }
  bool Hidden() const;
  bool Evades() const;  // whatever strikes or grabs
  float HitRadius() const override;
  bool IsFoeOf(const Fighter& other) const override { return other.Faction() != Faction(); }
  bool Sees(const Fighter& other, float within) const;     // it may hide
  Fighter* Nearest(float within, AutoAimType whom) const;  // that it can see
  Fighter* NearestFoe(float within) const { return Nearest(within, AutoAimType::Enemy); }
  Fighter* LastAttacker(float seconds) const;  // the last one that has hurt it within this time, if he lives
  void SetRobotControl(bool on);
  void NoteOperation();  // by its player, whose client warns him when he is idle for long
  float IdleTime() const { return myIsFree ? match.SecondsSince(myOperateTime) : 0; }
  void Say(const Text& signs);  // no words: the server doesn't know the clients' languages

  // ---- moving; on a mount it is the mount that moves

  bool AcceptPosition(Vector3 claimed);  // takes the place at which its player sees it, if it can be there
  void AcceptOrCorrectPosition(Vector3 claimed);
  int32_t Walk(const MoveRequest& move);
  int32_t Stop(const StopRequest& stop);
  int32_t Turn(Vector3 dir);
  bool GoTo(Vector3 place, float pace = 1);  // around what is in the way
  void StopAtOnce();
  void MoveBy(Vector3 step) { Place(match.ground.Move(Pos(), step)); }
  // Lets an action move it over the ground as a path of the model says.
  template <class Path>
  void MoveAlongPath(Action& action, Path pathAt) {
    action.onStep = [this, pathAt, last = Pos()](float seconds) mutable {
      auto pose = pathAt(seconds);
      MoveBy(pose.pos - std::exchange(last, pose.pos));
      return pose.over;
    };
  }
  void Control(Fighter& other, float seconds);
  void Attach(Fighter& carrier, float seconds);                    // hides in it, and is carried along
  int32_t Ride(Fighter& mount, int32_t seatIndex, float seconds);  // on any free seat if that is below 0
  // Runs an action that takes him through the air, and puts him down where he is then.
  template <class Path>
  void Fling(const Ref<ActionEntity>& record, float seconds, Path pathAt) {
    StopAtOnce();
    StartAction(record).onStep = [=, this](float time) {
      Place(Flat(pathAt(time).pos));
      if (time < seconds) return false;
      Place(match.ground.Nearest(Pos()));
      EndAction(record->Cookie, false, EndInfoHere());
      return false;
    };
  }
  List<int32_t> nearMounts = Empty;  // that its player has been told of
  bool showsAim = false;             // to the other sides

  // ---- its buttons

  int32_t PressAttack(const Aim& aim);
  int32_t ReleaseAttack(const Aim& aim, bool canceled);
  int32_t AimedShot(const Aim& aim);  // of a weapon that the attack button only shoulders
  int32_t UseSkill(int32_t slot, const Aim& aim);
  int32_t ThrowOrPickUp(const Aim& aim);  // with empty hands it picks up a weapon, or else somebody
  int32_t SwitchWeapons();
  int32_t SkillIn(int32_t slot) const;  // -1 where there is none
  int32_t PickSpare(WeaponBody& arm);   // to its back
  int32_t CastError(const SkillInfo& skill) const;
  const SkillInfo& AttackSkill() const;
  Cast& StartCast(const SkillInfo& skill, const Aim& aim, WeaponBody* with = nullptr);  // whether it can or not
  void SetOffSkill(int32_t skillId, Vector3 at);  // a skill that is his doing, though not his action
  int32_t Catch(Fighter& other, WeaponBody* net = nullptr);

  // ---- what happens to it

  void TakeBlow(const Blow& blow) override;
  void Hurt(int32_t damage, const Hazard& by = {});
  // None when it is proof against it.
  Action* ApplyAction(int32_t actionId, Fighter& source, Vector3 from, const WeaponBody* with = nullptr);
  Action& AddStatus(const Ref<StatusActionEntity>& status, float seconds);
  void AddStatus(MyActionType type, float seconds);
  bool CanBeMoved() const;
  void Gain(const std::function<void(PassiveBuffMsg&)>& fill);
  void SetMoney(int32_t money);
  void FillAnger();
  void ReceiveGear(int32_t classId);  // a weapon, an item or an accessory
  void DropAll();
  void Relive(const Pose& at);
  void Reset(const Pose& at);  // for a new round; the caller tells the clients

  void Step() override;
  void Refresh() override;
  void Removing() override;

 private:
  bool Drives() const;  // the mount, on which he may be a passenger
  Fighter& Mover() { return mount && Drives() ? *mount : *this; }
  float Speed() const;
  void Look(Vector3 dir);
  Aim Assist(Aim aim, float reach, const WeaponBody* with) const;
  int32_t Attack(const Aim& aim);
  int32_t PickUp();
  void SendNearMounts();
  void Record(RecordPlayerBehaviour behaviour);
  void ThrowCaught(Quaternion rot);
  bool IsProofAgainst(MyActionType type) const;
  Action& WearOff(const Ref<AdditionPropActionEntity>& fading);
  Action& Share(const Ref<SyncStatusActionEntity>& tie, Fighter& other);
  bool StartReborn(const Blow* blow);
  bool HoldsAimedWeapon() const;
  Action& Undergo(const Ref<StatusActionEntity>& status, Fighter& source, const WeaponBody* with, int32_t tickTime);
  int32_t ReduceByShield(int32_t damage, const Blow& blow);
  void Die(const Blow* blow, const Body* by = nullptr);

  float myEnergy = 0, myAllowedDistance = 0;
  Aim myAim;
  bool myHoldsAttackButton = false;  // the attack button
  int32_t myRetryAttackUntil = 0;    // an attack that came too early is made up for
  bool myIsFree = false;             // for its player to use
  bool myIsAngry = false;
  int32_t myOperateTime = 0;
  Fighter* myCaught = nullptr;
  int32_t myCatchTime = 0;
  std::vector<Attacker> myAttackers;  // the latest last
};

}  // namespace sim
