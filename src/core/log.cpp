#include "core/log.h"

#include <cstdio>
#include <memory>
#include <mutex>
#include <vector>

namespace {
std::mutex sMutex;
std::vector<std::weak_ptr<LogUtils::Listener>>& Listeners() {
  static auto* listeners = new std::vector<std::weak_ptr<LogUtils::Listener>>;
  return *listeners;
}
}  // namespace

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
  std::vector<std::weak_ptr<Listener>> listeners;
  {
    std::lock_guard lock(sMutex);
    std::fprintf(stderr, "%s: %.*s\n", names[static_cast<int>(type)], static_cast<int>(text.size()), text.data());
    listeners = Listeners();
  }
  // The lock is free again, as a listener may log something itself.
  for (auto& weak : listeners)
    if (auto listener = weak.lock()) (*listener)(type, text);
}
