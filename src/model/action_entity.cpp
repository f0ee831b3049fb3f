#include "model/action_entity.h"

#include "core/log.h"
#include "core/math_utils.h"
#include "core/numbers.h"
#include "core/time_manager.h"
#include "model/character_actions.h"
#include "model/game.h"
#include "model/object_actions.h"
#include "model/status_actions.h"

HandlerPointer::Anchor::~Anchor() {
  if (myEnd) myEnd->handler = nullptr;
}

// All pointers to one handler share a small record that leads to it, the `End` of its anchor. When the handler goes,
// that record is emptied, and with it all the pointers.
HandlerPointer& HandlerPointer::operator=(ActionHandler* handler) {
  if (!handler) {
    myEnd = nullptr;
    return *this;
  }
  auto& end = handler->Anchor.myEnd;
  if (!end) end = New<Anchor::End>();
  end->handler = handler;
  myEnd = end;
  return *this;
}

ActionHandler* HandlerPointer::operator->() const {
  if (!get()) throw AccessError("Handler == null");
  return get();
}

Game& ActionEntity::Game() const { return *Handler->Entity->Game(); }
int64_t ActionEntity::StartTime() const { return Game().ToAbsoluteTime(RelativeStartTime); }
float ActionEntity::SecondsSinceStart() const { return TimeManager::CalcTimeElapsed(StartTime()); }

PropMap StatusActionEntity::Props() const { return ToPropDict(PropKeys, PropValues); }
// A status that has come several times over has so many tiers, each of which gives the properties once more.
PropMap TierStatusActionEntity::Props() const {
  PropMap props = StatusActionEntity::Props();
  for (auto& [key, value] : props) value *= Tier;
  return props;
}

// Steps count from 1, and 0 stands for the first one, too. Beyond the ends of the list its first or last action holds.
int32_t StepStatus::GetAction(int32_t step) const {
  int64_t index = int64_t{step > 0 ? step - 1 : step} - StartIndex;
  return ActionList[static_cast<size_t>(MathUtils::Clamp<int64_t>(0, ActionList.Count() - 1, index))];
}

PropMap WeaponChargeActionEntity::Props() const { return ToPropDict(PropKeys, PropValues); }
// What the weapon gives when it is charged by this share, from 0 to 1.
PropMap WeaponChargeActionEntity::PropsAt(float percent) const {
  percent = MathUtils::Clamp(0.f, 1.f, percent);
  PropMap props = Props();
  // All properties grow with the charge, except for the speed: the skill gives it whole.
  props.erase(PropType::Speed);
  for (auto& [key, value] : props) value = ClampTo<int32_t>(static_cast<float>(value) * percent);
  if (auto* speed = SkillPropDict.Find(PropType::WeaponChargeAdditionSpeed)) props[PropType::Speed] = *speed;
  return props;
}

// A revival that gives less than 1 point of health leaves it as it is.
int32_t ReliveActionEntity::HpAfter(int32_t hp, int32_t maxHp) const {
  int32_t target = Hp + ClampTo<int32_t>(HpPercent * static_cast<float>(maxHp));
  return target >= 1 ? std::max(hp, target) : hp;
}
// A part of the experience is lost, but nobody falls below MinExp by it.
int32_t ReliveActionEntity::ExpAfter(int32_t exp) const {
  return exp > MinExp ? std::max(MinExp, ClampTo<int32_t>(static_cast<float>(exp) * ExpPercent)) : exp;
}

// What share of its properties the addition gives after `time` seconds, from 0 to 1. The share goes from StartPercent
// to TargetPercent.
float AdditionPropActionEntity::PercentAt(float time) const {
  auto [low, high] = std::minmax(StartPercent, TargetPercent);
  if (Speed <= 0) return high;  // A share that doesn't change is the larger one from the start.
  float change = time * Speed;
  return MathUtils::Clamp(low, high, StartPercent > TargetPercent ? StartPercent - change : StartPercent + change);
}

// Returns false for a seat that the mount doesn't have, or that is taken.
bool BeenRideActionEntity::AddRider(int32_t seat, int32_t id, int32_t cookie) {
  if (!RiderIds.HasIndex(seat) || !RideActionCookies.HasIndex(seat)) {
    LogUtils::Error("AddRider, seat not exist, seat: {} beenRideCharacter: {}", seat, Handler->Entity->_ClassID);
    return false;
  }
  auto seatIndex = static_cast<size_t>(seat);
  if (RiderIds[seatIndex] >= 1) {
    LogUtils::Error("AddRider duplicate, seat: {}", seat);
    return false;
  }
  RiderIds[seatIndex] = id;
  RideActionCookies[seatIndex] = cookie;
  OnSeatUpdated(*this);
  return true;
}
void BeenRideActionEntity::RemoveRider(int32_t seat, int32_t riderId) {
  if (!RiderIds.HasIndex(seat) || RiderIds[static_cast<size_t>(seat)] != riderId) return;
  RiderIds[static_cast<size_t>(seat)] = 0;  // The seat's cookie stays, but only counts while somebody sits there.
  OnSeatUpdated(*this);
}
