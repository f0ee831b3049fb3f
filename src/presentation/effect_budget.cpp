#include "presentation/effect_budget.h"

#include "engine/register_component.h"

REGISTER_COMPONENT(LodLimited)

ERenderLimiter& ERenderLimiter::Instance() {
  static ERenderLimiter limiter;
  return limiter;
}

void ERenderLimiter::OnAdd(int32_t refCount) { myCount += refCount; }
void ERenderLimiter::OnRem(int32_t refCount) { myCount -= refCount; }

int32_t ERenderLimiter::GetAllowState() const {
  // For each Level: how much of the budget is taken when a new effect shows less, and when only what matters.
  constexpr int32_t LEVEL_DATA[3][2] = {{12, 17}, {8, 12}, {5, 8}};
  auto& [less, least] = LEVEL_DATA[std::clamp(Level, 0, 2)];
  if (myCount < less) return 0;
  if (myCount < least) return 1;
  return 2;
}

void LodLimited::Enabled() {
  myLastRefCount = 0;
  if (myObjects.IsAbsent() || myRefCounts.IsAbsent()) return;  // The template limits nothing.
  if (myObjects.size() != 3 || myRefCounts.size() != 3) return LogUtils::Error("the LodLimited params error!!!");
  // The more the effect may show, the more of the budget it takes.
  auto state = static_cast<size_t>(ERenderLimiter::Instance().GetAllowState());
  myLastRefCount = myRefCounts[state];
  ERenderLimiter::Instance().OnAdd(myLastRefCount);
  // The first of the three objects is always shown, and the last one only while few effects run.
  for (size_t i = 0; i < 3; ++i)
    if (myObjects[i]) myObjects[i]->SetActive(i < 3 - state);
}

void LodLimited::Disabled() { ERenderLimiter::Instance().OnRem(myLastRefCount); }
