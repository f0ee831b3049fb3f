// What is done to somebody by the actions of Config/Game/actions.json, which skills, items and the map name by id.

#include "core/numbers.h"
#include "model/action_mutex.h"
#include "model/action_path.h"
#include "model/formula.h"
#include "model/level_tables.h"
#include "model/object_actions.h"
#include "model/status_actions.h"
#include "server/game/cast.h"
#include "server/game/gear.h"

namespace sim {

using Type = MyActionType;

// Runs something more when an action ends.
static void AddOnEnd(Action& action, std::function<void(bool broken)> next) {
  action.onEnd = [undo = action.onEnd, next](bool broken) {
    if (undo) undo(broken);
    next(broken);
  };
}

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

void Fighter::AddStatus(MyActionType type, float seconds) {
  AddStatus(Filled<StatusActionEntity>([&](auto& it) {
              it.ActionType = type;
              it.UseGlobalEffect = true;
            }),
            seconds);
}

bool Fighter::IsProofAgainst(MyActionType type) const {
  if (type == Type::Stun && Doing(Type::SuperArmor)) return true;
  return std::ranges::any_of(self.ActionHandler->Actions, [&](auto& action) {
    auto shield = action.template As<ShieldActionEntity>();
    return shield && shield->FilterStatusList.contains(type);
  });
}

// What a new one takes over from the running one of its id: the steps that it counts, and when it hurts next.
static int32_t Renew(ActionEntity& record, const Action& before) {
  if (auto* tiers = dynamic_cast<TierStatusActionEntity*>(&record))
    tiers->Tier = std::min(tiers->MaxTier, before.record.To<TierStatusActionEntity>().Tier + 1);
  if (auto* steps = dynamic_cast<StepCountActionEntity*>(&record))
    steps->Step = before.record.To<StepCountActionEntity>().Step + 1;
  return before.nextDamageTime;
}

Action* Fighter::ApplyAction(int32_t actionId, Fighter& source, Vector3 from, const WeaponBody* with) {
  auto record = NewAction(actionId);
  if (IsProofAgainst(record->ActionType)) return nullptr;
  if (auto push = record.As<KnockBackActionEntity>()) {
    if (!CanBeMoved()) return nullptr;
    push->Pos = Pos();
    push->Dir = Distance(from, Pos()) > 0.01f ? Towards(from, Pos()) : Ahead(source.Rot());
    auto& action = StartAction(push);
    MoveAlongPath(action, [push](float seconds) { return PoseAt(*push, seconds); });
    return &action;
  }
  if (auto chance = record.As<ActionListInActionEntity>()) {  // one of several
    EndAction(StartAction(chance).Cookie(), false);
    return ApplyAction(match.RandomId(chance->ActionList, chance->RateList), source, from, with);
  }
  if (auto gain = record.As<PassiveBuffActionEntity>()) {
    EndAction(StartAction(gain).Cookie(), false);
    self.AddHp(gain->Hp, gain->ChangeHpType, gain->HpToExp);
    self.AddAnger(gain->Anger, true);
    if (gain->Exp != 0) self.SetExp(self.Exp + gain->Exp);
    self.AddLevel(gain->Level);
    return nullptr;
  }
  if (record.As<CoveredActionEntity>() && !weapon) return nullptr;
  int32_t tickTime = 0;
  for (auto& running : List(self.ActionHandler->Actions)) {
    auto* before = running->ActionId == actionId ? FindAction(running->Cookie) : nullptr;
    if (!before) continue;
    tickTime = Renew(*record, *before);
    // It begins anew, unless the new one ends it by the table: then its effects go on.
    if (StateMutexManager::GetBehaviour(before->Type(), record->ActionType) == ActionBehaviour::Paral)
      EndAction(before->Cookie());
  }
  if (auto cover = record.As<CoveredActionEntity>()) return &weapon->Cover(cover);
  if (auto steps = record.As<StepCountActionEntity>()) {
    auto& action = StartAction(steps, steps->Time);
    if (steps->Step < steps->MaxStep) return &action;
    EndAction(action.Cookie(), false);
    return ApplyAction(steps->StepEndAction, source, from, with);
  }
  if (auto level = record.As<AdditionPropLevelActionEntity>()) {
    auto& action = StartAction(level, level->Time);
    self.SetActionProp(action.Cookie(), *NumericalManager::GetLevelProp(level->Level, "_" + level->LevelType));
    action.onEnd = [this, cookie = action.Cookie()](bool) { self.RemoveActionProp(cookie); };
    return &action;
  }
  if (auto fading = record.As<AdditionPropActionEntity>()) return &WearOff(fading);
  if (auto tie = record.As<SyncStatusActionEntity>()) return &Share(tie, source);
  if (auto levels = record.As<ScaleActionEntity>()) {
    auto& action = StartAction(levels, levels->Time);
    self.AddAdditionLevel(levels->ScaleLevel);
    action.onEnd = [this, levels](bool) { self.AddAdditionLevel(-levels->ScaleLevel); };
    return &action;
  }
  if (auto hiding = record.As<HideWeaponActionEntity>()) {
    auto& action = StartAction(hiding, hiding->Time);
    self.RemoveWeaponProp();
    action.onEnd = [this](bool) {
      if (weapon) self.SetWeaponProp(weapon->self.PropDict);
    };
    return &action;
  }
  return &Undergo(record.As<StatusActionEntity>(), source, with, tickTime);
}

// Health that the other gains is his, too, and the other gets his anger.
Action& Fighter::Share(const Ref<SyncStatusActionEntity>& tie, Fighter& other) {
  tie->SourceInfo.Id = other.Id();
  other.self.OnUnlimitedHpUpdated.Add(tie.get(), [this](auto&, int32_t hp, ChangeHpType how, bool toExp) {
    if (hp > 0 && how != ChangeHpType::HpTransfer) self.AddHp(hp, ChangeHpType::HpTransfer, toExp);
  });
  self.OnAddAnger.Add(tie.get(), [&other](auto&, int32_t anger) {
    if (anger > 0) other.self.AddAnger(anger, false);
  });
  auto& action = StartAction(tie);
  action.onEnd = [this, tie, &other](bool) {
    other.self.OnUnlimitedHpUpdated.RemoveAll(tie.get());
    self.OnAddAnger.RemoveAll(tie.get());
  };
  return action;
}

// It changes him less and less, until it has come to its end.
Action& Fighter::WearOff(const Ref<AdditionPropActionEntity>& fading) {
  auto& action = StartAction(fading);
  action.onStep = [this, fading, share = -1.f](float seconds) mutable {
    if (std::exchange(share, fading->PercentAt(seconds)) == share) return share == fading->TargetPercent;
    PropMap props = Empty;
    NumericalManager::CalcPercentProp(fading->LevelType, fading->MinLevel, fading->MaxLevel, share, props);
    self.SetAdditionActionProp(fading->LevelType, fading->Cookie, props);
    return false;
  };
  action.onEnd = [this, fading](bool) { self.RemoveAdditionActionProp(fading->LevelType, fading->Cookie); };
  return action;
}

Action& Fighter::Undergo(const Ref<StatusActionEntity>& status, Fighter& source, const WeaponBody* with,
                         int32_t tickTime) {
  status->SourceInfo.Id = source.Id();
  status->SourceProp = PropsOf(source, with);
  auto charging = status.As<ChargeProtectActionEntity>();
  if (auto shield = status.As<ProtectActionEntity>(); shield && !charging) shield->CurValue = shield->ProtectValue;
  if (auto lent = status.As<SpecialWeaponActionEntity>()) {
    ReceiveGear(lent->WeaponClassId);
    lent->WeaponId = weapon->Id();
  }
  float time = Formula::GetTime(status->SourceProp, status->ActionType, status->Time, 1);
  auto& action = AddStatus(status, time);
  if (auto tick = status.As<TickDamageActionEntity>()) {
    action.nextDamageTime = tickTime > 0 ? tickTime : match.Now() + ToMilliseconds(tick->IntervalTime);
    action.onStep = [this, tick, &source, &next = action.nextDamageTime](float) {
      if (match.Now() < next) return false;
      next += ToMilliseconds(tick->IntervalTime);
      TakeBlow({source, SkillOf(tick->SkillId), tick->HitTriggerIndex, Pos()});
      return false;
    };
  }
  if (auto pull = status.As<AttractedActionEntity>())
    action.onStep = [this, pull, &source](float) {
      Vector3 center = source.Pos() + source.Rot() * pull->CenterOffset;
      float gap = Distance(Pos(), center);
      MoveBy(Towards(Pos(), center) * std::min(gap, PullSpeed(*pull, gap, 1) * kStepTime));
      if (gap < pull->CenterRadius) EndAction(pull->Cookie, false, EndInfoHere());
      return false;
    };
  if (charging)
    action.onStep = [this, charging, charged = 0](float seconds) mutable {  // as the clients show it
      int32_t now = ClampTo<int32_t>(charging->ChargedAt(seconds)), most = charging->MaxProtectValue;
      if (charging->CurValue >= most || now <= charged) return false;
      charging->CurValue = std::min(most, charging->CurValue + now - std::exchange(charged, now));
      self.SetActionShield(charging->Cookie, charging->CurValue);
      return false;
    };
  if (auto lent = status.As<SpecialWeaponActionEntity>())
    AddOnEnd(action, [this, &arm = *weapon](bool) { match.Remove(arm); });
  if (auto other = status.As<TransferSkillActionEntity>())
    action.onStep = [this, other, time](float seconds) {
      if (seconds + kStepTime >= time) EndAction(other->Cookie, false, EndInfoHere());  // whose effect needs the place
      return false;
    };
  auto setsOff = [this, &source](int32_t skill) {
    if (skill > 0) match.After(0, [&source, skill, at = Pos()] { source.SetOffSkill(skill, at); });
  };
  if (auto first = status.As<SkillOnStartActionEntity>()) setsOff(first->SkillId);
  if (auto last = status.As<SkillOnEndActionEntity>())
    AddOnEnd(action, [=](bool broken) { setsOff(broken ? last->BreakSkillID : last->SkillId); });
  if (auto bomb = status.As<CountDownActionEntity>())
    AddOnEnd(action, [=](bool broken) { setsOff(broken ? bomb->BreakSkillID : bomb->SkillId); });
  if (auto last = status.As<EndActionOnStatusActionEntity>(); last && last->ActionOnEnd > 0)
    AddOnEnd(action, [this, last, &source](bool broken) {
      if (broken && !last->DoActionWhileBreak) return;
      match.After(0, [this, last, &source] {
        if (Alive()) ApplyAction(last->ActionOnEnd, source, source.Pos());
      });
    });
  return action;
}

// Some kinds of damage wear a shield less than others, or go through it.
int32_t Fighter::ReduceByShield(int32_t damage, const Blow& blow) {
  auto type = blow.Hit().DamageType;
  Ref<ProtectActionEntity> shield;
  for (auto& action : self.ActionHandler->Actions)
    if (auto one = action.As<ProtectActionEntity>(); one && one->CurValue > 0 && !one->ExcludeDamageType.contains(type))
      shield = one;
  if (!shield) return damage;
  int32_t wear = Formula::SHIELD_DAMAGE(damage, blow.Props(), type);
  int32_t taken = std::min(wear, shield->CurValue);
  self.SetActionShield(shield->Cookie, shield->CurValue -= taken);
  match.Announce<FilterDamageMsg>(MsgType::GAME_FILTER_DAMAGE, [&](auto& msg) {
    msg.SourceId = Id();
    msg.ActionCookie = shield->Cookie;
    msg.DamageValue = taken;
  });
  if (shield->CurValue == 0) EndAction(shield->Cookie);
  return taken == wear ? 0 : damage - static_cast<int32_t>(int64_t{damage} * taken / wear);
}

int32_t Fighter::SkillIn(int32_t slot) const {
  for (auto& action : self.ActionHandler->Actions)
    if (auto other = action.As<TransferSkillActionEntity>(); other && other->NextSkillIndex == slot)
      return other->NextSkillId;
  return info.GetSkill(slot);
}

// Who can be reborn only plays dead, once, and rises with some of his health.
bool Fighter::StartReborn(const Blow* blow) {
  constexpr float kFalls = 2.2f, kLies = 0.8f;
  constexpr int32_t kStone = 1223;
  auto* hope = Doing(Type::Reborn);
  if (!hope) return false;
  int32_t health = hope->record.To<RebornActionEntity>().RebornHP;
  EndAll();
  AddStatus(Filled<FakeDieStartActionEntity>([&](auto& it) {
              it.UseDefTrigger = true;
              it.TriggerID = kStone;
              it.HitDir = blow ? Towards(blow->from, Pos()) : -Ahead(Rot());
            }),
            kFalls)
      .onEnd = [this, health](bool) {
    match.After(0, [this, health] {
      StartAction<FakeDieActionEntity>([&](auto& it) { it.RebornHP = health; }, kLies).onEnd = [this, health](bool) {
        self.SetHp(health, ChangeHpType::None, false);
      };
    });
  };
  return true;
}

}  // namespace sim
