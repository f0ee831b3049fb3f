#pragma once
#include <string_view>

// The names of the managers in the order in which config_steps.h loads them, each with a blank behind it. Who knows all
// of them sets it before main: client/config_order.cpp.
struct ConfigOrder {
  static inline std::string_view managers;
};
