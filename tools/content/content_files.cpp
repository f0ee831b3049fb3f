#include "tools/content/content_files.h"

#include <fmt/format.h>

#include <fstream>
#include <map>
#include <set>
#include <sstream>

#include "core/error.h"

namespace fs = std::filesystem;

static std::string ReadFile(const fs::path& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) throw AccessError("can't read " + path.string());
  return (std::ostringstream() << file.rdbuf()).str();
}

static std::string KeyOf(const std::string& row) {
  return row.starts_with('"') ? row.substr(1, row.find("\",") - 1) : row.substr(0, row.find(','));
}

bool IsFolderToJoin(const fs::path& path) {
  return (path.extension() == ".csv" || path.extension() == ".txt") && fs::is_directory(path);
}

std::string ReadContent(const fs::path& path) {
  if (!IsFolderToJoin(path)) return ReadFile(path);
  const int headLines = path.extension() == ".csv" ? 2 : 0;
  std::string head, rows;
  std::map<std::string, fs::path> keys;
  for (auto& file : std::set<fs::path>(fs::directory_iterator(path), {})) {
    std::istringstream lines(ReadFile(file));
    std::string own;
    int count = 0;
    for (std::string line; std::getline(lines, line);) {
      if (line.empty() || line.starts_with('#')) continue;
      if (count++ < headLines) {
        own += line + '\n';
        continue;
      }
      if (auto [first, added] = keys.emplace(KeyOf(line), file.filename()); !added)
        throw AccessError(fmt::format("{}: {} is in {} already", file.string(), first->first, first->second.string()));
      rows += line + '\n';
    }
    if (!head.empty() && own != head) throw AccessError(file.string() + " has other columns than the files before it");
    head = own;
  }
  return head + rows;
}
