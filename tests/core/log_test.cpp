/*
 * Checks that a crash leaves its stack in the log for the following run.
 */
#include "core/log.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>

namespace fs = std::filesystem;

TEST(Log, TellsTheNextRunWhereThisOneCrashed) {
  fs::path log = fs::temp_directory_path() / ("log_test_" + std::to_string(getpid()));
  fs::path logBefore = fs::path(log) += ".old";
  auto crash = [&] {
    LogUtils::WriteToFile(log);
    LogCrashes();
    std::abort();
  };
  EXPECT_DEATH(crash(), "a crash");
  // The crash took place in EXPECT_DEATH's child process, so this call plays the next run and
  // leaves the earlier log under ".old".
  LogUtils::WriteToFile(log);

  std::ifstream file(logBefore);
  std::string text(std::istreambuf_iterator<char>(file), {});
  EXPECT_NE(text.find("core_tests("), std::string::npos) << text;
  fs::remove(log);
  fs::remove(logBefore);
}
