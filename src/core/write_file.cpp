/*
 * Writes the bytes to a neighbouring ".part" file and renames it over the target only if every
 * step succeeded. A set of failing paths, shared by all threads under a mutex, decides whether a
 * failure is logged.
 */
#include "core/write_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <mutex>
#include <set>
#include <system_error>

#include "core/log.h"

namespace fs = std::filesystem;

static std::error_code LastError() { return {errno, std::generic_category()}; }

static std::error_code WriteNewFile(const fs::path& path, std::string_view bytes, PowerLoss powerLoss) {
  int file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);  // 0600: for this user only
  if (file < 0) return LastError();
  std::error_code error;
  // One write may take only a part: of 100 bytes it may take 60, and the next round offers the
  // other 40.
  while (!bytes.empty() && !error) {
    ssize_t count = write(file, bytes.data(), bytes.size());
    if (count >= 0)
      bytes.remove_prefix(static_cast<size_t>(count));
    else if (errno != EINTR)  // After a mere interruption by a signal it is tried again.
      error = LastError();
  }
  // This precedes the rename, or the new name could reach the disk before its bytes.
  if (!error && powerLoss == PowerLoss::MustBeSurvived && fsync(file) != 0) error = LastError();
  // Closes after an error too, but keeps the first error.
  if (close(file) != 0 && !error) error = LastError();
  return error;
}

bool WriteFile(const fs::path& path, std::string_view bytes, PowerLoss powerLoss) {
  static std::mutex mutex;
  static std::set<fs::path> failing;  // Each is logged only once, until it can be written again.
  // In the same folder, so the rename stays within one file system.
  auto newFile = fs::path(path) += ".part";
  auto error = WriteNewFile(newFile, bytes, powerLoss);
  if (!error) fs::rename(newFile, path, error);
  bool isFirstFailure = false;
  {
    std::lock_guard lock(mutex);
    if (error)
      isFirstFailure = failing.insert(path).second;
    else
      failing.erase(path);
  }
  if (!error) return true;

  if (isFirstFailure) LogUtils::Error("{} can't be written: {}", path.string(), error.message());
  std::error_code ignored;
  fs::remove(newFile, ignored);
  return false;
}
