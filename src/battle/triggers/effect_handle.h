#pragma once
// Running effects as their users know them. Instances are pooled and lent to others once they have ended, so nobody
// keeps their nodes: a TriggerRun names one run and goes dead at its end, an EffectHandle also ends what it holds.
//
//   EffectHandle myIdleEffect;
//   myIdleEffect = TriggerManager::ExecuteTrigger(myIdlePrefab, node, node);  // ends the one before
//   myEffects.Add(TriggerManager::ExecuteTrigger(id, node, target, node, TriggerParams::Of({{"duration", 3}})));
//   myIdleEffect.End();                                                      // or simply goes with its owner

#include <initializer_list>
#include <optional>
#include <string_view>
#include <variant>

#include "core/containers.h"
#include "core/ref.h"
#include "core/vector.h"

class Node;
class TriggerInfo;

// The parameters of a run. Whoever starts others with his own shares them: they see his later changes.
class TriggerParams : public RefCounted {
 public:
  using Value = std::variant<bool, int32_t, int64_t, float, Vector3, Quaternion, Text, Weak<Node>>;
  static Ref<TriggerParams> Of(std::initializer_list<std::pair<std::string_view, Value>> entries = {});

  void Set(std::string_view key, Value value);
  const Value* Find(std::string_view key) const { return myValues.Find(key); }
  template <class T>
  std::optional<T> Get(std::string_view key) const {  // a value of another type throws
    const Value* value = Find(key);
    return value ? std::optional<T>(std::get<T>(*value)) : std::nullopt;
  }

 private:
  Map<Text, Value> myValues;
};

// One run of an effect, from its start to the end of its fade-out.
class TriggerRun {
 public:
  TriggerRun() = default;
  TriggerRun(std::nullptr_t) {}
  TriggerInfo* get() const;  // null once the run is over
  TriggerInfo* operator->() const;
  explicit operator bool() const { return get() != nullptr; }
  Node* GetNode() const;                                // root of the effect; null once the run is over
  bool WasStarted() const { return myRunNumber != 0; }  // true also when the run is over
  void End(bool immediate = false) const;               // nothing happens once the run is over
  bool operator==(const TriggerRun& other) const { return get() == other.get(); }

 private:
  friend class TriggerInfo;
  Weak<TriggerInfo> myInfo;
  uint32_t myRunNumber = 0;
};

// None, one or several runs, which are ended when it is ended, replaced or destroyed. Moving it hands them on.
class EffectHandle {
 public:
  EffectHandle() = default;
  EffectHandle(TriggerRun run) { Add(run); }
  EffectHandle(EffectHandle&& other) noexcept : myRuns(std::exchange(other.myRuns, {})) {}
  EffectHandle& operator=(EffectHandle&& other) noexcept;
  ~EffectHandle() { End(); }

  TriggerRun Add(TriggerRun run);  // returns the same run
  void Add(EffectHandle&& other);
  void End(bool immediate = false);    // `immediate`: without the fade-outs; the handle is empty afterwards
  void LetRunOn() { myRuns.clear(); }  // forgets the runs without ending them

  explicit operator bool() const { return bool(First()); }
  TriggerRun First() const;       // the oldest run that isn't over; a dead one if there is none
  List<TriggerRun> Runs() const;  // all runs that aren't over
  void SetSpeedScale(float scale) const;

 private:
  List<TriggerRun> myRuns;
};
