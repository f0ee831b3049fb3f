#pragma once
// Loads text assets by their path. The layer that knows the asset packages sets at start how that is done.

#include <functional>
#include <string_view>

#include "core/containers.h"

struct ResouceUtils {
  // Absent when there is no such file.
  using Loader = std::function<Text(std::string_view path)>;
  static inline Loader AssetLoader;    // from the asset packages
  static inline Loader AppFileLoader;  // of the files that come with the app

  static Text LoadText(std::string_view path) { return AssetLoader ? AssetLoader(path) : Text(); }
  static Text LoadAppFile(std::string_view name) { return AppFileLoader ? AppFileLoader(name) : Text(); }
  // The lines of an asset without the empty ones. Throws when it is missing.
  static List<Text> LoadLines(std::string_view path);
};
