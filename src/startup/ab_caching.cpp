#include "startup/ab_caching.h"

#include <sys/stat.h>

#include <ctime>
#include <filesystem>

#include "core/codec.h"
#include "core/log.h"
#include "engine/files.h"

namespace fs = std::filesystem;

namespace {

// Sets `length` and `lastWriteTime` to what they are now. The length of a missing file stays 0.
void ReadFileState(ABCaching::ABFile& file) {
  struct stat state{};
  if (stat(ABUtil::ABFileName2CachePath(file.name).c_str(), &state) != 0) return;
  std::tm local{};
  localtime_r(&state.st_mtime, &local);
  char time[32];
  std::strftime(time, sizeof time, "%Y-%m-%d_%H:%M:%S", &local);
  file.lastWriteTime = time;
  file.length = state.st_size;
}

}  // namespace

void ABCaching::Init() {
  std::error_code ignored;  // A failure shows when the first package is written.
  fs::create_directories(ABUtil::CacheABPath(), ignored);
}

void ABCaching::CleanCache() {
  std::error_code ignored;
  fs::remove_all(ABUtil::CacheABPath(), ignored);
}

ABMetaNodes ABCaching::Read() {
  ABMetaNodes nodes{Empty};
  Text text = Files::Read(ABUtil::CacheCfgPath());
  if (text.IsAbsent()) return nodes;
  Guard([&] {
    ABCacheCfg index;
    Codec<ABCacheCfg>::FromJson(Json::Parse(text, ABUtil::CacheCfgFile), index);
    for (auto& file : index.myFiles)
      if (CheckFileValid(file)) nodes[file.name] = {file.name, file.hash};
  });
  return nodes;
}

bool ABCaching::CheckFileValid(const ABFile& file) {
  ABFile present{file.name};
  // Another name could lead out of the cache. Its length stays 0.
  if (ABUtil::IsPackageName(file.name)) ReadFileState(present);
  return present.length > 0 && present.length == file.length && present.lastWriteTime == file.lastWriteTime;
}

bool ABCaching::Save(const ABMetaNodes& nodes) {
  if (nodes.empty()) {
    ABUtil::SafeDelete(ABUtil::CacheCfgPath());  // An empty cache has no index.
    return true;
  }
  ABCacheCfg index;
  for (auto& [name, node] : nodes) {
    ABFile file{name, node.hash};
    ReadFileState(file);
    if (file.length == 0) return false;  // The package's file is missing.
    index.myFiles.push_back(file);
  }
  return ABUtil::SafeWrite(ABUtil::CacheCfgPath(), Codec<ABCacheCfg>::ToJson(index).ToString(/*indented=*/true));
}
