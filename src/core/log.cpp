#include "core/log.h"

#include <fcntl.h>

#include <cstdio>
#include <memory>
#include <mutex>
#include <vector>

#include "core/date_time.h"

namespace {
std::mutex sMutex;
std::FILE* sFile = nullptr;  // null without WriteToFile
std::vector<std::weak_ptr<LogUtils::Listener>>& Listeners() {
  static auto* listeners = new std::vector<std::weak_ptr<LogUtils::Listener>>;
  return *listeners;
}

// "15:04:05.123", in the device's own zone
std::string TimeOfDay() {
  DateTime now = DateTime::Now();
  now = now.AddMilliseconds(now.LocalOffset());
  return fmt::format("{}.{:03}", now.ToString("HH:mm:ss"), now.TotalMilliseconds() % 1000);
}
}  // namespace

void LogUtils::WriteToFile(const std::string& path) {
  int file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);  // 0600: for this user only
  if (file < 0) return Warn("the log can't be written to {}", path);
  std::lock_guard lock(sMutex);
  sFile = fdopen(file, "w");
}

std::shared_ptr<void> LogUtils::Listen(Listener listener) {
  auto held = std::make_shared<Listener>(std::move(listener));  // It listens for as long as the caller keeps this.
  std::lock_guard lock(sMutex);
  std::erase_if(Listeners(), [](auto& old) { return old.expired(); });
  Listeners().push_back(held);
  return held;
}

void LogUtils::LogToServer(std::string_view text) {
  if (ServerLog) Guard([&] { ServerLog(text); });
}

void LogUtils::WriteFormat(LogType type, fmt::string_view text, fmt::format_args args) {
  Write(type, fmt::vformat(text, args));
}

void LogUtils::Write(LogType type, std::string_view text) {
  static const char* const names[] = {"debug", "info", "warn", "ERROR"};
  auto line = fmt::format("{} {}: {}\n", TimeOfDay(), names[static_cast<int>(type)], text);
  std::vector<std::weak_ptr<Listener>> listeners;
  {
    std::lock_guard lock(sMutex);
    std::fputs(line.c_str(), stderr);
    if (sFile) {
      std::fputs(line.c_str(), sFile);
      std::fflush(sFile);  // so that the last lines before a crash are there, too
    }
    listeners = Listeners();
  }
  // The lock is free again, as a listener may log something itself.
  for (auto& weak : listeners)
    if (auto listener = weak.lock()) (*listener)(type, text);
}
