/*
 * Gives callers one file's bytes, whether the path is a plain file or a folder that stands for a
 * table or list. In a folder, the first two lines of each table are its head, which is put out
 * once above the rows of all files. One map of keys runs through the whole folder, so a key that
 * stands twice within a single file is refused too.
 */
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

// The first cell of a table's row, without its quotation marks, or the whole line of a list.
static std::string KeyOf(const std::string& row) {
  return row.starts_with('"') ? row.substr(1, row.find("\",") - 1) : row.substr(0, row.find(','));
}

bool IsFolderToJoin(const fs::path& path) {
  return (path.extension() == ".csv" || path.extension() == ".txt") && fs::is_directory(path);
}

std::string ReadContent(const fs::path& path) {
  if (!IsFolderToJoin(path)) return ReadFile(path);
  const int headLines = path.extension() == ".csv" ? 2 : 0;  // the types and the names of the columns
  std::string head;
  std::string rows;
  std::map<std::string, fs::path> filesByKey;
  // The set sorts the files by path, since a directory is listed in no fixed order; otherwise the
  // rows could change places between runs.
  for (auto& file : std::set<fs::path>(fs::directory_iterator(path), {})) {
    std::istringstream lines(ReadFile(file));
    std::string ownHead;
    int lineNumber = 0;
    for (std::string line; std::getline(lines, line);) {
      // Skipped before counting, so a remark above the column names doesn't shift the head.
      if (line.empty() || line.starts_with('#')) continue;
      ++lineNumber;
      if (lineNumber <= headLines) {
        ownHead += line + '\n';
        continue;
      }
      auto [known, isNew] = filesByKey.emplace(KeyOf(line), file.filename());
      if (!isNew)
        throw AccessError(fmt::format("{}: {} is in {} already", file.string(), known->first, known->second.string()));
      rows += line + '\n';
    }
    if (!head.empty() && ownHead != head)
      throw AccessError(file.string() + " has other columns than the files before it");
    head = ownHead;
  }
  return head + rows;
}
