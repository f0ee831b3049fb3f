#pragma once
// The ground of the match, the time left of a thing as a text, maps that are authored as two lists, and the particles
// of effects.

#include "core/containers.h"
#include "core/date_time.h"
#include "core/numbers.h"
#include "core/vector.h"

class Node;

struct Utils {
  static float GroundHeight();  // of the present match; 0 without one
  static Vector3 ToGround(Vector3 pos) { return {pos.x, GroundHeight(), pos.z}; }  // the point below or above `pos`

  // The time left as a text for players: in days, or else in hours or minutes.
  static Text ExpireTimeToString(DateTime expire, DateTime now);

  // Fills the map with keys[0] and values[0] and so on. Values that are absent or null are left out.
  template <class K, class V>
  static void FillMapByList(const List<K>& keys, const List<V>& values, Map<K, V>& map) {
    map.clear();
    for (size_t i = 0; i < keys.size() && i < values.size(); ++i)
      if (IsPresent(values[i])) map[keys[i]] = values[i];
  }
  // Fills the two lists from the map, sorted by the keys.
  template <class K, class V>
  static void FillListByMapSort(const Map<K, V>& map, List<K>& keys, List<V>& values) {
    keys.clear();
    values.clear();
    for (auto& [key, value] : map)
      if (IsPresent(value)) keys.push_back(key);
    Sort(keys);
    for (auto& key : keys) values.push_back(map.at(key));
  }

  // ---- the particles of a node and of all below it
  static void ParticleScalePrepare(Node& node);  // particles then scale with their parents
  // Makes particles fly `scale` times as far, by letting them live longer.
  static void ScaleParticleDistance(Node& node, float scale);

 private:
  // False for an absent text or container and for a null reference. Other values, as numbers, are always there.
  template <class V>
  static bool IsPresent(const V& value) {
    if constexpr (requires { value.IsAbsent(); })
      return !value.IsAbsent();
    else if constexpr (requires { value.get(); })
      return value.get() != nullptr;
    else
      return true;
  }
};
