#pragma once
// Text assets by their path. Who really loads them is set at start by the layer that knows packages.

#include <functional>
#include <string_view>

#include "core/containers.h"

struct ResouceUtils {
  // Gives an absent text when there is no such file.
  using Loader = std::function<Text(std::string_view path)>;
  static inline Loader AssetLoader;    // from the asset packages
  static inline Loader AppFileLoader;  // of the files that come with the app

  static Text LoadText(std::string_view path) { return AssetLoader ? AssetLoader(path) : Text(); }
  static Text LoadAppFile(std::string_view name) { return AppFileLoader ? AppFileLoader(name) : Text(); }
  // Its lines without the empty ones; throws when the asset is missing.
  static List<Text> LoadLines(std::string_view path);
};

// The lines of a text, ended by LF or CR LF; the views point into the text.
template <class F>
void ForEachLine(std::string_view text, F&& line) {
  if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
  while (!text.empty()) {
    auto end = text.find('\n');
    auto lineText = text.substr(0, end);
    text.remove_prefix(end == text.npos ? text.size() : end + 1);
    if (lineText.ends_with('\r')) lineText.remove_suffix(1);
    line(lineText);
  }
}
