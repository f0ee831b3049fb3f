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
  TriggerInfo* get() const;  // none once it is over
  TriggerInfo* operator->() const;
  explicit operator bool() const { return get() != nullptr; }
  Node* GetNode() const;                                // its root; none once it is over
  bool WasStarted() const { return myRunNumber != 0; }  // be it over or not
  void End(bool immediate = false) const;               // does nothing once it is over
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

  TriggerRun Add(TriggerRun run);  // gives it back
  void Add(EffectHandle&& other);
  void End(bool immediate = false);    // with their fade-outs, unless immediate; it is empty afterwards
  void LetRunOn() { myRuns.clear(); }  // they run on by themselves

  explicit operator bool() const { return bool(First()); }
  TriggerRun First() const;       // of those that still run
  List<TriggerRun> Runs() const;  // the same, all of them
  void SetSpeedScale(float scale) const;

 private:
  List<TriggerRun> myRuns;
};
