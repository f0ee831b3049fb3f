/*
 * Writes content behind a head line with its checksum, and checks that line before a reader gets
 * the content. mySums links the two: a name has an entry once its file was written here or read
 * with a valid checksum, and only then does Write skip equal bytes or keep the present file as the
 * copy.
 */
#include "server/saved_files.h"

#include <fmt/chrono.h>

#include "core/enctrypt_util.h"
#include "core/log.h"
#include "engine/files.h"

namespace fs = std::filesystem;

// Before the content stands a line with this and its checksum, into which the name goes, too.
static constexpr std::string_view kMark = "kept ";
// The mark, the sum and a line break: 5 + 32 + 1 = 38 bytes.
static constexpr size_t kSumSize = 32, kHeadSize = kMark.size() + kSumSize + 1;

static std::string SumOf(const std::string& name, std::string_view bytes) {
  return EnctryptUtil::Md5(name + ' ' + EnctryptUtil::Md5(bytes));
}
static fs::path CopyOf(const fs::path& file) { return fs::path(file) += ".last"; }

static std::string_view ContentOf(const std::string& name, std::string_view bytes) {
  if (!bytes.starts_with(kMark)) return bytes;  // of earlier days
  // A file cut off after 8 bytes gives empty content here, where substr would throw, and then
  // fails the comparison.
  auto content = bytes.substr(std::min(kHeadSize, bytes.size()));
  if (bytes.substr(kMark.size(), kSumSize) != SumOf(name, content)) throw AccessError("its checksum is wrong");
  return content;
}

void SavedFiles::Write(const std::string& name, std::string_view bytes) {
  auto file = myFolder / name;
  auto sum = SumOf(name, bytes);
  std::error_code error;
  if (mySums.Get(name) == sum && fs::exists(file, error)) return;
  if (fs::create_directories(myFolder, error)) fs::permissions(myFolder, fs::perms::owner_all, error);
  if (!mySums.Get(name).empty()) {  // else nobody knows whether the present one is whole
    fs::remove(CopyOf(file), error);
    // Both names now share the same data, so the copy keeps the old bytes only if Files::Write
    // replaces the file instead of writing into it.
    fs::create_hard_link(file, CopyOf(file), error);
  }
  if (Files::Write(file, std::string(kMark) + sum + '\n' + std::string(bytes))) mySums[name] = sum;
}

bool SavedFiles::Read(const std::string& name, const Reader& read) {
  auto file = myFolder / name;
  std::string lost;
  for (auto& version : {file, CopyOf(file)}) {
    std::error_code error;
    if (!fs::exists(version, error)) {
      if (version == file && fs::exists(CopyOf(file), error)) lost = "it is missing";
      continue;
    }
    try {
      Text bytes = Files::Read(version);
      if (bytes.IsAbsent()) throw AccessError("it can't be read");
      auto content = ContentOf(name, bytes);
      // A throw by the reader counts as damage too, and the copy comes next. So it may run twice,
      // and must discard what a failed run left.
      read(content);
      if (lost.empty()) {
        if (bytes.starts_with(kMark)) mySums[name] = SumOf(name, content);  // else it is to get one
      } else {
        auto since = std::chrono::file_clock::to_sys(fs::last_write_time(version));
        LogUtils::Error("{} is damaged ({}): what has changed in it since {:%F %T} UTC is lost", file.string(), lost,
                        std::chrono::floor<std::chrono::seconds>(since));
      }
      return true;
    } catch (const std::exception& failure) {
      if (lost.empty()) lost = failure.what();
      fs::rename(version, fs::path(version) += ".broken", error);
    }
  }
  // When neither file exists, `lost` is still empty and nothing is logged.
  if (!lost.empty()) LogUtils::Error("{} is damaged ({}): all that it held is lost", file.string(), lost);
  return false;
}

void SavedFiles::Remove(const std::string& name) {
  std::error_code ignored;
  for (auto& file : {myFolder / name, CopyOf(myFolder / name)}) fs::remove(file, ignored);
  mySums.erase(name);
}
