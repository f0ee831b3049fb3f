#include "server/game/fighter.h"

#include <ranges>

#include "model/formula.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "server/game/hero_growth.h"
#include "server/game/mode.h"
#include "server/game/pickup.h"
#include "server/game/robot.h"
#include "server/game/weapon_body.h"

namespace sim {

using Type = MyActionType;

Fighter::Fighter(Match& match, int32_t classId, const Pose& start, int32_t faction, Seat* seat)
    : BodyOf(match, classId, start.pos, start.rot), seat(seat) {
  self.Faction = faction;
  self._Money = match.info.InitialMoney;
  self.Name = info.Name;  // the key of a text
  if (seat) {
    auto& player = *seat->player;
    self.Name = player.Name;
    self.Icon = player.Icon;
    self.Gender = player.Gender;
    self.PlayerID = player.PlayerId;
    self.IsPlayer = true;
    self.IsRobot = player.IsRobot;
    self.IsGM = player.IsGM;
    self.WinActionId = player.WinActionId;
    self.LoseActionId = player.LoseActionId;
    self.MVPActionId = player.MVPActionId;
    self.Anger = match.info.AppearAnger;
    self.SetGameProp(ToPropDict(match.info.PropKeys, match.info.PropValues));  // the same for all in this game

    // The server plays a robot under the name of one of its sample players. The robot's hero has grown as far as fits
    // its rank in this match, and not by that player's own experience.
    if (auto record = match.service.server->FindPlayer(player.PlayerId)) {
      auto& heroExp = seat->isRealPlayer ? record->HeroExpDict : player.HeroExpDict;
      AddGrowth(self, *record, heroExp, /*onTrial=*/player.ExperienceCardId > 0);
    }
  }
  Formula::CALC_PROP(self);
  self.SetHp(self.GetProp(PropType::MaxHp));
  myEnergy = static_cast<float>(self.GetProp(PropType::MaxEnegy));
  match.fighters.push_back(this);
  match.targets.push_back(this);
}

Fighter::~Fighter() = default;

// ---- whom it sees

// 0 while nothing can hit it.
float Fighter::HitRadius() const {
  if (!Alive() || info.IsVehicle || Doing(Type::RidePlane)) return 0;
  return info.BodyRange * self.GetFloatProp(PropType::Scale);
}

bool Fighter::Hidden() const {
  return std::ranges::any_of(std::array{Type::Hide, Type::GrassHide, Type::SmokeHide, Type::Covered},
                             [&](Type type) { return Doing(type); });
}

bool Fighter::Evades() const { return Doing(Type::Invincible) || Doing(Type::Roll); }

// How far it is to the other's body.
static float Gap(const Fighter& fighter, const Fighter& other) {
  return Distance(fighter.Pos(), other.Pos()) - other.info.BodyRange;
}

bool Fighter::Sees(const Fighter& other, float within) const {
  constexpr float kSeesHiddenWithin = 2;  // metres
  // Clients show who strikes out of grass, but only during his blow. A robot remembers him a moment longer.
  constexpr float kRemembersStrike = 0.9f;  // seconds from its beginning
  bool remembersHim = robot && match.SecondsSince(other.myLastStrikeTime) <= kRemembersStrike;
  float gap = Gap(*this, other);
  bool hidesFromIt = other.Hidden() && IsFoeOf(other) && !remembersHim;
  return gap < within && other.CanBeHit() && (gap <= kSeesHiddenWithin || !hidesFromIt);
}

// The nearest one whom the fighter sees. Null when there is none.
Fighter* Fighter::Nearest(float within, AutoAimType whom) const {
  Fighter* nearest = nullptr;
  bool wantsAnybody = whom == AutoAimType::Any;
  bool wantsFoe = whom == AutoAimType::Enemy;  // else a friend
  for (auto* other : match.fighters) {
    if (other == this) continue;
    if (!wantsAnybody && IsFoeOf(*other) != wantsFoe) continue;
    if (!Sees(*other, within)) continue;
    nearest = other;
    within = Gap(*this, *other);  // From now on only somebody nearer counts.
  }
  return nearest;
}

Fighter* Fighter::LastAttacker(float seconds) const {
  // A friend, or the fighter itself, may have hurt it since.
  for (auto& attacker : std::views::reverse(myAttackers)) {
    if (!attacker.fighter->IsFoeOf(*this)) continue;
    bool isRecent = match.SecondsSince(attacker.time) <= seconds;
    return isRecent && attacker.fighter->Alive() ? attacker.fighter : nullptr;
  }
  return nullptr;
}

// ---- who steers it

void Fighter::SetRobotControl(bool on) {
  if (on == bool(robot)) return;
  robot = on ? std::make_unique<Robot>(*this) : nullptr;
  // What the one before has begun with stick and buttons ends, as he can't end it any more.
  myHoldsAttackButton = false;
  myEarlyTap.reset();
  myRetryAttackUntil = 0;
  myWaitingTap.reset();
  StopAtOnce();
  Mover().StopTurn();
  if (!seat || !seat->isRealPlayer) return;
  myIdleTime = 0;             // The client of a player who comes back counts from 0, too.
  if (!on) myIsFree = false;  // The next step tells it that he can act.

  // Clients show that a robot plays for a player who is away.
  self.IsAI = on;
  match.Announce<CharacterAIStateUpdateMsg>(MsgType::GAME_CHARACTER_AI_STATE_UPDATE, [&](auto& msg) {
    msg.CharacterId = Id();
    msg.IsAI = on;
  });
}

// Tells the player's own client when his hero is free to act, and when he does something. For a fighter without a
// player, such as a mount, SendTo does nothing.
void Fighter::TellClient(RecordPlayerBehaviour behaviour) {
  match.SendTo(seat, MsgType::GAME_BEHAVIOUR_RECORD, Filled<BehaviourRecordMsg>([&](auto& msg) {
                 msg.PlayerId = PlayerId();
                 msg.Behaviour = behaviour;
               }));
}

void Fighter::Say(const Text& signs) {
  match.Announce<SpeekMsg>(MsgType::GAME_SPEEK, [&](auto& msg) {
    msg.CharacterId = Id();
    msg.Msg = signs;
  });
}

void Fighter::NoteOperation() {
  if (!myIsFree) return;       // The player can't do anything now, so his idle time isn't counted.
  if (myIdleTime < 1) return;  // Once a second is enough.
  myIdleTime = 0;
  TellClient(RecordPlayerBehaviour::Operate);
}

// The player's client counts how long he does nothing, as IdleTime does: it pauses while his hero isn't free to act,
// and goes on from there. So it can warn him before his idleness costs him credit.
void Fighter::NoteFreedom() {
  bool isFree = Alive() && !robot && !match.peace;
  if (isFree == myIsFree) return;
  myIsFree = isFree;
  // These names tell of what keeps the player from acting: it ends when he is free.
  TellClient(isFree ? RecordPlayerBehaviour::ActionEnd : RecordPlayerBehaviour::ActionStart);
}

// ---- each step

void Fighter::Step() {
  // By how many metres the player's client may correct its position at once, see AcceptPosition.
  constexpr float kMostAllowedDistance = 3;
  constexpr float kAllowedDistanceASecond = 6;
  myAllowedDistance = std::min(kMostAllowedDistance, myAllowedDistance + kAllowedDistanceASecond * kStepTime);
  myEnergy = std::min(static_cast<float>(self.GetProp(PropType::MaxEnegy)),
                      myEnergy + static_cast<float>(self.GetProp(PropType::EnegyRecoverSpd)) * kStepTime);
  Body::Step();
  NoteFreedom();
  if (myIsFree) myIdleTime += kStepTime;

  // Clients show a player as away by this status. Match::Connect ends it when he is back.
  bool isAway = seat && seat->isRealPlayer && !seat->link;
  if (Alive() && isAway && !Doing(Type::Offline)) AddStatus(Type::Offline, /*seconds=*/-1);

  // Clients count the anger themselves, but show the button of the great skill only when they are told.
  bool isAngry = self.Anger >= self.GetProp(PropType::MaxAnger);
  bool becomesAngry = isAngry && !myIsAngry;
  myIsAngry = isAngry;
  if (becomesAngry && seat) FillAnger();  // It is full already: this only tells the clients.

  if (!Alive()) return;
  if (robot) robot->Step();
  if (seat && seat->link) SendNearMounts();

  if (myWaitingTap) {
    auto [use, until] = *myWaitingTap;
    bool isDone = use() != ErrCode::ACTION_DISCARD;  // done, or refused for a reason that stays
    if (isDone || match.Now() >= until) myWaitingTap.reset();
  }

  if (myEarlyTap && weapon != myEarlyTap->with) {  // It was meant for a weapon that is out of his hand by now.
    myEarlyTap.reset();
    myHoldsAttackButton = false;
    StopTurn();
  } else if (myEarlyTap && match.Now() >= myEarlyTap->until) {
    Aim aim = myEarlyTap->aim;  // a copy, as ReleaseAttack forgets the tap
    ReleaseAttack(aim, /*canceled=*/false);
  }

  // Both depend on the weapon, which may be another one than when the player used the button.
  bool attacksOn = myHoldsAttackButton && AttacksWhileHeld();
  bool triesAgain = match.Now() < myRetryAttackUntil && AttacksOnRelease();
  if (!attacksOn && !triesAgain) return;
  if (attacksOn && !Doing(Type::Turn)) TurnToAim();  // A push, say, has ended the turn that the press had begun.
  if (Attack(myAim) != 0) return;
  myRetryAttackUntil = 0;
  myHasAttacked = true;
  constexpr float kTapTime = 0.08f;  // seconds for which a finger holds a button that it taps
  if (myEarlyTap) myEarlyTap->until = match.Now() + ToMilliseconds(kTapTime);
}

// Tells the player's client which mounts he can get on, when one comes within reach or is no longer.
void Fighter::SendNearMounts() {
  constexpr float kReach = 2.5f;                        // metres
  bool canRide = Can(Type::Ride) || StrikesOrThrows();  // Right after a blow he can, so the buttons for it stay.
  for (auto* other : match.fighters) {
    // A mount of another faction was called by somebody's skill, and is his alone.
    if (!other->info.RideInfo.CanRide || other->Faction() != kMonsterFaction) continue;
    bool isNear = canRide && Distance(other->Pos(), Pos()) < kReach && !IsTakenByFoe(*other);
    if (isNear == nearMounts.contains(other->Id())) continue;
    if (isNear)
      nearMounts.push_back(other->Id());
    else
      nearMounts.Remove(other->Id());
    match.SendTo(seat, isNear ? MsgType::GAME_ADD_RIDE : MsgType::GAME_REMOVE_RIDE, WithValue<GameIntMsg>(other->Id()));
  }
}

// Clients reckon by themselves how the energy grows from here on.
void Fighter::Refresh() {
  self.PreEnegy = static_cast<int32_t>(myEnergy);
  self.RelativePreEnergyTime = match.Now();
}

// Called just before the fighter leaves the match.
void Fighter::Removing() {
  DropAll();  // before EndAll, which would only end his own actions and not those of his things
  EndAll();
  std::erase(match.fighters, this);
}

// ---- what happens to it

bool Fighter::CanBeMoved() const {
  for (auto type : {Type::SuperArmor, Type::Catched, Type::CoveredByBubble, Type::KnockFly, Type::Ride})
    if (Doing(type)) return false;
  return true;
}

// Adds to what this attacker has done, and puts him last in the list, where the latest one stands.
void Fighter::NoteAttacker(Fighter& source, int32_t damage) {
  auto known = std::ranges::find(myAttackers, &source, &Attacker::fighter);
  Attacker attacker = known == myAttackers.end() ? Attacker{.fighter = &source, .time = 0, .damage = 0} : *known;
  if (known != myAttackers.end()) myAttackers.erase(known);
  attacker.time = match.Now();
  attacker.damage += damage;
  myAttackers.push_back(attacker);
}

// The part of TakeBlow for one that hurts. Returns false when the blow's statuses don't reach the fighter: a weapon has
// taken it in his place, or he has fallen.
bool Fighter::TakeDamage(const Blow& blow, int32_t damage) {
  auto& hit = blow.Hit();
  auto& source = blow.source;
  if (Doing(Type::Covered)) {  // The weapon in which he hides is hit.
    weapon->TakeBlow(blow);
    return false;
  }
  // The shield in his hand comes first, and then that of a status.
  int32_t shieldDamage = Formula::SHIELD_DAMAGE(damage, blow.Props(), hit.DamageType);
  if (hit.CanBlockByShield && weapon && weapon->TryBlock(blow, shieldDamage)) return false;
  damage = std::min(ReduceByShields(damage, hit.DamageType, blow.Props()), self.Hp());
  AnnounceHit(blow, damage);
  // With `toExp`, health above the most would give experience.
  self.SetHp(self.Hp() - damage, hit.ChangeHpType, /*toExp=*/false);

  // With `fireAddAnger`, whoever shares a fighter's anger by a status gains it, too.
  if (damage > 0 && blow.skill.AddDamageAnger)
    self.AddAnger(Formula::GetDamageAnger(damage, self.PropDict), /*fireAddAnger=*/true);
  if (IsFoeOf(source)) {
    if (source.seat) {
      source.seat->damageDealt += damage;
      if (match.mode->MainFoe() == this) source.seat->damageToBoss += damage;
    }
    if (blow.skill.AddAttackAnger)
      source.self.AddAnger(Formula::GetAttackAnger(damage, self.PropDict, source.self.PropDict),
                           /*fireAddAnger=*/true);
  }
  NoteAttacker(source, damage);
  if (!Alive()) {
    Die(&blow);
    return false;
  }
  match.mode->FighterAttacked(*this);
  return true;
}

// By its HitType the blow hurts the fighter, heals him, or only gives him its statuses.
void Fighter::TakeBlow(const Blow& blow) {
  if (!Alive()) return;
  auto& hit = blow.Hit();
  auto& source = blow.source;
  int32_t value = blow.DamageOrCure(self.PropDict);  // 0 for a blow that only brings statuses

  bool isHostile = hit.HitType == HitType::Damage || (hit.HitType == HitType::Status && IsFoeOf(source));
  if (isHostile && (match.peace || Evades())) return;

  if (hit.HitType == HitType::Damage) {
    bool isReached = TakeDamage(blow, value);
    if (!isReached) return;
  } else {
    AnnounceHit(blow, value);
    self.SetHp(self.Hp() + value, hit.ChangeHpType, /*toExp=*/false);
  }

  // Each status comes with its chance, in fixed point; without one it always comes.
  for (size_t i = 0; i < hit.StatusList.size(); ++i) {
    bool comes = i >= hit.StatusRateList.size() || match.Chance(Formula::Int2Float(hit.StatusRateList[i]));
    if (comes) ApplyAction(hit.StatusList[i], source, blow.from, blow.weapon);
  }
}

// Something of the map takes health from the fighter, such as gas, a pit or a car. Fighters hurt him by TakeBlow.
void Fighter::Hurt(int32_t damage, const Hazard& by) {
  if (!Alive() || match.peace) return;
  if (by.skill) {  // It strikes, as a car does. Covers and shields help against that, but not against gas or fire.
    if (Doing(Type::Covered)) return weapon->Hurt(damage, by);  // The weapon in which it hides is hit in its place.
    damage = by.DamageTo(self.PropDict, damage);
    damage = ReduceByShields(damage, by.skill->TriggerList[0].To<HitInfo>().DamageType, /*source=*/Empty);
  }
  damage = std::min(damage, self.Hp());
  AnnounceHit(by, damage);
  self.SetHp(self.Hp() - damage, ChangeHpType::None, /*toExp=*/false);
  self.AddAnger(Formula::GetDamageAnger(damage, self.PropDict), /*fireAddAnger=*/true);
  if (!Alive()) Die(/*blow=*/nullptr, by.body);
}

// Those who have a share in the fighter's fall, the killer last. It forgets them.
std::vector<Attacker> Fighter::TakeAttackers() {
  auto attackers = std::exchange(myAttackers, {});
  // The fighter may have been healed meanwhile. Then the blows have taken more than its health.
  int32_t allDamage = 0;
  for (auto& attacker : attackers) allDamage += attacker.damage;
  auto fatalDamage = static_cast<float>(std::max({1, allDamage, self.GetProp(PropType::MaxHp)}));
  for (auto& attacker : attackers) attacker.share = static_cast<float>(attacker.damage) / fatalDamage;

  constexpr float kSecondsToCount = 8;  // Blows of longer ago have no share.
  std::erase_if(attackers,
                [&](auto& it) { return match.SecondsSince(it.time) >= kSecondsToCount || it.fighter->gone; });
  return attackers;
}

// `blow` is null when something of the map has killed the fighter. `by` is that thing, if it has a body.
void Fighter::Die(const Blow* blow, const Body* by) {
  if (StartReborn(blow)) return;    // The fighter only seems to die.
  if (seat) match.EndMarks(*seat);  // The player aims no more.
  auto attackers = TakeAttackers();
  auto* killer = attackers.empty() ? nullptr : attackers.back().fighter;

  myHoldsAttackButton = false;
  myEarlyTap.reset();
  myRetryAttackUntil = 0;
  myWaitingTap.reset();
  const PropMap before = self.PropDict;  // The end of its statuses changes them.
  StartAction<DieActionEntity>([&](auto& it) {
    if (killer)
      it.SourceInfo.Id = killer->Id();
    else if (by)
      it.SourceInfo.Id = by->Id();
    it.PropDictBeforeDie = before;
    if (!blow) {
      it.UseDefTrigger = true;
      it.UseDefAnimation = true;
      it.HitDir = -Ahead(Rot());  // He falls backwards.
      return;
    }
    auto& hit = blow->Hit();
    it.UseDefTrigger = hit.UseGlobalDieEffect;
    it.UseDefAnimation = hit.UseGlobalDieAnimation;
    it.TriggerID = hit.DieEffectID;
    it.IsExplosiveDie = hit.ExplosiveDiePercent > 0 && match.Chance(hit.ExplosiveDiePercent);
    it.HitDir = Towards(blow->from, Pos());
    it.SkillClassId = blow->skill.ClassId;
  });
  if (killer && IsFoeOf(*killer))
    killer->self.AddAnger(Formula::GetKillAnger(killer->self.PropDict, before), /*fireAddAnger=*/true);
  if (!blow || blow->skill.AddDieAnger) self.AddAnger(Formula::GetDieAnger(self.PropDict), /*fireAddAnger=*/true);
  // The things leave him by the end of their own actions, which also ends his. EndAll alone would only end his.
  DropAll();
  EndAll(/*but=*/{Type::Die});

  if (blow && blow->weapon && blow->source.seat && seat)
    blow->source.seat->data->RecordWeaponKill(blow->weapon->ClassId());
  match.CountKill(*this, attackers);
  match.mode->FighterDied(*this, killer);
}

void Fighter::Gain(const std::function<void(PassiveBuffMsg&)>& fill) {
  auto gain = Filled<PassiveBuffMsg>(fill);
  gain->CharacterId = Id();
  match.Announce(MsgType::GAME_PASSIVE_BUFF, gain);
  self.AddPassivePropDict(gain->Props);
  self.AddHp(gain->Hp, gain->ChangeHpType, gain->HpToExp);
  self.AddAnger(gain->Anger, /*fireAddAnger=*/true);  // also for whoever shares its anger by a status
  self.SetMoney(self.Money() + gain->Money);
  if (gain->Exp != 0) self.SetExp(self.Exp + gain->Exp);  // SetExp would report a change even by 0.
  self.AddLevel(gain->Level);
}

void Fighter::SetMoney(int32_t money) {
  self.SetMoney(money);
  match.Announce<SetMoneyMsg>(MsgType::GAME_SET_MONEY, [&](auto& msg) {
    msg.EntityId = Id();
    msg.Money = money;
  });
}

void Fighter::FillAnger() {
  self.SetAnger(self.GetProp(PropType::MaxAnger));
  match.Announce<SkillReadyMsg>(MsgType::GAME_SKILL_READY, [&](auto& msg) { msg.EntityId = Id(); });
}

void Fighter::ReceiveGear(int32_t classId) {
  // It appears where he stands. He always gets a weapon into his hands, but anything else stays there if he has no
  // room.
  auto& thing = match.Spawn(classId, Pos());
  if (auto* arm = dynamic_cast<WeaponBody*>(&thing))
    arm->GiveTo(*this, /*picked=*/false);
  else
    dynamic_cast<Pickup&>(thing).GiveTo(*this);
}

void Fighter::DropAll() {
  for (auto* arm : {weapon, spareWeapon})
    if (arm) arm->Drop(match.RandomPositionNear(Pos(), /*radius=*/1));
  // A copy of the list, as Drop takes the things from it.
  for (auto* thing : std::vector(carried)) thing->Drop(match.RandomPositionNear(Pos(), /*radius=*/2));
}

void Fighter::Relive(const Pose& pose) {
  if (gone || Alive()) return;
  EndSilently(Type::Die);  // Clients end it themselves when they hear that he is back.
  Place(pose.pos);
  Face(pose.rot);
  self.SetHp(self.GetProp(PropType::MaxHp));
  match.Announce<CharacterReliveMsg>(MsgType::GAME_CHARACTER_RELIVE, [&](auto& msg) {
    msg.CharacterId = Id();
    msg.Pos = Pos();
    msg.Rot = Rot();
  });

  // What the game gives to those who come back: some seconds in which nobody can strike them, money, and a weapon.
  if (match.info.ReliveInvisible > 0) AddStatus(Type::Invincible, match.info.ReliveInvisible);
  if (match.info.ReliveMoney > 0) SetMoney(self.Money() + match.info.ReliveMoney);
  if (match.info.ReliveWeapon > 0) ReceiveGear(match.info.ReliveWeapon);
}

void Fighter::Reset(const Pose& pose) {
  for (auto* thing : std::vector(carried)) match.Remove(*thing);  // what he wears, and the items in his bag
  EndSilently(Type::Die);  // Clients end it themselves when they hear that he is back.
  // He keeps his weapons, and whoever has lost his link is still shown as away.
  EndAll(/*but=*/{Type::ArmWeapon, Type::SpareWeapon, Type::Offline});
  Place(pose.pos);
  Face(pose.rot);
  self.SetHp(self.GetProp(PropType::MaxHp));
  myEnergy = static_cast<float>(self.GetProp(PropType::MaxEnegy));  // Clients fill it, too, with each new round.
  myRetryAttackUntil = 0;
  myWaitingTap.reset();
  myAttackers.clear();
}

}  // namespace sim
