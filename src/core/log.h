#pragma once
// Logging, to standard error, to a file, and to whoever listens. Any thread may log.

#include <fmt/core.h>

#include <exception>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

enum class LogType : int32_t { Debug = 0, Info = 1, Warn = 2, Error = 3 };

struct LogUtils {
  // Without arguments the text stands as it is, braces included.
  static void Debug(std::string_view text) { Write(LogType::Debug, text); }
  static void Info(std::string_view text) { Write(LogType::Info, text); }
  static void Warn(std::string_view text) { Write(LogType::Warn, text); }
  static void Error(std::string_view text) { Write(LogType::Error, text); }
  static void Error(const std::exception& error) { Write(LogType::Error, error.what()); }
  template <class A, class... B>
  static void Debug(fmt::format_string<A, B...> text, A&& a, B&&... b) {
    Format(LogType::Debug, text, a, b...);
  }
  template <class A, class... B>
  static void Info(fmt::format_string<A, B...> text, A&& a, B&&... b) {
    Format(LogType::Info, text, a, b...);
  }
  template <class A, class... B>
  static void Warn(fmt::format_string<A, B...> text, A&& a, B&&... b) {
    Format(LogType::Warn, text, a, b...);
  }
  template <class A, class... B>
  static void Error(fmt::format_string<A, B...> text, A&& a, B&&... b) {
    Format(LogType::Error, text, a, b...);
  }

  // Everything that is logged after this is also written to the file, which begins empty. One that stands there already
  // is the log of the run before, and stays as "PATH.old". To be called once.
  static void WriteToFile(const std::string& path);

  // Sends a line to the servers' log. The layer that has a connection sets ServerLog.
  static void LogToServer(std::string_view text);
  static inline std::function<void(std::string_view)> ServerLog;

  // The listener gets everything that is logged, on the thread that logs, as long as somebody holds the result.
  using Listener = std::function<void(LogType, std::string_view)>;
  [[nodiscard]] static std::shared_ptr<void> Listen(Listener listener);

 private:
  static void Write(LogType type, std::string_view text);
  static void WriteFormat(LogType type, fmt::string_view text, fmt::format_args args);
  template <class... A>
  static void Format(LogType type, fmt::string_view text, A&... args) {
    WriteFormat(type, text, fmt::make_format_args(args...));
  }
};

// From now on a crash logs its call stack before it ends the program.
void LogCrashes();

// Runs a step whose failure must not stop what comes after it. What it throws is logged, and the result is then false.
template <class F>
bool Guard(F&& step) {
  try {
    step();
    return true;
  } catch (const std::exception& error) {
    LogUtils::Error(error);
    return false;
  }
}
