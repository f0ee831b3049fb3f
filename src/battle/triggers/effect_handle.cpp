#include "battle/triggers/effect_handle.h"

#include "battle/triggers/base_trigger.h"

Ref<TriggerParams> TriggerParams::Of(std::initializer_list<std::pair<std::string_view, Value>> entries) {
  auto params = New<TriggerParams>();
  for (auto& [key, value] : entries) params->Set(key, value);
  return params;
}

void TriggerParams::Set(std::string_view key, Value value) { myValues[Text(key)] = std::move(value); }

// The instance may serve another run by now, which has another number.
TriggerInfo* TriggerRun::get() const {
  auto* info = myInfo.get();
  return info && myRunNumber != 0 && info->myRunNumber == myRunNumber ? info : nullptr;
}

TriggerInfo* TriggerRun::operator->() const { return &*Ptr(get()); }  // throws once the run is over

Node* TriggerRun::GetNode() const { return *this ? get()->node : nullptr; }

void TriggerRun::End(bool immediate) const {
  if (auto* info = get()) info->EndAndDestroy(immediate);
}

EffectHandle& EffectHandle::operator=(EffectHandle&& other) noexcept {
  EffectHandle earlier(std::move(other));
  std::swap(myRuns, earlier.myRuns);
  // `earlier` now holds the runs of before, and ends them as it goes.
  return *this;
}

TriggerRun EffectHandle::Add(TriggerRun run) {
  // Forgets the runs that are over: they equal an empty one.
  myRuns.erase(std::remove(myRuns.begin(), myRuns.end(), TriggerRun()), myRuns.end());
  if (run) myRuns.push_back(run);
  return run;
}

void EffectHandle::Add(EffectHandle&& other) {
  auto runs = std::exchange(other.myRuns, {});
  for (auto& run : runs) Add(run);
}

void EffectHandle::End(bool immediate) {
  auto runs = std::exchange(myRuns, {});  // What ends may use this handle again.
  for (auto& run : runs) run.End(immediate);
}

TriggerRun EffectHandle::First() const {
  for (auto& run : myRuns)
    if (run) return run;
  return {};
}

List<TriggerRun> EffectHandle::Runs() const {
  List<TriggerRun> runs;
  for (auto& run : myRuns)
    if (run) runs.push_back(run);
  return runs;
}

void EffectHandle::SetSpeedScale(float scale) const {
  for (auto& run : Runs())
    if (run) run->SetSpeedScale(scale);
}
