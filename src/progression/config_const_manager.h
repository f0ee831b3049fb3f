/*
 * Code registers a function under a name, and GetInt runs it anew on each lookup, so the result
 * follows the current state.
 */
#pragma once
// Numbers that tables name and code provides.

#include <functional>
#include <string_view>

#include "core/containers.h"
#include "core/log.h"

struct ConfigConstManager {
  static void SetIntFun(Text name, std::function<int()> provider) { ourProviders[name] = std::move(provider); }
  static int GetInt(std::string_view name) {
    if (auto* provider = ourProviders.Find(name)) return (*provider)();
    LogUtils::Error("ConfigConstManager.GetInt({}) not found", name);
    // An unknown name yields 0 once the error is logged, so the caller can't tell it from a real
    // 0.
    return 0;
  }
  static void EnsureExist(std::string_view name) {
    if (!ourProviders.contains(name)) LogUtils::Error("ConfigConstManager.EnsureExist({}) not found", name);
  }

 private:
  static inline Map<Text, std::function<int()>> ourProviders;
};
