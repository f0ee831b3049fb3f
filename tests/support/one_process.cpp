// Many tests start things that a process has only once, such as the tables and the clock. ctest therefore gives each
// test a process of its own. Who starts a test program by hand hears of it here.

#include <gtest/gtest.h>

#include <cstdio>

namespace {

class OneProcessATest : public testing::Environment {
 public:
  void SetUp() override {
    if (testing::UnitTest::GetInstance()->test_to_run_count() > 1)
      std::puts("Several tests in one process can disturb each other. ctest -R NAME gives each its own.");
  }
};

[[maybe_unused]] const auto* const sAdded = testing::AddGlobalTestEnvironment(new OneProcessATest);

}  // namespace
