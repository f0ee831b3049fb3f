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

  // Writes the changes since the last flush; the old file stays whole until the new one is. A failure is
  // logged, and the next flush tries again.
  static bool Save();

  // Works on this file from now on, or in memory only without one; until then on settings.json in the
  // user's data folder. What wasn't flushed is dropped.
  static void Open(std::filesystem::path file);
};

// Where the client keeps what it writes.
std::filesystem::path UserDataFolder();
