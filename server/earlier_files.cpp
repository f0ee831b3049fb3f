/*
 * Finds the files in a folder that begin with the old mark, hands the checked content of each to a
 * caller, or that of its copy, and deletes both on request.
 */
#include "server/earlier_files.h"

#include "core/enctrypt_util.h"
#include "core/log.h"
#include "engine/files.h"

namespace fs = std::filesystem;

// "kept ", the checksum, and a line break stood before the content. The name went into the checksum, too.
static constexpr std::string_view kMark = "kept ";
static constexpr size_t kChecksumSize = 32;
// 5 + 32 + 1 = 38 bytes, so the content begins at offset 38.
static constexpr size_t kHeadSize = kMark.size() + kChecksumSize + 1;
static constexpr std::string_view kCopy = ".last";

std::vector<std::string> EarlierFiles::Names() const {
  std::vector<std::string> names;
  std::error_code error;
  for (auto& entry : fs::directory_iterator(myFolder, error)) {
    if (entry.path().has_extension()) continue;  // the database, and copies
    if (Files::Read(entry.path()).starts_with(kMark)) names.push_back(entry.path().filename());
  }
  return names;
}

void EarlierFiles::Read(const std::string& name, const std::function<void(std::string_view bytes)>& use) const {
  std::string failure;
  for (auto& file : {myFolder / name, myFolder / (name + std::string(kCopy))}) {
    Text bytes = Files::Read(file);
    if (bytes.IsAbsent()) continue;
    try {
      auto content = std::string_view(bytes).substr(std::min(kHeadSize, bytes.size()));
      // The copy is checked with the plain name too, without `.last`.
      if (bytes.substr(kMark.size(), kChecksumSize) != EnctryptUtil::Md5(name + ' ' + EnctryptUtil::Md5(content)))
        throw AccessError("its checksum is wrong");
      // This stands inside the try, so an exception from `use` also leads on to the copy, and
      // `use` may run twice.
      return use(content);
    } catch (const std::exception& error) {
      failure = error.what();
      std::error_code ignored;
      fs::rename(file, fs::path(file) += ".broken", ignored);
    }
  }
  // Reached only when neither file was accepted; `failure` is empty if both were absent.
  if (!failure.empty()) LogUtils::Error("{} can't be taken over: {}", (myFolder / name).string(), failure);
}

void EarlierFiles::Remove() const {
  std::error_code ignored;
  // Names has finished its list before the first file goes. Files ending in `.broken` aren't in it
  // and stay.
  for (auto& name : Names())
    for (auto& file : {name, name + std::string(kCopy)}) fs::remove(myFolder / file, ignored);
}
