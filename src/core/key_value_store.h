#pragma once
// The device's store of small settings: whole numbers, fractions and texts by key. Any thread may use it.

#include <filesystem>
#include <string_view>

#include "core/containers.h"

struct KeyValueStore {
  static bool Has(std::string_view key);
  // The fallback is given for a key that is missing or holds something else.
  static int32_t GetInt(std::string_view key, int32_t fallback = 0);
  static float GetFloat(std::string_view key, float fallback = 0);
  static Text GetText(std::string_view key, std::string_view fallback = "");

  static void SetInt(std::string_view key, int32_t value);
  static void SetFloat(std::string_view key, float value);
  static void SetText(std::string_view key, std::string_view value);
  static void Delete(std::string_view key);

  // Writes what has changed since the last save. False when that fails, which the log tells; the next save tries again.
  static bool Save();

  // Works on this file from now on, or in memory only if the path is empty. Without a call it is settings.json in the
  // user's data folder. What wasn't saved is dropped.
  static void Open(std::filesystem::path file);
};

// Where the client keeps what it writes.
std::filesystem::path UserDataFolder();
