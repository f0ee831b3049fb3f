#pragma once
// A character: a player's hero, a robot, a monster or a mount. Players and robots give it the same commands, which
// answer with an error code, 0 when they have been done.
//
// Its entity (`self`) holds what the clients know of it: health, anger, properties, money, experience and level.
// Properties come in layers, one for each action, weapon or accessory that changes them, and are summed up by the same
// rules here and on the clients. Most are in fixed point: Formula::Int2Float makes 1.0 of 10000.

#include "model/character_entity.h"
#include "server/game/blow.h"
#include "server/game/body.h"

struct ProtectActionEntity;

namespace sim {

class Cast;
class Pickup;
class Robot;
class WeaponBody;

// Where a player or robot aims.
struct Aim {
  Quaternion rot;
  bool exact = false;             // false: the server may turn him to a foe within reach
  std::optional<Vector3> target;  // none: as far as the skill reaches
};

// Somebody who has hurt a fighter since it appeared or came back to life.
struct Attacker {
  Fighter* fighter;
  int32_t time;     // when the last blow has hit
  int32_t damage;   // the damage of all blows together
  float share = 0;  // the part of all damage that has felled the fighter, from 0 to 1; known once it has fallen
};

class Fighter : public BodyOf<CharacterEntity, CharacterInfo> {
 public:
  static constexpr int32_t kMonsterFaction = 127;  // the faction of monsters, and of mounts that anybody can ride

  Fighter(Match& match, int32_t classId, const Pose& start, int32_t faction, Seat* seat = nullptr);
  ~Fighter() override;

  Seat* const seat;                   // the player or robot whose hero it is; null for monsters, mounts and helpers
  std::unique_ptr<Robot> robot;       // steers the fighter; null while a player does, or nobody
  WeaponBody* weapon = nullptr;       // the weapon in its hands
  WeaponBody* spareWeapon = nullptr;  // the weapon on its back
  std::vector<Pickup*> carried;       // the accessories that it wears and the items in its bag
  Fighter* mount = nullptr;           // the fighter on which it rides
  Fighter* puppet = nullptr;          // a helper that obeys its player in its place

  int32_t Faction() const { return self.Faction; }
  int32_t PlayerId() const { return self.PlayerID; }  // 0 without a seat
  bool Alive() const { return !gone && self.Hp() > 0; }
  bool Hidden() const;  // It is hidden in grass, in smoke, or by a skill.
  bool Evades() const;  // No blow and no grip reaches it.
  float HitRadius() const override;
  bool IsFoeOf(const Fighter& other) const override { return other.Faction() != Faction(); }

  // The fighters that it can see. Foes who hide are seen only from very near, but robots also see who has just struck.
  // `within` is in metres.
  bool Sees(const Fighter& other, float within) const;
  Fighter* Nearest(float within, AutoAimType whom) const;
  Fighter* NearestFoe(float within) const { return Nearest(within, AutoAimType::Enemy); }
  // The last foe who has hurt it. Null if that was longer ago than `seconds`, or if he has fallen since.
  Fighter* LastAttacker(float seconds) const;

  void SetRobotControl(bool on);  // Lets a robot steer it, or gives it back to its player.
  // Its player has just done something. His client is told, as it warns him when he does nothing for long.
  void NoteOperation();
  // Seconds since its player last did something. Those in which he could do nothing don't count.
  float IdleTime() const { return myIdleTime; }
  // Shows signs above its head. No words: the server doesn't know the clients' languages.
  void Say(const Text& signs);

  // ---- moving. On a mount it is the mount that moves

  // A client moves its own hero at once, and claims that he is at this position. He is put there if he can have got
  // that far. False when he stays where he is.
  bool AcceptPosition(Vector3 claimed);
  // The same. If he can't be there, all clients are told where he is.
  void AcceptOrCorrectPosition(Vector3 claimed);
  void AnnouncePose() override;
  int32_t Walk(const MoveRequest& move);
  int32_t Stop(const StopRequest& stop);
  int32_t Turn(Vector3 dir);
  void StopTurn();
  Fighter& Mover() { return Drives() ? *mount : *this; }  // whom its player's stick moves and turns
  // Walks there, around what is in the way. `pace` is a share of its speed. False when it is there or can't walk.
  bool GoTo(Vector3 place, float pace = 1);
  // The map keeps only everybody's middle out of the castle, so a large monster could still cover it. If the place is
  // too near for a monster's size, this gives the nearest one that isn't. For heroes, and in other modes, it changes
  // nothing.
  Vector3 BesideCastle(Vector3 place) const;
  Vector3 Destination() const;  // where its walk by GoTo ends; where it is if it doesn't walk so
  void StopAtOnce();
  void Halt();  // Ends a walk by GoTo after the few steps in which the clients hear of it, so that all see him there.
  void MoveBy(Vector3 step) { Place(match.ground.Move(Pos(), step)); }
  // Lets an action move it over the ground as a path of the model says (model/action_path.h).
  template <class Path>
  void MoveAlongPath(Action& action, Path pathAt) {
    action.onStep = [this, pathAt, last = Pos()](float seconds) mutable {
      auto pose = pathAt(seconds);
      MoveBy(pose.pos - last);  // He slides along the walls that the path doesn't know.
      last = pose.pos;
      return pose.over ? kDone : kGoesOn;
    };
  }
  // Runs an action that takes it through the air for so many seconds, and puts it down where it is then.
  template <class Path>
  void Fling(const Ref<ActionEntity>& record, float seconds, Path pathAt) {
    StopAtOnce();
    StartAction(record).onStep = [=, this](float time) {
      Place(Flat(pathAt(time).pos));  // Only clients show how high it flies.
      if (time < seconds) return kGoesOn;
      Place(match.ground.Nearest(Pos()));
      // With kDone alone clients wouldn't hear of the place.
      EndAction(record->Cookie, /*broken=*/false, EndInfoHere());
      return kDone;
    };
  }
  void Control(Fighter& other, float seconds);   // Stands still, and steers the other meanwhile.
  void Attach(Fighter& carrier, float seconds);  // Hides in the carrier, and is carried along.
  // `seatIndex` -1 stands for any free seat, `seconds` -1 for as long as the mount allows.
  int32_t Ride(Fighter& mount, int32_t seatIndex, float seconds = -1);
  List<int32_t> nearMounts = Empty;  // ids of the mounts that its player has been told he can ride
  bool showsAim = false;             // The other sides see where it aims.

  // ---- its buttons

  int32_t PressAttack(const Aim& aim);
  int32_t ReleaseAttack(const Aim& aim, bool canceled);
  void EndCharge();  // What it charges can't be held any longer, and goes off before its player lets go of the button.
  int32_t AimedShot(const Aim& aim);  // Fires a weapon with which the attack button only begins to aim.
  int32_t UseSkill(int32_t slot, const Aim& aim);
  // Its player has tapped a button. If it still strikes or throws, `use` follows as soon as that is done.
  int32_t Tap(std::function<int32_t()> use);
  // Throws the foe or the weapon that it holds. With empty hands it picks up a weapon, or else a foe.
  int32_t ThrowOrPickUp(const Aim& aim);
  void StopAiming();  // Its player wants no aimed shot any more.
  // It has picked up something by ThrowOrPickUp, or has stopped aiming, so lately that its player may still be tapping
  // for that. The button that stops aiming lies in the place of the one for throwing.
  bool HasJustPickedUpOrStoppedAiming() const;
  // When its player pressed the button for ThrowOrPickUp; none once he has let go of it.
  std::optional<int32_t> throwPressTime;
  // It has let go of a foe since that time, and holds none now.
  bool HasLetGoSince(int32_t time) const { return !myCaught && myCatchTime > time; }
  bool CanCarryTwo() const;            // one weapon in its hands, and one on its back
  int32_t SwitchWeapons();             // The one in its hands and the one on its back change places.
  int32_t lateSwitchTime = -1000;      // when that was last done for a tap that had to wait, in match time
  void TakeOwnWeaponBack();            // from its back into its empty hands, as soon as it can
  int32_t PickSpare(WeaponBody& arm);  // Puts a weapon that lies on the ground on its back.

  int32_t SkillIn(int32_t slot) const;              // the id of the skill of this button; below 1 if there is none
  const SkillInfo& AttackSkill() const;             // what the attack button does now
  int32_t CastError(const SkillInfo& skill) const;  // why it can't use this skill now; 0 if it can
  // Begins a skill, without asking CastError whether it can. `with` is the weapon; null for the hero's own skills.
  Cast& StartCast(const SkillInfo& skill, const Aim& aim, WeaponBody* with = nullptr);
  // A skill that this fighter has caused, but doesn't do itself: a trap, a bomb, a weapon that bursts (`with`).
  void SetOffSkill(int32_t skillId, Vector3 target, WeaponBody* with = nullptr);

  // Holds a foe for a moment, with a net or by hand (null), and then throws him.
  int32_t Catch(Fighter& other, WeaponBody* net = nullptr);
  bool HoldsFoe() const { return myCaught != nullptr; }
  int32_t CatchByHand(Fighter& other);  // The same at its player's wish: it costs energy, and has to cool down.

  // ---- what happens to it

  void TakeBlow(const Blow& blow) override;
  void Hurt(int32_t damage, const Hazard& by = {});
  void ForgetAttackers() { myAttackers.clear(); }  // Nobody gets the knock-out if it falls now.
  // Puts a status or push of Config/Game/actions.json on it. Null when it is proof against that, or when that was over
  // at once.
  Action* ApplyAction(int32_t actionId, Fighter& source, Vector3 from, const WeaponBody* with = nullptr);
  // What the status changes of its properties lasts as long as the status.
  Action& AddStatus(const Ref<StatusActionEntity>& status, float seconds);
  void AddStatus(MyActionType type, float seconds);  // one that is nothing but its type
  bool CanBeMoved() const;                           // by a push or a grip
  // Gives it what `fill` writes into the message, such as health or money, for good. Clients do the same by the
  // message.
  void Gain(const std::function<void(PassiveBuffMsg&)>& fill);
  void SetMoney(int32_t money);
  void FillAnger();
  void ReceiveGear(int32_t classId);  // Makes a new weapon, item or accessory, which is its own at once.
  void DropAll();
  void Relive(const Pose& pose);
  void Reset(const Pose& pose);  // for a new round. The caller tells the clients.

  void Step() override;
  void Refresh() override;
  void Removing() override;

 private:
  bool Drives() const;                                 // It steers the mount, and isn't a passenger.
  bool IsTakenByFoe(const Fighter& otherMount) const;  // Foes of this fighter ride that mount.
  float Speed() const;                                 // metres a second
  void Look(Vector3 dir);
  List<Vector3> PathTo(Vector3 place) const;
  void WalkAlong(const List<Vector3>& path, int32_t speed);
  void WalkAtOnce(Vector3 dir);
  void WalkFaster(Vector3 dir, Vector3 along, Vector3 aside);
  Aim Assist(Aim aim, float reach, const WeaponBody* with) const;
  int32_t Attack(const Aim& aim);
  int32_t PickUp();
  int32_t PickUpFoe();
  void SendNearMounts();
  void NoteFreedom();
  void TellClient(RecordPlayerBehaviour behaviour);
  void ThrowCaught(Quaternion rot);
  void NoteAttacker(Fighter& source, int32_t damage);
  bool TakeDamage(const Blow& blow, int32_t damage);

  // Parts of ApplyAction, by the kind of action.
  bool IsProofAgainst(MyActionType type) const;
  Action* UndergoPush(const Ref<KnockBackActionEntity>& push, const Fighter& source, Vector3 from);
  int32_t RenewRunning(ActionEntity& record);
  Action* Undergo(const Ref<ActionEntity>& record, Fighter& source, Vector3 from, const WeaponBody* with);
  Action& LendLevel(const Ref<AdditionPropLevelActionEntity>& level);
  Action& HideWeapon(const Ref<HideWeaponActionEntity>& hiding);
  Action& ChangeGradually(const Ref<AdditionPropActionEntity>& change);
  Action& Share(const Ref<SyncStatusActionEntity>& tie, Fighter& other);
  Action& UndergoStatus(const Ref<StatusActionEntity>& status, Fighter& source, const WeaponBody* with,
                        int32_t nextDamageTime);
  void LetStatusAct(Action& action, const Ref<StatusActionEntity>& status, Fighter& source, const WeaponBody* with,
                    float duration);
  void AddConsequences(Action& action, const Ref<StatusActionEntity>& status, Fighter& source, const WeaponBody* with);
  bool StartReborn(const Blow* blow);
  void TurnToAim();
  bool AttackOnlyAims() const;
  bool AttacksWhileHeld() const;
  bool AttacksOnRelease() const;
  bool StrikesOrThrows() const;  // and has no hand free for anything else
  int32_t ReduceByShields(int32_t damage, DamageType type, const PropMap& source);
  int32_t WearShield(const Ref<ProtectActionEntity>& shield, int32_t damage, DamageType type, const PropMap& source);
  std::vector<Attacker> TakeAttackers();
  void Die(const Blow* blow, const Body* by = nullptr);

  float myEnergy = 0;
  float myAllowedDistance = 0;  // metres by which its player may correct its position; grows with time
  Aim myAim;
  bool myHoldsAttackButton = false;
  bool myHasAttacked = false;      // since the button was pressed that it holds
  int32_t myRetryAttackUntil = 0;  // An attack that came a little too early is tried again until then.
  // For weapons that attack while the button is held: a tap that came too early still counts as held.
  struct EarlyTap {
    Aim aim;
    const WeaponBody* with;
    int32_t until;
  };
  std::optional<EarlyTap> myEarlyTap;
  struct WaitingTap {
    std::function<int32_t()> use;
    int32_t until;  // Later it isn't tried any more.
  };
  std::optional<WaitingTap> myWaitingTap;  // see Tap
  bool myIsFree = false;                   // Its player could do something now.
  bool myIsAngry = false;                  // Its anger is full, and the player has been told.
  float myIdleTime = 0;                    // see IdleTime
  Fighter* myCaught = nullptr;             // the foe whom it holds in its hands or its net
  int32_t myLastStrikeTime = -1'000'000;   // when it last began a skill that hurts
  int32_t myCatchTime = 0;                 // when it last let go of somebody; 0: never yet
  int32_t myPickUpTime = 0;                // when ThrowOrPickUp last picked up something; 0: never yet
  int32_t myStopAimingTime = 0;            // when StopAiming last ended an aim; 0: never yet
  std::vector<Attacker> myAttackers;       // the latest last
};

}  // namespace sim
