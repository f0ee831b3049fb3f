#pragma once
// Where many effects come together, the later ones show less of themselves, so that frames stay quick.

#include "core/containers.h"
#include "engine/node.h"

// How much of the effects is shown: each takes its weight of a common budget while it is there.
class ERenderLimiter {
 public:
  static ERenderLimiter& Instance();
  int32_t Level = 0;  // 0 for the largest budget, 2 for the smallest; QualityAdjust sets it by the player's settings
  int32_t CurrentCount() const { return myCount; }
  void OnAdd(int32_t refCount);
  void OnRem(int32_t refCount);
  int32_t GetAllowState() const;  // what a new effect may show: 0 everything, 1 less, 2 only what matters

 private:
  int32_t myCount = 0;
};

// Shows as many of its three parts as the budget allows when it appears; the first is the most essential.
class LodLimited : public Component {
 public:
  void Enabled() override;
  void Disabled() override;
  COMPONENT(LodLimited, Component, myObjects, myRefCounts)

 private:
  List<Weak<Node>> myObjects;
  List<int32_t> myRefCounts;  // what it takes of the budget in each state
  int32_t myLastRefCount = 0;
};
