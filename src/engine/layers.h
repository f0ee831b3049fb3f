#pragma once
// Node::layer by name: which cameras and rays see a node. Names are numbered as they come up.

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct Layers {
  static constexpr int32_t kTransparent = 1;
  // A name that isn't known yet becomes a new layer.
  static int32_t NumberOf(std::string_view name) {
    static std::vector<std::string> names{"Default", "Transparent"};
    auto found = std::find(names.begin(), names.end(), name);
    if (found == names.end()) found = names.emplace(found, name);
    return static_cast<int32_t>(found - names.begin());
  }
  static uint32_t Bit(int32_t layer) { return 1u << (layer & 31); }
  static uint32_t Mask(std::initializer_list<std::string_view> names) {
    uint32_t mask = 0;
    for (auto name : names) mask |= Bit(NumberOf(name));
    return mask;
  }
};
