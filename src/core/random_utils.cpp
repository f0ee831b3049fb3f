#include "core/random_utils.h"

#include <algorithm>
#include <random>

#include "core/date_time.h"
#include "core/log.h"

namespace {
std::mt19937_64& Generator() {
  thread_local std::mt19937_64 generator(std::random_device{}() ^ static_cast<uint64_t>(DateTime::Now().ticks));
  return generator;
}
constexpr float kLeastRange = 0.00001f;  // A smaller one counts as empty.
}  // namespace

void RandomUtils::Seed(uint64_t seed) { Generator().seed(seed); }

int64_t RandomUtils::Below(int64_t count) {
  return count < 1 ? 0 : std::uniform_int_distribution<int64_t>(0, count - 1)(Generator());
}

int32_t RandomUtils::Range(int32_t start, int32_t end) {
  if (end > start) return static_cast<int32_t>(start + Below(int64_t{end} - start));
  LogUtils::Error("RandomUtils Range error, start:{} end:{} val:{}", start, end, start);
  return start;
}

float RandomUtils::Range(float start, float end) {
  return end - start < kLeastRange ? start : start + (end - start) * static_cast<float>(Below(1'000'000)) / 1'000'000;
}

SimpleRandom::SimpleRandom() : SimpleRandom(DateTime::Now().ticks) {}

// The servers draw by the same formula, so that both sides get the same numbers.
int32_t SimpleRandom::Next() {
  uint32_t next = static_cast<uint32_t>(myState) * 1103515245u + 12345u;
  myState = (next & 0x3FFFFFFF) % kStates;
  return static_cast<int32_t>(myState);
}

int32_t SimpleRandom::Range(int32_t min, int32_t max) {
  int64_t range = int64_t{max} - min;
  if (range >= 1) return static_cast<int32_t>(min + Next() % range);
  LogUtils::Error("SimpleRandom.Range range error, min: {}, max: {}", min, max);
  return min;
}

float SimpleRandom::Range(float min, float max) {
  return max - min < kLeastRange ? min : min + (max - min) * static_cast<float>(Range(0, kStates)) / kStates;
}

void WeightRandomSelector::Add(int64_t weight) {
  if (weight < 0) throw AccessError("a weight is below 0");
  mySums.push_back(TotalWeight() + weight);
}

int WeightRandomSelector::SelectIndexByWeight() const {
  if (mySums.empty()) return -1;
  // Each index has as many of the numbers below the total as its weight. When all weigh nothing, Range logs an error
  // and gives 0, and the last index is chosen.
  int64_t number = TotalWeight() > 0 ? RandomUtils::Below(TotalWeight()) : RandomUtils::Range(0, 0);
  auto chosen = std::upper_bound(mySums.begin(), mySums.end(), number);
  return static_cast<int>(std::min(chosen, mySums.end() - 1) - mySums.begin());
}

List<int32_t> WeightRandomSelector::GetAvailableIdList() const {
  List<int32_t> ids{Empty};
  for (size_t i = 0; i < myIds.size(); ++i)
    if (mySums[i] > (i > 0 ? mySums[i - 1] : 0)) ids.push_back(myIds[i]);  // Its weight isn't 0.
  return ids;
}
