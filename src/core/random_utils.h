#pragma once
// Random numbers, and choices by weight. RandomUtils differs from client to client; SimpleRandom gives the same numbers
// on all of them for the same seed.

#include <cstdint>

#include "core/containers.h"

struct RandomUtils {
  // At least `start` and less than `end`. When `end` isn't greater it is `start`, which the form for whole numbers
  // logs.
  static int32_t Range(int32_t start, int32_t end);
  static float Range(float start, float end);
  // 0 to count - 1; 0 for a count of 0 or less.
  static int64_t Below(int64_t count);
  static void Seed(uint64_t seed);  // for tests: fixes what the calling thread gets from now on
};

class SimpleRandom {
 public:
  SimpleRandom();  // The clock is the seed.
  explicit SimpleRandom(int64_t seed) : myState(seed % kStates) {}
  int32_t Next();  // 0 to 999,999
  float NextFloat() { return static_cast<float>(Next()) / kStates; }
  int32_t Range(int32_t min, int32_t max);  // not including max
  float Range(float min, float max);

 private:
  static constexpr int32_t kStates = 1'000'000;
  int64_t myState;
};

// Chooses by weight. Weights that are fewer than the items, or below 0, throw.
class WeightRandomSelector {
 public:
  WeightRandomSelector() = default;
  template <class W>
  explicit WeightRandomSelector(const List<W>& weights) {
    for (auto weight : weights) Add(weight);
  }
  template <class W>
  WeightRandomSelector(List<int32_t> ids, const List<W>& weights) : myIds(std::move(ids)) {
    for (size_t i = 0; i < myIds.size(); ++i) Add(weights[i]);
  }

  int SelectIndexByWeight() const;  // -1 when it has nothing
  int32_t SelectByWeight() const {  // one of the ids; -1 when there are none
    return myIds.empty() ? -1 : myIds[static_cast<size_t>(SelectIndexByWeight())];
  }
  List<int32_t> GetAvailableIdList() const;  // the ids that can be chosen: those with a weight above 0
  int64_t TotalWeight() const { return mySums.empty() ? 0 : mySums.back(); }
  void Add(int64_t weight);  // the weight of the next index

 private:
  List<int32_t> myIds;
  List<int64_t> mySums;  // for each index its weight and all before it
};

// The same over any items.
template <class T>
class WeightRandomSelectorArray {
 public:
  WeightRandomSelectorArray() = default;
  template <class W>
  WeightRandomSelectorArray(List<T> items, const List<W>& weights) : myItems(std::move(items)) {
    for (size_t i = 0; i < myItems.size(); ++i) mySelector.Add(weights[i]);
  }
  const T* SelectByWeight() const {  // null when it has no items
    return myItems.empty() ? nullptr : &myItems[static_cast<size_t>(mySelector.SelectIndexByWeight())];
  }

 private:
  List<T> myItems;
  WeightRandomSelector mySelector;
};
