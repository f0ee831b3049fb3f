#pragma once
#include "core/containers.h"

// What a map holds under a key, or an absent value: for lookups that hand out references.
template <class K, class V>
const V& ValueIn(const Map<K, V>& map, std::type_identity_t<K> key) {
  static const V none;
  auto* found = map.Find(key);
  return found ? *found : none;
}
