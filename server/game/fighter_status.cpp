// The part of Fighter for what is done to it by the actions of Config/Game/actions.json, which skills, items and the
// map name by id: statuses, pushes and shields. A cookie is the number of one running action, by which it is found and
// ended.

#include <ranges>

#include "core/numbers.h"
#include "model/action_mutex.h"
#include "model/action_path.h"
#include "model/formula.h"
#include "model/level_tables.h"
#include "model/object_actions.h"
#include "model/status_actions.h"
#include "protocol/msg_type.h"
#include "server/game/content_ids.h"
#include "server/game/weapon_body.h"

namespace sim {

using Type = MyActionType;

// Runs something more when an action ends.
static void AddOnEnd(Action& action, std::function<void(bool broken)> next) {
  action.onEnd = [first = action.onEnd, next](bool broken) {
    if (first) first(broken);
    next(broken);
  };
}

// The properties that the status changes, and its shield, last as long as it does. It can be stronger by properties of
// whoever has caused it (SourceProp).
Action& Fighter::AddStatus(const Ref<StatusActionEntity>& status, float seconds) {
  auto& action = StartAction(status, seconds);
  int32_t cookie = action.Cookie();
  self.AddActionProp(cookie, Formula::GetStatusProp(status->Props(), status->SourceProp));
  if (auto shield = status.As<ProtectActionEntity>()) self.SetActionShield(cookie, shield->CurValue);
  action.onEnd = [this, cookie](bool) {
    self.RemoveActionProp(cookie);
    self.RemoveActionShield(cookie);
  };
  return action;
}

// A status that is nothing but its type, with the effect that clients have for all of this type.
void Fighter::AddStatus(MyActionType type, float seconds) {
  AddStatus(Filled<StatusActionEntity>([&](auto& it) {
              it.ActionType = type;
              it.UseGlobalEffect = true;
            }),
            seconds);
}

// Some statuses are shields, which keep off the kinds of status in their lists.
bool Fighter::IsProofAgainst(MyActionType type) const {
  if (type == Type::Stun && Doing(Type::SuperArmor)) return true;
  return std::ranges::any_of(self.ActionHandler->Actions, [&](auto& action) {
    auto shield = action.template As<ShieldActionEntity>();
    return shield && shield->FilterStatusList.contains(type);
  });
}

// `with` is the weapon that the action comes from, or null. Returns null when the fighter is proof against the action,
// or when that is over at once.
Action* Fighter::ApplyAction(int32_t actionId, Fighter& source, Vector3 from, const WeaponBody* with) {
  auto record = NewAction(actionId);
  if (IsProofAgainst(record->ActionType)) return nullptr;
  if (auto push = record.As<KnockBackActionEntity>()) return UndergoPush(push, source, from);

  // One action of a list is drawn. The list itself is started and ended only so that clients hear of it.
  if (auto chance = record.As<ActionListInActionEntity>()) {
    EndAction(StartAction(chance).Cookie(), /*broken=*/false);
    return ApplyAction(match.RandomId(chance->ActionList, chance->RateList), source, from, with);
  }
  // What is gained stays for good. Clients add it by themselves when they hear that the action starts.
  if (auto gain = record.As<PassiveBuffActionEntity>()) {
    EndAction(StartAction(gain).Cookie(), /*broken=*/false);
    self.AddHp(gain->Hp, gain->ChangeHpType, gain->HpToExp);
    self.AddAnger(gain->Anger, /*fireAddAnger=*/true);
    if (gain->Exp != 0) self.SetExp(self.Exp + gain->Exp);
    self.AddLevel(gain->Level);
    return nullptr;
  }
  return Undergo(record, source, from, with);
}

// Away from where the blow comes, or from whom it comes if both stand in one place. Null when he can't be pushed.
Action* Fighter::UndergoPush(const Ref<KnockBackActionEntity>& push, const Fighter& source, Vector3 from) {
  if (!CanBeMoved()) return nullptr;
  push->Pos = Pos();
  push->Dir = Distance(from, Pos()) > 0.01f ? Towards(from, Pos()) : Ahead(source.Rot());
  auto& action = StartAction(push);
  MoveAlongPath(action, [push](float seconds) { return PoseAt(*push, seconds); });
  return &action;
}

// An action that comes while one of its id still runs takes that one's place, and counts on from it. Returns when that
// one would have hurt next; 0 when there is none.
int32_t Fighter::RenewRunning(ActionEntity& record) {
  int32_t nextDamageTime = 0;
  for (auto& running : List(self.ActionHandler->Actions)) {  // a copy, as one may end below
    auto* before = running->ActionId == record.ActionId ? FindAction(running->Cookie) : nullptr;
    if (!before) continue;
    nextDamageTime = before->nextDamageTime;
    if (auto* tiers = dynamic_cast<TierStatusActionEntity*>(&record))
      tiers->Tier = std::min(tiers->MaxTier, before->record.To<TierStatusActionEntity>().Tier + 1);
    if (auto* steps = dynamic_cast<StepCountActionEntity*>(&record))
      steps->Step = before->record.To<StepCountActionEntity>().Step + 1;

    // Where the table of exclusions lets both run (Paral), nobody else would end the old one. Otherwise the start of
    // the new one ends it, and clients go on showing the same effect.
    if (StateMutexManager::GetBehaviour(before->Type(), record.ActionType) == ActionBehaviour::Paral)
      EndAction(before->Cookie());
  }
  return nextDamageTime;
}

// The part of ApplyAction for actions that last for a while.
Action* Fighter::Undergo(const Ref<ActionEntity>& record, Fighter& source, Vector3 from, const WeaponBody* with) {
  auto cover = record.As<CoveredActionEntity>();
  if (cover && (!weapon || self.HideWeaponCount > 0)) return nullptr;  // There is nothing to hide in.
  int32_t nextDamageTime = RenewRunning(*record);
  if (cover) return &weapon->Cover(cover);

  if (auto steps = record.As<StepCountActionEntity>()) {  // The last of several such steps brings something else.
    auto& action = StartAction(steps, steps->Time);
    if (steps->Step < steps->MaxStep) return &action;
    EndAction(action.Cookie(), /*broken=*/false);
    return ApplyAction(steps->StepEndAction, source, from, with);
  }
  if (auto level = record.As<AdditionPropLevelActionEntity>()) return &LendLevel(level);
  if (auto change = record.As<AdditionPropActionEntity>()) return &ChangeGradually(change);
  if (auto tie = record.As<SyncStatusActionEntity>()) return &Share(tie, source);
  if (auto growth = record.As<ScaleActionEntity>()) {
    auto& action = StartAction(growth, growth->Time);
    self.AddAdditionLevel(growth->ScaleLevel);  // These levels come on top of those that he has earned in the match.
    action.onEnd = [this, growth](bool) { self.AddAdditionLevel(-growth->ScaleLevel); };
    return &action;
  }
  if (auto hiding = record.As<HideWeaponActionEntity>()) return &HideWeapon(hiding);
  return &UndergoStatus(record.As<StatusActionEntity>(), source, with, nextDamageTime);
}

// Gives the fighter the properties of a level in Config/level_prop_TYPE.csv, for as long as the action lasts. His own
// level stays as it is.
Action& Fighter::LendLevel(const Ref<AdditionPropLevelActionEntity>& level) {
  auto& action = StartAction(level, level->Time);
  PropMap props = *NumericalManager::GetLevelProp(level->Level, "_" + level->LevelType);
  auto* health = level->PropDict.Find(PropType::HPAdditionScale);  // takes the place of what the table says of health
  if (health && level->Level > 0) props[PropType::HPAdditionScale] = *health;
  self.SetActionProp(action.Cookie(), props);
  action.onEnd = [this, cookie = action.Cookie()](bool) { self.RemoveActionProp(cookie); };
  return action;
}

// While the fighter's weapon is hidden, it doesn't change his properties.
Action& Fighter::HideWeapon(const Ref<HideWeaponActionEntity>& hiding) {
  EndAction(Type::Covered);  // Whoever hides in his weapon comes out, or nothing of him would be seen.
  auto& action = StartAction(hiding, hiding->Time);
  ++self.HideWeaponCount;  // Several such actions can run at once.
  self.RemoveWeaponProp();
  action.onEnd = [this](bool) {
    --self.HideWeaponCount;
    if (self.HideWeaponCount == 0 && weapon) self.SetWeaponProp(weapon->self.PropDict);
  };
  return action;
}

// Health that the other one gains is this one's, too, and the other one gets this one's anger.
Action& Fighter::Share(const Ref<SyncStatusActionEntity>& tie, Fighter& other) {
  tie->SourceInfo.Id = other.Id();
  other.self.OnUnlimitedHpUpdated.Add(tie.get(), [this](auto&, int32_t hp, ChangeHpType how, bool toExp) {
    // `hp` counts also what a healthy one can't use. With `toExp` that becomes experience, for this one as well. Health
    // that was shared already isn't passed on again.
    if (hp > 0 && how != ChangeHpType::HpTransfer) self.AddHp(hp, ChangeHpType::HpTransfer, toExp);
  });
  self.OnAddAnger.Add(tie.get(), [&other](auto&, int32_t anger) {
    if (anger > 0) other.self.AddAnger(anger, /*fireAddAnger=*/false);
  });
  auto& action = StartAction(tie);
  action.onEnd = [this, tie, &other](bool) {
    other.self.OnUnlimitedHpUpdated.RemoveAll(tie.get());
    self.OnAddAnger.RemoveAll(tie.get());
  };
  return action;
}

// Changes the fighter's properties bit by bit. The table that LevelType names tells which ones. A share that moves from
// StartPercent to TargetPercent tells how much of the change counts. There it stays until the fighter loses the action;
// only a change that has faded to 0 ends by itself.
Action& Fighter::ChangeGradually(const Ref<AdditionPropActionEntity>& change) {
  auto& action = StartAction(change);
  // `share` is what the step before has set. No share is -1, so the first step always sets the properties.
  action.onStep = [this, change, share = -1.f](float seconds) mutable {
    float newShare = change->PercentAt(seconds);
    if (newShare == share) return share == 0 && change->TargetPercent == 0 ? kDone : kGoesOn;
    share = newShare;
    self.SetAdditionActionProp(change->LevelType, change->Cookie, NumericalManager::PropsOfAddition(*change, share));
    return kGoesOn;
  };
  action.onEnd = [this, change](bool) { self.RemoveAdditionActionProp(change->LevelType, change->Cookie); };
  return action;
}

// ---- statuses

// Kinds of status that do nothing but hold the fighter.
static bool OnlyHolds(MyActionType type) { return type == Type::Stun || type == Type::Freeze || type == Type::Flat; }

// How long a status that would last for `seconds` holds the fighter; below 0: until something else ends it. It takes
// the place of a running one of its kind, and mustn't free him before that one would have done so.
static float HoldTime(const Fighter& fighter, MyActionType type, float seconds) {
  auto* running = OnlyHolds(type) ? fighter.Doing(type) : nullptr;
  if (!running || seconds < 0) return seconds;
  return running->until < 0 ? -1 : std::max(seconds, -fighter.match.SecondsSince(running->until));
}

// `nextDamageTime` is that of an earlier status of the same id, which this one renews; 0 if there was none.
Action& Fighter::UndergoStatus(const Ref<StatusActionEntity>& status, Fighter& source, const WeaponBody* with,
                               int32_t nextDamageTime) {
  status->SourceInfo.Id = source.Id();
  status->SourceProp = PropsOf(source, with);
  auto shield = status.As<ProtectActionEntity>();
  bool isCharged = bool(status.As<ChargeProtectActionEntity>());  // Such a shield begins with nothing.
  if (shield && !isCharged) shield->CurValue = shield->ProtectValue;
  if (auto lent = status.As<SpecialWeaponActionEntity>()) {
    ReceiveGear(lent->WeaponClassId);
    lent->WeaponId = weapon->Id();  // ReceiveGear has put it into the fighter's hands.
  }

  float ownTime = Formula::GetTime(status->SourceProp, status->ActionType, status->Time, /*stunWeakFactor=*/1);
  float seconds = HoldTime(*this, status->ActionType, ownTime);
  auto& action = AddStatus(status, seconds);
  if (auto tick = status.As<TickDamageActionEntity>())
    action.nextDamageTime = nextDamageTime > 0 ? nextDamageTime : match.Now() + ToMilliseconds(tick->IntervalTime);
  LetStatusAct(action, status, source, with, seconds);
  AddConsequences(action, status, source, with);
  return action;
}

// What a status does with each step. Its class tells, and each status is of one class only.
void Fighter::LetStatusAct(Action& action, const Ref<StatusActionEntity>& status, Fighter& source,
                           const WeaponBody* with, float duration) {
  if (auto tick = status.As<TickDamageActionEntity>()) {
    action.onStep = [this, tick, &source, with, &next = action.nextDamageTime](float) {
      if (match.Now() < next) return kGoesOn;
      next += ToMilliseconds(tick->IntervalTime);
      TakeBlow({.source = source,
                .skill = SkillOf(tick->SkillId),
                .index = tick->HitTriggerIndex,
                .from = Pos(),
                .weapon = with});
      return kGoesOn;
    };
  }
  if (auto pull = status.As<AttractedActionEntity>()) {
    action.onStep = [this, pull, &source](float) {
      Vector3 center = source.Pos() + source.Rot() * pull->CenterOffset;
      float gap = Distance(Pos(), center);
      float speed = PullSpeed(*pull, gap, source.self.GetFloatProp(PropType::Scale));
      MoveBy(Towards(Pos(), center) * std::min(gap, speed * kStepTime));
      if (gap >= pull->CenterRadius) return kGoesOn;
      EndAction(pull->Cookie, /*broken=*/false, EndInfoHere());
      return kDone;
    };
  }
  if (auto charging = status.As<ChargeProtectActionEntity>()) {
    // The shield grows by what has been charged since the last step, as the clients show it. A full one can't save up
    // for later: what it would charge then is lost.
    action.onStep = [this, charging, chargedBefore = 0](float seconds) mutable {
      int32_t charged = ClampTo<int32_t>(charging->ChargedAt(seconds));
      int32_t grown = std::min(charging->MaxProtectValue, charging->CurValue + charged - chargedBefore);
      chargedBefore = charged;
      if (grown == charging->CurValue) return kGoesOn;
      charging->CurValue = grown;
      self.SetActionShield(charging->Cookie, grown);
      return kGoesOn;
    };
  }
  if (auto other = status.As<TransferSkillActionEntity>()) {
    // The status ends a moment early, by a message that tells the place: the effect at its end needs that.
    action.onStep = [this, other, duration](float seconds) {
      bool isEndless = duration < 0;
      if (isEndless || seconds + kStepTime < duration) return kGoesOn;
      EndAction(other->Cookie, /*broken=*/false, EndInfoHere());
      return kDone;
    };
  }
}

// What follows from the beginning or the end of a status: a weapon goes back, a skill goes off, another status comes.
void Fighter::AddConsequences(Action& action, const Ref<StatusActionEntity>& status, Fighter& source,
                              const WeaponBody* with) {
  // The fighter has just got this weapon, for as long as the status lasts.
  if (status.As<SpecialWeaponActionEntity>()) {
    AddOnEnd(action, [this, &lent = *weapon](bool) {
      if (weapon == &lent) match.After(0, [this] { TakeOwnWeaponBack(); });
      match.Remove(lent);
    });
  }

  // Knows the weapon by its id, since it may be gone when the status ends. A skill of 0 stands for none.
  auto setOff = [this, &source, weaponId = with ? with->Id() : 0](int32_t skillId) {
    if (skillId <= 0) return;
    match.After(0, [this, &source, skillId, pos = Pos(), weaponId] {  // once the status has begun or ended
      source.SetOffSkill(skillId, pos, dynamic_cast<WeaponBody*>(match.Find(weaponId)));
    });
  };
  if (auto start = status.As<SkillOnStartActionEntity>()) setOff(start->SkillId);
  if (auto end = status.As<SkillOnEndActionEntity>())
    AddOnEnd(action, [=](bool broken) { setOff(broken ? end->BreakSkillID : end->SkillId); });
  if (auto bomb = status.As<CountDownActionEntity>())
    AddOnEnd(action, [=](bool broken) { setOff(broken ? bomb->BreakSkillID : bomb->SkillId); });

  auto chain = status.As<EndActionOnStatusActionEntity>();  // Another status may follow this one.
  if (!chain || chain->ActionOnEnd <= 0) return;
  AddOnEnd(action, [this, chain, &source](bool broken) {
    if (broken && !chain->DoActionWhileBreak) return;
    match.After(0, [this, chain, &source] {  // once this status is gone
      if (Alive()) ApplyAction(chain->ActionOnEnd, source, source.Pos());
    });
  });
}

// ---- shields

// The fighter's shields take what they can of the damage, the latest one first. Returns the rest. `source` are the
// properties of who strikes.
int32_t Fighter::ReduceByShields(int32_t damage, DamageType type, const PropMap& source) {
  auto running = List(self.ActionHandler->Actions);  // A copy, as a shield may end below.
  for (auto& action : std::views::reverse(running)) {
    auto shield = action.As<ProtectActionEntity>();
    // Some shields don't help against certain kinds of damage.
    if (!shield || shield->CurValue <= 0 || shield->ExcludeDamageType.contains(type)) continue;
    damage = WearShield(shield, damage, type, source);
    if (damage <= 0) return 0;
  }
  return damage;
}

// One shield takes what it can of the damage. Returns the rest.
int32_t Fighter::WearShield(const Ref<ProtectActionEntity>& shield, int32_t damage, DamageType type,
                            const PropMap& source) {
  // Some kinds of damage wear a shield less than they hurt.
  int32_t wear = Formula::SHIELD_DAMAGE(damage, source, type);
  int32_t taken = std::min(wear, shield->CurValue);
  shield->CurValue -= taken;
  self.SetActionShield(shield->Cookie, shield->CurValue);
  match.Announce<FilterDamageMsg>(MsgType::GAME_FILTER_DAMAGE, [&](auto& msg) {
    msg.SourceId = Id();
    msg.ActionCookie = shield->Cookie;
    msg.DamageValue = wear;  // Clients take what their shield has of it, which may have charged a little since.
  });

  bool chargesAgain = bool(shield.As<ChargeProtectActionEntity>());
  if (shield->CurValue == 0 && !chargesAgain) EndAction(shield->Cookie);
  // `taken` is a part of the wear. The same part of the damage is gone.
  return taken == wear ? 0 : damage - static_cast<int32_t>(int64_t{damage} * taken / wear);
}

// ---- skills in place of others, and rebirth

// The skill behind a button now, or -1 for none. Some statuses put another one there for a while.
int32_t Fighter::SkillIn(int32_t slot) const {
  for (auto& action : self.ActionHandler->Actions) {
    auto other = action.As<TransferSkillActionEntity>();
    if (other && other->NextSkillIndex == slot) return other->NextSkillId;
  }
  return info.GetSkill(slot);
}

// Whoever has the status Reborn only seems to die, once, and rises with some of his health. False: he really dies.
bool Fighter::StartReborn(const Blow* blow) {
  constexpr float kFallTime = 2.2f;  // seconds
  constexpr float kLieTime = 0.8f;   // seconds
  auto* reborn = Doing(Type::Reborn);
  if (!reborn) return false;
  int32_t health = reborn->record.To<RebornActionEntity>().RebornHP;
  // The fighter keeps what it holds and wears, with the shields that come of that, and a boss is as hard to move as
  // before.
  EndAll(/*but=*/{Type::ArmWeapon, Type::SpareWeapon, Type::WearAccessory, Type::Shield, Type::SuperArmor});

  auto& fall = AddStatus(Filled<FakeDieStartActionEntity>([&](auto& it) {
                           it.UseDefTrigger = true;  // the effect that all deaths have, and with it this one:
                           it.TriggerID = Ids().TurnToStone;
                           it.HitDir = blow ? Towards(blow->from, Pos()) : -Ahead(Rot());
                         }),
                         kFallTime);
  // It has lost all its health. So until it rises nothing hits it, and its player can't act. No experience (`toExp`)
  // comes of the health that it gets then.
  auto rise = [this, health](bool) { self.SetHp(health, ChangeHpType::None, /*toExp=*/false); };
  AddOnEnd(fall, [this, health, rise](bool) {
    match.After(0, [this, health, rise] {  // once the fall is gone
      if (gone || Alive()) return;         // A new round has begun meanwhile.
      StartAction<FakeDieActionEntity>([&](auto& it) { it.RebornHP = health; }, kLieTime).onEnd = rise;
    });
  });
  return true;
}

}  // namespace sim
