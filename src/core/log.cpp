#include "core/log.h"

#include <execinfo.h>
#include <fcntl.h>
#include <unistd.h>

#include <csignal>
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

// Logs the call stack, then lets the signal end the program as it would have done. The program may have been in the
// midst of anything, so this takes no memory and no lock.
void LogCrash(int signal) {
  constexpr std::string_view kHeading =
      "ERROR: a crash in these calls. \"addr2line -Cfpie FILE 0x12ab\" names the line of FILE(+0x12ab). "
      "If the program was installed, let FILE be the one in its build folder.\n";
  constexpr int kNoFile = -1;  // Writing to it fails, and does nothing.
  void* calls[64];
  int count = backtrace(calls, std::size(calls));
  for (int file : {STDERR_FILENO, sFile ? fileno(sFile) : kNoFile}) {
    if (write(file, kHeading.data(), kHeading.size()) > 0) backtrace_symbols_fd(calls, count, file);
  }
  raise(signal);
}
}  // namespace

void LogUtils::WriteToFile(const std::string& path) {
  std::rename(path.c_str(), (path + ".old").c_str());
  int file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);  // 0600: for this user only
  if (file < 0) return Warn("the log can't be written to {}", path);
  std::lock_guard lock(sMutex);
  sFile = fdopen(file, "w");
}

void LogCrashes() {
  void* call;
  backtrace(&call, 1);  // The first use loads a library, which may be impossible in a crash.

  static char stack[1 << 16];  // for LogCrash, as the main thread's own may be full
  stack_t signalStack{.ss_sp = stack, .ss_size = sizeof(stack)};
  sigaltstack(&signalStack, nullptr);

  struct sigaction action{};
  action.sa_handler = LogCrash;
  action.sa_flags = SA_ONSTACK | SA_RESETHAND;  // The signal that LogCrash raises ends the program.
  for (int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT}) {
    struct sigaction before{};
    sigaction(signal, nullptr, &before);
    if (before.sa_handler == SIG_DFL) sigaction(signal, &action, nullptr);  // The sanitizers tell more by their own.
  }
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
