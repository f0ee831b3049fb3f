#pragma once
// How long a name is for its limit, and the sum of two maps of amounts.

#include <string_view>

#include "core/containers.h"
#include "core/numbers.h"

struct CommonUtils {
  // The length of a text for limits of names: 1 for a Latin letter, 2 for a Chinese character, 4 for a smiley.
  static int GetByteCount(std::string_view text);

  // Adds the amounts of `source` to those of `target`.
  template <class K>
  static void MergeIntDict(Map<K, int32_t>& target, const Map<K, int32_t>& source) {
    if (target.IsAbsent()) {
      target = source;
    } else {
      for (auto& [key, amount] : source) target[key] = ClampTo<int32_t>(int64_t{target[key]} + amount);
    }
  }
};
