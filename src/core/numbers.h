#pragma once
// Conversions and divisions that are defined for every value, and a sort that survives every comparison.

#include <algorithm>
#include <concepts>
#include <cstdint>
#include <functional>
#include <limits>
#include <numeric>
#include <utility>
#include <vector>

#include "core/error.h"

// Converts a number: a fraction is cut toward zero, and what is beyond the type's range becomes its end. NaN becomes 0.
template <std::integral T, class From>
constexpr T ClampTo(From value) {
  using Limits = std::numeric_limits<T>;
  if constexpr (std::is_integral_v<From>) {
    if (std::cmp_less(value, Limits::min())) return Limits::min();
    if (std::cmp_greater(value, Limits::max())) return Limits::max();
  } else {
    if (value != value) return 0;  // only true for NaN
    if (value <= static_cast<From>(Limits::min())) return Limits::min();
    if (value >= static_cast<From>(Limits::max())) return Limits::max();
  }
  return static_cast<T>(value);
}

// The quotient cut toward zero. Throws for a divisor of 0. The smallest number divided by -1 gives the largest one.
template <std::integral T>
T Divide(T value, std::type_identity_t<T> by) {
  if (by == 0) throw AccessError("division by zero");
  if constexpr (std::is_signed_v<T>)
    if (by == -1)
      return value == std::numeric_limits<T>::min() ? std::numeric_limits<T>::max() : static_cast<T>(-value);
  return static_cast<T>(value / by);
}
template <std::integral T>
T Remainder(T value, std::type_identity_t<T> by) {  // has the sign of `value`
  if (by == 0) throw AccessError("division by zero");
  if constexpr (std::is_signed_v<T>)
    if (by == -1) return 0;
  return static_cast<T>(value % by);
}

// Sorts a list and keeps the order of equal items. A comparison that contradicts itself gives some order, where the
// standard library's sort could crash. One that throws leaves the list as it was.
template <class Items, class Less>
void Sort(Items& items, Less less) {
  // A merge sort of the items' indices: runs of `width` sorted ones are merged into runs of twice that width.
  std::vector<uint32_t> order(items.size()), merged(items.size());
  std::iota(order.begin(), order.end(), 0u);
  for (size_t width = 1; width < order.size(); width *= 2) {
    for (size_t start = 0; start < order.size(); start += 2 * width) {
      size_t middle = std::min(start + width, order.size());
      size_t end = std::min(start + 2 * width, order.size());
      size_t left = start, right = middle;
      for (size_t i = start; i < end; ++i) {
        bool takeRight = left == middle;
        if (!takeRight && right < end)
          takeRight = less(std::as_const(items)[order[right]], std::as_const(items)[order[left]]);
        merged[i] = takeRight ? order[right++] : order[left++];
      }
    }
    order.swap(merged);
  }
  std::vector<typename Items::value_type> sorted;
  sorted.reserve(order.size());
  for (uint32_t index : order) sorted.push_back(std::move(items[index]));
  std::move(sorted.begin(), sorted.end(), items.begin());
}
template <class Items>
void Sort(Items& items) {
  Sort(items, std::less<>());
}
